// The calls of the library: who may call them with what, and what they answer. No exception leaves them.
#include <algorithm>
#include <cstring>
#include <exception>
#include <memory>
#include <string>
#include <unordered_map>

#include "base/text.h"
#include "vltado/statement.h"
#include "vltado/vltado.h"

using vlt::ado::Connection;
using vlt::ado::Statement;
using vlt::ado::Trouble;
using enum vlt::ado::Result;

namespace {

struct Library {
  struct OpenStatement {
    Connection* connection;
    std::unique_ptr<Statement> statement;
  };
  bool isStarted = false;
  std::unordered_map<void*, std::unique_ptr<Connection>> connections;
  std::unordered_map<void*, OpenStatement> statements;
  std::string message;  // of failures without a handle
};

// A library in C has nobody else to keep this. It stays until the process ends.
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
  auto& connections = TheLibrary().connections;
  auto found = connections.find(handle);
  if (found == connections.end()) return kNoHandle;
  Connection& connection = *found->second;
  if (!keepsMessage) connection.message.clear();
  connection.state.clear();
  try {
    work(connection);
    return kDone;
  } catch (const Trouble& trouble) {
    connection.message = trouble.message;
    connection.state = trouble.state;
  } catch (const std::exception& error) {
    connection.message = error.what();
  }
  return kFailed;
}

template <typename Work>
int16_t WithStatement(VltAdoHandle handle, Work work) {
  auto& statements = TheLibrary().statements;
  auto found = statements.find(handle);
  if (found == statements.end()) return kNoHandle;
  Statement& statement = *found->second.statement;
  try {
    return work(statement);
  } catch (const Trouble& trouble) {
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
    if (!place) throw Trouble{vlt::ado::kNoPlace};
    *place = static_cast<Value>((statement.*get)());
    return kDone;
  });
}

void FreeStatement(VltAdoHandle handle) {
  auto& statements = TheLibrary().statements;
  auto found = statements.find(handle);
  try {
    found->second.statement->Close();
  } catch (const Trouble& trouble) {
    found->second.connection->message = trouble.message;
  }
  statements.erase(found);
}

void FreeConnection(VltAdoHandle handle) {
  Library& library = TheLibrary();
  Connection* connection = library.connections.at(handle).get();
  std::erase_if(library.statements,
                [connection](const auto& one) { return one.second.connection == connection; });
  try {
    connection->Disconnect();
  } catch (const Trouble&) {  // there is nobody left to tell
  }
  library.connections.erase(handle);
}

VltAdoHandle Keep(std::unique_ptr<Connection> connection) {
  VltAdoHandle handle = connection.get();
  TheLibrary().connections[handle] = std::move(connection);
  return handle;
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
  Library& library = TheLibrary();
  while (!library.connections.empty()) FreeConnection(library.connections.begin()->first);
  return std::exchange(library.isStarted, false);
}

// --- Connections

int16_t VltAdoAllocConnection(VltAdoHandle* connection) {
  VltAdoInit();
  if (!connection) {
    TheLibrary().message = vlt::ado::kNoPlace;
    return kNoHandle;
  }
  *connection = Keep(std::make_unique<Connection>());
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
        throw Trouble{""};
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
    if (!clone) throw Trouble{vlt::ado::kNoPlace};
    *clone = Keep(c.Clone());
  });
}

int16_t VltAdoLockConnection(VltAdoHandle connection) {
  return With(
      connection, [](Connection& c) { ++c.locks; }, true);
}

int16_t VltAdoGetProvider(VltAdoHandle connection, char* name, int32_t size) {
  return With(connection, [&](Connection& c) {
    c.Client();
    if (!name || size < 1) throw Trouble{vlt::ado::kNoValue};
    const std::string& provider = c.Provider();
    const size_t length = std::min(provider.size(), static_cast<size_t>(size) - 1);
    std::memcpy(name, provider.data(), length);
    name[length] = '\0';
  });
}

namespace {

// The three need a connection, a database with such locks and a name, in this order.
template <typename Work>
int16_t WithName(VltAdoHandle connection, const char* name, Work work) {
  return With(connection, [&](Connection& c) {
    c.Client();
    c.NeedLocks();
    if (!name) throw Trouble{vlt::ado::kNoValue};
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
    if (!statement) throw Trouble{vlt::ado::kNoPlace};
    c.Client();
    auto made = std::make_unique<Statement>(c);
    *statement = made.get();
    TheLibrary().statements[*statement] = {&c, std::move(made)};
  });
}

int16_t VltAdoFreeHandle(int16_t type, VltAdoHandle handle) {
  constexpr int kConnection = 2, kStatement = 3;
  Library& library = TheLibrary();
  if (type == kConnection && library.connections.contains(handle)) {
    int& locks = library.connections[handle]->locks;
    if (locks > 0)
      --locks;
    else
      FreeConnection(handle);
    return kDone;
  }
  if (type != kStatement || !library.statements.contains(handle)) return kNoHandle;
  FreeStatement(handle);
  return kDone;
}

int16_t VltAdoFreeStatement(VltAdoHandle statement, int16_t option) {
  if (!TheLibrary().statements.contains(statement)) return kNoHandle;
  switch (option) {
    case 0:
      return WithStatement(statement, [](Statement& s) {
        s.Close();
        return kDone;
      });
    case 1:
      FreeStatement(statement);
      return kDone;
    case 2:
      TheLibrary().statements[statement].statement->Unbind();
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
    if (!text || length < 1) throw Trouble{vlt::ado::kNoValue};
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

// --- Answers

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
    if (!name || size < 1) throw Trouble{vlt::ado::kNoValue};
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
    if (!field) throw Trouble{vlt::ado::kNoValue};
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
      throw Trouble{"Failed to add the binding for the specified column"};
    return kDone;
  });
}

int16_t VltAdoError(VltAdoHandle connection, VltAdoHandle statement, char* state, char* message,
                    int16_t size, int16_t* length) {
  constexpr const char* kTimeout = "Timeout expired";
  Library& library = TheLibrary();
  std::string text, code;
  if (statement) {
    auto found = library.statements.find(statement);
    if (found == library.statements.end()) return kNoHandle;
    const auto& [owner, record] = found->second;
    text = record->message;
    code = record->state;
    if (text.empty() && code.empty()) {
      text = owner->message;
      code = owner->state;
    }
  } else if (connection) {
    auto found = library.connections.find(connection);
    if (found == library.connections.end()) return kNoHandle;
    text = found->second->message;
    code = found->second->state;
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
