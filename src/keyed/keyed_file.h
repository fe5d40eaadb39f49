// Keyed files as programs use them: one KeyedFile for each channel.
//
// Outcomes of ordinary work, such as a missing or locked record, are a KeyedAnswer; everything else, damage above all,
// is thrown as a ValueError. After any answer but kDone, and after an error, the file is as it was before the
// statement.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "keyed/common/disk_store.h"
#include "keyed/common/key_builder.h"
#include "keyed/common/record_store.h"
#include "keyed/definition.h"
#include "keyed/record_queue.h"

namespace vlt {

enum class KeyedAnswer {
  kDone,
  kMissing,    // no such record; reading continues where it would be
  kDuplicate,  // the key exists already, and must be unique
  kEnd,        // no further record; or no room for a new one
  kBusy,       // another channel or program has locked the record
};

// How a statement names its record. If `key`, `index` and `recordNumber` are all unset, it is the next record.
struct RecordChoice {
  std::optional<std::string_view> key;  // KEY=
  std::optional<uint32_t> index;        // IND=
  uint64_t recordNumber = 0;            // RNO=, from 1
  int keyNumber = 0;                    // KNO=, or the channel's own
  bool staysOnMiss = false;             // if the key doesn't exist, the channel keeps its position
  bool isBegin = false;                 // the first of all records whose key has the given segments
};

struct WriteOptions {
  enum Wanted { kAny, kNew, kExisting };
  Wanted wanted = kAny;
  bool keepLock = false;
  // Accepts records that are longer than the record size. In files whose records keep their addresses, earlier versions
  // make such records.
  bool anyLength = false;
};

// Receives every change of a record, for the journal: the old record just before the change, and the new one once the
// change is valid.
class KeyedObserver {
 public:
  virtual ~KeyedObserver() = default;
  virtual void BeforeReplace(const RecordView& old) = 0;
  virtual void BeforeRemove(const RecordView& old) = 0;
  virtual void AfterWrite(const RecordView& record) = 0;
};

struct KeyedSettings {
  bool lockToReplace = false;  // a channel must have locked the record that it overwrites
  bool anyNumberOfRecords = false;
  bool partialFirstKey = false;  // KEY= of key 0 may be shorter than the key, whatever its options
  // PreviousKey returns the key of the record last read, unless that is locked.
  bool previousIsLast = false;
};

using RebuildProgress = std::function<void(int percent)>;

struct RebuiltKey {
  uint64_t entries = 0;
  uint64_t damaged = 0;              // blocks and records that can't be read
  std::vector<uint32_t> duplicates;  // IND= of records whose key should be unique, and isn't
};

class KeyedFile;

// An open file, shared by all channels of an interpreter that have it open.
struct OpenKeyedFile {
  KeyedDefinition definition;
  KeyRules rules;
  std::unique_ptr<KeyedStore> store;
  std::unique_ptr<RecordStore> records;
  std::vector<KeyTree> trees;   // one for each key
  std::string blockKey;         // encrypts the blocks; empty if they aren't encrypted
  bool numbersRecords = false;  // the keys of a record end in its number; else in its address
  bool hasAutoNumbers = false;
  int writers = 0;                            // channels that may write
  KeyedAnswer noLastKey = KeyedAnswer::kEnd;  // what LastKey returns for an empty file
  uint32_t* givenBack = nullptr;              // see KeyedFiles::Known

  // The format may leave the field separator to each program. A record that doesn't end in `separator` may come from a
  // program with another one, which has also built its keys.
  bool MayHaveOtherSeparator(std::string_view data, int separator) const {
    return definition.separator == kUsualSeparator && !data.empty() &&
           static_cast<uint8_t>(data.back()) != separator;
  }
};

// All keyed files of an interpreter.
class KeyedFiles {
 public:
  KeyedFiles();

  KeyedHost host;
  KeyedSettings settings;
  // Returns the key of the installation, or an empty string if there is none. It opens files in place of their password
  // if the password was set with `byInstallation`. May be empty.
  std::function<std::string()> installationKey;
  void SetMemory(size_t bytes) { cache_.SetLimit(bytes); }  // block cache of all files

  size_t mostRemembered = 100;  // files whose password was given and isn't asked for again
  int64_t passwordChecks = 0;
  void ForgetPasswords() { remembered_.clear(); }

  // Creates a file. Throws Error::Key or Error::Range if the definition is impossible; no file is left then.
  void Create(std::string_view name, const KeyedDefinition& definition);
  void MakeEmpty(File& file, const KeyedDefinition& definition);  // for a file without a name yet

  // Returns the password of the file; called again after a wrong one. Returning nothing gives up (Error::Password).
  using AskPassword = std::function<std::optional<std::string>()>;
  static AskPassword OnlyThis(std::string_view password);  // for callers that can't ask a user

  // Requires: the caller has opened `file` already, by its name and with the sharing that it wants.
  std::unique_ptr<KeyedFile> Open(File file, const AskPassword& ask = {},
                                  std::string_view path = {});
  // The same without a channel.
  std::shared_ptr<OpenKeyedFile> OpenShared(File& file, const AskPassword& ask,
                                            std::string_view path = {});

  // Creates a file in memory, for this channel alone.
  std::unique_ptr<KeyedFile> OpenInMemory(const KeyedDefinition& definition);

 private:
  // A file whose password was given, with the key of its blocks. What identifies the file cannot be passed on to
  // another file. Under another path the password is asked for again.
  struct Remembered {
    FileId id;
    uint32_t stamp;
    std::string path;
    std::string blockKey;
  };

  void Unlock(File& file, OpenKeyedFile& open, const AskPassword& ask, std::string_view path);

  std::vector<Remembered> remembered_;  // the oldest first
  BlockCache cache_;
  struct Known {
    std::weak_ptr<OpenKeyedFile> open;
    // Address of the record that this program unlocked last, through any of its channels, closed ones included. 0 once
    // the program has let others go first.
    uint32_t givenBack = 0;
  };
  std::map<FileId, Known> known_;
  uint32_t lastStamp_ = 0;
};

class KeyedFile {
 public:
  KeyedFile(KeyedFiles& all, std::shared_ptr<OpenKeyedFile> shared, File file);
  ~KeyedFile();
  void Close();

  const KeyedDefinition& Definition() const { return shared_->definition; }
  const File& SystemFile() const { return file_; }
  uint64_t Records();
  uint64_t MemoryTaken() { return shared_->store->MemoryTaken(); }  // 0 for a file on disk

  uint64_t DataSize() {
    return Store().Read(file_, false, [this] { return Store().DataSize(); });
  }

  // --- Records

  // Sets the character that ends a field, for this channel; -1: fields describe themselves.
  void SetSeparator(int separator) { rules_.separator = separator; }

  // Reads a record; `data` is valid until the next call. Without `heedLocks`, also a record that is locked by others.
  KeyedAnswer Read(const RecordChoice& choice, std::string_view& data, bool heedLocks = true);
  // Reads a record and locks it until this channel moves to another one. isLocked: the record that this channel has
  // locked now belongs to the program that the running callback has interrupted, so it is busy for the callback.
  KeyedAnswer Extract(const RecordChoice& choice, std::string_view& data, bool isLocked = false);
  KeyedAnswer Write(const RecordChoice& choice, std::string_view data,
                    const WriteOptions& options = {});
  KeyedAnswer Remove(const RecordChoice& choice);
  // Returns true if the last WRITE added a record instead of replacing one.
  bool HasMadeRecord() const { return hasMadeRecord_; }

  // Moves by that many entries, backwards if negative, from the record where the key stands. After the end, or more
  // than one entry before the first, there is no next record.
  void Skip(int keyNumber, int entries);

  // A saved position of the channel, to which GoBack returns.
  struct Snapshot;
  void MarkPosition() {
    isNoted_ = true;
    left_.standing = standing_;
    left_.standing.comesAgain = ComesAgain();  // a read first unlocks the record
  }
  // Returns the position that MarkPosition marked. Returns null if the channel hasn't moved since, unless `anyway` is
  // set.
  std::shared_ptr<const Snapshot> MarkedPosition(bool anyway);
  void GoBack(const Snapshot& snapshot);

  // --- The functions KEY, KEC, KEN, KEP, KEF, KEL, IND and RNO. None of them moves the channel.

  KeyedAnswer NextKey(const RecordChoice& choice, std::string& key);
  // Returns the current record's entry in a key as it is stored: the length, the key, and the bytes that tell equal
  // keys apart. Empty if there is no current record.
  std::string StoredKey(int key) const;
  // Returns the key `keyNumber` of the record that `choice` finds by its own key.
  KeyedAnswer NextKey(const RecordChoice& choice, int keyNumber, std::string& key);
  KeyedAnswer CurrentKey(int keyNumber, std::string& key);
  KeyedAnswer KeyAfterNext(const RecordChoice& choice, std::string& key);
  KeyedAnswer PreviousKey(const RecordChoice& choice, std::string& key);
  KeyedAnswer FirstKey(int keyNumber, std::string& key);
  KeyedAnswer LastKey(int keyNumber, std::string& key);
  KeyedAnswer Index(const RecordChoice& choice, uint32_t& index);
  KeyedAnswer RecordNumber(const RecordChoice& choice, uint64_t& number);

  bool HasRecordLock() const { return hasRecordLock_; }
  void ReleaseRecordLock();

  // Returns true while the channel is in the queue for a locked record. It leaves the queue when it gets that record or
  // another one, or finds that there is none.
  bool IsWaiting() const { return queue_.IsIn(); }
  bool WaitInQueue(int milliseconds);  // false: not yet
  void LeaveQueue();

  // --- The file as a whole (keyed_maintenance.cc)

  // Locks the whole file for this channel. Then statements need no locks, and a kill may lose the changes of the last
  // second. Returns false if others have the file open.
  bool TryLockExclusive();
  void UnlockExclusive();

  // Called before the program waits: writes changes that were held back. Returns false if it must be called again.
  bool Flush() { return Store().Flush(file_); }

  // Begins a transaction: all updates of the file, through any of its channels, become valid together at the end, or
  // never. Until then no other process can change the file.
  void BeginTransaction() { Store().BeginTransaction(file_); }
  void EndTransaction(bool isValid) { Store().EndTransaction(isValid); }
  bool IsInTransaction() const { return Store().IsInTransaction(); }
  void EndUnchangedTransaction() { Store().EndUnchangedTransaction(); }
  // Commits several transactions together. After an error all of them continue as before. commitOthers commits changes
  // elsewhere that belong to them, as in databases (DiskStore::CommitTogether).
  static void CommitTogether(const std::vector<KeyedFile*>& files,
                             const std::function<void()>& commitOthers = {});

  void SetJournaled(bool on);

  uint32_t MissingPart() { return Store().MissingPart(file_); }
  uint8_t HeaderByte(uint32_t offset) {
    return Store().Read(file_, false, [&] { return Store().HeaderByte(offset); });
  }

  // Require: TryLockExclusive has succeeded. Otherwise Purge throws Error::MustLock, the others Error::NotAllowed.
  void Purge();
  void AddKey(const FileKey& key, const RebuildProgress& progress = {});
  void DropKey(int key);
  void NameKey(int key, std::string_view name);

  // Rebuilds a key from the records.
  RebuiltKey RebuildKey(int key, const RebuildProgress& progress = {});

  // Passes all readable records to `take`, in the order of the file, whatever state its keys are in. At the end come
  // records whose beginning is lost, if all of their data lies elsewhere. Returns the number of blocks and records that
  // can't be read.
  uint64_t ReadAll(const std::function<void(const RecordView&, int separator)>& take);
  // Makes sure that record numbers which `other` has assigned are never assigned again.
  void CountOnFrom(KeyedFile& other);

  // Throws Error::NotAllowed if the file has records, or if this channel hasn't locked the whole file.
  void CheckPasswordChange();
  bool HasPassword();

  // SetPassword and CopyPassword need the same. Encryption needs records in blocks (Error::FileType). An empty password
  // removes the present one. byInstallation: the key of the installation opens the file too (Error::Refused if there is
  // none).
  void SetPassword(std::string_view password, bool byInstallation, bool encipher);
  void CopyPassword(KeyedFile& from);  // Error::Password if `from` has none

  // Returns the string as the journal may show it: encrypted if the file is.
  std::string Enciphered(std::string text) const;

  // Named items (common/named_items.h). They return nothing or false in the same cases as LinkedItemList.
  std::optional<std::string> ReadItem(int n);
  bool WriteItem(int n, std::string_view content);
  bool RemoveItem(int n);

  void SetObserver(KeyedObserver* observer) { observer_ = observer; }

  // Sets the function that is called when an old key of a record is not where it should be; it throws to abort the
  // statement. Without such a function, these keys are corrected silently.
  void ConfirmCorrections(std::function<void()> confirm) {
    confirmCorrection_ = std::move(confirm);
  }

 private:
  struct Record {
    uint32_t address = 0;
    uint32_t number = 0;  // its keys end in it
    int separator = 0;    // used to build its keys: the channel's, or another one that was detected
    std::string externalKey;
    std::string data;

    RecordView View() const { return {externalKey, data}; }
  };

  // Each read exchanges records: by pointer, so that their strings aren't moved.
  using RecordRoom = std::unique_ptr<Record>;

  // How the channel stands to last_.
  struct Standing {
    bool isThere = false;      // false: the channel is before the first record
    bool isBeyondEnd = false;  // Skip went there
    bool isCurrent = false;    // last_ is the program's current record, and wasn't removed
    bool comesAgain = false;   // the next read returns last_ again; set by GoBack
  };

  // Position of a key, if that isn't the last record: a value that a program has asked for. In both cases also where in
  // the tree it was found.
  struct Position {
    uint64_t stamp = 0;  // if it differs from the channel's stamp, none of this counts
    bool found = false;
    bool hasKey = false;
    KeyValue key;
    KeyPath path;
    uint64_t version = 0;  // tree version when the path was found
  };

  struct Located {
    uint32_t address = 0;
    bool found = false;  // path leads to an entry; false if the record isn't in this key
    KeyPath path;
    KeyValue wanted;
  };

  enum class Lock { kNone, kTestToRead, kTestToWrite, kTake, kTakeAnother };

  static bool Takes(Lock lock) { return lock == Lock::kTake || lock == Lock::kTakeAnother; }

  KeyedStore& Store() const { return *shared_->store; }
  const KeyTree& Tree(int key) const { return shared_->trees[static_cast<size_t>(key)]; }
  KeyTree& Tree(int key) { return shared_->trees[static_cast<size_t>(key)]; }
  const FileKey& Key(int key) const { return Definition().keys[static_cast<size_t>(key)]; }
  int Keys() const { return static_cast<int>(shared_->trees.size()); }
  bool HasSuffix(int key) const { return Tree(key).KeyLength() > Key(key).Width(); }
  // A key of this kind ends in a number that no record contains, so it can't be rebuilt from a record.
  bool EndsInSequence(int key) const {
    return key == 0 && HasSuffix(0) && !shared_->numbersRecords;
  }
  bool IsKeysOnly() const { return Definition().recordSize == 0; }
  static bool NamesARecord(const RecordChoice& choice) {
    return choice.key || choice.index || choice.recordNumber > 0;
  }

  void MakeKey(int key, const Record& record, KeyValue& value) const;
  void ConvertWanted(int key, std::string_view wanted, uint32_t converted, KeyUse use,
                     KeyValue& value) const;
  std::string TextOf(int key, const KeyPath& path) const;
  std::string TextOf(int key, const Record& record) const;
  bool Search(int key, const KeyValue& value, KeyPath& path) const;
  bool FindWantedAs(KeyUse use, const RecordChoice& choice, Located& at) const;
  bool FindWanted(const RecordChoice& choice, Located& at) const;

  bool AtPosition(int key, KeyPath& path) const;
  bool FindNext(int key, bool isHeld, KeyPath& path) const;
  void SetPosition(int key, const KeyPath& path, bool found, const KeyValue* value);
  void StandAt(RecordRoom& record, bool isCurrent);
  // Returns true if the next read returns last_ again: because it is locked, or because it was when GoBack's position
  // was saved.
  bool ComesAgain() const {
    return standing_.comesAgain || (hasRecordLock_ && heldAddress_ == last_->address);
  }

  void AnnounceNext(int key, const KeyPath& path) const;
  bool Load(uint32_t address, int key, const KeyPath& path, Record& record) const;
  bool LoadIfRecord(uint32_t address);
  KeyedAnswer Locate(const RecordChoice& choice, Located& at);
  KeyedAnswer Fetch(const RecordChoice& choice, Lock lock, std::string_view& data);
  void CallNext(uint32_t address);
  KeyedAnswer LockRecord(uint32_t address, Lock lock);
  KeyedAnswer TryToLock(uint32_t address, Lock lock);
  template <typename Step>
  KeyedAnswer Ask(const RecordChoice& choice, Step step);

  void StoreLock(std::string_view lock, bool isEnciphered, std::string_view blockKey);
  size_t LongestKeyName() const { return Definition().format == KeyedFormat::kKey1 ? 127 : 24; }
  void ChangeKeys(FileKeys keys, const std::function<void()>& change);
  template <typename Take>
  uint64_t DraftEachRecord(Damaged damaged, Take take);
  RebuiltKey BuildKeyTree(int key, const RebuildProgress& progress);

  struct MissingKey;
  template <typename Work>
  KeyedAnswer Change(bool keepLock, Work work);
  void SetExternalKey(const RecordChoice& choice);
  KeyedAnswer FillNumbers(uint32_t number, bool exists, uint32_t& last);
  bool IsTaken(int key, bool exists) const;
  bool IsFull() const;
  bool MayHaveOtherSeparator(const Record& record) const {
    return shared_->MayHaveOtherSeparator(record.data, rules_.separator);
  }
  template <typename Test>
  bool FindSeparator(Record& record, Test isRight) const;
  void LearnSeparator(int key, const KeyPath& entry, Record& record) const;
  void LearnSeparator(Record& record) const;
  bool FindMisbuiltEntry(int key, const Record& record, KeyPath& path) const;
  bool FindEntry(int key, Record& record, KeyPath& path) const;
  void CheckOldKeys(bool isRemoved);
  void RemoveEntry(int key, Record& record);
  void UpdateKeys(bool exists, KeyPath& path);
  KeyedAnswer WriteRecord(const RecordChoice& choice, const WriteOptions& options);
  KeyedAnswer RemoveRecord(const RecordChoice& choice);

  // Beyond the end, the newer formats return no key at all.
  bool HasNoKeys() const { return standing_.isBeyondEnd && shared_->numbersRecords; }

  KeyedFiles& all_;
  std::shared_ptr<OpenKeyedFile> shared_;
  KeyRules rules_;
  File file_;
  bool isAlone_ = false;
  KeyedObserver* observer_ = nullptr;
  std::function<void()> confirmCorrection_;
  bool mayCorrectKeys_ = false;  // in the running statement
  bool hasMadeRecord_ = false;

  // Record that was last read, written or removed. All keys stand at it unless positions_ says otherwise.
  RecordRoom last_ = std::make_unique<Record>();
  Standing standing_;
  RecordRoom next_ = std::make_unique<Record>();   // being read, or about to be replaced or removed
  RecordRoom draft_ = std::make_unique<Record>();  // being written
  std::vector<Position> positions_;
  uint64_t stamp_ = 1;

  // State of the channel when it left the position that MarkPosition marked. Of positions_, only the one that was
  // overwritten since is here.
  struct Left {
    RecordRoom last = std::make_unique<Record>();
    Standing standing;
    uint64_t stamp = 0;
    int key = -1;
    Position position;
  };
  bool isNoted_ = false;  // and the channel hasn't moved since
  Left left_;

  bool hasRecordLock_ = false;
  bool isHeldNoted_ = false;
  uint32_t heldAddress_ = 0;
  RecordQueue queue_;
};

struct KeyedFile::Snapshot {
  Record last;
  Standing standing;
  std::vector<std::pair<int, Position>> positions;  // of keys that don't stand at `last`
};

}  // namespace vlt
