/*
 * Makes databases available as channels, one kind for each prefix such as [odb] or [mysql]. A
 * Driver joins the traits of a prefix with the function that connects, and Kind turns it into the
 * ChannelKind that the interpreter calls to open, create or erase. Opening passes the driver to
 * the engine, which gets its Client through one of the functions below. RegisterSql creates the
 * shared state first, then adds the kinds, the part for transactions and the counters.
 */
#include "sql/sql.h"

#include "base/text.h"
#include "builtins/state.h"
#include "channels/channel_kind.h"
#include "platform/process.h"
#include "sql/client/ado.h"
#include "sql/client/mysql.h"
#include "sql/client/odbc.h"
#include "sql/engine/channel.h"

namespace vlt {
namespace {

using sql::Caching;
using sql::Client;
using sql::Driver;
using sql::Options;
using sql::PrefixName;

// The values are matched to the fields of the login by position alone, so their order must follow
// the struct. A table counts only without a statement: if both are given, isForTable is false.
std::unique_ptr<Client> ByOdbc(const Options& o) {
  const bool isForTable = !o.table.empty() && o.statement.empty();
  return sql::ConnectOdbc({o.source, o.connection, o.user, o.password, o.catalog, o.isolation,
                           o.readsOnly, o.timeLimit, isForTable});
}

// Without a name, the user's environment names the database.
std::unique_ptr<Client> ToOracle(const Options& o) {
  // The options are const, so the name is filled into a copy. With no source and ORACLE_SID=ORCL,
  // the source becomes ORCL; if the variable isn't set, it stays empty.
  Options named = o;
  if (o.source.empty()) named.source = EnvironmentValue("ORACLE_SID").value_or("");
  return ByOdbc(named);
}

std::unique_ptr<Client> ByAdo(const Options& o) {
  return sql::ConnectAdo({o.source, o.connection, o.user, o.password, o.catalog, o.isolation,
                          o.readsOnly, o.timeLimit});
}

// Passes on the database instead of a catalog, and no connection text, isolation or time limit.
std::unique_ptr<Client> ToMySql(const Options& o) {
  return sql::ConnectMySql({o.source, o.database, o.user, o.password});
}

// Traits that aren't named keep their defaults, and those named must stand in the order in which
// the struct declares them. The drivers are constants with static storage, so that Kind can take
// them as template arguments.
constexpr Driver kOdbc = {
    {.name = PrefixName::kOdb, .section = "ODBC", .sendsTag = false, .readsNothing = true}, ByOdbc};
constexpr Driver kAdo = {{.name = PrefixName::kAdo,
                          .section = "ADO",
                          .sharesAttributes = false,
                          .tagsVerb = true,
                          .keepsBlanks = true,
                          .knowsNull = false,
                          .hasSlashes = true,
                          .caching = Caching::kAllKeys,
                          .listsColumns = true,
                          .letters = "CCNDD",
                          .words = {"CHR", "CHR", "NUM", "CHR", "CHR"},
                          .handles = {"", "ADOHDBC", "ADOHSTMT"}},
                         ByAdo};
// These two always write SQL as the databases that they are named for.
constexpr Driver kDb2 = {{.name = PrefixName::kDb2,
                          .section = "DB2",
                          .namesSchema = true,
                          .takesPosition = false,
                          .failsOnNotice = true,
                          .readsNothing = true},
                         ByOdbc,
                         "DB2"};
// Connects by ODBC too, but by way of ToOracle, which can fill in the name.
constexpr Driver kOracle = {{.name = PrefixName::kOci,
                             .section = "OCI",
                             .namesSchema = true,
                             .isCounted = true,
                             .holdsBehindTable = true,
                             .hasPlainDates = true,
                             .hidesTimes = true,
                             .takesPosition = false,
                             .isUnmoved = true,
                             .numbersRows = false,
                             .fillsGaps = true,
                             .listsTables = false,
                             .runsSilently = true,
                             .letters = "CBNDD",
                             .words = {"CHR", "BIN", "NUM", "DATE", "DATE"},
                             .tellsNull = false,
                             .handles = {"HENV", "HDBC", "HSTMT"},
                             .namesCursors = false,
                             .dates = "NLS Date Format: YYYY-MM-DD"},
                            ToOracle,
                            "Oracle"};
constexpr Driver kMySql = {{.name = PrefixName::kMySql,
                            .section = "MYSQL",
                            .namesDatabase = true,
                            .takesConnection = false,
                            .holdsBehindTable = true,
                            .quotesAll = true,
                            .keepsBlanks = true,
                            .caching = Caching::kFirstKey,
                            .numbersRows = false,
                            .numbersNext = true,
                            .words = {"CHR", "CHR", "NUM", "DATE", "DATE"},
                            .handles = {}},
                           ToMySql};

// Programs recreate work files. But a table that a name refers to gets its columns only from the database.
bool RefuseCreate(Interpreter& in, const std::string&, const ChannelKind&) {
  // There is no return after this, so it relies on RaiseFailure not coming back.
  sql::RaiseFailure(
      in,
      {sql::FailureKind::kOther,
       "The name refers to a database table: CREATE TABLE creates one, PURGE empties it", ""},
      Error::NotAllowed);
}

// CONNECT= can name a driver by its path.
bool ChoosesCode(std::string_view path) {
  // Upper case makes connect= count as well. The whole path is searched, so the word is also found
  // inside another value, and the answer is then yes.
  const std::string name = MapBytes(path, kUpperCase);
  return name.find("CONNECT=") != name.npos || name.find("IOPROG=") != name.npos;
}

// The driver is a template argument, not a parameter, so the lambdas need no capture and the kinds
// can be built at compile time. Each driver thereby gets functions of its own. Apart from the
// driver, only the name and the letter differ from kind to kind.
template <const Driver& driver>
constexpr ChannelKind Kind(std::string_view name, char letter) {
  return {.names = {name},
          .open = [](Interpreter& in,
                     Opening& opening) { return sql::OpenChannel(in, opening, driver); },
          .create = RefuseCreate,
          .erase =
              [](Interpreter& in, const std::string& path) {
                // True only says that DropTable came back; a failure has to leave it as an
                // exception.
                sql::DropTable(in, path, driver);
                return true;
              },
          .withoutSecrets = WithoutPasswords,
          .choosesCode = ChoosesCode,
          .code = {1, 1, letter},
          .fact = sql::TableFact,
          .hasKeys = true,
          .countsRecords = true,
          .takesPosition = driver.prefix.takesPosition,
          .takesNegativeIndex = true,
          .purgesShared = true,
          .unlocksAnyTime = true,
          .isDistant = true};
}

// The letters must differ, and case counts: O is [odb], o is [oci].
constexpr ChannelKind kKinds[] = {Kind<kOdbc>("[odb]", 'O'), Kind<kAdo>("[ado]", 'a'),
                                  Kind<kDb2>("[db2]", 'b'), Kind<kOracle>("[oci]", 'o'),
                                  Kind<kMySql>("[mysql]", 'Q')};

}  // namespace

void RegisterSql(Interpreter& in) {
  // This comes first, because the transaction part and the counters below refer to this state.
  in.sqlState = std::make_shared<sql::State>();
  for (const ChannelKind& kind : kKinds) AddChannelKind(in, kind);
  AddTransactionPart(in, sql::MakeTransactionPart(in, in.sqlState));
  // The counters of SQL follow each other from 200, so the one at index 2 gets number 202. The
  // table holds pointers into the state, not copies, so it shows current values and needs that
  // state to stay alive.
  constexpr int kFirstCounter = 200;
  for (size_t i = 0; i < in.sqlState->counters.size(); ++i)
    in.builtins->counters[kFirstCounter + static_cast<int>(i)] = &in.sqlState->counters[i];
}

}  // namespace vlt
