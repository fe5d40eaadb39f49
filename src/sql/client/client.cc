#include "sql/client/client.h"

#include <algorithm>

#include "base/characters.h"
#include "base/encoding.h"
#include "base/text.h"
#include "sql/client/databases.h"

namespace vlt::sql {
namespace {

std::string InQuotes(std::string_view text) {
  std::string quoted = "'";
  for (char c : text) quoted.append(c == '\'' ? 2 : 1, c);
  return quoted + '\'';
}

std::string TextFor(const Database& database, std::string_view value) {
  if (value.starts_with(kWhole) && database.writeUtf8) return database.writeUtf8(Utf8Of(value));
  const std::string text = BytesOf(value);
  if (text.find('\\') == text.npos || database.backslash == Backslash::kPlain)
    return InQuotes(text);
  if (database.backslash == Backslash::kAsDigits) return "_latin1 0x" + BytesToHex(text);
  std::string doubled;
  for (char c : text) doubled.append(c == '\\' ? 2 : 1, c);
  return " E" + InQuotes(doubled);
}

// A value from outside stands without quotes only when it is nothing but a number.
bool IsNumber(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, [](char c) {
    return IsDigit(c) || c == '.' || c == '-' || c == '+' || c == 'e' || c == 'E';
  });
}

}  // namespace

std::string BytesOf(std::string_view text) {
  return text.starts_with(kWhole) ? FromUtf8(text.substr(kWhole.size())) : std::string(text);
}

std::string Utf8Of(std::string_view text) {
  return text.starts_with(kWhole) ? std::string(text.substr(kWhole.size())) : ToUtf8(text);
}

Value Rows::Whole(size_t row, size_t column) const {
  const std::string_view utf8 = Utf8Behind(row * width_ + column);
  if (!utf8.empty()) return std::string(kWhole).append(utf8);
  const auto text = At(row, column);
  return text ? Value(*text) : std::nullopt;
}

bool Rows::IsSame(size_t row, const Rows& other, size_t otherRow) const {
  for (size_t i = 0; i < width_; ++i)
    if (Whole(row, i) != other.Whole(otherRow, i)) return false;
  return true;
}

void Rows::AddValue(const Value& value) {
  if (value && value->starts_with(kWhole)) return AddUtf8(Utf8Of(*value));
  AddCell(value ? std::optional<std::string_view>(*value) : std::nullopt);
}

void Rows::AddUtf8(std::string_view text) {
  if (std::ranges::all_of(text, [](char c) { return static_cast<uint8_t>(c) < 0x80; }))
    return AddCell(text);
  std::string exact;
  if (FromUtf8Exactly(text, exact)) return AddCell(exact);
  AddCell(FromUtf8(text), true);
  bytes_ += text;
}

void Client::Transact(Turn turn) {
  Rows none;
  Run(Statement(turn == Turn::kBegin    ? Kind().begin
                : turn == Turn::kCommit ? "COMMIT"
                                        : "ROLLBACK"),
      none);
}

template <typename Write>
std::string Statement::Joined(Write write) const {
  std::string joined;
  size_t done = 0;
  for (const Placed& placed : values_) {
    joined.append(text_, done, placed.at - done);
    joined += placed.value ? write(*placed.value, placed.kind) : "NULL";
    done = placed.at + 1;
  }
  return joined.append(text_, done);
}

std::string Statement::Shown() const {
  return Joined([](const std::string& value, ValueKind kind) {
    constexpr size_t kDay = 10;
    if (kind == ValueKind::kNumber) return value;
    if (kind == ValueKind::kBytes) return "0x" + BytesToHex(value);
    if (kind == ValueKind::kDate && value.size() == kDay) return "{d'" + value + "'}";
    return InQuotes(BytesOf(value));
  });
}

std::string Statement::WithValues(const Database& database) const {
  return Joined([&database](const std::string& value, ValueKind kind) {
    if (kind == ValueKind::kNumber && IsNumber(value)) return value;
    if (kind != ValueKind::kBytes) return TextFor(database, value);
    return std::string(database.bytesBegin).append(BytesToHex(value)).append(database.bytesEnd);
  });
}

}  // namespace vlt::sql
