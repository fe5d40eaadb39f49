#include "host/remote/client.h"

#include <algorithm>
#include <array>
#include <iostream>

#include "base/bytes.h"
#include "base/characters.h"
#include "base/encoding.h"
#include "base/terminal_text.h"
#include "base/text.h"
#include "channels/channels.h"
#include "controls/controls.h"
#include "controls/read_values.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "devices/remote/answers.h"
#include "host/remote/client_permissions.h"
#include "host/remote/distant_debugger.h"
#include "host/remote/screen_answers.h"
#include "host/session.h"
#include "host/start.h"
#include "host/terminal_channel.h"
#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/signals.h"
#include "platform/socket.h"
#include "platform/standard_streams.h"
#include "terminal/dialogs.h"
#include "terminal/input_ring.h"
#include "terminal/screen.h"

namespace vlt {
namespace {

constexpr std::string_view kScheme = "ssh://";
constexpr std::string_view kEnded("\0\xFD\1", 3);
constexpr int kBeat = 10'000;  // milliseconds
constexpr char kMark = '\x16';
constexpr size_t kMuchUnsent = size_t{1} << 20;
constexpr int kPatience = 6;  // presses of Ctrl+C; the same as for a local program (signals.h)

// The standard error output of ssh and of the remote program. While a terminal is open, it is held
// back until the end, so that it appears below the last screen; if there is much of it, only the
// end is kept. The other machine may be untrusted: control characters are removed before a terminal
// gets the text.
class Complaints {
 public:
  Complaints(WaitPoint& wait, Socket socket) : wait_(wait), socket_(std::move(socket)) { Watch(); }
  ~Complaints() {
    Take();
    if (watch_) wait_.Forget(watch_);
    Show(text_);
  }
  void Hold() { holds_ = true; }
  // Inserts `news` before the text. Returns the text that has arrived within three seconds.
  std::string Head(std::string_view news) {
    constexpr int kSoon = 3000;  // milliseconds
    wait_.Until([this] { return !watch_ || SignalPending(); }, kSoon, Awaited::kTime);
    const std::string said = text_;
    text_.insert(0, std::string(news) + "\n");
    return said;
  }

 private:
  void Watch() {
    watch_ = wait_.OnReadable(socket_.Descriptor(), [this] { Take(); });
  }
  void Take() {
    std::array<char, 4096> bytes;
    try {
      while (const std::optional<size_t> count = socket_.Receive(bytes.data(), bytes.size())) {
        if (*count == 0 && watch_) wait_.Forget(std::exchange(watch_, 0));
        if (*count == 0) break;
        text_.append(bytes.data(), *count);
        if (holds_ && text_.size() > kMostKept) text_.erase(0, text_.size() - kMostKept);
      }
    } catch (const OsError&) {
    }
    if (holds_) return;
    size_t whole = WholeUtf8(text_);
    if (whole > 0 && text_[whole - 1] == '\r') --whole;  // may be part of a line end
    Show(std::string_view(text_).substr(0, whole));
    text_.erase(0, whole);
  }
  static void Show(std::string_view text) {
    constexpr int kStandardError = 2;
    std::cerr << (IsTerminal(kStandardError) ? WithoutControls(text) : text);
  }

  static constexpr size_t kMostKept = 65536;

  WaitPoint& wait_;
  Socket socket_;
  int watch_ = 0;
  std::string text_;
  bool holds_ = false;
};

class Client {
 public:
  Client(Session& session, Terminal& terminal, WaitPoint& wait, Socket& link,
         ClientPermissions& permissions)
      : in_(session.interpreter()),
        terminal_(terminal),
        wait_(wait),
        link_(link),
        permissions_(permissions),
        frames_(static_cast<size_t>(in_.memory.limit)),
        debugger_(session.debugger(), [this] { Send(ClientLink::kDebuggerNews); }) {}
  ~Client() {
    for (int number : {readWatch_, writeWatch_})
      if (number) wait_.Forget(number);
    in_.host->StopTimer(beat_);
  }

  enum End {
    kOver,    // the program has said goodbye, or this terminal is gone
    kLeft,    // the user has closed the connection; the program may continue
    kBroken,  // the connection has ended without a goodbye
  };
  End Run() {
    beat_ = in_.host->StartTimer(kBeat, [this] { Send(ClientLink::kStillThere); });
    while (!isOver_ && !IsDeserted()) {
      if (!readWatch_ && !isReady_ && !isHeldUp_) AwaitFrames();
      terminal_.AwaitKey([this] { return isReady_ || SignalPending() || StopPending(); },
                         isAwaited_ && !hasEnded_);
      if (StopPending()) Stop();
      PassInterrupt();
      SendKeys();
      OfferEnd();
      if (isReady_ && !isOver_) Receive();
    }
    if (isLeft_) return kLeft;
    return hasSaidGoodbye_ || IsDeserted() ? kOver : kBroken;
  }

 private:
  bool IsDeserted() const { return EndRequested() || terminal_.IsGone(); }

  // Tells the program that this process is being suspended. Otherwise it would take the silence for
  // a lost connection.
  void Stop() {
    Send(ClientLink::kStopped);
    stopsHeldBack_.reset();
    stopsHeldBack_.emplace();
    Send(ClientLink::kStillThere);
  }

  // Nothing more is read while a request is handled, so a program that sends without end has to
  // wait.
  void AwaitFrames() {
    readWatch_ = wait_.OnReadable(link_.Descriptor(), [this] {
      isReady_ = true;
      wait_.Forget(std::exchange(readWatch_, 0));
    });
  }

  // Ctrl+C belongs to the remote program. If the user presses it repeatedly and no other key, the
  // program doesn't react to it or keeps asking the same question. Then this offers to end the
  // connection.
  void OfferEnd() {
    if (InterruptsSoFar() - interruptsBefore_ <= kPatience) return;
    do {
      interruptsBefore_ = InterruptsSoFar();
      isLeft_ = permissions_.MayEnd();
    } while (InterruptsSoFar() != interruptsBefore_ && !isLeft_);  // another Ctrl+C is no answer
    isOver_ |= isLeft_;
  }

  void PassInterrupt() {
    if (InterruptPending() && terminal_.TakeInterrupt(isAwaited_)) Send(ClientLink::kInterrupt);
  }

  void SendKeys() {
    using Wanted = Terminal::Wanted;
    std::string keys;  // sent in one piece: the program must not ask for the next key in between
    Wanted wanted = isAwaited_ ? Wanted::kNow : asksForKeys_ ? Wanted::kNotYet : Wanted::kAlong;
    for (std::string key; !(key = terminal_.TakeKey(wanted)).empty();) {
      if (key[0] == kMark) continue;  // the program would take it for an answer
      keys += key;
      // The program may now open the form for which the next key is meant, or ask where the mouse is.
      if (key.ends_with('\r') || IsMouseEvent(key)) break;
      if (wanted == Wanted::kNow) wanted = Wanted::kAlong;
    }
    if (!keys.empty()) {
      isAwaited_ = false;
      interruptsBefore_ = InterruptsSoFar();
      Send(Values() + keys);
    }
    if (!terminal_.ring().ended || hasEnded_ || !isAwaited_) return;
    hasEnded_ = true;
    Send(kEnded);
  }

  // Returns the changed values of controls, so that READ in the program needs no round trip.
  // Returns nothing after a refused request, which the next READ must report. If `isAwaited_` is
  // still set, the program's wait for a key has timed out; then the program must ask for the
  // values.
  std::string Values() {
    if (!takesValues_ || isAwaited_ || refused_ || !terminal_.addition()) return {};
    const std::string news = values_.Changes(gui::Controls::Of(terminal_), position_);
    return LongNews(ClientLink::kValues, news);
  }

  static std::string LongNews(std::string_view kind, std::string_view news) {
    std::string told(kind);
    AppendBig<uint32_t>(told, static_cast<uint32_t>(news.size()));
    return told.append(news);
  }

  std::string Refusal(const RemoteAnswer& refused) const {
    const std::string reasons =
        takesReasons_ ? LongNews(ClientLink::kReasons, refused.data) : std::string();
    return reasons + RefusalText(static_cast<int>(*refused.refusal));
  }

  void Send(std::string_view bytes) {
    toSend_ += bytes;
    SendMore();
  }
  void SendMore() {
    try {
      while (!toSend_.empty()) {
        const std::optional<size_t> sent = link_.Send(toSend_);
        if (!sent) break;
        toSend_.erase(0, *sent);
      }
    } catch (const OsError&) {  // the program's last output may still have to be read
      toSend_.clear();
    }
    if (toSend_.empty() && writeWatch_) wait_.Forget(std::exchange(writeWatch_, 0));
    if (toSend_.empty() && std::exchange(isHeldUp_, false)) isReady_ = true;
    if (!toSend_.empty() && !writeWatch_)
      writeWatch_ = wait_.OnWritable(link_.Descriptor(), [this] { SendMore(); });
  }

  // A program that sends requests but doesn't read the answers has to wait, too.
  void Receive() {
    std::array<char, 65536> bytes;
    isReady_ = false;
    try {
      const std::optional<size_t> count = link_.Receive(bytes.data(), bytes.size());
      isOver_ |= count == 0;
      frames_.Add({bytes.data(), count.value_or(0)});
      Frame frame;
      for (FrameReader::Found found; !isOver_ && !(isHeldUp_ = toSend_.size() > kMuchUnsent) &&
                                     (found = frames_.Take(frame)) != FrameReader::kNothing;)
        Serve(frame, found), OfferEnd();
    } catch (const OsError&) {
      isOver_ = true;
    } catch (const ValueError&) {  // a frame that exceeds the size limit
      isOver_ = true;
    }
  }

  static bool IsOneOf(char command, std::string_view commands) {
    return commands.find(command) != commands.npos;
  }

  RemoteAnswer CarryOut(const Frame& frame) {
    if (frame.command != '.') return AnswerFrame(in_, permissions_, frame);
    RemoteAnswer made;
    made.refusal = CatchError(in_, [&] { made.data = debugger_.Answer(frame); });
    return made;
  }

  void Serve(const Frame& frame, FrameReader::Found found) {
    if (found == FrameReader::kDamaged) {
      if (frame.isAnswered) Send(kFrameAgain);
      return;
    }
    if (frame.command == 'w') {  // the program waits for a key
      isAwaited_ = true;
      return;
    }
    if (frame.command == kAnswerAgain) return Send(answer_);
    position_ += static_cast<int64_t>(frame.payload.size());
    isOver_ = hasSaidGoodbye_ = frame.command == 'z';
    const bool changes = !IsOneOf(frame.command, "* .") && !isOver_;
    // An earlier change was refused for which the program didn't wait. Report it now that the
    // program waits for an answer.
    if (frame.isAnswered && changes && refused_) {
      answer_ = Refusal(*std::exchange(refused_, std::nullopt));
      return Send(answer_);
    }
    const RemoteAnswer made = isOver_ ? RemoteAnswer() : CarryOut(frame);
    if (frame.command == ' ') TakeAbilities(frame);
    isOver_ |= IsDeserted();
    // The answer of a box that closed because of this is invalid.
    if (isOver_ && frame.command != 'z') return;
    if (!frame.isAnswered) {
      const bool matters = !IsOneOf(frame.command, "Pe$.");
      if (made.refusal && matters && !refused_) refused_ = made;
      return;
    }
    // The interrupt may have ended the wait for a record lock: the program must know the reason.
    PassInterrupt();
    answer_ = made.refusal ? Refusal(made) : AnswerText(made.data, LinkKind::kTerminal);
    Send(gui::ValueReporter::MayChange(frame.command) ? Values() + answer_ : answer_);
  }

  void TakeAbilities(const Frame& frame) {
    FieldReader fields(frame.payload);
    fields.Short();  // the level of its features
    const int knows = fields.Long();
    takesValues_ = knows & ClientLink::kKnowsValues;
    takesReasons_ = knows & ClientLink::kKnowsReasons;
    asksForKeys_ = knows & ClientLink::kAsksForKeys;
    position_ = 0;
  }

  Interpreter& in_;
  Terminal& terminal_;
  WaitPoint& wait_;
  Socket& link_;
  ClientPermissions& permissions_;
  FrameReader frames_;
  RemoteDebugger debugger_;
  std::string toSend_, answer_;
  std::optional<RemoteAnswer> refused_;
  gui::ValueReporter values_;
  int64_t position_ = 0;  // bytes of handled requests, as ClientLink counts them
  bool takesValues_ = false, takesReasons_ = false;  // the program supports these messages
  bool asksForKeys_ = false;  // the program gets keys only when it asks for them
  int readWatch_ = 0, writeWatch_ = 0, beat_ = 0;
  int interruptsBefore_ = InterruptsSoFar();  // at the last other key
  bool isReady_ = false, isOver_ = false, hasSaidGoodbye_ = false;
  bool isLeft_ = false;    // by the user, whatever the program does
  bool isHeldUp_ = false;  // until the program has received its answers
  bool isAwaited_ = false, hasEnded_ = false;
  std::optional<StopsDelayed> stopsHeldBack_{std::in_place};
};

// Tells the user why the window closes. On a text terminal, the message appears below the last
// screen.
void TellOfBreak(Terminal& terminal, const std::string& host, Complaints& complaints) {
  constexpr size_t kMostInBox = 2000;
  const std::string news =
      "The program at " + host + " is no longer connected. Data that it had not saved is lost.";
  const std::string said = WithoutControls(complaints.Head(news));
  if (terminal.kind() != Terminal::Kind::kWindow) return;
  ui::Question box{.icon = ui::Question::kError, .title = host, .text = news};
  if (!said.empty())
    box.text += "\n\n" + FromUtf8(said.substr(said.size() - std::min(said.size(), kMostInBox)));
  box.buttons = {"OK"};
  box.atEscape = 1;
  box.givesRights = true;  // ignores keys that were typed for the program
  terminal.dialogs().Ask(box);
}

}  // namespace

std::optional<RemoteProgram> FindRemoteProgram(const std::vector<std::string>& words) {
  const auto isAddress = [](std::string_view word) { return BeginsIgnoringCase(word, kScheme); };
  const auto address = std::ranges::find_if(words, isAddress);
  if (address == words.end()) return std::nullopt;
  RemoteProgram remote;
  remote.ownWords.assign(words.begin(), address);
  if (HasProgramOrArguments(remote.ownWords)) return std::nullopt;
  remote.arguments.assign(address + 1, words.end());
  if (!remote.arguments.empty() && EqualIgnoringCase(remote.arguments[0], "-ARG"))
    remote.arguments.erase(remote.arguments.begin());

  const std::string_view rest = std::string_view(*address).substr(kScheme.size());
  const size_t slash = std::min(rest.find('/'), rest.size());
  std::string_view host = rest.substr(0, slash);
  remote.section = std::string(kScheme).append(host);
  remote.program = rest.substr(std::min(slash + 1, rest.size()));
  const size_t colon = host.rfind(':');
  if (colon != host.npos && host.find(']', colon) == host.npos) {
    remote.port = host.substr(colon + 1);
    host = host.substr(0, colon);
  }
  remote.host = host;
  // An IPv6 address is written in brackets, which ssh doesn't accept.
  std::erase_if(remote.host, [](char c) { return c == '[' || c == ']'; });
  const bool isPlain = std::ranges::all_of(remote.host, [](char c) { return c > ' ' && c < 127; });
  const bool isNumber = std::ranges::all_of(remote.port, IsDigit);
  const size_t at = remote.host.find('@');
  const bool isOption =
      remote.host.starts_with('-') || (at != host.npos && remote.host.find('-', at) == at + 1);
  if (remote.host.empty() || !isPlain || !isNumber || isOption || remote.program.empty())
    Fail(Error::FileName);
  if (remote.program.starts_with('-')) remote.program.insert(0, "./");
  return remote;
}

std::string CommandThere(const RemoteProgram& remote, std::string_view interpreter) {
  std::string command = "env VLTTERM=remote ";
  command += QuoteForShell(interpreter) + " " + QuoteForShell(remote.program);
  if (!remote.arguments.empty()) command += " -ARG";
  for (const std::string& argument : remote.arguments) command += " " + QuoteForShell(argument);
  return command;
}

int ShowRemoteProgram(const RemoteProgram& remote, const StartOptions& options, WaitPoint& wait,
                      const std::function<std::unique_ptr<Terminal>()>& openTerminal) {
  CatchSignals();
  ClientPermissions permissions(remote, options.settingsFile);
  std::vector<std::string> ssh = {ToUtf8(EnvironmentValue("VLTSSH").value_or("ssh")), "-T", "-o",
                                  "ServerAliveInterval=10"};
  if (!remote.port.empty()) ssh.insert(ssh.end(), {"-p", remote.port});
  ssh.insert(ssh.end(),
             {"--", remote.host, NameToNative(CommandThere(remote, permissions.Interpreter()))});

  const bool asksInWindow = EnvironmentValue("VLTTERM") == "window";
  if (asksInWindow) {
    SetEnvironmentValue(kAsksForPassword, "1");
    SetEnvironmentValue("SSH_ASKPASS", ProgramPath());
    SetEnvironmentValue("SSH_ASKPASS_REQUIRE", "force");
  }
  auto [link, theirs] = Socket::Pair();
  auto [errors, theirErrors] = Socket::Pair();
  int process;
  try {
    process = StartProgram(ssh, theirs.Descriptor(), theirs.Descriptor(), theirErrors.Descriptor());
  } catch (const OsError& error) {
    throw std::runtime_error("Programs on other machines need " + ssh[0] + ": " +
                             OsErrorText(error.number));
  }
  // An interpreter that the program starts here later must not become a password prompt.
  if (asksInWindow) ForgetEnvironmentValue(kAsksForPassword);
  theirs.Close();
  theirErrors.Close();
  Complaints complaints(wait, std::move(errors));

  // Wait for the program's first output before opening the terminal: until then, ssh may ask for a
  // password on the tty.
  bool hasBegun = false;
  const int watch = wait.OnReadable(link.Descriptor(), [&] { hasBegun = true; });
  wait.Until([&] { return hasBegun || SignalPending(); });
  wait.Forget(watch);
  bool isDeserted = false, isBroken = false;
  if (hasBegun && !link.IsAtEnd()) {
    complaints.Hold();
    const std::unique_ptr<Terminal> terminal = openTerminal();
    Session session(options, wait, *terminal);
    session.debugger().ShowOnly();
    if (!session.Begin()) return 1;
    Interpreter& in = session.interpreter();
    in.level->program->name = FileNamePart(remote.program);  // used as the title of print jobs
    // A mnemonic that can't be shown here must not suppress the output after it.
    in.parameters[param::kIgnoreMnemonicErrors] = 1;
    terminal->screen().alwaysIgnoreErrors = true;
    RegisterScreenAnswers(in, permissions);
    permissions.AskAt(*terminal);
    const Client::End end = Client(session, *terminal, wait, link, permissions).Run();
    if (end == Client::kLeft) AskToEnd(process);
    isBroken = end == Client::kBroken;
    if (isBroken) TellOfBreak(*terminal, remote.host, complaints);
    // Don't close windows here: the program has closed its own, and the others belong to the screen
    // above its last message.
    TerminalChannelOf(in, *FindChannel(in, 0))->KeepWindows();
    session.End();
    if (!isBroken && !EndRequested()) terminal->AwaitReader();
    isDeserted = terminal->IsGone();
  }
  link.Close();
  // A remote program that has lost its client ends within seconds. Don't wait longer than that if
  // the user has gone or the connection is broken.
  constexpr int kUntilItEnds = 10'000;  // milliseconds
  const bool waits = !isDeserted && !isBroken && !EndRequested();
  return EndOfProgram(process, waits ? -1 : kUntilItEnds);
}

int AskForPassword(const std::string& prompt, Terminal& terminal) {
  terminal.Write(prompt);
  terminal.Mnemonic(MnemonicCode("EE"));
  const LineInput input = terminal.ReadLine({});
  if (input.end != LineInput::End::kKey) return 1;
  std::cout << ToUtf8(input.text) << "\n";
  return 0;
}

}  // namespace vlt
