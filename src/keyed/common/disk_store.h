// How many processes share a keyed file, of either format, and how it stays consistent whatever ends them.
//
// Updates wait for the header lock, a byte that the format defines, and go through three places:
//
//   memory         The changes of a statement stand in the blocks of the cache. An error discards them.
//   shadow pages   At the end of the statement, the changes go into memory that all processes of this computer
//                  share (shadow_pages.h). There they become valid together, and outlive any process. Readers take
//                  no lock: a number there tells whether what they have in memory is still valid.
//   the data       About once a second, and before a program waits, closes the file or commits a transaction, the
//                  shadow pages are saved: first they themselves have to reach the disk, then they are written to
//                  the data. So a power cut leaves the file as it was before or after.
//
// A statement claims all disk space that it needs, so a save hardly ever fails. If one does, the next statement tries
// it again, and reports why it is impossible.
//
// A channel that has a file for itself needs no lock: its changes stay in memory for a second at most, and then go the
// same way together.
//
// A process that has the file open from another computer holds a lock for that. As long as there is one, every process
// makes shadow pages for one statement at a time, and the next process to get the header lock finishes what a killed
// one has left. Then a kill loses nothing, but a power cut may. The order of the locks keeps all of them consistent: a
// process on another computer takes that lock first, and then the header lock, to save the pages that others have;
// these others look for that lock, while they hold the header lock, before they make new pages.
//
// disk_store.cc has what a statement does, saving.cc how its changes reach the disk, held_files.cc channels that keep a
// file for longer than one statement, and two_phase_commit.cc the two-phase commit of transactions over several files.
#pragma once

#include <functional>
#include <optional>
#include <unordered_set>

#include "keyed/common/block_cipher.h"
#include "keyed/common/header_lock.h"
#include "keyed/common/keyed_store.h"
#include "keyed/common/shadow_pages.h"
#include "platform/clock.h"

namespace vlt {

// Services and settings that the engine needs from the program around it.
struct KeyedHost {
  // Called again and again while another process keeps a file locked. Throws to give up.
  std::function<void()> whileWaiting;
  int usualSeparator = 138;  // field separator of files that don't define one
  // An older file that would grow beyond this many bytes continues in another one; 0: it can't.
  uint64_t segmentSize = 0;
  bool sharesMemory = true;  // false: treats all files as if they were on other computers
  // Opens a file for a moment, to settle what a killed program has left there of a transaction. Calls whileWaiting as
  // above.
  std::function<void(File&, const std::function<void()>& whileWaiting)> visit;
  std::function<void(const std::string&)> report;  // writes to the log
};

class DiskStore : public KeyedStore, private ShadowPages::Data {
 public:
  void BeginExclusive(File& file) override;
  void EndExclusive() override;
  bool NoteHeldRecord() override;
  void ForgetHeldRecord() override;
  bool MayHaveHeldRecords() const override { return !live_ || live_->HasHeldRecords(); }
  uint32_t WakeCount() const override { return live_ ? live_->WakeCount() : 0; }
  bool HasWaiters() const override { return live_ && live_->HasWaiters(); }
  bool WaitForWake(uint32_t known, int milliseconds, uint32_t who) override;
  void WakeWaiters(uint32_t whom) override {
    if (live_) live_->WakeWaiters(whom);
  }
  bool Flush(File& file) override;
  void BeginTransaction(File& file) override;
  void EndTransaction(bool isValid) override;
  bool IsInTransaction() const override { return use_ >= Use::kTransaction; }
  void EndUnchangedTransaction() override;
  // Commits all changes of the running transactions together. If it throws, they all wait as before. What fails after
  // the commit is no error of the transactions: it is logged, and the next save or Close reports it. commitOthers is
  // called when the changes have reached the disk but don't count yet. If it throws, so does this function.
  static void CommitTogether(const std::vector<DiskStore*>& stores,
                             const std::function<void()>& commitOthers);
  void Empty(File& file) override;
  void Close(File& file, Remaining remaining) override;
  void SetBlockKey(std::string_view key) override;
  uint8_t HeaderByte(uint32_t offset) override;
  uint64_t DataSize() override;
  void CheckEnd() override;

  static constexpr int kFileShift = ShadowPages::kFileShift;

  // Reads the newest bytes, with zeros after the last one; returns how many there are. The upper bits of an address
  // select one of the files in which this one continues.
  size_t ReadBytes(uint64_t address, char* to, size_t size);

 protected:
  // The first bytes of the file, which differ after each update, and the place of the header lock.
  struct Header {
    uint32_t size;
    Region lock;
  };

  DiskStore(const KeyedHost& host, BlockCache& cache, uint32_t blockSize, Numbers numbers,
            Header header, uint32_t firstPage, uint32_t pageSize, uint64_t mostData)
      : KeyedStore(cache, blockSize, numbers),
        host_(host),
        headerSize_(header.size),
        lock_(header.lock),
        layout_{header.size, firstPage, pageSize, mostData} {}

  // Reads the header. Returns true if the file has changed since it was read into memory.
  virtual bool LoadHeader() = 0;
  virtual void ReadBlock(uint32_t number, Block& block) = 0;

  // WriteChanges passes all changes to WriteBytes; ChangesWritten is called when they count.
  virtual void WriteChanges() = 0;
  virtual void ChangesWritten() = 0;
  virtual bool HeaderChanged() const = 0;

  // Clear does the work of Empty; every earlier change was written before. Trim then returns unused disk space.
  virtual void Clear() = 0;
  virtual void Trim() = 0;

  virtual File& FileOf(uint32_t) { return *file_; }

  // EndIn: where the first file ends at least, according to its header. EndAfterWrite: where it will end when all
  // changes are written.
  virtual uint64_t EndIn(std::string_view header) const = 0;
  virtual uint64_t RoomIn(std::string_view) const {
    return 0;
  }  // RoomIn: where the room ends that KEYED has made for later records
  virtual uint64_t EndAfterWrite() = 0;

  // Changes bytes of the header in the data themselves, so that programs that read only these see them at once.
  void WriteHeaderBytes(uint32_t offset, std::string_view bytes);

  void GrowData(uint64_t size);
  // Ends the file there, without shadow pages.
  // Requires: the header lock, or sole use of the file.
  void EndDataAt(uint64_t size);

  void BeginRead(File& file, bool blockWriters, bool isLate) override;
  bool EndRead() override;
  void BeginUpdate(File& file) override;
  void EndUpdate() override;
  void AbandonUpdate() noexcept override;
  bool MayDoWithLessRoom() override;
  bool SavesRoom() const { return room_ == kSavesIt; }
  void Load(uint32_t number, Block& block) override;

  File& CurrentFile() const { return *file_; }
  void WriteBytes(uint64_t address, const char* from, size_t size);

  // Encipher returns a block as it stands on disk, valid until the next call. Decipher does the reverse, in place.
  const char* Encipher(const Block& block);
  void Decipher(Block& block);

 private:
  // Changes in the cache of a file that a channel holds, and the shadow pages of any file, are written after this many
  // milliseconds, or when they take this much memory. A file that one channel has for itself may have more shadow
  // pages.
  static constexpr int64_t kSaveEvery = 1000;
  static constexpr size_t kMostChanged = size_t{16} << 20;
  static constexpr uint64_t kMostLive = uint64_t{64} << 20;

  // kMakeAgain: there were some already, under the same lock. A process on another computer waits for this lock, and
  // saves the new ones as well.
  enum class Live { kFind, kMake, kMakeAgain };

  // The present holder of the file. A transaction keeps the header lock to its end, even if its channel has the file
  // alone, since that channel may share the file before.
  enum class Use {
    kNobody,
    kStatement,         // which has the header lock
    kAlone,             // a channel, which needs none
    kTransaction,       // which has the lock
    kTransactionAlone,  // of a channel that has the file alone
  };
  bool IsHeld() const { return use_ >= Use::kAlone; }  // statements need no lock of their own

  File& FirstFile() override { return *file_; }
  size_t ReadData(uint64_t address, char* to, size_t size) override;
  void ClaimData(uint64_t address, size_t size) override;

  using Turn = HeaderLock::Turn;
  void Lock(LockKind kind, Turn turn);
  void LetOthersPass();
  void Unlock() noexcept;
  void LockAndRefresh(LockKind kind, Turn turn, Live live);
  void LockSettled(LockKind kind, Turn turn, Live live);
  void LockAndRefresh(LockKind kind, Live live) {
    LockAndRefresh(kind, kind == LockKind::kShared ? Turn::kLetOthersPass : Turn::kAtOnce, live);
  }
  bool CanShareMemory();
  bool IsUsedRemotely();
  bool LockForRemoteUse();
  void RefreshRemoteFile(bool readsOn);
  bool IsDiskFull();
  void Join(Live live);
  void FinishForOthers();
  void JoinWhenLost();
  void JoinBesideTransaction();
  void Refresh();
  void RefreshFromLive();
  void CountHeldRecords();
  std::string FirstBytes() { return file_->Read(0, headerSize_); }

  bool HasRoomAhead();
  void Write();
  bool HasLive();  // makes them if there are none
  void WriteLive(const std::function<void()>& finish);
  void WriteApart();
  void WriteHeld();
  void FreeFile(bool staysAlone);
  void ForGood(const std::function<void()>& change);
  void Confirm();
  void Commit();
  void GiveBackRoom();
  std::vector<File*> BringIn();
  static void SaveTogether(const std::vector<DiskStore*>& stores);
  static void FinishSaving(const std::vector<DiskStore*>& stores, int64_t start);
  void SaveLive() { SaveTogether({this}); }
  void CutLive();
  void CutHole(std::string_view header);
  // Transactions over several files (two_phase_commit.cc).
  bool IsStaged() const { return live_ && live_->StagedHere().transaction != 0; }
  bool SeesTransaction();
  std::optional<bool> AskLeader(uint64_t transaction);
  enum class Search { kByName, kInFolders };
  std::vector<std::string> PartsOf(uint64_t transaction, const std::string& name,
                                   Search search = Search::kInFolders);
  bool CountsWith(const std::string& leader, uint64_t transaction);
  bool Settle();
  void RequireParts(uint64_t transaction, const std::vector<std::string>& names);
  void SettleElsewhere();
  bool IsAlone() const { return use_ == Use::kAlone || use_ == Use::kTransactionAlone; }
  bool IsTimeToSave() const;
  void SaveIfTime() noexcept;
  bool IsUnsafe() const;
  bool MakeSafe();  // false: some changes wait in the shadow pages, on the disk
  void MakeDoneSafe(bool isEmptied);
  bool LockToLeave();
  void CheckState() const;  // between two operations, in debug builds

  const KeyedHost& host_;
  const uint32_t headerSize_;
  HeaderLock lock_;
  const ShadowPages::Layout layout_;
  File* file_ = nullptr;
  File* holder_ = nullptr;  // of the channel that has the file alone, or in a transaction
  Use use_ = Use::kNobody;
  bool isEmptied_ = false;     // by the transaction
  bool hasBooked_ = false;     // a transaction has ended, and nobody was let in since
  bool confirms_ = false;      // what is written next counts only once it has reached the disk
  bool readFromDisk_ = false;  // in this operation, not all from memory
  bool isUnsafe_ = false;      // a power cut may lose changes of this process
  int64_t lastCommit_ = 0;
  int64_t lastSync_ = 0;
  std::unique_ptr<ShadowPages> live_;
  int64_t openSince_ = Ticks();  // earlier if it knows older pages, see ShadowPages::Join
  std::unique_ptr<ShadowPages::Elsewhere> leader_;  // of the last transaction that was seen
  struct {
    uint64_t transaction = 0;
    std::vector<std::string> names;
  } unsettled_;                       // files that must be settled before this one
  ShadowPages::State state_;          // the state that is in memory
  std::optional<uint64_t> dataSize_;  // of the data, if pages follow them, valid or not
  std::unordered_set<uint64_t> claimed_;
  int readsWithoutLive_ = 0;
  File remoteLock_;  // holds the lock for uses from another computer
  int64_t refreshedAt_ = 0;
  bool hasRemotePages_ = false;                          // which this process may not save
  enum { kEnough, kLacksIt, kSavesIt } room_ = kEnough;  // for the running statement
  uint64_t roomAhead_ = 0;  // blocks that may wait in memory, since the disk has room for them
  int heldRecords_ = 0;
  uint64_t countedBy_ =
      0;  // ShadowPages::Maker of the pages that count this process's record locks
  enum { kUnknown, kYes, kNo } canShareMemory_ = kUnknown;
  bool needsFreeSpace_ = false;  // what was claimed may not be enough (File::MovesWhenWritten)
  std::unique_ptr<BlockCipher> cipher_;
  std::string enciphered_;
};

}  // namespace vlt
