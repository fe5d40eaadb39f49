// What stands behind the prefix of a database's name:
//
//   [odb]source;table;KEY=id;CONNECT={Driver=SQLite3;Database=shop.db};...
//
// An OPT= text follows as further options. Without a table the channel takes statements.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/ini_file.h"

namespace vlt::sql {

struct Options {
  std::string source, table, schema;
  std::string database;  // [mysql] names it behind its host
  std::string connection, user, password;

  std::vector<std::string> keys;  // KEY=, or the one of KEYDATA=
  std::string layout;             // REC= or RECDATA=
  std::string indexColumn;        // IND=: records are found by a number in this column
  bool keyIsApart = false;        // KEYDATA= and IND=: the first key is no part of the record
  std::string statement;          // TSQL=: what the channel reads, in place of a table

  bool keepsBlanks = false;        // NOSTRIP
  bool padsKeysWithZeros = false;  // NULLPADKEY
  bool writesEmptyTexts = false;   // NONULLS=: instead of NULL
  bool isAlone = false;            // UNIQUE: a connection of its own
  bool missesAreFine = true;       // IGNORE_NODATA=: a statement may change nothing
  int textMax = 4096;              // TEXTMAX=
};

// What differs between the prefixes.
struct Prefix {
  std::string_view section;    // of the settings file, with the usual values
  bool namesDatabase = false;  // source;database;table
  bool namesSchema = false;    // the table is schema.table
  bool keepsBlanks = false;    // at the end of values
};

// Error::FileName for what makes no sense.
Options ReadOptions(std::string_view text, const IniFile& settings, const Prefix& prefix);

}  // namespace vlt::sql
