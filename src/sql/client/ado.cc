/*
 * Runs statements through the C library vltado and turns its answers into Rows and its error codes
 * into thrown Failures. A Connection logs in, allocates the one statement handle that its calls
 * share, and then finds out by trial queries which database it has. Run writes the values into the
 * text, Execute sends it, and Fetch describes the columns, reads the rows and frees the result, so
 * that the handle can be used again. Catalog ends in the same Fetch. Named locks use a second
 * connection, which Locks makes, so Locks has to come before the other lock calls.
 */
#include "sql/client/ado.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "base/calendar.h"
#include "base/text.h"
#include "platform/library.h"
#include "sql/client/client_library.h"
#include "sql/client/databases.h"
#include "sql/client/watch.h"
#include "vltado/vltado.h"

namespace vlt::sql {
namespace {

struct Calls : ClientLibrary {
  Calls() : ClientLibrary(OwnLibrary("libvltado.so"), "Unable to load/locate Adoc library") {}

  VLT_CALL(VltAdoAllocConnection);
  VLT_CALL(VltAdoConnect);
  VLT_CALL(VltAdoSetConnectAttr);
  VLT_CALL(VltAdoError);
  VLT_CALL(VltAdoAllocStatment);
  VLT_CALL(VltAdoFreeHandle);
  VLT_CALL(VltAdoFreeStatement);
  VLT_CALL(VltAdoTables);
  VLT_CALL(VltAdoFetch);
  VLT_CALL(VltAdoSetStatementAttr);
  VLT_CALL(VltAdoColumns);
  VLT_CALL(VltAdoGetData);
  VLT_CALL(VltAdoExecDirect);
  VLT_CALL(VltAdoNumResultCols);
  VLT_CALL(VltAdoDescribeCol);
  VLT_CALL(VltAdoGetRow);
  VLT_CALL(VltAdoIndexes);
  VLT_CALL(VltAdoAffected);
  VLT_CALL(VltAdoEndTran);
  VLT_CALL(VltAdoSqlLock);
  VLT_CALL(VltAdoSqlTestLock);
  VLT_CALL(VltAdoSqlUnlock);
  VLT_CALL(VltAdoGetProvider);
  VLT_CALL(VltAdoCloneConnection);
};

// The object is made at the first call and never destroyed, so connections that close while the
// process exits can still use it.
const Calls& TheCalls() {
  static const Calls& calls = *new Calls;
  return calls;
}

constexpr int16_t kConnection = 2, kStatement = 3, kNoData = 100;
// The last argument of the attribute calls, which tells how the value is meant: as a number, or as
// the address of a text that ends with a zero.
constexpr int32_t kIsNumber = -5, kToZero = -3;

using Type = ColumnFacts::Type;

// See vltado/statement.cc.
Type TypeOf(int16_t type) {
  switch (type) {
    case 128:
      return Type::kBytes;
    case 129:
    case 200:
      return Type::kText;
    case 133:
      return Type::kDate;
    case 134:
    case 135:
      return Type::kTime;
    // Any code not named above counts as a number, so the library's text for it is stored
    // unchanged.
    default:
      return Type::kNumber;
  }
}

// The numbers of errors, which the library doesn't return.
int NumberIn(std::string_view text) {
  // These are MySQL's numbers for the messages. The words are tried first, and only then a number
  // in parentheses at the very end: "failed (1205)" gives 1205. 0 means that none was found.
  constexpr std::pair<std::string_view, int> kWords[] = {{"Duplicate entry", 1062},
                                                         {"Lock wait timeout", 1205},
                                                         {"have a default value", 1364},
                                                         {"server has gone away", 2006},
                                                         {"Lost connection", 2013}};
  for (const auto& [words, number] : kWords)
    if (text.find(words) != text.npos) return number;
  const size_t open = text.ends_with(')') ? text.rfind('(') : text.npos;
  return open == text.npos ? 0 : ToInt(text.substr(open + 1));
}

// Converts days since the end of 1899, whose fraction is the time.
std::string MomentText(double days) {
  constexpr double kDay = 86400;
  int day = static_cast<int>(std::floor(days));
  double second = (days - day) * kDay;
  // Rounding can reach the full day: 23:59:59.9999999 becomes 86400 seconds. The step below then
  // moves to 00:00:00 of the next day, where 24:00:00 would be written otherwise. An input of 1.5
  // gives 1899-12-31 12:00:00.
  second = std::round(second * 1e6) / 1e6;
  if (second >= kDay) {
    second -= kDay;
    ++day;
  }
  const Date date = SplitDayNumber(DateToDayNumber(1899, 12, 30) + day);
  const int whole = static_cast<int>(second);
  // The seconds are already rounded to millionths, so this stays below 1000000 and fits six
  // digits.
  const int millionths = static_cast<int>(std::round((second - whole) * 1e6));
  char text[64];
  // Without a fraction the shorter format is taken, and snprintf ignores the argument left over.
  std::snprintf(text, sizeof text,
                millionths ? "%04d-%02d-%02d %02d:%02d:%02d.%06d" : "%04d-%02d-%02d %02d:%02d:%02d",
                date.year, date.month, date.day, whole / 3600, whole / 60 % 60, whole % 60,
                millionths);
  return text;
}

// The lock functions are a private base, so callers reach them through Locks(), which returns null
// where the database has no such locks.
class Connection : public Client, NamedLocks {
 public:
  explicit Connection(const Login& login) : timeLimit_(login.timeLimit) {
    ado_.VltAdoAllocConnection(&connection_);
    try {
      if (login.readsOnly)
        CheckConnection(ado_.VltAdoSetConnectAttr(connection_, 101, 1, kIsNumber));
      // An empty setting goes to the library as null, that is, as not given.
      auto given = [](const std::string& text) { return text.empty() ? nullptr : text.c_str(); };
      CheckConnection(ado_.VltAdoConnect(connection_, given(login.connection), given(login.source),
                                         nullptr, given(login.user), given(login.password)));
      if (login.isolation)
        CheckConnection(ado_.VltAdoSetConnectAttr(connection_, 108, login.isolation, kIsNumber));
      if (!login.catalog.empty())
        CheckConnection(ado_.VltAdoSetConnectAttr(
            connection_, 109, reinterpret_cast<intptr_t>(login.catalog.c_str()), kToZero));
      CheckConnection(ado_.VltAdoAllocStatment(connection_, &statement_));
      // Set before FindOut, so the limit holds for the trial queries too.
      ado_.VltAdoSetStatementAttr(statement_, 0, timeLimit_, kIsNumber);
      database_ = &FindOut();
    } catch (const Failure&) {
      // The destructor doesn't run for an object whose constructor throws, so the connection is
      // freed here.
      ado_.VltAdoFreeHandle(kConnection, connection_);
      throw;
    }
  }
  ~Connection() override {
    if (locks_) ado_.VltAdoFreeHandle(kConnection, locks_);
    ado_.VltAdoFreeHandle(kConnection, connection_);
  }

  const Database& Kind() const override { return *database_; }
  std::string Place() const override { return ""; }  // the database is asked
  std::vector<const void*> Handles() const override { return {nullptr, connection_, statement_}; }

  void Run(const Statement& statement, Rows& rows) override {
    Execute(statement.WithValues(*database_), rows);
  }

  void Transact(TransactionStep step) override {
    constexpr int32_t kAutoCommit = 102;
    constexpr int16_t kRollBack = 1;
    // A commit has no call of its own here: it is the return to auto-commit below. A rollback
    // therefore has to end the transaction before auto-commit is switched on again.
    if (step == TransactionStep::kRollBack)
      CheckConnection(ado_.VltAdoEndTran(connection_, kRollBack));
    CheckConnection(ado_.VltAdoSetConnectAttr(connection_, kAutoCommit,
                                              step != TransactionStep::kBegin, kIsNumber));
  }

  // Fills `rows` with the library's list and returns the position of one of its columns, such as
  // kColumn for a primary key. Uses the shared statement handle, so it can't run while another
  // answer is being read.
  size_t Catalog(List what, const TableName& of, Rows& rows) override {
    const std::string& table = of.name;
    rows.Clear();
    const int16_t length = static_cast<int16_t>(table.size());
    switch (what) {
      case List::kTables:
        Check(ado_.VltAdoTables(statement_, nullptr, table.c_str(), length));
        Fetch(rows);
        return 2;
      case List::kColumns:
        Check(ado_.VltAdoColumns(statement_, nullptr, table.c_str(), length));
        Fetch(rows);
        return 3;
      case List::kIndexes:
        Check(ado_.VltAdoIndexes(statement_, nullptr, table.c_str(), length));
        Fetch(rows);
        return 5;
      case List::kPrimaryKey:
        break;
    }
    // The primary key is one of the indexes.
    constexpr size_t kIsPrimary = 6, kColumn = 17;
    Rows all;
    // With a schema given, `all` stays empty, and so does the answer. Otherwise the call fills
    // `all` with every index of the table, and the loop keeps the rows marked "1".
    if (of.schema.empty()) Catalog(List::kIndexes, of, all);  // the library lists no others
    rows.SetColumns(all.SharedColumns());
    for (size_t row = 0; row < all.Count(); ++row)
      if (all.Text(row, kIsPrimary) == "1") rows.AddRow(all, row);
    return kColumn;
  }

  // The locks belong to a connection of their own.
  NamedLocks* Locks() override {
    // Only SQL Server's providers pass. Comparing the beginning lets in names with a number behind
    // them, such as SQLNCLI11. The buffer starts out as zeros, so if no name is written, the
    // result is null.
    char provider[200] = {};
    ado_.VltAdoGetProvider(connection_, provider, sizeof provider);
    if (!BeginsIgnoringCase(provider, "SQLOLEDB") && !BeginsIgnoringCase(provider, "SQLNCLI"))
      return nullptr;
    // Made at the first request and kept until the destructor frees it.
    if (!locks_) CheckConnection(ado_.VltAdoCloneConnection(connection_, &locks_));
    return this;
  }
  bool Take(const std::string& name, bool isShared, int milliseconds) override {
    // A lock that wasn't free in time and a call that failed both give false.
    return ado_.VltAdoSqlLock(locks_, name.c_str(), isShared, milliseconds) == 0;
  }
  void Release(const std::string& name, bool isShared) override {
    ado_.VltAdoSqlUnlock(locks_, name.c_str(), isShared);
  }
  int CountHolders(const std::string& name) override {
    // If the call fails, the answer is 2, so that nobody takes himself for the only holder by
    // mistake.
    int32_t holders = 2;
    return ado_.VltAdoSqlTestLock(locks_, name.c_str(), 1, &holders) == 0 ? holders : 2;
  }
  bool IsFree(const std::string& name) override {
    // Starts as taken: a failed call must not make a lock look free.
    int32_t isTaken = 1;
    return ado_.VltAdoSqlTestLock(locks_, name.c_str(), 0, &isTaken) == 0 && isTaken == 0;
  }

 private:
  // The buffer for a row starts at 64 KiB and grows fourfold, so seven steps lead exactly to 1
  // GiB. That still fits the int32_t in which the library takes sizes.
  static constexpr size_t kRoom = 1 << 16, kMostRoom = 1 << 30;

  void Check(int16_t result) { Check(result, statement_); }
  // The statement would report its own last failure.
  void CheckConnection(int16_t result) { Check(result, 0); }
  // Returns on success and at the end of data, and throws otherwise. The error is fetched before
  // the statement is freed, and its texts are in local buffers, so they outlast that. `failed` is
  // the statement, or 0 for an error of the connection.
  void Check(int16_t result, VltAdoHandle failed) {
    if (result == 0 || result == kNoData) return;
    char state[6] = {}, message[512] = {};
    int16_t length = 0;
    ado_.VltAdoError(connection_, failed, state, message, sizeof message, &length);
    const std::string_view code = state, text = message;
    if (statement_) ado_.VltAdoFreeStatement(statement_, 0);
    // HYT00 is the ODBC state for an expired time limit. The watch may have cut the limit to one
    // second to end this statement, so the login's limit is put back for the next one.
    if (code == "HYT00") {
      ado_.VltAdoSetStatementAttr(statement_, 0, timeLimit_, kIsNumber);
      throw Failure{FailureKind::kBusy, "HYT00: " + std::string(text), "HYT00"};
    }
    const Database& database = database_ ? *database_ : DatabaseCalled("");
    throw Failure{database.troubleOf(code, NumberIn(text), text),
                  std::string(code) + ": " + std::string(text), std::string(code)};
  }

  // No call tells which database it is, but each one knows words of its own.
  const Database& FindOut() {
    // The order matters: MySQL also accepts FROM DUAL, so it has to be asked before Oracle. Any
    // failure just leads to the next question, and if all fail, the entry for "" is used.
    constexpr std::pair<const char*, std::string_view> kQuestions[] = {
        {"SELECT VERSION()", "MySQL"},
        {"SELECT sqlite_version()", "SQLite"},
        {"SELECT @@VERSION", "Microsoft SQL Server"},
        {"SELECT 1 FROM DUAL", "Oracle"},
        {"SELECT 1 FROM SYSIBM.SYSDUMMY1", "DB2"}};
    for (const auto& [question, name] : kQuestions) {
      try {
        Rows answer;
        Execute(question, answer);
        const std::string version = answer.Count() ? answer.Text(0, 0) : "";
        // These two answer VERSION() as well, so the name within the answer decides. An answer
        // with neither name means MySQL.
        for (std::string_view known : {"PostgreSQL", "MariaDB"})
          if (version.find(known) != version.npos) return DatabaseCalled(known);
        return DatabaseCalled(name);
      } catch (const Failure&) {  // then it is another one
      }
    }
    return DatabaseCalled("");
  }

  void Execute(const std::string& text, Rows& rows) {
    // Lives until the function ends, also by an exception, so the watch covers the reading of the
    // rows too.
    const Watch::Running running(watch_, this);
    rows.Clear();
    Check(ado_.VltAdoExecDirect(statement_, text.c_str(), static_cast<int32_t>(text.size())));
    int32_t changed = 0;
    // Has to come before Fetch, which frees the result.
    ado_.VltAdoAffected(statement_, &changed);
    rows.changed = changed;
    Fetch(rows);
  }

  void Fetch(Rows& rows) {
    int16_t count = 0;
    ado_.VltAdoNumResultCols(statement_, &count);
    auto columns = std::make_shared<Rows::ColumnList>();
    // The library counts columns from 1, Rows from 0.
    for (int16_t i = 1; i <= count; ++i) {
      ColumnFacts facts;
      char name[129] = {};
      int16_t type = 0, decimals = 0, takesNull = 1;
      int32_t size = 0;
      Check(ado_.VltAdoDescribeCol(statement_, i, name, sizeof name, nullptr, &type, &size,
                                   &decimals, &takesNull));
      facts.name = name;
      facts.type = TypeOf(type);
      facts.decimals = decimals;
      facts.size = size;
      // Takes off the decimals and one place more: size 10 with 2 decimals becomes 7.
      if (facts.type == Type::kNumber && decimals > 0) facts.size -= decimals + 1;
      facts.takesNull = takesNull != 0;
      constexpr int kBinaryFraction = 5, kDigitsOfSingle = 9, kMoment = 135;
      facts.isMoment = type == kMoment;
      facts.isSingle = type == kBinaryFraction && size <= kDigitsOfSingle;
      columns->push_back(std::move(facts));
    }
    rows.SetColumns(columns);
    // A statement without result columns, such as an UPDATE, has nothing to fetch.
    if (count > 0)
      while (ado_.VltAdoFetch(statement_, 0) == 0) TakeRow(rows);
    ado_.VltAdoFreeStatement(statement_, 0);
  }

  void TakeRow(Rows& rows) {
    const size_t count = rows.Columns().size();
    std::vector<int32_t> offsets(count), lengths(count);
    int32_t total = 0;
    // Any result but 0 is taken to mean that the buffer is too small, and the same row is asked
    // for again with four times the room. At the upper limit, Check(-1) throws the library's error
    // instead. The larger buffer is kept for later rows.
    while (ado_.VltAdoGetRow(statement_, row_.data(), static_cast<int32_t>(row_.size()),
                             static_cast<int32_t>(row_.size()), offsets.data(), lengths.data(),
                             &total) != 0) {
      if (row_.size() >= kMostRoom) Check(-1);
      row_.resize(row_.size() * 4);
    }
    for (size_t i = 0; i < count; ++i) {
      const std::string_view value(row_.data() + offsets[i], static_cast<size_t>(lengths[i]));
      const Type type = rows.Columns()[i].type;
      // The library gives the same for NULL and an empty string, so both are stored as NULL.
      if (value.empty()) {
        rows.AddCell(std::nullopt);
      } else if (type == Type::kDate || type == Type::kTime) {
        rows.AddCell(std::string_view(DateOf(value, static_cast<uint16_t>(i + 1), type)));
      } else {
        type == Type::kText ? AddText(rows, value, static_cast<uint16_t>(i + 1))
                            : rows.AddCell(value);
      }
    }
  }

  // A question mark may stand for a character that has no byte.
  void AddText(Rows& rows, std::string_view text, uint16_t column) {
    constexpr int16_t kUtf8 = 4;
    constexpr size_t kMostBytes = 4;  // of a character
    // Texts without a question mark need no second request. The others are fetched again as UTF-8,
    // and AddUtf8 decides whether characters were really lost; a genuine question mark comes out
    // unchanged.
    if (text.find('?') == text.npos) return rows.AddCell(text);
    // Room for the longest case and a final zero: 10 characters get 41 bytes.
    std::string utf8(text.size() * kMostBytes + 1, '\0');
    int32_t length = 0;
    Check(ado_.VltAdoGetData(statement_, column, kUtf8, utf8.data(),
                             static_cast<int32_t>(utf8.size()), &length));
    rows.AddUtf8(std::string_view(utf8).substr(0, static_cast<size_t>(length)));
  }

  // As a string, it comes without the time.
  std::string DateOf(std::string_view text, uint16_t column, Type type) {
    constexpr size_t kDayLength = 10;
    // Only the form 2024/03/09 is converted; any other text is returned as it is.
    if (text.size() != kDayLength || text[4] != '/') return std::string(text);
    double days = 0;
    // The number of days carries the time that the string lacks. If it can't be had, the day alone
    // is returned, with hyphens.
    if (type == Type::kTime &&
        ado_.VltAdoGetData(statement_, column, 2, &days, sizeof days, nullptr) == 0)
      return MomentText(days);
    std::string day(text);
    std::ranges::replace(day, '/', '-');
    return day;
  }

  const Calls& ado_ = TheCalls();
  const int timeLimit_;
  VltAdoHandle connection_ = nullptr, statement_ = nullptr, locks_ = nullptr;
  // Holds the entry for "" until FindOut is done, because Check needs one for errors during the
  // login.
  const Database* database_ = &DatabaseCalled("");
  std::string row_ = std::string(kRoom, '\0');
  // The library has no call to cancel a statement, but one that gives it only a second.
  Watch watch_{[this](void*) { ado_.VltAdoSetStatementAttr(statement_, 0, 1, kIsNumber); }};
};

}  // namespace

std::unique_ptr<Client> ConnectAdo(const Login& login) {
  return std::make_unique<Connection>(login);
}

}  // namespace vlt::sql
