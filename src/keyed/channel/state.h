// The state of keyed files in an interpreter.
#pragma once

#include <vector>

#include "core/interpreter.h"
#include "keyed/keyed_file.h"

namespace vlt {

class KeyedChannel;

// The files of the newer format that the open transaction has changed. Until the end, other processes can't change
// them.
class KeyedTransaction {
 public:
  void Begin() { isOpen_ = true; }
  bool IsOpen() const { return isOpen_; }
  void Commit(const std::function<void()>& commitOthers);  // see TransactionPart::Commit
  void RollBack();

  void Join(KeyedChannel& channel);  // before a change; does nothing if no transaction is open
  // Avoids a deadlock after a change that has to wait for another user's locked record. That user may need the file to
  // finish, so the file leaves the transaction, unless the transaction has changed something in it.
  void LeaveIfUnchanged(KeyedChannel& channel);
  bool Has(const KeyedChannel& channel) const;
  bool HasChanges() const { return !channels_.empty(); }

  // RollBack unlocks the records that were extracted since Begin.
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
  int flushTimer = 0;    // runs while a power cut would lose something
  uint16_t keyMask = 0;  // KEY_MASK: the highest bit is key 1
  // Entries in the first key of the last KEYED LOAD; -1: other keys had more or fewer.
  int64_t rebuiltEntries = 0;
};

}  // namespace vlt
