/*
 * Writes statements with their values as text and stores cells so that no character is lost.
 * Joined puts each value in place of its question mark: WithValues in the form that the given
 * database reads, Shown in one for people. Rows keeps UTF-8 as single bytes where that is exact,
 * and otherwise also keeps the original, which Whole prefers.
 */
#include "sql/client/client.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/characters.h"
#include "base/encoding.h"
#include "base/text.h"
#include "sql/client/databases.h"
#include "sql/client/literal.h"

namespace vlt::sql {
namespace {

std::string TextFor(const Database& database, const Content& value) {
  if (value.form == Content::Form::kUtf8 && database.writeUtf8)
    return database.writeUtf8(value.text);
  const std::string text = value.Bytes();
  // Without a backslash, or where it means nothing special, plain quotes do. Otherwise it is
  // written as hexadecimal digits or doubled, so a\b becomes a\\b.
  if (text.find('\\') == text.npos || database.backslash == Backslash::kPlain)
    return InQuotes(text);
  if (database.backslash == Backslash::kAsDigits) return "_latin1 0x" + BytesToHex(text);
  std::string doubled;
  for (char c : text) doubled.append(c == '\\' ? 2 : 1, c);
  // The space keeps the E apart from a word right before the value.
  return " E" + InQuotes(doubled);
}

// A value from outside stands without quotes only if it is nothing but a number.
bool IsNumber(std::string_view text) {
  // "-2.5e3" passes; an empty text, spaces, quotes and other letters don't, and WithValues then
  // writes the value as quoted text.
  return !text.empty() && std::ranges::all_of(text, [](char c) {
    return IsDigit(c) || c == '.' || c == '-' || c == '+' || c == 'e' || c == 'E';
  });
}

}  // namespace

std::string Content::Bytes() const {
  return form == Form::kUtf8 ? FromUtf8(text) : text;
}

std::string Content::Utf8() const {
  return form == Form::kUtf8 ? text : ToUtf8(text);
}

Value Rows::Whole(size_t row, size_t column) const {
  const std::string_view utf8 = Utf8Behind(row * width_ + column);
  if (!utf8.empty()) return Content(std::string(utf8), Content::Form::kUtf8);
  const auto text = At(row, column);
  return text ? Value(*text) : std::nullopt;
}

bool Rows::IsSame(size_t row, const Rows& other, size_t otherRow) const {
  // Compares the originals, so two texts that differ only in replaced characters are not the same.
  // Requires: `other` has at least as many columns.
  for (size_t i = 0; i < width_; ++i)
    if (Whole(row, i) != other.Whole(otherRow, i)) return false;
  return true;
}

void Rows::AddValue(const Value& value) {
  if (value && value->form == Content::Form::kUtf8) return AddUtf8(value->text);
  AddCell(value ? std::optional<std::string_view>(value->text) : std::nullopt);
}

void Rows::AddBits(std::string_view bytes) {
  AddCell(std::to_string(ReadBigField(bytes)));
}

void Rows::AddUtf8(std::string_view text) {
  // ASCII is the same in both encodings and needs no conversion.
  if (std::ranges::all_of(text, [](char c) { return static_cast<uint8_t>(c) < 0x80; }))
    return AddCell(text);
  std::string exact;
  if (FromUtf8Exactly(text, exact)) return AddCell(exact);
  AddCell(FromUtf8(text), true);
  // The original goes right behind the cell's bytes but doesn't count in its size, so At returns
  // only the replaced text.
  bytes_ += text;
}

void Client::Transact(TransactionStep step) {
  Rows none;
  Run(Statement(step == TransactionStep::kBegin    ? Kind().begin
                : step == TransactionStep::kCommit ? "COMMIT"
                                                   : "ROLLBACK"),
      none);
}

template <typename Write>
std::string Statement::Joined(Write write) const {
  std::string joined;
  size_t done = 0;
  for (const Placed& placed : values_) {
    // For "a=? AND b=?" the places are 2 and 10: "a=" is copied, then " AND b=" from 3 on. Places
    // have to rise. A question mark that isn't recorded stays.
    joined.append(text_, done, placed.at - done);
    joined += placed.value ? write(*placed.value, placed.kind) : "NULL";
    done = placed.at + 1;
  }
  return joined.append(text_, done);
}

std::string Statement::Shown() const {
  return Joined([](const Content& value, ValueKind kind) {
    constexpr size_t kDay = 10;
    const std::string& text = value.text;
    if (kind == ValueKind::kNumber) return text;
    if (kind == ValueKind::kBytes) return "0x" + BytesToHex(text);
    // A date with a time is longer than ten characters and is shown in quotes.
    if (kind == ValueKind::kDate && text.size() == kDay) return "{d'" + text + "'}";
    return InQuotes(value.Bytes());
  });
}

std::string Statement::WithValues(const Database& database) const {
  return Joined([&database](const Content& value, ValueKind kind) {
    if (kind == ValueKind::kNumber && IsNumber(value.text)) return value.text;
    if (kind != ValueKind::kBytes) return TextFor(database, value);
    return std::string(database.bytesBegin)
        .append(BytesToHex(value.text))
        .append(database.bytesEnd);
  });
}

}  // namespace vlt::sql
