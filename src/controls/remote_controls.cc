#include "controls/remote_controls.h"

#include <algorithm>

#include "base/number_text.h"
#include "controls/kinds/chart/chart_control.h"
#include "controls/kinds/kinds.h"
#include "controls/statements.h"
#include "devices/remote/answers.h"
#include "devices/remote/pictures.h"

namespace vlt::gui {
namespace {

struct Letter {
  int meaning;
  char letter;
};
constexpr Letter kKinds[] = {{kButton, 'B'},      {kCheckBox, 'C'},   {kTristateBox, 'T'},
                             {kRadioButton, 'R'}, {kListBox, 'L'},    {kVarlistBox, 'l'},
                             {kDropBox, 'D'},     {kVardropBox, 'd'}, {kMultiLine, 'M'}};
constexpr Letter kVerbs[] = {
    {int(Token::None), '$'},    {int(Token::Auto), 'a'},     {int(Token::Lock), 'L'},
    {int(Token::Unlock), 'U'},  {int(Token::Goto), 'G'},     {int(Token::Remove), '-'},
    {int(Token::Disable), 'D'}, {int(Token::Enable), 'E'},   {int(Token::Show), 's'},
    {int(Token::Hide), 'h'},    {int(Token::SetFocus), 'S'}, {int(Token::Find), 'F'},
    {int(Token::Load), '='},    {int(Token::Read), 'R'},     {int(Token::Write), 'W'},
    {int(Token::Clear), 'c'},   {int(Token::Delete), 'd'}};
// Those of buttons differ in two.
constexpr Letter kSwitches[] = {{int(Token::On), 'N'}, {int(Token::Off), 'F'}};
constexpr Letter kListVerbs[] = {{int(Token::Disable), '>'},
                                 {int(Token::Enable), '<'},
                                 {int(Token::Show), 's'},
                                 {int(Token::Hide), 'h'}};

template <size_t kCount>
char LetterOf(const Letter (&letters)[kCount], int meaning) {
  for (const Letter& letter : letters)
    if (letter.meaning == meaning) return letter.letter;
  return '\0';
}
template <size_t kCount>
int MeaningOf(const Letter (&letters)[kCount], char letter) {
  for (const Letter& one : letters)
    if (one.letter == letter) return one.meaning;
  Fail(Error::NotAvailable);
}

constexpr char kAgain = 'Y';    // SET_FOCUS RETRY
constexpr char kDefines = 'd';  // CLIENT_CONTROL DEFCTL

constexpr int kLevelWithMenus = 7, kLevelWithAttributes = 11, kLevelWithNames = 12,
              kLevelWithManyPoints = 13;

template <class Fields>
void Describe(Fields& f, Area& area) {
  f.Place(area.column, area.line, area.width, area.height);
}

// --- Buttons ---

template <class Fields>
void Describe(Fields& f, ButtonRequest& r) {
  f.Short(r.number);
  f.Byte(r.member);
  if (r.verb == Token::None) {
    Describe(f, r.area);
    if (f.level == 0) return f.Rest(r.caption);
    for (std::string* text : {&r.caption, &r.message, &r.options, &r.tip}) f.Text(*text);
    f.TextOrNone(r.states);
    f.Text(r.font);
    if (f.level >= kLevelWithMenus) f.Short(r.menuValue);
    if (f.level >= kLevelWithNames) f.Text(r.spokenName);
  } else if (r.verb == Token::SetFocus) {
    f.Short(r.focusValue);
  } else if (r.verb == Token::Write) {
    f.Rest(r.written);
  }
}

// --- Lists ---

// The texts of an array, each with the same byte behind it, which none of them has.
std::string Joined(const std::vector<std::string>& texts) {
  std::string all;
  for (const std::string& text : texts) all += text;
  char delimiter = '\n';
  while (all.find(delimiter) != all.npos) --delimiter;
  std::string joined;
  for (const std::string& text : texts) joined += text + delimiter;
  return joined;
}

// -1 stands for the whole list, or for a text in place of a number.
template <class Fields>
void DescribeLoad(Fields& f, ListRequest& r) {
  if (r.texts) r.text = Joined(*r.texts);
  if (r.deletes) r.text.reset();
  int item = r.item.value_or(-1);
  f.Short(item);
  f.TextOrNone(r.text);
  if (item != -1) r.item = item;
  r.deletes = !r.text;
  if (r.deletes && !r.item) Fail(Error::ValueKind);
}

// A number has no text beside it. One that is too long, or has decimals, travels as a text.
template <class Fields>
void DescribeWritten(Fields& f, ListRequest& r) {
  int number = -1;
  if (r.value) {
    const int64_t whole = r.value->scale <= 0 ? ToInt64(*r.value) : INT64_MAX;
    if (whole >= INT16_MIN && whole <= INT16_MAX) {
      number = static_cast<int>(whole);
    } else {
      r.text = NumberToText({}, {}, *r.value);
    }
  }
  f.Short(number);
  f.TextOrNone(r.text);
  if (!r.text) r.value = Number(number);
}

template <class Fields>
void Describe(Fields& f, ListRequest& r) {
  f.Short(r.number);
  switch (r.verb) {
    case Token::None: {
      char separator = r.separator.value_or('\0');
      Describe(f, r.area);
      f.Byte(r.key);
      f.Short(r.limit);
      for (std::string* text :
           {&r.format, &r.options, &r.font, &r.message, &r.tip, &r.hint, &r.table})
        f.Text(*text);
      f.Byte(separator);
      if (separator) r.separator = separator;
      if (f.level >= kLevelWithMenus) f.Short(r.menuValue);
      if (f.level >= kLevelWithAttributes && r.kind == kMultiLine) f.Text(r.attributes);
      if (f.level >= kLevelWithNames) f.Text(r.spokenName);
      break;
    }
    case Token::SetFocus:
      f.Short(r.focusValue);
      break;
    case Token::Find: {
      int item = r.item.value_or(0);
      f.Short(item);
      r.item = item;
      break;
    }
    case Token::Load:
      DescribeLoad(f, r);
      break;
    case Token::Read: {
      char kind = r.wantsNumber ? 'N' : 'S';
      f.Byte(kind);
      r.wantsNumber = kind == 'N';
      break;
    }
    case Token::Write:
      DescribeWritten(f, r);
      break;
    default:
      break;
  }
}

// A code, a number, and a text that has it too where it is longer.
std::string ListAnswer(const ListRequest& r) {
  if (r.verb == Token::Find) return r.found;
  FieldWriter answer(kOwnLevel);
  answer.Byte(r.code);
  answer.Short(r.foundNumber ? ToInt32(*r.foundNumber) : 0);
  answer.Rest(r.foundNumber ? NumberToText({}, {}, *r.foundNumber) : r.found);
  return std::move(answer.bytes);
}

void TakeListAnswer(std::string_view bytes, ListRequest& r) {
  if (r.verb == Token::Find) {
    r.found = bytes;
    return;
  }
  FieldReader answer(bytes);
  answer.Byte(r.code);
  Number number = answer.Short();
  r.found = answer.Rest();
  if (!r.wantsNumber) return;
  if (!r.found.empty() && !ParseNumber({}, r.found, number)) Fail(Error::ValueKind);
  r.foundNumber = number;
}

// --- Grids ---

constexpr Letter kGridVerbs[] = {
    {int(Token::None), '$'},   {int(Token::Add), 'a'},     {int(Token::Auto), 'A'},
    {int(Token::Clear), 'c'},  {int(Token::Delete), 'd'},  {int(Token::Select), '!'},
    {int(Token::Lock), 'L'},   {int(Token::Unlock), 'U'},  {int(Token::Goto), 'G'},
    {int(Token::Remove), '-'}, {int(Token::Disable), 'D'}, {int(Token::Enable), 'E'},
    {int(Token::Show), 's'},   {int(Token::Hide), 'h'},    {int(Token::SetFocus), 'S'},
    {int(Token::Find), 'F'},   {int(Token::Load), '='},    {int(Token::Read), 'R'},
    {int(Token::Write), 'W'}};
constexpr Letter kSelectVerbs[] = {{int(Token::None), ' '},
                                   {int(Token::Read), 'R'},
                                   {int(Token::Next), 'N'},
                                   {int(Token::Reset), 'r'}};

template <class Fields>
void Describe(Fields& f, GridRequest& r) {
  f.Short(r.number);
  GridCells& cells = r.cells;
  switch (r.verb) {
    case Token::None: {
      char separator = r.separator.value_or('\0');
      Describe(f, r.area);
      f.Byte(r.key);
      f.Byte(separator);
      if (separator) r.separator = separator;
      for (std::string* text : {&r.format, &r.options, &r.font, &r.message, &r.tip}) f.Text(*text);
      if (f.level >= kLevelWithMenus) f.Short(r.menuValue);
      if (f.level >= kLevelWithNames) f.Text(r.spokenName);
      return;
    }
    case Token::Select: {
      char then = LetterOf(kSelectVerbs, static_cast<int>(r.then));
      f.Byte(then);
      r.then = static_cast<Token>(MeaningOf(kSelectVerbs, then));
      if (r.then != Token::None) return;
      [[fallthrough]];
    }
    case Token::Clear:
    case Token::Lock:
    case Token::Unlock:
      for (int* part : {&cells.column, &cells.row, &cells.columns, &cells.rows}) f.Short(*part);
      return;
    case Token::SetFocus:
      f.Short(r.focusValue);
      return;
    case Token::Read: {
      char then = r.then == Token::Next ? 'N' : ' ';
      f.Byte(then);
      return;
    }
    case Token::Add:
    case Token::Delete:
    case Token::Goto:
    case Token::Find:
    case Token::Load:
    case Token::Write: {
      f.Short(cells.column);
      f.Short(cells.row);
      if (r.verb != Token::Load && r.verb != Token::Write) return;
      std::string text = r.text.value_or("");
      f.Text(text);
      r.text = text;
      return;
    }
    default:
      return;
  }
}

bool HasAnswer(const GridRequest& r) {
  return r.verb == Token::Read || r.verb == Token::Find ||
         (r.verb == Token::Select && (r.then == Token::Read || r.then == Token::Next));
}

template <class Fields>
void DescribeAnswer(Fields& f, GridRequest& r) {
  if (r.verb == Token::Read) f.Byte(r.code);
  if (r.verb != Token::Find) {
    f.Short(r.cells.column);
    f.Short(r.cells.row);
  }
  f.Rest(r.found);
}

}  // namespace

void RemoteControls::Do(GridRequest& request) {
  FieldsWithPictures fields(in_, *link_);
  Describe(fields, request);
  const char verb = LetterOf(kGridVerbs, static_cast<int>(request.verb));
  if (!HasAnswer(request)) return link_->Tell(in_, 'G', verb, fields);
  std::string bytes = link_->Ask('G', verb, fields);
  // Old clients give a selected cell in two bytes.
  if (request.verb == Token::Select && bytes.size() == 2) bytes = {0, bytes[0], 0, bytes[1]};
  FieldReader answer(bytes);
  DescribeAnswer(answer, request);
}

namespace {

// --- Charts ---

constexpr char kChartLetter = 'a';

// Numbers travel as texts, with a letter that tells them apart.
template <class Fields>
void DescribeKind(Fields& f, bool& isNumber) {
  char kind = isNumber ? 'N' : 'S';
  f.Byte(kind);
  isNumber = kind == 'N';
}

template <class Fields>
void Describe(Fields& f, ChartRequest& r) {
  f.Short(r.number);
  if (r.verb == Token::Find || r.verb == Token::Write) {
    for (int* part : {&r.element.set, &r.element.point})
      f.level >= kLevelWithManyPoints ? f.Long(*part) : f.Short(*part);
  }
  if (r.verb == Token::None) {
    char separator = r.separator.value_or('\0');
    Describe(f, r.area);
    f.Byte(separator);
    if (separator) r.separator = separator;
    for (std::string* text : {&r.format, &r.options, &r.font, &r.message, &r.tip}) f.Text(*text);
    if (f.level >= kLevelWithMenus) f.Short(r.menuValue);
  } else if (r.verb == Token::Find || r.verb == Token::Read) {
    DescribeKind(f, r.wantsNumber);
  } else if (r.verb == Token::Load || r.verb == Token::Write) {
    bool isNumber = r.value.has_value();
    std::string text = isNumber ? NumberToText({}, {}, *r.value) : r.text.value_or("");
    if (r.verb == Token::Write) DescribeKind(f, isNumber);
    f.Text(text);
    if (isNumber && !ParseNumber({}, text, r.value.emplace())) Fail(Error::ValueKind);
    if (!isNumber) r.text = text;
  }
}

}  // namespace

void RemoteControls::Do(ChartRequest& request) {
  FieldsWithPictures fields(in_, *link_);
  Describe(fields, request);
  const char verb = LetterOf(kVerbs, static_cast<int>(request.verb));
  if (request.verb != Token::Read && request.verb != Token::Find)
    return link_->Tell(in_, kChartLetter, verb, fields);
  TakeListAnswer(link_->Ask(kChartLetter, verb, fields), request);
  if (request.verb == Token::Find && request.wantsNumber &&
      !ParseNumber({}, request.found, request.foundNumber.emplace()))
    Fail(Error::ValueKind);
}

// --- Scroll bars and links ---

namespace {

constexpr Letter kBars[] = {{kVerticalBar, '|'}, {kHorizontalBar, '-'}};
constexpr Letter kLinkVerbs[] = {{int(Token::Return), '+'},
                                 {int(Token::Remove), '-'},
                                 {int(Token::Disable), 'D'},
                                 {int(Token::Enable), 'E'}};
constexpr char kLinkLetter = '~';

template <class Fields>
void Describe(Fields& f, ScrollBarRequest& r) {
  f.Short(r.number);
  if (r.verb == Token::None) {
    Describe(f, r.area);
    f.Text(r.options);
    if (f.level >= kLevelWithNames) f.Text(r.spokenName);
  } else if (r.verb == Token::Read) {
    for (int* part : {&r.maximum, &r.page, &r.line}) f.Long(*part);
  } else if (r.verb == Token::Write) {
    for (int* part : {&r.value, &r.maximum}) f.Long(*part);
  }
}

template <class Fields>
void Describe(Fields& f, LinkRequest& r) {
  f.Short(r.from);
  f.Short(r.to);
  if (r.verb == Token::Return) f.Short(r.value);
}

}  // namespace

// Controls that only other clients have: the one of this system refuses them.
void RemoteControls::Do(ClientControlRequest& request) {
  FieldsWithPictures fields(in_, *link_);
  fields.Short(request.number);
  const bool asks = request.verb == Token::Read || request.verb == Token::Defctl;
  if (request.verb == Token::None) {
    Describe(fields, request.area);
    fields.Byte(request.key);
    fields.Short(request.setting);
    for (const std::string* text :
         {&request.type, &request.content, &request.options, &request.table, &request.message})
      fields.Text(*text);
  } else if (request.verb == Token::Load) {
    fields.Short(request.item);
    fields.TextOrNone(request.text);
  } else if (asks || request.verb == Token::Write) {
    fields.Short(request.item);
    fields.Short(request.part);
    if (request.verb != Token::Defctl) fields.Text(request.itemName);
    if (request.verb != Token::Read) fields.TextOrNone(request.text);
  }
  const char verb =
      request.verb == Token::Defctl ? kDefines : LetterOf(kVerbs, static_cast<int>(request.verb));
  if (!asks) return link_->Tell(in_, 'V', verb, fields);
  request.answer = link_->Ask('V', verb, fields);
}

void RemoteControls::Do(ScrollBarRequest& request) {
  FieldWriter fields = link_->Fields();
  Describe(fields, request);
  const char kind = LetterOf(kBars, request.kind);
  const char verb = LetterOf(kVerbs, static_cast<int>(request.verb));
  if (request.verb != Token::Read) return link_->Tell(in_, kind, verb, fields);
  request.value = FieldReader(link_->Ask(kind, verb, fields)).Long();
}

void RemoteControls::Do(const LinkRequest& request) {
  FieldWriter fields = link_->Fields();
  LinkRequest described = request;
  Describe(fields, described);
  link_->Tell(in_, kLinkLetter, LetterOf(kLinkVerbs, static_cast<int>(request.verb)), fields);
}

void RemoteControls::Do(ButtonRequest& request) {
  FieldsWithPictures fields(in_, *link_);
  Describe(fields, request);
  char kind = LetterOf(kKinds, request.kind);
  if (request.isGlobal) kind = static_cast<char>(kind | 0x20);
  char verb = LetterOf(kSwitches, static_cast<int>(request.verb));
  if (!verb) verb = LetterOf(kVerbs, static_cast<int>(request.verb));
  if (request.verb == Token::None && fields.level == 0) verb = 'C';
  if (request.verb == Token::Read) {
    request.answer = link_->Ask(kind, verb, fields);
    if (request.answer.empty()) request.answer.assign(1, '\0');
  } else {
    link_->Tell(in_, kind, verb, fields);
  }
}

void RemoteControls::Do(ListRequest& request) {
  if (request.verb == Token::None) {
    withPictures_.erase(request.number);
    if (request.format.find("{}") != request.format.npos) withPictures_.insert(request.number);
  }
  FieldsWithPictures fields(
      in_, *link_,
      withPictures_.contains(request.number) ? PicturePlaces::kInFields : PicturePlaces::kInBraces);
  Describe(fields, request);
  const char kind = LetterOf(kKinds, request.kind);
  const char verb = LetterOf(kVerbs, static_cast<int>(request.verb));
  if (!kind) Fail(Error::NotAvailable);
  if (request.verb == Token::Read || request.verb == Token::Find) {
    TakeListAnswer(link_->Ask(kind, verb, fields), request);
  } else {
    link_->Tell(in_, kind, verb, fields);
  }
}

void RemoteControls::Do(Token verb, const std::vector<ListedControl>& list) {
  FieldWriter entries = link_->Fields(), fields = link_->Fields();
  for (const ListedControl& control : list) {
    entries.Short(control.number);
    entries.Byte(control.member);
  }
  fields.Text(entries.bytes);
  link_->Tell(in_, LetterOf(kListVerbs, static_cast<int>(verb)), ' ', fields);
}

void RemoteControls::Renumber(int from, int to) {
  FieldWriter pair = link_->Fields(), fields = link_->Fields();
  pair.Short(from);
  pair.Short(to);
  fields.Text(pair.bytes);
  for (int then : {0, 0, 0}) fields.Short(then);  // SHOW and HIDE follow by themselves
  link_->Tell(in_, 'n', 'C', fields);
}

void RemoteControls::Focus(int number, bool again) {
  FieldWriter fields = link_->Fields();
  fields.Short(number);
  link_->Tell(in_, 'S', again ? kAgain : ' ', fields);
}

int RemoteControls::Focused() {
  return FieldReader(link_->Ask('S', 'R', link_->Fields())).Short();
}

// --- The client's side ---

namespace {

template <class Request>
void Answer(RemoteCall& call, Request& request, Token verb) {
  request.verb = verb;
  Describe(call.fields, request);
  ControlsOf(call.in).Do(request);
}

template <int kKind, bool kIsGlobal>
void AnswerButton(RemoteCall& call) {
  ButtonRequest request;
  request.kind = kKind;
  request.isGlobal = kIsGlobal;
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
  if (request.wantsNumber && !request.foundNumber) Fail(Error::ValueKind);
  if (request.verb == Token::Read || request.verb == Token::Find) call.answer = ListAnswer(request);
}

// Grids and charts are drawn.
void NeedWindow(RemoteCall& call) {
  if (ControlsOf(call.in).terminal().kind() != Terminal::Kind::kWindow) Fail(Error::NotAvailable);
}

void AnswerGrid(RemoteCall& call) {
  NeedWindow(call);
  GridRequest request;
  request.kind = kGrid;
  request.verb = static_cast<Token>(MeaningOf(kGridVerbs, call.code));
  Describe(call.fields, request);
  ControlsOf(call.in).Do(request);
  if (!HasAnswer(request)) return;
  FieldWriter answer(kOwnLevel);
  DescribeAnswer(answer, request);
  call.answer = std::move(answer.bytes);
}

void AnswerChart(RemoteCall& call) {
  NeedWindow(call);
  ChartRequest request;
  request.kind = kChart;
  request.verb = static_cast<Token>(MeaningOf(kVerbs, call.code));
  Describe(call.fields, request);
  ControlsOf(call.in).Do(request);
  if (request.verb == Token::Read) call.answer = ListAnswer(request);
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
  answer.Long(request.value);
  call.answer = std::move(answer.bytes);
}

void AnswerLink(RemoteCall& call) {
  LinkRequest request;
  request.verb = static_cast<Token>(MeaningOf(kLinkVerbs, call.code));
  Describe(call.fields, request);
  ControlsOf(call.in).Do(request);
}

template <Token kVerb>
void AnswerSwitch(RemoteCall& call) {
  std::vector<ListedControl> list;
  for (FieldReader entries(call.fields.Text()); !entries.AtEnd();) {
    const int number = entries.Short();
    list.push_back({number, entries.Byte()});
  }
  ControlsOf(call.in).Do(kVerb, list);
}

void AnswerRename(RemoteCall& call) {
  for (FieldReader entries(call.fields.Text()); !entries.AtEnd();) {
    const int from = entries.Short();
    ControlsOf(call.in).Renumber(from, entries.Short());
  }
}

void AnswerFocus(RemoteCall& call) {
  Controls& controls = ControlsOf(call.in);
  if (call.code != 'R') return controls.FocusOn(call.fields.Short(), call.code == kAgain);
  FieldWriter answer(kOwnLevel);
  answer.Short(controls.FocusedNumber());
  call.answer = std::move(answer.bytes);
}

}  // namespace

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
