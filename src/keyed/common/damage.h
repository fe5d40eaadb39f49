// The errors that report damage in a keyed file.
#pragma once

#include "base/error.h"

namespace vlt {

constexpr Error kBlockCutOff{105};     // the file ends inside the block
constexpr Error kWrongBlockKind{106};  // or the block's counts are impossible
constexpr Error kForeignBlock{107};    // the block has the number of another one
constexpr Error kRecordTooLong{108};
constexpr Error kFreeRecordChain{109};
constexpr Error kKeyTreeBroken{110};
constexpr Error kExternalKeyTooLong{112};
constexpr Error kSlotOutside{113};
constexpr Error kNoSuchSlot{114};
constexpr Error kSegmentFile{117};
constexpr Error kPackedRecord{118};

}  // namespace vlt
