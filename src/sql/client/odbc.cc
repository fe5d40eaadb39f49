#include "sql/client/odbc.h"

#include <sql.h>
#include <sqlext.h>

#include <array>
#include <charconv>
#include <clocale>
#include <cstring>
#include <list>

#include "base/encoding.h"
#include "base/text.h"
#include "platform/library.h"
#include "platform/path.h"
#include "sql/client/databases.h"
#include "sql/client/watch.h"

namespace vlt::sql {
namespace {

// The calls of the driver manager, under the names that its own header declares.
struct Calls {
#define VLT_ODBC_CALLS(each)                                                                       \
  each(SQLAllocHandle) each(SQLFreeHandle) each(SQLSetEnvAttr) each(SQLDriverConnect)              \
      each(SQLDisconnect) each(SQLGetInfo) each(SQLGetDiagRecW) each(SQLPrepareW)                  \
          each(SQLBindParameter) each(SQLExecute) each(SQLFetch) each(SQLGetData)                  \
              each(SQLNumResultCols) each(SQLDescribeColW) each(SQLRowCount) each(SQLFreeStmt)     \
                  each(SQLGetConnectAttr) each(SQLMoreResults) each(SQLCancel) each(SQLDrivers)    \
                      each(SQLSetConnectAttrW) each(SQLTablesW) each(SQLColumnsW) each(SQLEndTran) \
                          each(SQLStatisticsW) each(SQLPrimaryKeysW) each(SQLBindCol)              \
                              each(SQLSetStmtAttrW) each(SQLSetPos)
#define VLT_DECLARE(name) decltype(&::name) name = nullptr;
  VLT_ODBC_CALLS(VLT_DECLARE)
#undef VLT_DECLARE

  Calls() {
    // For drivers without wide calls the driver manager makes narrow ones by this setting, and of itself a program
    // has none.
    std::setlocale(LC_CTYPE, "C.UTF-8");
    const int64_t library = libraries.Load("libodbc.so.2");
    if (!library)
      throw Failure{Trouble::kOther,
                    "Unable to load/locate Odbc library: the package libodbc2 has it"};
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

WideText ToWide(std::string_view text) {
  WideText wide;
  wide.reserve(text.size());
  for (char c : text) wide += static_cast<SQLWCHAR>(ToUnicode(c));
  return wide;
}

constexpr char32_t kFirstPair = 0x10000;  // from there on a character takes two

WideText WideOf(std::string_view value) {
  if (!value.starts_with(kWhole)) return ToWide(value);
  const std::string utf8 = Utf8Of(value);
  WideText wide;
  for (std::string_view rest = utf8; !rest.empty();) {
    const auto character = static_cast<char32_t>(std::max(NextUtf8(rest), int32_t{0}));
    if (character >= kFirstPair)
      wide += static_cast<SQLWCHAR>(0xD800 + ((character - kFirstPair) >> 10));
    wide +=
        static_cast<SQLWCHAR>(character < kFirstPair ? character : 0xDC00 + (character & 0x3FF));
  }
  return wide;
}

std::string WideToUtf8(const SQLWCHAR* wide, size_t count) {
  std::string utf8;
  for (size_t i = 0; i < count; ++i) {
    const bool isPair = (wide[i] & 0xFC00) == 0xD800 && i + 1 < count;
    const char32_t high = isPair ? kFirstPair + ((wide[i] & 0x3FFu) << 10) : wide[i];
    AppendUtf8(utf8, isPair ? high + (wide[++i] & 0x3FFu) : high);
  }
  return utf8;
}

// For drivers without wide calls the driver manager makes narrow texts, which have more bytes than letters: by a
// length in letters it would cut off their ends.
SQLSMALLINT LengthOf(const WideText& text) {
  return text.empty() ? 0 : SQL_NTS;
}

// True when a character had no byte.
bool AppendNarrow(std::string& text, const SQLWCHAR* wide, size_t count) {
  bool isLossy = false;
  for (size_t i = 0; i < count; ++i) {
    if (wide[i] < 0x80) {
      text += static_cast<char>(wide[i]);
      continue;
    }
    const bool isPair = (wide[i] & 0xFC00) == 0xD800;
    const int byte = isPair ? -1 : ToByte(wide[i]);
    if (isPair) ++i;
    isLossy |= byte < 0;
    text += byte < 0 ? '?' : static_cast<char>(byte);
  }
  return isLossy;
}

using Type = ColumnFacts::Type;

Type TypeOf(SQLSMALLINT type) {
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
      return Type::kNumber;
    case SQL_DATE:
    case SQL_TYPE_DATE:
      return Type::kDate;
    case SQL_TIME:
    case SQL_TIMESTAMP:
    case SQL_TYPE_TIME:
    case SQL_TYPE_TIMESTAMP:
      return Type::kTime;
    case SQL_BINARY:
    case SQL_VARBINARY:
    case SQL_LONGVARBINARY:
      return Type::kBytes;
    default:
      return Type::kText;
  }
}

bool IsInteger(SQLSMALLINT type) {
  return type == SQL_INTEGER || type == SQL_SMALLINT || type == SQL_BIGINT;
}

// A value that the driver puts into its place with every row, which takes fewer calls than asking for it.
struct BoundCell {
  static constexpr size_t kMost = 100;  // characters; longer values are asked for
  alignas(int64_t) std::array<SQLWCHAR, kMost + 1> text;
  SQLLEN length = 0;
};
struct BoundColumn {
  SQLSMALLINT form = SQL_C_CHAR;
  bool isBound = false, isUtf8 = false;
};

// A statement that the database has prepared, and what its answers look like.
struct Prepared {
  std::string text;
  SQLHSTMT handle = nullptr;
  bool comesInBlocks = false;
  std::shared_ptr<const Rows::ColumnList> columns;
  std::vector<BoundColumn> bound;
  std::vector<BoundCell> cells;  // of a block of rows, or of one
  SQLULEN fetched = 1;           // rows that stand there
};

class Connection : public OdbcClient {
 public:
  explicit Connection(const Login& login) {
    if (!SQL_SUCCEEDED(odbc_.SQLAllocHandle(SQL_HANDLE_ENV, nullptr, &environment_)))
      throw Failure{Trouble::kOther, "No ODBC environment"};
    odbc_.SQLSetEnvAttr(environment_, SQL_ATTR_ODBC_VERSION,
                        reinterpret_cast<SQLPOINTER>(uintptr_t{SQL_OV_ODBC3}), 0);
    try {
      const std::string text = ConnectionText(login);
      Connect(text, login);
      database_ = &DatabaseCalled(DatabaseName());
      // What the user has set himself counts, as the first of two.
      if (!database_->connectWith.empty()) {
        Disconnect();
        Connect(text + ';' + std::string(database_->connectWith), login);
      }
      if (!login.catalog.empty()) SetCatalog(login.catalog);
      if (login.isolation) Set(SQL_ATTR_TXN_ISOLATION, static_cast<uintptr_t>(login.isolation));
      SetTimeLimit(login.timeLimit);
      isUtf8_ = SpeaksUtf8();
    } catch (...) {
      Free();
      throw;
    }
  }
  ~Connection() override { Free(); }

  const Database& Kind() const override { return *database_; }

  std::string Place() const override {
    return Info(SQL_SERVER_NAME) + '/' + Info(SQL_DATABASE_NAME);
  }
  std::string DatabaseName() const override { return Info(SQL_DBMS_NAME); }

  std::vector<const void*> Handles() const override {
    return {environment_, connection_, prepared_.empty() ? nullptr : prepared_.front().handle};
  }

  void Run(const Statement& statement, Rows& rows) override {
    Prepared& prepared = Find(statement.Text());
    try {
      Execute(prepared, statement, rows);
      Fetch(prepared, rows, SIZE_MAX);
      Close(prepared.handle);
    } catch (const Failure& failure) {
      // The table may have changed since the statement was prepared.
      Close(prepared.handle);
      if (failure.trouble == Trouble::kOther) Forget(prepared);
      throw;
    }
  }

  std::unique_ptr<MoreRows> Begin(const Statement& statement, Rows& rows, size_t most) override {
    auto answer = std::make_unique<OpenAnswer>(*this, statement.Text());
    Execute(answer->prepared, statement, rows);
    if (!answer->Read(rows, most)) return nullptr;
    return answer;
  }

  size_t Catalog(List what, const std::string& table, Rows& rows) override {
    constexpr size_t kTable = 2;
    Prepared list{.handle = NewHandle()};
    const struct Freed {
      Connection& connection;
      SQLHSTMT handle;
      ~Freed() { connection.odbc_.SQLFreeHandle(SQL_HANDLE_STMT, handle); }
    } freed{*this, list.handle};
    WideText name = ToWide(table);
    SQLWCHAR* text = table.empty() ? nullptr : name.data();
    const SQLSMALLINT size = LengthOf(name);
    WideText base = !listedCatalog.empty()   ? ToWide(listedCatalog)
                    : database_->hasCatalogs ? ToWide(Info(SQL_DATABASE_NAME))
                                             : WideText();
    SQLWCHAR* catalog = base.empty() ? nullptr : base.data();
    const SQLSMALLINT inCatalog = LengthOf(base);
    const Watch::Running running(watch_, list.handle);
    Rows all;
    SQLRETURN done = SQL_ERROR;
    size_t names = kTable;
    switch (what) {
      case List::kTables:
        done =
            odbc_.SQLTablesW(list.handle, catalog, inCatalog, nullptr, 0, text, size, nullptr, 0);
        break;
      case List::kColumns:
        done =
            odbc_.SQLColumnsW(list.handle, catalog, inCatalog, nullptr, 0, text, size, nullptr, 0);
        names = 3;
        break;
      case List::kIndexes:
        done = odbc_.SQLStatisticsW(list.handle, catalog, inCatalog, nullptr, 0, text, size,
                                    SQL_INDEX_ALL, SQL_QUICK);
        names = 5;
        break;
      case List::kPrimaryKey:
        done = odbc_.SQLPrimaryKeysW(list.handle, catalog, inCatalog, nullptr, 0, text, size);
        names = 3;
    }
    Check(list.handle, done);
    Describe(list, all);
    Fetch(list, all, SIZE_MAX);
    // The name was a pattern to the database, in which _ stands for any character.
    rows.Clear();
    rows.SetColumns(all.SharedColumns());
    for (size_t row = 0; row < all.Count(); ++row)
      if (table.empty() || EqualIgnoringCase(all.Text(row, kTable), table)) rows.AddRow(all, row);
    return names;
  }

  // Those that know no statement for the beginning have it in the way they are connected.
  void Transact(Turn turn) override {
    if (!database_->begin.empty()) return Client::Transact(turn);
    if (turn == Turn::kBegin) return Set(SQL_ATTR_AUTOCOMMIT, SQL_AUTOCOMMIT_OFF);
    const SQLRETURN done = odbc_.SQLEndTran(SQL_HANDLE_DBC, connection_,
                                            turn == Turn::kCommit ? SQL_COMMIT : SQL_ROLLBACK);
    if (!SQL_SUCCEEDED(done)) throw FailureOf(SQL_HANDLE_DBC, connection_);
    Set(SQL_ATTR_AUTOCOMMIT, SQL_AUTOCOMMIT_ON);
  }

  void Set(int attribute, uintptr_t value) override {
    CheckConnection(odbc_.SQLSetConnectAttrW(connection_, attribute,
                                             reinterpret_cast<SQLPOINTER>(value), SQL_IS_UINTEGER));
  }
  void SetCatalog(const std::string& name) override {
    WideText wide = ToWide(name);
    CheckConnection(
        odbc_.SQLSetConnectAttrW(connection_, SQL_ATTR_CURRENT_CATALOG, wide.data(),
                                 static_cast<SQLINTEGER>(wide.size() * sizeof(SQLWCHAR))));
  }
  void SetTimeLimit(int seconds) override { watch_.SetLimit(seconds); }

  int64_t Call(const std::string& procedure, const std::vector<Value>& values) override {
    Statement call("{? = call " + procedure + "(");
    for (size_t i = 0; i < values.size(); ++i) {
      if (i) call += ",";
      call.Add(values[i], ValueKind::kText);
    }
    call += ")}";
    Prepared& prepared = Find(call.Text());
    SQLINTEGER result = 0;
    SQLLEN length = 0;
    Rows none;
    Check(prepared.handle,
          odbc_.SQLBindParameter(prepared.handle, 1, SQL_PARAM_OUTPUT, SQL_C_SLONG, SQL_INTEGER, 0,
                                 0, &result, sizeof result, &length));
    try {
      Execute(prepared, call, none, 1);
      while (SQL_SUCCEEDED(odbc_.SQLMoreResults(prepared.handle))) continue;
    } catch (const Failure&) {
      Close(prepared.handle);
      throw;
    }
    Close(prepared.handle);
    return result;
  }

 private:
  static constexpr size_t kMostPrepared = 24;

  // Has a handle of its own, since others run the same statement meanwhile.
  struct OpenAnswer : MoreRows {
    OpenAnswer(Connection& c, const std::string& text)
        : connection(c), prepared{.text = text, .handle = c.Prepare(text)} {}
    ~OpenAnswer() override {
      connection.Close(prepared.handle);
      connection.odbc_.SQLFreeHandle(SQL_HANDLE_STMT, prepared.handle);
    }
    bool Read(Rows& rows, size_t most) override { return connection.Fetch(prepared, rows, most); }
    Connection& connection;
    Prepared prepared;
  };

  // In UTF-8. Of wide letters the driver manager would hand on the lower bytes alone, and the name of a file may have
  // any.
  static std::string ConnectionText(const Login& login) {
    // The driver manager takes an empty name for any source.
    const std::string source = login.source.empty() ? "DEFAULT" : login.source;
    const std::string given =
        login.connection.empty() ? "DSN=" + QuoteForOdbc(source) : login.connection;
    std::string text;
    for (std::string_view rest = given; !rest.empty();)
      text += (text.empty() ? "" : ";") + NameToNative(TakePart(rest, ";"));
    if (!login.user.empty()) text += ";UID=" + ToUtf8(QuoteForOdbc(login.user));
    if (!login.password.empty()) text += ";PWD=" + ToUtf8(QuoteForOdbc(login.password));
    return text;
  }

  void Connect(const std::string& text, const Login& login) {
    odbc_.SQLAllocHandle(SQL_HANDLE_DBC, environment_, &connection_);
    if (login.readsOnly)
      odbc_.SQLSetConnectAttrW(connection_, SQL_ATTR_ACCESS_MODE,
                               reinterpret_cast<SQLPOINTER>(uintptr_t{SQL_MODE_READ_ONLY}),
                               SQL_IS_UINTEGER);
    std::string given = text;
    const SQLRETURN done =
        odbc_.SQLDriverConnect(connection_, nullptr, reinterpret_cast<SQLCHAR*>(given.data()),
                               SQL_NTS, nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT);
    if (!SQL_SUCCEEDED(done)) {
      Failure failure = FailureOf(SQL_HANDLE_DBC, connection_);
      if (failure.state == "IM002" || failure.text.find("open lib") != std::string::npos)
        failure.text += ". " + DriversThere();
      throw failure;
    }
    isConnected_ = true;
  }

  std::string DriversThere() const {
    std::string names;
    SQLCHAR name[200], attributes[2];
    SQLSMALLINT length = 0, ignored = 0;
    for (SQLUSMALLINT which = SQL_FETCH_FIRST;
         SQL_SUCCEEDED(odbc_.SQLDrivers(environment_, which, name, sizeof name, &length, attributes,
                                        sizeof attributes, &ignored));
         which = SQL_FETCH_NEXT)
      names += (names.empty() ? "" : ", ") + std::string(reinterpret_cast<char*>(name));
    return (names.empty() ? "No driver is installed" : "Installed drivers: " + names) +
           ". The packages libsqliteodbc, odbc-postgresql and odbc-mariadb have some";
  }

  void Disconnect() {
    for (const Prepared& one : prepared_) odbc_.SQLFreeHandle(SQL_HANDLE_STMT, one.handle);
    prepared_.clear();
    if (std::exchange(isConnected_, false)) odbc_.SQLDisconnect(connection_);
    if (connection_) odbc_.SQLFreeHandle(SQL_HANDLE_DBC, std::exchange(connection_, nullptr));
  }

  void Free() {
    Disconnect();
    odbc_.SQLFreeHandle(SQL_HANDLE_ENV, environment_);
  }

  std::string Info(SQLUSMALLINT what) const {
    char text[300] = {};
    odbc_.SQLGetInfo(connection_, what, text, sizeof text, nullptr);
    return text;
  }

  struct Diagnostic {
    std::string state, text;
    SQLINTEGER number = 0;
  };
  Diagnostic DiagnosticOf(SQLSMALLINT type, SQLHANDLE handle) const {
    Diagnostic d;
    SQLWCHAR state[6] = {}, message[512] = {};
    SQLSMALLINT length = 0;
    odbc_.SQLGetDiagRecW(type, handle, 1, state, &d.number, message, std::size(message), &length);
    for (size_t i = 0; i < 5 && state[i]; ++i) d.state += static_cast<char>(state[i]);
    AppendNarrow(d.text, message,
                 std::min<size_t>(static_cast<size_t>(length), std::size(message) - 1));
    return d;
  }

  Failure FailureOf(SQLSMALLINT type, SQLHANDLE handle) {
    const Diagnostic d = DiagnosticOf(type, handle);
    const Database& database = database_ ? *database_ : DatabaseCalled("");
    Failure failure{database.troubleOf(d.state, d.number, d.text), d.state + ": " + d.text,
                    d.state};
    if (watch_.TakeEnded()) failure = {Trouble::kBusy, "HYT00: Timeout expired", "HYT00"};
    SQLUINTEGER isDead = SQL_CD_FALSE;
    if (isConnected_ &&
        SQL_SUCCEEDED(
            odbc_.SQLGetConnectAttr(connection_, SQL_ATTR_CONNECTION_DEAD, &isDead, 0, nullptr)) &&
        isDead == SQL_CD_TRUE) {
      failure.trouble = Trouble::kLost;
      if (!d.state.starts_with("08")) failure.state = "08S01";
    }
    return failure;
  }

  void Close(SQLHSTMT handle) {
    odbc_.SQLFreeStmt(handle, SQL_CLOSE);
    odbc_.SQLFreeStmt(handle, SQL_RESET_PARAMS);
  }

  void Check(SQLHSTMT handle, SQLRETURN done) {
    if (!SQL_SUCCEEDED(done)) throw FailureOf(SQL_HANDLE_STMT, handle);
  }
  void CheckConnection(SQLRETURN done) {
    if (!SQL_SUCCEEDED(done)) throw FailureOf(SQL_HANDLE_DBC, connection_);
  }

  // --- Statements

  // Texts of single bytes mean something else to each driver. Where they are UTF-8 in both directions they are
  // used, as several times as fast as wide ones.
  bool SpeaksUtf8() {
    constexpr std::string_view kText = "\xE2\x82\xAC\xC5\x81";
    const WideText wanted{0x20AC, 0x0141};
    SQLHSTMT handle = nullptr;
    try {
      handle = Prepare("SELECT ?,?");
      const Watch::Running running(watch_, handle);
      SQLLEN size = kText.size(), wideSize = 0, narrowSize = 0;
      for (SQLUSMALLINT i = 1; i <= 2; ++i)
        Check(handle, odbc_.SQLBindParameter(handle, i, SQL_PARAM_INPUT, SQL_C_CHAR, SQL_WVARCHAR,
                                             kText.size(), 0, const_cast<char*>(kText.data()), size,
                                             &size));
      Check(handle, odbc_.SQLExecute(handle));
      Check(handle, odbc_.SQLFetch(handle));
      std::array<SQLWCHAR, 20> wide;
      std::array<char, 20> narrow;
      Check(handle, odbc_.SQLGetData(handle, 1, SQL_C_WCHAR, wide.data(), sizeof wide, &wideSize));
      Check(handle,
            odbc_.SQLGetData(handle, 2, SQL_C_CHAR, narrow.data(), sizeof narrow, &narrowSize));
      odbc_.SQLFreeHandle(SQL_HANDLE_STMT, std::exchange(handle, nullptr));
      return wideSize == static_cast<SQLLEN>(wanted.size() * sizeof(SQLWCHAR)) &&
             std::equal(wanted.begin(), wanted.end(), wide.begin()) &&
             narrowSize == static_cast<SQLLEN>(kText.size()) &&
             std::equal(kText.begin(), kText.end(), narrow.begin());
    } catch (const Failure&) {  // not everyone knows such a SELECT
      if (handle) odbc_.SQLFreeHandle(SQL_HANDLE_STMT, handle);
      return false;
    }
  }
  SQLSMALLINT FormOf(Type type) const {
    return type == Type::kText && !isUtf8_ ? SQL_C_WCHAR
           : type == Type::kBytes          ? SQL_C_BINARY
                                           : SQL_C_CHAR;
  }

  SQLHSTMT NewHandle() {
    SQLHSTMT handle = nullptr;
    CheckConnection(odbc_.SQLAllocHandle(SQL_HANDLE_STMT, connection_, &handle));
    return handle;
  }

  SQLHSTMT Prepare(const std::string& text) {
    SQLHSTMT handle = NewHandle();
    WideText wide = ToWide(text);
    const SQLRETURN done = odbc_.SQLPrepareW(handle, wide.data(), LengthOf(wide));
    if (SQL_SUCCEEDED(done)) return handle;
    const Failure failure = FailureOf(SQL_HANDLE_STMT, handle);
    odbc_.SQLFreeHandle(SQL_HANDLE_STMT, handle);
    throw failure;
  }

  // The one used last stands in front.
  Prepared& Find(const std::string& text) {
    for (auto at = prepared_.begin(); at != prepared_.end(); ++at) {
      if (at->text != text) continue;
      prepared_.splice(prepared_.begin(), prepared_, at);
      return *at;
    }
    prepared_.push_front(
        {.text = text, .handle = Prepare(text), .comesInBlocks = database_->givesBlocks});
    if (prepared_.size() > kMostPrepared) Forget(prepared_.back());
    return prepared_.front();
  }

  void Forget(const Prepared& prepared) {
    odbc_.SQLFreeHandle(SQL_HANDLE_STMT, prepared.handle);
    prepared_.remove_if([&prepared](const Prepared& one) { return &one == &prepared; });
  }

  // The first columns of the answer, if any, are described; its rows are still to be fetched.
  void Execute(Prepared& prepared, const Statement& statement, Rows& rows, SQLUSMALLINT bound = 0) {
    const SQLHSTMT handle = prepared.handle;
    const Watch::Running running(watch_, handle);
    rows.Clear();
    const auto& values = statement.Values();
    std::vector<WideText> wide(values.size());
    std::vector<std::string> utf8(values.size());
    std::vector<SQLLEN> lengths(values.size());
    for (size_t i = 0; i < values.size(); ++i) {
      const Statement::Placed& placed = values[i];
      const std::string none;
      const std::string& value = placed.value ? *placed.value : none;
      std::string_view sent = value;
      SQLSMALLINT from = SQL_C_CHAR, to = SQL_VARCHAR;
      if (placed.kind == ValueKind::kBytes) {
        from = SQL_C_BINARY;
        to = SQL_VARBINARY;
      } else if (placed.kind == ValueKind::kText && isUtf8_) {
        sent = utf8[i] = Utf8Of(value);
        to = SQL_WVARCHAR;
      } else if (placed.kind == ValueKind::kText) {
        wide[i] = WideOf(value);
        sent = {reinterpret_cast<const char*>(wide[i].data()), wide[i].size() * sizeof(SQLWCHAR)};
        from = SQL_C_WCHAR;
        to = SQL_WVARCHAR;
      }
      lengths[i] = placed.value ? static_cast<SQLLEN>(sent.size()) : SQL_NULL_DATA;
      Check(handle, odbc_.SQLBindParameter(
                        handle, static_cast<SQLUSMALLINT>(bound + i + 1), SQL_PARAM_INPUT, from, to,
                        std::max<SQLULEN>(value.size(), 1), 0, const_cast<char*>(sent.data()),
                        static_cast<SQLLEN>(sent.size()), &lengths[i]));
    }
    const SQLRETURN done = odbc_.SQLExecute(handle);
    SQLLEN changed = 0;
    if (done != SQL_NO_DATA) {
      Check(handle, done);
      if (done == SQL_SUCCESS_WITH_INFO) rows.notice = DiagnosticOf(SQL_HANDLE_STMT, handle).text;
      odbc_.SQLRowCount(handle, &changed);
    }
    rows.changed = changed;
    Describe(prepared, rows);
  }

  void Describe(Prepared& prepared, Rows& rows) {
    SQLSMALLINT count = 0;
    do {
      odbc_.SQLNumResultCols(prepared.handle, &count);
    } while (count == 0 && SQL_SUCCEEDED(odbc_.SQLMoreResults(prepared.handle)));
    if (count == 0) return;
    if (!prepared.columns || prepared.columns->size() != static_cast<size_t>(count)) {
      auto columns = std::make_shared<Rows::ColumnList>();
      for (SQLSMALLINT i = 1; i <= count; ++i) columns->push_back(Column(prepared.handle, i));
      prepared.columns = std::move(columns);
      Bind(prepared);
    }
    rows.SetColumns(prepared.columns);
  }

  void Bind(Prepared& prepared) {
    constexpr size_t kBlock = 80;  // cells
    const SQLHSTMT handle = prepared.handle;
    const size_t columns = prepared.columns->size();
    const size_t rows = prepared.comesInBlocks ? std::max<size_t>(kBlock / columns, 1) : 1;
    odbc_.SQLFreeStmt(handle, SQL_UNBIND);
    prepared.bound = std::vector<BoundColumn>(columns);
    prepared.cells = std::vector<BoundCell>(rows * columns);
    if (prepared.comesInBlocks) {
      const auto set = [&](SQLINTEGER attribute, size_t value) {
        odbc_.SQLSetStmtAttrW(handle, attribute, reinterpret_cast<SQLPOINTER>(value), 0);
      };
      set(SQL_ATTR_ROW_ARRAY_SIZE, rows);
      set(SQL_ATTR_ROW_BIND_TYPE, columns * sizeof(BoundCell));
      odbc_.SQLSetStmtAttrW(handle, SQL_ATTR_ROWS_FETCHED_PTR, &prepared.fetched, 0);
    }
    for (size_t i = 0; i < columns; ++i) {
      const ColumnFacts& column = (*prepared.columns)[i];
      BoundColumn& bound = prepared.bound[i];
      BoundCell& cell = prepared.cells[i];
      if (column.type == Type::kBytes || column.size < 1 || column.size > int64_t{BoundCell::kMost})
        continue;
      bound.form = database_->hasExactIntegers && IsInteger(column.exactType) ? SQL_C_SBIGINT
                                                                              : FormOf(column.type);
      bound.isUtf8 = column.type == Type::kText && isUtf8_;
      bound.isBound =
          SQL_SUCCEEDED(odbc_.SQLBindCol(handle, static_cast<SQLUSMALLINT>(i + 1), bound.form,
                                         cell.text.data(), sizeof cell.text, &cell.length));
    }
  }

  ColumnFacts Column(SQLHSTMT handle, SQLSMALLINT number) {
    SQLWCHAR name[129] = {};
    SQLSMALLINT length = 0, type = 0, decimals = 0, takesNull = 0;
    SQLULEN size = 0;
    Check(handle,
          odbc_.SQLDescribeColW(handle, static_cast<SQLUSMALLINT>(number), name, std::size(name),
                                &length, &type, &size, &decimals, &takesNull));
    ColumnFacts facts;
    // The length may be that of a narrow name, which has more bytes than letters.
    AppendNarrow(facts.name, name, std::find(name, std::end(name) - 1, 0) - name);
    facts.type = TypeOf(type);
    facts.size = static_cast<int64_t>(std::min<SQLULEN>(size, INT32_MAX));
    // Drivers have a size for those without a limit too.
    const bool isLong =
        type == SQL_LONGVARCHAR || type == SQL_WLONGVARCHAR || type == SQL_LONGVARBINARY;
    if (isLong || (facts.type == Type::kText && facts.size == database_->unknownSize))
      facts.size = 0;
    facts.decimals = decimals;
    facts.takesNull = takesNull != SQL_NO_NULLS;
    facts.exactType = type;
    facts.isSingle = type == SQL_REAL;
    return facts;
  }

  // False when these were the last rows.
  bool Fetch(Prepared& prepared, Rows& rows, size_t most) {
    if (rows.Columns().empty()) return false;
    const Watch::Running running(watch_, prepared.handle);
    for (size_t done = 0; done < most; done += prepared.fetched) {
      const SQLRETURN fetched = odbc_.SQLFetch(prepared.handle);
      if (fetched == SQL_NO_DATA) return false;
      Check(prepared.handle, fetched);
      const BoundCell* cell = prepared.cells.data();
      for (SQLULEN row = 1; row <= prepared.fetched; ++row)
        for (size_t i = 0; i < prepared.bound.size(); ++i, ++cell) {
          if (TakeBound(prepared.bound[i], *cell, rows)) continue;
          if (prepared.comesInBlocks)
            odbc_.SQLSetPos(prepared.handle, row, SQL_POSITION, SQL_LOCK_NO_CHANGE);
          Take(prepared.handle, i, rows);
        }
    }
    return true;
  }

  // False when the value is longer than its place, or has none.
  static bool TakeBound(const BoundColumn& column, const BoundCell& cell, Rows& rows) {
    const size_t unit = column.form == SQL_C_WCHAR ? sizeof(SQLWCHAR) : 1;
    if (!column.isBound || cell.length > static_cast<SQLLEN>(sizeof cell.text - unit) ||
        cell.length == SQL_NO_TOTAL)
      return false;
    if (cell.length == SQL_NULL_DATA) {
      rows.AddCell(std::nullopt);
      return true;
    }
    if (column.form == SQL_C_SBIGINT) {
      int64_t number = 0;
      std::memcpy(&number, cell.text.data(), sizeof number);
      std::array<char, 24> digits;
      const char* end = std::to_chars(digits.begin(), digits.end(), number).ptr;
      rows.AddCell(std::string_view(digits.begin(), end));
      return true;
    }
    const size_t size = static_cast<size_t>(cell.length);
    if (column.form == SQL_C_WCHAR) {
      AddWide(rows, cell.text.data(), size / unit);
    } else {
      const std::string_view text(reinterpret_cast<const char*>(cell.text.data()), size);
      column.isUtf8 ? rows.AddUtf8(text) : rows.AddCell(text);
    }
    return true;
  }

  static void AddWide(Rows& rows, const SQLWCHAR* wide, size_t count) {
    const size_t begin = rows.Bytes().size();
    const bool isLossy = AppendNarrow(rows.Bytes(), wide, count);
    rows.EndCell(begin, false, isLossy);
    if (isLossy) rows.Bytes() += WideToUtf8(wide, count);
  }

  // Numbers and dates come as single bytes, which takes half the time.
  void Take(SQLHSTMT handle, size_t column, Rows& rows) {
    const Type type = rows.Columns()[column].type;
    const SQLSMALLINT as = FormOf(type);
    const size_t unit = as == SQL_C_WCHAR ? sizeof(SQLWCHAR) : 1;
    std::array<SQLWCHAR, 2048> buffer;
    const size_t room = sizeof buffer - (as == SQL_C_BINARY ? 0 : unit);  // for the zero behind it
    const size_t begin = rows.Bytes().size();
    std::string utf8;
    WideText wide;
    const bool isUtf8 = type == Type::kText && isUtf8_;
    for (;;) {
      SQLLEN length = 0;
      const SQLRETURN done = odbc_.SQLGetData(handle, static_cast<SQLUSMALLINT>(column + 1), as,
                                              buffer.data(), sizeof buffer, &length);
      if (done == SQL_NO_DATA) break;
      Check(handle, done);
      if (length == SQL_NULL_DATA) return rows.EndCell(begin, true, false);
      const bool isWhole = length != SQL_NO_TOTAL && static_cast<size_t>(length) <= room;
      const size_t size = isWhole ? static_cast<size_t>(length) : room;
      if (as == SQL_C_WCHAR)
        wide.append(buffer.data(), size / unit);
      else
        (isUtf8 ? utf8 : rows.Bytes()).append(reinterpret_cast<const char*>(buffer.data()), size);
      if (isWhole) break;
    }
    if (as == SQL_C_WCHAR)
      AddWide(rows, wide.data(), wide.size());
    else
      isUtf8 ? rows.AddUtf8(utf8) : rows.EndCell(begin, false, false);
  }

  static const Calls& TheCalls() {
    static const Calls& calls = *new Calls;  // a connection may be left alone at the end
    return calls;
  }

  const Calls& odbc_ = TheCalls();
  SQLHENV environment_ = nullptr;
  SQLHDBC connection_ = nullptr;
  bool isConnected_ = false;
  bool isUtf8_ = false;  // texts of single bytes are
  const Database* database_ = nullptr;
  std::list<Prepared> prepared_;
  Watch watch_{[this](void* statement) { odbc_.SQLCancel(statement); }};
};

}  // namespace

std::string QuoteForOdbc(const std::string& value) {
  if (value.find_first_of(";{}=") == value.npos) return value;
  std::string quoted = "{";
  for (char c : value) quoted.append(c == '}' ? 2 : 1, c);
  return quoted + '}';
}

std::unique_ptr<OdbcClient> ConnectOdbc(const Login& login) {
  return std::make_unique<Connection>(login);
}

}  // namespace vlt::sql
