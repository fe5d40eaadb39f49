// A file that a program adds to again and again, mostly at its end. Whoever reads it, and whoever comes
// after a process that died in the middle of a change, finds it as it was before that change or behind it.
//
// A change within one page is written in place: the system never stops inside a page. Every other one
// goes into a copy beside the file, and the two take each other's name. So the copy has to catch up with
// the last few pages only.
//
// Somebody else's changes are never lost: a file that is not as it was read stays as it is.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>

#include "platform/file.h"

namespace vlt {

class AmendedFile {
 public:
  AmendedFile(std::string_view name, const FileInfo& whenRead);
  ~AmendedFile();
  AmendedFile(const AmendedFile&) = delete;

  size_t Read(uint64_t at, char* to, size_t room);  // fewer bytes only at the end
  // Puts a text, which is not shorter, into the place of the bytes between. False, and nothing has
  // happened, when somebody else has changed the file.
  bool Replace(uint64_t from, uint64_t to, std::string_view text);
  void Sync();  // returns when the changes would survive a power cut

 private:
  void Open();
  FileInfo Look();
  bool IsAsKnown();
  void Write(uint64_t from, uint64_t to, std::string_view text, bool isInPlace);
  void MakeCopy();
  void DropCopy();
  bool SwapNames() const;
  void WriteCopy(uint64_t from, uint64_t tailAt);

  void ShutGate();
  void OpenGate();
  void WatchGate();

  std::string name_;
  FileInfo known_;
  File file_, copy_;   // from the first change on
  uint64_t same_ = 0;  // up to there the copy has what the file has
  FileId copyId_;
  uint64_t copySize_ = 0;
  std::string path_, suffix_;  // of the file as the system has it, and what the copy has behind it
  int64_t changedAt_ = 0;      // nanoseconds since 1970
  std::string tail_;           // the end of the file, from where the copy differs or earlier

  // Nobody else changes the file while its gate is shut. To lock it takes longer than a change, so it stays
  // shut from one change to the next; a thread opens it when no more come.
  std::mutex gate_;
  std::condition_variable wake_;
  bool isShut_ = false, isQuiet_ = false, isOver_ = false;
  std::thread watcher_;
};

}  // namespace vlt
