// Transactions over keyed files.
#include <algorithm>

#include "channels/transactions.h"
#include "keyed/channel/keyed_channel.h"
#include "keyed/channel/state.h"
#include "keyed/channel/statements.h"

namespace vlt {

void KeyedTransaction::Join(KeyedChannel& channel) {
  if (!isOpen_ || Has(channel)) return;
  channel.Keyed().BeginTransaction();
  channels_.push_back(&channel);
}

bool KeyedTransaction::Has(const KeyedChannel& channel) const {
  return std::find(channels_.begin(), channels_.end(), &channel) != channels_.end();
}

// Also behind a file that fails; the first error is the one that counts.
void KeyedTransaction::End(bool isValid) {
  isOpen_ = false;
  std::exception_ptr failed;
  for (KeyedChannel* channel : std::exchange(channels_, {})) {
    try {
      channel->Keyed().EndTransaction(isValid);
    } catch (const ValueError&) {
      if (!failed) failed = std::current_exception();
      channel->Keyed().EndTransaction(false);  // a full disk must not keep others out for ever
    }
  }
  if (failed) std::rethrow_exception(failed);
}

namespace {

class KeyedPart : public TransactionPart {
 public:
  explicit KeyedPart(KeyedTransaction& transaction) : transaction_(transaction) {}

  void Begin() override { transaction_.Begin(); }
  void Commit() override { transaction_.End(true); }
  void RollBack() override { transaction_.End(false); }
  bool HasChanges() const override { return transaction_.HasChanges(); }

 private:
  KeyedTransaction& transaction_;
};

}  // namespace

void RegisterKeyedTransactions(Interpreter& in) {
  AddTransactionPart(in, std::make_unique<KeyedPart>(in.keyedState->transaction));
}

}  // namespace vlt
