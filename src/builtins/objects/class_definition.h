// Classes: what DEF CLASS declares, and how members are found through the parents.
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

// What was found in a program counts until that is edited. The program may be gone, and another one stand at
// its address.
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

// A place in the program that declares the class. It is found again after an edit.
struct CodeSpot {
  int line = 0;
  uint32_t offset = 0;  // of the first token, 0 for none
  mutable FoundIn<Line> found;
  explicit operator bool() const { return offset != 0; }
};

// Where the code of a method stands.
struct MethodCode {
  std::string program;  // a file; empty for the class's own program
  std::string label;    // empty: the line, or the start of the program
  int line = 0;
  bool isOptional = false;         // On_Create and On_Delete, when the class names no others
  mutable bool isMissing = false;  // and has no such label

  mutable FoundIn<const Step> first;
};

struct PropertyDef {
  const ClassDef* owner = nullptr;
  Kind kind = Kind::Number;
  std::string name;
  bool isPrivate = false;
  bool isObject = false;    // holds a handle: it is released with its owner
  bool isHidden = false;    // GET ERR: not to be read from outside
  bool isReadOnly = false;  // not to be set from outside
  CodeSpot expression;      // in place of a value
  std::unique_ptr<MethodCode> get, set;
};

struct MethodDef {
  const ClassDef* owner = nullptr;
  Kind kind = Kind::Number;  // of its value
  std::string name;
  uint64_t signature = 0;  // see CallPattern; kAnyArguments for "*"
  uint64_t arrays = 0;     // a bit for each parameter, set for a whole array
  bool sharesVariables = false;
  bool isPrivate = false;
  CodeSpot expression;  // parameters and expression of an inline method, from the parenthesis on
  std::unique_ptr<MethodCode> code;
  std::string event;  // that it answers
};

// The kinds of the arguments of a call, the way MethodDef::signature has them: 0 without any, else
// a 1 and a bit for each, set for a number.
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
  uint32_t id = 0;  // never the same for two classes
  std::vector<ClassDef*> parents;
  LoadedProgramPtr program;  // that declares it, kept as it was then
  std::string codeProgram;   // where its methods are looked for instead
  std::vector<std::unique_ptr<PropertyDef>> properties;
  std::vector<std::unique_ptr<MethodDef>> methods;
  std::unique_ptr<MethodCode> create, destroy;

  int precision = kNoPrecision;
  int users = 0;  // objects, and classes that have it as a parent
  int32_t singleObject = 0;
  bool isComplete = false;
  bool isOnDemand = false;  // goes with its last user
  bool isUnique = false;    // one object for all
  bool isSystem = false;
  bool createsDerived = false, destroysDerived = false;  // ALWAYS: also for derived classes
  std::vector<std::unique_ptr<struct Object>> spareObjects;

  static constexpr int kNoPrecision = -2;

  // The places of all properties in an object: its own, then the parents', a name's first one
  // counts.
  const std::vector<const PropertyDef*>& Slots() const;
  int FindSlot(Kind kind, std::string_view name) const;  // -1 for none

  const MethodDef* FindMethod(Kind kind, std::string_view name, const CallPattern& pattern,
                              bool& nameExists) const;
  const ClassDef* FindAncestor(std::string_view ancestor) const;  // or itself

 private:
  mutable std::vector<const PropertyDef*> slots_;
  mutable std::unordered_map<std::string, int> slotsByName_;
  mutable bool hasSlots_ = false;
};

// Names of members and classes are one without regard to case.
std::string MemberKey(Kind kind, std::string_view name);

}  // namespace vlt
