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
#include "host/dialogs/dialog_requests.h"
#include "host/dialogs/sounds.h"
#include "host/terminal_channel.h"
#include "host/terminal_functions.h"
#include "terminal/screen.h"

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
  AppendBig<uint32_t>(call.answer, ClientLink::kPacks | ClientLink::kTakesPictures);
}

void Message(RemoteCall& call) {
  const std::string text(call.fields.Text()), title(call.fields.Text());
  call.answer = ShowMessage(call.in, text, title, call.fields.Text());
}

void ChooseFiles(RemoteCall& call) {
  ui::Question question;
  DescribeFileQuestion(call.fields, question);
  question.givesRights = true;  // to use the file
  call.answer = AskForFiles(call.in, question);
  for (std::string_view names = call.answer; !names.empty();)
    call.permissions.Choose(TakePart(names, "\n"));
}

void Help(RemoteCall& call) {
  const std::string file(call.fields.Text()), topic(call.fields.Text());
  if (!TrimLeft(file).starts_with('\'')) call.permissions.OpenDocument(file);
  ShowHelp(call.in, file, topic, call.fields.Short());
}

void Media(RemoteCall& call) {
  const std::string command(call.fields.Text());
  const std::string fault = CarryOutMedia(call.in, command, call.fields.Short());
  FieldWriter answer(kOwnLevel);
  answer.Short(fault.empty() ? 0 : static_cast<int>(Error::SystemCall));
  answer.Rest(fault);
  call.answer = std::move(answer.bytes);
}

void SavePicture(RemoteCall& call) {
  const int control = call.fields.Short();
  const AllowedFile file = call.permissions.File(call.in, call.fields.Text(), Permissions::kMake);
  SavePictureOf(call.in, control, file.path);
}

void PopupMenu(RemoteCall& call) {
  MenuChoice choice;
  DescribeMenuChoice(call.fields, choice);
  ChooseFromMenu(call.in, choice);
  FieldWriter code(kOwnLevel);
  code.Short(choice.code);
  call.answer = choice.wantsPath ? choice.path : code.bytes;
}

}  // namespace

void RegisterScreenAnswers(Interpreter& in) {
  SetAnswer(in, 'P', kAnyCode, Print);
  SetAnswer(in, 'e', ' ', PutCells);
  SetAnswer(in, 'e', 'L', [](RemoteCall& call) { TerminalOf(call.in).EndInput(); });
  SetAnswer(in, 'e', 'p', [](RemoteCall& call) {
    const bool reads = call.fields.Short() != 0;
    if (const auto& controls = TerminalOf(call.in).addition()) controls->PromptReads(reads);
  });
  SetAnswer(in, '*', ' ', Describe);
  SetAnswer(in, ' ', kAnyCode, TellAbilities);
  SetAnswer(in, '?', ' ', Message);
  SetAnswer(in, 'g', ' ', ChooseFiles);
  SetAnswer(in, 'N', '@', PopupMenu);
  SetAnswer(in, 'H', ' ', Help);
  SetAnswer(in, 'm', ' ', Media);
  SetAnswer(in, 'O', kAnyCode,
            [](RemoteCall& call) { call.answer = WindowRecord(call.in, call.fields.Short()); });
  SetAnswer(in, '+', 'R', [](RemoteCall& call) {
    call.permissions.ReadClipboard();
    call.answer = ReadClipboard(call.in);
  });
  SetAnswer(in, '+', 'W', [](RemoteCall& call) { WriteClipboard(call.in, call.fields.Text()); });
  SetAnswer(in, 'F', 'S', SavePicture);
  RegisterPictureAnswers(in);
  RegisterMenuAnswers(in);
  RegisterObjectAnswers(in);
  RegisterPrinterAnswers(in);
  gui::RegisterControlAnswers(in);
}

}  // namespace vlt
