// An object of a class as scripts have it: /Varlenta/Script/100001. The next one that gets the same number stands
// at 100001_2: who still has the first one must not change the other.
//
// The bus allows no $ and % in names, so a letter stands in front: STotal is Total$, NCount is Count, ICount is
// Count%, and OParent is an object that the number Parent leads to.
#pragma once

#include <functional>
#include <set>

#include "vltcom/engine.h"

namespace vlt::com {

constexpr const char* kScriptPath = "/Varlenta/Script";
constexpr const char* kObjectIsDropped = "The object has been dropped";

class ScriptObject : public Component {
 public:
  // Another object, by its handle.
  using Wrap = std::function<std::shared_ptr<Component>(int32_t handle)>;

  ScriptObject(Engine& engine, int32_t handle, std::string instance, Wrap wrap);

  int32_t handle() const { return handle_; }
  // Its handle may be another object's by now.
  bool IsThere() { return handle_ && engine_.OrdinalOf(handle_) == ordinal_; }
  void Drop(bool always);
  bool isOwner = false;           // made for a script, and dropped with it
  std::set<std::string> holders;  // the programs that have it

  const ComponentType* type(Failure& why) override;
  uint32_t Get(size_t member, Variant& value, Failure& why) override;
  uint32_t Put(size_t member, const Variant& value, Failure& why) override;
  uint32_t Call(size_t member, std::span<const Variant> arguments, Variant& result,
                Failure& why) override;

 private:
  enum Own { kInstance, kCmdHandle, kScriptObject, kDropObject, kFinalDropObject, kOwnMembers };

  void AddMember(const std::string& item);
  Variant Do(uint32_t code, size_t member, std::span<const Variant> arguments);

  Engine& engine_;
  int32_t handle_;
  const int64_t ordinal_;
  const std::string instance_;
  const Wrap wrap_;
  ComponentType type_;
  std::vector<std::string> written_;  // the names of the members as a program has them
};

}  // namespace vlt::com
