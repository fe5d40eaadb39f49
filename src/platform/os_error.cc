#include "platform/os_error.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

namespace vlt {
namespace {

struct NumberPair {
  int linuxErrno;
  int number;
};

// Errors whose numbers differ. Up to 34, the numbers are the same, except for ETXTBSY, which only Linux has.
constexpr NumberPair kDiffering[] = {
    {ETXTBSY, 13},          {EDEADLK, 36},        {ENAMETOOLONG, 38},  {ENOLCK, 39},
    {ENOSYS, 40},           {ENOTEMPTY, 41},      {EILSEQ, 42},        {EDQUOT, 28},
    {EADDRINUSE, 100},      {EADDRNOTAVAIL, 101}, {EAFNOSUPPORT, 102}, {EALREADY, 103},
    {ECANCELED, 105},       {ECONNABORTED, 106},  {ECONNREFUSED, 107}, {ECONNRESET, 108},
    {EHOSTUNREACH, 110},    {EINPROGRESS, 112},   {EISCONN, 113},      {ELOOP, 114},
    {EMSGSIZE, 115},        {ENETDOWN, 116},      {ENETUNREACH, 118},  {ENOBUFS, 119},
    {ENOTCONN, 126},        {ENOTSOCK, 128},      {EOPNOTSUPP, 130},   {EOVERFLOW, 132},
    {EPROTONOSUPPORT, 135}, {ETIMEDOUT, 138},
};

constexpr int kLastCommonNumber = 34;

// Belongs to errno if that is kRefusedLink.
thread_local std::string linkAdvice;

}  // namespace

int OsNumberFor(int linuxErrno) {
  for (const NumberPair& pair : kDiffering)
    if (pair.linuxErrno == linuxErrno) return pair.number;
  return linuxErrno <= kLastCommonNumber ? linuxErrno : kOsInputOutput;
}

Error ErrorForOsNumber(int number) {
  switch (number) {
    case kOsNotFound:
      return Error::NoFile;
    case 11:  // try again later (EAGAIN)
    case kOsBusy:
    case 16:  // a device in use
    case 36:  // a deadlock
      return Error::Busy;
    default:
      return static_cast<Error>(static_cast<int>(Error::SystemBase) + number);
  }
}

std::string OsErrorText(int number) {
  int linuxErrno = number;
  if (number > kLastCommonNumber) {
    auto pair = std::find_if(std::begin(kDiffering), std::end(kDiffering),
                             [number](const NumberPair& p) { return p.number == number; });
    // The number is free in the programs' numbering, but Linux may use it for another error.
    if (pair == std::end(kDiffering)) return "Unknown error " + std::to_string(number);
    linuxErrno = pair->linuxErrno;
  }
  char buffer[128];
  return strerror_r(linuxErrno, buffer, sizeof buffer);
}

OsError::OsError(int osNumber) : ValueError{ErrorForOsNumber(osNumber)}, number(osNumber) {}

std::string OsError::Text() const {
  return advice.empty() ? OsErrorText(number) : advice;
}

int RefuseLink(std::string advice) {
  linkAdvice = std::move(advice);
  errno = kRefusedLink;
  return -1;
}

OsError LinkRefusal(std::string advice) {
  OsError refusal(kOsBusy);
  refusal.error = Error::NotAllowed;
  refusal.missesRight = true;
  refusal.advice = std::move(advice);
  return refusal;
}

void FailOs(int linuxErrno) {
  if (linuxErrno == kRefusedLink) throw LinkRefusal(linkAdvice);
  OsError error(OsNumberFor(linuxErrno));
  error.missesRight = linuxErrno == EACCES;
  throw error;
}

void FailOs() {
  FailOs(errno);
}

}  // namespace vlt
