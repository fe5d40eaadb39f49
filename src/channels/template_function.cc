// TEMPLATE: describes the items of a record template.
#include "base/bytes.h"
#include "base/characters.h"
#include "base/text.h"
#include "channels/record_template.h"
#include "channels/statements.h"

namespace vlt {
namespace {

struct Item {
  std::string_view label;       // the name, with blanks before it and [n] after it
  std::string_view name;        // without these
  std::string_view attributes;  // after the format, between colons
  char type = 0;
  bool isVariable = false;   // its length is *
  bool isExplicit = false;   // the byte that ends it is given
  bool isTerminated = true;  // if isVariable: some byte ends it
  int letters = 0;           // 1 L, 2 W, 4 B
  int endByte = 0;
  int count = 1;
  int length = 0;
  // Position: an item of variable length begins a new segment, and so does the item after it.
  int segment = 0;
  int offset = 0;
};

// Reads the items of NAME:C(20),AMT[12]:N(10):UNIT=EUR:,*:C(*=10)
class TemplateReader {
 public:
  explicit TemplateReader(std::string_view text) : rest_(text) {}

  bool Next(Item& item) {
    if (rest_.empty()) return false;
    item = {};
    item.label = TakeUpTo(':');
    size_t bracket = item.label.find('[');
    item.name = TrimLeft(item.label.substr(0, bracket));
    if (bracket != item.label.npos) item.count = Digits(item.label.substr(bracket));
    ReadFormat(item, TakeUpTo(')'));
    if (rest_.starts_with(':')) {
      rest_.remove_prefix(1);
      item.attributes = TakeUpTo(':');
    }
    TakeUpTo(',');

    item.offset = offset_;
    item.segment = item.isVariable || variables_ > 0 ? variables_ + 1 : 0;
    variables_ += item.isVariable;
    offset_ = item.isVariable ? 0 : offset_ + item.length;
    return true;
  }

 private:
  std::string_view TakeUpTo(char end) {
    std::string_view part = rest_.substr(0, rest_.find(end));
    rest_.remove_prefix(std::min(part.size() + 1, rest_.size()));
    return part;
  }

  static int Digits(std::string_view text) {
    int number = 0;
    for (char c : text)
      if (IsDigit(c)) number = (number * 10 + c - '0') & 0xFFFFFF;
    return number;
  }

  // C(20), C(*), C(*=10): reads the letter and the contents of the parentheses.
  static void ReadFormat(Item& item, std::string_view format) {
    format = TrimLeft(format);
    if (format.empty()) return;
    item.type = MapByte(format[0], kUpperCase);
    if (format.ends_with('=')) item.isTerminated = false;
    int number = 0;
    char before = 0;  // the character before the number
    for (char c : std::string(format.substr(1)) + ')') {
      if (IsDigit(c)) {
        number = (number * 10 + c - '0') & 0xFFFFFF;
        continue;
      }
      if (number && before == '(') item.length = number;
      if (number && before == '=') item.endByte = number & 0xFF;
      number = 0;
      before = c;
      if (c == '*') {
        item.isVariable = true;
        item.endByte = '\n';
      } else if (c == '=') {
        item.isExplicit = true;
        item.endByte = 0;
      } else {
        c = MapByte(c, kUpperCase);
        item.letters |= c == 'L' ? 1 : c == 'W' ? 2 : c == 'B' ? 4 : 0;
      }
    }
  }

  std::string_view rest_;
  int variables_ = 0;
  int offset_ = 0;
};

// Returns the type (1), flags (1), the byte that ends the item (1), count (2), segment (2, the top bit set if that byte
// is given), offset (2), length (2) and attributes.
std::string Describe(const Item& item) {
  size_t type = std::string_view("CNIUFDBXY").find(item.type);
  int flags = item.letters | (item.isVariable ? 0x80 : 0) |
              (item.isVariable && item.isTerminated ? 0x40 : 0);
  std::string text;
  text += static_cast<char>(type == std::string_view::npos ? 1 : type + 1);
  text += static_cast<char>(flags);
  text += static_cast<char>(item.endByte);
  AppendBig<uint16_t>(text, static_cast<uint16_t>(item.count));
  AppendBig<uint16_t>(text, static_cast<uint16_t>(item.segment | (item.isExplicit ? 0x8000 : 0)));
  AppendBig<uint16_t>(text, static_cast<uint16_t>(item.offset));
  AppendBig<uint16_t>(text, static_cast<uint16_t>(item.length));
  return text.append(item.attributes);
}

// Each word of the attributes is NAME or NAME=value.
std::string_view FindAttribute(Interpreter& in, std::string_view attributes,
                               std::string_view name) {
  while (std::optional<std::string_view> word = NextDelimitedToken(attributes, ' '))
    if (word->starts_with(name) && word->substr(name.size()).starts_with('='))
      return word->substr(name.size() + 1);
  RaiseError(in, Error::Name);
}

Value TemplateFunction(Interpreter& in, Cursor& c) {
  const Variable& variable = c.Name();
  // An ERR= may stand here as well as after everything else.
  if (c.Accept(Token::OptErr)) c.Reference();
  if (!(variable.flags & kTemplated)) RaiseError(in, Error::Name);
  const std::string& text = variable.record->layout->layout->text;
  if (text.empty()) RaiseError(in, Error::ValueKind);
  if (!c.Accept(Token::Comma)) return in.scratch.Copy(text);

  std::string_view name = c.Text();
  TemplateReader reader(text);
  Item item;
  if (name.empty()) {
    if (c.At(Token::Comma)) RaiseError(in, Error::Name);
    std::string names;
    while (reader.Next(item)) names += MapBytes(item.label, kUpperCase) + '\n';
    return in.scratch.Copy(names);
  }
  do {
    if (!reader.Next(item)) RaiseError(in, Error::Name);
  } while (!EqualIgnoringCase(item.name, name));
  if (!c.Accept(Token::Comma)) return in.scratch.Copy(Describe(item));
  return in.scratch.Copy(FindAttribute(in, item.attributes, c.Text()));
}

}  // namespace

void RegisterTemplateFunction(Interpreter& in) {
  in.handlers.Set(Token::FnTemplate, TemplateFunction, Kind::Text);
}

}  // namespace vlt
