#include "channels/transactions.h"

#include "channels/journal.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/parameter_names.h"

namespace vlt {
namespace {

// Does something with every part, also behind one that fails. Gives the first error.
template <typename Work>
std::optional<Error> WithAllParts(Interpreter& in, Work work) {
  std::optional<Error> first;
  for (const auto& part : StateOf(in).transactions.parts) {
    std::optional<Error> failed = Protected(in, [&] { work(*part); });
    if (!first) first = failed;
  }
  return first;
}

// All or none: when one fails, whatever waits in the others is taken back.
template <typename Work>
void SwitchAllParts(Interpreter& in, Work work) {
  std::optional<Error> failed = WithAllParts(in, work);
  if (!failed) return;
  WithAllParts(in, [](TransactionPart& part) { part.RollBack(); });
  StateOf(in).transactions.isOpen = StateOf(in).transactions.keepsOpen = false;
  RaiseError(in, *failed);
}

void Begin(Interpreter& in) {
  Transactions& t = StateOf(in).transactions;
  if (t.isOpen) return;
  SwitchAllParts(in, [](TransactionPart& part) { part.Begin(); });
  t.isOpen = true;
}

void End(Interpreter& in, void (TransactionPart::*how)()) {
  Transactions& t = StateOf(in).transactions;
  std::optional<Error> failed = WithAllParts(in, [&](TransactionPart& part) { (part.*how)(); });
  // What could not be saved still waits: for another try, or to be taken back.
  for (const auto& part : t.parts)
    if (failed && part->HasChanges()) RaiseError(in, *failed);
  t.isOpen = false;
  auto other = WithAllParts(in, [&](TransactionPart& part) { part.SetAutoCommit(!t.keepsOpen); });
  if (!failed) failed = other;
  if (failed) RaiseError(in, *failed);
}

}  // namespace

void SetAutoCommit(Interpreter& in, bool on) {
  StateOf(in).transactions.keepsOpen = !on;
  SwitchAllParts(in, [on](TransactionPart& part) { part.SetAutoCommit(on); });
}

namespace {

// ENABLE and DISABLE: all files take part in the journal, or the one named does.
void SetJournaled(Interpreter& in, Cursor& c, bool on) {
  if (c.Accept(Token::Star)) {
    if (on && !IsJournalOpen(in)) RaiseError(in, Error::NoJournal);
    in.parameters[param::kJournalAll] = on;
    return;
  }
  Channel& channel = OpenFile(in, kFileWorkChannel, c.Text(), {.anyJournal = true});
  std::optional<Error> failed = Protected(in, [&] {
    if (channel.readOnly) RaiseError(in, Error::NotAllowed);
    channel.SetJournaled(on);
  });
  CloseChannel(in, channel);
  if (failed) RaiseError(in, *failed);
}

void TransactionStatement(Interpreter& in, Cursor& c) {
  switch (c.Take()) {
    case Token::Begin:
      Begin(in);
      break;
    case Token::Save:
      End(in, &TransactionPart::Commit);
      break;
    case Token::Restore:
      End(in, &TransactionPart::RollBack);
      break;
    case Token::Read: {
      Place place = c.Target();
      Store(in, place, Value(StateOf(in).transactions.isOpen ? 1 : 0));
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
  StateOf(in).transactions.parts.push_back(std::move(part));
}

void RollBackAtEnd(Interpreter& in) {
  Transactions& t = StateOf(in).transactions;
  bool hasChanges = false;
  for (const auto& part : t.parts) hasChanges |= part->HasChanges();
  if (hasChanges && !in.IsRunningProgram() && !std::exchange(t.hasWarned, true))
    RaiseError(in, Error::TransactionOpen);
  t.hasWarned = false;
  RollBackAll(in);
}

void RollBackAll(Interpreter& in) {
  const Transactions& t = StateOf(in).transactions;
  if (t.isOpen || t.keepsOpen) End(in, &TransactionPart::RollBack);
}

void RegisterTransactionStatements(Interpreter& in) {
  in.handlers.Set(Token::Transaction, TransactionStatement);
}

}  // namespace vlt
