// The system parameters: switches and small settings. Each has a name of two characters.
//
// The code uses the descriptive names in parameter_names.h. They are resolved to a row of the table
// at compile time, so that reading a parameter costs a single load.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/number.h"

namespace vlt {

struct ParameterRow {
  char code[3];
  char offCode[3];       // name of the inverted switch; blanks if there is none
  int minimum, maximum;  // both 0 for a switch
  int initial;
  constexpr bool IsSwitch() const { return minimum == 0 && maximum == 0; }
};

inline constexpr ParameterRow kParameterTable[] = {
    {"SF", "LF", 0, 0, 0},       {"XI", "XL", 0, 0, 0},           {"SP", "LP", 0, 0, 0},
    {"WK", "  ", 0, 0, 0},       {"QS", "  ", 0, 0, 0},           {"QT", "PT", 0, 0, 0},
    {"NE", "CE", 0, 0, 0},       {"DC", "JC", 0, 0, 0},           {"FI", "FE", 0, 0, 0},
    {"SC", "HC", 0, 0, 0},       {"NI", "  ", 0, 0, 0},           {"XT", "NX", 0, 0, 0},
    {"EO", "  ", 0, 0, 0},       {"FL", "  ", 0, 0, 0},           {"FU", "  ", 0, 0, 0},
    {"IC", "  ", 0, 0, 1},       {"AH", "  ", 0, 0, 0},           {"RR", "  ", 0, 0, 0},
    {"CD", "  ", 0, 0, 0},       {"OP", "  ", 0, 0, 0},           {"XF", "  ", 0, 0, 0},
    {"FP", "  ", 0, 0, 0},       {"IZ", "  ", 0, 0, 0},           {"SD", "  ", 0, 0, 0},
    {"BX", "  ", 0, 0, 0},       {"DD", "  ", 0, 0, 0},           {"LD", "  ", 0, 0, 0},
    {"LC", "  ", 0, 0, 0},       {"LE", "  ", 0, 0, 0},           {"WF", "  ", 0, 0, 0},
    {"*K", "  ", 0, 0, 0},       {"*L", "  ", 0, 0, 0},           {"EG", "  ", 0, 0, 0},
    {"TT", "  ", 0, 0, 0},       {"KR", "  ", 0, 0, 0},           {"MP", "  ", 0, 0, 0},
    {"SR", "  ", 0, 0, 0},       {"NL", "  ", 0, 0, 0},           {"TU", "  ", 0, 0, 0},
    {"TN", "  ", 0, 0, 0},       {"NK", "  ", 0, 0, 0},           {"3D", "  ", 0, 0, 0},
    {"SK", "  ", 0, 0, 0},       {"EX", "  ", 0, 0, 0},           {"FT", "  ", 0, 0, 0},
    {"F4", "  ", 0, 0, 0},       {"BT", "  ", 0, 0, 0},           {"RS", "  ", 0, 0, 0},
    {"FX", "  ", 0, 0, 0},       {"LU", "  ", 0, 0, 0},           {"I2", "  ", 0, 0, 0},
    {"RI", "  ", 0, 0, 0},       {"!F", "  ", 0, 0, 0},           {"NN", "  ", 0, 0, 0},
    {"XC", "  ", 0, 0, 0},       {"WB", "  ", 0, 0, 1},           {"OC", "  ", 0, 0, 0},
    {"OM", "  ", 0, 0, 1},       {"IM", "  ", 0, 0, 0},           {"OR", "  ", 0, 0, 1},
    {"F,", "  ", 0, 0, 0},       {"!I", "  ", 0, 0, 0},           {"I0", "  ", 0, 0, 0},
    {"!9", "  ", 0, 0, 0},       {"CS", "  ", 0, 0, 1},           {"!D", "  ", 0, 0, 0},
    {"!T", "  ", 0, 0, 0},       {"IR", "  ", 0, 0, 1},           {"PO", "  ", 0, 0, 0},
    {"LZ", "  ", 0, 0, 0},       {"!V", "  ", 0, 0, 0},           {"ZP", "  ", 0, 0, 0},
    {"TX", "  ", 0, 0, 0},       {"!W", "  ", 0, 0, 0},           {"PZ", "  ", 0, 0, 0},
    {"TB", "  ", 0, 0, 0},       {"MC", "  ", 0, 0, 0},           {"UL", "  ", 0, 0, 1},
    {"VC", "  ", 0, 0, 0},       {"LW", "  ", 0, 0, 0},           {"PE", "  ", 0, 0, 0},
    {"PP", "  ", 0, 0, 1},       {"AP", "  ", 0, 0, 0},           {"MX", "  ", 0, 0, 0},
    {"!R", "  ", 0, 0, 0},       {"!X", "  ", 0, 0, 0},           {"QK", "  ", 0, 0, 1},
    {"SS", "  ", 0, 0, 0},       {"AW", "  ", 0, 0, 0},           {"CI", "  ", 0, 0, 1},
    {"IW", "  ", 0, 0, 1},       {"HP", "  ", 0, 0, 1},           {"!Q", "  ", 0, 0, 0},
    {"FC", "  ", 0, 0, 0},       {"AD", "  ", 0, 0, 0},           {"!S", "  ", 0, 0, 0},
    {"RP", "  ", 0, 0, 1},       {"PU", "  ", 0, 0, 0},           {"D0", "  ", 0, 0, 0},
    {"!K", "  ", 0, 0, 0},       {"TL", "  ", 0, 0, 0},           {"LM", "  ", 0, 0, 0},
    {"NR", "  ", 0, 0, 0},       {"ES", "  ", 0, 0, 0},           {"B0", "  ", 0, 0, 0},
    {"CL", "  ", 0, 0, 0},       {"AI", "  ", 1, 32000, 10},      {"BF", "  ", 0, 100, 10},
    {"BL", "  ", 0, 512, 0},     {"BY", "  ", -7999, 8000, 1970}, {"CH", "  ", 0, 48, 12},
    {"CO", "  ", 0, 255, 4},     {"CT", "  ", 0, 1000, 0},        {"CU", "  ", 0, 255, 36},
    {"DB", "  ", 0, 1023, 31},   {"DF", "  ", 0, 1000, 0},        {"DL", "  ", 0, 1000, 0},
    {"DP", "  ", 0, 255, 46},    {"DT", "  ", 0, 3600, 0},        {"DW", "  ", 0, 1000, 0},
    {"EL", "  ", 0, 2, 1},       {"FB", "  ", 0, 20, 5},          {"FF", "  ", 0, 4, 0},
    {"FO", "  ", 0, 255, 0},     {"FS", "  ", 0, 255, 138},       {"IS", "  ", -32000, 32000, 5},
    {"KF", "  ", 0, 2, 0},       {"LB", "  ", 0, 7, 4},           {"LS", "  ", 0, 7, 1},
    {"MB", "  ", 0, 2000, 0},    {"MF", "  ", 0, 100, 50},        {"OL", "  ", 0, 2048, 25},
    {"OW", "  ", 0, 32767, 0},   {"PC", "  ", 0, 100, 0},         {"PD", "  ", 0, 18, 2},
    {"PL", "  ", 0, 50, 10},     {"PQ", "  ", 0, 32000, 100},     {"PW", "  ", 0, 255, 36},
    {"QD", "  ", 0, 3600, 0},    {"QF", "  ", 1, 10, 0},          {"Q_", "  ", 0, 4, 0},
    {"Q^", "  ", 0, 4, 0},       {"RN", "  ", 0, 1023, 1},        {"SL", "  ", 4, 100, 32},
    {"SV", "  ", 0, 1, 1},       {"SW", "  ", 0, 4, 1},           {"SZ", "  ", 40, 32767, 32000},
    {"TA", "  ", 0, 255, 0},     {"TC", "  ", 0, 15, 0},          {"TH", "  ", 0, 255, 44},
    {"VP", "  ", 0, 255, 48},    {"VR", "  ", 0, 10, 0},          {"VW", "  ", 0, 10, 0},
    {"WD", "  ", 0, 10000, 100}, {"WH", "  ", 0, 100, 0},         {"WI", "  ", 0, 32000, 1000},
    {"WT", "  ", 0, 60, 2},      {"WZ", "  ", 0, 32767, 512},     {"!B", "  ", 0, 255, 3},
    {"!P", "  ", 0, 255, 0},     {"!U", "  ", 0, 255, 0},
};
inline constexpr int kParameterCount = sizeof kParameterTable / sizeof kParameterTable[0];

// Index of a parameter in the table, computed from its two characters at compile time.
struct ParameterName {
  int index;
  consteval ParameterName(const char (&code)[3]) : index(-1) {
    for (int i = 0; i < kParameterCount; ++i)
      if (kParameterTable[i].code[0] == code[0] && kParameterTable[i].code[1] == code[1]) index = i;
    if (index < 0) throw "no such parameter";
  }
};

class Parameters {
 public:
  Parameters() {
    for (int i = 0; i < kParameterCount; ++i) values_[i] = kParameterTable[i].initial;
  }
  int operator[](ParameterName name) const { return values_[name.index]; }
  int& operator[](ParameterName name) { return values_[name.index]; }
  int& At(int row) { return values_[row]; }
  int At(int row) const { return values_[row]; }

 private:
  std::array<int, kParameterCount> values_;
};

class Interpreter;

// Access by a name that is only known at run time. GetParameter returns -1 for an unknown name.
// SetParameter returns false for a value outside the range. It also updates everything that depends
// on the value (precision, memory limit, ...).
int GetParameter(const Interpreter& in, char first, char second);
bool SetParameter(Interpreter& in, char first, char second, int value);
inline bool SetParameter(Interpreter& in, ParameterName name, int value) {
  const char* code = kParameterTable[name.index].code;
  return SetParameter(in, code[0], code[1], value);
}
std::string ListParameters(const Interpreter& in);
// Restores a program's own settings for numbers, and the parameters that mirror them.
void TakeArithmetic(Interpreter& in, const ProgramArithmetic& own);
// Replaces all parameters by those of another interpreter.
void TakeParameters(Interpreter& in, const Parameters& parameters);

}  // namespace vlt
