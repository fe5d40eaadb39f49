/*
 * Creates a file under a random name in TMPDIR, or in /tmp if that isn't set.
 */
#include "platform/temporary_file.h"

#include <sys/random.h>
#include <sys/stat.h>

#include "base/text.h"
#include "platform/path.h"
#include "platform/process.h"

namespace vlt {

TemporaryFile NewTemporaryFile(std::string_view begin, std::string_view end) {
  char random[12];
  if (getrandom(random, sizeof random, 0) != sizeof random) FailOs();
  const std::string folder = EnvironmentValue("TMPDIR").value_or("/tmp");
  const std::string path = NameFromNative(folder) + "/" + std::string(begin) +
                           BytesToHex({random, sizeof random}) + std::string(end);
  TemporaryFile made = {File::Create(path), path};
  // Access is set through the descriptor, because the path isn't valid before Publish(): only the
  // owner may read and write.
  if (fchmod(made.file.Descriptor(), S_IRUSR | S_IWUSR) != 0) FailOs();
  return made;
}

}  // namespace vlt
