// GLOBAL: strings that all programs share under names of their own.
//
// They are listed from the newest to the oldest; setting one makes it the newest. Names that begin
// with "!" stay when others are cleared.
#pragma once

#include <list>
#include <string>
#include <string_view>
#include <unordered_map>

namespace vlt {

class GlobalStrings {
 public:
  const std::string* Find(std::string_view name) const;
  void Set(std::string_view name, std::string_view value);
  void Remove(std::string_view name);  // Error::Name when there is none

  // Both go from the newest down to the one with this name, or through all. Error::Name when there
  // is none.
  void Clear();
  void ClearTo(std::string_view name);
  std::string List() const;  // each name with a zero byte behind; Error::Length when it grows long
  std::string ListTo(std::string_view name) const;
  int64_t Size() const;  // in bytes

 private:
  struct Entry {
    std::string name, value;
  };
  using Entries = std::list<Entry>;

  Entries::iterator At(std::string_view name) const;
  void ClearUpTo(Entries::iterator end);
  std::string ListUpTo(Entries::const_iterator end) const;

  Entries entries_;
  std::unordered_map<std::string_view, Entries::iterator> places_;  // by the names in the entries
};

}  // namespace vlt
