// Vector icons described as text, which people can edit and which are sharp at every size. Each
// icon has a line:
//
//     Name: shape; shape; ...
//
// Later shapes cover earlier ones. Positions are x,y on a field of 16 by 16, with decimals.
//
//     box COLOUR x,y WIDTHxHEIGHT      light, with a dark edge
//     disc COLOUR x,y RADIUS           x,y is its centre
//     area COLOUR x,y x,y ...          a polygon
//     flat COLOUR x,y x,y ...          a polygon without an edge
//     line COLOUR WIDTH x,y x,y ...
//     use NAME x,y SIZE                another icon, scaled from 16 to SIZE
//
// Names ignore case. An icon whose name begins with "+" is for use by others, and Names() leaves it
// out. Lines that begin with ";" are remarks.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "drawing/canvas.h"

namespace vlt {

class VectorIcons {
 public:
  explicit VectorIcons(std::string text) : text_(std::move(text)) {}

  std::string Names() const;  // separated by commas
  // Returns an empty picture if no icon has that name. Throws Error::FileType for a malformed line.
  Picture Draw(std::string_view name, double scale) const;

 private:
  struct Corner {
    double x, y;
  };
  struct Layer {
    std::vector<Corner> corners;
    bool isFilled = true;
    Rgb inside, edge;
    double edgeWidth = 0;
    Corner from, to;  // the bounding box

    bool Holds(Corner place) const;
    bool HasOnEdge(Corner place) const;
  };
  struct Reader;

  std::string_view LineOf(std::string_view name) const;
  void AddLayers(std::string_view name, Corner at, double scale, int depth,
                 std::vector<Layer>& layers) const;

  std::string text_;
};

}  // namespace vlt
