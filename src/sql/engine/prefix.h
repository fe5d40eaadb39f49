// How the prefixes differ, such as [odb] and [mysql]: one row for each, in sql.cc. What programs see is as the systems
// had it that they were written for.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace vlt::sql {

// One of them is a bit in the lists of options, and has no other meaning.
enum class PrefixName : uint8_t { kOdb = 1, kAdo = 2, kDb2 = 4, kMySql = 8, kOci = 16 };

enum class Caching : uint8_t { kNone, kFirstKey, kAllKeys };

struct Prefix {
  PrefixName name;
  std::string_view section;  // of the settings file

  // Names and options
  bool namesDatabase = false;     // source;database;table
  bool namesSchema = false;       // the table is schema.table
  bool takesConnection = true;    // CONNECT=
  bool sharesAttributes = true;   // those that an OPEN names also count for later ones
  bool isCounted = false;         // what is done with it, for SYSTEM_INFO
  bool holdsBehindTable = false;  // EXTROPT= stands behind the table's name, and not at the end

  // Statements
  bool quotesAll = false;      // every name
  bool hasPlainDates = false;  // in statements
  bool sendsTag = true;        // DEBUGIT= reaches the server
  bool tagsVerb = false;       // with the program's statement and channel

  // Values
  bool keepsBlanks = false;  // at the end
  bool knowsNull = true;     // and not only empty texts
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
  bool failsOnNotice = false;  // what the database remarks is an error
  // Before the first statement there is no record; others refuse to read.
  bool readsNothing = false;
  bool listsColumns = false;  // READ with an empty KEY= gives those of all tables
  bool listsTables = true;    // and with "?" the tables
  bool runsSilently = false;  // "!" in front of a statement: its answer isn't read

  // What KEN( and READ tell of columns, by ColumnFacts::Type
  std::string_view letters = "CCNDT";
  std::array<std::string_view, 5> words = {"CHR", "CHR", "NUM", "DATE", "TIME"};
  bool tellsNull = true;  // whether a column takes it
  // And of the connection: its environment, itself and its statement.
  std::array<std::string_view, 3> handles = {"SQLHENV", "SQLHDBC", "SQLHSTMT"};
  bool namesCursors = true;
  std::string_view dates = {};
};

}  // namespace vlt::sql
