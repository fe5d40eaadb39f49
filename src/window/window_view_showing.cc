// Drawings of programs, and the display of all changes.
#include <algorithm>

#include "drawing/mnemonic_data.h"
#include "drawing/pictures.h"
#include "drawing/window_mnemonics.h"
#include "window/window_view.h"

namespace vlt {

using State = ui::ViewState;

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

// Returns how much larger than 16 by 16 points the room for a picture is. Icons described as text are made
// for that size.
static double Growth(const PictureRoom& room) {
  constexpr double kPoints = 16, kMost = 8;
  return std::clamp(std::min(room.width, room.height) / kPoints, 1.0, kMost);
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
    const double display = system_.desktop().scale;
    const double unit = shown.pane->lettering().cell.width / 16.0;
    const double scale = display * Growth(RoomOf(*picture, unit));
    picture->picture = loadPicture(picture->name, scale, RoomOf(*picture, unit * display));
    if (nameOfPage) picture->name = nameOfPage(picture->name);
  }
  shown.pane->Draw(*drawing, screen.palette);
  return true;
}

// A window without a bar uses that of the main window.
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
  if (isShown_ || screen_->isBaseHidden) return;
  isShown_ = wasShown_ = true;
  State state{.shown = State::kOn};
  if (start_.state == ui::kMinimised) state.minimised = State::kOn;
  if (start_.state == ui::kMaximised) state.maximised = State::kOn;
  main_.frame().Change(state);
}

// kShownLater delays the display, so that everything up to the program's next input appears together.
void WindowView::ShowTerminal(Stage& stage, int how) {
  using namespace window_mnemonic;
  waits_ = how == kShownLater;
  const bool isMain = &stage == &main_;
  if (waits_ || (how == 3 && isMain && isShown_)) return;
  State state{.shown = how == kNotShown ? State::kOff : State::kOn};
  if (how == 0) state.minimised = State::kOn;
  if (how == 1) state.maximised = State::kOff;
  if (how == 2) state.maximised = State::kOn;
  if (isMain) isShown_ = how != kNotShown, wasShown_ |= isShown_;
  if (how != kNotShown) allStayHidden_ = false;
  stage.frame().Change(state);
}

// Called before input and at the end: now everything must be visible.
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
  // Sorts the windows that are set aside to the front. The current window will be the last.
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
    // From the first window whose position has changed, all windows are raised in order.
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
    // The pane is the background for the windows inside it.
    if (here.own) onStage.onTop = State::kKeep;
    Outermost(here).Change(onStage);
    if (!here.own || allStayHidden_) continue;
    ShowMain();  // the main window first; the current window then gets the focus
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
  // If the user has scrolled away from the cursor, the view stays there until the cursor moves.
  const Box inPort = current().PlaceOf({at.x, at.y, 1, 1});
  if (!caret.IsEmpty() && std::exchange(caret_, inPort) != inPort)
    PortOf(windows_.back()).KeepInView(inPort);
  if (window.serial != current_ && current_ >= 0) currentFrame().Change({.focused = State::kOn});
  // Selected text is about to be copied, so the text window keeps the focus.
  const bool isControls = mark.IsEmpty() && controlTakesFocus && controlTakesFocus();
  if (!isControls) current().pane().Change({.focused = State::kOn});
}

}  // namespace vlt
