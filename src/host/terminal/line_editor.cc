#include "host/terminal/line_editor.h"

#include <algorithm>

#include "base/number_text.h"
#include "base/text.h"
#include "host/terminal/key_definitions.h"

namespace vlt {

LineEditor::LineEditor(size_t limit, std::string_view mask, const Arithmetic& arithmetic)
    : limit_(limit), arithmetic_(arithmetic) {
  if (mask.find('#') != mask.npos) {
    numberMask_ = mask;
  } else if (!mask.empty()) {
    mask_.emplace(mask);
    text_.assign(mask_->size(), '\0');
  }
}

void LineEditor::Offer(std::string_view text) {
  for (char c : text) Type(c);
  offered_ = !text.empty();
}

void LineEditor::ReplaceOffer() {
  if (!offered_) return;
  Edit(kEditEnd);
  Edit(kEditDeleteToStart);
}

bool LineEditor::Type(char c) {
  offered_ = false;
  if (capitals) c = MapByte(c, kUpperCase);
  if (mask_) return TypeMasked(c);
  bool adds = insertMode || cursor_ == text_.size();
  if (adds && limit_ > 0 && text_.size() >= limit_) return false;
  if (!numberMask_.empty()) {
    std::string changed = text_;
    changed.replace(cursor_, adds ? 0 : 1, 1, c);
    if (!NumberMaskAccepts(arithmetic_, numberMask_, changed)) return false;
  }
  text_.replace(cursor_, adds ? 0 : 1, 1, c);
  ++cursor_;
  return true;
}

// The cursor passes over the mask's own characters.
bool LineEditor::TypeMasked(char c) {
  size_t place = cursor_;
  while (place < text_.size() && !mask_->IsTyped(place)) ++place;
  if (place == text_.size()) return false;
  std::optional<char> accepted = mask_->Accept(place, c);
  if (!accepted) return false;
  text_[place++] = *accepted;
  while (place < text_.size() && !mask_->IsTyped(place)) ++place;
  cursor_ = place;
  return true;
}

bool LineEditor::EraseMasked(size_t place) {
  if (place >= text_.size() || !mask_->IsTyped(place)) return false;
  text_[place] = '\0';
  cursor_ = place;
  return true;
}

bool LineEditor::Erase(size_t from, size_t to) {
  if (from == to) return false;
  if (mask_) {
    std::fill(text_.begin() + static_cast<ptrdiff_t>(from),
              text_.begin() + static_cast<ptrdiff_t>(to), '\0');
  } else {
    text_.erase(from, to - from);
  }
  cursor_ = from;
  return true;
}

size_t LineEditor::NextWord() const {
  size_t blank = std::min(text_.find(' ', cursor_), text_.size());
  return std::min(text_.find_first_not_of(' ', blank), text_.size());
}

size_t LineEditor::PreviousWord() const {
  size_t at = cursor_;
  while (at > 0 && text_[at - 1] == ' ') --at;
  while (at > 0 && text_[at - 1] != ' ') --at;
  return at;
}

bool LineEditor::Edit(int code) {
  offered_ = false;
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
      cursor_ = mask_ ? text_.find_last_not_of('\0') + 1 : text_.size();
      return true;
    case kEditNextWord:
      cursor_ = NextWord();
      break;
    case kEditPreviousWord:
      cursor_ = PreviousWord();
      break;
    case kEditInsertMode:
      insertMode = !insertMode;
      return true;
    case kEditBackspace: {
      if (!mask_) return cursor_ > 0 && Erase(cursor_ - 1, cursor_);
      size_t place = cursor_;
      while (place > 0 && !mask_->IsTyped(place - 1)) --place;
      return place > 0 && EraseMasked(place - 1);
    }
    case kEditDelete:
      if (mask_) return EraseMasked(cursor_);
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
  return cursor_ != before;
}

// Of a masked field the program gets what was typed, without the mask's own characters. A place left
// out in the middle is a blank.
std::string LineEditor::Text() const {
  if (!mask_) return text_;
  std::string typed;
  for (size_t i = 0; i < text_.size(); ++i)
    if (mask_->IsTyped(i)) typed += text_[i];
  typed.resize(typed.find_last_not_of('\0') + 1);
  std::replace(typed.begin(), typed.end(), '\0', ' ');
  return typed;
}

std::string LineEditor::Shown() const {
  std::string shown = text_;
  if (mask_)
    for (size_t i = 0; i < shown.size(); ++i)
      if (shown[i] == '\0') shown[i] = mask_->Empty(i);
  return shown;
}

std::string LineEditor::Final() const {
  Number number;
  std::string formatted;
  if (!numberMask_.empty() && ParseNumber(arithmetic_, text_, number) &&
      FormatNumberMask(arithmetic_, number, numberMask_, formatted))
    return formatted;
  return Shown();
}

}  // namespace vlt
