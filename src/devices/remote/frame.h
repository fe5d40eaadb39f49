// The protocol between interpreters: frames, in which one asks the other to show, open or run
// something, and the answers to them. Their data has a checksum (CRC-16). Numbers are big-endian.
//
//   frame                                       answer
//   0   16 16 16 (hexadecimal)                  0   16
//   3   02; 82 when the payload is packed       1   06 and 2 bytes of length; 86 and 4 of them; 82 and 4
//   4   command; with bit 7 no answer               of them for packed data; 15: the frame once more;
//   5   code; with bit 7 the length has 4           18 and the number of an error: refused
//       bytes                                   ..  CRC-16 of the data as sent, where there is any
//   6   length of the payload                   ..  the data
//   ..  CRC-16 of the payload as sent
//   ..  the payload
//
// Packed data begins with a byte n, followed by zlib data that expands to at most n times its size.
// The command "!" asks for the last answer once more. Its length is that of the frame before it,
// but no payload follows.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vlt {

struct Frame {
  char command = 0, code = 0;
  bool isAnswered = true;
  std::string payload;
};

// If `packs`, the payload is compressed when that makes it shorter.
std::string FrameText(char command, char code, std::string_view payload, bool isAnswered = true,
                      bool packs = false);

// On a link between two programs, the CRC is there even if no data follows, and isn't checked. A
// library answers without one.
enum class LinkKind { kTerminal, kPrograms, kLibrary };

// Parses frames out of the bytes that arrive, in pieces of any size.
class FrameReader {
 public:
  // Links between programs have no noise: a peer that sends anything but frames is something else,
  // such as a browser.
  explicit FrameReader(size_t longest, LinkKind kind = LinkKind::kTerminal)
      : longest_(longest), isStrict_(kind == LinkKind::kPrograms) {}

  void Add(std::string_view bytes) { bytes_.append(bytes); }
  enum Found {
    kNothing,
    kFrame,
    kDamaged,  // only the head of the frame can be trusted
    kText      // the payload is the text between two frames
  };
  Found Take(Frame& frame);  // throws Error::TerminalLost if it is too long

 private:
  const size_t longest_;
  const bool isStrict_;
  std::string bytes_;
};

std::string AnswerText(std::string_view data, LinkKind kind);
std::string RefusalText(int error);
inline constexpr std::string_view kFrameAgain = "\x16\x15";
inline constexpr char kAnswerAgain = '!';  // a command

struct Answered {
  enum Kind { kData, kFrameAgain, kRefused, kDamaged } kind = kData;
  std::string data;
  int error = 0;      // of a refusal
  size_t length = 0;  // of the whole answer
};
// Parses bytes that begin with 0x16. Returns nullopt if more bytes must come. Throws
// Error::TerminalLost if they are no answer, or one that is too long.
std::optional<Answered> ReadAnswer(std::string_view bytes, LinkKind kind, size_t longest);
bool BeginsAnswer(char second);

}  // namespace vlt
