#include "host/window/stage.h"

namespace vlt {

Stage::Stage(ui::System& system, const ui::FrameLook& look, ui::Frame* owner, int barHeight)
    : frame_(system.NewFrame(look, owner)),
      port_(system.NewPort(*frame_, {0, 0, 1, 1})),
      bar_(system, *frame_, barHeight) {
  port_->Change({.shown = ui::ViewState::kOn});
}

void Stage::Place() {
  frame_->Place({-1, -1, room_.width, room_.height + bar_.height()});
  port_->Place({0, 0, room_.width, room_.height});
  bar_.Place(room_.height, room_.width);
}

void Stage::SetRoom(Size room) {
  room_ = given_ = room;
  Place();
}

void Stage::Resized(Size inside) {
  room_ = {inside.width, std::max(inside.height - bar_.height(), 1)};
  port_->Place({0, 0, room_.width, room_.height});
  bar_.Place(room_.height, room_.width);
}

}  // namespace vlt
