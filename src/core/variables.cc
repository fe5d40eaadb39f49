// Finds, stores, saves and clears variables.
#include <algorithm>

#include "core/control.h"
#include "core/expression_nodes.h"
#include "core/foreign_syntax.h"
#include "core/interpreter.h"
#include "core/ports.h"
#include "core/string_snapshot.h"

namespace vlt {
namespace {

// Copies the access mask and the attribute from the shared entry of this name. Without an entry,
// the variable keeps what it has.
void ShareName(const Interpreter& in, Variable& variable) {
  const SharedNames::Entry* shared = in.sharedNames.Find(variable.name);
  if (!shared) return;
  variable.accessMask = shared->accessMask;
  variable.attribute = shared->attribute;
}

}  // namespace

// Marks a variable as used when the program uses it for the first time in this call.
static Variable& Use(const Interpreter& in, Variable& variable) {
  // The shared mask and attribute are applied at the first use in a call, so later uses don't
  // overwrite what the variable has by then.
  if (variable.isUsed) return variable;
  ShareName(in, variable);
  return in.level->variables->Use(variable);
}

// The order decides what a name means: the number "." is the level's own variable, then objects
// may claim the name, and then a leading % selects the global tables instead of those of the
// level. A variable that doesn't exist yet is created.
Variable& FindVariable(Interpreter& in, Kind kind, std::string_view name, uint32_t index) {
  if (name == "." && kind == Kind::Number) return in.level->with;
  if (Variable* found = in.objects->FindVariable(kind, name, index)) return *found;
  bool global = !name.empty() && name.front() == '%';
  VariableTable& table = (global ? in.globals : *in.level->variables).Of(kind);
  Variable* const known = table.Find(name);
  Variable& variable = known ? *known : table.FindOrMake(name);
  if (!global) return Use(in, variable);
  // Globals aren't marked as used here, so they take over the shared mask and attribute when they
  // are created.
  if (!known) ShareName(in, variable);
  return variable;
}

// Resolves a name by its index in the program, with in.cells as a cache. An empty cell is filled
// from the resting variables of an earlier call if possible, otherwise by a search for the name.
Variable& CellVariable(Interpreter& in, uint32_t name) {
  Variable* variable = in.cells[name];
  if (!variable) {
    variable = in.level->resting[name];
    // A name with a point may mean a field by now, so its resting variable counts only if it is in
    // use again. A plain name can be revived at once.
    if (variable && (variable->isUsed || !variable->hasPoint)) {
      Use(in, *variable);
    } else {
      const NameTable::Entry& entry = in.level->program->names[name];
      variable = &FindVariable(in, entry.kind, entry.name, name);
    }
    // Use in.cells again: finding a property can run code, which moves it.
    in.cells[name] = variable;
    // RestVariables empties the cells listed in found. Properties and globals found by name aren't
    // listed, so their cells survive the end of the call.
    const bool isOfLevel = variable->isUsed && !(variable->flags & kProperty);
    if (isOfLevel) in.level->found.push_back(name);
  }
  // This is outside the branch above so that it also covers cached variables. Each bit of the
  // variable's mask must be in the level's mask: 6 against 2 leaves 4 and is refused, while 0
  // always passes.
  if (variable->accessMask & ~in.level->accessMask) RaiseError(in, Error::Access);
  return *variable;
}

// in.cells is a plain pointer into the level's vector, so it must be set again after a resize or a
// change of level. Both vectors get the same size because they share their index.
void RefreshCells(Interpreter& in) {
  Level& level = *in.level;
  size_t names = level.program->names.Size();
  // With spare room, so that new names in a line rarely cause a reallocation.
  if (level.cells.size() < names) {
    level.cells.resize(names + 16);
    level.resting.resize(names + 16);
  }
  in.cells = level.cells.data();
}

// For a protected program, the hint would reveal names.
void RaiseNoElements(Interpreter& in, const Variable& variable) {
  if (in.level->program->isProtected) RaiseError(in, Error::Subscript);
  const std::string name = std::string(variable.name) + (variable.kind == Kind::Text ? "$" : "");
  if (std::string foreign = AdviceForForeignCall(name); !foreign.empty())
    RaiseErrorWithHint(in, Error::Subscript, std::move(foreign));
  RaiseErrorWithHint(in, Error::Subscript,
                     name + " has no elements: DIM " + name + "[10] creates some");
}

// The dimension counts from 0. Index 2 in an array with two dimensions is reported as "takes 2
// subscripts in [ ], not 3". Otherwise the message gives the range: lower bound 1 and size 10
// yield "1 to 10".
void RaiseSubscript(Interpreter& in, uint32_t name, const Array& array, size_t dimension,
                    int64_t subscript) {
  if (in.level->program->isProtected) RaiseError(in, Error::Subscript);
  const NameTable::Entry& entry = in.level->program->names[name];
  const int lower = array.lower[dimension];
  if (dimension >= static_cast<size_t>(array.dimensions))
    RaiseErrorWithHint(in, Error::Subscript,
                       std::string(entry.name) + (entry.kind == Kind::Text ? "$" : "") + " takes " +
                           std::to_string(array.dimensions) +
                           (array.dimensions == 1 ? " subscript" : " subscripts") +
                           " in [ ], not " + std::to_string(dimension + 1));
  RaiseErrorWithHint(in, Error::Subscript,
                     std::string(entry.name) + (entry.kind == Kind::Text ? "$[" : "[") +
                         std::to_string(subscript) + "] doesn't exist: the elements are " +
                         std::to_string(lower) + " to " +
                         std::to_string(lower + array.sizes[dimension] - 1));
}

void CheckWritable(Interpreter& in, const Variable& variable) {
  if ((variable.flags & kReadOnly) || (variable.accessMask & ~in.level->accessMask))
    RaiseError(in, Error::Access);
}

namespace {

Number& NumberAt(Interpreter& in, const Place& place) {
  Variable& variable = *place.variable;
  // A negative element means the variable's own value, not one of its array.
  if (place.element < 0) return variable.number;
  std::vector<Number>& numbers = ArrayOf(in, variable).numbers;
  // The place holds an index, not a pointer, so it is checked against the array as it is now.
  if (place.element >= std::ssize(numbers)) RaiseError(in, Error::Subscript);
  return numbers[place.element];
}

// Returns the whole string that contains the place.
std::string& TextAt(Interpreter& in, const Place& place) {
  Variable& variable = *place.variable;
  if (place.element < 0) return variable.text;
  std::vector<std::string>& texts = ArrayOf(in, variable).texts;
  if (place.element >= std::ssize(texts)) RaiseError(in, Error::Subscript);
  return texts[place.element];
}

// Returns true for a string whose value is stored in the fields of its record.
bool IsRecord(const Place& place) {
  return place.element < 0 && (place.variable->flags & kTemplated);
}

void CheckPart(Interpreter& in, const Place& place, std::string_view whole) {
  // The start counts from 0: three characters from start 4 need a string of at least 7.
  if (place.start + place.length > std::ssize(whole)) RaiseError(in, Error::Substring);
}

}  // namespace

// The result for a string is a view. For a record it points to a copy in the scratch memory,
// otherwise into the variable itself, so a caller that changes the variable must copy the text
// first, as Append does.
Value ValueAt(Interpreter& in, const Place& place) {
  if (!place.IsText()) return NumberAt(in, place);
  std::string_view text = IsRecord(place)
                              ? in.scratch.Copy(in.channels->JoinRecord(*place.variable))
                              : std::string_view(TextAt(in, place));
  if (place.length < 0) return text;
  CheckPart(in, place, text);
  return text.substr(place.start, place.length);
}

void AssignNumber(Interpreter& in, const Place& place, Number value) {
  AssignNumber(in, *place.variable, NumberAt(in, place), value);
}

// The slot is separate from the variable because it may be an array element, while the flags
// belong to the whole variable. Unlike Store, this rounds the number for variables that aren't
// integers.
void AssignNumber(Interpreter& in, Variable& variable, Number& slot, Number value) {
  variable.flags |= kAssigned;
  slot = variable.flags & kIntegerVariable ? TruncateForStore(value)
                                           : RoundForStore(in.arithmetic, value);
}

namespace {

void StoreText(Interpreter& in, const Place& place, std::string_view text) {
  Variable& variable = *place.variable;
  // This must come before the first change, because a running statement may still use the old
  // string (kHeld).
  BeforeChange(in, variable);
  std::string& whole = TextAt(in, place);
  if (place.length >= 0 || (variable.flags & kFixedLength)) {
    // The fields hold the current value. The string is rebuilt from them before a part is
    // replaced, and the result is split into the fields again at the end; otherwise the characters
    // around the part would be stale.
    if (IsRecord(place)) whole = in.channels->JoinRecord(variable);
    if (place.length >= 0) CheckPart(in, place, whole);
    size_t length = place.length >= 0 ? place.length : whole.size();
    std::string_view fitting = text.substr(0, length);
    std::string own;
    // The new text may be a view into the string that is being changed, as when a string is
    // shifted within itself. It is copied so that overwriting the string doesn't alter its source.
    if (fitting.data() >= whole.data() && fitting.data() <= whole.data() + whole.size())
      fitting = own = fitting;
    // The length of the string stays the same: "AB" stored in five places becomes AB and three
    // blanks, and seven characters are cut to five.
    whole.replace(place.start, fitting.size(), fitting);
    std::fill_n(whole.begin() + place.start + fitting.size(), length - fitting.size(), ' ');
  } else {
    whole.assign(text);
    CountGrowth(in, text.size(), text.size());
  }
  variable.flags |= kAssigned;
  if (IsRecord(place)) in.channels->SplitRecord(variable, whole);
}

}  // namespace

void Store(Interpreter& in, const Place& place, const Value& value) {
  if (place.IsText() != value.IsText()) RaiseError(in, Error::ValueKind);
  if (place.IsText()) return StoreText(in, place, value.text);
  // The element is looked up before the flag is set, so a bad subscript doesn't mark the variable
  // as assigned.
  Number& number = NumberAt(in, place);
  place.variable->flags |= kAssigned;
  number = place.variable->flags & kIntegerVariable ? TruncateForStore(value.number) : value.number;
}

void Append(Interpreter& in, const Place& place, std::string_view tail) {
  Variable& variable = *place.variable;
  // Parts and variables with special flags get their new value through Store, which pads,
  // truncates or splits it. The joined string is a temporary that lives until Store returns, so
  // the view of it stays valid.
  if (place.length >= 0 || (variable.flags & (kSlowStore | kSlowLoad)))
    return Store(in, place, std::string_view(std::string(ValueAt(in, place).text).append(tail)));
  std::string& text = TextAt(in, place);
  // Checked before anything changes, so a result that is too long leaves the variable as it was.
  if (text.size() + tail.size() > kTextLimit) RaiseError(in, Error::Length);
  variable.flags |= kAssigned;
  text.append(tail);
  CountGrowth(in, text.size(), tail.size());
}

void FreeArray(Interpreter& in, Variable& variable) {
  variable.array.reset();
  // The token stays, since the variable still exists. The count tells its holders that the
  // elements they knew are gone.
  if (variable.existence) ++variable.existence->arraysGone;
  // Increments that wait for the end of the statement, as in DIM A[A[1]++], are dropped with their
  // element.
  if (in.errors.increments.empty()) return;
  std::erase_if(in.errors.increments, [&](const DeferredIncrement& increment) {
    return increment.place.variable == &variable && increment.place.element >= 0;
  });
}

void MakeArray(Interpreter& in, Variable& variable, const Array& bounds) {
  // The new array is complete before the old one is freed, so a bad size leaves the variable with
  // its old elements. Sizes 3, 4 and 1 give 12 elements.
  auto array = std::make_unique<Array>();
  array->sizes = bounds.sizes;
  array->lower = bounds.lower;
  array->dimensions = bounds.dimensions;
  int64_t count = array->Count();
  if (count < 1 || count > kMostElements) RaiseError(in, Error::Range);
  if (variable.kind == Kind::Text)
    array->texts.resize(count);
  else
    array->numbers.resize(count);
  FreeArray(in, variable);
  variable.array = std::move(array);
  variable.flags &= static_cast<uint8_t>(~kFixedLength);  // the elements are empty
  in.memory.Grow(in, count * (variable.kind == Kind::Text ? 8 : 10));
}

// Takes over the array; null just removes the old one. Unless the caller says that the numbers are
// whole, an integer variable drops their decimals here.
void GiveArray(Interpreter& in, Variable& variable, std::unique_ptr<Array> array, bool isWhole) {
  FreeArray(in, variable);
  variable.array = std::move(array);
  if (!variable.array || isWhole || !(variable.flags & kIntegerVariable)) return;
  for (vlt::Number& number : variable.array->numbers) number = TruncateForStore(number);
}

// Turns a position within a slice, counted from 0, into an index into the flat array. The parts
// are pairs of bounds, from and to, for one dimension after the other; a bound may be null or
// missing. The count is the number of elements that the caller expects, and a slice of another
// size is an error.
size_t SliceElement(Interpreter& in, const Variable& variable,
                    const std::vector<ExpressionPtr>& parts, int64_t position, int64_t count) {
  // The bounds are evaluated before the reference to the array is taken, so code that they run
  // can't leave it dangling.
  int64_t ends[6] = {};
  for (size_t i = 0; i < parts.size(); ++i)
    if (parts[i]) ends[i] = ToInt64(parts[i]->AsNumber(in));
  const Array& array = ArrayOf(in, variable);

  int64_t starts[3], counts[3], total = 1;
  int direction = 0;
  for (size_t d = 0; d < 3; ++d) {
    const bool hasFrom = 2 * d < parts.size() && parts[2 * d];
    const bool hasTo = 2 * d + 1 < parts.size() && parts[2 * d + 1];
    int64_t first = hasFrom ? ends[2 * d] - array.lower[d] : 0;
    // Without bounds, the whole dimension is meant. A start alone selects one element, and an end
    // alone selects everything from the first element up to it.
    int64_t last = hasTo ? ends[2 * d + 1] - array.lower[d] : hasFrom ? first : array.sizes[d] - 1;
    int way = last < first ? -1 : last > first ? 1 : 0;
    // A dimension runs up (1), down (-1) or has one element (0). Up and down in the same slice
    // give a negative product and are refused; a single element fits both.
    if (first < 0 || last < 0 || std::max(first, last) >= array.sizes[d] || way * direction < 0)
      RaiseError(in, Error::Subscript);
    if (way) direction = way;
    starts[d] = std::min(first, last);
    counts[d] = std::abs(last - first) + 1;
    total *= counts[d];
  }
  if (total != count || position >= total) RaiseError(in, Error::Subscript);
  // A falling slice is read from its end: in 5 to 3, position 0 of three becomes 2, which is
  // element 5.
  if (direction < 0) position = total - 1 - position;
  // The last dimension runs fastest. In an array of 3 by 4 by 1 with lower bounds 0, take rows 1
  // to 2 and columns 1 to 3. Position 4 gives third 0, second 1 and first 1, so the index is (1 +
  // 1) * 4 + 1 + 1 = 10.
  int64_t third = position % counts[2];
  int64_t second = position / counts[2] % counts[1];
  int64_t first = position / counts[2] / counts[1];
  return ((starts[0] + first) * array.sizes[1] + starts[1] + second) * array.sizes[2] + starts[2] +
         third;
}

// Returns a field of the owner and creates the record and the field if necessary. A field can be
// known and still new: it exists from an earlier call but hasn't been used since it was put to
// rest.
Variable& FieldOf(Interpreter& in, Variable& owner, Kind kind, std::string_view name,
                  bool isLocal) {
  if (!owner.record) owner.record = std::make_shared<Record>();
  VariableTables& fields = owner.record->fields;
  Variable* const known = fields.Of(kind).Find(name);
  Variable& field = known ? *known : fields.Of(kind).FindOrMake(name);
  const bool isNew = !field.isUsed;
  if (!known) {
    owner.record->hasNewNames = true;
    const bool isGlobal = owner.name.starts_with('%');
    // The full name leaves out the % of a global owner: field NO of %R is called R.NO. It must be
    // set before ShareName, which searches by it.
    field.name = owner.name.substr(isGlobal) + '.' + std::string(name);
    field.hasPoint = true;
    if (isGlobal || (owner.flags & kProperty)) field.flags |= kProperty;
  }
  if (isNew) {
    fields.Use(field);
    ShareName(in, field);
  }
  if (isNew && in.level->variables->hasPlainNames) {
    owner.record->hasNewNames = true;
    // Until now, the name meant an ordinary variable. The field takes over its value.
    if (Variable* before = in.level->variables->Of(kind).Find(field.name)) {
      field.flags |= before->flags;
      // Swapping moves arrays and records without a copy. Whatever the field had goes to the old
      // variable, which is then emptied.
      std::swap(field.number, before->number);
      std::swap(field.text, before->text);
      std::swap(field.array, before->array);
      std::swap(field.record, before->record);
      EmptyVariable(in, *before);
      in.objects->ValueMoved(*before, field);
    }
  }
  // This comes after the takeover, so the value taken over is saved, too, and returns when the
  // locals are restored.
  if (isLocal && isNew) SaveLocal(in, field, false);
  return field;
}

namespace {

template <class Do>
void ForEachField(const Variable& owner, Do act) {
  if (!owner.record) return;
  for (Variable* field : owner.record->fields.used) act(*field);
}

}  // namespace

// Moves the value, or the array if asked for, to the level's stack and leaves the variable empty.
// The two are separate entries. Saving the value of a string also saves its fields, both their
// values and their arrays.
void SaveLocal(Interpreter& in, Variable& variable, bool array) {
  if (!array)
    ForEachField(variable, [&](Variable& field) {
      SaveLocal(in, field, false);
      if (field.array) SaveLocal(in, field, true);
    });
  SavedVariable& saved = in.level->locals.emplace_back(&variable, array);
  if (array) {
    saved.array = std::move(variable.array);
    return;
  }
  // These two flags describe the variable, not its value. The local one needs them as well: a name
  // with % must still drop decimals.
  saved.flags = std::exchange(variable.flags, variable.flags & (kIntegerVariable | kProperty));
  saved.accessMask = std::exchange(variable.accessMask, 0);
  saved.attribute = std::exchange(variable.attribute, 0);
  saved.number = std::exchange(variable.number, {});
  if (variable.kind == Kind::Number) return;
  // What only strings need is on a second stack. RestoreLocals pops it under the same condition,
  // an entry for the value of a string; otherwise the stacks would get out of step.
  SavedText& text = in.level->localTexts.emplace_back();
  text.text.swap(variable.text);
  text.existence.swap(variable.existence);
  if (variable.record) text.layout = variable.record->layout;
}

// Goes backwards until downTo entries are left, so a variable that was saved twice ends with its
// oldest value.
void RestoreLocals(Interpreter& in, Level& level, size_t downTo) {
  auto& locals = level.locals;
  for (; locals.size() > downTo; locals.pop_back()) {
    SavedVariable& saved = locals.back();
    Variable& variable = *saved.variable;
    if (saved.isArray) {
      // Drops waiting increments of local elements before the saved array returns, so that they
      // can't hit its elements.
      FreeArray(in, variable);
      variable.array = std::move(saved.array);
      continue;
    }
    variable.flags = saved.flags;
    variable.accessMask = saved.accessMask;
    variable.attribute = saved.attribute;
    variable.number = saved.number;
    if (variable.kind == Kind::Number) continue;
    SavedText& text = level.localTexts.back();
    // The entry now holds the local text and token and destroys them when it is popped. The outer
    // value gets back its own token, so references to it stay valid.
    variable.text.swap(text.text);
    variable.existence.swap(text.existence);
    if (text.layout && variable.record) variable.record->layout = std::move(text.layout);
    level.localTexts.pop_back();
  }
}

void EmptyVariable(Interpreter& in, Variable& variable) {
  BeforeChange(in, variable);
  constexpr size_t kLongText = 4096;  // the memory of longer strings is freed
  variable.number = {};
  if (variable.text.capacity() > kLongText)
    variable.text = {};
  else
    variable.text.clear();
  if (variable.array) FreeArray(in, variable);
  // The integer flag is derived from the name again. Others, such as read-only and templated, are
  // lost with the value.
  variable.flags =
      (variable.flags & kProperty) | (variable.name.ends_with('%') ? kIntegerVariable : 0);
  variable.accessMask = variable.attribute = 0;
  variable.existence = nullptr;
  ForEachField(variable, [&](Variable& field) { EmptyVariable(in, field); });
}

// Unlike RestVariables, this leaves the variables in use. Emptying resets their masks, so shared
// names must be applied again.
void EmptyVariables(Interpreter& in, VariableTables& variables) {
  const bool hasSharedNames = !in.sharedNames.IsEmpty();
  for (VariableTable* table : {&variables.numbers, &variables.texts})
    for (auto& [name, variable] : *table) {
      EmptyVariable(in, variable);
      if (!hasSharedNames) continue;
      ShareName(in, variable);
      ForEachField(variable, [&](Variable& field) { ShareName(in, field); });
    }
}

// Also marks the variable and its fields as unused, so the record no longer finds them. The list
// of fields is cleared last because the steps before go through it.
void RestVariable(Interpreter& in, Variable& variable) {
  EmptyVariable(in, variable);
  variable.isUsed = false;
  if (!variable.record) return;
  std::vector<Variable*>& fields = variable.record->fields.used;
  for (Variable* field : fields) RestVariable(in, *field);
  fields.clear();
}

void RestVariables(Interpreter& in, Level& level) {
  for (Variable* variable : level.variables->used) RestVariable(in, *variable);
  level.variables->used.clear();
  // The empty cell makes CellVariable mark the variable as used again in the next call. The
  // pointer stays valid in resting because the table keeps its variables.
  for (uint32_t name : level.found) level.resting[name] = std::exchange(level.cells[name], nullptr);
  level.found.clear();
}

void ClearVariables(Interpreter& in) {
  in.errors.increments.clear();
  // Locals are restored before anything is emptied. Otherwise their saved values would survive the
  // clearing and return later.
  RestoreLocals(in, 0);
  in.objects->ClearingVariables();
  EmptyVariables(in, *in.level->variables);
  in.level->InvalidateVariableCache();
}

}  // namespace vlt
