#include "host/remote/screen_answers.h"

#include <algorithm>

#include "base/text.h"
#include "controls/remote_controls.h"
#include "core/ports.h"
#include "devices/printer/printer.h"
#include "devices/remote/answers.h"
#include "devices/remote/client_link.h"
#include "devices/remote/distant_client.h"
#include "devices/remote/pictures.h"
#include "host/dialogs/errands.h"
#include "host/terminal_channel.h"
#include "host/terminal_functions.h"
#include "terminal/screen.h"
#include "terminal/view.h"

namespace vlt {
namespace {

void Print(RemoteCall& call) {
  TerminalOf(call.in).Write(call.fields.Rest());
}

void PutCells(RemoteCall& call) {
  TextWindow& window = TerminalOf(call.in).screen().window();
  const int column = std::clamp(call.fields.Short(), 0, window.lastColumn());
  window.MoveTo(column, std::clamp(call.fields.Short(), 0, window.lastLine()));
  window.Put(call.fields.Text());
  window.MoveTo(std::min(window.column(), window.lastColumn()), window.line());
}

void Describe(RemoteCall& call) {
  constexpr size_t kAspect = 11;
  call.answer = PointerStatusText(TerminalOf(call.in));
  call.answer[kAspect] = call.answer[kAspect + 1] = 96;
  call.answer[kLevelInDescription] = kOwnLevel;
}

void TellAbilities(RemoteCall& call) {
  call.answer.assign(4, '\0');
  AppendBig<uint32_t>(call.answer,
                      ClientLink::kPacks | ClientLink::kTakesPictures | ClientLink::kKnowsValues);
}

}  // namespace

void RegisterScreenAnswers(Interpreter& in, const Permissions& permissions) {
  TerminalOf(in).view().mayHide = nullptr;  // checked where the program runs
  SetAnswer(in, 'P', kAnyCode, Print);
  SetAnswer(in, 'e', ' ', PutCells);
  SetAnswer(in, 'e', 'L', [](RemoteCall& call) { TerminalOf(call.in).EndInput(); });
  SetAnswer(in, 'e', 'p', [](RemoteCall& call) {
    const bool reads = call.fields.Short() != 0;
    if (const auto& controls = TerminalOf(call.in).addition()) controls->PromptReads(reads);
  });
  SetAnswer(in, '*', ' ', Describe);
  SetAnswer(in, ' ', kAnyCode, TellAbilities);
  SetAnswer(in, 'O', kAnyCode,
            [](RemoteCall& call) { call.answer = WindowRecord(call.in, call.fields.Short()); });
  RegisterUserRequests(in);
  RegisterPictureAnswers(in, permissions);
  RegisterMenuAnswers(in);
  RegisterObjectAnswers(in);
  RegisterPrinterAnswers(in);
  gui::RegisterControlAnswers(in);
}

}  // namespace vlt
