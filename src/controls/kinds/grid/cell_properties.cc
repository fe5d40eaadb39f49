// Properties of grid cells: values, appearance and types, whole rows, and selected, dragged or clicked cells.
#include <algorithm>

#include "base/text.h"
#include "builtins/program/programs.h"
#include "controls/kinds/grid/properties.h"
#include "core/source.h"
#include "drawing/palette.h"
#include "drawing/pictures.h"
#include "terminal/screen.h"

namespace vlt::gui {

// Writes a column as the program asks for it, by number or by name. A minus sign stays in front of
// the name: -3 with the name "Price" becomes "-Price". A column without a name is given by its
// number even if text was asked for.
void GiveColumn(PropertyCall& c, int column) {
  if (!c.isText) return c.Give(Number(column));
  if (column == 0) return c.Give("");
  const std::string name = GridOf(c).ColumnName(std::abs(column));
  if (name.empty()) return c.Give(Number(column));
  c.Give((column < 0 ? "-" : "") + name);
}

int TakeColumn(PropertyCall& c) {
  if (!c.isText) return c.Integer();
  // Column 0 reads as an empty text, but an empty text isn't taken for column 0 when written.
  if (c.text.empty()) Fail(Error::NoMember);
  const bool isNegative = c.text[0] == '-';
  // The flag serves as the count of characters to skip: 1 for a leading minus, otherwise 0. The
  // sign is put back on the number that is found.
  const int column = GridOf(c).FindColumn(std::string_view(c.text).substr(isNegative));
  return isNegative ? -column : column;
}

void ValueOfColumn(PropertyCall& c, int& column) {
  if (!c.writes) return GiveColumn(c, column);
  // INT32_MIN is raised by one, because GiveColumn() takes the absolute value, and that of
  // INT32_MIN doesn't fit into an int.
  column = std::max(TakeColumn(c), -INT32_MAX);
}

namespace {

// In bytes. It holds for values written as text, and for style texts unless the template is given
// another limit.
constexpr size_t kLongestText = 8192;

// --- Appearance ---

template <std::optional<std::string> CellStyle::*kText, size_t kLongest = kLongestText>
void TextOf(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) {
    // The template argument chooses the field of the style, so one function serves several
    // properties. Null means that nothing is set, which reads as an empty text.
    const std::string* text = grid.Get(grid.cell, kText);
    return c.Give(text ? std::string_view(*text) : "");
  }
  if (c.text.size() > kLongest) Fail(Error::Length);
  grid.Set<std::string>(grid.cell, kText, c.text);
}

template <std::optional<bool> CellStyle::*kFlag>
void FlagOf(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) {
    const bool* flag = grid.Get(grid.cell, kFlag);
    // A flag that isn't set and one set to false both read as 0. Writing 0 stores false; it
    // doesn't remove the setting.
    return c.Give(Number(flag && *flag));
  }
  grid.Set<bool>(grid.cell, kFlag, c.Integer() != 0);
}

template <std::optional<Rgb> CellStyle::*kColour, bool kDark>
void ColourOf(PropertyCall& c) {
  Grid& grid = GridOf(c);
  // Column 0 with row 0 means the whole grid. It can be given a colour, but reads as an empty text
  // whatever has been set.
  const bool isAll = grid.cell.column == 0 && grid.cell.row == 0;
  if (c.writes) {
    return grid.Set<Rgb>(grid.cell, kColour,
                         c.controls.terminal().screen().palette.Parse(c.text, kDark));
  }
  if (isAll) return c.Give("");
  const Rgb* colour = grid.Get(grid.cell, kColour);
  c.Give(ColourText(colour ? std::optional(*colour) : std::nullopt));
}

template <std::optional<uint8_t> CellStyle::*kSide>
void BorderOf(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) {
    const uint8_t* width = grid.Get(grid.cell, kSide);
    return c.Give(Number(width ? *width : 0));
  }
  // Widths out of range are accepted and brought to the nearest end: 7 becomes 3, and -1 becomes
  // 0. This also makes sure that the value fits into a byte.
  grid.Set<uint8_t>(grid.cell, kSide, static_cast<uint8_t>(std::clamp(c.Integer(), 0, 3)));
}

void Align(PropertyCall& c) {
  // The order matters, because a program's number is the place in this list, counted from 1: 1 is
  // "TR", 5 is "C" and 9 is "BL".
  constexpr std::string_view kTexts[] = {"TR", "TC", "TL", "R", "C", "L", "BR", "BC", "BL"};
  Grid& grid = GridOf(c);
  if (!c.writes) {
    const uint8_t* align = grid.Get(grid.cell, &CellStyle::align);
    const std::string text = AlignText(align ? std::optional(*align) : std::nullopt);
    if (c.isText) return c.Give(text);
    // A text that isn't in the list gives 9 + 1 = 10, which is not accepted when written.
    return c.Give(Number(
        static_cast<int>(std::find(std::begin(kTexts), std::end(kTexts), text) - kTexts) + 1));
  }
  // A number is turned into its text first, so that both ways of writing end in ParseAlign().
  if (!c.isText) {
    const int wish = c.Integer();
    if (wish < 1 || wish > 9) Fail(Error::Range);
    c.text = kTexts[wish - 1];
  }
  grid.Set<uint8_t>(grid.cell, &CellStyle::align, ParseAlign(c.text));
}

void CellTypeName(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) {
    const CellType* const* type = grid.Get(grid.cell, &CellStyle::type);
    // A cell without a type reads as the first entry of kCellTypes, so that entry has to remain
    // the default one.
    return c.Give(std::string_view((type ? *type : &kCellTypes[0])->name));
  }
  const CellType* type = FindCellType(c.text);
  if (!type) Fail(Error::Component);
  // Only the pointer is stored, so the type that was found must live at least as long as the
  // styles of the grid.
  grid.Set<const CellType*>(grid.cell, &CellStyle::type, type);
}

void CellTypeList(PropertyCall& c) {
  std::string names;
  // Each name is followed by a comma, the last one too.
  for (const CellType& type : kCellTypes) names.append(type.name).append(",");
  c.Give(names);
}

void CellFormat(PropertyCall& c) {
  constexpr size_t kLongestMask = 128;
  Grid& grid = GridOf(c);
  if (!c.writes) {
    const std::string* mask = grid.Get(grid.cell, &CellStyle::mask);
    std::string text = mask ? *mask : "";
    // Changes only the copy that is returned. The stored mask keeps its small letters, and number
    // masks are returned as they are.
    if (!IsNumberMask(text)) std::replace(text.begin(), text.end(), 'c', 'C');
    return c.Give(text);
  }
  if (c.text.size() > kLongestMask) Fail(Error::Mask);
  // An empty text removes the mask instead of storing an empty one. Length() only asks whether
  // there is a mask, and would otherwise go on returning 0.
  grid.Set<std::string>(grid.cell, &CellStyle::mask,
                        c.text.empty() ? std::nullopt : std::optional(c.text));
}

// If the cell has a mask, the limit has no effect.
void Length(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) {
    const int* limit = grid.Get(grid.cell, &CellStyle::limit);
    // A limit hidden by a mask stays stored, and is returned again once the mask has gone.
    return c.Give(Number(limit && !grid.Get(grid.cell, &CellStyle::mask) ? *limit : 0));
  }
  const int limit = c.Integer();
  if (limit < 0) Fail(Error::Range);
  grid.Set<int>(grid.cell, &CellStyle::limit, limit);
}

void EmptyText(PropertyCall& c) {
  const GridCells& cell = GridOf(c).cell;
  // There is no single text to return for the whole grid. Writing for it is allowed, and goes the
  // same way as for a cell.
  if (!c.writes && cell.column == 0 && cell.row == 0) return c.Give("");
  TextOf<&CellStyle::emptyText>(c);
}

// --- Codes ---

std::shared_ptr<const CodeTable> CodesOf(Grid& grid) {
  const auto* codes = grid.Get(grid.cell, &CellStyle::codes);
  // Returns its own share of the table, so that the old one stays alive while a caller puts
  // another in its place.
  return codes ? *codes : nullptr;
}

void CellTable(PropertyCall& c) {
  Grid& grid = GridOf(c);
  const std::shared_ptr<const CodeTable> codes = CodesOf(grid);
  if (!c.writes) return c.Give(codes ? std::string_view(codes->text) : "");
  // Text and width are in one table, which is const once stored. A new text therefore makes a new
  // table that takes over the width. An empty text removes the table, and the width with it.
  std::optional<std::shared_ptr<const CodeTable>> next;
  if (!c.text.empty())
    next = std::make_shared<CodeTable>(CodeTable{c.text, codes ? codes->width : 0});
  grid.Set(grid.cell, &CellStyle::codes, next);
}

void CellTableWidth(PropertyCall& c) {
  Grid& grid = GridOf(c);
  const std::shared_ptr<const CodeTable> codes = CodesOf(grid);
  if (!c.writes) return c.Give(Number(codes ? codes->width : 1));
  const int width = c.Integer();
  if (width < 0) Fail(Error::Range);
  // The width may be set before the text: this makes a table with an empty text, and CellTable()
  // later takes the width from it.
  std::shared_ptr<const CodeTable> next =
      std::make_shared<CodeTable>(CodeTable{codes ? codes->text : "", width});
  grid.Set(grid.cell, &CellStyle::codes, std::optional(next));
}

// --- Pictures and fonts ---

void Bitmap(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) {
    const auto* shown = grid.Get(grid.cell, &CellStyle::picture);
    return c.Give(shown ? std::string_view((*shown)->name) : "");
  }
  std::optional<std::shared_ptr<const CellPicture>> next;
  if (!c.text.empty()) {
    // The name is stored along with the picture, because reading returns it as the program wrote
    // it.
    next = std::make_shared<CellPicture>(CellPicture{c.text, c.controls.NeedPicture(c.text)});
  }
  grid.Set(grid.cell, &CellStyle::picture, next);
}

void Font(PropertyCall& c) {
  Grid& grid = GridOf(c);
  const GridCells& cell = grid.cell;
  if (!c.writes) {
    // The font of the whole grid is kept in grid.font and not in a style. It also stands in for
    // cells that have no font of their own.
    const std::string* own = cell.column || cell.row ? grid.Get(cell, &CellStyle::font) : nullptr;
    const std::string& font = own ? *own : grid.font;
    return c.Give(font.empty() ? "DEFAULT" : std::string_view(font));
  }
  if (EqualIgnoringCase(c.text, "DEFAULT")) c.text.clear();  // the value that reading returns
  // Tested before anything is stored, so a font text that can't be read leaves the old font.
  if (!c.text.empty() && !ParseFontText(c.text)) Fail(Error::Component);
  if (cell.column == 0 && cell.row == 0) {
    grid.font = c.text;
    // A font set in a style wins over grid.font. Those set for these general addresses are
    // removed, or they would hide the new font of the grid.
    for (const GridCells& all : {cell, GridCells{0, -1}, GridCells{-1, 0}, GridCells{-1, -1}})
      grid.Set<std::string>(all, &CellStyle::font, std::nullopt);
    return;
  }
  grid.Set<std::string>(cell, &CellStyle::font, c.text);
  if (grid.IsColumns(cell)) grid.Set<std::string>({cell.column, -1}, &CellStyle::font, c.text);
}

// --- Values ---

void ValueAt(PropertyCall& c, const GridCells& cell) {
  Grid& grid = GridOf(c);
  if (!c.writes) {
    const CellPosition at = grid.One(cell);
    // A caller that wants a number gets one only if the cell can be read as a number. Otherwise it
    // gets the text of the cell, so it must be ready for both.
    const std::optional<Number> number = c.isText ? std::nullopt : grid.ReadNumber(at);
    c.isTyped = true;
    return number ? c.Give(*number) : c.Give(grid.Read(at));
  }
  // A number goes to the grid as a number, not by way of a text, so the limit on length concerns
  // texts only.
  if (!c.isText) return grid.Write(cell, c.number);
  if (c.text.size() > kLongestText) Fail(Error::Length);
  grid.Write(cell, c.text);
}

GridCells SelectedCell(PropertyCall& c) {
  const CellPosition at = GridOf(c).SelectedAt(GridOf(c).selectIndex);
  // A negative column means that no selected cell has this index.
  if (at.column < 0) Fail(Error::NoMember);
  // Positions count from 0 and cell addresses from 1, where 0 has a meaning of its own. Position
  // 0, 2 becomes cell 1, 3.
  return {at.column + 1, at.row + 1};
}

void SelectText(PropertyCall& c) {
  Grid& grid = GridOf(c);
  // TextOf() works on grid.cell, so the selected cell is put there for the call. SelectedCell() is
  // evaluated before the exchange; if it fails, grid.cell hasn't been touched.
  const GridCells before = std::exchange(grid.cell, SelectedCell(c));
  TextOf<&CellStyle::text>(c);
  grid.cell = before;
}

void SelectCount(PropertyCall& c) {
  if (!c.writes) return c.Give(Number(GridOf(c).SelectedCount()));
  // The count can't be chosen. Writing 0 removes the selection, and any other number is refused.
  if (c.Integer() != 0) Fail(Error::Range);
  GridOf(c).SelectNone();
}

void Eom(PropertyCall& c) {
  char code = GridOf(c).NextEvent(false).code;
  c.Value(code, true);
}

// --- Rows ---

void RowData(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) return c.Give(grid.RowText(grid.cell.row));
  grid.LoadRow(grid.cell.row, c.text);
}

std::vector<std::string> ColumnNames(const Grid& grid, bool withNumbers) {
  std::vector<std::string> names = grid.loadNames;
  // Names set by the program take precedence: the columns are gone through only if there are none.
  for (int column = 1; grid.loadNames.empty() && column <= grid.sheet().columnCount(); ++column) {
    names.push_back(grid.ColumnName(column));
    // With numbers, a third column that has no name is listed as "#3". Without them its name stays
    // empty, so that LoadIoList() can refuse it.
    if (names.back().empty() && withNumbers) names.back() = "#" + std::to_string(column);
  }
  return names;
}

void SetLoadNames(Grid& grid, std::string_view list, std::string_view ends) {
  // An empty list is a way back to the default, since ColumnNames() then goes by the columns of
  // the sheet again.
  grid.loadNames.clear();
  while (!list.empty()) grid.loadNames.emplace_back(TakePart(list, ends));
}

void LoadList(PropertyCall& c) {
  Grid& grid = GridOf(c);
  // The separator is a single character without a null behind it, so the view is made with its
  // length.
  if (c.writes) return SetLoadNames(grid, c.text, {&grid.separator, 1});
  std::string list;
  for (const std::string& name : ColumnNames(grid, true))
    list.append(name).push_back(grid.separator);
  c.Give(list);
}

// The same list as a compiled IOLIST, with a variable for each column.
void LoadIoList(PropertyCall& c) {
  Grid& grid = GridOf(c);
  constexpr std::string_view kWord = "IOLIST ";
  if (c.writes) {
    // The compiled list is turned back into source text, and what follows the word is split at the
    // commas. Compiled code of another kind lacks the word and is refused.
    const std::string line = ListText(c.in, c.text);
    const size_t at = line.find(kWord);
    if (at == line.npos) Fail(Error::Usage);
    return SetLoadNames(grid, std::string_view(line).substr(at + kWord.size()), ",");
  }
  std::string source(kWord);
  for (const std::string& name : ColumnNames(grid, false)) {
    if (name.empty()) Fail(Error::FieldList);
    // A comma is due only when a name already follows the word. Two columns A$ and B$ give "IOLIST
    // A$,B$".
    if (source.size() > kWord.size()) source += ',';
    source += MapBytes(name, kUpperCase);
  }
  // The compiler is the test of the names: a heading that can't stand in the list as a variable
  // makes the source invalid, and the call fails.
  const CompileResult list = CompileSource(c.in, source);
  if (list.error) Fail(Error::FieldList);
  c.Give(list.code);
}

// Returns the headings, as far as they could be names of variables.
void VariableNames(PropertyCall& c) {
  const Grid& grid = GridOf(c);
  std::string names;
  for (int column = 1; column <= grid.sheet().columnCount(); ++column) {
    const std::string heading = grid.ColumnName(column);
    std::string name;
    for (char letter : heading) {
      // Letters are tested as capitals, but go into the name as they are in the heading.
      const char capital = MapByte(letter, kUpperCase);
      const bool isLetter = capital >= 'A' && capital <= 'Z';
      const bool isInside = (letter >= '0' && letter <= '9') || letter == '_' ||
                            (letter == '.' && name.find('.') == name.npos);
      const bool ends = letter == '$' || letter == '%';
      // The name ends at the first character that can't belong to it. "Unit price" gives "Unit",
      // "a.b.c" gives "a.b" because only one point is allowed, and "2nd" gives nothing because a
      // name has to begin with a letter. A '$' or '%' is still taken, and then ends the name.
      if (!isLetter && (name.empty() || (!isInside && !ends))) break;
      name += letter;
      if (ends) break;
    }
    // Headings without a usable beginning are left out, so a place in this list isn't always the
    // number of the column.
    if (!name.empty()) names += name + ",";
  }
  c.Give(names);
}

}  // namespace

void AddGridCellProperties(PropertyEntries& entries) {
  // Each function serves both reading and writing, and looks at c.writes itself where the two
  // differ. Template arguments choose the field of the style and its limit: a tip may have 511
  // bytes, while the text of a cell has no limit, given as SIZE_MAX.
  const PropertyEntry own[] = {
      {Property::kAlign, Align},
      {Property::kBackColour, ColourOf<&CellStyle::backColour, true>},
      {Property::kBitmap, Bitmap},
      {Property::kBottomBorder, BorderOf<&CellStyle::bottomBorder>},
      {Property::kBottomLeftTick, ColourOf<&CellStyle::bottomTick, false>},
      {Property::kCellFormat, CellFormat},
      {Property::kCellImpliedDecimal, FlagOf<&CellStyle::impliesDecimals>},
      {Property::kCellTag, TextOf<&CellStyle::tag>},
      {Property::kCellTbl, CellTable},
      {Property::kCellTblWidth, CellTableWidth},
      {Property::kCellTip, TextOf<&CellStyle::tip, 511>},
      {Property::kCellType, CellTypeName},
      {Property::kCellTypeList, CellTypeList},
      {Property::kColumn, [](PropertyCall& c) { ValueOfColumn(c, GridOf(c).cell.column); }},
      {Property::kColumnNames, VariableNames},
      {Property::kDraggedColumn,
       [](PropertyCall& c) { ValueOfColumn(c, GridOf(c).dragged.column); }},
      {Property::kDraggedRow,
       [](PropertyCall& c) { c.Value(GridOf(c).dragged.row, INT32_MIN, INT32_MAX); }},
      {Property::kDroppedOnColumn,
       [](PropertyCall& c) { ValueOfColumn(c, GridOf(c).droppedOn.column); }},
      {Property::kDroppedOnRow,
       [](PropertyCall& c) { c.Value(GridOf(c).droppedOn.row, INT32_MIN, INT32_MAX); }},
      {Property::kEom, Eom},
      {Property::kFont, Font},
      {Property::kLeftBorder, BorderOf<&CellStyle::leftBorder>},
      {Property::kLen, Length},
      {Property::kLoadIOLIST, LoadIoList},
      {Property::kLoadList, LoadList},
      {Property::kLock, FlagOf<&CellStyle::isLocked>},
      {Property::kMenuColumn, [](PropertyCall& c) { ValueOfColumn(c, GridOf(c).menuCell.column); }},
      {Property::kMenuRow,
       [](PropertyCall& c) { c.Value(GridOf(c).menuCell.row, INT32_MIN, INT32_MAX); }},
      {Property::kNul, EmptyText},
      {Property::kRightBorder, BorderOf<&CellStyle::rightBorder>},
      {Property::kRow, [](PropertyCall& c) { c.Value(GridOf(c).cell.row, INT32_MIN, INT32_MAX); }},
      {Property::kRowData, RowData},
      {Property::kSelectColumn,
       [](PropertyCall& c) {
         // Counts from 1. Unlike SelectedCell(), this doesn't fail if no selected cell has the
         // index, so a program can ask without handling an error.
         c.Give(Number(GridOf(c).SelectedAt(GridOf(c).selectIndex).column + 1));
       }},
      {Property::kSelectCount, SelectCount},
      {Property::kSelectIndex,
       [](PropertyCall& c) { c.Value(GridOf(c).selectIndex, 0, INT32_MAX); }},
      {Property::kSelectRow,
       [](PropertyCall& c) {
         c.Give(Number(GridOf(c).SelectedAt(GridOf(c).selectIndex).row + 1));
       }},
      {Property::kSelectText, SelectText},
      {Property::kSelectValue, [](PropertyCall& c) { ValueAt(c, SelectedCell(c)); }},
      {Property::kText, TextOf<&CellStyle::text, SIZE_MAX>},
      {Property::kTextColour, ColourOf<&CellStyle::textColour, false>},
      {Property::kTopBorder, BorderOf<&CellStyle::topBorder>},
      {Property::kTopLeftTick, ColourOf<&CellStyle::topTick, false>},
      {Property::kUppercase, FlagOf<&CellStyle::makesCapitals>},
      {Property::kValue, [](PropertyCall& c) { ValueAt(c, GridOf(c).cell); }},
  };
  entries.insert(entries.end(), std::begin(own), std::end(own));
}

}  // namespace vlt::gui
