// Mnemonics that only matter to printed pages: everything else that takes text passes them over.
#pragma once

#include <algorithm>
#include <iterator>

#include "base/mnemonic_code.h"

namespace vlt {

// Gives up what is being printed. It counts only as a mnemonic of the program itself: a name in a list may hold it.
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
