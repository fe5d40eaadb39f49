#include "host/scripted_user.h"

#include <array>
#include <charconv>
#include <iostream>

#include "base/text.h"
#include "base/typed_letters.h"
#include "controls/kinds/grid/grid.h"
#include "controls/kinds/kinds.h"
#include "drawing/picture_file.h"
#include "platform/clock.h"
#include "platform/path.h"
#include "platform/whole_file.h"
#include "terminal/input_ring.h"
#include "terminal/terminal.h"
#include "window/window_view.h"

namespace vlt {
namespace {

std::array<int, 2> TwoNumbers(std::string_view text) {
  std::array<int, 2> numbers{};
  const char* end = text.data() + text.size();
  const char* comma = std::from_chars(text.data(), end, numbers[0]).ptr;
  if (comma != end) std::from_chars(comma + 1, end, numbers[1]);
  return numbers;
}

// A position on the view of a grid, found by a cell: "2,3", or "11:2,3" for another grid than the
// one used last.
struct GridPlace {
  ui::Id view = 0;
  Point at;
};

// Removes modifiers such as "Ctrl+Shift+" from a key or position and returns them.
int TakeModifiers(std::string_view& name) {
  static constexpr std::pair<std::string_view, int> kModifiers[] = {
      {"Shift+", ui::kShift}, {"Ctrl+", ui::kControl}, {"Alt+", ui::kAlt}};
  int modifiers = 0;
  for (bool found = true; found;) {
    found = false;
    for (const auto& [prefix, modifier] : kModifiers) {
      if (!name.starts_with(prefix)) continue;
      name.remove_prefix(prefix.size());
      modifiers |= modifier;
      found = true;
    }
  }
  return modifiers;
}

GridPlace FindCell(Terminal& terminal, std::string_view cell, bool part) {
  gui::Controls& controls = gui::Controls::Of(terminal);
  gui::Control* control = controls.usedLast;
  if (const size_t colon = cell.find(':'); colon != cell.npos) {
    control = controls.Find(TwoNumbers(cell)[0]);
    cell.remove_prefix(colon + 1);
  }
  if (!control || control->kind.number != gui::kGrid || !control->view()) return {};
  const auto [column, row] = TwoNumbers(cell);
  auto index = [](int named) { return named < 0 ? -1 : named - 1; };
  return {control->view()->id(),
          static_cast<gui::Grid&>(*control).PointOn({index(column), index(row)}, part)};
}

}  // namespace

ScriptedUser::ScriptedUser(ui::System& system, WindowView& view, Terminal& terminal,
                           std::string_view script)
    : system_(system), view_(view), terminal_(terminal) {
  while (!script.empty()) {
    const size_t end = std::min(script.find('\n'), script.size());
    const std::string_view step = script.substr(0, end);
    if (end > 0)
      steps_.push_back(step.starts_with("file ") ? NameFromNative(step) : TypedFromUtf8(step));
    script.remove_prefix(std::min(end + 1, script.size()));
  }
}

void ScriptedUser::PlayNext() {
  if (steps_.empty()) {
    terminal_.ring().ended = true;
    return;
  }
  do {
    const std::string step = std::move(steps_.front());
    steps_.pop_front();
    Play(std::string_view(step).substr(step.starts_with("+ ") ? 2 : 0));
  } while (!steps_.empty() && steps_.front().starts_with("+ "));
}

void ScriptedUser::Play(std::string_view step) {
  std::string_view rest = step;
  const std::string_view verb = TakePart(rest, " ");
  const ui::Id pane = view_.current().pane().id(), frame = view_.currentFrame().id();
  if (verb == "type") {
    system_.Play({.kind = ui::Event::kText, .source = pane, .text = std::string(rest)});
  } else if (verb == "key") {
    Key(rest);
  } else if (verb == "paste") {
    system_.SetClipboard(TypedFromUtf8(ReadWholeFile(rest)));
    Key("Ctrl+Shift+V");
  } else if (verb == "click" || verb == "double") {
    Mouse(rest, ui::kLeftButton, verb == "double");
  } else if (verb == "right") {
    Mouse(rest, ui::kRightButton);
  } else if (Grid(verb, rest)) {
    return;
  } else if (verb == "drag") {
    At(ui::Event::kPress, TakePart(rest, " "), ui::kLeftButton);
    At(ui::Event::kMove, rest, ui::kLeftButton);
    At(ui::Event::kRelease, rest, ui::kLeftButton);
  } else if (verb == "wheel") {
    system_.Play({.kind = ui::Event::kWheel, .source = pane, .code = rest == "up" ? 1 : -1});
  } else if (verb == "menu") {
    system_.Play({.kind = ui::Event::kChosen, .source = frame, .text = std::string(rest)});
  } else if (verb == "answer" || verb == "file") {
    system_.Play({.kind = ui::Event::kAnswered, .text = std::string(rest)});
  } else if (verb == "size") {
    const auto [columns, lines] = TwoNumbers(rest);
    system_.Play({.kind = ui::Event::kResized,
                  .source = frame,
                  .x = columns * view_.cell().width,
                  .y = lines * view_.cell().height});
  } else if (verb == "picture") {
    WriteWholeFile(rest, WritePicture(view_.currentFrame().Capture(), FormatOf(rest)));
  } else if (verb == "screen") {  // the desktop needs time to show the last changes
    constexpr int kTime = 1500;   // milliseconds
    if (!screenWished_) screenWished_ = Ticks();
    if (Ticks() - *screenWished_ < kTime) return steps_.push_front(std::string(step));
    screenWished_.reset();
    WriteWholeFile(rest, WritePicture(system_.CaptureScreen(), FormatOf(rest)));
  } else if (verb == "close") {
    system_.Play({.kind = ui::Event::kCloseWished, .source = frame});
  } else {
    std::cerr << "VLTUSER: no step \"" << step << "\"\n";
  }
}

bool ScriptedUser::Grid(std::string_view verb, std::string_view cell) {
  const int modifiers = TakeModifiers(cell);
  auto play = [&](ui::Event::Kind kind, GridPlace place, bool twice = false) {
    system_.Play({.kind = kind,
                  .source = place.view,
                  .code = ui::kLeftButton,
                  .modifiers = modifiers,
                  .x = place.at.x,
                  .y = place.at.y,
                  .twice = twice});
  };
  if (verb == "drag" && cell.starts_with("cell ")) {
    cell.remove_prefix(5);
    const GridPlace from = FindCell(terminal_, TakePart(cell, " "), false);
    const GridPlace to = FindCell(terminal_, cell, false);
    play(ui::Event::kPress, from);
    play(ui::Event::kMove, to);
    play(ui::Event::kRelease, to);
    return true;
  }
  if (verb != "cell" && verb != "part" && verb != "heading" && verb != "edit") return false;
  const std::string place = std::string(cell) + (verb == "heading" ? ",-1" : "");
  const GridPlace at = FindCell(terminal_, place, verb == "part");
  for (bool twice : {false, true}) {
    if (twice && verb != "edit") break;
    play(ui::Event::kPress, at, twice);
    play(ui::Event::kRelease, at);
  }
  return true;
}

// `name`: such as "Shift+F3", "Enter", "Ctrl+a".
void ScriptedUser::Key(std::string_view name) {
  struct Named {
    std::string_view name;
    int code;
  };
  static constexpr Named kNames[] = {{"Backspace", ui::kKeyBackspace},
                                     {"Tab", ui::kKeyTab},
                                     {"Enter", ui::kKeyEnter},
                                     {"Escape", ui::kKeyEscape},
                                     {"Insert", ui::kKeyInsert},
                                     {"Delete", ui::kKeyDelete},
                                     {"Home", ui::kKeyHome},
                                     {"End", ui::kKeyEnd},
                                     {"PageUp", ui::kKeyPageUp},
                                     {"PageDown", ui::kKeyPageDown},
                                     {"Left", ui::kKeyLeft},
                                     {"Right", ui::kKeyRight},
                                     {"Up", ui::kKeyUp},
                                     {"Down", ui::kKeyDown},
                                     {"Break", ui::kKeyBreak},
                                     {"Menu", ui::kKeyMenu},
                                     {"Space", ' '}};
  const int modifiers = TakeModifiers(name);
  int code = 0;
  for (const Named& named : kNames)
    if (named.name == name) code = named.code;
  if (name.size() > 1 && name[0] == 'F') code = ui::kKeyF1 - 1 + TwoNumbers(name.substr(1))[0];
  if (name.size() == 1) code = static_cast<unsigned char>(MapBytes(name, kUpperCase)[0]);
  system_.Play({.kind = ui::Event::kKey,
                .source = view_.current().pane().id(),
                .code = code,
                .modifiers = modifiers});
}

void ScriptedUser::Mouse(std::string_view cell, int button, bool twice) {
  if (twice) Mouse(cell, button);
  At(ui::Event::kPress, cell, button, twice);
  At(ui::Event::kRelease, cell, button);
}

void ScriptedUser::At(ui::Event::Kind kind, std::string_view cell, int button, bool twice) {
  const int modifiers = TakeModifiers(cell);
  const auto [column, line] = TwoNumbers(cell);
  const Size size = view_.current().lettering().cell;
  system_.Play(
      {.kind = kind,
       .source = view_.currentWhole().id(),
       .code = button,
       .modifiers = modifiers,
       .x = column * size.width + (size.width - 1) / 2,  // in a text: before that character
       .y = line * size.height + size.height / 2,
       .twice = twice});
}

}  // namespace vlt
