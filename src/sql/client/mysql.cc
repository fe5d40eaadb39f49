/*
 * Talks to MariaDB and MySQL servers through the client library, as a Client whose Run sends a
 * statement and fills Rows. A statement without values goes out as text; one with values is
 * prepared, kept in a short list, and executed again when the same text comes back. Both ways
 * describe columns and add cells with the same helpers, and report errors through Fail, which
 * needs `database_` and so works only once the connection is open. While a statement runs,
 * `watch_` may call Cancel on another thread, which opens a second connection to stop it.
 */
#include "sql/client/mysql.h"

#include <mariadb/errmsg.h>
#include <mariadb/mysql.h>
#include <mariadb/mysql/plugin_auth.h>

#include <array>
#include <atomic>
#include <cstdlib>
#include <list>

#include "base/encoding.h"
#include "base/text.h"
#include "platform/ini_file.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/socket.h"
#include "sql/client/client_library.h"
#include "sql/client/databases.h"
#include "sql/client/watch.h"

namespace vlt::sql {
namespace {

struct Calls : ClientLibrary {
  Calls()
      : ClientLibrary("libmariadb.so.3",
                      "Unable to load/locate MySQL library: install the package libmariadb3") {}

  VLT_CALL(mysql_init);
  VLT_CALL(mysql_options);
  VLT_CALL(mysql_real_connect);
  VLT_CALL(mysql_close);
  VLT_CALL(mysql_get_ssl_cipher);
  VLT_CALL(mysql_client_find_plugin);
  VLT_CALL(mysql_errno);
  VLT_CALL(mysql_error);
  VLT_CALL(mysql_sqlstate);
  VLT_CALL(mysql_real_query);
  VLT_CALL(mysql_use_result);
  VLT_CALL(mysql_fetch_row);
  VLT_CALL(mysql_fetch_lengths);
  VLT_CALL(mysql_num_fields);
  VLT_CALL(mysql_fetch_fields);
  VLT_CALL(mysql_free_result);
  VLT_CALL(mysql_affected_rows);
  VLT_CALL(mysql_field_count);
  VLT_CALL(mysql_thread_id);
  VLT_CALL(mysql_get_socket);
  VLT_CALL(mysql_next_result);
  VLT_CALL(mysql_get_server_info);
  VLT_CALL(mysql_stmt_init);
  VLT_CALL(mysql_stmt_prepare);
  VLT_CALL(mysql_stmt_param_count);
  VLT_CALL(mysql_stmt_field_count);
  VLT_CALL(mysql_stmt_bind_param);
  VLT_CALL(mysql_stmt_execute);
  VLT_CALL(mysql_stmt_bind_result);
  VLT_CALL(mysql_stmt_fetch);
  VLT_CALL(mysql_stmt_fetch_column);
  VLT_CALL(mysql_stmt_result_metadata);
  VLT_CALL(mysql_stmt_errno);
  VLT_CALL(mysql_stmt_error);
  VLT_CALL(mysql_stmt_sqlstate);
  VLT_CALL(mysql_stmt_close);
  VLT_CALL(mysql_stmt_free_result);
  VLT_CALL(mysql_stmt_affected_rows);
};

const Calls& TheCalls() {
  // A connection that nobody waits for may still use them at the end.
  static const Calls& calls = *new Calls;
  return calls;
}

// The server says how it wants the password. Two methods reveal it to anybody who listens, or who takes the place of a
// server that doesn't use them: in clear, and as the answer to a question. They are allowed only over TLS, and through
// a socket of this machine.
class OpenAnswers {
 public:
  // The static makes this happen once in the process, even if several threads connect together. It
  // has to come before mysql_real_connect, or a connection would answer with the library's own
  // functions. The handle only serves to look up the plugins.
  static void Guard(const Calls& my) {
    static const bool isDone = [&my] {
      MYSQL* server = my.mysql_init(nullptr);
      Wrap<0>(my, server, "mysql_clear_password");
      Wrap<1>(my, server, "dialog");
      my.mysql_close(server);
      return true;
    }();
    static_cast<void>(isDone);
  }
  // Returns true if the last connection of this thread has failed for that reason.
  static bool TakeRefused() { return std::exchange(isRefused, false); }

 private:
  using Answer = int (*)(MYSQL_PLUGIN_VIO* line, MYSQL* server);
  // Has to match the start of the library's own description: the cast in Wrap finds `answer` only
  // if it follows the header directly.
  struct Plugin {
    MYSQL_CLIENT_PLUGIN_HEADER
    Answer answer;
  };

  // The library keeps one description of each plugin, through which it calls the plugin.
  template <int kWay>
  static void Wrap(const Calls& my, MYSQL* server, const char* name) {
    constexpr int kAuthentication = 2;
    auto* plugin =
        reinterpret_cast<Plugin*>(my.mysql_client_find_plugin(server, name, kAuthentication));
    // Takes effect for all connections of the process. The old function is kept, since
    // AnswerSafely calls it when the way is permitted.
    if (plugin) answers[kWay] = std::exchange(plugin->answer, AnswerSafely<kWay>);
  }

  // The library calls this through a plain function pointer, which can't carry the old function
  // along. So each method gets an instance of its own, and kWay selects its entry in `answers`.
  template <int kWay>
  static int AnswerSafely(MYSQL_PLUGIN_VIO* line, MYSQL* server) {
    MYSQL_PLUGIN_VIO_INFO way = {};
    line->info(line, &way);
    // Set at each answer, so a permitted one clears what a refused one has left. CR_ERROR makes
    // mysql_real_connect fail, and Open then asks TakeRefused for the reason.
    isRefused = way.protocol != MYSQL_PLUGIN_VIO_INFO::MYSQL_VIO_SOCKET &&
                !TheCalls().mysql_get_ssl_cipher(server);
    return isRefused ? CR_ERROR : answers[kWay](line, server);
  }

  static inline Answer answers[2] = {};
  static inline thread_local bool isRefused = false;
};

using Type = ColumnFacts::Type;
constexpr unsigned kBinary = 63;  // the character set of binary data
// Open asks for utf8mb4, where a character takes up to four bytes, and the server gives the length
// of a field in bytes.
constexpr int64_t kBytesOfCharacter = 4;

Type TypeOf(const MYSQL_FIELD& field) {
  switch (field.type) {
    case MYSQL_TYPE_DECIMAL:
    case MYSQL_TYPE_TINY:
    case MYSQL_TYPE_SHORT:
    case MYSQL_TYPE_LONG:
    case MYSQL_TYPE_FLOAT:
    case MYSQL_TYPE_DOUBLE:
    case MYSQL_TYPE_NULL:
    case MYSQL_TYPE_LONGLONG:
    case MYSQL_TYPE_INT24:
    case MYSQL_TYPE_YEAR:
    case MYSQL_TYPE_NEWDECIMAL:
    case MYSQL_TYPE_BIT:
      return Type::kNumber;
    case MYSQL_TYPE_DATE:
    case MYSQL_TYPE_NEWDATE:
      return Type::kDate;
    case MYSQL_TYPE_TIMESTAMP:
    case MYSQL_TYPE_TIME:
    case MYSQL_TYPE_DATETIME:
      return Type::kTime;
    default:
      // The type alone doesn't tell TEXT from BLOB, or VARCHAR from VARBINARY: the character set
      // does.
      return field.charsetnr == kBinary ? Type::kBytes : Type::kText;
  }
}

std::shared_ptr<const Rows::ColumnList> Describe(const MYSQL_FIELD* fields, unsigned count) {
  auto columns = std::make_shared<Rows::ColumnList>();
  for (const MYSQL_FIELD* field = fields; field != fields + count; ++field) {
    ColumnFacts facts;
    const std::string_view name(field->name, field->name_length);
    facts.isNameLossy = !FromUtf8Exactly(name, facts.name);
    if (facts.isNameLossy) facts.name = FromUtf8(name);
    facts.type = TypeOf(*field);
    facts.size = static_cast<int64_t>(field->length);
    // A VARCHAR(20) comes with length 80, and gets size 20.
    if (facts.type == Type::kText) facts.size /= kBytesOfCharacter;
    facts.decimals = static_cast<int>(field->decimals);
    if (facts.type == Type::kNumber)
      facts.signAndPoint = !(field->flags & UNSIGNED_FLAG) + (facts.decimals > 0);
    if (field->type == MYSQL_TYPE_NEWDECIMAL) {
      // Both drop by one, so their difference remains the number of digits. A signed DECIMAL(10,2)
      // comes with length 12, and 2 for sign and point; it leaves with 11 and 1, and the
      // difference is 10 either way.
      --facts.size;
      --facts.signAndPoint;
    }
    facts.isSingle = field->type == MYSQL_TYPE_FLOAT;
    facts.isBits = field->type == MYSQL_TYPE_BIT;
    facts.takesNull = !(field->flags & NOT_NULL_FLAG);
    columns->push_back(std::move(facts));
  }
  return columns;
}

// Needs the columns in `rows` first, since their facts decide how the value is read. A BIT column
// has the type of a number, but its value comes as raw bytes, hence the test for isBits.
void AddCell(Rows& rows, size_t column, std::string_view value) {
  const ColumnFacts& facts = rows.Columns()[column];
  facts.type == Type::kText ? rows.AddUtf8(value)
  : facts.isBits            ? rows.AddBits(value)
                            : rows.AddCell(value);
}

// A prepared statement, with room for a row of its answer.
struct Prepared {
  static constexpr size_t kRoom = 256;  // longer values are fetched once more
  struct Cell {
    std::array<char, kRoom> text;
    unsigned long length = 0;
    my_bool isNull = 0;
  };
  std::string text;
  MYSQL_STMT* handle = nullptr;
  std::shared_ptr<const Rows::ColumnList> columns;
  std::vector<Cell> cells;
  std::vector<MYSQL_BIND> binds;
};

class Connection : public Client {
 public:
  explicit Connection(const MySqlLogin& login) : login_(login), server_(Open()) {
    const std::string_view version = my_.mysql_get_server_info(server_);
    database_ = &DatabaseCalled(version.find("MariaDB") != version.npos ? "MariaDB" : "MySQL");
  }
  ~Connection() override {
    for (const Prepared& one : prepared_) my_.mysql_stmt_close(one.handle);
    my_.mysql_close(server_);
  }

  const Database& Kind() const override { return *database_; }
  std::string Place() const override { return login_.host + '/' + login_.database; }

  void Run(const Statement& statement, Rows& rows) override {
    // Reset before the watch begins, or wishes to cancel an earlier statement would count towards
    // cutting off this one.
    wishes_ = 0;
    const Watch::Running running(watch_, this);
    rows.Clear();
    if (statement.Values().empty()) return RunText(statement.Text(), rows);
    Prepared& prepared = Find(statement.Text());
    try {
      Execute(prepared, statement, rows);
    } catch (const Failure& failure) {
      // Drops rows that may still be waiting, so that the connection takes the next command. After
      // a failure of kind kOther, the statement also leaves the list, and the next Run prepares it
      // anew; after a timeout, it stays.
      my_.mysql_stmt_free_result(prepared.handle);
      if (failure.kind == FailureKind::kOther) Forget(prepared);
      throw;
    }
  }

  // Returns the column of the answer, counted from 0, that holds the name: Name and Field come
  // first in theirs, while SHOW INDEX has Key_name in 2 and Column_name in 4.
  size_t Catalog(List what, const TableName& table, Rows& rows) override {
    const std::string from = " FROM " + QuoteName(table.name, *database_, true);
    const std::string base = " FROM " + QuoteName(login_.database, *database_, true);
    switch (what) {
      case List::kTables:
        Run(Statement("SHOW TABLE STATUS" + base), rows);
        return 0;
      case List::kColumns:
        Run(Statement("SHOW FULL COLUMNS" + from + base), rows);
        return 0;
      case List::kIndexes:
        Run(Statement("SHOW INDEX" + from + base), rows);
        return 2;
      default:
        Run(Statement("SHOW INDEX" + from + base + " WHERE Key_name='PRIMARY'"), rows);
        return 4;
    }
  }

 private:
  static constexpr size_t kMostPrepared = 24;
  static constexpr const char* kSection = "varlenta";

  // `seconds`: timeout of each answer; 0: none.
  MYSQL* Open(unsigned seconds = 0) const {
    OpenAnswers::Guard(my_);
    MYSQL* server = my_.mysql_init(nullptr);
    my_.mysql_options(server, MYSQL_SET_CHARSET_NAME, "utf8mb4");
    // Some servers ignore that option, and have other defaults for transactions.
    my_.mysql_options(server, MYSQL_INIT_COMMAND, "SET NAMES utf8mb4");
    my_.mysql_options(server, MYSQL_INIT_COMMAND,
                      "SET SESSION TRANSACTION ISOLATION LEVEL REPEATABLE READ");
    if (seconds > 0)
      for (const auto limit :
           {MYSQL_OPT_CONNECT_TIMEOUT, MYSQL_OPT_READ_TIMEOUT, MYSQL_OPT_WRITE_TIMEOUT})
        my_.mysql_options(server, limit, &seconds);
    const std::string& host = login_.host;
    const bool isSocket = host.starts_with('/');
    // "db:3307" gives the name "db" and the port 3307; "db" alone leaves the port 0, which means
    // the default. A host that begins with a slash is the path of a socket, and isn't searched for
    // a colon.
    const size_t colon = isSocket ? host.npos : host.rfind(':');
    const std::string name = isSocket ? "localhost" : host.substr(0, colon);
    const int port = colon == host.npos ? 0 : std::atoi(host.c_str() + colon + 1);
    if (!name.empty() && name != "localhost") Secure(server);
    // Rows that a change finds count, even if it leaves them as they are.
    if (my_.mysql_real_connect(server, name.empty() ? nullptr : name.c_str(), login_.user.c_str(),
                               login_.password.c_str(), login_.database.c_str(),
                               static_cast<unsigned>(port), isSocket ? host.c_str() : nullptr,
                               CLIENT_FOUND_ROWS)) {
      NoticeLossOf(my_.mysql_get_socket(server));
      return server;
    }
    const bool isLost = seconds > 0 && IsOfClient(server);
    // Copied before mysql_close, since the texts belong to the handle. Fail can't be used here:
    // `database_` is still null when the constructor connects, and the error is in `server`, not
    // in server_.
    Failure failure{isLost ? FailureKind::kLost : FailureKind::kOther,
                    FromUtf8(my_.mysql_error(server)), my_.mysql_sqlstate(server)};
    if (OpenAnswers::TakeRefused())
      failure.text = "The password was not sent: the server wants it unencrypted, and has no TLS";
    my_.mysql_close(server);
    throw failure;
  }

  // Uses TLS if the server offers it, whoever has signed its certificate, unless the user's settings for this database
  // require more. Other settings there are meant for other programs: some of them would give files away.
  void Secure(MYSQL* server) const try {
    constexpr struct {
      const char* key;
      mysql_option option;
      my_bool usual;
    } kSwitches[] = {{"ssl-enforce", MYSQL_OPT_SSL_ENFORCE, 1},
                     {"ssl-verify-server-cert", MYSQL_OPT_SSL_VERIFY_SERVER_CERT, 0}};
    const IniFile all("/etc/mysql/my.cnf"), own(EnvironmentValue("HOME").value_or("") + "/.my.cnf");
    for (const auto& [key, option, usual] : kSwitches) {
      // A number in the user's file wins over the one in /etc, and that one over `usual`. Anything
      // but 0 turns the switch on.
      const my_bool on = own.Number(kSection, key, all.Number(kSection, key, usual)) != 0;
      my_.mysql_options(server, option, &on);
    }
    const std::string authority = own.Text(kSection, "ssl-ca", all.Text(kSection, "ssl-ca"));
    if (!authority.empty())
      my_.mysql_options(server, MYSQL_OPT_SSL_CA, NameToNative(authority).c_str());
  } catch (const OsError& error) {  // the settings may require more, but can't be read
    my_.mysql_close(server);
    throw Failure{FailureKind::kOther, "my.cnf: " + OsErrorText(error.number), ""};
  }

  // Returns true if the client library reports the error, not the server.
  bool IsOfClient(MYSQL* server) const {
    // The library's own errors have numbers from 2000 on: 2003, no connection to the host, gives 2
    // as CR_MIN_ERROR does, while the server's 1045, access denied, gives 1.
    return my_.mysql_errno(server) / 1000 == CR_MIN_ERROR / 1000;
  }

  // Called on another thread, again and again: the server accepts the request to cancel a statement only on another
  // connection. If it accepts none, or ignores the request, it is regarded as dead, and the connection is cut off.
  void Cancel() {
    constexpr unsigned kPatience = 5;  // seconds
    constexpr int kMostWishes = 100;
    bool isDeaf = ++wishes_ > kMostWishes;
    try {
      MYSQL* other = Open(kPatience);
      const std::string kill = "KILL QUERY " + std::to_string(my_.mysql_thread_id(server_));
      // A server that answers the KILL with an error is still alive, and the next call tries
      // again. An error of the library, such as no answer within 5 seconds, counts as deafness at
      // once; otherwise it takes the 101st wish.
      isDeaf |= my_.mysql_real_query(other, kill.data(), kill.size()) != 0 && IsOfClient(other);
      my_.mysql_close(other);
    } catch (const Failure& failure) {  // if nobody else gets in, the statement runs to its end
      isDeaf |= failure.kind == FailureKind::kLost;
    }
    // Run may be blocked in a call that waits for this socket: cutting it off lets that call
    // return with an error.
    if (isDeaf) CutOff(my_.mysql_get_socket(server_));
  }

  [[noreturn]] void Fail(unsigned number, const char* state, const char* text) {
    // A cancelled statement ends with whatever error the server or the cut connection gives. This
    // is asked first, so that the caller learns of the timeout instead. HYT00 is ODBC's state for
    // it.
    if (watch_.TakeEnded()) throw Failure{FailureKind::kBusy, "Timeout expired", "HYT00"};
    throw Failure{database_->troubleOf(state, static_cast<int>(number), text), FromUtf8(text),
                  state};
  }
  [[noreturn]] void FailServer() {
    Fail(my_.mysql_errno(server_), my_.mysql_sqlstate(server_), my_.mysql_error(server_));
  }
  void Check(const Prepared& prepared, int failed) {
    if (failed)
      Fail(my_.mysql_stmt_errno(prepared.handle), my_.mysql_stmt_sqlstate(prepared.handle),
           my_.mysql_stmt_error(prepared.handle));
  }

  // The first answer with columns counts; a procedure returns others after it.
  void RunText(const std::string& text, Rows& rows) {
    const std::string utf8 = ToUtf8(text);
    if (my_.mysql_real_query(server_, utf8.data(), utf8.size())) FailServer();
    // mysql_next_result returns 0 for another answer, -1 after the last, and more than 0 for an
    // error. With an error the loop goes round once more, and the first line of its body throws.
    // `continue` passes through that call too.
    int next = 0;
    do {
      if (next > 0) FailServer();
      const unsigned columns = my_.mysql_field_count(server_);
      if (columns == 0) {
        rows.changed = static_cast<int64_t>(my_.mysql_affected_rows(server_));
        continue;
      }
      // The rows are read from the connection one by one, not stored first. So even an unwanted
      // answer has to be read to its end before the next command.
      MYSQL_RES* answer = my_.mysql_use_result(server_);
      if (!answer) FailServer();
      const bool isWanted = rows.Columns().empty();
      if (isWanted) rows.SetColumns(Describe(my_.mysql_fetch_fields(answer), columns));
      while (MYSQL_ROW row = my_.mysql_fetch_row(answer)) {
        // Values may contain zero bytes, so these lengths tell where they end. They hold for the
        // current row only.
        const unsigned long* lengths = my_.mysql_fetch_lengths(answer);
        for (unsigned i = 0; i < columns && isWanted; ++i)
          row[i] ? AddCell(rows, i, {row[i], lengths[i]}) : rows.AddCell(std::nullopt);
      }
      // A null row means the end or an error, and mysql_errno tells which. The answer is freed
      // before that question, so that it isn't left behind when FailServer throws.
      my_.mysql_free_result(answer);
      if (my_.mysql_errno(server_)) FailServer();
    } while ((next = my_.mysql_next_result(server_)) >= 0);
  }

  // The library walks through our lists as far as the server says: a wrong count would overrun them.
  static void CheckCount(size_t told, size_t ours) {
    if (told != ours)
      throw Failure{FailureKind::kOther, "The server has changed the statement's values or columns",
                    ""};
  }

  void Execute(Prepared& prepared, const Statement& statement, Rows& rows) {
    const auto& values = statement.Values();
    // Has its full size before a bind takes a pointer: growing later would move short strings.
    // They must live until mysql_stmt_execute has sent them.
    std::vector<std::string> texts(values.size());
    std::vector<MYSQL_BIND> binds(values.size(), MYSQL_BIND{});
    for (size_t i = 0; i < values.size(); ++i) {
      const bool isBytes = values[i].kind == ValueKind::kBytes;
      if (values[i].value) texts[i] = isBytes ? values[i].value->text : values[i].value->Utf8();
      // Bytes go as they are. Other values go as UTF-8 text, numbers too, and the server converts
      // them.
      binds[i].buffer_type = !values[i].value ? MYSQL_TYPE_NULL
                             : isBytes        ? MYSQL_TYPE_BLOB
                                              : MYSQL_TYPE_STRING;
      binds[i].buffer = texts[i].data();
      binds[i].buffer_length = texts[i].size();
    }
    CheckCount(my_.mysql_stmt_param_count(prepared.handle), binds.size());
    Check(prepared, my_.mysql_stmt_bind_param(prepared.handle, binds.data()));
    Check(prepared, my_.mysql_stmt_execute(prepared.handle));
    // Null for a statement that returns no columns: its result is the number of changed rows. The
    // fields are counted after the execution, because the table may have changed since the
    // statement was prepared.
    if (prepared.columns) {
      CheckCount(my_.mysql_stmt_field_count(prepared.handle), prepared.binds.size());
      Check(prepared, my_.mysql_stmt_bind_result(prepared.handle, prepared.binds.data()));
      Fetch(prepared, rows);
    } else {
      rows.changed = static_cast<int64_t>(my_.mysql_stmt_affected_rows(prepared.handle));
    }
    my_.mysql_stmt_free_result(prepared.handle);
  }

  void Fetch(Prepared& prepared, Rows& rows) {
    rows.SetColumns(prepared.columns);
    std::string longer;
    for (;;) {
      const int fetched = my_.mysql_stmt_fetch(prepared.handle);
      if (fetched == MYSQL_NO_DATA) return;
      // Only 1 is an error. A row with a cut value comes as MYSQL_DATA_TRUNCATED, and the lengths
      // show below which value it is.
      Check(prepared, fetched == 1);
      for (unsigned i = 0; i < prepared.cells.size(); ++i) {
        const Prepared::Cell& cell = prepared.cells[i];
        if (cell.isNull) {
          rows.AddCell(std::nullopt);
        } else if (cell.length <= Prepared::kRoom) {
          AddCell(rows, i, {cell.text.data(), cell.length});
        } else {
          // Of a value with 300 bytes, the cell has the first 256, but the whole length. It is
          // fetched again from offset 0. The bind is a copy, so the next row still goes to the
          // cell.
          longer.resize(cell.length);
          MYSQL_BIND bind = prepared.binds[i];
          bind.buffer = longer.data();
          bind.buffer_length = longer.size();
          Check(prepared, my_.mysql_stmt_fetch_column(prepared.handle, &bind, i, 0));
          AddCell(rows, i, longer);
        }
      }
    }
  }

  // The most recently used one comes first.
  Prepared& Find(const std::string& text) {
    for (auto at = prepared_.begin(); at != prepared_.end(); ++at) {
      if (at->text != text) continue;
      // splice moves the element without copying it, so `at` stays valid, and so do the pointers
      // in its binds.
      prepared_.splice(prepared_.begin(), prepared_, at);
      return *at;
    }
    // Enters the list before it is prepared, so that Forget can close the handle if the server
    // refuses the text.
    Prepared& prepared =
        prepared_.emplace_front(Prepared{.text = text, .handle = my_.mysql_stmt_init(server_)});
    try {
      const std::string utf8 = ToUtf8(text);
      Check(prepared, my_.mysql_stmt_prepare(prepared.handle, utf8.data(), utf8.size()));
    } catch (const Failure&) {
      Forget(prepared);
      throw;
    }
    if (MYSQL_RES* answer = my_.mysql_stmt_result_metadata(prepared.handle)) {
      const unsigned count = my_.mysql_num_fields(answer);
      prepared.columns = Describe(my_.mysql_fetch_fields(answer), count);
      my_.mysql_free_result(answer);
      // The cells get their final number before the binds take pointers to them, and must keep it
      // as long as the binds are used.
      prepared.cells.resize(count);
      for (size_t i = 0; i < count; ++i) {
        Prepared::Cell& cell = prepared.cells[i];
        const ColumnFacts& facts = (*prepared.columns)[i];
        const bool isBytes = facts.type == Type::kBytes || facts.isBits;
        MYSQL_BIND bind{};
        // The library converts numbers and dates to text for such a bind, while BIT has to arrive
        // as bytes for AddBits.
        bind.buffer_type = isBytes ? MYSQL_TYPE_BLOB : MYSQL_TYPE_STRING;
        bind.buffer = cell.text.data();
        bind.buffer_length = cell.text.size();
        bind.length = &cell.length;
        bind.is_null = &cell.isNull;
        prepared.binds.push_back(bind);
      }
    }
    // With 24 in the list, the 25th pushes out the last, which has been unused for longest. The
    // new one is at the front, so the returned reference stays valid.
    if (prepared_.size() > kMostPrepared) Forget(prepared_.back());
    return prepared;
  }

  void Forget(const Prepared& prepared) {
    // `prepared` is an element of the list, so its handle is closed while it still exists. Callers
    // must not touch it afterwards.
    my_.mysql_stmt_close(prepared.handle);
    prepared_.remove_if([&prepared](const Prepared& one) { return &one == &prepared; });
  }

  // Open uses my_ and login_ to initialise server_, so both have to be declared before it.
  const Calls& my_ = TheCalls();
  const MySqlLogin login_;
  MYSQL* const server_;
  const Database* database_ = nullptr;
  std::list<Prepared> prepared_;
  // Atomic, since Run resets it on its own thread while Cancel counts on another.
  std::atomic<int> wishes_ = 0;  // requests to cancel the statement
  Watch watch_{[this](void*) { Cancel(); }};
};

}  // namespace

std::unique_ptr<Client> ConnectMySql(const MySqlLogin& login) {
  return std::make_unique<Connection>(login);
}

}  // namespace vlt::sql
