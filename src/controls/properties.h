// The properties of controls by name: C'Text$ reads one, C'Text$="Save" sets it. The table of all names is
// library/properties.tsv; each file properties_*.cc says what some of them do.
#pragma once

#include <optional>
#include <string>

#include "controls/controls.h"
#include "property_table.h"

namespace vlt {
class Interpreter;
}

namespace vlt::gui {

// One read or write. The handler is the same for both.
struct PropertyCall {
  Interpreter& in;
  Controls& controls;
  Control& control;
  bool writes = false;
  bool isText = false;  // the value written is a text, or a text is wanted
  std::string text;     // what is written, and what a read gives
  Number number;
  bool isTyped = false;  // a user may have typed the text that a read gives

  int32_t Integer() const;  // of what is written, rounded
  void Give(Number n) { number = n, isText = false; }
  void Give(std::string_view t) { text = t, isText = true; }

  // What most properties are: a value of the control.
  void Value(int& field, int low, int high);  // Error::Range
  void Value(bool& field);
  void Value(std::string& field, size_t longest);  // Error::Length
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
  uint32_t classes = ~0u;  // of those whose own meaning it is; they come first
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
