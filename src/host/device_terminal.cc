#include "host/device_terminal.h"

// Terminals on serial ports and network connections: TERMINAL turns such a channel into a terminal,
// and REDIRECT uses it in place of the session's own.
#include "base/text.h"
#include "channels/channels.h"
#include "channels/kinds/device.h"
#include "channels/kinds/kinds.h"
#include "channels/statements.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "devices/tcp/tcp_channel.h"
#include "host/remote/remote_terminal.h"
#include "host/terminal_channel.h"
#include "host/terminal_functions.h"
#include "platform/timed_line_writer.h"
#include "terminal/screen.h"

namespace vlt {
namespace {

class DeviceLine : public TimedLineWriter {
 public:
  DeviceLine(WaitPoint& wait, std::unique_ptr<Device> device)
      : TimedLineWriter(wait), device_(std::move(device)) {}

  int Input() const override { return device_->Descriptor(); }

  std::string Read() override {
    constexpr char kInterruptKey = 3;
    std::string bytes;
    for (int byte; !isGone_ && (byte = device_->ReadByte()) != Device::kNothing;) {
      isGone_ = byte == Device::kEnd;
      if (byte == kInterruptKey || byte == Device::kBreak)
        RequestInterrupt();
      else if (byte >= 0)
        bytes += static_cast<char>(byte);
    }
    return bytes;
  }

 protected:
  size_t Send(std::string_view bytes) override { return device_->Write(bytes); }

 private:
  std::unique_ptr<Device> device_;
};

// Shares one connection between two successive terminals: TERMINAL WINDOW replaces a terminal by
// one of another kind. The connection closes when all of them have hung up.
class SharedLine : public TerminalLine {
 public:
  SharedLine(std::shared_ptr<TerminalLine> line, bool drawsWindows)
      : line_(std::move(line)), drawsWindows_(drawsWindows) {}
  int Input() const override { return line_->Input(); }
  std::string Read() override { return line_ ? line_->Read() : std::string(); }
  void Write(std::string_view bytes) override {
    if (line_) line_->Write(bytes);
  }
  bool IsGone() const override { return !line_ || line_->IsGone(); }
  void HangUp() override { line_.reset(); }
  // A client that draws windows also counts as another machine if it is connected to a port of this
  // one.
  std::string Address() const override {
    const std::string address = line_ ? line_->Address() : "";
    return drawsWindows_ && address.empty() ? "port" : address;
  }

 private:
  std::shared_ptr<TerminalLine> line_;
  const bool drawsWindows_;
};

// Keeps a terminal alive after it has hung up, as long as code still uses it, such as a dialog that
// waits for the user.
void KeepForHim(WaitPoint& wait, const std::shared_ptr<Terminal>& terminal) {
  constexpr int kAWhile = 1000;  // milliseconds
  wait.After(kAWhile, [&wait, terminal] {
    if (terminal->IsInUse()) KeepForHim(wait, terminal);
  });
}

class DeviceTerminalChannel : public TerminalChannel {
 public:
  DeviceTerminalChannel(Interpreter& i, std::shared_ptr<Terminal> terminal,
                        std::shared_ptr<TerminalLine> line, bool mayCommand)
      : TerminalChannel(i, *terminal),
        mayCommand(mayCommand),
        line_(std::move(line)),
        own_(std::move(terminal)) {}
  ~DeviceTerminalChannel() override {
    if (own_->IsInUse()) KeepForHim(in.host->waitPoint(), own_);
  }
  const bool mayCommand;
  const std::shared_ptr<TerminalLine>& line() const { return line_; }

  // A program that can continue without its terminal ('XC') gets an error. If it keeps asking for
  // input, it is ended.
  Answer EndOfInput() override {
    constexpr int kPatience = 11;
    if (!line_) Refuse(Error::Channel);  // closed by program code while the user was asked
    if (line_->IsGone()) {
      if (in.parameters[param::kOutlivesTerminal] && losses_++ < kPatience)
        RaiseError(in, Error::TerminalLost);
      in.host->Log("Exceeded TCP read error count - Forcing Auto exit");
      EndInterpreter(in);
    }
    return TerminalChannel::EndOfInput();
  }
  std::optional<std::string> Fact(std::string_view name) override {
    if (EqualIgnoringCase(name, "IPADDR")) return line_ ? line_->Address() : "";
    return TerminalChannel::Fact(name);
  }
  void Flush() override {
    own_->TakeTyped();
    TerminalChannel::Flush();
  }
  void FlushIfDue() override {
    own_->TakeTyped();
    TerminalChannel::FlushIfDue();
  }
  void Close() override {
    own_->HangUp();
    line_.reset();
  }

 private:
  std::shared_ptr<TerminalLine> line_;  // null after Close
  const std::shared_ptr<Terminal> own_;
  int losses_ = 0;
};

// Returns the port or connection of a channel, or null if the channel has none.
std::shared_ptr<TerminalLine> TakeLine(Interpreter& in, Channel& channel) {
  if (auto* terminal = dynamic_cast<DeviceTerminalChannel*>(&channel)) return terminal->line();
  if (channel.Is(kTcpKind)) return static_cast<TcpChannel&>(channel).TakeLine();
  std::unique_ptr<Device> device = TakeDevice(channel);
  if (!device) return nullptr;
  return std::make_unique<DeviceLine>(in.host->waitPoint(), std::move(device));
}

Channel& MakeTerminalOf(Interpreter& in, Channel& channel, int columns, int lines,
                        bool drawsWindows = false) {
  channel.EndText(CurrentRequest(in));
  const std::shared_ptr<TerminalLine> line = TakeLine(in, channel);
  if (!line) RaiseError(in, Error::NotAllowed);
  Terminal* const before = TerminalOf(in, channel);
  if (before) before->Suspend();  // the old terminal must neither read nor write meanwhile
  std::unique_ptr<Terminal> terminal;
  bool mayCommand = false;
  const std::optional<Error> failed = CatchError(in, [&] {
    WaitPoint& wait = in.host->waitPoint();
    auto shared = std::make_unique<SharedLine>(line, drawsWindows);
    mayCommand = shared->Address().empty();
    terminal = drawsWindows ? OpenRemoteTerminal(wait, std::move(shared))
                            : Terminal::OpenAt(wait, std::move(shared), columns, lines);
  });
  if (failed && before) before->Resume();
  if (failed) RaiseError(in, *failed);
  // An event closed it before the client answered.
  if (channel.closed) RaiseError(in, Error::Channel);
  return ReplaceChannel(
      in, channel,
      std::make_unique<DeviceTerminalChannel>(in, std::move(terminal), line, mayCommand));
}

// TERMINAL WINDOW is for a client that draws windows itself.
void MakeTerminal(Interpreter& in, Cursor& c) {
  const bool drawsWindows = c.Accept(Token::Window);
  if (!ReadChannelClause(in, c, Token::Terminal)) return;
  const int columns = c.Integer(1, Screen::kMost);
  c.Expect(Token::Comma);
  const int lines = c.Integer(1, Screen::kMost);
  Channel& channel = LiveChannel(in, CurrentRequest(in));
  const bool mayBeOne = channel.Is(kTerminalKind) || channel.Is(kTcpKind);
  const bool isOwn = channel.number == 0 && !IsRedirected(in);
  if (isOwn || !mayBeOne || (channel.number == 0 && !drawsWindows))
    RaiseError(in, Error::NotAllowed);
  Terminal* terminal = TerminalOf(in, channel);
  if (!terminal || (drawsWindows && terminal->kind() != Terminal::Kind::kRemote)) {
    if (terminal && terminal->IsReading()) RaiseError(in, Error::Suspended);
    MakeTerminalOf(in, channel, columns, lines, drawsWindows);
    return NoteClient(in);
  }
  terminal->DropWindows();
  ResizeTerminal(*terminal, columns, lines);
  terminal->Mnemonic(MnemonicCode("RM"));
}

Channel& OpenForRedirection(Interpreter& in, Cursor& c, const std::string& name) {
  c.ErrClause();
  in.channels->SelectTerminal();  // ignores options of an earlier statement
  if (c.At(Token::OpenParen)) ReadChannelClause(in, c, Token::Open);
  Request request = CurrentRequest(in);
  request.statement = Token::Open;
  request.number = LowestFreeNumber(in, 1);
  return OpenNamed(in, request, name, {});
}

void Redirect(Interpreter& in, Cursor& c) {
  if (TerminalOf(in).IsReading()) RaiseError(in, Error::Suspended);
  EndRedirection(in);
  NoteClient(in);
  if (c.AtEnd()) return;
  Value target = c.Any();
  const bool opens = target.IsText();
  Channel& named = opens ? OpenForRedirection(in, c, std::string(target.text))
                         : NeedChannel(in, ToInt32(target.number));
  Channel& channel = named.Is(kTcpKind)
                         ? MakeTerminalOf(in, named, Screen::kLeastColumns, Screen::kLeastLines)
                         : named;
  if (channel.number == 0 || !TerminalOf(in, channel)) {
    if (opens) CloseChannel(in, channel);
    RaiseError(in, Error::FileName);
  }
  RedirectTerminal(in, channel);
  NoteClient(in);
}

}  // namespace

bool MayCommand(Interpreter& in) {
  const auto* terminal = dynamic_cast<DeviceTerminalChannel*>(FindChannel(in, 0));
  return !terminal || terminal->mayCommand;
}

void RegisterDeviceTerminals(HandlerTables& t) {
  t.Set(Token::Terminal, MakeTerminal);
  t.Set(Token::Redirect, Redirect);
}

}  // namespace vlt
