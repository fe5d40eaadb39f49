#include "sql/engine/session.h"

#include <algorithm>

#include "core/ports.h"
#include "core/waiting.h"
#include "platform/clock.h"

namespace vlt::sql {

Session::Session(std::string name, std::unique_ptr<Client> client)
    : name_(std::move(name)), client_(std::move(client)), place_(client_->Place()) {
  Rows answer;
  if (!Kind().settings.empty()) Run(Statement() += Kind().settings, answer);
  if (Kind().place.empty()) return;
  Run(Statement() += Kind().place, answer);
  if (answer.Count()) place_ = answer.At(0, 2).value_or("");
}

void Session::Run(const Statement& statement, Rows& rows) {
  if (isUndone_)
    throw Failure{Trouble::kOther, "The database has taken the transaction back: RESTORE ends it"};
  try {
    client_->Run(statement, rows);
  } catch (const Failure& failure) {
    if (failure.trouble == Trouble::kLost) isUsable_ = false;
    if (failure.trouble == Trouble::kUndone && hasChanges_) isUndone_ = true;
    throw;
  }
}

void Session::BeginChange(bool inTransaction) {
  if (!inTransaction || hasChanges_) return;
  Statement begin;
  begin += Kind().begin;
  Rows none;
  Run(begin, none);
  hasChanges_ = true;
}

void Session::End(const char* how) {
  if (!std::exchange(hasChanges_, false)) return;
  const bool wasUndone = std::exchange(isUndone_, false);
  Statement end;
  end += wasUndone ? "ROLLBACK" : how;
  Rows none;
  Run(end, none);
  if (wasUndone && std::string_view(how) != "ROLLBACK")
    throw Failure{Trouble::kOther, "The database has taken the whole transaction back"};
}

SessionPtr OpenSession(State& state, const std::string& name, bool isAlone,
                       const std::function<std::unique_ptr<Client>()>& connect) {
  std::erase_if(state.sessions, [](const auto& session) { return session.expired(); });
  if (!isAlone)
    for (const auto& known : state.sessions)
      if (SessionPtr session = known.lock(); session->Name() == name && session->IsUsable())
        return session;
  auto session = std::make_shared<Session>(isAlone ? std::string() : name, connect());
  state.sessions.push_back(session);
  return session;
}

namespace {

constexpr int kIdleFor = 10000;  // milliseconds

void DropIdle(Interpreter& in) {
  State& state = *in.sqlState;
  const int64_t now = Ticks();
  std::erase_if(state.idle, [now](const IdleSession& one) { return now - one.since >= kIdleFor; });
  if (state.idle.empty()) in.host->StopTimer(std::exchange(state.idleTimer, 0));
}

}  // namespace

// What lies in a file takes no time to connect, and the file may be erased.
void LeaveSession(Interpreter& in, SessionPtr session) {
  if (!session || session.use_count() > 1 || session->Name().empty() || !session->IsUsable() ||
      !session->Kind().place.empty())
    return;
  State& state = *in.sqlState;
  state.idle.push_back({std::move(session), Ticks()});
  if (!state.idleTimer) state.idleTimer = in.host->StartTimer(kIdleFor, [&in] { DropIdle(in); });
}

void RaiseFailure(Interpreter& in, const Failure& failure) {
  if (failure.trouble == Trouble::kBusy) RaiseError(in, Error::Busy);
  if (TakeSignals(in)) RaiseError(in, Error::Interrupted);  // that is why it has failed
  in.errors.apiText = failure.text;
  in.errors.apiTextOf = static_cast<int>(Error::SystemCall);
  RaiseError(in, Error::SystemCall);
}

namespace {

class Part : public TransactionPart {
 public:
  Part(Interpreter& in, std::shared_ptr<State> state) : in_(in), state_(std::move(state)) {}

  void Begin() override { state_->inTransaction = true; }
  void SetAutoCommit(bool on) override {
    if (on) EndAll("COMMIT");
    state_->inTransaction = !on;
  }
  void Commit() override { EndAll("COMMIT"); }
  void RollBack() override { EndAll("ROLLBACK"); }
  bool HasChanges() const override { return !state_->changed.empty(); }

 private:
  // Also those behind one that fails.
  void EndAll(const char* how) {
    state_->inTransaction = false;
    std::optional<Failure> first;
    for (const SessionPtr& session : std::exchange(state_->changed, {})) {
      try {
        session->End(how);
      } catch (const Failure& failure) {
        if (!first) first = failure;
      }
    }
    if (first) RaiseFailure(in_, *first);
  }

  Interpreter& in_;
  const std::shared_ptr<State> state_;
};

}  // namespace

std::unique_ptr<TransactionPart> MakeTransactionPart(Interpreter& in,
                                                     std::shared_ptr<State> state) {
  return std::make_unique<Part>(in, std::move(state));
}

}  // namespace vlt::sql
