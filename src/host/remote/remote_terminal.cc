#include "host/remote/remote_terminal.h"

#include "base/bytes.h"
#include "base/text.h"
#include "builtins/program/programs.h"
#include "core/parameter_names.h"
#include "devices/remote/client_link.h"
#include "devices/remote/distant_client.h"
#include "devices/remote/remote_channel.h"
#include "drawing/window_mnemonics.h"
#include "host/device_terminal.h"
#include "host/remote/remote_dialogs.h"
#include "host/terminal_channel.h"
#include "platform/signals.h"
#include "terminal/input_ring.h"

namespace vlt {
namespace {

constexpr int kLevelWithCells = 13;
constexpr char kEnded[] = {'\0', '\xFD', '\1'};  // end of input

}  // namespace

// A program that prints without end is slowed down, so that it doesn't get far ahead of what the
// user sees.
void RemoteView::Show(Screen&) {
  if (pictureOfPage) link_->pictures.Renew(*link_, pictureOfPage);
  link_->Flush();
  if (!link_->IsFarAhead()) return;
  try {
    link_->Describe();
  } catch (const ValueError&) {
  }
}

void RemoteView::Bell() {
  MnemonicWriter text;
  text.Mnemonic(MnemonicCode("RB"));
  link_->Print(text.bytes);
}

// On a text terminal, all characters have the same size.
std::optional<Size> RemoteView::TextSize(Screen&, std::string_view text, std::string_view font,
                                         int width) {
  if (cell_.width <= 1) return std::nullopt;
  return AskTextSize(*link_, 0, text, font, width);
}

std::string RemoteView::Fonts(std::string_view query) {
  return AskAbout(*link_, 0, 'f', query);
}

void RemoteView::Mnemonic(uint16_t code) {
  if (code == MnemonicCode("RB")) return;  // handled by Bell
  MnemonicWriter text;
  text.Mnemonic(code);
  link_->Print(text.bytes);
}

void RemoteView::MoveTo(int column, int line) {
  MnemonicWriter text;
  text.MoveTo(column, line);
  link_->Print(text.bytes);
}

void RemoteView::MoveToColumn(int column) {
  MnemonicWriter text;
  text.MoveToColumn(column);
  link_->Print(text.bytes);
}

void RemoteView::WindowMnemonic(uint8_t kind, std::string_view data) {
  if (kind == window_mnemonic::kSound) return;
  if (const std::string_view name = PictureNamedBy(kind, data);
      !name.empty() && link_->sendPicture) {
    const PictureSent sent = link_->sendPicture(name);
    if (sent == PictureSent::kLeftOut) return;
    if (sent == PictureSent::kMissing && kind == window_mnemonic::kPicture && cell_.width > 1)
      Fail(Error::NoFile);
  }
  link_->Print(WindowMnemonicText(kind, data));
}

void RemoteView::AwaitsKey() {
  if (link_->level >= kLevelWithCells) link_->AskForKey();
}

void RemoteView::PromptReads(bool on) {
  if (link_->level < kFirstOwnLevel) return;
  FieldWriter fields = link_->Fields();
  fields.Short(on);
  link_->Note('e', 'p', fields);
}

void RemoteView::Cells(int column, int line, std::string_view characters) {
  if (link_->level < kLevelWithCells) {
    MoveTo(column, line);
    return link_->Print(characters);
  }
  FieldWriter fields = link_->Fields();
  fields.Short(column);
  fields.Short(line);
  fields.Text(characters);
  link_->Note('e', ' ', fields);
}

void RemoteView::EndInput() {
  if (link_->level < kLevelWithCells) return Mnemonic(MnemonicCode("LF"));
  link_->Note('e', 'L', link_->Fields());
}

std::unique_ptr<Terminal> OpenRemoteTerminal(WaitPoint& wait, std::unique_ptr<TerminalLine> line) {
  constexpr size_t kCell = 9, kRoom = 26;
  auto link = std::make_shared<ClientLink>(wait, std::move(line));
  std::vector<std::string> typedAhead;  // keys that arrive before the terminal exists
  link->onKeys = [&](std::string_view bytes) { typedAhead.emplace_back(bytes); };
  const std::string description = link->Describe();
  const Size cell{std::max<int>(static_cast<uint8_t>(description[kCell]), 1),
                  std::max<int>(static_cast<uint8_t>(description[kCell + 1]), 1)};
  const int columns = ReadBig<uint16_t>(&description[kRoom]) / cell.width;
  const int lines = ReadBig<uint16_t>(&description[kRoom + 2]) / cell.height;
  const bool isWindow = cell.width > 1;
  auto terminal = Terminal::OpenWith(
      Terminal::Kind::kRemote, wait, std::max(columns, Screen::kLeastColumns),
      std::max(lines, Screen::kLeastLines), std::make_unique<RemoteView>(link, cell), isWindow);
  terminal->SetDialogs(std::make_unique<RemoteDialogs>(*link));
  link->onKeys = [&ring = terminal->ring()](std::string_view bytes) {
    if (bytes == std::string_view(kEnded, sizeof kEnded)) {
      ring.ended = true;
    } else {
      ring.Put(bytes);
    }
  };
  link->typedAhead = [&ring = terminal->ring()] { return ring.Waiting().size(); };
  for (const std::string& bytes : typedAhead) link->onKeys(bytes);
  return terminal;
}

ClientLink* ClientOf(Terminal& terminal) {
  auto* view = dynamic_cast<RemoteView*>(&terminal.view());
  return view ? view->link().get() : nullptr;
}

ClientLink* ClientOf(Interpreter& in) {
  return ClientOf(TerminalOf(in));
}

void NoteClient(Interpreter& in) {
  auto* view = dynamic_cast<RemoteView*>(&TerminalOf(in).view());
  const std::shared_ptr<RemoteLink> before =
      std::exchange(RemoteStateOf(in).client, view ? view->link() : nullptr);
  if (view && view->link() != before) NoteNumberFormat(in, *view->link());
  if (view) {
    view->link()->packsFrom = in.parameters[param::kPackedFrom];
    view->link()->most = static_cast<size_t>(in.memory.limit);
    view->link()->sendPicture = [&in, client = view->link().get()](std::string_view name) {
      return client->TakesPictures() ? client->pictures.Send(in, *client, name, true)
                                     : PictureSent::kDone;
    };
    if (!view->link()->IsUntrusted())
      view->link()->onRefused = [&in](Error refusal, std::string_view reasons) {
        TakeReasons(in, refusal, reasons);
      };
    view->link()->onGone = [&in] {
      if (!in.parameters[param::kOutlivesTerminal]) RequestEnd();
    };
  }
  ProgramsOf(in).distant =
      view ? std::make_unique<DistantClient>(in, view->link()) : std::unique_ptr<DistantClient>();
}

namespace {

constexpr std::string_view kThere = "[rmt]";

ClientLink* ClientFor(Interpreter& in, std::string_view text) {
  return BeginsIgnoringCase(text, kThere) ? ClientOf(in) : nullptr;
}

}  // namespace

bool RunOnClient(Interpreter& in, std::string_view statement) {
  ClientLink* client = ClientFor(in, statement);
  if (client) RunRemotely(*client, statement.substr(kThere.size()));
  return client != nullptr;
}

bool RunCommandOnClient(Interpreter& in, const HostPort::Command& command) {
  ClientLink* client = ClientFor(in, command.line);
  if (!client) return false;
  FieldWriter fields = client->Fields();
  fields.Text(std::string_view(command.line).substr(kThere.size()));
  for (bool option : {command.waits, command.hidden, command.asAdministrator}) fields.Short(option);
  client->Ask('$', 'I', fields);
  return true;
}

void TraceOnClient(Interpreter& in, std::string_view text) {
  constexpr int kLevelWithTraces = 9;
  ClientLink* client = ClientOf(in);
  if (!client || !MayCommand(in) || client->level < kLevelWithTraces) return;
  FieldWriter fields = client->Fields();
  fields.Text(text);
  client->Note('.', 'p', fields);
}

void TellClient(Terminal& terminal, std::string_view statement) {
  ClientLink* client = ClientOf(terminal);
  if (!client) return;
  FieldWriter fields = client->Fields();
  fields.Text(statement);
  client->Note('$', 'E', fields);
}

void ResizeTerminal(Terminal& terminal, int columns, int lines) {
  terminal.screen().Resize(columns, lines);
  TellClient(terminal, "TERMINAL_SIZE " + std::to_string(columns) + "," + std::to_string(lines));
}

}  // namespace vlt
