/*
 * Adds to a list columns with headings that sort its rows. SetFormat fills columns_ and orders_
 * side by side, one entry each per column, and the sort relies on their equal length. Sort picks a
 * column, and SortRows turns each row's text into a key with KeyOf, then reorders items_. While
 * sortColumn_ is not 0, Load sorts again after each change. Take turns clicks on headings into
 * calls of Sort and passes what it does not use to List.
 */
#include <algorithm>
#include <numeric>

#include "base/text.h"
#include "gui/kinds/kinds.h"
#include "gui/kinds/list_view.h"

namespace vlt::gui {
namespace {

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}

// Digits count wherever they stand; a minus or a parenthesis anywhere makes it negative.
long double ReadLoosely(std::string_view text, char point) {
  long double value = 0, scale = 0;
  bool isNegative = false;
  for (char c : text) {
    if (IsDigit(c)) {
      value = value * 10 + (c - '0');
      scale *= 10;
    } else if (c == point) {
      scale = 1;
    } else if (c == '-' || c == '(' || c == ')') {
      isNegative = true;
    }
  }
  // scale stays 0 until the point is met, as 0 times 10 is 0. "1,234.50-" collects 123450 with a
  // scale of 100 and gives -1234.5.
  if (scale > 1) value /= scale;
  return isNegative ? -value : value;
}

// Only a hit at a multiple of 3 is a month: "MAR" is found at 6 and gives 3, while "ANF" is found
// at 1, across two names, and gives 0.
int MonthNamed(std::string_view name) {
  constexpr std::string_view kMonths = "JANFEBMARAPRMAYJUNJULAUGSEPOCTNOVDEC";
  const size_t at = kMonths.find(MapBytes(name, kUpperCase));
  return at == kMonths.npos || at % 3 ? 0 : static_cast<int>(at / 3) + 1;
}

// The date as eight digits, and what follows it.
std::string DateKey(std::string_view text, std::string_view letters) {
  // The letters name the parts in the order the text has them. "5.3.24 10:30" with "DMY" adds 5,
  // then 300, then 20240000, and gives "20240305 10:30", so comparing the texts compares the
  // dates.
  int key = 0;
  size_t at = 0;
  for (char letter : letters) {
    while (at < text.size() && !IsDigit(text[at]) && !MonthNamed(text.substr(at, 3))) ++at;
    int part = 0;
    if (at < text.size() && !IsDigit(text[at])) {
      part = MonthNamed(text.substr(at, 3));
      at += 3;
    }
    for (int digits = 0; at < text.size() && IsDigit(text[at]) && digits < 4; ++at, ++digits)
      part = part * 10 + (text[at] - '0');
    // A year of two digits up to 50 belongs to this century: 50 is 2050, 51 is 1951.
    if (letter == 'Y' && part < 100) part += part <= 50 ? 2000 : 1900;
    key += part * (letter == 'Y' ? 10000 : letter == 'M' ? 100 : 1);
  }
  return ZeroPadded(key, 8) + std::string(text.substr(at, 10));
}

}  // namespace

ListView::ListView(Controls& owner, const ControlKind& k, const ListRequest& request)
    : List(owner, k, request), sortsOnClick(!HasOption('q')) {
  hasHeadings_ = !HasOption('b');
  // While List's constructor runs, its call of SetFormat reaches List's own version, so the format
  // has to be read again here by the rules of this class.
  SetFormat(request.format);
}

// "[Name]L20 [Due]DMY10": a heading, letters for the side and the order, and the width.
void ListView::SetFormat(std::string_view format) {
  columns_.clear();
  orders_.clear();
  // A new format drops the rows as well; the program has to load them again.
  items_.clear();
  sortColumn_ = 0;
  for (size_t at = 0; at < format.size();) {
    if (format[at] == ' ') {
      ++at;
      continue;
    }
    Column column{static_cast<int>(columns_.size()), 0, -1, ""};
    Order order;
    int unit = 100;
    for (; at < format.size() && format[at] != ' '; ++at) {
      const char c = MapByte(format[at], kUpperCase);
      if (c == '[' || c == '{') {
        // The heading is taken in one go, so it may contain spaces. Without a closing bracket it
        // runs to the end of the format. Text in braces is skipped.
        const size_t end = std::min(format.find(c == '[' ? ']' : '}', at), format.size());
        if (c == '[') column.heading = format.substr(at + 1, end - at - 1);
        at = std::min(end, format.size() - 1);
      } else if (IsDigit(c)) {
        // Widths are in hundredths of a cell: "12.5" grows to 100, then 1200, and the 5 behind the
        // point adds 50, which makes 1250. A third decimal adds nothing, as unit is 0 by then.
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
  ShowItems();
}

// Writes a format that SetFormat can read back. A width of 1250 gives "12", then ".50", less its
// last zero: "12.5"; 1205 gives "12.05".
std::string ListView::Format() const {
  std::string format;
  for (size_t i = 0; i < columns_.size(); ++i) {
    const Column& column = columns_[i];
    if (!column.heading.empty()) format += "[" + column.heading + "]";
    format += column.align < 0 ? 'L' : column.align ? 'R' : 'C';
    if (orders_[i].ignoresCase) format += 'U';
    if (orders_[i].number) format += orders_[i].number;
    format += orders_[i].date + std::to_string(column.width / 100);
    if (column.width % 100) {
      format += "." + ZeroPadded(column.width % 100, 2);
      if (format.back() == '0') format.pop_back();
    }
    format += ' ';
  }
  return format;
}

// Row 0 is the one behind the last, a negative number replaces a row.
void ListView::Load(const ListRequest& request) {
  ListRequest placed = request;
  if (request.item && !request.deletes && *request.item < 0) {
    // Replacing a row that does not exist is passed over without an error.
    if (-*request.item > count()) return;
    SetItemText(-*request.item, *request.text);
  } else {
    if (request.item == 0 && !request.deletes) placed.item = count() + 1;
    List::Load(placed);
  }
  // Because of this a row placed by number may end up elsewhere.
  if (sortColumn_) SortRows();
}

ListView::Key ListView::KeyOf(std::string_view text, const Order& order) const {
  while (text.size() > 2 && text[0] == '\x1b') text.remove_prefix(3);  // colours
  // A key has a number and two texts. Each order fills the parts it needs and leaves the others
  // the same for all rows. 'N' reads a point as the decimal sign, '#' takes the one set in the
  // owner's arithmetic.
  if (order.number)
    return {ReadLoosely(text, order.number == 'N' ? '.' : owner_.arithmetic->point), "", ""};
  if (!order.date.empty()) return {0, "", DateKey(text, order.date)};
  return {0, order.ignoresCase ? MapBytes(text, kUpperCase) : "", std::string(text)};
}

// Columns count from 1, and a negative one sorts downwards. 0 ends the sorting and leaves the rows
// as they stand.
void ListView::Sort(int by) {
  if (std::abs(by) > columnCount()) Fail(Error::Range);
  sortColumn_ = by;
  if (by) SortRows();
}

// Each text is read once, not at each comparison.
void ListView::SortRows() {
  const int by = std::abs(sortColumn_) - 1;
  std::vector<Key> keys;
  keys.reserve(items_.size());
  for (int row = 0; row < count(); ++row)
    keys.push_back(KeyOf(Text(row, by), orders_[static_cast<size_t>(by)]));
  std::vector<size_t> places(items_.size());
  std::iota(places.begin(), places.end(), size_t{0});
  // Sorting downwards swaps the operands instead of reversing the result, so rows with equal keys
  // keep their order both ways.
  std::stable_sort(places.begin(), places.end(), [&](size_t a, size_t b) {
    return sortColumn_ > 0 ? keys[a] < keys[b] : keys[b] < keys[a];
  });
  std::vector<Item> sorted;
  sorted.reserve(items_.size());
  int next = 0;
  for (size_t place : places) {
    sorted.push_back(std::move(items_[place]));
    // current follows its row: if row 1 of C, A, B is current, it becomes 3 after sorting. 0 stays
    // 0.
    if (static_cast<int>(place) + 1 == current) next = static_cast<int>(sorted.size());
  }
  items_ = std::move(sorted);
  current = next;
  ShowItems();
}

bool ListView::Take(const ui::Event& event) {
  if (event.kind == ui::Event::kColumnSized) {
    const int cell = std::max(1, owner_.cell().width);
    // Back into hundredths: an x of 84 with cells 8 wide is 1050, ten and a half cells. The max
    // above prevents a division by zero.
    if (event.code < columnCount()) WidthOf(event.code + 1) = event.x * 100 / cell;
    return true;
  }
  if (event.kind == ui::Event::kPicked) {
    clicked = event.x + 1;
    // A negative row is the heading. The first click sorts upwards, the second downwards, the
    // third upwards again.
    if (event.code < 0) {
      if (sortsOnClick && clicked <= columnCount())
        Sort(sortColumn_ == clicked ? -clicked : clicked);
      return true;
    }
  }
  return List::Take(event);
}

void AddListViews(Kinds& kinds) {
  kinds.push_back({kListView, "LIST_VIEW", 0x0100, nullptr,
                   [](Controls& owner, const ControlKind& kind,
                      const ListRequest& request) -> std::unique_ptr<Control> {
                     return std::make_unique<ListView>(owner, kind, request);
                   }});
}

}  // namespace vlt::gui
