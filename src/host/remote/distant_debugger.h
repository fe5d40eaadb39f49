// Remote debugger for a program that a client shows: its windows are on the client, and it works
// where the program runs. Both sides have a Debugger object and tell each other about changes:
//
//   . s   state     of the program's side. A client that has never received it offers no debugger
//   . a             requests that of the client, which sends 00 FD 02 when it has changed
//   . w   watches   the results of each watch: the number of its lines, then the lines
//   . b   number    the breakpoint that has stopped the program
//   . p   text      a line of the trace
#pragma once

#include <functional>
#include <memory>

#include "devices/remote/client_link.h"
#include "devices/remote/frame.h"
#include "host/debugger/debugger.h"

namespace vlt {

// The program's side.
class DebuggerAtClient {
 public:
  // Returns null if the settings file here doesn't offer the debugger: a user who may run a program
  // isn't necessarily allowed to debug it.
  static std::unique_ptr<DebuggerAtClient> For(Interpreter& in, Debugger& debugger);
  ~DebuggerAtClient();

 private:
  DebuggerAtClient(Interpreter& in, Debugger& debugger, ClientLink& link);
  void TakeNews();
  void Changed(Debugger::Tool tool);
  void SendSharedState();

  Interpreter& in_;
  Debugger& debugger_;
  ClientLink& link_;
  std::string known_;  // the state that both sides have
  bool takes_ = false;
  int news_ = 0;  // timer that fetches the client's changes
};

// The client's side, whose debugger only shows the results.
class RemoteDebugger {
 public:
  // `tell`: called when there are changes for the program's side.
  RemoteDebugger(Debugger& debugger, std::function<void()> tell);
  ~RemoteDebugger();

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
