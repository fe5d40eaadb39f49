// Transactions over keyed files.
#include <algorithm>

#include "channels/callback_locks.h"
#include "channels/transactions.h"
#include "keyed/channel/keyed_channel.h"
#include "keyed/channel/state.h"
#include "keyed/channel/statements.h"
#include "keyed/common/shadow_pages.h"

namespace vlt {

void KeyedTransaction::Join(KeyedChannel& channel) {
  if (!isOpen_) return;
  CheckJoining(channel.in);
  if (Has(channel)) return;
  // The channel would have to stay open until the transaction ends.
  if (channel.closesAfterWork)
    channel.RefuseSaying("a transaction can't include this: use TRANSACTION SAVE or RESTORE first",
                         Error::Channel);
  // This comes before the list: if BeginTransaction throws, the channel isn't in channels_, and
  // End won't try to end what hasn't begun.
  channel.Keyed().BeginTransaction();
  channels_.push_back(&channel);
}

void KeyedTransaction::LeaveIfUnchanged(KeyedChannel& channel) {
  if (!isOpen_) return;
  channel.Keyed().EndUnchangedTransaction();
  // Other channels of this program may have the same file.
  std::erase_if(channels_, [](KeyedChannel* c) { return !c->Keyed().IsInTransaction(); });
}

bool KeyedTransaction::Has(const KeyedChannel& channel) const {
  return std::find(channels_.begin(), channels_.end(), &channel) != channels_.end();
}

// If the changes can't be saved, nothing has happened: the program may try again, or roll them back.
void KeyedTransaction::Commit(const std::function<void()>& commitOthers) {
  std::vector<KeyedFile*> files;
  for (KeyedChannel* channel : channels_) files.push_back(&channel->Keyed());
  try {
    // If this throws, End isn't reached: isOpen_ and channels_ stay as they are, so a later Commit
    // or RollBack works on the same channels.
    KeyedFile::CommitTogether(files, commitOthers);
  } catch (const PathsTooLong& e) {
    channels_.front()->in.errors.texts.NoteLibrary(
        e.error, "The paths of a transaction's files have more than 8000 characters in total");
    throw;
  }
  End(true);
}

void KeyedTransaction::NoteExtract(KeyedChannel& channel) {
  if (!isOpen_ || !channel.Is(kKeyed2Kind)) return;
  // Takes out an earlier note of the same channel, so it is in the list once, however often it
  // extracts.
  Forget(channel);
  extracting_.push_back(&channel);
}

void KeyedTransaction::RollBack() {
  // Has to come before End, which clears extracting_. The list holds plain pointers, so a channel
  // must be taken out with Forget before it is destroyed.
  for (KeyedChannel* channel : extracting_) channel->ReleaseRecordLock();
  End(false);
}

// A ValueError from one file doesn't keep the others from ending: the first is kept and thrown
// after the loop. channels_ is emptied before the loop, so HasChanges is already false when the
// error reaches the caller.
void KeyedTransaction::End(bool isValid) {
  isOpen_ = false;
  extracting_.clear();
  std::exception_ptr failed;
  for (KeyedChannel* channel : std::exchange(channels_, {})) {
    try {
      channel->Keyed().EndTransaction(isValid);
    } catch (const ValueError&) {
      if (!failed) failed = std::current_exception();
    }
  }
  if (failed) std::rethrow_exception(failed);
}

namespace {

// Hands the calls on to the KeyedTransaction. It holds only a reference, so the interpreter's
// keyed state has to outlive it.
class KeyedPart : public TransactionPart {
 public:
  explicit KeyedPart(KeyedTransaction& transaction) : transaction_(transaction) {}

  void Begin() override { transaction_.Begin(); }
  void Commit(const std::function<void()>& commitOthers) override {
    transaction_.Commit(commitOthers);
  }
  void RollBack() override { transaction_.RollBack(); }
  bool HasChanges() const override { return transaction_.HasChanges(); }

 private:
  KeyedTransaction& transaction_;
};

}  // namespace

void RegisterKeyedTransactions(Interpreter& in) {
  AddTransactionPart(in, std::make_unique<KeyedPart>(in.keyedState->transaction));
}

}  // namespace vlt
