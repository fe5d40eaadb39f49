/*
 * Keeps a list whose columns come from a format text and whose rows can stay sorted by one of
 * them. SetFormat fills columns_ and orders_ in parallel, and Format writes them back as text. In
 * sortColumn_, the absolute value is the column, from 1, and the sign is the direction. Load keeps
 * a sorted list in order, by moving one item with PutInPlace or sorting all with SortRows; while
 * items are missing, sorting waits for AllLoaded. Both methods also adjust the stored item
 * numbers.
 */
#include <algorithm>

#include "base/characters.h"
#include "base/text.h"
#include "builtins/state.h"
#include "controls/kinds/kinds.h"
#include "controls/kinds/list_view.h"
#include "controls/sort_keys.h"

namespace vlt::gui {

ListView::ListView(Controls& owner, const ControlKind& k, const ListRequest& request)
    : List(owner, k, request), sortsOnClick(!HasOption('q')) {
  hasHeadings_ = !HasOption('b') && !HasOption('l');
  SetFormat(request.format);
}

// Reads a format such as "[Name]L20 [Due]DMY10": a heading, letters for alignment and sort order, and the
// width. "{}" precedes the column before which items contain the name of a picture.
void ListView::SetFormat(std::string_view format) {
  pictureField_ = -1;
  columns_.clear();
  orders_.clear();
  Clear();
  sortColumn_ = 0;
  for (size_t at = 0; at < format.size();) {
    if (format[at] == ' ') {
      ++at;
      continue;
    }
    const int place = static_cast<int>(columns_.size());
    if (format[at] == '{' && pictureField_ < 0) pictureField_ = place;
    // Columns after the picture name skip its field: if "{}" precedes the second column,
    // pictureField_ is 1, and the columns read fields 0 and 2.
    Column column{place + (pictureField_ >= 0), 0, -1, ""};
    Order order;
    int unit = 100;
    for (; at < format.size() && format[at] != ' '; ++at) {
      const char c = MapByte(format[at], kUpperCase);
      if (c == '[' || c == '{') {
        const size_t end = std::min(format.find(c == '[' ? ']' : '}', at), format.size());
        if (c == '[') column.heading = format.substr(at + 1, end - at - 1);
        // Stops on the closing bracket, which the loop then steps over, so a heading may contain
        // spaces. Without a closing bracket, the heading takes the rest of the format.
        at = std::min(end, format.size() - 1);
      } else if (IsDigit(c)) {
        // Widths are in hundredths of a cell: "12.5" goes from 100 to 1200, then adds 5 * 10 to
        // give 1250. After two decimals unit is 0, so further digits add nothing.
        column.width = unit == 100 ? std::min(column.width * 10 + (c - '0') * 100, 819'200)
                                   : column.width + (c - '0') * unit;
        if (unit < 100) unit /= 10;
      } else if (c == '.') {
        unit = 10;
      } else if (c == 'L' || c == 'R' || c == 'C') {
        column.align = c == 'L' ? -1 : c == 'R';
      } else if (c == 'U') {
        order.ignoresCase = true;
      } else if (c == 'N' || c == '#') {
        order.number = c;
      } else if ((c == 'Y' || c == 'M' || c == 'D') && order.date.size() < 3) {
        order.date += c;
      }
    }
    columns_.push_back(std::move(column));
    orders_.push_back(std::move(order));
  }
  // The column chosen by the program is kept if it still exists; the result is at least 1, even
  // without columns.
  this->column = std::clamp(this->column, 1, std::max(1, columnCount()));
  ShowItems();
}

// Uses the syntax that SetFormat reads, with the widths as they are now, including those the user
// has dragged.
std::string ListView::Format() const {
  std::string format;
  for (size_t i = 0; i < columns_.size(); ++i) {
    const Column& column = columns_[i];
    if (static_cast<int>(i) == pictureField_) format += "{}";
    if (!column.heading.empty()) format += "[" + column.heading + "]";
    format += column.align < 0 ? 'L' : column.align ? 'R' : 'C';
    if (orders_[i].ignoresCase) format += 'U';
    if (orders_[i].number) format += orders_[i].number;
    format += orders_[i].date + std::to_string(column.width / 100);
    // A width of 1250 becomes "12.5", and 1205 becomes "12.05"; whole cells get no decimal point.
    if (column.width % 100) {
      format += "." + ZeroPadded(column.width % 100, 2);
      if (format.back() == '0') format.pop_back();
    }
    format += ' ';
  }
  return format;
}

// A negative number replaces a row.
void ListView::Load(ListRequest& request) {
  const int item = request.item.value_or(0), before = count();
  // Must be read before the load, which may supply the last missing item and so sort the list
  // already.
  const bool hadMissing = HasMissing();
  if (!request.deletes && item < 0) {
    if (item < -before) Fail(Error::NoRecord);
    SetItemText(-item, *request.text);
  } else {
    List::Load(request);
  }
  // Deleting leaves the other rows in order, and a list with missing items is sorted once they
  // have arrived.
  if (!sortColumn_ || HasMissing() || request.deletes) return;
  if (request.item && hadMissing) return;  // AllLoaded has sorted them
  // A single new or replaced item is the only one out of order. Item 0 means that it was added at
  // the end; -3 means that row 3 was replaced.
  if (request.item && (item < 0 || count() > before)) {
    PutInPlace(item == 0 ? count() : std::abs(item));
  } else {
    SortRows();
  }
}

int ListView::PictureFor(std::string_view text) {
  return pictureField_ < 0 ? -1 : PictureNamed(FieldIn(text, {pictureField_, 0, -1, ""}));
}

Picture ListView::Icon(int row) const {
  const int picture = at(row + 1).picture;
  return picture < 0 ? Picture() : pictures_[static_cast<size_t>(picture)].picture;
}

// With the option p, the beginning of a row is enough.
bool ListView::IsMeant(const Item& item, std::string_view text) const {
  return HasOption('p') ? BeginsIgnoringCase(item.text, text) : List::IsMeant(item, text);
}

void ListView::Sort(int by) {
  if (by > columnCount() || by < -columnCount()) Fail(Error::Range);
  sortColumn_ = by;
  // sortColumn_ is already set here, so NeedsAll returns true while items are requested. With 0,
  // the rows keep their present order.
  if (by) HasMissing() ? AskForNeeded() : SortRows();
}

int ListView::SortMark(int at) const {
  if (std::abs(sortColumn_) != at) return 0;
  return sortColumn_ > 0 ? 1 : -1;
}

// Needs a sort column: with sortColumn_ at 0, the index would be out of range.
SortOrder ListView::SortedHow() const {
  const Order& order = orders_[static_cast<size_t>(std::abs(sortColumn_) - 1)];
  SortOrder how{.ignoresCase = order.ignoresCase, .date = order.date};
  if (order.number) how.point = order.number == 'N' ? '.' : owner_.arithmetic->point;
  if (!order.date.empty()) how.monthNames = MonthNames(DateNames(*owner_.interpreter));
  return how;
}

SortKey ListView::KeyOf(const Item& item, const SortOrder& how) const {
  std::string_view text =
      FieldIn(item.text, columns_[static_cast<size_t>(std::abs(sortColumn_) - 1)]);
  while (text.size() > 2 && text[0] == '\x1b') text.remove_prefix(3);  // skips colour codes
  SortKey key = SortKeyOf(text, how);
  // The text as written decides between texts that differ only in case. The zero byte keeps a
  // shorter text before longer ones that begin with it.
  if (how.ignoresCase) key.text.append(1, '\0').append(text);
  return key;
}

void ListView::SortRows() {
  const SortOrder how = SortedHow();
  std::vector<SortKey> keys;
  keys.reserve(items_.size());
  // Each key is made once here, not again for every comparison.
  for (const Item& item : items_) keys.push_back(KeyOf(item, how));
  const std::vector<size_t> places = InOrder(keys, sortColumn_ < 0);
  Rearrange(items_, places);
  // places holds the old index for each new place. With {2, 0, 1}, item 1 has index 0, found at
  // position 1, so it becomes item 2. An item number of 0 is never found and stays 0.
  Renumber([&](int at) {
    const auto next = std::find(places.begin(), places.end(), static_cast<size_t>(at - 1));
    return next == places.end() ? 0 : static_cast<int>(next - places.begin()) + 1;
  });
  ShowItems();
}

void ListView::PutInPlace(int item) {
  const SortOrder how = SortedHow();
  const auto from = items_.begin() + (item - 1);
  Item moved = std::move(*from);
  // The item must be out before the search, because upper_bound needs a range that is in order. It
  // lands behind items with an equal key.
  items_.erase(from);
  const bool isDownwards = sortColumn_ < 0;
  const auto to = std::upper_bound(items_.begin(), items_.end(), KeyOf(moved, how),
                                   [&](const SortKey& key, const Item& other) {
                                     return ComesBefore(key, KeyOf(other, how), isDownwards);
                                   });
  // Computed before the insertion, which invalidates the iterator.
  const int place = static_cast<int>(to - items_.begin()) + 1;
  items_.insert(to, std::move(moved));
  // If item 2 moves to place 4, items 3 and 4 become 2 and 3, while 5 drops to 4 and returns to 5.
  // A number of 0 stays 0.
  Renumber([&](int at) {
    if (at == item) return place;
    at -= at > item;
    return at + (at >= place);
  });
  MarkStale();
}

bool ListView::HandleEvent(const ui::Event& event) {
  if (event.kind == ui::Event::kColumnSized) {
    const int cell = std::max(1, owner_.cell().width);
    // A column dragged to 45 with cells 8 wide gets 562, or 5.62 cells.
    if (event.code < columnCount()) WidthOf(event.code + 1) = event.x * 100 / cell;
    return true;
  }
  if (event.kind == ui::Event::kPicked) {
    clicked = event.x + 1;
    // A pick without a row is a click on a heading. Repeated clicks on heading 2 sort by 2, -2 and
    // 2 again; clicks beyond the last column only set clicked.
    if (event.code < 0) {
      if (sortsOnClick && clicked <= columnCount())
        Sort(sortColumn_ == clicked ? -clicked : clicked);
      return true;
    }
  }
  return List::HandleEvent(event);
}

// KindOf calls this while it builds its table, and then finds list views by kListView.
void AddListViews(Kinds& kinds) {
  kinds.push_back({kListView, "LIST_VIEW", 0x0100, MakeControl<ListView, ListRequest>});
}

}  // namespace vlt::gui
