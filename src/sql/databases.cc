/*
 * Holds what differs between the databases as a constant table, and looks up a row by the name
 * that a database reports. Each row points to a function that sorts the database's errors into a
 * few kinds of trouble, by number where the state is too coarse, and mostly falls back on the
 * common states. The rest writes SQL text: names in quotes where they need them, and statements
 * with their values filled in.
 */
#include "sql/databases.h"

#include <algorithm>

#include "base/characters.h"
#include "base/text.h"

namespace vlt::sql {
namespace {

// The states that most of them share.
Trouble UsualTrouble(std::string_view state, int, std::string_view) {
  if (state == "23000" || state == "23505") return Trouble::kDuplicate;
  if (state == "40001" || state == "40P01") return Trouble::kUndone;
  if (state == "55P03" || state == "HYT00" || state == "S1T00") return Trouble::kBusy;
  // The first two characters of a state are its class, so this takes in all connection errors.
  if (state.starts_with("08") || state == "57P01") return Trouble::kLost;
  return Trouble::kOther;
}

// Number 19 also means a missing value.
Trouble SqliteTrouble(std::string_view, int number, std::string_view text) {
  if (number == 5 || number == 6) return Trouble::kBusy;
  const bool isUnique = text.find("UNIQUE") != text.npos || text.find("PRIMARY") != text.npos;
  return number == 19 && isUnique ? Trouble::kDuplicate : Trouble::kOther;
}

// The numbers belong to one database only: 1205 is kBusy here, but kUndone in ServerTrouble.
Trouble MariaTrouble(std::string_view state, int number, std::string_view text) {
  switch (number) {
    case 1062:
      return Trouble::kDuplicate;
    case 1205:
      return Trouble::kBusy;
    case 1213:
      return Trouble::kUndone;
    case 2006:
    case 2013:
      return Trouble::kLost;
    default:
      // State 23000 covers other broken constraints too. Since 1062 is handled above, what is left
      // must not reach UsualTrouble, which would call it a duplicate.
      return state == "23000" ? Trouble::kOther : UsualTrouble(state, number, text);
  }
}

Trouble ServerTrouble(std::string_view state, int number, std::string_view text) {
  if (number == 2627 || number == 2601) return Trouble::kDuplicate;
  if (number == 1222) return Trouble::kBusy;
  if (number == 1205) return Trouble::kUndone;
  return state == "23000" ? Trouble::kOther : UsualTrouble(state, number, text);
}

// The first row that matches wins, so the one for any other database must stay last.
constexpr Database kDatabases[] = {
    {.name = "SQLite",
     .paging = {.last = " LIMIT "},
     .begin = "BEGIN IMMEDIATE",
     .hasRowLocks = false,
     .declaredTypes = "PRAGMA table_info(",
     .place = "PRAGMA database_list",
     .connectWith = "Timeout=1;StepAPI=1",
     .troubleOf = SqliteTrouble},
    {.name = "PostgreSQL",
     .paging = {.last = " LIMIT "},
     .extract = " FOR NO KEY UPDATE",
     .begin = "BEGIN",
     .sortsNullLast = true,
     .settings = "SET lock_timeout='1ms'",
     .troubleOf = UsualTrouble},
    {.name = "MariaDB",
     .paging = {.last = " LIMIT "},
     .quote = '`',
     .extract = " FOR UPDATE",
     .begin = "BEGIN",
     .settings = "SET innodb_lock_wait_timeout=0",
     .troubleOf = MariaTrouble},
    {.name = "MySQL",
     .paging = {.last = " LIMIT "},
     .quote = '`',
     .extract = " FOR UPDATE",
     .begin = "BEGIN",
     .settings = "SET innodb_lock_wait_timeout=0",
     .troubleOf = MariaTrouble},
    {.name = "Microsoft SQL Server",
     .paging = {.first = "TOP "},
     .begin = "BEGIN TRANSACTION",
     .troubleOf = ServerTrouble},
    // Any other
    {.name = "",
     .paging = {.first = "TOP "},
     .extract = " FOR UPDATE",
     .begin = "BEGIN",
     .troubleOf = UsualTrouble},
};

constexpr std::string_view kReserved[] = {
    "all",     "and",     "as",         "by",     "case", "check", "column", "create",
    "current", "date",    "default",    "desc",   "from", "group", "having", "in",
    "index",   "insert",  "into",       "key",    "not",  "null",  "on",     "or",
    "order",   "primary", "references", "select", "set",  "table", "to",     "union",
    "unique",  "update",  "user",       "values", "when", "where"};

bool IsPlain(char c) {
  return IsLetter(c) || IsDigit(c) || c == '_';
}

}  // namespace

std::string QuoteName(std::string_view name, const Database& database) {
  // The test for an empty name comes first because name[0] is read next, and all_of is true for no
  // characters.
  const bool isPlain = !name.empty() && !IsDigit(name[0]) && std::ranges::all_of(name, IsPlain) &&
                       std::ranges::none_of(kReserved, [name](std::string_view word) {
                         return EqualIgnoringCase(word, name);
                       });
  if (isPlain) return std::string(name);
  std::string quoted(1, database.quote);
  // A quote inside the name is doubled: a"b becomes "a""b".
  for (char c : name) quoted.append(c == database.quote ? 2 : 1, c);
  return quoted + database.quote;
}

const Database& DatabaseCalled(std::string_view name) {
  // The result is dereferenced without a check, which relies on the last row matching whatever the
  // others don't.
  return *std::ranges::find_if(
      kDatabases, [name](const Database& known) { return BeginsIgnoringCase(name, known.name); });
}

// Copies the text between the values, and replaces the one character at each `at` by its value. In
// "a=? AND b=?", with values at 2 and 10, the second round copies the 7 characters from 3 on. The
// values must be in ascending order, or the unsigned difference wraps around.
std::string Statement::Shown() const {
  std::string shown;
  size_t done = 0;
  for (const Placed& placed : values_) {
    shown.append(text_, done, placed.at - done);
    done = placed.at + 1;
    if (!placed.value) {
      shown += "NULL";
    } else if (!placed.isText) {
      shown += *placed.value;
    } else {
      shown += '\'';
      // O'Neil becomes 'O''Neil'.
      for (char c : *placed.value) shown.append(c == '\'' ? 2 : 1, c);
      shown += '\'';
    }
  }
  // Without values, `done` is still 0 and this is the whole text.
  return shown.append(text_, done);
}

}  // namespace vlt::sql
