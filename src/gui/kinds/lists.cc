/*
 * Holds the items of a list, which of them are chosen, and what the program and people do to both.
 * Items count from 1, while the view counts rows from 0, and MoveTo converts between them.
 * Programs read and write codes, which are the items' texts or pieces of table; FindCode and
 * CodeOf translate. Both sides choose through Choose, but only MoveTo calls Changed, so a
 * program's own choice is not reported back to it. What alters the items or the choice ends in
 * MarkStale.
 */
#include <algorithm>

#include "base/text.h"
#include "gui/kinds/kinds.h"
#include "gui/kinds/list.h"
#include "host/terminal/forms.h"

namespace vlt::gui {

List::List(Controls& owner, const ControlKind& k, const ListRequest& request)
    : ItemControl(owner, k, request), table(request.table) {
  SetFormat(request.format);
}

// Letters with widths: "L20 R8 [a note] B2 *". Each takes the next field of the item's text.
void List::SetFormat(std::string_view format) {
  format_ = format;
  columns_.clear();
  int field = 0;
  for (size_t i = 0; i < format.size(); ++i) {
    const char letter = MapByte(format[i], kUpperCase);
    if (letter == '[') {
      // A note without its closing bracket swallows the rest of the format.
      i = std::min(format.find(']', i), format.size());
      continue;
    }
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
    const int align = letter == 'C' ? 0 : letter == 'R' || letter == 'N' || letter == '#' ? 1 : -1;
    if (letter != 'S') columns_.push_back({letter == 'B' ? -1 : field, width, align, ""});
    if (letter != 'B') ++field;
  }
  ShowItems();
}

// --- For the program ---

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
  at(item).text = text;
  MarkStale();
}

// With a table "AABBCC" and a width of 2, item 3 starts at 4 and has the code "CC". An item beyond
// the end of the table has an empty code.
std::string List::CodeOf(int item) const {
  if (table.empty()) return at(item).text;
  const auto width = static_cast<size_t>(std::max(tableWidth, 1));
  const size_t from = static_cast<size_t>(item - 1) * width;
  return from + width <= table.size() ? table.substr(from, width) : "";
}

// Texts are compared without regard to case, codes from the table exactly. Of several matches the
// first wins, and 0 means none.
int List::FindCode(std::string_view code) const {
  for (int item = 1; item <= count(); ++item)
    if (table.empty() ? EqualIgnoringCase(at(item).text, code) : CodeOf(item) == code) return item;
  return 0;
}

int List::ChosenCount() const {
  return static_cast<int>(std::count_if(items_.begin(), items_.end(),
                                        [](const Item& item) { return item.isSelected; }));
}

int List::Chosen(int index) const {
  // index counts down at chosen items only: with 2 and 5 chosen, an index of 2 gives 5.
  for (int item = 1; item <= count(); ++item)
    if (at(item).isSelected && --index == 0) return item;
  return 0;
}

void List::ChooseNone() {
  for (Item& item : items_) item.isSelected = false;
  MarkStale();
}

void List::Choose(int item, bool on) {
  // Checked before anything is cleared, so a wrong number leaves the old choice in place.
  CheckItem(item);
  if (on && !TakesSeveral()) ChooseNone();
  at(item).isSelected = on;
  if (on) current = item;
  MarkStale();
}

void List::Read(ListRequest& request) {
  // A number is given even when nothing is chosen, namely 0; asking for the text of a single
  // choice fails then.
  if (request.wantsNumber) {
    request.foundNumber = Number(TakesSeveral() ? ChosenCount() : Chosen());
    return;
  }
  if (!TakesSeveral()) {
    const int item = Chosen();
    if (item == 0) Fail(Error::NoRecord);
    request.found = Trimmed(CodeOf(item));
    return;
  }
  for (int item = 1; item <= count(); ++item) {
    if (!at(item).isSelected) continue;
    request.found += Trimmed(CodeOf(item));
    // The last code gets a separator too, as in "A|C|".
    request.found += loadSeparator;
  }
}

void List::Write(const ListRequest& request) {
  if (request.value) {
    const int item = ToInt32(*request.value);
    if (item == 0) return ChooseNone();
    if (item < 0 && !TakesSeveral()) Fail(Error::NoRecord);
    // -3 takes item 3 out of the choice and leaves the others.
    return Choose(std::abs(item), item > 0);
  }
  std::string_view text = *request.text;
  if (!TakesSeveral()) return Choose(FindCode(Trimmed(text)));  // 0 is refused there
  std::vector<int> wanted;
  while (!text.empty()) {
    const size_t end = std::min(text.find(loadSeparator), text.size());
    wanted.push_back(FindCode(text.substr(0, end)));
    // Skips the separator as well, but not past the end. "A|C|" ends with nothing left over, so it
    // gives two codes and no empty third.
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  ChooseNone();
  for (int item : wanted) Choose(item);
}

void List::Load(const ListRequest& request) {
  constexpr size_t kLongestItem = 8192;
  if (!request.item) {
    items_.clear();
    current = 0;
    for (std::string& text : ItemsOf(request)) items_.push_back({std::move(text)});
    return MarkStale();
  }
  const int item = *request.item == 0 && !request.deletes ? count() + 1 : *request.item;
  if (request.deletes) {
    CheckItem(item);
    items_.erase(items_.begin() + (item - 1));
    // If the current item was the last and is deleted, the one before it becomes current, or 0
    // when none is left. Deleting an earlier item moves the number down with its item.
    if (current > item || current > count()) --current;
  } else {
    if (request.text->size() > kLongestItem) Fail(Error::Length);
    if (item < 1 || item > count() + 1) Fail(Error::NoRecord);
    items_.insert(items_.begin() + (item - 1), {*request.text});
    // An item put in at 2 pushes a current item 2 to 3.
    if (current >= item) ++current;
  }
  MarkStale();
}

// --- For people ---

void List::ShowItems() {
  if (!rows_) return;
  const double cell = owner_.terminal().forms()->cell().width;
  std::vector<ui::Column> columns;
  // The column's number for SortMark is taken before the push, so it runs from 1. A width of 2000
  // with cells 8 wide becomes 160.
  for (const Column& column : columns_)
    columns.push_back({column.heading, static_cast<int>(column.width * cell / 100), column.align,
                       SortMark(static_cast<int>(columns.size()) + 1)});
  rows_->SetColumns(std::move(columns), hasHeadings_);
  rows_->SetRows(this);
  MarkStale();
}

std::string List::Text(int row, int column) const {
  std::string_view text = items_[static_cast<size_t>(row)].text;
  if (columns_.empty()) return std::string(text);
  int field = columns_[static_cast<size_t>(column)].field;
  if (field < 0) return "";
  // Drops one field per round: for field 2 of "a;b;c" first "a;" and then "b;" go, and "c" is
  // left. An item with too few fields shows nothing.
  for (; field > 0; --field) {
    const size_t end = text.find(separator);
    if (end == text.npos) return "";
    text.remove_prefix(end + 1);
  }
  return std::string(text.substr(0, text.find(separator)));
}

void List::MoveTo(int row, int modifiers) {
  const int item = row + 1;
  if (TakesSeveral() && modifiers & ui::kControl) {
    Choose(item, !at(item).isSelected);
  } else if (TakesSeveral() && modifiers & ui::kShift && current) {
    const auto [from, to] = std::minmax(current, item);
    // Adds the range to what is chosen already and clears nothing.
    for (int i = from; i <= to; ++i) at(i).isSelected = true;
  } else {
    // Picking the only chosen item again changes nothing, so nothing is reported.
    if (IsChosen(item) && ChosenCount() == 1) return;
    ChooseNone();
    Choose(item);
  }
  // Has to wait until the loop is done, because from and to are references and one of them is
  // current itself. It is also needed when Choose takes an item out, which leaves current alone.
  current = item;
  MarkStale();
  Changed();
}

bool List::TakeText(std::string_view typed) {
  if (typed != " " || !TakesSeveral() || !current) return ItemControl::TakeText(typed);
  // Space does to the current item what a click with Control does; MoveTo wants the row, hence the
  // - 1.
  MoveTo(current - 1, ui::kControl);
  return true;
}

void AddLists(Kinds& kinds) {
  kinds.push_back({kListBox, "LIST_BOX", 0x0010, nullptr,
                   [](Controls& owner, const ControlKind& kind,
                      const ListRequest& request) -> std::unique_ptr<Control> {
                     return std::make_unique<List>(owner, kind, request);
                   }});
}

}  // namespace vlt::gui
