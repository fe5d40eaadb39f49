// Settings files in INI format: sections in brackets, and under each of them lines "key=value".
//
//   ; a remark
//   [Config]
//   LogFile=/var/log/vlt.log
//
// Sections and keys ignore case. Blanks around a value don't count; quotes around it keep those
// inside. The file may be UTF-8, with or without a byte order mark, or Windows-1252. Writing a key
// changes only its own line.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/encoding.h"

namespace vlt {

class IniFile {
 public:
  IniFile() = default;                      // no file: every key has its default
  explicit IniFile(std::string_view name);  // a missing file counts as an empty one

  const std::string& Name() const { return name_; }
  std::optional<std::string> Find(std::string_view section, std::string_view key) const;
  std::string Text(std::string_view section, std::string_view key,
                   std::string_view otherwise = {}) const;
  // Returns the digits at the start of the value, with a sign, or 0 if it begins with none.
  int Number(std::string_view section, std::string_view key, int otherwise = 0) const;
  std::vector<std::string> Keys(std::string_view section) const;

  // Both functions write the file at once.
  void Set(std::string_view section, std::string_view key, std::string_view value);
  void Remove(std::string_view section, std::string_view key);

 private:
  // The line of a key, or where it would be added.
  struct Place {
    size_t line;
    bool hasSection;
    std::optional<std::string_view> value;
  };
  Place Locate(std::string_view section, std::string_view key) const;
  void Load(std::string_view file);
  void Change(std::string_view section, std::string_view key, const std::string* value);
  // Returns the new content of the file. A null value removes the key.
  std::string With(std::string_view section, std::string_view key, const std::string* value);

  std::string name_;
  std::vector<std::string> lines_;
  TextEncoding encoding_;
};

}  // namespace vlt
