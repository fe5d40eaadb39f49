// Mnemonics that only matter to printed pages. All other devices ignore them.
#pragma once

#include <algorithm>
#include <iterator>

#include "base/mnemonic_code.h"

namespace vlt {

// Aborts printing. Pages obey it only as a mnemonic of the program itself, not inside a string: a
// name in a list may contain these bytes.
inline constexpr uint16_t kGiveUpPages = MnemonicCode("AB");

inline constexpr uint16_t kPrinterMnemonics[] = {
    MnemonicCode("+B"), MnemonicCode("-B"), MnemonicCode("+O"), MnemonicCode("-O"),
    MnemonicCode("EM"), MnemonicCode("PE"), MnemonicCode("EF"), MnemonicCode("MP"),
    MnemonicCode("MS"), MnemonicCode("JC"), MnemonicCode("JD"), MnemonicCode("JL"),
    MnemonicCode("JN"), MnemonicCode("JR"), MnemonicCode("JS"),
};

inline bool IsPrinterMnemonic(uint16_t code) {
  return std::ranges::find(kPrinterMnemonics, code) != std::end(kPrinterMnemonics);
}

}  // namespace vlt
