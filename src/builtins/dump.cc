/*
 * Writes the state of the interpreter as text: call levels, variables, objects and open blocks.
 * The functions at the end create one Dumper each, let it append to its string `out` and return
 * that text. DumpState takes the level or object and a mask for numbers from the statement; the
 * mask must be read before the first number is written. Variables pass through NumberVariable or
 * TextVariable, which decide whether a value is worth showing, and then through Show. The Form
 * chosen at the start decides separators, headings and how arrays appear.
 */
#include "builtins/dump.h"

#include "base/text.h"
#include "builtins/functions.h"
#include "builtins/program/programs.h"
#include "builtins/program/variable_sets.h"
#include "core/call_levels.h"
#include "core/lexicon.h"
#include "core/open_blocks.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/program_path.h"
#include "core/source.h"
#include "core/text_style.h"
#include "platform/path.h"

namespace vlt {

// Gives the word that opens a block. LevelInfo shows it through WordOf, in the spelling of the
// lexicon.
Token FrameWord(FrameKind kind) {
  switch (kind) {
    case FrameKind::Gosub:
      return Token::Gosub;
    case FrameKind::For:
      return Token::For;
    case FrameKind::While:
      return Token::While;
    case FrameKind::Repeat:
      return Token::Repeat;
    case FrameKind::Switch:
      return Token::Switch;
    case FrameKind::Selection:
      return Token::Select;
    case FrameKind::Function:
      return Token::Def;
  }
  return Token::None;
}

namespace {

// kListing puts each value on a line. kOneLine separates fields with bars and gives only the
// bounds of arrays. kOneVariable ends values with a tab, has no DIM, and shows a simple variable
// even if it is zero or empty.
enum class Form { kListing, kOneLine, kOneVariable };

// Writes a string as an expression that evaluates to it: "AB"+$07$+SEP.
class TextWriter {
 public:
  TextWriter(std::string& out, int separator) : out_(out), separator_(separator) {}

  // Returns false if the line has its maximum of pieces and this character would begin another one.
  bool Add(char c) {
    constexpr int kMostPieces = 21;
    // The character is compared as an unsigned byte, so a separator of -1 never matches.
    bool isWord = static_cast<unsigned char>(c) == separator_ || c == 27;
    // The kind of piece that the character needs: 0 for a word, a quote for printable text, $ for
    // hexadecimal.
    char quote = isWord ? 0 : c >= 32 && c <= 126 ? '"' : '$';
    // A piece continues as long as its kind stays the same, so bytes 7 and 8 become $0708$. SEP
    // and ESC always start a piece of their own.
    if (isWord || quote != open_) {
      // Tested before anything is written, so the caller can close this line and offer the same
      // character to the next one.
      if (pieces_ == kMostPieces) return false;
      End();
      // Tests the old count, so no plus sign stands before the first piece.
      if (pieces_++) out_ += '+';
      if (quote) out_ += quote;
      open_ = quote;
    }
    // Inside quotes a quote is doubled: a"b is written as "a""b".
    if (isWord)
      out_ += c == 27 ? "ESC" : "SEP";
    else if (quote == '$')
      out_ += BytesToHex({&c, 1});
    else
      out_.append(c == '"' ? 2 : 1, c);
    return true;
  }
  // Closes the open quote or hexadecimal piece. A second call adds nothing, because `open_` is
  // then 0.
  void End() {
    if (open_) out_ += open_;
    open_ = 0;
  }

 private:
  std::string& out_;
  const int separator_;  // -1: none
  char open_ = 0;
  int pieces_ = 0;
};

class Dumper {
 public:
  // `levels` is declared before `in` and so is initialised first; it must be built from the
  // parameter and not from the member.
  Dumper(Interpreter& i, Form f, int s) : levels(i), in(i), form(f), separator(s) {}

  // Returns the level that the statement names, or the running one.
  int ReadLevel(Cursor& c) const {
    if (c.AtEnd() || c.At(Token::Colon)) return levels.Last();
    int number = c.Integer();
    // Negative numbers count back from the running level: with level 5 running, -1 is level 4.
    if (number < 0) number += levels.Last();
    if (!levels.Has(number)) RaiseError(in, Error::Range);
    return number;
  }

  void State() {
    Item("! ERR", in.errors.number);
    Item(", CTL", in.control);
    Item(", RET", in.errors.systemError);
    EndLine();
  }

  void OneLevel(int number) {
    Item("! Level", number);
    EndLine();
    LevelInfo(number);
  }

  void AllLevels() {
    for (int number = levels.Last(); number >= levels.first; --number) OneLevel(number);
  }

  void LevelSummary() {
    // If a program has just been called, none of its code has run yet: the time is spent in the
    // CALL.
    const bool hasBegun = !in.step || in.step != in.level->callingStep;
    // Starts one level lower if the program called last has not begun.
    for (int number = levels.Last() - !hasBegun; number >= levels.first; --number) {
      std::string_view name = ProgramName(in, levels.At(number));
      out.append(name.empty() ? "Level " + std::to_string(number) : std::string(name));
      out += ';' + std::to_string(levels.LineOf(number)) + '|';
      LevelInfo(number);
      // A # separates the levels. None follows the last one, since DumpCallLevels adds it after
      // the global variables.
      if (number > levels.first) out += '#';
    }
  }

  // The type is written with its namespace because the method's own name hides it inside the
  // class.
  void Object(vlt::Object& object) {
    Objects& objects = ProgramsOf(in).objects;
    out += "! Dump of OBJECT information\n";
    Item("_Obj", objects.Handle(object.index));
    EndLine();
    // A temporary variable, so that the class name is written like any other string, as
    // _Class$="...".
    Variable name(Kind::Text, "_Class");
    Show(name, {}, object.type->name);
    Item("_Refcnt", object.references);
    EndLine();
    Properties(object, "! External Properties\n", false);
    Properties(object, "! Local Properties\n", true);
  }

  void Tables(VariableTables& tables) {
    for (Variable* variable : tables.All(Kind::Number)) NumberVariable(*variable);
    for (Variable* variable : tables.All(Kind::Text)) TextVariable(*variable);
  }

  void One(Variable& variable) {
    if (variable.kind == Kind::Text)
      TextVariable(variable);
    else
      NumberVariable(variable);
  }

  const CallLevels levels;
  std::string out;
  std::string_view mask;  // for every number; empty: their plain form

 private:
  void LevelInfo(int number) {
    const Level& level = levels.At(number);
    const int line = levels.LineOf(number);
    const Program& program = *level.program;
    // A program without a path is shown by its name, and if that is empty too, as <Unsaved>.
    std::string_view name = program.path.empty() ? program.name : PathForProgram(in, program.path);
    if (name.empty()) name = "<Unsaved>";
    if (form == Form::kOneLine) {
      out.append(name).append("|").append(std::to_string(line)).append("|");
    } else {
      out.append("! PGN=\"").append(name).append("\"");
      EndLine();
      if (line) Place("Statement", line);
      // Goes through the open blocks from the end of the list, so the one added last comes first.
      for (auto frame = level.frames.rbegin(); frame != level.frames.rend(); ++frame)
        Place(WordOf(frame->kind), LineOf(in, *frame));
    }
    Tables(*level.variables);
    // A level without call data has no loaded variable sets to show.
    if (!level.call) return;
    const std::vector<VariableSetPtr>& sets = level.call->sets;
    for (auto set = sets.rbegin(); set != sets.rend(); ++set) {
      std::string_view path = PathForProgram(in, (*set)->path);
      out.append("!  Loaded data....").append(FileNamePart(path));
      out.append(" (").append(path).append(")");
      EndLine();
      Tables((*set)->variables);
    }
  }

  void Properties(vlt::Object& object, std::string_view heading, bool isPrivate) {
    for (PropertyValue* value : object.Properties()) {
      // A value without a definition counts as private and is listed under the local properties.
      if (isPrivate != (!value->definition || value->definition->isPrivate)) continue;
      // The heading is written with the first property that matches and is then empty, so an
      // object without such properties gets no heading.
      out += std::exchange(heading, {});
      One(value->cell);
    }
  }

  // "!  FOR............0010"
  void Place(std::string_view word, int line) {
    std::string field = "!  ...............";
    // The word is cut to the number of dots and then overwrites them. The field keeps its length,
    // and the line numbers form a column.
    word = word.substr(0, field.size() - 3);
    out.append(field.replace(3, word.size(), word)).append(FormatLineNumber(line));
    EndLine();
  }

  std::string_view WordOf(FrameKind kind) const {
    // Without a lexicon or a word in it the result is empty, and Place shows only dots.
    const Lexicon::Word* word =
        in.lexicon ? in.lexicon->WordOf(grammar::SlotOf(FrameWord(kind))) : nullptr;
    return word ? word->text : std::string_view();
  }

  void Item(std::string_view name, Number value) {
    out.append(name).append("=");
    AddNumber(value);
  }

  void AddNumber(Number value) {
    if (mask.empty())
      out += NumberText(in, value);
    else if (!FormatNumber(in.arithmetic, TextStyle(in), value, mask, out))
      RaiseMaskMismatch(in, NumberText(in, value), mask);
  }

  void EndLine() { out += '\n'; }
  void EndValue() { out += form == Form::kListing ? '\n' : form == Form::kOneLine ? '|' : '\t'; }
  void Name(const Variable& variable, std::string_view element, std::string_view sign) {
    out.append(variable.name).append(variable.kind == Kind::Text ? "$" : "").append(element);
    out.append(form == Form::kOneLine ? "|" : sign);
  }

  void NumberVariable(Variable& variable) {
    // Zero is left out, except when this variable alone was asked for and is no array. Zero
    // elements of an array are left out in any case.
    if (!variable.number.IsZero() || (form == Form::kOneVariable && !variable.array))
      Show(variable, {}, variable.number);
    Elements(variable, [&](size_t i, std::string_view place) {
      Number value = variable.array->numbers[i];
      if (!value.IsZero()) Show(variable, place, value);
    });
  }

  void TextVariable(Variable& variable) {
    // A record's own text is not shown; its layout takes the place of the value.
    if (variable.flags & kTemplated) return Template(variable);
    const std::string& text = variable.text;
    if (!text.empty() || (form == Form::kOneVariable && !variable.array)) Show(variable, {}, text);
    Elements(variable, [&](size_t i, std::string_view place) {
      const std::string& value = variable.array->texts[i];
      if (!value.empty()) Show(variable, place, value);
    });
  }

  // The fields of a record are variables of their own, so only its layout is shown here.
  void Template(const Variable& variable) {
    std::string list = ListText(in, in.channels->RecordList(variable));
    out.append("DIM ").append(variable.name).append("$:").append(TrimLeft(list));
    EndLine();
  }

  void Show(const Variable& variable, std::string_view element, Number value) {
    Name(variable, element, "=");
    AddNumber(value);
    EndValue();
  }

  // A long string continues in further lines, each of which appends to the variable.
  void Show(const Variable& variable, std::string_view element, std::string_view text) {
    Name(variable, element, "=");
    // The loop below writes nothing for an empty string, so its quotes are added here.
    if (text.empty()) out += "\"\"";
    while (!text.empty()) {
      // Each line gets a new writer with its own count of pieces. A new writer accepts any first
      // character, so every round shortens the text and the loop ends.
      TextWriter writer(out, separator);
      while (!text.empty() && writer.Add(text[0])) text.remove_prefix(1);
      // The open piece has to be closed before the line ends or the value is finished.
      writer.End();
      if (text.empty()) break;
      EndLine();
      Name(variable, element, "+=");
    }
    EndValue();
  }

  template <class Each>
  void Elements(const Variable& variable, Each each) {
    if (!variable.array) return;
    const Array& array = *variable.array;
    // The DIM line comes before the elements that belong to it.
    if (form != Form::kOneVariable) {
      out.append("DIM ").append(variable.name).append(variable.kind == Kind::Text ? "$" : "");
      AddBounds(array);
      out += form == Form::kOneLine ? '|' : '\n';
    }
    if (form == Form::kOneLine) return;
    // Passes every element; the callback skips those that are zero or empty.
    for (int64_t i = 0; i < array.Count(); ++i) each(i, Subscripts(array, i));
  }

  void AddBounds(const Array& array) {
    // Finds the last dimension in use. One of size 1 that starts at 0 counts as unused, unless a
    // later one is in use.
    int shown = 1;
    for (int d = 1; d < 3; ++d)
      if (array.sizes[d] != 1 || array.lower[d] != 0) shown = d + 1;
    for (int d = 0; d < shown; ++d) {
      out += d ? ',' : '[';
      // The lower bound is written only if it is not 0: 11 elements from 0 give [10], and 5
      // elements from 1 give [1:5].
      if (array.lower[d]) {
        AddNumber(array.lower[d]);
        out += ':';
      }
      AddNumber(array.lower[d] + array.sizes[d] - 1);
    }
    out += ']';
  }

  static std::string Subscripts(const Array& array, int64_t element) {
    // The last subscript runs fastest. With sizes 3, 4 and 2, all from 0, element 13 leaves third
    // = 1 and rest = 6, which gives [1,2,1].
    int64_t third = element % array.sizes[2], rest = element / array.sizes[2];
    std::string text = '[' + std::to_string(rest / array.sizes[1] + array.lower[0]);
    if (array.sizes[1] > 1) text += ',' + std::to_string(rest % array.sizes[1] + array.lower[1]);
    if (array.sizes[1] > 1 && array.sizes[2] > 1)
      text += ',' + std::to_string(third + array.lower[2]);
    return text += ']';
  }

  Interpreter& in;
  const Form form;
  const int separator;
};

}  // namespace

std::string DumpState(Interpreter& in, Cursor& c, int separator) {
  Dumper dump(in, Form::kListing, separator);
  Objects& objects = ProgramsOf(in).objects;
  // The mask follows the object or level number, so it is read after either of them but before
  // anything is written.
  auto readMask = [&] {
    if (c.Accept(Token::Colon)) dump.mask = c.Text();
  };
  if (c.Accept(Token::WordObject)) {
    Object* object = objects.Find(c.Integer());
    readMask();
    // If no object has this number, the result is an empty string.
    if (object) dump.Object(*object);
    return dump.out;
  }
  const bool all = c.Accept(Token::Star);
  // After a star no level is read, and the 0 is not used.
  const int number = all ? 0 : dump.ReadLevel(c);
  readMask();
  dump.State();
  all ? dump.AllLevels() : dump.OneLevel(number);
  // Without a current object there is nothing to show here, and the global variables follow
  // directly.
  if (Object* current = objects.ByIndex(objects.CurrentIndex())) dump.Object(*current);
  dump.Tables(in.globals);
  return dump.out;
}

std::string DumpCallLevels(Interpreter& in) {
  Dumper dump(in, Form::kOneLine, in.parameters[param::kFieldSeparator]);
  dump.LevelSummary();
  dump.Tables(in.globals);
  return dump.out + "#\n";
}

std::string DumpNamedVariable(Interpreter& in, int number, std::string_view name) {
  Dumper dump(in, Form::kOneVariable, in.parameters[param::kFieldSeparator]);
  std::string_view plain = name;
  Kind kind = name.ends_with('$') ? Kind::Text : Kind::Number;
  if (kind == Kind::Text) plain.remove_suffix(1);

  const bool isLevel = dump.levels.Has(number);
  Variable* found = isLevel ? dump.levels.At(number).variables->Find(kind, plain) : nullptr;
  // Global variables are searched if the level does not exist, or if it is level 1 and has no such
  // variable. On any other existing level a missing name is answered with <?>.
  if (!found && (!isLevel || number == 1)) found = in.globals.Find(kind, plain);
  if (found)
    dump.One(*found);
  else
    dump.out.append(name).append("=<?>\t");
  return dump.out + "\n";
}

}  // namespace vlt
