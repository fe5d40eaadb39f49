/*
 * Moves the user through the rows of a list by mouse, keys and typed letters. HandleEvent turns an
 * event into a target row and a Choice, and the derived class applies both in MoveTo. Actions that
 * the program must hear of go through Report, which sends the code held in nextCode_. The letters
 * typed so far live across events in search_, so other keys, clicks and writes by the program end
 * the search. Methods that can run before NewView check rows_ first.
 */
#include "controls/kinds/item_control.h"

#include <algorithm>

#include "base/text.h"
#include "core/interpreter.h"
#include "terminal/forms.h"

namespace vlt::gui {

// A modifier excludes the key, so Shift+Delete isn't taken as a wish to change items.
static bool IsForItems(const ui::Event& key) {
  return !key.modifiers &&
         (key.code == ui::kKeyDelete || key.code == ui::kKeyInsert || key.code == ui::kKeyEscape);
}

std::vector<std::string> ItemControl::TakeItems(ListRequest& request) {
  // The list is moved out, so the request must not be read for its items again.
  if (request.texts) return std::move(*request.texts);
  std::vector<std::string> items;
  std::string_view text = *request.text;
  if (text.empty()) return items;
  // The last character is the separator, so each find succeeds and end + 1 never passes the end of
  // the text. "a,b,," yields "a", "b" and an empty item. An empty text leaves the previous
  // separator in place.
  loadSeparator = text.back();
  while (!text.empty()) {
    const size_t end = text.find(loadSeparator);
    items.emplace_back(text.substr(0, end));
    text.remove_prefix(end + 1);
  }
  return items;
}

void ItemControl::FailWithoutChoice() const {
  RaiseErrorSaying(*owner_.interpreter, Error::NoRecord, kNothingIsChosen);
}

void ItemControl::FailWithoutItem(std::string_view text) const {
  RaiseErrorSaying(*owner_.interpreter, Error::NoRecord,
                   text.empty() ? "This list has no empty item; the number 0 selects none"
                                : "This list has no item \"" + std::string(text) + "\"");
}

int ItemControl::PictureNamed(std::string_view name) {
  if (name.empty()) return -1;
  const auto known = std::find_if(pictures_.begin(), pictures_.end(), [&](const auto& picture) {
    return EqualIgnoringCase(picture.name, name);
  });
  if (known != pictures_.end()) return static_cast<int>(known - pictures_.begin());
  std::optional<Picture> picture = owner_.FindPicture(name);
  if (!picture) return -1;
  // Only pictures that were found are stored, so a name that failed is looked up again next time.
  // Adding at the end keeps the indexes valid that items already hold.
  pictures_.push_back({std::string(name), std::move(*picture)});
  return static_cast<int>(pictures_.size()) - 1;
}

int ItemControl::PictureHeight() const {
  int highest = 0;
  for (const NamedPicture& named : pictures_)
    highest = std::max(highest, static_cast<int>(named.picture.height / named.picture.scale));
  return highest;
}

void ItemControl::NewView(ui::ControlMaker& maker, Box place) {
  rows_ = maker.NewRows(place);
  rows_->ScrollByWheel(wheel != 0);
  ShowItems();
}

ui::RowsLook ItemControl::LookOfRows() const {
  ui::RowsLook look{.framed = !HasOption('B')};
  if (HasUsualFont()) look.lineHeight = owner_.terminal().forms()->CellOf(*window).height;
  return look;
}

void ItemControl::ShowLook() {
  ListControl::ShowLook();
  ShowRowsLook();
}

void ItemControl::ShowRowsLook() {
  if (rows_) rows_->SetLook(LookOfRows());
}

void ItemControl::ShowChanges() {
  if (!rows_) return;
  rows_->Changed();
  const int row = CurrentRow();
  // Scrolls only when the current row differs from the one shown last, so that a repaint doesn't
  // undo the user's own scrolling. The first call gets through even without a current row, because
  // shownRow_ starts at -2 and "none" is -1.
  if (std::exchange(shownRow_, row) != row) rows_->SetCurrent(row);
}

void ItemControl::AllowDrag() {
  if (rows_) rows_->AllowDrag();
}

// The menu refers to the row below the mouse, or to all chosen rows if that row is one of them.
void ItemControl::OnContextMenu(const ui::Event& click) {
  if (!rows_ || click.source != rows_->id()) return;
  const int row = rows_->RowAt({click.x, click.y});
  if (row < 0 || IsSelected(row)) return;
  nextCode_ = kNothing;  // programs may open a record when a row is clicked
  MoveTo(row, Choice::kAlone);
}

void ItemControl::Do(ListRequest& request) {
  if (request.verb == Token::Write || request.verb == Token::Load) search_.End();
  ListControl::Do(request);
}

void ItemControl::ObserveEvent(const ui::Event& event) {
  // Typed text is left out here, or each letter would start a new search.
  if (event.kind == ui::Event::kKey || event.kind == ui::Event::kPicked) search_.End();
  ListControl::ObserveEvent(event);
}

// If only one item can be chosen and none is, the search begins at the first row.
bool ItemControl::TakeText(std::string_view typed) {
  if (typed == " " && TakeSpace()) return search_.End(), true;
  const int current = CurrentRow();
  // Where several rows can be chosen, the current row counts even if it isn't selected.
  const bool goesOn = current >= 0 && (TakesSeveral() || IsSelected(current));
  const int row = search_.Find(
      typed, goesOn ? current : -1, Count(), [this](int at) { return LabelOf(at); },
      owner_.terminal());
  // The found row becomes the current one, from which the next letter goes on. Without a match
  // nothing moves, but the letter still counts as handled.
  if (row >= 0) MoveTo(row, Choice::kAlone);
  return true;
}

bool ItemControl::TakeKey(const ui::Event& event) {
  // In a window, the last visible row becomes the first one.
  const int kept = owner_.terminal().kind() == Terminal::Kind::kWindow;
  // With 10 visible rows, a page is 9 rows in a window and 10 on a text terminal. It is at least
  // 1, so that the keys still move in a tiny view.
  const int page = rows_ ? std::max(1, rows_->VisibleCount() - kept) : 1, last = Count() - 1;
  int row = CurrentRow();
  switch (event.code) {
    case ui::kKeyUp:
      row -= 1;
      break;
    case ui::kKeyDown:
      row += 1;
      break;
    case ui::kKeyPageUp:
      row -= page;
      break;
    case ui::kKeyPageDown:
      row += page;
      break;
    case ui::kKeyHome:
      row = 0;
      break;
    case ui::kKeyEnd:
      row = last;
      break;
    case ui::kKeyEnter:
      Report();
      return true;
    case ' ':  // Ctrl+Space
      return TakeSpace();
    default:
      // A copy, or a key that changes items, is only reported and moves nothing; other keys are
      // refused with false.
      if (!IsCopy(event) && !(ChangesItems() && IsForItems(event))) return false;
      Report();
      return true;
  }
  // Steps may lead outside the list: without a current row, Up gives -2, which is clamped to row
  // 0. In an empty list, last is -1 and the key is taken without effect. Shift wins if Control is
  // held too.
  if (last >= 0)
    MoveTo(std::clamp(row, 0, last), event.modifiers & ui::kShift     ? Choice::kUpTo
                                     : event.modifiers & ui::kControl ? Choice::kNotYet
                                                                      : Choice::kAlone);
  return true;
}

bool ItemControl::HandleEvent(const ui::Event& event) {
  const bool isGone = event.code >= Count();  // the program has loaded other items meanwhile
  switch (event.kind) {
    case ui::Event::kPicked:
      // The focus moves even if the click hit no row, or one that is gone.
      owner_.focus().Give(this, MovedBy::kMouse);
      if (event.code < 0 || isGone) return true;
      // Here Control wins over Shift, the reverse of TakeKey.
      MoveTo(event.code, event.modifiers & ui::kControl ? Choice::kTurned
                         : event.modifiers & ui::kShift ? Choice::kUpTo
                                                        : Choice::kAlone);
      if (event.twice) {
        // Set again, because a report made during MoveTo would have reset nextCode_ to kNothing.
        nextCode_ = kDoubleClicked;
        Report();
      }
      return true;
    case ui::Event::kKey:
      return TakeKey(event);
    case ui::Event::kText:
      return TakeText(event.text);
    case ui::Event::kScrolled:  // other items may be needed
      MarkStale();
      return true;
    default:
      return true;
  }
}

}  // namespace vlt::gui
