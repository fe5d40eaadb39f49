#include "window/window_view.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "drawing/mnemonic_data.h"
#include "drawing/text.h"
#include "drawing/window_mnemonics.h"

namespace vlt {

using State = ui::ViewState;

static ui::FrameLook LookOfMain(const WindowStart& start) {
  return {.title = start.title, .place = {start.place.x, start.place.y}, .hasMenuButton = true};
}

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
      staysHidden_(start.isHidden),
      allStayHidden_(start.isHidden) {
  FitCaptions();
  // A size that people gave it holds as many cells as then, whatever the letters are now.
  const Size then = start.cell == Size() ? Size{cell().width, lettering_.letterHeight} : start.cell;
  const Box& place = start.place;
  main_.SetRoom(place.IsEmpty() ? Size{columns * cell().width, lines * cell().height}
                                : Size{place.width * cell().width / then.width,
                                       place.height * cell().height / then.height});
  main_.bar().SetCellWidth(cell().width);
}

WindowView::~WindowView() {
  const bool isPeoples = main_.HasOwnSize() || main_.frame().state() == ui::kMaximised;
  if (onEnd) onEnd(main_.frame(), main_.room(), cell(), isPeoples);
}

Lettering WindowView::Measure(const Font& font, bool boldForeground) {
  return MeasureLettering(system_.NewPane(main_.port(), {0, 0, 1, 1})->canvas(), font,
                          boldForeground);
}

Lettering WindowView::MeasureNext(const Font& font, bool boldForeground) {
  Lettering lettering = Measure(font, boldForeground);
  lettering.counted = counted_;
  return lettering;
}

// Captions, headings and bars grow with the letters: somebody with weak eyes needs them as well.
void WindowView::FitCaptions() {
  Font font = usualCaptions_;
  font.height = font.height * cell().height / usualHeight_;
  if (font != system_.desktop().menuFont) system_.ChooseFonts(font, {});
}

// --- The windows ---

// The letters with which a program has opened it say what its frame offers.
std::unique_ptr<Stage> WindowView::MakeStage(const TextWindow& window) {
  const Rectangle& at = window.place;
  const bool resizable = window.IsResizable();
  const Size whole{at.width * cell().width, at.height * cell().height};
  // Programs count on a main window in the corner of the screen; desktops put it elsewhere.
  if (!isShown_ && !staysHidden_ && start_.place.x < 0) CentreMain();
  const Point main = main_.frame().corner();
  const Box place =
      MovedInside({std::max(main.x, 0) + at.column * cell().width,
                   std::max(main.y, 0) + at.line * cell().height, whole.width, whole.height},
                  system_.desktop());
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

// Where the desktop puts it is not known before it is there, and what opens together with it stands over it.
void WindowView::CentreMain() {
  const std::vector<Box>& screens = system_.desktop().screens;
  if (screens.empty()) return;
  const Box& screen = screens.front();
  const Size size = main_.frame().size();
  main_.frame().Place({screen.x + std::max(screen.width - size.width, 0) / 2,
                       screen.y + std::max(screen.height - size.height, 0) / 2, size.width,
                       size.height});
}

Point WindowView::PlaceOnStage(const Shown& shown, const Rectangle& place) const {
  return {(place.column - shown.corner.x) * cell().width,
          (place.line - shown.corner.y) * cell().height};
}

// In the view in which the pane stands.
Point WindowView::CornerOf(const Shown& shown, const Rectangle& place) const {
  if (shown.own) return {};
  return shown.inner ? shown.inner->corner() : PlaceOnStage(shown, place);
}

void WindowView::Arrange(Shown& shown, const TextWindow& window) {
  const Rectangle& place = window.place;
  if (shown.inner)
    shown.inner->Place(window, PlaceOnStage(shown, place),
                       shown.pane ? shown.pane->lettering().cell : cell());
  if (shown.pane) shown.pane->Move(CornerOf(shown, place), place);
}

WindowView::Shown& WindowView::Find(const TextWindow& window) {
  auto found = std::ranges::find_if(
      windows_, [&](const Shown& shown) { return shown.pane->serial == window.serial; });
  if (found != windows_.end()) {
    if (found->pane->place() != window.place || found->inner) Arrange(*found, window);
    return *found;
  }
  Shown shown;
  if (window.standsAlone) shown.own = MakeStage(window);
  shown.isTied = window.standsAlone && (!window.HasFrame() || window.HasLetter('h'));
  if (window.inside) {
    shown.around = Find(*window.inside).own;
    shown.corner = {window.inside->place.column, window.inside->place.line};
  }
  if (InnerFrame::IsNeededFor(window))
    shown.inner =
        std::make_unique<InnerFrame>(system_, StageOf(shown).port(), window, start_.barHeight);
  Arrange(shown, window);
  shown.hasOwnFont = window.HasLetter('f') && !windows_.empty();
  const Lettering& lettering = shown.hasOwnFont ? windows_.back().pane->lettering() : lettering_;
  shown.pane = std::make_unique<WindowPane>(system_, PortOf(shown), CornerOf(shown, window.place),
                                            window, lettering);
  shown.pane->SetDrawingFont(drawingFont_);
  if (shown.hasOwnFont) {
    Arrange(shown, window);
    FitStage(shown);
  }
  windows_.push_back(std::move(shown));
  return windows_.back();
}

// To its cells, where it stands alone.
void WindowView::FitStage(Shown& shown) {
  if (!shown.own) return;
  const Rectangle& place = shown.pane->place();
  const Box whole = shown.pane->PlaceOf({0, 0, place.width, place.height});
  shown.own->port().SetExtent({whole.width, whole.height});
  shown.own->SetRoom({whole.width, whole.height});
}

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

ui::Frame& WindowView::FrameOf(const TextWindow& window) {
  return StageOf(Find(window)).frame();
}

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
    cell = shown.pane->CellAt(place);
    return true;
  }
  return false;
}

Box WindowView::WordAt(const Screen& screen, ui::Id pane, Point cell) const {
  const TextWindow* window = WindowOf(screen, pane);
  const int at = window ? cell.x - window->place.column : -1;
  const int line = window ? cell.y - window->place.line : -1;
  if (at < 0 || line < 0 || at >= window->place.width || line >= window->place.height) return {};
  const Cell* row = window->Row(line);
  int first = at, last = at;
  while (first > 0 && row[first - 1].character != ' ') --first;
  while (last < window->place.width && row[last].character != ' ') ++last;
  return {window->place.column + first, cell.y, last - first, 1};
}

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
  const Size room = main_.RoomForText();
  return {std::max(room.width / cell().width, Screen::kLeastColumns),
          std::max(room.height / cell().height, Screen::kLeastLines)};
}

TextWindow* WindowView::Resized(Screen& screen, const ui::Event& event) {
  Stage* stage = StageOf(event.source);
  if (!stage) return nullptr;
  const auto state = static_cast<ui::FrameState>(event.code);
  if (state != ui::kMinimised && !stage->Resized({event.x, event.y}, state)) return nullptr;
  if (onCellSize) onCellSize();  // what stands on bars and at edges goes by them
  for (const Shown& shown : windows_)
    if (shown.own.get() == stage) return WindowOf(screen, shown.pane->pane().id());
  return nullptr;
}

ShownWindow WindowView::Measure(const TextWindow& window) const {
  ShownWindow measures{.columns = window.place.width, .lines = window.place.height};
  for (const Shown& shown : windows_) {
    if (shown.pane->serial != window.serial) continue;
    const Stage& stage = StageOf(shown);
    const Size cell = shown.pane->lettering().cell, room = stage.room();
    measures.state = stage.frame().state();
    measures.restored = stage.frame().place();
    measures.place = measures.restored;
    if (shown.own) {
      measures.columns = std::clamp(room.width / cell.width, 1, window.place.width);
      measures.lines = std::clamp(room.height / cell.height, 1, window.place.height);
    } else if (shown.inner) {
      const Size cells = shown.inner->visible();
      measures.columns = cells.width;
      measures.lines = cells.height;
      measures.state = shown.inner->state();
      const Point at = PlaceOnStage(shown, window.place);
      measures.place = {measures.place.x + at.x, measures.place.y + at.y, cells.width * cell.width,
                        cells.height * cell.height};
    } else {
      const Box inside = shown.pane->PlaceOf({0, 0, window.place.width, window.place.height});
      measures.place = {measures.place.x + inside.x, measures.place.y + inside.y, inside.width,
                        inside.height};
    }
  }
  return measures;
}

void WindowView::SetLettering(const Font& font, bool boldForeground) {
  const Size before = cell(), room = main_.wished();
  lettering_ = MeasureNext(font, boldForeground);
  const Size now = cell();
  FitCaptions();
  main_.bar().SetCellWidth(now.width);
  for (Shown& shown : windows_) {
    if (!shown.hasOwnFont) shown.pane->Resize(lettering_);
    const Rectangle& place = shown.pane->place();
    shown.pane->Move(CornerOf(shown, place), place);
    FitStage(shown);
  }
  extent_ = {};
  if (before == now) return;
  main_.SetRoom({room.width / before.width * now.width, room.height / before.height * now.height});
  for (Shown& shown : windows_)
    if (shown.isTied) PlaceBesideMain(shown);
  if (onCellSize) onCellSize();
}

// It keeps to the cells of the main window beside which it opened.
void WindowView::PlaceBesideMain(Shown& shown) {
  const Rectangle& at = shown.pane->place();
  const Point main = main_.frame().corner();
  const Size size = shown.own->frame().size();
  shown.own->frame().Place({std::max(main.x, 0) + at.column * cell().width,
                            std::max(main.y, 0) + at.line * cell().height, size.width,
                            size.height});
}

void WindowView::Repaint() {
  for (Shown& shown : windows_) {
    shown.pane->Resize(shown.pane->lettering());
    if (shown.inner) shown.inner->Repaint();
  }
  main_.Place();
}

void WindowView::ShowLight(bool on) {
  if (on == isLight_ || (on && !system_.desktop().isDark)) return;
  isLight_ = on;
  system_.ShowLight(on);
  Repaint();
  if (onCellSize) onCellSize();  // what controls draw has the desktop's colours too
}

// --- Fonts and icons that programs choose ---

Font WindowView::MakeFont(std::string_view text, const Font& inForce) const {
  const std::optional<FontWish> wish = ParseFontText(text);
  const ui::Desktop& desktop = system_.desktop();
  if (!wish) return inForce;
  return vlt::MakeFont(*wish,
                       {.lineHeight = lettering_.letterHeight,
                        .usual = usualFont_,
                        .system = desktop.menuFont,
                        .menu = desktop.menuFont},
                       inForce);
}

Font WindowView::MakeCellFont(std::string_view text, const Font& inForce) const {
  Font font = MakeFont(text, inForce);
  font.height = std::clamp<double>(font.height, 1, kLargestLetters);
  return font;
}

void WindowView::SetFont(Screen& screen, FontUse use, std::string_view text) {
  Shown& shown = Find(screen.window());
  const bool isUsual = text.starts_with('*') && text.size() == 1;
  switch (use) {
    case FontUse::kText: {
      const Font font = isUsual ? usualFont_ : MakeCellFont(text, shown.pane->lettering().font);
      shown.hasOwnFont = font != lettering_.font;
      shown.pane->Resize(MeasureNext(font, lettering_.boldForeground));
      FitStage(shown);
      if (onCellSize) onCellSize();
      break;
    }
    case FontUse::kUsualText:
      usualFont_ = isUsual ? system_.desktop().fixedFont : MakeCellFont(text, usualFont_);
      SetLettering(usualFont_, lettering_.boldForeground);
      break;
    case FontUse::kDrawings:
      shown.pane->SetDrawingFont(isUsual ? drawingFont_ : MakeFont(text, drawingFont_));
      break;
    case FontUse::kUsualDrawings:
      drawingFont_ = isUsual ? system_.desktop().fixedFont : MakeFont(text, drawingFont_);
      break;
  }
}

std::string WindowView::FontOf(Screen& screen, FontUse use) {
  const WindowPane& pane = *Find(screen.window()).pane;
  const Font& font = use == FontUse::kText        ? pane.lettering().font
                     : use == FontUse::kUsualText ? usualFont_
                     : use == FontUse::kDrawings  ? pane.drawingFont()
                                                  : drawingFont_;
  return font == system_.desktop().fixedFont ? "*" : FontText(font, lettering_.letterHeight);
}

std::optional<Size> WindowView::TextSize(Screen& screen, std::string_view text,
                                         std::string_view font, int width) {
  constexpr int kUnits = 16;
  WindowPane& pane = *Find(screen.window()).pane;
  const Size letter = pane.lettering().cell;
  const int cell = letter.width;
  const Font inForce = pane.FontInForce();
  const Size size = MeasureText(pane.pane().canvas(), text,
                                font.empty() ? inForce : MakeFont(font, pane.drawingFont()),
                                width * cell / kUnits);
  const auto units = [](double points, double unit) {
    constexpr double kRounding = 1e-6;
    return static_cast<int>(std::ceil(points / unit - kRounding));
  };
  return Size{
      units(size.width, double(cell) / kUnits),
      units(size.height, 1.0 * letter.height * counted_.width / (kUnits * counted_.height))};
}

void WindowView::SetIcon(Screen& screen, const Picture& icon, bool ofAll) {
  Shown& current = Find(screen.window());
  if (ofAll || !current.own) main_.frame().SetTitle(start_.title, icon);
  if (current.own) current.own->frame().SetTitle(screen.window().title, icon);
}

// --- Drawing ---

void WindowView::ShowMessage(std::string_view text) {
  ChangeBar(windows_.back(), [text](MessageBar& bar) { bar.SetMessage(text); });
}

ui::View& WindowView::OpenBar(int line) {
  const int before = main_.tools().height() + main_.bar().height();
  ui::View& bar = line == -1 ? main_.tools().Open() : main_.bar().Open(-1 - line);
  if (main_.tools().height() + main_.bar().height() != before) main_.Place();
  return bar;
}

Stage* WindowView::FilledBy(const TextWindow& window) {
  const Rectangle& place = window.place;
  if (!window.standsAlone)
    return place.column || place.line || Size{place.width, place.height} != extent_ ? nullptr
                                                                                    : &main_;
  for (const Shown& shown : windows_)
    if (shown.pane->serial == window.serial) return shown.own.get();
  return nullptr;
}

Box WindowView::PlaceOnBar(int line) const {
  return line == -1 ? main_.tools().room() : main_.bar().LineOf(-1 - line);
}

// By how much a picture of 16 by 16 points grows in its place: one that is kept as text is made for that size.
static double Growth(const PictureDrawing& picture, int cellWidth) {
  constexpr double kPoints = 16, kUnits = 16, kMost = 8;
  using Mode = PictureDrawing::Mode;
  constexpr Mode kOwnSize[] = {Mode::kCorner, Mode::kCentre, Mode::kTile};
  if (std::ranges::count(kOwnSize, picture.mode)) return 1;
  const int side = std::min(picture.to.x - picture.from.x, picture.to.y - picture.from.y);
  return std::clamp(side * cellWidth / kUnits / kPoints, 1.0, kMost);
}

bool WindowView::Draw(Screen& screen, uint8_t kind, std::string_view data) {
  Shown& shown = Find(screen.window());
  switch (kind) {
    case window_mnemonic::kShowTerminal:
      ShowTerminal(StageOf(shown), MnemonicData(data).Word());
      return true;
    case window_mnemonic::kMessage:
    case window_mnemonic::kMessageSections:
      ChangeBar(shown, [&](MessageBar& bar) { bar.Set(screen, kind, data); });
      return true;
    case window_mnemonic::kGroup:
      shown.pane->ChangeGroup(data, screen.palette);
      return true;
  }
  std::optional<Drawing> drawing = ReadDrawing(kind, data, screen.palette);
  if (!drawing) return true;
  drawing->look = screen.window().attributes;
  auto* picture = std::get_if<PictureDrawing>(&drawing->what);
  if (picture && !picture->name.empty()) {
    const double scale =
        system_.desktop().scale * Growth(*picture, shown.pane->lettering().cell.width);
    picture->picture = loadPicture(picture->name, scale);
    if (nameOfPage) picture->name = nameOfPage(picture->name);
  }
  shown.pane->Draw(*drawing, screen.palette);
  return true;
}

// A window without a bar of its own uses the main one.
void WindowView::ChangeBar(Shown& shown, const std::function<void(MessageBar&)>& change) {
  if (shown.inner && shown.inner->bar().height() > 0) return change(shown.inner->bar());
  Stage& stage = shown.own && shown.own->bar().height() > 0 ? *shown.own : main_;
  const int before = stage.bar().height();
  change(stage.bar());
  if (stage.bar().height() != before) stage.Place();
}

void WindowView::ClearDrawings(Screen& screen) {
  Find(screen.window()).pane->ClearDrawings();
}

Picture WindowView::Capture(Screen& screen) {
  Show(screen);
  return screen.window().standsAlone ? current().pane().Capture() : currentFrame().Capture();
}

// --- Showing ---

void WindowView::ShowMain() {
  if (isShown_ || staysHidden_) return;
  isShown_ = true;
  State state{.shown = State::kOn};
  if (start_.state == ui::kMinimised) state.minimised = State::kOn;
  if (start_.state == ui::kMaximised) state.maximised = State::kOn;
  main_.frame().Change(state);
}

// -2 waits: all that a program makes until its next input appears together.
void WindowView::ShowTerminal(Stage& stage, int how) {
  waits_ = how == -2;
  const bool isMain = &stage == &main_;
  if (waits_ || (how == 3 && isMain && isShown_)) return;
  State state{.shown = how == -1 ? State::kOff : State::kOn};
  if (how == 0) state.minimised = State::kOn;
  if (how == 1) state.maximised = State::kOff;
  if (how == 2) state.maximised = State::kOn;
  if (isMain) isShown_ = how != -1, staysHidden_ = how == -1;
  if (how != -1) allStayHidden_ = false;
  stage.frame().Change(state);
}

// Whoever waits now or ends has shown what there is.
void WindowView::Show(Screen& screen) {
  waits_ = false;
  Update(screen);
  main_.frame().AwaitPlace();
}

void WindowView::ShowMeanwhile(Screen& screen) {
  if (!waits_) Update(screen);
}

void WindowView::Update(Screen& screen) {
  mark.Shown();
  std::erase_if(windows_, [&](const Shown& shown) {
    const auto isShownBy = [&](const auto& w) { return w->serial == shown.pane->serial; };
    return std::ranges::none_of(screen.windows(), isShownBy) && !screen.IsAside(shown.pane->number);
  });
  const Size extent{screen.columns(), screen.lines()};
  if (extent != extent_) {
    extent_ = extent;
    main_.port().SetExtent({extent.width * cell().width, extent.height * cell().height});
  }
  ShowOrder(screen);
  main_.tools().Show();
  main_.bar().Show(screen.palette);
  ShowCaret(screen);
  ShowMain();
  current_ = screen.window().serial;
}

void WindowView::ShowOrder(Screen& screen) {
  // The current one stands at the end, and what waits aside in front of all.
  const auto first = std::stable_partition(windows_.begin(), windows_.end(), [&](const Shown& s) {
    return screen.IsAside(s.pane->number);
  });
  size_t place = static_cast<size_t>(first - windows_.begin());
  bool moved = false;
  for (const auto& window : screen.windows()) {
    Shown& shown = Find(*window);
    if (pictureOfPage) shown.pane->RenewPictures(pictureOfPage);
    shown.pane->Show(*window, mark, screen.palette);
    const bool isCurrent = window.get() == &screen.window();
    if (shown.inner) {
      shown.inner->Show(*window, isCurrent, screen.palette);
    } else {
      shown.pane->ShowFrame(*window, isCurrent, screen.palette);
    }
    if (shown.own) shown.own->bar().Show(screen.palette);
    // From the first one that has another place on, all go on top in their order.
    moved = moved || &shown != &windows_[place];
    if (moved) std::swap(shown, windows_[place]);
    Shown& here = windows_[place++];
    State state;
    if (moved) state.onTop = State::kOn;
    const bool isNew = std::exchange(here.isNew, false);
    if (isNew) state.shown = State::kOn;
    if (here.inner && isNew) here.pane->pane().Change(state);
    if (!moved && !isNew) continue;
    State onStage = state;
    if (here.own) onStage.onTop = State::kKeep;  // it is the ground for those inside it
    Outermost(here).Change(onStage);
    if (!here.own || allStayHidden_) continue;
    ShowMain();  // first, and whichever is the current one gets the keyboard
    if (!isCurrent && screen.window().inside != window.get()) state.focused = State::kOff;
    here.own->frame().Change(state);
  }
}

void WindowView::ShowCaret(const Screen& screen) {
  const TextWindow& window = screen.window();
  const Size cell = current().lettering().cell;
  Point at{window.area().column + window.column(), window.area().line + window.line()};
  if (markCaret) at = {markCaret->x - window.place.column, markCaret->y - window.place.line};
  const int x = at.x * cell.width, y = at.y * cell.height;
  Box caret;
  switch (markCaret ? Caret::kBlock : screen.caret) {
    case Caret::kHidden:
      break;
    case Caret::kBar:
      caret = {x, y, 2, cell.height};
      break;
    case Caret::kBlock:
      caret = {x, y, cell.width, cell.height};
      break;
    case Caret::kNormal:
    case Caret::kUnderline:
      caret = {x, y + cell.height - 2, cell.width, 2};
      break;
  }
  for (Shown& shown : windows_)
    if (&shown != &windows_.back()) shown.pane->pane().SetCaret({});
  current().pane().SetCaret(caret);
  // Who has scrolled away from the cursor stays there until it moves.
  const Box inPort = current().PlaceOf({at.x, at.y, 1, 1});
  if (!caret.IsEmpty() && std::exchange(caret_, inPort) != inPort)
    PortOf(windows_.back()).KeepInView(inPort);
  if (window.serial != current_ && current_ >= 0) currentFrame().Change({.focused = State::kOn});
  const bool isControls = controlTakesFocus && controlTakesFocus();
  if (!isControls) current().pane().Change({.focused = State::kOn});
}

}  // namespace vlt
