#include "host/prompt.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "core/call_levels.h"
#include "core/command_mode.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "platform/signals.h"
#include "terminal/dialogs.h"
#include "terminal/input_ring.h"
#include "terminal/key_definitions.h"
#include "terminal/screen.h"

namespace vlt {

std::optional<std::string> Prompt::Read() {
  Show();
  if (in_.automaticLine && !terminal().HasTypedAhead())
    terminal().TypeAhead({FormatLineNumber(in_.automaticLine) + " ", kEditGoOn});
  in_.channels->Flush();
  LineInput input = terminal().ReadLine({.commandPrompt = true});
  // Whatever value a program has given it.
  const bool isClosed = ControlEventOf(input.terminator) == kWindowClosed;
  if (isClosed && MayLeave()) return std::nullopt;
  switch (input.end) {
    case LineInput::End::kEndOfInput:
      if (terminal().IsAttended()) terminal().Mnemonic(MnemonicCode("LF"));
      return !input.terminator.empty() && HoldsBack() ? std::optional<std::string>("")
                                                      : std::nullopt;
    case LineInput::End::kInterrupted:
      // An event may have ended all that runs, and so this waiting.
      if (!terminal().IsAttended() && !(in_.pending & kPendingStop)) {
        EndByInterrupt();
        return std::nullopt;
      }
      next_ = 0;
      terminal().Mnemonic(MnemonicCode("LF"));
      return "";
    default:
      return TakeCommand(std::move(input));
  }
}

// Whatever a program has left behind, one can see what one types.
void Prompt::Show() {
  terminal().Mnemonic(MnemonicCode("+U"));
  if (in_.parameters[param::kNoPrompt]) return;
  bool extended = (terminal().screen().window().modes & kExtended) != 0;
  if (extended) terminal().Mnemonic(MnemonicCode("SN"));
  terminal().Mnemonic(MnemonicCode("RM"));
  if (extended) terminal().Mnemonic(MnemonicCode("SX"));
  if (terminal().IsAttended()) terminal().Write(Depth() + ">");
}

// False when somebody wants to save the program first.
bool Prompt::MayLeave() {
  if (!in_.level->program->changed) return true;
  ui::Question question{.icon = ui::Question::kQuestionMark, .title = "Unsaved Program"};
  question.text =
      "Shutdown request received but the current program has been changed.\n\n"
      "Would you like the opportunity to SAVE it?";
  question.buttons = {"&Yes", "&No"};
  question.atEscape = 1;
  return terminal().dialogs().Ask(question).button == 2;
}

// The same for Ctrl+D, which a finger may have hit: the next one leaves.
bool Prompt::HoldsBack() {
  const Program& program = *in_.level->program;
  if (!program.changed || program.IsEmpty() || std::exchange(hasHeldBack_, true)) return false;
  in_.host->ShowLine("The program is not saved: SAVE does that, Ctrl+D leaves without", true);
  return true;
}

// Of the calls in a program that stands still; a dash when none does.
std::string Prompt::Depth() const {
  return in_.hasStarted ? std::to_string(CallLevels(in_).Count()) : "-";
}

std::string Prompt::TakeCommand(LineInput input) {
  const bool isBack = input.control == kEditDown;
  if (isBack || input.control == kEditUp || input.control == kRecall) {
    if (next_ <= 1) unfinished_ = input.text;
    // The entry before the one that is shown; from the newest one on, what was typed.
    if (isBack) next_ = next_ > 2 ? next_ - 2 : next_ == 2 ? history_.size() + 1 : history_.size();
    Recall();
    return "";
  }
  next_ = 0;
  unfinished_.clear();
  hasHeldBack_ = false;
  const bool isOurs =
      input.control == kRunKey || (input.control == kRepeatStep && input.text.empty());
  if (!isOurs && (input.control < 0 || ControlEventOf(input.terminator))) {
    terminal().TypeAhead({input.text, kEditGoOn});  // somebody is still typing it
    terminal().Mnemonic(MnemonicCode("CR"));
    return "";
  }
  if (terminal().kind() != Terminal::Kind::kStream) terminal().Mnemonic(MnemonicCode("LF"));
  if (!input.text.empty()) {
    size_t most = static_cast<size_t>(in_.parameters[param::kCommandsRemembered]);
    if (history_.size() >= most) history_.resize(most - 1);
    history_.push_front(input.text);
  }
  if (input.control == kRunKey) return "RUN";
  if (input.control == kRepeatStep && input.text.empty())
    return std::string(1, in_.debugging->lastStep);
  return input.text;
}

// Puts an old command on the line to be edited, or what somebody had begun before.
void Prompt::Recall() {
  next_ = std::max<size_t>(next_, 1);
  const bool exists = next_ <= history_.size();
  terminal().TypeAhead({exists ? history_[next_ - 1] : unfinished_, kEditGoOn});
  next_ = exists ? next_ + 1 : 1;
  terminal().Mnemonic(MnemonicCode("CR"));
  terminal().Mnemonic(MnemonicCode("CL"));
}

}  // namespace vlt
