#include "channels/record_template.h"

#include "base/characters.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/code.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/step.h"
#include "core/string_snapshot.h"

namespace vlt {
namespace {

constexpr int kLongestField = 10240;

char Byte(Token token) {
  return static_cast<char>(token);
}

std::string NameCode(Kind kind, std::string_view name) {
  if (name.size() > kLongestName) Fail(Error::Name);
  return std::string{static_cast<char>(kind), static_cast<char>(name.size())} + std::string(name);
}

std::string IntegerCode(int value) {
  return {Byte(Token::LitInteger), static_cast<char>(value >> 8), static_cast<char>(value)};
}

// The mark of a global variable begins the whole name.
std::string FullName(std::string_view prefix, std::string_view name) {
  bool global = !name.empty() && name[0] == '%';
  if (global) name.remove_prefix(1);
  if (!prefix.empty() && prefix[0] == '%') prefix.remove_prefix(1);
  std::string full = global ? "%" : "";
  if (!prefix.empty()) full += std::string(prefix) + ".";
  return full + std::string(name);
}

Request PlainRequest(Interpreter& in) {
  Request request;
  request.separator = in.parameters[param::kFieldSeparator];
  return request;
}

// Compiles "NAME:C(6), PRICE:N(8), ..." to the items of a field list, and creates the fields. Fields of a fixed length
// contain as many blanks.
class TextCompiler {
 public:
  TextCompiler(Interpreter& in, Variable& owner, std::string_view text, bool isLocal)
      : in_(in), owner_(owner), text_(text), isLocal_(isLocal) {}

  std::string Compile() {
    std::string items;
    do {
      if (!items.empty()) items += Byte(Token::Comma);
      items += Field();
    } while (Accept(','));
    if (at_ < text_.size()) Fail(Error::FieldList);
    return items;
  }

  std::vector<StoredFieldList::Name> fields;

 private:
  std::string Field() {
    if (Accept('*')) {
      Need(':');
      Format format = ReadFormat();
      return Byte(Token::Star) + format.clause;
    }
    std::string name = Name();
    int elements = 0;
    if (Accept('[')) {
      elements = Digits();
      Need(']');
      if (elements < 1) Fail(Error::FieldList);
    }
    Need(':');
    Format format = ReadFormat();
    Variable& variable = FieldOf(in_, owner_, format.kind, name, isLocal_);
    if (elements) {
      Array bounds;
      bounds.lower[0] = 1;
      bounds.sizes[0] = elements;
      MakeArray(in_, variable, bounds);
    } else if (!(variable.flags & kTemplated)) {
      variable.flags &= static_cast<uint8_t>(~kFixedLength);
      if (format.kind == Kind::Text && format.length > 0) {
        variable.text.assign(format.length, ' ');
        variable.flags |= kFixedLength;
      }
    }
    fields.push_back({format.kind, '.' + name});
    std::string item = NameCode(format.kind, fields.back().name);
    if (elements) item += Byte(Token::All);
    return item + format.clause;
  }

  struct Format {
    Kind kind = Kind::Number;
    int length = 0;
    std::string clause;
  };

  // A letter and, in parentheses, the length, * for the usual separator or *=n for another one.
  Format ReadFormat() {
    Format format;
    char letter = Next();
    Token type = Token::FnLen;
    if (letter == 'C')
      format.kind = Kind::Text;
    else if (letter == 'I')
      type = Token::FnBin;
    else if (letter == 'U')
      type = Token::FnInt;
    else if (letter != 'N')
      Fail(Error::FieldList);
    Need('(');
    std::string size;
    if (Accept('*')) {
      if (type != Token::FnLen) Fail(Error::FieldList);
      int usual = in_.parameters[param::kFieldSeparator];
      int end = Accept('=') ? Digits() : usual;
      if (end != usual) size = {Byte(Token::LitHex), 0, 1, static_cast<char>(end)};
    } else {
      format.length = Digits();
      if (format.length > kLongestField) Fail(Error::Range);
      size = IntegerCode(format.length);
    }
    Need(')');
    if (Accept(':'))
      while (at_ < text_.size() && text_[at_++] != ':') continue;
    if (!size.empty())
      format.clause =
          Byte(Token::ColonSubscript) + (Byte(type) + size) + Byte(Token::CloseSubscript);
    return format;
  }

  std::string Name() {
    std::string name;
    for (; at_ < text_.size(); ++at_) {
      char c = Capital(text_[at_]);
      const bool mayBegin = IsLetter(c) || c == '_';
      if (name.empty() ? !mayBegin : !IsNameCharacter(c)) break;
      name += c;
    }
    if (name.empty()) Fail(Error::FieldList);
    return name;
  }

  int Digits() {
    if (at_ >= text_.size() || !IsDigit(text_[at_])) Fail(Error::FieldList);
    int value = 0;
    for (; at_ < text_.size() && IsDigit(text_[at_]) && value <= kLongestField; ++at_)
      value = value * 10 + text_[at_] - '0';
    return value;
  }

  void SkipBlanks() {
    while (at_ < text_.size() && text_[at_] == ' ') ++at_;
  }
  bool Accept(char c) {
    SkipBlanks();
    if (at_ >= text_.size() || text_[at_] != c) return false;
    ++at_;
    return true;
  }
  void Need(char c) {
    if (!Accept(c)) Fail(Error::FieldList);
  }
  char Next() {
    SkipBlanks();
    if (at_ >= text_.size()) Fail(Error::FieldList);
    return Capital(text_[at_++]);
  }

  Interpreter& in_;
  Variable& owner_;
  std::string_view text_;
  const bool isLocal_;
  size_t at_ = 0;
};

// Skips the format, the mask, the accepted values and the ERR= that may follow an item's value.
const uint8_t* SkipClauses(const uint8_t* at, const uint8_t* end) {
  auto skipTo = [&](Token close) {
    while (!IsAt(at, close)) {
      const bool isOperand =
          kTokenClasses[*at] & (kOperandToken | kFunctionToken | kVariableToken) ||
          IsAt(at, Token::OpenParen);
      at = isOperand ? SkipExpression(at, end) : SkipToken(at, end);
    }
    ++at;
  };
  for (;;) {
    switch (TokenAt(at, end)) {
      case Token::ColonSubscript:
        at += 2;  // the format's code is the byte of a function, without arguments of its own
        skipTo(Token::CloseSubscript);
        break;
      case Token::Colon:
        at = SkipExpression(at + 1, end);
        break;
      case Token::ColonOpen:
        ++at;
        skipTo(Token::CloseParen);
        break;
      case Token::OptErr:
        at = SkipReference(at + 1, end);
        break;
      default:
        return at;
    }
  }
}

}  // namespace

std::vector<ListItem> ItemsOf(std::string_view items) {
  // Functions that walk over code need a whole line.
  const std::string code = std::string(2, '\0') + std::string(items) + '\xFF';
  const uint8_t* const begin = reinterpret_cast<const uint8_t*>(code.data()) + 2;
  const uint8_t* const end = begin - 2 + code.size();
  std::vector<ListItem> found;
  for (const uint8_t* at = begin; at < end - 1;) {
    const uint8_t* item = at;
    ListItem now;
    if (TokenAt(at, end) == Token::Iol) ++at;
    if (IsAt(at, Token::NumberName) || IsAt(at, Token::StringName)) {
      now.kind = static_cast<Kind>(*at);
      now.name = NameAt(at + 1, end);
      now.nameSize = static_cast<size_t>(SkipToken(at, end) - at);
    }
    at = SkipClauses(IsAt(at, Token::Star) ? at + 1 : SkipExpression(at, end), end);
    now.code.assign(reinterpret_cast<const char*>(item), static_cast<size_t>(at - item));
    found.push_back(std::move(now));
    if (IsAt(at, Token::Comma)) ++at;
  }
  return found;
}

std::string ItemsWithNames(std::string_view items,
                           const std::function<std::string(std::string_view)>& rename) {
  std::string result;
  for (const ListItem& item : ItemsOf(items)) {
    if (!result.empty()) result += Byte(Token::Comma);
    if (item.name.empty() || item.code[0] == Byte(Token::Iol))
      result += item.code;
    else
      result += NameCode(item.kind, rename(item.name)) + item.code.substr(item.nameSize);
  }
  return result;
}

std::string QualifiedItems(std::string_view items, std::string_view prefix) {
  return ItemsWithNames(items, [&](std::string_view name) { return FullName(prefix, name); });
}

std::string ItemsOfRecord(const Variable& variable, std::string_view prefix) {
  return ItemsWithNames(variable.record->layout->layout->list.Items(), [&](std::string_view name) {
    if (name.starts_with('.')) return FullName(prefix, name.substr(1));
    // The name of a shared variable among the fields begins with that of the string that had them first.
    const size_t dot = name.starts_with('%') && prefix.empty() ? name.find('.') : name.npos;
    return dot == name.npos ? std::string(name) : '%' + std::string(name.substr(dot + 1));
  });
}

// While a record's string is joined or split, the names in its layout mean its own fields, whatever program runs and
// whatever else has these names in that program.
class RecordFieldScope {
 public:
  RecordFieldScope(Interpreter& in, const Variable& variable)
      : in_(in),
        record_(*variable.record),
        layout_(record_.layout),
        level_(in.level.get()),
        outer_(StateOf(in).fieldsInHand),
        list(Name()) {
    StateOf(in).fieldsInHand = this;
  }
  ~RecordFieldScope() {
    StateOf(in_).fieldsInHand = outer_;
    if (outer_ && outer_->level_ == in_.level.get()) outer_->Name();
  }
  RecordFieldScope(const RecordFieldScope&) = delete;

  Variable* Find(Kind kind, std::string_view name) const { return record_.Find(kind, name); }

 private:
  Cursor Name() const {
    RecordLayout& layout = *layout_->layout;
    const StoredFieldList::WithNames all = layout.list.In(in_, layout.fields);
    for (size_t i = 0; i < all.names.size(); ++i) in_.cells[all.names[i]] = layout_->fields[i];
    return all.items;
  }

  Interpreter& in_;
  Record& record_;
  const std::shared_ptr<RecordTemplate> layout_;
  const Level* const level_;
  RecordFieldScope* const outer_;

 public:
  Cursor list;
};

Variable* FieldInHand(Interpreter& in, Kind kind, std::string_view name) {
  const RecordFieldScope* fields = StateOf(in).fieldsInHand;
  return fields ? fields->Find(kind, name) : nullptr;
}

std::string JoinRecord(Interpreter& in, Variable& variable) {
  if (variable.flags & kFixedLength) return variable.text;
  NestedEvaluation nested(in);
  RecordFieldScope fields(in, variable);
  Request request = PlainRequest(in);
  std::string text;
  BuildRecord(in, fields.list, request, text);
  return text;
}

void SplitRecord(Interpreter& in, Variable& variable, std::string_view text) {
  NestedEvaluation nested(in);
  RecordFieldScope fields(in, variable);
  Request request = PlainRequest(in);
  AssignFields(in, fields.list, request, in.scratch.Copy(text));
}

namespace {

bool HasBounds(const Variable& field, const Array& array) {
  return field.array && field.array->sizes == array.sizes && field.array->lower == array.lower;
}

// Gives a field the bounds, or the length, that it has in the other string.
void TakeShape(Interpreter& in, Variable& field, const Variable& other) {
  if (other.array && !HasBounds(field, *other.array)) MakeArray(in, field, *other.array);
  if (!(other.flags & kFixedLength)) return;
  field.text.resize(other.text.size(), ' ');
  field.flags |= kFixedLength;
}

}  // namespace

void TakeLayout(Interpreter& in, Variable& variable, const RecordTemplate& from) {
  TakeLayout(in, variable, from.layout);
  const std::vector<Variable*>& fields = variable.record->layout->fields;
  for (size_t i = 0; i < fields.size(); ++i)
    if (fields[i] != from.fields[i]) TakeShape(in, *fields[i], *from.fields[i]);
}

void TakeLayout(Interpreter& in, Variable& variable, std::shared_ptr<RecordLayout> layout,
                bool isLocal) {
  if (!variable.record) variable.record = std::make_shared<Record>();
  Record& record = *variable.record;
  if (!record.layout || record.layout->layout != layout) {
    auto own = std::make_shared<RecordTemplate>(RecordTemplate{std::move(layout), {}});
    for (const StoredFieldList::Name& field : own->layout->fields)
      own->fields.push_back(&FieldOf(in, variable, field.kind, field.name.substr(1), isLocal));
    record.layout = std::move(own);
  } else {
    for (size_t i = 0; i < layout->fields.size(); ++i)
      if (const StoredFieldList::Name& field = layout->fields[i]; !record.layout->fields[i]->isUsed)
        FieldOf(in, variable, field.kind, field.name.substr(1), isLocal);
  }
  BeforeChange(in, variable);
  variable.flags = (variable.flags & kProperty) | kTemplated;
  variable.text.clear();
  in.objects->NamesChanged(variable, std::exchange(record.hasNewNames, false));
}

namespace {

void Define(Interpreter& in, Variable& variable, const std::string& items, std::string text,
            std::vector<StoredFieldList::Name> fields, bool isLocal) {
  const bool isNew = !text.empty();
  std::shared_ptr<RecordLayout> layout;
  // A program gives its strings the same layouts each time it is called.
  if (variable.record && variable.record->layout) layout = variable.record->layout->layout;
  if (!layout || layout->text != text || layout->list.Items() != items) {
    if (!isNew)
      for (ListItem& item : ItemsOf(items))
        if (item.name.starts_with('.')) fields.push_back({item.kind, std::move(item.name)});
    layout = std::make_shared<RecordLayout>(
        RecordLayout{StoredFieldList(items), std::move(text), std::move(fields)});
  }
  TakeLayout(in, variable, std::move(layout), isLocal);
  if (Prepare(variable.record->layout->layout->list.In(in).InLine()).runsCode)
    in.recordsRunCode = true;
  if (isNew) return SplitRecord(in, variable, {});
  // A list gives no lengths. The fields may have some from an earlier layout.
  for (Variable* field : variable.record->layout->fields)
    field->flags &= static_cast<uint8_t>(~kFixedLength);
}

// A shared variable in the list remains shared by all programs.
void DefineByList(Interpreter& in, Variable& variable, std::string_view list, bool isLocal) {
  const std::string items = ItemsWithNames(list, [&](std::string_view name) {
    return name.starts_with('%') ? FullName(variable.name, name) : '.' + std::string(name);
  });
  Define(in, variable, items, {}, {}, isLocal);
}

}  // namespace

void DefineTemplate(Interpreter& in, Variable& variable, std::string text, bool isLocal) {
  if (!text.empty() && text.back() == '\xFF') {
    if (text.size() < 4) RaiseError(in, Error::Usage);  // no compiled line is shorter
    Line line(std::move(text), in.level->program.get());
    Cursor list(in, line, line.FirstToken());
    if (list.Accept(Token::Label)) list.NameText(), list.Take();
    if (!list.Accept(Token::Iolist)) RaiseError(in, Error::Usage);
    return DefineByList(in, variable, ItemsFrom(list), isLocal);
  }
  TextCompiler compiler(in, variable, text, isLocal);
  const std::string items = compiler.Compile();
  Define(in, variable, items, std::move(text), std::move(compiler.fields), isLocal);
}

void DefineTemplate(Interpreter& in, Cursor& c, Variable& variable, bool isLocal) {
  if (c.Accept(Token::Iolist)) {
    const std::string_view items = ItemsFrom(c);
    c.Move(c.Code() + items.size());
    DefineByList(in, variable, items, isLocal);
  } else if (c.Accept(Token::Iol)) {
    const FoundFieldList list = LocateFieldList(in, c);
    DefineByList(in, variable, ItemsFrom(list.items), isLocal);
  } else {
    DefineTemplate(in, variable, std::string(c.Text()), isLocal);
  }
}

std::string TemplateText(const Variable& variable) {
  const std::string& text = variable.record->layout->layout->text;
  return text.empty() ? StoredFieldList(ItemsOfRecord(variable, {})).Code() : text;
}

}  // namespace vlt
