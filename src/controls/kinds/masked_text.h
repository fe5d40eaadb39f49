// A text that is typed through a mask: which of its places somebody has filled, and what stood there before. What is
// shown does not tell that: an empty place shows a 0 where a digit may stand.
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

  // What a program reads and writes. False for a text that the mask refuses.
  std::string Typed() const { return mask_.Typed(contents_); }
  bool Set(std::string_view typed);

  std::string Shown() const { return mask_.Shown(contents_); }
  int TypedEnd() const { return static_cast<int>(InputMask::TypedEnd(contents_)); }
  bool IsWithinDigits(size_t cursor) const { return mask_.IsWithinDigits(cursor); }

  // What people do in the field, which shows the result. False when it has no effect.
  bool Type(ui::FieldText& field, std::string_view typed, char fieldSeparator);
  bool Erase(ui::FieldText& field, bool back);  // leaves empty places
  bool Undo(ui::FieldText& field, bool again);
  void ForgetSteps() { earlier_.clear(), undone_.clear(); }
  // The field has another text, such as a date that was chosen. One that the mask refuses changes nothing: false.
  bool Fill(ui::FieldText& field);
  // The same, where a part may have gone by itself: a word was deleted, or something cut out.
  void Follow(ui::FieldText& field);

 private:
  struct Step {
    std::string contents;
    int cursor;
  };
  std::string WithoutMarked(const ui::FieldText& field) const;
  void Change(ui::FieldText& field, std::string contents, size_t cursor);

  InputMask mask_;
  std::string contents_;  // with zeros in its empty places
  std::vector<Step> earlier_, undone_;
};

}  // namespace vlt::gui
