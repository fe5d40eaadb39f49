// Makes what the interpreter reads of the language from the texts in library/.
//
//   make_library SOURCE GENERATED LIBRARY
//
// SOURCE is the root of the project, GENERATED takes the table that is compiled into the program,
// LIBRARY the files that it reads at run time. docs/language.md is written into SOURCE.
#include <fstream>
#include <iterator>
#include <sstream>

#include "grammar_code.h"
#include "grammar_text.h"
#include "messages.h"
#include "reference.h"
#include "words.h"

using namespace vlt::library;

namespace {

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) Complain("cannot read " + path);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Leaves a file alone that is as it should be, so that nothing is built anew for it.
void WriteFile(const std::string& path, const std::string& contents) {
  std::ifstream present(path, std::ios::binary);
  if (present && std::string(std::istreambuf_iterator<char>(present), {}) == contents) return;
  std::ofstream file(path, std::ios::binary);
  file << contents;
  if (!file.flush()) Complain("cannot write " + path);
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 4) Complain("make_library SOURCE GENERATED LIBRARY");
  std::string source = arguments[1], generated = arguments[2], library = arguments[3];
  std::vector<Word> words = ReadWords(ReadFile(source + "/library/keywords.tsv"));
  Grammar grammar = ReadGrammar(ReadFile(source + "/library/grammar.md"), words);
  WriteFile(generated + "/grammar_table.cc", GrammarTables(grammar));
  WriteFile(library + "/_lextbl.en", LexicalTable(words));
  WriteFile(library + "/_mlfile.en", MessageFile(ReadFile(source + "/library/messages.txt")));
  WriteFile(source + "/docs/language.md", Reference(grammar));
  return 0;
}
