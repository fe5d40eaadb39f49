#include "builtins/objects/objects.h"

#include <algorithm>

#include "base/text.h"
#include "builtins/program/program_files.h"
#include "builtins/program/programs.h"
#include "core/code.h"
#include "core/control.h"
#include "core/inner_run.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/statements.h"
#include "platform/stack.h"

namespace vlt {

Objects::Objects(Interpreter& in) : in_(in) {}
Objects::~Objects() = default;

// Classes
// ------------------------------------------------------------------------------------------------

namespace {

constexpr std::string_view kSystemClass = "*system";
constexpr int kDeepestLoading = 100;  // nesting of classes that need each other's files

bool SameClassName(std::string_view a, std::string_view b) {
  auto isSeparator = [](char c) { return c == '/' || c == '\\'; };
  return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [&](char x, char y) {
           return MapByte(x, kUpperCase) == MapByte(y, kUpperCase) ||
                  (isSeparator(x) && isSeparator(y));
         });
}

// Returns the first line of a class file that isn't a remark if it defines this class, else null.
Line* FindDefinition(Program& program, std::string_view name) {
  Line* line = &program.LineAt(0);
  while (IsRemark(line->FirstToken())) line = &program.After(*line);
  const uint8_t* at = line->FirstToken();
  if (line->End() - at < 6 || !IsAt(at, Token::Def) ||
      TokenAt(at + 1, line->End()) != Token::WordClass || !IsAt(at + 3, Token::LitString))
    return nullptr;
  return SameClassName(TextAt(at + 4, line->End()), name) ? line : nullptr;
}

}  // namespace

ClassDef* Objects::FindLoaded(std::string_view name) {
  auto at = classesByName_.find(MemberKey(Kind::Text, name));
  return at == classesByName_.end() ? nullptr : at->second;
}

ClassDef& Objects::FindClass(std::string_view name) {
  if (lastFound_ && name == lastName_) return *lastFound_;
  if (name.find(';') != name.npos) RaiseError(in_, Error::ClassDefinition);
  if (ClassDef* loaded = FindLoaded(name)) {
    lastName_ = name;
    return *(lastFound_ = loaded);
  }
  std::string own(name);
  events.ClassMissing(in_, own);
  if (ClassDef* loaded = FindLoaded(own)) return *loaded;
  // The class "*system" needs no declaration: it only has events.
  if (EqualIgnoringCase(own, kSystemClass) && FindOnSearchPath(in_, own + ".vtc").empty()) {
    ClassDef& type = AddClass(own);
    type.isComplete = true;
    return type;
  }
  return LoadClass(own, own + ".vtc", true);
}

ClassDef& Objects::AddClass(std::string_view name) {
  classes_.push_back(std::make_unique<ClassDef>());
  ClassDef& type = *classes_.back();
  type.id = ++lastClassId_;
  type.isSystem = EqualIgnoringCase(name, kSystemClass);
  NameClass(type, std::string(name));
  return type;
}

ClassDef& Objects::LoadClass(std::string_view name, std::string_view file, bool onDemand) {
  if (loading_ >= kDeepestLoading) RaiseError(in_, Error::Nesting);
  ProgramEntry entry;
  const Step* first = nullptr;
  if (auto failed = CatchError(in_, [&] {
        entry = FindEntry(in_, file);
        first = FirstStep(in_, entry);
      }))
    *failed == Error::NoFile
        ? RaiseErrorWithHint(in_, Error::NoClass, "There is no file " + std::string(file))
        : RaiseError(in_, *failed);

  ClassDef* type = nullptr;
  std::optional<Error> failed;
  PushLevel(in_, entry.loaded, {}, Lend::Nothing);
  {
    LevelGuard level(in_);
    ++loading_;
    if (Line* line = FindDefinition(*entry.loaded->program, name))
      failed = CatchError(in_, [&] {
        constexpr int kDefClass = 3;  // in bytes
        Cursor c(in_, *line, line->FirstToken() + kDefClass);
        type = &DefineClass(c);
      });
    --loading_;
  }
  if (failed) RaiseError(in_, *failed);
  if (!type) {
    if (ClassDef* loaded = FindLoaded(name)) return *loaded;
    RaiseErrorWithHint(in_, Error::NoClass,
                       std::string(file) + " has no line DEF CLASS \"" + std::string(name) + '"');
  }
  type->isOnDemand = onDemand;
  return *type;
}

void Objects::NameClass(ClassDef& type, std::string name) {
  lastFound_ = nullptr;
  classesByName_.erase(MemberKey(Kind::Text, type.name));
  type.name = std::move(name);
  classesByName_[MemberKey(Kind::Text, type.name)] = &type;
}

void Objects::DropClass(ClassDef& type, const std::string& name) {
  if (type.users)
    RaiseErrorWithHint(in_, Error::ClassInUse,
                       name + " still has objects: DROP OBJECT deletes one, START all of them");
  if (!type.isComplete) RaiseError(in_, Error::ClassInUse);
  DestroyClass(type);
}

void Objects::DestroyClass(ClassDef& type) {
  lastFound_ = nullptr;
  classesByName_.erase(MemberKey(Kind::Text, type.name));
  std::vector<ClassDef*> parents = std::move(type.parents);
  LoadedProgramPtr program = std::move(type.program);
  std::erase_if(classes_, [&](const auto& other) { return other.get() == &type; });
  ProgramsOf(in_).cache.Release(in_, std::move(program));
  for (ClassDef* parent : parents) ReleaseClass(*parent);
}

bool Objects::HasClassOf(const LoadedProgram& program) const {
  return std::ranges::any_of(classes_, [&](const auto& c) { return c->program.get() == &program; });
}

void Objects::ReleaseClass(ClassDef& type) {
  if (--type.users <= 0 && type.isOnDemand) DestroyClass(type);
}

// Handles
// ------------------------------------------------------------------------------------------------

int32_t Objects::Handle(int32_t index) const {
  if (index == 0) return 0;
  return in_.parameters[param::kNegativeHandles] ? -(index + kFirstHandle) : index + kFirstHandle;
}

Object& Objects::Need(int64_t handle) {
  Object* object = Find(handle);
  if (!object || object->isDoomed) RaiseError(in_, Error::Object);
  return *object;
}

// Lifetime
// ------------------------------------------------------------------------------------------------

Object& Objects::Place(ClassDef& type) {
  if (isEnding_) RaiseError(in_, Error::Object);
  while (firstFree_ < table_.size() && table_[firstFree_]) ++firstFree_;
  if (firstFree_ > kMostObjects) RaiseError(in_, Error::Memory);
  if (firstFree_ >= table_.size()) table_.resize(firstFree_ + 1);
  std::unique_ptr<Object> object;
  if (type.spareObjects.empty()) {
    object = std::make_unique<Object>();
  } else {
    object = std::move(type.spareObjects.back());
    type.spareObjects.pop_back();
  }
  object->type = &type;
  object->index = static_cast<int32_t>(firstFree_);
  object->ordinal = ++lastOrdinal_;
  object->creator = CurrentIndex();
  object->references = 1;
  ++type.users;
  table_[firstFree_] = std::move(object);
  return *table_[firstFree_++];
}

namespace {

void SkipArguments(Cursor& c) {
  while (c.Accept(Token::Comma)) {
    c.Skip();
    c.Accept(Token::All);
  }
}

}  // namespace

int32_t Objects::Make(ClassDef& type, Cursor& c) {
  if (!type.isComplete) RaiseError(in_, Error::ClassDefinition);
  if (Object* single = type.isUnique ? ByIndex(type.singleObject) : nullptr) {
    SkipArguments(c);
    ++single->references;
    return Handle(single->index);
  }
  Object& object = Place(type);
  ObjectInUse inUse(*this, object);
  const int32_t index = object.index;
  if (type.isSystem) events.systemObject = index;
  if (HasLifeMethod(type, &ClassDef::create, &ClassDef::createsDerived)) {
    const uint8_t* behind = c.Code();
    auto create = [&] { RunCreate(object, type, c, behind, false); };
    std::optional<Error> failed = CatchError(in_, create);
    if (failed) {
      object.isDoomed = true;
      RaiseError(in_, *failed);
    }
    c.Move(behind);
  }
  SkipArguments(c);
  if (type.isUnique) type.singleObject = index;
  return Handle(index);
}

// A missing method stays in the class, since other code may be looking it up in order to run it.
static bool IsThere(const std::unique_ptr<MethodCode>& code) {
  return code && !code->isMissing;
}

// Returns true if any method has to run when an object of the class is created or destroyed.
bool Objects::HasLifeMethod(const ClassDef& type, LifeMethod code, bool ClassDef::*derived,
                            bool isParent) const {
  if (IsThere(type.*code) && (!isParent || type.*derived)) return true;
  return std::any_of(type.parents.begin(), type.parents.end(), [&](const ClassDef* parent) {
    return HasLifeMethod(*parent, code, derived, true);
  });
}

void Objects::RunLifeMethod(Object& object, ClassDef& type, const MethodCode& code,
                            Arguments arguments) {
  Outcome outcome = Call(object, type, code, {}, std::move(arguments), Lend::Nothing);
  if (!outcome.hasRun && code.isOptional) {
    code.isMissing = true;
    in_.errors.texts.ForgetOwn();  // a missing default method is no error
  } else if (outcome.IsError()) {
    RaiseError(in_, outcome.code);
  }
}

// Runs the constructors, those of the oldest ancestors first. The arguments are evaluated again for
// each. Moves `behind` to their end.
void Objects::RunCreate(Object& object, ClassDef& type, const Cursor& arguments,
                        const uint8_t*& behind, bool isParent) {
  for (ClassDef* parent : type.parents) RunCreate(object, *parent, arguments, behind, true);
  if (!IsThere(type.create) || (isParent && !type.createsDerived)) return;
  Cursor c = arguments;
  Arguments list = ReadArguments(c);
  behind = c.Code();
  RunLifeMethod(object, type, *type.create, std::move(list));
}

// Errors in a destructor are only logged.
void Objects::RunDestroy(Object& object, ClassDef& type, bool isParent) {
  if (IsThere(type.destroy) && (!isParent || type.destroysDerived))
    if (const auto failed =
            CatchError(in_, [&] { RunLifeMethod(object, type, *type.destroy, {}); }))
      ProgramsOf(in_).LogUnheardError(static_cast<int>(*failed));
  for (ClassDef* parent : type.parents) RunDestroy(object, *parent, true);
}

namespace {

void CopyVariable(Interpreter& in, const Variable& from, Variable& to) {
  if (from.record) {
    if (from.record->layout) in.channels->TakeLayout(to, from.record->layout);
    for (Kind kind : {Kind::Number, Kind::Text})
      for (auto& [name, field] : from.record->fields.Of(kind))
        if (field.isUsed) CopyVariable(in, field, FieldOf(in, to, kind, name));
  }
  to.number = from.number;
  to.text = from.text;
  to.flags = from.flags;
  to.accessMask = from.accessMask;
  to.attribute = from.attribute;
  if (from.array) to.array = std::make_unique<Array>(*from.array);
}

}  // namespace

int32_t Objects::Copy(Object& source) {
  Object& copy = Place(*source.type);
  source.ForEachProperty([&](PropertyValue& value) {
    PropertyValue* made;
    if (value.definition) {
      made = ValueAt(copy, static_cast<int>(&value - source.values.data()));
    } else {
      copy.added.push_back(
          std::make_unique<PropertyValue>(nullptr, value.cell.kind, value.cell.name));
      made = copy.added.back().get();
    }
    made->order = value.order;
    made->isComputed = value.isComputed;
    CopyVariable(in_, value.cell, made->cell);
    if (value.definition && value.definition->isObject) ChangeHandles(made->cell, 1);
  });
  copy.valuesMade = source.valuesMade;
  return Handle(copy.index);
}

int Objects::ChangeReferences(Object& object, int by) {
  if (object.references + by <= 0 && CurrentIndex() == object.index)
    RaiseError(in_, Error::ClassInUse);
  object.references += by;
  int left = object.references;
  ShowReferences(object);
  firstReleased_ = std::min<size_t>(firstReleased_, object.index);
  if (left <= 0) Destroy(object);
  return left;
}

// Changes the count of an object whose handle is in a property. If this was the last reference, the
// object waits in waiting_.
void Objects::AddReference(int64_t handle, int by) {
  Object* object = Find(handle);
  if (!object || object->references < 1) return;
  if (object->references + by <= 0 && CurrentIndex() == object->index) return;
  object->references += by;
  ShowReferences(*object);
  firstReleased_ = std::min<size_t>(firstReleased_, object->index);
  if (object->references > 0) return;
  if (object->running)
    object->isDoomed = true;
  else
    waiting_.push_back(object->index);
}

void Objects::ChangeHandles(Variable& cell, int by) {
  auto release = [&](vlt::Number handle) {
    handle = ScaleNumber(handle, 0, ScaleMode::kTruncate);
    if (handle.mantissa) AddReference(handle.mantissa, by);
  };
  if (cell.kind != Kind::Number) return;
  release(cell.number);
  if (!cell.array) return;
  for (vlt::Number handle : cell.array->numbers) release(handle);
}

// Releases the objects in its object properties. Those that have lost their last reference wait in
// waiting_, the first one on top.
void Objects::ReleaseHeld(Object& object) {
  const auto before = static_cast<ptrdiff_t>(waiting_.size());
  object.ForEachProperty([&](PropertyValue& value) {
    if (value.definition && value.definition->isObject) ChangeHandles(value.cell, -1);
  });
  std::reverse(waiting_.begin() + before, waiting_.end());
}

void Objects::Destroy(Object& object) {
  if (object.isBeingDestroyed) return;
  if (object.running) {
    object.isDoomed = true;
    return;
  }
  constexpr size_t kForItsMethod = 65536;
  if (in_.nesting > 0 && !HasStackToNest(kForItsMethod)) {
    // No stack is left for its destructor and those that follow from it, so they run when half of
    // the calls have returned.
    deepest_ = in_.nesting / 2;
    return DestroyLater(object);
  }
  const size_t before = waiting_.size();
  DestroyOne(object);
  DestroyWaiting(before);
}

void Objects::DestroyLater(Object& object) {
  object.isDoomed = true;
  waiting_.push_back(object.index);
  in_.Request(kPendingObjects);
}

void Objects::DestroyWaiting(size_t downTo) {
  while (waiting_.size() > downTo && in_.nesting <= deepest_) {
    deepest_ = kAnyDepth;
    Object* object = ByIndex(waiting_.back());
    waiting_.pop_back();
    if (!object || object->running || object->isBeingDestroyed) continue;
    if (object->isDoomed || object->references <= 0) DestroyOne(*object);
  }
}

// Runs between two statements: neither the program nor its error state notices.
void Objects::DestroyWaiting() {
  if (in_.nesting > deepest_) return in_.Request(kPendingObjects);
  const LastError last = in_.errors;
  const std::optional<Value> result = in_.functionResult;
  const std::string text = in_.functionText;
  DestroyWaiting(0);
  static_cast<LastError&>(in_.errors) = last;
  in_.functionResult = result;
  in_.functionText = text;
}

void Objects::DestroyOne(Object& object) {
  object.isBeingDestroyed = true;
  object.isDoomed = false;  // its methods may use it once more
  bool isLeft = false;
  if (!isSilent_ && HasLifeMethod(*object.type, &ClassDef::destroy, &ClassDef::destroysDerived)) {
    const AttemptGuard attempt(in_);
    LastStatements last(in_);
    try {
      RunDestroy(object, *object.type, false);
    } catch (const Resume&) {  // QUIT or similar: the object is destroyed all the same
      isLeft = true;
    }
    last.PutBack();
  }
  if (object.channels) CatchError(in_, [&] { in_.channels->CloseOwned(Handle(object.index)); });
  ReleaseHeld(object);

  ClassDef& type = *object.type;
  if (type.singleObject == object.index) type.singleObject = 0;
  events.Forget(in_, object);
  firstFree_ = std::min<size_t>(firstFree_, object.index);
  std::unique_ptr<Object> gone = std::move(table_[object.index]);
  KeepObject(std::move(gone), type);
  ReleaseClass(type);
  if (isLeft) LeaveRun(in_);
}

// Keeps a destroyed object with its class for reuse, with all its properties created and empty.
void Objects::KeepObject(std::unique_ptr<Object> object, ClassDef& type) {
  constexpr size_t kMostSpare = 16;
  if (type.spareObjects.size() >= kMostSpare) return;
  for (PropertyValue& value : object->values) {
    if (value.order) RestVariable(in_, value.cell);
    value.order = 0;
    value.isComputed = false;
  }
  object->added.clear();
  object->cleared.clear();
  object->Reset();
  type.spareObjects.push_back(std::move(object));
}

// Destroys the objects created by programs first, each with the objects that it holds; then all
// others, in the last pass without running their methods.
void Objects::DestroyAll() {
  isEnding_ = true;
  for (int pass = 1; pass <= 4; ++pass) {
    isSilent_ = pass == 4;
    for (size_t i = 1; i < table_.size(); ++i) {
      Object* object = table_[i].get();
      if (!object || object->running || object->isBeingDestroyed) continue;
      if (pass <= 2 && object->references > 1) continue;
      if (pass == 1 && object->creator) continue;
      firstReleased_ = i + 1;
      Destroy(*object);
      // An object that was skipped may have lost references and be next.
      i = std::min(i, firstReleased_ - 1);
    }
  }
  isSilent_ = isEnding_ = false;
  while (!classes_.empty()) {
    auto unused = std::find_if(classes_.begin(), classes_.end(),
                               [](const auto& type) { return type->users <= 0; });
    if (unused == classes_.end()) break;
    DestroyClass(**unused);
  }
}

int32_t Objects::LastHandle() const {
  for (size_t i = table_.size(); i-- > 1;)
    if (table_[i]) return static_cast<int32_t>(i) + kFirstHandle;
  return 0;
}

}  // namespace vlt
