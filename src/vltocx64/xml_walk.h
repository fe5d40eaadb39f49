// Goes through an XML text, element by element. It is UTF-8, whatever it says of itself; the description of the format
// that it may name at its top is not looked for.
#pragma once

#include <string_view>

namespace vlt::ocx {

class XmlWalk {
 public:
  virtual ~XmlWalk() = default;

 protected:
  // False for what is no XML. What stands before the fault was told.
  bool Walk(std::string_view xml);

  // Names and values in turn, a null behind the last.
  virtual void Start(std::string_view element, const char** attributes) = 0;
  virtual void End() {}
  virtual void Text(std::string_view) {}  // may come in pieces

  int depth_ = 0;  // of the element in hand; 1: the outermost
};

}  // namespace vlt::ocx
