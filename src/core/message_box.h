// Messages and questions of the interpreter itself. The text is collected line by line and shown at
// once.
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"

namespace vlt {

class MessageBox {
 public:
  // The title appears after the product's name. Only its first 22 characters are used.
  explicit MessageBox(std::string_view title = {});

  void Add(std::string_view text);
  void AddLine(std::string_view text);  // with CR LF
  bool IsEmpty() const { return text_.empty(); }

  void Show(Interpreter& in);     // and clears the text; does nothing without one
  void Confirm(Interpreter& in);  // raises Error::Cancelled if the user chooses Cancel
  bool Ask(Interpreter& in);      // returns true for Yes; false if nobody can answer

 private:
  static constexpr size_t kMostText = 1023;
  std::string caption_, text_;
};

}  // namespace vlt
