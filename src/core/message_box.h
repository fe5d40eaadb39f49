// Notices and questions of the interpreter itself, collected line by line and shown at once.
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"

namespace vlt {

class MessageBox {
 public:
  // The title stands behind the product's name; 22 characters of it count.
  explicit MessageBox(std::string_view title = {});

  void Add(std::string_view text);
  void AddLine(std::string_view text);  // with CR LF
  bool IsEmpty() const { return text_.empty(); }

  void Show(Interpreter& in);     // and empties it
  void Confirm(Interpreter& in);  // Error::Cancelled when the user doesn't want it
  bool Ask(Interpreter& in);      // yes or no; no when nobody is there to answer

 private:
  static constexpr size_t kMostText = 1023;
  std::string caption_, text_;
};

}  // namespace vlt
