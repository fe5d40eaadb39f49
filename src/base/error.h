// Error numbers of the interpreter, with their names, and the exception with which code that has no
// interpreter at hand reports them.
#pragma once

namespace vlt {

enum class Error : int {
  Busy = 0,     // record or file is busy: the statement is retried
  Refused = 1,  // operation refused, or record too long
  EndOfFile = 2,
  FileIo = 3,
  NotReady = 4,
  Cancelled = 5,
  ShareChange = 6,
  WriteFailed = 8,
  FileName = 10,
  NoRecord = 11,    // record not found, or duplicate key
  NoFile = 12,      // file not found, or it already exists
  NotAllowed = 13,  // operation not allowed on this file
  Channel = 14,     // channel not open, or already open
  SystemCall = 15,
  CannotExtend = 16,
  FileType = 17,
  NoProgram = 18,
  StatementTooLong = 19,
  Syntax = 20,
  LineNumber = 21,
  MisplacedElse = 22,
  Name = 23,
  Duplicate = 24,
  Function = 25,
  ValueKind = 26,  // a number instead of a string, or a string instead of a number
  Structure = 27,  // the open structure is of another kind
  NoStructure = 28,
  Position = 29,  // mnemonic or position invalid
  Nesting = 30,
  MemoryLimit = 31,
  Option = 32,
  Memory = 33,
  OnlyInProgram = 34,
  Date = 35,
  Arguments = 36,
  NoCall = 37,
  Arithmetic = 40,  // division by zero or overflow
  Range = 41,       // number out of range
  Subscript = 42,
  Mask = 43,  // mask or pattern mismatch
  StepZero = 44,
  Usage = 45,
  Length = 46,  // length of a string invalid
  Substring = 47,
  ValueList = 48,
  Code = 49,  // damaged program code
  Capture = 51,
  Protected = 52,
  Password = 53,
  ErrorProgram = 54,
  NoLine = 55,  // line or label not found
  Listed = 56,
  Window = 57,
  LineInUse = 58,
  InFunction = 59,
  Component = 60,
  Access = 61,
  NoLexicon = 64,
  NoObject = 65,  // unknown control or object
  RemoteLink = 68,
  NoJournal = 69,
  EditCommand = 70,
  TextNotFound = 71,
  TextTooShort = 72,
  Renumber = 74,
  HexDigits = 75,
  NoLineNumber = 77,
  Key = 80,  // key or key definition invalid
  FieldList = 81,
  MustLock = 82,
  RangeReversed = 83,
  NoLayout = 84,
  LineReference = 85,
  TerminalLost = 86,
  Menu = 87,
  NoMember = 88,  // unknown property or method
  Suspended = 89,
  NoClass = 90,
  ClassInUse = 91,
  ClassDefinition = 92,
  PrecisionTwice = 93,
  ParentIncomplete = 94,
  Object = 95,
  ClientTooOld = 97,
  NeedsWindow = 98,
  NotAvailable = 99,  // also: not built yet
  NoTerminalDriver = 100,
  // Errors 105 to 118 report damage in a data file. Each file engine names its own.
  Damaged = 105,
  NoLibraryEntry = 120,
  NoTriggerProgram = 121,
  TransactionOpen = 122,
  Interrupted = 127,
  // From 256 on: 256 plus the error number of a failed system call.
  SystemBase = 256,
  IsDirectory = 277,
};

// Thrown by the stateless code of base/ and platform/. The evaluator and the statement loop convert
// it to an error of their interpreter, so no other code needs to catch it.
struct ValueError {
  Error error;
};

[[noreturn]] inline void Fail(Error error) {
  throw ValueError{error};
}

}  // namespace vlt
