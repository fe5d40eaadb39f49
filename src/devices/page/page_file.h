// The file that the pages of a channel are written to.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/file.h"
#include "platform/os_error.h"
#include "platform/whole_file.h"

namespace vlt {

class Interpreter;

// Receives the bytes of a document, in order.
using ByteSink = std::function<void(std::string_view bytes)>;

class PageFile {
 public:
  explicit PageFile(File file, std::string path = {})
      : file_(std::move(file)), path_(std::move(path)) {}
  // Opens the file that a program names. An existing file keeps its contents until the new document
  // is complete.
  static PageFile OpenNew(Interpreter& in, std::string_view typed);

  void Write(std::string_view bytes);
  uint64_t size() const { return written_ + waiting_.size(); }
  void Complete();  // the document is complete, and replaces an existing file
  void Finish();    // completes and closes it; nothing is written afterwards
  void Remove();    // closes and deletes it, unless it is a device
  void GiveUp();    // discards an incomplete document; an existing file keeps its contents

  File& file() { return successor_ ? successor_->file : file_; }

 private:
  void Flush();

  File file_;
  std::optional<ReplacementFile> successor_;  // if a file of that name exists
  std::string path_;                          // of a file that Remove deletes
  std::string waiting_;
  std::optional<OsError> failure_;  // makes all later writes fail as well
  uint64_t written_ = 0;
};

}  // namespace vlt
