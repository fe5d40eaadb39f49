// The functions of the library: they check handles and arguments, and turn failures into results.
// No exception leaves them.
#include <algorithm>
#include <atomic>
#include <cstring>
#include <exception>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/text.h"
#include "vltado/statement.h"
#include "vltado/vltado.h"

using vlt::ado::AdoError;
using vlt::ado::Connection;
using vlt::ado::Statement;
using enum vlt::ado::Result;

namespace {

// Maps handles to objects. Each thread may create and free its own objects at any time: the lock is
// not held while they work or are destroyed.
template <typename T>
class Table {
 public:
  VltAdoHandle Keep(std::unique_ptr<T> one) {
    const std::lock_guard lock(changing_);
    const VltAdoHandle handle = one.get();
    all_[handle] = std::move(one);
    return handle;
  }
  T* Find(VltAdoHandle handle) {  // null if the handle is invalid
    const std::lock_guard lock(changing_);
    const auto found = all_.find(handle);
    return found == all_.end() ? nullptr : found->second.get();
  }
  template <typename Wanted>
  std::vector<std::unique_ptr<T>> Take(Wanted isWanted) {
    const std::lock_guard lock(changing_);
    std::vector<std::unique_ptr<T>> taken;
    for (auto at = all_.begin(); at != all_.end();) {
      const auto one = at++;
      if (isWanted(*one->second)) taken.push_back(std::move(all_.extract(one).mapped()));
    }
    return taken;
  }

 private:
  std::mutex changing_;
  std::unordered_map<VltAdoHandle, std::unique_ptr<T>> all_;
};

struct OpenStatement : Statement {
  explicit OpenStatement(Connection& c) : Statement(c), connection(c) {}
  Connection& connection;
};

struct Library {
  std::atomic<bool> isStarted = false;
  Table<Connection> connections;
  Table<OpenStatement> statements;
  std::atomic<const char*> message = "";  // of failures without a handle
};

// A C library has no other place for its state. It stays until the process ends.
Library& TheLibrary() {
  static Library& library = *new Library;
  return library;
}

std::string TextOf(const char* text) {
  return text ? text : "";
}
std::string TextOf(const char* text, int length) {
  return text && length > 0 ? std::string(text, strnlen(text, static_cast<size_t>(length))) : "";
}

template <typename Work>
int16_t With(VltAdoHandle handle, Work work, bool keepsMessage = false) {
  Connection* const found = TheLibrary().connections.Find(handle);
  if (!found) return kNoHandle;
  Connection& connection = *found;
  if (!keepsMessage) connection.message.clear();
  connection.state.clear();
  try {
    work(connection);
    return kDone;
  } catch (const AdoError& trouble) {
    connection.message = trouble.message;
    connection.state = trouble.state;
  } catch (const std::exception& error) {
    connection.message = error.what();
  }
  return kFailed;
}

template <typename Work>
int16_t WithStatement(VltAdoHandle handle, Work work) {
  Statement* const found = TheLibrary().statements.Find(handle);
  if (!found) return kNoHandle;
  Statement& statement = *found;
  try {
    return work(statement);
  } catch (const AdoError& trouble) {
    statement.message = trouble.message;
    statement.state = trouble.state;
  } catch (const std::exception& error) {
    statement.message = error.what();
    statement.state.clear();
  }
  return kFailed;
}

template <typename Value>
int16_t Tell(VltAdoHandle handle, Value* place, int (Statement::*get)() const) {
  return WithStatement(handle, [&](Statement& statement) {
    if (!place) throw AdoError{vlt::ado::kNoPlace};
    *place = static_cast<Value>((statement.*get)());
    return kDone;
  });
}

void FreeStatement(OpenStatement& statement) {
  try {
    statement.Close();
  } catch (const AdoError& trouble) {
    statement.connection.message = trouble.message;
  }
  TheLibrary().statements.Take([&](const OpenStatement& one) { return &one == &statement; });
}

template <typename Wanted>
void FreeConnections(Wanted isWanted) {
  Library& library = TheLibrary();
  for (const auto& connection : library.connections.Take(isWanted)) {
    library.statements.Take(
        [&](const OpenStatement& one) { return &one.connection == connection.get(); });
    try {
      connection->Disconnect();
    } catch (const AdoError&) {  // there is no handle left that could report it
    }
  }
}

int16_t List(VltAdoHandle handle, vlt::sql::Client::List what, const char* catalog,
             const char* table, int16_t length) {
  return WithStatement(handle, [&](Statement& statement) {
    statement.List(what, TextOf(catalog), TextOf(table, length));
    return kDone;
  });
}

}  // namespace

int32_t VltAdoInit() {
  TheLibrary().isStarted = true;
  return 1;
}

int32_t VltAdoUnInit() {
  FreeConnections([](const Connection&) { return true; });
  return TheLibrary().isStarted.exchange(false);
}

// --- Connections

int16_t VltAdoAllocConnection(VltAdoHandle* connection) {
  VltAdoInit();
  if (!connection) {
    TheLibrary().message = vlt::ado::kNoPlace;
    return kNoHandle;
  }
  *connection = TheLibrary().connections.Keep(std::make_unique<Connection>());
  return kDone;
}

int16_t VltAdoConnect(VltAdoHandle connection, const char* text, const char* source, const char*,
                      const char* user, const char* password) {
  return With(connection, [&](Connection& c) {
    c.Connect(TextOf(text), TextOf(source), TextOf(user), TextOf(password));
  });
}

int16_t VltAdoSetConnectAttr(VltAdoHandle connection, int32_t attribute, intptr_t value,
                             int32_t length) {
  constexpr int kToZero = -3;
  return With(connection, [&](Connection& c) {
    switch (attribute) {
      case 101:
        return c.SetAccess(value);
      case 102:
        return c.SetAutoCommit(value != 0);
      case 108:
        return c.SetIsolation(value);
      case 109: {
        const char* text = reinterpret_cast<const char*>(value);
        return c.SetCatalog(length == kToZero ? TextOf(text) : TextOf(text, length));
      }
      default:
        throw AdoError{""};
    }
  });
}

int16_t VltAdoEndTran(VltAdoHandle connection, int16_t how) {
  return With(connection, [&](Connection& c) { c.EndTransaction(how); });
}

int16_t VltAdoDisconnect(VltAdoHandle connection) {
  return With(connection, [](Connection& c) {
    if (c.locks == 0) c.Disconnect();
  });
}

int16_t VltAdoCloneConnection(VltAdoHandle connection, VltAdoHandle* clone) {
  return With(connection, [&](Connection& c) {
    if (!clone) throw AdoError{vlt::ado::kNoPlace};
    *clone = TheLibrary().connections.Keep(c.Clone());
  });
}

int16_t VltAdoLockConnection(VltAdoHandle connection) {
  return With(
      connection, [](Connection& c) { ++c.locks; }, true);
}

int16_t VltAdoGetProvider(VltAdoHandle connection, char* name, int32_t size) {
  return With(connection, [&](Connection& c) {
    c.Client();
    if (!name || size < 1) throw AdoError{vlt::ado::kNoValue};
    const std::string& provider = c.Provider();
    const size_t length = std::min(provider.size(), static_cast<size_t>(size) - 1);
    std::memcpy(name, provider.data(), length);
    name[length] = '\0';
  });
}

namespace {

// These functions need a connection, a database with such locks and a name, and check them in this
// order.
template <typename Work>
int16_t WithName(VltAdoHandle connection, const char* name, Work work) {
  return With(connection, [&](Connection& c) {
    c.Client();
    c.NeedLocks();
    if (!name) throw AdoError{vlt::ado::kNoValue};
    work(c);
  });
}

}  // namespace

int16_t VltAdoSqlLock(VltAdoHandle connection, const char* name, int32_t mode,
                      int32_t milliseconds) {
  return WithName(connection, name, [&](Connection& c) { c.Lock(name, mode != 0, milliseconds); });
}

int16_t VltAdoSqlUnlock(VltAdoHandle connection, const char* name, int32_t mode) {
  return WithName(connection, name, [&](Connection& c) { c.Unlock(name, mode != 0); });
}

int16_t VltAdoSqlTestLock(VltAdoHandle connection, const char* name, int32_t mode,
                          int32_t* answer) {
  return WithName(connection, name, [&](Connection& c) {
    const int result = c.TestLock(name, mode != 0);
    if (answer) *answer = result;
  });
}

// --- Statements

int16_t VltAdoAllocStatment(VltAdoHandle connection, VltAdoHandle* statement) {
  return With(connection, [&](Connection& c) {
    if (!statement) throw AdoError{vlt::ado::kNoPlace};
    c.Client();
    *statement = TheLibrary().statements.Keep(std::make_unique<OpenStatement>(c));
  });
}

int16_t VltAdoFreeHandle(int16_t type, VltAdoHandle handle) {
  constexpr int kConnection = 2, kStatement = 3;
  Connection* const connection =
      type == kConnection ? TheLibrary().connections.Find(handle) : nullptr;
  OpenStatement* const statement =
      type == kStatement ? TheLibrary().statements.Find(handle) : nullptr;
  if (!connection && !statement) return kNoHandle;
  if (statement)
    FreeStatement(*statement);
  else if (connection->locks > 0)
    --connection->locks;
  else
    FreeConnections([=](const Connection& one) { return &one == connection; });
  return kDone;
}

int16_t VltAdoFreeStatement(VltAdoHandle statement, int16_t option) {
  OpenStatement* const found = TheLibrary().statements.Find(statement);
  if (!found) return kNoHandle;
  switch (option) {
    case 0:
      return WithStatement(statement, [](Statement& s) {
        s.Close();
        return kDone;
      });
    case 1:
      FreeStatement(*found);
      return kDone;
    case 2:
      found->Unbind();
      return kDone;
    default:
      return option == 3 ? kDone : kFailed;
  }
}

int16_t VltAdoSetStatementAttr(VltAdoHandle statement, int32_t attribute, intptr_t value, int32_t) {
  return WithStatement(
      statement, [&](Statement& s) { return s.SetAttribute(attribute, value) ? kDone : kFailed; });
}

int16_t VltAdoGetLockMode(VltAdoHandle statement, int32_t* concurrency) {
  return WithStatement(statement, [&](Statement& s) {
    if (!concurrency) return kNoHandle;
    *concurrency = s.LockMode();
    return kDone;
  });
}

int16_t VltAdoExecDirect(VltAdoHandle statement, const char* text, int32_t length) {
  return WithStatement(statement, [&](Statement& s) {
    if (!text || length < 1) throw AdoError{vlt::ado::kNoValue};
    s.Execute(std::string_view(text, static_cast<size_t>(length)));
    return kDone;
  });
}

int16_t VltAdoExtract(VltAdoHandle statement) {
  return WithStatement(statement, [](Statement& s) {
    s.message.clear();
    s.state.clear();
    s.Extract();
    return kDone;
  });
}

int16_t VltAdoTables(VltAdoHandle statement, const char* catalog, const char* table,
                     int16_t length) {
  return List(statement, vlt::sql::Client::List::kTables, catalog, table, length);
}
int16_t VltAdoColumns(VltAdoHandle statement, const char* catalog, const char* table,
                      int16_t length) {
  return List(statement, vlt::sql::Client::List::kColumns, catalog, table, length);
}
int16_t VltAdoIndexes(VltAdoHandle statement, const char* catalog, const char* table,
                      int16_t length) {
  return List(statement, vlt::sql::Client::List::kIndexes, catalog, table, length);
}

// --- Results

int16_t VltAdoRowCount(VltAdoHandle statement, int32_t* rows) {
  return Tell(statement, rows, &Statement::Rows);
}
int16_t VltAdoAffected(VltAdoHandle statement, int32_t* rows) {
  return Tell(statement, rows, &Statement::Affected);
}
int16_t VltAdoNumResultCols(VltAdoHandle statement, int16_t* columns) {
  return Tell(statement, columns, &Statement::Columns);
}
int16_t VltAdoMoreResults(VltAdoHandle statement) {
  return WithStatement(statement, [](Statement&) { return kNoData; });
}

namespace {

void Copy(const std::string& text, char* buffer, int size, int16_t* length) {
  if (length) *length = static_cast<int16_t>(text.size());
  if (!buffer || size < 1) return;
  const size_t copied = std::min(text.size(), static_cast<size_t>(size) - 1);
  std::memcpy(buffer, text.data(), copied);
  buffer[copied] = '\0';
}

}  // namespace

int16_t VltAdoGetCursorName(VltAdoHandle statement, char* name, int16_t size, int16_t* length) {
  return WithStatement(statement, [&](Statement&) {
    if (!name || size < 1) throw AdoError{vlt::ado::kNoValue};
    char text[40];
    std::snprintf(text, sizeof text, "SQL_CUR%016lX", reinterpret_cast<unsigned long>(statement));
    Copy(text, name, size, length);
    return kDone;
  });
}

int16_t VltAdoDescribeCol(VltAdoHandle statement, int16_t column, char* name, int16_t size,
                          int16_t* nameLength, int16_t* type, int32_t* columnSize,
                          int16_t* decimals, int16_t* takesNull) {
  return WithStatement(statement, [&](Statement& s) {
    const auto field = s.FieldAt(column);
    if (!field) throw AdoError{vlt::ado::kNoValue};
    constexpr int kUnknown = 16;
    const int digits = field->precision ? field->precision : kUnknown;
    const bool isNumber = field->facts.type == vlt::sql::ColumnFacts::Type::kNumber;
    Copy(field->facts.name, name, size, nameLength);
    if (type) *type = field->type;
    if (columnSize)
      *columnSize = isNumber ? digits + (field->scale ? field->scale + 1 : 0)
                             : static_cast<int32_t>(field->facts.size);
    if (decimals) *decimals = static_cast<int16_t>(field->scale);
    if (takesNull) *takesNull = field->facts.takesNull;
    return kDone;
  });
}

int16_t VltAdoFetch(VltAdoHandle statement, int32_t) {
  return WithStatement(statement, [](Statement& s) { return s.Fetch(); });
}

int16_t VltAdoSetPos(VltAdoHandle statement, int32_t row, int16_t how) {
  return WithStatement(statement, [&](Statement& s) { return s.SetPlace(row, how); });
}

int16_t VltAdoGetData(VltAdoHandle statement, uint16_t column, int16_t type, void* buffer,
                      int32_t size, int32_t* length) {
  return WithStatement(statement, [&](Statement& s) {
    int read = 0;
    const auto result = s.Get(column, type, static_cast<char*>(buffer), size, read);
    if (length) *length = read;
    return result;
  });
}

int16_t VltAdoGetRow(VltAdoHandle statement, char* buffer, int32_t size, int32_t largest,
                     int32_t* offsets, int32_t* lengths, int32_t* total) {
  return WithStatement(statement, [&](Statement& s) {
    int used = 0;
    const auto result = s.GetRow(buffer, size, largest, total ? offsets : nullptr, lengths, used);
    if (total) *total = used;
    return result;
  });
}

int16_t VltAdoBindColumn(VltAdoHandle statement, int16_t column, int16_t type, void* buffer,
                         int32_t size, int32_t* length) {
  return WithStatement(statement, [&](Statement& s) {
    if (!s.Bind(column, type, buffer, size, length))
      throw AdoError{"Failed to add the binding for the specified column"};
    return kDone;
  });
}

int16_t VltAdoError(VltAdoHandle connection, VltAdoHandle statement, char* state, char* message,
                    int16_t size, int16_t* length) {
  constexpr const char* kTimeout = "Timeout expired";
  Library& library = TheLibrary();
  std::string text, code;
  if (statement) {
    const OpenStatement* const found = library.statements.Find(statement);
    if (!found) return kNoHandle;
    text = found->message;
    code = found->state;
    if (text.empty() && code.empty()) {
      text = found->connection.message;
      code = found->connection.state;
    }
  } else if (connection) {
    const Connection* const found = library.connections.Find(connection);
    if (!found) return kNoHandle;
    text = found->message;
    code = found->state;
  }
  if (text.empty() && code.empty()) text = library.message;
  if (text.empty() && code.empty()) return kNoData;
  if (vlt::BeginsIgnoringCase(text, kTimeout)) code = "HYT00";
  if (code.empty()) code = "HY000";
  if (state) std::memcpy(state, code.substr(0, 5).c_str(), std::min<size_t>(code.size(), 5) + 1);
  Copy(text, message, size, nullptr);
  if (length) *length = static_cast<int16_t>(text.size() + 1);
  return kDone;
}
