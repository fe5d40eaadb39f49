#include "window/stage.h"

#include <algorithm>
#include <cstdlib>

namespace vlt {

Stage::Stage(ui::System& system, const ui::FrameLook& look, ui::Frame* owner, int barHeight,
             int toolBarHeight)
    : system_(system),
      frame_(system.NewFrame(look, owner)),
      port_(system.NewPort(*frame_, {0, 0, 1, 1})),
      bar_(system, *frame_, barHeight),
      tools_(system, *frame_, toolBarHeight) {
  port_->Change({.shown = ui::ViewState::kOn});
}

void Stage::PlaceInside() {
  tools_.Place(room_.width + edges_.width);
  port_->Place({0, tools_.height(), room_.width, room_.height});
  bar_.Place(tools_.height() + room_.height + edges_.height, room_.width + edges_.width);
}

void Stage::TakeEdge(bool right, bool on) {
  (right ? edges_.width : edges_.height) = on ? system_.desktop().scrollBar : 0;
  Place();
}

Box Stage::EdgeOf(bool right) const {
  const int top = tools_.height();
  if (right) return {room_.width, top, edges_.width, room_.height};
  return {0, top + room_.height, room_.width, edges_.height};
}

Size Stage::Fitting(Size room) const {
  constexpr Size kAround{8, 60};  // the desktop's frame and a menu bar
  Size largest;                   // the user may move the window to the largest screen
  for (const Box& screen : system_.desktop().screens)
    largest = {std::max(largest.width, screen.width), std::max(largest.height, screen.height)};
  if (largest == Size()) return room;
  const Size bars{edges_.width, tools_.height() + edges_.height + bar_.height()};
  const Size most{largest.width - kAround.width - bars.width,
                  largest.height - kAround.height - bars.height};
  // Contents that are too high need a vertical scroll bar, which must not cover the last columns. The same
  // holds for the width.
  const int bar = system_.desktop().scrollBar;
  const Size wished{room.width + (room.height > most.height ? bar : 0),
                    room.height + (room.width > most.width ? bar : 0)};
  return {std::min(wished.width, most.width), std::min(wished.height, most.height)};
}

Size Stage::RoomForText() const {
  if (HasOwnSize()) return room_;
  return {std::min(room_.width, wished_.width), std::min(room_.height, wished_.height)};
}

// In a maximised frame, only the parts inside are rearranged.
void Stage::Place() {
  if (frame_->state() == ui::kMaximised) {
    isOutOfDate_ = true;
    return TakeSize(frame_->size());
  }
  isOutOfDate_ = false;
  if (!HasOwnSize()) room_ = given_ = Fitting(wished_);
  frame_->Place({-1, -1, room_.width + edges_.width,
                 tools_.height() + room_.height + edges_.height + bar_.height()});
  PlaceInside();
}

void Stage::SetRoom(Size room) {
  wished_ = room;
  if (frame_->state() != ui::kMaximised) given_ = room_;
  Place();
}

// Compares sizes with a tolerance of one point, because the desktop rounds at fractional scales.
bool Stage::Resized(Size inside, ui::FrameState state) {
  const Size around{edges_.width, tools_.height() + edges_.height + bar_.height()};
  const auto isNear = [](int a, int b) { return std::abs(a - b) <= 1; };
  if (state == ui::kNormal) {
    // The frame may report its normal state first, with the size that it had when it was maximised.
    const bool wasGiven = isOutOfDate_ && isNear(inside.width, given_.width + around.width);
    if (wasGiven) {
      room_ = given_;
      Place();
      return true;
    }
    const auto isFor = [&](Size room) {
      return isNear(inside.width, room.width + around.width) &&
             isNear(inside.height, room.height + around.height);
    };
    if (isFor(room_)) return false;
    // An event from before a bar appeared has an outdated size, which was taken for the user's choice.
    if (isFor(given_)) {
      room_ = given_;
      PlaceInside();
      return true;
    }
  }
  TakeSize(inside);
  return true;
}

void Stage::TakeSize(Size inside) {
  room_ = {std::max(inside.width - edges_.width, 1),
           std::max(inside.height - tools_.height() - edges_.height - bar_.height(), 1)};
  PlaceInside();
}

}  // namespace vlt
