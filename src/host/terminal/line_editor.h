// One line being typed: its text, its cursor and what the editing keys do to them. It neither reads
// keys nor draws.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>

#include "base/number.h"
#include "host/terminal/input_mask.h"

namespace vlt {

class LineEditor {
 public:
  // limit 0: any length. A mask with '#' needs the settings that numbers are written with.
  LineEditor(size_t limit, std::string_view mask, const Arithmetic& arithmetic);

  // Both give false when the key has no effect at this place.
  bool Type(char c);
  bool Edit(int code);  // an EditCode

  // A text to edit. A whole line that comes instead of typing replaces it.
  void Offer(std::string_view text);
  void ReplaceOffer();

  void SetCursor(size_t cursor) { cursor_ = std::min(cursor, text_.size()); }

  std::string Text() const;   // what the program gets
  std::string Shown() const;  // what the field shows, as long as one is typing
  std::string Final() const;  // ... and afterwards
  size_t cursor() const { return cursor_; }

  bool insertMode = true;
  bool capitals = false;

 private:
  bool TypeMasked(char c);
  bool EraseMasked(size_t place);
  bool Erase(size_t from, size_t to);
  size_t NextWord() const;
  size_t PreviousWord() const;

  size_t limit_;
  std::string numberMask_;
  const Arithmetic& arithmetic_;
  std::optional<InputMask> mask_;
  std::string text_;  // with a mask as long as that, zero bytes in its empty places
  size_t cursor_ = 0;
  bool offered_ = false;  // the text is as it was offered
};

}  // namespace vlt
