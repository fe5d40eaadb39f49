// An object of a BASIC class, as scripts have it: /Varlenta/Script/100001. The next object that
// gets the same number is at 100001_2, so that a script that still has the first one doesn't change
// the other.
//
// The bus allows no $ and % in names, so a letter precedes them: STotal is Total$, NCount is Count,
// ICount is Count%, and OParent is an object to which the number Parent leads.
#pragma once

#include <functional>
#include <set>

#include "vltcom/engine.h"

namespace vlt::com {

constexpr const char* kScriptPath = "/Varlenta/Script";
constexpr const char* kObjectIsDropped = "The object has been dropped";

class ScriptObject : public Component {
 public:
  // Returns another object, by its handle.
  using Wrap = std::function<std::shared_ptr<Component>(int32_t handle)>;

  ScriptObject(Engine& engine, int32_t handle, std::string instance, Wrap wrap);

  int32_t handle() const { return handle_; }
  // False if the object is gone. Its handle may belong to another one by now.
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
