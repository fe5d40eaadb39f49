// Keyed files as channels.
#pragma once

#include "channels/channel.h"
#include "keyed/keyed_file.h"

namespace vlt {

extern const ChannelKind kKeyedKind;        // the older format
extern const ChannelKind kKeyed2Kind;       // the newer one
extern const ChannelKind kKeyedMemoryKind;  // "*memory*;..."

class KeyedChannel : public Channel {
 public:
  KeyedChannel(Interpreter& in, Opening& opening);
  ~KeyedChannel() override;

  Answer Read(const Request& request, std::string_view& record) override;
  Answer Write(const Request& request, std::string_view record) override;
  Answer Remove(const Request& request) override;
  void MoveBy(const Request& request, int records) override;
  void MarkPosition() override { keyed_->MarkPosition(); }
  PositionRestorer SavePosition(bool anyway) override {
    const auto snapshot = keyed_->MarkedPosition(anyway);
    if (!snapshot) return {};
    return [this, snapshot] { keyed_->GoBack(*snapshot); };
  }

  // Do nothing: the statement's own work finds the record.
  Answer MoveToKey(const Request&) override { return Answer::kDone; }
  Answer MoveToIndex(const Request&) override { return Answer::kDone; }

  Answer Key(const Request& request, KeyOf which, std::string_view& key) override;
  std::string PlaceInKey(int key) override { return keyed_->StoredKey(key); }
  Answer Index(const Request& request, vlt::Number& index) override;
  Answer RecordNumber(const Request& request, vlt::Number& number) override;
  std::string_view JoinKey(int key, const std::vector<std::string_view>& parts) override;
  bool IsBeyond(int keyNumber, std::string_view key, std::string_view end) const override;
  size_t LongestKey(const Request& request) const override;

  FileFacts Facts() override;
  std::string CreationText() override;
  int64_t MemoryTaken() const override { return static_cast<int64_t>(keyed_->MemoryTaken()); }
  const File& SystemFile() const override { return keyed_->SystemFile(); }
  std::optional<FileInfo> Info() const override;

  void Purge(const Request&) override {
    if (exclusive) PrepareChange();
    keyed_->Purge();
  }
  void SetJournaled(bool on) override;

  bool TryLockExclusive() override { return keyed_->TryLockExclusive(); }
  void UnlockExclusive() override { keyed_->UnlockExclusive(); }
  void ReleaseRecordLock() override { keyed_->ReleaseRecordLock(); }
  bool WaitForTurn(int milliseconds);  // see ChannelsState
  bool HasRecordLock() const override { return keyed_->HasRecordLock(); }
  bool IsInTransaction() const override;
  void Flush() override;
  void CheckClose() override;
  void Close() override { keyed_->Close(); }

  KeyedFile& Keyed() { return *keyed_; }
  void TakeKeyNames();

 private:
  class Observer;

  void OpenOnDisk(Opening& opening);
  void OpenInMemory(const Opening& opening);
  RecordChoice Choose(const Request& request);
  Answer AnswerFor(KeyedAnswer answer) const;
  void PrepareChange();
  Answer Changed(KeyedAnswer answer);

  std::shared_ptr<KeyedState> state_;  // outlives the file, even if the interpreter ends first
  std::unique_ptr<KeyedFile> keyed_;
  std::unique_ptr<Observer> observer_;
  std::string text_;       // a returned string, if it doesn't belong to the engine
  bool hasSlots_ = false;  // slots return their records in full length
  int heldBack_ = 0;       // changes of a file in sole use that aren't written yet
};

}  // namespace vlt
