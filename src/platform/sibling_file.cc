#include "platform/sibling_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/followed_links.h"
#include "platform/path.h"

namespace vlt {

File CreateSibling(const File& file, std::string_view suffix) {
  return CreateSiblingAt(file.SystemPath().append(suffix), file);
}

File CreateSiblingAt(const std::string& path, const File& file) {
  const ResolvedPath name = ResolveParent(path, Links::kRefused);
  const int made = open(name.path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC,
                        S_IRUSR | S_IWUSR);
  if (made < 0) return {};
  file.GiveRightsTo(made);
  close(made);
  return File::Open(PathOfEntry(path), Access::kReadWrite, Sharing::kUnseen, Links::kRefused);
}

}  // namespace vlt
