// All objects of the library, by their handles, and the creation of objects from names.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "vltocx64/object.h"

namespace vlt::ocx {

// The last failure, which *ERROR shows.
struct LastFailure {
  uint32_t code = 0, number = 0;
  std::string source, description;
};

class Buses;

class Library {
 public:
  Library();
  ~Library();

  // Returns 0, and the reason in `why`, if nothing can be created from the name.
  int32_t Create(std::string_view name, ComponentHost& host, Box place, std::string& why);
  bool Run(CommandBlock& block);

  int32_t Enter(std::shared_ptr<Object> object, ComponentHost* host);
  // Adds an object that a member of another one has returned.
  int32_t EnterChild(Object& parent, std::string_view member, std::shared_ptr<Object> object);
  int32_t EnterComponent(Object& parent, std::string_view member,
                         std::shared_ptr<Component> component);
  // Adds a value that is no plain one: a component, an array, a record. Returns 0 for any other.
  int32_t EnterValue(Object& parent, std::string_view member, const Variant& value);

  std::shared_ptr<Object> Find(int32_t handle) const;
  void Release(int32_t handle);
  void ReleaseChildren(int32_t handle);
  void ReleaseAll();

  std::vector<int32_t> Handles() const;
  void Note(const Failure& failure);

  Buses& buses() { return *buses_; }

  LastFailure last;
  int calls = 0;  // of Create and Run
  bool listsBuiltIns = true;
  int proxyCalls = 0;  // nested

 private:
  std::shared_ptr<Object> Make(std::string_view name, ComponentHost& host, Box place);
  Answer Execute(CommandBlock& block, const std::shared_ptr<Object>& object, Command::Form& form,
                 bool wantsText);
  void Give(CommandBlock& block, Object& object, Answer answer, Command::Form form, bool wantsText,
            std::string_view member);
  void GiveText(BlockValue& answer, std::string text);
  void LeaveChain(CommandBlock& block, Object& passed, bool failed);

  std::unique_ptr<Buses> buses_;
  std::vector<std::shared_ptr<Object>> objects_;
  std::vector<int32_t> free_;  // the last one that was freed is reused first
  std::string text_;           // of the last answer
};

// The parts of "[register]/srv/calc.py;org.example.Calc;finalize=Quit".
struct ObjectName {
  explicit ObjectName(std::string_view name);
  std::vector<std::string> parts;
  std::string Option(std::string_view name) const;

 private:
  std::vector<std::string> options_;
};

}  // namespace vlt::ocx
