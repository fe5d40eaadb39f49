// A line whose other end takes bytes as fast as it likes. When it has taken none for half a minute, nobody is there any more.
// A process that is to end waits only a second for it.
#pragma once

#include "platform/console.h"
#include "platform/wait.h"

namespace vlt {

class PatientLine : public TerminalLine {
 public:
  explicit PatientLine(WaitPoint& wait) : wait_(wait) {}
  void Write(std::string_view bytes) final;
  bool IsGone() const final { return isGone_; }

 protected:
  // How many of them the other end takes now. OsError once it is gone.
  virtual size_t Send(std::string_view bytes) = 0;

  bool isGone_ = false;

 private:
  WaitPoint& wait_;
};

}  // namespace vlt
