/*
 * Keeps the cells each text window last showed and paints what differs onto that window's pane.
 * Show is the main path: it drops the sheets of closed windows, brings the others up to date
 * through DrawSheet and DrawFrame, puts the panes in the order of the stack, and ends with the
 * message bar and the caret. For drawings, Draw and ClearDrawings change a sheet's list and widen
 * its stale box, which the next DrawSheet repaints together with the changed cells.
 */
#include "host/window/window_view.h"

#include <algorithm>
#include <string>

#include "base/line_drawing.h"
#include "base/text.h"
#include "drawing/mnemonic_data.h"
#include "drawing/window_mnemonics.h"
#include "host/window/window_frame.h"

namespace vlt {

WindowView::WindowView(ui::System& system, int columns, int lines)
    : system_(system), font_(system.desktop().fixedFont) {
  ui::FrameLook look{.title = "Varlenta", .place = {-1, -1, 0, 0}};
  frame_ = system_.NewFrame(look, nullptr);
  // The cell is measured on the canvas that draws it, over many letters: they may be 8.4 points wide.
  constexpr std::string_view kLetters = "MMMMMMMMMMMMMMMMMMMM";
  auto pane = system_.NewPane(*frame_, {0, 0, 1, 1});
  Size size = pane->canvas().Measure(kLetters, font_);
  // Adding half of the 20 letters rounds to the nearest point: at 8.4 points they measure 168, and
  // 178 / 20 is 8; at 8.6 they measure 172, and 182 / 20 is 9.
  cell_ = {(size.width + 10) / static_cast<int>(kLetters.size()), size.height};
  room_ = {columns * cell_.width, lines * cell_.height};
  // The bar needs the frame and the cell's width, and PlaceParts needs the bar's height, so the
  // order matters.
  bar_ = std::make_unique<MessageBar>(system_, *frame_, cell_.width);
  PlaceParts();
}

void WindowView::PlaceParts() {
  // The bar's height comes on top of the room for text, so the text windows keep their lines when
  // the bar grows.
  frame_->Place({-1, -1, room_.width, room_.height + bar_->height()});
  bar_->Place(room_.height, room_.width);
}

// Null for a pane that is no text window's, and also for one whose window has closed since the
// last Show.
const TextWindow* WindowView::WindowOf(const Screen& screen, ui::Id pane) const {
  for (const Sheet& sheet : sheets_) {
    if (sheet.pane->id() != pane) continue;
    for (const auto& window : screen.windows())
      if (window->number == sheet.number) return window.get();
  }
  return nullptr;
}

// Beside the pane too, where a drag leads.
bool WindowView::CellAt(ui::Id pane, Point place, int& column, int& line) const {
  for (const Sheet& sheet : sheets_) {
    if (sheet.pane->id() != pane) continue;
    // Division rounds towards zero, which would put points just left of or above the pane into
    // cell 0. With cells of 8, -1 becomes (-1 - 7) / 8 = -1, and so does -8.
    auto cells = [](int points, int size) { return (points - (points < 0 ? size - 1 : 0)) / size; };
    column = sheet.place.column + cells(place.x, cell_.width);
    line = sheet.place.line + cells(place.y, cell_.height);
    return true;
  }
  return false;
}

// Finds the sheet of a window or makes one, and moves its pane when the window has another place.
// A new sheet can make the vector grow, so references to other sheets do not survive this call.
WindowView::Sheet& WindowView::SheetOf(const TextWindow& window) {
  auto found = std::find_if(sheets_.begin(), sheets_.end(),
                            [&](const Sheet& sheet) { return sheet.number == window.number; });
  if (found != sheets_.end() && found->place == window.place) return *found;
  if (found == sheets_.end()) {
    sheets_.push_back({.number = window.number});
    found = sheets_.end() - 1;
  }
  const Rectangle& at = window.place;
  Box place{at.column * cell_.width, at.line * cell_.height, at.width * cell_.width,
            at.height * cell_.height};
  if (found->pane) {
    found->pane->Place(place);
  } else {
    found->pane = system_.NewPane(*frame_, place);
  }
  found->place = window.place;
  // Empty tells DrawSheet to paint the whole window and gives it the chance to size the copy anew.
  found->shown.clear();
  return *found;
}

void WindowView::Show(Screen& screen) {
  hasNewMark_ = false;
  // A sheet owns its pane and drawings, so they go with it.
  std::erase_if(sheets_, [&](const Sheet& sheet) { return !screen.HasWindow(sheet.number); });
  size_t place = 0;
  bool moved = false;
  for (const auto& window : screen.windows()) {
    Sheet& sheet = SheetOf(*window);
    DrawSheet(sheet, *window, screen.palette);
    DrawFrame(sheet, *window, screen);
    // From the first one that has another place on, all go on top in their order.
    moved = moved || &sheet != &sheets_[place];
    // Say the sheets are A, B, C and the windows now A, C, B. C is found at 2 instead of 1, is
    // exchanged with B and goes on top; B then has its right place but must follow, or C would
    // cover it.
    if (moved) std::swap(sheet, sheets_[place]);
    // After the exchange the name sheet stands for the other window's sheet, so it must not be
    // used from here on.
    Sheet& here = sheets_[place++];
    ui::ViewState state;
    if (moved) state.onTop = ui::ViewState::kOn;
    // A new pane is shown only now, when its cells are painted and its place in the stack is
    // settled.
    if (std::exchange(here.isNew, false)) state.shown = ui::ViewState::kOn;
    if (moved || state.shown != ui::ViewState::kKeep) here.pane->Change(state);
  }
  bar_->Show(screen.palette);
  ShowCaret(screen);
  // The frame too appears only once there is something in it. ShowTerminal sets the same flag, so
  // a window hidden before the first Show stays hidden.
  if (!std::exchange(shown_, true)) frame_->Change({.shown = ui::ViewState::kOn});
}

// As it is shown: marked cells have their colours exchanged.
const Cell* WindowView::RowOf(const TextWindow& window, int line) {
  const Rectangle& place = window.place;
  const Box marked = mark_.Common({place.column, place.line + line, place.width, 1});
  const Cell* row = window.Row(line);
  if (marked.IsEmpty()) return row;
  marked_.assign(row, row + place.width);
  for (int x = marked.x - place.column; x < marked.right() - place.column; ++x) {
    Attributes& look = marked_[static_cast<size_t>(x)].attributes;
    // Toggled, not set, so that a cell which is reversed already still stands out when marked.
    look = look.With(kReverse, !look.Has(kReverse));
  }
  return marked_.data();
}

std::string WindowView::MarkedText(Screen& screen) const {
  screen.Refresh();
  std::string text;
  // A drag can lead beyond the screen, so the mark is cut to it before rows are read.
  const Box marked = mark_.Common({0, 0, screen.columns(), screen.lines()});
  for (int line = marked.y; line < marked.bottom(); ++line) {
    std::string row;
    for (int x = marked.x; x < marked.right(); ++x) row += screen.Row(line)[x].character;
    text.append(TrimRight(row)).append("\r\n");
  }
  return text;
}

// Goes left and right from the cell until a blank or the window's edge. On a blank right behind a
// word the word itself is found: in "ab c" cell 2 gives first 0 and last 2. With a blank before it
// too, the box has no width.
Box WindowView::WordAt(const Screen& screen, ui::Id pane, Point cell) const {
  const TextWindow* window = WindowOf(screen, pane);
  if (!window) return {};
  const Cell* row = window->Row(cell.y - window->place.line);
  const int at = cell.x - window->place.column;
  int first = at, last = at;
  while (first > 0 && row[first - 1].character != ' ') --first;
  while (last < window->place.width && row[last].character != ' ') ++last;
  return {window->place.column + first, cell.y, last - first, 1};
}

void WindowView::Resized(Size inside) {
  // The frame has its new size already, so only the bar is placed again.
  room_ = {inside.width, inside.height - bar_->height()};
  bar_->Place(room_.height, room_.width);
}

// The smallest box of cells that holds all that differs from what is shown.
Box WindowView::Changes(const Sheet& sheet, const TextWindow& window) {
  const int width = window.place.width;
  Box changes;
  for (int line = 0; line < window.place.height; ++line) {
    const Cell* now = RowOf(window, line);
    const Cell* before = &sheet.shown[static_cast<size_t>(line * width)];
    // With 10 cells of which 3 and 6 differ, first is 3 and last ends at 7, so the box is 4 wide.
    // In an equal row first reaches the width and nothing is added.
    const int first = static_cast<int>(std::mismatch(now, now + width, before).first - now);
    int last = width;
    while (last > first && now[last - 1] == before[last - 1]) --last;
    if (first < last) changes = changes.Around({first, line, last - first, 1});
  }
  return changes;
}

void WindowView::DrawPart(Sheet& sheet, const TextWindow& window, Box cells,
                          const Palette& palette) {
  // The frame is drawn over the outermost cells, so painting any of these wipes part of it and
  // DrawFrame has to draw it again.
  sheet.hasStaleFrame = sheet.hasStaleFrame || cells.x == 0 || cells.y == 0 ||
                        cells.right() == window.place.width ||
                        cells.bottom() == window.place.height;
  for (int line = cells.y; line < cells.bottom(); ++line) {
    const Cell* now = RowOf(window, line) + cells.x;
    std::copy_n(now, cells.width,
                &sheet.shown[static_cast<size_t>(line * window.place.width + cells.x)]);
    DrawCells(sheet.pane->canvas(), {cells.x * cell_.width, line * cell_.height}, now, cells.width,
              palette);
  }
}

// Works in one of three ways: everything for an empty copy, single lines when there are no
// drawings, and otherwise one box of cells with the drawings over it.
void WindowView::DrawSheet(Sheet& sheet, const TextWindow& window, const Palette& palette) {
  const Box all{0, 0, window.place.width, window.place.height};
  if (sheet.shown.empty()) {
    sheet.shown.resize(static_cast<size_t>(all.width * all.height));
    DrawPart(sheet, window, all, palette);
    if (sheet.drawings) sheet.drawings->Draw({});
    sheet.stale = {};
    return;
  }
  Box changes = Changes(sheet, window);
  if (!sheet.drawings) {
    // Lines that did not change need not be drawn again for those above and below them.
    for (int line = changes.y; line < changes.bottom(); ++line) {
      const Cell* shown = &sheet.shown[static_cast<size_t>(line * all.width)];
      if (!std::equal(shown, shown + all.width, RowOf(window, line)))
        DrawPart(sheet, window, {changes.x, line, changes.width, 1}, palette);
    }
    return;
  }
  // Under drawings the cells come first, and then all that covers them.
  const Box stale = std::exchange(sheet.stale, {});
  // The stale box is in points and is widened to whole cells. With cells of 8, x 10 and width 20
  // give left 1 and (30 - 1) / 8 + 1 = 4, so cells 1 to 3.
  if (!stale.IsEmpty()) {
    const int left = stale.x / cell_.width, top = stale.y / cell_.height;
    changes = changes.Around({left, top, (stale.right() - 1) / cell_.width + 1 - left,
                              (stale.bottom() - 1) / cell_.height + 1 - top});
  }
  // Drawings may reach beyond the window, but there are no cells to read there.
  changes = changes.Common(all);
  if (changes.IsEmpty()) return;
  DrawPart(sheet, window, changes, palette);
  // The cells have just covered the drawings in this box, so the same box of them is drawn again.
  sheet.drawings->Draw({changes.x * cell_.width, changes.y * cell_.height,
                        changes.width * cell_.width, changes.height * cell_.height});
}

// Must come after DrawSheet, which may have painted over the frame and noted it. Otherwise it
// draws only when the window becomes the current one or stops being it.
void WindowView::DrawFrame(Sheet& sheet, const TextWindow& window, const Screen& screen) {
  const bool isCurrent = &window == &screen.window(), hasFrame = window.HasFrame();
  const bool isStale = std::exchange(sheet.hasStaleFrame, false);
  if (std::exchange(sheet.isCurrent, isCurrent) == isCurrent && !isStale) return;
  sheet.pane->SetShadow(hasFrame);
  if (!hasFrame) return;
  DrawWindowFrame(sheet.pane->canvas(), window, cell_, isCurrent, system_.desktop(),
                  screen.palette);
}

Picture WindowView::Capture(Screen& screen) {
  // Brings the panes up to date first, so the picture holds what the program has written up to
  // now.
  Show(screen);
  return screen.window().standsAlone ? current().Capture() : frame_->Capture();
}

// -2: at the next input, as everything.
void WindowView::ShowTerminal(int how) {
  using State = ui::ViewState;
  if (how == -2) return;
  // Keeps the next Show from turning on a frame that -1 hides here.
  shown_ = true;
  // Only 0, 1 and 2 also change the size; another number, such as 3, merely shows the window.
  State state{.shown = how == -1 ? State::kOff : State::kOn};
  if (how == 0) state.minimised = State::kOn;
  if (how == 1) state.maximised = State::kOff;
  if (how == 2) state.maximised = State::kOn;
  frame_->Change(state);
}

bool WindowView::Draw(Screen& screen, uint8_t kind, std::string_view data) {
  if (kind == window_mnemonic::kShowTerminal) {
    ShowTerminal(MnemonicData(data).Word());
    return true;
  }
  if (kind == window_mnemonic::kMessage || kind == window_mnemonic::kMessageSections) {
    const int before = bar_->height();
    bar_->Set(screen, kind, data);
    // A bar of another height needs a frame of another height, or it would take lines from the
    // text.
    if (bar_->height() != before) PlaceParts();
    return true;
  }
  Sheet& sheet = SheetOf(screen.window());
  // The list is made at the first drawing, and from then on DrawSheet paints this window by boxes.
  // Sheets change places in the vector, but the pane stays where it is on the heap, so the canvas
  // can be kept by pointer.
  if (!sheet.drawings) {
    DrawingPlace place{
        .canvas = &sheet.pane->canvas(), .palette = &screen.palette, .cellWidth = cell_.width};
    place.fonts = {.lineHeight = cell_.height,
                   .usual = font_,
                   .system = system_.desktop().menuFont,
                   .menu = system_.desktop().menuFont};
    sheet.drawings = std::make_unique<DrawingList>(place);
  }
  if (kind == window_mnemonic::kGroup) {
    sheet.stale = sheet.stale.Around(sheet.drawings->ChangeGroup(data));
    return true;
  }
  std::optional<Drawing> drawing = ReadDrawing(kind, data, screen.palette);
  // Data that gives no drawing counts as dealt with.
  if (!drawing) return true;
  // The drawing keeps the window's attributes of this moment, whatever the program sets later.
  drawing->look = screen.window().attributes;
  auto* picture = std::get_if<PictureDrawing>(&drawing->what);
  if (picture && !picture->name.empty())
    picture->picture = loadPicture(picture->name, system_.desktop().scale);
  sheet.stale = sheet.stale.Around(sheet.drawings->Add(std::move(*drawing)));
  return true;
}

void WindowView::ClearDrawings(Screen& screen) {
  Sheet& sheet = SheetOf(screen.window());
  // What the drawings covered becomes stale, so the next Show paints the cells there again.
  if (sheet.drawings) sheet.stale = sheet.stale.Around(sheet.drawings->Clear());
}

void WindowView::DrawCells(Canvas& canvas, Point at, const Cell* cells, int count,
                           const Palette& palette) {
  std::string text;
  for (const Cell* end = cells + count; cells < end;) {
    const Attributes look = cells->attributes;
    const bool graphics = look.Has(kGraphics);
    text.clear();
    // Cells with equal attributes go out as one text: three red ones and two blue ones take two
    // calls.
    for (; cells < end && cells->attributes == look; ++cells) text += cells->character;
    TextLook shown{.font = font_,
                   .colour = palette.At(ShownForeground(look)),
                   .filled = true,
                   .behind = palette.At(ShownBackground(look)),
                   .cellWidth = cell_.width};
    const int width = cell_.width * static_cast<int>(text.size());
    // For line characters the blanks only lay down the background; the lines are drawn over it
    // next.
    canvas.Text(at, graphics ? std::string(text.size(), ' ') : text, shown);
    for (size_t i = 0; graphics && i < text.size(); ++i) {
      DrawLineCharacter(canvas, {at.x + static_cast<int>(i) * cell_.width, at.y}, text[i],
                        shown.colour);
    }
    if (look.Has(kUnderline)) {
      const int y = at.y + cell_.height - 2;
      const Point line[] = {{at.x, y}, {at.x + width - 1, y}};
      canvas.Lines(line, {.colour = shown.colour});
    }
    at.x += width;
  }
}

// Fonts leave gaps between cells: the arms are drawn to their edges.
void WindowView::DrawLineCharacter(Canvas& canvas, Point at, char character, Rgb colour) {
  constexpr std::u32string_view kCharacters = U"┌┐└┘─│┼├┤┬┴";
  enum : uint8_t { kUp = 1, kDown = 2, kLeft = 4, kRight = 8 };
  // In the order of kCharacters, since the index found there is used here: a new character needs
  // its arms at the same place.
  constexpr uint8_t kArms[] = {kDown | kRight,
                               kDown | kLeft,
                               kUp | kRight,
                               kUp | kLeft,
                               kLeft | kRight,
                               kUp | kDown,
                               kUp | kDown | kLeft | kRight,
                               kUp | kDown | kRight,
                               kUp | kDown | kLeft,
                               kDown | kLeft | kRight,
                               kUp | kLeft | kRight};
  const size_t index = kCharacters.find(LineDrawing(character));
  // A character without arms leaves just the background drawn before.
  if (index == kCharacters.npos) return;
  const uint8_t arms = kArms[index];
  const int x = at.x + cell_.width / 2, y = at.y + cell_.height / 2;
  auto line = [&](Point from, Point to) {
    const Point points[] = {from, to};
    canvas.Lines(points, {.colour = colour});
  };
  // One line serves both arms, and a missing arm ends it at the middle. In a cell of 8 by 16 at
  // (0, 0), ┌ goes from (4, 8) down to (4, 15) and from (4, 8) right to (7, 8).
  if (arms & (kUp | kDown)) {
    line({x, arms & kUp ? at.y : y}, {x, arms & kDown ? at.y + cell_.height - 1 : y});
  }
  if (arms & (kLeft | kRight)) {
    line({arms & kLeft ? at.x : x, y}, {arms & kRight ? at.x + cell_.width - 1 : x, y});
  }
}

// Show calls this last, when the sheets are in their order; it needs at least one, as it takes the
// current pane from the end.
void WindowView::ShowCaret(const Screen& screen) {
  const TextWindow& window = screen.window();
  const int x = (window.area().column + window.column()) * cell_.width;
  const int y = (window.area().line + window.line()) * cell_.height;
  Box caret;
  switch (screen.caret) {
    case Caret::kHidden:
      break;
    case Caret::kBar:
      caret = {x, y, 2, cell_.height};
      break;
    case Caret::kBlock:
      caret = {x, y, cell_.width, cell_.height};
      break;
    case Caret::kNormal:
    case Caret::kUnderline:
      caret = {x, y + cell_.height - 2, cell_.width, 2};
      break;
  }
  ui::Pane& pane = *sheets_.back().pane;
  // The other panes lose their caret first, so that one left from an earlier current window does
  // not remain.
  for (Sheet& sheet : sheets_)
    if (sheet.pane.get() != &pane) sheet.pane->SetCaret({});
  pane.SetCaret(caret);
  const bool isControls = controlTakesFocus && controlTakesFocus();
  // While a control has the focus it is left there, or each Show would take the keys away from it.
  // Without a controlTakesFocus function the pane gets it.
  if (!isControls) pane.Change({.focused = ui::ViewState::kOn});
}

}  // namespace vlt
