/*
 * Finds a single byte for a typed character: its own if it has one, otherwise that of a base
 * letter from a table. TypedFromUtf8 decodes the text and passes each valid character to
 * AppendTyped, whose false it turns into a question mark.
 */
#include "base/typed_letters.h"

#include <cstdint>

#include "base/characters.h"
#include "base/encoding.h"

namespace vlt {
namespace {

// Returns 0 if there is none.
char BaseLetter(char32_t character) {
  static constexpr struct {
    char32_t first;
    std::string_view letters;
  } kLetters[] = {
      {0x100,
       "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIi  JjKkkLlLlLlL"
       "lLlNnNnNnnNnOoOoOo  RrRrRrSsSsSs  TtTtTtUuUuUuUuUuUuWwYy ZzZz  s"},
      {0x1A0, "Oo             Uu"},
      {0x1CD,
       "AaIiOoUuUuUuUuUu AaAa  GgGgKkOoOo  j   Gg  NnAa  Oo"
       "AaAaEeEeIiIiOoOoRrRrUuUuSsTt"},
      {0x1E00,
       "AaBbBbBbCcDdDdDdDdDdEeEeEeEeEeFfGgHhHhHhHhHhIiIiKkKkKkLlLlLlLlMm"
       "MmMmNnNnNnNnOoOoOoOoPpPpRrRrRrRrSsSsSsSsSsTtTtTtTtUuUuUuUuUuVvVv"
       "WwWwWwWwWwXxXxYyZzZzZzhtwyas  \xDF AaAaAaAaAaAaAaAaAaAaAaAaEeEeEeEe"
       "EeEeEeEeIiIiOoOoOoOoOoOoOoOoOoOoOoOoUuUuUuUuUuUuUuYyYyYyYy"},
  };
  for (const auto& [first, letters] : kLetters)
    if (character >= first && character - first < letters.size()) {
      // The distance from the first character is the index: U+0141 is 65 places after U+0100,
      // where L stands. A blank marks a character without a base letter.
      const char letter = letters[character - first];
      return letter == ' ' ? '\0' : letter;
    }
  return '\0';
}

}  // namespace

bool AppendTyped(std::string& text, char32_t character) {
  if (AppendByte(text, character)) return true;
  const bool isMark = character >= 0x300 && character < 0x370;  // of the letter before it
  const char letter = BaseLetter(character);
  if (letter) text += letter;
  // A mark after a letter or a byte above 0x7F is accepted without appending anything; elsewhere
  // it counts as missing.
  return letter || (isMark && !text.empty() && (IsLetter(text.back()) || text.back() & 0x80));
}

std::string TypedFromUtf8(std::string_view text) {
  std::string typed;
  while (!text.empty()) {
    // NextUtf8 moves the view, so the byte must be read before the call.
    const char first = text.front();
    const int32_t character = NextUtf8(text);
    if (character < 0)
      typed += first;
    else if (!AppendTyped(typed, static_cast<char32_t>(character)))
      typed += '?';
  }
  return typed;
}

}  // namespace vlt
