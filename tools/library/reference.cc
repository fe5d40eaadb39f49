#include "reference.h"

#include <algorithm>
#include <map>
#include <optional>
#include <regex>
#include <set>
#include <vector>

#include "base/text.h"

namespace vlt::library {
namespace {

// Returns a form without the marks that only the compiler and the lister need.
std::string Shown(std::string text) {
  static const std::pair<std::regex, const char*> kMarks[] = {
      {std::regex(R"( \| \\\d+>)"), ">"},  // bytes that have no text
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

// Returns the anchor of a heading in its page, as common Markdown viewers generate it.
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

std::string Joined(const std::vector<std::string>& texts) {
  std::string all;
  for (const std::string& text : texts) all += (all.empty() ? "" : ", ") + text;
  return all;
}

// Returns the rest of a line that begins with `begin`.
std::optional<std::string> Behind(std::string_view begin, const std::string& line) {
  if (!line.starts_with(begin)) return std::nullopt;
  return line.substr(begin.size());
}

std::vector<std::string> ItemsOf(const std::string& list) {
  static const std::regex kItem("[^, ][^,]*");
  std::vector<std::string> items;
  for (std::sregex_iterator i(list.begin(), list.end(), kItem), end; i != end; ++i)
    items.push_back(i->str());
  return items;
}

// All pages, and the location of each entry.
class Book {
 public:
  Book(const Grammar& grammar, const ProgramFacts& program);
  std::map<std::string, std::string> Write();

 private:
  struct Place {
    const Entry* entry = nullptr;
    int depth = 0;
    std::string word;  // the text of the heading
    std::string page, anchor;
  };

  void FindPlaces();
  void FindNamedRules();
  void WriteEntry(const Place& place, std::string& out) const;
  std::string Line(const Place& place, const std::string& text) const;
  std::string Table(const Place& place, const std::string& name) const;
  std::string Words(const std::string& page) const;
  std::string Wishes(const std::string& page) const;
  std::string LinkTo(const std::string& word, const std::string& page) const;
  std::string Link(const Place& place, const std::string& page) const;

  const Grammar& grammar_;
  const ProgramFacts& program_;
  std::vector<Place> places_;
  std::set<std::string> named_;  // rules that the pages mention
};

Book::Book(const Grammar& grammar, const ProgramFacts& program)
    : grammar_(grammar), program_(program) {
  FindPlaces();
  FindNamedRules();
}

// A heading belongs to the page that it names, or else to the page of the heading above it.
void Book::FindPlaces() {
  std::map<std::string, std::map<std::string, int>> anchors;
  std::string pages[4];
  for (size_t i = 1; i < grammar_.entries.size(); ++i) {
    Place place{.entry = &grammar_.entries[i]};
    place.depth = static_cast<int>(place.entry->heading.find(' '));
    place.word = place.entry->heading.substr(static_cast<size_t>(place.depth) + 1);
    std::string page = pages[place.depth - 1];
    for (const Entry::Piece& piece : place.entry->pieces)
      if (auto name = Behind("{{page ", piece.text)) page = name->substr(0, name->size() - 2);
    if (page.empty()) Complain("grammar.md: no page for " + place.word);
    std::fill(pages + place.depth, std::end(pages), page);
    place.page = page;
    place.anchor = Anchor(place.word, anchors[page]);
    places_.push_back(std::move(place));
  }
}

// Leaves out rules that are only mentioned in marks, because readers never see them.
void Book::FindNamedRules() {
  static const std::regex kWord("[a-z]+");
  for (const Entry& entry : grammar_.entries) {
    for (const Entry::Piece& piece : entry.pieces) {
      if (!piece.isForm) continue;
      const std::string text = Shown(piece.text.substr(4 + piece.rule.size()));
      for (std::sregex_iterator i(text.begin(), text.end(), kWord), end; i != end; ++i)
        named_.insert(i->str());
    }
  }
}

// Returns the relative link from one page to another. Both are named relative to the folder docs.
std::string Way(const std::string& from, const std::string& to) {
  if (from == to) return "";
  const size_t folder = from.rfind('/') + 1;
  if (folder > 0 && to.starts_with(from.substr(0, folder))) return to.substr(folder) + ".md";
  return (folder > 0 ? "../" : "") + to + ".md";
}

std::string Book::Link(const Place& place, const std::string& page) const {
  return "[" + place.word + "](" + Way(page, place.page) +
         (place.anchor.empty() ? "" : "#" + place.anchor) + ")";
}

std::string Book::LinkTo(const std::string& word, const std::string& page) const {
  for (const Place& place : places_)
    if (place.word == word) return Link(place, page);
  Complain("grammar.md: nothing is called " + word);
}

// Returns all words in alphabetical order, grouped by the part of the grammar that describes them.
std::string Book::Words(const std::string& page) const {
  std::vector<std::pair<std::string, std::map<std::string, std::string>>> parts;
  for (const Place& place : places_) {
    if (place.depth == 1) parts.push_back({place.word, {}});
    if (place.depth == 3) parts.back().second[place.word] = Link(place, page);
  }
  std::string index;
  for (auto& [part, words] : parts) {
    if (words.size() < 2) continue;
    index += "**" + part + ":**";
    for (auto& [word, link] : words) index += "\n" + link;
    index += "\n\n";
  }
  return index;
}

// Returns the index of search terms, with the entries that help.
std::string Book::Wishes(const std::string& page) const {
  std::map<std::string, std::vector<std::string>, LessIgnoringCase> wishes;
  for (const Place& place : places_)
    for (const Entry::Piece& piece : place.entry->pieces)
      if (auto list = Behind("Look for: ", piece.text))
        for (const std::string& wish : ItemsOf(*list)) wishes[wish].push_back(Link(place, page));
  std::string table = "| | |\n|---|---|\n";
  for (auto& [wish, links] : wishes) table += "| " + wish + " | " + Joined(links) + " |\n";
  return table;
}

std::string Book::Table(const Place& place, const std::string& name) const {
  if (name == "words") return Words(place.page);
  if (name == "wishes") return Wishes(place.page);
  return name.starts_with("page ") ? "" : program_.table(name);
}

// Converts a line of text: words under "See also" and numbers under "Errors" become links, and
// "(#word)" links to that heading, whichever page it is on.
std::string Book::Line(const Place& place, const std::string& text) const {
  std::vector<std::string> links;
  if (auto list = Behind("See also: ", text)) {
    for (const std::string& word : ItemsOf(*list)) links.push_back(LinkTo(word, place.page));
    return "See also: " + Joined(links) + "\n";
  }
  if (auto list = Behind("Errors: ", text)) {
    for (const std::string& number : ItemsOf(*list))
      links.push_back("[" + number + " " + program_.errorText(std::stoi(number)) + "](" +
                      Way(place.page, "errors") + "#error-" + number + ")");
    return "Errors: " + Joined(links) + "\n";
  }
  static const std::regex kLink(R"(\]\(#([^)]+)\))");
  std::string line;
  auto rest = text.begin();
  for (std::sregex_iterator i(text.begin(), text.end(), kLink), end; i != end; ++i) {
    const std::string anchor = (*i)[1];
    const auto found = std::find_if(places_.begin(), places_.end(),
                                    [&](const Place& p) { return p.anchor == anchor; });
    if (found == places_.end()) Complain("grammar.md: nothing stands at #" + anchor);
    line.append(rest, (*i)[0].first)
        .append("](" + Way(place.page, found->page) + "#" + anchor + ")");
    rest = (*i)[0].second;
  }
  return line.append(rest, text.end()) + "\n";
}

// Marks forms that aren't implemented yet. If a word has no other forms, this is said at the
// beginning.
void Book::WriteEntry(const Place& place, std::string& out) const {
  auto isMissing = [&](const Entry::Piece& piece) {
    return piece.form >= 0 && !program_.isBuilt(grammar_.forms[static_cast<size_t>(piece.form)]);
  };
  auto isForm = [](const Entry::Piece& piece) { return piece.form >= 0; };
  const std::vector<Entry::Piece>& pieces = place.entry->pieces;
  const auto missing = std::count_if(pieces.begin(), pieces.end(), isMissing);
  const bool all = missing > 0 && missing == std::count_if(pieces.begin(), pieces.end(), isForm);
  // The first heading is the title of the page.
  const int depth = out.empty() ? 1 : std::max(place.depth, 2);
  if (out.empty()) out = "<!-- Made by the build from library/grammar.md: change it there. -->\n\n";
  out.append(static_cast<size_t>(depth), '#').append(" ").append(place.word).append("\n");
  if (all) out += "*Not there yet: error 99.* ";
  for (const Entry::Piece& piece : pieces) {
    if (piece.text.starts_with("{{"))
      out += Table(place, piece.text.substr(2, piece.text.size() - 4));
    else if (piece.isForm && (piece.rule.empty() || named_.count(piece.rule)))
      out += Shown(piece.text) + (!all && isMissing(piece) ? "  ! not there yet" : "") + "\n";
    else if (!piece.isForm && !piece.text.starts_with("Look for: ") &&
             !(piece.text.empty() && out.ends_with("\n\n")))
      out += Line(place, piece.text);
  }
}

std::map<std::string, std::string> Book::Write() {
  std::map<std::string, std::string> pages;
  for (const Place& place : places_) WriteEntry(place, pages[place.page]);
  return pages;
}

}  // namespace

std::map<std::string, std::string> Reference(const Grammar& grammar, const ProgramFacts& program) {
  return Book(grammar, program).Write();
}

}  // namespace vlt::library
