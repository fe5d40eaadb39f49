// Statements that set up the terminal, its keys and its colours, and that read single keys; SAVE
// CONTROL saves an image of it.
#include <functional>

#include "base/text.h"
#include "builtins/program/program_files.h"
#include "channels/channels.h"
#include "channels/kinds/kinds.h"
#include "channels/statements.h"
#include "channels/text_channel.h"
#include "controls/controls.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "devices/remote/remote_channel.h"
#include "drawing/picture_file.h"
#include "host/dialogs/errands.h"
#include "host/remote/client_request.h"
#include "host/terminal_functions.h"
#include "platform/os_error.h"
#include "platform/signals.h"
#include "platform/whole_file.h"
#include "terminal/key_definitions.h"
#include "terminal/screen.h"
#include "terminal/view.h"

namespace vlt {
namespace {

// Returns the bytes as a hexadecimal string constant of the language.
std::string HexString(std::string_view bytes) {
  return "$" + BytesToHex(bytes) + "$";
}

// DEFCTL: sets the value with which a key, or an editing code, ends an input.
void DefineKey(Interpreter& in, Cursor& c) {
  bool ofWindow = c.Accept(Token::Window);
  bool marked = ofWindow && c.Accept(Token::Plus);
  if (!ReadChannelClause(in, c, Token::Defctl)) return;
  if (Channel& channel = *CurrentRequest(in).channel; IsRemote(channel)) {
    constexpr int kMost = 32000;
    if (ofWindow) RaiseError(in, Error::NotAvailable);
    const std::string key(c.Text());
    c.Expect(Token::Equal);
    return DefineRemoteKey(
        channel, key,
        c.Accept(Token::Star) ? std::nullopt : std::optional(c.Integer(-kMost, kMost)));
  }
  Terminal* terminal = TerminalOf(in, *CurrentRequest(in).channel);
  if (!terminal) RaiseError(in, Error::FileType);
  KeyDefinitions& keys = ofWindow ? terminal->screen().window().keys : terminal->keys();

  Value given = c.Joined();
  std::string key(given.text);
  int code = given.IsText() ? 0 : ToInt32(given.number);
  c.Expect(Token::Equal);
  std::string value = "*";
  if (c.Accept(Token::Star)) {
    given.IsText() ? keys.Remove(key) : keys.RemoveCode(code);
  } else {
    const int number = c.Integer(INT16_MIN, INT16_MAX);
    value = std::to_string(number);
    given.IsText() ? keys.Define(key, number, marked) : keys.DefineCode(code, number, marked);
  }
  // Sent to the client, too, so that its controls leave these keys to the program.
  const std::string what = given.IsText() ? HexString(key) : std::to_string(code);
  if (terminal == &TerminalOf(in))
    TellClient(*terminal, std::string("DEFCTL ") +
                              (ofWindow ? marked ? "WINDOW+ " : "WINDOW " : "") + what + "=" +
                              value);
}

void SetTerminalSize(Interpreter& in, Cursor& c) {
  if (!ReadChannelClause(in, c, Token::TerminalSize)) return;
  int columns = c.Integer(0, 255);
  c.Expect(Token::Comma);
  int lines = c.Integer(0, 255);
  Channel& channel = LiveChannel(in, CurrentRequest(in));
  if (Terminal* terminal = TerminalOf(in, channel)) {
    Screen& screen = terminal->screen();
    if (!screen.IsBaseAlone()) RaiseError(in, Error::NotAllowed);
    return ResizeTerminal(*terminal, columns ? columns : screen.columns(),
                          lines ? lines : screen.lines());
  }
  if (!channel.kind.hasPage) RaiseError(in, Error::NotAllowed);
  channel.Resize(columns, lines);
}

// PALETTE: three bytes for each colour, the first 16 or all.
void SetOrReadPalette(Interpreter& in, Cursor& c) {
  if (IsRedirected(in)) RaiseError(in, Error::NeedsWindow);
  bool read = c.Accept(Token::Read);
  bool whole = c.Accept(Token::Star);
  Place place;
  std::string_view bytes;
  if (read)
    place = c.Target();
  else
    bytes = c.Text();
  Screen& screen = TerminalOf(in).screen();
  Palette& palette = screen.palette;
  const int count = whole ? palette.size() : Palette::kFixed;
  if (read) {
    std::string colours;
    for (int i = 0; i < count; ++i) {
      Rgb colour = palette.At(i);
      for (uint8_t part : {colour.red, colour.green, colour.blue})
        colours += static_cast<char>(part);
    }
    c.ErrClause();
    Store(in, place, std::string_view(colours));
    return;
  }
  c.ErrClause();
  int most = count == Palette::kFixed ? Palette::kFixed : Palette::kMost;
  if (bytes.size() % 3 != 0 || bytes.size() > static_cast<size_t>(most) * 3)
    RaiseError(in, Error::Length);
  for (size_t at = 0; at < bytes.size(); at += 3)
    palette.Set(static_cast<int>(at / 3),
                {static_cast<uint8_t>(bytes[at]), static_cast<uint8_t>(bytes[at + 1]),
                 static_cast<uint8_t>(bytes[at + 2])});
  screen.RepaintAll();
  TellClient(TerminalOf(in), (whole ? "PALETTE *" : "PALETTE ") + HexString(bytes));
}

// PREINPUT: adds a line, or only the value of a key, to the input as if it had been typed.
void TypeAhead(Interpreter& in, Cursor& c) {
  TypedAhead line;
  bool first = c.Accept(Token::Next);
  line.stays = c.Accept(Token::Star);
  Value value = c.Joined();
  if (value.IsText()) {
    line.text = value.text;
    if (c.Accept(Token::Comma)) line.code = c.Integer(INT16_MIN, INT16_MAX);
  } else {
    line.code = ToInt32(value.number);
  }
  TerminalOf(in).TypeAhead(std::move(line), first);
}

// ACCEPT for a device that isn't a terminal.
void AcceptByte(Interpreter& in, Cursor& c, Request& request) {
  Place place = c.Target();
  Channel& channel = LiveChannel(in, request);
  if (!channel.Is(kTerminalKind)) RaiseError(in, Error::NotAllowed);
  request.size = -1;
  std::string_view byte;
  Answer answer = Answer::kDone;
  std::optional<Error> failed = CatchError(in, [&] { answer = channel.Read(request, byte); });
  if (failed == Error::Busy && request.branch.noKey) return Goto(in, request.branch.noKey);
  if (failed) RaiseError(in, *failed);
  if (answer != Answer::kDone) return EndAt(in, answer);
  Store(in, place, byte);
}

// ACCEPT: reads the next byte from the keyboard.
void AcceptKey(Interpreter& in, Cursor& c) {
  if (!ReadChannelClause(in, c, Token::Accept)) return;
  Request& request = CurrentRequest(in);
  if (!TerminalOf(in, *request.channel)) return AcceptByte(in, c, request);
  Place place = c.Target();
  in.channels->Flush();
  TerminalChannel& channel = *TerminalChannelOf(in, LiveChannel(in, request));
  if (std::optional<uint8_t> key = channel.terminal().ReadKey(request.timeLimit)) {
    char byte = static_cast<char>(*key);
    return Store(in, place, std::string_view(&byte, 1));
  }
  if (request.timeLimit < 0 || SignalPending()) return EndAt(in, channel.EndOfInput());
  if (request.branch.noKey) return Goto(in, request.branch.noKey);
  RaiseBusy(in);
}

// SAVE CONTROL: saves the image of a window or control in a file.
void SavePicture(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordControl);
  const int control = c.Integer(-32000, 32000);
  c.Expect(Token::Comma);
  PictureRequest picture{.control = control, .name = std::string(c.Text())};
  RunAtUserTerminal(in, picture);
}

// Calls `write` with the image, encoded in the format for this file name.
void WriteShown(Interpreter& in, int control, std::string_view name,
                const std::function<void(const std::string&)>& write) {
  Terminal& terminal = TerminalOf(in);
  gui::Control* shown = control ? &gui::Controls::Of(terminal).Need(control) : nullptr;
  terminal.view().ShowLight(true);
  terminal.Flush();
  const Picture picture = shown ? shown->Capture() : terminal.view().Capture(terminal.screen());
  terminal.view().ShowLight(false);
  terminal.Flush();
  if (picture.IsEmpty()) RaiseError(in, Error::NotAvailable);
  const std::string bytes = WritePicture(picture, FormatOf(name));
  try {
    write(bytes);
  } catch (const OsError& failure) {
    RaiseError(in, Error::WriteFailed, OsErrorText(failure.number));
  }
}

}  // namespace

void PictureRequest::DoFor(RemoteCall& call) {
  const std::string path = call.permissions.File(call.in, name, Permissions::kMake).path;
  WriteShown(call.in, control, path,
             [&](const std::string& bytes) { WriteCheckedFile(path, bytes); });
}

void PictureRequest::Do(Interpreter& in) {
  WriteShown(in, control, name, [&](const std::string& bytes) {
    const std::string there = FindOnSearchPath(in, name);
    if (there.empty())
      CreateFile(in, name, bytes);
    else
      WriteWholeFile(there, bytes);
  });
}

void RegisterTerminalStatements(HandlerTables& t) {
  t.Set(Token::Defctl, DefineKey);
  t.Set(Token::TerminalSize, SetTerminalSize);
  t.Set(Token::Palette, SetOrReadPalette);
  t.Set(Token::Preinput, TypeAhead);
  t.Set(Token::Accept, AcceptKey);
  t.Set(Token::Save, Token::WordControl, SavePicture);
}

void RegisterTerminal(HandlerTables& t) {
  RegisterMnemonicFunctions(t);
  RegisterTerminalFunctions(t);
  RegisterTerminalStatements(t);
  RegisterDeviceTerminals(t);
  RegisterDialogStatements(t);
  RegisterMenuBar(t);
  RegisterSounds(t);
  RegisterHelp(t);
}

}  // namespace vlt
