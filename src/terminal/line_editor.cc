/*
 * Keeps one line of input in text_ and cursor_ and changes it key by key, with or without a mask.
 * Characters typed by hand go from TypeByHand through Type to Insert or to places_, and editing
 * keys go through Edit. With a number mask, an insertion is tried on a copy and checked against
 * room_ before it is stored. With places, text_ holds the field of the mask while fits_ is true,
 * and zero bytes in it are empty places. offered_ and changed_ record whether the initial text is
 * untouched, which decides what typing replaces and what IsComplete accepts.
 */
#include "terminal/line_editor.h"

#include <algorithm>

#include "base/characters.h"
#include "base/number_field.h"
#include "base/number_text.h"
#include "base/text.h"
#include "base/typed_text.h"
#include "terminal/key_definitions.h"

namespace vlt {

LineEditor::LineEditor(const LineRequest& request, const Arithmetic& arithmetic)
    : limit_(request.limit),
      arithmetic_(arithmetic),
      fieldSeparator_(request.fieldSeparator),
      isNumber_(request.isNumber) {
  // A number without a mask is edited freely, since mask_ then stays kNone.
  if (request.isNumber || request.mask.find('#') != request.mask.npos) {
    numberMask_ = request.mask;
    if (!numberMask_.empty()) mask_ = request.isNumber ? Mask::kNumber : Mask::kDigits;
  } else if (!request.mask.empty()) {
    mask_ = Mask::kPlaces;
    places_.emplace(request.mask);
  }
  typingOver.inserts = true;
  Offer(request.text);
  // Offer marks the line as changed. The text of the request doesn't count as a change, so Enter
  // accepts it even if it doesn't fit the mask.
  changed_ = false;
}

void LineEditor::Offer(std::string_view text) {
  SetText(text);
  offered_ = !text.empty();
  if (HasNumberMask()) room_.emplace(arithmetic_, numberMask_, text, mask_ == Mask::kDigits);
  changed_ = true;
}

void LineEditor::SetText(std::string_view text) {
  if (mask_ == Mask::kPlaces)
    FindPlaces(text);
  else
    text_ = text;
  cursor_ = End();
}

// A text that doesn't match the mask is edited without the mask until it matches.
void LineEditor::FindPlaces(std::string_view text) {
  std::optional<std::string> field = places_->FieldOf(text);
  fits_ = field.has_value();
  text_ = fits_ ? std::move(*field) : std::string(text);
}

// Returns true if the mask accepts the text after `typed` was inserted. For strings with a number mask, only
// digits, sign and decimal point are kept, and thousands separators until the input is complete.
bool LineEditor::MayBecome(std::string_view text, char typed) const {
  // Insert gets here with places only while the text doesn't fit them. Typing is then refused, and
  // only deleting can bring the text back into the mask.
  if (mask_ == Mask::kPlaces) return false;
  bool isKept = IsDigit(typed) || typed == '-' || typed == arithmetic_.point ||
                typed == arithmetic_.thousands;
  return (isKept || mask_ == Mask::kNumber) && Fits(arithmetic_, *room_, text, Typing::kUnfinished);
}

bool LineEditor::PartsDigits(char c) const {
  if (mask_ == Mask::kPlaces) return !HasPlaces() || !places_->IsWithinDigits(cursor_);
  return (mask_ == Mask::kDigits && c == '-') || vlt::PartsDigits(arithmetic_, numberMask_, c);
}

EditedText LineEditor::Place() const {
  const int at = static_cast<int>(cursor_);
  EditedText place{text_, at, at};
  place.isOver = typingOver.IsOver(place);
  return place;
}

bool LineEditor::IsPassedOver(char c) const {
  // True makes the key count as accepted although Insert stores nothing, so a separator of the
  // mask can be typed without an effect on the text.
  if (mask_ != Mask::kDigits) return false;
  auto typed = std::string_view(text_).substr(0, cursor_);
  auto digits = static_cast<size_t>(std::count_if(typed.begin(), typed.end(), IsDigit));
  return StandsInNumberMask(numberMask_, digits, c);
}

bool LineEditor::Insert(char c) {
  // All work is done on this copy, so a refused character leaves text and cursor as they were.
  EditedText after = Place();
  if (HasNumberMask()) MakePlace(arithmetic_, after, {&c, 1});
  if (!PutTyped(after, {&c, 1}, static_cast<int>(limit_))) return false;
  if (mask_ != Mask::kNone && !MayBecome(after.text, c)) return IsPassedOver(c);
  if (!after.isOver) typingOver.GoOnBetween(after);
  text_ = std::move(after.text);
  cursor_ = static_cast<size_t>(after.to);
  return true;
}

// The mask accepts no further character at the end.
bool LineEditor::IsFull() const {
  // A text that doesn't fit its places counts as full, so the first key replaces it if it was
  // offered.
  if (mask_ == Mask::kPlaces) return !fits_ || places_->IsFull(text_);
  return mask_ == Mask::kDigits && !MayBecome(text_ + '0', '0');
}

// Types a character by hand. The text may become part of a record, so separators are replaced. An offered
// number is replaced by the first character, unless a cursor key was pressed before. The same applies to a
// text that fills its mask, because no character could be added.
bool LineEditor::TypeByHand(char c) {
  c = SparingRecord(capitals ? MapByte(c, kUpperCase) : c, fieldSeparator_);
  if (refused_.Refuses(Place())) return false;
  // The offered text is removed before the character is tried. If the character is refused, text,
  // cursor, fits_ and offered_ must all be put back, because SetText and Type change them.
  const std::string offer = text_;
  const size_t cursor = cursor_;
  const bool fits = fits_, replaces = offered_ && (isNumber_ || IsFull());
  if (replaces) SetText({});
  const std::string before = text_;
  const bool done = Type(c);
  if (done && HasPlaces()) SpareRecord(text_, before, fieldSeparator_);
  if (replaces && done) typedOver_ = offer;
  if (replaces && !done) text_ = offer, cursor_ = cursor, fits_ = fits, offered_ = true;
  // Must follow the restoring above, so that the refusal is noted for the text that the user still
  // sees.
  if (!done && mask_ != Mask::kNone) refused_.Note(Place(), c, PartsDigits(c));
  return done;
}

bool LineEditor::Type(char c) {
  if (capitals) c = MapByte(c, kUpperCase);
  offered_ = false;
  return Changes(HasPlaces() ? places_->Type(text_, cursor_, c) : Insert(c));
}

bool LineEditor::TakeLine(std::string_view line) {
  if (line.empty()) return IsComplete();
  if (offered_) {
    // The cursor may stand inside the offered text, so it goes to the end first. Otherwise the
    // part behind it would survive.
    Edit(kEditEnd);
    Edit(kEditDeleteToStart);
  }
  changed_ = true;
  const std::string typed = capitals ? MapBytes(line, kUpperCase) : std::string(line);
  if (mask_ == Mask::kPlaces) {
    // The earlier text and the new line are fitted together. If that fails, text_ stays as it was.
    std::optional<std::string> field = places_->Fill(Text() + typed);
    if (field) text_ = std::move(*field);
    cursor_ = End();
    return field.has_value();
  }
  if (mask_ == Mask::kNumber) {
    text_.insert(cursor_, typed);
    return (limit_ == 0 || text_.size() <= limit_) && IsComplete();
  }
  bool all = true;
  // The loop goes on after a refused character, so the rest of the line is still typed.
  for (char c : typed) all &= Type(c);
  return mask_ == Mask::kNone || (all && IsComplete());  // text that is too long is cut
}

bool LineEditor::IsComplete() const {
  // An untouched text is complete by definition.
  return !changed_ || (HasNumberMask() ? Fits(arithmetic_, *room_, text_, Typing::kDone) : fits_);
}

// A sign alone is applied to the number that was offered.
bool LineEditor::DropUnfinished() {
  // After an offered 12 or -12 was typed over, a sign alone gives -12 in both cases: the
  // comparison yields 0 or 1, the number of leading characters to skip.
  if (isNumber_ && text_ == "-" && !typedOver_.empty())
    text_ += std::string_view(typedOver_).substr(typedOver_.starts_with('-'));
  // 12 34 may stand for 12,34 or for 1 234. Enter is refused, so that the user can correct it.
  const char separator = arithmetic_.thousands;
  const bool isClear = separator == ',' || separator == '.' || text_.ends_with(separator);
  // DropLooseThousands changes text_, so it must come last in the condition and not run for an
  // unclear text.
  const bool done =
      HasNumberMask() && changed_ && isClear && DropLooseThousands(arithmetic_, *room_, text_);
  // The text may have become shorter, and SetCursor limits the cursor to its end.
  SetCursor(cursor_);
  return done;
}

bool LineEditor::Erase(size_t from, size_t to) {
  if (!Changes(from != to)) return false;
  cursor_ = from;
  if (HasPlaces()) {
    // Characters aren't removed here, because the positions in the field belong to the places of
    // the mask.
    std::fill(text_.begin() + static_cast<ptrdiff_t>(from),
              text_.begin() + static_cast<ptrdiff_t>(to), '\0');
    return true;
  }
  text_.erase(from, to - from);
  if (mask_ == Mask::kPlaces) {
    // FindPlaces assigns text_ while it still uses its argument, so it needs a copy. Once the text
    // fits, the old cursor means nothing in the field and moves to its end.
    FindPlaces(std::string(text_));
    if (fits_) cursor_ = End();
  }
  typingOver.GoOnBetween(Place());
  return true;
}

bool LineEditor::EraseSign(bool back) {
  EditedText after = Place();
  if (!Changes(vlt::EraseSign(arithmetic_, after, back))) return false;
  typingOver.GoOnBetween(after);
  text_ = std::move(after.text);
  cursor_ = static_cast<size_t>(after.to);
  return true;
}

size_t LineEditor::End() const {
  // For a field with only empty places the search returns npos, and adding 1 wraps to 0.
  return HasPlaces() ? text_.find_last_not_of('\0') + 1 : text_.size();
}

size_t LineEditor::NextWord() const {
  // In "ab  cd" with the cursor at 0, the blank is found at 2 and the next word at 4. Without a
  // further word, the result is the end of the text.
  size_t blank = std::min(text_.find(' ', cursor_), text_.size());
  return std::min(text_.find_first_not_of(' ', blank), text_.size());
}

size_t LineEditor::PreviousWord() const {
  // Blanks before the cursor are skipped first, then the word: in "ab cd " the cursor goes from 6
  // over 5 to 3.
  size_t at = cursor_;
  while (at > 0 && text_[at - 1] == ' ') --at;
  while (at > 0 && text_[at - 1] != ' ') --at;
  return at;
}

bool LineEditor::Edit(int code) {
  // After a refused key, Backspace may only take back that key. This check must precede the reset
  // of refused_.
  if (code == kEditBackspace && refused_.TakeBack(Place())) return true;
  refused_ = {};
  // From here on the offered text counts as accepted for editing, so the next character no longer
  // replaces it, and a sign alone no longer brings back a replaced number.
  offered_ = false;
  typedOver_.clear();
  size_t before = cursor_;
  switch (code) {
    case kEditLeft:
      if (cursor_ > 0) --cursor_;
      break;
    case kEditRight:
      if (cursor_ < text_.size()) ++cursor_;
      break;
    case kEditHome:
      cursor_ = 0;
      return true;
    case kEditEnd:
      cursor_ = End();
      return true;
    case kEditNextWord:
      cursor_ = NextWord();
      break;
    case kEditPreviousWord:
      cursor_ = PreviousWord();
      break;
    case kEditInsertMode:
      typingOver.inserts = !typingOver.inserts;
      return true;
    case kEditBackspace:
      if (HasPlaces()) return Changes(places_->Backspace(text_, cursor_));
      if (HasNumberMask()) return EraseSign(true);
      return cursor_ > 0 && Erase(cursor_ - 1, cursor_);
    case kEditDelete:
      if (HasPlaces()) return Changes(places_->Delete(text_, cursor_));
      if (HasNumberMask()) return EraseSign(false);
      return cursor_ < text_.size() && Erase(cursor_, cursor_ + 1);
    case kEditDeleteWord:
      return Erase(PreviousWord(), cursor_);
    case kEditDeleteToStart:
      return Erase(0, cursor_);
    case kEditDeleteToEnd:
      return Erase(cursor_, text_.size());
    default:
      return false;
  }
  // Cursor steps that can't move report no effect, unlike Home and End.
  return cursor_ != before;
}

std::string LineEditor::Text() const {
  if (HasPlaces()) return places_->Typed(text_);
  std::string text = text_;
  // An untouched text goes back to the program with its separators, exactly as it was offered.
  if (mask_ == Mask::kDigits && changed_) std::erase(text, arithmetic_.thousands);
  return text;
}

size_t LineEditor::MostShown() const {
  if (mask_ == Mask::kPlaces) return places_->EmptyField().size();
  return mask_ == Mask::kNone ? limit_ : numberMask_.size();
}

std::string LineEditor::Shown() const {
  return HasPlaces() ? places_->Shown(text_) : text_;
}

std::string LineEditor::Final() const {
  if (mask_ == Mask::kDigits) return DigitsThroughMask(arithmetic_, numberMask_, text_);
  // An incomplete or unreadable number isn't formatted and stays displayed as typed.
  Number number;
  std::string formatted;
  if (mask_ == Mask::kNumber && IsComplete() && ReadNumberField(arithmetic_, text_, number) &&
      FormatNumberMask(arithmetic_, number, numberMask_, formatted))
    return formatted;
  return Shown();
}

}  // namespace vlt
