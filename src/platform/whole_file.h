// Files that are read and written in one piece: programs, settings, logs.
// Names are the program's (path.h); a refusal is an OsError (os_error.h).
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/file.h"

namespace vlt {

class WaitPoint;

// kOsBusy while somebody has it alone, who gets half a second.
std::string ReadWholeFile(std::string_view name, Links links = Links::kFollowed);

// A plain file at or below a folder, wherever the name tries to lead. Nothing for any other. Both are
// named as the system does.
std::optional<std::string> ReadWithin(const std::string& folder, const std::string& name);

// The new content replaces the old at one moment: whoever reads gets one of the two whole, also
// after a power cut. Rights stay as they are. kOsBusy while somebody has the file open, who gets half a
// second to close it. A device or pipe is written to, and so is a file whose folder the user may not change.
void WriteWholeFile(std::string_view name, std::string_view content, WaitPoint* wait = nullptr);
// The same for somebody else, whose path was checked: see held_folder.h.
void WriteCheckedFile(std::string_view path, std::string_view content);

// The same for a content that is made of the old one, which is empty where there is no file: what others
// write meanwhile is never lost.
void ChangeWholeFile(std::string_view name,
                     const std::function<std::string(std::string_view old)>& change);

// The next content of a file, which is written piece by piece. Until it takes the old one's place others read that,
// also when nothing comes of this one or the process dies.
class Successor {
 public:
  // Nobody else has the old one open. Where its folder may not be changed it is written itself.
  explicit Successor(File old);

  File file;
  void TakePlace();

 private:
  File old_;
  std::string path_, temporary_;
};

// Adds to the end, in one piece among other writers; makes the file when there is none.
void AppendToFile(std::string_view name, std::string_view text);

}  // namespace vlt
