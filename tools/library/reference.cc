#include "reference.h"

#include <algorithm>
#include <map>
#include <regex>
#include <set>
#include <sstream>

namespace vlt::library {
namespace {

// A form without the marks that only compiler and lister need.
std::string Shown(std::string text) {
  static const std::pair<std::regex, const char*> kMarks[] = {
      {std::regex(R"( \| \\\d+>)"), ">"},  // bytes without a text
      {std::regex(R"(\[[^\]]*\\\d+\])"), ""},
      {std::regex(R"( ?\\\d+ ?)"), ""},
      {std::regex(R"( ?[&!?@][a-z]+)"), ""},  // tests
      {std::regex(R"(~)"), ""},
      {std::regex(R"( ?\.\.\.$)"), " statement"},
      {std::regex(R"((\S)  +)"), "$1 "},
      {std::regex(R"(<([^<>|"]+)>)"), "$1"},
      {std::regex(R"( +([\]}>]))"), "$1"},
      {std::regex(R"(([{\[]) +)"), "$1"},
      {std::regex(R"( +(\n|$))"), "$1"},
  };
  for (auto& [mark, shown] : kMarks) text = std::regex_replace(text, mark, shown);
  return text;
}

// The place of a heading in the page, as the usual readers of such texts make it.
std::string Anchor(std::string_view heading, std::map<std::string, int>& known) {
  std::string anchor;
  for (char c : heading) {
    if (std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '-')
      anchor += static_cast<char>(std::tolower(c));
    else if (c == ' ')
      anchor += '-';
  }
  int before = known[anchor]++;
  return before ? anchor + '-' + std::to_string(before) : anchor;
}

// All words by their alphabet, under the part of the page that tells of them.
std::string Index(const Grammar& grammar) {
  std::map<std::string, int> anchors;
  std::vector<std::pair<std::string, std::vector<std::string>>> parts;
  Anchor("The language", anchors);
  for (size_t i = 1; i < grammar.entries.size(); ++i) {
    std::string_view heading = grammar.entries[i].heading;
    size_t depth = heading.find(' ');
    std::string word(heading.substr(depth + 1));
    std::string anchor = Anchor(word, anchors);
    if (depth == 1) parts.push_back({word, {}});
    if (depth == 3 && !anchor.empty())
      parts.back().second.push_back("[" + word + "](#" + anchor + ")");
  }
  std::string index;
  for (auto& [part, words] : parts) {
    if (words.size() < 2) continue;
    std::sort(words.begin(), words.end());
    index += "**" + part + ":**";
    for (const std::string& word : words) index += "\n" + word;
    index += "\n\n";
  }
  return index;
}

// Forms that are not built yet are marked, and told at once when they are all that a word has.
void WriteEntry(const Entry& entry, const std::set<std::string>& named, const Grammar& grammar,
                const ProgramFacts& program, std::ostream& out) {
  auto isMissing = [&](const Entry::Piece& piece) {
    return piece.form >= 0 && !program.isBuilt(grammar.forms[static_cast<size_t>(piece.form)]);
  };
  auto isForm = [](const Entry::Piece& piece) { return piece.form >= 0; };
  const auto missing = std::count_if(entry.pieces.begin(), entry.pieces.end(), isMissing);
  const bool all =
      missing > 0 && missing == std::count_if(entry.pieces.begin(), entry.pieces.end(), isForm);
  out << "#" << entry.heading << "\n";
  if (all) out << "*Not there yet: error 99.* ";
  for (const Entry::Piece& piece : entry.pieces) {
    if (piece.text.starts_with("{{"))
      out << program.table(piece.text.substr(2, piece.text.size() - 4));
    else if (!piece.isForm)
      out << piece.text << "\n";
    else if (piece.rule.empty() || named.count(piece.rule))
      out << Shown(piece.text) << (!all && isMissing(piece) ? "  ! not there yet" : "") << "\n";
  }
}

}  // namespace

std::string Reference(const Grammar& grammar, const ProgramFacts& program) {
  // Rules that only the marks name are of no use to a reader.
  std::set<std::string> named;
  for (const Entry& entry : grammar.entries) {
    for (const Entry::Piece& piece : entry.pieces) {
      if (!piece.isForm) continue;
      std::string text = Shown(piece.text.substr(4 + piece.rule.size()));
      static const std::regex kWord("[a-z]+");
      for (std::sregex_iterator i(text.begin(), text.end(), kWord), end; i != end; ++i)
        named.insert(i->str());
    }
  }

  std::ostringstream out;
  out << "<!-- Made by the build from library/grammar.md: change it there. -->\n\n"
      << "# The language\n\n"
      << "Every statement, function and system variable, with its forms. Words in capitals and "
         "signs stand for themselves, words in small letters are told on this page. `[a]` may be "
         "left out, `{a}` may stand any number of times or not at all, `<a | b>` is one of "
         "several. "
         "Behind `->` stands what a function gives; each takes `,ERR=target` before its last "
         "parenthesis.\n\n"
      << Index(grammar);
  for (size_t i = 1; i < grammar.entries.size(); ++i)
    WriteEntry(grammar.entries[i], named, grammar, program, out);
  return out.str();
}

}  // namespace vlt::library
