// The common part of all channels to a database: the connection, and how its failures reach the program.
#pragma once

#include <optional>

#include "channels/channel.h"
#include "sql/engine/driver.h"
#include "sql/engine/session.h"

namespace vlt::sql {

// Fields that contain their own length don't exist here: they end with a separator, as usual.
inline char SeparatorOf(int separator) {
  return separator >= 0 ? static_cast<char>(separator) : '\x8A';
}

class SqlChannel : public Channel {
 public:
  SqlChannel(Interpreter& i, const Opening& opening, const Options& options, SessionPtr session,
             const Driver& driver)
      : Channel(i, *opening.kind),
        driver_(driver),
        options_(options),
        session_(std::move(session)),
        state_(i.sqlState) {}

  void Close() override { LeaveSession(in, std::move(session_)); }

 protected:
  void Run(const Statement& statement, Rows& rows) {
    const Statement& sent = Note(statement);
    Guarded(in, [&] { session_->Run(sent, rows); });
  }
  bool InTransaction() const { return state_->inTransaction || session_->HasOwnTransaction(); }
  void JoinTransaction();  // before a change, which an open transaction then contains
  void GiveUpJoining();    // nothing was changed after all

  // Keeps the statement for KEN( and the log. Returns it as the database gets it.
  const Statement& Note(const Statement& statement);
  void Count(Counter counter) { state_->Count(driver_.prefix, counter); }

  // For KEN(: returns the last statement, or with IND= the information that the number asks for.
  Answer Inform(const Request& request, const Rows::ColumnList& columns, std::string_view& text);
  // For READ with a negative IND=: returns a column of the answer, described in fields.
  Answer DescribeColumn(const Rows::ColumnList& columns, int64_t number, std::string& record) const;

  const Driver& driver_;
  const Options options_;
  SessionPtr session_;
  const std::shared_ptr<State> state_;
  std::string_view verb_ = "READ";  // of the program's statement, for DEBUGIT=

 private:
  std::string Tag() const;

  Statement lastStatement_;
  std::string shown_;
};

}  // namespace vlt::sql
