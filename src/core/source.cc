#include "core/source.h"

#include "core/interpreter.h"
#include "core/lexicon.h"

namespace vlt {

CompileResult CompileSource(Interpreter& in, std::string_view source) {
  return CompileSource(in, source, *in.level->program);
}

CompileResult CompileSource(Interpreter& in, std::string_view source, const Program& program) {
  CompileSettings settings;
  settings.shortNames = in.parameters["SF"];
  settings.keepCase = in.parameters["MC"];
  settings.noLineNumbers = in.parameters["NN"];
  settings.lineText = [&](int number) {
    const Line* line = program.FindExactly(number);
    return line ? ListText(in, line->code) : std::string();
  };
  CompileResult result = CompileLine(in.lexicon.get(), settings, source);
  in.compileStop = result.stop;
  return result;
}

ListSettings ListingSettings(const Interpreter& in) {
  ListSettings settings;
  settings.hideLet = in.parameters["NL"];
  settings.smallWords = in.parameters["LD"];
  settings.smallNames = in.parameters["LC"];
  settings.width = in.parameters["BL"];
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
