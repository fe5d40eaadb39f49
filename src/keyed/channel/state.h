// What the room keeps for an interpreter.
#pragma once

#include <vector>

#include "core/interpreter.h"
#include "keyed/keyed_file.h"

namespace vlt {

class KeyedChannel;

// The files of the newer format that the open transaction has changed. Each of them keeps other
// processes out until the end.
class KeyedTransaction {
 public:
  void Begin() { isOpen_ = true; }
  bool IsOpen() const { return isOpen_; }
  void Commit(const std::function<void()>& commitOthers);  // as TransactionPart::Commit
  void RollBack();

  void Join(KeyedChannel& channel);  // before a change; nothing while no transaction is open
  // After a change that another user's record keeps waiting. That user may need the file to finish, so it leaves the
  // transaction, unless that has changed something in it.
  void LeaveIfUnchanged(KeyedChannel& channel);
  bool Has(const KeyedChannel& channel) const;
  bool HasChanges() const { return !channels_.empty(); }

  // RollBack gives back what was extracted since Begin.
  void NoteExtract(KeyedChannel& channel);
  void Forget(const KeyedChannel& channel) { std::erase(extracting_, &channel); }

 private:
  void End(bool isValid);

  bool isOpen_ = false;
  std::vector<KeyedChannel*> channels_;
  std::vector<KeyedChannel*> extracting_;
};

struct KeyedState {
  KeyedFiles files;
  KeyedTransaction transaction;
  int flushTimer = 0;    // runs while something would not survive a power cut
  uint16_t keyMask = 0;  // KEY_MASK: the highest bit is key 1
  // Of the first key of the last KEYED LOAD; -1: others had more or less.
  int64_t rebuiltEntries = 0;
};

}  // namespace vlt
