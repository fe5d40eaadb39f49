/*
 * Translates between the library's values and those of a command block. BlockArguments fills the
 * block when it is made and empties it when it is destroyed; ObjectArguments does this too, and
 * enters objects in the library for arguments that a plain value can't hold. ValueOf and TextOf
 * read values back. An answer must be read while the BlockArguments exists, because its destructor
 * frees the answer's text.
 */
#include "vltocx64/block_values.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

#include "base/foreign_number.h"
#include "vltocx64/library.h"

namespace vlt::ocx {
namespace {

void PutText(VltValue& value, const std::string& text) {
  value.type = VLT_STRING;
  value.length = static_cast<int32_t>(text.size());
  // Must come from malloc, since the destructor of BlockArguments uses free. The terminator is
  // copied but not counted in `length`.
  value.v.text = static_cast<char*>(std::malloc(text.size() + 1));
  if (!value.v.text) throw std::bad_alloc();
  std::memcpy(value.v.text, text.c_str(), text.size() + 1);
}

void PutNumber(VltValue& value, const Variant& number) {
  const auto whole = static_cast<int32_t>(number.number.mantissa);
  // The comparison detects a mantissa that doesn't fit in 32 bits: 3000000000 would turn into
  // -1294967296, so it goes out as VLT_FLOAT.
  if (!number.HasReal() && number.number.scale == 0 && whole == number.number.mantissa) {
    value.type = number.type == VariantType::kBoolean ? VLT_BOOLEAN : VLT_INTEGER;
    value.v.integer = whole;
  } else {
    value.type = VLT_FLOAT;
    value.v.real = number.HasReal() ? number.real : ToForeign(number.number);
  }
}

}  // namespace

BlockArguments::BlockArguments(VltBlock& block, std::span<const Variant> arguments,
                               const NumberOf& numberOf)
    : block_(block) {
  // Arguments beyond VLT_MOST_ARGUMENTS are dropped without an error.
  block.count = static_cast<int32_t>(std::min<size_t>(arguments.size(), VLT_MOST_ARGUMENTS));
  for (size_t i = 0; i < static_cast<size_t>(block.count); ++i) {
    const Variant& argument = arguments[i];
    VltValue& value = block.arguments[i];
    value = {};
    if (argument.type == VariantType::kText) {
      PutText(value, BytesOf(argument));
    } else if (argument.object || argument.array || argument.record) {
      value.type = VLT_OBJECT;
      value.v.integer = numberOf(argument, i);
    } else if (!argument.IsEmpty()) {
      PutNumber(value, argument);
    }
  }
}

BlockArguments::~BlockArguments() {
  for (int32_t i = 0; i < block_.count; ++i)
    if (block_.arguments[i].type == VLT_STRING) std::free(block_.arguments[i].v.text);
  if (block_.answer.type == VLT_STRING) std::free(block_.answer.v.text);
  block_.answer = {};
  block_.count = 0;
}

ObjectArguments::ObjectArguments(Library& library, Object& parent, VltBlock& block,
                                 std::span<const Variant> arguments)
    : library_(library), arguments_(block, arguments, [&](const Variant& value, size_t i) {
        const std::string name = "PARAM " + std::to_string(i + 1);
        made_.push_back(library.EnterValue(parent, name, value));
        return made_.back();
      }) {}

ObjectArguments::~ObjectArguments() {
  for (int32_t handle : made_) library_.Release(handle);
}

std::string TextOf(const VltValue& value) {
  if (value.type != VLT_STRING) return {};
  return {value.v.text, static_cast<size_t>(value.length)};
}

Variant ValueOf(const VltValue& value) {
  switch (value.type) {
    case VLT_NONE:
      return {};
    case VLT_BOOLEAN:
      return Variant::Boolean(value.v.integer != 0);
    case VLT_UNSIGNED:
      return Variant::Integer(value.v.natural);
    case VLT_FLOAT:
      return {VariantType::kDouble, value.v.real};
    case VLT_STRING:
      return Variant::Text(TextOf(value));
    default:
      return Variant::Integer(value.v.integer);
  }
}

}  // namespace vlt::ocx
