// XML documents: DEF OBJECT X,"*XML" and the methods of such an object. The library vltxml does the
// work; it is loaded with the first document.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "builtins/objects/member_access.h"

namespace vlt {

class XmlLibrary;

struct XmlDocument {
  bool isOpen = false;
  bool isFile = true;  // false: the source is the XML text itself
  bool mayReplace = false;
  bool isSax = false;  // a SAX reader was requested, which isn't supported
  std::string root;    // root element of a new document, with its attributes
};

class XmlDocuments final : public MemberOwner {
 public:
  XmlDocuments();
  ~XmlDocuments() override;

  int32_t Make(Interpreter& in, const NewObjectRequest& request) override;
  bool Drop(Interpreter& in, int32_t handle) override;
  bool Read(Interpreter& in, const MemberRequest& request, Value& value) override;
  bool Write(Interpreter& in, const MemberRequest& request, const Value& value) override;

 private:
  std::unique_ptr<XmlLibrary> library_;
  std::map<int32_t, XmlDocument> documents_;
};

}  // namespace vlt
