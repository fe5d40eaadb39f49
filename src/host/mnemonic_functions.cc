// Functions that create window mnemonics: 'WINDOW'(, 'COLOUR'(, 'TEXT'( and similar. They only
// create the bytes, which take effect when they are printed. For the format of each kind see
// window_mnemonics.h and mnemonic_stream.h.
#include <array>

#include "base/bytes.h"
#include "base/text.h"
#include "channels/channels.h"
#include "channels/named_pictures.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "devices/remote/pictures.h"
#include "drawing/font_list.h"
#include "drawing/mnemonic_data.h"
#include "drawing/mnemonic_stream.h"
#include "drawing/window_mnemonics.h"
#include "host/named_settings.h"
#include "host/terminal_functions.h"
#include "terminal/screen.h"

namespace vlt {
namespace {

using namespace window_mnemonic;

constexpr size_t kLongestShort = 255;  // longest string or data whose length fits into one byte
constexpr int kFarthest = 30000;
// Stands in place of a length, so a text's own length must stay below 255.
constexpr char kAbsent = '\xFF';

// The finished string is a temporary, so the result refers to a copy in the interpreter's scratch
// memory.
Value Sequence(Interpreter& in, int kind, std::string_view data) {
  return in.scratch.Copy(WindowMnemonicText(static_cast<uint8_t>(kind), data));
}

Value Letters(Interpreter& in, std::string_view letters) {
  return in.scratch.Copy(std::string("\x1b").append(letters));
}

// Windows
// -------------------------------------------------------------------------------------------------

// Programs may count windows from 0; the mnemonics always count from 1.
int WindowNumber(const Interpreter& in, int given) {
  // The parameter is added as a number and so has to be 0 or 1. With 1, the program's window 0
  // becomes 1.
  return given + in.parameters[param::kCountFromZero];
}

// The data are two signed numbers of two bytes each, high byte first, two numbers of one byte, the
// window number, and three texts, each after its length byte. This order is the format that
// readers rely on, whatever the order of the optional arguments.
template <int kind>
Value OpenWindow(Interpreter& in, Cursor& c) {
  std::string data;
  AppendBig<int16_t>(data, static_cast<int16_t>(c.Integer(-kFarthest, kFarthest)));
  c.Expect(Token::Comma);
  AppendBig<int16_t>(data, static_cast<int16_t>(c.Integer(-kFarthest, kFarthest)));
  for (int i = 0; i < 2; ++i) {
    c.Expect(Token::Comma);
    data += static_cast<char>(c.Integer(kind == kWindow ? 0 : 1, 255));
  }
  // 0 means that no number has been given yet. It can't be confused with a given one, since
  // numbers below 1 are refused.
  int number = 0;
  std::array<std::optional<std::string>, 3> texts;  // title, first text, options
  // The optional arguments are told apart by type: the first number is the window's, the first
  // text is the title and the next one the window's first text. Options come after their own
  // keyword, at any place among the others.
  for (;;) {
    if (c.Accept(Token::OptOpt)) {
      texts[2] = std::string(c.Text());
    } else if (c.Accept(Token::Comma)) {
      Value item = c.Any();
      if (!item.IsText() && number == 0) {
        number = WindowNumber(in, ToInt32(item.number));
        if (number < 1 || number > Screen::kHighestNumber) RaiseError(in, Error::Range);
      } else {
        texts[texts[0] ? 1 : 0] = std::string(item.AsText());
      }
    } else {
      break;
    }
  }
  data += static_cast<char>(number);
  for (const auto& text : texts) {
    // 255 as a length would read as kAbsent, so a text has at most 254 bytes. An empty text gets
    // length 0 and remains distinct from a missing one.
    if (text && text->size() >= kLongestShort) RaiseError(in, Error::Length);
    data += text ? static_cast<char>(text->size()) : kAbsent;
    data += text.value_or("");
  }
  // The fixed part takes 7 bytes and the three lengths 3, which leaves 245 for all texts together.
  if (data.size() > kLongestShort) RaiseError(in, Error::Length);
  return Sequence(in, kind, data);
}

template <int kind>
Value ChooseWindow(Interpreter& in, Cursor& c) {
  int given = c.Integer();
  // When dropping, -1 stands for the current window. It skips both the counting from 0 and the
  // range check, and goes out as byte 0xFF. For the other kinds -1 is out of range.
  bool current = given == -1 && kind == kDrop;
  int number = current ? -1 : WindowNumber(in, given);
  if (!current && (number < 1 || number > 255)) RaiseError(in, Error::Window);
  const char byte = static_cast<char>(number);
  return Sequence(in, kind, {&byte, 1});
}

// Drawing
// -------------------------------------------------------------------------------------------------

template <int kind>
Value Hundredths(Interpreter& in, Cursor& c) {
  std::string data;
  AppendBig<int16_t>(data, static_cast<int16_t>(c.Hundredths()));
  return Sequence(in, kind, data);
}

template <int kind>
Value TwoNumbers(Interpreter& in, Cursor& c) {
  std::string data;
  AppendBig<int16_t>(data, static_cast<int16_t>(c.Integer(-kFarthest, kFarthest)));
  c.Expect(Token::Comma);
  AppendBig<int16_t>(data, static_cast<int16_t>(c.Integer(-kFarthest, kFarthest)));
  return Sequence(in, kind, data);
}

// `place` is the position among the arguments, from 0 on. An aspect ratio of 1.5 at place 3 of a
// circle becomes 150. The range is checked after this, so a factor can be at most 320. All limits
// fit into the two bytes in which the caller stores the result.
int DrawingNumber(Interpreter& in, int kind, size_t place, Number x) {
  bool round = kind == kPie || kind == kCircle || kind == kArc;
  // Aspect ratios and font sizes are given as factors and stored in hundredths.
  if ((round && place == 3) || (kind == kFont && place == 1))
    x = Multiply(in.arithmetic, x, Number(100));
  int value = ToInt32(x), low = -32000, high = 32000;
  if (round && place == 2) low = 0;
  if (kind == kShowTerminal) low = -2, high = 3;
  if (kind == kMessage) low = 0, high = 3;
  if (kind == kTextColour || kind == kColourBehind) low = 0, high = 254;
  if (value < low || value > high) RaiseError(in, Error::Range);
  return value;
}

// Changes `kind` and `place` for the caller: the length or meaning of the text can require another
// kind of mnemonic. With TEXT, two numbers and a text, `place` is 2 here, so two zeros are added
// and the corners take their full 8 bytes.
void AppendDrawingText(Interpreter& in, int& kind, size_t& place, std::string_view text,
                       std::string& data) {
  // Prepared bytes: points of two numbers, or single numbers.
  if (kind >= kLine && kind <= kFlood) {
    // Relies on the order of the constants: kinds from kLine to kPolygon take points, those after
    // them up to kFlood single numbers. The bytes are added without a length.
    size_t unit = kind <= kPolygon ? 2 : 1;
    if (text.size() % unit != 0) RaiseError(in, Error::Length);
    data += text;
    return;
  }
  // The second corner of a text box may be left out.
  if (kind == kText)
    for (; place < 4; ++place) AppendBig<int16_t>(data, 0);
  // A length of 255 or more doesn't fit the short form. Only texts and options have a long form,
  // with a length of four bytes; other kinds raise an error.
  if (text.size() >= kLongestShort) {
    if (kind != kText && kind != kOption) RaiseError(in, Error::Length);
    kind = kind == kText ? kLongText : kLongOption;
    AppendBig<uint32_t>(data, static_cast<uint32_t>(text.size()));
  } else {
    // A pen or brush given as text is a name, and its own kind tells the reader not to expect
    // numbers.
    if (kind == kPen) kind = kPenByName;
    if (kind == kBrush) kind = kBrushByName;
    data += static_cast<char>(text.size());
  }
  data += text;
}

// Collects numbers and texts in the order given. `kind` may change while they are read, so
// everything after the loop has to use its final value.
Value DrawingOf(Interpreter& in, Cursor& c, int kind) {
  std::string data;
  size_t place = 0;
  do {
    Value item = c.Any();
    if (item.IsText())
      AppendDrawingText(in, kind, place, item.text, data);
    else
      AppendBig<int16_t>(data, static_cast<int16_t>(DrawingNumber(in, kind, place, item.number)));
    ++place;
  } while (c.Accept(Token::Comma));
  // A picture named in the data is reported now, when the bytes are made, and not when they are
  // printed.
  if (const std::string_view picture = PictureNamedBy(static_cast<uint8_t>(kind), data);
      !picture.empty())
    MadePicture(in, picture);
  // A host that keeps options is told of them here as well. Data that can't be read as an option
  // are not reported, but still returned.
  if (auto* keeper = dynamic_cast<OptionKeeper*>(in.host.get())) {
    if (kind == kShowTerminal) keeper->MadeOption(kShownAs, data);
    if (kind == kOption || kind == kLongOption)
      if (const auto option = ReadOptionData(data, kind == kLongOption))
        keeper->MadeOption(option->name, option->value);
  }
  return Sequence(in, kind, data);
}

template <int kind>
Value Drawing(Interpreter& in, Cursor& c) {
  return DrawingOf(in, c, kind);
}

Value Message(Interpreter& in, Cursor& c) {
  // The sections form is a kind of its own, so the limit of 0 to 3 for kMessage numbers doesn't
  // apply to it.
  return DrawingOf(in, c, c.Accept(Token::Def) ? kMessageSections : kMessage);
}

Value PictureOrNames(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Star)) return in.scratch.Copy(PictureNames(in));
  return DrawingOf(in, c, kPicture);
}

Value FontOrList(Interpreter& in, Cursor& c) {
  if (!c.Accept(Token::List)) return DrawingOf(in, c, kFont);
  // The query stays empty for "*". For properties it is a fixed prefix, followed by the font's
  // name if FOR gives one.
  std::string query;
  if (c.Accept(Token::WordProperties)) {
    query = kFontProperties;
    if (c.Accept(Token::For)) query += c.Text();
  } else if (!c.Accept(Token::Star)) {
    query = c.Text();
  }
  // Fonts belong to a channel, since a printer may have others than the terminal; channel 0 is the
  // default.
  const int number = c.Accept(Token::Comma) ? c.Integer(0, kMostChannel) : 0;
  Channel* channel = FindChannel(in, number);
  if (!channel) RaiseError(in, Error::NotAllowed);
  return in.scratch.Copy(channel->Fonts(query));
}

Value Group(Interpreter& in, Cursor& c) {
  // For DISABLE, ENABLE and UPDATE the operation is the low byte of the token's value, so
  // renumbering these tokens would change the bytes produced.
  int operation = kSelectGroup;
  if (c.Accept(Token::Delete))
    operation = kDeleteGroup;
  else if (c.At(Token::Disable) || c.At(Token::Enable) || c.At(Token::Update))
    operation = static_cast<int>(c.Take()) & 0xFF;
  std::string_view name = c.Text();
  // The operation and the length take 2 bytes, so a name can have up to 253.
  if (name.size() + 2 > kLongestShort) RaiseError(in, Error::Length);
  std::string data = {static_cast<char>(operation), static_cast<char>(name.size())};
  return Sequence(in, kGroup, data.append(name));
}

// The screen
// -------------------------------------------------------------------------------------------------

struct Word {
  // `letters` are what follows the escape character in the mnemonic for `text`.
  std::string_view text, letters;
};

// Converts one of a function's own words. Other words raise an error, unless errors are ignored.
template <size_t count>
Value ByWord(Interpreter& in, std::string_view text, const Word (&words)[count]) {
  for (const Word& word : words)
    if (EqualIgnoringCase(text, word.text)) return Letters(in, word.letters);
  // This returns if errors are ignored, and the unknown word is then the result itself, not a
  // copy. Wrap depends on that.
  RefuseMnemonic(in);
  return text;
}

Value Scroll(Interpreter& in, Cursor& c) {
  Value first = c.Any();
  if (first.IsText()) return ByWord(in, first.text, {{"ON", "SE"}, {"OFF", "SD"}, {"RESET", "SR"}});
  int column = ToInt32(first.number);
  if (column < 0 || column > 255) RefuseMnemonic(in);
  std::string data(1, static_cast<char>(column));
  // Three more bytes follow the column. The last number may be 256, which is stored as byte 0.
  for (int most : {250, 250, 256}) {
    c.Expect(Token::Comma);
    data += static_cast<char>(c.Integer(0, most));
  }
  return Sequence(in, kUsablePart, data);
}

Value CursorShape(Interpreter& in, Cursor& c) {
  Value shape = c.Any();
  if (shape.IsText())
    return ByWord(in, shape.text, {{"ON", "C1"}, {"OFF", "C0"}, {"INS", "C2"}, {"REP", "C1"}});
  // Only the low byte of the number is kept; there is no range check.
  const char byte = static_cast<char>(ToInt32(shape.number));
  return Sequence(in, kCaret, {&byte, 1});
}

Value Wrap(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  Value result = ByWord(in, text, {{"ON", "BW"}, {"OFF", "EW"}});
  // The same address means that ByWord has passed an unknown word back, since a mnemonic would lie
  // in scratch memory. Such a word gives an empty string, so it isn't printed.
  return result.text.data() == text.data() ? std::string_view() : result.text;
}

Value Colour(Interpreter& in, Cursor& c) {
  Value look = c.Any();
  if (look.IsText()) {
    // One to three attribute bytes are passed on unchanged, while a number below becomes a single
    // byte.
    if (look.text.empty() || look.text.size() > 3) RaiseError(in, Error::Length);
    return Sequence(in, kAttributes, look.text);
  }
  const char byte = static_cast<char>(ToInt32(look.number));
  return Sequence(in, kAttributes, {&byte, 1});
}

// @(column) and @(column,line)
Value At(Interpreter& in, Cursor& c) {
  // The digit tells how many coordinates follow: @(5) gives escape, "@1" and byte 5, and @(5,10)
  // gives escape, "@2" and the bytes 5 and 10.
  std::string letters = {'@', '1', static_cast<char>(c.Integer(0, 255))};
  if (c.Accept(Token::Comma)) {
    letters[1] = '2';
    letters += static_cast<char>(c.Integer(0, 255));
  }
  return Letters(in, letters);
}

}  // namespace

// The template argument is the kind written into the mnemonic, so one handler serves many
// functions. Several tokens, such as those for WINDOW and WOPEN, are synonyms with the same entry.
// `kGives` declares a text result for each.
void RegisterMnemonicFunctions(HandlerTables& t) {
  constexpr Kind kGives = Kind::Text;
  t.Set(Token::FnAt, At, kGives);

  t.Set(Token::FnMnWindow, OpenWindow<kWindow>, kGives);
  t.Set(Token::FnMnWopen, OpenWindow<kWindow>, kGives);
  t.Set(Token::FnMnDialogue, OpenWindow<kDialogue>, kGives);
  t.Set(Token::FnMnPanel, OpenWindow<kStandAloneWindow>, kGives);
  t.Set(Token::FnMnChild, OpenWindow<kInnerWindow>, kGives);
  t.Set(Token::FnMnDrop, ChooseWindow<kDrop>, kGives);
  t.Set(Token::FnMnWdrop, ChooseWindow<kDrop>, kGives);
  t.Set(Token::FnMnGoto, ChooseWindow<kBringForward>, kGives);
  t.Set(Token::FnMnWgoto, ChooseWindow<kBringForward>, kGives);

  t.Set(Token::FnMnScroll, Scroll, kGives);
  t.Set(Token::FnMnCursor, CursorShape, kGives);
  t.Set(Token::FnMnWrap, Wrap, kGives);
  t.Set(Token::FnMnColour, Colour, kGives);

  t.Set(Token::FnMnPoint, TwoNumbers<kPoint>, kGives);
  t.Set(Token::FnMn30, TwoNumbers<30>, kGives);
  t.Set(Token::FnMn34, TwoNumbers<34>, kGives);
  t.Set(Token::FnMn35, TwoNumbers<35>, kGives);
  t.Set(Token::FnMn37, TwoNumbers<37>, kGives);
  t.Set(Token::FnMnLpi, Hundredths<kLinesPerInch>, kGives);
  t.Set(Token::FnMnCpi, Hundredths<kCharactersPerInch>, kGives);

  t.Set(Token::FnMnPicture, PictureOrNames, kGives);
  t.Set(Token::FnMnLine, Drawing<kLine>, kGives);
  t.Set(Token::FnMnRectangle, Drawing<kRectangle>, kGives);
  t.Set(Token::FnMnPolygon, Drawing<kPolygon>, kGives);
  t.Set(Token::FnMnPie, Drawing<kPie>, kGives);
  t.Set(Token::FnMnCircle, Drawing<kCircle>, kGives);
  t.Set(Token::FnMnArc, Drawing<kArc>, kGives);
  t.Set(Token::FnMnFlood, Drawing<kFlood>, kGives);
  t.Set(Token::FnMnPen, Drawing<kPen>, kGives);
  t.Set(Token::FnMnBrush, Drawing<kBrush>, kGives);
  t.Set(Token::FnMnFont, FontOrList, kGives);
  t.Set(Token::FnMnText, Drawing<kText>, kGives);
  t.Set(Token::FnMnFrame, Drawing<kFrame>, kGives);
  t.Set(Token::FnMnOption, Drawing<kOption>, kGives);
  t.Set(Token::FnMn21, Drawing<kSound>, kGives);
  t.Set(Token::FnMn22, Drawing<kShowTerminal>, kGives);
  t.Set(Token::FnMn24, Message, kGives);
  t.Set(Token::FnMn42, Drawing<42>, kGives);
  t.Set(Token::FnMn43, Drawing<kTextColour>, kGives);
  t.Set(Token::FnMn44, Drawing<kColourBehind>, kGives);
  t.Set(Token::FnMnGroup, Group, kGives);
}

}  // namespace vlt
