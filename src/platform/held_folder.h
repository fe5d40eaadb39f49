// Files for somebody else. What he may use is a path that was checked, with all links followed, so none is left in it.
// Another user who may write there can put one in its place before the path is used: here that is Error::Access, and
// what is done reaches the file that was checked or none.
#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "platform/descriptor.h"

namespace vlt {

// Stays the folder that it was, whatever its name comes to stand for.
class HeldFolder {
 public:
  HeldFolder() = default;
  explicit HeldFolder(std::string_view path);
  explicit HeldFolder(Descriptor folder) : folder_(std::move(folder)) {}

  // Of a file in it, there or to be made. Good as long as the folder is held. A link of that name can be erased or
  // replaced by this, and must not be opened.
  std::string PathOf(std::string_view name) const;

 private:
  Descriptor folder_;
};

// A native path of this kind with the folder that it needs.
struct HeldName {
  HeldFolder folder;
  std::string path;
};

}  // namespace vlt
