// The file that pages are written to, from its beginning to its end.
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

// Takes the bytes of a document one after the other.
using ByteSink = std::function<void(std::string_view bytes)>;

class PageFile {
 public:
  explicit PageFile(File file, std::string path = {})
      : file_(std::move(file)), path_(std::move(path)) {}
  // Under a name that a program gives. What was in it goes when the new document is whole.
  static PageFile OpenNew(Interpreter& in, std::string_view typed);

  void Write(std::string_view bytes);
  uint64_t size() const { return written_ + waiting_.size(); }
  void Complete();  // the document is whole, and has its name
  void Finish();    // nothing is written to it afterwards
  void Remove();    // it is closed, and gone unless it is a device
  void GiveUp();    // half a document: what was there before stays

  File& file() { return successor_ ? successor_->file : file_; }

 private:
  void Flush();

  File file_;
  std::optional<Successor> successor_;  // where there is a file of that name
  std::string path_;  // of a file that goes when nothing comes of it
  std::string waiting_;
  std::optional<OsError> failure_;  // what comes behind it would only make half a document
  uint64_t written_ = 0;
};

}  // namespace vlt
