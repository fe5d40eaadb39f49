/*
 * Parameters are read and changed here by a two-character name known only at run time, which is
 * looked up row by row in kParameterTable. SetParameter checks and stores a value, adjusts the
 * parameters coupled to it, then has Apply refresh the copies in in.arithmetic and tells the
 * channels. Calculations use those copies, so code that writes in.parameters directly must keep
 * both sides equal, as TakeParameters and TakeArithmetic do.
 */
#include "core/interpreter.h"
#include "core/parameter_names.h"
#include "core/ports.h"

namespace vlt {
namespace {

bool Matches(const char* code, char first, char second) {
  return code[0] == first && code[1] == second;
}

// "BX" switches a whole group of parameters, for programs written for another system.
void SwitchGroup(Interpreter& in, bool on) {
  Parameters& p = in.parameters;
  // These writes bypass the range checks and Apply; SetParameter calls Apply afterwards.
  for (int* value :
       {&p["CD"], &p["RR"], &p["OP"], &p["XF"], &p["AD"], &p["WK"], &p["QS"], &p["DC"], &p["KR"],
        &p["MP"], &p["EX"], &p["BT"], &p["RS"], &p["LZ"], &p["I0"], &p["NR"]})
    *value = on;
  p["FF"] = on ? 3 : 0;
  p["BY"] = on ? 0 : 1970;
  p["B0"] = on;
}

// Copies the settings for calculations to Arithmetic, where they need no look-up.
void Apply(Interpreter& in) {
  const Parameters& p = in.parameters;
  Arithmetic& a = in.arithmetic;
  a.rounding = static_cast<uint16_t>(p[param::kRounding]);
  a.noRounding = p[param::kNoRounding];
  a.zeroDivisorGivesZero = p[param::kZeroDivisorGivesZero];
  a.divideInDoubles = p[param::kDivideInDoubles];
  a.remainderTakesDivisorSign = p[param::kRemainderTakesDivisorSign];
  a.currency = static_cast<char>(p[param::kCurrency]);
  a.point = static_cast<char>(p[param::kPoint]);
  a.thousands = static_cast<char>(p[param::kThousands]);
  a.localText = p[param::kLocalNumberText];
  a.blanksInNumbers = p[param::kBlanksInNumbers];
}

}  // namespace

int GetParameter(const Interpreter& in, char first, char second) {
  // The limit in force counts here, not the value stored in the row.
  if (Matches("SZ", first, second)) return static_cast<int>(in.memory.limit / 1024);
  for (int row = 0; row < kParameterCount; ++row) {
    if (Matches(kParameterTable[row].code, first, second)) return in.parameters.At(row);
    // An inverted name gives the opposite: with SF at 0, LF reads as 1. The test for a blank keeps
    // two blanks from matching rows without such a name.
    if (first != ' ' && Matches(kParameterTable[row].offCode, first, second))
      return !in.parameters.At(row);
  }
  // "FN" is on if neither "FU" nor "FL" is.
  if (Matches("FN", first, second))
    return !in.parameters[param::kUpperCaseNames] && !in.parameters[param::kLowerCaseNames];
  return -1;
}

bool SetParameter(Interpreter& in, char first, char second, int value) {
  Parameters& p = in.parameters;
  auto is = [&](const char* code) { return Matches(code, first, second); };
  if (is("$1")) {
    p["EL"] = value;
    return true;
  }
  // Read before the loop overwrites it. Setting BX to the value it already has then leaves
  // individually changed members of the group alone.
  const int wasCompatible = p["BX"];
  // These two switches accept more values than on and off.
  int highest = is("TT") ? 15 : is("!Q") ? 2 : 1;
  // FN has no row of its own: 1 clears FU and FL, 0 changes nothing.
  if (is("FN")) {
    if (value != 0 && value != 1) return false;
    if (value) p["FU"] = p["FL"] = 0;
    return true;
  }
  for (int row = 0; row < kParameterCount; ++row) {
    const ParameterRow& entry = kParameterTable[row];
    bool on = Matches(entry.code, first, second);
    if (!on && (first == ' ' || !Matches(entry.offCode, first, second))) continue;
    if (entry.IsSwitch()) {
      if (value < 0 || value > highest) return false;
      // Setting LF to 1 stores 0 in SF.
      p.At(row) = on ? value : !value;
    } else {
      bool refused = (is("BF") || is("FB")) && (value == 1 || value == 2);
      // A list of all parameters can also contain initial values outside the range.
      const bool isFirst = value == entry.initial;
      // QF, for example, has the range 1 to 10 but starts at 0, so 0 is accepted and 11 refused.
      if (!isFirst && (value < entry.minimum || value > entry.maximum || refused)) return false;
      p.At(row) = value;
    }
  }
  if (is("BX") && value != wasCompatible) SwitchGroup(in, value);
  // At most one of FU and FL stays on.
  if (is("FU") && value) p["FL"] = 0;
  if (is("FL") && value) p["FU"] = 0;
  if (is("LW") && value) p["WD"] = 0;
  if (is("SZ")) in.memory.limit = int64_t{value} * 1024;
  Apply(in);
  in.channels->ParameterChanged(first, second);
  return true;
}

void TakeParameters(Interpreter& in, const Parameters& parameters) {
  in.parameters = parameters;
  Apply(in);
  for (const ParameterRow& row : kParameterTable)
    in.channels->ParameterChanged(row.code[0], row.code[1]);
}

void TakeArithmetic(Interpreter& in, const ProgramArithmetic& own) {
  static_cast<ProgramArithmetic&>(in.arithmetic) = own;
  // Without this, the next Apply would overwrite the restored rounding with the old parameter.
  in.parameters[param::kRounding] = own.rounding;
  in.parameters[param::kNoRounding] = own.noRounding;
}

std::string ListParameters(const Interpreter& in) {
  std::string list;
  for (int row = 0; row < kParameterCount; ++row) {
    const ParameterRow& entry = kParameterTable[row];
    int value = GetParameter(in, entry.code[0], entry.code[1]);
    bool plain = isalnum(static_cast<unsigned char>(entry.code[0]));
    // Switches whose names begin with punctuation are listed only when on. Others appear as 'BX'
    // or -'BX', and numbers as 'BL'=0.
    if (entry.IsSwitch() && !value && !plain) continue;
    if (!list.empty()) list += ',';
    if (entry.IsSwitch() && !value) list += '-';
    list += '\'' + std::string(entry.code, 2) + '\'';
    if (!entry.IsSwitch()) list += '=' + std::to_string(value);
  }
  return list;
}

}  // namespace vlt
