// Options after the prefix of a database's name:
//
//   [odb]source;table;KEY=id;CONNECT={Driver=SQLite3;Database=shop.db};...
//
// The string of OPT= follows as further options. Without a table, the channel takes statements. The section of the
// prefix in the settings file has the defaults.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "platform/ini_file.h"
#include "sql/engine/prefix.h"

namespace vlt::sql {

// How a record contains the dates of a table.
enum class DateForm : uint8_t {
  kText,   // as the database writes them, or through DATEFMT=
  kYears,  // ORLANDATE: the year in two bytes, month and day as digits
  kDays,   // KELTSDT: a count of days in six hexadecimal digits
};

struct Options {
  std::string source, table, schema;
  std::string database;  // [mysql] names it after its host
  std::string connection, user, password;
  bool tableIsExact = false;  // its name has the exact spelling of the database

  // Records and keys
  std::vector<std::string> keys;  // KEY=, or the one of KEYDATA=
  std::string layout;             // REC= or RECDATA=
  std::string typeColumns;        // TYP=
  std::string indexColumn;        // IND=: records are found by a number in this column
  bool keyIsApart = false;        // KEYDATA= and IND=: the first key is not part of the record
  bool isFixed = false;           // RECDATA=: no separators between the columns
  std::string statement;          // TSQL=: what the channel reads, in place of a table

  // Values
  DateForm dates = DateForm::kText;
  std::string dateMask;            // DATEFMT=
  bool keepsBlanks = false;        // NOSTRIP
  bool padsKeysWithZeros = false;  // NULLPADKEY
  bool writesEmptyTexts = false;   // NONULLS=: instead of NULL
  bool hasExactWidths = false;     // NONUMADJ=: numbers get no room for a sign and a point
  bool alignsNumbers = false;      // RIGHTNUMS
  int textMax = 0;                 // TEXTMAX=; 0: the usual one

  // Statements
  std::optional<std::string> extract;      // EXTROPT=, in place of the database's own words
  std::optional<bool> pagesByRowNumber;    // ORACLE=
  std::string quotes;                      // IDENTDELIM=: quotes around names
  std::string tag;                         // DEBUGIT=
  std::string indexHint;                   // AUTO_INDEX=
  bool mustFind = false;                   // POSUPDATE=M: the current row must still exist
  bool numbersByProcedure = false;         // EXEC_SPRNO
  bool missesAreFine = true;               // IGNORE_NODATA=: a statement may change nothing
  int top = 0, readNext = 0, maxRows = 0;  // TOP=, READNEXTLIMIT=, MAXROWS=

  // The connection
  std::string catalog;   // QUALIFIER=, DB=
  bool isAlone = false;  // UNIQUE: a connection of its own
  bool readsOnly = false;
  int isolation = 0;  // ODBC's number of the isolation level
  int timeLimit = 0;  // TIMEOUT=, in seconds
  std::optional<bool> autoCommit;

  bool locksAtServer = false;   // LOCKTABLES=
  bool usesNamedLocks = true;   // USESQLLOCKS=
  std::string trigger;          // IOPROG=
  int cacheTime = 0;            // KEYCACHETIME=: milliseconds for which a record is valid
  int64_t cacheSize = 1 << 20;  // bytes
  bool cachesAll = false;
};

// Options from the settings and from earlier OPENs with a prefix that apply to later ones.
struct Defaults {
  std::map<std::string, std::string, LessIgnoringCase> attributes;
  std::string indexHint;
  // ORLANSET: the login of programs that run with parameter '!9'.
  struct Second {
    std::string user, password;
    bool isAlone;
  };
  std::optional<Second> second;
  std::vector<std::string> unknown;  // unknown lines of the section
  bool isRead = false;
};

// Throws Error::FileName for options that make no sense. `isSecond`: parameter '!9' is on.
Options ReadOptions(std::string_view text, const IniFile& settings, const Prefix& prefix,
                    Defaults& defaults, bool isSecond);

}  // namespace vlt::sql
