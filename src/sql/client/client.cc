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

std::string TextFor(const Database& database, std::string_view text) {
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

void Rows::AddUtf8(std::string_view text) {
  if (std::ranges::all_of(text, [](char c) { return static_cast<uint8_t>(c) < 0x80; }))
    return AddCell(text);
  std::string exact;
  const bool isExact = FromUtf8Exactly(text, exact);
  AddCell(isExact ? exact : FromUtf8(text), !isExact);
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
    return InQuotes(value);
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
