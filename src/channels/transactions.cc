#include "channels/transactions.h"

#include <algorithm>

#include "channels/journal.h"
#include "channels/loop_positions.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/update_logs.h"
#include "core/parameter_names.h"
#include "core/ports.h"

namespace vlt {
namespace {

// Runs `work` on every part, also after one that fails. Returns the first error.
template <typename Work>
std::optional<Error> WithAllParts(Interpreter& in, Work work) {
  std::optional<Error> first;
  for (const auto& part : StateOf(in).transactions->parts) {
    std::optional<Error> failed = CatchError(in, [&] { work(*part); });
    if (!first) first = failed;
  }
  return first;
}

// Runs `work` on all parts or none: if one fails, what is pending in the others is rolled back.
template <typename Work>
void SwitchAllParts(Interpreter& in, Work work) {
  std::optional<Error> failed = WithAllParts(in, work);
  if (!failed) return;
  WithAllParts(in, [](TransactionPart& part) { part.RollBack(); });
  StateOf(in).transactions->open.reset();
  StateOf(in).transactions->keepsOpen = false;
  RaiseError(in, *failed);
}

void Begin(Interpreter& in) {
  Transactions& t = *StateOf(in).transactions;
  const CallbackScheduler& callbackScheduler = in.host->waitPoint().callbackScheduler();
  if (t.open && t.owner != callbackScheduler.current() && callbackScheduler.IsRunning(t.owner))
    t.partners.push_back(callbackScheduler.current());
  else
    t.owner = callbackScheduler.current();  // perhaps of one that a callback has left open
  if (t.open) return;
  SwitchAllParts(in, [](TransactionPart& part) { part.Begin(); });
  t.open.emplace();
  ++t.number;
  t.blocksCallbacks = true;
}

// Commits the parts from `first` on. Sets isLost if changes that failed are gone, as those of a database are.
void CommitFrom(Interpreter& in, size_t first, bool& isLost) {
  const auto& parts = StateOf(in).transactions->parts;
  if (first == parts.size()) return;
  const std::function<void()> others = [&] { CommitFrom(in, first + 1, isLost); };
  const bool othersWait =
      std::any_of(parts.begin() + static_cast<ptrdiff_t>(first) + 1, parts.end(),
                  [](const auto& part) { return part->HasChanges(); });
  TransactionPart& part = *parts[first];
  try {
    part.Commit(othersWait ? others : nullptr);
  } catch (...) {
    isLost |= !part.HasChanges();
    throw;
  }
  if (!othersWait) others();
}

void End(Interpreter& in, bool isValid) {
  Transactions& t = *StateOf(in).transactions;
  bool isLost = !isValid;
  std::optional<Error> failed;
  if (isValid) failed = CatchError(in, [&] { CommitFrom(in, 0, isLost); });
  if (isLost) {
    ++StateOf(in).rollBacks;
    LoopsOf(in).RollBack();
    auto other = WithAllParts(in, [](TransactionPart& part) { part.RollBack(); });
    if (!failed) failed = other;
  }
  // Changes that could not be saved stay pending: the program can try again, or roll them back.
  for (const auto& part : t.parts)
    if (failed && part->HasChanges()) RaiseError(in, *failed);
  t.open.reset();
  LoopsOf(in).Commit();
  if (InterruptPending()) in.Request(0);
  t.partners.clear();
  in.host->CallbacksUnblocked();
  auto other = WithAllParts(in, [&](TransactionPart& part) { part.SetAutoCommit(!t.keepsOpen); });
  if (!failed) failed = other;
  if (failed) RaiseError(in, *failed);
}

// Returns true if a callback ends a transaction that it has begun within one of interrupted code, which alone can end
// it. SAVE does nothing more then, and RESTORE raises an error.
bool EndsPartOnly(Interpreter& in, bool isValid) {
  std::vector<int>& partners = StateOf(in).transactions->partners;
  const int current = in.host->waitPoint().callbackScheduler().current();
  if (std::ranges::find(partners, current) == partners.end()) return false;
  if (!isValid)
    RaiseErrorWithHint(
        in, Error::SystemCall,
        "This method can't undo the transaction of the program that it has interrupted");
  std::erase(partners, current);
  return true;
}

}  // namespace

void SetAutoCommit(Interpreter& in, bool on) {
  StateOf(in).transactions->keepsOpen = !on;
  SwitchAllParts(in, [on](TransactionPart& part) { part.SetAutoCommit(on); });
}

namespace {

// ENABLE and DISABLE: sets whether all files (*) take part in the journal, or whether the one named does.
void SetJournaled(Interpreter& in, Cursor& c, bool on) {
  if (c.Accept(Token::Star)) {
    if (on && !IsJournalOpen(in)) RaiseError(in, Error::NoJournal);
    in.parameters[param::kJournalAll] = on;
    return;
  }
  Channel& channel = OpenFile(in, kFileWorkChannel, c.Text(), {.anyJournal = true});
  WorkAndClose(in, channel, [&] {
    RequireWritable(channel);
    channel.SetJournaled(on);
  });
}

void TransactionStatement(Interpreter& in, Cursor& c) {
  switch (c.Take()) {
    case Token::Begin:
      Begin(in);
      break;
    case Token::Save:
      if (!EndsPartOnly(in, true)) End(in, true);
      break;
    case Token::Restore:
      if (!EndsPartOnly(in, false)) End(in, false);
      break;
    case Token::Read: {
      Place place = c.Target();
      Store(in, place, Value(IsTransactionOpen(in) ? 1 : 0));
      break;
    }
    case Token::Auto:
      SetAutoCommit(in, c.Take() == Token::On);
      break;
    case Token::Open:
      OpenJournal(in, c.Text());
      break;
    case Token::Close:
      CloseJournal(in);
      break;
    case Token::Write:
      AppendToJournal(in, JournalKind::kText, c.Text());
      break;
    case Token::Enable:
      SetJournaled(in, c, true);
      break;
    case Token::Disable:
      SetJournaled(in, c, false);
      break;
    case Token::Update:
      SetUpdateList(in, c.Text());
      break;
    case Token::Directory:
      SetUpdateFolder(in, c.Text());
      break;
    default:
      RaiseError(in, Error::Syntax);
  }
  c.ErrClause();
}

}  // namespace

void AddTransactionPart(Interpreter& in, std::unique_ptr<TransactionPart> part) {
  StateOf(in).transactions->parts.push_back(std::move(part));
}

bool IsTransactionOpen(Interpreter& in) {
  return StateOf(in).transactions->open.has_value();
}

int64_t OpenTransaction(Interpreter& in) {
  return IsTransactionOpen(in) ? StateOf(in).transactions->number : 0;
}

void RollBackAtEnd(Interpreter& in) {
  Transactions& t = *StateOf(in).transactions;
  bool hasChanges = false;
  for (const auto& part : t.parts) hasChanges |= part->HasChanges();
  if (hasChanges && !in.IsRunningProgram() && !std::exchange(t.hasWarned, true))
    RaiseErrorWithHint(in, Error::TransactionOpen,
                       "TRANSACTION SAVE saves its changes, TRANSACTION RESTORE undoes them");
  t.hasWarned = false;
  RollBackAll(in);
}

void RollBackAll(Interpreter& in) {
  const Transactions& t = *StateOf(in).transactions;
  if (t.open || t.keepsOpen) End(in, false);
}

void RegisterTransactionStatements(Interpreter& in) {
  in.handlers.Set(Token::Transaction, TransactionStatement);
}

}  // namespace vlt
