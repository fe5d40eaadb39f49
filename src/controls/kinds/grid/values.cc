// Reading and writing cell values. Codes are converted to choices when written, and back to codes when read.
// Numbers and texts with a mask are stored as the user would edit them.
#include "controls/kinds/grid/values.h"

#include <algorithm>

#include "base/input_mask.h"
#include "base/number_field.h"
#include "base/number_text.h"
#include "base/text.h"
#include "controls/kinds/grid/grid.h"

namespace vlt::gui {

// An empty value passes both kinds of mask, so a cell can always be cleared. A text mask first
// fits the value into its pattern with Fill, and Typed then leaves what the user entered. A number
// mask reads the value as a number and writes it again in the form for editing.
std::optional<std::string> ThroughMask(const Arithmetic& a, std::string_view mask,
                                       std::string_view value) {
  if (value.empty()) return "";
  if (!IsNumberMask(mask)) {
    const InputMask input(mask);
    const std::optional<std::string> contents = input.Fill(value);
    if (!contents) return std::nullopt;
    return input.Typed(*contents);
  }
  Number x;
  if (!ReadNumberField(a, value, x)) return std::nullopt;
  return NumberToEdit(a, mask, x);
}

// Goes the other way than ThroughMask and can't fail. A stored value that doesn't fit its mask is
// returned unchanged, so a text that Store kept in spite of the mask stays visible.
std::string ShownByMask(const Arithmetic& a, std::string_view mask, const std::string& value) {
  if (value.empty()) return value;
  if (!IsNumberMask(mask)) {
    const InputMask input(mask);
    const std::optional<std::string> contents = input.FieldOf(value);
    return contents ? input.Shown(*contents) : value;
  }
  Number x;
  std::string shown;
  if (!ReadNumberField(a, value, x) || !FormatNumberMask(a, x, mask, shown)) return value;
  return std::string(TrimLeft(TrimRight(shown)));
}

// --- Single values ---

bool Grid::ImpliesDecimals(CellPosition at) const {
  return sheet_.Get(&CellStyle::impliesDecimals, at, impliesDecimals);
}

// Turns a code into what the cell stores. A check cell stores the index of the code, so index 1
// becomes "1". Any other cell stores the part of its text that has the same index. An unknown
// code, or a code without a choice, raises NoRecord, while an empty value and a cell without codes
// pass unchanged.
std::string Grid::Translated(CellPosition at, std::string_view value) const {
  const auto* codes = sheet_.Get(&CellStyle::codes, at);
  if (!codes || value.empty()) return std::string(value);
  const int index = (*codes)->Find(value);
  if (index < 0) Fail(Error::NoRecord);
  if (sheet_.TypeOf(at).kind == CellType::kCheck) return std::to_string(index);
  const std::string* choices = sheet_.Get(&CellStyle::text, at);
  const auto choice = choices ? PartAt(*choices, index) : std::nullopt;
  if (!choice) Fail(Error::NoRecord);
  return std::string(*choice);
}

// Reverses Translated. In a check cell the first character is the index, so "1" gives '1' - '0' =
// 1. Otherwise the value is looked up among the choices. If there is no code for the index, the
// result is empty and no error is raised.
std::string Grid::CodeOf(CellPosition at, const std::string& value) const {
  const auto* codes = sheet_.Get(&CellStyle::codes, at);
  if (!codes || value.empty()) return value;
  const std::string* choices = sheet_.Get(&CellStyle::text, at);
  const bool isCheck = sheet_.TypeOf(at).kind == CellType::kCheck;
  const int index = isCheck ? value[0] - '0' : choices ? FindPart(*choices, value) : -1;
  return std::string((*codes)->At(index).value_or(""));
}

// Codes are translated before the mask is applied, because the mask describes the stored text and
// not the code. Headings have no mask here. A value that doesn't fit the mask is stored as it is.
// Callers must call WillBeWritten themselves before the first Store.
void Grid::Store(CellPosition at, std::string_view value) {
  std::string shown = Translated(at, value);
  const std::string* mask =
      at.column >= 0 && at.row >= 0 ? sheet_.Get(&CellStyle::mask, at) : nullptr;
  if (mask) {
    auto fitted = ThroughMask(*owner_.arithmetic, *mask, shown);
    if (fitted) shown = std::move(*fitted);
  }
  sheet_.SetValue(at, std::move(shown));
}

// A position that the sheet doesn't have reads as an empty string.
std::string Grid::Read(CellPosition at) const {
  return sheet_.Has(at) ? CodeOf(at, sheet_.ValueOf(at)) : "";
}

void Grid::Write(const GridCells& cells, std::string_view value) {
  if (HasOption('T')) value = TrimRight(value);
  const Block block = Resolve(cells);
  // This has to come before the first Store: a tracked cell can only record its row while the old
  // values are still there.
  WillBeWritten(block);
  for (int column = block.first.column; column <= block.last.column; ++column)
    for (int row = block.first.row; row <= block.last.row; ++row) Store({column, row}, value);
  MarkStale();
}

// Returns null for headings, for text masks and for cells with codes. In a cell with codes a
// number is a code to look up, so it must go through Store and not straight into the sheet.
const std::string* Grid::NumberMaskAt(CellPosition at) const {
  const std::string* mask = sheet_.IsBody(at) ? sheet_.Get(&CellStyle::mask, at) : nullptr;
  return mask && IsNumberMask(*mask) && !sheet_.Get(&CellStyle::codes, at) ? mask : nullptr;
}

void Grid::Write(const GridCells& cells, Number value) {
  const Block block = Resolve(cells);
  const Arithmetic& arithmetic = *owner_.arithmetic;
  WillBeWritten(block);
  for (int column = block.first.column; column <= block.last.column; ++column) {
    for (int row = block.first.row; row <= block.last.row; ++row) {
      const CellPosition at{column, row};
      // With a number mask, the number is written directly in the form for editing. Any other cell
      // gets it as plain text through Store, which applies codes and text masks.
      if (const std::string* mask = NumberMaskAt(at))
        sheet_.SetValue(at, NumberToEdit(arithmetic, *mask, value));
      else
        Store(at, NumberToText(arithmetic, {}, value));
    }
  }
  MarkStale();
}

// Returning nothing means that the cell has no number mask. An empty cell, or a text without
// digits, raises no error even if it can't be read as a number.
std::optional<Number> Grid::ReadNumber(CellPosition at) const {
  if (!NumberMaskAt(at)) return std::nullopt;
  const std::string& value = sheet_.ValueOf(at);
  Number x;
  const bool isNumber = ReadNumberField(*owner_.arithmetic, value, x);
  // A program may have stored a text such as "free". An amount such as "1.234,56" must not be missing from a
  // total, so it raises an error.
  if (!isNumber && value.find_first_of("0123456789") != value.npos) Fail(Error::ValueKind);
  return x;
}

// --- Rows as strings ---

std::vector<int> Grid::LoadColumns() const {
  // Gives one zero-based column for each name in loadNames, in the same order, and -1 for an
  // unknown name. Without names the result is empty, and the callers then use the columns in their
  // natural order. Positions must not shift, because Load uses the place of an item as an index
  // into this list.
  std::vector<int> columns;
  for (const std::string& name : loadNames) {
    int column = -1;
    for (int i = 0; column < 0 && i < sheet_.columnCount(); ++i)
      if (EqualIgnoringCase(ColumnName(i + 1), name)) column = i;
    columns.push_back(column);
  }
  return columns;
}

void Grid::GrowTo(int rows) {
  if (rows > Sheet::kMostRows) Fail(Error::Component);
  sheet_.SetRowCount(rows);
}

// Calls `take(at, item)` for each item of a text that is loaded from the cell `first` on.
template <class Take>
static void ForEachItem(std::string_view text, char separator, char recordSeparator,
                        CellPosition first, Take take) {
  const char ends[] = {separator, recordSeparator};
  // Example with ';' between items and '|' between records, starting at column 0, row 2: "a;b|c"
  // gives a at (0, 2), b at (1, 2) and c at (0, 3). A new record returns to the first column, not
  // to column 0.
  for (CellPosition at = first; !text.empty();) {
    const size_t size = std::min(text.find_first_of({ends, 2}), text.size());
    take(at, text.substr(0, size));
    // If both separators are the same character, it counts as the end of an item, and everything
    // stays in one row.
    const bool endsRecord = size < text.size() && text[size] != separator;
    at = endsRecord ? CellPosition{first.column, at.row + 1} : CellPosition{at.column + 1, at.row};
    // The loop ends when nothing is left, so a separator at the very end doesn't produce another
    // empty item.
    text.remove_prefix(std::min(size + 1, text.size()));
  }
}

// Returns true if LOAD doesn't write the cell in which the user is working. The record of that cell stays in its row.
bool Grid::LoadsBeside(CellPosition first, std::string_view text) const {
  // Rows only grow while the text is read, so the last row is the lowest one, but the widest
  // record may be any of them. The block is a rectangle: cells to the right of a short record
  // count as written too. Column names aren't considered, which is why Load asks only if there are
  // none.
  Block written{first, first};
  ForEachItem(text, separator, recordSeparator, first, [&](CellPosition at, std::string_view) {
    written.last = {std::max(written.last.column, at.column), at.row};
  });
  return !written.Holds(edited_.at()) && !written.Holds(clicked_.at());
}

// Positive positions count from 1, and -1 means the headings. Row 0 appends after the last row,
// except that column 0 with row 0 replaces all rows. Example: in a sheet of 5 rows, row 3 starts
// at index 2, and column 1 with row 0 starts at index 5.
void Grid::Load(int column, int row, std::string_view text) {
  if (column < -1 || column > Sheet::kMostColumns || row < -1 || row > Sheet::kMostRows)
    Fail(Error::Component);
  const std::vector<int> named = LoadColumns();
  // The last character of the text becomes the record separator unless it is the item separator.
  // It stays set for later loads, and must be known before LoadsBeside and ForEachItem split the
  // text.
  if (!text.empty() && text.back() != separator) recordSeparator = text.back();
  const bool replacesAll = column == 0 && row == 0;
  const int firstRow = row > 0 ? row - 1 : row < 0 ? -1 : replacesAll ? 0 : sheet_.rowCount();
  const CellPosition first{column > 0 ? column - 1 : column, firstRow};
  // Must run before the rows are deleted below, while the old values can still be recorded.
  if (replacesAll || !named.empty() || !LoadsBeside(first, text)) WillBeWritten(Sheet::kAll);
  if (replacesAll) {
    sheet_.SetRowCount(0);
    KeepCurrent();
  }
  isSorted_.reset();
  if (text.empty()) return;
  ForEachItem(text, separator, recordSeparator, first, [&](CellPosition at, std::string_view item) {
    if (!named.empty() && at.column >= 0) {
      // With names, the position of an item selects a name, and the name selects the column. If
      // the names stand for columns 2 and 0, the second item goes to column 0. Items beyond the
      // last name are skipped.
      const auto index = static_cast<size_t>(at.column);
      at.column = index < named.size() ? named[index] : -1;
    }
    if (at.column >= sheet_.columnCount()) SetSize(at.column + 1, -1);
    // Also runs for skipped items, so a record keeps its row even if none of its names is known.
    if (at.row >= sheet_.rowCount()) GrowTo(at.row + 1);
    if (named.empty() || at.column >= 0) Store(at, item);
  });
  KeepCurrent();
}

void Grid::LoadRow(int row, std::string_view text) {
  const Block rows = Resolve({0, row});
  isSorted_.reset();
  std::vector<int> columns = LoadColumns();
  // Load skips unknown names, but here one of them fails the whole call before any value is
  // written.
  if (std::find(columns.begin(), columns.end(), -1) != columns.end()) Fail(Error::FieldList);
  for (int i = 0; loadNames.empty() && i < sheet_.columnCount(); ++i) columns.push_back(i);
  WillBeWritten(rows);
  for (int column : columns) {
    // If the text has fewer values than there are columns, the remaining columns keep their
    // values.
    if (text.empty()) break;
    const std::string_view value = TakePart(text, {&separator, 1});
    for (int i = rows.first.row; i <= rows.last.row; ++i) Store({column, i}, value);
  }
  MarkStale();
}

std::string Grid::RowText(int row) const {
  const int at = One({-1, row}).row;
  std::vector<int> columns = LoadColumns();
  for (int i = 0; loadNames.empty() && i < sheet_.columnCount(); ++i) columns.push_back(i);
  std::string text;
  for (int column : columns) {
    // An unknown name still gives an empty item, so the items stay in step with loadNames. Each
    // item ends with the separator, including the last.
    if (column >= 0) text += Read({column, at});
    text += separator;
  }
  return text;
}

// --- Columns as a string: "[Article](DropBox:ART)20L [Qty]8R" ---

namespace {

struct ColumnFormat {
  std::string heading, type, name, align;
  std::optional<int> width;  // in thousandths of a character
};

std::string TakeInside(std::string_view& text, char end) {
  text.remove_prefix(1);
  return std::string(TakePart(text, {&end, 1}));
}

// Reads one column and the character that ends it. Example: "(DropBox:ART)20L " gives the type
// DropBox, the name ART, the width 20000 and the alignment L. A separator inside brackets doesn't
// end the column, because TakeInside has already removed it.
ColumnFormat TakeColumn(std::string_view& text) {
  ColumnFormat column;
  int unit = 1000;
  while (!text.empty()) {
    const char c = text[0];
    if (c == '[') {
      column.heading = TakeInside(text, ']');
      continue;
    }
    if (c == '(') {
      column.type = TakeInside(text, ')');
      // Without a colon, find returns npos. The minimum turns that into the full length, so the
      // resize below leaves the type as it is.
      const size_t colon = std::min(column.type.find(':'), column.type.size());
      if (colon < column.type.size()) column.name = column.type.substr(colon + 1);
      column.type.resize(colon);
      continue;
    }
    text.remove_prefix(1);
    if (std::string_view(" ,:;").find(c) != std::string_view::npos) break;
    if (c == '.') {
      unit = 100;
    } else if (c >= '0' && c <= '9' && unit == 1000) {
      // "20" gives 2000 and then 2000 * 10 + 0 = 20000. The limit keeps the next multiplication by
      // ten within an int, however many digits follow.
      column.width = std::min(column.width.value_or(0) * 10 + (c - '0') * unit, 8'192'000);
    } else if (c >= '0' && c <= '9') {
      // "8.25" gives 8000 + 200 + 50 = 8250. After three decimals the unit is 0, and further
      // digits add nothing.
      column.width = column.width.value_or(0) + (c - '0') * unit;
      unit /= 10;
    } else {
      column.align += c;
    }
  }
  return column;
}

}  // namespace

void Grid::SetFormat(std::string_view format) {
  for (int column = 1;; ++column) {
    format = TrimLeft(format);
    if (format.empty()) break;
    const ColumnFormat wish = TakeColumn(format);
    if (column > sheet_.columnCount()) SetSize(column, -1);
    // GridCells counts columns from 1 and sheet_ from 0, so both forms of the same column appear
    // here.
    const GridCells whole{column, 0}, heading{column, -1};
    sheet_.SetValue({column - 1, -1}, wish.heading);
    if (!wish.align.empty()) {
      const uint8_t align = ParseAlign(wish.align);
      Set<uint8_t>(heading, &CellStyle::align, align);
      Set<uint8_t>(whole, &CellStyle::align, align);
    }
    if (const CellType* type = FindCellType(wish.type))
      Set<const CellType*>(whole, &CellStyle::type, type);
    // The name is kept as the text of the heading cell, where Format finds it again.
    if (!wish.name.empty()) Set<std::string>(heading, &CellStyle::text, wish.name);
    if (wish.width) sheet_.SetWidth(column - 1, *wish.width * cell_.width / 1000);
  }
  MarkStale();
}

std::string Grid::Format() const {
  std::string format;
  for (int column = 0; column < sheet_.columnCount(); ++column) {
    if (column) format += ' ';
    const std::string& heading = sheet_.ValueOf({column, -1});
    if (!heading.empty()) format += "[" + heading + "]";
    const CellStyle& standard = const_cast<Sheet&>(sheet_).Standard(column);
    const std::string* name = sheet_.Get(&CellStyle::text, {column, -1});
    format += std::string("(") + standard.type.value_or(&kCellTypes[0])->name;
    if (name && !name->empty()) format += ":" + *name;
    format += ")" + AlignText(standard.align);
    // Width in hundredths of a character, rounded down. With 126 points and a character width of 8
    // this is 1575, written as "15.75". Padding the remainder to two digits keeps 1505 from
    // becoming "15.5".
    const int width = sheet_.WidthOf(column) * 100 / std::max(cell_.width, 1);
    format += std::to_string(width / 100);
    if (width % 100) format += "." + ZeroPadded(width % 100, 2);
  }
  return format;
}

}  // namespace vlt::gui
