// A text typed through a mask: which places the user has filled, and the undo history. The displayed text
// doesn't show that, because an empty place for a digit is displayed as 0.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/input_mask.h"
#include "ui/controls.h"

namespace vlt::gui {

class MaskedText {
 public:
  explicit MaskedText(std::string_view mask) : mask_(mask), contents_(mask_.EmptyField()) {}

  // The value for programs. Set returns false for a text that the mask rejects.
  std::string Typed() const { return mask_.Typed(contents_); }
  bool Set(std::string_view typed);

  std::string Shown() const { return mask_.Shown(contents_); }
  int TypedEnd() const { return static_cast<int>(InputMask::TypedEnd(contents_)); }
  bool IsWithinDigits(size_t cursor) const { return mask_.IsWithinDigits(cursor); }

  // These functions handle the user's input and update the field. They return false if it has no effect.
  bool Type(ui::FieldText& field, std::string_view typed, char fieldSeparator);
  bool Erase(ui::FieldText& field, bool back);  // leaves empty places
  bool Undo(ui::FieldText& field, bool again);
  void ForgetSteps() { earlier_.clear(), undone_.clear(); }
  // Called when the field has another text, such as a chosen date. Returns false, without changes, if the
  // mask rejects it.
  bool Fill(ui::FieldText& field);
  // Like Fill, if a part may have been deleted by the field itself: a word, or text that was cut.
  void Follow(ui::FieldText& field);

 private:
  struct Step {
    std::string contents;
    int cursor;
  };
  std::string WithoutMarked(const ui::FieldText& field) const;
  void Change(ui::FieldText& field, std::string contents, size_t cursor);

  InputMask mask_;
  std::string contents_;  // empty places contain zero bytes
  std::vector<Step> earlier_, undone_;
};

}  // namespace vlt::gui
