#include "builtins/functions.h"

#include "base/bytes.h"
#include "base/calendar.h"
#include "builtins/state.h"
#include "builtins/user_functions.h"

namespace vlt {

void RegisterFunctions(Interpreter& in) {
  in.builtins = std::make_shared<BuiltinsState>();
  HandlerTables& t = in.handlers;
  RegisterNumericFunctions(t);
  RegisterConversionFunctions(t);
  RegisterStringFunctions(t);
  RegisterByteFunctions(t);
  RegisterMessageText(t);
  RegisterDates(t);
  RegisterUserFunctions(t);
  RegisterProgramFunctions(t);
  RegisterGlobalStrings(t);
  in.memory.others.push_back([&in] { return in.builtins->globals.Size(); });
  RegisterHostFunctions(t);
  RegisterSystemInfo(t);
  RegisterSystemVariables(t);
  RegisterDefineStatement(t);
}

MachineTime Now(const BuiltinsState& state) {
  int64_t microseconds = state.clock->Microseconds();
  LocalTime local = ToLocalTime(microseconds / 1000000);
  int seconds = (local.hour * 60 + local.minute) * 60 + local.second;
  return {DateToDayNumber(local.year, local.month, local.day),
          seconds * 1000 + static_cast<int>(microseconds / 1000 % 1000)};
}

Number RandomFraction(Random& random) {
  int high = random.Next();
  return {(int64_t{high} << 15 | random.Next()) % 100000000, 8};
}

std::string_view OneByte(Interpreter& in, int byte) {
  const char text = static_cast<char>(byte);
  return in.scratch.Copy({&text, 1});
}

std::string_view TwoBytes(Interpreter& in, uint16_t value) {
  char* bytes = in.scratch.Allocate(2);
  WriteBig<uint16_t>(bytes, value);
  return {bytes, 2};
}

std::string FiveDigits(int number) {
  std::string digits = std::to_string(100000 + number % 100000);
  return digits.substr(digits.size() - 5);
}

std::string DateNames(const Interpreter& in) {
  if (!in.builtins->dateNames.empty()) return in.builtins->dateNames;
  std::string names;
  for (int record = 129; record <= 135; ++record) names.append(in.messages.Text(record)) += ',';
  return names;
}

}  // namespace vlt
