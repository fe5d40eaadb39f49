/*
 * Works out what each grid cell shows and paints the visible part of the grid onto a pane.
 * ShowChanges starts it: it refreshes the layout, places the list, scroll bars and editor, then
 * lets a temporary GridPainter paint once. The Grid methods answer what a cell shows, such as its
 * text, font and colours, and the painter decides where and in which state. It works from back to
 * front: body, headings, rulers, then the outer border. The painting methods share the canvas's
 * clip, so a step that draws after another one must set the clip it needs.
 */
#include "controls/kinds/grid/painter.h"

#include <algorithm>

#include "controls/kinds/grid/editor.h"
#include "controls/kinds/grid/values.h"
#include "drawing/font_text.h"
#include "drawing/pictures.h"
#include "drawing/readable.h"
#include "drawing/text.h"
#include "terminal/forms.h"

namespace vlt::gui {

constexpr int kMargin = 4;     // between a cell's edge and its text
constexpr int kSortMark = 14;  // width of the sort indicator in a heading

// --- Texts ---

std::string Grid::FontText(CellPosition at) const {
  // A font set for the cell wins even if it is an empty text, which then leads FontOf to the
  // default font.
  const std::string* own = sheet_.Get(&CellStyle::font, at);
  return own ? *own : font;
}

Font Grid::FontOf(CellPosition at) const {
  const std::string text = FontText(at);
  // An empty text, "*" or one that can't be parsed leads to the form's fonts below. There, a
  // heading with an empty text gets the caption font, but a heading with "*" gets the window's
  // font.
  const std::optional<FontRequest> wish =
      text.empty() || text == "*" ? std::nullopt : ParseFontText(text);
  if (wish)
    return MakeFont(*wish, {.lineHeight = owner_.terminal().forms()->LetterHeightOf(*window)}, {});
  Forms& forms = *owner_.terminal().forms();
  if (!sheet_.IsBody(at) && text.empty()) return forms.captionFont();
  Font own = forms.FontOf(*window);
  own.pitch = 0;  // characters are placed on cells anyway
  return own;
}

// Returns the text displayed by a cell without a value. Null if it has a value, or no such text.
const std::string* Grid::EmptyTextAt(CellPosition at) const {
  const std::string* text = sheet_.IsBody(at) ? sheet_.Get(&CellStyle::emptyText, at) : nullptr;
  if (!text || text->empty()) return nullptr;
  // A value made up of zeros, commas and dots counts as no value. So "" and "0,00" give the
  // replacement text, while "0,50" and "-0" don't.
  return sheet_.ValueOf(at).find_first_not_of("0,.") == std::string::npos ? text : nullptr;
}

std::string Grid::ShownText(CellPosition at) const {
  // A negative sequenceColumn numbers the row headings, a positive one the column with that
  // number, counted from 1. The cell's value is then ignored: row index 4 shows "5". With 0,
  // nothing is numbered.
  if (at.row >= 0 && settings.sequenceColumn != 0 &&
      (settings.sequenceColumn < 0 ? at.column < 0 : at.column + 1 == settings.sequenceColumn))
    return std::to_string(at.row + 1);
  const std::string& value = sheet_.ValueOf(at);
  const bool isBody = sheet_.IsBody(at);
  if (const std::string* empty = EmptyTextAt(at)) return *empty;
  const CellType& type = sheet_.TypeOf(at);
  std::string shown = value;
  // These types show the text from the style, not the value. For the others, a mask applies to
  // body cells but not to headings, whose texts stay as they are.
  if (type.kind == CellType::kCheck || type.Has(CellType::kShowsText)) {
    shown = sheet_.Get(&CellStyle::text, at, std::string());
  } else if (const std::string* mask = isBody ? sheet_.Get(&CellStyle::mask, at) : nullptr) {
    shown = ShownByMask(*owner_.arithmetic, *mask, value);
  }
  if (type.Has(CellType::kOneLine))
    std::replace_if(
        shown.begin(), shown.end(), [](char c) { return c == '\r' || c == '\n'; }, ' ');
  return shown;
}

bool Grid::IsNumber(CellPosition at, std::string_view shown) const {
  // The characters alone don't make a number: the cell must also be aligned right or have a mask.
  // A left-aligned "12-34" without a mask is therefore cut off like a text, while PaintText
  // replaces a right-aligned one by "###" if it is too wide.
  constexpr std::string_view kOfNumbers = "0123456789.,-+() $%'";
  return sheet_.IsBody(at) &&
         (sheet_.Get(&CellStyle::align, at, uint8_t{0}) & kRight ||
          sheet_.Get(&CellStyle::mask, at)) &&
         shown.find_first_not_of(kOfNumbers) == shown.npos;
}

ui::Colours Grid::ColoursOf(CellPosition at) const {
  ui::Colours own = colours;
  if (const Rgb* text = sheet_.Get(&CellStyle::textColour, at)) own.text = *text;
  if (const Rgb* behind = sheet_.Get(&CellStyle::backColour, at)) own.behind = *behind;
  return OnDesktop(own);
}

void Grid::ShowChanges() {
  if (!drawn_) return;
  // Comes first, because the scroll bars and the painter take their places and ranges from the
  // view that it updates.
  LayOut();
  PlaceChoices();
  PlaceBars();
  PlaceEditor();
  static const ui::Desktop kNone;
  const ui::System* system = owner_.terminal().forms()->system();
  GridPainter(*this, drawn_->pane(), system ? system->desktop() : kNone).Paint();
}

void Grid::PlaceBars() {
  auto show = [&](std::unique_ptr<ui::ScrollBarView>& bar, bool isNeeded, bool upright, Box place,
                  const ui::ScrollRange& range) {
    // A bar exists only while it is needed. One that comes back is created anew, so place and
    // range are set on each call.
    if (!isNeeded) return bar.reset();
    if (!bar) {
      bar = maker_->NewScrollBar(place, upright);
      bar->Change({.shown = ui::ViewState::kOn});
    }
    bar->Place(place);
    bar->SetRange(range);
  };
  const Box body = view_.Body();
  const int bar = view_.scrollBar;
  // With a tracking of 4 or more, the range doesn't depend on the rows: it runs from 0 to 2 with
  // the position fixed at 1, which leaves room for a step in both directions.
  show(rightBar_, view_.hasRightBar(), true, {body.right(), 0, bar, body.bottom()},
       settings.tracking >= 4
           ? ui::ScrollRange{0, 2, 1, 1}
           : ui::ScrollRange{view_.lockedRows, view_.lastTop(), view_.RowsPerPage(), view_.top});
  show(lowerBar_, view_.hasLowerBar(), false, {0, body.bottom(), body.right(), bar},
       {view_.lockedColumns, view_.lastLeft(), view_.ColumnsPerPage(), view_.left});
}

// --- Drawing ---

GridPainter::GridPainter(Grid& grid, ui::Pane& pane, const ui::Desktop& desktop)
    : grid_(grid),
      sheet_(grid.sheet_),
      view_(grid.view_),
      pane_(pane),
      canvas_(pane.canvas()),
      desktop_(desktop),
      hasFocus_(grid.owner_.focus().now() == &grid),
      fill_(grid.settings.fill.value_or(desktop.field)),
      line_(Blend(desktop.fieldText, desktop.field, desktop.isDark ? 22 : 14)) {}

void GridPainter::Fill(Box box, Rgb colour) {
  // Callers may pass boxes without checking them, such as the common part of a cell and the body,
  // which can be empty.
  if (!box.IsEmpty())
    canvas_.Shape({.box = box}, {.style = Pen::kNone},
                  {.pattern = Brush::kSolid, .colour = colour});
}

void GridPainter::Line(Point from, Point to, Rgb colour) {
  const Point points[] = {from, to};
  canvas_.Lines(points, {.colour = colour});
}

void GridPainter::Paint() {
  canvas_.Clip({});
  const Box body = view_.Body();
  Fill({0, body.y, body.right(), body.height}, fill_);
  PaintBody();
  PaintHeadings();
  // The ticks lie within the headings, so PaintHeadings would cover them if it ran later.
  PaintRulers();
  Fill({body.right(), body.bottom(), view_.size.width - body.right(),
        view_.size.height - body.bottom()},
       desktop_.face);
  if (!grid_.HasOption('B'))
    canvas_.Shape({.box = {0, 0, view_.size.width, view_.size.height}}, {.colour = desktop_.border},
                  {});
}

bool GridPainter::IsCurrent(CellPosition at) const {
  if (at.row != grid_.current_.row) return false;
  return at.column == grid_.current_.column || grid_.settings.wholeRows;
}

ColourPair GridPainter::OfState(ColourPair own, Rgb around) const {
  return IsUsable() ? own : Paled(own, around);
}

ColourPair GridPainter::ColoursOf(CellPosition at) const {
  const GridSettings& settings = grid_.settings;
  const bool isCurrent = IsCurrent(at);
  // For the current cell, the selection doesn't count, only bit 2 of highlight. With a highlight
  // of 0 it keeps its own colours even if it is selected, and stands out by the frame from
  // PaintFrame.
  if (isCurrent ? (settings.highlight & 2) != 0 : grid_.selection_.Holds(at)) {
    if (hasFocus_) return {desktop_.selectionText, desktop_.selection};
    return {desktop_.idleSelectionText, desktop_.idleSelection};
  }
  const ui::Colours own = grid_.ColoursOf(at);
  Rgb behind = own.behind.value_or(sheet_.IsLocked(at) ? desktop_.face : desktop_.field);
  // The colour for the current cell overrides the cell's own ground. It is applied before the text
  // colour is chosen, so that a text without a colour of its own is made readable on the ground
  // that is really drawn.
  if (isCurrent && settings.currentCell) behind = *settings.currentCell;
  return OfState({own.text ? *own.text : ReadableOn(behind, desktop_.fieldText), behind},
                 own.behind ? desktop_.face : behind);
}

void GridPainter::PaintBody() {
  // Joined blocks are drawn over the lines between their cells.
  struct Joined {
    CellPosition first;
    Box whole, seen;
  };
  std::vector<Joined> joined;
  for (const Lane& row : view_.rows()) {
    for (const Lane& column : view_.columns()) {
      const CellPosition at{column.index, row.index};
      const Box box{column.from, row.from, column.size, row.size};
      if (const Block* block = sheet_.JoinedAt(at)) {
        const Box seen = view_.SeenBox(at);
        // Each visible cell of a block comes by here, but only the one at the corner of the
        // block's visible part adds it. The block is thus drawn once, even if its first cell is
        // scrolled out of view.
        if (box.x == seen.x && box.y == seen.y)
          joined.push_back({block->first, view_.WholeBox(at), seen});
      } else {
        PaintCell(at, box, box);
      }
    }
    // Runs after all cells of the row, because the ground of an empty cell would otherwise cover
    // the text that extends into it.
    if (grid_.settings.textRunsOn) PaintRunOn(row);
  }
  const Box body = view_.Body();
  canvas_.Clip(body);
  if (grid_.settings.hasLines && !view_.rows().empty() && !view_.columns().empty()) {
    const int right = view_.columns().back().end() - 1, bottom = view_.rows().back().end() - 1;
    for (const Lane& column : view_.columns())
      Line({column.end() - 1, body.y}, {column.end() - 1, bottom}, line_);
    for (const Lane& row : view_.rows())
      Line({body.x, row.end() - 1}, {right, row.end() - 1}, line_);
  }
  for (const Joined& block : joined) {
    PaintCell(block.first, block.whole, block.seen);
    // PaintCell has cleared the clip. The edge and borders follow the whole block, so they must be
    // limited again to its visible part.
    canvas_.Clip(block.seen);
    const Box& box = block.whole;
    const Point edge[] = {
        {box.right() - 1, box.y}, {box.right() - 1, box.bottom() - 1}, {box.x, box.bottom() - 1}};
    if (grid_.settings.hasLines) canvas_.Lines(edge, {.colour = line_});
    PaintBorders(block.first, box);
  }
  // Borders come after the grid lines because they share pixels. A cell from 100 with a width of
  // 50 has its line at 149, and a right border of width 1 lies there too.
  canvas_.Clip(body);
  for (const Lane& row : view_.rows())
    for (const Lane& column : view_.columns())
      if (!sheet_.JoinedAt({column.index, row.index}))
        PaintBorders({column.index, row.index}, {column.from, row.from, column.size, row.size});
  PaintFrame();
  canvas_.Clip({});
}

void GridPainter::PaintCell(CellPosition at, Box whole, Box seen) {
  const ColourPair colours = ColoursOf(at);
  const Box body = view_.Body();
  // Paint has already filled the body with fill_, so a cell of that colour needs no ground. A
  // joined block does, to hide the grid lines that run through it.
  if (colours.ground != fill_ || sheet_.JoinedAt(at)) Fill(seen.Common(body), colours.ground);
  // The last pixel column and row are left to the grid lines. Contents are arranged in the whole
  // cell and clipped to its visible part, so that they keep their place while a block is partly
  // scrolled away.
  const Box inner{whole.x, whole.y, whole.width - 1, whole.height - 1};
  const Box clip = inner.Common(seen).Common(body);
  if (clip.IsEmpty()) return;
  canvas_.Clip(clip);
  PaintContents(at, inner, clip, colours);
  canvas_.Clip({});
}

void GridPainter::PaintContents(CellPosition at, Box inner, Box seen, ColourPair colours) {
  const CellType& type = sheet_.TypeOf(at);
  const bool isPressed =
      grid_.pressed_.what == Grid::PressedPart::kButton && grid_.clicked_.at() == at;
  // A locked button isn't drawn as disabled, because it can still be used: NextStop doesn't skip
  // it either.
  const int state = (isPressed ? ui::kPartPressed : 0) |
                    (sheet_.IsLocked(at) && type.kind != CellType::kButton ? ui::kPartDisabled : 0);
  if (type.kind == CellType::kCheck) PaintCheckBox(at, inner, state);
  if (type.kind == CellType::kButton) {
    pane_.Draw(ui::Part::kButton, inner, state);
    colours = {desktop_.faceText, desktop_.face};
  }
  if (grid_.HasButton(at)) {
    const Box button = grid_.ButtonOf(at);
    const bool drops = type.kind == CellType::kChoices;
    pane_.Draw(drops ? ui::Part::kDropButton : ui::Part::kButton, button, state);
    // A picture goes on the button itself, unless the button opens a list, and the text gets the
    // room to its left. Returning here keeps the picture from being drawn a second time in the
    // cell.
    if (const auto* face = sheet_.Get(&CellStyle::picture, at); face && !drops) {
      PaintPicture(at, button);
      inner.width -= button.width;
      canvas_.Clip(seen.Common(inner));
      return PaintText(at, inner, seen.Common(inner), colours);
    }
    // Three dots of 2 by 2 pixels, about centred. On a button 17 wide they start at 4, 7 and 10.
    for (int i = 0; !drops && i < 3; ++i)
      Fill({button.x + button.width / 2 - 4 + 3 * i, button.y + button.height * 2 / 3, 2, 2},
           desktop_.faceText);
    inner.width -= button.width;
  }
  // The picture of a lookup is only on its button.
  const int picture = type.kind == CellType::kLookup ? 0 : PaintPicture(at, inner);
  inner.x += picture;
  inner.width -= picture;
  seen = seen.Common(inner);
  if (seen.IsEmpty()) return;
  canvas_.Clip(seen);
  PaintText(at, inner, seen, colours);
}

void GridPainter::PaintCheckBox(CellPosition at, Box& inner, int state) {
  const Box box = grid_.BoxOf(at);
  if (box.height > 4)
    pane_.Draw(ui::Part::kCheckBox, box, state | (grid_.IsChecked(at) ? ui::kPartOn : 0));
  // Changes the caller's box: the text area now begins after the check box and keeps its right
  // edge. A box too low to be drawn still takes its room.
  const int right = inner.right();
  inner.x = box.right();
  inner.width = right - inner.x;
}

// Draws the picture at the left edge, reduced for a low cell. Returns the width that it takes.
int GridPainter::PaintPicture(CellPosition at, Box inner) {
  const auto* shared = sheet_.Get(&CellStyle::picture, at);
  if (!shared || (*shared)->picture.IsEmpty()) return 0;
  const Picture& picture = (*shared)->picture;
  const int room = std::max(inner.height - 4, 1);
  Size size{static_cast<int>(picture.width / picture.scale),
            static_cast<int>(picture.height / picture.scale)};
  // Reduces a high picture but doesn't enlarge a low one. With an inner height of 19, the room is
  // 15, so a picture of 32 by 32 becomes 15 by 15 and the method returns 19.
  if (size.height > room) size = {size.width * room / size.height, room};
  size.width = std::min(size.width, inner.width - 4);
  if (size.width <= 0) return 0;
  canvas_.Image(picture, {0, 0, picture.width, picture.height},
                {inner.x + 2, inner.y + (inner.height - size.height) / 2, size.width, size.height});
  return size.width + 4;
}

void GridPainter::PaintText(CellPosition at, Box inner, Box seen, ColourPair colours) {
  std::string text = grid_.ShownText(at);
  if (text.empty()) return;
  const CellType& type = sheet_.TypeOf(at);
  const bool isButton = type.kind == CellType::kButton;
  const bool isHeading = !sheet_.IsBody(at);
  const Font font = grid_.FontOf(at);
  // A body text without a font setting is placed on character cells, so its width is the number of
  // characters times the cell width. Other texts are measured.
  const bool isOnCells = !isHeading && !isButton && grid_.FontText(at).empty();
  const int letter = isOnCells ? grid_.cell_.width : 0;
  auto widthOf = [&](std::string_view line) {
    return letter ? letter * static_cast<int>(line.size()) : canvas_.Measure(line, font).width;
  };
  const uint8_t usual = isHeading ? kCentre | kMiddle : type.kind == CellType::kCheck ? kMiddle : 0;
  const uint8_t align = isButton ? kCentre | kMiddle : sheet_.Get(&CellStyle::align, at, usual);
  // Shortens a line so that there is room for the sign after it.
  const auto cut = [&](std::string_view line, std::string_view sign) {
    // Removes characters until the line, the sign and 6 pixels fit. With letters 8 wide and a
    // width of 60, "Amsterdam" becomes "Ams...", which needs 54. If nothing fits, the sign alone
    // remains.
    std::string shown(line);
    while (!shown.empty() && widthOf(shown + std::string(sign)) + 6 > inner.width) shown.pop_back();
    return shown.append(sign);
  };
  // The lines are views into `text`, so they must be set again whenever `text` changes, as is done
  // below.
  std::vector<std::string_view> lines{text};
  if (isButton || type.Has(CellType::kSeveralLines)) {
    lines = BreakText(canvas_, text, font, inner.width - 2 * kMargin);
  } else if (type.Has(CellType::kEllipsis) && widthOf(text) + 6 > inner.width) {
    text = cut(text, "...");
    lines = {text};
  }
  // A number that doesn't fit is replaced, because a truncated amount would be worse than none.
  if (!isButton && lines.size() == 1 && grid_.IsNumber(at, text) &&
      widthOf(text) > inner.width + 1) {
    text = "###";
    lines = {text};
  }
  const int lineHeight = letter ? grid_.cell_.height : canvas_.Measure("X", font).height;
  constexpr char kMore[] = "\x85";  // ellipsis
  // A last line counts as fitting if at least three quarters of it are visible. With a height of
  // 30 and lines of 16, (30 + 4) / 16 gives 2 lines. They need 32, so they start at the top
  // whatever the alignment.
  const int fitting = std::max(1, (inner.height + lineHeight / 4) / lineHeight);
  // Owns the shortened last line, because `lines` holds just a view of it. It must live until the
  // lines are drawn.
  std::string last;
  if (static_cast<int>(lines.size()) > fitting) {
    lines.resize(static_cast<size_t>(fitting));
    lines.back() = last = cut(lines.back(), kMore);
  }
  const int height = lineHeight * static_cast<int>(lines.size());
  int y = height > inner.height ? inner.y + 1
          : align & kMiddle     ? inner.y + (inner.height - height) / 2
          : align & kBottom     ? inner.bottom() - height
                                : inner.y + 1;
  for (std::string_view line : lines) {
    const int width = widthOf(line);
    // A heading that is too wide is drawn from the left, so that its beginning stays visible. Body
    // texts keep their alignment.
    const bool fits = !isHeading || width + kMargin <= inner.width;
    // A text as wide as its column uses the margins. A longer one begins at the normal position.
    const int spare = inner.width + 1 - width;
    // With an inner width of 99, a text of 100 leaves 0 to spare and gets no margin, one of 98
    // gets 2, and one of 120 gets the normal 4. When aligned right, a reduced margin also uses the
    // pixel of the grid line.
    const int margin = spare < 0 ? kMargin : std::min(spare, kMargin);
    const int x = fits && align & kCentre  ? inner.x + (inner.width - width) / 2
                  : fits && align & kRight ? inner.right() + (margin < kMargin) - margin - width
                                           : inner.x + margin;
    if (y < seen.bottom() && y + lineHeight > seen.y)
      canvas_.Text({x, y}, line,
                   {.font = font,
                    .colour = colours.text,
                    .filled = isOnCells,
                    .behind = colours.ground,
                    .cellWidth = letter,
                    .cellHeight = letter ? lineHeight : 0});
    y += lineHeight;
  }
}

// --- Texts that extend into empty cells ---

bool GridPainter::MayRunOn(CellPosition at) const {
  const CellType& type = sheet_.TypeOf(at);
  constexpr int kAllowed = CellType::kOneLine | CellType::kShowsText;
  return type.kind == CellType::kText && !(type.flags & ~kAllowed) &&
         !(sheet_.Get(&CellStyle::align, at, uint8_t{0}) & (kRight | kCentre)) &&
         !sheet_.JoinedAt(at);
}

// Looks for runs of empty cells and for the cell to the left of each run. If its text is wider
// than its column, the text is painted again in each cell of the run, from the same starting point
// but clipped to that cell. With a long text in column 2, columns 3 and 4 each show their own
// section of it.
void GridPainter::PaintRunOn(const Lane& row) {
  auto isEmpty = [&](CellPosition at) {
    return MayRunOn(at) && !sheet_.Get(&CellStyle::mask, at) &&
           !sheet_.Get(&CellStyle::picture, at) && grid_.ShownText(at).empty();
  };
  const std::vector<Lane>& columns = view_.columns();
  for (size_t i = 0; i < columns.size(); ++i) {
    if (!isEmpty({columns[i].index, row.index})) continue;
    // The text may begin outside the visible part, but never in the locked columns.
    const int locked = view_.lockedColumns, last = columns[i].index;
    // `left` moves back by the width of each empty column passed, even outside the view. If the
    // run starts at 0, and one hidden empty column and the source are each 50 wide, the text
    // starts at -100.
    int source = last - 1, left = columns[i].from;
    const int first = last >= locked ? locked : 0;
    while (source >= first && isEmpty({source, row.index})) left -= sheet_.WidthOf(source--);
    size_t end = i;
    while (end + 1 < columns.size() && isEmpty({columns[end + 1].index, row.index}) &&
           (columns[end + 1].index != locked || last >= locked))
      ++end;
    const CellPosition from{source, row.index};
    if (source >= first && MayRunOn(from) && !sheet_.Get(&CellStyle::picture, from)) {
      const int width = sheet_.WidthOf(source);
      left -= width;
      const int needed = kMargin + canvas_.Measure(grid_.ShownText(from), grid_.FontOf(from)).width;
      if (needed > width) {
        for (size_t k = i; k <= end; ++k) {
          const Box part{columns[k].from, row.from, columns[k].size - 1, row.size - 1};
          canvas_.Clip(part.Common(view_.Body()));
          PaintText(from, {left, row.from, width - 1, row.size - 1}, part, ColoursOf(from));
        }
        canvas_.Clip({});
      }
    }
    // The whole run has been handled, so the search continues after it.
    i = end;
  }
}

// --- Lines ---

void GridPainter::PaintBorders(CellPosition at, Box box) {
  struct Side {
    std::optional<uint8_t> CellStyle::*width;
    bool isUpright, isFar;
  };
  constexpr Side kSides[] = {{&CellStyle::topBorder, false, false},
                             {&CellStyle::leftBorder, true, false},
                             {&CellStyle::bottomBorder, false, true},
                             {&CellStyle::rightBorder, true, true}};
  for (const Side& side : kSides) {
    const int width = sheet_.Get(side.width, at, uint8_t{0});
    if (width == 0) continue;
    // Borders grow inwards. In a box from 100 with a width of 50, a right border of 2 starts at
    // 148, while a left one starts at 100.
    const int x = side.isUpright && side.isFar ? box.right() - width : box.x;
    const int y = !side.isUpright && side.isFar ? box.bottom() - width : box.y;
    Fill({x, y, side.isUpright ? width : box.width, side.isUpright ? box.height : width},
         desktop_.fieldText);
  }
  // Draws a small triangle at the left edge. A negative `down` makes it point upwards: in a box
  // from 0 to 20, the lower one has its base at 18 and its tip at 14, which leaves the grid line
  // free.
  auto tick = [&](std::optional<Rgb> CellStyle::*property, int corner, int down) {
    const Rgb* colour = sheet_.Get(property, at);
    if (!colour) return;
    const Outline triangle{
        .kind = Outline::kPolygon,
        .points = {{box.x, corner}, {box.x + 4, corner}, {box.x, corner + down}}};
    canvas_.Shape(triangle, {.colour = *colour}, {.pattern = Brush::kSolid, .colour = *colour});
  };
  tick(&CellStyle::topTick, box.y, 4);
  tick(&CellStyle::bottomTick, box.bottom() - 2, -4);
}

// Frames the current cell, or its row if whole rows are selected, and draws the edges of locked columns and
// rows.
void GridPainter::PaintFrame() {
  const Box body = view_.Body();
  // Matches the last locked column. Without locked columns the count is 0, which no index reaches,
  // so no edge is drawn. The same holds for the rows.
  for (const Lane& column : view_.columns())
    if (column.index + 1 == view_.lockedColumns)
      Line({column.end() - 1, body.y}, {column.end() - 1, body.bottom()}, desktop_.fieldText);
  for (const Lane& row : view_.rows())
    if (row.index + 1 == view_.lockedRows)
      Line({body.x, row.end() - 1}, {body.right(), row.end() - 1}, desktop_.fieldText);
  if (!sheet_.IsBody(grid_.current_) || !IsUsable()) return;
  const bool isEdited = grid_.editor_ != nullptr;
  Box box = isEdited ? grid_.editorFrame_ : view_.SeenBox(grid_.current_);
  if (!isEdited && grid_.settings.wholeRows && !view_.columns().empty()) {
    box.x = body.x;
    box.width = std::min(view_.columns().back().end(), body.right()) - body.x;
  }
  if (box.IsEmpty()) return;
  const Rgb colour = hasFocus_ ? desktop_.selection : desktop_.idleSelection;
  const int right = box.right() - 1, bottom = box.bottom() - 1;
  // Nested outlines give a frame 2 pixels thick, or 1 around an open editor.
  for (int i = 0; i < (isEdited ? 1 : 2); ++i) {
    const Point frame[] = {{box.x + i, box.y + i},
                           {right - i, box.y + i},
                           {right - i, bottom - i},
                           {box.x + i, bottom - i},
                           {box.x + i, box.y + i}};
    canvas_.Lines(frame, {.colour = colour});
  }
}

// --- Headings ---

void GridPainter::PaintHeadings() {
  const Box body = view_.Body();
  const int width = view_.headingWidth ? view_.start() : 0, height = view_.headingHeight;
  // After the last column or row, the headings continue without a text.
  if (height > 0) pane_.Draw(ui::Part::kHeading, {width, 0, body.right() - width + 1, height});
  if (width > 0) pane_.Draw(ui::Part::kHeading, {0, height, width, body.height + 1});
  const int sorted = grid_.SortMark();
  // Joined headings are drawn once, where the first visible one is.
  auto paint = [&](CellPosition at, Point place) {
    const Box seen = view_.SeenBox(at), whole = view_.WholeBox(at);
    if (seen.x != place.x || seen.y != place.y) return;
    // From here on, `at` is the first cell of a joined heading. The pressed heading and the sorted
    // column are compared with that cell, not with the one that happens to be visible.
    at = sheet_.FirstOf(at);
    const bool isPressed =
        grid_.pressed_.what == Grid::PressedPart::kHeading && grid_.pressed_.at == at;
    // The size of `sorted` is the column counted from 1, its sign the direction: -3 marks column
    // index 2 as sorted downwards.
    const int by = at.column >= 0 && std::abs(sorted) == at.column + 1 ? sorted : 0;
    PaintHeading(at, whole, seen,
                 (isPressed ? ui::kPartPressed : 0) | (by > 0   ? ui::kPartSortedUp
                                                       : by < 0 ? ui::kPartSortedDown
                                                                : 0));
  };
  for (const Lane& column : view_.columns())
    if (height > 0) paint({column.index, -1}, {column.from, 0});
  for (const Lane& row : view_.rows())
    if (width > 0) paint({-1, row.index}, {0, row.from});
  if (width > 0 && height > 0) paint({-1, -1}, {0, 0});
  const int before = grid_.pressed_.drop.column;
  if (before < 0) return;
  // The mark is centred on the end of the last visible column before the drop position. If there
  // is none, as with a drop at column 0, it stays at the left edge of the body.
  int x = body.x;  // insertion mark for a dragged column
  for (const Lane& column : view_.columns())
    if (column.index < before) x = column.end();
  Fill({x - 2, 0, 4, body.bottom()}, desktop_.selection);
}

void GridPainter::PaintHeading(CellPosition at, Box box, Box seen, int state) {
  const Block block = sheet_.BlockOf(at);
  const CellPosition current = grid_.current_;
  // A joined heading is tracked if any of its columns is the current one. The tracking colour then
  // replaces the heading's own ground.
  const bool isTracked = grid_.settings.track &&
                         (at.row < 0 ? block.Holds({current.column, -1}) : at.row == current.row);
  const Rgb* own = isTracked ? &*grid_.settings.track : sheet_.Get(&CellStyle::backColour, at);
  const Rgb* colour = sheet_.Get(&CellStyle::textColour, at);
  const Rgb usual = own ? ReadableOn(*own, desktop_.faceText) : desktop_.faceText;
  canvas_.Clip(seen);
  pane_.Draw(ui::Part::kHeading, box, state);
  if (own) Fill({box.x, box.y, box.width - 1, box.height - 1}, *own);
  Box inner = box;
  // Just the contents make room for the sort indicator. The heading itself is drawn across the
  // full box.
  if (state & (ui::kPartSortedUp | ui::kPartSortedDown)) inner.width -= kSortMark;
  PaintContents(at, inner, seen.Common(inner),
                OfState({colour ? *colour : usual, own ? *own : desktop_.face}, desktop_.face));
  // PaintContents leaves the clip narrowed or cleared, and the borders need the full visible part.
  canvas_.Clip(seen);
  PaintBorders(at, box);
  canvas_.Clip({});
}

// Draws ticks along the headings, with a number at every unit. They count from the first column and row. A
// row with a heading of its own restarts the count.
void GridPainter::PaintRulers() {
  const int64_t step = grid_.settings.ruler;
  if (step <= 0) return;
  const int unit = std::max(grid_.settings.rulerUnit, 1), half = std::max(unit / 2, 1);
  auto ticks = [&](int from, int size, int64_t counted, auto paint) {
    // Starts at the first multiple of `step` within the lane. With 130 pixels counted, a step of
    // 50 and a size of 100, the ticks are at 150 and 200, so 20 and 70 pixels into the lane. With
    // a unit of 10, each fifth tick is long and each tenth has a number.
    for (int64_t c = (counted + step - 1) / step * step; c < counted + size; c += step) {
      const int64_t tick = c / step;
      const bool isNumbered = tick > 0 && unit > 1 && tick % unit == 0;
      paint(from + static_cast<int>(c - counted), tick % half ? 4 : 8,
            isNumbered ? std::to_string(tick / unit) : "");
    }
  };
  const TextLook look{.font = {.height = 10}, .colour = desktop_.faceText};
  int64_t counted = 0;
  int next = 0;
  for (const Lane& column : view_.columns()) {
    // Also counts columns that are scrolled out of view, so the numbers stay with their columns
    // while scrolling.
    for (; next < column.index; ++next) counted += sheet_.WidthOf(next);
    const int bottom = view_.headingHeight - 1;
    ticks(column.from, column.size, counted, [&](int x, int length, const std::string& number) {
      Line({x, bottom - length}, {x, bottom}, desktop_.faceText);
      if (!number.empty()) canvas_.Text({x - 4, bottom - 19}, number, look);
    });
  }
  counted = 0;
  next = 0;
  for (const Lane& row : view_.rows()) {
    for (; next < row.index; ++next)
      counted = sheet_.ValueOf({-1, next}).empty() ? counted + sheet_.HeightOf(next) : 0;
    if (!sheet_.ValueOf({-1, row.index}).empty()) continue;
    const int right = view_.start() - 1;
    ticks(row.from, row.size, counted, [&](int y, int length, const std::string& number) {
      Line({right - length, y}, {right, y}, desktop_.faceText);
      if (!number.empty()) canvas_.Text({right - 19, y - 6}, number, look);
    });
  }
}

}  // namespace vlt::gui
