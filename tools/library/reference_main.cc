// Generates docs/language.md and docs/reference from library/grammar.md and from the program
// itself, which knows the words that aren't implemented yet and contains tables for the reference.
//
//   make_reference SOURCE
//
// In grammar.md, a line {{name}} is replaced by one of these:
//
//   {{page reference/files}}   nothing: the heading above, and those below it, are on that page
//   {{words}} {{wishes}}       links to all words, and to what the "Look for:" lines name
//   {{properties fields}}      the properties of a group of controls, from library/properties.tsv
//   {{ciphers}}                the names of the ciphers
//   {{names kTable}}           the strings with which the entries of a table in the code begin
//   {{comment file.h begin}}   the indented lines of a header's comment, from the one that begins so
#include <filesystem>
#include <regex>
#include <sstream>

#include "core/grammar.h"
#include "core/step.h"
#include "files.h"
#include "host/session.h"
#include "platform/crypto.h"
#include "properties.h"
#include "reference.h"

using namespace vlt;
using namespace vlt::library;

namespace {

// Returns the token of a node in the grammar, or None if it isn't a token.
Token TokenOf(const Node& node, const std::vector<Word>& words) {
  if (node.kind != Node::Token) return Token::None;
  for (const Word& word : words)
    if (word.slot == node.value)
      return static_cast<Token>(word.second ? Two(word.first, word.second) : word.first);
  return Token::None;
}

bool IsFormBuilt(const HandlerTables& tables, const Form& form, const std::vector<Word>& words) {
  const std::vector<Node>& parts = form.body.parts;
  const Token word = TokenOf(parts[0], words);
  if (!form.isOperand)
    return IsBuilt(tables, word, parts.size() > 1 ? TokenOf(parts[1], words) : Token::None);
  if (!form.isFunction) return tables.Variable(word).handler != nullptr;
  const FunctionEntry& entry = tables.Function(word);
  return entry.handler || entry.prepare;
}

class Tables {
 public:
  explicit Tables(std::string source) : source_(std::move(source)) {}

  std::string Make(const std::string& wish) {
    std::istringstream words(wish);
    std::string kind, name;
    words >> kind >> name;
    std::string rest;
    std::getline(words >> std::ws, rest);
    std::string table =
        kind == "properties"
            ? PropertyReference(ReadProperties(ReadFile(source_ + "/library/properties.tsv")), name)
        : kind == "ciphers" ? InLines(CipherNames())
        : kind == "names"   ? InLines(Names(name))
        : kind == "comment" ? Comment(name, rest)
                            : "";
    if (table.empty()) Complain("grammar.md: nothing found for {{" + wish + "}}");
    return table;
  }

 private:
  static std::string InLines(std::string_view names) {
    std::string table, line = "   ";
    for (size_t end; !names.empty(); names.remove_prefix(std::min(end + 1, names.size()))) {
      end = std::min(names.find(','), names.size());
      if (line.size() + end > 96) table += line + "\n", line = "   ";
      line.append(" ").append(names.substr(0, end));
    }
    return table + line + "\n";
  }

  std::string Names(const std::string& table) {
    static const std::regex kName("\\{\"([^\"]+)\"");
    for (auto& file : std::filesystem::recursive_directory_iterator(source_ + "/src")) {
      if (file.path().extension() != ".cc") continue;
      const std::string text = ReadFile(file.path());
      const size_t begin = text.find(" " + table + "[] = {");
      if (begin == text.npos) continue;
      const std::string body = text.substr(begin, text.find("\n};", begin) - begin);
      std::string names;
      for (std::sregex_iterator i(body.begin(), body.end(), kName), end; i != end; ++i)
        names += (names.empty() ? "" : ",") + (*i)[1].str();
      return names;
    }
    return "";
  }

  std::string Comment(const std::string& name, const std::string& begin) {
    for (auto& file : std::filesystem::recursive_directory_iterator(source_ + "/src")) {
      if (file.path().filename() != name) continue;
      std::istringstream lines(ReadFile(file.path()));
      std::string table;
      for (std::string line; std::getline(lines, line);) {
        const bool isSetIn = line.starts_with("//  ");
        const size_t text = isSetIn ? line.find_first_not_of(' ', 2) : 0;
        if (table.empty() && !(isSetIn && line.substr(text).starts_with(begin))) continue;
        if (!isSetIn) break;
        if (table.empty()) margin_ = text;
        table += "    " + line.substr(std::min(margin_, text)) + "\n";
      }
      return table;
    }
    return "";
  }

  std::string source_;
  size_t margin_ = 0;
};

// Reads numbers and messages of the errors from library/messages.txt.
std::map<int, std::string> ReadErrorTexts(const std::string& source) {
  std::istringstream lines(ReadFile(source + "/library/messages.txt"));
  std::map<int, std::string> texts;
  // Some messages contain their number too.
  static const std::regex kError(R"((\d+) +(.*?)(?: \(\d+\))?)");
  std::smatch found;
  for (std::string line; std::getline(lines, line);)
    if (std::regex_match(line, found, kError) && std::stoi(found[1]) <= 127)
      texts[std::stoi(found[1])] = found[2];
  return texts;
}

// The page about errors is written by hand. Checks that it contains all errors, with their
// messages.
void CheckErrorPage(const std::string& page, const std::map<int, std::string>& errors) {
  std::string last;
  for (auto& [number, text] : errors) {
    const size_t heading = page.find("\n### Error " + std::to_string(number));
    if (text != last && (heading == page.npos ||
                         page.find("\n**" + text + "**\n", heading) != page.find("\n**", heading)))
      Complain("docs/errors.md: error " + std::to_string(number) +
               " has no entry with the text \"" + text + '"');
    last = text;
  }
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) Complain("make_reference SOURCE");
  const std::string source = arguments[1];
  const std::vector<Word> words = ReadWords(ReadFile(source + "/library/keywords.tsv"));
  const Grammar grammar = ReadGrammar(ReadFile(source + "/library/grammar.md"), words);
  Interpreter interpreter;
  RegisterModules(interpreter);
  Tables tables(source);
  const std::map<int, std::string> errors = ReadErrorTexts(source);
  const auto pages = Reference(
      grammar,
      {.isBuilt = [&](const Form& form) { return IsFormBuilt(interpreter.handlers, form, words); },
       .table = [&](const std::string& wish) { return tables.Make(wish); },
       .errorText = [&](int error) { return errors.at(error); }});
  CheckErrorPage(ReadFile(source + "/docs/errors.md"), errors);
  for (auto& [name, text] : pages) WriteFile(source + "/docs/" + name + ".md", text);
  return 0;
}
