#include "host/terminal_channel.h"

#include "channels/channels.h"
#include "channels/kinds/kinds.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "drawing/font_list.h"
#include "platform/signals.h"
#include "terminal/input_ring.h"
#include "terminal/mnemonics.h"
#include "terminal/screen.h"
#include "terminal/view.h"

namespace vlt {

TerminalChannel::TerminalChannel(Interpreter& i, Terminal& terminal)
    : Channel(i, kTerminalKind),
      terminal_(terminal),
      screen_(terminal.screen()),
      mnemonics_(terminal.mnemonics()) {
  mnemonics_.findDefinition = [this](uint16_t code) { return FindDefinition(code); };
  screen_.onFirstKept = [this] {
    Advise(in, Error::NotAllowed, "The first window can't be closed");
  };
}

Terminal& TerminalChannel::Ready() {
  screen_.alwaysIgnoreErrors = in.parameters[param::kIgnoreMnemonicErrors];
  mnemonics_.firstNumber = in.parameters[param::kCountFromZero] ? 0 : 1;
  return terminal_;
}

Answer TerminalChannel::Read(const Request& request, std::string_view& record) {
  LineRequest wanted;
  wanted.limit = static_cast<size_t>(request.LongestLine());
  wanted.mask = request.input.mask;
  wanted.isNumber = request.input.isNumber;
  (request.input.isOffered ? wanted.text : wanted.old) = request.input.present;
  if (request.by == RecordBy::kIndex) wanted.cursor = static_cast<int>(request.index);
  wanted.timeLimit = request.timeLimit;
  wanted.arithmetic = &in.arithmetic;
  wanted.fieldSeparator = static_cast<char>(in.parameters[param::kFieldSeparator]);
  isAboutToRead_ = true;
  in.channels->Flush();  // reading may take a while
  isAboutToRead_ = false;
  LineInput input = Ready().ReadLine(wanted);
  switch (input.end) {
    case LineInput::End::kEndOfInput:
      return EndOfInput();
    case LineInput::End::kTimeLimit:
      RaiseBusy(in);
    case LineInput::End::kInterrupted:
      in.interrupts = 1;
      RaiseError(in, Error::Interrupted);
    case LineInput::End::kRefused:
      RaiseError(in, Error::ValueKind);
    case LineInput::End::kKey:
      break;
  }
  in.objects->InputRead(number);
  if (const auto& tell = terminal_.ring().onInput; tell && terminal_.HasInput()) tell();
  in.control = input.control;
  in.terminator = input.terminator;
  in.inputColumn = input.column;
  in.inputLine = input.line;
  typed_ = std::move(input.text);
  cursor_ = input.cursor;
  CurrentRequest(in).input.offerTaken = !input.changed;
  record = typed_;
  return Answer::kDone;
}

void TerminalChannel::MoveTo(int column, int line) {
  Terminal& terminal = Ready();
  const TextWindow& window = screen_.window();
  if (column < 0 || line < 0 || column > window.lastColumn() || line > window.lastLine())
    Advise(in, Error::Position,
           "@(" + std::to_string(column) + ',' + std::to_string(line) +
               ") is outside: the window has the columns 0 to " +
               std::to_string(window.lastColumn()) + " and the lines 0 to " +
               std::to_string(window.lastLine()));
  terminal.MoveTo(column, line);
}

void TerminalChannel::EndInput() {
  terminal_.EndInput();
}

DeviceFacts TerminalChannel::AsDevice() {
  DeviceFacts facts;
  facts.columns = screen_.columns();
  facts.lines = screen_.lines();
  facts.look = screen_.window().attributes.word;
  for (auto at = screen_.windows().rbegin(); at != screen_.windows().rend(); ++at) {
    const TextWindow& w = **at;
    facts.windows.push_back({w.number, w.place.column, w.place.line, w.place.width, w.place.height,
                             w.area().column, w.area().line, w.area().width, w.area().height,
                             static_cast<uint16_t>(w.switches)});
  }
  return facts;
}

std::optional<std::string> TerminalChannel::Fact(std::string_view name) {
  const auto& read = terminal_.view().readSetting;
  return read ? read(name) : std::nullopt;
}

std::string TerminalChannel::Fonts(std::string_view query) {
  if (terminal_.kind() == Terminal::Kind::kWindow) return SystemFontList(query);
  return terminal_.view().Fonts(query);
}

Size TerminalChannel::TextSize(std::string_view text, std::string_view font, int width) {
  const std::optional<Size> size = terminal_.view().TextSize(screen_, text, font, width);
  return size ? *size : Channel::TextSize(text, font, width);
}

void TerminalChannel::Reset() {
  if (!keepsWindows_) terminal_.DropWindows();
}

bool EndsWith(const Interpreter& in, const Terminal& terminal) {
  return terminal.IsGone() && !in.parameters[param::kOutlivesTerminal];
}

Answer TerminalChannel::EndOfInput() {
  if (EndRequested() || EndsWith(in, terminal_)) {
    EndInterpreter(in);
    in.exitCode = 1;  // the program hasn't finished its work
  } else if (!TakeSignals(in)) {
    return Answer::kEnd;
  }
  RaiseError(in, Error::Interrupted);
}

Terminal& TerminalOf(Interpreter& in) {
  return *TerminalOf(in, *FindChannel(in, 0));
}

TerminalChannel* TerminalChannelOf(Interpreter& in, Channel& channel) {
  return dynamic_cast<TerminalChannel*>(channel.isAlias ? FindChannel(in, 0) : &channel);
}

Terminal* TerminalOf(Interpreter& in, Channel& channel) {
  TerminalChannel* const terminal = TerminalChannelOf(in, channel);
  return terminal ? &terminal->terminal() : nullptr;
}

}  // namespace vlt
