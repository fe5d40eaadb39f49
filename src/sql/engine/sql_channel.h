// What all channels to a database share: the connection, and how its failures reach the program.
#pragma once

#include <optional>

#include "channels/channel.h"
#include "sql/engine/session.h"

namespace vlt::sql {

// Fields that carry their own length are none here: they end as usual.
inline char SeparatorOf(int separator) {
  return separator >= 0 ? static_cast<char>(separator) : '\x8A';
}

class SqlChannel : public Channel {
 public:
  SqlChannel(Interpreter& i, const Opening& opening, SessionPtr session,
             std::shared_ptr<State> state)
      : Channel(i, *opening.kind), session_(std::move(session)), state_(std::move(state)) {}

  void Close() override { LeaveSession(in, std::move(session_)); }

 protected:
  void Run(const Statement& statement, Rows& rows) {
    lastStatement_ = statement;
    Guarded([&] { session_->Run(statement, rows); });
  }

  // A change waits for the end of an open transaction.
  void Change(const Statement& statement, Rows& rows) {
    lastStatement_ = statement;
    Guarded([&] { RunChange(statement, rows); });
  }
  void RunChange(const Statement& statement, Rows& rows) {
    if (holder_ && holder_->HasChanges()) return holder_->Run(statement, rows);
    if (state_->inTransaction && !session_->HasChanges()) {
      session_->BeginChange(true);
      state_->changed.push_back(session_);
    }
    session_->Run(statement, rows);
  }

  template <typename Work>
  void Guarded(Work work) {
    std::optional<Failure> failed;
    try {
      work();
    } catch (const Failure& failure) {
      failed = failure;
    }
    if (failed) RaiseFailure(in, *failed);
  }

  std::string_view ShownStatement() {
    shown_ = lastStatement_.Shown();
    if (shown_.empty()) Refuse();
    return shown_;
  }

  SessionPtr session_;
  SessionPtr holder_;  // has a record that EXTRACT holds
  const std::shared_ptr<State> state_;
  Statement lastStatement_;

 private:
  std::string shown_;
};

}  // namespace vlt::sql
