// Functions on record layouts: the field lists of templated strings and of channels, and the values
// of their fields by name.
#include "base/characters.h"
#include "base/text.h"
#include "channels/field_format.h"
#include "channels/record_template.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/parameter_names.h"
#include "core/parts.h"

namespace vlt {
namespace {

Variable* TemplatedArgument(Cursor& c) {
  if (!c.At(Token::StringName)) return nullptr;
  Cursor ahead = c;
  Variable& variable = ahead.Name();
  if (!(variable.flags & kTemplated)) return nullptr;
  c = ahead;
  return &variable;
}

std::string NamedField(Interpreter& in, std::string_view typed, Kind& kind) {
  if (typed.empty()) RaiseError(in, Error::Length);
  if (typed.back() == '$') {
    kind = Kind::Text;
    typed.remove_suffix(1);
  }
  if (typed.empty() || typed.size() > kLongestName) RaiseError(in, Error::Name);
  if (!IsVariableName(typed)) RaiseError(in, Error::ValueKind);
  return std::string(typed);
}

// Returns the field of that name. If there is none of that kind, returns the last one of the other kind.
ListItem FindField(Interpreter& in, std::string_view items, std::string_view name, Kind kind) {
  ListItem other;
  for (ListItem& item : ItemsOf(items)) {
    if (!EqualIgnoringCase(item.name, name)) continue;
    if (item.kind == kind) return item;
    other = std::move(item);
  }
  if (other.name.empty()) RaiseError(in, Error::FieldList);
  return other;
}

StoredFieldList& LayoutOf(Interpreter& in, const std::shared_ptr<StoredFieldList>& list) {
  if (!list) RaiseError(in, Error::FieldList);
  return *list;
}

// FIELD_LIST( variable | channel [:*, :^ or :#] [, name] ), FIELD_LIST(RECORD channel)
Value FieldListFunction(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Record))
    return std::string_view(NeedChannel(in, c.Integer(0, kMostChannel)).recordName);
  std::string items;
  if (c.At(Token::StringName)) {
    Variable* variable = TemplatedArgument(c);
    if (!variable) RaiseError(in, Error::Name);
    items = ItemsOfRecord(*variable, {});
  } else {
    Channel& channel = NeedChannel(in, c.Integer(0, kMostChannel));
    items = LayoutOf(in, ListOfChannel(in, c, channel)).Items();
  }
  if (c.Accept(Token::Comma)) {
    std::string_view typed = c.Text();
    if (typed.empty()) {
      const char separator = static_cast<char>(in.parameters[param::kFieldSeparator]);
      std::string names;
      for (const ListItem& item : ItemsOf(items))
        if (!item.name.empty()) names.append(item.name) += separator;
      return in.scratch.Copy(names);
    }
    Kind kind = Kind::Number;
    std::string name = NamedField(in, typed, kind);
    ListItem field = FindField(in, items, name, kind);
    items = field.code.substr(0, field.nameSize);
  }
  return in.scratch.Copy(StoredFieldList(items).Code());
}

// Returns an element's position, by the subscripts in the code or by a single number.
int64_t ElementIndex(Interpreter& in, Cursor& c, const Variable& variable) {
  int64_t subscripts[3];
  int count = 0;
  if (c.Accept(Token::OpenSubscript)) {
    do {
      if (count == 3) RaiseError(in, Error::Subscript);
      subscripts[count++] = c.Integer();
    } while (c.Accept(Token::Comma));
    c.Expect(Token::CloseSubscript);
  } else {
    subscripts[count++] = c.Integer(-32000, 32000);
  }
  if (!variable.array) RaiseError(in, Error::Subscript);
  const Array& array = *variable.array;
  int64_t index = 0;
  for (int d = 0; d < 3; ++d) {
    const int64_t i = d < count ? subscripts[d] - array.lower[d] : 0;
    if (i < 0 || i >= array.sizes[d]) RaiseError(in, Error::Subscript);
    index = index * array.sizes[d] + i;
  }
  return index;
}

// Finds the variable, field or element that a name known only at run time means. If it exists only in the other kind
// than `kind`, finds that.
Place LocateNamed(Interpreter& in, Cursor& c, Kind kind) {
  std::string name;
  Variable* found = nullptr;
  if (Variable* record = TemplatedArgument(c)) {
    c.Expect(Token::Comma);
    name = NamedField(in, c.Text(), kind);
    kind = FindField(in, ItemsOfRecord(*record, {}), name, kind).kind;
    found = name.starts_with('%') ? nullptr : &FieldOf(in, *record, kind, name);
    name = record->name + '.' + name;
  } else {
    Value source = c.Any();
    if (source.IsText()) {
      name = NamedField(in, source.text, kind);
    } else {
      const int64_t number = ToInt64(source.number);
      if (number < 0 || number > kMostChannel) RaiseError(in, Error::Range);
      Channel& channel = NeedChannel(in, static_cast<int>(number));
      c.Expect(Token::Comma);
      name = NamedField(in, c.Text(), kind);
      kind = FindField(in, LayoutOf(in, channel.fieldList).Items(), name, kind).kind;
    }
  }
  Variable& variable = found ? *found : FindVariable(in, kind, name);
  if (variable.accessMask & ~in.level->accessMask) RaiseError(in, Error::Access);
  if (!c.Accept(Token::Comma)) return {&variable};
  return {&variable, ElementIndex(in, c, variable)};
}

Value FieldValue(Interpreter& in, Cursor& c, Kind kind) {
  return ValueAt(in, LocateNamed(in, c, kind));
}

// ASSIGN name = value {, name = value}
void AssignStatement(Interpreter& in, Cursor& c) {
  ForEachPart(in, c, [&] {
    in.errors.clauses = c.Code();
    Cursor name = c;
    Place place = LocateNamed(in, c, Kind::Number);
    c.Take();
    Value value = c.Any();
    if (value.IsText()) value.text = in.scratch.Copy(value.text);
    c.ErrClause();
    // Only the value shows whether a name without $ means a string.
    if (value.IsText() && !place.IsText()) place = LocateNamed(in, name, Kind::Text);
    CheckWritable(in, *place.variable);
    Store(in, place, value);
    in.errors.branch = {};
  });
}

Value FieldNumberFunction(Interpreter& in, Cursor& c) {
  Value value = FieldValue(in, c, Kind::Number);
  return value.IsText() ? Value(NumberFromField(in, value.text)) : value;
}

Value FieldTextFunction(Interpreter& in, Cursor& c) {
  Value value = FieldValue(in, c, Kind::Text);
  return value.IsText() ? in.scratch.Copy(value.text) : NumberText(in, value.number);
}

// FIELD_TEXT( list [,REC=] [,SEP=] ): returns the contents of the list's fields as one string.
Value ListTextFunction(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::File)) {
    const std::string& name = NeedChannel(in, c.Integer(0, kMostChannel)).recordName;
    return name.empty() ? std::string_view() : in.scratch.Copy(name + '$');
  }
  RequestGuard guard(in);
  FoundFieldList list = LocateFieldList(in, c);
  Request request;
  request.separator = in.parameters[param::kFieldSeparator];
  if (c.Accept(Token::OptRec)) request.recordName = ReadRecordName(in, c);
  if (c.Accept(Token::OptSep)) {
    const int separator = ReadSeparator(c);
    request.separator = separator < 0 ? Request::kNoSeparator : separator;
  }
  std::string text;
  BuildRecord(in, list.items, request, text);
  return in.scratch.Copy(text);
}

}  // namespace

void RegisterLayoutFunctions(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::Assign, AssignStatement);
  t.Set(Token::FnFieldList, FieldListFunction, Kind::Text);
  t.Set(Token::FnFieldNum, FieldNumberFunction, Kind::Number);
  t.Set(Token::FnFieldStr, FieldTextFunction, Kind::Text);
  t.Set(Token::FnFieldText, ListTextFunction, Kind::Text);
}

}  // namespace vlt
