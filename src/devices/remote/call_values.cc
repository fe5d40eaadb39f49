#include "devices/remote/call_values.h"

#include <algorithm>

#include "base/number_text.h"
#include "base/tagged_field.h"

namespace vlt {
namespace {

const Arithmetic kPlain;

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
  int64_t count = 1;
  for (size_t d = 0; d < array->sizes.size(); ++d) {
    array->lower[d] = TakeSize(bytes);
    array->sizes[d] = TakeSize(bytes);
    count *= array->sizes[d];
    // As DIM takes them; and each element has a byte at least.
    if (std::abs(int64_t{array->lower[d]}) > kMostElements || array->sizes[d] < 1 ||
        count > std::min<int64_t>(kMostElements, std::ssize(bytes)))
      Fail(Error::Subscript);
  }
  for (; count > 0; --count) {
    const TaggedField field = TakeTaggedField(bytes);
    if (field.isNumber != (kind == Kind::Number)) Fail(Error::ValueKind);
    if (field.isNumber) {
      array->numbers.push_back(field.number);
    } else {
      array->texts.emplace_back(field.text);
    }
  }
  return array;
}

void Append(FieldWriter& fields, Kind kind, const Number& number, std::string_view text) {
  fields.Byte(kind == Kind::Text ? 'S' : 'N');
  fields.Text(kind == Kind::Text ? text : std::string_view(NumberToText(kPlain, {}, number)));
}

void AppendArray(FieldWriter& fields, Kind kind, const Array* array) {
  fields.Byte(kind == Kind::Text ? 's' : 'n');
  fields.Text(ArrayText(array, kind));
}

}  // namespace

void AppendVariable(FieldWriter& fields, const Variable& variable, bool isArray) {
  if (isArray) return AppendArray(fields, variable.kind, variable.array.get());
  Append(fields, variable.kind, variable.number, variable.text);
}

void AppendArgument(FieldWriter& fields, const Argument& argument) {
  if (argument.isArray) {
    const Array* array = argument.source ? argument.source->array.get() : argument.array.get();
    return AppendArray(fields, argument.kind, array);
  }
  const Value value = argument.Get();
  Append(fields, argument.kind, value.number, value.text);
}

SentValue TakeValue(FieldReader& fields) {
  SentValue value;
  const char type = static_cast<char>(fields.Byte());
  const std::string_view text = fields.Text();
  value.kind = type == 'S' || type == 's' ? Kind::Text : Kind::Number;
  value.isArray = type == 's' || type == 'n';
  if (value.isArray) {
    value.array = ReadArray(text, value.kind);
  } else if (type == 'S') {
    value.text = text;
  } else if (type != 'N' || !ParseNumber(kPlain, text, value.number)) {
    Fail(Error::ValueKind);
  }
  return value;
}

}  // namespace vlt
