#include "sql/engine/channel.h"

#include <algorithm>
#include <cstdlib>

#include "base/text.h"
#include "core/parameters.h"
#include "core/ports.h"
#include "sql/engine/table.h"

namespace vlt::sql {
namespace {

// Some companies' programs set it: they have a login of their own, and dates in two bytes.
constexpr ParameterName kSecondLogin{"!9"};
const std::string kCopied = "NUM";

// CREATE TABLE AS gives numbers and dates the same type: the values there tell them apart.
std::string TypeInCopy(Session& session, const std::string& table, const std::string& name) {
  const std::string column = QuoteName(name, session.Kind(), true);
  Rows first;
  session.Run(Statement("SELECT " + column + " FROM " + table + " WHERE " + column +
                        " IS NOT NULL LIMIT 1"),
              first);
  const std::string value = first.Count() ? first.Text(0, 0) : "";
  if (value.find(':') != value.npos) return "TIME";
  return BeginsWithDay(value) ? "DATE" : kCopied;
}

// For databases whose answer to a SELECT doesn't tell the types that a table was declared with. Nor does it tell whole
// names: the driver drops everything before a point.
void TakeDeclaredTypes(Session& session, const std::string& table,
                       std::vector<ColumnFacts>& facts) {
  using Type = ColumnFacts::Type;
  Rows answer;
  session.Run(Statement(std::string(session.Kind().declaredTypes) + table + ')'), answer);
  auto column = facts.begin();
  for (size_t row = 0; row < answer.Count() && column != facts.end(); ++row) {
    constexpr size_t kHidden = 6;
    if (answer.Text(row, kHidden) == "1") continue;  // SELECT * leaves it out
    column->name = answer.Text(row, 1);
    column->isNameLossy = answer.IsLossy(row, 1);
    std::string type = MapBytes(answer.Text(row, 2), kUpperCase);
    if (type == kCopied) type = TypeInCopy(session, table, column->name);
    const std::optional<Type> declared = TypeDeclaredAs(type);
    if (!declared) type.clear();
    column->type = declared.value_or(Type::kText);
    column->mayHaveDays = type == kCopied;
    column->hasNoType = column->isLiteral = type.empty();
    column->isFraction = column->type == Type::kNumber && type.find("INT") == type.npos;
    column->isSingle = false;
    column->takesNull = answer.Text(row, 3) == "0" && answer.Text(row, 5) == "0";
    const size_t size = type.find('(');
    column->size = size == type.npos ? (column->type == Type::kNumber ? 18 : 0)
                                     : std::atoi(type.c_str() + size + 1);
    const size_t decimals = type.find(',', std::min(size, type.size()));
    column->decimals = decimals == type.npos ? 0 : std::atoi(type.c_str() + decimals + 1);
    if (size != type.npos && (type.starts_with("DEC") || type.starts_with("NUM"))) {
      column->wholeDigits = static_cast<int>(column->size) - column->decimals;
      column->isFraction = column->decimals > 0;
    }
    // Other programs write times with this many decimals, even if the type doesn't say so.
    constexpr int kMillionths = 6;
    if (column->type == Type::kTime)
      column->decimals = size == type.npos ? kMillionths : static_cast<int>(column->size);
    if (column->type == Type::kTime) column->size = 0;
    ++column;
  }
}

// For MariaDB and MySQL.
std::string_view BehindLetters(std::string_view collation) {
  if (collation.starts_with("utf") || collation.starts_with("ucs")) return kBehindLetters;
  if (collation.starts_with("latin1_general_") || collation.starts_with("latin1_spanish_"))
    return "\u00BF";
  return collation.starts_with("latin1_german2_") ? "\u00F7" : "";
}

// For databases where each column has a collation of its own, and enumerations have their words in an order of their
// own.
void TakeCollations(Session& session, const std::string& table, std::vector<ColumnFacts>& facts) {
  Rows answer;
  session.Run(Statement(std::string(session.Kind().types) + table), answer);
  for (size_t row = 0; row < answer.Count(); ++row) {
    auto column = std::ranges::find(facts, answer.Text(row, 0), &ColumnFacts::name);
    if (column == facts.end()) continue;
    const std::string type = answer.Text(row, 1), collation = answer.Text(row, 2);
    column->isListed = type.starts_with("enum(") || type.starts_with("set(");
    column->behindLetters = BehindLetters(collation);
    column->countsBlanks =
        collation.find("_nopad_") != collation.npos || collation.find("_0900_") != collation.npos;
  }
}

// Most clients report which columns are strings. Asking takes as long as the rest of OPEN.
void FindStrings(Session& session, const std::string& table, std::vector<ColumnFacts>& facts) {
  const auto isSure = [](const ColumnFacts& column) {
    return column.isString || column.type != ColumnFacts::Type::kText;
  };
  if (std::ranges::all_of(facts, isSure)) return;
  Statement ask{std::string(session.Kind().strings)};
  ask.Add(table, ValueKind::kText);
  Rows answer;
  session.Run(ask += " AS regclass)", answer);
  for (size_t row = 0; row < answer.Count(); ++row) {
    const auto column = std::ranges::find(facts, answer.Text(row, 0), &ColumnFacts::name);
    if (column != facts.end()) column->isString = true;
  }
}

// Finds a table whose name differs only in case: programs from other systems say CUST.
bool FindInOtherLetters(Session& session, Options& options) {
  Rows tables;
  const size_t names = session.Catalog(Client::List::kTables, {}, tables);
  for (size_t row = 0; row < tables.Count(); ++row) {
    const std::string name = tables.Text(row, names);
    if (!EqualIgnoringCase(name, options.table)) continue;
    options.table = name;
    return options.tableIsExact = true;
  }
  return false;
}

// Returns another way to name the schema. Empty for a table's name without one.
std::string AdviceOnSchema(const std::string& table, const Database& database,
                           const Prefix& prefix) {
  const size_t point = table.find('.');
  if (point == table.npos) return "";
  const std::string schema = table.substr(0, point), name = table.substr(point + 1);
  return ". Write the schema separately: " + (prefix.namesDatabase ? schema + ';' + name
                                              : database.schemasAreCatalogs
                                                  ? name + ";DB=" + schema
                                                  : name + ";SCHEMA=" + schema);
}

// Returns the columns of the table. The name in the options becomes the one that the database knows.
std::vector<ColumnFacts> Describe(Session& session, Options& options, const Prefix& prefix) {
  for (;;) {
    const std::string table = Table::NameFor(options, session.Kind(), prefix);
    Rows answer;
    try {
      session.Run(Statement("SELECT * FROM " + table + " WHERE 1=0"), answer);
    } catch (Failure& failure) {
      if (!options.tableIsExact && session.IsUsable() && FindInOtherLetters(session, options))
        continue;
      failure.text += AdviceOnSchema(options.table, session.Kind(), prefix);
      throw;
    }
    std::vector<ColumnFacts> facts = answer.Columns();
    if (!session.Kind().declaredTypes.empty()) TakeDeclaredTypes(session, table, facts);
    if (!session.Kind().strings.empty() && !options.keys.empty())
      FindStrings(session, table, facts);
    for (ColumnFacts& column : facts) {
      if (session.Kind().strings.empty()) column.isString = column.type == ColumnFacts::Type::kText;
      if (!column.isString) continue;
      if (session.StoresUnicode()) column.behindLetters = kBehindLetters;
      column.countsBlanks = session.Kind().countsBlanks;
    }
    if (!session.Kind().types.empty() && !options.keys.empty())
      TakeCollations(session, table, facts);
    std::erase_if(facts, [](const ColumnFacts& column) { return column.isNameLossy; });
    return facts;
  }
}

// Warns of unknown lines in the settings: only once, since a company's programs open many tables.
void WarnOfSettings(Interpreter& in, const Prefix& prefix, Defaults& defaults) {
  if (defaults.unknown.empty()) return;
  std::string text = "Invalid " + std::string(prefix.section) + " option: ";
  for (const std::string& line : std::exchange(defaults.unknown, {})) text += line + "  ";
  in.host->Warn(text);
}

struct Opened {
  Options options;
  SessionPtr session;
  bool isShared = false;
  std::vector<ColumnFacts> facts;  // of the table's columns
};

Opened Connect(Interpreter& in, std::string_view path, std::string_view more,
               const Driver& driver) {
  std::string text(path.substr(path.find(']') + 1));
  if (!more.empty()) (text += ';') += more;
  Defaults& defaults = in.sqlState->defaults[std::string(driver.prefix.section)];
  Opened opened{ReadOptions(text, IniFile(in.start.settingsFile), driver.prefix, defaults,
                            in.parameters[kSecondLogin] != 0),
                nullptr};
  WarnOfSettings(in, driver.prefix, defaults);
  const Options& o = opened.options;
  const std::string name = MapBytes(std::string(driver.prefix.section) + '\n' + o.source + '\n' +
                                        o.database + '\n' + o.catalog,
                                    kLowerCase) +
                           '\n' + o.connection;
  const std::string login = o.user.empty() && o.password.empty() ? "" : o.user + '\n' + o.password;
  Guarded(in, [&] {
    opened.session = OpenSession(
        in, name, login, o.isAlone, [o, &driver] { return driver.connect(o); }, &opened.isShared);
  });
  in.sqlState->Count(driver.prefix, opened.isShared ? Counter::kShared : Counter::kLogons);
  return opened;
}

// A connection that other channels have left may be lost, since nobody has used it for a while. Then another one is
// used.
Opened ConnectTable(Interpreter& in, std::string_view path, std::string_view more,
                    const Driver& driver) {
  for (;;) {
    Opened opened = Connect(in, path, more, driver);
    if (opened.options.table.empty() || !opened.options.statement.empty()) return opened;
    bool isLost = false;
    Guarded(
        in,
        [&] {
          try {
            opened.facts = Describe(*opened.session, opened.options, driver.prefix);
          } catch (const Failure&) {
            isLost = !opened.session->IsUsable();
            if (!isLost || !opened.isShared) throw;
          }
        },
        Error::NoFile);
    if (!isLost) return opened;
  }
}

// Lets the database refuse an unknown column, in its own words.
[[noreturn]] void RefuseColumn(Interpreter& in, Session& session, const Options& options,
                               const Prefix& prefix, const UnknownColumn& column) {
  const Statement ask("SELECT " + ExactName(column.name, session.Kind(), prefix.quotesAll) +
                      " FROM " + Table::NameFor(options, session.Kind(), prefix) + " WHERE 1=0");
  Guarded(
      in,
      [&] {
        Rows none;
        session.Run(ask, none);
      },
      column.error);
  RaiseError(in, column.error);
}

}  // namespace

TableLock LockOf(Interpreter& in, const Options& options, const Session& session) {
  return {in.channels->PrefixFile(), session.Place(),
          MapBytes(options.schema + '.' + options.table, kLowerCase)};
}

std::unique_ptr<Channel> OpenChannel(Interpreter& in, Opening& opening, const Driver& driver) {
  const Opened opened = ConnectTable(in, opening.path, opening.options, driver);
  const Options& options = opened.options;
  if (options.autoCommit) SetAutoCommit(in, *options.autoCommit);
  auto count = [&](Counter counter) { in.sqlState->Count(driver.prefix, counter); };
  std::unique_ptr<Channel> channel;
  if (options.table.empty() || !options.statement.empty()) {
    channel = OpenStatements(in, opening, options, opened.session, driver);
  } else {
    count(Counter::kDescribed);
    std::optional<UnknownColumn> unknown;
    std::optional<KeyTooLong> tooLong;
    try {
      channel = OpenTable(in, opening, options, opened.facts, opened.session, driver);
    } catch (const UnknownColumn& column) {
      unknown = column;
    } catch (const KeyTooLong& key) {
      tooLong = key;
    }
    if (tooLong) RaiseFailure(in, {FailureKind::kOther, tooLong->text, ""}, Error::Key);
    if (unknown) RefuseColumn(in, *opened.session, options, driver.prefix, *unknown);
  }
  count(Counter::kOpens);
  channel->trigger = options.trigger;
  return channel;
}

void DropTable(Interpreter& in, std::string_view name, const Driver& driver) {
  const Opened opened = ConnectTable(in, name, {}, driver);
  if (opened.facts.empty()) RaiseError(in, Error::NoFile);
  if (!LockOf(in, opened.options, *opened.session).TryLockExclusive()) RaiseError(in, Error::Busy);
  Guarded(in, [&] {
    Rows done;
    const std::string table = Table::NameFor(opened.options, opened.session->Kind(), driver.prefix);
    opened.session->Run(Statement("DROP TABLE " + table), done);
  });
}

}  // namespace vlt::sql
