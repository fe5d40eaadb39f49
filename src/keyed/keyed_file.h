// Keyed files as programs use them: one KeyedFile for each channel.
//
// What belongs to ordinary work is a KeyedAnswer; everything else, damage above all, is a ValueError. A
// statement that ends in either leaves the file as it was.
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
  kMissing,    // no such record; the place for it is where reading goes on
  kDuplicate,  // a key that may stand only once is there already
  kEnd,        // no further record; or no room for a new one
  kBusy,       // somebody else holds the record
};

// How a statement names its record. Without any of the first three it is the next one.
struct RecordChoice {
  std::optional<std::string_view> key;  // KEY=
  std::optional<uint32_t> index;        // IND=
  uint64_t recordNumber = 0;            // RNO=, from 1
  int keyNumber = 0;                    // KNO=, or the channel's own
  bool staysOnMiss = false;             // a key that isn't there leaves the channel where it is
  bool isBegin = false;                 // the first of all records that have the segments given
};

struct WriteOptions {
  enum Wanted { kAny, kNew, kExisting };
  Wanted wanted = kAny;
  bool keepLock = false;
};

// Sees every change of records, for the journal: what a record was just before the change, and what
// became of it when the change stands.
class KeyedObserver {
 public:
  virtual ~KeyedObserver() = default;
  virtual void BeforeReplace(const RecordView& old) = 0;
  virtual void BeforeRemove(const RecordView& old) = 0;
  virtual void AfterWrite(const RecordView& record) = 0;
};

struct KeyedSettings {
  bool lockToReplace = false;  // a record must be held by the channel that overwrites it
  bool anyNumberOfRecords = false;
  bool partialFirstKey = false;  // KEY= of key 0 may be shorter than the key, whatever its options
  bool previousIsLast = false;  // PreviousKey answers for the record last read, unless that is held
};

// Told how many of a hundred parts are done.
using RebuildProgress = std::function<void(int percent)>;

struct RebuiltKey {
  uint64_t entries = 0;
  uint64_t damaged = 0;              // blocks and records that could not be read
  std::vector<uint32_t> duplicates;  // IND= of records whose key should be theirs alone, and isn't
};

class KeyedFile;

// One open file, shared by all channels of an interpreter that have it.
struct OpenKeyedFile {
  KeyedDefinition definition;
  KeyRules rules;
  std::unique_ptr<KeyedStore> store;
  std::unique_ptr<RecordStore> records;
  std::vector<KeyTree> trees;   // one for each key
  std::string blockKey;         // of an enciphered one
  bool numbersRecords = false;  // else the keys of a record end in its address
  bool hasAutoNumbers = false;
  int writers = 0;                            // channels that may write
  KeyedAnswer noLastKey = KeyedAnswer::kEnd;  // what LastKey says of an empty file
  uint32_t* givenBack = nullptr;              // see KeyedFiles::Known

  // A file may leave the separator of fields to the programs. If a record doesn't end in this one, a program with another
  // separator may have written it and built its keys.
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
  // Opens files in place of their password, where they were told to let it. Empty: there is none.
  std::function<std::string()> installationKey;
  void SetMemory(size_t bytes) { cache_.SetLimit(bytes); }  // for blocks of all files

  size_t mostRemembered = 100;  // files whose password was given, and isn't asked for again
  int64_t passwordChecks = 0;
  void ForgetPasswords() { remembered_.clear(); }

  // A new file. Error::Key or Error::Range when it cannot be as defined; nothing is left of it then.
  void Create(std::string_view name, const KeyedDefinition& definition);
  void MakeEmpty(File& file, const KeyedDefinition& definition);  // of one without a name yet

  // Asked for the password of the file, and again after a wrong one. Nothing gives up
  // (Error::Password).
  using AskPassword = std::function<std::optional<std::string>()>;
  static AskPassword OnlyThis(std::string_view password);  // where nobody can be asked

  // The file is open already, by its name and sharing.
  std::unique_ptr<KeyedFile> Open(File file, const AskPassword& ask = {},
                                  std::string_view path = {});
  // Without a channel.
  std::shared_ptr<OpenKeyedFile> Share(File& file, const AskPassword& ask,
                                       std::string_view path = {});

  // A new file in memory, for this channel alone.
  std::unique_ptr<KeyedFile> OpenInMemory(const KeyedDefinition& definition);

 private:
  // A file by what cannot be given to another one, and what opens it. Under another name it is asked for
  // again.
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
    // The record that this program has held last, also by a channel that is closed; 0 when it has let others pass.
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
  uint64_t MemoryTaken() { return shared_->store->MemoryTaken(); }  // of one that has no file

  uint64_t DataSize() {
    return Store().Read(file_, false, [this] { return Store().DataSize(); });
  }

  // --- Records

  // What ends a field from now on, for this channel; -1: fields describe themselves.
  void SetSeparator(int separator) { rules_.separator = separator; }

  // The record's data, good until the next call. Without locks also of one that somebody holds.
  KeyedAnswer Read(const RecordChoice& choice, std::string_view& data, bool heedLocks = true);
  // The same, and nobody else may touch the record until this channel goes on to another. isLocked: the one that it
  // holds now is held for somebody else, who has this channel, too.
  KeyedAnswer Extract(const RecordChoice& choice, std::string_view& data, bool isLocked = false);
  KeyedAnswer Write(const RecordChoice& choice, std::string_view data,
                    const WriteOptions& options = {});
  KeyedAnswer Remove(const RecordChoice& choice);
  bool HasMadeRecord() const { return hasMadeRecord_; }  // the last WRITE, instead of replacing one

  // Goes on from the record where a key stands, or back, by so many entries. Beyond either end the
  // next record is none.
  void Skip(int keyNumber, int entries);

  // Where the channel stands, for whoever wants to come back.
  struct Stand;
  void NotePlace() {
    isNoted_ = true;
    left_.standing = standing_;
    left_.standing.comesAgain = ComesAgain();  // a read lets a held record go before anything else
  }
  // From where it has gone since; null when it stands there still, unless that is wanted `anyway`.
  std::shared_ptr<const Stand> NotedPlace(bool anyway);
  void GoBack(const Stand& stand);

  // --- What the functions KEY, KEC, KEN, KEP, KEF, KEL, IND and RNO answer. None of them moves the
  // channel.

  KeyedAnswer NextKey(const RecordChoice& choice, std::string& key);
  // The current record's entry in a key as it is stored, with its length in front and the bytes that keep equal keys
  // apart. Empty if there is no current record.
  std::string StoredKey(int key) const;
  // The same record's key of another number.
  KeyedAnswer NextKey(const RecordChoice& choice, int keyNumber, std::string& key);
  KeyedAnswer CurrentKey(int keyNumber, std::string& key);
  KeyedAnswer KeyAfterNext(const RecordChoice& choice, std::string& key);
  KeyedAnswer PreviousKey(const RecordChoice& choice, std::string& key);
  KeyedAnswer FirstKey(int keyNumber, std::string& key);
  KeyedAnswer LastKey(int keyNumber, std::string& key);
  KeyedAnswer Index(const RecordChoice& choice, uint32_t& index);
  KeyedAnswer RecordNumber(const RecordChoice& choice, uint64_t& number);

  bool HoldsRecord() const { return holdsRecord_; }
  void ReleaseRecord();

  // A record was busy, and the channel waits until it has come to it, to another one, or finds that there is none.
  bool IsWaiting() const { return queue_.IsIn(); }
  bool AwaitTurn(int milliseconds);  // false: not yet
  void StopWaiting();

  // --- The file as a whole (keyed_maintenance.cc)

  // Sole use: no locks, and what a kill may cost is the last second. False when others have it open.
  bool TryTakeAlone();
  void Share();

  // Before the program waits: nothing is held back any more.
  bool Flush() { return Store().Flush(file_); }

  // All updates of the file, by whatever channel, become valid together at the end, or never. Others
  // wait for it.
  void BeginTransaction() { Store().BeginTransaction(file_); }
  void EndTransaction(bool isValid) { Store().EndTransaction(isValid); }
  bool IsInTransaction() const { return Store().IsInTransaction(); }
  void EndUnchangedTransaction() { Store().EndUnchangedTransaction(); }
  // The changes of several transactions become valid together. After an error all of them go on as before.
  // commitOthers: changes elsewhere, as in databases, that belong to them (DiskStore::CommitTogether).
  static void CommitTogether(const std::vector<KeyedFile*>& files,
                             const std::function<void()>& commitOthers = {});

  void SetJournaled(bool on);

  uint32_t MissingPart() { return Store().MissingPart(file_); }
  uint8_t HeaderByte(uint32_t offset) {
    return Store().Read(file_, false, [&] { return Store().HeaderByte(offset); });
  }

  // These need it: Error::MustLock for Purge, Error::NotAllowed for the others.
  void Purge();
  void AddKey(const FileKey& key, const RebuildProgress& progress = {});
  void DropKey(int key);
  void NameKey(int key, std::string_view name);

  // Makes a key anew from the records.
  RebuiltKey RebuildKey(int key, const RebuildProgress& progress = {});

  // All records that can be read, as they lie in the file, whatever its keys are like. Gives how many blocks and
  // records cannot.
  uint64_t ReadAll(const std::function<void(const RecordView&, int separator)>& take);
  // Numbers that the other one has given are never given again.
  void CountOnFrom(KeyedFile& other);

  // Error::NotAllowed for a file that has records, or that the channel doesn't have alone.
  void CheckPasswordChange();
  bool HasPassword();

  // The same holds for these. Enciphering takes records in blocks (Error::FileType). An empty password
  // takes the present one away. byInstallation: the key of the installation opens the file too
  // (Error::Refused when it has none).
  void SetPassword(std::string_view password, bool byInstallation, bool encipher);
  void CopyPassword(KeyedFile& from);  // Error::Password when that one has none

  // What is told of a record elsewhere; as it is unless the file is enciphered.
  std::string Enciphered(std::string text) const;

  // Named items (common/named_items.h). Nothing or false as ItemChain answers.
  std::optional<std::string> ReadItem(int n);
  bool WriteItem(int n, std::string_view content);
  bool RemoveItem(int n);

  void SetObserver(KeyedObserver* observer) { observer_ = observer; }

  // Called when an old key of a record is not where it should be; throws to give the statement up.
  // Without it such keys are put right in silence.
  void ConfirmCorrections(std::function<void()> confirm) {
    confirmCorrection_ = std::move(confirm);
  }

 private:
  struct Record {
    uint32_t address = 0;
    uint32_t number = 0;  // what its keys end in
    int separator = 0;    // with which they are built: the channel's, or another one that was found
    std::string externalKey;
    std::string data;

    RecordView View() const { return {externalKey, data}; }
  };

  // Records change places with each read: here by a pointer, without moving their texts.
  using RecordRoom = std::unique_ptr<Record>;

  // What last_ is to the channel.
  struct Standing {
    bool isThere = false;      // false: the channel is before the first record
    bool isBeyondEnd = false;  // Skip went there
    bool isCurrent = false;    // the program's current record, and not a removed one
    bool comesAgain = false;   // a held one that was let go, after GoBack
  };

  // Where a key stands when that isn't simply at the last record: at a value that a program asked
  // for. Also, for both, where in the tree that was found.
  struct Position {
    uint64_t stamp = 0;  // another one than the channel's: none of this counts
    bool found = false;
    bool hasKey = false;
    KeyValue key;
    KeyPath path;
    uint64_t version = 0;  // of the trees when the path was found
  };

  struct Located {
    uint32_t address = 0;
    bool found = false;  // path leads to an entry; not when the record isn't in this key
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
  // The end of such a key stands in no record, so that it can't be made anew from one.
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
  // The record where the channel stands comes next as well: it is held.
  bool ComesAgain() const {
    return standing_.comesAgain || (holdsRecord_ && heldAddress_ == last_->address);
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
  bool FindEntry(int key, Record& record, KeyPath& path) const;
  void CheckOldKeys(bool isRemoved);
  void RemoveEntry(int key, Record& record);
  void UpdateKeys(bool exists, KeyPath& path);
  KeyedAnswer WriteRecord(const RecordChoice& choice, const WriteOptions& options);
  KeyedAnswer RemoveRecord(const RecordChoice& choice);

  // Beyond the end the newer formats answer for no key at all.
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

  // Read, written or removed; all keys stand at it unless they say otherwise.
  RecordRoom last_ = std::make_unique<Record>();
  Standing standing_;
  RecordRoom next_ = std::make_unique<Record>();   // being read, or about to be replaced or removed
  RecordRoom draft_ = std::make_unique<Record>();  // being written
  std::vector<Position> positions_;
  uint64_t stamp_ = 1;

  // How all that was when the channel left its noted place. Of the positions only the one that was overwritten is here.
  struct Left {
    RecordRoom last = std::make_unique<Record>();
    Standing standing;
    uint64_t stamp = 0;
    int key = -1;
    Position position;
  };
  bool isNoted_ = false;  // and the channel stands there still
  Left left_;

  bool holdsRecord_ = false;
  bool isHeldNoted_ = false;
  uint32_t heldAddress_ = 0;
  RecordQueue queue_;
};

struct KeyedFile::Stand {
  Record last;
  Standing standing;
  std::vector<std::pair<int, Position>> positions;  // of keys that stand elsewhere
};

}  // namespace vlt
