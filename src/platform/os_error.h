// Errors of the operating system, as an exception with the number that programs see.
//
// In this folder, a call that the system refuses throws OsError. Functions named Try... return
// false for the one refusal that belongs to ordinary work, "another program has it"; they throw for
// all others.
//
// Programs know the numbers by their meaning when their files were first written: 36 is a deadlock,
// 38 a name that is too long, 41 a folder that isn't empty. Linux has other numbers from 35 on, so
// every number is translated here, and no code outside this folder sees errno.
#pragma once

#include <string>

#include "base/error.h"

namespace vlt {

// Numbers that callers check by name.
enum OsNumber : int {
  kOsNotFound = 2,
  kOsInputOutput = 5,
  kOsBusy = 13,  // no permission, or in use by another program
  kOsExists = 17,
  kOsIsFolder = 21,
  kOsInvalid = 22,
  kOsTooManyFiles = 24,
  kOsDiskFull = 28,
  kOsNotEmpty = 41,
};

struct OsError : ValueError {
  explicit OsError(int osNumber);
  std::string Text() const;  // for people, in the form of programs
  int number;
  bool missesRight = false;  // kOsBusy for lack of a permission, not because others use it
  std::string advice;        // replaces the text of the number; usually empty
};

// Returns the error that a program gets for a number: busy, file not found, or 256 plus the number.
Error ErrorForOsNumber(int number);

// Returns the system's own text for a number, without a line end.
std::string OsErrorText(int number);

// Only for use in this folder: the translated number of a Linux errno, and its exception.
int OsNumberFor(int linuxErrno);
[[noreturn]] void FailOs(int linuxErrno);
[[noreturn]] void FailOs();  // with the errno of the call that just failed

// The errno for a link that leads where it may not (followed_links.h). No system call returns it.
// Programs get Error::NotAllowed, since they would retry after Error::Busy.
inline constexpr int kRefusedLink = 4096;
int RefuseLink(std::string advice);       // sets errno and returns -1, as a failed system call does
OsError LinkRefusal(std::string advice);  // the exception that FailOs throws for it

}  // namespace vlt
