// Remote debugging of a program without a screen, over TCP:
//
//     ./run '-E:;9001;9002' night.bas >log &        nc localhost 9001
//
// Commands and their answers use the first port, notices ("started", "suspended client",
// "terminated") the second.
//
// If a host is given before the first ";", the interpreter connects to it. Otherwise it listens on
// this machine only, and accepts only programs of the same user and of root. A browser is one of
// these, so any web page that the developer opens could send commands. Therefore a connection is
// closed if its first line isn't exactly a command.
//
//     suspend   resume   step   stack   var LEVEL NAME   exit
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"
#include "platform/socket.h"
#include "platform/wait.h"

namespace vlt {

class DebugLink {
 public:
  // Returns null and logs a line if the ports can't be opened.
  static std::unique_ptr<DebugLink> Open(Interpreter& in, WaitPoint& wait,
                                         std::string_view addresses);
  ~DebugLink();

  // Waits before the first program, for up to ten seconds, until a debugger says how to continue.
  void AwaitResume();
  bool IsConnected() const { return commands_.connection.IsOpen(); }
  // The program has stopped and has no terminal with a user. Waits for a command of the debugger.
  // Returns false if it ends the program.
  bool WaitForCommand();
  // The program has stopped at a terminal, where the prompt appears. The prompt takes the commands
  // of both.
  void PromptComes();
  void PromptTakes(std::string_view command);

 private:
  struct End {
    Socket listener, connection;
    int watch = 0;         // number at the wait point
    bool isKnown = false;  // the peer has sent a valid command
  };

  enum Command { kNothing, kResume, kStep, kExit };

  DebugLink(Interpreter& in, WaitPoint& wait) : in_(in), wait_(wait) {}
  bool Connect(End& end, const std::string& host, int port);
  void Accept(End& end);
  void Watch(End& end);
  void Receive(End& end);
  void CutOff(End& end);
  void RunLine(std::string_view line);
  void SetCommand(Command command);
  void Stands();
  void Say(End& end, std::string_view text);
  void Notice(std::string_view text) { Say(notices_, text); }

  Interpreter& in_;
  WaitPoint& wait_;
  End commands_, notices_;
  std::string received_;
  bool standsStill_ = true;  // the program is stopped; true until the first "resume"
  bool steps_ = false;       // the program will stop again after its next line
  bool isPrompt_ = false;    // the program is stopped at the prompt
  Command command_ = kNothing;
};

}  // namespace vlt
