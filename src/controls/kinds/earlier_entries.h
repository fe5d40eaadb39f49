// What people have typed before, in a keyed file: the first field of its records is the text, the second the
// day when it was used last, as yyyymmdd. Whatever goes wrong with the file, somebody is typing: it is passed
// over, and a lock of others is not waited for.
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

class EarlierEntries {
 public:
  void Set(Interpreter& in, std::string_view settings);
  std::string Settings() const;
  const std::string& shownColumn() const { return display_; }

  std::vector<std::string> Find(Interpreter& in, std::string_view typed) const;  // 10 at most
  void Keep(Interpreter& in, std::string_view text) const;

 private:
  template <typename Work>
  void WithFile(Interpreter& in, bool changes, Work work) const;
  struct Place {  // in a record
    int field, offset, length;
  };
  int KeyIn(const Channel& file) const;  // 0 if the file doesn't have the key of the settings
  Place ShownPlace(Channel& file) const;
  std::string Shown(const Channel& file, const Place& place, std::string_view record) const;
  bool IsExpired(Interpreter& in, const Channel& file, std::string_view record) const;

  std::string file_;
  Links links_ = Links::kFollowed;  // to that file
  std::string prefix_, display_, returnValue_;
  bool purges_ = false, isReadOnly_ = true;
  int expired_ = 0;  // in days; 0: never
  int key_ = 0;
  int field_ = -1, offset_ = -1, length_ = -1;  // of what is shown; -1: as the key has it
};

}  // namespace vlt::gui
