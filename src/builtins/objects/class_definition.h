// Classes: what DEF CLASS declares, and how members are looked up in a class and its parents.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "builtins/program/program_cache.h"
#include "core/interpreter.h"
#include "core/step.h"

namespace vlt {

struct ClassDef;

// Cached result of a search in a program, valid until the program is edited. The program may have
// been freed since, and another one may have its address.
template <class Found>
class FoundIn {
 public:
  Found* In(const std::shared_ptr<Program>& program) const {
    const bool isSame = !program_.owner_before(program) && !program.owner_before(program_);
    return isSame && edition_ == program->Edition() ? found_ : nullptr;
  }
  void Set(const std::shared_ptr<Program>& program, Found* found) {
    program_ = program;
    edition_ = program->Edition();
    found_ = found;
  }

 private:
  std::weak_ptr<const Program> program_;
  uint32_t edition_ = 0;
  Found* found_ = nullptr;
};

// Position in the program that declares the class. It is looked up again after an edit.
struct CodeSpot {
  int line = 0;
  uint32_t offset = 0;  // of the first token; 0: none
  mutable FoundIn<Line> found;
  explicit operator bool() const { return offset != 0; }
};

// Location of a method's code.
struct MethodCode {
  std::string program;  // a file; empty: the class's own program
  std::string label;    // empty: the line, or the start of the program
  int line = 0;
  bool isOptional = false;         // On_Create or On_Delete, if the class names no other label
  mutable bool isMissing = false;  // true: it is optional, and the program has no such label

  mutable FoundIn<const Step> first;
};

struct PropertyDef {
  const ClassDef* owner = nullptr;
  Kind kind = Kind::Number;
  std::string name;
  bool isPrivate = false;
  bool isObject = false;    // holds a handle, which is released together with the owner
  bool isHidden = false;    // GET ERR: can't be read from outside
  bool isReadOnly = false;  // can't be set from outside
  CodeSpot expression;      // computes the value
  std::unique_ptr<MethodCode> get, set;
};

struct MethodDef {
  const ClassDef* owner = nullptr;
  Kind kind = Kind::Number;  // of the returned value
  std::string name;
  uint64_t signature = 0;  // see CallPattern; kAnyArguments for "*"
  uint64_t arrays = 0;     // one bit for each parameter, set if it is a whole array
  bool sharesVariables = false;
  bool isPrivate = false;
  CodeSpot expression;  // inline method: parameters and expression, from the parenthesis on
  std::unique_ptr<MethodCode> code;
  std::string event;  // the event that this method handles
};

// Types of a call's arguments, encoded as in MethodDef::signature: 0 without arguments, else a 1
// followed by one bit for each argument, set for a number.
struct CallPattern {
  uint64_t signature = 0, arrays = 0;
  bool operator==(const CallPattern&) const = default;
  void Add(Kind kind, bool isArray) {
    signature = (signature ? signature : 1) << 1 | (kind == Kind::Number);
    arrays = arrays << 1 | isArray;
  }
};
inline constexpr uint64_t kAnyArguments = 1;
inline constexpr int kMostParameters = 62;

struct ClassDef {
  ClassDef();
  ~ClassDef();

  std::string name;
  uint32_t id = 0;  // never reused for another class
  std::vector<ClassDef*> parents;
  LoadedProgramPtr program;  // declares the class; kept as it was then
  std::string codeProgram;   // program to search for the methods instead; empty: `program`
  std::vector<std::unique_ptr<PropertyDef>> properties;
  std::vector<std::unique_ptr<MethodDef>> methods;
  std::unique_ptr<MethodCode> create, destroy;

  int precision = kNoPrecision;
  int users = 0;  // number of objects and derived classes
  int32_t singleObject = 0;
  bool isComplete = false;
  bool isOnDemand = false;  // destroyed with its last user
  bool isUnique = false;    // all objects are the same one
  bool isSystem = false;
  // ALWAYS: also run for objects of derived classes.
  bool createsDerived = false, destroysDerived = false;
  std::vector<std::unique_ptr<struct Object>> spareObjects;

  static constexpr int kNoPrecision = -2;

  // Returns the properties in the order in which an object stores them: those of the class, then
  // those of its parents. If a name occurs twice, the first property counts.
  const std::vector<const PropertyDef*>& Slots() const;
  int FindSlot(Kind kind, std::string_view name) const;  // -1: none

  const MethodDef* FindMethod(Kind kind, std::string_view name, const CallPattern& pattern,
                              bool& nameExists) const;
  const ClassDef* FindAncestor(std::string_view ancestor) const;  // also finds the class itself

 private:
  mutable std::vector<const PropertyDef*> slots_;
  mutable std::unordered_map<std::string, int> slotsByName_;
  mutable bool hasSlots_ = false;
};

// Returns the lookup key of a member or class. Names are case-insensitive.
std::string MemberKey(Kind kind, std::string_view name);

}  // namespace vlt
