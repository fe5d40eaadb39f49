/*
 * Turns wheel steps, arrow and page clicks and thumb moves into a position that the program asks
 * for. HandleEvent and Count only note what happened and queue one event; Read then applies it to
 * position_, clears it and returns the result. The thumb on the screen follows thumb_, which Write
 * sets, so it springs back after a click or a release until the program writes. A bar without an
 * area of its own asks in NewView for room at the window's edge.
 */
#include <algorithm>

#include "controls/kinds/kinds.h"
#include "controls/kinds/scroll_bar.h"
#include "terminal/forms.h"
#include "terminal/text_window.h"

namespace vlt::gui {

constexpr int kThumbPlaces = 1000;

ScrollBar::ScrollBar(Controls& owner, const ControlKind& k, const ScrollBarRequest& request)
    : Control(owner, k, request), wheel(owner.wheel), tracks(HasOption('A')) {
  if (area.width || area.height) return;
  // Covers the last characters, unless there is room next to them.
  constexpr int kWidth = 200, kHeight = 100;
  const int columns = window->area().width * 100, lines = window->area().height * 100;
  area = IsUpright() ? Area{columns - kWidth, 0, kWidth, lines}
                     : Area{0, lines - kHeight, columns, kHeight};
  isAtEdge_ = true;
}

ScrollBar::~ScrollBar() {
  Forms* forms = owner_.terminal().forms();
  if (isAtEdge_ && view_ && forms) forms->FreeEdge(*window, IsUpright());
}

bool ScrollBar::IsUpright() const {
  return kind.number == kVerticalBar;
}

void ScrollBar::Do(ScrollBarRequest& request) {
  if (DoAsAnyControl(request)) return;
  if (request.verb == Token::Read) {
    request.value = static_cast<int>(Read(request.maximum, request.page, request.line));
  } else {
    Write(request.value, request.maximum);
  }
}

int64_t ScrollBar::Read(int64_t maximum, int64_t pageStep, int64_t lineStep) {
  const int64_t last = (maximum ? maximum : highest) - 1;
  if (!pageStep) pageStep = page;
  if (!lineStep) lineStep = line;
  if (!pageStep) {
    // Without a page step, a page is the range divided by the bar's length less two cells: 25
    // lines and 101 values give 100 / 23 = 4.
    const int cells = ((IsUpright() ? area.height : area.width) + 99) / 100;
    pageStep = std::max<int64_t>(1, cells > 3 ? last / (cells - 2) : last);
  }
  if (movedTo_) {
    // The division rounds down, and one is added if the thumb went past the old position. So with
    // 10 values, a move from place 1 to 50 gives 441 / 999 = 0, plus 1, and isn't lost.
    const int64_t moved = (movedTo_ - 1) * last;
    position_ = moved / (kThumbPlaces - 1) + (moved > position_ * (kThumbPlaces - 1));
  }
  position_ += pageStep * pages_ + lineStep * lines_;
  movedTo_ = 0;
  pages_ = lines_ = 0;
  // Also brings down the INT32_MAX that Count stores for the end. If the range is empty, `last` is
  // -1 and the result is still 1.
  position_ = std::max<int64_t>(0, std::min(position_, last));
  return position_ + 1;
}

void ScrollBar::Write(int64_t value, int64_t maximum) {
  value = std::min(value, maximum);
  position_ = value - 1;
  pages_ = lines_ = 0;
  // Value 51 of 101 gives 50 * 999 / 100 + 1 = 500. A maximum of 1 would divide by zero.
  thumb_ = maximum > 1 ? static_cast<int>(position_ * (kThumbPlaces - 1) / (maximum - 1)) + 1 : 1;
  ShowThumb();
}

void ScrollBar::NewView(ui::ControlMaker& maker, Box place) {
  const std::unique_ptr<ui::ControlMaker> beside =
      isAtEdge_ ? owner_.terminal().forms()->MakerAtEdge(*window, IsUpright()) : nullptr;
  // MakerAtEdge may return null. The bar then lies in its own area, and neither PlaceViews nor the
  // destructor may treat it as being at the edge.
  isAtEdge_ = beside != nullptr;
  view_ = (beside ? *beside : maker).NewScrollBar(place, IsUpright());
  if (!view_) return;
  PlaceViews(place);
  ShowThumb();
}

void ScrollBar::PlaceViews(Box place) {
  Forms& forms = *owner_.terminal().forms();
  view_->Place(isAtEdge_ ? forms.PlaceAtEdge(*window, IsUpright()) : place);
}

void ScrollBar::ShowThumb() {
  if (view_) view_->SetRange({1, kThumbPlaces, kThumbPlaces / 10, thumb_});
}

// Returns false if the event has no effect.
bool ScrollBar::Count(const ui::Event& event) {
  switch (event.x) {
    case ui::kLineBack:
    case ui::kLineOn:
      lines_ += event.x == ui::kLineOn ? 1 : -1;
      break;
    case ui::kPageBack:
    case ui::kPageOn:
      pages_ += event.x == ui::kPageOn ? 1 : -1;
      break;
    case ui::kThumbMoves:
      if (!tracks) return false;
      [[fallthrough]];
    case ui::kThumbLeft:
      if (event.code == thumb_) return false;  // the thumb was only clicked
      movedTo_ = std::clamp(event.code, 1, kThumbPlaces);
      break;
    case ui::kToStart:
    case ui::kToEnd:
      position_ = event.x == ui::kToEnd ? INT32_MAX : 0;
      pages_ = lines_ = movedTo_ = 0;
      break;
  }
  return true;
}

bool ScrollBar::HandleEvent(const ui::Event& event) {
  if (event.kind == ui::Event::kWheel || event.kind == ui::Event::kWheelAcross) {
    const bool isOwn = IsUpright() == (event.kind == ui::Event::kWheel);
    if (!isOwn || !wheel) return true;
    (event.modifiers & ui::kShift ? pages_ : lines_) += IsUpright() ? -event.code : event.code;
  } else if (event.kind != ui::Event::kScrolled) {
    return event.kind != ui::Event::kKey;
  } else if (!Count(event)) {
    return true;
  }
  owner_.QueueOnce(number);  // while the program is busy, many steps cause only one event
  // Puts the thumb back to the program's position, but not while the user is still dragging it.
  if (event.x != ui::kThumbMoves) ShowThumb();
  return true;
}

void AddScrollBars(Kinds& kinds) {
  const Maker<ScrollBarRequest> make = MakeControl<ScrollBar>;
  kinds.push_back({kVerticalBar, "V_SCROLLBAR", 0x1000, make});
  kinds.push_back({kHorizontalBar, "H_SCROLLBAR", 0x2000, make});
}

}  // namespace vlt::gui
