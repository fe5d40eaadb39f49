// Settings as people keep them: sections in brackets, under each of them lines "key=value".
//
//   ; a remark
//   [Config]
//   LogFile=/var/log/vlt.log
//
// Sections and keys have no case. Blanks around a value don't count, and quotes around it keep
// those inside. The file may be UTF-8, with or without its mark, or Windows-1252. Writing a key
// changes its line alone.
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
  explicit IniFile(std::string_view name);  // a file that doesn't exist is an empty one

  const std::string& Name() const { return name_; }
  std::optional<std::string> Find(std::string_view section, std::string_view key) const;
  std::string Text(std::string_view section, std::string_view key,
                   std::string_view otherwise = {}) const;
  // The digits at the front of the value, with a sign; 0 when it begins with none.
  int Number(std::string_view section, std::string_view key, int otherwise = 0) const;
  std::vector<std::string> Keys(std::string_view section) const;

  // Both write the file at once.
  void Set(std::string_view section, std::string_view key, std::string_view value);
  void Remove(std::string_view section, std::string_view key);

 private:
  // Where the line of a key is, or would be added.
  struct Place {
    size_t line;
    bool hasSection;
    std::optional<std::string_view> value;
  };
  Place Locate(std::string_view section, std::string_view key) const;
  void Load(std::string_view file);
  void Change(std::string_view section, std::string_view key, const std::string* value);
  // What the file holds then; null takes the key away.
  std::string With(std::string_view section, std::string_view key, const std::string* value);

  std::string name_;
  std::vector<std::string> lines_;
  TextEncoding encoding_;
};

}  // namespace vlt
