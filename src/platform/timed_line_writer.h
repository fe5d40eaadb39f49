// Writes to a terminal that may be slow. If it takes no bytes for 30 seconds, it counts as gone. A
// process that is asked to end waits only one second for it.
#pragma once

#include "platform/console.h"
#include "platform/wait.h"

namespace vlt {

class TimedLineWriter : public TerminalLine {
 public:
  explicit TimedLineWriter(WaitPoint& wait) : wait_(wait) {}
  void Write(std::string_view bytes) final;
  bool IsGone() const final { return isGone_; }

 protected:
  // Returns how many of the bytes the terminal takes now. Throws OsError if it is gone.
  virtual size_t Send(std::string_view bytes) = 0;

  bool isGone_ = false;

 private:
  WaitPoint& wait_;
};

}  // namespace vlt
