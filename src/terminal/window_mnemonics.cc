/*
 * Carries out the window mnemonics in a program's output. RunWindow gets a kind byte with its data
 * and either handles it directly or passes it to the method that decodes it. Operands are read in
 * order through MnemonicData, whose `missing` flag is tested after a group of reads, before the
 * values are used. State goes to screen_, while sounds, drawings and other settings go to
 * effects_.
 */
#include "drawing/window_mnemonics.h"

#include <charconv>

#include "base/error.h"
#include "base/text.h"
#include "drawing/drawing.h"
#include "drawing/mnemonic_data.h"
#include "terminal/mnemonics.h"

namespace vlt {
namespace {

using namespace window_mnemonic;

constexpr int kNone = MnemonicData::kNone;

}  // namespace

// `opening` is written only when a window with an opening text is opened; otherwise it keeps the
// caller's value. Kinds that match no case and aren't drawings are ignored.
void Mnemonics::RunWindow(uint8_t kind, std::string_view data, std::string& opening) {
  MnemonicData bytes(data);
  switch (kind) {
    case kWindow:
    case kDialogue:
    case kStandAloneWindow:
    case kInnerWindow:
      return OpenWindow(kind, data, opening);
    case kDrop: {
      int number = bytes.Byte();
      if (bytes.missing) return screen_.Refuse();
      // kNone stands for "no particular window", so the current one is dropped.
      return number == kNone ? screen_.DropCurrent() : screen_.Drop(number);
    }
    case kBringForward: {
      int number = bytes.Byte();
      return bytes.missing ? screen_.Refuse() : screen_.BringForward(number);
    }
    case kUsablePart:
      return SetUsablePart(data);
    case kAttributes:
      return SetAttributes(data);
    case kSound:
      return effects_.Sound(bytes.CountedText());
    case kShowTerminal: {
      const int how = MnemonicData(data).Word();
      const bool isBase = !screen_.window().standsAlone && !screen_.window().inside;
      // Only a window that neither stands alone nor lies inside another changes this flag, and
      // kShownLater leaves it as it was. The mnemonic is passed to effects_ in either case.
      if (isBase && how != kShownLater) screen_.isBaseHidden = how == kNotShown;
      effects_.Draw(kind, data);
      return;
    }
    case kMessage:
    case kMessageSections:
      effects_.Draw(kind, data);
      return;
    case kCaret: {
      int shape = bytes.Byte();
      // The low four bits ask for width and the high four for height: 0x0F gives an underline,
      // 0xF0 a bar, 0xFF a block and 0 hides the caret.
      bool wide = (shape & 0x0F) != 0, high = (shape & 0xF0) != 0;
      screen_.caret =
          high ? (wide ? Caret::kBlock : Caret::kBar) : (wide ? Caret::kUnderline : Caret::kHidden);
      return;
    }
    case kOption:
      return SetWindowSetting(data, false);
    case kLongOption:
      return SetWindowSetting(data, true);
    case kTextColour:
    case kColourBehind:
      return SetColour(kind == kColourBehind, data);
    default:
      if (IsDrawing(kind) || kind == kGroup) Draw(kind, data);
  }
}

// A text terminal omits drawings. Only a picture that can't be displayed is reported to the program. If
// errors are ignored, a missing picture doesn't affect the text printed after it.
void Mnemonics::Draw(uint8_t kind, std::string_view data) {
  try {
    if (!effects_.Draw(kind, data) && kind == kPicture) screen_.Refuse();
  } catch (const ValueError&) {
    if (!screen_.IgnoresErrors()) throw;
  }
}

void Mnemonics::OpenWindow(uint8_t kind, std::string_view data, std::string& opening) {
  MnemonicData bytes(data);
  WindowRequest request;
  request.kind = kind;
  request.place.column = bytes.Word();
  request.place.line = bytes.Word();
  request.place.width = bytes.Byte();
  request.place.height = bytes.Byte();
  if (bytes.missing) return screen_.Refuse();
  // Everything from here on may be absent; without a number, the request keeps its default.
  if (bytes.left() > 0) request.number = bytes.Byte();
  if (auto title = bytes.OptionalText()) request.title = *title;
  auto text = bytes.OptionalText();
  request.letters = bytes.OptionalText().value_or("");
  // Tested again, because an optional text can be cut short too.
  if (bytes.missing) return screen_.Refuse();
  // A higher count afterwards shows that a window was really opened. Otherwise its text isn't
  // handed to the caller.
  size_t before = screen_.windows().size();
  screen_.Open(request);
  if (text && screen_.windows().size() > before) opening = *text;
}

// The offsets count from the frameless area, and a size of 0 means "up to its edge". If that area
// runs from column 5 to right() 45, offset 2 with width 0 gives column 7 and width 38. Offset 40
// would leave width 0 and is refused. The window changes only after all checks.
void Mnemonics::SetUsablePart(std::string_view data) {
  MnemonicData bytes(data);
  TextWindow& w = screen_.window();
  const Rectangle& whole = w.frameless;
  Rectangle part;
  part.column = whole.column + bytes.Byte();
  part.line = whole.line + bytes.Byte();
  part.width = bytes.Byte();
  part.height = bytes.Byte();
  if (part.width == 0) part.width = whole.right() - part.column;
  if (part.height == 0) part.height = whole.bottom() - part.line;
  if (bytes.missing || part.width <= 0 || part.height <= 0 || part.right() > whole.right() ||
      part.bottom() > whole.bottom())
    return screen_.Refuse();
  w.SetArea(part);
}

// The length selects the form: 1 byte sets the attributes, 2 bytes the colours, 3 bytes both.
// Other lengths change nothing.
void Mnemonics::SetAttributes(std::string_view data) {
  MnemonicData bytes(data);
  Attributes& attributes = screen_.window().attributes;
  if (data.size() == 1 || data.size() == 3)
    attributes.word =
        (attributes.word & Attributes::kColours) | static_cast<uint32_t>(bytes.Byte());
  // With 3 bytes, the attribute byte has been consumed by now, so both colour forms arrive here
  // with 2 left.
  if (bytes.left() == 2) {
    auto colour = [&bytes] {
      int number = bytes.Byte();
      return number == kNone ? 0 : number;
    };
    attributes = attributes.WithForeground(colour());
    attributes = attributes.WithBackground(colour());
  }
}

void Mnemonics::SetColour(bool behind, std::string_view data) {
  MnemonicData bytes(data);
  const TextWindow& w = screen_.window();
  // This value remains in use if the name turns out to mean the default colour.
  int number = behind ? w.normal.background() : w.normal.foreground();
  if (data.size() == 2 && data[0] == 0) {
    number = bytes.Word();
  } else {
    std::string_view name = bytes.CountedText();
    auto colour = screen_.palette.Parse(name);
    if (bytes.missing || (!colour && !IsDefaultColour(name))) return screen_.Refuse();
    // Parsed colours are entered in the palette, because attributes hold colour numbers.
    if (colour) number = screen_.palette.Add(*colour);
  }
  Attributes& attributes = screen_.window().attributes;
  attributes = behind ? attributes.WithBackground(number) : attributes.WithForeground(number);
}

void Mnemonics::SetWindowSetting(std::string_view data, bool isLong) {
  const std::optional<OptionData> option = ReadOptionData(data, isLong);
  if (!option) return screen_.Refuse();
  const std::string name = MapBytes(option->name, kUpperCase);
  const std::string_view value = option->value;

  // "COLOURn" sets entry n of the palette.
  size_t digits = name.starts_with("COLOUR") ? 6 : name.starts_with("COLOR") ? 5 : name.size();
  // Stays -1 if no number can be read, and for other names the range is empty. "COLOUR12" thus
  // gives 12, while a bare "COLOUR" goes to effects_ as an ordinary setting.
  int entry = -1;
  std::from_chars(name.data() + digits, name.data() + name.size(), entry);
  if (entry < 0) return effects_.Setting(name, value);
  auto colour = screen_.palette.Parse(value);
  // An unreadable colour is ignored silently, even if the entry is out of range; only a valid
  // colour gets as far as the refusal below.
  if (!colour) return;
  if (entry >= Palette::kMost) return screen_.Refuse();
  screen_.palette.Set(entry, *colour);
  // Text already displayed may use the changed entry.
  screen_.RepaintAll();
}

}  // namespace vlt
