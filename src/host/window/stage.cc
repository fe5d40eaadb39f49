#include "host/window/stage.h"

namespace vlt {

Stage::Stage(ui::System& system, const ui::FrameLook& look, ui::Frame* owner, int barHeight,
             int toolBarHeight)
    : frame_(system.NewFrame(look, owner)),
      port_(system.NewPort(*frame_, {0, 0, 1, 1})),
      bar_(system, *frame_, barHeight),
      tools_(system, *frame_, toolBarHeight) {
  port_->Change({.shown = ui::ViewState::kOn});
}

void Stage::PlaceInside() {
  tools_.Place(room_.width);
  port_->Place({0, tools_.height(), room_.width, room_.height});
  bar_.Place(tools_.height() + room_.height, room_.width);
}

void Stage::Place() {
  frame_->Place({-1, -1, room_.width, tools_.height() + room_.height + bar_.height()});
  PlaceInside();
}

void Stage::SetRoom(Size room) {
  room_ = given_ = room;
  Place();
}

void Stage::Resized(Size inside) {
  room_ = {inside.width, std::max(inside.height - tools_.height() - bar_.height(), 1)};
  PlaceInside();
}

}  // namespace vlt
