/*
 * Lets a debugger control the interpreter over two connections, one for commands and their
 * answers, one for notices. The wait point calls Receive when bytes arrive; Receive cuts them into
 * lines, RunLine interprets each, and SetCommand hands the result to the stopped program. A
 * program held in AwaitResume or WaitForCommand finds it in command_, while one at the prompt gets
 * it as input. standsStill_, isPrompt_ and steps_ record which case applies and choose the
 * notices, so they must change together with the program's state.
 */
#include "host/debug_link.h"

#include <algorithm>
#include <array>

#include "base/characters.h"
#include "base/text.h"
#include "builtins/dump.h"
#include "core/command_mode.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "host/prompt.h"
#include "platform/delayed_interrupts.h"
#include "platform/os_error.h"
#include "platform/signals.h"

namespace vlt {
namespace {

constexpr std::string_view kLineEnd = "\r\n";
constexpr int kFirstPatience = 10'000;  // milliseconds
constexpr int kConnectPatience = 50;    // hundredths of a second
constexpr size_t kLongestLine = 4096;

// Returns true if the line is exactly one command. A web page in the developer's browser can reach
// this port, too. It can choose the first word of its request, or some bytes within a handshake,
// but never a whole first line.
bool IsCommandAlone(std::string_view line) {
  constexpr std::string_view kWords[] = {"suspend", "resume", "step", "exit", "stack"};
  line = TrimRight(line);
  if (std::ranges::find(kWords, line) != std::end(kWords)) return true;
  // "var 1 A" is split into "var", the digits "1" and the name "A". A further space or a slash in
  // the rest means that the line holds more than a command.
  if (TakePart(line, " ") != "var") return false;
  return std::ranges::all_of(TakePart(line, " "), IsDigit) && line.find_first_of(" /") == line.npos;
}

}  // namespace

std::unique_ptr<DebugLink> DebugLink::Open(Interpreter& in, WaitPoint& wait,
                                           std::string_view addresses) {
  // The parts are taken in order, so ";9001;9002" gives an empty host, port 9001 for commands and
  // 9002 for notices. If the second port fails, destroying the link also removes the watch of the
  // first.
  const std::string host(TakePart(addresses, ";"));
  const int commands = ToInt(TakePart(addresses, ";"));
  const int notices = ToInt(TakePart(addresses, ";"));
  std::unique_ptr<DebugLink> link(new DebugLink(in, wait));
  if (link->Connect(link->commands_, host, commands) &&
      link->Connect(link->notices_, host, notices))
    return link;
  in.host->Log("The debug link cannot be opened");
  return nullptr;
}

// The last notice needs the connection that is still open here. The watches must go because their
// callbacks hold this object and its ends.
DebugLink::~DebugLink() {
  Notice("terminated");
  for (const End* end : {&commands_, &notices_})
    if (end->watch) wait_.Forget(end->watch);
}

bool DebugLink::Connect(End& end, const std::string& host, int port) {
  try {
    const auto addresses = LookUpInBackground(wait_, host.empty() ? "127.0.0.1" : host, port);
    if (!addresses || addresses->empty()) return false;
    if (host.empty()) {
      end.listener = Socket::Listen(addresses->front());
    } else {
      end.connection = Socket::Connect(addresses->front());
      if (!WaitForDescriptor(in_, {end.connection.Descriptor(), false}, kConnectPatience))
        return false;
      // The wait also ends when the connection is refused, so the outcome has to be asked for
      // separately.
      if (end.connection.Failure()) return false;
      end.isKnown = true;  // the user of this machine has named the host
    }
    Watch(end);
    return true;
  } catch (const OsError&) {
    return false;
  }
}

// Keeps at most one watch for an end: on the connection if it is open, otherwise on the listener.
// The callback remembers which of them it was, so this must be called again after every opening or
// closing. While a debugger is connected, the listener isn't watched, and without a listener a
// closed end stays closed.
void DebugLink::Watch(End& end) {
  if (end.watch) wait_.Forget(std::exchange(end.watch, 0));
  const bool isConnected = end.connection.IsOpen();
  const Socket& socket = isConnected ? end.connection : end.listener;
  if (!socket.IsOpen()) return;
  end.watch = wait_.OnReadable(
      socket.Descriptor(), [this, &end, isConnected] { isConnected ? Receive(end) : Accept(end); });
}

void DebugLink::Accept(End& end) {
  try {
    Socket socket = end.listener.Accept();
    if (socket.IsOpen() && IsPeerTrusted(socket)) end.connection = std::move(socket);
    // Each new peer has to prove itself with a command again, whatever the previous one sent.
    end.isKnown = false;
  } catch (const OsError&) {
  }
  Watch(end);
}

// If the debugger disconnects, a stopped program continues.
void DebugLink::Receive(End& end) {
  std::array<char, 1024> bytes;
  std::optional<size_t> count;
  try {
    count = end.connection.Receive(bytes.data(), bytes.size());
  } catch (const OsError&) {
    count = 0;
  }
  // No count means that nothing can be read yet, while 0 means that the peer has closed. A read
  // error was turned into 0 above, so it ends the connection, too.
  if (!count) return;
  if (*count == 0) {
    end.connection.Close();
    if (&end == &commands_) received_.clear();
    // At the prompt, the user of the terminal can still continue the program, so it isn't resumed
    // there.
    if (&end == &commands_ && !isPrompt_) SetCommand(kResume);
    return Watch(end);
  }
  // The notices end is read only to learn that the peer has gone; its bytes are dropped.
  if (&end != &commands_) return;
  received_.append(bytes.data(), *count);
  // One read may bring several lines or a part of one: "step\r\nsta" runs "step" and keeps "sta"
  // for the next read.
  for (size_t at; (at = received_.find('\n')) != received_.npos;) {
    std::string line = received_.substr(0, at);
    received_.erase(0, at + 1);
    if (line.ends_with('\r')) line.pop_back();
    // Once set, this stays set, so a later mistyped line is answered with "bad" and the connection
    // survives. Empty lines before the first command don't close it either.
    end.isKnown |= IsCommandAlone(line);
    if (!end.isKnown && !line.empty()) return CutOff(end);
    RunLine(line);
  }
  // What remains is a line without an end. The limit keeps the buffer from growing without bound.
  if (received_.size() <= kLongestLine) return;
  if (!end.isKnown) return CutOff(end);
  received_.clear();
}

// Closes a connection whose first line isn't a command. A developer may also have mistyped it, and
// gets an answer.
void DebugLink::CutOff(End& end) {
  // The answer must go out before closing, since Say does nothing on a closed connection. Watch
  // then returns to the listener.
  Say(end, "bad");
  end.connection.Close();
  received_.clear();
  Watch(end);
}

void DebugLink::RunLine(std::string_view line) {
  if (line.starts_with("suspend")) {
    // Undoes what WaitForCommand sets on "exit", so that the interrupted program stops instead of
    // ending. Clearing steps_ makes the next notice "suspended client".
    in_.parameters[param::kEndsInsteadOfPrompt] = 0;
    if (!standsStill_) RequestInterrupt();
    DeliverInterrupts();
    steps_ = false;
  } else if (line.starts_with("resume")) {
    SetCommand(kResume);
  } else if (line.starts_with("step")) {
    if (standsStill_) Notice("resumed step");
    SetCommand(kStep);
  } else if (line.starts_with("exit")) {
    SetCommand(kExit);
  } else if (line.starts_with("stack")) {
    return Say(commands_, DumpCallLevels(in_));
  } else if (line.starts_with("var")) {
    // Removes "var" and its space; the minimum covers a bare "var" of three characters. Levels are
    // counted from 0 by the debugger and from 1 by the dump, so "var 0 A" asks for level 1.
    // Without a name, no answer is sent.
    line.remove_prefix(std::min<size_t>(line.size(), 4));
    const int level = ToInt(TakePart(line, " ")) + 1;
    const std::string_view name = TakePart(line, " ");
    if (name.empty()) return;
    return Say(commands_, DumpNamedVariable(in_, level, name));
  } else {
    return Say(commands_, "bad");
  }
  Say(commands_, "ok");
}

// Ignored while the program runs. Without a prompt, the command is left for the waiting loop; at
// the prompt, nobody reads command_, so the command becomes input.
void DebugLink::SetCommand(Command command) {
  if (!standsStill_) return;
  if (!isPrompt_) {
    command_ = command;
    return;
  }
  constexpr int kNoCommand = -1;  // ends the input, but is no command
  steps_ = command == kStep;
  if (command == kExit) EndInterpreter(in_);
  in_.host->PreInput(steps_               ? Prompt::kRepeatStep
                     : command == kResume ? Prompt::kRunKey
                                          : kNoCommand);
}

// Text that the debugger doesn't receive in time is dropped: a program never waits for its
// debugger.
void DebugLink::Say(End& end, std::string_view text) {
  if (!end.connection.IsOpen()) return;
  try {
    // An answer is one line, so text is cut at its first line feed.
    end.connection.Send(std::string(text.substr(0, text.find('\n'))).append(kLineEnd));
  } catch (const OsError&) {
  }
}

// standsStill_ is true from the start, so SetCommand accepts a command here. After a command, a
// signal or the time limit, command_ is cleared, or the next WaitForCommand would return at once.
void DebugLink::AwaitResume() {
  Notice("started");
  wait_.Until([this] { return command_ != kNothing || SignalPending(); }, kFirstPatience);
  standsStill_ = false;
  command_ = kNothing;
  Notice("resumed client");
}

void DebugLink::Stands() {
  Notice(std::exchange(steps_, false) ? "suspended step" : "suspended client");
  standsStill_ = true;
}

void DebugLink::PromptComes() {
  // Repeated prompts during one stop send only one notice.
  if (!std::exchange(isPrompt_, true)) Stands();
}

void DebugLink::PromptTakes(std::string_view command) {
  // Other commands leave the program stopped, so its state and the debugger's view stay the same.
  // For a step, RunLine has already sent the notice.
  const bool goesOn =
      command.starts_with('.') || command.starts_with(';') || BeginsIgnoringCase(command, "RUN");
  if (!goesOn) return;
  isPrompt_ = standsStill_ = false;
  if (!steps_) Notice("resumed client");
}

bool DebugLink::WaitForCommand() {
  Stands();
  // There is no time limit here: a stopped program waits until a command arrives or its end is
  // requested. A lost command connection counts as "resume", through Receive.
  wait_.Until([this] { return command_ != kNothing || EndRequested(); });
  standsStill_ = false;
  const auto command = std::exchange(command_, kNothing);
  if (command == kExit || EndRequested()) {
    in_.parameters[param::kEndsInsteadOfPrompt] = 1;
    return false;
  }
  steps_ = command == kStep;
  if (steps_) PrepareSteps(in_, ".");
  if (command == kResume) Notice("resumed client");
  return true;
}

}  // namespace vlt
