/*
 * Asks a question in printed lines and reads the answer as a typed line. The prompt is repeated
 * until the typed text is empty or fits exactly one button, or until the input ends in another way
 * than by a key. Buttons count from 1, so 0 can stand for no match.
 */
#include "terminal/line_dialogs.h"

#include <algorithm>

#include "base/mnemonic_code.h"
#include "base/text.h"
#include "terminal/popup.h"
#include "terminal/terminal.h"

namespace vlt {
namespace {

// Returns the only button whose caption begins with the typed text, or 0.
int Meant(const std::vector<std::string>& buttons, std::string_view typed) {
  int meant = 0;
  for (size_t i = 0; i < buttons.size(); ++i) {
    if (!BeginsIgnoringCase(buttons[i], typed)) continue;
    // A second match makes the text ambiguous, and Ask prompts again.
    if (meant) return 0;
    meant = static_cast<int>(i) + 1;
  }
  return meant;
}

}  // namespace

Dialogs::Answer LineDialogs::Ask(const ui::Question& question, int milliseconds) {
  std::vector<std::string> buttons = question.buttons;
  std::string choice;
  for (std::string& button : buttons) {
    button = Caption(button).shown;
    choice += (choice.empty() ? "" : ", ") + button;
  }
  const auto preferred = static_cast<size_t>(std::max(question.preferred, 1));
  if (preferred <= buttons.size()) choice += " [" + buttons[preferred - 1] + "]";
  terminal_.BeginLine();
  for (std::string_view rest = question.text; !rest.empty();) {
    terminal_.Write(TakePart(rest, "\n"));
    terminal_.Mnemonic(MnemonicCode("LF"));
  }
  for (;;) {
    terminal_.Write(choice + ": ");
    // Any negative limit becomes -1, because -5 / 10 would give 0. 1500 milliseconds are passed as
    // 150.
    const LineInput input =
        terminal_.ReadLine({.timeLimit = milliseconds < 0 ? -1 : milliseconds / 10});
    if (input.end != LineInput::End::kKey)
      return {question.atEscape, input.end == LineInput::End::kTimeLimit};
    terminal_.EndInput();
    const std::string_view typed = TrimRight(input.text);
    if (typed.empty()) return {question.preferred};
    if (const int meant = Meant(buttons, typed)) return {meant};
  }
}

}  // namespace vlt
