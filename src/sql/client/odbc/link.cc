/*
 * Makes an ODBC connection, keeps its handles and turns error codes into Failures. The constructor
 * connects, asks the database for its name, connects again if that kind of database needs more
 * settings, tests whether single-byte strings are UTF-8, and then applies the catalog, the
 * isolation level and the time limit. Failures of calls are read from the handle by FailureOf,
 * which classifies them by the kind of database once that is known. Prepare and NewStatement hand
 * out statement handles that the caller has to free.
 */
#include "sql/client/odbc/link.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/encoding.h"
#include "base/text.h"
#include "platform/folder.h"
#include "platform/followed_links.h"
#include "platform/ini_file.h"
#include "platform/path.h"
#include "platform/process.h"
#include "sql/client/odbc/wide_text.h"

namespace vlt::sql::odbc {
namespace {

// The connection string, in UTF-8. Of wide characters, the driver manager would pass on only the lower bytes, and the
// name of a file may have any.
std::string ConnectionText(const Login& login) {
  // The driver manager regards an empty name as any source.
  const std::string source = login.source.empty() ? "DEFAULT" : login.source;
  // A whole connection string takes precedence over the name of a source.
  const std::string given =
      login.connection.empty() ? "DSN=" + QuoteForOdbc(source) : login.connection;
  std::string text;
  for (std::string_view rest = given; !rest.empty();)
    text += (text.empty() ? "" : ";") + NameToNative(TakePart(rest, ";"));
  // User and password are appended, so if the connection string has its own UID or PWD, that one
  // counts.
  if (!login.user.empty()) text += ";UID=" + ToUtf8(QuoteForOdbc(login.user));
  if (!login.password.empty()) text += ";PWD=" + ToUtf8(QuoteForOdbc(login.password));
  if (login.mustExist) text += ";NoCreat=1";  // other drivers ignore it
  return text;
}

// Returns a setting of a connection string; empty if it isn't there.
std::string GivenIn(std::string_view connection, const std::string& name) {
  // The first match counts, blanks before a name are skipped, and its case is ignored: from
  // "Driver=x; database=/a.db", the setting Database is "/a.db".
  while (!connection.empty())
    if (const std::string_view part = TrimLeft(TakePart(connection, ";"));
        BeginsIgnoringCase(part, name + "="))
      return std::string(part.substr(name.size() + 1));
  return {};
}

// Returns a setting of the connection string or else of the data source.
std::string SettingOf(const Login& login, const std::string& name) {
  if (std::string given = GivenIn(login.connection, name); !given.empty()) return given;
  const std::string source = login.source.empty() ? GivenIn(login.connection, "DSN") : login.source;
  // The file of the user comes before the one of the system, whose value serves only as the
  // fallback.
  const IniFile own(
      EnvironmentValue("ODBCINI").value_or(EnvironmentValue("HOME").value_or("") + "/.odbc.ini"));
  return own.Text(source, name, IniFile("/etc/odbc.ini").Text(source, name));
}

std::string DatabaseFile(const Login& login) {
  return SettingOf(login, "Database");
}

// The driver of SQLite opens the file itself, and follows any link.
void CheckLinks(const Login& login) {
  // The setting may be a name such as SQLite3 or the path of a library, so the word is searched
  // for anywhere and in lower case. With other drivers, Database isn't the name of a file.
  const std::string driver = MapBytes(SettingOf(login, "Driver"), kLowerCase);
  const std::string file = DatabaseFile(login);
  if (driver.find("sqlite") != driver.npos && !file.empty()) RequireWritableByLinks(file);
}

}  // namespace

Link::Link(const Login& login) {
  // Has to happen before Connect, in which the driver opens the file.
  CheckLinks(login);
  if (!SQL_SUCCEEDED(odbc.SQLAllocHandle(SQL_HANDLE_ENV, nullptr, &environment_)))
    throw Failure{FailureKind::kOther, "No ODBC environment"};
  // The driver manager wants to know the version before it allocates a connection.
  odbc.SQLSetEnvAttr(environment_, SQL_ATTR_ODBC_VERSION,
                     reinterpret_cast<SQLPOINTER>(uintptr_t{SQL_OV_ODBC3}), 0);
  try {
    const std::string text = ConnectionText(login);
    Connect(text, login);
    // From here on, Prepare and FailureOf adapt to this kind of database.
    database_ = &DatabaseCalled(Info(SQL_DBMS_NAME));
    // If a setting occurs twice, the first one counts, so the user's settings come first.
    if (!database_->connectWith.empty()) {
      // Which settings it needs is only known after a first connection, so that one is given up
      // for another.
      Disconnect();
      Connect(text + ';' + std::string(database_->connectWith), login);
    }
    isUtf8_ = SpeaksUtf8();
    // The driver uses UTF-8, then. The server may still use another encoding, whatever its driver has requested.
    if (isUtf8_ && !database_->speakUtf8.empty()) {
      const SQLHSTMT handle = Prepare(std::string(database_->speakUtf8));
      odbc.SQLExecute(handle);
      odbc.SQLFreeHandle(SQL_HANDLE_STMT, handle);
    }
    if (!login.catalog.empty()) SetCatalog(login.catalog);
    // If neither the login nor the database gives a level, the driver's own remains.
    if (const int level = login.isolation ? login.isolation : database_->isolation)
      Set(SQL_ATTR_TXN_ISOLATION, static_cast<uintptr_t>(level));
    // Comes last, so the test for UTF-8 above runs without this limit.
    SetTimeLimit(login.timeLimit);
  } catch (...) {
    // The destructor doesn't run if the constructor throws, so the handles are freed here.
    Free();
    throw;
  }
}

void Link::Connect(const std::string& text, const Login& login) {
  odbc.SQLAllocHandle(SQL_HANDLE_DBC, environment_, &connection_);
  // Set before connecting, so that the driver knows it when it opens the database.
  if (login.readsOnly)
    odbc.SQLSetConnectAttrW(connection_, SQL_ATTR_ACCESS_MODE,
                            reinterpret_cast<SQLPOINTER>(uintptr_t{SQL_MODE_READ_ONLY}),
                            SQL_IS_UINTEGER);
  // ODBC takes a pointer to characters that aren't const, hence the copy.
  std::string given = text;
  const SQLRETURN done =
      odbc.SQLDriverConnect(connection_, nullptr, reinterpret_cast<SQLCHAR*>(given.data()), SQL_NTS,
                            nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT);
  if (!SQL_SUCCEEDED(done)) {
    // IM002 means that neither the source nor a default driver was found, and "open lib" that the
    // driver's library could not be loaded. In both cases a list of the installed drivers helps
    // the user.
    Failure failure = FailureOf(SQL_HANDLE_DBC, connection_);
    if (failure.state == "IM002" || failure.text.find("open lib") != std::string::npos)
      failure.text += ". " + InstalledDrivers();
    // The driver's message doesn't name the file, so it is added, and a missing file gets a kind
    // of its own.
    if (failure.text.find("[SQLite]") != std::string::npos) {
      const std::string file = DatabaseFile(login);
      if (!FindFile(file)) failure.kind = FailureKind::kNoFile;
      failure.text += ": " + file;
    }
    throw failure;
  }
  // Only now may Disconnect call SQLDisconnect. After a failure it just frees the handle.
  isConnected_ = true;
}

std::string Link::InstalledDrivers() const {
  std::string names;
  // Nobody reads the attributes. That they are cut off counts as a success with information, so
  // the loop goes on.
  SQLCHAR name[200], attributes[2];
  SQLSMALLINT length = 0, ignored = 0;
  for (SQLUSMALLINT which = SQL_FETCH_FIRST;
       SQL_SUCCEEDED(odbc.SQLDrivers(environment_, which, name, sizeof name, &length, attributes,
                                     sizeof attributes, &ignored));
       which = SQL_FETCH_NEXT)
    names += (names.empty() ? "" : ", ") + std::string(reinterpret_cast<char*>(name));
  return (names.empty() ? "No driver is installed" : "Installed drivers: " + names) +
         ". The packages libsqliteodbc, odbc-postgresql and odbc-mariadb contain drivers";
}

void Link::Disconnect() {
  // Both members are reset, so a second call does nothing. The constructor relies on that if the
  // second connection fails after the first was closed.
  if (std::exchange(isConnected_, false)) odbc.SQLDisconnect(connection_);
  if (connection_) odbc.SQLFreeHandle(SQL_HANDLE_DBC, std::exchange(connection_, nullptr));
}

void Link::Free() {
  Disconnect();
  odbc.SQLFreeHandle(SQL_HANDLE_ENV, environment_);
}

std::string Link::Info(SQLUSMALLINT what) const {
  // Filled with zeros, so a failed request gives an empty string.
  char text[300] = {};
  odbc.SQLGetInfo(connection_, what, text, sizeof text, nullptr);
  return text;
}

Link::Diagnostic Link::DiagnosticOf(SQLSMALLINT type, SQLHANDLE handle) const {
  Diagnostic d;
  // Only the first record is read. Without one, everything stays empty. The length reported is
  // that of the whole message: of 600 characters, the 511 that fit are used.
  SQLWCHAR state[6] = {}, message[512] = {};
  SQLSMALLINT length = 0;
  odbc.SQLGetDiagRecW(type, handle, 1, state, &d.number, message, std::size(message), &length);
  for (size_t i = 0; i < 5 && state[i]; ++i) d.state += static_cast<char>(state[i]);
  AppendNarrow(d.text, message,
               std::min<size_t>(static_cast<size_t>(length), std::size(message) - 1));
  return d;
}

Failure Link::FailureOf(SQLSMALLINT type, SQLHANDLE handle) {
  const Diagnostic d = DiagnosticOf(type, handle);
  // While the first connection is being made, the database isn't known yet.
  const Database& database = database_ ? *database_ : DatabaseCalled("");
  Failure failure{database.troubleOf(d.state, d.number, d.text), d.state + ": " + d.text, d.state};
  // A statement that the watch ended is reported as a timeout, whatever the driver says about it.
  if (watch_.TakeEnded()) failure = {FailureKind::kBusy, "HYT00: Timeout expired", "HYT00"};
  // Checked last, so a lost connection prevails over the kinds above. States that begin with 08
  // already speak of the connection; any other is replaced by 08S01, while the text stays.
  SQLUINTEGER isDead = SQL_CD_FALSE;
  if (isConnected_ &&
      SQL_SUCCEEDED(
          odbc.SQLGetConnectAttr(connection_, SQL_ATTR_CONNECTION_DEAD, &isDead, 0, nullptr)) &&
      isDead == SQL_CD_TRUE) {
    failure.kind = FailureKind::kLost;
    if (!d.state.starts_with("08")) failure.state = "08S01";
  }
  return failure;
}

// --- Attributes

void Link::Set(int attribute, uintptr_t value) {
  // The number itself travels in the pointer, which is why its type is given instead of a length.
  CheckConnection(odbc.SQLSetConnectAttrW(connection_, attribute,
                                          reinterpret_cast<SQLPOINTER>(value), SQL_IS_UINTEGER));
}
void Link::SetCatalog(const std::string& name) {
  WideText wide = ToWide(name);
  // This length is in bytes, unlike that for SQLPrepareW, which is in characters.
  CheckConnection(odbc.SQLSetConnectAttrW(connection_, SQL_ATTR_CURRENT_CATALOG, wide.data(),
                                          static_cast<SQLINTEGER>(wide.size() * sizeof(SQLWCHAR))));
}

void Link::End(SQLSMALLINT how) {
  CheckConnection(odbc.SQLEndTran(SQL_HANDLE_DBC, connection_, how));
}

// --- Statements

SQLHSTMT Link::NewStatement() {
  SQLHSTMT handle = nullptr;
  CheckConnection(odbc.SQLAllocHandle(SQL_HANDLE_STMT, connection_, &handle));
  return handle;
}

SQLHSTMT Link::Prepare(const std::string& text) {
  SQLHSTMT handle = NewStatement();
  WideText wide = ToWide(text);
  SQLRETURN done = odbc.SQLPrepareW(handle, wide.data(), LengthOf(wide));
  // The driver of SQLite regards "WITH ... INSERT" as a SELECT, which runs when its first row is requested: never. A
  // character that only the database regards as a blank prevents that.
  SQLSMALLINT columns = 1;
  // "WITH ... DELETE" has no columns in its answer and is prepared a second time, while "WITH ...
  // SELECT" has some and stays as it is.
  if (SQL_SUCCEEDED(done) && database_ && database_->isFile &&
      BeginsIgnoringCase(TrimLeft(text), "WITH") &&
      SQL_SUCCEEDED(odbc.SQLNumResultCols(handle, &columns)) && columns == 0) {
    constexpr SQLWCHAR kByteOrderMark = 0xFEFF;
    wide.insert(wide.begin(), kByteOrderMark);
    done = odbc.SQLPrepareW(handle, wide.data(), LengthOf(wide));
  }
  if (SQL_SUCCEEDED(done)) return handle;
  // The message belongs to the handle, so it must be read before that is freed.
  const Failure failure = FailureOf(SQL_HANDLE_STMT, handle);
  odbc.SQLFreeHandle(SQL_HANDLE_STMT, handle);
  throw failure;
}

// Strings of single bytes mean something else to each driver. If they are UTF-8 in both directions, they are used,
// since they are several times as fast as wide ones.
bool Link::SpeaksUtf8() {
  // Five bytes in UTF-8, which stand for the two characters in the next line.
  constexpr std::string_view kText = "\xE2\x82\xAC\xC5\x81";
  const WideText wanted{0x20AC, 0x0141};
  SQLHSTMT handle = nullptr;
  try {
    handle = Prepare("SELECT ?,?");
    const Watch::Running running = Watched(handle);
    // The driver reads the size only when the statement is executed, so it can't be a temporary
    // value.
    SQLLEN size = kText.size(), wideSize = 0, narrowSize = 0;
    for (SQLUSMALLINT i = 1; i <= 2; ++i)
      Check(handle,
            odbc.SQLBindParameter(handle, i, SQL_PARAM_INPUT, SQL_C_CHAR, SQL_WVARCHAR,
                                  kText.size(), 0, const_cast<char*>(kText.data()), size, &size));
    Check(handle, odbc.SQLExecute(handle));
    Check(handle, odbc.SQLFetch(handle));
    std::array<SQLWCHAR, 20> wide;
    std::array<char, 20> narrow;
    // The same bytes were sent twice. The first value, read as wide characters, shows whether the
    // driver understood them as UTF-8; the second, read as bytes, shows whether it also returns
    // UTF-8.
    Check(handle, odbc.SQLGetData(handle, 1, SQL_C_WCHAR, wide.data(), sizeof wide, &wideSize));
    Check(handle,
          odbc.SQLGetData(handle, 2, SQL_C_CHAR, narrow.data(), sizeof narrow, &narrowSize));
    odbc.SQLFreeHandle(SQL_HANDLE_STMT, std::exchange(handle, nullptr));
    // The sizes are compared too: a value with anything after the expected characters doesn't
    // pass.
    return wideSize == static_cast<SQLLEN>(wanted.size() * sizeof(SQLWCHAR)) &&
           std::equal(wanted.begin(), wanted.end(), wide.begin()) &&
           narrowSize == static_cast<SQLLEN>(kText.size()) &&
           std::equal(kText.begin(), kText.end(), narrow.begin());
  } catch (const Failure&) {  // not every database knows such a SELECT
    // Null if Prepare itself failed, which has then freed its handle.
    if (handle) odbc.SQLFreeHandle(SQL_HANDLE_STMT, handle);
    return false;
  }
}

}  // namespace vlt::sql::odbc
