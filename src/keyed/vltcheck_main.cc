// vltcheck FILE...: finds the faults of keyed files. The exit status is 1 when there is one. For files
// with a password that stands in the environment variable VLT_PASSWORD.
#include <cstdio>
#include <cstdlib>

#include "keyed/check/check.h"
#include "platform/os_error.h"
#include "platform/path.h"

using namespace vlt;

int main(int count, char** arguments) {
  if (count < 2) {
    std::fprintf(stderr, "vltcheck FILE...\nFinds the faults of keyed files.\n");
    return 2;
  }
  const char* password = std::getenv("VLT_PASSWORD");
  bool isSound = true;
  for (int i = 1; i < count; ++i) {
    const char* name = arguments[i];
    try {
      CheckReport report = CheckKeyedFile(NameFromNative(name), password ? password : "");
      for (const std::string& fault : report.faults) std::printf("%s: %s\n", name, fault.c_str());
      if (report.faults.empty())
        std::printf("%s: sound, %llu records, %u keys\n", name,
                    static_cast<unsigned long long>(report.records), report.keys);
      isSound &= report.faults.empty();
    } catch (const OsError& e) {
      std::printf("%s: %s\n", name, OsErrorText(e.number).c_str());
      isSound = false;
    } catch (const ValueError& e) {
      std::printf("%s: %s\n", name,
                  e.error == Error::FileType   ? "no keyed file"
                  : e.error == Error::Password ? "VLT_PASSWORD must hold the file's password"
                                               : "the header is damaged");
      isSound = false;
    }
  }
  return isSound ? 0 : 1;
}
