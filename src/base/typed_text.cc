#include "base/typed_text.h"

#include <algorithm>

namespace vlt {

char SparingRecord(char typed, char fieldSeparator) {
  return typed == kLetterThatParts && fieldSeparator == kLetterThatParts ? 'S' : typed;
}

void SpareRecord(std::string& after, std::string_view before, char fieldSeparator) {
  for (size_t i = 0; i < after.size(); ++i)
    if (i >= before.size() || after[i] != before[i])
      after[i] = SparingRecord(after[i], fieldSeparator);
}

std::string AsTyped(std::string_view text, bool severalLines, char fieldSeparator) {
  if (!severalLines)
    while (text.ends_with('\n') || text.ends_with('\r')) text.remove_suffix(1);
  std::string typed;
  for (size_t i = 0; i < text.size(); ++i) {
    const bool endsLine = text[i] == '\n' || text[i] == '\r';
    const bool isPair = text[i] == '\n' && i > 0 && text[i - 1] == '\r';
    if (isPair) continue;
    typed += !endsLine ? SparingRecord(text[i], fieldSeparator) : severalLines ? '\n' : ' ';
  }
  return typed;
}

}  // namespace vlt
