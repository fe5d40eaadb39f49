// The drawings of one text window. They stand in groups, which can be hidden, shown and taken away by their
// names; later ones cover earlier ones. The first group has no name.
//
// What changes the list gives the box in which the canvas has to be painted anew.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "drawing/drawing.h"
#include "drawing/painter.h"

namespace vlt {

class DrawingList {
 public:
  explicit DrawingList(const DrawingPlace& place) : place_(place), painter_(place) {}

  // A picture takes the place of one with the same corners.
  Box Add(Drawing drawing);
  // A group mnemonic (window_mnemonics.h). Error::Position for a name that no group has.
  Box ChangeGroup(std::string_view data);
  Box Clear();
  // Those of pages (channels/named_pictures.h) change as long as more is drawn there.
  Box RenewPictures(const std::function<Picture(std::string_view page)>& drawn);
  // The cells have another size, or stand elsewhere.
  void Move(const DrawingPlace& place);

  const Font& font() const { return painter_.font(); }  // of the next text
  const TextFlags& textFlags() const { return painter_.textFlags(); }

  // Where a flood ends depends on all that lies in it: no part of that can be drawn without the rest.
  bool HasFloodIn(Box region) const;
  // Leaves alone what is outside the region; an empty one is everywhere.
  void Draw(Box region);

 private:
  struct Item {
    Drawing drawing;
    Box bounds;
    Box inked;  // without what it may leave beside it
    // As it was drawn last.
    std::optional<bool> isOnOwnGround = std::nullopt;
    std::optional<Box> flooded = std::nullopt;
  };
  struct Group {
    std::string name;
    bool isHidden = false;
    std::vector<Item> items;

    Box Bounds() const;
  };

  void Select(size_t group);
  Box RemovePicture(const PictureDrawing& like);
  void RemoveCovered(Box covered);

  DrawingPlace place_;
  std::vector<Group> groups_ = std::vector<Group>(1);
  size_t current_ = 0;  // the group that grows
  Painter painter_;     // has the pen and font at its end
};

}  // namespace vlt
