/*
 * Keeps a stack of text windows and composes them into one picture of cells. The windows are
 * ordered from bottom to top, and printing and cursor movements go to the current one at the end.
 * Operations that move, cover or remove windows mark the affected screen lines in `stale_`;
 * Compose rebuilds just these lines and collects them in `unseen_`, until Refresh hands them to
 * the caller. Output starts out as a plain flow of lines, and TakeOver ends this state before
 * anything that needs the screen as a whole.
 */
#include "terminal/screen.h"

#include <algorithm>
#include <utility>

#include "base/error.h"

namespace vlt {

Screen::Screen(int columns, int lines, Attributes fresh)
    : columns_(std::clamp(columns, 1, kMost)),
      lines_(std::clamp(lines, 1, kMost)),
      fresh_(fresh),
      picture_(static_cast<size_t>(columns_ * lines_)) {
  windows_.push_back(std::make_unique<TextWindow>(1, Rectangle{0, 0, columns_, lines_}, fresh_));
  // The base window can change its position in the stack, so it is recognized by this pointer and
  // not by its index.
  base_ = windows_.front().get();
}

void Screen::Resize(int columns, int lines) {
  columns = std::clamp(columns, 1, kMost);
  lines = std::clamp(lines, 1, kMost);
  // Other windows have places that were computed for the old size, so the size changes only while
  // the base window is alone.
  if (!IsBaseAlone() || (columns == columns_ && lines == lines_)) return;
  if (beforeTakeOver) beforeTakeOver();
  TextWindow& old = window();
  TextWindow base(old.number, Rectangle{0, 0, columns, lines}, old.normal);
  base.attributes = old.attributes;
  base.modes = old.modes;
  base.switches = old.switches;
  base.keys = old.keys;
  // If the new screen has fewer lines, those around the cursor are kept and lines at the top are lost.
  int lost = std::max(0, old.area().line + old.line() - (lines - 1));
  for (int line = 0; line < std::min(lines, lines_ - lost); ++line)
    std::copy_n(old.Row(line + lost), std::min(columns, columns_), &base.Change(0, line));
  base.MoveTo(std::min(old.column(), columns - 1), old.area().line + old.line() - lost);
  // The contents are replaced within the same object, so `base_` and other pointers to the window
  // remain valid.
  old.Become(std::move(base));
  columns_ = columns;
  lines_ = lines;
  picture_.assign(static_cast<size_t>(columns * lines), Cell{});
}

// Returns normally if errors are ignored, so callers must leave their own method without doing the
// work.
void Screen::Refuse() const {
  if (!IgnoresErrors()) Fail(Error::Position);
}

// --- Windows ---

Screen::Windows::iterator Screen::Find(int number) {
  return std::find_if(windows_.begin(), windows_.end(),
                      [number](const auto& window) { return window->number == number; });
}

bool Screen::HasWindow(int number) const {
  return std::any_of(windows_.begin(), windows_.end(),
                     [number](const auto& window) { return window->number == number; });
}

// Checks a requested window number, or finds the lowest free one if `wanted` is 0. Number 0 is
// marked as used, so that the search passes over it: with windows 1 and 2 open, it ends at 3.
int Screen::FreeNumber(int wanted) const {
  std::bitset<256> used;
  used.set(0);
  for (const auto& window : windows_) used.set(static_cast<size_t>(window->number));
  if (wanted == 0)
    while (used.test(static_cast<size_t>(wanted))) ++wanted;
  bool allowed = wanted <= kHighestNumber || wanted == kSystemNumber;
  if (!allowed || used.test(static_cast<size_t>(wanted))) Fail(Error::Window);
  return wanted;
}

// Windows may extend beyond the screen, so their lines are limited to those that exist.
void Screen::MarkCovered(const TextWindow& window) {
  for (int line = std::max(0, window.place.line); line < std::min(lines_, window.place.bottom());
       ++line)
    stale_.set(static_cast<size_t>(line));
}

void Screen::Open(const WindowRequest& request) {
  const bool standsAlone = request.kind == window_mnemonic::kStandAloneWindow;
  const TextWindow& below = window();
  Rectangle place = request.place;
  std::optional<std::string> title = request.title;
  const bool hasNoBar = request.letters.find('h') != std::string::npos;
  if (!title && standsAlone && !hasNoBar) title = "Varlenta";
  bool framed = title.has_value();
  // In extended mode, a window too small for a frame is opened without one. Otherwise the size
  // check below refuses it.
  if (framed && (below.modes & kExtended) && (place.width <= 2 || place.height <= 2))
    framed = false;
  int frame = framed ? 2 : 0;
  // A frame takes one cell on each side, so a framed window needs at least 3 columns and 3 lines.
  if (place.width <= frame || place.height <= frame || place.width > kMost || place.height > kMost)
    return Refuse();
  // This can fail, so it comes before any change to the screen.
  int number = FreeNumber(request.number);
  // In a hidden base window, the new window would be invisible.
  const bool isInner = request.kind == window_mnemonic::kInnerWindow || isBaseHidden ||
                       request.letters.find('c') != std::string::npos;
  const TextWindow* inside = nullptr;
  // The position of an inner window counts from the usable area of the current window. It belongs
  // to the nearest window that stands alone: the current one, or the one that the current window
  // is inside.
  if (isInner && !standsAlone) {
    inside = below.standsAlone ? &below : below.inside;
    place.column += below.place.column + below.area().column;
    place.line += below.place.line + below.area().line;
  }

  auto window = std::make_unique<TextWindow>(number, place, below.attributes);
  window->serial = ++lastSerial_;
  window->modes = below.modes;
  if (!(below.modes & kExtended)) window->normal = below.attributes.ColoursOnly();
  // The picture may contain popups. Their lines are marked and composed without them, so that
  // their text isn't copied into the new window.
  TakeOver();
  // A new window initially shows the text that it covers.
  for (const TextWindow* cover : covers_) MarkCovered(*cover);
  Compose(false);
  for (int line = std::max(0, place.line); line < std::min(lines_, place.bottom()); ++line)
    for (int column = std::max(0, place.column); column < std::min(columns_, place.right());
         ++column)
      window->Change(column - place.column, line - place.line) = Row(line)[column];
  window->standsAlone = standsAlone;
  window->inside = inside;
  window->letters = request.letters;
  window->passesFontOn = below.passesFontOn;
  if (below.passesFontOn && !window->HasLetter('f')) window->letters += 'f';
  window->shownSize = {place.width, place.height};
  window->group = window->IsJoined() ? below.group : ++lastGroup_;
  if (framed) {
    window->title = *title;
    hasOwnFrames ? window->DrawFrame() : window->ClearFrame();
    if (hasOwnFrames && standsAlone && !window->title.empty()) window->DrawTitleBar();
    // The usable area lies inside the frame: a place of 80 by 25 cells leaves 78 by 23.
    window->frameless = {1, 1, place.width - 2, place.height - 2};
    window->SetArea(window->frameless);
  }
  windows_.push_back(std::move(window));
  // The composition above has removed the popups from the picture, so their lines must be composed
  // again.
  for (const TextWindow* cover : covers_) MarkCovered(*cover);
}

// Only the pointer is kept: the caller owns the window and must call Uncover before destroying it.
void Screen::Cover(TextWindow& window) {
  TakeOver();
  covers_.push_back(&window);
}

void Screen::Uncover(const TextWindow& window) {
  std::erase(covers_, &window);
  MarkCovered(window);
}

// Windows inside a closed window stay open.
void Screen::Leave(const TextWindow& gone) {
  for (const auto& window : windows_)
    if (window->inside == &gone) window->inside = nullptr;
}

// The base window can't be removed. `onFirstKept` is told about the attempt before it fails.
void Screen::Remove(Windows::iterator window) {
  if (window->get() == base_) {
    if (onFirstKept) onFirstKept();
    Fail(Error::NotAllowed);
  }
  Leave(**window);
  MarkCovered(**window);
  // Pointers to the window and its lines are dealt with first, because this destroys it.
  windows_.erase(window);
  if (onOtherWindow) onOtherWindow();
}

void Screen::DropCurrent() {
  Remove(windows_.end() - 1);
}

void Screen::Drop(int number) {
  auto window = Find(number);
  if (window == windows_.end()) Fail(Error::Window);
  Remove(window);
}

void Screen::SetAside() {
  const auto window = Find(kSystemNumber);
  if (window == windows_.end()) return;
  // The window object itself survives, so windows inside it keep a valid pointer until DropAside.
  aside_ = std::move(*window);
  windows_.erase(window);
  MarkCovered(*aside_);
  if (onOtherWindow) onOtherWindow();
}

void Screen::BringBack() {
  if (!aside_) return;
  windows_.push_back(std::move(aside_));
  MarkCovered(*windows_.back());
  if (onOtherWindow) onOtherWindow();
}

void Screen::DropAside() {
  if (aside_) Leave(*aside_);
  aside_.reset();
}

// The base window isn't necessarily at the bottom. If it is the last one, the window before it is
// removed instead.
void Screen::DropAll() {
  while (!IsBaseAlone()) Remove(windows_.end() - (windows_.back().get() == base_ ? 2 : 1));
}

void Screen::BringForward(int number) {
  auto window = Find(number);
  if (window == windows_.end()) Fail(Error::Window);
  // The other windows keep their order: bringing 2 forward turns 1, 2, 3, 4 into 1, 3, 4, 2.
  std::rotate(window, window + 1, windows_.end());
  MarkCovered(*windows_.back());
  if (onOtherWindow) onOtherWindow();
}

void Screen::Move(int number, int column, int line) {
  constexpr int kInSight = 4;  // columns
  auto window = Find(number);
  if (window == windows_.end()) return;
  Rectangle& place = (*window)->place;
  const TextWindow* inside = (*window)->inside;
  const Rectangle room = inside ? inside->place : Rectangle{0, 0, columns_, lines_};
  // Lines are marked at the old place and again at the new one, because both look different
  // afterwards.
  MarkCovered(**window);
  // At least 4 columns stay in sight: on 80 columns, a window 20 wide can begin from column -16 to
  // 76. Its top line always stays in the room.
  place.column =
      std::max(std::min(column, room.right() - kInSight), room.column + kInSight - place.width);
  place.line = std::clamp(line, room.line, room.bottom() - 1);
  MarkCovered(**window);
}

void Screen::Exchange() {
  if (IsBaseAlone()) Fail(Error::NotAllowed);
  std::swap(windows_.back(), windows_[windows_.size() - 2]);
  MarkCovered(*windows_.back());
  if (onOtherWindow) onOtherWindow();
}

void Screen::Duplicate() {
  TakeOver();
  int number = 0;
  // The copy gets the number after the highest one in use. If that is too high, the search goes
  // down from the highest number allowed.
  for (const auto& window : windows_) number = std::max(number, window->number + 1);
  if (number > kHighestNumber)
    for (number = kHighestNumber; HasWindow(number);) --number;
  auto copy = std::make_unique<TextWindow>(window());
  copy->number = FreeNumber(number);
  copy->serial = ++lastSerial_;
  // The copied pointers refer to layers of the original window, which the copy must not show as
  // its own.
  copy->layers.clear();
  copy->MarkAll();
  windows_.push_back(std::move(copy));
}

// The current window gets the whole screen and the initial attributes, but keeps its number and
// modes.
void Screen::Reset() {
  TakeOver();
  TextWindow& old = window();
  MarkCovered(old);
  TextWindow fresh(old.number, Rectangle{0, 0, columns_, lines_}, fresh_);
  fresh.modes = old.modes;
  old.Become(std::move(fresh));
}

// --- Printing ---

void Screen::Print(std::string_view characters) {
  TextWindow& w = window();
  bool continues = false;
  while (!characters.empty()) {
    // Put takes what fits on the line and returns the number of characters used.
    const size_t count = w.Put(characters, continues);
    const bool isText = characters.substr(0, count).find_first_not_of(' ') != characters.npos;
    // This is a line of the screen, and it must be computed before a line feed moves the cursor.
    const int line = w.place.line + w.area().line + w.line();
    if (isText) printed_.Add({line, line, line});
    characters.remove_prefix(count);
    // Filling the last column starts a new line at once, even if no characters follow. Without
    // wrapping, the cursor goes back to the last column, and further characters overwrite that
    // cell.
    if (w.column() <= w.lastColumn()) continue;
    continues = !(w.modes & kNoWrap);
    if (continues)
      LineFeed();
    else
      w.MoveTo(w.lastColumn(), w.line());
  }
}

void Screen::LineFeed() {
  TextWindow& w = window();
  if (w.line() < w.lastLine()) return w.MoveTo(0, w.line() + 1);
  // Without scrolling, output continues in the top left corner.
  if (w.modes & kNoScroll) return MoveTo(0, 0);
  ScrollUp();
  w.MoveTo(0, w.line());
}

void Screen::ScrollUp() {
  TextWindow& w = window();
  // The top line is kept only if the usable area is the whole screen. Lines scrolled in smaller
  // windows are lost.
  if (keepScrolled && w.area().width == columns_ && w.area().height == lines_ &&
      w.place.column == 0 && w.place.line == 0)
    scrolled.emplace_back(w.Row(0), w.Row(0) + columns_);
  w.ScrollUp();
}

void Screen::MoveTo(int column, int line) {
  TextWindow& w = window();
  if (column < 0 || line < 0 || column > w.lastColumn() || line > w.lastLine()) return Refuse();
  // Moving up means that the output is no longer a plain flow of lines.
  if (line < w.line()) TakeOver();
  w.MoveTo(column, line);
}

void Screen::Clear() {
  TakeOver();
  window().Clear();
}

// The callback runs only for the first call, while `flowing_` is still set.
void Screen::TakeOver() {
  if (!flowing_) return;
  if (beforeTakeOver) beforeTakeOver();
  flowing_ = false;
}

// --- The picture ---

void Screen::Compose(bool withCovers) {
  std::vector<TextWindow*> shown;
  for (const auto& window : windows_) shown.push_back(window.get());
  if (withCovers) shown.insert(shown.end(), covers_.begin(), covers_.end());
  // Changes of all windows are collected before any line is composed, because a change in one
  // window requires the whole line to be built again. A hidden layer stays stale until it is
  // shown.
  for (TextWindow* window : shown) {
    for (Layer* layer : window->layers)
      if (layer->shown && std::exchange(layer->isStale, false)) layer->paint();
    auto [first, last] = window->TakeChanges();
    for (int line = std::max(0, first + window->place.line);
         line <= std::min(lines_ - 1, last + window->place.line); ++line)
      stale_.set(static_cast<size_t>(line));
  }
  for (int line = 0; line < lines_; ++line) {
    if (!stale_.test(static_cast<size_t>(line))) continue;
    Cell* row = &picture_[static_cast<size_t>(line * columns_)];
    // Going from bottom to top, later windows overwrite earlier ones, and layers overwrite the
    // text of their own window.
    for (const TextWindow* window : shown) {
      const Rectangle& place = window->place;
      if (line < place.line || line >= place.bottom()) continue;
      // For a window 20 wide at column -16, cells 16 to 19 go to columns 0 to 3.
      int from = std::max(0, place.column), to = std::min(columns_, place.right());
      if (from < to)
        std::copy_n(window->Row(line - place.line) + (from - place.column), to - from, row + from);
      for (Layer* layer : window->layers) {
        const int inside = line - place.line - layer->place.line;
        if (!layer->shown || inside < 0 || inside >= layer->place.height) continue;
        const int left = place.column + layer->place.column;
        // Layers are also cut off at the edges of their window.
        const int first = std::max(from, left), last = std::min(to, left + layer->place.width);
        if (first < last)
          std::copy_n(layer->Row(inside) + (first - left), last - first, row + first);
      }
    }
  }
  // Compose also runs when a window is opened, without displaying anything. Its lines are
  // remembered here for the next Refresh.
  unseen_ |= stale_;
  stale_.reset();
}

std::bitset<Screen::kMost> Screen::Refresh() {
  Compose();
  return std::exchange(unseen_, {});
}

// The window's place, its usable area and the cursor are added: 10 + 1 + 5 = 16 for a framed
// window at column 10.
int Screen::cursorColumn() const {
  const TextWindow& w = window();
  return w.place.column + w.area().column + w.column();
}

int Screen::cursorLine() const {
  const TextWindow& w = window();
  return w.place.line + w.area().line + w.line();
}

}  // namespace vlt
