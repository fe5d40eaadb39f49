// A value of a column, as it is read, written and searched.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace vlt::sql {

struct Content {
  enum class Form : uint8_t {
    kBytes,  // as programs see it
    // A string with characters that have no byte: they are needed to find its row again, and to write it without loss.
    kUtf8,
    kBehindAll,  // of a key: after all others
    kBeforeValue,  // of a key: a place between the rows with this value and those with the previous one
    kBehindValue,  // the same, and the next one
  };

  Content(std::string t, Form f = Form::kBytes) : text(std::move(t)), form(f) {}
  Content(std::string_view t) : text(t) {}
  Content(const char* t) : text(t) {}
  bool operator==(const Content&) const = default;
  void SetBytes(std::string_view t) {  // reuses the memory of the old string
    text = t;
    form = Form::kBytes;
  }

  std::string Bytes() const;  // as programs see it
  std::string Utf8() const;   // and as databases do

  std::string text;
  Form form = Form::kBytes;
};

// An empty optional stands for NULL.
using Value = std::optional<Content>;

inline bool IsBehindAll(const Value& value) {
  return value && value->form == Content::Form::kBehindAll;
}
// Returns true for a place between values. No row has such a value.
inline bool IsBetweenValues(const Value& value) {
  return value &&
         (value->form == Content::Form::kBeforeValue || value->form == Content::Form::kBehindValue);
}

}  // namespace vlt::sql
