/*
 * Collects text up to a fixed size and passes it to the host with one of three sets of buttons,
 * emptying it on the way so that the object can serve for the next box.
 */
#include "core/message_box.h"

#include "core/ports.h"

namespace vlt {

MessageBox::MessageBox(std::string_view title) : caption_("Varlenta:") {
  constexpr size_t kMostTitle = 22;
  caption_ += title.substr(0, kMostTitle);
}

void MessageBox::Add(std::string_view text) {
  // This can't wrap below zero, because text_ never grows beyond kMostText; what doesn't fit is
  // dropped.
  text_ += text.substr(0, kMostText - text_.size());
}

void MessageBox::AddLine(std::string_view text) {
  Add(text);
  Add("\r\n");
}

void MessageBox::Show(Interpreter& in) {
  if (!text_.empty()) in.host->ShowBox({caption_, std::exchange(text_, {}), BoxButtons::kOk});
}

void MessageBox::Confirm(Interpreter& in) {
  if (!in.host->ShowBox({caption_, std::exchange(text_, {}), BoxButtons::kOkCancel}))
    RaiseError(in, Error::Cancelled);
}

bool MessageBox::Ask(Interpreter& in) {
  return in.host->ShowBox({caption_, std::exchange(text_, {}), BoxButtons::kYesNo});
}

}  // namespace vlt
