// The system parameters that change how files are named, made, read and written.
#pragma once

#include "core/parameters.h"

namespace vlt::file_settings {

// Names
inline constexpr ParameterName kUpperCaseNames{"FU"};
inline constexpr ParameterName kLowerCaseNames{"FL"};
inline constexpr ParameterName kTypedNameFirst{"FT"};  // before the prefixes
inline constexpr ParameterName kCapitalLookups{"TU"};  // of names in the prefix file
inline constexpr ParameterName kStrictCreate{"SC"};    // what can't be looked at counts as a file
inline constexpr ParameterName kRenameInPlace{"RI"};   // the new name is taken as typed
inline constexpr ParameterName kMarkFolders{"FX"};     // listed with a path mark behind

// Records
inline constexpr ParameterName kSharedSerialOutput{"SS"};  // several may write to one text file
inline constexpr ParameterName kSerialAsBytes{"TB"};       // once SIZ= reads a text file
inline constexpr ParameterName kFilesGrow{"EX"};           // beyond the records they were made for
inline constexpr ParameterName kJournalAll{"!T"};          // not only the files marked for it
inline constexpr ParameterName kKeepDefaultKey{"NK"};      // KNO= counts for its statement only
inline constexpr ParameterName kRelaxedLimits{"TX"};  // RETRY=, SIZ= and TIM= below their least

// Keyed files
inline constexpr ParameterName kPadKeys{"PZ"};        // new files fill their keys with zeros
inline constexpr ParameterName kShortFirstKey{"SK"};  // KEY= may give the beginning of key 0
inline constexpr ParameterName kLockToReplace{"LU"};  // a record must be held by who overwrites it
inline constexpr ParameterName kShortRecords{"SR"};   // slots give records without their fill
// KEY(,KNO= is that of the record which comes next in the channel's order; KEP( that of the last one.
inline constexpr ParameterName kKeysFollowOrder{"KR"};

// INPUT fills a text with blanks before it looks for it among those accepted.
inline constexpr ParameterName kPadAcceptedInput{"IM"};

}  // namespace vlt::file_settings
