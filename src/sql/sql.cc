#include "sql/sql.h"

#include "base/characters.h"
#include "channels/channel_kind.h"
#include "sql/engine/channel.h"
#include "sql/odbc/odbc.h"

namespace vlt {
namespace {

using sql::Client;
using sql::Driver;
using sql::Options;
using sql::Paging;

std::unique_ptr<Client> ByOdbc(const Options& o) {
  return sql::ConnectOdbc({o.source, o.connection, o.user, o.password});
}

// [mysql]host;database;... The host may have a port, or be the path of a socket.
std::unique_ptr<Client> ToMaria(const Options& o) {
  std::string host = o.source;
  const size_t colon = host.rfind(':');
  std::string text = "Driver=MariaDB Unicode;Database=" + sql::QuoteForOdbc(o.database);
  if (host.starts_with('/')) {
    text += ";Socket=" + sql::QuoteForOdbc(host);
  } else {
    if (colon != host.npos) text += ";Port=" + sql::QuoteForOdbc(host.substr(colon + 1));
    text += ";Server=" + sql::QuoteForOdbc(host.substr(0, colon));
  }
  return sql::ConnectOdbc({"", text, o.user, o.password});
}

// These two always write as the databases that they are named for.
constexpr Paging kDb2Paging = {.last = " FETCH FIRST ", .end = " ROWS ONLY"};
constexpr Paging kOraclePaging = {.head = "SELECT  * FROM (SELECT ", .last = ") WHERE ROWNUM <= "};

constexpr Driver kOdbc = {{"ODBC"}, ByOdbc};
constexpr Driver kAdo = {{.section = "ADO", .keepsBlanks = true}, ByOdbc};
constexpr Driver kDb2 = {{.section = "DB2", .namesSchema = true}, ByOdbc, &kDb2Paging};
constexpr Driver kOracle = {{.section = "OCI", .namesSchema = true}, ByOdbc, &kOraclePaging};
constexpr Driver kMySql = {{.section = "MYSQL", .namesDatabase = true, .keepsBlanks = true},
                           ToMaria};

template <const Driver& driver>
constexpr ChannelKind Kind(std::string_view name, char letter) {
  return {.names = {name},
          .open = [](Interpreter& in,
                     Opening& opening) { return sql::OpenChannel(in, opening, driver); },
          .erase =
              [](Interpreter& in, const std::string& path) {
                sql::DropTable(in, path, driver);
                return true;
              },
          .withoutSecrets = WithoutPasswords,
          .code = {1, 1, letter},
          .fact = sql::TableFact,
          .hasKeys = true,
          .countsRecords = true,
          .takesPosition = true,
          .takesNegativeIndex = true,
          .purgesShared = true,
          .unlocksAnyTime = true};
}

constexpr ChannelKind kKinds[] = {Kind<kOdbc>("[odb]", 'O'), Kind<kAdo>("[ado]", 'a'),
                                  Kind<kDb2>("[db2]", 'b'), Kind<kOracle>("[oci]", 'o'),
                                  Kind<kMySql>("[mysql]", 'Q')};

}  // namespace

void RegisterSql(Interpreter& in) {
  in.sqlState = std::make_shared<sql::State>();
  for (const ChannelKind& kind : kKinds) AddChannelKind(in, kind);
  AddTransactionPart(in, sql::MakeTransactionPart(in, in.sqlState));
}

}  // namespace vlt
