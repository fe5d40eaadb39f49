/*
 * Sends control statements to the client that displays the controls. A typical Do function lets
 * Describe write the request's fields, looks up letters for kind and verb, and hands them to the
 * link: Tell if there is no result, Ask if an answer has to be put into the request. READ of
 * buttons and lists tries the values reported by the client first. Two memories outlast a request:
 * which lists were created with pictures, and which texts were recently read from multi-line
 * fields.
 */
#include "controls/remote_controls.h"

#include "controls/read_values.h"
#include "controls/remote_fields.h"
#include "devices/remote/pictures.h"

namespace vlt::gui {

RemoteControls::RemoteControls(Controls& controls, std::shared_ptr<RemoteLink> link)
    : controls_(controls), link_(std::move(link)) {
  // The cast gives null for a link of another class. values_ then stays null, as it does for a
  // client that doesn't report values, and READ has to ask.
  auto* client = dynamic_cast<ClientLink*>(link_.get());
  if (client && client->TellsValues())
    values_ = std::make_unique<ClientValueCache>(controls, *client);
}

// Defined here because the header just declares ClientValueCache, and unique_ptr needs the
// complete type to delete it.
RemoteControls::~RemoteControls() = default;

Interpreter& RemoteControls::in() const {
  return *controls_.interpreter;
}

void RemoteControls::ForgetValues() {
  if (values_) values_->ForgetAll();
}

void RemoteControls::Do(ButtonRequest& request) {
  FieldsWithPictures fields(in(), *link_);
  Describe(fields, request);
  char kind = LetterOf(kKinds, request.kind);
  // Setting bit 0x20 turns an ASCII capital into a small letter: a global 'B' (0x42) is sent as
  // 'b' (0x62).
  if (request.isGlobal) kind = static_cast<char>(kind | 0x20);
  // ON and OFF are in kSwitches; for other verbs the zero from LetterOf leads on to kVerbs.
  char verb = LetterOf(kSwitches, static_cast<int>(request.verb));
  if (!verb) verb = LetterOf(kVerbs, static_cast<int>(request.verb));
  if (request.verb == Token::None && fields.level == 0) verb = 'C';
  if (request.verb == Token::Read) {
    if (values_ && values_->Read(request, kind, fields)) return;
    request.answer = link_->Ask(kind, verb, fields);
    // An empty answer becomes one zero byte, so that a READ that had to ask leaves at least one
    // character.
    if (request.answer.empty()) request.answer.assign(1, '\0');
  } else {
    link_->Tell(in(), kind, verb, fields);
  }
}

void RemoteControls::Do(ListRequest& request) {
  // The number may have belonged to an earlier list, so its old entry goes first. Later requests
  // need the entry because the format is sent only at creation.
  if (request.verb == Token::None) {
    withPictures_.erase(request.number);
    if (request.format.find("{}") != request.format.npos) withPictures_.insert(request.number);
  }
  FieldsWithPictures fields(
      in(), *link_,
      withPictures_.contains(request.number) ? PicturePlaces::kInFields : PicturePlaces::kInBraces);
  Describe(fields, request);
  const char kind = LetterOf(kKinds, request.kind);
  const char verb = LetterOf(kVerbs, static_cast<int>(request.verb));
  // LetterOf gives zero for a kind without a letter; such a request fails before anything is sent.
  if (!kind) Fail(Error::NotAvailable);
  constexpr std::string_view kRead = "READ";
  const bool isField = request.kind == kMultiLine;
  if (request.verb == Token::Read || request.verb == Token::Find) {
    const bool isTold =
        request.verb == Token::Read && values_ && values_->Read(request, kind, fields);
    if (!isTold) TakeListAnswer(link_->Ask(kind, verb, fields), request);
    // The text is noted even if it came from the cache, because a later WRITE of the same text
    // needn't be sent.
    if (isField && request.verb == Token::Read)
      link_->recentReads.Note(request.number, kRead, request.found);
    return;
  }
  // Describe leaves `text` unset when a number is written, so numbers are sent in any case.
  const bool isWrittenBack = isField && request.verb == Token::Write && request.text &&
                             link_->recentReads.Contains(request.number, kRead, *request.text);
  if (!isWrittenBack) link_->Tell(in(), kind, verb, fields);
}

void RemoteControls::Do(GridRequest& request) {
  FieldsWithPictures fields(in(), *link_);
  Describe(fields, request);
  const char verb = LetterOf(kGridVerbs, static_cast<int>(request.verb));
  if (!HasAnswer(request)) return link_->Tell(in(), 'G', verb, fields);
  // A two-byte answer 3, 7 becomes 0, 3, 0, 7, which DescribeAnswer reads as column 3 and row 7.
  std::string bytes = link_->Ask('G', verb, fields);
  // Older clients return a selected cell in two bytes.
  if (request.verb == Token::Select && bytes.size() == 2) bytes = {0, bytes[0], 0, bytes[1]};
  FieldReader answer(bytes);
  DescribeAnswer(answer, request);
}

void RemoteControls::Do(ChartRequest& request) {
  FieldsWithPictures fields(in(), *link_);
  Describe(fields, request);
  const char verb = LetterOf(kVerbs, static_cast<int>(request.verb));
  if (request.verb != Token::Read && request.verb != Token::Find)
    return link_->Tell(in(), kChartLetter, verb, fields);
  // For FIND, TakeListAnswer just stores the bytes, so a wanted number is parsed here.
  TakeListAnswer(link_->Ask(kChartLetter, verb, fields), request);
  if (request.verb == Token::Find && request.wantsNumber &&
      !ParseNumber({}, request.found, request.foundNumber.emplace()))
    Fail(Error::ValueKind);
}

void RemoteControls::Do(ScrollBarRequest& request) {
  FieldWriter fields = link_->Fields();
  Describe(fields, request);
  const char kind = LetterOf(kBars, request.kind);
  const char verb = LetterOf(kVerbs, static_cast<int>(request.verb));
  if (request.verb != Token::Read) return link_->Tell(in(), kind, verb, fields);
  request.value = FieldReader(link_->Ask(kind, verb, fields)).Long();
}

// Controls that only other clients have. This system's own client rejects them.
void RemoteControls::Do(ClientControlRequest& request) {
  FieldsWithPictures fields(in(), *link_);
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
    // READ sends the name without a text, DEFCTL the text without a name, and WRITE both.
    if (request.verb != Token::Defctl) fields.Text(request.itemName);
    if (request.verb != Token::Read) fields.TextOrNone(request.text);
  }
  const char verb =
      request.verb == Token::Defctl ? kDefines : LetterOf(kVerbs, static_cast<int>(request.verb));
  if (!asks) return link_->Tell(in(), 'V', verb, fields);
  request.answer = link_->Ask('V', verb, fields);
}

void RemoteControls::Do(const LinkRequest& request) {
  FieldWriter fields = link_->Fields();
  // Describe takes a changeable request because the same function also reads fields, hence the
  // copy.
  LinkRequest described = request;
  Describe(fields, described);
  link_->Tell(in(), kLinkLetter, LetterOf(kLinkVerbs, static_cast<int>(request.verb)), fields);
}

void RemoteControls::Do(Token verb, const std::vector<ListedControl>& list) {
  FieldWriter entries = link_->Fields(), fields = link_->Fields();
  // The entries are packed into a single text. The verb's letter takes the place of the kind, with
  // a blank as the second letter.
  for (const ListedControl& control : list) {
    entries.Short(control.number);
    entries.Byte(control.member);
  }
  fields.Text(entries.bytes);
  link_->Tell(in(), LetterOf(kListVerbs, static_cast<int>(verb)), ' ', fields);
}

void RemoteControls::Renumber(int from, int to) {
  FieldWriter pair = link_->Fields(), fields = link_->Fields();
  pair.Short(from);
  pair.Short(to);
  fields.Text(pair.bytes);
  for (int then : {0, 0, 0}) fields.Short(then);  // SHOW and HIDE are sent as separate requests
  link_->Tell(in(), 'n', 'C', fields);
}

void RemoteControls::Focus(int number, bool again) {
  FieldWriter fields = link_->Fields();
  fields.Short(number);
  link_->Tell(in(), 'S', again ? kAgain : ' ', fields);
}

int RemoteControls::Focused() {
  return FieldReader(link_->Ask('S', 'R', link_->Fields())).Short();
}

}  // namespace vlt::gui
