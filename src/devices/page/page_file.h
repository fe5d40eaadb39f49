// The file that pages are written to, from its beginning to its end.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/file.h"
#include "platform/os_error.h"

namespace vlt {

class Interpreter;

// Takes the bytes of a document one after the other.
using ByteSink = std::function<void(std::string_view bytes)>;

class PageFile {
 public:
  explicit PageFile(File file, std::string path = {})
      : file_(std::move(file)), path_(std::move(path)) {}
  // Under a name that a program gives; what was in it goes.
  static PageFile OpenNew(Interpreter& in, std::string_view typed);

  void Write(std::string_view bytes);
  uint64_t size() const { return written_ + waiting_.size(); }
  void Flush();
  void Finish();  // nothing is written to it afterwards
  void Remove();  // it is closed, and gone unless it is a device

  File& file() { return file_; }

 private:
  File file_;
  std::string path_;  // of a file that goes when nothing comes of it
  std::string waiting_;
  std::optional<OsError> failure_;  // what comes behind it would only make half a document
  uint64_t written_ = 0;
};

}  // namespace vlt
