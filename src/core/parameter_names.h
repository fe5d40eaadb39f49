// The system parameters by what they mean, for whoever reads them:
//
//   in.parameters[param::kFieldSeparator]
//
// The tables of the language's reference explain them. One that means two things has two names.
#pragma once

#include "core/parameters.h"

namespace vlt::param {

// Numbers
inline constexpr ParameterName kPrecision{"PD"};
inline constexpr ParameterName kRounding{"RN"};  // what is rounded, as a sum
inline constexpr ParameterName kNoRounding{"NR"};
inline constexpr ParameterName kRoundWhatLeaves{
    "RS"};  // numbers that are written or go to a function
inline constexpr ParameterName kZeroDivisorGivesZero{"D0"};
inline constexpr ParameterName kDivideInDoubles{"FP"};
inline constexpr ParameterName kRemainderTakesDivisorSign{"MP"};
inline constexpr ParameterName kPoint{"DP"};
inline constexpr ParameterName kThousands{"TH"};
inline constexpr ParameterName kCurrency{"CU"};
inline constexpr ParameterName kLocalNumberText{"!D"};
inline constexpr ParameterName kBlanksInNumbers{"NI"};
inline constexpr ParameterName kDropLeadingZero{"LZ"};
inline constexpr ParameterName kCommasAsPlaces{"F,"};  // where a number is too long for its mask
inline constexpr ParameterName kPlainWhereMaskOverflows{"FI"};
inline constexpr ParameterName kMaskOverflowFill{"FO"};
inline constexpr ParameterName kBaseYear{"BY"};

// Texts, arrays, programs
inline constexpr ParameterName kPatternOfElements{"OM"};  // "|" parts elements, not alternatives
inline constexpr ParameterName kWildcardPatterns{"TL"};
inline constexpr ParameterName kEmptyPartAtZero{"I0"};  // A$(0,0) is no error
inline constexpr ParameterName kArraysTakeOverBounds{"AD"};
inline constexpr ParameterName kNoMemoryLimit{"IZ"};
inline constexpr ParameterName kKeepNameCase{"MC"};
inline constexpr ParameterName kShortNames{"SF"};
inline constexpr ParameterName kLabelsOnly{"NN"};  // instead of line numbers
inline constexpr ParameterName kProgramsByPath{"OP"};
inline constexpr ParameterName kCachedPrograms{"PC"};
inline constexpr ParameterName kRunResets{"RR"};
inline constexpr ParameterName kStartKeepsInterpreter{"QS"};
inline constexpr ParameterName kErrorsStayInCall{"NE"};
inline constexpr ParameterName kShowSystemErrors{"ES"};
inline constexpr ParameterName kEndsInsteadOfPrompt{"XT"};
inline constexpr ParameterName kBindArgumentsOneByOne{"!F"};
inline constexpr ParameterName kForeignPrograms{"BX"};  // sets a group for those from elsewhere
inline constexpr ParameterName kNegativeHandles{"!R"};

inline constexpr ParameterName kBoxesByProgram{"MX"};  // of the library, "*ext/msgbox.gui"
inline constexpr ParameterName kBoxesAsInText{"!I"};   // by "*text/msgbox", also in a window

// The prompt and listings
inline constexpr ParameterName kNoPrompt{"QT"};
inline constexpr ParameterName kCommandsRemembered{"SL"};
inline constexpr ParameterName kTypedLinesToMain{"EX"};  // while a called program stands still
inline constexpr ParameterName kLineStep{"AI"};
inline constexpr ParameterName kIndentedList{"LE"};
inline constexpr ParameterName kListWidth{"BL"};
inline constexpr ParameterName kSmallWords{"LD"};
inline constexpr ParameterName kSmallNames{"LC"};
inline constexpr ParameterName kHideLet{"NL"};
inline constexpr ParameterName kColouredList{"CS"};
inline constexpr ParameterName kErrorColour{"LS"};
inline constexpr ParameterName kStopLineColour{"LB"};
inline constexpr ParameterName kSearchIgnoresCase{"IC"};
inline constexpr ParameterName kTraceDetails{"TT"};

// The terminal
inline constexpr ParameterName kCountFromZero{"B0"};  // windows and call levels
inline constexpr ParameterName kIgnoreMnemonicErrors{"EG"};
inline constexpr ParameterName kTerminalReadsFields{"!X"};  // READ from it works as INPUT
inline constexpr ParameterName kPadAcceptedInput{"IM"};     // with blanks, before it is compared
inline constexpr ParameterName kInputMode{"XI"};
inline constexpr ParameterName kPdfEnabled{"AP"};
inline constexpr ParameterName kNoRemoteWaits{"TU"};  // a remote client confirms no single change
inline constexpr ParameterName kUnansweredKilobytes{"TA"};  // ... but once in so many; 0: never
inline constexpr ParameterName kPackedFrom{"WZ"};  // requests above that many bytes; 0: none
inline constexpr ParameterName kOutlivesTerminal{"XC"};
inline constexpr ParameterName kClosingIsKey4{"F4"};  // for the program whose window is closed
inline constexpr ParameterName kMenuKey{"FT"};        // F10 opens the menu bar
inline constexpr ParameterName kWheel{"SW"};           // in new controls; 0: it does nothing there
inline constexpr ParameterName kClicksLeaveCommandsAlone{"IW"};  // else one ends the wait for it

// Names of files
inline constexpr ParameterName kSlashInPaths{"DD"};  // else "\", in paths that programs get
inline constexpr ParameterName kUpperCaseNames{"FU"};
inline constexpr ParameterName kLowerCaseNames{"FL"};
inline constexpr ParameterName kTypedNameFirst{"FT"};  // before the prefixes
inline constexpr ParameterName kCapitalLookups{"CL"};  // of names in the prefix file
inline constexpr ParameterName kStrictCreate{"SC"};    // what can't be looked at counts as a file
inline constexpr ParameterName kRenameInPlace{"RI"};   // the new name is taken as typed
inline constexpr ParameterName kMarkFolders{"FX"};     // listed with a path mark behind

// Channels and records
inline constexpr ParameterName kManyChannels{"XF"};
inline constexpr ParameterName kBusyRetries{"WT"};
inline constexpr ParameterName kFieldSeparator{"FS"};
inline constexpr ParameterName kDeviceTimeLimit{"DT"};  // seconds
// Milliseconds more for each character, on a printer.
inline constexpr ParameterName kCharacterTimeLimit{"CT"};
inline constexpr ParameterName kReadChecks{"VR"};
inline constexpr ParameterName kWriteChecks{"VW"};
inline constexpr ParameterName kSharedSerialOutput{"SS"};  // several may write to one text file
inline constexpr ParameterName kSerialAsBytes{"TB"};       // once SIZ= reads a text file
inline constexpr ParameterName kFilesGrow{"EX"};           // beyond the records they were made for
inline constexpr ParameterName kJournalAll{"!T"};          // not only the files marked for it
inline constexpr ParameterName kKeepDefaultKey{"NK"};      // KNO= counts for its statement only
inline constexpr ParameterName kRelaxedLimits{"TX"};  // RETRY=, SIZ= and TIM= below their least
inline constexpr ParameterName kFileInfoLayout{"FF"};
inline constexpr ParameterName kFileInfoAsTyped{"PO"};  // its name
inline constexpr ParameterName kKeyedAsIndexed{"!9"};   // in that information
inline constexpr ParameterName kHostNameAsUser{"!9"};

// Keyed files
inline constexpr ParameterName kSharedBuffers{"BF"};
inline constexpr ParameterName kBuffersForEach{"FB"};  // where none are shared
inline constexpr ParameterName kSegmentSize{"MB"};     // megabytes of each part of a new file
inline constexpr ParameterName kRememberedPasswords{"PQ"};
inline constexpr ParameterName kKeyedFormat{"KF"};    // of new files
inline constexpr ParameterName kPadKeys{"PZ"};        // new files fill their keys with zeros
inline constexpr ParameterName kShortFirstKey{"SK"};  // KEY= may give the beginning of key 0
inline constexpr ParameterName kLockToReplace{"LU"};  // a record must be held by who overwrites it
inline constexpr ParameterName kShortRecords{"SR"};   // slots give records without their fill
inline constexpr ParameterName kUnwrittenChanges{"WD"};  // of a locked file, at most
inline constexpr ParameterName kMoreWaiting{"WH"};       // between two tries, in seconds
// KEY(,KNO= is that of the record which comes next in the channel's order; KEP( that of the last one.
inline constexpr ParameterName kKeysFollowOrder{"KR"};

}  // namespace vlt::param
