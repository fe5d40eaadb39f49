// Parses XML with a callback for each element. The text is UTF-8, whatever it declares. A DTD that
// it names is not read.
#pragma once

#include <string_view>

namespace vlt::ocx {

class XmlWalk {
 public:
  virtual ~XmlWalk() = default;

 protected:
  // Returns false if it isn't valid XML. The callbacks for everything before the fault have run by
  // then.
  bool Walk(std::string_view xml);

  // `attributes` has names and values in turn, and ends with a null.
  virtual void Start(std::string_view element, const char** attributes) = 0;
  virtual void End() {}
  virtual void Text(std::string_view) {}  // may come in pieces

  int depth_ = 0;  // of the current element; 1: the outermost
};

}  // namespace vlt::ocx
