#include <algorithm>

#include "base/text.h"
#include "gui/kinds/kinds.h"
#include "gui/kinds/list.h"
#include "host/terminal/forms.h"

namespace vlt::gui {

List::List(Controls& owner, const ControlKind& k, const ListRequest& request)
    : ListControl(owner, k, request), table(request.table), drops_(k.number == kDropBox) {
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

const std::string& List::TextOf(int item) const {
  CheckItem(item);
  return at(item).text;
}

void List::SetItemText(int item, std::string_view text) {
  CheckItem(item);
  at(item).text = text;
  ShowItems();
}

std::string List::CodeOf(int item) const {
  if (table.empty()) return at(item).text;
  const auto width = static_cast<size_t>(std::max(tableWidth, 1));
  const size_t from = static_cast<size_t>(item - 1) * width;
  return from + width <= table.size() ? table.substr(from, width) : "";
}

int List::FindCode(std::string_view code) const {
  for (int item = 1; item <= count(); ++item)
    if (table.empty() ? EqualIgnoringCase(at(item).text, code) : CodeOf(item) == code) return item;
  Fail(Error::NoRecord);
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
  ShowItems();
}

void List::Choose(int item, bool on) {
  CheckItem(item);
  if (on && !TakesSeveral()) ChooseNone();
  at(item).isSelected = on;
  if (on) current = item;
  ShowItems();
}

void List::Read(ListRequest& request) {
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
    request.found += loadSeparator;
  }
}

void List::Write(const ListRequest& request) {
  if (request.value) {
    const int item = ToInt32(*request.value);
    if (item == 0) return ChooseNone();
    if (item < 0 && !TakesSeveral()) Fail(Error::NoRecord);
    return Choose(std::abs(item), item > 0);
  }
  std::string_view text = *request.text;
  if (!TakesSeveral()) return Choose(FindCode(Trimmed(text)));
  std::vector<int> wanted;
  while (!text.empty()) {
    const size_t end = std::min(text.find(loadSeparator), text.size());
    wanted.push_back(FindCode(text.substr(0, end)));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  ChooseNone();
  for (int item : wanted) Choose(item);
}

// Without a place the whole list is new. Its last character stands behind each item.
void List::Load(const ListRequest& request) {
  constexpr size_t kLongestItem = 8192;
  if (!request.item) {
    items_.clear();
    current = 0;
    if (request.texts) {
      for (const std::string& text : *request.texts) items_.push_back({text});
    } else if (std::string_view text = *request.text; !text.empty()) {
      loadSeparator = text.back();
      while (!text.empty()) {
        const size_t end = text.find(loadSeparator);
        items_.push_back({std::string(text.substr(0, end))});
        text.remove_prefix(end + 1);
      }
    }
    return ShowItems();
  }
  const int item = *request.item;
  if (request.deletes) {
    CheckItem(item);
    items_.erase(items_.begin() + (item - 1));
    if (current > item || current > count()) --current;
  } else {
    if (request.text->size() > kLongestItem) Fail(Error::Length);
    if (item < 1 || item > count() + 1) Fail(Error::NoRecord);
    items_.insert(items_.begin() + (item - 1), {*request.text});
    if (current >= item) ++current;
  }
  ShowItems();
}

// --- For people ---

ui::ControlView* List::view() {
  if (drops_) return field_.get();
  return rows_.get();
}

bool List::Owns(ui::Id id) {
  return (rows_ && rows_->id() == id) || (field_ && field_->id() == id);
}

void List::NewView(ui::ControlMaker& maker, Box place) {
  if (drops_) {
    const int line = static_cast<int>(owner_.terminal().forms()->cell().height);
    place.height = std::max(line, 1);
    field_ = maker.NewField(place);
    field_->SetLook({.readOnly = true, .arrow = true});
  } else {
    rows_ = maker.NewRows(place);
  }
  ShowItems();
}

void List::ShowItems() {
  if (field_) {
    const int chosen = Chosen();
    field_->SetText({chosen ? Text(chosen - 1, 0) : ""});
  }
  if (!rows_) return;
  const double cell = owner_.terminal().forms()->cell().width;
  std::vector<ui::Column> columns;
  for (const Column& column : columns_)
    columns.push_back({column.heading, static_cast<int>(column.width * cell / 100), column.align,
                       SortMark(static_cast<int>(columns.size()) + 1)});
  rows_->SetColumns(std::move(columns), hasHeadings_);
  rows_->SetRows(this);
  rows_->SetCurrent(current - 1);
}

std::string List::Text(int row, int column) const {
  std::string_view text = items_[static_cast<size_t>(row)].text;
  if (columns_.empty()) return std::string(text);
  int field = columns_[static_cast<size_t>(column)].field;
  if (field < 0) return "";
  for (; field > 0; --field) {
    const size_t end = text.find(separator);
    if (end == text.npos) return "";
    text.remove_prefix(end + 1);
  }
  return std::string(text.substr(0, text.find(separator)));
}

void List::Drop(bool open) {
  if (open == (rows_ != nullptr)) return;
  if (!open) {
    rows_.reset();
    if (isChanged_) Report(kClicked);
    return;
  }
  Box place = PlaceInPoints();
  const Size cell = owner_.terminal().forms()->cell();
  const int line = std::max(1, static_cast<int>(cell.height));
  place.y += line;
  place.height = std::max(place.height - line, line);
  rows_ = owner_.terminal().forms()->MakerIn(*window)->NewDroppedRows(place);
  rows_->SetFont({.height = static_cast<double>(cell.height)});
  ShowItems();
}

void List::MoveTo(int item, int modifiers) {
  if (count() == 0) return;
  item = std::clamp(item, 1, count());
  if (TakesSeveral() && modifiers & ui::kControl) {
    Choose(item, !at(item).isSelected);
  } else if (TakesSeveral() && modifiers & ui::kShift && current) {
    const auto [from, to] = std::minmax(current, item);
    for (int i = from; i <= to; ++i) at(i).isSelected = true;
  } else {
    if (IsChosen(item) && ChosenCount() == 1) return;
    ChooseNone();
    Choose(item);
  }
  current = item;
  ShowItems();
  if (drops_ && rows_) {
    isChanged_ = true;  // told when it closes
  } else {
    Changed(kClicked);
  }
}

bool List::TakeLetter(std::string_view typed) {
  if (typed == " " && TakesSeveral() && current) {
    MoveTo(current, ui::kControl);
    return true;
  }
  for (int i = 0; i < count(); ++i) {
    const int item = (current + i) % count() + 1;
    if (!BeginsIgnoringCase(at(item).text, typed)) continue;
    MoveTo(item, 0);
    break;
  }
  return true;
}

bool List::TakeKey(const ui::Event& event) {
  const int page = rows_ ? std::max(1, rows_->VisibleCount() - 1) : 1;
  switch (event.code) {
    case ui::kKeyUp:
    case ui::kKeyDown:
      if (drops_ && event.modifiers & ui::kAlt) {
        Drop(!rows_);
      } else {
        MoveTo(current + (event.code == ui::kKeyDown ? 1 : -1), event.modifiers);
      }
      return true;
    case ui::kKeyPageUp:
    case ui::kKeyPageDown:
      MoveTo(current + (event.code == ui::kKeyPageDown ? page : -page), event.modifiers);
      return true;
    case ui::kKeyHome:
    case ui::kKeyEnd:
      MoveTo(event.code == ui::kKeyHome ? 1 : count(), event.modifiers);
      return true;
    case ui::kKeyEscape:
      if (!drops_ || !rows_) return false;
      Drop(false);
      return true;
    case ui::kKeyEnter:
      if (drops_ && rows_) {
        Drop(false);
      } else {
        Report(kEntered);
      }
      return true;
    default:
      return false;
  }
}

bool List::Take(const ui::Event& event) {
  switch (event.kind) {
    case ui::Event::kPicked:
      if (!drops_) owner_.SetFocus(this, true);
      if (event.code < 0) return true;
      MoveTo(event.code + 1, event.modifiers);
      if (drops_) {
        Drop(false);
      } else if (event.twice) {
        Report(kDoubleClicked);
      }
      return true;
    case ui::Event::kArrow:
      Drop(!rows_);
      return true;
    case ui::Event::kClosed:
      Drop(false);
      return true;
    case ui::Event::kKey:
      return TakeKey(event);
    case ui::Event::kText:
      return TakeLetter(event.text);
    default:
      return true;
  }
}

void List::FocusLost() {
  if (drops_) Drop(false);
  ListControl::FocusLost();
}

void AddLists(Kinds& kinds) {
  auto make = [](Controls& owner, const ControlKind& kind,
                 const ListRequest& request) -> std::unique_ptr<Control> {
    return std::make_unique<List>(owner, kind, request);
  };
  kinds.push_back({kListBox, "LIST_BOX", 0x0010, nullptr, make});
  kinds.push_back({kDropBox, "DROP_BOX", 0x0020, nullptr, make});
}

}  // namespace vlt::gui
