// Varlenta.Script: the object by which scripts in any language run BASIC.
#pragma once

#include <map>
#include <set>

#include "vltcom/script_object.h"
#include "vltocx64/bus.h"

namespace vlt::com {

class Script : public Component {
 public:
  explicit Script(ocx::Bus& bus);

  const ComponentType* type(Failure&) override;
  uint32_t Get(size_t member, Variant& value, Failure& why) override;
  uint32_t Put(size_t member, const Variant& value, Failure& why) override;
  uint32_t Call(size_t member, std::span<const Variant> arguments, Variant& result,
                Failure& why) override;

  // Both must be called in the order in which the bus reports them.
  void CallerCalls(const std::string& caller);
  bool CallerLeaves(const std::string& caller);  // false for a program that has never called
  bool HasCallers() const { return !callers_.empty(); }
  // Drops what a caller has left behind. If a call of it is still waiting, this happens again after
  // the answer.
  void ClearAfter(const std::string& caller);
  void End();

 private:
  void Init(const std::string& path);
  void Run(const std::string& program);
  Variant AddNamedObject(const std::string& name, const Variant& given);
  Variant DeleteNamedObject(const std::string& name);
  Variant NewObject(std::span<const Variant> arguments);
  Variant Do(size_t member, std::span<const Variant> arguments);
  std::shared_ptr<Component> Wrap(int32_t handle, bool isOwner);

  ocx::Bus& bus_;
  std::set<std::string> callers_;  // the callers that are on the bus
  Engine engine_;
  std::string instance_;
  struct Handed {
    std::shared_ptr<ScriptObject> object;  // null if no program has it any more
    std::string path;
    int uses = 0;  // of the handle, each with a path of its own
  };
  std::map<int32_t, Handed> objects_;  // by their handles
};

}  // namespace vlt::com
