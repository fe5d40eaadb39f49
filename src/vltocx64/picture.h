// [picture]logo.png: the width, height and type of a picture.
#pragma once

#include "ui/component.h"

namespace vlt::ocx {

class PictureObject : public Component {
 public:
  explicit PictureObject(Picture picture) : picture_(std::move(picture)) {}

  const ComponentType* type(Failure&) override {
    static const ComponentType type = [] {
      ComponentType t{"Picture"};
      for (const char* name : {"Width", "Height", "Type"}) {
        ComponentMember member{name, false, true, false};
        member.result = "i";
        t.members.push_back(std::move(member));
      }
      return t;
    }();
    return &type;
  }
  uint32_t Get(size_t member, Variant& value, Failure&) override {
    const int values[] = {picture_.width, picture_.height, picture_.IsEmpty() ? 0 : 1};
    value = Variant::Integer(values[member]);
    return kDone;
  }
  uint32_t Put(size_t, const Variant&, Failure& why) override { return why.Set(kNoMember); }
  uint32_t Call(size_t, std::span<const Variant>, Variant&, Failure& why) override {
    return why.Set(kNoMember);
  }
  Picture picture() const override { return picture_; }

 private:
  const Picture picture_;
};

}  // namespace vlt::ocx
