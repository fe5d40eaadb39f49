// Treats any file as records of one length, as RECORD_SIZE= says. With a length of 1, the file is a stream of bytes,
// and text can be printed to it.
#include <algorithm>

#include "channels/channels.h"
#include "channels/kinds/kinds.h"
#include "channels/locked_records.h"
#include "channels/statements.h"
#include "channels/text_channel.h"

namespace vlt {
namespace {

constexpr int kByteBuffer = 2048;

// The position is kept as a byte offset, and record numbers are derived from it by division.
// Reads, writes and printed text all start at this offset and advance it by the bytes they
// handled, so it can stand inside a record.
class FixedRecordChannel : public TextChannel {
 public:
  FixedRecordChannel(Interpreter& i, int size, int buffer) : TextChannel(i, kFixedRecordKind) {
    recordSize = size;
    // Records longer than one byte set the buffer size themselves. Only a stream of bytes takes
    // the requested buffer size, or 2048 if none above zero was given.
    bufferSize = size > 1 ? size : buffer > 0 ? buffer : kByteBuffer;
  }

  // SIZ= asks for that many bytes; at the end of the file there may be fewer.
  Answer Read(const Request& request, std::string_view& record) override {
    // The size may be negative, and only its magnitude counts here. It is widened before std::abs
    // because the lowest int has no positive counterpart in an int.
    const size_t size =
        static_cast<size_t>(request.size ? std::abs(int64_t{request.size}) : recordSize);
    CheckLongRead(in, size);
    buffer_.resize(size);
    size_t count = records_.Read(*this, request, offset_, buffer_.data(), buffer_.size());
    if (count == 0) return Answer::kEnd;
    // While the record is locked, the offset stays at its beginning, so that a write that follows
    // lands on the same record.
    if (!records_.IsLocked()) offset_ += count;
    record = std::string_view(buffer_).substr(0, count);
    return Answer::kDone;
  }

  Answer Write(const Request& request, std::string_view record) override {
    // A short record is filled with zeros to the full length. A longer one is written whole and
    // moves the offset by its real size: with records of 10 bytes, 25 bytes written at 0 lead to
    // offset 25, which counts as record 2.
    if (record.size() < static_cast<size_t>(recordSize)) {
      buffer_.assign(record);
      buffer_.resize(static_cast<size_t>(recordSize));
      record = buffer_;
    }
    records_.Write(*this, request, offset_, record);
    offset_ += record.size();
    return Answer::kDone;
  }

  Answer MoveToIndex(const Request& request) override {
    GoTo(request.index);
    return Answer::kDone;
  }
  void MoveBy(const Request&, int records) override {
    // A position inside a record counts as that record, since Number() rounds down. With records
    // of 10 bytes and offset 25, moving by 1 leads to record 3 at offset 30. Moves before the
    // beginning stop at record 0.
    GoTo(std::max<int64_t>(Number() + records, 0));
  }
  void MarkPosition() override { noted_ = offset_; }
  PositionRestorer SavePosition(bool) override {
    // The noted offset is copied into the restorer, so a later MarkPosition doesn't change where
    // this one leads.
    return [this, noted = noted_] { offset_ = noted; };
  }
  Answer Index(const Request&, vlt::Number& index) override {
    index = Number();
    return Answer::kDone;
  }

  void Purge(const Request&) override {
    file.Resize(0);
    offset_ = 0;
  }
  void ReleaseRecordLock() override { records_.Release(*this); }
  bool HasRecordLock() const override { return records_.IsLocked(); }

 protected:
  void EndLine(std::string_view text) override {
    line_.assign(text).append("\r\n");
    PutPart(line_);
  }
  void PutPart(std::string_view text) override {
    if (recordSize != 1) {
      DropText();
      Refuse(Error::Refused);
    }
    records_.Write(*this, CurrentRequest(in), offset_, text);
    offset_ += text.size();
  }

 private:
  int64_t Number() const { return static_cast<int64_t>(offset_) / recordSize; }
  // No file reaches beyond what its system can count, and no record may begin there.
  void GoTo(int64_t number) {
    // The margin of kTextLimit lets a text of that length begin at the last permitted offset
    // without passing INT64_MAX. The limit is divided instead of the number being multiplied, so
    // the check itself can't overflow.
    constexpr int64_t kMostOffset = INT64_MAX - static_cast<int64_t>(kTextLimit);
    if (number > kMostOffset / recordSize) Refuse(Error::Range);
    offset_ = static_cast<uint64_t>(number) * static_cast<uint64_t>(recordSize);
  }

  LockedRecords records_;
  std::string buffer_, line_;
  uint64_t offset_ = 0, noted_ = 0;
};

std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  auto channel = std::make_unique<FixedRecordChannel>(in, opening.request.open.recordSize,
                                                      opening.request.size);
  // The constructor doesn't take the file, because MakeByteChannel builds a channel without one.
  // Here it has to be moved in before the channel is handed out.
  channel->file = std::move(opening.file);
  return channel;
}

}  // namespace

constinit const ChannelKind kFixedRecordKind = {.open = Open,
                                                .code = {3, 3, 'B'},
                                                .takesPosition = true,
                                                .takesLongIndex = true,
                                                .takesNegativeSize = true,
                                                .hasAnyLength = true};

std::unique_ptr<Channel> MakeByteChannel(Interpreter& in) {
  return std::make_unique<FixedRecordChannel>(in, 1, 0);
}

}  // namespace vlt
