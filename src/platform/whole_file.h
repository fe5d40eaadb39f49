// Reads and writes whole files: programs, settings, logs.
// Names are those of programs (path.h). Functions throw OsError (os_error.h) if the system refuses something.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/file.h"

namespace vlt {

class WaitPoint;

// Throws kOsBusy if another program has the file alone for more than half a second.
std::string ReadWholeFile(std::string_view name, Links links = Links::kFollowed);

// Reads a plain file below a folder. Returns nothing if there is none, or if the name leads out of
// the folder, also through links. Both names are in the system's form.
std::optional<std::string> ReadWithin(const std::string& folder, const std::string& name);

// Replaces the content of a file atomically: readers get the old or the new content as a whole,
// also after a power cut. The rights of the file stay. Throws kOsBusy if another program has the
// file open for more than half a second. Writes directly to a device or pipe, and to a file in a
// folder that the user may not change.
void WriteWholeFile(std::string_view name, std::string_view content, WaitPoint* wait = nullptr);
// Does the same on behalf of another user, whose path was checked: see folder_handle.h.
void WriteCheckedFile(std::string_view path, std::string_view content);

// Does the same with content that `change` makes from the old content, which is empty if there is
// no file. Changes that others make meanwhile are never lost.
void ChangeWholeFile(std::string_view name,
                     const std::function<std::string(std::string_view old)>& change);

// Replaces the content of a file that is written piece by piece. Others read the old content until
// TakePlace(), and keep it if that is never called or the process dies.
class ReplacementFile {
 public:
  // `name` is the one by which the old file was opened. If its folder may not be changed, the old
  // file itself is written. Requires: nobody else has the old file open.
  ReplacementFile(File old, std::string_view name);

  File file;
  void TakePlace();

 private:
  File old_;
  std::string path_, temporary_;
};

// Appends a text in one piece, also while other processes append. Creates the file if there is none.
void AppendToFile(std::string_view name, std::string_view text);

}  // namespace vlt
