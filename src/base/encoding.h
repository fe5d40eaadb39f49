// Between the single bytes that programs see (Windows-1252) and UTF-8 outside.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vlt {

// The five bytes that Windows-1252 leaves open stand for the control characters of their number, so
// that every byte survives the way out and back.
char32_t ToUnicode(char byte);
int ToByte(char32_t character);  // -1 when no byte stands for it

// Adds its byte to a text, or joins a mark with the letter in front of it, as in an ü of two characters. False,
// and the text is unchanged, when no byte stands for it.
bool AppendByte(std::string& text, char32_t character);

void AppendUtf8(std::string& out, char32_t character);
std::string ToUtf8(std::string_view bytes);

// Takes one character off the front of the text; -1 when it begins with no valid UTF-8, of which
// one byte is then taken.
int32_t NextUtf8(std::string_view& text);
bool IsUtf8(std::string_view text);

// Text from outside. A character without a byte becomes "?", a byte that is no UTF-8 stays.
std::string FromUtf8(std::string_view text);
// The same where nothing may get lost: false, and out is unchanged, when not all of the text is
// UTF-8 with a byte for each character.
bool FromUtf8Exactly(std::string_view text, std::string& out);

// Text that comes in pieces, which may part a character.
class Utf8Pieces {
 public:
  std::string Take(std::string_view piece);
  std::string TakeRest() { return FromUtf8(std::exchange(begun_, {})); }

 private:
  std::string begun_;  // a character whose last bytes are yet to come
};

// How a text is kept in its file.
struct TextEncoding {
  bool utf8 = true;
  bool mark = false;  // the file begins with the mark of UTF-8
  bool crlf = false;  // its first line ends by CR LF; the text keeps that
};

struct DecodedText {
  std::string bytes;
  TextEncoding encoding;
  std::vector<int> lossyLines;  // counted from 1: something in them has no byte
  std::vector<int> otherLines;  // of a text in UTF-8: those that are Windows-1252
};

// A text that is no UTF-8, or holds a character without a byte, is taken byte by byte: saving it again
// changes nothing.
DecodedText DecodeExactly(std::string_view file);
// The same for what must be readable: a character without a byte becomes "?", and a text in UTF-8 may
// have some lines in Windows-1252, as editors leave them that know nothing else.
DecodedText DecodeText(std::string_view file);
std::string EncodeText(std::string_view bytes, TextEncoding encoding);

}  // namespace vlt
