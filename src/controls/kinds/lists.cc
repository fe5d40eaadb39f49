#include <algorithm>

#include "base/text.h"
#include "controls/kinds/kinds.h"
#include "controls/kinds/list.h"
#include "terminal/forms.h"
#include "terminal/screen.h"

namespace vlt::gui {

List::List(Controls& owner, const ControlKind& k, const ListRequest& request)
    : ItemControl(owner, k, request), table(request.table) {
  SetFormat(request.format);
}

// Reads a format of letters with widths: "L20 R8 [a note] B2 *". Each letter takes the next field of the
// item's text, and "*" the rest of it. "/" continues on the next line of the item.
void List::SetFormat(std::string_view format) {
  format_ = format;
  columns_.clear();
  int field = 0, line = 0;
  for (size_t i = 0; i < format.size(); ++i) {
    const char letter = MapByte(format[i], kUpperCase);
    if (letter == '[') {
      i = std::min(format.find(']', i), format.size());
      continue;
    }
    if (letter == '/') ++line;
    if (std::string_view("LCRN#SB*").find(letter) == std::string_view::npos) continue;
    int width = 0, unit = 100;
    for (; i + 1 < format.size() &&
           ((format[i + 1] >= '0' && format[i + 1] <= '9') || format[i + 1] == '.');
         ++i) {
      if (format[i + 1] == '.') {
        unit = 10;
      } else if (unit == 100) {
        width = std::min(width * 10 + (format[i + 1] - '0') * 100, 100'000);
      } else {
        width += (format[i + 1] - '0') * std::exchange(unit, unit / 10);
      }
    }
    const bool isNumber = letter == 'N' || letter == '#';
    const int align = isNumber ? 2 : letter == 'C' ? 0 : letter == 'R' ? 1 : -1;
    if (letter != 'S')
      columns_.push_back({letter == 'B' ? -1 : field, width, align, "", letter == '*', line});
    if (letter != 'B') ++field;
  }
  ShowItems();
}

// --- Functions for programs ---

void List::CheckItem(int item) const {
  if (item < 1 || item > count()) Fail(Error::NoRecord);
}

std::string List::ItemText(int item) {
  CheckItem(item);
  return CodeOf(item);
}

std::string List::TextOf(int item) const {
  CheckItem(item);
  return at(item).text;
}

void List::SetItemText(int item, std::string_view text) {
  CheckItem(item);
  Supply(item, text);
}

// Returns the code of an item. "XYZ" contains a code of one letter for each item. With a width of 0, each
// code ends with the last character of the table.
std::string List::CodeOf(int item) const {
  if (table.empty()) return at(item).text;
  if (tableWidth == 0) {
    std::string_view rest = table;
    while (--item > 0 && !rest.empty()) TakePart(rest, {&table.back(), 1});
    return std::string(TakePart(rest, {&table.back(), 1}));
  }
  const auto width = static_cast<size_t>(tableWidth);
  const size_t from = static_cast<size_t>(item - 1) * width;
  return from + width <= table.size() ? table.substr(from, width) : "";
}

// Returns the separator after each of several codes. Codes of fixed length need none.
std::string List::CodeEnd() const {
  if (table.empty()) return {loadSeparator};
  return tableWidth ? "" : table.substr(table.size() - 1);
}

bool List::IsMeant(const Item& item, std::string_view text) const {
  return EqualIgnoringCase(item.text, text);
}

int List::FindCode(std::string_view code) const {
  if (code.empty() && !table.empty()) return 0;
  for (int item = 1; item <= count(); ++item)
    if (table.empty() ? IsMeant(at(item), code) : CodeOf(item) == code) return item;
  return 0;
}

int List::NeedCode(std::string_view code) const {
  const int item = FindCode(code);
  if (item == 0) FailWithoutItem(code);
  return item;
}

int List::ChosenCount() const {
  return static_cast<int>(std::count_if(items_.begin(), items_.end(),
                                        [](const Item& item) { return item.isSelected; }));
}

int List::Chosen(int index) const {
  for (int item = 1; item <= count(); ++item)
    if (at(item).isSelected && --index == 0) return item;
  return 0;
}

void List::ChooseNone() {
  for (Item& item : items_) item.isSelected = false;
  if (!TakesSeveral()) current = 0;
  MarkStale();
}

void List::Choose(int item, bool on) {
  CheckItem(item);
  if (on && !TakesSeveral()) ChooseNone();
  at(item).isSelected = on;
  if (on) current = begun_ = item;
  MarkStale();
}

void List::Read(ListRequest& request) {
  if (request.wantsNumber) {
    request.foundNumber = Number(TakesSeveral() ? ChosenCount() : Chosen());
    return;
  }
  if (!TakesSeveral()) {
    const int item = Chosen();
    if (item == 0) FailWithoutChoice();
    request.found = Trimmed(CodeOf(item));
    return;
  }
  const std::string end = CodeEnd();
  for (int item = 1; item <= count(); ++item) {
    if (!at(item).isSelected) continue;
    request.found.append(Trimmed(CodeOf(item))).append(end);
  }
}

void List::Write(const ListRequest& request) {
  if (request.value) {
    const int item = ToInt32(*request.value);
    if (item == 0) return ChooseNone();
    if (item < (TakesSeveral() ? -count() : 0)) Fail(Error::NoRecord);
    return Choose(std::abs(item), item > 0);
  }
  std::string_view text = *request.text;
  if (!TakesSeveral()) return Choose(NeedCode(Trimmed(text)));
  std::vector<int> wanted;
  const std::string end = CodeEnd();
  while (!text.empty()) {
    const size_t size =
        std::min(end.empty() ? static_cast<size_t>(tableWidth) : text.find(end), text.size());
    wanted.push_back(NeedCode(text.substr(0, size)));
    text.remove_prefix(std::min(size + end.size(), text.size()));
  }
  ChooseNone();
  for (int item : wanted) Choose(item);
}

void List::Load(ListRequest& request) {
  constexpr size_t kLongestItem = 8192;
  if (!request.item) {
    Clear();
    std::vector<std::string> texts = TakeItems(request);
    items_.reserve(texts.size());
    for (std::string& text : texts) {
      const int picture = PictureFor(text);
      items_.push_back({std::move(text), false, false, picture});
    }
    return MarkStale();
  }
  const int item = *request.item == 0 && !request.deletes ? count() + 1 : *request.item;
  if (request.deletes) {
    CheckItem(item);
    const bool wasMissing = at(item).isMissing;
    items_.erase(items_.begin() + (item - 1));
    Renumber([&](int at) { return at - (at > item || at > count()); });
    if (item <= wantedTo_) AskForNone();  // the following items have other numbers now
    CountLoaded(wasMissing);
  } else {
    if (request.text->size() > kLongestItem) Fail(Error::Length);
    if (item < 1 || item > count() + 1) Fail(Error::NoRecord);
    if (item <= count() && at(item).isMissing) return Supply(item, *request.text);
    items_.insert(items_.begin() + (item - 1),
                  {*request.text, false, false, PictureFor(*request.text)});
    Renumber([&](int at) { return at + (at >= item); });
    if (item <= wantedTo_) AskForNone();
  }
  MarkStale();
}

void List::Clear() {
  items_.clear();
  current = begun_ = missing_ = 0;
  AskForNone();
}

// --- Items on demand ---

void List::SetCount(int wanted) {
  constexpr int kMostInPlainList = 32'766, kMost = 10'000'000;
  if (wanted < 0 || wanted > (kind.number == kListBox ? kMostInPlainList : kMost))
    Fail(Error::Range);
  int loaded = 0;
  for (; count() > wanted; items_.pop_back()) loaded += items_.back().isMissing;
  missing_ += wanted - count();
  items_.resize(static_cast<size_t>(wanted), {"\1", false, true});
  Renumber([&](int at) { return std::min(at, wanted); });
  AskForNone();
  CountLoaded(loaded);
  MarkStale();
}

void List::AskAt(int value) {
  AskForNone();
  askedBy_ = value;
  MarkStale();
}

void List::CountLoaded(int items) {
  missing_ -= items;
  if (items && !missing_) AllLoaded();
}

void List::Supply(int item, std::string_view text) {
  Item& supplied = at(item);
  const bool wasMissing = std::exchange(supplied.isMissing, false);
  const bool wasWanted = wantedFrom_ != 0;
  supplied.text = text;
  supplied.picture = PictureFor(text);
  readTo_ = 0;
  MarkStale();
  if (item == wantedFrom_) {
    ++wantedFrom_;
  } else if (item > wantedFrom_ && item <= wantedTo_) {
    wantedTo_ = item - 1;  // the following items are requested when the program has loaded these
  }
  if (wantedFrom_ > wantedTo_) AskForNone();
  CountLoaded(wasMissing);
  // Not for each item that a program loads without a request: this looks at all items.
  if (wasMissing && !wantedFrom_ && (wasWanted || NeedsAll())) AskForNeeded();
}

// Requests the first missing item in this range and those that follow it directly, unless they are requested
// already. The event is placed before all others, because the program may read the list at any other event.
void List::AskFor(int from, int to) {
  while (from <= to && !at(from).isMissing) ++from;
  int last = from;
  while (last < to && at(last + 1).isMissing) ++last;
  if (from > to || (from >= wantedFrom_ && last <= wantedTo_)) return;
  wantedFrom_ = from;
  wantedTo_ = last;
  if (askedBy_) owner_.QueueFirst(askedBy_);
}

// Removes the pending request event: for a range from 0 to 0, programs would add a row. The event is kept if
// another list also needs it.
void List::AskForNone() {
  if (!std::exchange(wantedFrom_, 0)) return;
  wantedTo_ = 0;
  bool isShared = false;
  owner_.ForAll([&](Control& control) {
    const auto* list = dynamic_cast<const List*>(&control);
    isShared |= list && list->askedBy_ == askedBy_ && list->wantedFrom_;
  });
  if (!isShared) owner_.Unqueue(askedBy_);
}

void List::AskForMissing() {
  if (!missing_) return;
  const int top = rows_ ? rows_->FirstVisible() + 1 : 1;
  const int visible = rows_ ? rows_->VisibleCount() : area.height / 100 - 1;
  AskFor(top, std::min(top + visible, count()));
}

// Requests the item and the missing ones around it, up to a page on either side.
void List::AskAround(int item) {
  const int page = rows_ ? rows_->VisibleCount() : 1;
  int from = item;
  while (from > 1 && from > item - page && at(from - 1).isMissing) --from;
  AskFor(from, std::min(item + page, count()));
}

// Requests chosen items, because programs can read them even if they aren't visible. Sorting needs all items.
void List::AskForNeeded() {
  if (!missing_) return;
  const auto isNeeded = [all = NeedsAll()](const Item& item) {
    return item.isMissing && (all || item.isSelected);
  };
  const auto first = std::find_if(items_.begin(), items_.end(), isNeeded);
  const auto end = std::find_if_not(first, items_.end(), isNeeded);
  AskFor(static_cast<int>(first - items_.begin()) + 1, static_cast<int>(end - items_.begin()));
}

// 'CI' and Ctrl+Break remove the event, so the items must be requested again.
void List::ForgetEvents() {
  ItemControl::ForgetEvents();
  if (!wantedFrom_ || !owner_.Unqueue(askedBy_)) return;
  wantedFrom_ = wantedTo_ = 0;
  MarkStale();
}

// --- Display and the user's actions ---

void List::ShowItems() {
  if (!rows_) return;
  const double cell = owner_.terminal().forms()->cell().width;
  std::vector<ui::Column> columns;
  for (const Column& column : columns_)
    columns.push_back({.heading = column.heading,
                       .width = static_cast<int>(column.width * cell / 100),
                       .align = column.align,
                       .sorted = SortMark(static_cast<int>(columns.size()) + 1),
                       .line = column.line,
                       .point = owner_.arithmetic->point,
                       // The program may have printed headings above the list.
                       .keepsWidth = !hasHeadings_ && column.width && column.align >= 0});
  rows_->SetColumns(std::move(columns), hasHeadings_);
  rows_->SetRows(this);
  shownRow_ = kNotShown;
  MarkStale();
}

ui::RowsLook List::LookOfRows() const {
  ui::RowsLook look = ItemControl::LookOfRows();
  look.onColumns = HasUsualFont() && (UsesWindowFont() || font == "*") && !hasHeadings_;
  return look;
}

void List::CellsChanged() {
  ItemControl::CellsChanged();
  ShowItems();
}

void List::ShowChanges() {
  ItemControl::ShowChanges();
  AskForMissing();
}

std::string_view List::FieldIn(std::string_view text, const Column& column) const {
  if (column.field < 0) return "";
  for (int field = column.field; field > 0; --field) {
    const size_t end = text.find(separator);
    if (end == text.npos) return "";
    text.remove_prefix(end + 1);
  }
  return column.takesRest ? text : text.substr(0, text.find(separator));
}

// Returns a column's text without colour codes. ESC and two characters set a colour: "F3" for the text, "B3"
// for the background.
std::string List::Text(int row, int column) const {
  if (at(row + 1).isMissing) return column == 0 ? "....." : "";
  static const Column kWhole{0, 0, -1, "", true};
  std::string text(FieldOf(row, columns_.empty() ? kWhole : columns_[static_cast<size_t>(column)]));
  for (size_t at = text.find('\x1b'); at != text.npos && at + 3 <= text.size();
       at = text.find('\x1b', at))
    text.erase(at, 3);
  return text;
}

ui::Colours List::ColoursOf(int row) const {
  const std::optional<Rgb> all[] = {colours.behind, secondRows ? secondRows : thirdRows, thirdRows};
  const int kinds = 1 + secondRows.has_value() + thirdRows.has_value();
  return {std::nullopt, all[row % kinds]};
}

// Returns the parts of a cell with different colours. A code also affects the rest of the item. "SF" and "SB"
// select the second half of the colours, "BR" exchanges text and background.
std::vector<ui::ColouredPart> List::PartsOf(int row, int column) const {
  constexpr int kHalf = 8;
  const std::string& text = at(row + 1).text;
  if (text.find('\x1b') == text.npos) return {};
  const std::string_view cell =
      columns_.empty() ? text : FieldOf(row, columns_[static_cast<size_t>(column)]);
  if (cell.empty()) return {};
  const Palette& palette = owner_.terminal().screen().palette;
  auto colour = [&](int number) {
    return number < 0 ? std::optional<Rgb>() : palette.At(number & 15);
  };
  std::vector<ui::ColouredPart> parts(1);
  int front = -1, behind = -1, shown = 0;  // number of the cell's characters so far
  const char* const end = cell.data() + cell.size();
  for (std::string_view rest = text; !rest.empty() && rest.data() < end; rest.remove_prefix(1)) {
    if (rest[0] != '\x1b' || rest.size() < 3) {
      shown += rest.data() >= cell.data();
      continue;
    }
    int& set = rest[1] == 'F' || rest[2] == 'F' ? front : behind;
    if (rest[1] == 'B' && rest[2] == 'R') {
      std::swap(front, behind);
    } else if (rest[1] == 'S') {
      set = set < 0 ? set : set + kHalf;
    } else {
      set = rest[2] & 15;
    }
    rest.remove_prefix(2);
    if (shown > parts.back().from) parts.push_back({shown});
    parts.back().colours = OnDesktop({colour(front), colour(behind)});
  }
  return parts;
}

void List::MoveTo(int row, Choice choice) {
  const int item = row + 1;
  if (!begun_) begun_ = current;
  if (!TakesSeveral() || (choice == Choice::kUpTo && !begun_)) choice = Choice::kAlone;
  const bool isChosenAlone = IsChosen(item) && ChosenCount() == 1;
  switch (choice) {
    case Choice::kAlone:
      ChooseNone();
      Choose(item);
      break;
    case Choice::kTurned:
      Choose(item, !at(item).isSelected);
      begun_ = item;
      break;
    case Choice::kUpTo: {
      ChooseNone();
      const auto [from, to] = std::minmax(begun_, item);
      for (int i = from; i <= to; ++i) at(i).isSelected = true;
      break;
    }
    case Choice::kNotYet:
      break;
  }
  current = item;
  MarkStale();
  // Before the program is told of the choice.
  at(item).isMissing ? AskAround(item) : AskForNeeded();
  if (choice != Choice::kNotYet && !(choice == Choice::kAlone && isChosenAlone)) Changed();
}

bool List::TakeSpace() {
  if (!TakesSeveral() || !current) return false;
  MoveTo(current - 1, Choice::kTurned);
  return true;
}

void AddLists(Kinds& kinds) {
  kinds.push_back({kListBox, "LIST_BOX", 0x0010, MakeControl<List, ListRequest>});
}

}  // namespace vlt::gui
