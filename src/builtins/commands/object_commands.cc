// Commands to an object: its properties and methods, with the same rules as in programs.
#include "base/text.h"
#include "builtins/commands/command_entry.h"
#include "builtins/objects/member_list.h"
#include "builtins/objects/objects.h"
#include "builtins/program/programs.h"

namespace vlt {
namespace {

// What a name means for one object. The property and the method are looked up separately, so both
// flags can be true at once.
struct Member {
  Kind kind;
  std::string name;     // without the $ of a string
  std::string written;  // as in a program, with the $
  bool isProperty = false, isObject = false, isMethod = false;
};

// The $ decides the kind: "NAME$" is looked up as the string NAME, "NAME" as the number. `isText`
// counts as 1 when the length is reduced.
Member FindMember(Objects& objects, Object& object, const VltBlock& block, std::string written) {
  const bool isText = written.ends_with('$');
  Member member{isText ? Kind::Text : Kind::Number, written.substr(0, written.size() - isText),
                written};
  if (const PropertyValue* value = objects.FindValue(object, member.kind, member.name)) {
    member.isProperty = true;
    // A value may have no definition; it is then not taken for an object.
    member.isObject = value->definition && value->definition->isObject;
  }
  // The method has to match the kinds of the arguments that were sent, not just the name.
  CallPattern pattern;
  for (int i = 0; i < block.count; ++i) {
    pattern.Add(IsText(block.arguments[i]) ? Kind::Text : Kind::Number, false);
  }
  bool nameExists = false;
  member.isMethod =
      object.type->FindMethod(member.kind, member.name, pattern, nameExists) != nullptr;
  return member;
}

void Drop(Objects& objects, Object& object, VltBlock& block) {
  // The reference is given up before the count is tested, so the count stays lowered even when the
  // command is answered as failed.
  const int count = objects.ChangeReferences(object, -1);
  if (count > 0)
    throw CommandFailure{"<Cannot Drop Object: New reference count is " + std::to_string(count) +
                         ">"};
  PutAnswer(block, std::string_view("<Object Dropped>"));
}

// Converts a number for a string property, and a string for a numeric property if it contains a
// number.
void Set(Interpreter& in, VltBlock& block, const Member& member) {
  if (!member.isProperty) throw CommandFailure{"<Property name is invalid>"};
  if (block.count < 1) throw CommandFailure{"<Invalid number of parameters>"};
  const Value given = ValueOf(in, block.arguments[0]);
  // The expression that is assigned. A number 5 for NAME$ gives the lines H'NAME$=STR(A1) and
  // RETURN STR(A1), so the answer is the converted value.
  std::string value = given.IsText() ? "A1$" : "A1";
  Number ignored;
  if (given.IsText() && member.kind == Kind::Number) {
    // Tested here, although NUM converts the string again later, so that the caller reads this
    // text and not an error number.
    if (!ParseNumber(in.arithmetic, given.text, ignored))
      throw CommandFailure{"<Numeric data type expected>"};
    value = "NUM(A1$)";
  }
  if (!given.IsText() && member.kind == Kind::Text) value = "STR(A1)";
  // Further arguments are ignored: the program uses only the first.
  block.count = 1;
  PutAnswer(block, RunApart(in, block, {"H'" + member.written + "=" + value, "RETURN " + value},
                            "<Error: %d setting Property '" + member.written + "'>"));
}

}  // namespace

void CommandObject(Interpreter& in, VltBlock& block) {
  const uint32_t code = block.code;
  // The codes form two separate blocks, and the test relies on the order of their values.
  const bool isKnown = (code >= VLT_GET && code <= VLT_GET_OR_CALL) ||
                       (code >= VLT_QUERY_NAME && code <= VLT_ORDINAL);
  if (!isKnown) throw CommandFailure{"<Command out of range: " + std::to_string(code) + ">"};
  Objects& objects = ProgramsOf(in).objects;
  // The handle must lie above kFirstHandle, so index 0 is refused. The size is cast to a signed
  // type to match the difference.
  if (block.handle <= kFirstHandle ||
      block.handle - kFirstHandle >= static_cast<int64_t>(objects.Size()))
    throw CommandFailure{"<Invalid Object ID>"};
  Object* object = objects.ByIndex(block.handle - kFirstHandle);
  if (!object) throw CommandFailure{"<Object not found>"};
  // These three commands need no name and therefore come before the check of the name.
  if (code == VLT_REFERENCES) return PutAnswer(block, object->references);
  if (code == VLT_ORDINAL) return PutAnswer(block, int64_t{object->ordinal});
  if (code == VLT_DROP) return Drop(objects, *object, block);

  const std::string name = block.name ? block.name : "";
  if (name.empty()) throw CommandFailure{"<Property/Method name is invalid>"};
  // The two special names below are answered from lists when reading. Other commands look them up
  // like ordinary members.
  const bool reads = code == VLT_GET || code == VLT_GET_OR_CALL;
  if (reads && name == "*")
    return PutAnswer(block, std::string_view(ListMemberNames(objects, *object)));
  if (reads && EqualIgnoringCase(name, "_TYPE$"))
    return PutAnswer(block, std::string_view(ListMemberTypes(objects, *object)));

  const Member member = FindMember(objects, *object, block, name);
  if (code == VLT_SET) return Set(in, block, member);
  // A name that is no property is treated as a method, so VLT_GET can run a method too.
  const bool isCalled = code == VLT_CALL || code == VLT_GET_OR_CALL || !member.isProperty;
  if (isCalled && !member.isMethod) {
    throw CommandFailure{code == VLT_CALL ? "<Method name not found>"
                                          : "<Property/Method name not found>"};
  }
  // Reached only if the name was found. The type follows from the $ alone.
  if (code == VLT_QUERY_NAME)
    return PutAnswer(
        block, std::string_view(member.kind == Kind::Text ? "Type: String" : "Type: Numeric"));
  std::string line = "RETURN H'" + member.written;
  // A method without arguments still gets its parentheses: RETURN H'SIZE() calls it, RETURN H'SIZE
  // reads a property.
  if (isCalled) line += block.count ? ArgumentList(block) : "()";
  const std::string wrong = isCalled ? "<Error: %d in Method " + member.written + ">"
                                     : "<Error: %d accessing Property '" + member.written + "'>";
  // Reading a property takes no arguments, so any that were sent are kept out of the program.
  if (!isCalled) block.count = 0;
  PutAnswer(block, RunApart(in, block, {line}, wrong), !isCalled && member.isObject);
}

}  // namespace vlt
