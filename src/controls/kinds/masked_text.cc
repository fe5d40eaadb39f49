/*
 * Edits the contents behind a masked field and keeps steps for undo and redo. Type, Erase, Fill
 * and Follow prepare new contents and pass them to Change, which saves the old ones as a step and
 * rewrites the caller's field. Set replaces the contents and drops all steps.
 */
#include "controls/kinds/masked_text.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/typed_text.h"

namespace vlt::gui {

bool MaskedText::Set(std::string_view typed) {
  std::optional<std::string> contents = mask_.FieldOf(typed);
  if (!contents) return false;
  contents_ = std::move(*contents);
  ForgetSteps();
  return true;
}

void MaskedText::Change(ui::FieldText& field, std::string contents, size_t cursor) {
  // A new edit makes redoing impossible. The field's cursor is saved before the field is
  // overwritten, for Undo to restore.
  undone_.clear();
  earlier_.push_back({std::exchange(contents_, std::move(contents)), field.to});
  field = {Shown(), static_cast<int>(cursor), static_cast<int>(cursor)};
}

std::string MaskedText::WithoutMarked(const ui::FieldText& field) const {
  std::string contents = contents_;
  const int size = static_cast<int>(contents.size());
  // Empties places instead of removing them, so the length stays the same. Marks may run
  // backwards: from 5 to 2 empties places 2 to 4.
  std::fill(contents.begin() + std::min({field.from, field.to, size}),
            contents.begin() + std::min(std::max(field.from, field.to), size), '\0');
  return contents;
}

bool MaskedText::Type(ui::FieldText& field, std::string_view typed, char fieldSeparator) {
  std::string contents = WithoutMarked(field);
  auto cursor = static_cast<size_t>(std::min(field.from, field.to));
  for (size_t i = 0; i < typed.size(); ++i) {
    // Characters go into a copy, so a rejection drops the accepted ones before it too.
    if (mask_.Type(contents, cursor, typed[i])) continue;
    // A copied word may include the space after it.
    if (i == 0 || typed.find_first_not_of(' ', i) != typed.npos) return false;
    break;
  }
  SpareRecord(contents, contents_, fieldSeparator);
  Change(field, std::move(contents), cursor);
  return true;
}

bool MaskedText::Erase(ui::FieldText& field, bool back) {
  std::string contents = WithoutMarked(field);
  auto cursor = static_cast<size_t>(std::min(field.from, field.to));
  const bool done = field.from != field.to ||
                    (back ? mask_.Backspace(contents, cursor) : mask_.Delete(contents, cursor));
  if (done) Change(field, std::move(contents), cursor);
  return done;
}

// The present contents go to the other stack, so the opposite call brings them back.
bool MaskedText::Undo(ui::FieldText& field, bool again) {
  std::vector<Step>& steps = again ? undone_ : earlier_;
  if (steps.empty()) return false;
  (again ? earlier_ : undone_).push_back({std::move(contents_), field.to});
  contents_ = std::move(steps.back().contents);
  field = {Shown(), steps.back().cursor, steps.back().cursor};
  steps.pop_back();
  return true;
}

bool MaskedText::Fill(ui::FieldText& field) {
  if (field.text == Shown()) return true;
  const int end = static_cast<int>(contents_.size());
  const int from = std::min(field.from, end), to = std::min(field.to, end);
  const std::optional<std::string> contents = mask_.Fill(field.text);
  Change(field, contents.value_or(contents_), 0);
  // Change has set the cursor to 0, so the earlier marks are restored.
  field.from = from, field.to = to;
  return contents.has_value();
}

void MaskedText::Follow(ui::FieldText& field) {
  const int size = static_cast<int>(contents_.size());
  const int lost = size - static_cast<int>(field.text.size());
  if (lost <= 0) {
    Fill(field);
    return;
  }
  // With 10 places and 7 characters left, 3 were lost: a cursor at 4 empties places 4 to 6.
  const int cursor = std::clamp(field.to, 0, size - lost);
  Change(field, WithoutMarked({"", cursor, cursor + lost}), static_cast<size_t>(cursor));
}

}  // namespace vlt::gui
