#include "platform/sibling_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/followed_links.h"

namespace vlt {

File CreateSibling(const File& file, std::string_view suffix) {
  const ResolvedPath name = ResolveParent(file.SystemPath().append(suffix), Links::kRefused);
  const int made = open(name.path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC,
                        S_IRUSR | S_IWUSR);
  if (made < 0) return {};
  file.GiveRightsTo(made);
  close(made);
  return file.OpenSibling(suffix, false);
}

}  // namespace vlt
