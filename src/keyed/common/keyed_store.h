// A keyed file as its records and keys see it: blocks, two counters, and operations that see one
// state of the file and leave it changed wholly or not at all.
#pragma once

#include "keyed/common/block_store.h"
#include "keyed/common/key_definition.h"
#include "platform/file.h"

namespace vlt {

// Thrown inside an operation that must begin again, because another process changed the file.
struct StaleRead {};

class KeyedStore : public BlockStore {
 public:
  using BlockStore::BlockStore;

  virtual uint64_t Records() const = 0;
  virtual void SetRecords(uint64_t count) = 0;

  // The highest number given to a record, or filled into one.
  virtual uint32_t LastNumber() const = 0;
  virtual void SetLastNumber(uint32_t number) = 0;

  // Where a chain of items begins (item_chain.h), for items of either kind.
  virtual uint32_t FirstItem(BlockKind kind) = 0;
  virtual void SetFirstItem(BlockKind kind, uint32_t address) = 0;

  // What IND= means: a number for each record's address, and the address for a number, 0 when no
  // record can be there.
  virtual uint32_t IndexOf(uint32_t address) const = 0;
  virtual uint32_t AddressAt(uint32_t index) = 0;

  // Inside an update. Roots of further keys are empty, those of keys that are no longer there gone.
  virtual void SetKeys(const FileKeys& keys) = 0;
  virtual void SetEnciphered(bool on) = 0;
  virtual void SetJournaled(bool on) = 0;

  // Returns true if records still move when they grow (KeepsPlaces), and KeepPlaces could end that.
  virtual bool CanKeepPlaces() const { return false; }
  // Inside an update. Does nothing if somebody else has the file open.
  virtual void KeepPlaces() {}

  // From now on blocks of keys and records are enciphered on disk; without a key they no longer are.
  virtual void SetBlockKey(std::string_view key) = 0;

  virtual uint64_t MemoryTaken() const { return 0; }  // where there is no file
  // Of the file, which may hold more than data while in use.
  virtual uint64_t DataSize() { return 0; }

  // The number of a part that should lie beside the file, and does not. 0: all are there.
  virtual uint32_t MissingPart(File&) { return 0; }

  // Error: the header says that there is more than the file ever had.
  virtual void CheckEnd() {}

  // A byte of the file's header, as it was written last.
  virtual uint8_t HeaderByte(uint32_t) { return 0; }

  // Tells the file from others that were made in the same way.
  virtual uint32_t Stamp() = 0;

  // Nobody else has the file open: until Share it needs no locks, and is written in steps of a second.
  virtual void TakeAlone(File& file) = 0;
  virtual void Share() = 0;

  // Whoever holds a record for himself says so before, and afterwards if that could be noted. As long as
  // nobody does, there is no need to look for locks.
  virtual bool NoteHeldRecord() { return false; }
  virtual void ForgetHeldRecord() {}
  virtual bool MayHaveHeldRecords() const { return true; }

  // See LivePages. Where there are none he looks each millisecond. False: no news.
  virtual uint32_t News() const { return 0; }
  virtual bool IsNewsAwaited() const { return false; }
  virtual bool AwaitNews(uint32_t /*known*/, int /*milliseconds*/, uint32_t /*who*/) {
    return false;
  }
  virtual void TellNews(uint32_t /*whom*/) {}

  // Before the program waits. Writes what such a step holds back; and all changes would survive a power
  // cut afterwards, unless that was so a moment ago: then false, and it wants to be called again.
  virtual bool Flush(File& file) = 0;

  // All that follows becomes valid together, or never. Others wait for the end.
  virtual void BeginTransaction(File& file) = 0;
  virtual void EndTransaction(bool isValid) = 0;
  virtual bool IsInTransaction() const { return false; }
  // Ends a transaction that has changed nothing here, whatever channel began it. Otherwise does nothing.
  virtual void EndUnchangedTransaction() {}

  // Takes everything but items out of a file that this channel has alone.
  virtual void Empty(File& file) = 0;

  // A channel is closed, and others of this process still have the file. What it has changed would survive a power
  // cut then, unless one of them may write: that one sees to it as to its own changes.
  enum class Remaining { kNone, kReaders, kWriters };
  virtual void Close(File& file, Remaining remaining) = 0;

  // The next read goes on from the last one, and need not have what others have written in this very moment.
  void ReadsOn() { readsOn_ = true; }

  // Runs the step until all that it read belongs to one state of the file. It must be able to begin
  // again. The file is the one of the channel that asks. Whoever locks a record keeps others from
  // writing meanwhile.
  template <typename Step>
  auto Read(File& file, bool keepOthersOut, Step step) {
    for (int attempt = 1;; ++attempt) {
      try {
        BeginRead(file, keepOthersOut, attempt >= kAttempts);
      } catch (const StaleRead&) {
        attempt = 0;
        continue;
      }
      try {
        auto answer = step();
        if (EndRead()) return answer;
      } catch (const StaleRead&) {
      } catch (const ValueError&) {
        if (EndRead()) throw;  // else it may be no more than a sign of the change
      }
    }
  }

  // What the step changes becomes valid when it returns, and is undone when it throws.
  template <typename Step>
  auto Update(File& file, Step step) {
    for (;;) {
      BeginUpdate(file);
      try {
        auto answer = step();
        EndUpdate();
        return answer;
      } catch (...) {
        AbandonUpdate();
        if (!MayDoWithLessRoom()) throw;
      }
    }
  }

 protected:
  static constexpr int kAttempts = 3;  // the last one keeps others from writing
  bool readsOn_ = false;

  // isLate: it has been tried in vain without a lock. A StaleRead says that others have that for long: all begins anew.
  virtual void BeginRead(File& file, bool keepOthersOut, bool isLate) = 0;
  virtual bool EndRead() = 0;
  virtual void BeginUpdate(File& file) = 0;
  virtual void EndUpdate() = 0;
  virtual void AbandonUpdate() noexcept = 0;
  virtual bool MayDoWithLessRoom() { return false; }  // asked after an error: the step begins again
};

}  // namespace vlt
