/*
 * Runs statements through ODBC for one connection, and keeps prepared ones so that a repeated text
 * need not be prepared again. Run looks up the text in the list, executes it, fetches the whole
 * answer and closes it, which leaves the statement ready for the next time. Begin is for answers
 * that are read in parts: each gets a statement outside the list, owned by the object that it
 * returns. Statements that define tables empty the list, and one that fails as outdated is
 * forgotten and prepared once more. Catalog asks the driver about tables and filters what it
 * reports.
 */
#include "sql/client/odbc.h"

#include <algorithm>
#include <list>

#include "base/text.h"
#include "sql/client/odbc/link.h"
#include "sql/client/odbc/prepared.h"

namespace vlt::sql {
namespace {

using odbc::Calls;
using odbc::LengthOf;
using odbc::Link;
using odbc::Prepared;
using odbc::ToWide;
using odbc::WideText;

// Returns true if a statement may change tables for which others were prepared.
bool DefinesTables(std::string_view text) {
  // Only the first word counts, in any case of letters: "  create index" matches, while a text
  // that begins with a comment doesn't. A match too many only costs preparing statements again.
  constexpr std::string_view kWords[] = {"CREATE", "ALTER", "DROP"};
  return std::ranges::any_of(kWords, [text = TrimLeft(text)](std::string_view word) {
    return BeginsIgnoringCase(text, word);
  });
}

class Connection : public OdbcClient {
 public:
  explicit Connection(const Login& login) : link_(login) {}

  const Database& Kind() const override { return link_.Kind(); }
  std::string Place() const override {
    return link_.Info(SQL_SERVER_NAME) + '/' + link_.Info(SQL_DATABASE_NAME);
  }
  std::string DatabaseName() const override { return link_.Info(SQL_DBMS_NAME); }
  std::vector<const void*> Handles() const override {
    // The last one is the statement used most recently, or null before the first one and after the
    // list was emptied.
    return {link_.Environment(), link_.Connection(),
            prepared_.empty() ? nullptr : prepared_.front().Handle()};
  }

  void Run(const Statement& statement, Rows& rows) override {
    // RunPrepared has already forgotten the outdated statement when its failure arrives here, so
    // the second call finds nothing in the list and prepares the text anew. Execute clears the
    // rows first, so those of the first attempt don't stay. A second failure goes to the caller.
    try {
      RunPrepared(statement, rows);
    } catch (const Failure& failure) {
      if (failure.kind != FailureKind::kOutdated) throw;
      RunPrepared(statement, rows);  // it is prepared again
    }
  }

  std::unique_ptr<MoreRows> Begin(const Statement& statement, Rows& rows, size_t most) override {
    // Null as the result means that all rows are already there. Otherwise the caller reads on
    // through the returned object, and the statement stays open until that is destroyed.
    std::unique_ptr<OpenAnswer> answer = Open(statement);
    answer->prepared.Execute(statement, rows);
    // The answer's own statement isn't in the list, so it survives this.
    if (DefinesTables(statement.Text())) prepared_.clear();
    // While an answer from a file is open, nobody else can write there.
    if (!answer->Read(rows, Kind().isFile ? SIZE_MAX : most)) return nullptr;
    return answer;
  }

  // Returns the position, from zero, of the column that holds the wanted names: 2 for tables, 3
  // for columns and primary keys, 5 for indexes.
  size_t Catalog(List what, const TableName& table, Rows& rows) override {
    constexpr size_t kTable = 2;
    Prepared list(link_);
    const Calls& odbc = link_.odbc;
    // Where schemas are catalogs, the schema given goes into the catalog's argument, and the one
    // for the schema stays empty.
    const bool isCatalog = Kind().schemasAreCatalogs && !table.schema.empty();
    WideText name = ToWide(table.name), inSchema = ToWide(isCatalog ? "" : table.schema);
    // A null pointer means no restriction, whereas an empty string would ask for objects that have
    // no schema or catalog. The pointers lead into the wide texts, which must live until the call.
    const auto given = [](WideText& wide) { return wide.empty() ? nullptr : wide.data(); };
    SQLWCHAR *text = given(name), *schema = given(inSchema);
    const SQLSMALLINT size = LengthOf(name), schemaSize = LengthOf(inSchema);
    WideText base = !listedCatalog.empty() ? ToWide(listedCatalog)
                    : isCatalog            ? ToWide(table.schema)
                    : Kind().hasCatalogs   ? ToWide(link_.Info(SQL_DATABASE_NAME))
                                           : WideText();
    SQLWCHAR* catalog = given(base);
    const SQLSMALLINT inCatalog = LengthOf(base);
    const Watch::Running running = link_.Watched(list.Handle());
    Rows all;
    // Stays an error if no case applies, so that Check throws.
    SQLRETURN done = SQL_ERROR;
    size_t names = kTable;
    switch (what) {
      case List::kTables:
        done = odbc.SQLTablesW(list.Handle(), catalog, inCatalog, schema, schemaSize, text, size,
                               nullptr, 0);
        break;
      case List::kColumns:
        done = odbc.SQLColumnsW(list.Handle(), catalog, inCatalog, schema, schemaSize, text, size,
                                nullptr, 0);
        names = 3;
        break;
      case List::kIndexes:
        done = odbc.SQLStatisticsW(list.Handle(), catalog, inCatalog, schema, schemaSize, text,
                                   size, SQL_INDEX_ALL, SQL_QUICK);
        names = 5;
        break;
      case List::kPrimaryKey:
        done =
            odbc.SQLPrimaryKeysW(list.Handle(), catalog, inCatalog, schema, schemaSize, text, size);
        names = 3;
    }
    link_.Check(list.Handle(), done);
    // Has to come before Fetch, which returns no rows as long as the columns are unknown.
    list.Describe(all);
    list.Fetch(all, SIZE_MAX);
    // The database took the name as a pattern, in which _ stands for any character.
    rows.Clear();
    rows.SetColumns(all.SharedColumns());
    // Asked for a_b, the database may report axb as well, which is dropped here. Without a name,
    // every row stays.
    for (size_t row = 0; row < all.Count(); ++row)
      if (!text || EqualIgnoringCase(all.Text(row, kTable), table.name)) rows.AddRow(all, row);
    // If nothing was found, the names are tried again as the database folds them. The search ends
    // when folding changes neither of them.
    const TableName folded{FoldName(table.schema, Kind()), FoldName(table.name, Kind())};
    const bool isOther = folded.name != table.name || folded.schema != table.schema;
    return rows.Count() == 0 && isOther ? Catalog(what, folded, rows) : names;
  }

  // Databases without a statement to begin a transaction have an attribute of the connection for that.
  void Transact(TransactionStep step) override {
    if (!Kind().begin.empty()) return Client::Transact(step);
    if (step == TransactionStep::kBegin) return Set(SQL_ATTR_AUTOCOMMIT, SQL_AUTOCOMMIT_OFF);
    // This must precede the return to automatic commits, which itself commits an open transaction:
    // a rollback would come too late. If it fails, automatic commits stay off.
    link_.End(step == TransactionStep::kCommit ? SQL_COMMIT : SQL_ROLLBACK);
    Set(SQL_ATTR_AUTOCOMMIT, SQL_AUTOCOMMIT_ON);
  }

  void Set(int attribute, uintptr_t value) override { link_.Set(attribute, value); }
  void SetCatalog(const std::string& name) override { link_.SetCatalog(name); }
  void SetTimeLimit(int seconds) override { link_.SetTimeLimit(seconds); }

  // The returned number is the first parameter, so the values follow from the second on. Execute
  // learns that from its last argument, the count of parameters that are already bound.
  int64_t Call(const std::string& procedure, const std::vector<Value>& values) override {
    Statement call("{? = call " + procedure + "(");
    for (size_t i = 0; i < values.size(); ++i) {
      if (i) call += ",";
      call.Add(values[i], ValueKind::kText);
    }
    call += ")}";
    Prepared& prepared = Find(call.Text());
    // The driver keeps the addresses of these two and writes there later, so they must exist until
    // Close resets the parameters.
    SQLINTEGER result = 0;
    SQLLEN length = 0;
    Rows none;
    link_.Check(prepared.Handle(),
                link_.odbc.SQLBindParameter(prepared.Handle(), 1, SQL_PARAM_OUTPUT, SQL_C_SLONG,
                                            SQL_INTEGER, 0, 0, &result, sizeof result, &length));
    try {
      // Answers of the procedure itself are skipped. A driver may set the returned number only
      // after the last of them.
      prepared.Execute(call, none, 1);
      while (SQL_SUCCEEDED(link_.odbc.SQLMoreResults(prepared.Handle()))) continue;
    } catch (const Failure&) {
      // Without this, the statement would stay in the list with addresses of variables that are
      // gone.
      prepared.Close();
      throw;
    }
    prepared.Close();
    return result;
  }

 private:
  // A 25th text pushes out the one that was not used for the longest time.
  static constexpr size_t kMostPrepared = 24;

  // Has a statement of its own, since others may run the same one meanwhile.
  struct OpenAnswer : MoreRows {
    OpenAnswer(Link& link, const std::string& text) : prepared(link, text, false) {}
    ~OpenAnswer() override { prepared.Close(); }
    bool Read(Rows& rows, size_t most) override { return prepared.Fetch(rows, most); }
    Prepared prepared;
  };

  // A calculated column of a file has a type of its own in each row, which the driver doesn't report. So it is
  // requested as SQL writes it, which is only possible in a SELECT.
  std::unique_ptr<OpenAnswer> Open(const Statement& statement) {
    const std::string& text = statement.Text();
    auto answer = std::make_unique<OpenAnswer>(link_, text);
    // The plain statement is enough if the caller can't take literals or the database has no way
    // to write them.
    if (!statement.takesLiterals || Kind().literalBegin.empty()) return answer;
    Rows described;
    answer->prepared.Describe(described);
    auto columns = std::make_shared<Rows::ColumnList>(described.Columns());
    std::string names, values;
    for (ColumnFacts& column : *columns) {
      column.isLiteral = column.hasNoType && column.isCalculated;
      // The length of the list so far makes each name unique: c0, then c3 after "c0,", then c6
      // after "c0,c3,".
      const std::string name = 'c' + std::to_string(names.size());
      names += name + ',';
      values += column.isLiteral ? Kind().AsLiteral(name) + ',' : name + ',';
    }
    if (std::ranges::none_of(*columns, &ColumnFacts::isLiteral)) return answer;
    names.pop_back();
    values.pop_back();
    // The text will stand in parentheses, where a semicolon can't be: "SELECT 1; " becomes "SELECT
    // 1".
    const std::string_view select =
        std::string_view(text).substr(0, text.find_last_not_of("; \n") + 1);
    try {
      // For "SELECT a, b+1 FROM t", the inner SELECT stays as it is, its columns are called c0 and
      // c3, and the outer one requests c0 as it is and c3 as a literal. The line break before the
      // parenthesis ends a comment that may be in the last line.
      auto typed = std::make_unique<OpenAnswer>(link_, "WITH \"the answer\"(" + names + ") AS (" +
                                                           std::string(select) + "\n) SELECT " +
                                                           values + " FROM \"the answer\"");
      // Keeps the facts of the original columns, so that the caller sees their names and not c0
      // and c3. Describe leaves them alone, as their number is the same.
      typed->prepared.SetColumns(std::move(columns));
      return typed;
    } catch (const Failure&) {  // it is a PRAGMA, or there are several statements
      // Nothing was executed so far, so the first answer can still be used.
      return answer;
    }
  }

  void RunPrepared(const Statement& statement, Rows& rows) {
    Prepared& prepared = Find(statement.Text());
    try {
      prepared.Execute(statement, rows);
      prepared.Fetch(rows, SIZE_MAX);
      prepared.Close();
      // Comes last, since it also destroys the statement that the reference stands for.
      if (DefinesTables(statement.Text())) prepared_.clear();
    } catch (const Failure& failure) {
      // Other failures may come from a changed table, too.
      prepared.Close();
      // The statement was closed before, as the reference is invalid after Forget.
      if (failure.kind == FailureKind::kOther || failure.kind == FailureKind::kOutdated)
        Forget(prepared);
      throw;
    }
  }

  // The most recently used one comes first.
  Prepared& Find(const std::string& text) {
    for (auto at = prepared_.begin(); at != prepared_.end(); ++at) {
      if (at->Text() != text) continue;
      // Moves the element without copying it, so references and the addresses that the driver has
      // remain valid.
      prepared_.splice(prepared_.begin(), prepared_, at);
      return *at;
    }
    // If preparing fails, the list stays as it was.
    prepared_.emplace_front(link_, text, Kind().givesBlocks);
    if (prepared_.size() > kMostPrepared) prepared_.pop_back();
    return prepared_.front();
  }
  void Forget(const Prepared& prepared) {
    // Compares addresses, so exactly this statement goes.
    prepared_.remove_if([&prepared](const Prepared& one) { return &one == &prepared; });
  }

  // Declared before the statements, so that it is destroyed after them: they use the connection.
  Link link_;
  std::list<Prepared> prepared_;
};

}  // namespace

std::string QuoteForOdbc(const std::string& value) {
  // A value without these characters needs no braces. Otherwise a closing brace is doubled: a;b}
  // becomes {a;b}}}.
  if (value.find_first_of(";{}=") == value.npos) return value;
  std::string quoted = "{";
  for (char c : value) quoted.append(c == '}' ? 2 : 1, c);
  return quoted + '}';
}

std::unique_ptr<OdbcClient> ConnectOdbc(const Login& login) {
  return std::make_unique<Connection>(login);
}

}  // namespace vlt::sql
