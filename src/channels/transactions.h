// Transactions, with commit and rollback, over all files and databases that support them. Each engine registers a
// TransactionPart at start-up.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/interpreter.h"
#include "platform/delayed_interrupts.h"

namespace vlt {

class TransactionPart {
 public:
  virtual ~TransactionPart() = default;

  // From now on, changes wait for Commit or RollBack, which end the transaction.
  virtual void Begin() = 0;
  // For databases: sets whether changes outside of transactions are committed at once, or wait, too.
  virtual void SetAutoCommit(bool /*on*/) {}
  // Two-phase commit: all parts or none. When these changes have their space and nothing can prevent them any more, but
  // before they become valid, this calls commitOthers, which commits the parts after this one. If that throws, these
  // changes stay pending. commitOthers is empty if the parts after this one have no changes.
  virtual void Commit(const std::function<void()>& commitOthers) = 0;
  virtual void RollBack() = 0;
  // Returns true if changes are pending that the end of the run would lose. If it still does after a failed Commit,
  // that can be tried again.
  virtual bool HasChanges() const = 0;
};

struct Transactions {
  std::vector<std::unique_ptr<TransactionPart>> parts;
  // Has a value while a transaction is open, and delays Ctrl+C: nobody else should have to wait for a user at the
  // prompt.
  std::optional<InterruptsDelayed> open;
  int64_t number = 0;           // of the open transaction, or the last one
  int owner = 0;                // the callback that has begun it; 0: the program itself
  bool blocksCallbacks = true;  // until a callback has waited too long for its end
  std::vector<int> partners;    // callbacks that have said BEGIN within it, but can't end it
  bool keepsOpen = false;       // AUTO OFF: databases never commit by themselves
  bool hasWarned = false;
};

// Adds an engine to the transactions.
// Requires: engines that can hold their changes ready are added first. They commit around the others.
void AddTransactionPart(Interpreter& in, std::unique_ptr<TransactionPart> part);

// TRANSACTION AUTO: sets whether changes outside of transactions are committed at once.
void SetAutoCommit(Interpreter& in, bool on);

bool IsTransactionOpen(Interpreter& in);
// Returns the number of the open transaction, which no other one has, or 0 if none is open.
int64_t OpenTransaction(Interpreter& in);

// Rolls back what is open at the end of a run. If changes would be lost by a statement at the prompt, the first call
// raises Error::TransactionOpen instead.
void RollBackAtEnd(Interpreter& in);
void RollBackAll(Interpreter& in);  // without a warning

}  // namespace vlt
