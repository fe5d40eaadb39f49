// A line whose other end takes bytes as fast as it likes. One that takes none for half a minute has nobody at it. Nor does it
// keep the process from ending.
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
