// DEF CLASS: parses the lines up to END_DEF.
#include <algorithm>

#include "base/text.h"
#include "builtins/objects/objects.h"
#include "builtins/program/program_files.h"
#include "builtins/program/program_library.h"
#include "core/code.h"
#include "core/control.h"
#include "platform/native_mark.h"

namespace vlt {
namespace {

constexpr int kDeepestAncestry = 200;  // each generation is one step of every member lookup

// Counts the classes on the longest path up to a root; a class without parents yields 1.
int Generations(const ClassDef& type) {
  int deepest = 0;
  for (const ClassDef* parent : type.parents) deepest = std::max(deepest, Generations(*parent));
  return deepest + 1;
}

// Drops spaces and converts to upper case, so "On Create" and "ONCREATE" give the same label.
std::string LabelOf(std::string_view text) {
  std::string label;
  for (char c : text)
    if (c != ' ') label += MapByte(c, kUpperCase);
  return label;
}

// Returns the path of a program, which may be a program file or text.
std::string ProgramPath(Interpreter& in, std::string_view name) {
  std::string path = FindOnSearchPath(in, name);
  if (path.empty()) RaiseNoFile(in);
  const std::string head = ReadFileTag(path);
  // A file with the native magic must carry the mark of a program. One without the magic passes,
  // since it may be program text.
  if (head.starts_with(NativeMagic()) && head != NativeMark("prg")) RaiseError(in, Error::FileType);
  return path;
}

}  // namespace

// Fills a ClassDef from the statements of the class body. The cursor is the caller's own, held by
// reference: after an error DefineClass reads from it the line that was reached.
class ClassParser {
 public:
  ClassParser(Objects& objects, ClassDef& type, Cursor& c)
      : in_(c.In()), objects_(objects), type_(type), c_(c) {}

  void ReadHeader() {
    // Both life methods get an optional default label first. CREATE or DELETE replaces it if a
    // location follows; with ALWAYS alone the default stays.
    auto optional = [](const char* label) {
      auto code = std::make_unique<MethodCode>();
      code->label = label;
      code->isOptional = true;
      return code;
    };
    type_.create = optional("ON_CREATE");
    type_.destroy = optional("ON_DELETE");
    type_.isUnique = c_.Accept(Token::WordUnique);
    if (c_.Accept(Token::Create)) ReadLifeMethod(type_.create, type_.createsDerived);
    if (c_.Accept(Token::Delete)) ReadLifeMethod(type_.destroy, type_.destroysDerived);
  }

  void ReadBody() {
    for (;;) {
      if (c_.Accept(Token::Separator)) continue;
      // The body spans many program lines, so the end of one moves the cursor to the first token
      // of the next.
      if (EndsStatement(*c_.Code())) {
        c_ = Cursor(in_, NextLine(), NextLine().FirstToken());
        continue;
      }
      switch (c_.Take()) {
        case Token::EndDef:
          return;
        case Token::End:
          // The program's end line closes the class like END_DEF; an END on another line is an
          // error.
          if (c_.InLine().Number() != kEndLine) RaiseError(in_, Error::ClassDefinition);
          return;
        case Token::OptErr:
          c_.Reference();
          break;
        case Token::Precision:
          // The initial value -2 lies outside the accepted range of -1 to 18, so it can tell that
          // no precision was given yet.
          if (type_.precision != ClassDef::kNoPrecision) RaiseError(in_, Error::PrecisionTwice);
          type_.precision = c_.Integer(-1, 18);
          break;
        case Token::Program:
          ReadProgram();
          break;
        case Token::Local:
          ReadProperties(true);
          break;
        case Token::Property:
          ReadProperties(false);
          break;
        case Token::Method:
          ReadMethod();
          break;
        case Token::Like:
          ReadParents();
          break;
        default:
          RaiseError(in_, Error::ClassDefinition);
      }
    }
  }

 private:
  Line& NextLine() const { return c_.InLine().program->After(c_.InLine()); }

  // Returns true if the code of a method can't extend beyond this line.
  static bool IsDeclaration(const Line& line) {
    const Token token = TokenAt(line.FirstToken(), line.End());
    return line.Number() == kEndLine || token == Token::Method || token == Token::Property ||
           token == Token::EndDef;
  }

  // The offset counts from the start of the line, so the spot holds no pointer into the program,
  // which may be edited later.
  CodeSpot Spot() const {
    return {c_.InLine().Number(), static_cast<uint32_t>(c_.Code() - c_.InLine().Begin())};
  }

  // Reads [location of the code] [ALWAYS].
  void ReadLifeMethod(std::unique_ptr<MethodCode>& code, bool& derived) {
    if (!c_.At(Token::WordAlways)) code = ReadCode();
    derived = c_.Accept(Token::WordAlways);
  }

  // Accepts three forms: nothing, when the code follows on the next lines; a label or line number;
  // or a string "program;label". "LIB;My Label" gives the path of LIB and the label MYLABEL,
  // ";INIT" a label in the class's own program, and "LIB" the start of that program. A lone ";"
  // names nothing and is an error.
  std::unique_ptr<MethodCode> ReadCode() {
    auto code = std::make_unique<MethodCode>();
    if (c_.AtEnd()) {
      // The line must be noted before PassCode moves the cursor behind the code.
      code->line = NextLine().Number();
      PassCode();
      return code;
    }
    if (c_.At(Token::Label) || c_.At(Token::LineNumber)) {
      code->line = c_.LineOnly().number;
    } else {
      std::string text(c_.Text());
      if (text.empty()) RaiseError(in_, Error::Length);
      size_t semicolon = text.find(';');
      if (semicolon != text.npos) code->label = LabelOf(text.substr(semicolon + 1));
      if (semicolon == 0 && code->label.empty()) RaiseError(in_, Error::NoLine);
      // Without a semicolon, find returns npos, and substr then takes the whole text as the
      // program.
      if (semicolon != 0) code->program = ProgramPath(in_, text.substr(0, semicolon));
    }
    return code;
  }

  // Skips a method's lines inside the class, up to the next declaration or METHOD END.
  void PassCode() {
    Line* line = &NextLine();
    for (;; line = &line->program->After(*line)) {
      const uint8_t* at = line->FirstToken();
      // METHOD END has to be tested before IsDeclaration, which also stops at METHOD. Otherwise
      // the cursor would stay on this line and ReadMethod would reject the END. The end line stops
      // the loop if no declaration follows.
      if (TokenAt(at, line->End()) == Token::Method && IsAt(at + 2, Token::End)) {
        line = &line->program->After(*line);
        break;
      }
      if (IsDeclaration(*line)) break;
    }
    c_ = Cursor(in_, *line, line->FirstToken());
  }

  void ReadProgram() {
    std::string name(c_.Text());
    if (name.empty()) RaiseError(in_, Error::Length);
    // A semicolon would introduce a label, but here a whole program is named.
    if (name.find(';') != name.npos) RaiseError(in_, Error::FileName);
    type_.codeProgram = ProgramPath(in_, name);
  }

  void ReadParents() {
    do {
      std::string name(c_.Text());
      if (name.empty()) RaiseError(in_, Error::ClassInUse);
      ClassDef& parent = objects_.FindClass(name);
      // DefineClass sets isComplete last, so a class whose body is still being read can't become a
      // parent. This keeps the ancestry free of cycles, which the recursive lookups need to end.
      if (!parent.isComplete) RaiseError(in_, Error::ParentIncomplete);
      // A parent of 199 generations is accepted and makes the new class the 200th; one of 200 is
      // refused.
      if (Generations(parent) >= kDeepestAncestry) RaiseError(in_, Error::Nesting);
      // Derived classes count as users, so the count rises together with the entry in parents.
      ++parent.users;
      type_.parents.push_back(&parent);
    } while (c_.Accept(Token::Comma));
  }

  std::string ReadName(Kind& kind) {
    if (!c_.At(Token::NumberName) && !c_.At(Token::StringName))
      RaiseError(in_, Error::ClassDefinition);
    // The token's byte is used as the Kind directly, which relies on both name tokens having the
    // values of the two kinds.
    kind = static_cast<Kind>(c_.Byte());
    return std::string(c_.NameText());
  }

  // Names must be unique for their kind within this class only; a property of a parent may be
  // declared again and then takes precedence.
  void ReadProperties(bool isPrivate) {
    do {
      auto property = std::make_unique<PropertyDef>();
      property->owner = &type_;
      property->isPrivate = isPrivate;
      property->name = ReadName(property->kind);
      for (const auto& other : type_.properties)
        if (other->kind == property->kind && EqualIgnoringCase(other->name, property->name))
          RaiseError(in_, Error::Duplicate);
      property->isObject = c_.Accept(Token::WordObject);
      ReadAccess(*property);
      type_.properties.push_back(std::move(property));
    } while (c_.Accept(Token::Comma));
  }

  // An expression after "=" makes the property read-only, but a SET behind it decides anew: SET
  // ERR keeps it so, any other SET makes it writable.
  void ReadAccess(PropertyDef& property) {
    if (c_.Accept(Token::Equal)) {
      property.isReadOnly = true;
      ReadExpression(property.expression);
    } else if (c_.Accept(Token::Get) || c_.Accept(Token::Read)) {
      if (c_.Accept(Token::VarErr))
        property.isHidden = true;
      else if (c_.Accept(Token::Equal))
        ReadExpression(property.expression);
      else
        property.get = ReadAccessCode();
    }
    if (c_.Accept(Token::Set) || c_.Accept(Token::Write)) {
      property.isReadOnly = c_.Accept(Token::VarErr);
      if (!property.isReadOnly) property.set = ReadAccessCode();
    }
  }

  // GET or SET without code: returns null, and the value itself is read or set.
  std::unique_ptr<MethodCode> ReadAccessCode() {
    // At the end of a line the next line decides. If it starts with PROPERTY, for example, there
    // is no code; if it starts with another statement, the code begins there.
    const bool isPlain = c_.At(Token::Set) || c_.At(Token::Write) || c_.At(Token::Comma) ||
                         (c_.AtEnd() && IsDeclaration(NextLine()));
    return isPlain ? nullptr : ReadCode();
  }

  // Notes where the expression begins and passes over it without computing it.
  void ReadExpression(CodeSpot& spot) {
    spot = Spot();
    c_.Skip();
  }

  void ReadMethod() {
    if (c_.At(Token::End)) RaiseError(in_, Error::InFunction);
    auto method = std::make_unique<MethodDef>();
    method->owner = &type_;
    for (;;) {
      if (c_.Accept(Token::Perform))
        method->sharesVariables = true;
      else if (c_.Accept(Token::Local))
        method->isPrivate = true;
      else
        break;
    }
    method->name = ReadName(method->kind);
    // Taken before the parameters are read, because an inline method is stored from its
    // parenthesis on.
    const CodeSpot parameters = Spot();
    ReadParameters(*method);
    // Needs the finished signature. Methods may share a name if their kind, argument types or
    // array flags differ.
    for (const auto& other : type_.methods)
      if (other->kind == method->kind && other->signature == method->signature &&
          other->arrays == method->arrays && EqualIgnoringCase(other->name, method->name))
        RaiseError(in_, Error::Duplicate);
    if (c_.Accept(Token::Equal)) {
      c_.Skip();
      method->expression = parameters;
    } else {
      // FOR EVENT may stand before or after the location of the code. A call that finds no FOR
      // leaves an event read earlier unchanged.
      ReadEvent(*method);
      method->code = ReadCode();
      ReadEvent(*method);
    }
    type_.methods.push_back(std::move(method));
  }

  // "()" leaves the signature at 0 and "(*)" sets it to 1. For a whole number array followed by a
  // string, the signature grows from 1 to binary 11 and then 110, and arrays becomes binary 10.
  void ReadParameters(MethodDef& method) {
    c_.Expect(Token::OpenParen);
    if (c_.Accept(Token::CloseParen)) return;
    if (c_.Accept(Token::Star)) {
      method.signature = kAnyArguments;
    } else {
      CallPattern pattern;
      int count = 0;
      do {
        // With 62 parameters the signature takes 63 bits, including the leading 1, and still fits
        // in 64.
        if (++count > kMostParameters) RaiseError(in_, Error::Arguments);
        Kind kind;
        ReadName(kind);
        pattern.Add(kind, c_.Accept(Token::All));
      } while (c_.Accept(Token::Comma));
      method.signature = pattern.signature;
      method.arrays = pattern.arrays;
    }
    c_.Expect(Token::CloseParen);
  }

  void ReadEvent(MethodDef& method) {
    if (!c_.Accept(Token::For)) return;
    c_.Expect(Token::WordEvent);
    // SAME takes the method's name, so the name has to be read before.
    method.event = c_.Accept(Token::WordSame) ? method.name : std::string(c_.Text());
  }

  Interpreter& in_;
  Objects& objects_;
  ClassDef& type_;
  Cursor& c_;
};

ClassDef& Objects::DefineClass(Cursor& c) {
  std::string name(c.Text());
  if (name.empty()) RaiseError(in_, Error::ClassInUse);
  if (name.find(';') != name.npos) RaiseError(in_, Error::ClassDefinition);
  // A loaded class of this name is dropped before the new one is added, so that the name leads to
  // one class.
  if (ClassDef* old = FindLoaded(name)) DropClass(*old, name);
  ClassDef& type = AddClass(name);
  type.program = LoadedProgramOf(*in_.level);

  // Tells errors in the header from those in the body: the former are raised as ClassDefinition,
  // the latter keep their own number.
  bool hasBegun = false;
  const int line = c.InLine().Number();
  std::optional<Error> failed;
  try {
    failed = CatchError(in_, [&] {
      ClassParser parser(*this, type, c);
      parser.ReadHeader();
      hasBegun = true;
      parser.ReadBody();
    });
  } catch (const Resume&) {  // a function in LIKE was stopped; START may have removed all classes
    // The comparison uses the address alone, because the class may no longer exist.
    if (FindLoaded(name) == &type) DestroyClass(type);
    throw;
  }
  if (failed) {
    const Program& program = *in_.level->program;
    const int number = static_cast<int>(*failed);
    const ErrorTexts& texts = in_.errors.texts;
    const std::string* own = texts.Own(number);
    // An error text from a parent's definition is more precise.
    std::string text = texts.HasLibrary(number)
                           ? texts.Library()
                           : "[VLT]Class definition error " + std::to_string(number) +
                                 " in program " + (program.name.empty() ? "<none>" : program.name) +
                                 "@" +
                                 std::to_string(c.InLine().Number() ? c.InLine().Number() : line) +
                                 (own ? ": " + *own : "");
    // Removes the half-read class, so its name isn't left leading to an incomplete definition.
    DestroyClass(type);
    RaiseErrorWithSystemText(in_, hasBegun ? *failed : Error::ClassDefinition, std::move(text));
  }
  type.isComplete = true;
  return type;
}

}  // namespace vlt
