// Properties and methods of objects: resolves names inside a method, and runs the code.
#include <algorithm>

#include "base/text.h"
#include "builtins/objects/objects.h"
#include "builtins/program/programs.h"
#include "core/code.h"
#include "core/control.h"
#include "core/statements.h"

namespace vlt {

// Values
// ------------------------------------------------------------------------------------------------

std::vector<PropertyValue*> Object::Properties() {
  std::vector<PropertyValue*> all;
  ForEachProperty([&](PropertyValue& value) { all.push_back(&value); });
  std::sort(all.begin(), all.end(), [](auto* a, auto* b) { return a->order > b->order; });
  return all;
}

PropertyValue* Objects::ValueAt(Object& object, int slot) {
  if (object.values.empty()) {
    const auto& slots = object.type->Slots();
    object.values.reserve(slots.size());
    for (const PropertyDef* definition : slots)
      object.values.emplace_back(definition, definition->kind, definition->name);
  }
  PropertyValue& value = object.values[slot];
  if (!value.order) value.order = ++object.valuesMade;
  return &value;
}

PropertyValue* Objects::FindValue(Object& object, Kind kind, std::string_view name) {
  for (auto& value : object.added)
    if (value->cell.kind == kind && EqualIgnoringCase(value->cell.name, name)) return value.get();
  int slot = object.type->FindSlot(kind, name);
  return slot < 0 ? nullptr : ValueAt(object, slot);
}

// _OBJ, _CLASS and _REFCNT describe the object whose method runs. They are variables of its call
// level.
Variable* Objects::FindPseudo(Object& object, Kind kind, std::string_view name) {
  if (!name.starts_with('_')) return nullptr;
  static constexpr struct {
    Kind kind;
    std::string_view name;
  } kNames[] = {{Kind::Number, "_OBJ"}, {Kind::Text, "_CLASS"}, {Kind::Number, "_REFCNT"}};
  for (const auto& row : kNames) {
    if (row.kind != kind || !EqualIgnoringCase(row.name, name)) continue;
    CallData& call = CallDataOf(*in_.level);
    if (!call.pseudo) call.pseudo = std::make_unique<VariableTables>();
    Variable& cell = call.pseudo->Of(kind).FindOrMake(row.name);
    cell.flags |= kReadOnly;
    if (kind == Kind::Text)
      cell.text = object.type->name;
    else
      cell.number = row.name == "_OBJ" ? Handle(object.index) : object.references;
    return &cell;
  }
  return nullptr;
}

// Updates _REFCNT for the methods of the object that are running.
void Objects::ShowReferences(const Object& object) {
  if (!object.running) return;
  for (Level* level = in_.level.get(); level; level = level->caller.get()) {
    CallData* call = level->call.get();
    if (!call || call->object != object.index || !call->pseudo) continue;
    if (Variable* cell = call->pseudo->numbers.Find("_REFCNT")) cell->number = object.references;
  }
}

Variable* Objects::FindProperty(Kind kind, std::string_view name, uint32_t index) {
  CallData& call = CallDataOf(*in_.level);
  Object* object = ByIndex(call.object);
  if (!object) return nullptr;
  if (int slot = object->type->FindSlot(kind, name); slot >= 0) {
    PropertyValue& value = *ValueAt(*object, slot);
    if (index == kNoName || call.classId != object->type->id)
      call.hasForeignCells = true;
    else if (std::none_of(call.properties.begin(), call.properties.end(),
                          [&](const auto& cell) { return cell.name == index; }))
      call.properties.push_back({index, slot});
    // A property with an expression is initialised from it.
    if (value.definition->expression && !value.isComputed) {
      value.isComputed = true;
      Value first = Evaluate(*object, *value.definition->owner, value.definition->expression, name);
      if (first.kind != kind) RaiseError(in_, Error::ValueKind);
      value.cell.number = first.number;
      value.cell.text = first.text;
    }
    return &value.cell;
  }
  auto foreign = [&](Variable* cell) {
    call.hasForeignCells = true;
    return cell;
  };
  for (auto& value : object->added)
    if (value->cell.kind == kind && EqualIgnoringCase(value->cell.name, name))
      return foreign(&value->cell);
  if (Variable* pseudo = FindPseudo(*object, kind, name)) return foreign(pseudo);

  // Look in the objects whose methods have lent their variables to this one.
  for (Level* level = in_.level.get(); level->caller && CallDataOf(*level).own;) {
    level = level->caller.get();
    Object* outer = ByIndex(CallDataOf(*level).object);
    if (!outer) break;
    if (outer == object) continue;
    if (PropertyValue* value = FindValue(*outer, kind, name)) return foreign(&value->cell);
  }
  return nullptr;
}

// Updates the cached cells of a level that was last used for the same class: only those of
// properties differ.
void Objects::FillCells(Object& object, CallData& call) {
  if (!object.added.empty()) {
    in_.level->InvalidateVariableCache();
    call.properties.clear();
    return;
  }
  for (const CallData::PropertyCell& cell : call.properties) {
    PropertyValue* value = ValueAt(object, cell.slot);
    const bool hasValue = !value->definition->expression || value->isComputed;
    in_.cells[cell.name] = hasValue ? &value->cell : nullptr;
  }
}

void Objects::ClearProperties(Object& object) {
  const size_t before = waiting_.size();
  ReleaseHeld(object);
  object.ForEachProperty([&](PropertyValue& value) {
    EmptyVariable(in_, value.cell);
    value.order = 0;
    value.isComputed = false;
  });
  for (auto& value : object.added) object.cleared.push_front(std::move(value));
  object.added.clear();
  for (Level* level = in_.level.get(); level; level = level->caller.get())
    level->InvalidateVariableCache();
  DestroyWaiting(before);
}

void Objects::AddProperties(Cursor& c) {
  Object* object = ByIndex(CurrentIndex());
  if (!object) RaiseError(in_, Error::Object);
  do {
    if (c.Accept(Token::Star)) continue;
    if (!c.At(Token::NumberName) && !c.At(Token::StringName)) RaiseError(in_, Error::FieldList);
    Kind kind = static_cast<Kind>(c.Byte());
    std::string name(c.NameText());
    if (FindPseudo(*object, kind, name)) RaiseError(in_, Error::Name);
    if (!FindValue(*object, kind, name)) {
      object->added.push_back(std::make_unique<PropertyValue>(nullptr, kind, name));
      object->added.back()->order = ++object->valuesMade;
    }
  } while (c.Accept(Token::Comma));
  in_.level->InvalidateVariableCache();
}

// Code
// ------------------------------------------------------------------------------------------------

namespace {

struct FoundCode {
  LoadedProgramPtr loaded;
  const Step* first;
};

// Looks in the program that the method names, else in the one where its class has its methods, else
// in the class's own.
FoundCode FindCode(Interpreter& in, const ClassDef& type, const MethodCode& code) {
  std::string_view file = code.program;
  if (file.empty() && !code.line) file = type.codeProgram;
  if (!file.empty()) {
    ProgramEntry entry = FindEntry(
        in, code.label.empty() ? std::string(file) : std::string(file) + ';' + code.label);
    const Step* first = FirstStep(in, entry);
    return {std::move(entry.loaded), first};
  }
  const std::shared_ptr<Program>& program = type.program->program;
  const Step* first = code.first.In(program);
  if (!first) {
    int line = code.line;
    if (!code.label.empty()) {
      const Line* labelled = program->FindLabel(code.label, 0);
      if (!labelled) RaiseMissingLabel(in, code.label);
      line = labelled->Number();
    }
    first = FirstStep(in, ProgramEntry{type.program, line});
    code.first.Set(program, first);
  }
  return {type.program, first};
}

}  // namespace

void Objects::ApplyPrecision(const Object& object, const ClassDef& type) {
  int places = type.precision != ClassDef::kNoPrecision ? type.precision : object.precision;
  if (places != ClassDef::kNoPrecision) SetPrecision(in_, places);
}

Outcome Objects::Call(Object& object, const ClassDef& type, const MethodCode& code,
                      std::string_view method, Arguments arguments, Lend lend, bool wantsValue) {
  FoundCode found;
  auto find = [&] {
    CheckNesting(in_);
    found = FindCode(in_, type, code);
  };
  if (type.program && code.first.In(type.program->program))
    find();
  else if (auto failed = CatchError(in_, find))
    return {static_cast<int>(*failed), false, {}};
  ObjectInUse inUse(*this, object);
  PushLevel(in_, std::move(found.loaded), std::move(arguments), lend, &object);
  CallDataOf(*in_.level).method = method;
  ApplyPrecision(object, type);
  Outcome outcome = RunEntered(in_, found.first, wantsValue);
  if (outcome.code == Outcome::kWithValue || (wantsValue && outcome.IsError()))
    in_.channels->TakeOverReads();
  return outcome;
}

namespace {

// Assigns the arguments to the parameters of an inline method, "(A,B$)=".
void SetParameters(Interpreter& in, Cursor& c, const Arguments& arguments) {
  size_t next = 0;
  c.Expect(Token::OpenParen);
  while (!c.Accept(Token::CloseParen)) {
    c.Accept(Token::Comma);
    if (next == arguments.size()) RaiseError(in, Error::Arguments);
    const Argument& argument = arguments[next++];
    if (argument.isArray) {
      bool whole;
      Variable& variable = c.Name(&whole);
      if (argument.source->array) variable.array = std::make_unique<Array>(*argument.source->array);
    } else {
      Place place = c.Target();
      Store(in, place, argument.Get());
    }
  }
  c.Expect(Token::Equal);
}

}  // namespace

Value Objects::Evaluate(Object& object, const ClassDef& type, const CodeSpot& code,
                        std::string_view method, const Arguments* arguments) {
  const std::shared_ptr<Program>& program = type.program->program;
  Line* line = code.found.In(program);
  if (!line) {
    line = program->FindExactly(code.line);
    if (!line || code.offset >= line->code.size()) RaiseError(in_, Error::Code);
    code.found.Set(program, line);
  }
  NestedEvaluation nested(in_);
  Value value;
  std::optional<Error> failed;
  {
    ObjectInUse inUse(*this, object);
    PushLevel(in_, type.program, {}, Lend::Nothing, &object);
    LevelGuard level(in_);
    CallDataOf(*in_.level).method = method;
    ApplyPrecision(object, type);
    failed = CatchError(in_, [&] {
      Cursor c(in_, *line, line->Begin() + code.offset);
      if (arguments) SetParameters(in_, c, *arguments);
      value = c.Any();
      if (value.IsText()) value.text = in_.scratch.Copy(value.text);
    });
  }
  if (failed) RaiseError(in_, *failed);
  return value;
}

}  // namespace vlt
