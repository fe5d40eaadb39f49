/*
 * Runs expat over a complete XML text and turns its C callbacks into calls of Start, Text and End
 * on the XmlWalk object.
 */
#include "vltocx64/xml_walk.h"

#include <expat.h>

#include <memory>

namespace vlt::ocx {

bool XmlWalk::Walk(std::string_view xml) {
  const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(
      XML_ParserCreate("UTF-8"), XML_ParserFree);
  XML_SetUserData(parser.get(), this);
  XML_SetElementHandler(
      parser.get(),
      [](void* self, const char* name, const char** attributes) {
        auto& walk = *static_cast<XmlWalk*>(self);
        // Counted before Start and reduced after End, so both see the same depth for an element, 1
        // for the root.
        ++walk.depth_;
        walk.Start(name, attributes);
      },
      [](void* self, const char*) {
        auto& walk = *static_cast<XmlWalk*>(self);
        walk.End();
        --walk.depth_;
      });
  XML_SetCharacterDataHandler(parser.get(), [](void* self, const char* text, int length) {
    static_cast<XmlWalk*>(self)->Text({text, static_cast<size_t>(length)});
  });
  // The final 1 marks the end of the input, so an element left open is an error.
  return XML_Parse(parser.get(), xml.data(), static_cast<int>(xml.size()), 1) == XML_STATUS_OK;
}

}  // namespace vlt::ocx
