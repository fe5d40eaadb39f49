#include "base/text.h"
#include "sql/engine/channel.h"
#include "sql/engine/sql_channel.h"

namespace vlt::sql {
namespace {

constexpr int kBuffer = 16384;

// WRITE runs a statement, READ gives the rows of its answer.
class StatementChannel : public SqlChannel {
 public:
  StatementChannel(Interpreter& i, const Opening& opening, const Options& options,
                   SessionPtr session, std::shared_ptr<State> state)
      : SqlChannel(i, opening, std::move(session), std::move(state)), options_(options) {
    recordSize = bufferSize = opening.request.size > 0 ? opening.request.size : kBuffer;
  }

  Answer Write(const Request&, std::string_view record) override {
    if (!options_.statement.empty()) Refuse();
    Execute(TrimRight(TrimRight(record, '\0'), SeparatorOf(separator)));
    return rows_.changed == 0 && !options_.missesAreFine ? Answer::kNoRecord : Answer::kDone;
  }

  Answer Read(const Request&, std::string_view& record) override {
    if (!hasRun_ && !options_.statement.empty()) Execute(options_.statement);
    if (!hasRun_) return Answer::kNoRecord;
    if (next_ >= rows_.Count()) return Answer::kEnd;
    record_.clear();
    for (size_t i = 0; i < rows_.columns.size(); ++i) {
      std::string_view value = rows_.At(next_, i).value_or("");
      record_.append(options_.keepsBlanks ? value : TrimRight(value)) += SeparatorOf(separator);
    }
    ++next_;
    record = record_;
    return Answer::kDone;
  }

  Answer Key(const Request&, KeyOf which, std::string_view& key) override {
    if (which != KeyOf::kStep) Refuse();
    key = ShownStatement();
    return Answer::kDone;
  }
  // How many rows the last statement has changed.
  Answer RecordNumber(const Request&, vlt::Number& number) override {
    number = std::max<int64_t>(rows_.changed, 0);
    return Answer::kDone;
  }

 private:
  void Execute(std::string_view text) {
    Statement statement;
    statement += text;
    next_ = 0;
    Change(statement, rows_);
    hasRun_ = true;
  }

  const Options options_;
  Rows rows_;
  size_t next_ = 0;
  bool hasRun_ = false;
  std::string record_;
};

}  // namespace

std::unique_ptr<Channel> OpenStatements(Interpreter& in, const Opening& opening,
                                        const Options& options, SessionPtr session) {
  return std::make_unique<StatementChannel>(in, opening, options, std::move(session), in.sqlState);
}

}  // namespace vlt::sql
