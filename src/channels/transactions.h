// Transactions over all files and databases that know them. Each engine takes part by an object
// that it enters at start-up.
#pragma once

#include <memory>

#include "core/interpreter.h"

namespace vlt {

class TransactionPart {
 public:
  virtual ~TransactionPart() = default;

  // From now on changes wait for Commit or RollBack, which end the transaction.
  virtual void Begin() = 0;
  // For databases: outside of transactions too changes wait, or count at once again.
  virtual void SetAutoCommit(bool /*on*/) {}
  virtual void Commit() = 0;
  virtual void RollBack() = 0;
  // Changes wait that an end of the run would lose.
  virtual bool HasChanges() const = 0;
};

void AddTransactionPart(Interpreter& in, std::unique_ptr<TransactionPart> part);

// TRANSACTION AUTO: whether changes count at once outside of transactions.
void SetAutoCommit(Interpreter& in, bool on);

// At the end of a run. The first time Error::TransactionOpen warns of changes that would be lost.
void RollBackAtEnd(Interpreter& in);
void RollBackAll(Interpreter& in);  // without a warning

}  // namespace vlt
