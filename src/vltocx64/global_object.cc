// *GLOBAL: the objects that programs have named for all others.
#include "vltocx64/bus_object.h"
#include "vltocx64/buses.h"
#include "vltocx64/exported_objects.h"
#include "vltocx64/small_objects.h"
#include "vltocx64/value_objects.h"

namespace vlt::ocx {
namespace {

class GlobalObject : public Object {
 public:
  GlobalObject(Library& library, ComponentHost& host)
      : Object(library, "*GLOBAL"), names_(Names(host)) {}
  std::string_view kindName() const override { return "Global"; }

  std::span<const Member> members() const override {
    static constexpr Member kMembers[] = {{"_", kCount, kGet},
                                          {"Count", kCount, kGet},
                                          {"Item", kItem, kCall},
                                          {"BindTo", kBindTo, kCall},
                                          {"Refresh", kRefresh, kCall}};
    return kMembers;
  }

  Answer Get(Command& command, int) override {
    command.NeedCount(0);
    return Variant::Integer(static_cast<int64_t>(names_.size()));
  }

  Answer Call(Command& command, int member) override {
    if (member == kRefresh) {
      command.NeedCount(0);
      names_ = Names(*host);
      return {};
    }
    command.NeedCount(1);
    const std::string name = command.IsText(0) && member == kBindTo
                                 ? command.Text(0)
                                 : NameAt(command, command.Index(0));
    if (member == kItem) return Variant::Text(name);
    std::shared_ptr<Component> found = FindGlobal(library_.buses().User(*host), name);
    if (command.form == Command::kVariant) return Variant::Object(std::move(found));
    return Answer::Of(
        library_.Enter(std::make_shared<ComponentObject>(library_, name, std::move(found)), host));
  }

 private:
  enum { kCount = 1, kItem, kBindTo, kRefresh };

  // Without a bus, no object has a name.
  std::vector<std::string> Names(ComponentHost& host) const {
    try {
      return GlobalNames(library_.buses().User(host));
    } catch (const Failure& failure) {
      if (failure.code != kNotRunning) throw;
      return {};
    }
  }

  const std::string& NameAt(Command& command, int32_t position) const {
    if (position < 0 || position >= static_cast<int64_t>(names_.size()))
      command.Refuse(kWrongIndex);
    return names_[static_cast<size_t>(position)];
  }

  std::vector<std::string> names_;
};

}  // namespace

std::shared_ptr<Component> FindGlobal(Bus& bus, std::string_view name) {
  const std::string service = kGlobalPrefix + EncodeName(name);
  if (!IsRunning(bus, service)) throw Failure{kNotRunning};
  return OpenService(bus, service);
}

std::shared_ptr<Object> MakeGlobalObject(Library& library, ComponentHost& host) {
  return std::make_shared<GlobalObject>(library, host);
}

}  // namespace vlt::ocx
