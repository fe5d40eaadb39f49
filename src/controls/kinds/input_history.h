// Input history of a field, stored in a keyed file. In each record, the first field is the text, and the
// second one the day when it was last used, as yyyymmdd. All errors of the file are ignored, and locked
// records aren't waited for, because the user is typing.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/interpreter.h"
#include "platform/file.h"

namespace vlt {
class Channel;
}

namespace vlt::gui {

class InputHistory {
 public:
  void Set(Interpreter& in, std::string_view settings);
  std::string Settings() const;
  const std::string& shownColumn() const { return display_; }

  std::vector<std::string> Find(Interpreter& in, std::string_view typed) const;  // at most 10
  void Keep(Interpreter& in, std::string_view text) const;

 private:
  template <typename Work>
  void WithFile(Interpreter& in, bool changes, Work work) const;
  struct Place {  // position in a record
    int field, offset, length;
  };
  // Returns 0 if the file doesn't have the key of the settings.
  int KeyIn(const Channel& file) const;
  Place ShownPlace(Channel& file) const;
  std::string Shown(const Channel& file, const Place& place, std::string_view record) const;
  bool IsExpired(Interpreter& in, const Channel& file, std::string_view record) const;

  std::string file_;
  Links links_ = Links::kFollowed;  // whether links to the file are followed
  std::string prefix_, display_, returnValue_;
  bool purges_ = false, isReadOnly_ = true;
  int expired_ = 0;  // in days; 0: never
  int key_ = 0;
  // Part of the record that is displayed; -1: as in the key definition.
  int field_ = -1, offset_ = -1, length_ = -1;
};

}  // namespace vlt::gui
