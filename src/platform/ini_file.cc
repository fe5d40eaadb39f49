#include "platform/ini_file.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "base/text.h"
#include "platform/folder.h"
#include "platform/path.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

std::string_view Trim(std::string_view text) {
  auto blank = [](char c) { return c == ' ' || c == '\t' || c == '\r'; };
  while (!text.empty() && blank(text.front())) text.remove_prefix(1);
  while (!text.empty() && blank(text.back())) text.remove_suffix(1);
  return text;
}

std::string_view WithoutQuotes(std::string_view value) {
  bool quoted = value.size() >= 2 && value.front() == value.back() &&
                (value.front() == '"' || value.front() == '\'');
  return quoted ? value.substr(1, value.size() - 2) : value;
}

bool IsRemark(std::string_view line) {
  return line.empty() || line[0] == ';';
}

// Returns the name between the brackets if the line begins a section.
std::optional<std::string_view> SectionOf(std::string_view line) {
  if (line.empty() || line[0] != '[') return std::nullopt;
  return Trim(line.substr(1, line.find(']') - 1));
}

struct Entry {
  std::string_view key;
  std::string_view value;
};

std::optional<Entry> EntryOf(std::string_view line) {
  size_t equals = line.find('=');
  if (IsRemark(line) || line[0] == '[' || equals == line.npos) return std::nullopt;
  return Entry{Trim(line.substr(0, equals)), Trim(line.substr(equals + 1))};
}

}  // namespace

IniFile::IniFile(std::string_view name) : name_(name) {
  if (FindFile(name_)) Load(ReadWholeFile(name_));
}

void IniFile::Load(std::string_view file) {
  lines_.clear();
  DecodedText text = DecodeExactly(file);
  encoding_ = text.encoding;
  // A character without a byte affects only its own part of a name. Everything else is converted as usual.
  if (!encoding_.utf8 && IsUtf8(text.bytes)) {
    encoding_.utf8 = true;
    text.bytes = NameFromNative(text.bytes);
  }
  for (size_t begin = 0; begin < text.bytes.size();) {
    size_t end = std::min(text.bytes.find('\n', begin), text.bytes.size());
    lines_.push_back(text.bytes.substr(begin, end - begin));
    begin = end + 1;
  }
}

IniFile::Place IniFile::Locate(std::string_view section, std::string_view key) const {
  Place place = {lines_.size(), false, std::nullopt};
  bool inside = false;
  for (size_t i = 0; i < lines_.size(); ++i) {
    std::string_view line = Trim(lines_[i]);
    if (auto name = SectionOf(line)) {
      if (place.hasSection) break;
      inside = EqualIgnoringCase(*name, section);
      if (inside) place = {i + 1, true, std::nullopt};
    } else if (auto entry = EntryOf(line); inside && entry) {
      if (EqualIgnoringCase(entry->key, key)) return {i, true, WithoutQuotes(entry->value)};
      place.line = i + 1;
    }
  }
  return place;
}

std::optional<std::string> IniFile::Find(std::string_view section, std::string_view key) const {
  Place place = Locate(section, key);
  if (!place.value) return std::nullopt;
  return std::string(*place.value);
}

std::string IniFile::Text(std::string_view section, std::string_view key,
                          std::string_view otherwise) const {
  return Find(section, key).value_or(std::string(otherwise));
}

int IniFile::Number(std::string_view section, std::string_view key, int otherwise) const {
  std::optional<std::string> value = Find(section, key);
  if (!value) return otherwise;
  return static_cast<int>(std::clamp<long long>(std::atoll(value->c_str()), INT_MIN, INT_MAX));
}

std::vector<std::string> IniFile::Keys(std::string_view section) const {
  std::vector<std::string> keys;
  bool inside = false;
  for (std::string_view line : lines_) {
    line = Trim(line);
    if (auto name = SectionOf(line)) inside = EqualIgnoringCase(*name, section);
    if (auto entry = EntryOf(line); inside && entry) keys.emplace_back(entry->key);
  }
  return keys;
}

void IniFile::Set(std::string_view section, std::string_view key, std::string_view value) {
  std::string text(value);
  if (Trim(value) != value || WithoutQuotes(value) != value) text = '"' + text + '"';
  Change(section, key, &text);
}

void IniFile::Remove(std::string_view section, std::string_view key) {
  if (IniFile(name_).Find(section, key)) Change(section, key, nullptr);
}

// Reads the file again, since another process may have changed other keys.
void IniFile::Change(std::string_view section, std::string_view key, const std::string* value) {
  ChangeWholeFile(name_, [&](std::string_view before) {
    Load(before);
    return With(section, key, value);
  });
}

std::string IniFile::With(std::string_view section, std::string_view key,
                          const std::string* value) {
  Place place = Locate(section, key);
  std::string_view lineEnd = !lines_.empty() && lines_[0].ends_with('\r') ? "\r" : "";
  auto at = lines_.begin() + place.line;
  if (place.value) at = lines_.erase(at);
  if (value) at = lines_.insert(at, std::string(key).append("=").append(*value).append(lineEnd));
  if (value && !place.hasSection)
    lines_.insert(at, std::string("[").append(section).append("]").append(lineEnd));

  std::string text;
  for (const std::string& line : lines_) text.append(line).append("\n");
  if (!encoding_.utf8) return EncodeText(text, encoding_);
  return EncodeText(NameToNative(text), {.utf8 = false, .mark = encoding_.mark});
}

}  // namespace vlt
