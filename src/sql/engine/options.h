// What stands behind the prefix of a database's name:
//
//   [odb]source;table;KEY=id;CONNECT={Driver=SQLite3;Database=shop.db};...
//
// An OPT= text follows as further options. Without a table the channel takes statements. The section
// of the prefix in the settings file has the usual values.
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

// How a record holds the dates of a table.
enum class DateForm : uint8_t {
  kText,   // as the database writes them, or through DATEFMT=
  kYears,  // ORLANDATE: the year in two bytes, month and day as digits
  kDays,   // KELTSDT: a count of days in six hexadecimal digits
};

struct Options {
  std::string source, table, schema;
  std::string database;  // [mysql] names it behind its host
  std::string connection, user, password;
  bool tableIsExact = false;  // its name stands here in the database's own letters

  // Records and keys
  std::vector<std::string> keys;  // KEY=, or the one of KEYDATA=
  std::string layout;             // REC= or RECDATA=
  std::string typeColumns;        // TYP=
  std::string indexColumn;        // IND=: records are found by a number in this column
  bool keyIsApart = false;        // KEYDATA= and IND=: the first key is no part of the record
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
  std::string quotes;                      // IDENTDELIM=: what stands around names
  std::string tag;                         // DEBUGIT=
  std::string indexHint;                   // AUTO_INDEX=
  bool mustFind = false;                   // POSUPDATE=M: the row in hand must still be there
  bool numbersByProcedure = false;         // EXEC_SPRNO
  bool missesAreFine = true;               // IGNORE_NODATA=: a statement may change nothing
  int top = 0, readNext = 0, maxRows = 0;  // TOP=, READNEXTLIMIT=, MAXROWS=

  // The connection
  std::string catalog;   // QUALIFIER=, DB=
  bool isAlone = false;  // UNIQUE: one of its own
  bool readsOnly = false;
  int isolation = 0;  // by the numbers of ODBC
  int timeLimit = 0;  // TIMEOUT=, in seconds
  std::optional<bool> autoCommit;

  bool locksAtServer = false;   // LOCKTABLES=
  bool usesNamedLocks = true;   // USESQLLOCKS=
  std::string trigger;          // IOPROG=
  int cacheTime = 0;            // KEYCACHETIME=: so many milliseconds a record may be old
  int64_t cacheSize = 1 << 20;  // bytes
  bool cachesAll = false;
};

// What the settings and earlier OPENs with a prefix leave to later ones.
struct Defaults {
  std::map<std::string, std::string, LessIgnoringCase> attributes;
  std::string indexHint;
  // ORLANSET: the login of those who work with parameter '!9'.
  struct Second {
    std::string user, password;
    bool isAlone;
  };
  std::optional<Second> second;
  std::vector<std::string> unknown;  // lines of the section that mean nothing
  bool isRead = false;
};

// Error::FileName for what makes no sense. `isSecond`: parameter '!9' is on.
Options ReadOptions(std::string_view text, const IniFile& settings, const Prefix& prefix,
                    Defaults& defaults, bool isSecond);

}  // namespace vlt::sql
