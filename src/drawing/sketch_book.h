// Small pictures kept as text, which a person can edit and which are sharp at every size. Each has a line:
//
//     Name: shape; shape; ...
//
// Later shapes cover earlier ones. Places are x,y on a field of 16 by 16, with decimals.
//
//     box COLOUR x,y WIDTHxHEIGHT      light, with a dark edge
//     disc COLOUR x,y RADIUS           its middle
//     area COLOUR x,y x,y ...          any corners
//     flat COLOUR x,y x,y ...          without an edge
//     line COLOUR WIDTH x,y x,y ...
//     use NAME x,y SIZE                another picture, so large on a field of 16
//
// Names have no case. A name with "+" in front can be used and is left out of the list. ";" at the beginning of
// a line makes it a remark.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "drawing/canvas.h"

namespace vlt {

class SketchBook {
 public:
  explicit SketchBook(std::string text) : text_(std::move(text)) {}

  std::string Names() const;  // with commas between them
  // Empty when there is none of that name. Error::FileType for a line that makes no sense.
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
    Corner from, to;  // the smallest box around it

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
