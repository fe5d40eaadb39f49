// Variables, their arrays, and the tables that hold them by name.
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

// The element storage of a variable. Up to three dimensions; those not declared have one element.
struct Array {
  std::array<int32_t, 3> sizes{1, 1, 1};
  std::array<int32_t, 3> lower{0, 0, 0};
  int dimensions = 1;
  std::vector<Number> numbers;     // of a numeric variable
  std::vector<std::string> texts;  // of a string variable

  int64_t Count() const { return int64_t{sizes[0]} * sizes[1] * sizes[2]; }
};

struct RecordTemplate;  // a layout: splits a string into fields; belongs to the templates
struct Record;

enum VariableFlag : uint8_t {
  kIntegerVariable = 1,  // the name ends with "%": stores drop the decimals
  kTemplated = 2,        // the value is built from the fields of a template
  kAssigned = 4,
  kReadOnly = 8,
  kHeld = 0x10,         // a running statement works with the string: see held_text.h
  kProperty = 0x40,     // of an object: others see it while a program has it as an argument
  kFixedLength = 0x80,  // stores pad with blanks or cut
  // Any of these, or an access mask, takes the loads and stores off their fast path.
  kSlowLoad = kTemplated,
  kSlowStore = kIntegerVariable | kTemplated | kReadOnly | kHeld | kFixedLength,
};

// For whoever comes back to a value much later. It ends with the value: when the variable goes, or is cleared.
struct LifetimeToken {
  uint32_t arraysGone = 0;
};

struct Variable {
  vlt::Number number;
  std::string text;
  std::unique_ptr<Array> array;
  uint8_t flags = 0;
  Kind kind;
  uint16_t accessMask = 0;  // who may touch it; 0 for everybody
  uint16_t attribute = 0;
  bool isUsed = false;                       // see VariableTables
  bool hasPoint;                             // in its name, which may mean a field
  std::shared_ptr<Record> record;            // once it has had a layout
  std::string name;                          // as first written, without the $ of a string
  std::shared_ptr<LifetimeToken> existence;  // once somebody has asked for it

  Variable(Kind k, std::string_view n) : kind(k), hasPoint(n.find('.') != n.npos), name(n) {
    if (!n.empty() && n.back() == '%') flags = kIntegerVariable;
  }
  bool HasValue() const;  // itself, or a field of it
};

// The variables of one kind, in the order of their names. Each stays where it is as long as the table.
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
  // Also a field of a record: R.NO. Null when there is none.
  Variable* Find(Kind kind, std::string_view name);
  // All of them in the order of their names, with the fields of records.
  std::vector<Variable*> All(Kind kind);

  // Those that the program has used. When it is called again, its variables are made and empty, but none of them is
  // there for names that may mean something else, too, until it is used or, as a field, has its layout again.
  std::vector<Variable*> used;
  // Names with a point were looked up, and belonged to no record of the program.
  bool hasPlainNames = false;
  Variable& Use(Variable& variable) {
    if (!variable.isUsed) used.push_back(&variable);
    variable.isUsed = true;
    return variable;
  }
};

// The fields of a string with a layout. They belong to that string, wherever it is, and stay where they are
// as long as it: another layout has its fields here too.
struct Record {
  std::shared_ptr<RecordTemplate> layout;  // the last one; it counts while the string is kTemplated
  VariableTables fields;                   // by the names that they have in the layout
  Variable* Find(Kind kind, std::string_view name) {
    Variable* field = fields.Find(kind, name);
    return field && field->isUsed ? field : nullptr;
  }
  bool hasNewNames = false;  // fields were made since names were last looked up anew
};

}  // namespace vlt
