// Character encoding: converts between the single bytes that programs see (Windows-1252) and UTF-8.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vlt {

// The five bytes that Windows-1252 leaves undefined stand for the control characters with the same
// number, so that every byte survives a round trip.
char32_t ToUnicode(char byte);
int ToByte(char32_t character);  // -1 if no byte stands for it

// Appends the byte for a character, or combines an accent with the letter before it, as in an ü of
// two characters. Returns false, and leaves the text unchanged, if no byte stands for it.
bool AppendByte(std::string& text, char32_t character);

void AppendUtf8(std::string& out, char32_t character);
std::string ToUtf8(std::string_view bytes);

// Removes the first character from the text and returns it. If the text doesn't begin with valid
// UTF-8, removes one byte and returns -1.
// Requires: the text isn't empty.
int32_t NextUtf8(std::string_view& text);
bool IsUtf8(std::string_view text);

// Converts text from outside. A character that has no byte becomes "?". Bytes that aren't valid
// UTF-8 stay as they are.
std::string FromUtf8(std::string_view text);
// Converts without loss. Returns false, and leaves `out` unchanged, unless the whole text is UTF-8
// and each of its characters has a byte.
bool FromUtf8Exactly(std::string_view text, std::string& out);

// Converts UTF-8 that arrives in pieces, which may split a character.
class Utf8Pieces {
 public:
  std::string Take(std::string_view piece);
  std::string TakeRest() { return FromUtf8(std::exchange(begun_, {})); }

 private:
  std::string begun_;  // first bytes of a character that is incomplete so far
};

// Encoding of a text file.
struct TextEncoding {
  bool utf8 = true;
  bool mark = false;  // the file begins with a byte order mark
  bool crlf = false;  // the first line ends with CR LF; the text keeps these
};

struct DecodedText {
  std::string bytes;
  TextEncoding encoding;
  std::vector<int> lossyLines;  // from 1: lines with characters that have no byte
  std::vector<int> otherLines;  // lines of a UTF-8 file that are in Windows-1252
};

// Decodes a file so that saving it again changes nothing. If the file isn't UTF-8, or contains a
// character that has no byte, its bytes are taken unchanged.
DecodedText DecodeExactly(std::string_view file);
// Decodes a file that must be readable. A character that has no byte becomes "?". Single lines of a
// UTF-8 file may be in Windows-1252, as editors leave them that know no other encoding. If more
// lines are in Windows-1252 than in UTF-8 (not counting ASCII), the whole file is read as Windows-1252.
DecodedText DecodeText(std::string_view file);
std::string EncodeText(std::string_view bytes, TextEncoding encoding);

}  // namespace vlt
