// Variables saved in files, and such files loaded as sets of read-only variables.
//
// A program finds the variables of its loaded sets before its own, those of the set loaded last
// first. If programs that call each other load the same set, they share it. File format, with
// big-endian numbers:
//
//   0-7     "[Vltvdf]"
//   8-9     length of the data; 0 above 65408
//   96-99   the same, always
//   256     for each variable: kind (1 number, 2 text), length of the name, name, value
//
// A number is stored as its scale (one byte, signed) and its mantissa (six bytes, signed); a string
// as its length (two bytes) and its bytes.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "builtins/program/program_cache.h"
#include "core/interpreter.h"

namespace vlt {

struct VariableSet {
  std::string path;
  FileState file;
  VariableTables variables;
};
using VariableSetPtr = std::shared_ptr<VariableSet>;

void SaveDataStatement(Interpreter& in, Cursor& c);  // SAVE DATA
void LoadDataStatement(Interpreter& in, Cursor& c);
void DropDataStatement(Interpreter& in, Cursor& c);

}  // namespace vlt
