// Variables, their arrays, and the tables in which they are found by name.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "core/value.h"

namespace vlt {

// The elements of a variable. There are up to three dimensions; undeclared ones have one element.
struct Array {
  std::array<int32_t, 3> sizes{1, 1, 1};
  std::array<int32_t, 3> lower{0, 0, 0};
  int dimensions = 1;
  std::vector<Number> numbers;     // of a numeric variable
  std::vector<std::string> texts;  // of a string variable

  int64_t Count() const { return int64_t{sizes[0]} * sizes[1] * sizes[2]; }
};

struct RecordTemplate;  // a layout that splits a string into fields; defined in the channels module
struct Record;

enum VariableFlag : uint8_t {
  kIntegerVariable = 1,  // the name ends with "%": assignments drop the decimals
  kTemplated = 2,        // the value is built from fields of a record template
  kAssigned = 4,
  kReadOnly = 8,
  kHeld = 0x10,  // a running statement uses the string: see string_snapshot.h
  // Property of an object: others can see it while it is an argument of a program.
  kProperty = 0x40,
  kFixedLength = 0x80,  // assignments pad with blanks or truncate
  // Flags that need the slow path for loads and stores. An access mask does too.
  kSlowLoad = kTemplated,
  kSlowStore = kIntegerVariable | kTemplated | kReadOnly | kHeld | kFixedLength,
};

// Lifetime token of a variable's value. A weak_ptr to it expires when the variable is cleared or
// destroyed.
struct LifetimeToken {
  uint32_t arraysGone = 0;
};

struct Variable {
  vlt::Number number;
  std::string text;
  std::unique_ptr<Array> array;
  uint8_t flags = 0;
  Kind kind;
  uint16_t accessMask = 0;  // who may access it; 0: everyone
  uint16_t attribute = 0;
  bool isUsed = false;                       // see VariableTables
  bool hasPoint;                             // its name contains a point, so it may mean a field
  std::shared_ptr<Record> record;            // null until it gets a layout
  std::string name;                          // as first written, without the $ of a string variable
  std::shared_ptr<LifetimeToken> existence;  // null until it is needed

  Variable(Kind k, std::string_view n) : kind(k), hasPoint(n.find('.') != n.npos), name(n) {
    if (!n.empty() && n.back() == '%') flags = kIntegerVariable;
  }
  bool HasValue() const;  // true if it or one of its fields has a value
};

// The variables of one kind, sorted by name. References to them are valid as long as the table
// exists.
class VariableTable {
 public:
  explicit VariableTable(Kind kind) : kind_(kind) {}
  Variable* Find(std::string_view name);
  Variable& FindOrMake(std::string_view name);
  auto begin() { return variables_.begin(); }
  auto end() { return variables_.end(); }
  auto begin() const { return variables_.begin(); }
  auto end() const { return variables_.end(); }

 private:
  Kind kind_;
  std::map<std::string, Variable, LessIgnoringCase> variables_;
};

struct VariableTables {
  VariableTable numbers{Kind::Number};
  VariableTable texts{Kind::Text};
  VariableTable& Of(Kind kind) { return kind == Kind::Text ? texts : numbers; }
  // Finds a variable or a field of a record, such as R.NO. Returns null if there is none.
  Variable* Find(Kind kind, std::string_view name);
  // Returns all variables sorted by name, including the fields of records.
  std::vector<Variable*> All(Kind kind);

  // Variables that the program has used in its current call. When it is called again, its variables
  // still exist and are empty. But a name that can mean something else too doesn't find one of them
  // until it is used again or, for a field, until it has its layout again.
  std::vector<Variable*> used;
  // Names with a point were looked up that didn't belong to a record of the program.
  bool hasPlainNames = false;
  Variable& Use(Variable& variable) {
    if (!variable.isUsed) used.push_back(&variable);
    variable.isUsed = true;
    return variable;
  }
};

// The fields of a string with a layout. They belong to the string, wherever it is, and references
// to them are valid as long as it exists: the fields of another layout are added to them.
struct Record {
  // The last one; it applies while the string is kTemplated.
  std::shared_ptr<RecordTemplate> layout;
  VariableTables fields;  // by their names in the layout
  Variable* Find(Kind kind, std::string_view name) {
    Variable* field = fields.Find(kind, name);
    return field && field->isUsed ? field : nullptr;
  }
  bool hasNewNames = false;  // fields were created since names were last resolved
};

}  // namespace vlt
