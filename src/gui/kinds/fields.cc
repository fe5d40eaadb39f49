/*
 * Keeps a field's text as people see it, in edited_, and converts it to and from what the program
 * uses. SetText is the way in and Text the way out. A format with '#' makes the field a number,
 * any other format a mask, and none leaves plain text. With a mask, contents_ holds the value and
 * edited_ is made from it. Type judges what is typed, as the view's rule; Take then hears of the
 * edit and reports it at once or leaves it until the focus goes.
 */
#include <algorithm>

#include "base/number_field.h"
#include "base/number_text.h"
#include "gui/kinds/field.h"
#include "gui/kinds/kinds.h"

namespace vlt::gui {

constexpr int kUsualLimit = 1024;  // of one line

Field::Field(Controls& owner, const ControlKind& k, const ListRequest& request)
    : ListControl(owner, k, request),
      hint(request.hint),
      isLocked(HasOption('L')),
      makesCapitals(HasOption('U')) {
  limit = request.limit;
  SetFormat(request.format);
  // Needs format_, so it comes after SetFormat: the usual limit is for a single plain line that
  // was given none of its own.
  if (!limit && format_.empty() && !HasSeveralLines()) limit = kUsualLimit;
}

void Field::SetFormat(std::string_view format) {
  constexpr size_t kLongestNumber = 20;
  // The text is read under the old format and put back under the new one, so this has to come
  // before mask_ and format_ change.
  const std::string text = format_.empty() ? edited_.text : Text();
  isNumber_ = format.find('#') != format.npos;
  if (isNumber_ && format.size() > kLongestNumber) Fail(Error::Length);
  mask_.reset();
  if (!isNumber_ && !format.empty()) mask_.emplace(format);
  format_ = format;
  SetText(text);
}

// --- For the program ---

std::string Field::Text() const {
  if (mask_) return mask_->Typed(contents_);
  // Reads edited_, not the view; Take brings it up to date at each edit. With ';' as the
  // separator, two lines "a" and "b" come out as "a;b", and SetText splits them again.
  std::string text = edited_.text;
  std::replace(text.begin(), text.end(), '\n', separator);
  return std::string(Trimmed(text));
}

void Field::SetText(std::string_view written) {
  std::string text(Trimmed(written));
  if (mask_) {
    std::optional<std::string> contents = text.empty() ? mask_->EmptyField() : mask_->Fill(text);
    if (!contents) Fail(Error::Mask);
    contents_ = std::move(*contents);
    text = mask_->Shown(contents_);
  } else if (isNumber_) {
    Number x;
    // Text without a digit from 1 to 9 counts as empty: "0.00" is shown as nothing and is not
    // refused.
    const bool isEmpty = text.find_first_of("123456789") == text.npos;
    if (!isEmpty && !ReadNumberField(*owner_.arithmetic, text, x)) Fail(Error::ValueKind);
    text = isEmpty ? "" : NumberToEdit(*owner_.arithmetic, format_, x);
  } else {
    std::replace(text.begin(), text.end(), separator, '\n');
  }
  // Reached only by a value that was accepted; a refused one leaves the old text on show.
  edited_ = {std::move(text)};
  ShowText();
}

void Field::Read(ListRequest& request) {
  request.found = Text();
}

void Field::Write(const ListRequest& request) {
  SetText(request.value ? NumberToText(*owner_.arithmetic, {}, *request.value) : *request.text);
}

void Field::Lock(bool on) {
  isLocked = on;
  ShowSettings();
}

// --- For people ---

void Field::NewView(ui::ControlMaker& maker, Box place) {
  view_ = maker.NewField(place);
  view_->SetRule(this);
  ShowSettings();
  ShowText();
}

void Field::ShowSettings() {
  if (!view_) return;
  ui::FieldLook look;
  look.severalLines = HasSeveralLines();
  look.wraps = !HasOption('>');
  look.readOnly = isLocked;
  look.inCell = isInCell;
  // The font name "$" hides the text just as the option does.
  look.secret = HasOption('$') || font == "$";
  look.framed = !HasOption('B');
  look.align = HasOption('R') ? 1 : HasOption('C') ? 0 : -1;
  look.hint = hint;
  view_->SetLook(look);
}

const ui::FieldText& Field::EditedText() const {
  if (view_) edited_ = view_->Text();
  return edited_;
}

void Field::SetEditedText(const ui::FieldText& text) {
  edited_ = text;
  ShowText();
}

void Field::ShowText() {
  if (view_) view_->SetText(edited_);
}

void Field::FocusGained() {
  if (HasSeveralLines() && !HasOption('E')) return;
  const int end = static_cast<int>(edited_.text.size());
  // From 0 to the end selects the whole text: "12.50" gets 0 and 5. With 'E' both are at the end,
  // and nothing is selected.
  edited_.from = HasOption('E') || mask_ ? end : 0;
  edited_.to = end;
  // A mask is filled from its first place, whatever the options say.
  if (mask_) edited_.from = edited_.to = 0;
  ShowText();
}

// "12.5" becomes "12.50" once it is complete.
void Field::Complete() {
  Number x;
  // A number that cannot be read yet stays as it was typed.
  if (!isNumber_ || !ReadNumberField(*owner_.arithmetic, edited_.text, x)) return;
  edited_ = {NumberToEdit(*owner_.arithmetic, format_, x)};
  ShowText();
}

void Field::ReportChange() {
  // Completed first, so that the program reads the finished number when it hears of the change.
  Complete();
  ListControl::ReportChange();
}

bool Field::TypeThroughMask(ui::FieldText& field, std::string_view typed) const {
  // Works on a copy, so one refused character refuses all that was typed and leaves contents_
  // alone. Positions in the shown text are positions in contents_ too; a selection from 2 to 5
  // empties places 2, 3 and 4.
  std::string contents = contents_;
  size_t cursor = static_cast<size_t>(std::min(field.from, field.to));
  std::fill(contents.begin() + std::min(field.from, field.to),
            contents.begin() + std::max(field.from, field.to), '\0');
  for (char c : typed)
    if (!mask_->Type(contents, cursor, c)) return false;
  contents_ = std::move(contents);
  field.text = mask_->Shown(contents_);
  field.from = field.to = static_cast<int>(cursor);
  return true;
}

bool Field::Type(ui::FieldText& field, std::string_view typed) const {
  if (mask_) return TypeThroughMask(field, typed);
  ui::FieldText next = field;
  if (!PutTyped(next, makesCapitals ? MapBytes(typed, kUpperCase) : std::string(typed), limit))
    return false;
  if (isNumber_ && !FitsNumberMask(*owner_.arithmetic, format_, next.text, Typing::kGoesOn))
    return false;
  field = std::move(next);
  return true;
}

// What was deleted leaves an empty place in a mask, and its own characters stay.
void Field::KeepMask(const ui::FieldText& before) {
  // The view has already closed the gap. If "12/34" became "12/" with the cursor at 3, two are
  // lost, so places 3 and 4 are emptied and the mask is shown at full length again. The clamp
  // keeps the fill inside contents_.
  const int lost = static_cast<int>(before.text.size()) - static_cast<int>(edited_.text.size());
  if (lost <= 0) return;
  const int from = std::clamp(edited_.to, 0, static_cast<int>(contents_.size()) - lost);
  std::fill_n(contents_.begin() + from, lost, '\0');
  edited_ = {mask_->Shown(contents_), from, from};
  ShowText();
}

bool Field::Take(const ui::Event& event) {
  if (event.kind == ui::Event::kEdited) {
    const ui::FieldText before = std::exchange(edited_, view_->Text());
    if (mask_) KeepMask(before);
    // True when the text becomes empty and also when an empty one gets its first character.
    const bool emptied = before.text.empty() != edited_.text.empty();
    const bool isFull = limit && edited_.text.size() >= static_cast<size_t>(limit);
    isChanged_ = true;
    if (reportsAll || (HasOption('N') && emptied) || (HasOption('F') && isFull)) Report();
    return true;
  }
  // Enter reports even when nothing was changed. With several lines it is not taken here.
  if (event.kind == ui::Event::kKey && event.code == ui::kKeyEnter && !HasSeveralLines()) {
    Complete();
    Report();
    return true;
  }
  return event.kind != ui::Event::kKey && event.kind != ui::Event::kText;
}

void AddFields(Kinds& kinds) {
  kinds.push_back({kMultiLine, "MULTI_LINE", 0x0008, nullptr,
                   [](Controls& owner, const ControlKind& kind,
                      const ListRequest& request) -> std::unique_ptr<Control> {
                     return std::make_unique<Field>(owner, kind, request);
                   }});
}

}  // namespace vlt::gui
