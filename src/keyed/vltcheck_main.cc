// vltcheck [-r] FILE...: finds the faults of keyed files, and repairs damaged ones with -r. The exit status is 1 if a
// file is not sound. The environment variable VLT_PASSWORD has the password of files that need one.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "base/text.h"
#include "keyed/check/check.h"
#include "keyed/check/repair.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/standard_streams.h"

using namespace vlt;

namespace {

// On a terminal, a line break in a name would let the rest of it pass for a line of output.
// Redirected output keeps the name as it is.
std::string Shown(std::string name) {
  constexpr int kStandardOutput = 1;
  if (IsTerminal(kStandardOutput)) std::ranges::replace(name, '\n', '?');
  return ForPeople(name, kStandardOutput);
}

// Prints one line for each fault, or a single summary if there is none. Errors that prevent the
// check are thrown, and main reports them.
bool IsSound(const char* name, const char* password) {
  const CheckReport report = CheckKeyedFile(PathOfEntry(name), password);
  const std::string shown = Shown(name);
  for (const std::string& fault : report.faults)
    std::printf("%s: %s\n", shown.c_str(), fault.c_str());
  if (report.faults.empty())
    std::printf("%s: sound, %llu records, %u keys\n", shown.c_str(),
                static_cast<unsigned long long>(report.records), report.keys);
  return report.faults.empty();
}

void Repair(const char* name, const char* password) {
  const RepairReport report = RepairKeyedFile(PathOfEntry(name), password);
  std::printf("%s: rebuilt with %llu", Shown(name).c_str(),
              static_cast<unsigned long long>(report.records));
  // With 100 records expected and 97 rebuilt, this prints "97 of 100". With 90 expected and 97
  // rebuilt, the expected count is of no use, so the number of unreadable blocks or records is
  // given instead.
  const bool isLossCounted = report.expected > report.records;
  if (isLossCounted) std::printf(" of %llu", static_cast<unsigned long long>(report.expected));
  std::printf(" records");
  if (report.unreadable && !isLossCounted)  // the header's count is damaged, too
    std::printf(", %llu blocks or records cannot be read",
                static_cast<unsigned long long>(report.unreadable));
  if (report.refused)
    std::printf(", %llu records left out because of a missing or duplicate key",
                static_cast<unsigned long long>(report.refused));
  std::printf(". The damaged file is kept as %s\n", Shown(NativePath(report.damaged)).c_str());
}

// Covers the errors that end a check or repair. Any error without a case of its own is reported as
// a damaged header.
std::string Reason(const ValueError& e) {
  switch (e.error) {
    case Error::FileType:
      return "not a keyed file with records";
    case Error::Password:
      return "set VLT_PASSWORD to the file's password";
    default:
      return "the header is damaged: restore the file from a backup";
  }
}

}  // namespace

int main(int count, char** arguments) {
  // Only the first argument is tested, so a later -r is taken as a file name.
  const bool repairs = count > 1 && std::strcmp(arguments[1], "-r") == 0;
  const int first = repairs ? 2 : 1;
  if (count <= first) {
    std::fprintf(stderr,
                 "vltcheck FILE...      checks keyed files for damage\n"
                 "vltcheck -r FILE...   rebuilds damaged ones from the records that can be read\n");
    // Differs from 1, so that a script can tell wrong usage from a file that isn't sound.
    return 2;
  }
  // From here on, an unset variable and an empty one are the same.
  const char* password = std::getenv("VLT_PASSWORD");
  if (!password) password = "";
  std::string damaged;
  bool isSound = true;
  for (int i = first; i < count; ++i) {
    const char* name = arguments[i];
    std::string reason;
    try {
      bool isGood = IsSound(name, password);
      if (!isGood && repairs) {
        Repair(name, password);
        // The second check decides, so a file that was repaired successfully doesn't make the exit
        // status 1.
        isGood = IsSound(name, password);
      }
      // Users copy the command that is offered: a name in it must do nothing but name the file.
      if (!isGood) damaged.append(" ").append(QuoteForShell(name));
      // One bad file keeps this false, while the loop still goes on to the others.
      isSound &= isGood;
      continue;
    } catch (const OsError& e) {
      reason = e.number == kOsBusy && !e.missesRight ? "another program has it open"
               : e.number == kOsExists
                   ? "an earlier .damaged or .repaired file is in its folder: move that away first"
                   : OsErrorText(e.number);
      // Advice replaces the usual line of name and reason, so this branch must clear isSound
      // itself before it skips the rest.
      if (!e.advice.empty()) {  // the advice names the file itself
        std::printf("%s\n", Shown(NameToNative(e.advice)).c_str());
        isSound = false;
        continue;
      }
    } catch (const ValueError& e) {
      reason = Reason(e);
    }
    std::printf("%s: %s\n", Shown(name).c_str(), reason.c_str());
    isSound = false;
  }
  // The list holds only files whose check was completed and found faults: an exception jumps past
  // the append. Each name brings its own leading space, hence none after -r.
  if (!damaged.empty() && !repairs)
    std::printf("To repair, while no program has the file open: vltcheck -r%s\n",
                Shown(damaged).c_str());
  return isSound ? 0 : 1;
}
