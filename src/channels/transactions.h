// Transactions over all files and databases that know them. Each engine takes part by an object
// that it enters at start-up.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/interpreter.h"
#include "platform/held_interrupts.h"

namespace vlt {

class TransactionPart {
 public:
  virtual ~TransactionPart() = default;

  // From now on changes wait for Commit or RollBack, which end the transaction.
  virtual void Begin() = 0;
  // For databases: outside of transactions too changes wait, or count at once again.
  virtual void SetAutoCommit(bool /*on*/) {}
  // All or none: when these changes have their room and nothing can keep them back any more, but before they
  // count, commitOthers commits the parts behind this one. Should it throw, these changes go on waiting. It is
  // empty when the others have none.
  virtual void Commit(const std::function<void()>& commitOthers) = 0;
  virtual void RollBack() = 0;
  // Changes wait that an end of the run would lose. After a Commit that failed: they may be tried again.
  virtual bool HasChanges() const = 0;
};

struct Transactions {
  std::vector<std::unique_ptr<TransactionPart>> parts;
  // While one is, Ctrl+C waits: nobody else should have to wait for a person at the prompt.
  std::optional<InterruptsHeldBack> open;
  int owner = 0;               // who has begun it, by his number among the visitors
  bool keepsOthersOut = true;  // as long as nobody has waited too long for its end
  std::vector<int> partners;   // visitors whose own one would be a part of it: they can't end it
  bool keepsOpen = false;      // AUTO OFF: databases never keep a change by themselves
  bool hasWarned = false;
};

// Those that can hold their changes ready come first, and commit around the others.
void AddTransactionPart(Interpreter& in, std::unique_ptr<TransactionPart> part);

// TRANSACTION AUTO: whether changes count at once outside of transactions.
void SetAutoCommit(Interpreter& in, bool on);

bool IsTransactionOpen(Interpreter& in);

// At the end of a run. The first time Error::TransactionOpen warns of changes that would be lost.
void RollBackAtEnd(Interpreter& in);
void RollBackAll(Interpreter& in);  // without a warning

}  // namespace vlt
