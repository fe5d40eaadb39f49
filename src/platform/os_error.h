// What the operating system refuses, as an exception that carries the number programs see.
//
// The convention of this room: a call that the system refuses throws OsError. Functions named
// Try... answer false for the one refusal that belongs to ordinary work, "somebody else has it";
// all others throw from there too.
//
// Programs know the numbers by what they meant when their files were first written: 36 is a
// deadlock, 38 a name too long, 41 a folder that isn't empty. Linux counts otherwise from 35 up, so
// every number is translated here, and nothing outside this room sees errno.
#pragma once

#include <string>

#include "base/error.h"

namespace vlt {

// The numbers that callers ask for by name.
enum OsNumber : int {
  kOsNotFound = 2,
  kOsInputOutput = 5,
  kOsBusy = 13,  // no right, or in use by somebody else
  kOsExists = 17,
  kOsIsFolder = 21,
  kOsInvalid = 22,
  kOsTooManyFiles = 24,
  kOsDiskFull = 28,
  kOsNotEmpty = 41,
};

struct OsError : ValueError {
  explicit OsError(int osNumber);
  std::string Text() const;  // for people, in the bytes of programs
  int number;
  bool missesRight = false;  // where kOsBusy does not mean that somebody else has the file
  std::string advice;        // empty where the text of the number says all
};

// The error that a program gets for a number: busy, file not found, or 256 and the number.
Error ErrorForOsNumber(int number);

// The system's own text for a number, without a line end.
std::string OsErrorText(int number);

// For use inside this room: the translated number of a Linux errno, and its exception.
int OsNumberFor(int linuxErrno);
[[noreturn]] void FailOs(int linuxErrno);
[[noreturn]] void FailOs();  // with the errno of the call that just failed

// The errno for a link that leads where it may not (followed_links.h). No system call has it. It is Error::NotAllowed:
// for Error::Busy programs wait.
inline constexpr int kRefusedLink = 4096;
int RefuseLink(std::string advice);       // sets errno, and returns -1 as a failed system call does
OsError LinkRefusal(std::string advice);  // what FailOs throws then

}  // namespace vlt
