// *MASTER, *ERROR, *FOREACH, *CONSTANTS and *GLOBAL, and the object that stands for a component.
#pragma once

#include <set>

#include "vltocx64/library.h"

namespace vlt::ocx {

// The elements that a loop over an array or a component visits.
class ForEachObject : public Object {
 public:
  ForEachObject(Library& library, std::vector<Variant> items)
      : Object(library, "*FOREACH"), items_(std::move(items)) {}
  std::string_view kindName() const override { return "ForEach"; }
  std::span<const Member> members() const override;
  Answer Get(Command& command, int member) override;
  Answer Call(Command& command, int member) override;

 private:
  std::vector<Variant> items_;
  size_t next_ = 0;
  Variant element_;
};

class ConstantsObject : public Object {
 public:
  ConstantsObject(Library& library, std::vector<std::pair<std::string, int32_t>> values)
      : Object(library, "*CONSTANTS"), values_(std::move(values)) {}
  std::string_view kindName() const override { return "Constants"; }
  std::optional<FoundMember> FindOwn(std::string_view name) override;
  void ListOwn(std::vector<std::string>& names) override;
  Answer Get(Command& command, int member) override;

 private:
  std::vector<std::pair<std::string, int32_t>> values_;
};

// Creates "*MASTER", "*ERROR", "*GLOBAL" or "*PROXY"; returns null for any other name.
std::shared_ptr<Object> MakeSmallObject(Library& library, const ObjectName& name,
                                        ComponentHost& host);

class ComponentObject : public Object {
 public:
  ComponentObject(Library& library, std::string className, std::shared_ptr<Component> component)
      : Object(library, std::move(className)), component_(std::move(component)) {}
  ~ComponentObject() override;

  std::string finalizer;  // a method that is called before the object is released

  std::string_view kindName() const override;
  std::optional<FoundMember> FindOwn(std::string_view name) override;
  std::optional<FoundMember> FindExactly(std::string_view name) override;
  void ListOwn(std::vector<std::string>& names) override;
  Answer Get(Command& command, int member) override;
  void Put(Command& command, int member) override;
  Answer Call(Command& command, int member) override;
  Variant AsValue() override { return Variant::Object(component_); }
  Variant AsKeptValue() override { return AsValue(); }
  void Leave() override;

  Answer ForEach(Command& command) override;
  Answer Constants(Command& command) override;
  std::string Records() override;
  Answer AllocateRecord(Command& command) override;
  std::vector<std::string> Describe(std::string_view name) override;
  Answer MakeGlobal(Command& command) override;
  Answer Save(Command& command) override;
  std::shared_ptr<Component> widget() override {
    return component_->IsWidget() ? component_ : nullptr;
  }
  int32_t boundTo() const override { return boundTo_; }
  std::string Events() const override;
  void Bind(int32_t object) override;
  void Attend(std::string_view event, bool on) override;

 private:
  const ComponentType& type() const;
  const ComponentMember& MemberAt(int member) const {
    return type().members[static_cast<size_t>(member)];
  }
  int MethodInPlaceOf(int property) const;
  void Listen();
  void Deliver();

  std::shared_ptr<Component> component_;
  std::map<std::string, int, LessIgnoringCase> members_;  // cache of members that were looked up
  std::set<size_t> events_;                               // that the program wants
  int32_t boundTo_ = 0;
  std::string global_;  // the name by which other programs find it
};

class Bus;
// Returns the object that another program offers under a name.
std::shared_ptr<Component> FindGlobal(Bus& bus, std::string_view name);
std::shared_ptr<Object> MakeGlobalObject(Library& library, ComponentHost& host);

std::shared_ptr<Object> MakeComponentObject(Library& library, const ObjectName& name,
                                            ComponentHost& host, Box place);

}  // namespace vlt::ocx
