// Objects and their handles.
//
// Programs refer to an object by a number: 100000 plus its index in the table, negated if parameter
// "!R" is set. They count the references themselves; the object is destroyed with the last one.
// While one of its methods runs, the object stays, whatever that method releases. It is destroyed
// when the last of its methods ends.
#pragma once

#include <climits>
#include <cstdint>
#include <forward_list>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "builtins/objects/class_definition.h"
#include "builtins/objects/events.h"
#include "builtins/program/calls.h"
#include "core/parameter_names.h"

namespace vlt {

inline constexpr int32_t kFirstHandle = 100000;  // plus the object's index
inline constexpr int32_t kMostObjects = 100000;  // handles of documents begin after these

struct PropertyValue {
  PropertyValue(const PropertyDef* d, Kind kind, std::string_view name)
      : definition(d), cell(kind, name) {
    cell.flags |= kProperty;
  }
  const PropertyDef* definition;  // null: a method has added it to this object alone
  uint32_t order = 0;             // in which properties were first used; 0: not used yet
  bool isComputed = false;        // the value of its expression has been stored
  Variable cell;
};

struct ObjectState {
  int32_t index = 0;
  uint32_t ordinal = 0;  // serial number; handles are reused, this isn't
  int32_t creator = 0;   // object whose method created it; 0: a program did
  int references = 1;
  int running = 0;        // number of its running methods
  bool isDoomed = false;  // is destroyed when the last of them ends
  bool isBeingDestroyed = false;
  bool isEventTarget = false;  // some event binding leads to it
  int8_t precision = ClassDef::kNoPrecision;
  int channels = 0;  // number of open channels that it has opened
  uint32_t valuesMade = 0;
};

struct Object : ObjectState {
  ClassDef* type = nullptr;
  std::vector<PropertyValue> values;  // by slot of the class; empty until the first is used
  std::vector<std::unique_ptr<PropertyValue>> added;  // by ADD_PROPERTY
  // Properties removed by CLEAR: loops of running methods may still use them as counters.
  std::forward_list<std::unique_ptr<PropertyValue>> cleared;
  std::vector<EventBinding> events;

  // Calls visit for each property that has been used.
  template <class Visit>
  void ForEachProperty(Visit visit) {
    for (PropertyValue& value : values)
      if (value.order) visit(value);
    for (auto& value : added) visit(*value);
  }
  std::vector<PropertyValue*> Properties();  // the same properties, the newest first
  void Reset() { static_cast<ObjectState&>(*this) = {}; }
};

class Objects {
 public:
  explicit Objects(Interpreter& in);
  ~Objects();

  // Classes

  ClassDef* FindLoaded(std::string_view name);
  // Loads the class from its file if necessary. Throws Error::NoClass.
  ClassDef& FindClass(std::string_view name);
  ClassDef& LoadClass(std::string_view name, std::string_view file, bool onDemand);
  // DEF CLASS. Requires: the cursor is after these words. Leaves it after END_DEF.
  ClassDef& DefineClass(Cursor& c);
  void NameClass(ClassDef& type, std::string name);
  // Throws Error::ClassInUse if the class has objects or is still being defined. `name`: as the
  // program wrote it.
  void DropClass(ClassDef& type, const std::string& name);
  bool HasClassOf(const LoadedProgram& program) const;
  void ReleaseClass(ClassDef& type);  // called when an object or a derived class is destroyed
  const std::vector<std::unique_ptr<ClassDef>>& Classes() const { return classes_; }

  // Objects

  int32_t Handle(int32_t index) const;
  bool IsObjectHandle(int64_t handle) const {
    if (handle < 0 && in_.parameters[param::kNegativeHandles]) handle = -handle;
    return handle > kFirstHandle && handle <= kFirstHandle + kMostObjects;
  }
  Object* Find(int64_t handle) const {  // null: none
    return IsObjectHandle(handle) ? ByIndex(static_cast<int32_t>(std::abs(handle)) - kFirstHandle)
                                  : nullptr;
  }
  Object& Need(int64_t handle);  // Throws Error::Object.
  Object* ByIndex(int32_t index) const {
    return static_cast<size_t>(index) < table_.size() ? table_[index].get() : nullptr;
  }
  int32_t CurrentIndex() const {  // object whose method runs; 0: none
    const CallData* call = in_.level->call.get();
    return call ? call->object : 0;
  }
  int32_t LastHandle() const;  // the highest one in use
  size_t Size() const { return table_.size(); }

  int32_t Make(ClassDef& type, Cursor& arguments);  // leaves the cursor after the arguments
  int32_t Copy(Object& source);
  // Throws Error::ClassInUse if its own method drops the last one.
  int ChangeReferences(Object& object, int by);
  void Destroy(Object& object);
  // For an object that has lost its last reference where no program code may run.
  void DestroyLater(Object& object);
  void DestroyWaiting();
  void DestroyAll();

  // Members

  // Finds the property that a name means inside a method. Returns null if there is none.
  Variable* FindProperty(Kind kind, std::string_view name, uint32_t index);
  PropertyValue* ValueAt(Object& object, int slot);
  PropertyValue* FindValue(Object& object, Kind kind, std::string_view name);
  void FillCells(Object& object, CallData& call);
  // Runs code of an object. Its errors are reported in the outcome, not raised.
  Outcome Call(Object& object, const ClassDef& type, const MethodCode& code,
               std::string_view method, Arguments arguments, Lend lend, bool wantsValue = false);
  // Returns the value of a property's expression, or of an inline method with its arguments.
  Value Evaluate(Object& object, const ClassDef& type, const CodeSpot& code,
                 std::string_view method, const Arguments* arguments = nullptr);
  void ClearProperties(Object& object);
  void AddProperties(Cursor& c);

  Events events;

 private:
  using LifeMethod = std::unique_ptr<MethodCode> ClassDef::*;

  ClassDef& AddClass(std::string_view name);
  Object& Place(ClassDef& type);
  bool HasLifeMethod(const ClassDef& type, LifeMethod code, bool ClassDef::*derived,
                     bool isParent = false) const;
  void RunLifeMethod(Object& object, ClassDef& type, const MethodCode& code, Arguments arguments);
  void RunCreate(Object& object, ClassDef& type, const Cursor& arguments, const uint8_t*& behind,
                 bool isParent);
  void RunDestroy(Object& object, ClassDef& type, bool isParent);
  void DestroyClass(ClassDef& type);
  void DestroyOne(Object& object);
  void DestroyWaiting(size_t downTo);
  void KeepObject(std::unique_ptr<Object> object, ClassDef& type);
  void AddReference(int64_t handle, int by);
  void ChangeHandles(Variable& cell, int by);
  void ReleaseHeld(Object& object);
  void ApplyPrecision(const Object& object, const ClassDef& type);
  Variable* FindPseudo(Object& object, Kind kind, std::string_view name);
  void ShowReferences(const Object& object);

  Interpreter& in_;
  std::vector<std::unique_ptr<ClassDef>> classes_;  // the newest last
  std::unordered_map<std::string, ClassDef*> classesByName_;
  std::string lastName_;  // cache: most programs create many objects of one class in a row
  ClassDef* lastFound_ = nullptr;
  uint32_t lastClassId_ = 0;
  int loading_ = 0;
  std::vector<std::unique_ptr<Object>> table_;  // by index; 0 is empty
  size_t firstFree_ = 1;
  uint32_t lastOrdinal_ = 0;
  // Indexes of the objects that will be destroyed, the next one last. If an index belongs to
  // another object by then, that one stays.
  std::vector<int32_t> waiting_;
  static constexpr int kAnyDepth = INT_MAX;
  int deepest_ = kAnyDepth;   // the deepest nesting at which waiting objects may be destroyed
  size_t firstReleased_ = 0;  // for DestroyAll: the lowest index that has lost a reference since
  bool isEnding_ = false;
  bool isSilent_ = false;  // objects are destroyed without running their methods
};

// Keeps an object alive while its code runs or one of its members is evaluated. If it loses its
// last reference meanwhile, it is destroyed before the program continues.
class ObjectInUse {
 public:
  ObjectInUse(Objects& objects, Object& object) : objects_(objects), object_(object) {
    ++object.running;
  }
  ~ObjectInUse() {
    if (--object_.running == 0 && object_.isDoomed) objects_.DestroyLater(object_);
  }
  ObjectInUse(const ObjectInUse&) = delete;

 private:
  Objects& objects_;
  Object& object_;
};

}  // namespace vlt
