#include "sql/engine/session.h"

#include <algorithm>

#include "channels/channels.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "platform/clock.h"
#include "platform/process.h"

namespace vlt::sql {
namespace {

const Failure kInterrupted{FailureKind::kOther, "Interrupted", ""};

// In a window, and if a port has taken the terminal's place, Ctrl+C arrives only at the wait point, which must also
// continue to show the window.
bool NeedsServing(Interpreter& in) {
  return IsRedirected(in) || EnvironmentValue("VLTTERM") == "window";
}

constexpr int kIdleFor = 10000;  // milliseconds

void DropIdle(Interpreter& in) {
  State& state = *in.sqlState;
  const int64_t since = Ticks() - kIdleFor;
  std::erase_if(state.idle, [since](const IdleSession& one) { return one.since <= since; });
  bool isAny = !state.idle.empty();
  for (const auto& known : state.sessions)
    if (const SessionPtr session = known.lock()) isAny |= session->KeepsSpare(since);
  if (!isAny) in.host->StopTimer(std::exchange(state.idleTimer, 0));
}

// Keeps an unused connection: in the state's list, or in that of another session.
void KeepIdle(Interpreter& in, std::vector<IdleSession>& idle, SessionPtr session) {
  idle.push_back({std::move(session), Ticks()});
  int& timer = in.sqlState->idleTimer;
  if (!timer) timer = in.host->StartTimer(kIdleFor, [&in] { DropIdle(in); });
}

std::unique_ptr<Client> ConnectAside(Interpreter& in, const Session::Connect& connect) {
  auto made = std::make_shared<std::unique_ptr<Client>>();
  if (!in.host->waitPoint().RunInBackground([made, connect] { *made = connect(); },
                                            WaitPoint::kForever))
    throw kInterrupted;
  return std::move(*made);
}

}  // namespace

Session::Session(Interpreter& in, const Connect& connect)
    : in_(in), connect_(connect), client_(ConnectAside(in, connect)), place_(client_->Place()) {
  Rows answer;
  if (!Kind().settings.empty()) Run(Statement(Kind().settings), answer);
  storesUnicode_ = Kind().storesUnicode || (answer.Count() && answer.Text(0, 0) == "UTF8");
  if (Kind().place.empty()) return;
  try {
    Run(Statement(Kind().place), answer);
    if (answer.Count()) place_ = answer.Text(0, 2);
  } catch (const Failure& failure) {  // not every user may ask that
    if (failure.kind != FailureKind::kOther) throw;
  }
}

void Session::Call(const std::function<void()>& work) {
  if (isUndone_)
    throw Failure{FailureKind::kOther,
                  "The database has rolled back the transaction: end it with TRANSACTION RESTORE",
                  ""};
  // No server waits for a lock, but most locks are held only for moments. A file is locked as a whole, so many programs
  // may want it, but none of them for long.
  const int patience = client_->Kind().isFile ? 2000 : 100;  // milliseconds
  std::optional<Failure> busy;
  in_.host->waitPoint().SaveFirst();
  in_.host->waitPoint().Retry(
      [&] {
        busy.reset();
        try {
          NeedsServing(in_) ? Watched(work) : work();
        } catch (const Failure& failure) {
          if (failure.kind == FailureKind::kLost) isUsable_ = false;
          if (failure.kind == FailureKind::kUndone && hasChanges_) isUndone_ = true;
          if (failure.kind != FailureKind::kBusy) throw;
          busy = failure;
        }
        return !busy;
      },
      patience);
  if (busy) throw *busy;
}

// Program code may run meanwhile and want the same connection: then it has to wait.
void Session::Watched(const std::function<void()>& work) {
  WaitPoint& wait = in_.host->waitPoint();
  wait.Until([this] { return !isRunning_ || SignalPending(); });
  if (isRunning_) throw kInterrupted;
  isRunning_ = true;
  const bool hasEnded = wait.RunInBackground(
      [this, &work] {
        struct Ending {
          std::atomic<bool>& isRunning;
          ~Ending() { isRunning = false; }
        } ending{isRunning_};
        work();
      },
      WaitPoint::kForever, [] {});  // the client itself cancels what runs if a signal waits
  if (!hasEnded) throw kInterrupted;
}

std::unique_ptr<MoreRows> Session::Begin(const Statement& statement, Rows& rows, size_t most) {
  std::unique_ptr<MoreRows> answer;
  Call([&] { answer = client_->Begin(statement, rows, most); });
  return answer;
}

bool Session::Read(MoreRows& answer, Rows& rows, size_t most) {
  bool hasMore = false;
  Call([&] { hasMore = answer.Read(rows, most); });
  return hasMore;
}

size_t Session::Catalog(Client::List what, const TableName& table, Rows& rows) {
  size_t names = 0;
  Call([&] { names = client_->Catalog(what, table, rows); });
  return names;
}

void Session::RunChange(const Statement& statement, Rows& rows, const Statement* oneRow) {
  static const Failure kSeveralRows{
      FailureKind::kOther, "Several rows of the table have this key, so none of them was changed",
      ""};
  // Without a transaction, a file may be busy when the change is done, and nobody knows then whether it counts.
  const bool endsHere = !hasChanges_ && !hasOwnTransaction_ && (oneRow || Kind().isFile);
  if (endsHere) BeginChange();
  try {
    // A transaction should not be rolled back for this, and some databases count only rows that become different.
    bool isThere = false;
    if (oneRow && (!endsHere || Kind().countsChanged)) {
      Run(*oneRow, rows);
      if (rows.Count() > 1) throw kSeveralRows;
      isThere = rows.Count() == 1;
    }
    Run(statement, rows);
    // Nobody else writes to a file meanwhile, but it doesn't count what the triggers of a view change.
    if (isThere && Kind().isFile && rows.changed == 0) rows.changed = 1;
    if (oneRow && rows.changed > 1) {
      isUndone_ = !endsHere;  // another row has come in between
      throw kSeveralRows;
    }
  } catch (const Failure&) {
    if (endsHere) GiveUp();
    throw;
  }
  if (endsHere) Finish();
}

void Session::RunTransactionStep(Client::TransactionStep step, const Statement& statement,
                                 Rows& rows) {
  if (Kind().begin.empty()) {  // its driver ends a transaction that it hasn't begun itself
    rows.Clear();
    Call([&] { client_->Transact(step); });
  } else {
    Run(statement, rows);
  }
  hasOwnTransaction_ = step == Client::TransactionStep::kBegin;
}

void Session::GiveUpOwnTransaction() {
  if (!std::exchange(hasOwnTransaction_, false)) return;
  try {
    Call([&] { client_->Transact(Client::TransactionStep::kRollBack); });
  } catch (const Failure&) {  // the transaction is gone with the connection
    isUsable_ = false;
  }
}

void Session::Transact(Client::TransactionStep step) {
  const bool isBegin = step == Client::TransactionStep::kBegin;
  Rows none;
  if (tables_ != Tables::kFree && isBegin) return Run(Statement("SET autocommit=0"), none);
  Call([&] { client_->Transact(step); });
  if (tables_ == Tables::kFree) return;
  Run(Statement("SET autocommit=1"), none);
  if (tables_ == Tables::kToBeFree) FreeTables();
}

void Session::LockTable(const std::string& table) {
  if (hasChanges_)
    throw Failure{FailureKind::kOther,
                  "LOCK would end the transaction here: use it before the first change", ""};
  Rows none;
  Run(Statement("LOCK TABLES " + table + " WRITE"), none);
  tables_ = Tables::kLocked;
}

void Session::UnlockTables() {
  if (hasChanges_)
    tables_ = Tables::kToBeFree;
  else
    FreeTables();
}

void Session::FreeTables() {
  Rows none;
  Run(Statement("UNLOCK TABLES"), none);
  tables_ = Tables::kFree;
}

void Session::Commit() {
  if (!hasChanges_) return;
  try {
    Transact(Client::TransactionStep::kCommit);
    hasChanges_ = false;
  } catch (const Failure& failure) {
    if (failure.kind != FailureKind::kBusy) GiveUp();
    throw;
  }
}

void Session::Finish() {
  try {
    Commit();
  } catch (const Failure&) {
    GiveUp();
    throw;
  }
}

void Session::GiveUp() {
  try {
    End(Client::TransactionStep::kRollBack);
  } catch (const Failure&) {  // the changes may be gone already
  }
}

void Session::RollBack() {
  End(Client::TransactionStep::kRollBack);
  if (Kind().remainders.empty() || !isUsable_) return;
  Rows told;
  Run(Statement(Kind().remainders), told);
  for (size_t row = 0; row < told.Count(); ++row)
    if (told.Text(row, 1) == std::to_string(Kind().remains))
      throw Failure{FailureKind::kOther, told.Text(row, 2), ""};
}

void Session::BeginChange() {
  if (hasChanges_ || hasOwnTransaction_) return;
  Transact(Client::TransactionStep::kBegin);
  hasChanges_ = true;
}

void Session::End(Client::TransactionStep how) {
  if (!std::exchange(hasChanges_, false)) return;
  const bool wasUndone = std::exchange(isUndone_, false);
  try {
    Transact(how);
  } catch (const Failure& failure) {
    const bool isOver = wasUndone || failure.kind == FailureKind::kLost;
    if (how != Client::TransactionStep::kRollBack || !isOver) throw;
  }
}

SessionPtr Session::LockRow(const Statement& select, Rows& row) {
  for (;;) {
    const bool isNew = spare_.empty();
    if (isNew) spare_.push_back({std::make_shared<Session>(in_, connect_), 0});
    const SessionPtr aside = std::move(spare_.back().session);
    spare_.pop_back();
    std::optional<Failure> failed;
    try {
      aside->BeginChange();
      aside->Run(select, row);
      return aside;
    } catch (const Failure& failure) {
      failed = failure;
    }
    // A connection that nobody has used for a while may be lost.
    if (failed->kind == FailureKind::kLost && !isNew) continue;
    if (aside->HasChanges()) EndRowLock(aside, Client::TransactionStep::kRollBack);
    throw *failed;
  }
}

void Session::EndRowLock(const SessionPtr& aside, Client::TransactionStep how) {
  aside->End(how);
  if (aside->IsUsable()) KeepIdle(in_, spare_, aside);
}

bool Session::KeepsSpare(int64_t since) {
  std::erase_if(spare_, [since](const IdleSession& one) { return one.since <= since; });
  return !spare_.empty();
}

SessionPtr OpenSession(Interpreter& in, const std::string& name, const std::string& login,
                       bool isAlone, const Session::Connect& connect, bool* isShared) {
  State& state = *in.sqlState;
  std::erase_if(state.sessions, [](const auto& session) { return session.expired(); });
  for (const auto& known : state.sessions) {
    SessionPtr session = known.lock();
    if (isAlone || session->name != name || !session->IsUsable()) continue;
    if (session->login != login && !login.empty()) continue;
    if (isShared) *isShared = true;
    return session;
  }
  auto session = std::make_shared<Session>(in, connect);
  if (!isAlone) {
    session->name = name;
    session->login = login;
  }
  state.sessions.push_back(session);
  return session;
}

// Connecting to a file takes no time, and the file may be erased.
void LeaveSession(Interpreter& in, SessionPtr session) {
  if (!session || session.use_count() > 1) return;
  session->GiveUpOwnTransaction();
  if (session->name.empty() || !session->IsUsable() || session->Kind().isFile) return;
  KeepIdle(in, in.sqlState->idle, std::move(session));
}

void RaiseFailure(Interpreter& in, const Failure& failure, Error error) {
  // The signal is the reason for the failure.
  if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
  if (failure.kind == FailureKind::kBusy) RaiseError(in, Error::Busy);
  if (failure.kind == FailureKind::kNoFile) error = Error::NoFile;
  RaiseErrorWithSystemText(in, error, failure.text);
}

namespace {

class Part : public TransactionPart {
 public:
  Part(Interpreter& in, std::shared_ptr<State> state) : in_(in), state_(std::move(state)) {}

  void Begin() override { state_->inTransaction = true; }
  void SetAutoCommit(bool on) override {
    if (on) EndAll(Client::TransactionStep::kCommit);
    state_->inTransaction = !on;
  }
  void Commit(const std::function<void()>& commitOthers) override {
    if (commitOthers) commitOthers();
    EndAll(Client::TransactionStep::kCommit);
  }
  void RollBack() override { EndAll(Client::TransactionStep::kRollBack); }
  bool HasChanges() const override { return !state_->changed.empty(); }

 private:
  // Returns why not all changes can count: a part of them is gone, or a server no longer answers.
  std::optional<Failure> Obstacle() const {
    if (!std::ranges::all_of(state_->changed, &Session::IsWhole))
      return Failure{FailureKind::kOther, "The database has rolled back the whole transaction", ""};
    for (const SessionPtr& session : state_->changed) {
      if (session->Kind().isFile) continue;
      try {
        Rows answer;
        session->Run(Statement("SELECT 1"), answer);
      } catch (const Failure& failure) {
        // Not every database knows this question.
        if (failure.kind == FailureKind::kLost || failure.kind == FailureKind::kUndone)
          return Failure{FailureKind::kOther,
                         "The database has not committed the transaction: " + failure.text, ""};
      }
    }
    return std::nullopt;
  }

  // Commits all changes, or none. Obstacles are found before the first database is asked to commit, except for failures
  // while they commit.
  void EndAll(Client::TransactionStep how) {
    ++state_->changes;
    std::optional<Failure> first;
    if (how == Client::TransactionStep::kCommit && (first = Obstacle()))
      how = Client::TransactionStep::kRollBack;
    std::string kept;
    while (!state_->changed.empty()) {
      const SessionPtr session = state_->changed.front();
      std::optional<Failure> failed;
      try {
        how == Client::TransactionStep::kCommit ? session->Commit() : session->RollBack();
        if (how == Client::TransactionStep::kCommit)
          kept = ". Another database has committed its part";
      } catch (const Failure& failure) {
        failed = failure;
      }
      if (failed && how == Client::TransactionStep::kCommit) {
        if (failed->kind == FailureKind::kBusy && kept.empty()) RaiseFailure(in_, *failed);
        if (failed->kind == FailureKind::kLost)
          failed->text += ". It is unknown whether the database has committed the transaction";
        failed->text += kept;
        how = Client::TransactionStep::kRollBack;
      }
      if (!first) first = failed;
      state_->changed.erase(state_->changed.begin());
    }
    if (how == Client::TransactionStep::kRollBack)
      state_->allChangedAt = state_->undoneAt = state_->changes;
    state_->inTransaction = false;
    state_->TellHolders(how == Client::TransactionStep::kCommit);
    if (!first) return;
    if (first->kind == FailureKind::kBusy)
      first->kind = FailureKind::kOther;  // the statement must not be retried
    RaiseFailure(in_, *first);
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
