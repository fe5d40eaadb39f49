// How the databases differ: one row for each.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "sql/client/client.h"

namespace vlt::sql {

// How a SELECT says that it wants so many rows: the number stands behind `first`, in front of the
// columns, or behind `last`, at the end.
struct Paging {
  std::string_view head = "SELECT ";
  std::string_view first, last, end;
};

// What a database makes of a name without quotes.
enum class Folding : uint8_t { kNone, kLower, kUpper };

// How a text with backslashes is written, so that no setting of the server gives them another meaning.
enum class Backslash : uint8_t { kPlain, kDoubled, kAsDigits };

struct Database {
  std::string_view name;  // how it calls itself

  Paging paging;
  char quote = '"';  // around names
  Folding folding = Folding::kNone;
  Backslash backslash = Backslash::kPlain;
  std::string_view bytesBegin = "0x", bytesEnd;  // around the digits of binary values
  // To hold the row of a SELECT: behind the table's name, or at the end.
  std::string_view extractInside, extract;
  std::string_view begin;  // of a transaction; empty: the client has to see to that
  // Asks behind ROLLBACK what it could not take back: the text in column 3, behind a number in column 2.
  std::string_view remainders;
  int remains = 0;  // that number, for tables that know no transactions

  // Questions about the columns of the table that "?" stands for. Those that must have a value and have no default, each
  // with what older servers would give it:
  std::string_view implied;
  // and those that the database fills, each with its Filling and the expression of its default.
  std::string_view filled;
  // The text of a view, where `filled` doesn't know the tables behind it. The question ends as that one does.
  std::string_view viewText;
  std::string_view returning;   // behind an INSERT: it gives the columns that are named then
  std::string_view lastNumber;  // that a new row has got, where it doesn't
  // Statements around an INSERT that brings a 0, which is else a wish for the next number.
  std::string_view keepsZero, wishesByZero;
  std::string_view emptyRow = " DEFAULT VALUES";

  std::string_view substring = "SUBSTR(";
  // Behind a column of single precision, which else comes with fewer digits than it has. Behind days and moments,
  // of which drivers don't know all: "infinity" is one, and years have up to six digits.
  std::string_view wholeSingle, wholeDay, wholeMoment;
  std::string_view literalBegin, literalEnd;  // around what is to come as SQL writes it

  // Strings may have all of Unicode, and trailing blanks count. Both hold for all columns of a database, except where
  // `types` or the answer to `settings` differ.
  bool storesUnicode = false, countsBlanks = false;
  std::string_view trimBegin = "RTRIM(", trimEnd = ")";  // around a column

  bool sortsNullLast = false;
  bool hasRowLocks = true;
  bool knowsConflicts = false;    // ON CONFLICT, which names columns that are unique together
  bool countsChanged = false;     // an UPDATE leaves out the rows that it finds as they are to be
  int unknownSize = 0;            // what its driver says of texts without a limit
  bool givesBits = false;         // see ColumnFacts
  bool hasExactIntegers = false;  // no column of that type holds anything else
  bool givesBlocks = false;       // its driver gives several rows at once, as others only say
  bool hasCatalogs = false;       // several databases behind one connection
  bool schemasAreCatalogs = false;
  bool isFile = false;  // and no server: it takes no time to connect
  // A statement that tells how a table's columns were declared, where the answer of a SELECT doesn't: name and
  // type in columns 1 and 2, and in 3 and 5 whether they take no NULL, by themselves or in the primary key.
  std::string_view declaredTypes;
  // The same in its own form, where enumerations stand in the order of their declaration, but are compared as texts.
  // The collation of a string is in column 3.
  std::string_view types;
  // Where UUIDs, enumerations and others come as if they were strings: begins a question that ends in the table's name and
  // " AS regclass)". It gives the columns that are strings.
  std::string_view strings;
  std::string_view place;  // asks for what makes the database another one than all others: column 2
  // A statement for each new connection: nobody waits for a lock. Column 1 of its answer, if any, is the encoding of all
  // strings in the database.
  std::string_view settings;
  std::string_view speakUtf8;  // the same, where the driver does
  int isolation = 0;  // of transactions, by the numbers of ODBC, whatever the server's default is
  std::string_view connectWith;  // options that the engine counts on, unless the user has set them

  std::string AsLiteral(const std::string& column) const {
    return std::string(literalBegin) + column + std::string(literalEnd);
  }

  // A text with letters that have no byte, in a statement that is sent in bytes.
  std::string (*writeUtf8)(std::string_view text) = nullptr;
  Trouble (*troubleOf)(std::string_view state, int number, std::string_view text) = nullptr;
};

// Of a column in a file, by the words that it was declared with. Some are invented, and mean no more than none.
std::optional<ColumnFacts::Type> TypeDeclaredAs(std::string_view words);

// Whether the expression of a default may give each row another value.
bool CallsFunction(std::string_view expression);

// Which column of a table, or of another view, a view has under that name. `text`: as MariaDB and MySQL keep it.
struct ColumnBehind {
  std::string schema, table, column;
};
std::optional<ColumnBehind> BehindView(std::string_view text, const std::string& name);

// As the database keeps a name that stands in a statement without quotes.
std::string FoldName(std::string_view name, const Database& database);

// By the name that a database gives itself; an unknown one gets the usual texts.
const Database& DatabaseCalled(std::string_view name);

// In its quotes where the characters of a name, or the language of databases, ask for that.
std::string QuoteName(std::string_view name, const Database& database, bool always = false);
// The same for a name in the database's own letters, which it would take for others without quotes.
std::string ExactName(std::string_view name, const Database& database, bool always = false);

}  // namespace vlt::sql
