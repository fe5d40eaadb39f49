#include "platform/machine_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace vlt {

// A system may refuse to open another user's file with O_CREAT in a folder that everybody can write
// to. So the file is created only if there is none.
File OpenMachineFile(const std::string& name) {
  for (const char* folder : {"/run/lock/", "/tmp/"}) {
    const std::string path = folder + name;
    if (access(path.c_str(), F_OK) != 0) {
      const int made = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0666);
      if (made < 0 && errno != EEXIST) continue;
      if (made >= 0) {
        fchmod(made, 0666);  // whatever the umask removes
        close(made);
      }
    }
    return File::Open(path);
  }
  FailOs();
}

}  // namespace vlt
