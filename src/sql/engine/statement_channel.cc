/*
 * Runs the program's own statements and returns their answers row by row. Execute notes the
 * statement, joins the transaction and then chooses: a transaction step, a change that runs
 * completely, or a statement whose answer comes in parts. rows_ holds the part that is here, and
 * rest_ is the source of the next ones; HasNext goes from one part to the other, and READ takes
 * one row at a time. StartOver comes before each new answer, since next_ and given_ belong to the
 * old one.
 */
#include <algorithm>

#include "base/text.h"
#include "sql/engine/channel.h"
#include "sql/engine/conversion.h"
#include "sql/engine/sql_channel.h"

namespace vlt::sql {
namespace {

constexpr int kBuffer = 16384;
constexpr int kLeastTextMax = 8192;
// An answer of 6000 rows comes in parts of up to 500, 5000 and 500 rows.
constexpr size_t kFirstRows = 500, kMoreRows = 5000;
constexpr Error kNotHere{98};
constexpr std::string_view kChanges[] = {"INSERT", "UPDATE", "DELETE", "REPLACE"};

bool IsChange(std::string_view text) {
  return std::ranges::any_of(
      kChanges, [text](std::string_view word) { return BeginsIgnoringCase(text, word); });
}

// Returns what a statement does with transactions. BEGIN also stands before procedures.
std::optional<Client::TransactionStep> TransactionStepIn(std::string_view text) {
  const std::string upper = MapBytes(text, kUpperCase);
  std::string_view rest = TrimLeft(upper);
  const std::string_view first = TakePart(rest, " ;");
  rest = TrimLeft(rest);
  const std::string_view second = TakePart(rest, " ;");
  // The blanks around the word keep "TRANS" from matching a part of "TRANSACTION".
  const auto isOne = [](std::string_view word, std::string_view words) {
    return words.find(' ' + std::string(word) + ' ') != words.npos;
  };
  // "begin tran;" gives BEGIN and TRAN and is a step. "BEGIN UPDATE ..." has a second word that
  // isn't listed, so it runs like other statements.
  const bool isPlain =
      second.empty() || isOne(second, " TRANSACTION TRAN WORK IMMEDIATE EXCLUSIVE DEFERRED ");
  if (!isPlain) return std::nullopt;
  if (first == "BEGIN" || (first == "START" && !second.empty()))
    return Client::TransactionStep::kBegin;
  if (isOne(first, " COMMIT END ")) return Client::TransactionStep::kCommit;
  return isOne(first, " ROLLBACK ABORT ") ? std::optional(Client::TransactionStep::kRollBack)
                                          : std::nullopt;
}

// WRITE runs a statement, READ returns the rows of its answer.
class StatementChannel : public SqlChannel {
 public:
  StatementChannel(Interpreter& i, const Opening& opening, const Options& options,
                   SessionPtr session, const Driver& driver)
      : SqlChannel(i, opening, options, std::move(session), driver),
        conversion_(options, kLeastTextMax, session_->Kind(), driver.prefix, i.arithmetic) {
    recordSize = bufferSize = opening.request.size > 0 ? opening.request.size : kBuffer;
  }

  Answer Write(const Request&, std::string_view record) override {
    NeedNoStatement();
    verb_ = "WRITE";
    Execute(TrimRight(TrimRight(record, '\0'), SeparatorOf(separator)));
    // A change with columns in its answer isn't a miss, even if it counts no rows.
    const bool isMiss = rows_.changed == 0 && rows_.Columns().empty() && IsChange(record);
    // This comes before missesAreFine is asked, so such a driver reports a miss as an error in
    // either case.
    if (driver_.prefix.failsOnNotice) {
      if (isMiss) rows_.notice = "No row was found";
      if (!rows_.notice.empty()) RaiseFailure(in, {FailureKind::kOther, rows_.notice, ""});
    }
    return isMiss && !options_.missesAreFine ? Answer::kNoRecord : Answer::kDone;
  }

  // With KEY=, READ asks something itself: "?" for the tables, "*" for the columns and "**" for the indexes of a table,
  // otherwise what the text says.
  Answer Read(const Request& request, std::string_view& record) override {
    verb_ = "READ";
    const bool namesRow =
        request.by == RecordBy::kKey || (request.by == RecordBy::kIndex && request.index >= 0);
    if (namesRow) NeedNoStatement();
    if (request.by == RecordBy::kKey && !Ask(request.key)) {
      record = {};
      return Answer::kDone;
    }
    // The statement of TSQL= runs at the first READ. If it fails, hasRun_ stays false, and the
    // next READ tries again.
    if (!hasRun_ && !options_.statement.empty()) Execute(options_.statement);
    if (!hasRun_ && driver_.prefix.readsNothing) return Answer::kNoRecord;
    if (!hasRun_) Refuse();
    if (request.by == RecordBy::kIndex && request.index < 0) {
      const Answer answer = DescribeColumn(rows_.Columns(), -request.index, record_);
      record = record_;
      return answer;
    }
    if (!HasNext()) return Answer::kEnd;
    record_.clear();
    std::string made;
    const char end = SeparatorOf(separator);
    for (size_t i = 0; i < rows_.Columns().size(); ++i) {
      // From here on, NULL can't be told from an empty string.
      const std::string_view value = rows_.At(next_, i).value_or("");
      record_.append(conversion_.AnswerText(rows_.Columns()[i], value, end, made)) += end;
    }
    // next_ counts in the current part, but given_ in the whole answer, which maxRows limits.
    ++next_;
    ++given_;
    record = record_;
    return Answer::kDone;
  }

  // A row can be read again as long as it is here.
  void MarkPosition() override { noted_ = {parts_, next_, given_}; }
  PositionRestorer SavePosition(bool) override {
    return [this, noted = noted_] {
      // If the position was noted behind row 500 of the first part, the next READ fetches the
      // second part. Going back then means the beginning of that part, with given_ at 500 again.
      // Another part later, the rows are gone, and the position stays as it is.
      if (parts_ != noted.part && parts_ != noted.part + 1) return;
      next_ = parts_ == noted.part ? noted.next : 0;
      given_ = noted.given;
    };
  }

  Answer Key(const Request& request, KeyOf which, std::string_view& key) override {
    if (which != KeyOf::kStep) Refuse();
    return Inform(request, rows_.Columns(), key);
  }
  Answer MoveToKey(const Request&) override { return Answer::kDone; }
  Answer MoveToIndex(const Request&) override {
    NeedNoStatement();
    return Answer::kDone;
  }
  // Returns how many rows the last statement has changed.
  Answer RecordNumber(const Request&, vlt::Number& number) override {
    number = std::max<int64_t>(rows_.changed, 0);
    return Answer::kDone;
  }
  void Close() override {
    // The rest of the answer still reads from the connection, so it goes before the connection is
    // given away.
    rest_.reset();
    SqlChannel::Close();
  }

 private:
  // With TSQL=, the rows of that statement come in their order, and nothing else runs.
  void NeedNoStatement() {
    if (!options_.statement.empty()) Refuse();
  }

  void StartOver() {
    rest_.reset();
    next_ = 0;
    given_ = 0;
    hasRun_ = true;
  }

  void Execute(std::string_view text) {
    StartOver();
    // Stays false until the statement has succeeded, so that a READ after a failure doesn't take
    // old rows for its answer.
    hasRun_ = false;
    Count(Counter::kCommands);
    Statement statement(text);
    statement.takesLiterals = true;
    const Statement& sent = Note(std::move(statement));
    Guarded(in, [&] {
      // Even a SELECT may change something through a function, so every statement joins. This also
      // raises state_->changes, so it must come before the next line, which takes over that count.
      JoinTransaction();
      if (!BeginsIgnoringCase(TrimLeft(text), "SELECT")) state_->allChangedAt = state_->changes;
      if (const auto step = TransactionStepIn(text))
        RunTransactionStep(*step, sent);
      else if (IsChange(text))
        session_->RunChange(sent, rows_);
      else
        rest_ = session_->Begin(sent, rows_, kFirstRows);
    });
    hasRun_ = true;
  }

  void RunTransactionStep(Client::TransactionStep step, const Statement& statement) {
    session_->RunTransactionStep(step, statement, rows_);
    if (step == Client::TransactionStep::kRollBack) state_->undoneAt = state_->changes;
    // While the interpreter has a transaction open, a COMMIT or ROLLBACK by statement isn't the
    // end of that one, so the holders aren't told yet.
    const bool isEnd = step != Client::TransactionStep::kBegin && !state_->inTransaction;
    if (isEnd) state_->TellHolders(step == Client::TransactionStep::kCommit);
  }

  // Returns false if there is nothing to read from the answer.
  bool Ask(std::string_view text) {
    using List = Client::List;
    const Prefix& prefix = driver_.prefix;
    const char first = text.empty() ? '\0' : text[0];
    if (first == '\0' && !prefix.listsColumns) Refuse();
    if (first == '!') text.remove_prefix(1);
    if (first == '\0' || first == '?' || first == '*') {
      if (!prefix.listsTables) Refuse(kNotHere);
      const bool isIndex = text.starts_with("**");
      const List what = first == '?' ? List::kTables : isIndex ? List::kIndexes : List::kColumns;
      // "**ITEMS" loses two characters and asks for the indexes of ITEMS, "*ITEMS" loses one and
      // asks for its columns, and after "?" nothing is left.
      text.remove_prefix(first == '*' ? 1 + isIndex : text.size());
      StartOver();
      Guarded(in, [&] { session_->Catalog(what, {"", std::string(text)}, rows_); });
      return true;
    }
    Execute(text);
    // With such a driver, a statement behind "!" runs, but READ then gives an empty record.
    return !(prefix.runsSilently && first == '!');
  }

  bool HasNext() {
    // A limit of 0 or less means that there is none.
    if (options_.maxRows > 0 && given_ >= options_.maxRows) return false;
    if (next_ < rows_.Count()) return true;
    if (!rest_) return false;
    rows_.ClearCells();
    ++parts_;
    next_ = 0;
    bool hasMore = false;
    Guarded(in, [&] { hasMore = session_->Read(*rest_, rows_, kMoreRows); });
    // The last part may still contain rows, so their count decides about the result, and not
    // hasMore.
    if (!hasMore) rest_.reset();
    return rows_.Count() > 0;
  }

  const Conversion conversion_;
  Rows rows_;
  std::unique_ptr<MoreRows> rest_;
  size_t next_ = 0;
  int given_ = 0;
  int parts_ = 0;  // parts of the answer that were here
  struct {
    int part = 0;
    size_t next = 0;
    int given = 0;
  } noted_;
  bool hasRun_ = false;
  std::string record_;
};

}  // namespace

std::unique_ptr<Channel> OpenStatements(Interpreter& in, const Opening& opening,
                                        const Options& options, SessionPtr session,
                                        const Driver& driver) {
  return std::make_unique<StatementChannel>(in, opening, options, std::move(session), driver);
}

}  // namespace vlt::sql
