// A file that a program changes again and again, mostly at its end, and that survives crashes:
// other readers, and the next program after a crash in the middle of a change, find it as it was
// before that change or after it.
//
// A change within one page is written in place, since the system never stops inside a page. Any
// other change goes into a copy beside the file, and the two exchange their names. So the copy only
// has to catch up with the last few pages.
//
// Changes by other programs are never lost: a file that is no longer as it was read isn't changed.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>

#include "platform/file.h"

namespace vlt {

class CrashSafeFile {
 public:
  CrashSafeFile(std::string_view name, const FileInfo& whenRead);
  ~CrashSafeFile();
  CrashSafeFile(const CrashSafeFile&) = delete;

  size_t Read(uint64_t at, char* to, size_t room);  // returns fewer bytes only at the end
  // Replaces these bytes by a text, which must not be shorter. Returns false, and changes nothing,
  // if another program has changed the file.
  bool Replace(uint64_t from, uint64_t to, std::string_view text);
  void Sync();  // returns when the changes would survive a power cut

 private:
  void Open();
  FileInfo ReadInfo();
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
  File file_, copy_;   // open from the first change on
  uint64_t same_ = 0;  // up to here, the copy has the same bytes as the file
  FileId copyId_;
  uint64_t copySize_ = 0;
  bool isLocal_ = true;        // not on a file server
  std::string path_, suffix_;  // the file's path in the system's form; the copy has the suffix
  int64_t changedAt_ = 0;      // nanoseconds since 1970
  std::string tail_;           // the end of the file, at least where the copy differs

  // Nobody else changes the file while its gate is locked (isShut_). Locking takes longer than a
  // change, so the gate stays locked from one change to the next. A thread unlocks it when no more changes come.
  std::mutex gate_;
  std::condition_variable wake_;
  bool isShut_ = false, isQuiet_ = false, isOver_ = false;
  std::thread watcher_;
};

}  // namespace vlt
