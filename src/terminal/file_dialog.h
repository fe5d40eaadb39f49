// State of the file dialog on a text terminal: the list of a folder, and a line for the file name below it.
// Typing a name moves the selection in the list.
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
  size_t at() const { return at_; }  // index of the selected entry
  const std::string& typed() const { return typed_; }
  std::string_view OtherFilter() const;  // the next filter; empty if there is only one

  void Go(int by);  // moves the selection
  void NextFilter();
  void GoUp();    // to the parent folder
  void GoInto();  // to the selected folder
  void Type(char c);
  void TakeBack();
  void TakeAllBack() { typed_.clear(); }

  // Returns the chosen path. Returns an empty string if it has entered another folder, or if the file can't
  // be chosen.
  std::string Choose();

 private:
  void Enter(std::string folder, std::string name = {});
  const FolderEntry* Marked() const { return at_ < entries_.size() ? &entries_[at_] : nullptr; }
  std::string Wanted() const;

  const ui::FileQuestion& question_;
  std::vector<std::string> filters_;  // the first one is in use
  std::string folder_, typed_;
  std::vector<FolderEntry> entries_;
  size_t at_ = 0;
};

}  // namespace vlt
