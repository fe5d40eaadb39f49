// A keyed file as its records and keys see it: blocks, two counters, and atomic operations. Each operation sees one
// state of the file, and its changes take effect completely or not at all.
#pragma once

#include "keyed/common/block_store.h"
#include "keyed/common/key_definition.h"
#include "platform/file.h"

namespace vlt {

// Thrown inside an operation that must be retried, because another process has changed the file.
struct StaleRead {};

class KeyedStore : public BlockStore {
 public:
  using BlockStore::BlockStore;

  virtual uint64_t Records() const = 0;
  virtual void SetRecords(uint64_t count) = 0;

  // The highest number that was given to a record, or that an automatic field contains.
  virtual uint32_t LastNumber() const = 0;
  virtual void SetLastNumber(uint32_t number) = 0;

  // Address of the first item in a chain of items (item_chain.h), for either kind of items.
  virtual uint32_t FirstItem(BlockKind kind) = 0;
  virtual void SetFirstItem(BlockKind kind, uint32_t address) = 0;

  // For IND=: the number for a record's address, and the address for a number, or 0 if no record can be there.
  virtual uint32_t IndexOf(uint32_t address) const = 0;
  virtual uint32_t AddressAt(uint32_t index) = 0;

  // Roots of added keys are empty, those of removed keys are gone.
  // Requires: a running update.
  virtual void SetKeys(const FileKeys& keys) = 0;
  virtual void SetEnciphered(bool on) = 0;
  virtual void SetJournaled(bool on) = 0;

  // Returns true if records still move when they grow (KeepsPlaces), and KeepPlaces could end that.
  virtual bool CanKeepPlaces() const { return false; }
  // Does nothing if somebody else has the file open.
  // Requires: a running update.
  virtual void KeepPlaces() {}

  // From now on, blocks of keys and records are encrypted on disk; with an empty key they no longer are.
  virtual void SetBlockKey(std::string_view key) = 0;

  virtual uint64_t MemoryTaken() const { return 0; }  // of a file in memory
  // Size of the data. While in use, the file may be longer.
  virtual uint64_t DataSize() { return 0; }

  // Returns the number of a further file that should lie beside this one but doesn't; 0: all are there.
  virtual uint32_t MissingPart(File&) { return 0; }

  // Throws if the header claims more data than the file ever had.
  virtual void CheckEnd() {}

  // Returns a byte of the file's header, as it was written last.
  virtual uint8_t HeaderByte(uint32_t) { return 0; }

  // Tells the file apart from others that were created in the same way.
  virtual uint32_t Stamp() = 0;

  // Until EndExclusive, statements need no locks, and changes are written about once a second.
  // Requires: nobody else has the file open.
  virtual void BeginExclusive(File& file) = 0;
  virtual void EndExclusive() = 0;

  // Called before a channel locks a record. If NoteHeldRecord returns true, ForgetHeldRecord must be called after the
  // record is unlocked. While nobody has locked a record, reads don't have to look for locks.
  virtual bool NoteHeldRecord() { return false; }
  virtual void ForgetHeldRecord() {}
  virtual bool MayHaveHeldRecords() const { return true; }

  // Waking processes that wait for a lock: see ShadowPages. In a file without shadow pages, waiting processes look
  // every millisecond. WaitForWake returns false if there was no news.
  virtual uint32_t WakeCount() const { return 0; }
  virtual bool HasWaiters() const { return false; }
  virtual bool WaitForWake(uint32_t /*known*/, int /*milliseconds*/, uint32_t /*who*/) {
    return false;
  }
  virtual void WakeWaiters(uint32_t /*whom*/) {}

  // Called before the program waits. Writes what is held back, and makes all changes survive a power cut. If that was
  // done only a moment ago, or another process has the header lock, it returns false and must be called again.
  virtual bool Flush(File& file) = 0;

  // All changes from now on become valid together, or never. Others wait for the end.
  virtual void BeginTransaction(File& file) = 0;
  virtual void EndTransaction(bool isValid) = 0;
  virtual bool IsInTransaction() const { return false; }
  // Ends a transaction that has changed nothing in this file, whichever channel began it. Otherwise does nothing.
  virtual void EndUnchangedTransaction() {}

  // Removes everything but items.
  // Requires: this channel has the file for itself.
  virtual void Empty(File& file) = 0;

  // Called when a channel is closed; `remaining` describes the other channels of this process that have the file. What
  // the closed channel has changed survives a power cut afterwards, unless a remaining channel may write, or another
  // process keeps the file for long: these save it with their own changes.
  enum class Remaining { kNone, kReaders, kWriters };
  virtual void Close(File& file, Remaining remaining) = 0;

  // The next read continues from the last one, and may miss what others have written at this very moment.
  void ReadsOn() { readsOn_ = true; }

  // Runs the step until everything that it has read belongs to one state of the file. After a concurrent change comes a
  // retry, so the step must be able to begin again. `file` is the one of the calling channel. A caller that locks a
  // record sets blockWriters, so that nobody writes meanwhile.
  template <typename Step>
  auto Read(File& file, bool blockWriters, Step step) {
    for (int attempt = 1;; ++attempt) {
      try {
        BeginRead(file, blockWriters, attempt >= kAttempts);
      } catch (const StaleRead&) {
        attempt = 0;
        continue;
      }
      try {
        auto answer = step();
        if (EndRead()) return answer;
      } catch (const StaleRead&) {
      } catch (const ValueError&) {
        if (EndRead()) throw;  // otherwise a concurrent change may have caused it
      }
    }
  }

  // Runs the step as an update: its changes become valid when it returns, and are rolled back if it throws. The step
  // must be able to begin again, since a full disk may require a second attempt.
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
  static constexpr int kAttempts = 3;  // the last attempt keeps others from writing
  bool readsOn_ = false;

  // isLate: attempts without a lock have failed. Throws StaleRead if others hold the lock for long: then all attempts
  // start again.
  virtual void BeginRead(File& file, bool blockWriters, bool isLate) = 0;
  virtual bool EndRead() = 0;
  virtual void BeginUpdate(File& file) = 0;
  virtual void EndUpdate() = 0;
  virtual void AbandonUpdate() noexcept = 0;
  // Called after an error. Returns true if the step should run again.
  virtual bool MayDoWithLessRoom() { return false; }
};

}  // namespace vlt
