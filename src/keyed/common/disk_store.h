// How a keyed file, of either format, is shared by many processes and never torn, whatever ends them.
//
// Updates wait for the header lock, a byte that the format names, and go through three places:
//
//   memory       The changes of a statement stand in the blocks of the cache. An error drops them.
//   live pages   At the end of the statement they go into memory that all processes of this computer
//                share (live_pages.h). There they become valid together, and outlive any process. Readers
//                take no lock: a number there tells whether what they have in memory is still good.
//   the data     About once a second, and before a program waits, closes the file or commits a
//                transaction, the live pages are saved: first they have to reach the disk themselves, then
//                they go into the data. So a power cut leaves the file as it was before or after.
//
// All room on the disk is claimed by the statement that needs it: a save hardly ever fails. When one does,
// the next statement tries it again, and reports why it can't be.
//
// A channel that has a file for itself needs no lock: its changes stay in memory for a second at most, and
// then go the same way together.
//
// Whoever has a file open from another computer holds a lock for it. As long as there is one, all
// have live pages for one statement at a time: whoever has the header lock next finishes what a kill has left. There
// a kill costs nothing, but a power cut may. The order keeps them together: who comes from afar takes that lock first,
// and then the header lock, to bring the pages in that others have; these ask for it, with the header lock, before
// they make new ones.
//
// disk_store.cc has what a statement does, saving.cc the way of its changes to the disk, held_files.cc channels that keep
// a file for longer than one, and joint_commit.cc transactions over several files.
#pragma once

#include <functional>
#include <optional>
#include <unordered_set>

#include "keyed/common/block_cipher.h"
#include "keyed/common/header_lock.h"
#include "keyed/common/keyed_store.h"
#include "keyed/common/live_pages.h"
#include "platform/clock.h"

namespace vlt {

// What the engine needs of the program around it.
struct KeyedHost {
  // Called again and again while another process keeps a file. Throws to give up.
  std::function<void()> whileWaiting;
  int usualSeparator = 138;  // of fields in files that don't say
  // An older file that would grow beyond so many bytes goes on in another one; 0: it cannot.
  uint64_t segmentSize = 0;
  bool sharesMemory = true;  // false: as if all files were on other computers
  // Opens a file for a moment: what a killed program has left there of a transaction gets settled. Calls
  // whileWaiting as above.
  std::function<void(File&, const std::function<void()>& whileWaiting)> visit;
  std::function<void(const std::string&)> report;  // into the log
};

class DiskStore : public KeyedStore, private LivePages::Data {
 public:
  void TakeAlone(File& file) override;
  void Share() override;
  bool NoteHeldRecord() override;
  void ForgetHeldRecord() override;
  bool MayHaveHeldRecords() const override { return !live_ || live_->HasHeldRecords(); }
  uint32_t News() const override { return live_ ? live_->News() : 0; }
  bool IsNewsAwaited() const override { return live_ && live_->IsNewsAwaited(); }
  bool AwaitNews(uint32_t known, int milliseconds, uint32_t who) override;
  void TellNews(uint32_t whom) override {
    if (live_) live_->TellNews(whom);
  }
  bool Flush(File& file) override;
  void BeginTransaction(File& file) override;
  void EndTransaction(bool isValid) override;
  bool IsInTransaction() const override { return use_ >= Use::kTransaction; }
  void EndUnchangedTransaction() override;
  // All changes of the running transactions are valid together or, after an error, wait as before. What fails later is
  // no error of theirs: the log tells, and the next save or Close reports it.
  // commitOthers is called when they have reached the disk and don't count yet; its error is one of theirs.
  static void CommitTogether(const std::vector<DiskStore*>& stores,
                             const std::function<void()>& commitOthers);
  void Empty(File& file) override;
  void Close(File& file, Remaining remaining) override;
  void SetBlockKey(std::string_view key) override;
  uint8_t HeaderByte(uint32_t offset) override;
  uint64_t DataSize() override;
  void CheckEnd() override;

  static constexpr int kFileShift = LivePages::kFileShift;

  // The newest bytes, zeros behind the last ones; tells how many there are. The upper bits of an address
  // name one of the files in which this one goes on.
  size_t ReadBytes(uint64_t address, char* to, size_t size);

 protected:
  // The first bytes of the file, which differ after each update, and the lock that stands for them.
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

  // Reads the header. True when the file is not as it was in memory.
  virtual bool LoadHeader() = 0;
  virtual void ReadBlock(uint32_t number, Block& block) = 0;

  // Gives all changes to WriteBytes; and takes note that they count.
  virtual void WriteChanges() = 0;
  virtual void ChangesWritten() = 0;
  virtual bool HeaderChanged() const = 0;

  // As Empty; every change was written before. Then the disk gets back what is no longer used.
  virtual void Clear() = 0;
  virtual void Trim() = 0;

  virtual File& FileOf(uint32_t) { return *file_; }

  // Where the first file ends at least, as its header tells; and where it will when all changes are written.
  virtual uint64_t EndIn(std::string_view header) const = 0;
  virtual uint64_t RoomIn(std::string_view) const {
    return 0;
  }  // which KEYED has made for records to come
  virtual uint64_t EndAfterWrite() = 0;

  // Changes bytes of the header in the data, where programs that only read these find them at once.
  void WriteHeaderBytes(uint32_t offset, std::string_view bytes);

  void GrowData(uint64_t size);
  void EndDataAt(uint64_t size);  // of a file that this channel has alone

  void BeginRead(File& file, bool keepOthersOut, bool isLate) override;
  bool EndRead() override;
  void BeginUpdate(File& file) override;
  void EndUpdate() override;
  void AbandonUpdate() noexcept override;
  bool MayDoWithLessRoom() override;
  bool SavesRoom() const { return room_ == kSavesIt; }
  void Load(uint32_t number, Block& block) override;

  File& CurrentFile() const { return *file_; }
  void WriteBytes(uint64_t address, const char* from, size_t size);

  // A block as it stands on disk, good until the next call; and back.
  const char* Encipher(const Block& block);
  void Decipher(Block& block);

 private:
  // What a file that is held keeps in the cache, and what any file has in live pages, goes on its way after so many
  // milliseconds, or when it takes so much memory. A file that one channel has alone may have more of them.
  static constexpr int64_t kSaveEvery = 1000;
  static constexpr size_t kMostChanged = size_t{16} << 20;
  static constexpr uint64_t kMostLive = uint64_t{64} << 20;

  // kMakeAgain: some were there under the same lock. Who comes from afar waits for it, and brings these in as well.
  enum class Live { kFind, kMake, kMakeAgain };

  // Who has the file for himself. A transaction keeps the header lock to its end, also where its channel has the
  // file alone: that one may share it before.
  enum class Use {
    kNobody,
    kStatement,         // which has the header lock
    kAlone,             // a channel, which needs none
    kTransaction,       // which has the lock
    kTransactionAlone,  // of a channel that is alone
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
  bool IsUsedFromAfar();
  bool ComeFromAfar();
  void LookFromAfar(bool readsOn);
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
  bool HasLive();  // here, or made now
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
  // Of a transaction over several files (joint_commit.cc).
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
  bool MakeSafe();  // false: some changes wait in the live pages, on the disk
  void MakeDoneSafe(bool isEmptied);
  bool LockToLeave();
  void CheckState() const;  // between two operations, in debug builds

  const KeyedHost& host_;
  const uint32_t headerSize_;
  HeaderLock lock_;
  const LivePages::Layout layout_;
  File* file_ = nullptr;
  File* holder_ = nullptr;  // of the channel that has the file alone, or in a transaction
  Use use_ = Use::kNobody;
  bool isEmptied_ = false;     // by the transaction
  bool hasBooked_ = false;     // since then nobody has been let pass
  bool confirms_ = false;      // what is written next counts only when it has reached the disk
  bool readFromDisk_ = false;  // in this operation, not all from memory
  bool isUnsafe_ = false;      // a power cut may cost changes of this process
  int64_t lastCommit_ = 0;
  int64_t lastSync_ = 0;
  std::unique_ptr<LivePages> live_;
  int64_t openSince_ = Ticks();                   // or as if: it knows the pages of that time
  std::unique_ptr<LivePages::Elsewhere> leader_;  // of the transaction that was seen last
  struct {
    uint64_t transaction = 0;
    std::vector<std::string> names;
  } unsettled_;                       // files that have to be settled before this one
  LivePages::State state_;            // to which what is in memory belongs
  std::optional<uint64_t> dataSize_;  // where pages stand behind the data that don't count
  std::unordered_set<uint64_t> claimed_;
  int readsWithoutLive_ = 0;
  File afar_;  // with the lock of who comes from another computer
  int64_t lookedFromAfar_ = 0;
  bool hasPagesAfar_ = false;                            // that this process may not bring in
  enum { kEnough, kLacksIt, kSavesIt } room_ = kEnough;  // for the running statement
  uint64_t roomAhead_ = 0;  // blocks that may wait in memory, since the disk has room for them
  int heldRecords_ = 0;
  uint64_t countedBy_ = 0;  // LivePages::Maker, while others see there that this process holds some
  enum { kUnknown, kYes, kNo } canShareMemory_ = kUnknown;
  bool needsFreeSpace_ = false;  // what was claimed may not be enough (File::MovesWhenWritten)
  std::unique_ptr<BlockCipher> cipher_;
  std::string enciphered_;
};

}  // namespace vlt
