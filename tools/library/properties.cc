#include "properties.h"

#include <algorithm>
#include <bit>
#include <set>
#include <sstream>

#include "words.h"

namespace vlt::library {
namespace {

struct Control {
  const char *letters, *statement, *group;
};
// In the order of the class bits.
constexpr Control kControls[] = {{"B", "BUTTON", "buttons"},
                                 {"C", "CHECK_BOX", "buttons"},
                                 {"R", "RADIO_BUTTON", "buttons"},
                                 {"M", "MULTI_LINE", "fields"},
                                 {"L", "LIST_BOX", "lists"},
                                 {"D", "DROP_BOX", "lists"},
                                 {"VL", "VARLIST_BOX", "lists"},
                                 {"VD", "VARDROP_BOX", "lists"},
                                 {"LV", "list view", "lists"},
                                 {"TV", "tree view", "lists"},
                                 {"G", "GRID", "grids"},
                                 {"Ch", "CHART", "charts"},
                                 {"VS", "V_SCROLLBAR", "scrollbars"},
                                 {"HS", "H_SCROLLBAR", "scrollbars"}};

unsigned ClassBits(const PropertyLine& line) {
  unsigned bits = 0;
  std::istringstream letters(line.controls);
  for (std::string word; letters >> word;) {
    unsigned bit = 1, found = 0;
    for (const Control& control : kControls) {
      if (word == control.letters) found = bit;
      bit <<= 1;
    }
    if (!found) Complain("properties.tsv: " + line.name + ": no control " + word);
    bits |= found;
  }
  return bits;
}

std::string Identifier(std::string name) {
  if (name[0] == '_') name.erase(0, 1);
  if (name[0] >= 'a') name[0] = static_cast<char>(name[0] - 'a' + 'A');
  return "k" + name;
}

}  // namespace

std::vector<PropertyLine> ReadProperties(std::string_view tsv) {
  std::istringstream lines{std::string(tsv)};
  std::vector<PropertyLine> read;
  std::string text;
  std::getline(lines, text);  // skips the headings
  while (std::getline(lines, text)) {
    PropertyLine& line = read.emplace_back();
    std::istringstream fields(text);
    for (std::string* field :
         {&line.name, &line.american, &line.kind, &line.controls, &line.access, &line.meaning})
      if (!std::getline(fields, *field, '\t')) Complain("properties.tsv: " + text);
  }
  return read;
}

std::string PropertyTable(const std::vector<PropertyLine>& lines) {
  std::ostringstream out;
  out << "// Made from library/properties.tsv.\n#pragma once\n\n#include <cstdint>\n\n"
         "namespace vlt::gui {\n\nenum class Property {\n";
  // Some properties have two lines, with different kinds of values for different controls.
  std::set<std::string> written;
  for (const PropertyLine& line : lines)
    if (written.insert(line.name).second) out << "  " << Identifier(line.name) << ",\n";
  out << "};\n\nstruct PropertyRow {\n  Property property;\n  const char *name, *american;\n"
         "  bool isText;\n  bool isReadOnly;  // to be refused\n  bool isKept;      // whatever is "
         "written\n"
         "  uint32_t classes;\n};\n\n"
         "inline constexpr PropertyRow kProperties[] = {\n";
  for (const PropertyLine& line : lines) {
    out << "    {Property::" << Identifier(line.name) << ", \"" << line.name << "\", \""
        << line.american << "\", " << (line.kind == "text") << ", " << (line.access == "read")
        << ", " << (line.access == "kept") << ", " << ClassBits(line) << "},\n";
  }
  out << "};\n\n}  // namespace vlt::gui\n";
  return out.str();
}

std::string PropertyReference(const std::vector<PropertyLine>& lines, std::string_view group) {
  // Properties that at least so many kinds have are in one common table.
  constexpr int kManyKinds = 7;
  const bool isForAll = group == "all";
  unsigned kinds = 0;
  for (size_t i = 0; i < std::size(kControls); ++i)
    if (isForAll || group == kControls[i].group) kinds |= 1u << i;
  if (kinds == 0) return "";
  struct Row {
    std::string text, only;
  };
  std::vector<Row> rows;
  for (const PropertyLine& line : lines) {
    const unsigned bits = ClassBits(line);
    if (!(bits & kinds) || (std::popcount(bits) >= kManyKinds) != isForAll) continue;
    // Names the controls that have the property or those that lack it, whichever are fewer.
    const unsigned have = kinds & bits, lack = kinds & ~bits;
    const bool nearlyAll = std::popcount(lack) < std::popcount(have);
    std::string only;
    for (size_t i = 0; i < std::size(kControls); ++i)
      if ((nearlyAll ? lack : have) & 1u << i)
        only.append(only.empty() ? "" : ", ").append(kControls[i].statement);
    if (nearlyAll && lack) only.insert(0, "all but ");
    rows.push_back({"| `" + line.name + (line.kind == "text" ? "$" : "") + "` | " + line.meaning +
                        (line.access.empty() ? "" : " (read-only)") + " |",
                    only});
  }
  const bool differ = std::ranges::any_of(rows, [](const Row& row) { return !row.only.empty(); });
  std::ostringstream out;
  out << "| property | meaning |" << (differ ? " controls |" : "") << "\n|---|---|"
      << (differ ? "---|" : "") << "\n";
  for (const Row& row : rows) out << row.text << (differ ? " " + row.only + " |" : "") << "\n";
  return out.str();
}

}  // namespace vlt::library
