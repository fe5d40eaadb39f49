// Program files ("prg]") and saved variables ("vdf]"): a stream of bytes after a header of 256 bytes, which contains
// "[Vlt", the kind and zeros, unless somebody else has filled it in.
#include "channels/channels.h"
#include "channels/kinds/kinds.h"
#include "channels/text_channel.h"

namespace vlt {
namespace {

constexpr uint64_t kHeaderSize = 256;
constexpr int kReadAtOnce = 512;

// Positions are byte offsets from the start of the file, header included. A new channel begins
// right after the header, at 256.
class ProgramFileChannel : public TextChannel {
 public:
  ProgramFileChannel(Interpreter& i, Opening& opening) : TextChannel(i, *opening.kind) {
    file = std::move(opening.file);
    recordSize = bufferSize = kReadAtOnce;
  }

  // Returns all bytes that were asked for, or none.
  Answer Read(const Request& request, std::string_view& record) override {
    const size_t wanted = static_cast<size_t>(request.size > 0 ? request.size : kReadAtOnce);
    buffer_ = file.Read(position_, wanted);
    // A short result leaves the position where it was, so a smaller request can still get the
    // rest. In a file of 600 bytes, 344 follow the header: a first read of 512 ends, while one of
    // 344 succeeds.
    if (buffer_.size() < wanted) return Answer::kEnd;
    position_ += buffer_.size();
    record = buffer_;
    return Answer::kDone;
  }

  Answer Write(const Request&, std::string_view record) override {
    file.WriteWhole(position_, record);
    position_ += record.size();
    return Answer::kDone;
  }

  Answer MoveToIndex(const Request& request) override {
    // The index isn't shifted by the header: 0 is the first byte of the header, and 256 the first
    // byte after it.
    position_ = static_cast<uint64_t>(request.index);
    return Answer::kDone;
  }
  void MarkPosition() override { noted_ = position_; }
  PositionRestorer SavePosition(bool) override {
    return [this, noted = noted_] { position_ = noted; };
  }
  Answer Index(const Request&, vlt::Number& index) override {
    index = static_cast<int64_t>(position_);
    return Answer::kDone;
  }

  std::string CreationText() override {
    return Is(kProgramKind) ? "PROGRAM " + QuotedName() : TextChannel::CreationText();
  }

  void Purge(const Request&) override {
    // Cutting the file to the header's length drops the content, and the header is then written
    // anew for this channel's own kind. The position must follow, or the next write would leave a
    // gap after the header.
    file.Resize(kHeaderSize);
    file.Write(0, EmptyProgramHeader(in, kind));
    position_ = kHeaderSize;
  }

 protected:
  void EndLine(std::string_view text) override {
    line_.assign(text).append("\r\n");
    // Printed lines take the same path as records, so they advance the position too.
    Write(CurrentRequest(in), line_);
  }
  void PutPart(std::string_view text) override { Write(CurrentRequest(in), text); }

 private:
  std::string buffer_, line_;
  uint64_t position_ = kHeaderSize, noted_ = kHeaderSize;
};

std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  return std::make_unique<ProgramFileChannel>(in, opening);
}

}  // namespace

// Both kinds share Open. The channel learns from opening.kind which of them it is.
constinit const ChannelKind kProgramKind = {.mark = "prg]", .open = Open, .code = {4, 4, 'P'}};
constinit const ChannelKind kVariablesKind = {.mark = "vdf]", .open = Open, .code = {4, 4, 'V'}};

std::string EmptyProgramHeader(Interpreter& in, const ChannelKind& kind) {
  std::string header = in.fileNames.magic;
  header += kind.mark;
  // Resizing fills the bytes after the magic and the mark with zeros, up to 256 in all.
  header.resize(kHeaderSize);
  return header;
}

}  // namespace vlt
