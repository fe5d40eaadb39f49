// The drawings of one text window, in groups that can be hidden, shown and deleted by name. Later
// groups and drawings cover earlier ones. The first group has no name.
//
// Functions that change the list return the box that must be repainted.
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

  // A picture replaces the one with the same corners in the current group.
  Box Add(Drawing drawing);
  // Carries out a group mnemonic (window_mnemonics.h). Selecting an unknown group creates it;
  // deleting one does nothing. Throws Error::Position for malformed data, if the group to hide or
  // show doesn't exist, and if the first group is to be hidden, shown or deleted.
  Box ChangeGroup(std::string_view data);
  Box Clear();
  // Updates the pictures of pages (channels/named_pictures.h), which grow while more is printed
  // there.
  Box RenewPictures(const std::function<Picture(std::string_view page)>& drawn);
  // Recomputes all positions after the cells have changed their size or have moved.
  void Move(const DrawingPlace& place);

  const Font& font() const { return painter_.font(); }  // of the next text
  const TextFlags& textFlags() const { return painter_.textFlags(); }

  // True if a visible flood may reach into the region. Where a flood ends depends on everything in
  // its area, so no part of that area can be drawn without the rest.
  bool HasFloodIn(Box region) const;
  // Draws inside the region only; an empty region means everywhere.
  void Draw(Box region);

 private:
  struct Item {
    Drawing drawing;
    Box bounds;
    Box inked;  // `bounds` without the margin for what the drawing may leave beside it
    // From the last time it was drawn.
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
  size_t current_ = 0;  // new drawings are added to it
  Painter painter_;     // has the pen, brush and font at the end of that group
};

}  // namespace vlt
