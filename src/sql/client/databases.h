// How the databases differ: one row for each.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "sql/client/client.h"

namespace vlt::sql {

// How a SELECT asks for a limited number of rows: the number stands after `first`, before the columns, or after `last`,
// at the end.
struct Paging {
  std::string_view head = "SELECT ";
  std::string_view first, last, end;
};

// How a database changes a name without quotes.
enum class Folding : uint8_t { kNone, kLower, kUpper };

// How a string with backslashes is written, so that no setting of the server gives them another meaning.
enum class Backslash : uint8_t { kPlain, kDoubled, kAsDigits };

struct Database {
  std::string_view name;  // as it calls itself

  Paging paging;
  char quote = '"';  // around names
  Folding folding = Folding::kNone;
  Backslash backslash = Backslash::kPlain;
  std::string_view bytesBegin = "0x", bytesEnd;  // around the hex digits of binary values
  // Locks the row of a SELECT: after the table's name, or at the end.
  std::string_view extractInside, extract;
  std::string_view begin;  // begins a transaction; empty: the client does that
  // Asked after ROLLBACK: finds what could not be rolled back. The text is in the third column, after a number in the
  // second.
  std::string_view remainders;
  int remains = 0;  // that number, for tables without transactions

  // Questions about the columns of the table that "?" stands for. `implied`: columns that must have a value and have no
  // default, each with the value that older servers would give it.
  std::string_view implied;
  // `filled`: columns that the database fills, each with its Filling and the expression of its default.
  std::string_view filled;
  // The definition of a view, if `filled` doesn't know the tables behind it. The question ends as that one does.
  std::string_view viewText;
  std::string_view returning;   // after an INSERT: returns the columns that follow
  std::string_view lastNumber;  // number that a new row has got, without `returning`
  // Statements around an INSERT with a 0, which would otherwise request the next number.
  std::string_view keepsZero, wishesByZero;
  std::string_view emptyRow = " DEFAULT VALUES";

  std::string_view substring = "SUBSTR(";
  // After a column of single precision, which otherwise comes with fewer digits than it has. After dates and
  // timestamps, some of which drivers don't know: "infinity" is one, and years have up to six digits. A timestamp may
  // end in its offset from UTC: see Conversion::LocalMoment.
  std::string_view wholeSingle, wholeDay, wholeMoment;
  std::string_view literalBegin, literalEnd;  // around a column that should come as SQL writes it

  // Strings may have all of Unicode, and trailing blanks count. Both apply to all columns of a database, unless `types`
  // or the answer to `settings` differ.
  bool storesUnicode = false, countsBlanks = false;
  std::string_view trimBegin = "RTRIM(", trimEnd = ")";  // around a column

  bool sortsNullLast = false;
  // With `a = 1 AND b > 2`, the database may read all rows where a is 1. `a >= 1 AND a <= 1` has it use the index for
  // b.
  bool needsRanges = false;
  bool hasRowLocks = true;
  bool knowsConflicts = false;    // ON CONFLICT, which names columns that are unique together
  bool countsChanged = false;     // an UPDATE doesn't count rows that are already as they should be
  int unknownSize = 0;            // size that its driver reports for strings without a limit
  bool givesBits = false;         // see ColumnFacts::isBits
  bool hasExactIntegers = false;  // integer columns contain nothing else
  bool givesBlocks = false;       // its driver returns several rows at once; others only say so
  bool hasCatalogs = false;       // several databases on one connection
  bool schemasAreCatalogs = false;
  bool isFile = false;  // a file, without a server: connecting takes no time
  // A statement that returns how a table's columns were declared, if the answer of a SELECT doesn't tell. Counted from
  // 0: name and type in columns 1 and 2, and in 3 and 5 whether they refuse NULL, by themselves or in the primary key.
  std::string_view declaredTypes;
  // The same in a form of its own, for databases where enumerations have the order of their declaration but are
  // compared as strings. The collation of a string is in the third column.
  std::string_view types;
  // If UUIDs, enumerations and others come as if they were strings: begins a question that ends with the table's name
  // and " AS regclass)". It returns the columns that are strings.
  std::string_view strings;
  std::string_view place;  // asks what tells the database from all others: third column
  // A statement for each new connection: nobody waits for a lock. The first column of its answer, if any, is the
  // encoding of all strings in the database.
  std::string_view settings;
  std::string_view speakUtf8;  // the same, if the driver speaks UTF-8
  int isolation = 0;  // ODBC's number of the isolation level, whatever the server's default is
  std::string_view connectWith;  // options that the engine relies on, unless the user has set them

  std::string AsLiteral(const std::string& column) const {
    return std::string(literalBegin) + column + std::string(literalEnd);
  }

  // Writes a string with characters that have no byte, in a statement that is sent in bytes.
  std::string (*writeUtf8)(std::string_view text) = nullptr;
  FailureKind (*troubleOf)(std::string_view state, int number, std::string_view text) = nullptr;
};

// Returns the type of a column in a file, by the words that it was declared with. Some are invented, and mean the same
// as none.
std::optional<ColumnFacts::Type> TypeDeclaredAs(std::string_view words);

// Returns true if the expression of a default may give each row another value.
bool CallsFunction(std::string_view expression);

// The column of a table, or of another view, that a view has under a name. `text`: the view as MariaDB and MySQL store
// it.
struct ColumnBehind {
  std::string schema, table, column;
};
std::optional<ColumnBehind> BehindView(std::string_view text, const std::string& name);

// Returns a name as the database stores it when it stands in a statement without quotes.
std::string FoldName(std::string_view name, const Database& database);

// Finds a database by the name that it gives itself. An unknown one gets the usual SQL.
const Database& DatabaseCalled(std::string_view name);

// Returns a name, in quotes if its characters or a reserved word require them.
std::string QuoteName(std::string_view name, const Database& database, bool always = false);
// The same for a name in the exact spelling of the database, which it would change without quotes.
std::string ExactName(std::string_view name, const Database& database, bool always = false);

}  // namespace vlt::sql
