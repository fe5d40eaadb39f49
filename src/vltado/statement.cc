/*
 * Runs one statement at a time and keeps its result in rows_, so that callers can move through the
 * rows, read values, change or delete the current row, and list tables, columns and indexes.
 * Execute and List both end in TakeAnswer, which sets the state_ and row_ that Fetch, SetPlace,
 * Get and GetRow then rely on. Fetch also copies the row into bound buffers, while Update reads
 * those same buffers as new values. A change is sent as a separate UPDATE or DELETE that finds the
 * row by its old values, so it needs the text of the query to name a single table.
 */
#include "vltado/statement.h"

#include <sql.h>
#include <sqlext.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <limits>

#include "base/calendar.h"
#include "base/characters.h"
#include "base/text.h"
#include "sql/client/databases.h"

namespace vlt::ado {
namespace {

using Facts = sql::ColumnFacts;

// Types of columns, as the callers of this library number them.
enum FieldType : int16_t {
  kInteger = 3,
  kDouble = 5,
  kBinary = 128,
  kCharacter = 129,
  kDecimal = 131,
  kDay = 133,
  kTimeOfDay = 134,
  kMoment = 135,
  kVaryingText = 200,
};

constexpr int kForwardOnly = 0;
// Update writes NULL for the first and leaves the column out of its SET list for the second.
constexpr int kIsNull = -1, kIsLeft = -6;  // special values for the length of a bound column
constexpr size_t kDayLength = 10;

// The exact ODBC type decides first, and the broader type only what remains: SQL_BIGINT becomes
// kDecimal here, while SQL_INTEGER falls through to kInteger. Only exactType and type may be read,
// because CorrectColumn fills in nothing else.
int16_t TypeOf(const Facts& facts) {
  switch (facts.exactType) {
    case SQL_CHAR:
    case SQL_WCHAR:
      return kCharacter;
    case SQL_FLOAT:
    case SQL_REAL:
    case SQL_DOUBLE:
      return kDouble;
    case SQL_NUMERIC:
    case SQL_DECIMAL:
    case SQL_BIGINT:
      return kDecimal;
    case SQL_TYPE_TIME:
    case SQL_TIME:
      return kTimeOfDay;
    default:
      break;
  }
  switch (facts.type) {
    case Facts::Type::kNumber:
      return kInteger;
    case Facts::Type::kDate:
      return kDay;
    case Facts::Type::kTime:
      return kMoment;
    case Facts::Type::kBytes:
      return kBinary;
    default:
      return kVaryingText;
  }
}

// The size is tested before the index is used. The hyphen tells "2024-05-17" from a time such as
// "12:30:00.123", which is long enough but has a digit there.
bool HasDay(const Facts& facts, std::string_view value) {
  return facts.IsDate() && value.size() >= kDayLength && value[4] == '-';
}

// Parses a date: the digits up to the first three other characters are year, month and day.
std::string ReadDay(std::string_view text) {
  int parts[3] = {}, number = 0;
  for (char c : text.substr(0, kDayLength)) {
    if (IsDigit(c)) {
      number = number * 10 + (c - '0');
    } else {
      // Each separator moves the numbers along by one. For "2024-05-17", the first hyphen stores
      // 2024, the second moves it to parts[0] and stores 5, and 17 stays in number as the day.
      parts[0] = parts[1];
      parts[1] = std::exchange(number, 0);
    }
  }
  char day[48];
  // The month is checked before DaysInMonth is called, so that function gets only 1 to 12.
  if (parts[0] < 1 || parts[1] < 1 || parts[1] > 12 || number < 1 ||
      number > DaysInMonth(parts[0], parts[1]))
    throw AdoError{"Type mismatch."};
  std::snprintf(day, sizeof day, "%04d-%02d-%02d", parts[0], parts[1], number);
  return day;
}

// Returns the days since the end of 1899, with the time as their fraction.
double ToDays(std::string_view moment) {
  int year = 0, month = 0, day = 0, hour = 0, minute = 0;
  double second = 0;
  // sscanf needs a zero at the end, which a string_view does not promise.
  const std::string text(moment);
  // A time alone fails the first format: "12:30:00" sets year to 12 and stops at the colon. The
  // second format then reads the time, and month is still 0, so the check below returns the
  // fraction without a day.
  if (std::sscanf(text.c_str(), "%d-%d-%d %d:%d:%lf", &year, &month, &day, &hour, &minute,
                  &second) < 3)
    std::sscanf(text.c_str(), "%d:%d:%lf", &hour, &minute, &second);
  const double time = (hour * 3600 + minute * 60 + second) / 86400;
  if (year < 1 || month < 1 || month > 12 || day < 1 || day > DaysInMonth(year, month)) return time;
  // Day 0 is 30 December 1899, so 1900-01-01 06:00 gives 2.25.
  return DateToDayNumber(year, month, day) - DateToDayNumber(1899, 12, 30) + time;
}

sql::ValueKind KindOf(const Facts& facts) {
  return facts.type == Facts::Type::kNumber  ? sql::ValueKind::kNumber
         : facts.type == Facts::Type::kBytes ? sql::ValueKind::kBytes
         : facts.IsDate()                    ? sql::ValueKind::kDate
                                             : sql::ValueKind::kText;
}

// Copies a string and a zero after it, also if the string is truncated.
int Put(std::string_view text, char* buffer, int size) {
  // The result does not count the zero and does not tell that text was cut: "abcdef" in a buffer
  // of 4 becomes "abc" and returns 3. Without room for the zero, nothing is written.
  if (size < 1) return 0;
  const size_t length = std::min(text.size(), static_cast<size_t>(size) - 1);
  std::memcpy(buffer, text.data(), length);
  buffer[length] = '\0';
  return static_cast<int>(length);
}

}  // namespace

// --- Running

void Statement::Execute(std::string_view text) {
  // The text is kept because TableInText looks for the table in it later. Close is not called on
  // entry, since that would end a transaction that Extract has begun.
  text_ = text;
  const sql::Statement statement(text);
  // The limit is used up here, even if the statement fails. With a limit of 10, a source that
  // delivers 12 rows has the last 2 dropped below.
  const auto most = static_cast<size_t>(std::exchange(mostRows_, 0));
  try {
    Try([&] {
      if (most > 0)
        connection_.Client().Begin(statement, rows_, most);
      else
        connection_.Client().Run(statement, rows_);
    });
    while (most > 0 && rows_.Count() > most) rows_.DropLastRow();  // a file is read to its end
  } catch (const AdoError&) {
    // Removes rows that may have arrived before the failure, and ends the transaction if Extract
    // began one.
    Close();
    throw;
  }
  // A result without columns comes from a command such as UPDATE, which has a count of changed
  // rows instead.
  TakeAnswer(rows_.Columns().empty());
}

// With rows, row_ becomes 1 at once, so Get and GetRow can read the first row before any Fetch.
// The row count is then only 1 or 0; Fetch sets the full number when it passes the end. A command
// leaves kNone, so fetching after it throws, and a negative count of changes becomes 0.
void Statement::TakeAnswer(bool isCommand) {
  affected_ = isCommand ? static_cast<int>(std::max<int64_t>(rows_.changed, 0)) : 0;
  row_ = rows_.Count() > 0;
  state_ = isCommand ? State::kNone : row_ ? State::kFirst : State::kNoRows;
  rowCount_ = isCommand ? affected_ : row_;
}

// Bindings, cursor, lock mode and row limit survive.
void Statement::Close() {
  state_ = State::kNone;
  row_ = rowCount_ = affected_ = 0;
  rows_.Clear();
  // The flag is cleared before the call and the call comes last, so if it throws, the statement is
  // already empty and a second Close does not try to end the transaction again.
  if (std::exchange(isExtracting_, false)) connection_.EndTransaction(2);
}

void Statement::Extract() {
  try {
    connection_.BeginExtract();
  } catch (const AdoError&) {
    connection_.message = "Failed to start a connection for the transaction";
    throw AdoError{connection_.message};
  }
  // Set only after success, so that Close does not end a transaction that was never begun.
  isExtracting_ = true;
}

bool Statement::SetAttribute(int attribute, intptr_t value) {
  switch (attribute) {
    case 0:
      connection_.Client().SetTimeLimit(static_cast<int>(value));
      return true;
    case 1:  // applies to the next result
      mostRows_ = std::max<intptr_t>(value, 0);
      return true;
    case 6:
      cursor_ = static_cast<int>(value);
      return true;
    case 7:
      // Any value but 1 and 2 is kept as 3, which LockMode reports as 4.
      lock_ = value == 1 || value == 2 ? static_cast<int>(value) : 3;
      return true;
    // Other values than 0 and 1 are accepted but leave the cursor as it is.
    case 110:
      if (value == 0) cursor_ = kForwardOnly;
      if (value == 1) cursor_ = 3;
      return true;
    default:
      // These two are accepted without any effect; others are reported as unknown.
      return attribute == 8 || attribute == 10002;
  }
}

int Statement::LockMode() {
  return lock_ == 3 ? 4 : lock_;
}

// --- Moving through the rows

void Statement::NeedAnswer() const {
  // This state also follows Close and a command without columns, so the same message appears then.
  if (state_ == State::kNone) throw AdoError{kNotConnected};
}

// In the state kFirst the position is already on row 1, so the first call does not advance. With
// two rows, the calls deliver row 1, then row 2; the third sets the row count to 2, row_ to 0 and
// returns kNoData, as do later calls.
Result Statement::Fetch() {
  NeedAnswer();
  if (state_ == State::kNoRows) return kNoData;
  if (state_ == State::kFetching) {
    if (static_cast<size_t>(row_) >= rows_.Count()) {
      state_ = State::kNoRows;
      rowCount_ = std::exchange(row_, 0);
      return kNoData;
    }
    ++row_;
  }
  state_ = State::kFetching;
  Copy();
  return kDone;
}

// Rows are absolute, from 1. Once the end has been passed, row_ is 0 and no row can be reached
// again, whatever the cursor.
Result Statement::SetPlace(int row, int operation) {
  if (row == 0) throw AdoError{"The rownumber value cannot be zero"};
  NeedAnswer();
  if (state_ == State::kNoRows || row_ == 0) return kNoData;
  // A forward-only cursor may stay on its row or skip ahead. With other cursors, a negative row
  // goes on to the next check and ends the result.
  if (row < row_ && cursor_ == kForwardOnly)
    throw AdoError{"Invalid scroll direction specified for the cursor type in use"};
  if (row < 0 || static_cast<size_t>(row) > rows_.Count()) {
    state_ = State::kNoRows;
    row_ = 0;
    return kNoData;
  }
  // In this state the next Fetch goes to the row after this one.
  state_ = State::kFetching;
  // Must precede the change, since ChangeRow takes the old values from this row. The bound buffers
  // are not refilled here, because for operation 2 they hold the caller's new values.
  row_ = row;
  if (operation == 2) Update();
  if (operation == 3) Remove();
  return kDone;
}

// --- Changing the row

// Returns the table after FROM, or an empty string if there are several.
std::string Statement::TableInText() const {
  // The search uses a lowercase copy, but the name is cut from the original text to keep its case.
  // "select a from Orders where id = 1" gives "Orders". A comma, an alias or a join behind the
  // name gives an empty string, and so does a FROM without a space on both sides.
  const std::string lower = MapBytes(text_, kLowerCase);
  const size_t from = lower.find(" from ");
  if (from == lower.npos) return "";
  const std::string_view rest = TrimLeft(std::string_view(text_).substr(from + 6));
  const size_t end = std::min(rest.find_first_of(" ,;()\r\n\t"), rest.size());
  const std::string_view behind = TrimLeft(rest.substr(end));
  const bool isAlone = behind.empty() || behind.starts_with(';') ||
                       BeginsIgnoringCase(behind, "where ") || BeginsIgnoringCase(behind, "order ");
  return isAlone ? std::string(rest.substr(0, end)) : "";
}

// Identifies the row by all its old values that can be compared exactly. There must be only one
// such row.
void Statement::ChangeRow(sql::Statement change, const std::string& table) {
  sql::Statement count("SELECT COUNT(*) FROM " + table);
  // row_ counts from 1, the stored rows from 0.
  const size_t row = static_cast<size_t>(row_) - 1;
  const char* before = " WHERE ";
  for (size_t i = 0; i < rows_.Columns().size(); ++i) {
    const Facts& facts = rows_.Columns()[i];
    // Equality could miss the row for a value that was shortened or is a floating-point number. If
    // all columns are skipped, there is no WHERE, and the change runs only if the table has
    // exactly one row.
    if (rows_.IsLossy(row, i) || TypeOf(facts) == kDouble) continue;
    const std::string name = sql::ExactName(facts.name, connection_.Client().Kind());
    // Both statements get the same conditions, so the count speaks for exactly the rows that the
    // change would affect.
    for (sql::Statement* one : {&count, &change}) {
      (*one += before) += name;
      // In SQL a comparison with NULL is never true, hence the separate form. A row with id 7 and
      // a note of NULL is found by id = 7 AND note IS NULL.
      if (const auto value = rows_.At(row, i))
        (*one += " = ").Add(std::string(*value), KindOf(facts));
      else
        *one += " IS NULL";
    }
    before = " AND ";
  }
  // The count runs first and stops the change unless it is 1. The AdoError thrown inside passes
  // through Try unchanged, since Try converts only sql::Failure and OsError.
  Try([&] {
    sql::Rows answer;
    connection_.Client().Run(count, answer);
    if (answer.Count() == 0 || answer.Text(0, 0) != "1")
      throw AdoError{"The row was changed meanwhile, or is not the only one like it"};
    connection_.Client().Run(change, answer);
  });
  affected_ = 1;
}

void Statement::Update() {
  const std::string table = TableInText();
  if (bound_.empty()) throw AdoError{"No data columns have been bound"};
  if (table.empty()) throw AdoError{"Rows of several tables cannot be changed"};
  sql::Statement change("UPDATE " + table + " SET");
  const char* before = " ";
  for (const Bound& bound : bound_) {
    const std::optional<Field> field = FieldAt(bound.column);
    if (!field) throw AdoError{"No data columns have been bound"};
    // Must come before the length is used as a size.
    if (*bound.length == kIsLeft) continue;
    sql::Value value;
    if (*bound.length != kIsNull) {
      std::string_view text(bound.buffer, static_cast<size_t>(std::max(*bound.length, 0)));
      // The length of "{d'2024-05-17'}": 3 characters before the date, 10 for it and 2 behind.
      // ReadDay gets the text without the first 3.
      constexpr size_t kShortestDate = 15;
      const bool isDate = field->facts.IsDate();
      if (isDate && (text.size() < kShortestDate || !BeginsIgnoringCase(text, "{d'")))
        throw AdoError{"Type mismatch."};
      value = isDate ? ReadDay(text.substr(3)) : std::string(text);
    }
    const std::string name = sql::ExactName(field->facts.name, connection_.Client().Kind());
    (((change += before) += name) += "=").Add(value, KindOf(field->facts));
    before = ", ";
  }
  // If every bound column was left out, nothing follows SET. No statement is sent, and the row
  // still counts as affected.
  if (change.Values().empty()) {
    affected_ = 1;
    return;
  }
  ChangeRow(std::move(change), table);
}

void Statement::Remove() {
  const std::string table = TableInText();
  if (table.empty()) throw AdoError{"Rows of several tables cannot be changed"};
  ChangeRow(sql::Statement("DELETE FROM " + table), table);
}

// --- Values

std::optional<Statement::Field> Statement::FieldAt(int column) const {
  // The returned Field refers to the column facts inside rows_, so it must not be used after Close
  // or a new result.
  if (state_ == State::kNone || column < 1 || column > Columns()) return std::nullopt;
  const Facts& facts = rows_.Columns()[static_cast<size_t>(column) - 1];
  const bool isNumber = facts.type == Facts::Type::kNumber;
  return Field{facts, TypeOf(facts), isNumber ? static_cast<int>(facts.size) : 0, facts.decimals};
}

// Does not check its input: row_ must be at least 1 and the column within the result, or the
// subtractions wrap around to huge indexes. Get, GetRow and Copy ensure this.
std::optional<std::string> Statement::Text(int column) const {
  const size_t index = static_cast<size_t>(column) - 1;
  const auto value = rows_.At(static_cast<size_t>(row_) - 1, index);
  if (!value) return std::nullopt;
  std::string text(*value);
  // Dates lose their time and get slashes: "2024-05-17 10:00:00" becomes "2024/05/17".
  if (!HasDay(rows_.Columns()[index], text)) return text;
  text.resize(kDayLength);
  std::ranges::replace(text, '-', '/');
  return text;
}

Result Statement::Get(int column, int type, char* buffer, int size, int& length) const {
  NeedAnswer();
  if (state_ == State::kNoRows || row_ == 0) return kNoData;
  if (column < 1 || column > Columns()) throw AdoError{"Invalid column index specified"};
  const std::optional<std::string> text = Text(column);
  const size_t index = static_cast<size_t>(column) - 1;
  const Facts& facts = rows_.Columns()[index];
  // Set first, because a NULL or a type that does not suit the column, such as 4 for a number,
  // ends with kDone and must leave an empty result.
  length = 0;
  if (buffer && size > 0) buffer[0] = '\0';
  // The argument serves only to choose the target type; its value is overwritten.
  auto convert = [&](auto number) {
    using Limits = std::numeric_limits<decltype(number)>;
    if (!buffer || size < static_cast<int>(sizeof number)) throw AdoError{kNoPlace};
    const std::string value = rows_.Text(static_cast<size_t>(row_) - 1, index);
    char* end = nullptr;
    const double read = facts.IsDate() ? ToDays(value) : std::strtod(value.c_str(), &end);
    // For dates end stays null and this check is skipped. Otherwise the whole text must be a
    // number, except that an empty one counts as 0.
    if (end && (*end || (end == value.c_str() && !value.empty()))) throw AdoError{"Type mismatch."};
    // Written as a negation so that NaN, for which both comparisons are false, is refused too. The
    // cast below would be undefined for values out of range; within it, 2.9 becomes 2 for an
    // integer.
    if (!(read >= Limits::lowest() && read <= Limits::max()))
      throw AdoError{"Out of present range."};
    number = static_cast<decltype(number)>(read);
    // Copied by bytes, since the caller's buffer need not be aligned for the number.
    std::memcpy(buffer, &number, sizeof number);
    length = sizeof number;
  };
  const bool comesInPieces = facts.type == Facts::Type::kText || facts.type == Facts::Type::kBytes;
  if (type == 1)
    convert(int32_t{});
  else if (type == 2)
    convert(double{});
  else if (buffer && type == 4 && facts.type == Facts::Type::kText)
    length =
        Put(rows_.Whole(static_cast<size_t>(row_) - 1, index).value_or("").Utf8(), buffer, size);
  else if (buffer && (type == 0 || (type == 3 && comesInPieces)))
    length = Put(text.value_or(""), buffer, size);
  return kDone;
}

// Packs the row's values one after another, each with a zero behind it. "ab" and "c" get offsets 0
// and 3, lengths 2 and 1, and a total of 5. Both arrays need an entry for each column.
Result Statement::GetRow(char* buffer, int size, int largest, int* offsets, int* lengths,
                         int& total) const {
  constexpr const char* kTooSmall = "Buffer is too small to accept the return value";
  NeedAnswer();
  if (state_ == State::kNoRows || row_ == 0) return kNoData;
  if (!buffer || size < 1 || largest < 1 || !offsets || !lengths) throw AdoError{kTooSmall};
  int place = 0, left = size;
  for (int column = 1; column <= Columns(); ++column) {
    offsets[column - 1] = place;
    const int length = Put(Text(column).value_or(""), buffer + place, std::min(left, largest));
    lengths[column - 1] = length;
    place += length + 1;
    // One more than place advances by, so a value cut for lack of space always makes left negative
    // and throws. A value cut by largest, in contrast, is shortened without an error.
    left -= length + 2;
    if (left <= 0) throw AdoError{kTooSmall};
  }
  total = place;
  return kDone;
}

// Buffer and length stay the caller's and must remain valid until unbound: Fetch writes to them
// and Update reads them. A null buffer removes the binding, and succeeds even if there was none.
bool Statement::Bind(int column, int type, void* buffer, int size, int32_t* length) {
  if (column < 1) return false;
  if (!buffer) {
    auto known = std::ranges::find(bound_, column, &Bound::column);
    if (known != bound_.end()) bound_.erase(known);
    return true;
  }
  if (size < 1 || !length) return false;
  // An earlier binding of the column is not replaced; Copy fills both, and unbinding removes the
  // older one first.
  bound_.push_back({column, type, static_cast<char*>(buffer), size, length});
  return true;
}

// Bindings outlive a result, so a later one may have fewer columns; then only the length is set to
// 0. NULL also arrives as length 0, like an empty text.
void Statement::Copy() const {
  for (const Bound& bound : bound_)
    *bound.length = bound.column > Columns()
                        ? 0
                        : Put(Text(bound.column).value_or(""), bound.buffer, bound.size);
}

// --- The catalog: tables, columns and indexes

namespace {

using Cells = std::vector<std::optional<std::string>>;

// Maps ODBC's columns to the positions that the callers of this library expect. 0: ODBC has no such
// column.
struct Place {
  const char* name;
  int from;
};
constexpr Place kTables[] = {{"TABLE_CATALOG", 1}, {"TABLE_SCHEMA", 2}, {"TABLE_NAME", 3},
                             {"TABLE_TYPE", 4},    {"TABLE_GUID", 0},   {"DESCRIPTION", 5}};
// CorrectColumn addresses these entries by position, counted from 0, so the two must change
// together. ODBC's column 7 is used twice, as length and as precision; the one that does not apply
// is cleared there.
constexpr Place kColumns[] = {{"TABLE_CATALOG", 1},
                              {"TABLE_SCHEMA", 2},
                              {"TABLE_NAME", 3},
                              {"COLUMN_NAME", 4},
                              {"COLUMN_GUID", 0},
                              {"COLUMN_PROPID", 0},
                              {"ORDINAL_POSITION", 17},
                              {"COLUMN_HASDEFAULT", 0},
                              {"COLUMN_DEFAULT", 13},
                              {"COLUMN_FLAGS", 0},
                              {"IS_NULLABLE", 11},
                              {"DATA_TYPE", 5},
                              {"TYPE_GUID", 0},
                              {"CHARACTER_MAXIMUM_LENGTH", 7},
                              {"CHARACTER_OCTET_LENGTH", 8},
                              {"NUMERIC_PRECISION", 7},
                              {"NUMERIC_SCALE", 9}};
// CorrectIndex relies on entries 5, 6 and 7, counted from 0: name, primary key and uniqueness.
constexpr Place kIndexes[] = {{"TABLE_CATALOG", 1},  {"TABLE_SCHEMA", 2},     {"TABLE_NAME", 3},
                              {"INDEX_CATALOG", 1},  {"INDEX_SCHEMA", 2},     {"INDEX_NAME", 6},
                              {"PRIMARY_KEY", 0},    {"UNIQUE", 4},           {"CLUSTERED", 0},
                              {"TYPE", 7},           {"FILL_FACTOR", 0},      {"INITIAL_SIZE", 0},
                              {"NULLS", 0},          {"SORT_BOOKMARKS", 0},   {"AUTO_UPDATE", 0},
                              {"NULL_COLLATION", 0}, {"ORDINAL_POSITION", 8}, {"COLUMN_NAME", 9},
                              {"COLUMN_GUID", 0},    {"COLUMN_PROPID", 0},    {"COLLATION", 10}};

// Texts and numbers have their lengths in different columns.
void CorrectColumn(Cells& cells) {
  constexpr int kLongFlag = 0x80, kNullFlag = 0x20;
  // Read before cell 11 is overwritten below with the callers' number. SQL_VARCHAR, for example,
  // becomes 200.
  const int type = std::atoi(cells[11].value_or("0").c_str());
  Facts facts;
  facts.exactType = static_cast<int16_t>(type);
  const bool isText = type == SQL_CHAR || type == SQL_VARCHAR || type == SQL_LONGVARCHAR ||
                      type == SQL_WCHAR || type == SQL_WVARCHAR || type == SQL_WLONGVARCHAR;
  const bool isBytes = type == SQL_BINARY || type == SQL_VARBINARY || type == SQL_LONGVARBINARY;
  const bool isDay = type == SQL_TYPE_DATE || type == SQL_DATE;
  const bool isMoment = type == SQL_TYPE_TIMESTAMP || type == SQL_TIMESTAMP;
  // Times without a day end up as kNumber here, which does no harm, as TypeOf recognizes them by
  // their exact type first.
  facts.type = isBytes    ? Facts::Type::kBytes
               : isDay    ? Facts::Type::kDate
               : isMoment ? Facts::Type::kTime
               : isText   ? Facts::Type::kText
                          : Facts::Type::kNumber;
  const bool isLong =
      type == SQL_LONGVARCHAR || type == SQL_WLONGVARCHAR || type == SQL_LONGVARBINARY;
  cells[11] = std::to_string(TypeOf(facts));
  // A long text that may be NULL gets 0x80 | 0x20, which is 160.
  cells[9] = std::to_string((isLong ? kLongFlag : 0) | (cells[10] == "1" ? kNullFlag : 0));
  // Texts and bytes keep length and octet length in 13 and 14; other types keep precision and
  // scale in 15 and 16.
  const size_t unused = isText || isBytes ? 15 : 13;
  cells[unused].reset();
  cells[unused + 1].reset();
}

// ODBC reports whether a value may be there more than once, callers expect the opposite. `primary`:
// the name of the primary key's index.
void CorrectIndex(Cells& cells, const std::string& primary) {
  // A NULL stays NULL, as in the rows of SQLStatistics that describe the table and not an index.
  if (auto& isUnique = cells[7]) isUnique = isUnique == "0" ? "1" : "0";
  cells[6] = !primary.empty() && cells[5] == primary ? "1" : "0";
}

}  // namespace

void Statement::List(sql::Client::List what, const std::string& catalog, const std::string& table) {
  Close();
  connection_.Client().listedCatalog = catalog;
  // Counted from 0: the name of the key is the sixth column of ODBC's list of primary keys.
  constexpr size_t kKeyName = 5;
  const bool isColumns = what == sql::Client::List::kColumns;
  const bool isIndexes = what == sql::Client::List::kIndexes;
  sql::Rows found, key;
  Try([&] {
    connection_.Client().Catalog(what, {"", table}, found);
    // The list of indexes does not tell which one belongs to the primary key, so this is asked
    // separately.
    if (isIndexes) connection_.Client().Catalog(sql::Client::List::kPrimaryKey, {"", table}, key);
  });
  const std::string primary = key.Count() ? key.Text(0, kKeyName) : "";
  std::vector<Place> places(std::begin(kTables), std::end(kTables));
  if (isColumns) places.assign(std::begin(kColumns), std::end(kColumns));
  if (isIndexes) places.assign(std::begin(kIndexes), std::end(kIndexes));
  auto columns = std::make_shared<sql::Rows::ColumnList>();
  for (const Place& place : places) columns->push_back({.name = place.name, .size = 128});
  rows_.SetColumns(columns);
  for (size_t row = 0; row < found.Count(); ++row) {
    Cells cells;
    for (const Place& place : places) {
      const size_t from = static_cast<size_t>(place.from);
      // A cell is NULL if ODBC has no such column, if the result has fewer columns than expected,
      // or if the value itself is NULL.
      const bool isThere = from > 0 && from <= found.Columns().size() && found.At(row, from - 1);
      cells.push_back(isThere ? std::optional(found.Text(row, from - 1)) : std::nullopt);
    }
    if (isColumns) CorrectColumn(cells);
    if (isIndexes) CorrectIndex(cells, primary);
    for (const auto& cell : cells)
      cell ? rows_.AddCell(std::string_view(*cell)) : rows_.AddCell(std::nullopt);
  }
  // The columns are set even if nothing was found, so an empty list counts as a result without
  // rows, and Fetch returns kNoData instead of throwing.
  TakeAnswer(false);
}

}  // namespace vlt::ado
