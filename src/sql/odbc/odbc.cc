/*
 * Runs SQL over one ODBC connection and returns the results as narrow text or raw bytes. Run takes
 * a prepared handle from a small cache, binds the values, executes, reads the whole result into
 * Rows and closes the cursor, so that the handle can serve again with other values. A failure on a
 * statement goes through Check and FailureOf, which turn the driver's diagnostics into a thrown
 * Failure. The constructor has to connect before it can know the kind of database. While Run
 * works, a Watch on another thread can cancel its statement.
 */
#include "sql/odbc/odbc.h"

#include <sql.h>
#include <sqlext.h>

#include <array>
#include <cstring>
#include <list>

#include "base/encoding.h"
#include "base/text.h"
#include "platform/library.h"
#include "sql/databases.h"
#include "sql/odbc/watch.h"

namespace vlt::sql {
namespace {

// The calls of the driver manager, under the names that its own header declares.
struct Calls {
// One list serves twice, to declare the pointers and to look them up, so a call added here gets
// both.
#define VLT_ODBC_CALLS(each)                                                                   \
  each(SQLAllocHandle) each(SQLFreeHandle) each(SQLSetEnvAttr) each(SQLDriverConnectW)         \
      each(SQLDisconnect) each(SQLGetInfo) each(SQLGetDiagRecW) each(SQLPrepareW)              \
          each(SQLBindParameter) each(SQLExecute) each(SQLFetch) each(SQLGetData)              \
              each(SQLNumResultCols) each(SQLDescribeColW) each(SQLRowCount) each(SQLFreeStmt) \
                  each(SQLGetConnectAttr) each(SQLMoreResults) each(SQLCancel)
// The type comes from the header's declaration, so wrong arguments don't compile. The :: is needed
// because the member hides the function of the same name.
#define VLT_DECLARE(name) decltype(&::name) name = nullptr;
  VLT_ODBC_CALLS(VLT_DECLARE)
#undef VLT_DECLARE

  Calls() {
    const int64_t library = libraries.Load("libodbc.so.2");
    if (!library)
      throw Failure{Trouble::kOther,
                    "Unable to load/locate Odbc library: the package unixodbc has it"};
// One missing symbol is enough to fail, so a finished Calls has no null pointer.
#define VLT_FIND(name)                                                     \
  name = reinterpret_cast<decltype(name)>(libraries.Find(library, #name)); \
  if (!name) throw Failure{Trouble::kOther, "Unable to get addresses: " #name};
    VLT_ODBC_CALLS(VLT_FIND)
#undef VLT_FIND
#undef VLT_ODBC_CALLS
  }

  Libraries libraries;
};

using WideText = std::basic_string<SQLWCHAR>;

// Each byte becomes one unit, so the count of characters stays the same.
WideText ToWide(std::string_view text) {
  WideText wide;
  for (char c : text) wide += static_cast<SQLWCHAR>(ToUnicode(c));
  return wide;
}

// True when a character had no byte.
bool AppendNarrow(std::string& text, const SQLWCHAR* wide, size_t count) {
  bool isLossy = false;
  for (size_t i = 0; i < count; ++i) {
    // A character beyond 16 bits comes as two units, the first from D800 to DBFF. D83D DE00, for
    // example, is recognized by D83D & FC00 = D800, and the extra ++i makes it one question mark,
    // not two.
    const bool isPair = (wide[i] & 0xFC00) == 0xD800;
    const int byte = isPair ? -1 : ToByte(wide[i]);
    if (isPair) ++i;
    isLossy |= byte < 0;
    text += byte < 0 ? '?' : static_cast<char>(byte);
  }
  return isLossy;
}

ColumnFacts::Type TypeOf(SQLSMALLINT type) {
  switch (type) {
    case SQL_NUMERIC:
    case SQL_DECIMAL:
    case SQL_INTEGER:
    case SQL_SMALLINT:
    case SQL_FLOAT:
    case SQL_REAL:
    case SQL_DOUBLE:
    case SQL_BIT:
    case SQL_TINYINT:
    case SQL_BIGINT:
      return ColumnFacts::Type::kNumber;
    // Drivers may report dates and times with the codes of ODBC 2 or with the SQL_TYPE_ codes of
    // ODBC 3, so both are listed.
    case SQL_DATE:
    case SQL_TYPE_DATE:
      return ColumnFacts::Type::kDate;
    case SQL_TIME:
    case SQL_TIMESTAMP:
    case SQL_TYPE_TIME:
    case SQL_TYPE_TIMESTAMP:
      return ColumnFacts::Type::kTime;
    case SQL_BINARY:
    case SQL_VARBINARY:
    case SQL_LONGVARBINARY:
      return ColumnFacts::Type::kBytes;
    // Whatever isn't listed is read as characters, which ODBC can convert other types to.
    default:
      return ColumnFacts::Type::kText;
  }
}

class OdbcClient : public Client {
 public:
  explicit OdbcClient(const Login& login) {
    if (!SQL_SUCCEEDED(odbc_.SQLAllocHandle(SQL_HANDLE_ENV, nullptr, &environment_)))
      throw Failure{Trouble::kOther, "No ODBC environment"};
    // The version must be set before a connection handle is allocated: the driver manager refuses
    // one otherwise.
    odbc_.SQLSetEnvAttr(environment_, SQL_ATTR_ODBC_VERSION,
                        reinterpret_cast<SQLPOINTER>(uintptr_t{SQL_OV_ODBC3}), 0);
    try {
      const std::string text = ConnectionText(login);
      Connect(text);
      char name[100] = {};
      odbc_.SQLGetInfo(connection_, SQL_DBMS_NAME, name, sizeof name, nullptr);
      database_ = &DatabaseCalled(name);
      // What the user has set himself counts, as the first of two.
      if (!database_->connectWith.empty()) {
        // The extra options depend on the database, which is known only once connected. So the
        // first connection is given up for a second one that has them.
        Disconnect();
        Connect(text + ';' + std::string(database_->connectWith));
      }
    } catch (...) {
      // No destructor runs for an object whose constructor throws, so the handles must be freed
      // here.
      Free();
      throw;
    }
  }
  ~OdbcClient() override { Free(); }

  const Database& Kind() const override { return *database_; }

  std::string Place() const override {
    char server[300] = {}, name[300] = {};
    odbc_.SQLGetInfo(connection_, SQL_SERVER_NAME, server, sizeof server, nullptr);
    odbc_.SQLGetInfo(connection_, SQL_DATABASE_NAME, name, sizeof name, nullptr);
    return std::string(server) + '/' + name;
  }

  void Run(const Statement& statement, Rows& rows) override {
    SQLHSTMT handle = Prepared(statement.Text());
    // Watched from here until Run returns or throws, which includes the fetching.
    const Watch::Running running(watch_, handle);
    rows.Clear();
    // ODBC keeps the addresses of the bound values until the statement is executed. So all texts
    // are converted before the first is bound, since a growing vector would move them, and lengths
    // has its full size from the start.
    std::vector<WideText> texts;
    std::vector<SQLLEN> lengths(statement.Values().size());
    for (const Statement::Placed& placed : statement.Values())
      texts.push_back(ToWide(placed.value.value_or("")));
    for (size_t i = 0; i < texts.size(); ++i) {
      const Statement::Placed& placed = statement.Values()[i];
      // Lengths are in bytes: "abc" has 3 units of 2 bytes, so 6. For NULL, an empty text is
      // bound, and only SQL_NULL_DATA tells it from a real empty one.
      const SQLLEN size = static_cast<SQLLEN>(texts[i].size() * sizeof(SQLWCHAR));
      lengths[i] = placed.value ? size : SQL_NULL_DATA;
      // The declared size is at least 1, even for an empty text, since drivers may refuse a size
      // of 0.
      Check(handle,
            odbc_.SQLBindParameter(handle, static_cast<SQLUSMALLINT>(i + 1), SQL_PARAM_INPUT,
                                   SQL_C_WCHAR, placed.isText ? SQL_WVARCHAR : SQL_VARCHAR,
                                   std::max<SQLULEN>(texts[i].size(), 1), 0, texts[i].data(), size,
                                   &lengths[i]));
    }
    const SQLRETURN done = odbc_.SQLExecute(handle);
    SQLLEN changed = 0;
    // An UPDATE or DELETE that finds no row answers SQL_NO_DATA. That is no failure, but Check
    // would throw, so it is passed over and the count stays 0.
    if (done != SQL_NO_DATA) {
      Check(handle, done);
      odbc_.SQLRowCount(handle, &changed);
    }
    rows.changed = changed;
    SQLSMALLINT columns = 0;
    // Results without columns, such as mere row counts, are skipped until one has columns or none
    // is left.
    do {
      odbc_.SQLNumResultCols(handle, &columns);
    } while (columns == 0 && SQL_SUCCEEDED(odbc_.SQLMoreResults(handle)));
    for (SQLSMALLINT i = 1; i <= columns; ++i) rows.columns.push_back(Describe(handle, i));
    while (columns > 0) {
      const SQLRETURN fetched = odbc_.SQLFetch(handle);
      if (fetched == SQL_NO_DATA) break;
      Check(handle, fetched);
      // Columns are read from left to right, because many drivers don't let SQLGetData go back.
      for (SQLSMALLINT i = 1; i <= columns; ++i) Take(handle, i, rows);
    }
    Close(handle);
  }

 private:
  static constexpr size_t kMostPrepared = 24;

  static std::string ConnectionText(const Login& login) {
    std::string text =
        login.connection.empty() ? "DSN=" + QuoteForOdbc(login.source) : login.connection;
    if (!login.user.empty()) text += ";UID=" + QuoteForOdbc(login.user);
    if (!login.password.empty()) text += ";PWD=" + QuoteForOdbc(login.password);
    return text;
  }

  void Connect(const std::string& text) {
    // If connecting fails, the handle stays in connection_: FailureOf reads the reason from it,
    // and Disconnect frees it later.
    odbc_.SQLAllocHandle(SQL_HANDLE_DBC, environment_, &connection_);
    WideText wide = ToWide(text);
    const SQLRETURN done = odbc_.SQLDriverConnectW(connection_, nullptr, wide.data(),
                                                   static_cast<SQLSMALLINT>(wide.size()), nullptr,
                                                   0, nullptr, SQL_DRIVER_NOPROMPT);
    if (!SQL_SUCCEEDED(done)) throw FailureOf(SQL_HANDLE_DBC, connection_);
    isConnected_ = true;
  }

  void Disconnect() {
    // Statements go before their connection, since SQLDisconnect would free them itself and leave
    // the cached handles invalid. The exchanges make a second call harmless.
    for (const auto& [text, handle] : prepared_) odbc_.SQLFreeHandle(SQL_HANDLE_STMT, handle);
    prepared_.clear();
    if (std::exchange(isConnected_, false)) odbc_.SQLDisconnect(connection_);
    if (connection_) odbc_.SQLFreeHandle(SQL_HANDLE_DBC, std::exchange(connection_, nullptr));
  }

  void Free() {
    Disconnect();
    // The environment comes last, as it can't be freed while a connection handle exists.
    odbc_.SQLFreeHandle(SQL_HANDLE_ENV, environment_);
  }

  Failure FailureOf(SQLSMALLINT type, SQLHANDLE handle) {
    SQLWCHAR state[6] = {}, message[512] = {};
    SQLINTEGER number = 0;
    SQLSMALLINT length = 0;
    odbc_.SQLGetDiagRecW(type, handle, 1, state, &number, message, std::size(message), &length);
    std::string code, text;
    AppendNarrow(code, state, 5);
    // The length is that of the whole message, even if it was cut. Of 700 characters the buffer
    // holds 511 and the terminator, so 511 are taken.
    AppendNarrow(text, message,
                 std::min<size_t>(static_cast<size_t>(length), std::size(message) - 1));
    // While the first connection is being made, the database isn't known yet.
    const Database& database = database_ ? *database_ : DatabaseCalled("");
    Failure failure{database.troubleOf(code, number, text), code + ": " + text};
    SQLUINTEGER isDead = SQL_CD_FALSE;
    // A dead connection overrides what the code of the error suggests.
    if (isConnected_ &&
        SQL_SUCCEEDED(
            odbc_.SQLGetConnectAttr(connection_, SQL_ATTR_CONNECTION_DEAD, &isDead, 0, nullptr)) &&
        isDead == SQL_CD_TRUE)
      failure.trouble = Trouble::kLost;
    return failure;
  }

  // Keeps the prepared statement, but drops its cursor and its bindings, which point to local
  // variables of Run.
  void Close(SQLHSTMT handle) {
    odbc_.SQLFreeStmt(handle, SQL_CLOSE);
    odbc_.SQLFreeStmt(handle, SQL_RESET_PARAMS);
  }

  void Check(SQLHSTMT handle, SQLRETURN done) {
    if (SQL_SUCCEEDED(done)) return;
    // The diagnostics must be read before Close, whose calls on the same handle replace them.
    const Failure failure = FailureOf(SQL_HANDLE_STMT, handle);
    Close(handle);
    throw failure;
  }

  // The one used last stands in front.
  SQLHSTMT Prepared(const std::string& text) {
    for (auto at = prepared_.begin(); at != prepared_.end(); ++at) {
      if (at->first != text) continue;
      // Splicing moves the entry without copying it, so the iterator stays valid for the next
      // line.
      prepared_.splice(prepared_.begin(), prepared_, at);
      return at->second;
    }
    SQLHSTMT handle = nullptr;
    if (!SQL_SUCCEEDED(odbc_.SQLAllocHandle(SQL_HANDLE_STMT, connection_, &handle)))
      throw FailureOf(SQL_HANDLE_DBC, connection_);
    WideText wide = ToWide(text);
    if (!SQL_SUCCEEDED(
            odbc_.SQLPrepareW(handle, wide.data(), static_cast<SQLINTEGER>(wide.size())))) {
      // A handle enters the cache only once it is prepared, so on failure it is freed here, after
      // its diagnostics were read.
      const Failure failure = FailureOf(SQL_HANDLE_STMT, handle);
      odbc_.SQLFreeHandle(SQL_HANDLE_STMT, handle);
      throw failure;
    }
    prepared_.emplace_front(text, handle);
    // The 25th text pushes out the one unused for longest. The new one stands in front, so it
    // can't be hit.
    if (prepared_.size() > kMostPrepared) {
      odbc_.SQLFreeHandle(SQL_HANDLE_STMT, prepared_.back().second);
      prepared_.pop_back();
    }
    return handle;
  }

  ColumnFacts Describe(SQLHSTMT handle, SQLSMALLINT number) {
    SQLWCHAR name[129] = {};
    SQLSMALLINT length = 0, type = 0, decimals = 0, takesNull = 0;
    SQLULEN size = 0;
    Check(handle,
          odbc_.SQLDescribeColW(handle, static_cast<SQLUSMALLINT>(number), name, std::size(name),
                                &length, &type, &size, &decimals, &takesNull));
    ColumnFacts facts;
    AppendNarrow(facts.name, name, static_cast<size_t>(length));
    facts.type = TypeOf(type);
    // Long types can report huge sizes: 4294967295 becomes 2147483647.
    facts.size = static_cast<int64_t>(std::min<SQLULEN>(size, INT32_MAX));
    facts.decimals = decimals;
    // If the driver doesn't know, the column counts as one that takes NULL.
    facts.takesNull = takesNull != SQL_NO_NULLS;
    return facts;
  }

  // Reads a value in pieces, as its size may be unknown beforehand. For text, each piece loses one
  // unit to the terminator: 3000 characters are 6000 bytes, more than the 4094 that fit, so 2047
  // come first. The next call reports the remaining 1906 bytes, which are the last 953.
  void Take(SQLHSTMT handle, SQLSMALLINT number, Rows& rows) {
    const bool isBytes =
        rows.columns[static_cast<size_t>(number - 1)].type == ColumnFacts::Type::kBytes;
    std::array<SQLWCHAR, 2048> buffer;
    std::string text;
    bool isLossy = false;
    for (;;) {
      SQLLEN length = 0;
      const SQLRETURN done = odbc_.SQLGetData(handle, static_cast<SQLUSMALLINT>(number),
                                              isBytes ? SQL_C_BINARY : SQL_C_WCHAR, buffer.data(),
                                              sizeof buffer, &length);
      if (done == SQL_NO_DATA) break;
      Check(handle, done);
      if (length == SQL_NULL_DATA) return rows.AddCell(std::nullopt);
      const size_t room = sizeof buffer - (isBytes ? 0 : sizeof(SQLWCHAR));
      // SQL_NO_TOTAL means that the driver can't tell how much is left, so the buffer counts as
      // full and reading goes on.
      const bool isWhole = length != SQL_NO_TOTAL && static_cast<size_t>(length) <= room;
      const size_t size = isWhole ? static_cast<size_t>(length) : room;
      if (isBytes)
        text.append(reinterpret_cast<const char*>(buffer.data()), size);
      else
        isLossy |= AppendNarrow(text, buffer.data(), size / sizeof(SQLWCHAR));
      if (isWhole) break;
    }
    rows.AddCell(text, isLossy);
  }

  static const Calls& TheCalls() {
    // Loaded once for all clients. If loading throws, the next client tries again.
    static const Calls calls;
    return calls;
  }

  const Calls& odbc_ = TheCalls();
  SQLHENV environment_ = nullptr;
  SQLHDBC connection_ = nullptr;
  bool isConnected_ = false;
  const Database* database_ = nullptr;
  std::list<std::pair<std::string, SQLHSTMT>> prepared_;
  // Declared last and so destroyed first: its thread has ended before the other members go.
  // SQLCancel is one of the calls that ODBC allows from another thread while the statement runs.
  Watch watch_{[this](void* statement) { odbc_.SQLCancel(statement); }};
};

}  // namespace

std::string QuoteForOdbc(const std::string& value) {
  if (value.find_first_of(";{}=") == value.npos) return value;
  std::string quoted = "{";
  // A closing brace is doubled, or it would end the quoting: a}b; becomes {a}}b;}.
  for (char c : value) quoted.append(c == '}' ? 2 : 1, c);
  return quoted + '}';
}

std::unique_ptr<Client> ConnectOdbc(const Login& login) {
  return std::make_unique<OdbcClient>(login);
}

}  // namespace vlt::sql
