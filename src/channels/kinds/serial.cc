// Text files: lines that end with a line feed, with or without a carriage return before it. A byte 26 at the very end
// of the file is not a part of the data.
//
// A channel reads from the start of the file. Its first output goes to the end of the file, and from then on the
// channel only writes, until IND= goes back or PURGE empties the file. A program that writes has the file alone, unless
// a parameter lets several programs write: then each line is appended separately.
#include <cstring>

#include "base/bytes.h"
#include "channels/kinds/kinds.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/text_channel.h"
#include "core/parameter_names.h"

namespace vlt {
namespace {

constexpr int kDefaultBuffer = 512;
constexpr int kSpareBuffer = 256;
constexpr size_t kReadAtOnce = 64 * 1024;
constexpr size_t kWriteAtOnce = 64 * 1024;
constexpr char kEndOfFileMark = 26;
constexpr size_t kKeySize = 4;

class SerialChannel : public TextChannel {
 public:
  SerialChannel(Interpreter& i, Opening& opening) : TextChannel(i, kSerialKind) {
    file = std::move(opening.file);
    recordSize = opening.request.size > 0 ? opening.request.size : kDefaultBuffer;
    bufferSize = recordSize + kSpareBuffer;
  }

  // Data that was written must be in the file, whatever ends the interpreter.
  ~SerialChannel() override {
    try {
      FlushAll();
    } catch (const ValueError&) {
    }
  }

  Answer Read(const Request& request, std::string_view& record) override {
    if (request.size && MayBecomeBytes()) return BecomeBytes().Read(request, record);
    isText_ = true;
    if (output_ || writeOnly) Refuse();
    if (!ReadLine(record)) return Answer::kEnd;
    ++index_;
    return Answer::kDone;
  }

  Answer Write(const Request&, std::string_view record) override {
    isText_ = true;
    if (!OpenLine().empty()) pending_ += TakeText();
    const size_t before = pending_.size();
    pending_.append(record).append("\r\n");
    ++index_;
    FlushWhenFull(before);
    return Answer::kDone;
  }

  // Skips lines. To go back, this begins again at the start of the file.
  Answer MoveToIndex(const Request& request) override {
    if (MayBecomeBytes()) return BecomeBytes().MoveToIndex(request);
    if (request.index < index_) {
      FlushAll();
      Restart(0);
      index_ = 0;
    }
    std::string_view skipped;
    for (; index_ < request.index; ++index_)
      if (output_ || !ReadLine(skipped)) return Answer::kEnd;
    return Answer::kDone;
  }

  Answer Index(const Request&, vlt::Number& index) override {
    if (output_) return Answer::kEnd;
    index = index_;
    return Answer::kDone;
  }

  // After output there is no way back: what was written stays at the end of the file.
  void MarkPosition() override { noted_ = {start_ + next_, index_}; }
  PositionRestorer SavePosition(bool) override {
    if (output_) return {};
    return [this, noted = noted_] {
      FlushAll();
      Restart(noted.offset);
      index_ = noted.index;
    };
  }

  // Keys are positions in the file.
  Answer MoveToKey(const Request& request) override {
    if (output_) Refuse();
    if (request.key.size() < kKeySize)
      RefuseSaying("a text file has no keys: KEY= only takes positions from KEC(", Error::Length);
    uint64_t offset = ReadBig<uint32_t>(request.key.data());
    if (offset > file.Size()) return Answer::kEnd;
    Restart(offset);
    return Answer::kDone;
  }

  Answer Key(const Request&, KeyOf which, std::string_view& key) override {
    uint64_t place = 0;
    if (which == KeyOf::kCurrent) {
      place = output_ ? end_ + pending_.size() + OpenLine().size() : start_ + next_;
    } else if (which == KeyOf::kLast) {
      FlushAll();
      place = file.Size();
    } else if (which != KeyOf::kFirst) {
      Refuse();
    }
    WriteBig<uint32_t>(key_, static_cast<uint32_t>(place));
    key = {key_, kKeySize};
    return Answer::kDone;
  }

  std::string CreationText() override { return "SERIAL " + QuotedName(); }

  void PrepareOutput() override {
    const bool shared = !exclusive && in.parameters[param::kSharedSerialOutput];
    if (!exclusive && !shared) RefuseSaying("to write to a text file, open it with OPEN LOCK");
    if (output_ && !moved_) return;
    end_ = file.Size();
    char last = 0;
    if (end_ > 0 && !writeOnly && file.Read(end_ - 1, &last, 1) == 1 && last == kEndOfFileMark)
      --end_;
    if (!output_) index_ = 0;
    output_ = true;
    moved_ = shared;
  }

  void Purge(const Request&) override {
    pending_.clear();
    DropText();
    file.Resize(0);
    Restart(0);
    index_ = 0;
  }

  // Lines that no longer fit on the disk stay in the buffer for the next attempt; no line is written in part. A program
  // may take a full disk for the end of the file: END= is for both.
  void Flush() override {
    if (exclusive && !IsPrinting() && StandsAtEnd()) pending_ += TakeText();
    if (pending_.empty()) return;
    const bool shared = !exclusive;
    if (shared) LockEnd();
    try {
      file.Write(end_, pending_);
    } catch (const OsError& error) {
      KeepWholeLines();
      if (shared) file.Unlock(Region::Gate());
      const Request& request = CurrentRequest(in);
      if (error.number == kOsDiskFull && request.channel == this && request.branch.end)
        Refuse(Error::EndOfFile);
      throw;
    }
    if (shared) file.Unlock(Region::Gate());
    end_ += pending_.size();
    pending_.clear();
  }

  // A line that is left open stays in the buffer, since a later statement may go back in it.
  void EndText(const Request&) override {
    SendLines();
    if (OpenLine().size() >= kWriteAtOnce) PutPart(TakeText());
  }

  // After an error the channel stays open, and so do its lines, for the next CLOSE.
  void Close() override { FlushAll(); }

  void UnlockExclusive() override {
    FlushAll();
    moved_ = true;  // others may write from now on
    TextChannel::UnlockExclusive();
  }

 protected:
  void EndLine(std::string_view text) override { WriteRecord(in, CurrentRequest(in), *this, text); }
  void PutPart(std::string_view text) override {
    const size_t before = pending_.size();
    pending_ += text;
    FlushWhenFull(before);
  }

 private:
  void FlushAll() {
    pending_ += TakeText();
    Flush();
  }

  // Reads the next line, without its end. Returns false if there is none.
  bool ReadLine(std::string_view& line) {
    size_t looked = next_;
    for (;;) {
      const char* begin = buffer_.data() + next_;
      const char* found =
          looked < held_
              ? static_cast<const char*>(std::memchr(buffer_.data() + looked, '\n', held_ - looked))
              : nullptr;
      if (found) {
        line = {begin, static_cast<size_t>(found - begin)};
        next_ += line.size() + 1;
        if (!line.empty() && line.back() == '\r') line.remove_suffix(1);
        return true;
      }
      const size_t rest = held_ - next_;
      if (rest >= kTextLimit) {  // the next read gets more of the line
        line = {begin, kTextLimit};
        next_ += kTextLimit;
        return true;
      }
      if (!ReadMore()) {
        line = {buffer_.data(), rest};
        next_ = held_;
        if (rest > 0 && line.back() == kEndOfFileMark) line.remove_suffix(1);
        return !line.empty();
      }
      looked = rest;
    }
  }

  // Moves the unused data to the front of the buffer and reads more. Returns false at the end of the file.
  bool ReadMore() {
    const size_t rest = held_ - next_;
    CheckLongRead(in, rest);
    if (buffer_.size() < rest + kReadAtOnce) {
      std::string larger(std::max(2 * buffer_.size(), rest + kReadAtOnce), '\0');
      std::memcpy(larger.data(), buffer_.data() + next_, rest);
      buffer_.swap(larger);
    } else {
      std::memmove(buffer_.data(), buffer_.data() + next_, rest);
    }
    start_ += next_;
    next_ = 0;
    const size_t more = file.Read(start_ + rest, buffer_.data() + rest, buffer_.size() - rest);
    held_ = rest + more;
    return more > 0;
  }

  void Restart(uint64_t offset) {
    start_ = offset;
    next_ = held_ = 0;
    output_ = moved_ = false;
  }

  // Called after a write that failed halfway. Keeps the lines that are in the file completely.
  void KeepWholeLines() {
    const uint64_t size = file.Size();
    if (size <= end_) return;
    const size_t written = std::min<size_t>(size - end_, pending_.size());
    const size_t whole = pending_.rfind('\n', written - 1) + 1;  // 0: none
    file.Resize(end_ + whole);
    end_ += whole;
    pending_.erase(0, whole);
  }

  // Writes the buffer out when it is full, or at once if others have the file open. If that fails, the text added last
  // is removed again, and the program gets the error.
  void FlushWhenFull(size_t before) {
    if (exclusive && pending_.size() < kWriteAtOnce) return;
    const size_t added = pending_.size() - before;
    try {
      Flush();
    } catch (...) {
      pending_.resize(pending_.size() - std::min(added, pending_.size()));
      throw;
    }
  }

  void LockEnd() {
    if (!LockRegion(in, file, Region::Gate(), 1000)) Refuse(Error::Busy);
    end_ = file.Size();
  }

  bool MayBecomeBytes() const { return !isText_ && in.parameters[param::kSerialAsBytes]; }
  Channel& BecomeBytes() {
    Channel& bytes = ReplaceChannel(in, *this, MakeByteChannel(in));
    bytes.recordSize = 1;
    return bytes;
  }

  std::string buffer_;
  uint64_t start_ = 0;          // of the buffer in the file
  size_t next_ = 0, held_ = 0;  // in the buffer
  std::string pending_;         // lines to be written at end_
  uint64_t end_ = 0;
  int64_t index_ = 0;  // of the next line
  struct {
    uint64_t offset;
    int64_t index;
  } noted_ = {};
  bool output_ = false;
  bool moved_ = false;   // the end of the file must be found again
  bool isText_ = false;  // no longer to become a byte stream
  char key_[kKeySize] = {};
};

std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  return std::make_unique<SerialChannel>(in, opening);
}

}  // namespace

constinit const ChannelKind kSerialKind = {
    .open = Open, .code = {1, 1, 'S'}, .hasLines = true, .hasPage = true, .hasAnyLength = true};

}  // namespace vlt
