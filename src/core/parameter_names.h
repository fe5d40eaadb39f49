// Descriptive names for the system parameters:
//
//   in.parameters[param::kFieldSeparator]
//
// The reference describes them (library/grammar.md, "System parameters"). A parameter with two
// meanings has two names.
#pragma once

#include "core/parameters.h"

namespace vlt::param {

// Numbers
inline constexpr ParameterName kPrecision{"PD"};
inline constexpr ParameterName kRounding{"RN"};  // sum of RoundingPoint values
inline constexpr ParameterName kNoRounding{"NR"};
// Rounds numbers before WRITE and STR( convert them, and before a function of the program gets them.
inline constexpr ParameterName kRoundWhatLeaves{"RS"};
inline constexpr ParameterName kZeroDivisorGivesZero{"D0"};
inline constexpr ParameterName kDivideInDoubles{"FP"};
inline constexpr ParameterName kRemainderTakesDivisorSign{"MP"};
inline constexpr ParameterName kPoint{"DP"};
inline constexpr ParameterName kThousands{"TH"};
inline constexpr ParameterName kCurrency{"CU"};
inline constexpr ParameterName kLocalNumberText{"!D"};
inline constexpr ParameterName kBlanksInNumbers{"NI"};
inline constexpr ParameterName kDropLeadingZero{"LZ"};
inline constexpr ParameterName kCommasAsPlaces{"F,"};  // if a number is too long for its mask
inline constexpr ParameterName kPlainWhereMaskOverflows{"FI"};
inline constexpr ParameterName kMaskOverflowFill{"FO"};
inline constexpr ParameterName kBaseYear{"BY"};

// Strings, arrays, programs
// "|" separates single elements, not alternatives.
inline constexpr ParameterName kPatternOfElements{"OM"};
inline constexpr ParameterName kWildcardPatterns{"TL"};
inline constexpr ParameterName kEmptyPartAtZero{"I0"};  // A$(0,0) returns an empty string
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
// Switches on a group, for programs written for another system.
inline constexpr ParameterName kForeignPrograms{"BX"};
inline constexpr ParameterName kNegativeHandles{"!R"};

inline constexpr ParameterName kBoxesByProgram{"MX"};  // by "*ext/msgbox.gui" of the library
inline constexpr ParameterName kBoxesAsInText{"!I"};   // by "*text/msgbox", even in a window

// The prompt and listings
inline constexpr ParameterName kNoPrompt{"QT"};
inline constexpr ParameterName kCommandsRemembered{"SL"};
inline constexpr ParameterName kTypedLinesToMain{"EX"};  // while a called program is stopped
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
// READ from the terminal works as INPUT does.
inline constexpr ParameterName kTerminalReadsFields{"!X"};
// Pads input with blanks before it is compared with the accepted answers.
inline constexpr ParameterName kPadAcceptedInput{"IM"};
inline constexpr ParameterName kInputMode{"XI"};
inline constexpr ParameterName kPdfEnabled{"AP"};
// A program doesn't wait until its remote terminal confirms each change.
inline constexpr ParameterName kNoRemoteWaits{"TU"};
// With kNoRemoteWaits, the program still waits once in so many kilobytes. 0: never.
inline constexpr ParameterName kUnansweredKilobytes{"TA"};
// Compresses requests to a remote terminal from this size in bytes; 0: none.
inline constexpr ParameterName kPackedFrom{"WZ"};
inline constexpr ParameterName kOutlivesTerminal{"XC"};
// Closing the window of a running program sets CTL to 4.
inline constexpr ParameterName kClosingIsKey4{"F4"};
inline constexpr ParameterName kMenuKey{"FT"};  // F10 opens the menu bar
// The mouse wheel scrolls controls that are created from now on. 0: it doesn't.
inline constexpr ParameterName kWheel{"SW"};
// Otherwise a click ends the wait for a shell command.
inline constexpr ParameterName kClicksLeaveCommandsAlone{"IW"};

// Names of files
inline constexpr ParameterName kSlashInPaths{"DD"};  // in paths that programs get; otherwise "\"
inline constexpr ParameterName kUpperCaseNames{"FU"};
inline constexpr ParameterName kLowerCaseNames{"FL"};
inline constexpr ParameterName kTypedNameFirst{"FT"};  // tried before the prefixes
inline constexpr ParameterName kCapitalLookups{"CL"};  // in the prefix file
// Creating a file fails if it can't be determined whether it exists.
inline constexpr ParameterName kStrictCreate{"SC"};
// Takes the new name as typed, without prefixes.
inline constexpr ParameterName kRenameInPlace{"RI"};
inline constexpr ParameterName kMarkFolders{"FX"};  // ends their names in lists with a path mark

// Channels and records
inline constexpr ParameterName kManyChannels{"XF"};
inline constexpr ParameterName kBusyRetries{"WT"};
inline constexpr ParameterName kFieldSeparator{"FS"};
inline constexpr ParameterName kDeviceTimeLimit{"DT"};  // seconds
// Additional milliseconds for each character, on a printer.
inline constexpr ParameterName kCharacterTimeLimit{"CT"};
inline constexpr ParameterName kReadChecks{"VR"};
inline constexpr ParameterName kWriteChecks{"VW"};
// Several programs can write to one text file.
inline constexpr ParameterName kSharedSerialOutput{"SS"};
inline constexpr ParameterName kSerialAsBytes{"TB"};  // from the first SIZ= that reads a text file
// Files grow beyond the number of records that they were created for.
inline constexpr ParameterName kFilesGrow{"EX"};
inline constexpr ParameterName kJournalAll{"!T"};      // otherwise only the files marked for it
inline constexpr ParameterName kKeepDefaultKey{"NK"};  // KNO= applies only to its own statement
// Allows RETRY=, SIZ= and TIM= below their minimum.
inline constexpr ParameterName kRelaxedLimits{"TX"};
inline constexpr ParameterName kFileInfoLayout{"FF"};
inline constexpr ParameterName kFileInfoAsTyped{"PO"};  // FID( contains the name as typed
inline constexpr ParameterName kKeyedAsIndexed{"!9"};   // in FID(
inline constexpr ParameterName kHostNameAsUser{"!9"};

// Keyed files
inline constexpr ParameterName kSharedBuffers{"BF"};
inline constexpr ParameterName kBuffersForEach{"FB"};  // if none are shared
inline constexpr ParameterName kSegmentSize{"MB"};     // in megabytes, for each part of a new file
inline constexpr ParameterName kRememberedPasswords{"PQ"};
inline constexpr ParameterName kKeyedFormat{"KF"};  // of new files
inline constexpr ParameterName kPadKeys{"PZ"};      // new files pad their keys with zeros
// A KEY= that is shorter than key 0 isn't padded before the search. If a descending or signed segment
// lacks bytes, it then finds no record.
inline constexpr ParameterName kShortFirstKey{"SK"};
// WRITE only replaces a record that its channel has locked.
inline constexpr ParameterName kLockToReplace{"LU"};
// Returns records of fixed length without their padding.
inline constexpr ParameterName kShortRecords{"SR"};
// Writes a locked file to disk after at most this many changes.
inline constexpr ParameterName kUnwrittenChanges{"WD"};
inline constexpr ParameterName kMoreWaiting{"WH"};  // additional seconds between two tries
// KEP( returns the key of the record that was read last. With "NK", KEY( with KNO= returns the key
// of the next record in the channel's order.
inline constexpr ParameterName kKeysFollowOrder{"KR"};

}  // namespace vlt::param
