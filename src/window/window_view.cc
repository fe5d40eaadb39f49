/*
 * Maps text windows, which are measured in character cells, to panes in desktop windows, which are
 * measured in pixels. Find is the centre: it returns the Shown entry of a text window and creates
 * it on first use, with its own top-level stage, a share of its parent's stage or a place on the
 * main one. The lookups by view or frame go the other way, from desktop events to text windows,
 * and create nothing. Attach must come before the first window that stands alone, since MakeStage
 * uses the screen. The destructor finally reports the main window's place through onEnd.
 */
#include "window/window_view.h"

#include <algorithm>

namespace vlt {

// Gives only the corner. The size depends on the font, which is measured later, so the constructor
// sets it with SetRoom.
static ui::FrameLook LookOfMain(const WindowStart& start) {
  return {.title = start.title, .place = {start.place.x, start.place.y}, .hasMenuButton = true};
}

// Members are initialised in the order of their declaration, not of this list. lettering_ must
// stay declared before counted_, usualHeight_, usualFont_ and drawingFont_, which read it.
WindowView::WindowView(ui::System& system, const WindowStart& start, int columns, int lines)
    : system_(system),
      start_(start),
      main_(system, LookOfMain(start), nullptr, start.barHeight, start.toolBarHeight),
      lettering_(Measure(start.font.height > 0 ? start.font : system.desktop().fixedFont,
                         start.boldForeground)),
      counted_(lettering_.counted),
      usualHeight_(start.font == system.desktop().fixedFont || start.font.height <= 0
                       ? lettering_.cell.height
                       : Measure(system.desktop().fixedFont, false).cell.height),
      usualCaptions_(system.desktop().menuFont),
      usualFont_(lettering_.font),
      drawingFont_(lettering_.font),
      allStayHidden_(start.isHidden) {
  FitCaptions();
  // If the user has chosen the size of the main window, it is adjusted to the current font, so that it has as
  // many cells as before.
  const Size then = start.cell == Size() ? Size{cell().width, lettering_.letterHeight} : start.cell;
  const Box& place = start.place;
  // Multiplies before dividing, to keep the number of cells: a width of 800 with cells of 8 had
  // 100 columns, and cells of 10 now need 1000. Without a stored place, the size comes from the
  // requested columns and lines.
  main_.SetRoom(place.IsEmpty() ? Size{columns * cell().width, lines * cell().height}
                                : Size{place.width * cell().width / then.width,
                                       place.height * cell().height / then.height});
  main_.bar().SetCellWidth(cell().width);
}

// Only a pointer is kept, so the screen must exist as long as this view uses it.
void WindowView::Attach(Screen& screen) {
  screen_ = &screen;
  screen.isBaseHidden = start_.isHidden;
}

// The members still exist while this body runs, so onEnd may use the frame. If the main window was
// never visible, nothing is reported and no place gets stored.
WindowView::~WindowView() {
  const bool isPeoples = main_.HasOwnSize() || main_.frame().state() == ui::kMaximised;
  if (onEnd && wasShown_) onEnd(main_.frame(), main_.room(), cell(), isPeoples);
}

// A hidden main window doesn't decide alone: a window with a stage of its own counts too, unless
// everything is still to stay hidden.
bool WindowView::IsVisible() const {
  return isShown_ || (!allStayHidden_ && std::ranges::any_of(windows_, [](const Shown& shown) {
           return shown.own != nullptr;
         }));
}

// --- The windows ---

// The options with which a program has opened the window determine its frame.
std::unique_ptr<Stage> WindowView::MakeStage(const TextWindow& window) {
  const Rectangle& at = window.place;
  const bool resizable = window.IsResizable();
  // Uses the common cell size. If the window has a font of its own, Find corrects the size with
  // FitStage once the pane exists.
  const Size whole{at.width * cell().width, at.height * cell().height};
  // Programs expect the main window in the corner of the screen, but desktops place it elsewhere.
  if (!isShown_ && !screen_->isBaseHidden && start_.place.x < 0) CentreMain();
  const Point main = main_.frame().corner();
  const Box place =
      MovedInside({std::max(main.x, 0) + at.column * cell().width,
                   std::max(main.y, 0) + at.line * cell().height, whole.width, whole.height},
                  ScreenOf(main_.frame().place(), system_.desktop()));
  // Letters in the window's options switch parts of the frame on or off. Maximising also requires
  // a resizable window, and 'h' removes the title bar even if there is a frame.
  ui::FrameLook look{.title = window.title,
                     .place = place,
                     .resizable = resizable,
                     .minimisable = window.HasLetter('-'),
                     .maximisable = resizable && (window.HasLetter('m') || window.HasLetter('F')),
                     .titled = window.HasFrame() && !window.HasLetter('h'),
                     .closable = !window.HasLetter('C') && !window.HasLetter('x'),
                     .dialog = true,
                     .onTop = window.HasLetter('^'),
                     .hasHelpButton = window.HasLetter('?'),
                     .hasIcon = !window.HasLetter('i')};
  auto stage = std::make_unique<Stage>(system_, look, &main_.frame(), start_.barHeight);
  stage->bar().SetCellWidth(cell().width);
  if (window.HasLetter('S')) stage->bar().Open();
  stage->port().SetExtent(whole);
  stage->SetRoom(whole);
  return stage;
}

// Centres the main window. The desktop's choice is only known once the window is visible, and windows that
// open together with it are placed relative to it.
void WindowView::CentreMain() {
  const std::vector<Box>& screens = system_.desktop().screens;
  if (screens.empty()) return;
  const Box& screen = screens.front();
  const Size size = main_.frame().size();
  // On a screen 1920 wide, a window of 800 starts 560 from the left edge. If the window is larger
  // than the screen, the 0 keeps its upper left corner visible.
  main_.frame().Place({screen.x + std::max(screen.width - size.width, 0) / 2,
                       screen.y + std::max(screen.height - size.height, 0) / 2, size.width,
                       size.height});
}

// Converts screen cells to pixels relative to the stage. With the stage's corner at column 10 and
// cells 8 wide, column 12 is at 16.
Point WindowView::PlaceOnStage(const Shown& shown, const Rectangle& place) const {
  return {(place.column - shown.corner.x) * cell().width,
          (place.line - shown.corner.y) * cell().height};
}

// Returns the position of the pane in its parent view.
Point WindowView::CornerOf(const Shown& shown, const Rectangle& place) const {
  // A pane with its own stage fills it from the corner. Within an inner frame, the frame knows
  // where its content begins.
  if (shown.own) return {};
  return shown.inner ? shown.inner->corner() : PlaceOnStage(shown, place);
}

void WindowView::Arrange(Shown& shown, const TextWindow& window) {
  const Rectangle& place = window.place;
  // The frame goes first, because CornerOf then asks it for the pane's corner. Find calls this
  // before the pane exists, and the common cell size stands in until then.
  if (shown.inner)
    shown.inner->Place(window, PlaceOnStage(shown, place),
                       shown.pane ? shown.pane->lettering().cell : cell());
  if (shown.pane) shown.pane->Move(CornerOf(shown, place), place);
}

// The reference points into windows_, so it is valid only until an entry is added or the vector is
// reordered. Don't keep it across another call that may create a window.
WindowView::Shown& WindowView::Find(const TextWindow& window) {
  auto found = std::ranges::find_if(
      windows_, [&](const Shown& shown) { return shown.pane->serial == window.serial; });
  if (found != windows_.end()) {
    // An inner frame is arranged again each time, even if the place is the same.
    if (found->pane->place() != window.place || found->inner) Arrange(*found, window);
    return *found;
  }
  // Built outside the vector, because finding the parent may itself add an entry and move the
  // others.
  Shown shown;
  if (window.standsAlone) shown.own = MakeStage(window);
  shown.isTied = window.standsAlone && (!window.HasFrame() || window.HasLetter('h'));
  if (window.inside) {
    // Creates the parent if necessary. Sharing ownership of its stage keeps that alive as long as
    // this pane; null means the main stage.
    shown.around = Find(*window.inside).own;
    shown.corner = {window.inside->place.column, window.inside->place.line};
  }
  if (InnerFrame::IsNeededFor(window))
    shown.inner =
        std::make_unique<InnerFrame>(system_, StageOf(shown).port(), window, start_.barHeight);
  // Places the inner frame before the pane is created, since CornerOf needs its position.
  Arrange(shown, window);
  // With 'f', the window takes the font of the last one in windows_, the current window, and later
  // keeps it when the common font changes. The first window has none to take over.
  shown.hasOwnFont = window.HasLetter('f') && !windows_.empty();
  const Lettering& lettering = shown.hasOwnFont ? windows_.back().pane->lettering() : lettering_;
  shown.pane = std::make_unique<WindowPane>(system_, PortOf(shown), CornerOf(shown, window.place),
                                            window, lettering);
  shown.pane->SetDrawingFont(drawingFont_);
  // The pane's own cell size is known only now, so the frame and the stage are fitted again.
  if (shown.hasOwnFont) {
    Arrange(shown, window);
    FitStage(shown);
  }
  windows_.push_back(std::move(shown));
  return windows_.back();
}

// Resizes the top-level window of a text window that stands alone to its cells.
void WindowView::FitStage(Shown& shown) {
  // A shared stage isn't resized, because other text windows are on it too.
  if (!shown.own) return;
  const Rectangle& place = shown.pane->place();
  const Box whole = shown.pane->PlaceOf({0, 0, place.width, place.height});
  shown.own->SetRoom({whole.width, whole.height});
  FillStage(shown);
}

// If the user has enlarged the window, its pane also covers the space beyond its cells, so that the program can
// enlarge its controls.
void WindowView::FillStage(Shown& shown) {
  const Rectangle& place = shown.pane->place();
  const Box cells = shown.pane->PlaceOf({0, 0, place.width, place.height});
  Size room = shown.own->room();
  const int bar = system_.desktop().scrollBar;
  // A scroll bar needed in one direction takes space from the other. If cells need 640 x 400 and
  // the room is 600 x 410, a bar of 17 leaves a height of 393, so the second test, which must come
  // after this one, finds that a vertical bar is needed too.
  if (room.width < cells.width) room.height -= bar;
  if (room.height < cells.height) room.width -= bar;
  // Never less than the cells, so that the hidden part can be scrolled to.
  room = {std::max(cells.width, room.width), std::max(cells.height, room.height)};
  shown.own->port().SetExtent(room);
  shown.pane->Extend(room);
}

// Null tells callers that the frame isn't one of this view's, which HasFrame and Resized rely on.
const Stage* WindowView::StageOf(ui::Id frame) const {
  if (main_.frame().id() == frame) return &main_;
  for (const Shown& shown : windows_)
    if (shown.own && shown.own->frame().id() == frame) return shown.own.get();
  return nullptr;
}

bool WindowView::IsFrameOf(int number, ui::Id frame) const {
  return std::ranges::any_of(windows_, [&](const Shown& shown) {
    return shown.own && shown.pane->number == number && shown.own->frame().id() == frame;
  });
}

// Creates the window's pane and stage if they don't exist yet, like everything that goes through
// Find.
ui::Frame& WindowView::FrameOf(const TextWindow& window) {
  return StageOf(Find(window)).frame();
}

// Requires at least one window, because back() is undefined for an empty vector.
ui::Frame& WindowView::currentFrame() {
  return StageOf(windows_.back()).frame();
}

InnerFrame* WindowView::InnerFrameOf(ui::Id view) const {
  for (const Shown& shown : windows_)
    if (shown.inner && shown.inner->pane().id() == view) return shown.inner.get();
  return nullptr;
}

TextWindow* WindowView::WindowOf(const Screen& screen, ui::Id view) const {
  for (const Shown& shown : windows_) {
    const bool isFrame = shown.inner && shown.inner->pane().id() == view;
    if (!isFrame && !shown.pane->Has(view)) continue;
    // The entry only has the serial number. If the screen no longer has a window with it, the
    // result is null although the pane still exists.
    for (const auto& window : screen.windows())
      if (window->serial == shown.pane->serial) return window.get();
  }
  return nullptr;
}

bool WindowView::HasPane(ui::Id view) const {
  return std::ranges::any_of(windows_, [&](const Shown& shown) { return shown.pane->Has(view); });
}

bool WindowView::CellAt(ui::Id pane, Point place, Point& cell) const {
  for (const Shown& shown : windows_) {
    if (!shown.pane->Has(pane)) continue;
    // Uses the pane's own cell size, which can differ from the common one. `cell` stays unchanged
    // if no pane matches.
    cell = shown.pane->CellAt(place);
    return true;
  }
  return false;
}

Box WindowView::WordAt(const Screen& screen, ui::Id pane, Point cell) const {
  const TextWindow* window = WindowOf(screen, pane);
  // Without a window, -1 makes the range check below return an empty box before `window` is used.
  const int at = window ? cell.x - window->place.column : -1;
  const int line = window ? cell.y - window->place.line : -1;
  if (at < 0 || line < 0 || at >= window->place.width || line >= window->place.height) return {};
  const Cell* row = window->Row(line);
  // Only blanks separate words. In "cd docs", column 4 gives columns 3 to 6. The blank at column 2
  // selects "cd" before it, and a blank after another blank gives a width of 0.
  int first = at, last = at;
  while (first > 0 && row[first - 1].character != ' ') --first;
  while (last < window->place.width && row[last].character != ' ') ++last;
  return {window->place.column + first, cell.y, last - first, 1};
}

// The first bar that knows the view wins; once a section is found, the remaining bars aren't
// asked.
int WindowView::BarSectionAt(ui::Id bar, int x) const {
  int section = main_.bar().SectionAt(bar, x);
  for (const Shown& shown : windows_) {
    if (section < 0 && shown.own) section = shown.own->bar().SectionAt(bar, x);
    if (section < 0 && shown.inner) section = shown.inner->bar().SectionAt(bar, x);
  }
  return section;
}

// --- Sizes ---

ConsoleSize WindowView::Room() const {
  // Counts whole cells only, but never reports less than the smallest screen, even if the window
  // is smaller.
  const Size room = main_.RoomForText();
  return {std::max(room.width / cell().width, Screen::kLeastColumns),
          std::max(room.height / cell().height, Screen::kLeastLines)};
}

TextWindow* WindowView::Resized(Screen& screen, const ui::Event& event) {
  Stage* stage = StageOf(event.source);
  if (!stage) return nullptr;
  const auto state = static_cast<ui::FrameState>(event.code);
  // A minimised frame skips the stage's own handling, so its size isn't passed on. Otherwise,
  // false from the stage ends the work here.
  if (state != ui::kMinimised && !stage->Resized({event.x, event.y}, state)) return nullptr;
  if (onCellSize) onCellSize();  // updates controls on bars and at the edges
  // The main stage belongs to no entry, so a change of the main window ends with null after
  // onCellSize has run.
  for (Shown& shown : windows_) {
    if (shown.own.get() != stage) continue;
    FillStage(shown);
    return WindowOf(screen, shown.pane->pane().id());
  }
  return nullptr;
}

ShownWindow WindowView::Measure(const TextWindow& window) {
  ShownWindow measures{.columns = window.place.width, .lines = window.place.height};
  const Shown& shown = Find(window);
  const Stage& stage = StageOf(shown);
  const Size cell = shown.pane->lettering().cell, room = stage.room();
  measures.state = stage.frame().state();
  measures.restored = stage.frame().place();
  measures.place = measures.restored;
  if (shown.own) {
    measures.room = {room.width / cell.width, room.height / cell.height};
    // Counts the cells that the user can see: a room of 500 with cells of 8 shows 62 of 80
    // columns. The window must be at least one cell wide and high, as clamp needs ordered limits.
    measures.columns = std::clamp(measures.room.width, 1, window.place.width);
    measures.lines = std::clamp(measures.room.height, 1, window.place.height);
  } else if (shown.inner) {
    const Size cells = shown.inner->visible();
    measures.columns = cells.width;
    measures.lines = cells.height;
    // The inner frame has a state of its own, while `restored` stays the place of the surrounding
    // top-level window.
    measures.state = shown.inner->state();
    const Point at = PlaceOnStage(shown, window.place);
    measures.place = {measures.place.x + at.x, measures.place.y + at.y, cells.width * cell.width,
                      cells.height * cell.height};
  } else {
    const Box inside = shown.pane->PlaceOf({0, 0, window.place.width, window.place.height});
    measures.place = {measures.place.x + inside.x, measures.place.y + inside.y, inside.width,
                      inside.height};
  }
  // A window that shares a stage can't grow by itself, so its room is what it shows now.
  if (!shown.own) measures.room = {measures.columns, measures.lines};
  return measures;
}

// Moves a window without a title bar to its cells relative to the main window.
void WindowView::PlaceBesideMain(Shown& shown) {
  // Call it only for windows with a stage of their own. Unlike MakeStage, it doesn't move the
  // window back onto the screen, so the distance to the main window is kept.
  const Rectangle& at = shown.pane->place();
  const Point main = main_.frame().corner();
  const Size size = shown.own->frame().size();
  shown.own->frame().Place({std::max(main.x, 0) + at.column * cell().width,
                            std::max(main.y, 0) + at.line * cell().height, size.width,
                            size.height});
}

void WindowView::Repaint() {
  for (Shown& shown : windows_) {
    // Passing the pane its own lettering redoes its layout without changing the font.
    shown.pane->Resize(shown.pane->lettering());
    if (shown.inner) shown.inner->Repaint();
  }
  main_.Place();
}

void WindowView::ShowLight(bool on) {
  // Light colours make no difference on a desktop that isn't dark, so isLight_ stays false there
  // and switching them off later does nothing.
  if (on == isLight_ || (on && !system_.desktop().isDark)) return;
  isLight_ = on;
  // The system changes its colours first, so that Repaint already works with the new ones.
  system_.ShowLight(on);
  Repaint();
  if (onCellSize) onCellSize();  // controls that draw themselves use the desktop's colours too
}

void WindowView::SetIcon(Screen& screen, const Picture& icon, bool ofAll) {
  Shown& current = Find(screen.window());
  // SetTitle takes title and icon together, so the existing title is passed again. A window
  // without its own stage changes the main icon; with ofAll, a window that stands alone changes
  // both.
  if (ofAll || !current.own) main_.frame().SetTitle(start_.title, icon);
  if (current.own) current.own->frame().SetTitle(screen.window().title, icon);
}

}  // namespace vlt
