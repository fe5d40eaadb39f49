/*
 * Gives the values of all variables it reaches new addresses while keeping their contents. It
 * visits the globals, then the variables of each call level, then those of the objects, and
 * descends into record fields and array elements.
 */
#include "core/moved_values.h"

#include <algorithm>

#include "core/interpreter.h"
#include "core/ports.h"

namespace vlt {
namespace {

void Move(std::string& text) {
  // Short strings would be stored in the object itself, which doesn't move.
  constexpr size_t kApart = 32;
  std::string moved;
  // The new buffer is allocated while the old one still exists, so the two addresses must differ.
  // The swap hands the new one to the variable, and the old one is freed on return.
  moved.reserve(std::max(text.size(), kApart));
  moved = text;
  text.swap(moved);
}

void Move(Interpreter& in, Variable& variable) {
  if (variable.kind == Kind::Text) Move(variable.text);
  if (variable.record) {
    if (variable.record->layout) in.channels->MoveLayout(*variable.record);
    for (VariableTable* table : {&variable.record->fields.numbers, &variable.record->fields.texts})
      for (auto& [name, field] : *table) Move(in, field);
  }
  if (!variable.array) return;
  variable.array = std::make_unique<Array>(*variable.array);
  for (std::string& text : variable.array->texts) Move(text);
}

}  // namespace

void RelocateValues(Interpreter& in) {
  auto move = [&](VariableTables& variables) {
    for (VariableTable* table : {&variables.numbers, &variables.texts})
      for (auto& [name, variable] : *table) Move(in, variable);
  };
  move(in.globals);
  // Callers are included, since their suspended statements may hold pointers too.
  for (Level* level = in.level.get(); level; level = level->caller.get()) move(*level->variables);
  in.objects->ForEachVariable([&](Variable& variable) { Move(in, variable); });
}

}  // namespace vlt
