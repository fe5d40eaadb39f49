// The debugger of a program that a client shows: its windows are there, and it works where the program runs. Both
// ends have one, and tell each other what somebody has changed in it:
//
//   . s   wishes    of the program's end. A client that has never got them offers no debugger
//   . a             asks for those of the client, which says 00 FD 02 when they are new
//   . w   watches   what has come out of each: the number of its lines, and these
//   . b   number    the breakpoint that has stopped the program
//   . p   text      a line of the trace
#pragma once

#include <functional>
#include <memory>

#include "devices/remote/client_link.h"
#include "devices/remote/frame.h"
#include "host/debugger/debugger.h"

namespace vlt {

// At the program's end.
class DebuggerAtClient {
 public:
  // Null where the settings file here does not offer the debugger: who may run a program need not be one who may
  // look into it.
  static std::unique_ptr<DebuggerAtClient> For(Interpreter& in, Debugger& debugger);
  ~DebuggerAtClient();

 private:
  DebuggerAtClient(Interpreter& in, Debugger& debugger, ClientLink& link);
  void TakeNews();
  void Changed(Debugger::Tool tool);
  void TellWishes();

  Interpreter& in_;
  Debugger& debugger_;
  ClientLink& link_;
  std::string known_;  // the wishes that both ends have
  bool takes_ = false;
  int news_ = 0;  // a timer
};

// At the client, whose debugger is there to show only.
class DistantDebugger {
 public:
  // `tell` says that there is something new.
  DistantDebugger(Debugger& debugger, std::function<void()> tell);
  ~DistantDebugger();

  std::string Answer(const Frame& frame);

 private:
  void Changed();
  void TakeFromThere();

  Debugger& debugger_;
  const std::function<void()> tell_;
  const std::function<void(Debugger::Tool)> show_;
  std::string known_;
  bool takes_ = false;
};

}  // namespace vlt
