/*
 * Offers suggestions for the text of a field in a list next to it. Update searches the entries or
 * queues an event, and SetItems reads items from a text; new items reach the screen through Show.
 * HandleEvent moves the mark, and a picked or marked row goes through TakeItem to the field. The
 * view reads its rows from this object, so items_ and current_ must be set before it is told of
 * changes.
 */
#include "controls/kinds/offers.h"

#include <algorithm>

#include "base/text.h"
#include "terminal/forms.h"
#include "terminal/screen.h"

namespace vlt::gui {

void SuggestionList::Update() {
  // Only queues the event; the present items stay until they are replaced, for example by
  // SetItems.
  if (field_.offersValue) return owner_.Queue(field_.offersValue);
  const std::string typed = field_.EditedText().text;
  items_.clear();
  if (!typed.empty())
    for (std::string& text : entries.Find(*owner_.interpreter, typed))
      items_.push_back({std::move(text), ""});
  if (items_.size() == 1 && items_[0].text == typed) items_.clear();  // nothing to suggest
  Show();
}

std::string SuggestionList::Items() const {
  std::string text;
  for (const Item& item : items_) {
    text += item.text;
    if (!entries.shownColumn().empty()) text += "\t" + item.more + "\n";
    if (entries.shownColumn().empty()) text += field_.separator;
  }
  return text;
}

// Reads suggestions such as "A|B|C|". The last character ends each item, unless the text contains the field's
// own separator.
void SuggestionList::SetItems(std::string_view text) {
  constexpr size_t kMost = 10;
  items_.clear();
  // For "A|B|" and a field that uses ';', the field's separator becomes '|' and stays so, and
  // Items then writes it too.
  if (!text.empty() && text.find(field_.separator) == text.npos) field_.separator = text.back();
  while (!text.empty() && items_.size() < kMost) {
    std::string_view item = TakePart(text, {&field_.separator, 1});
    // With a second column, an item without a tab ends the reading, and the items after it are
    // dropped.
    if (!entries.shownColumn().empty() && item.find('\t') == item.npos) break;
    const std::string_view first = entries.shownColumn().empty() ? item : TakePart(item, "\t");
    items_.push_back({std::string(first), first == item ? "" : std::string(item)});
  }
  Show();
}

std::string SuggestionList::Text(int row, int column) const {
  const Item& item = items_[static_cast<size_t>(row)];
  return column == 0 ? item.text : item.more;
}

// Displays the list below the field, or above it at the end of the window.
void SuggestionList::Show() {
  constexpr int kMostHeight = 100, kFrame = 4;
  // The rows may now contain other items, so no row stays marked.
  current_ = -1;
  Forms* forms = owner_.terminal().forms();
  if (items_.empty() || !forms || !forms->system()) return Close();
  Box place = field_.PlaceInPoints();
  const int line = forms->cell().height;
  const int below = place.y + place.height;
  const int wanted = (Count() + 1) * line;
  size_t longest = 0;
  for (const Item& item : items_) longest = std::max(longest, item.text.size() + item.more.size());
  place.width = std::max(place.width, static_cast<int>(longest + 2) * forms->cell().width);
  place.height = Count() * line > kMostHeight ? kMostHeight : wanted;
  const bool fits = below + place.height <= field_.window->place.height * line;
  // A field at 300 and a list 64 high give 234, so the list ends 2 above the field.
  place.y = fits ? below : place.y - place.height - kFrame / 2;
  // The view is made once and reused by later calls until Close.
  if (!rows_) {
    rows_ = field_.NewMaker()->NewRows(place);
    rows_->SetFont(forms->FontOf(*field_.window));
    rows_->SetLook({.lineHeight = line, .onColumns = true});
    rows_->SetRows(this);
    rows_->Change({.shown = ui::ViewState::kOn, .onTop = ui::ViewState::kOn});
  }
  rows_->Place(place);
  if (!entries.shownColumn().empty()) rows_->SetColumns({{"", place.width / 2}, {""}}, false);
  rows_->Changed();
  rows_->SetCurrent(-1);
}

void SuggestionList::TakeItem(int row) {
  const std::string text = items_[static_cast<size_t>(row)].text;
  Close();
  field_.TakeOffer(text);
}

bool SuggestionList::TakeMarked() {
  if (current_ < 0) return false;
  TakeItem(current_);
  return true;
}

bool SuggestionList::HandleEvent(const ui::Event& event) {
  if (!rows_) return false;
  if (Owns(event.source) && event.kind == ui::Event::kPicked) {
    if (event.code >= 0 && event.code < Count()) TakeItem(event.code);
    return true;
  }
  if (event.kind != ui::Event::kKey) return false;
  switch (event.code) {
    case ui::kKeyUp:
    case ui::kKeyDown:
      // From -1, both keys mark the first row. An open list has at least one item, because Show
      // closes an empty one, so the limits are valid.
      current_ = std::clamp(current_ + (event.code == ui::kKeyDown ? 1 : -1), 0, Count() - 1);
      rows_->Changed();
      rows_->SetCurrent(current_);
      return true;
    case ui::kKeyEnter:
      return TakeMarked();
    case ui::kKeyEscape:
      Close();
      return true;
    default:
      return false;
  }
}

}  // namespace vlt::gui
