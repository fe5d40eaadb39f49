#include "devices/remote/frame.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/crc.h"
#include "base/error.h"
#include "builtins/packed_text.h"

namespace vlt {
namespace {

constexpr char kMark = '\x16', kStart = '\x02', kPackedStart = '\x82';
constexpr char kDone = '\x06', kDoneLong = '\x86', kDonePacked = '\x82', kAgain = '\x15',
               kRefusal = '\x18';
constexpr char kFlag = '\x80';
constexpr std::string_view kMarks = "\x16\x16\x16";
constexpr size_t kLongestShort = 0xFFFF;

bool HasFlag(char c) {
  return (c & kFlag) != 0;
}
char WithFlag(char c, bool flag) {
  return static_cast<char>(flag ? c | kFlag : c & ~kFlag);
}

void AppendLength(std::string& out, size_t length, bool isLong) {
  if (isLong) {
    AppendBig<uint32_t>(out, static_cast<uint32_t>(length));
  } else {
    AppendBig<uint16_t>(out, static_cast<uint16_t>(length));
  }
}

size_t ReadLength(std::string_view bytes, size_t at, bool isLong) {
  return isLong ? ReadBig<uint32_t>(&bytes[at]) : ReadBig<uint16_t>(&bytes[at]);
}

bool BeginsFrame(const char* bytes) {
  return std::string_view(bytes, 3) == kMarks && (bytes[3] == kStart || bytes[3] == kPackedStart);
}

std::string Packed(std::string_view text) {
  const std::string packed = Deflate(text);
  if (packed.size() >= text.size()) return {};
  return static_cast<char>(std::min<size_t>(text.size() / packed.size() + 1, 255)) + packed;
}

// The first byte is only a hint; the actual size is checked.
std::string Unpacked(std::string_view packed, size_t longest) {
  std::optional<std::string> text;
  if (!packed.empty()) text = Inflate(packed.substr(1), longest);
  if (!text || text->size() > longest) Fail(Error::TerminalLost);
  return std::move(*text);
}

}  // namespace

std::string FrameText(char command, char code, std::string_view payload, bool isAnswered,
                      bool packs) {
  const std::string packed = packs ? Packed(payload) : std::string();
  if (!packed.empty()) payload = packed;
  const bool isLong = payload.size() > kLongestShort;
  std::string text(kMarks);
  text += packed.empty() ? kStart : kPackedStart;
  text += WithFlag(command, !isAnswered);
  text += WithFlag(code, isLong);
  AppendLength(text, payload.size(), isLong);
  AppendBig<uint16_t>(text, Crc16Update(payload));
  return text.append(payload);
}

FrameReader::Found FrameReader::Take(Frame& frame) {
  constexpr size_t kHead = 6;
  const size_t marks = std::min(bytes_.find(kMark), bytes_.size());
  if (marks > 0) {  // the text before them
    frame = {.command = 'P', .isAnswered = false, .payload = bytes_.substr(0, marks)};
    bytes_.erase(0, marks);
    return kText;
  }
  // Marks without a frame after them are noise on the line.
  size_t noise = 0;
  while (bytes_.size() - noise >= kHead && !BeginsFrame(&bytes_[noise])) ++noise;
  if (noise > 0 && isStrict_) return kDamaged;
  bytes_.erase(0, noise);
  if (bytes_.size() < kHead) return kNothing;
  const bool isPacked = bytes_[3] == kPackedStart;
  const bool isLong = HasFlag(bytes_[5]);
  const size_t head = kHead + (isLong ? 4 : 2) + 2;
  if (bytes_.size() < head) return kNothing;
  frame.command = WithFlag(bytes_[4], false);
  frame.code = WithFlag(bytes_[5], false);
  frame.isAnswered = !HasFlag(bytes_[4]);
  const size_t length = frame.command == kAnswerAgain ? 0 : ReadLength(bytes_, kHead, isLong);
  if (length > longest_) Fail(Error::TerminalLost);
  if (bytes_.size() < head + length) return kNothing;
  frame.payload = bytes_.substr(head, length);
  const bool isWhole =
      length == 0 || Crc16Update(frame.payload) == ReadBig<uint16_t>(&bytes_[head - 2]);
  bytes_.erase(0, head + length);
  if (!isWhole) return kDamaged;
  if (isPacked) frame.payload = Unpacked(frame.payload, longest_);
  return kFrame;
}

std::string AnswerText(std::string_view data, LinkKind kind) {
  const bool isLong = data.size() > kLongestShort;
  std::string text(1, kMark);
  text += isLong ? kDoneLong : kDone;
  AppendLength(text, data.size(), isLong);
  if (!data.empty() || kind == LinkKind::kPrograms) AppendBig<uint16_t>(text, Crc16Update(data));
  return text.append(data);
}

// The number has one byte, which is too small for errors of the operating system.
std::string RefusalText(int error) {
  const int number = error >= 0 && error <= 255 ? error : static_cast<int>(Error::SystemCall);
  return {kMark, kRefusal, static_cast<char>(number)};
}

bool BeginsAnswer(char second) {
  return second == kDone || second == kDoneLong || second == kDonePacked || second == kAgain ||
         second == kRefusal;
}

std::optional<Answered> ReadAnswer(std::string_view bytes, LinkKind kind, size_t longest) {
  if (bytes.size() < 2) return std::nullopt;
  if (bytes[0] != kMark || !BeginsAnswer(bytes[1])) Fail(Error::TerminalLost);
  Answered answer;
  if (bytes[1] == kAgain) {
    answer.kind = Answered::kFrameAgain;
    answer.length = 2;
    return answer;
  }
  if (bytes[1] == kRefusal) {
    if (bytes.size() < 3) return std::nullopt;
    answer.kind = Answered::kRefused;
    answer.error = static_cast<uint8_t>(bytes[2]);
    answer.length = 3;
    return answer;
  }
  const bool isLong = bytes[1] != kDone;
  size_t head = 2 + (isLong ? 4 : 2);
  if (bytes.size() < head) return std::nullopt;
  const size_t length = ReadLength(bytes, 2, isLong);
  if (length > longest) Fail(Error::TerminalLost);
  if (length == 0) {  // the CRC may be missing
    answer.length = std::min(bytes.size(), head + (kind == LinkKind::kPrograms ? 2 : 0));
    return answer;
  }
  if (kind != LinkKind::kLibrary) head += 2;
  if (bytes.size() < head + length) return std::nullopt;
  const std::string_view data = bytes.substr(head, length);
  answer.length = head + length;
  if (kind == LinkKind::kTerminal && Crc16Update(data) != ReadBig<uint16_t>(&bytes[head - 2])) {
    answer.kind = Answered::kDamaged;
  } else {
    answer.data = bytes[1] == kDonePacked ? Unpacked(data, longest) : std::string(data);
  }
  return answer;
}

}  // namespace vlt
