// One line being typed: its text, its cursor and what the editing keys do to them. It neither reads
// keys nor draws.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>

#include "base/input_mask.h"
#include "base/number_field.h"
#include "base/typed_text.h"
#include "terminal/terminal.h"

namespace vlt {

class LineEditor {
 public:
  LineEditor(const LineRequest& request, const Arithmetic& arithmetic);

  // A text to edit, of any length and form. A whole line that comes instead of typing replaces it.
  void Offer(std::string_view text);

  // Each gives false when the key has no effect at this place.
  bool TypeByHand(char c);
  bool Type(char c);
  bool Edit(int code);  // an EditCode
  // A line as a whole, behind what was typed before. False when the mask refuses it.
  bool TakeLine(std::string_view line);

  // Enter. True when something typed had to go.
  bool DropUnfinished();

  void SetCursor(size_t cursor) { cursor_ = std::min(cursor, text_.size()); }

  bool IsChanged() const { return changed_; }  // something was typed or deleted
  bool IsComplete() const;                     // the mask takes the text as it stands
  std::string Text() const;                    // what the program gets
  std::string Shown() const;                   // what the field shows, as long as one is typing
  std::string Final() const;                   // ... and afterwards
  size_t cursor() const { return cursor_; }
  size_t MostShown() const;                               // 0: any number of characters
  size_t MaskSize() const { return numberMask_.size(); }  // what PRINT writes by such a mask

  TypingOver typingOver;
  bool capitals = false;

 private:
  // A number has a mask as PRINT has it; a text too, when there is a '#' in it.
  enum class Mask { kNone, kNumber, kDigits, kPlaces };

  bool HasPlaces() const { return mask_ == Mask::kPlaces && fits_; }
  bool IsFull() const;
  bool Changes(bool done) {
    changed_ |= done;
    return done;
  }
  bool Insert(char c);
  bool HasNumberMask() const { return mask_ == Mask::kNumber || mask_ == Mask::kDigits; }
  bool MayBecome(std::string_view text, char typed) const;
  bool IsPassedOver(char c) const;
  bool PartsDigits(char c) const;
  EditedText Place() const;
  bool Erase(size_t from, size_t to);
  bool EraseSign(bool back);
  void SetText(std::string_view text);
  void FindPlaces(std::string_view text);
  size_t End() const;
  size_t NextWord() const;
  size_t PreviousWord() const;

  const size_t limit_;
  const Arithmetic& arithmetic_;
  const char fieldSeparator_;
  const bool isNumber_;
  Mask mask_ = Mask::kNone;
  std::string numberMask_;
  std::optional<TypingRoom> room_;  // of that mask
  std::optional<InputMask> places_;
  std::string text_;  // a field of places_, when it fits
  bool fits_ = true;
  size_t cursor_ = 0;
  bool offered_ = false;   // the text is as it was offered
  std::string typedOver_;  // what was offered, until an editing key comes
  bool changed_ = false;
  RefusedKeys refused_;
};

}  // namespace vlt
