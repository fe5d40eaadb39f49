#include "devices/remote/distant_client.h"

#include <algorithm>

#include "base/characters.h"
#include "base/number_text.h"
#include "base/text.h"
#include "core/parameter_names.h"
#include "devices/remote/answers.h"
#include "devices/remote/pictures.h"
#include "devices/remote/remote_channel.h"

namespace vlt {
namespace {

constexpr int kHighestThere = 32000;
constexpr int kLevelWithKinds = 9;

bool IsValueOfControl(int64_t handle, std::string_view path) {
  if (path.ends_with('$')) path.remove_suffix(1);
  return handle > 0 && handle <= kHighestThere && EqualIgnoringCase(path, "Value");
}

}  // namespace

// Handles of objects on this machine are above those of controls or, with parameter '!R', below
// their negatives.
bool DistantClient::Has(int64_t handle) const {
  const bool isOurs = in_.parameters[param::kNegativeHandles] && handle < -kHighestThere;
  return handle <= kHighestThere && !isOurs;
}

// Gives the client the precision of this program. Otherwise objects there would round 1.2345 to 1.23.
void DistantClient::MatchPrecision() {
  const int precision = in_.arithmetic.EighteenDigits() ? -1 : in_.arithmetic.precision;
  if (precision_ == precision) return;
  RunRemotely(*link_, "PRECISION " + std::to_string(precision));
  precision_ = precision;
}

// The name of a string property ends with "$". Clients that aren't told the kind of the value don't
// know that.
FieldWriter DistantClient::Start(int64_t handle, std::string_view path, Kind kind) {
  if (handle < 0) MatchPrecision();  // controls don't round
  FieldWriter fields = link_->Fields();
  const bool knowsKinds = fields.level >= kLevelWithKinds;
  if (knowsKinds) fields.Byte(kind == Kind::Text ? 'S' : 'N');
  fields.Long(handle);
  if (!knowsKinds && path.ends_with('$')) path.remove_suffix(1);
  fields.Text(path);
  return fields;
}

std::string DistantClient::Read(int64_t handle, std::string_view path, Kind kind) {
  const FieldWriter fields = Start(handle, path, kind);
  std::string value = link_->Ask(fields.level < kLevelWithKinds ? 'A' : 'Y', 'R', fields);
  if (IsValueOfControl(handle, path))
    link_->recentReads.Note(static_cast<int>(handle), path, value);
  return value;
}

void DistantClient::Write(int64_t handle, std::string_view path, Kind kind,
                          std::string_view value) {
  if (IsValueOfControl(handle, path) &&
      link_->recentReads.Contains(static_cast<int>(handle), path, value))
    return;
  const bool isPicture = MapBytes(path, kLowerCase).find("bitmap") != path.npos;
  SendPicturesIn(in_, *link_, isPicture ? "{" + std::string(value) + "}" : value);
  FieldWriter fields = Start(handle, path, kind);
  fields.Text(value);
  link_->Tell(in_, fields.level < kLevelWithKinds ? 'A' : 'Y', 'W', fields);
}

int32_t DistantClient::New(std::string_view type, std::string_view arguments) {
  MatchPrecision();
  FieldWriter fields = link_->Fields();
  fields.Text(type);
  fields.Text(arguments);
  return FieldReader(link_->Ask('Y', 'a', fields)).Long();
}

int32_t DistantClient::ChangeReferences(int64_t handle, int by) {
  FieldWriter fields = link_->Fields();
  fields.Long(handle);
  fields.Long(by);
  return FieldReader(link_->Ask('Y', '#', fields)).Long();
}

void DistantClient::Drop(int64_t handle) {
  FieldWriter fields = link_->Fields();
  fields.Long(handle);
  link_->Tell(in_, 'Y', '-', fields);
}

void DistantClient::Execute(std::string_view statements) {
  MatchPrecision();
  RunRemotely(*link_, statements);
}

int32_t DistantMaker::Make(Interpreter& in, const NewObjectRequest& request) {
  constexpr std::string_view kThere = "[rmt]";
  const std::shared_ptr<RemoteLink>& link = RemoteStateOf(in).client;
  if (!BeginsIgnoringCase(request.name, kThere)) return 0;
  if (!link) RaiseError(in, Error::NoClass);
  FieldWriter fields = link->Fields();
  fields.Text(request.name.substr(kThere.size()));
  for (int32_t part : request.place) fields.Long(part);
  return FieldReader(link->Ask('Y', '$', fields)).Long();
}

// --- At the client: its own interpreter carries them out, as statements on variables that no program has ---

namespace {

// The plain name of a control's property needs no permission: it reveals no secret and does no
// harm.
void CheckPath(RemoteCall& call, int32_t handle, std::string_view path) {
  const bool isPlain = std::ranges::all_of(
      path, [](char c) { return IsLetter(c) || IsDigit(c) || c == '_' || c == '$' || c == '*'; });
  if (path.empty() || !isPlain || std::abs(int64_t{handle}) > kHighestThere)
    call.permissions.RunAnything();
}

Variable& Helper(Interpreter& in, Kind kind, std::string_view name) {
  return FindVariable(in, kind, name);
}

// In programs, whole arrays have another bracket.
std::string Statement(std::string_view path) {
  std::string text(path);
  for (size_t at; (at = text.find("[ALL]")) != text.npos;) text.replace(at, 5, "{ALL}");
  return text;
}

void AnswerHandle(RemoteCall& call) {
  FieldWriter answer(kOwnLevel);
  answer.Long(ToInt32(Helper(call.in, Kind::Number, "_V").number));
  call.answer = std::move(answer.bytes);
}

void ReadMember(RemoteCall& call) {
  const bool isText = call.fields.Byte() == 'S';
  const int32_t handle = call.fields.Long();
  const std::string_view path = call.fields.Text();
  CheckPath(call, handle, path);
  Helper(call.in, Kind::Number, "_H").number = handle;
  // A number variable would round to the precision of this end.
  RunStatement(call.in,
               isText ? "_V$=_H'" + Statement(path) : "_V$=STR(_H'" + Statement(path) + ")");
  call.answer = Helper(call.in, Kind::Text, "_V").text;
}

void WriteMember(RemoteCall& call) {
  const bool isText = call.fields.Byte() == 'S';
  const int32_t handle = call.fields.Long();
  const std::string_view path = call.fields.Text(), value = call.fields.Text();
  CheckPath(call, handle, path);
  Helper(call.in, Kind::Number, "_H").number = handle;
  if (isText) {
    Helper(call.in, Kind::Text, "_V").text = value;
  } else if (!ParseNumber(call.in.arithmetic, value, Helper(call.in, Kind::Number, "_V").number)) {
    Fail(Error::ValueKind);
  }
  RunStatement(call.in, "_H'" + Statement(path) + (isText ? "=_V$" : "=_V"));
}

void NewObject(RemoteCall& call) {
  call.permissions.RunAnything();
  const std::string type(call.fields.Text()), arguments = Statement(call.fields.Text());
  RunStatement(call.in, "_V=NEW(" + QuoteBasicString(type) + (arguments.empty() ? "" : ",") +
                            arguments + ")");
  AnswerHandle(call);
}

void DefineObject(RemoteCall& call) {
  call.permissions.RunAnything();
  const std::string name = QuoteBasicString(call.fields.Text());
  std::string place;
  for (int i = 0; i < 4; ++i)
    place += (i ? "," : "") + NumberToText({}, {}, {call.fields.Long(), 2});  // in hundredths
  RunStatement(call.in, "DEF OBJECT _V,@(" + place + ")," + name);
  AnswerHandle(call);
}

void CountReferences(RemoteCall& call) {
  Helper(call.in, Kind::Number, "_H").number = call.fields.Long();
  const int by = call.fields.Long();
  RunStatement(call.in, std::string("_V=REFERENCE(") +
                            (by > 0   ? "ADD"
                             : by < 0 ? "DROP"
                                      : "READ") +
                            " _H)");
  AnswerHandle(call);
}

void DropObject(RemoteCall& call) {
  Helper(call.in, Kind::Number, "_H").number = call.fields.Long();
  RunStatement(call.in, "DROP OBJECT _H");
}

}  // namespace

void RegisterObjectAnswers(Interpreter& in) {
  // The other end distinguishes them from its own by their sign.
  in.parameters[param::kNegativeHandles] = 1;
  SetAnswer(in, 'Y', 'R', ReadMember);
  SetAnswer(in, 'Y', 'W', WriteMember);
  SetAnswer(in, 'Y', 'a', NewObject);
  SetAnswer(in, 'Y', '$', DefineObject);
  SetAnswer(in, 'Y', '#', CountReferences);
  SetAnswer(in, 'Y', '-', DropObject);
}

}  // namespace vlt
