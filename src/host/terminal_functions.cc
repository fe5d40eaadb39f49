// Functions that return properties of the terminal, its windows and its keys.
#include "host/terminal_functions.h"

#include "base/bytes.h"
#include "base/mnemonic_code.h"
#include "base/text.h"
#include "channels/channels.h"
#include "controls/statements.h"
#include "core/parameter_names.h"
#include "host/remote/remote_terminal.h"
#include "host/terminal_channel.h"
#include "terminal/forms.h"
#include "terminal/input_ring.h"
#include "terminal/key_definitions.h"
#include "terminal/mnemonics.h"
#include "terminal/screen.h"
#include "terminal/view.h"

namespace vlt {

void RefuseMnemonic(Interpreter& in) {
  if (!in.parameters[param::kIgnoreMnemonicErrors] && !TerminalOf(in).screen().ignoreErrors)
    RaiseError(in, Error::Position);
}

namespace {

// Graphics units: 16 per column.
constexpr int64_t kUnitsToColumn = 16;

Size CellOf(Terminal& terminal) {
  return terminal.kind() == Terminal::Kind::kWindow ? terminal.forms()->countedCell()
                                                    : terminal.view().cell();
}

// Returns the height of a line in hundredths of a graphics unit.
int64_t LineHeight(Terminal& terminal) {
  const Size cell = CellOf(terminal);
  if (cell == Size{1, 1}) return 2666;
  return 100 * kUnitsToColumn * cell.height / cell.width;
}

// Returns the terminal with this channel number. Raises an error for other channels, which have no
// windows.
Terminal& TerminalAt(Interpreter& in, int number, Error notOpen) {
  Channel* channel = FindChannel(in, number);
  if (!channel) RaiseError(in, notOpen);
  Terminal* terminal = TerminalOf(in, *channel);
  if (!terminal) RaiseError(in, Error::NotAllowed);
  return *terminal;
}

int OptionalChannel(Cursor& c) {
  return c.Accept(Token::Comma) ? c.Integer(0, kMostChannel) : 0;
}

Value MnemonicText(Interpreter& in, Cursor& c) {
  std::string_view mnemonic = c.Text();
  if (mnemonic.size() < 3 || mnemonic[0] != kEscape) RaiseError(in, Error::ValueKind);
  Channel& channel = NeedChannel(in, OptionalChannel(c));
  const auto* definition = channel.FindDefinition(MnemonicCode(mnemonic[1], mnemonic[2]));
  return definition ? in.scratch.Copy(definition->text) : std::string_view();
}

Value ParameterValue(Interpreter& in, Cursor& c) {
  std::string_view mnemonic = c.Text();
  if (mnemonic.size() != 3) RaiseError(in, Error::Length);
  if (mnemonic[0] != kEscape) RaiseError(in, Error::Position);
  return GetParameter(in, mnemonic[1], mnemonic[2]);
}

// Measures of a window or page. The frame takes this many hundredths of a column and a line; pages
// have no frame.
struct Measures {
  int frameColumn = 0, frameLine = 0;
  int64_t line = 0;  // height of a line, see LineHeight
};

Measures MeasuresOf(Interpreter& in, int number, Error notOpen) {
  Channel* channel = FindChannel(in, number);
  if (!channel) RaiseError(in, notOpen);
  if (Terminal* terminal = TerminalOf(in, *channel)) {
    const TextWindow& w = terminal->screen().window();
    return {w.frameless.column * 100, w.frameless.line * 100, LineHeight(*terminal)};
  }
  const int line = channel->AsDevice().lineUnits;
  if (line == 0) RaiseError(in, Error::NotAllowed);
  return {.line = line};
}

// Positions in a window are counted from its corner, including the frame.
Value AtX(Interpreter& in, Cursor& c) {
  const int64_t hundredths = c.Hundredths();
  const Measures measures = MeasuresOf(in, OptionalChannel(c), Error::Channel);
  return (hundredths + measures.frameColumn) * kUnitsToColumn / 100;
}

// Pages have different line heights. Inside PRINT, those of its channel are used.
Value AtY(Interpreter& in, Cursor& c) {
  const int64_t hundredths = c.Hundredths();
  const Request& request = CurrentRequest(in);
  const bool prints = request.statement == Token::Print && request.step == in.step;
  const int number = prints && !c.At(Token::Comma) ? request.number : OptionalChannel(c);
  const Measures measures = MeasuresOf(in, number, Error::Channel);
  return (hundredths + measures.frameLine) * measures.line / 10000;
}

Size Measure(Interpreter& in, Cursor& c) {
  const std::string text(c.Text());
  std::string font;
  int width = 0, number = 0;
  for (;;) {
    if (c.Accept(Token::OptFont))
      font = c.Text();
    else if (c.Accept(Token::OptSiz))
      width = c.Integer();
    else if (c.Accept(Token::Comma))
      number = c.Integer(0, kMostChannel);
    else
      break;
  }
  if (text.empty()) return {};
  Channel* channel = FindChannel(in, number);
  if (!channel) RaiseError(in, Error::Channel);
  return channel->TextSize(text, font, width);
}

Value TextWidth(Interpreter& in, Cursor& c) {
  return Measure(in, c).width;
}

Value TextHeight(Interpreter& in, Cursor& c) {
  return Measure(in, c).height;
}

Value FreeWindow(Interpreter& in, Cursor& c) {
  Terminal& terminal = TerminalAt(in, c.Integer(0, kMostChannel), Error::NotAllowed);
  int number = Screen::kHighestNumber;
  while (number >= 0 && terminal.screen().HasWindow(number)) --number;
  return number - in.parameters[param::kCountFromZero];
}

// KEY_CODE(READ channel,code) returns the keys that have a code, KEY_CODE(channel,key) the code of
// a key.
Value CodeOfKey(Interpreter& in, Cursor& c) {
  constexpr int kNoCode = -1099;
  bool list = c.Accept(Token::Read);
  Terminal& terminal = TerminalAt(in, c.Integer(0, kMostChannel), Error::NotAllowed);
  const KeyDefinitions* both[] = {&terminal.screen().window().keys, &terminal.keys()};
  c.Expect(Token::Comma);
  if (list) {
    int code = c.Integer(-32000, 32000);
    std::string keys;
    for (const KeyDefinitions* definitions : both)
      for (const KeyDefinition& d : definitions->all())
        if (d.value == code) keys += static_cast<char>(d.key.size()) + d.key;
    return in.scratch.Copy(keys);
  }
  Value key = c.Any();
  int code = key.IsText() ? 0 : ToInt32(key.number);
  if (!key.IsText() && code >= 0) RaiseError(in, Error::Range);
  for (const KeyDefinitions* definitions : both)
    if (auto* found = key.IsText() ? definitions->Find(key.text) : definitions->FindCode(code))
      return found->value;
  return kNoCode;
}

// Returns the same record for a control: at 0 its type, 2 whether it is hidden, 4 to 10 its
// position and size in cells, 16 its number; then in pixels: at 20 to 26 its position and size on
// the screen, 28 its position in its window, 32 the size again.
std::string ControlRecord(Interpreter& in, int id) {
  gui::Control& control = gui::ControlsOf(in).Need(id);
  const Rectangle &window = control.window->place, &inside = control.window->area();
  const Size cell = gui::ControlsOf(in).cell();
  const Box place = control.PlaceInPoints();
  constexpr int kHidden = 0x0100;
  std::string record(64, '\0');
  size_t offset = 0;
  for (int value :
       {control.kind.number, control.IsHidden() ? kHidden : 0,
        inside.column + control.area.column / 100, inside.line + control.area.line / 100,
        (control.area.width + 99) / 100, (control.area.height + 99) / 100, 0, 0, 0, 0,
        window.column * cell.width + place.x, window.line * cell.height + place.y, place.width,
        place.height, place.x, place.y, place.width, place.height}) {
    WriteBig<uint16_t>(&record[offset], static_cast<uint16_t>(value));
    offset += 2;
  }
  WriteBig<uint32_t>(&record[16], static_cast<uint32_t>(control.ViewNumber()));
  return record;
}

Value WindowInfo(Interpreter& in, Cursor& c) {
  const char list = c.Accept(Token::Star) ? 'g' : ' ';
  int id = c.Integer(-32000, 32767);
  if (c.Accept(Token::Comma)) {
    std::string_view what = c.Text();
    if (!EqualIgnoringCase(what, "HANDLE")) return what;
    std::string handle(8, '\0');
    if (id)
      WriteBig<uint32_t>(&handle[4],
                         static_cast<uint32_t>(gui::ControlsOf(in).Need(id).ViewNumber()));
    return in.scratch.Copy(handle);
  }
  if (ClientLink* client = ClientOf(in)) {
    FieldWriter fields = client->Fields();
    fields.Short(id);
    return in.scratch.Copy(client->Ask('O', list, fields));
  }
  return in.scratch.Copy(WindowRecord(in, id));
}

Value PointerStatus(Interpreter& in) {
  if (ClientLink* client = ClientOf(in)) return in.scratch.Copy(client->Describe());
  return in.scratch.Copy(PointerStatusText(TerminalOf(in)));
}

}  // namespace

// Returns 64 bytes that describe a control, or the current text window if `id` is 0: at 2 modes, 4
// the cursor, 8 the visible cells, 12 the attributes, 20 the position and 24 the size on the
// display, 32 all cells, 36 the position and size when it isn't maximised.
std::string WindowRecord(Interpreter& in, int id) {
  if (id != 0) return ControlRecord(in, id);
  Terminal& terminal = TerminalOf(in);
  TextWindow& w = terminal.screen().window();
  const ShownWindow shown = terminal.view().Measure(w);
  w.hasUnreadSize = false;
  std::string record(64, '\0');
  auto put = [&record](size_t offset, int value) {
    WriteBig<uint16_t>(&record[offset], static_cast<uint16_t>(value));
  };
  put(2, w.modes);
  put(4, w.column());
  put(6, w.line());
  put(8, shown.columns);
  put(10, shown.lines);
  WriteBig<uint32_t>(&record[12], w.attributes.word);
  auto putBox = [&put](size_t offset, Box box) {
    put(offset, box.x), put(offset + 2, box.y), put(offset + 4, box.width),
        put(offset + 6, box.height);
  };
  putBox(20, shown.place);
  put(32, w.place.width);
  put(34, w.place.height);
  putBox(36, shown.restored);
  return record;
}

// POINTER_STATUS, 32 bytes: at 0 the buttons, 1 the mouse's column and line in the current window,
// 3 and 5 its position in pixels (two bytes each), 7 in cells of the screen, 9 the size of a cell,
// 13 and 15 its pixels in the current window, 26 and 28 the size of the largest window, 30 whether
// there is a screen: 1 (a window: 0 minimised, 2 maximised), else 255. On a text terminal, a cell
// counts as one pixel. 17 is the number of the control with the keyboard focus, 19 and 24 those
// that got and lost it last, 22 the one for which help was requested; 21 is always 255.
std::string PointerStatusText(Terminal& terminal) {
  std::string status(32, '\0');
  status[21] = '\xFF';
  constexpr char kStates[] = {1, 0, 2};  // of a window: normal, minimised, maximised
  const ui::FrameState state = terminal.view().Measure(terminal.screen().window()).state;
  status[30] = terminal.IsAttended() ? kStates[state] : '\xFF';
  auto bytes = [&](size_t offset, int first, int second) {
    status[offset] = static_cast<char>(first);
    status[offset + 1] = static_cast<char>(second);
  };
  const Size cell = CellOf(terminal);
  auto pixels = [&](size_t offset, int columns, int lines) {
    WriteBig<uint16_t>(&status[offset], static_cast<uint16_t>(columns * cell.width));
    WriteBig<uint16_t>(&status[offset + 2], static_cast<uint16_t>(lines * cell.height));
  };
  if (terminal.addition()) {
    gui::Controls& controls = gui::Controls::Of(terminal);
    auto number = [&status](size_t offset, int id) {
      WriteBig<uint16_t>(&status[offset], static_cast<uint16_t>(id));
    };
    number(17, controls.FocusedNumber());
    number(19, controls.focus().lastGained);
    number(22, controls.lastHelped);
    number(24, controls.focus().lastLost);
  }
  const MouseState& mouse = terminal.mouse();
  const TextWindow& w = terminal.screen().window();
  const int column = mouse.column - w.place.column - w.area().column;
  const int line = mouse.line - w.place.line - w.area().line;
  status[0] = static_cast<char>(mouse.buttons);
  bytes(1, column, line);
  pixels(3, mouse.column, mouse.line);
  bytes(7, mouse.column, mouse.line);
  bytes(9, cell.width, cell.height);
  pixels(13, column, line);
  pixels(26, terminal.screen().columns(), terminal.screen().lines());
  return status;
}

void RegisterTerminalFunctions(HandlerTables& t) {
  t.Set(Token::FnMnemonicText, MnemonicText, Kind::Text);
  t.Set(Token::FnParameter, ParameterValue, Kind::Number);
  t.Set(Token::FnAtX, AtX, Kind::Number);
  t.Set(Token::FnAtY, AtY, Kind::Number);
  t.Set(Token::FnTextWidth, TextWidth, Kind::Number);
  t.Set(Token::FnTextHeight, TextHeight, Kind::Number);
  t.Set(Token::FnFreeWindow, FreeWindow, Kind::Number);
  t.Set(Token::FnKeyCode, CodeOfKey, Kind::Either);
  t.Set(Token::FnWindowInfo, WindowInfo, Kind::Text);
  t.Set(Token::VarPointerStatus, PointerStatus, Kind::Text);
}

}  // namespace vlt
