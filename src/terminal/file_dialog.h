// The dialog for files on a text terminal: a list of a folder, and a line for the name below it. Typing fills that, and
// the list follows.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/folder.h"
#include "ui/system.h"

namespace vlt {

class FileDialog {
 public:
  explicit FileDialog(const ui::FileQuestion& question);

  const std::string& folder() const { return folder_; }
  const std::vector<FolderEntry>& entries() const { return entries_; }
  size_t at() const { return at_; }  // the one that is marked
  const std::string& typed() const { return typed_; }
  std::string_view OtherFilter() const;  // that comes next; empty when there is one alone

  void Go(int by);  // to another line
  void NextFilter();
  void GoUp();    // to the folder around this one
  void GoInto();  // the marked one
  void Type(char c);
  void TakeBack();
  void TakeAllBack() { typed_.clear(); }

  // The path that is meant. Empty: it led on to another folder, or to nothing that can be chosen.
  std::string Choose();

 private:
  void Enter(std::string folder, std::string name = {});
  const FolderEntry* Marked() const { return at_ < entries_.size() ? &entries_[at_] : nullptr; }
  std::string Wanted() const;

  const ui::FileQuestion& question_;
  std::vector<std::string> filters_;  // the first one holds
  std::string folder_, typed_;
  std::vector<FolderEntry> entries_;
  size_t at_ = 0;
};

}  // namespace vlt
