/*
 * Turns a handle followed by a chain of members into an expression that is prepared once and then
 * read, called or assigned many times. Parsing records names, subscripts and the places of
 * argument lists; running it starts from the handle variable and reads each earlier member to get
 * the handle for the next one, so that only the last member gives the result or takes the new
 * value. A handle of a distant object sends the whole chain there as text. Other handles lead to
 * the properties and methods of an object or, failing that, to the member owners, asked in turn.
 * Members remember where they were found.
 */
#include "builtins/objects/member_access.h"

#include <algorithm>

#include "base/text.h"
#include "builtins/objects/distant_objects.h"
#include "builtins/objects/member_list.h"
#include "builtins/objects/objects.h"
#include "builtins/program/programs.h"
#include "core/code.h"
#include "core/control.h"
#include "core/expression_nodes.h"
#include "core/ports.h"
#include "core/step.h"

namespace vlt {
namespace {

// A member in the chain after a handle.
struct Member {
  Kind kind = Kind::Number;
  std::string name;
  // Null if the member isn't called. It points into the code of the line, and the list is read
  // anew at each call, because the values and even the kinds of the arguments may differ.
  const uint8_t* arguments = nullptr;     // after the parenthesis of a call
  std::vector<ExpressionPtr> subscripts;  // of an array element
  ExpressionPtr start, length;            // of a substring

  // Cache: where the property or the method was found last.
  mutable uint32_t classId = 0;
  // Used by FindValue, while FindMethod uses the two fields below. A class id of 0 means that
  // nothing was found yet, so no class may have that id.
  mutable int slot = -1;
  mutable const MethodDef* method = nullptr;
  mutable CallPattern pattern;
  mutable size_t place = 0;  // for members of other owners
};

// The whole chain: the handle and all members after it.
class MemberPath final : public Expression {
 public:
  // The type is found by a separate scan of the code, because the base class needs it before the
  // members are parsed. `code` points just behind token 250.
  MemberPath(Interpreter& in, Line& line, const uint8_t* code)
      : Expression(KindOf(line, code)), line_(line) {
    Parse(in, code);
  }

  // In A'B'C$, the value of A is the first handle, B is read as the handle of the next object, and
  // C$ is read from that one. A distant handle skips these steps, as the other side gets all names
  // at once.
  Value Evaluate(Interpreter& in) const override {
    int64_t handle = Handle(in);
    RemoteObjects* const distant = ProgramsOf(in).distant.get();
    if (distant && distant->Has(handle)) return ReadThere(in, *distant, handle);
    for (const Member& member : members_)
      if (&member != &members_.back()) handle = Follow(in, handle, member);
    return Read(in, handle, members_.back());
  }

  void Write(Interpreter& in, Cursor& c) const;
  const uint8_t* End() const { return end_; }

 private:
  static Kind KindOf(const Line& line, const uint8_t* code);
  void Parse(Interpreter& in, const uint8_t* at);
  const uint8_t* ParseTail(Interpreter& in, const uint8_t* at, Member& member);
  const uint8_t* ParseList(Interpreter& in, const uint8_t* at, std::vector<ExpressionPtr>& list);

  int64_t Handle(Interpreter& in) const;
  int64_t Follow(Interpreter& in, int64_t handle, const Member& member) const;
  Value Read(Interpreter& in, int64_t handle, const Member& member) const;
  Value ReadMember(Interpreter& in, int64_t handle, const Member& member) const;
  Value ReadElsewhere(Interpreter& in, int64_t handle, const Member& member) const;
  Value ReadThere(Interpreter& in, RemoteObjects& objects, int64_t handle) const;
  std::string PathThere(Interpreter& in, RemoteArguments& arguments) const;
  Value ReadProperty(Interpreter& in, Object& object, const Member& member) const;
  Value Call(Interpreter& in, Object& object, const Member& member) const;
  PropertyValue* FindValue(Objects& objects, Object& object, const Member& member) const;
  const Joined* Growth(Interpreter& in, const Cursor& value) const;

  // Argument lists and the end of the path point into this line, so a path must not outlive it.
  Line& line_;
  std::unique_ptr<PlaceExpression> handle_;
  std::vector<Member> members_;
  const uint8_t* end_ = nullptr;
  // Without a value until the first assignment to a string member has examined the right side;
  // after that null or the expression whose added part can be appended.
  mutable std::optional<const Joined*> growth_;
};

constexpr uint8_t ByteOf(Token token) {
  return static_cast<uint8_t>(token);
}

// Parsing
// ------------------------------------------------------------------------------------------------

// Returns the type of the chain's last member.
Kind MemberPath::KindOf(const Line& line, const uint8_t* code) {
  // Only names on the level of the chain count, and the last one decides: A'B'C$ gives Kind::Text.
  // Arguments and subscripts are skipped as a whole, since a name inside them would otherwise be
  // taken for a member.
  const uint8_t* const begin = code - 1;  // token 250
  const uint8_t* const end = SkipOperand(begin, line.End());
  Kind kind = Kind::Number;
  for (const uint8_t* at = SkipToken(begin, line.End()); at < end;) {
    switch (static_cast<Token>(*at)) {
      case Token::Member:
        // The list of all members is a string and ends the chain, so nothing after it needs to be
        // looked at.
        if (at[1] == ByteOf(Token::Star)) return Kind::Text;
        break;
      case Token::NumberName:
      case Token::StringName:
        // Relies on Kind having the same values as the two name tokens. Token::Handle needs no
        // case, because another member must follow it.
        kind = static_cast<Kind>(*at);
        break;
      case Token::OpenParen:
        // SkipGroup already returns the place behind the group; one more SkipToken would lose the
        // token that follows.
        at = SkipGroup(at + 1, line.End());
        continue;
      case Token::OpenSubscript:
        // Each round starts on the opening token or a comma. The loop ends on the closing token,
        // which the SkipToken below passes.
        do at = SkipExpression(at + 1, line.End());
        while (*at == ByteOf(Token::Comma));
        break;
      default:
        break;
    }
    at = SkipToken(at, line.End());
  }
  return kind;
}

// `at` must stand on the opening token. Each round steps over that token or a comma, so the list
// gets at least one expression; ParseTail relies on this when it takes part[0]. Returns the place
// behind the closing token.
const uint8_t* MemberPath::ParseList(Interpreter& in, const uint8_t* at,
                                     std::vector<ExpressionPtr>& list) {
  do {
    ParsedExpression parsed = ParseExpression(in, line_, at + 1, ParseMode::Full);
    list.push_back(std::move(parsed.root));
    at = parsed.end;
  } while (*at == ByteOf(Token::Comma));
  return at + 1;
}

// Parentheses directly after the name are a call, and only their place is noted. After subscripts
// they select a substring instead, so a substring never occurs without subscripts.
const uint8_t* MemberPath::ParseTail(Interpreter& in, const uint8_t* at, Member& member) {
  if (*at == ByteOf(Token::OpenParen)) {
    member.arguments = at + 1;
    return SkipGroup(at + 1, line_.End());
  }
  if (*at != ByteOf(Token::OpenSubscript)) return at;
  at = ParseList(in, at, member.subscripts);
  // ValueOfCell collects the subscripts in an array of three and would write past its end if there
  // were more.
  if (member.subscripts.size() > 3) Fail(Error::Range);
  if (*at != ByteOf(Token::OpenParen)) return at;
  std::vector<ExpressionPtr> part;
  at = ParseList(in, at, part);
  if (part.size() > 2) Fail(Error::Code);
  member.start = std::move(part[0]);
  if (part.size() == 2) member.length = std::move(part[1]);
  return at;
}

void MemberPath::Parse(Interpreter& in, const uint8_t* at) {
  const uint8_t* const end = line_.End();
  uint32_t name = line_.program->names.Index(Kind::Number, NameAt(at, end));
  RefreshCells(in);
  // Goes back to token 250, because SkipToken passes a token together with the name that belongs
  // to it.
  at = SkipToken(at - 1, end);
  if (*at == ByteOf(Token::OpenSubscript)) {
    std::vector<ExpressionPtr> subscripts;
    at = ParseList(in, at, subscripts);
    handle_ = std::make_unique<Element>(Kind::Number, name, false, std::move(subscripts));
  } else {
    handle_ = std::make_unique<NumberVariable>(name);
  }
  for (;;) {
    Member& member = members_.emplace_back();
    Token token = TokenAt(at, end);
    if (token == Token::Member) {  // *: the list of all members
      member.kind = Kind::Text;
      member.name = "*";
      // Passes the member token and the star. Nothing can follow the list of members.
      end_ = at + 2;
      return;
    }
    if (token != Token::Handle && token != Token::NumberName && token != Token::StringName)
      Fail(Error::Code);
    member.kind = token == Token::StringName ? Kind::Text : Kind::Number;
    member.name = NameAt(at + 1, end);
    at = ParseTail(in, SkipToken(at, end), member);
    // This token itself says that another member comes next. After an ordinary name, only a
    // separate member token continues the chain; anything else ends it.
    if (token == Token::Handle) continue;
    if (*at != ByteOf(Token::Member)) break;
    ++at;
  }
  end_ = at;
}

// Reading
// ------------------------------------------------------------------------------------------------

[[noreturn]] static void RaiseUnknownMemberOwner(Interpreter& in, int64_t handle) {
  RaiseErrorWithHint(in, Error::NoObject,
                     std::to_string(handle) + " is neither a control of this window nor an object");
}

int64_t MemberPath::Handle(Interpreter& in) const {
  int64_t handle = ToInt32(handle_->AsNumber(in));
  if (handle == 0)
    RaiseErrorWithHint(in, Error::NoObject,
                       "The value before the quote mark is 0: the variable may be unset");
  return handle;
}

// Reads a member whose value is the handle of the next object. A string member works too if its
// text is a number: "12" leads to handle 12. The value 0 is an error here, before the next member
// is looked for.
int64_t MemberPath::Follow(Interpreter& in, int64_t handle, const Member& member) const {
  Value value = Read(in, handle, member);
  vlt::Number number = value.number;
  if (value.IsText() && !ParseNumber(in.arithmetic, value.text, number))
    RaiseError(in, Error::ValueKind);
  int32_t next = ToInt32(number);
  if (next == 0) RaiseError(in, Error::NoObject);
  return next;
}

Value MemberPath::Read(Interpreter& in, int64_t handle, const Member& member) const {
  // An error inside looks for an ERR= among the arguments first. Code that catches the error
  // removes this entry.
  if (member.arguments) in.errors.functions.push_back(member.arguments);
  // ReadMember is a separate function so that all its normal returns come back to the removal
  // below. A return between adding and removing the entry would leave it there for later errors.
  const Value value = ReadMember(in, handle, member);
  if (member.arguments) in.errors.functions.pop_back();
  return value;
}

Value MemberPath::ReadMember(Interpreter& in, int64_t handle, const Member& member) const {
  Programs& programs = ProgramsOf(in);
  if (programs.objects.IsObjectHandle(handle)) [[likely]] {
    Object& object = programs.objects.Need(handle);
    // Stays until the value has been obtained, and so spans the GET code or method that may run
    // meanwhile.
    ObjectInUse inUse(programs.objects, object);
    return member.arguments ? Call(in, object, member) : ReadProperty(in, object, member);
  }
  return ReadElsewhere(in, handle, member);
}

// Reads a member of something that isn't an object of a class: a document, a control, a component.
Value MemberPath::ReadElsewhere(Interpreter& in, int64_t handle, const Member& member) const {
  Cursor c(in, line_, member.arguments);
  if (member.arguments && c.At(Token::WordFrom)) RaiseError(in, Error::Object);  // has no class
  // Owners get a cursor only for a call, and null for a plain member. The last two fields tell
  // whether the member is the first of the chain and whether another one follows.
  MemberRequest request{static_cast<int32_t>(handle),
                        member.kind,
                        member.name,
                        member.place,
                        member.arguments ? &c : nullptr,
                        &member == &members_.front(),
                        &member != &members_.back()};
  Value value;
  // The first owner that returns true has supplied the value; the order of the list decides if
  // several could.
  for (const auto& owner : ProgramsOf(in).memberOwners)
    if (owner->Read(in, request, value)) return value;
  RaiseUnknownMemberOwner(in, handle);
}

// Writes the chain as text for the other side: the members ITEM and NAME$ become ITEM'NAME$.
// String members get their $ back, except for the star, which is a string without one. Argument
// lists are evaluated here, from left to right.
std::string MemberPath::PathThere(Interpreter& in, RemoteArguments& arguments) const {
  std::string path;
  for (const Member& member : members_) {
    if (!path.empty()) path += '\'';
    path += member.name;
    if (member.kind == Kind::Text && member.name != "*") path += '$';
    // This also excludes substrings, which are parsed only after subscripts.
    if (!member.subscripts.empty()) RaiseError(in, Error::Syntax);
    if (!member.arguments) continue;
    Cursor c(in, line_, member.arguments);
    if (c.At(Token::WordFrom)) RaiseError(in, Error::Object);  // classes exist only here
    path += "(" + arguments.Read(c) + ")";
  }
  return path;
}

Value MemberPath::ReadThere(Interpreter& in, RemoteObjects& objects, int64_t handle) const {
  RemoteArguments arguments(in, objects);
  const Kind kind = members_.back().kind;
  const std::string value = objects.Read(handle, PathThere(in, arguments), kind);
  // The value is a local string that ends with this function, so the result needs a copy that
  // lives longer.
  if (kind == Kind::Text) return in.scratch.Copy(value);
  vlt::Number number;
  if (!ParseNumber(in.arithmetic, value, number)) RaiseError(in, Error::ValueKind);
  return number;
}

// Returns null if the object has no such member. The slot found for one object serves all others
// of its class, but an object with added members is searched by name each time.
PropertyValue* MemberPath::FindValue(Objects& objects, Object& object, const Member& member) const {
  if (member.classId == object.type->id && object.added.empty())
    return objects.ValueAt(object, member.slot);
  PropertyValue* value = objects.FindValue(object, member.kind, member.name);
  // A value without a definition belongs to this object and not to its class, so its place must
  // not be remembered for the class.
  if (value && value->definition) {
    member.classId = object.type->id;
    member.slot = object.type->FindSlot(member.kind, member.name);
  }
  return value;
}

// Returns the value of a method or of GET code; 0 or an empty string if it returned none.
Value ResultOf(const Outcome& outcome, Kind kind) {
  if (outcome.code == Outcome::kWithValue) return outcome.value;
  return kind == Kind::Text ? Value(std::string_view()) : Value(0);
}

// Applies the substring after a member: (start[,length]).
Value PartOf(Interpreter& in, const Value& whole, const Member& member) {
  if (!member.start) return whole;
  const int64_t size = static_cast<int64_t>(whole.AsText().size());
  const int64_t from = ToInt64(member.start->AsNumber(in));
  const int64_t count = member.length ? ToInt64(member.length->AsNumber(in)) : size - from + 1;
  // For a string of 5 characters, (2,3) gives characters 2 to 4, and (2) gives a length of 5-2+1 =
  // 4. A start of 6 is allowed and gives an empty string; 7 is an error.
  if (from < 1 || count < 0 || from > size + 1 || count > size - from + 1)
    RaiseError(in, Error::Substring);
  return whole.text.substr(from - 1, count);
}

// Strings are copied, because the object may be destroyed before the statement ends.
Value ValueOfCell(Interpreter& in, Variable& cell, const std::vector<ExpressionPtr>& subscripts) {
  if (!subscripts.empty()) {
    int64_t at[3];
    // All subscripts are evaluated before the array is fetched, because one of them may call a
    // method that changes the array.
    for (size_t d = 0; d < subscripts.size(); ++d) at[d] = ToInt64(subscripts[d]->AsNumber(in));
    const Array& array = ArrayOf(in, cell);
    int64_t index = 0;
    for (size_t d = 0; d < 3; ++d) {
      // Subscripts left out count as offset 0. With sizes 4, 3, 1 and lower bounds 1, 0, 0, the
      // subscripts 2,2 become the offsets 1, 2, 0, and the index grows from 1 to 1*3+2 = 5 and
      // stays 5.
      int64_t i = d < subscripts.size() ? at[d] - array.lower[d] : 0;
      if (i < 0 || i >= array.sizes[d]) RaiseError(in, Error::Subscript);
      index = index * array.sizes[d] + i;
    }
    if (cell.kind == Kind::Text) return in.scratch.Copy(array.texts[index]);
    return array.numbers[index];
  }
  if (cell.kind == Kind::Number) return cell.number;
  if (cell.flags & kTemplated) return in.scratch.Copy(in.channels->JoinRecord(cell));
  return in.scratch.Copy(cell.text);
}

// For a member that the object doesn't have, or that this caller may not use.
[[noreturn]] void RaiseNoMember(Interpreter& in, const Object& object, const Member& member,
                                Error error = Error::NoMember) {
  RaiseErrorWithHint(in, error, AdviceOnMembers(ProgramsOf(in).objects, object, member.name));
}

// "TOTAL can only be read"
[[noreturn]] void RaiseOnly(Interpreter& in, const PropertyDef& property, const char* use) {
  const char* const sign = property.kind == Kind::Text ? "$" : "";
  RaiseErrorWithHint(in, Error::NoMember, property.name + sign + " can only be " + use);
}

Value MemberPath::ReadProperty(Interpreter& in, Object& object, const Member& member) const {
  Objects& objects = ProgramsOf(in).objects;
  if (member.kind == Kind::Text && member.name == "*")
    return in.scratch.Copy(ListMemberNames(objects, object));
  PropertyValue* value = FindValue(objects, object, member);
  // The built-in names come last, so a class that defines a property such as _CLASS$ itself gets
  // its own value. The kind must match as well: _OBJ and _REFCNT are numbers, the others strings.
  if (!value) {
    if (member.kind == Kind::Text && EqualIgnoringCase(member.name, "_TYPE"))
      return in.scratch.Copy(ListMemberTypes(objects, object));
    if (member.kind == Kind::Text && EqualIgnoringCase(member.name, "_CLASS"))
      return in.scratch.Copy(object.type->name);
    if (member.kind == Kind::Number && EqualIgnoringCase(member.name, "_OBJ"))
      return objects.Handle(object.index);
    if (member.kind == Kind::Number && EqualIgnoringCase(member.name, "_REFCNT"))
      return object.references;
    RaiseNoMember(in, object, member);
  }
  Value result;
  if (const PropertyDef* property = value->definition) {
    // Compares objects, not classes: another object of the same class is refused too. Code that
    // runs in the object itself may read everything.
    if (objects.CurrentIndex() != object.index) {
      if (property->isPrivate) RaiseNoMember(in, object, member);
      if (property->isHidden) RaiseOnly(in, *property, "set");
    }
    if (property->expression) {
      result = objects.Evaluate(object, *property->owner, property->expression, property->name);
      return PartOf(in, result, member);
    }
    if (property->get) {
      Outcome outcome = objects.Call(object, *property->owner, *property->get, property->name, {},
                                     Lend::Nothing, true);
      if (outcome.IsError()) RaiseError(in, outcome.code);
      return PartOf(in, ResultOf(outcome, member.kind), member);
    }
  }
  return PartOf(in, ValueOfCell(in, value->cell, member.subscripts), member);
}

CallPattern PatternOf(const Arguments& arguments) {
  CallPattern pattern;
  for (const Argument& argument : arguments) pattern.Add(argument.kind, argument.isArray);
  return pattern;
}

const MethodDef* FindMethod(Interpreter& in, const Object& object, const ClassDef& type,
                            const Member& member, const CallPattern& pattern) {
  // The kinds of the arguments are part of the key, because methods of the same name may differ in
  // their parameters. Only successful searches are stored, as the failures below raise an error.
  if (member.classId == type.id && member.pattern == pattern) return member.method;
  bool nameExists = false;
  const MethodDef* method = type.FindMethod(member.kind, member.name, pattern, nameExists);
  if (!method && nameExists && IsAt(member.arguments, Token::VarErr))
    RaiseErrorWithHint(in, Error::Arguments,
                       "Write a comma before ERR=, even if nothing comes before it: (,ERR=");
  // A known name with unsuitable arguments gets a different error from an unknown name.
  if (!method) RaiseNoMember(in, object, member, nameExists ? Error::Arguments : Error::NoMember);
  member.classId = type.id;
  member.pattern = pattern;
  return member.method = method;
}

Value MemberPath::Call(Interpreter& in, Object& object, const Member& member) const {
  Objects& objects = ProgramsOf(in).objects;
  Cursor c(in, line_, member.arguments);
  const ClassDef* type = object.type;
  // Starts the search at the named ancestor, though the method still runs on this object. A class
  // that isn't loaded and a loaded one that isn't an ancestor raise different errors.
  if (c.Accept(Token::WordFrom)) {
    std::string name(c.Text());
    c.Accept(Token::Comma);
    if (!objects.FindLoaded(name)) RaiseError(in, Error::NoClass);
    type = type->FindAncestor(name);
    if (!type) RaiseError(in, Error::ClassDefinition);
  }
  Arguments arguments;
  if (!c.Accept(Token::Star)) arguments = ReadArguments(c);
  c.ErrClause();
  c.Expect(Token::CloseParen, Error::Syntax);

  // The search must wait until the list has been read, since the arguments take part in choosing
  // the method.
  const MethodDef* method = FindMethod(in, object, *type, member, PatternOf(arguments));
  if (method->isPrivate && objects.CurrentIndex() != object.index)
    RaiseNoMember(in, object, member);
  if (method->expression)
    return objects.Evaluate(object, *method->owner, method->expression, method->name, &arguments);
  Outcome outcome =
      objects.Call(object, *method->owner, *method->code, method->name, std::move(arguments),
                   method->sharesVariables ? Lend::Variables : Lend::Nothing, true);
  if (outcome.IsError()) RaiseError(in, outcome.code);
  return ResultOf(outcome, member.kind);
}

// Setting
// ------------------------------------------------------------------------------------------------

void WriteProperty(Interpreter& in, Object& object, const Member& member, PropertyValue* value,
                   const Value& text) {
  Objects& objects = ProgramsOf(in).objects;
  const PropertyDef* property = value ? value->definition : nullptr;
  if (!value || (property && property->isPrivate)) RaiseNoMember(in, object, member);
  if (property && property->isReadOnly) RaiseOnly(in, *property, "read");
  // SET code receives the new value as its only argument. The cell isn't changed here; storing
  // anything is up to that code.
  if (property && property->set) {
    Arguments arguments;
    if (text.IsText())
      arguments.emplace_back(text.text);
    else
      arguments.emplace_back(text.number);
    Outcome outcome = objects.Call(object, *property->owner, *property->set, property->name,
                                   std::move(arguments), Lend::Nothing);
    if (outcome.IsError()) RaiseError(in, outcome.code);
    return;
  }
  if (!member.subscripts.empty()) RaiseError(in, Error::Syntax);
  Variable& cell = value->cell;
  CheckWritable(in, cell);
  if (cell.kind == Kind::Text)
    Store(in, {&cell}, text);
  else
    AssignNumber(in, {&cell}, text.AsNumber());
}

// Returns the value in X'A$=X'A$+..., where only the added part needs to be copied. Returns null
// for any other value, and if program code may change the property meanwhile.
const Joined* MemberPath::Growth(Interpreter& in, const Cursor& value) const {
  if (growth_) return *growth_;
  // Stored first, so that each early return below leaves "no" as the lasting answer and the value
  // isn't examined again.
  growth_ = nullptr;
  const PreparedLine::Parsed& parsed = ExpressionAt(in, line_, value.Code(), ParseMode::TextOnly);
  auto* joined = dynamic_cast<const Joined*>(parsed.root.get());
  auto* first = joined ? dynamic_cast<const MemberPath*>(joined->parts[0].get()) : nullptr;
  const auto* object = dynamic_cast<const NumberVariable*>(handle_.get());
  if (!first || !object || members_.size() != 1 || first->members_.size() != 1) return nullptr;
  // Both handles must be the same simple variable. An array element is turned down, as its
  // subscripts would have to be compared as well.
  const auto* firstObject = dynamic_cast<const NumberVariable*>(first->handle_.get());
  const Member &target = members_[0], &source = first->members_[0];
  const bool isWhole = !source.arguments && source.subscripts.empty() && target.subscripts.empty();
  if (firstObject && firstObject->name == object->name && isWhole && source.kind == Kind::Text &&
      EqualIgnoringCase(source.name, target.name) &&
      !MayRunCode(first->end_, line_.Begin() + parsed.end))
    growth_ = joined;
  return *growth_;
}

// Returns true for a string that any code may read and change directly, without GET or SET code.
bool IsPlainText(const PropertyValue& value) {
  // Appending bypasses GET and SET code and the access rules, so one such restriction is enough to
  // refuse it. A value without a definition has none.
  const PropertyDef* property = value.definition;
  return !property || !(property->isPrivate || property->isHidden || property->isReadOnly ||
                        property->get || property->set || property->expression);
}

void MemberPath::Write(Interpreter& in, Cursor& c) const {
  // The handle is read before the value, so code that runs while the value is computed can't
  // change which object the chain starts from.
  int64_t handle = Handle(in);
  const Member& member = members_.back();
  RemoteObjects* const distant = ProgramsOf(in).distant.get();
  if (distant && distant->Has(handle)) {
    RemoteArguments arguments(in, *distant);
    const std::string path = PathThere(in, arguments);
    const Value value = member.kind == Kind::Text ? Value(c.Text()) : c.Any();
    const std::string text(value.IsText() ? value.text : NumberText(in, value.number));
    return distant->Write(handle, path, member.kind, text);
  }
  for (const Member& earlier : members_)
    if (&earlier != &member) handle = Follow(in, handle, earlier);
  in.arithmetic.marks = 0;
  Programs& programs = ProgramsOf(in);
  const Joined* growth = member.kind == Kind::Text ? Growth(in, c) : nullptr;
  if (growth && programs.objects.IsObjectHandle(handle)) {
    Object& object = programs.objects.Need(handle);
    PropertyValue* property = FindValue(programs.objects, object, member);
    if (property && IsPlainText(*property)) {
      CheckWritable(in, property->cell);
      Append(in, {&property->cell}, growth->Tail(in));
      // The value was never read through the cursor, so the cursor has to be moved behind it by
      // hand. Otherwise the statement would go on in the middle of the assignment.
      return c.Move(line_.Begin() + ExpressionAt(in, line_, c.Code(), ParseMode::TextOnly).end);
    }
  }
  Value value = member.kind == Kind::Text ? Value(c.Text()) : c.Any();
  if (programs.objects.IsObjectHandle(handle)) {
    // The object and its property are looked up only after the value is known, because computing
    // it may run code that destroys the object or changes its members. Pointers taken earlier
    // could be stale.
    Object& object = programs.objects.Need(handle);
    return WriteProperty(in, object, member, FindValue(programs.objects, object, member), value);
  }
  const MemberRequest request{
      static_cast<int32_t>(handle), member.kind, member.name, member.place, nullptr,
      members_.size() == 1};
  for (const auto& owner : programs.memberOwners)
    if (owner->Write(in, request, value)) return;
  RaiseUnknownMemberOwner(in, handle);
}

// `code` must point just behind the handle token, because the path goes back one byte to find it.
// The result keeps a reference to the line.
ExpressionPtr PrepareMember(Interpreter& in, Line& line, const uint8_t* code) {
  return std::make_unique<MemberPath>(in, line, code);
}

}  // namespace

void MemberStatement(Interpreter& in, Cursor& c) {
  // The cursor is already behind the handle token, hence the step back. Only one operand is
  // parsed, which leaves the equals sign for the test below.
  const PreparedLine::Parsed& parsed =
      ExpressionAt(in, c.InLine(), c.Code() - 1, ParseMode::Operand);
  // The cast holds because RegisterMembers makes PrepareMember the handler of this token, and that
  // returns nothing but a MemberPath.
  auto& path = static_cast<const MemberPath&>(*parsed.root);
  c.Move(path.End());
  if (c.Accept(Token::Equal))
    path.Write(in, c);
  else
    path.Evaluate(in);
  // Accepted after a plain call as well as after an assignment. The value of a plain call is
  // dropped.
  c.Accept(Token::Comma);  // another assignment follows
}

void RegisterMembers(HandlerTables& t) {
  t.Set(Token::Handle, PrepareMember);
}

}  // namespace vlt
