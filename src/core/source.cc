/*
 * Connects the compiler and the lister with the interpreter, whose parameters and lexicon become
 * their settings. Each compilation leaves its stop position in the interpreter's compileStop, so
 * code that compiles only to test a text has to put the old value back. The fault of a stored line
 * is found by turning the line into source again and compiling it once more.
 */
#include "core/source.h"

#include "core/interpreter.h"
#include "core/lexicon.h"
#include "core/parameter_names.h"
#include "core/syntax_advice.h"

namespace vlt {

CompileResult CompileSource(Interpreter& in, std::string_view source) {
  return CompileSource(in, source, *in.level->program);
}

// `program` only supplies the text of existing lines. The parameters and the lexicon are those of
// the interpreter.
CompileResult CompileSource(Interpreter& in, std::string_view source, const Program& program) {
  CompileSettings settings;
  settings.shortNames = in.parameters[param::kShortNames];
  settings.keepCase = in.parameters[param::kKeepNameCase];
  settings.noLineNumbers = in.parameters[param::kLabelsOnly];
  settings.separator = static_cast<char>(in.parameters[param::kFieldSeparator]);
  settings.lineText = [&](int number) {
    const Line* line = program.FindExactly(number);
    return line ? ListText(in, line->code) : std::string();
  };
  CompileResult result = CompileLine(in.lexicon.get(), settings, source);
  in.compileStop = result.stop;
  return result;
}

std::string CompileErrorText(Interpreter& in, std::string_view source,
                             const CompileResult& compiled) {
  // With a source of 30 characters and a stop at 12, characters 12 to 21 are shown and dots
  // follow, because 22 < 30. With a stop at 20, the rest fits exactly and gets no dots.
  constexpr size_t kShown = 10;
  std::string text = ErrorText(in, static_cast<int>(*compiled.error));
  if (compiled.stop < source.size()) {
    text.append(" ...").append(source.substr(compiled.stop, kShown));
    if (compiled.stop + kShown < source.size()) text += "...";
  }
  return text;
}

std::string CompileAdvice(Interpreter& in, std::string_view source, const CompileResult& compiled) {
  if (*compiled.error != Error::Syntax && *compiled.error != Error::Position) return {};
  const size_t stop = in.compileStop;  // must remain the position in the line itself
  // Each proposal is compiled on trial, for the running program, and this overwrites compileStop.
  std::string advice = SyntaxAdvice(source, compiled, *in.lexicon, [&in](std::string_view text) {
    return !CompileSource(in, text).error;
  });
  in.compileStop = stop;
  return advice;
}

CompileFault FaultOf(Interpreter& in, const Line& line) {
  // A line that didn't compile consists of its number, a 0, its text and a 255.
  if (line.code.size() < 5 || line.code[2] != 0 || line.program->isProtected) return {};
  std::string source = std::to_string(line.Number()) + ' ';
  // Of a line with 10 bytes, these are the 6 from offset 3 to 8.
  source.append(line.code, 3, line.code.size() - 4);
  const CompileResult compiled = CompileSource(in, source, *line.program);
  // If the text compiles with the present settings, there is nothing to report.
  if (!compiled.error) return {};
  return {CompileErrorText(in, source, compiled), CompileAdvice(in, source, compiled)};
}

ListSettings ListingSettings(const Interpreter& in) {
  ListSettings settings;
  settings.hideLet = in.parameters[param::kHideLet];
  settings.smallWords = in.parameters[param::kSmallWords];
  settings.smallNames = in.parameters[param::kSmallNames];
  settings.width = in.parameters[param::kListWidth];
  return settings;
}

std::string ListText(Interpreter& in, std::string_view code, bool indent) {
  if (!in.lexicon) RaiseError(in, Error::NoLexicon);
  ListSettings settings = ListingSettings(in);
  settings.indent = indent;
  return ListLine(*in.lexicon, settings, code);
}

std::string ShownLine(Interpreter& in, const Line& line) {
  return line.program->isProtected ? "" : ListText(in, line.code);
}

}  // namespace vlt
