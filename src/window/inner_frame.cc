/*
 * Builds the frame of a text window from a pane for border, title and buttons, a port that scrolls
 * over the cells, and a message bar. The constructor chooses the buttons from the window's
 * letters. Place computes the layout and marks the drawing as stale, and Show repaints the pane
 * only if it is stale or the window has become current or ceased to be. Resize and SetState only
 * store values, so a call of Place must follow before they have an effect.
 */
#include "window/inner_frame.h"

#include <algorithm>

#include "window/window_frame.h"

namespace vlt {
namespace {

bool MayMaximise(const TextWindow& window) {
  return window.IsResizable() && (window.HasLetter('m') || window.HasLetter('F'));
}

// 'X' wins over everything, while 'x' and 'C' only cancel the closing that '-' would allow: "-x"
// gives false, "X-x" gives true.
bool MayClose(const TextWindow& window) {
  const bool isRefused = window.HasLetter('x') || window.HasLetter('C');
  return window.HasLetter('X') || (window.HasLetter('-') && !isRefused);
}

}  // namespace

// 'S' is enough by itself. The other reasons count only if the window has a frame, since its
// border holds the title bar and the buttons.
bool InnerFrame::IsNeededFor(const TextWindow& window) {
  if (window.standsAlone) return false;
  const bool isHandled = window.IsResizable() || window.HasLetter('-') || MayClose(window);
  return window.HasLetter('S') || (window.HasFrame() && isHandled);
}

// The sizes of 1 by 1 are placeholders until the first Place, which brings the cell size. The port
// and the bar are built in the pane, so pane_ must be declared before them.
InnerFrame::InnerFrame(ui::System& system, ui::View& inside, const TextWindow& window,
                       int barHeight)
    : system_(system),
      pane_(system.NewPane(inside, {0, 0, 1, 1})),
      port_(system.NewPort(*pane_, {0, 0, 1, 1})),
      bar_(system, *pane_, barHeight),
      isResizable_(window.IsResizable()),
      whole_{window.place.width, window.place.height},
      visible_(whole_) {
  port_->Change({.shown = ui::ViewState::kOn});
  if (window.HasLetter('S')) bar_.Open();
  // The buttons are added in their order from left to right.
  if (window.HasLetter('-')) buttons_.push_back({kMinimise, {}});
  if (MayMaximise(window)) buttons_.push_back({kMaximise, {}});
  if (MayClose(window)) buttons_.push_back({kClose, {}});
}

// Places the buttons from the right end of the title bar.
void InnerFrame::PlaceButtons() {
  // Each button is a square as high as a cell. With a width of 640 and cells 16 high, the last
  // button is at 624 and the one before it at 608.
  int x = visible_.width * cell_.width;
  for (auto button = buttons_.rbegin(); button != buttons_.rend(); ++button)
    button->place = {x -= cell_.height, 0, cell_.height, cell_.height};
}

void InnerFrame::Place(const TextWindow& window, Point corner, Size cell) {
  cell_ = cell;
  const Size whole{window.place.width, window.place.height};
  // Only a new size of the window itself makes all cells visible again, so a size set by Resize
  // survives other calls.
  if (std::exchange(whole_, whole) != whole) visible_ = whole;
  border_ = window.HasFrame() ? cell : Size();
  const int width = visible_.width * cell.width, height = visible_.height * cell.height;
  const int shownHeight = state_ == ui::kMinimised ? cell.height : height + bar_.height();
  const Box place{corner.x, corner.y, width, shownHeight};
  if (std::exchange(placed_, place) == place) return;
  pane_->Place(place);
  // With 80 by 25 cells of 8 by 16, the port is 624 by 368 at 8,16. If only 40 columns are
  // visible, it is 304 wide, but its extent remains 624, and the rest can be scrolled to.
  port_->Place(
      {border_.width, border_.height, width - 2 * border_.width, height - 2 * border_.height});
  port_->SetExtent({whole.width * cell.width - 2 * border_.width,
                    whole.height * cell.height - 2 * border_.height});
  // The bar is inside the border.
  const int edge = border_.width > 0;
  bar_.SetCellWidth(cell.width);
  bar_.Place(height - edge, width - 2 * edge, edge);
  PlaceButtons();
  isStale_ = true;
}

void InnerFrame::Show(const TextWindow& window, bool isCurrent, const Palette& palette) {
  bar_.Show(palette);
  const bool isStale = std::exchange(isStale_, false);
  // The exchange comes first in the condition, so wasCurrent_ is updated even when the pane is
  // stale.
  if (std::exchange(wasCurrent_, isCurrent) == isCurrent && !isStale) return;
  pane_->SetShadow(window.HasFrame());
  if (!window.HasFrame()) return;
  const ui::Desktop& desktop = system_.desktop();
  DrawFramePaper(pane_->canvas(), window, visible_, cell_,
                 ShownColours(palette, OwnColours(desktop)));
  const int buttons = static_cast<int>(buttons_.size()) * cell_.height;
  const WindowFrame frame{
      window.title, {placed_.width, placed_.height}, cell_.height, buttons, isCurrent};
  DrawWindowFrame(pane_->canvas(), frame, desktop);
  for (const Button& button : buttons_) DrawButton(button, TitleColour(frame, desktop));
}

void InnerFrame::DrawButton(const Button& button, Rgb colour) {
  // The symbol fills about the middle third: a height of 16 gives a margin of 5 and a size of 6.
  const int margin = button.place.height / 3, size = button.place.height - 2 * margin;
  const int left = button.place.x + margin, right = left + size;
  const int top = button.place.y + margin, bottom = top + size;
  const Pen pen{.colour = colour};
  Canvas& canvas = pane_->canvas();
  const auto line = [&](Point from, Point to) {
    const Point points[] = {from, to};
    canvas.Lines(points, pen);
  };
  if (button.part == kMinimise) {
    line({left, bottom}, {right, bottom});
  } else if (button.part == kMaximise) {
    canvas.Shape({.box = {left, top, size + 1, size + 1}}, pen, {});
  } else {
    line({left, top}, {right, bottom});
    line({left, bottom}, {right, top});
  }
}

bool InnerFrame::Has(Part part) const {
  return std::ranges::any_of(buttons_, [part](const Button& b) { return b.part == part; });
}

// The order of the tests decides where parts overlap: the buttons lie in the title bar and go
// first, and the title goes before the right edge.
InnerFrame::Part InnerFrame::PartAt(Point place) const {
  for (const Button& button : buttons_)
    if (button.place.Holds(place)) return button.part;
  if (place.y < cell_.height) return kTitle;
  if (!isResizable_) return kNothing;
  const bool isRight = place.x >= placed_.width - cell_.width;
  // This counts from the visible cells and not from placed_, so the message bar below them belongs
  // to the lower edge too. With 25 lines of 16 it begins at 384.
  const bool isLow = place.y >= visible_.height * cell_.height - cell_.height;
  return isRight && isLow ? kCorner : isRight ? kRightEdge : isLow ? kLowerEdge : kNothing;
}

// A window smaller than 12 by 3 cells is its own minimum, which keeps the lower bound of each
// clamp from exceeding the upper one. Resizing also ends the minimised state.
void InnerFrame::Resize(Size cells) {
  constexpr Size kLeast{12, 3};
  visible_ = {std::clamp(cells.width, std::min(kLeast.width, whole_.width), whole_.width),
              std::clamp(cells.height, std::min(kLeast.height, whole_.height), whole_.height)};
  state_ = ui::kNormal;
}

void InnerFrame::SetState(ui::FrameState state) {
  state_ = state;
}

}  // namespace vlt
