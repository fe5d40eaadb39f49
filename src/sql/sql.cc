#include "sql/sql.h"

#include "channels/channel_kind.h"
#include "sql/engine/channel.h"
#include "sql/odbc/odbc.h"

namespace vlt {
namespace {

std::unique_ptr<sql::Client> ByOdbc(const sql::Options& o) {
  return sql::ConnectOdbc({o.source, o.connection, o.user, o.password});
}

constexpr sql::Driver kOdbc = {"ODBC", ByOdbc};

std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  return sql::OpenChannel(in, opening, kOdbc, in.sqlState);
}

bool Erase(Interpreter& in, const std::string& path) {
  sql::DropTable(in, path, kOdbc, in.sqlState);
  return true;
}

constinit const ChannelKind kOdbcKind = {.names = {"[odb]"},
                                         .open = Open,
                                         .erase = Erase,
                                         .withoutSecrets = WithoutPasswords,
                                         .code = {1, 1, 'O'},
                                         .hasKeys = true,
                                         .countsRecords = true,
                                         .takesPosition = true,
                                         .takesNegativeIndex = true,
                                         .purgesShared = true,
                                         .unlocksAnyTime = true};

}  // namespace

void RegisterSql(Interpreter& in) {
  in.sqlState = std::make_shared<sql::State>();
  AddChannelKind(in, kOdbcKind);
  AddTransactionPart(in, sql::MakeTransactionPart(in, in.sqlState));
}

}  // namespace vlt
