#include "messages.h"

#include <array>
#include <cstdint>
#include <map>
#include <sstream>
#include <vector>

#include "base/encoding.h"
#include "words.h"

namespace vlt::library {
namespace {

constexpr size_t kRecord = 80;
constexpr int kRecords = 152;

using Table = std::array<uint8_t, 256>;

Table Plain(int firstFrom, int firstTo) {
  Table table;
  for (int i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>(i);
  if (firstFrom != firstTo)
    for (int i = 0; i < 26; ++i) table[firstFrom + i] = static_cast<uint8_t>(firstTo + i);
  return table;
}

void Map(Table& table, const std::string& from, const std::string& to) {
  if (from.size() != to.size()) Complain("messages.txt: rows of letters differ in length");
  for (size_t i = 0; i < from.size(); ++i)
    table[static_cast<uint8_t>(from[i])] = static_cast<uint8_t>(to[i]);
}

class File {
 public:
  void Set(int record, const std::string& text) {
    if (record < 0 || record >= kRecords || text.size() > kRecord)
      Complain("messages.txt: " + text);
    bytes_.replace(record * kRecord, text.size(), text);
  }
  void SetTable(int record, const Table& table) {
    for (int i = 0; i < 4; ++i)
      Set(record + i, {table.begin() + i * 64, table.begin() + i * 64 + 64});
  }
  // Distributes the names to seven records. No name is split.
  void SetNames(const std::vector<std::string>& names) {
    if (names.size() != 46) Complain("messages.txt: not 46 names of dates and times");
    for (size_t record = 0, name = 0; record < 7; ++record) {
      std::string text;
      for (size_t end = (record + 1) * names.size() / 7; name < end; ++name)
        text += (text.empty() ? "" : ",") + names[name];
      Set(static_cast<int>(129 + record), text);
    }
  }
  std::string Bytes() const { return bytes_; }

 private:
  std::string bytes_ = std::string(kRecords * kRecord, '\0');
};

}  // namespace

std::string MessageFile(std::string_view text) {
  File file;
  std::vector<std::string> names;
  std::map<std::string, std::string> letters = {
      {"small", ""}, {"capital", ""}, {"marked", ""}, {"plain", ""}};
  std::istringstream lines{FromUtf8(text)};
  for (std::string line; std::getline(lines, line);) {
    if (line.empty() || line[0] == '#') continue;
    size_t end = line.find(' ');
    std::string word = line.substr(0, end);
    std::string rest = line.substr(line.find_first_not_of(' ', end));
    if (auto row = letters.find(word); row != letters.end()) {
      row->second = rest;
    } else if (word == "months" || word == "weekdays" || word == "halves") {
      std::istringstream words(rest);
      for (std::string name; words >> name;) names.push_back(name);
    } else {
      file.Set(std::atoi(word.c_str()), rest);
    }
  }
  file.SetNames(names);
  Table upper = Plain('a', 'A'), lower = Plain('A', 'a'), fold = Plain(0, 0);
  Map(upper, letters["small"], letters["capital"]);
  Map(lower, letters["capital"], letters["small"]);
  Map(fold, letters["marked"], letters["plain"]);
  file.SetTable(140, upper);
  file.SetTable(144, lower);
  file.SetTable(148, fold);
  return file.Bytes();
}

}  // namespace vlt::library
