// GLOBAL: named strings that all programs share.
//
// They are listed from the newest to the oldest; setting a string makes it the newest. Clearing
// keeps those whose names begin with "!".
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
  void Remove(std::string_view name);  // Throws Error::Name if there is none.

  // ClearTo and ListTo work from the newest string down to the one with this name, inclusive, and
  // throw Error::Name if there is none.
  void Clear();
  void ClearTo(std::string_view name);
  // Names, each followed by a zero byte; throws Error::Length if the list gets too long.
  std::string List() const;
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
  // Keys point into the names of the entries.
  std::unordered_map<std::string_view, Entries::iterator> places_;
};

}  // namespace vlt
