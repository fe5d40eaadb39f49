// The properties of controls by name: C'Text$ reads a property, C'Text$="Save" sets it.
// library/properties.tsv contains all names, and the files properties_*.cc implement them.
#pragma once

#include <optional>
#include <string>

#include "controls/controls.h"
#include "property_table.h"

namespace vlt {
class Interpreter;
}

namespace vlt::gui {

// A read or write access. The same handler serves both.
struct PropertyCall {
  Interpreter& in;
  Controls& controls;
  Control& control;
  bool writes = false;
  bool isText = false;  // the written value is a string, or a string is wanted
  std::string text;     // the written value, or the result of a read
  Number number;
  bool isTyped = false;  // the user may have typed the text that a read returns

  int32_t Integer() const;  // the written value, rounded
  void Give(Number n) { number = n, isText = false; }
  void Give(std::string_view t) { text = t, isText = true; }

  // For properties that only access a value of the control:
  void Value(int& field, int low, int high);  // throws Error::Range
  void Value(bool& field);
  void Value(std::string& field, size_t longest);  // throws Error::Length
  void Value(char& field, bool mayBeEmpty);
  void Value(std::optional<Rgb>& colour, bool darkByDefault);
  void Hundredths(int& field);
  void Pixels(int& hundredths, int cell, int origin);

 private:
  void TakeHundredths(int& field, int64_t value);
};

using PropertyHandler = void (*)(PropertyCall& call);
struct PropertyEntry {
  Property property;
  PropertyHandler handler;
  uint32_t classes = ~0u;  // controls for which this entry applies; specific entries come first
};
using PropertyEntries = std::vector<PropertyEntry>;
void PropertyValues(PropertyCall& call);  // '_PropValues
void AddCommonProperties(PropertyEntries& entries);
void AddButtonProperties(PropertyEntries& entries);
void AddFieldProperties(PropertyEntries& entries);
void AddListProperties(PropertyEntries& entries);
void AddScrollBarProperties(PropertyEntries& entries);
void AddTreeProperties(PropertyEntries& entries);
void AddGridProperties(PropertyEntries& entries);
void AddChartProperties(PropertyEntries& entries);

void RegisterProperties(Interpreter& in);

}  // namespace vlt::gui
