// How the databases differ: one row for each.
#pragma once

#include <string>
#include <string_view>

#include "sql/client.h"

namespace vlt::sql {

// How a SELECT says that it wants so many rows: the number stands behind `first`, in front of the
// columns, or behind `last`, at the end.
struct Paging {
  std::string_view head = "SELECT ";
  std::string_view first, last, end;
};

struct Database {
  std::string_view name;  // how it calls itself

  Paging paging;
  char quote = '"';          // around names
  std::string_view extract;  // at the end of a SELECT whose row is to be held
  std::string_view begin;    // of a transaction

  bool sortsNullLast = false;
  bool hasRowLocks = true;
  // A statement that tells the declared types of a table's columns, where the answer of a SELECT
  // doesn't: name and type in columns 1 and 2.
  std::string_view declaredTypes;
  std::string_view place;        // asks for the file of the database: column 2
  std::string_view settings;     // a statement for each new connection: nobody waits for a lock
  std::string_view connectWith;  // options that the engine counts on, unless the user has set them

  Trouble (*troubleOf)(std::string_view state, int number, std::string_view text) = nullptr;
};

// By the name that a database gives itself; an unknown one gets the usual texts.
const Database& DatabaseCalled(std::string_view name);

// In its quotes where the characters of a name, or the language of databases, ask for that.
std::string QuoteName(std::string_view name, const Database& database);

}  // namespace vlt::sql
