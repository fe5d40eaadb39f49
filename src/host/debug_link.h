// A line by which a developer looks into a program that has no screen:
//
//     ./run '-E:;9001;9002' night.bas >log &        nc localhost 9001
//
// Commands and their answers go over the first port, notices ("started", "suspended client", "terminated") over
// the second.
// With a host in front of the first ";" the interpreter connects there. It listens on this machine only, and
// only to the same user's programs and root's. A browser is one of these, and any page that the developer looks at could
// give commands by it: so whoever's first line is more or less than a command is cut off.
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
  // False, with a line in the log, when the ports are not to be had.
  static std::unique_ptr<DebugLink> Open(Interpreter& in, WaitPoint& wait,
                                         std::string_view addresses);
  ~DebugLink();

  // Before the first program: whoever wants to be there from the start has ten seconds.
  void AwaitResume();
  bool HasSomebody() const { return commands_.connection.IsOpen(); }
  // The program has stopped, and nobody is at its terminal. False: it ends.
  bool StandStill();
  // At a terminal the prompt comes. It takes commands of both.
  void PromptComes();
  void PromptTakes(std::string_view command);

 private:
  struct End {
    Socket listener, connection;
    int watch = 0;         // at the wait point
    bool isKnown = false;  // has begun by a command
  };

  enum Wish { kNothing, kResume, kStep, kExit };

  DebugLink(Interpreter& in, WaitPoint& wait) : in_(in), wait_(wait) {}
  bool Connect(End& end, const std::string& host, int port);
  void Accept(End& end);
  void Watch(End& end);
  void Receive(End& end);
  void CutOff(End& end);
  void RunLine(std::string_view line);
  void Want(Wish wish);
  void Stands();
  void Say(End& end, std::string_view text);
  void Notice(std::string_view text) { Say(notices_, text); }

  Interpreter& in_;
  WaitPoint& wait_;
  End commands_, notices_;
  std::string received_;
  bool standsStill_ = true;  // until the first "resume"
  bool steps_ = false;       // it will stand still again after its next line
  bool isPrompt_ = false;    // where it stands still
  Wish wish_ = kNothing;
};

}  // namespace vlt
