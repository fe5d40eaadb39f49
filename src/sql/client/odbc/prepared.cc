/*
 * Executes one prepared statement and turns its answer into Rows. Execute binds the values, runs
 * the statement and calls Describe, which moves on to the first answer with columns and has Bind
 * reserve places for them. Fetch then lets the driver fill these places, row by row or in blocks:
 * TakeBound uses the values that fit, and ReadCell requests the others piece by piece. The places
 * always belong to the current columns, so both change together in SetColumns. Close has to follow
 * before the statement is executed again.
 */
#include "sql/client/odbc/prepared.h"

#include <algorithm>
#include <charconv>
#include <cstring>

#include "base/text.h"
#include "platform/signals.h"
#include "sql/client/literal.h"

namespace vlt::sql::odbc {
namespace {

using Type = ColumnFacts::Type;

// Knows the date and time codes of ODBC 2 as well as those of ODBC 3. A code that isn't listed,
// such as one of a driver's own, counts as text.
Type TypeOf(SQLSMALLINT type) {
  switch (type) {
    case SQL_NUMERIC:
    case SQL_DECIMAL:
    case SQL_INTEGER:
    case SQL_SMALLINT:
    case SQL_FLOAT:
    case SQL_REAL:
    case SQL_DOUBLE:
    case SQL_BIT:
    case SQL_TINYINT:
    case SQL_BIGINT:
      return Type::kNumber;
    case SQL_DATE:
    case SQL_TYPE_DATE:
      return Type::kDate;
    case SQL_TIME:
    case SQL_TIMESTAMP:
    case SQL_TYPE_TIME:
    case SQL_TYPE_TIMESTAMP:
      return Type::kTime;
    case SQL_BINARY:
    case SQL_VARBINARY:
    case SQL_LONGVARBINARY:
      return Type::kBytes;
    default:
      return Type::kText;
  }
}

// SQL_TINYINT isn't among them, so such a column is fetched as characters.
bool IsInteger(SQLSMALLINT type) {
  return type == SQL_INTEGER || type == SQL_SMALLINT || type == SQL_BIGINT;
}

// The cell ends after the narrow text. If that lost characters, the whole text follows in UTF-8 in
// the same buffer, after the end of the cell.
void AddWide(Rows& rows, const SQLWCHAR* wide, size_t count) {
  const size_t begin = rows.Bytes().size();
  const bool isLossy = AppendNarrow(rows.Bytes(), wide, count);
  rows.EndCell(begin, false, isLossy);
  if (isLossy) rows.Bytes() += WideToUtf8(wide, count);
}

}  // namespace

// Decided by the column's own type: a string may stand in a column for numbers, if the database accepts it.
SQLSMALLINT Prepared::FormOf(const ColumnFacts& column) const {
  const Type type = TypeOf(column.exactType);
  return type == Type::kText && !link_.IsUtf8()  ? SQL_C_WCHAR
         : type == Type::kBytes || column.isBits ? SQL_C_BINARY
                                                 : SQL_C_CHAR;
}

void Prepared::Execute(const Statement& statement, Rows& rows, SQLUSMALLINT bound) {
  const Watch::Running running = link_.Watched(handle_);
  rows.Clear();
  const auto& values = statement.Values();
  // Binding passes only addresses, which the driver reads in SQLExecute. So these vectors have
  // their full size from the start, and their elements don't move while the loop goes on.
  std::vector<WideText> wide(values.size());
  std::vector<std::string> utf8(values.size());
  std::vector<SQLLEN> lengths(values.size());
  for (size_t i = 0; i < values.size(); ++i) {
    const Statement::Placed& placed = values[i];
    // Stands in for NULL, which the driver recognizes by the length SQL_NULL_DATA.
    static const Content kNone("");
    const Content& value = placed.value ? *placed.value : kNone;
    std::string_view sent = value.text;
    SQLSMALLINT from = SQL_C_CHAR, to = SQL_VARCHAR;
    if (placed.kind == ValueKind::kBytes) {
      from = SQL_C_BINARY;
      to = SQL_VARBINARY;
    } else if (placed.kind == ValueKind::kText && link_.IsUtf8()) {
      sent = utf8[i] = value.Utf8();
      to = SQL_WVARCHAR;
    } else if (placed.kind == ValueKind::kText) {
      wide[i] = WideOf(value);
      // The size is in bytes here, too: with SQLWCHAR of two bytes, three characters give 6.
      sent = {reinterpret_cast<const char*>(wide[i].data()), wide[i].size() * sizeof(SQLWCHAR)};
      from = SQL_C_WCHAR;
      to = SQL_WVARCHAR;
    }
    lengths[i] = placed.value ? static_cast<SQLLEN>(sent.size()) : SQL_NULL_DATA;
    // ODBC counts parameters from 1. If the caller has bound one already, the first value is the
    // second parameter. An empty value gets a column size of 1, since drivers may refuse 0.
    link_.Check(handle_, odbc_.SQLBindParameter(handle_, static_cast<SQLUSMALLINT>(bound + i + 1),
                                                SQL_PARAM_INPUT, from, to,
                                                std::max<SQLULEN>(value.text.size(), 1), 0,
                                                const_cast<char*>(sent.data()),
                                                static_cast<SQLLEN>(sent.size()), &lengths[i]));
  }
  const SQLRETURN done = odbc_.SQLExecute(handle_);
  SQLLEN changed = 0;
  // SQL_NO_DATA comes from an UPDATE or DELETE that found no row: that isn't a failure, and zero
  // rows were changed.
  if (done != SQL_NO_DATA) {
    // The driver of MariaDB only warns if the server refuses a word that an enumeration doesn't have, and it warns of
    // nothing else.
    const bool isRefused = done == SQL_SUCCESS_WITH_INFO && link_.Kind().countsChanged;
    // For such a warning, Check is given an error, so that it throws with the driver's message
    // although the call succeeded.
    link_.Check(handle_, isRefused ? SQL_ERROR : done);
    if (done == SQL_SUCCESS_WITH_INFO) rows.notice = link_.NoticeOf(handle_);
    odbc_.SQLRowCount(handle_, &changed);
  }
  rows.changed = changed;
  Describe(rows);
}

void Prepared::Describe(Rows& rows) {
  SQLSMALLINT count = 0;
  // Answers without columns, such as that of an INSERT before a SELECT, are skipped.
  do {
    odbc_.SQLNumResultCols(handle_, &count);
  } while (count == 0 && SQL_SUCCEEDED(odbc_.SQLMoreResults(handle_)));
  // The rows stay without columns, by which FetchPart recognizes that there is nothing to fetch.
  if (count == 0) return;
  // The columns are kept from one execution to the next as long as their number is the same. That
  // saves asking the driver again, and preserves those that a caller has set.
  if (!columns_ || columns_->size() != static_cast<size_t>(count)) {
    auto columns = std::make_shared<Rows::ColumnList>();
    for (SQLSMALLINT i = 1; i <= count; ++i) columns->push_back(Column(i));
    if (link_.Kind().isFile)
      for (size_t i = 0; i < columns->size(); ++i) FindType((*columns)[i], i);
    SetColumns(std::move(columns));
  }
  rows.SetColumns(columns_);
}

void Prepared::SetColumns(std::shared_ptr<const Rows::ColumnList> columns) {
  columns_ = std::move(columns);
  Bind();
}

std::string Prepared::Attribute(size_t column, SQLUSMALLINT which) const {
  // The room is given in bytes here. The text ends at its first zero, at most after 128
  // characters, and is empty if the call fails.
  SQLWCHAR text[129] = {};
  SQLSMALLINT length = 0;
  odbc_.SQLColAttributeW(handle_, static_cast<SQLUSMALLINT>(column + 1), which, text, sizeof text,
                         &length, nullptr);
  std::string narrow;
  AppendNarrow(narrow, text, std::find(text, std::end(text) - 1, 0) - text);
  return narrow;
}

// The driver of SQLite regards "decimal" as a string. A column without a type is "varchar" to it, or has the type of
// the first row's value.
void Prepared::FindType(ColumnFacts& column, size_t number) {
  const std::string type = Attribute(number, SQL_DESC_TYPE_NAME);
  const std::string table = Attribute(number, SQL_DESC_BASE_TABLE_NAME);
  // An expression has no table behind it.
  column.isCalculated = table.empty();
  // Two cases need care. A column that is declared as a number but reported as text becomes a
  // number. One reported as "varchar" may really be so or have no type: it counts as having none
  // if it is calculated, or if its table has such a column at all.
  const std::optional<Type> declared = TypeDeclaredAs(type);
  if (column.type == Type::kText && declared == Type::kNumber)
    column.type = Type::kNumber;
  else if (!declared || type == "varchar")
    column.hasNoType = !declared || table.empty() || HasUntyped(table);
}

// If such a column has another name in the answer, nobody can tell which one of the table's it is.
bool Prepared::HasUntyped(const std::string& table) {
  const auto [known, isNew] = hasUntyped_.try_emplace(table);  // each column of the table asks
  if (!isNew) return known->second;
  // The constant 1 belongs to no table, so describing this statement doesn't lead back here. One
  // row is enough for the answer.
  Prepared ask(link_, "SELECT 1 FROM pragma_table_info(" + InQuotes(table) + ") WHERE type=''",
               false);
  Rows rows;
  ask.Execute(Statement(), rows);
  ask.Fetch(rows, 1);
  return known->second = rows.Count() > 0;
}

void Prepared::Bind() {
  constexpr size_t kBlock = 80;  // cells
  const size_t columns = columns_->size();
  // With 3 columns, 80 / 3 gives 26 rows in a block; with more than 80 columns it is a single row.
  // There is at least one column, as Describe returns early without any.
  const size_t rows = comesInBlocks_ ? std::max<size_t>(kBlock / columns, 1) : 1;
  // The driver still has addresses in the old vectors, so it must give them up before these are
  // replaced.
  odbc_.SQLFreeStmt(handle_, SQL_UNBIND);
  bound_ = std::vector<BoundColumn>(columns);
  cells_ = std::vector<BoundCell>(rows * columns);
  if (comesInBlocks_) {
    const auto set = [&](SQLINTEGER attribute, size_t value) {
      odbc_.SQLSetStmtAttrW(handle_, attribute, reinterpret_cast<SQLPOINTER>(value), 0);
    };
    set(SQL_ATTR_ROW_ARRAY_SIZE, rows);
    set(SQL_ATTR_ROW_BIND_TYPE, columns * sizeof(BoundCell));
    // The driver writes the number of rows here at each fetch, so this object must stay at its
    // address.
    odbc_.SQLSetStmtAttrW(handle_, SQL_ATTR_ROWS_FETCHED_PTR, &fetched_, 0);
  }
  for (size_t i = 0; i < columns; ++i) {
    const ColumnFacts& column = (*columns_)[i];
    BoundColumn& bound = bound_[i];
    // Only the cells of the first row are bound. For the others, the driver adds the size of a
    // whole row each time.
    BoundCell& cell = cells_[i];
    // Columns of bytes or bits, without a known size or with too large a one get no place, and
    // ReadCell fetches them.
    if (column.type == Type::kBytes || column.isBits || column.size < 1 ||
        column.size > int64_t{BoundCell::kMost})
      continue;
    bound.form = link_.Kind().hasExactIntegers && IsInteger(column.exactType) ? SQL_C_SBIGINT
                                                                              : FormOf(column);
    bound.isUtf8 = TypeOf(column.exactType) == Type::kText && link_.IsUtf8();
    // A refusal isn't a failure: the column is then read by ReadCell.
    bound.isBound =
        SQL_SUCCEEDED(odbc_.SQLBindCol(handle_, static_cast<SQLUSMALLINT>(i + 1), bound.form,
                                       cell.text.data(), sizeof cell.text, &cell.length));
  }
}

ColumnFacts Prepared::Column(SQLSMALLINT number) {
  SQLWCHAR name[129] = {};
  SQLSMALLINT length = 0, type = 0, decimals = 0, takesNull = 0;
  SQLULEN size = 0;
  link_.Check(handle_,
              odbc_.SQLDescribeColW(handle_, static_cast<SQLUSMALLINT>(number), name,
                                    std::size(name), &length, &type, &size, &decimals, &takesNull));
  ColumnFacts facts;
  // The length may be that of a narrow name, which has more bytes than characters.
  facts.isNameLossy = AppendNarrow(facts.name, name, std::find(name, std::end(name) - 1, 0) - name);
  facts.type = TypeOf(type);
  // Some drivers report huge sizes, which are cut to what 32 bits can hold.
  facts.size = static_cast<int64_t>(std::min<SQLULEN>(size, INT32_MAX));
  // Drivers also report a size for columns without a limit.
  const bool isLong =
      type == SQL_LONGVARCHAR || type == SQL_WLONGVARCHAR || type == SQL_LONGVARBINARY;
  // Zero means that no limit is known, so Bind reserves no place for the column.
  if (isLong || (facts.type == Type::kText && facts.size == link_.Kind().unknownSize))
    facts.size = 0;
  facts.decimals = decimals;
  // If the driver doesn't know, the column is assumed to take NULL.
  facts.takesNull = takesNull != SQL_NO_NULLS;
  facts.exactType = type;
  facts.isSingle = type == SQL_REAL;
  // Asks the driver for the name of the type, so it stands last in the conditions below and is
  // only called if the rest is true.
  const auto isCalled = [&](std::initializer_list<std::string_view> names) {
    const std::string called = Attribute(static_cast<size_t>(number) - 1, SQL_DESC_TYPE_NAME);
    return std::ranges::any_of(
        names, [&called](std::string_view name) { return EqualIgnoringCase(called, name); });
  };
  facts.isBits =
      link_.Kind().givesBits && (type == SQL_BIT || (type == SQL_BINARY && isCalled({"bit"})));
  // The exact type stays as it was; FormOf looks at isBits in order to fetch such a column as
  // bytes.
  if (facts.isBits) facts.type = Type::kNumber;
  facts.isString = facts.type == Type::kText && !link_.Kind().strings.empty() &&
                   isCalled({"varchar", "text", "char"});
  facts.isMoment = type == SQL_TYPE_TIMESTAMP || type == SQL_TIMESTAMP;
  return facts;
}

// A statement of a file can be cancelled safely from another thread while it looks for a row, but not while it returns
// one after the other. So large answers are fetched in parts: each is watched separately, and an interruption ends the
// statement between two of them.
bool Prepared::Fetch(Rows& rows, size_t most) {
  // Of 2500 rows, two parts of 1000 are fetched in the loop and 500 after it. The result is false
  // once the answer has ended; true only says that there may be more.
  constexpr size_t kPart = 1000;
  for (; link_.Kind().isFile && most > kPart; most -= kPart) {
    if (!FetchPart(rows, kPart)) return false;
    if (SignalPending()) throw Failure{FailureKind::kOther, "Interrupted", ""};
  }
  return FetchPart(rows, most);
}

bool Prepared::FetchPart(Rows& rows, size_t most) {
  if (rows.Columns().empty()) return false;
  const Watch::Running running = link_.Watched(handle_);
  // Whole blocks are taken, so there may be more rows than requested: with blocks of 26 and 1000
  // requested, 39 blocks give 1014.
  for (size_t done = 0; done < most; done += fetched_) {
    const SQLRETURN fetched = odbc_.SQLFetch(handle_);
    if (fetched == SQL_NO_DATA) return false;
    link_.Check(handle_, fetched);
    // The cells lie row after row, in the order of the columns, so one pointer passes through all
    // of them.
    const BoundCell* cell = cells_.data();
    for (SQLULEN row = 1; row <= fetched_; ++row)
      for (size_t i = 0; i < bound_.size(); ++i, ++cell) {
        if (TakeBound(bound_[i], *cell, rows)) continue;
        // SQLGetData reads from the current row, so in a block the cursor has to be moved there
        // first. Rows count from 1.
        if (comesInBlocks_) odbc_.SQLSetPos(handle_, row, SQL_POSITION, SQL_LOCK_NO_CHANGE);
        ReadCell(i, rows);
      }
  }
  return true;
}

// Returns false if the value is longer than its place, or has none.
bool Prepared::TakeBound(const BoundColumn& column, const BoundCell& cell, Rows& rows) {
  const size_t unit = column.form == SQL_C_WCHAR ? sizeof(SQLWCHAR) : 1;
  // The length is that of the whole value, even if it was cut off, and a terminating zero needs
  // room as well. SQL_NULL_DATA is negative, so it passes this test and is handled next.
  if (!column.isBound || cell.length > static_cast<SQLLEN>(sizeof cell.text - unit) ||
      cell.length == SQL_NO_TOTAL)
    return false;
  if (cell.length == SQL_NULL_DATA) {
    rows.AddCell(std::nullopt);
    return true;
  }
  if (column.form == SQL_C_SBIGINT) {
    // The place is an array of wide characters, hence the copy instead of a cast.
    int64_t number = 0;
    std::memcpy(&number, cell.text.data(), sizeof number);
    // The longest number, -9223372036854775808, has 20 characters.
    std::array<char, 24> digits;
    const char* end = std::to_chars(digits.begin(), digits.end(), number).ptr;
    rows.AddCell(std::string_view(digits.begin(), end));
    return true;
  }
  const size_t size = static_cast<size_t>(cell.length);
  if (column.form == SQL_C_WCHAR) {
    AddWide(rows, cell.text.data(), size / unit);
  } else {
    const std::string_view text(reinterpret_cast<const char*>(cell.text.data()), size);
    column.isUtf8 ? rows.AddUtf8(text) : rows.AddCell(text);
  }
  return true;
}

// Numbers and dates are fetched as single bytes, which takes half the time.
void Prepared::ReadCell(size_t column, Rows& rows) {
  const ColumnFacts& facts = rows.Columns()[column];
  const SQLSMALLINT as = FormOf(facts);
  const size_t unit = as == SQL_C_WCHAR ? sizeof(SQLWCHAR) : 1;
  std::array<SQLWCHAR, 2048> buffer;
  // With SQLWCHAR of two bytes, the buffer has 4096 bytes, of which 4095 are left for single-byte
  // text, 4094 for wide text and all for binary data.
  const size_t room = sizeof buffer - (as == SQL_C_BINARY ? 0 : unit);  // for the terminating zero
  // Bytes and narrow text go straight into the rows from here on. Wide text and UTF-8 are
  // collected apart and converted at the end, since a piece may end within a character.
  const size_t begin = rows.Bytes().size();
  std::string utf8;
  WideText wide;
  const bool isUtf8 = TypeOf(facts.exactType) == Type::kText && link_.IsUtf8();
  for (;;) {
    SQLLEN length = 0;
    const SQLRETURN done = odbc_.SQLGetData(handle_, static_cast<SQLUSMALLINT>(column + 1), as,
                                            buffer.data(), sizeof buffer, &length);
    // Comes after the last piece if the driver could not tell the length before.
    if (done == SQL_NO_DATA) break;
    link_.Check(handle_, done);
    if (length == SQL_NULL_DATA) return rows.EndCell(begin, true, false);
    // The driver reports what was left before this call. For 10000 single bytes that is 10000,
    // 5905 and 1810, so two full pieces of 4095 are followed by the last one.
    const bool isWhole = length != SQL_NO_TOTAL && static_cast<size_t>(length) <= room;
    const size_t size = isWhole ? static_cast<size_t>(length) : room;
    if (as == SQL_C_WCHAR)
      wide.append(buffer.data(), size / unit);
    else
      (isUtf8 ? utf8 : rows.Bytes()).append(reinterpret_cast<const char*>(buffer.data()), size);
    if (isWhole) break;
  }
  // The raw bytes are taken out of the rows again, and AddBits puts the cell there in their place.
  if (facts.isBits) {
    const std::string bytes = rows.Bytes().substr(begin);
    rows.Bytes().resize(begin);
    return rows.AddBits(bytes);
  }
  if (as == SQL_C_WCHAR)
    AddWide(rows, wide.data(), wide.size());
  else
    isUtf8 ? rows.AddUtf8(utf8) : rows.EndCell(begin, false, false);
}

void Prepared::Close() {
  // Ends the answer but keeps the statement prepared and its columns bound, so it can be executed
  // again. The parameters are reset because their addresses lead to variables of a call that has
  // ended.
  odbc_.SQLFreeStmt(handle_, SQL_CLOSE);
  odbc_.SQLFreeStmt(handle_, SQL_RESET_PARAMS);
}

}  // namespace vlt::sql::odbc
