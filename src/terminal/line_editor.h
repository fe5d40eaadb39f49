// Editing of one input line: its text, its cursor and the effect of the editing keys. This class neither
// reads keys nor draws.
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

  // Sets a text to edit, of any length and format. If a whole line arrives instead of typed characters, it
  // replaces this text.
  void Offer(std::string_view text);

  // These three return false if the key has no effect here.
  bool TypeByHand(char c);
  bool Type(char c);
  bool Edit(int code);  // code: an EditCode
  // Adds a whole line after the text typed so far. Returns false if the mask rejects it.
  bool TakeLine(std::string_view line);

  // Called on Enter. Returns true if it had to remove typed characters.
  bool DropUnfinished();

  void SetCursor(size_t cursor) { cursor_ = std::min(cursor, text_.size()); }

  bool IsChanged() const { return changed_; }  // true if characters were typed or deleted
  bool IsComplete() const;                     // the mask accepts the text as it is
  std::string Text() const;                    // the text for the program
  std::string Shown() const;                   // the displayed text during input
  std::string Final() const;                   // the displayed text after input
  size_t cursor() const { return cursor_; }
  size_t MostShown() const;  // 0: no limit
  // Width of a number that PRINT writes with this mask.
  size_t MaskSize() const { return numberMask_.size(); }

  TypingOver typingOver;
  bool capitals = false;

 private:
  // Kind of mask. kNumber: for numbers, as in PRINT. kDigits: for strings, if the mask contains '#'.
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
  std::optional<TypingRoom> room_;  // room for digits in that mask
  std::optional<InputMask> places_;
  std::string text_;  // contents of the field of places_ if it fits
  bool fits_ = true;
  size_t cursor_ = 0;
  bool offered_ = false;   // the offered text is still unchanged
  std::string typedOver_;  // offered text that typing has replaced, until an editing key is pressed
  bool changed_ = false;
  RefusedKeys refused_;
};

}  // namespace vlt
