#include "host/prompt.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "core/call_levels.h"
#include "core/code.h"
#include "core/command_mode.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/source.h"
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
  // Recognizes the closing of the window, whatever value a program has assigned to it.
  const bool isClosed = ControlEventOf(input.terminator) == kWindowClosed;
  if (isClosed && MayLeave()) return std::nullopt;
  switch (input.end) {
    case LineInput::End::kEndOfInput:
      if (terminal().IsAttended()) terminal().Mnemonic(MnemonicCode("LF"));
      return !input.terminator.empty() && HoldsBack("") ? std::optional<std::string>("")
                                                        : std::nullopt;
    case LineInput::End::kInterrupted:
      // An event may have ended all running code, and with it this wait.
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

// Restores the terminal settings that are needed to see typed input, whatever a program has
// changed.
void Prompt::Show() {
  terminal().Mnemonic(MnemonicCode("+U"));
  if (in_.parameters[param::kNoPrompt]) return;
  bool extended = (terminal().screen().window().modes & kExtended) != 0;
  if (extended) terminal().Mnemonic(MnemonicCode("SN"));
  terminal().Mnemonic(MnemonicCode("RM"));
  if (extended) terminal().Mnemonic(MnemonicCode("SX"));
  if (terminal().IsAttended()) terminal().Write(Depth() + ">");
}

// Returns false if the user wants to save the program first.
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

// Warns of unsaved changes, once for each command. Ctrl+D counts as a command: it may have been
// pressed by mistake. Returns true if the command must not run yet.
bool Prompt::HoldsBack(const std::string& command) {
  const Program& program = *in_.level->program;
  const bool isNew = std::exchange(heldBack_, std::nullopt) != command;
  if (!isNew || !program.changed || program.IsEmpty() || !in_.debugging->HasPerson()) return false;
  heldBack_ = command;
  in_.host->ShowLine(
      command.empty() ? "Unsaved program: type SAVE, or press Ctrl+D again to discard the changes"
                      : "Unsaved program: type SAVE, or repeat the line to discard the changes",
      true);
  return true;
}

// Returns true if a command replaces the program or ends the interpreter before it saves.
bool Prompt::Drops(const std::string& command) {
  const CompileResult compiled = CompileSource(in_, command);
  if (compiled.error || compiled.code[0] || compiled.code[1]) return false;
  const Line line(compiled.code, in_.level->program.get());
  const uint8_t* const end = line.End();
  for (const uint8_t* at = line.FirstToken(); !EndsLine(at); at = SkipToken(at, end)) {
    const Token token = TokenAt(at, end);
    const uint8_t* const behind = SkipToken(at, end);
    if (token == Token::Save) return false;
    if (token == Token::Quit || token == Token::QuitWith) return true;
    if (token == Token::Load) return !IsAt(behind, Token::Data);
    if (token == Token::Run && !EndsStatement(*behind)) return true;
  }
  return false;
}

// Returns the call depth of a stopped program, or a dash if there is none.
std::string Prompt::Depth() const {
  return in_.hasStarted ? std::to_string(CallLevels(in_).Count()) : "-";
}

std::string Prompt::TakeCommand(LineInput input) {
  const bool isBack = input.control == kEditDown;
  if (isBack || input.control == kEditUp || input.control == kRecall) {
    if (next_ <= 1) unfinished_ = input.text;
    // Goes back to the entry before the one that is shown; from the newest one, to what the user
    // had typed.
    if (isBack) next_ = next_ > 2 ? next_ - 2 : next_ == 2 ? history_.size() + 1 : history_.size();
    Recall();
    return "";
  }
  next_ = 0;
  unfinished_.clear();
  const bool isOurs =
      input.control == kRunKey || (input.control == kRepeatStep && input.text.empty());
  if (!isOurs && (input.control < 0 || ControlEventOf(input.terminator))) {
    // An event interrupted the input: the user continues it.
    terminal().TypeAhead({input.text, kEditGoOn});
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
  bool drops = false;
  // A command that is too long is reported when the command runs.
  CatchError(in_, [&] { drops = Drops(input.text); });
  if (!drops)
    heldBack_.reset();
  else if (HoldsBack(input.text))
    return "";
  return input.text;
}

// Puts the recalled command on the line for editing, or the text that the user had typed before.
void Prompt::Recall() {
  next_ = std::max<size_t>(next_, 1);
  const bool exists = next_ <= history_.size();
  terminal().TypeAhead({exists ? history_[next_ - 1] : unfinished_, kEditGoOn});
  next_ = exists ? next_ + 1 : 1;
  terminal().Mnemonic(MnemonicCode("CR"));
  terminal().Mnemonic(MnemonicCode("CL"));
}

}  // namespace vlt
