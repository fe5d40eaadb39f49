// The differences between prefixes such as [odb] and [mysql]: one row for each, in sql.cc. Programs see what the
// systems showed them for which they were written.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace vlt::sql {

// Each value is a bit in the lists of options, and has no other meaning.
enum class PrefixName : uint8_t { kOdb = 1, kAdo = 2, kDb2 = 4, kMySql = 8, kOci = 16 };

enum class Caching : uint8_t { kNone, kFirstKey, kAllKeys };

struct Prefix {
  PrefixName name;
  std::string_view section;  // of the settings file

  // Names and options
  bool namesDatabase = false;     // source;database;table
  bool namesSchema = false;       // the table is schema.table
  bool takesConnection = true;    // CONNECT=
  bool sharesAttributes = true;   // attributes of an OPEN also apply to later ones
  bool isCounted = false;         // its use is counted, for SYSTEM_INFO
  bool holdsBehindTable = false;  // EXTROPT= stands after the table's name, not at the end

  // Statements
  bool quotesAll = false;      // every name
  bool hasPlainDates = false;  // in statements
  bool sendsTag = true;        // DEBUGIT= reaches the server
  bool tagsVerb = false;       // with the program's statement and channel

  // Values
  bool keepsBlanks = false;  // at the end of values
  bool knowsNull = true;     // distinguishes it from an empty string
  bool hidesTimes = false;   // of the day, which that database has in every date
  bool hasSlashes = false;   // 2024/01/15, and no time

  // Records
  Caching caching = Caching::kNone;  // OPEN LOAD and the options for it
  bool takesPosition = true;         // POSITION=
  bool isUnmoved = false;            // by KEF(, KEL( and KEP(
  bool numbersRows = true;           // READ with IND= gives a row by its number
  bool numbersNext = false;          // RNO( is that of the next record, as on files
  bool fillsGaps = false;            // a number without a row is an empty record

  // Channels without a table
  bool failsOnNotice = false;  // a warning of the database is an error
  // READ before the first statement finds no record; other prefixes refuse it.
  bool readsNothing = false;
  bool listsColumns = false;  // READ with an empty KEY= gives those of all tables
  bool listsTables = true;    // and with "?" the tables
  bool runsSilently = false;  // "!" before a statement: its answer isn't read

  // How KEN( and READ describe columns, by ColumnFacts::Type
  std::string_view letters = "CCNDT";
  std::array<std::string_view, 5> words = {"CHR", "CHR", "NUM", "DATE", "TIME"};
  bool tellsNull = true;  // whether a column takes it
  // The names of the connection's handles: its environment, itself and its statement.
  std::array<std::string_view, 3> handles = {"SQLHENV", "SQLHDBC", "SQLHSTMT"};
  bool namesCursors = true;
  std::string_view dates = {};
};

}  // namespace vlt::sql
