// The client's side of requests to controls: executes them for a program on another machine.
#include "controls/remote_controls.h"
#include "controls/remote_fields.h"
#include "controls/statements.h"

namespace vlt::gui {
namespace {

// The verb is set before the fields are read into the request. The request belongs to the caller,
// which takes the results from it afterwards.
template <class Request>
void Answer(RemoteCall& call, Request& request, Token verb) {
  request.verb = verb;
  Describe(call.fields, request);
  ControlsOf(call.in).Do(request);
}

// The kind and the scope are fixed at registration by the letter of the call, so only the verb has
// to be found from the code.
template <int kKind, bool kIsGlobal>
void AnswerButton(RemoteCall& call) {
  ButtonRequest request;
  request.kind = kKind;
  request.isGlobal = kIsGlobal;
  // N and F are looked up in a table of their own, the other codes in the general one.
  const bool isSwitch = call.code == 'N' || call.code == 'F';
  Answer(call, request,
         static_cast<Token>(isSwitch ? MeaningOf(kSwitches, call.code)
                                     : MeaningOf(kVerbs, call.code)));
  call.answer = request.answer;
}

template <int kKind>
void AnswerList(RemoteCall& call) {
  ListRequest request;
  request.kind = kKind;
  Answer(call, request, static_cast<Token>(MeaningOf(kVerbs, call.code)));
  // A number that was asked for but not found is reported as an error instead of an answer. This
  // must come before the answer is built.
  if (request.wantsNumber && !request.foundNumber) Fail(Error::ValueKind);
  if (request.verb == Token::Read || request.verb == Token::Find) call.answer = ListAnswer(request);
}

// Grids and charts need a window, because they are drawn.
void NeedWindow(RemoteCall& call) {
  // Stops the request before any of its fields are read or a control is touched.
  if (ControlsOf(call.in).terminal().kind() != Terminal::Kind::kWindow) Fail(Error::NotAvailable);
}

void AnswerGrid(RemoteCall& call) {
  NeedWindow(call);
  GridRequest request;
  request.kind = kGrid;
  Answer(call, request, static_cast<Token>(MeaningOf(kGridVerbs, call.code)));
  // Requests without a result leave the call's answer as it was.
  if (!HasAnswer(request)) return;
  FieldWriter answer(kOwnLevel);
  DescribeAnswer(answer, request);
  call.answer = std::move(answer.bytes);
}

void AnswerChart(RemoteCall& call) {
  NeedWindow(call);
  ChartRequest request;
  request.kind = kChart;
  Answer(call, request, static_cast<Token>(MeaningOf(kVerbs, call.code)));
  if (request.verb == Token::Read) call.answer = ListAnswer(request);
  // A search that found a number returns it as text; otherwise the text that was found is
  // returned.
  if (request.verb == Token::Find)
    call.answer = request.foundNumber ? NumberToText({}, {}, *request.foundNumber) : request.found;
}

template <int kKind>
void AnswerBar(RemoteCall& call) {
  ScrollBarRequest request;
  request.kind = kKind;
  Answer(call, request, static_cast<Token>(MeaningOf(kVerbs, call.code)));
  if (request.verb != Token::Read) return;
  FieldWriter answer(kOwnLevel);
  // The position is sent as a binary field, unlike the answers of lists, which are text.
  answer.Long(request.value);
  call.answer = std::move(answer.bytes);
}

void AnswerLink(RemoteCall& call) {
  LinkRequest request;
  // Links have their own table of verbs, and they return no answer.
  request.verb = static_cast<Token>(MeaningOf(kLinkVerbs, call.code));
  Describe(call.fields, request);
  ControlsOf(call.in).Do(request);
}

template <Token kVerb>
void AnswerSwitch(RemoteCall& call) {
  std::vector<ListedControl> list;
  // The field is a packed list: for each control a short number and then one byte for the member.
  // An empty field gives an empty list.
  for (FieldReader entries(call.fields.Text()); !entries.AtEnd();) {
    const int number = entries.Short();
    list.push_back({number, entries.Byte()});
  }
  // The whole list is passed in one call, as the local statements do, so both ways share the same
  // execution.
  ControlsOf(call.in).Do(kVerb, list);
}

void AnswerRename(RemoteCall& call) {
  for (FieldReader entries(call.fields.Text()); !entries.AtEnd();) {
    // The old number is read in its own statement, because the order in which function arguments
    // are evaluated is unspecified and the two reads must follow the order of the bytes.
    const int from = entries.Short();
    ControlsOf(call.in).Renumber(from, entries.Short());
  }
}

void AnswerFocus(RemoteCall& call) {
  Controls& controls = ControlsOf(call.in);
  // Only code R asks for the number of the focused control. Any other code moves the focus, and
  // kAgain does it as SET_FOCUS RETRY would.
  if (call.code != 'R') return controls.FocusOn(call.fields.Short(), call.code == kAgain);
  FieldWriter answer(kOwnLevel);
  answer.Short(controls.FocusedNumber());
  call.answer = std::move(answer.bytes);
}

}  // namespace

// The first character selects the handler, and case matters. For buttons, a small letter means the
// global form of the same kind, but for lists it means a different kind, as with L and l. Handlers
// registered with kAnyCode evaluate the code themselves; the others accept just the one given
// here.
void RegisterControlAnswers(Interpreter& in) {
  SetAnswer(in, 'B', kAnyCode, AnswerButton<kButton, false>);
  SetAnswer(in, 'C', kAnyCode, AnswerButton<kCheckBox, false>);
  SetAnswer(in, 'T', kAnyCode, AnswerButton<kTristateBox, false>);
  SetAnswer(in, 'R', kAnyCode, AnswerButton<kRadioButton, false>);
  SetAnswer(in, 'b', kAnyCode, AnswerButton<kButton, true>);
  SetAnswer(in, 'c', kAnyCode, AnswerButton<kCheckBox, true>);
  SetAnswer(in, 't', kAnyCode, AnswerButton<kTristateBox, true>);
  SetAnswer(in, 'r', kAnyCode, AnswerButton<kRadioButton, true>);
  SetAnswer(in, 'L', kAnyCode, AnswerList<kListBox>);
  SetAnswer(in, 'l', kAnyCode, AnswerList<kVarlistBox>);
  SetAnswer(in, 'D', kAnyCode, AnswerList<kDropBox>);
  SetAnswer(in, 'd', kAnyCode, AnswerList<kVardropBox>);
  SetAnswer(in, 'M', kAnyCode, AnswerList<kMultiLine>);
  SetAnswer(in, 'G', kAnyCode, AnswerGrid);
  SetAnswer(in, kChartLetter, kAnyCode, AnswerChart);
  SetAnswer(in, '|', kAnyCode, AnswerBar<kVerticalBar>);
  SetAnswer(in, '-', kAnyCode, AnswerBar<kHorizontalBar>);
  SetAnswer(in, kLinkLetter, kAnyCode, AnswerLink);
  SetAnswer(in, '>', ' ', AnswerSwitch<Token::Disable>);
  SetAnswer(in, '<', ' ', AnswerSwitch<Token::Enable>);
  SetAnswer(in, 's', ' ', AnswerSwitch<Token::Show>);
  SetAnswer(in, 'h', ' ', AnswerSwitch<Token::Hide>);
  SetAnswer(in, 'n', 'C', AnswerRename);
  SetAnswer(in, 'S', kAnyCode, AnswerFocus);
}

}  // namespace vlt::gui
