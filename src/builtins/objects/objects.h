// Objects and their handles.
//
// A program holds an object by a number: 100000 and its place in the table, negated with parameter
// "!R". It counts its references itself; the object goes with the last one. While a method runs the
// object stays, whatever the method lets go, and is destroyed when the last of its methods ends.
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

inline constexpr int32_t kFirstHandle = 100000;  // an object's place is added
inline constexpr int32_t kMostObjects = 100000;  // behind them begin the handles of documents

struct PropertyValue {
  PropertyValue(const PropertyDef* d, Kind kind, std::string_view name)
      : definition(d), cell(kind, name) {
    cell.flags |= kProperty;
  }
  const PropertyDef* definition;  // null when a method has added it to this object alone
  uint32_t order = 0;             // a later one was first used later; 0 for one not used yet
  bool isComputed = false;        // has the value of its expression
  Variable cell;
};

struct ObjectState {
  int32_t index = 0;
  uint32_t ordinal = 0;  // among all that were made: its handle may have been another one's before
  int32_t creator = 0;   // whose method made it; 0 for a program
  int references = 1;
  int running = 0;        // methods
  bool isDoomed = false;  // goes when the last of them ends
  bool isBeingDestroyed = false;
  bool isEventTarget = false;  // of some other object's
  int8_t precision = ClassDef::kNoPrecision;
  int channels = 0;  // that it has opened
  uint32_t valuesMade = 0;
};

struct Object : ObjectState {
  ClassDef* type = nullptr;
  std::vector<PropertyValue> values;  // by slot of the class; none before the first is used
  std::vector<std::unique_ptr<PropertyValue>> added;  // by ADD_PROPERTY
  // Those that CLEAR has taken away: loops of running methods may still count in them.
  std::forward_list<std::unique_ptr<PropertyValue>> cleared;
  std::vector<EventBinding> events;

  // Calls visit for each property that was used.
  template <class Visit>
  void ForEachProperty(Visit visit) {
    for (PropertyValue& value : values)
      if (value.order) visit(value);
    for (auto& value : added) visit(*value);
  }
  std::vector<PropertyValue*> Properties();  // the same, the last one made first
  void Reset() { static_cast<ObjectState&>(*this) = {}; }
};

class Objects {
 public:
  explicit Objects(Interpreter& in);
  ~Objects();

  // Classes

  ClassDef* FindLoaded(std::string_view name);
  // Loads the class from its file when it isn't there yet. Error::NoClass
  ClassDef& FindClass(std::string_view name);
  ClassDef& LoadClass(std::string_view name, std::string_view file, bool onDemand);
  // DEF CLASS, the cursor behind the words. Leaves it behind END_DEF.
  ClassDef& DefineClass(Cursor& c);
  void NameClass(ClassDef& type, std::string name);
  // Error::ClassInUse while it has objects, or is being defined. `name`: as the program gave it.
  void DropClass(ClassDef& type, const std::string& name);
  bool HasClassOf(const LoadedProgram& program) const;
  void ReleaseClass(ClassDef& type);  // by an object or a derived class
  const std::vector<std::unique_ptr<ClassDef>>& Classes() const { return classes_; }

  // Objects

  int32_t Handle(int32_t index) const;
  bool IsObjectHandle(int64_t handle) const {
    if (handle < 0 && in_.parameters[param::kNegativeHandles]) handle = -handle;
    return handle > kFirstHandle && handle <= kFirstHandle + kMostObjects;
  }
  Object* Find(int64_t handle) const {  // null when there is none
    return IsObjectHandle(handle) ? ByIndex(static_cast<int32_t>(std::abs(handle)) - kFirstHandle)
                                  : nullptr;
  }
  Object& Need(int64_t handle);  // Error::Object
  Object* ByIndex(int32_t index) const {
    return static_cast<size_t>(index) < table_.size() ? table_[index].get() : nullptr;
  }
  int32_t CurrentIndex() const {  // whose method runs; 0 for none
    const CallData* call = in_.level->call.get();
    return call ? call->object : 0;
  }
  int32_t LastHandle() const;  // the highest one in use
  size_t Size() const { return table_.size(); }

  int32_t Make(ClassDef& type, Cursor& arguments);  // leaves the cursor behind them
  int32_t Copy(Object& source);
  int ChangeReferences(Object& object, int by);  // Error::ClassInUse for the last one in a method
  void Destroy(Object& object);
  // An object has lost its last reference where no program code may run.
  void DestroyLater(Object& object);
  void DestroyWaiting();
  void DestroyAll();

  // Members

  // What a name means inside a method; null when it is no property.
  Variable* FindProperty(Kind kind, std::string_view name, uint32_t index);
  PropertyValue* ValueAt(Object& object, int slot);
  PropertyValue* FindValue(Object& object, Kind kind, std::string_view name);
  void FillCells(Object& object, CallData& call);
  // Runs code of an object. The outcome tells of errors: nothing is raised.
  Outcome Call(Object& object, const ClassDef& type, const MethodCode& code,
               std::string_view method, Arguments arguments, Lend lend, bool wantsValue = false);
  // A property's expression, or an inline method with its arguments.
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
  std::string lastName_;  // programs mostly make one kind of object after the other
  ClassDef* lastFound_ = nullptr;
  uint32_t lastClassId_ = 0;
  int loading_ = 0;
  std::vector<std::unique_ptr<Object>> table_;  // by index; 0 is empty
  size_t firstFree_ = 1;
  uint32_t lastOrdinal_ = 0;
  // Objects that are to go, the next one last. An index may belong to another object by then, which stays.
  std::vector<int32_t> waiting_;
  static constexpr int kAnyDepth = INT_MAX;
  int deepest_ = kAnyDepth;   // how far statements may be nested when they go
  size_t firstReleased_ = 0;  // for DestroyAll: the lowest index that has lost a reference since
  bool isEnding_ = false;
  bool isSilent_ = false;  // nothing runs any more when objects go
};

// Keeps an object while code of it runs, or a member of it is worked out. One that has lost its last
// reference meanwhile goes before the program goes on.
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
