/*
 * Applies typed and pasted text to a string under edit and decides which keys are refused or
 * replace others. Two of these decisions rest on a remembered copy of the text and its cursor:
 * TypingOver and RefusedKeys compare it with the present state, so a change of either ends their
 * effect without a further call.
 */
#include "base/typed_text.h"

#include <algorithm>
#include <cstdint>

#include "base/characters.h"

namespace vlt {

char SparingRecord(char typed, char fieldSeparator) {
  return typed == kLetterThatParts && fieldSeparator == kLetterThatParts ? 'S' : typed;
}

void SpareRecord(std::string& after, std::string_view before, char fieldSeparator) {
  for (size_t i = 0; i < after.size(); ++i)
    if (i >= before.size() || after[i] != before[i])
      after[i] = SparingRecord(after[i], fieldSeparator);
}

bool PutTyped(EditedText& edited, std::string_view typed, int limit) {
  // minmax returns references to edited.from and edited.to, so from and to change when the cursor
  // is set below. Don't read them after that.
  const auto [from, to] = std::minmax(edited.from, edited.to);
  const auto at = static_cast<size_t>(from);
  const bool isOver = edited.isOver && from == to && typed.size() == 1 && typed != "\n" &&
                      at < edited.text.size() && edited.text[at] != '\n';
  const size_t replaced = isOver ? 1 : static_cast<size_t>(to - from);
  // Only growth is refused, so a string already beyond the limit can still be shortened.
  const bool isLonger = typed.size() > replaced;
  if (limit && isLonger &&
      edited.text.size() - replaced + typed.size() > static_cast<size_t>(limit))
    return false;
  edited.text.replace(at, replaced, typed);
  edited.from = edited.to = from + static_cast<int>(typed.size());
  return true;
}

bool TypingOver::IsOver(const EditedText& place) const {
  // Each inserted letter changes the text, so GoOnBetween must be called again if the next one is
  // to be inserted too.
  const bool isBetween = place.to == between_.to && place.text == between_.text;
  return !inserts && place.from == place.to && !isBetween;
}

std::string AsTyped(std::string_view text, bool severalLines, char fieldSeparator) {
  if (!severalLines)
    while (text.ends_with('\n') || text.ends_with('\r')) text.remove_suffix(1);
  std::string typed;
  for (size_t i = 0; i < text.size(); ++i) {
    const bool endsLine = text[i] == '\n' || text[i] == '\r';
    const bool isPair = text[i] == '\n' && i > 0 && text[i - 1] == '\r';
    // The \r has already given the line end or blank, so the pair counts once.
    if (isPair) continue;
    const bool isBlank = !severalLines && (endsLine || text[i] == '\t');
    typed += isBlank ? ' ' : endsLine ? '\n' : SparingRecord(text[i], fieldSeparator);
  }
  return typed;
}

bool RefusedKeys::Refuses(const EditedText& place) {
  if (count_ == 0 || place != place_) return false;
  ++count_;
  return true;
}

void RefusedKeys::Note(const EditedText& place, char refused, bool partsDigits) {
  constexpr std::string_view kLikeDigits = "OolI";  // typed for 0 and 1
  constexpr std::string_view kAroundNumbers = " '$";
  const bool isDigit = IsDigit(refused) || kLikeDigits.find(refused) != kLikeDigits.npos;
  const bool isSign = !IsLetter(refused) && static_cast<uint8_t>(refused) < 0x80 &&
                      kAroundNumbers.find(refused) == kAroundNumbers.npos;
  // For 2.5, the refused point sets the count to 1, and Refuses raises it to 2 for the 5. Two
  // calls of TakeBack then make it 0 again.
  count_ = !partsDigits && (isDigit || isSign);
  place_ = place;
}

bool RefusedKeys::TakeBack(const EditedText& place) {
  if (count_ == 0 || place != place_) return false;
  count_ = place.to == 0 ? 0 : count_ - 1;
  return true;
}

}  // namespace vlt
