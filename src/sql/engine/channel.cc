#include "sql/engine/channel.h"

#include <algorithm>
#include <cstdlib>

#include "base/text.h"
#include "core/ports.h"
#include "sql/engine/table.h"

namespace vlt::sql {
namespace {

// What the table has, as the database declares it.
std::vector<ColumnFacts> Describe(Session& session, const Options& options) {
  Statement ask;
  ask += "SELECT * FROM ";
  if (!options.schema.empty()) (ask += QuoteName(options.schema, session.Kind())) += ".";
  (ask += QuoteName(options.table, session.Kind())) += " WHERE 1=0";
  Rows answer;
  session.Run(ask, answer);
  std::vector<ColumnFacts> facts = answer.columns;
  if (session.Kind().declaredTypes.empty()) return facts;

  Statement types;
  ((types += session.Kind().declaredTypes) += QuoteName(options.table, session.Kind())) += ")";
  session.Run(types, answer);
  for (size_t row = 0; row < answer.Count(); ++row) {
    auto column = std::ranges::find(facts, answer.At(row, 1).value_or(""), &ColumnFacts::name);
    if (column == facts.end()) continue;
    const std::string type = MapBytes(answer.At(row, 2).value_or(""), kUpperCase);
    auto has = [&type](std::string_view word) { return type.find(word) != type.npos; };
    column->type = has("CHAR") || has("TEXT") || has("CLOB") ? ColumnFacts::Type::kText
                   : has("BLOB") || has("BINARY")            ? ColumnFacts::Type::kBytes
                   : has("TIME")                             ? ColumnFacts::Type::kTime
                   : has("DATE")                             ? ColumnFacts::Type::kDate
                   : type.empty()                            ? ColumnFacts::Type::kText
                                                             : ColumnFacts::Type::kNumber;
    const size_t size = type.find('(');
    column->size = size == type.npos ? (column->type == ColumnFacts::Type::kNumber ? 18 : 0)
                                     : std::atoi(type.c_str() + size + 1);
    const size_t decimals = type.find(',', std::min(size, type.size()));
    column->decimals = decimals == type.npos ? 0 : std::atoi(type.c_str() + decimals + 1);
  }
  return facts;
}

struct Opened {
  Options options;
  SessionPtr session;
};

Opened Connect(Interpreter& in, std::string_view path, std::string_view more,
               const Driver& driver) {
  std::string text(path.substr(path.find(']') + 1));
  if (!more.empty()) (text += ';') += more;
  Opened opened{ReadOptions(text, IniFile(in.start.settingsFile), driver.prefix), nullptr};
  const Options& o = opened.options;
  std::optional<Failure> failed;
  try {
    const std::string login =
        o.source + '\n' + o.database + '\n' + o.connection + '\n' + o.user + '\n' + o.password;
    opened.session = OpenSession(*in.sqlState, std::string(driver.prefix.section) + '\n' + login,
                                 o.isAlone, [&] { return driver.connect(o); });
  } catch (const Failure& failure) {
    failed = failure;
  }
  if (failed) RaiseFailure(in, *failed);
  return opened;
}

}  // namespace

TableLock LockOf(Interpreter& in, const Options& options, const Session& session) {
  return {in.channels->PrefixFile(),
          session.Place() + '\n' + MapBytes(options.schema + '.' + options.table, kLowerCase)};
}

std::unique_ptr<Channel> OpenChannel(Interpreter& in, Opening& opening, const Driver& driver) {
  Opened opened = Connect(in, opening.path, opening.options, driver);
  const Options& options = opened.options;
  if (options.table.empty() || !options.statement.empty())
    return OpenStatements(in, opening, options, opened.session);
  std::vector<ColumnFacts> facts;
  std::optional<Failure> failed;
  try {
    facts = Describe(*opened.session, options);
  } catch (const Failure& failure) {
    failed = failure;
  }
  if (failed) {
    in.errors.apiText = failed->text;
    in.errors.apiTextOf = static_cast<int>(Error::NoFile);
    RaiseError(in, Error::NoFile);
  }
  return OpenTable(in, opening, options, facts, opened.session, driver);
}

void DropTable(Interpreter& in, std::string_view name, const Driver& driver) {
  const Opened opened = Connect(in, name, {}, driver);
  if (!LockOf(in, opened.options, *opened.session).TakeAlone()) RaiseError(in, Error::Busy);
  Statement drop;
  std::optional<Failure> failed;
  try {
    const std::vector<ColumnFacts> facts = Describe(*opened.session, opened.options);
    Options plain;
    plain.table = opened.options.table;
    plain.schema = opened.options.schema;
    Rows done;
    opened.session->Run(Table(plain, facts, opened.session->Kind(), Paging()).Drop(), done);
  } catch (const Failure& failure) {
    failed = failure;
  }
  if (failed) RaiseFailure(in, *failed);
}

}  // namespace vlt::sql
