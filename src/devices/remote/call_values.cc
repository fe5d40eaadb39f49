/*
 * Turns numbers, strings, records and arrays into fields for the other end of a link, and back.
 * The Append functions write a type letter before the data, and TakeValue uses that letter to
 * choose how to read on. It decodes arrays at once but leaves a record's layout as text, which
 * DefineRecord compiles, checks and attaches to a variable. HasNamesOnly is the common test for
 * field lists in both directions.
 */
#include "devices/remote/call_values.h"

#include <algorithm>

#include "base/number_text.h"
#include "base/tagged_field.h"
#include "channels/record_template.h"
#include "core/code.h"
#include "core/compiler.h"
#include "core/lister.h"

namespace vlt {
namespace {

// Numbers are written and parsed with these default settings, so the result doesn't depend on how
// the program at either end calculates.
const Arithmetic kPlain;

// Writes the bounds for every slot of `sizes`, even beyond `dimensions`, because ReadArray takes
// the same fixed number of pairs. A missing array gives an empty string, which ReadArray turns
// back into null.
std::string ArrayText(const Array* array, Kind kind) {
  std::string text;
  if (!array) return text;
  auto add = [&text](int64_t value) { AppendTaggedField(text, Number(value)); };
  add(array->dimensions);
  for (size_t d = 0; d < array->sizes.size(); ++d) add(array->lower[d]), add(array->sizes[d]);
  for (const Number& number : array->numbers) AppendTaggedField(text, number);
  if (kind == Kind::Text)
    for (const std::string& element : array->texts) AppendTaggedField(text, element);
  return text;
}

int32_t TakeSize(std::string_view& bytes) {
  const TaggedField field = TakeTaggedField(bytes);
  if (!field.isNumber) Fail(Error::ValueKind);
  return ToInt32(field.number);
}

std::unique_ptr<Array> ReadArray(std::string_view bytes, Kind kind) {
  if (bytes.empty()) return nullptr;
  auto array = std::make_unique<Array>();
  array->dimensions = TakeSize(bytes);
  if (array->dimensions < 1 || array->dimensions > 3) Fail(Error::Subscript);
  // The product is checked after each dimension, so it stays small enough for the next
  // multiplication in 64 bits. Sizes 3, 4 and 1 give 12 elements, which need at least 12 remaining
  // bytes; a larger claim fails before any element is stored.
  int64_t count = 1;
  for (size_t d = 0; d < array->sizes.size(); ++d) {
    array->lower[d] = TakeSize(bytes);
    array->sizes[d] = TakeSize(bytes);
    count *= array->sizes[d];
    // The limits are those of DIM; also, each element has at least one byte.
    if (std::abs(int64_t{array->lower[d]}) > kMostElements || array->sizes[d] < 1 ||
        count > std::min<int64_t>(kMostElements, std::ssize(bytes)))
      Fail(Error::Subscript);
  }
  for (; count > 0; --count) {
    const TaggedField field = TakeTaggedField(bytes);
    // All elements must have the kind that the caller expects; a single number among strings
    // refuses the whole array.
    if (field.isNumber != (kind == Kind::Number)) Fail(Error::ValueKind);
    if (field.isNumber) {
      array->numbers.push_back(field.number);
    } else {
      array->texts.emplace_back(field.text);
    }
  }
  return array;
}

constexpr size_t kListHead = 3;  // the number of a line, and the word IOLIST

// Walks over whole tokens, so that the bytes inside a name or literal aren't taken for tokens
// themselves. Anything not listed refuses the list; an empty one passes.
bool HasNamesOnly(std::string_view items) {
  constexpr Token kAllowed[] = {
      Token::NumberName,    Token::StringName,     Token::LitString,      Token::LitHex,
      Token::LitInteger,    Token::Comma,          Token::Star,           Token::All,
      Token::OpenSubscript, Token::CloseSubscript, Token::ColonSubscript, Token::VarSep,
      Token::OptSep,        Token::OptSiz,         Token::FnBin,          Token::FnChr,
      Token::FnDec,         Token::FnInt,          Token::FnLen,          Token::FnNum,
      Token::FnSgn,         Token::FnStr};
  const auto* at = reinterpret_cast<const uint8_t*>(items.data());
  for (const uint8_t* end = at + items.size(); at < end; at = SkipToken(at, end))
    if (std::ranges::find(kAllowed, TokenAt(at, end)) == std::end(kAllowed)) return false;
  return true;
}

// Strips the head and the closing 0xFF, if there is one. The minimum matters for a line shorter
// than the head: substr would throw for a start beyond the end.
std::string_view ItemsOfLine(std::string_view line) {
  if (line.ends_with('\xFF')) line.remove_suffix(1);
  return line.substr(std::min(kListHead, line.size()));
}

constexpr std::string_view kList = "IOLIST ";

// A list that does more than name fields would be refused, so only the string is sent.
std::string LayoutOf(Interpreter& in, const Variable& record) {
  std::string layout = TemplateText(record);
  // A closing 0xFF marks a compiled IOLIST, which must be listed as text before it is sent. Other
  // layouts are already text.
  if (!layout.ends_with('\xFF')) return layout;
  return HasNamesOnly(ItemsOfLine(layout)) ? ListLine(*in.lexicon, {}, layout) : std::string();
}

void AppendText(Interpreter& in, FieldWriter& fields, std::string_view text,
                const Variable* record) {
  const bool isKnown = record && (record->flags & kTemplated) && fields.level >= kExactLevel;
  // The layout is needed before the first byte is written, since it decides between 'R' and 'S'.
  // An empty one, for whatever reason, makes the value a plain string.
  const std::string layout = isKnown ? LayoutOf(in, *record) : std::string();
  fields.Byte(layout.empty() ? 'S' : 'R');
  fields.Text(text);
  if (layout.empty()) return;
  fields.Text(layout);
  if (!layout.starts_with(kList)) return;
  const std::vector<Variable*>& all = record->record->layout->fields;
  fields.Short(all.size());
  // One entry per field, in the order of the layout, because DefineRecord matches arrays to fields
  // by position alone.
  for (const Variable* field : all) fields.Text(ArrayText(field->array.get(), field->kind));
}

void AppendNumber(FieldWriter& fields, const Number& number) {
  fields.Byte('N');
  fields.Text(NumberToText(kPlain, {}, number));
}

void AppendArray(FieldWriter& fields, Kind kind, const Array* array) {
  fields.Byte(kind == Kind::Text ? 's' : 'n');
  fields.Text(ArrayText(array, kind));
}

}  // namespace

// Stores the items without head and end. A list without items gives null, not an empty list.
std::shared_ptr<StoredFieldList> ReadFieldList(std::string_view line) {
  const std::string_view items = ItemsOfLine(line);
  if (!HasNamesOnly(items)) Fail(Error::FieldList);
  return items.empty() ? nullptr : std::make_shared<StoredFieldList>(items);
}

// A record is first joined from its fields into one string. The array test comes first, because
// `kind` only tells the type of the elements.
void AppendVariable(Interpreter& in, FieldWriter& fields, Variable& variable, bool isArray) {
  if (isArray) return AppendArray(fields, variable.kind, variable.array.get());
  if (variable.kind == Kind::Number) return AppendNumber(fields, variable.number);
  const bool isRecord = variable.flags & kTemplated;
  AppendText(in, fields, isRecord ? JoinRecord(in, variable) : variable.text, &variable);
}

void AppendArgument(Interpreter& in, FieldWriter& fields, const Argument& argument) {
  if (argument.isArray) {
    // An argument that stands for a variable uses the array of that variable; otherwise it brings
    // its own.
    const Array* array = argument.source ? argument.source->array.get() : argument.array.get();
    return AppendArray(fields, argument.kind, array);
  }
  const Value value = argument.Get();
  if (argument.kind == Kind::Number) return AppendNumber(fields, value.number);
  AppendText(in, fields, value.text, argument.source);
}

// Only code compiled here may end in 0xFF, so a received layout that does is refused. The typed
// form is checked after compiling, as HasNamesOnly reads tokens, not text.
void DefineRecord(Interpreter& in, Variable& variable, const SentValue& value) {
  std::string layout = value.layout;
  if (layout.starts_with(kList)) {
    CompileResult list = CompileLine(in.lexicon.get(), {.keepCase = true}, layout);
    if (list.error || !HasNamesOnly(ItemsOfLine(list.code))) Fail(Error::FieldList);
    layout = std::move(list.code);
  } else if (layout.ends_with('\xFF')) {  // code that nobody has checked
    Fail(Error::FieldList);
  }
  DefineTemplate(in, variable, std::move(layout), false);
  const std::vector<Variable*>& fields = variable.record->layout->fields;
  // The fields exist only once the template is defined, and their kinds decide how the arrays are
  // read. Surplus arrays are ignored, and fields without one keep what DefineTemplate gave them.
  for (size_t i = 0; i < std::min(fields.size(), value.arrays.size()); ++i)
    if (!value.arrays[i].empty())
      GiveArray(in, *fields[i], ReadArray(value.arrays[i], fields[i]->kind), true);
}

// An unknown letter counts as a number at first and then fails in the last branch, as does an 'N'
// whose text doesn't parse.
SentValue TakeValue(FieldReader& fields) {
  SentValue value;
  const char type = static_cast<char>(fields.Byte());
  const std::string_view text = fields.Text();
  const bool isText = type == 'S' || type == 's' || type == 'R';
  value.kind = isText ? Kind::Text : Kind::Number;
  value.isArray = type == 's' || type == 'n';
  if (value.isArray) {
    value.array = ReadArray(text, value.kind);
  } else if (isText) {
    value.text = text;
    // Arrays follow only a typed IOLIST. They stay undecoded here, because the kinds of their
    // fields aren't known yet. The loop also ends with the data, whatever count was announced.
    if (type == 'R') value.layout = fields.Text();
    if (value.layout.starts_with(kList))
      for (int left = fields.Short(); left > 0 && !fields.AtEnd(); --left)
        value.arrays.emplace_back(fields.Text());
  } else if (type != 'N' || !ParseNumber(kPlain, text, value.number)) {
    Fail(Error::ValueKind);
  }
  return value;
}

}  // namespace vlt
