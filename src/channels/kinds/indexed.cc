// Indexed files: records of one length, found by their number.
#include "channels/kinds/indexed.h"

#include <algorithm>
#include <tuple>

#include "base/bytes.h"
#include "base/scoped_value.h"
#include "base/text.h"
#include "channels/journal.h"
#include "channels/kinds/kinds.h"
#include "channels/locked_records.h"
#include "channels/state.h"
#include "core/parameter_names.h"

namespace vlt {

IndexedHeader IndexedHeader::Unpack(std::string_view bytes) {
  IndexedHeader h;
  h.recordSize = ReadBig<uint16_t>(bytes.data() + 8);
  h.capacity = ReadBig<uint32_t>(bytes.data() + 10);
  h.inUse = ReadBig<uint32_t>(bytes.data() + 14);
  h.flags = static_cast<uint8_t>(bytes[18]);
  h.separator = bytes[19];
  return h;
}

std::string IndexedHeader::Pack(std::string_view magic) const {
  std::string bytes(magic);
  bytes += "ind]";
  AppendBig<uint16_t>(bytes, recordSize);
  AppendBig<uint32_t>(bytes, capacity);
  AppendBig<uint32_t>(bytes, inUse);
  bytes += static_cast<char>(flags);
  bytes += separator;
  bytes.resize(kUsed);
  return bytes;
}

namespace {

constexpr Region kHeaderLock{10, 246};
constexpr int kPatience = 10000;  // growth is over in a moment

class IndexedChannel : public Channel {
 public:
  IndexedChannel(Interpreter& i, Opening& opening)
      : Channel(i, kIndexedKind), header_(IndexedHeader::Unpack(opening.header)) {
    if (header_.recordSize == 0) Refuse(Error::FileType);
    file = std::move(opening.file);
    recordSize = bufferSize = header_.recordSize;
    buffer_.resize(header_.recordSize);
    seen_ = header_.inUse;
    if (header_.flags & IndexedHeader::kHasSeparator)
      opening.separator = static_cast<uint8_t>(header_.separator);
    else if (header_.flags & IndexedHeader::kNoSeparator)
      opening.separator = -1;
    if ((header_.flags & IndexedHeader::kJournal) || in.parameters[param::kJournalAll])
      journalId = -1;
  }

  Answer Read(const Request& request, std::string_view& record) override {
    if (std::exchange(beforeStart_, false) && request.by == RecordBy::kOrder) return Answer::kEnd;
    const size_t count = records_.Read(*this, request, Offset(), buffer_.data(), buffer_.size());
    if (count < buffer_.size()) {
      records_.Release(*this);
      isOfLoop_ = false;  // WRITE adds a record now
      return Answer::kEnd;
    }
    seen_ = std::max<int64_t>(seen_, index_ + 1);
    last_ = index_;
    isOfLoop_ = request.loop != 0;
    if (!records_.IsLocked()) ++index_;
    record = buffer_;
    return Answer::kDone;
  }

  // In the body of a SELECT loop, WRITE without IND= replaces the record that the loop got.
  Answer Write(const Request& request, std::string_view record) override {
    if (!isOfLoop_) return WriteNext(request, record);
    const ScopedValue atRecord(index_, last_);
    return WriteNext(request, record);
  }

  Answer WriteNext(const Request& request, std::string_view record) {
    if (record.size() > buffer_.size()) Refuse(Error::Refused);
    if (IsBeyondCapacity(index_) && !in.parameters[param::kFilesGrow]) return Answer::kEnd;
    const bool journaled = TakesPartInJournal(in, *this);
    if (journaled && index_ < seen_)
      AppendToJournal(in, JournalKind::kBefore,
                      TrimRight(file.Read(Offset(), buffer_.size()), '\0'), journalId);
    // Another channel or program may have added the record. In files with a limit, all records exist from the
    // beginning.
    const bool isUncounted = index_ >= header_.inUse;
    hasMadeRecord = isUncounted && Offset() >= file.Size();
    std::fill(std::copy(record.begin(), record.end(), buffer_.begin()), buffer_.end(), '\0');
    records_.Write(*this, request, Offset(), buffer_);
    if (journaled) AppendToJournal(in, JournalKind::kAfter, record, journalId);
    if (isUncounted) CountRecord();
    last_ = index_++;
    return Answer::kDone;
  }

  Answer MoveToIndex(const Request& request) override {
    if (IsBeyondCapacity(request.index)) {
      Advise(in, Error::EndOfFile,
             PathFromHere(path) + ": it has room for " + std::to_string(header_.capacity) +
                 " records, 0 to " + std::to_string(header_.capacity - 1));
      return Answer::kEnd;
    }
    index_ = request.index;
    beforeStart_ = isOfLoop_ = false;
    return Answer::kDone;
  }

  void MoveBy(const Request&, int records) override {
    index_ += records;
    beforeStart_ = index_ < 0;
    isOfLoop_ = false;
    index_ = std::max<int64_t>(index_, 0);
  }

  void MarkPosition() override { noted_ = {index_, last_, beforeStart_, isOfLoop_}; }
  PositionRestorer SavePosition(bool) override {
    return [this, noted = noted_] { std::tie(index_, last_, beforeStart_, isOfLoop_) = noted; };
  }
  std::string PlaceInKey(int) override { return last_ < 0 ? std::string() : std::to_string(last_); }

  Answer Index(const Request&, vlt::Number& index) override {
    if (index_ >= (header_.capacity ? header_.capacity : std::max<int64_t>(seen_, header_.inUse)))
      return Answer::kEnd;
    index = index_;
    return Answer::kDone;
  }

  // A file without a limit is truncated; one with a limit keeps its size.
  void Purge(const Request&) override {
    header_ = IndexedHeader::Unpack(file.Read(0, IndexedHeader::kUsed));
    header_.inUse = 0;
    file.Write(0, header_.Pack(in.fileNames.magic));
    file.Resize(IndexedHeader::kSize);
    if (header_.capacity)
      file.Resize(IndexedHeader::kSize + uint64_t{header_.capacity} * header_.recordSize);
    index_ = seen_ = 0;
    beforeStart_ = isOfLoop_ = false;
  }

  void SetJournaled(bool on) override {
    ChangeHeader([&] {
      const int flags = header_.flags & ~IndexedHeader::kJournal;
      header_.flags = static_cast<uint8_t>(on ? flags | IndexedHeader::kJournal : flags);
      return true;
    });
  }

  FileFacts Facts() override {
    FileFacts facts;
    facts.records = std::max<int64_t>(seen_, header_.inUse);
    facts.mostRecords = header_.capacity;
    facts.position = index_;
    facts.flags = header_.flags |
                  (separator < 0 ? IndexedHeader::kNoSeparator : IndexedHeader::kHasSeparator);
    return facts;
  }

  std::string CreationText() override {
    return "INDEXED " + QuotedName() + ',' + std::to_string(header_.capacity) + ',' +
           std::to_string(recordSize) + SeparatorText();
  }

  void ReleaseRecordLock() override { records_.Release(*this); }
  bool HasRecordLock() const override { return records_.IsLocked(); }

 private:
  uint64_t Offset() const {
    return IndexedHeader::kSize + static_cast<uint64_t>(index_) * header_.recordSize;
  }
  bool IsBeyondCapacity(int64_t index) const {
    return header_.capacity && index >= header_.capacity;
  }

  // Several programs may add records at once, so the count in the file is the one that counts. Records in between read
  // as zeros by themselves.
  void CountRecord() {
    ChangeHeader([&] {
      if (index_ < header_.inUse) return false;
      header_.inUse = static_cast<uint32_t>(index_ + 1);
      return true;
    });
    seen_ = std::max<int64_t>(seen_, header_.inUse);
  }

  // `change` works on the header that is in the file now. It returns false if there is nothing to write back.
  template <typename Change>
  void ChangeHeader(Change change) {
    if (!LockRegion(in, file, kHeaderLock, kPatience)) Refuse(Error::Busy);
    try {
      header_ = IndexedHeader::Unpack(file.Read(0, IndexedHeader::kUsed));
      if (change()) file.Write(0, header_.Pack(in.fileNames.magic));
    } catch (...) {
      file.Unlock(kHeaderLock);
      throw;
    }
    file.Unlock(kHeaderLock);
  }

  IndexedHeader header_;
  LockedRecords records_;
  std::string buffer_;  // one record
  int64_t index_ = 0;
  int64_t seen_ = 0;   // records that exist, as far as this channel has come
  int64_t last_ = -1;  // the record read or written last
  bool beforeStart_ = false;
  bool isOfLoop_ = false;  // a SELECT loop got that record, and nothing has moved the channel since
  std::tuple<int64_t, int64_t, bool, bool> noted_;
};

std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  return std::make_unique<IndexedChannel>(in, opening);
}

}  // namespace

constinit const ChannelKind kIndexedKind = {.mark = "ind]",
                                            .open = Open,
                                            .code = {0, 0, 'I'},
                                            .takesPosition = true,
                                            .hasLines = true,
                                            .hasJournal = true};

}  // namespace vlt
