// Generates the interpreter's language tables from the texts in library/.
//
//   make_library SOURCE GENERATED LIBRARY
//
// SOURCE is the root of the project, GENERATED receives the table that is compiled into the
// program, LIBRARY the files that the program reads at run time.
#include "files.h"
#include "grammar_code.h"
#include "grammar_text.h"
#include "messages.h"
#include "properties.h"
#include "words.h"

using namespace vlt::library;

int main(int count, char** arguments) {
  if (count != 4) Complain("make_library SOURCE GENERATED LIBRARY");
  std::string source = arguments[1], generated = arguments[2], library = arguments[3];
  std::vector<Word> words = ReadWords(ReadFile(source + "/library/keywords.tsv"));
  Grammar grammar = ReadGrammar(ReadFile(source + "/library/grammar.md"), words);
  WriteFile(generated + "/grammar_table.cc", GrammarTables(grammar));
  WriteFile(generated + "/property_table.h",
            PropertyTable(ReadProperties(ReadFile(source + "/library/properties.tsv"))));
  WriteFile(library + "/_lextbl.en", LexicalTable(words));
  WriteFile(library + "/_mlfile.en", MessageFile(ReadFile(source + "/library/messages.txt")));
  return 0;
}
