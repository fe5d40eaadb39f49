// Strings as ODBC has them: UTF-16.
#pragma once

#include <sql.h>
#include <sqlext.h>

#include <string>
#include <string_view>

#include "sql/client/value.h"

namespace vlt::sql::odbc {

using WideText = std::basic_string<SQLWCHAR>;

WideText ToWide(std::string_view text);
WideText WideOf(const Content& value);
std::string WideToUtf8(const SQLWCHAR* wide, size_t count);
// Returns true if a character had no byte.
bool AppendNarrow(std::string& text, const SQLWCHAR* wide, size_t count);

// For drivers without wide calls, the driver manager makes narrow strings, which have more bytes than characters: with
// a length in characters, it would cut off their ends.
inline SQLSMALLINT LengthOf(const WideText& text) {
  return text.empty() ? 0 : SQL_NTS;
}

}  // namespace vlt::sql::odbc
