// Shows the system's own dialogs on a client. Dialogs that programs request are sent as the program
// described them (host/dialogs).
#pragma once

#include "devices/remote/client_link.h"
#include "host/dialogs/errands.h"
#include "terminal/dialogs.h"

namespace vlt {

class RemoteDialogs : public Dialogs {
 public:
  explicit RemoteDialogs(ClientLink& link) : link_(link) {}

  Answer Ask(const ui::Question& question, int milliseconds) override {
    const size_t count = question.buttons.size();
    std::string options = count < 2                         ? "!,OK"
                          : question.buttons[1] == "Cancel" ? "!,CANCEL,BEEP"
                                                            : "YESNO,!";
    if (milliseconds >= 0) options += ",TIM=" + std::to_string((milliseconds + 999) / 1000);
    MessageRequest message{.text = question.text, .title = question.title, .options = options};
    FieldWriter fields = link_.Fields();
    message.Fields(fields);
    const std::string word = link_.Ask(message.kCommand, message.kCode, fields);
    const bool agrees = word == "OK" || word == "YES";
    return {.button = agrees ? 1 : 2, .timedOut = word == "TIMEOUT"};
  }

 private:
  ClientLink& link_;
};

}  // namespace vlt
