// SELECT ... NEXT RECORD: runs a part of the program once for each record of a file.
#include <ranges>

#include "channels/field_list.h"
#include "channels/loop_positions.h"
#include "channels/side_effects.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/trace.h"
#include "channels/trigger.h"
#include "core/code.h"
#include "core/executed_text.h"
#include "core/parameter_names.h"
#include "core/ports.h"

namespace vlt {
namespace {

constexpr size_t kMostKeyParts = 32;

enum class Gives : uint8_t { kFields, kWholeRecord, kKey };

// An open loop.
struct Selection final : SelectionLoop {
  Selection(Interpreter& i, Line& l) : in(i), line(l) {}
  ~Selection() override { LeaveFile(); }
  // Called when an error keeps the loop from beginning.
  void LeaveFile() {
    if (!std::exchange(opened, false)) return;
    StateOf(in).leftOpen.push_back(number);
    isPrepared = isOnItsWay = false;
  }

  Interpreter& in;
  Line& line;                             // of the SELECT
  std::shared_ptr<StoredFieldList> list;  // its fields; none: the channel's own
  const uint8_t* condition = nullptr;     // WHERE; null for none
  std::string recordName;
  Gives gives = Gives::kFields;
  Request options;
  std::vector<std::string> texts;   // of these
  std::optional<std::string> file;  // FROM, where that is no channel
  std::optional<Value> wantedKey;   // KNO=,
  std::string keyName;              // and its string
  std::vector<std::string> beginParts, endParts;
  uint32_t behind = 0;  // end of all that, in the line

  bool isPrepared = false;  // the members below are known
  int number = 0;
  bool opened = false;  // by the loop, and closed with it
  int key = -1;
  std::optional<std::string> begin, end;
  bool isOnItsWay = false;  // a record has been processed
  bool hasBegun = false;    // the SELECT statement itself has ended
  std::string record;       // the one read last
  std::shared_ptr<LoopPosition> position;
};

// Exists while the loop reads, evaluates its condition and assigns its fields.
class Fetching {
 public:
  explicit Fetching(const Selection& s) : selection_(s) { Set(true, false); }
  ~Fetching() { Set(false, isOver_); }
  void SetHasRecord(bool hasRecord) { hasRecord_ = hasRecord; }
  void End() { isOver_ = true; }
  Fetching(const Fetching&) = delete;

 private:
  void Set(bool isFetching, bool hasFetched) {
    LoopPosition* const position = selection_.position.get();  // none once the program has ended
    if (!position) return;
    position->isFetching = isFetching;
    position->hasFetched = hasFetched;
    position->awaitsRetry = hasRecord_ && !hasFetched;
  }
  const Selection& selection_;
  bool hasRecord_ = false, isOver_ = false;
};

Request RequestFor(Selection& s, Channel& channel) {
  Request r;
  r.channel = &channel;
  r.number = s.number;
  r.statement = Token::Read;
  r.step = s.in.step;
  r.busy.seconds = s.in.parameters[param::kBusyRetries];
  r.keyNumber = s.key;
  // A READ in the body may have chosen another key for the channel, and one in a trigger program still can.
  if (s.position) {
    r.loop = s.position->number;
    if (channel.defaultKey != s.position->key || !channel.trigger.empty())
      r.keyNumber = s.position->key;
  }
  r.separator = channel.separator;
  if (s.end) r.lastKey = *s.end;
  r.recordName = s.recordName.empty() ? channel.recordName : s.recordName;
  r.behind = s.behind;
  return r;
}

Answer ReadNext(Selection& s, std::string_view& record) {
  Request& r = CurrentRequest(s.in);
  if (!s.isOnItsWay && s.begin) {
    r.by = RecordBy::kKey;
    r.key = *s.begin;
    r.isBegin = true;
    PositionsOf(s.in).Moves(s.in, *r.channel);
    Answer answer = r.channel->MoveToKey(r);
    if (answer == Answer::kDone) answer = ReadRecord(s.in, r, record);
    if (answer != Answer::kNoRecord) return answer;
    r.by = RecordBy::kOrder;
    r.key = {};
    r.isBegin = false;
  }
  return ReadRecord(s.in, r, record);
}

}  // namespace

std::string KeyInHand(Interpreter& in) {
  Request r = CurrentRequest(in);
  r.by = RecordBy::kOrder;
  if (auto answer = RunTrigger(in, *r.channel, Label::kPreKec)) {
    if (!answer->IsText()) RaiseError(in, Error::ValueKind);
    return std::string(answer->text);
  }
  std::string_view key;
  LiveChannel(in, r).Key(r, KeyOf::kCurrent, key);
  return std::string(key);
}

namespace {

// The earlier records have been processed, so a retry continues after them. But until the body runs for the first time,
// a SELECT that names its first record, or opens the file itself, begins there again, and its functions do so, too.
void BeginRecord(const Selection& s) {
  SideEffects& sideEffects = SideEffectsOf(s.in);
  const bool goesOn = s.hasBegun || (s.isOnItsWay && !s.begin && !s.file);
  if (goesOn || sideEffects.AreMany(s.in)) sideEffects.Begin(s.in);
}

// Moves the channel back to the loop's record: a trigger or a function may have read others.
void GoToRecord(const Selection& s) {
  if (!s.position || (!s.position->back && !s.position->followsChannel)) return;
  s.position->mustReturn = true;
  Channel* const channel = FindChannel(s.in, s.number);
  if (!channel) return;
  channel->BeginAtLoopRecord();
  LoopsOf(s.in).GoBack(*channel, *s.position);
}

// The body may have closed the channel and opened another one with its number.
void TakePosition(Selection& s) {
  const Channel* const channel = FindChannel(s.in, s.number);
  if (!channel || (s.position && s.position->serial == channel->serial)) return;
  s.position = LoopsOf(s.in).Begin(*channel, s.key >= 0 ? s.key : channel->defaultKey);
}

// Reads up to the next record that is wanted, and assigns its fields to the variables. Returns false at the end.
// `before`: the statement was interrupted while it waited for the record.
bool Fetch(const std::shared_ptr<SelectionLoop>& loop, const SideEffectPtr& before) {
  Selection& s = static_cast<Selection&>(*loop);
  Interpreter& in = s.in;
  TakePosition(s);
  Fetching fetching(s);
  bool isLabelOver = before && before->request.isLabelOver;
  for (;; s.isOnItsWay = true) {
    Channel* channel = FindChannel(in, s.number);
    if (!channel) return false;
    BeginRecord(s);
    fetching.SetHasRecord(false);
    RequestGuard guard(in);
    CurrentRequest(in) = RequestFor(s, *channel);
    CurrentRequest(in).isLabelOver = std::exchange(isLabelOver, false);
    const Holding holding(CurrentRequest(in), {.selection = &loop});
    std::string_view record;
    if (ReadNext(s, record) != Answer::kDone) return false;
    // Code that runs for the record's fields may do anything on the channel.
    record = s.record = record;
    fetching.SetHasRecord(true);
    GoToRecord(s);
    std::string key;
    const bool mayBeBeyond = s.end && !LiveChannel(in, CurrentRequest(in)).StopsAtLastKey();
    if (mayBeBeyond || s.gives == Gives::kKey) key = KeyInHand(in);
    const int keyNumber = CurrentRequest(in).keyNumber;
    if (mayBeBeyond && LiveChannel(in, CurrentRequest(in)).IsBeyond(keyNumber, key, *s.end))
      return false;
    Cursor list = s.list->In(in);
    CurrentRequest(in).wholeRecord = s.gives != Gives::kFields;
    AssignFields(in, list, CurrentRequest(in), s.gives == Gives::kKey ? key : record);
    if (s.condition && Cursor(in, s.line, s.condition).Number().IsZero()) continue;
    GoToRecord(s);
    fetching.End();
    return s.isOnItsWay = true;
  }
}

std::vector<std::string> ReadKeyParts(Interpreter& in, Cursor& c) {
  std::vector<std::string> parts;
  do parts.emplace_back(c.Text());
  while (c.Accept(Token::Colon));
  if (parts.size() > kMostKeyParts) RaiseError(in, Error::Length);
  return parts;
}

std::optional<std::string> JoinParts(Channel& channel, int key,
                                     const std::vector<std::string>& parts) {
  if (parts.empty()) return std::nullopt;
  if (parts.size() == 1) return parts[0];
  const std::vector<std::string_view> views(parts.begin(), parts.end());
  return std::string(channel.JoinKey(key < 0 ? channel.defaultKey : key, views));
}

Channel& UseChannel(Interpreter& in, const Selection& s) {
  Channel& channel = NeedChannel(in, s.number);
  if (channel.owner && channel.owner != in.objects->Current()) RaiseError(in, Error::NotAllowed);
  if (s.list->Items().empty() && !channel.fieldList) RaiseError(in, Error::NoLayout);
  return channel;
}

Channel& OpenSource(Interpreter& in, const std::shared_ptr<SelectionLoop>& loop) {
  Selection& s = static_cast<Selection&>(*loop);
  Request request = s.options;
  request.channel = nullptr;
  request.step = in.step;
  request.number = FreeChannelNumber(in, 1, MostUserChannel(in));
  if (request.number < 0) RaiseError(in, Error::Channel);
  Channel* opened = nullptr;
  {
    CurrentRequest(in) = request;
    const Holding holding(CurrentRequest(in), {.selection = &loop});
    RunOrRetryWhileBusy(in, [&] { opened = &OpenNamed(in, request, *s.file, {}); });
  }
  Channel& channel = *opened;
  s.number = request.number;
  s.opened = true;
  if (Traces(in, kTraceOpens)) TracePath(in, "Select file:", channel.path);
  if (s.list->Items().empty()) {
    channel.fieldList = channel.ownList;
    if (!channel.fieldList) RaiseError(in, Error::NoLayout);
  }
  CheckTriggerProgram(in, channel);
  return channel;
}

// Reads the fields, up to REC= or FROM. None, or a * alone, means the file's own list; in a list, a * skips a field.
std::shared_ptr<StoredFieldList> ReadSelectedItems(Interpreter& in, Cursor& c) {
  const uint8_t* items = c.Code();
  if (c.Accept(Token::Star) && (c.At(Token::OptRec) || c.At(Token::WordFrom))) items = c.Code();
  while (!c.At(Token::OptRec) && !c.At(Token::WordFrom)) {
    if (c.AtEnd()) RaiseError(in, Error::NoProgram);
    c.Move(SkipToken(c.Code(), c.InLine().End()));
  }
  return std::make_shared<StoredFieldList>(std::string_view(reinterpret_cast<const char*>(items),
                                                            static_cast<size_t>(c.Code() - items)));
}

void CloseOpened(Interpreter& in, int number) {
  if (Channel* channel = FindChannel(in, number))
    CatchError(in, [&] { CloseChannel(in, *channel); });
}

}  // namespace

void EndSelection(SelectionLoop& loop) {
  Selection& s = static_cast<Selection&>(loop);
  s.position.reset();
  if (std::exchange(s.opened, false)) CloseOpened(s.in, s.number);
}

void CloseLeftOpen(Interpreter& in) {
  const RequestGuard guard(in);
  for (const int number : std::exchange(StateOf(in).leftOpen, {})) CloseOpened(in, number);
}

namespace {

// Evaluates the values of the statement. Returns null if the program continues elsewhere.
std::shared_ptr<Selection> ReadSelection(Interpreter& in, Cursor& c) {
  auto selection = std::make_shared<Selection>(in, c.InLine());
  Selection& s = *selection;
  if (c.Accept(Token::Record))
    s.gives = Gives::kWholeRecord;
  else if (c.Accept(Token::Hash))
    s.gives = Gives::kKey;
  if (!ReadChannelClause(in, c, Token::Open)) return nullptr;
  s.options = CurrentRequest(in);

  s.list = ReadSelectedItems(in, c);
  if (c.Accept(Token::OptRec)) s.recordName = ReadRecordName(in, c);
  if (!c.At(Token::WordFrom)) RaiseError(in, Error::NoProgram);
  c.Take();
  const Value source = c.Any();
  if (source.IsText()) {
    s.file = source.text;
  } else {
    s.number = ToInt32(source.number) & 0xFFFF;
    if (Channel* channel = FindChannel(in, s.number))
      PositionsOf(in).Moves(in, *channel);  // the handler of an error in the keys may move it
  }
  c.ErrClause();
  if (c.Accept(Token::OptKno)) {
    s.wantedKey = c.Any();
    if (s.wantedKey->IsText()) s.wantedKey->text = s.keyName = s.wantedKey->text;
  }
  if (c.Accept(Token::Begin)) s.beginParts = ReadKeyParts(in, c);
  if (c.Accept(Token::End)) s.endParts = ReadKeyParts(in, c);
  c.ErrClause();
  if (c.Accept(Token::WordWhere)) {
    s.condition = c.Code();
    c.Skip();
    c.ErrClause();
  }
  s.options.behind = s.behind = static_cast<uint32_t>(c.Code() - c.InLine().Begin());
  KeepTexts(s.options, s.texts);
  return selection;
}

// Evaluates the keys, which requires the open channel.
void Prepare(Interpreter& in, const std::shared_ptr<SelectionLoop>& loop) {
  Selection& s = static_cast<Selection&>(*loop);
  Channel& channel = s.file ? OpenSource(in, loop) : UseChannel(in, s);
  if (s.wantedKey) s.key = KeyNumber(in, &channel, *s.wantedKey);
  const bool needsKeys = !s.beginParts.empty() || !s.endParts.empty() || s.gives == Gives::kKey;
  if (needsKeys && !channel.kind.hasKeys) {
    const std::optional<FileInfo> file = channel.Info();
    const bool isFolder = file && file->kind == FileKind::kFolder;
    RaiseErrorWithHint(
        in, Error::NotAllowed,
        PathFromHere(channel.path) + (isFolder ? ": it is a folder" : ": it has no keys"));
  }
  s.begin = JoinParts(channel, s.key, s.beginParts);
  s.end = JoinParts(channel, s.key, s.endParts);
  s.isPrepared = true;
}

// GOTO leaves a loop open. If the same SELECT begins again in this subroutine, nothing returns to the loop that was
// left, so that loop and those inside it give up their positions. Otherwise each record would take longer with each
// such loop.
void ForgetLeftLoops(const Selection& s) {
  const Level& level = *s.in.level;
  size_t inner = 0;  // number of SELECT loops inside the one that was left
  for (const auto& loop : level.selections | std::views::reverse) {
    const Selection& open = static_cast<const Selection&>(*loop);
    if (!open.position) return;  // it was left before
    if (&open.line == &s.line && open.behind == s.behind) break;
    ++inner;
  }
  if (inner == level.selections.size()) return;
  // This search comes last, because `frames` may also contain thousands of FOR loops that were left.
  size_t passed = 0;
  for (const ControlFrame& frame : level.frames | std::views::reverse) {
    if (frame.kind == FrameKind::Gosub || frame.kind == FrameKind::Function) return;
    if (frame.kind == FrameKind::Selection && passed++ == inner) break;
  }
  for (const auto& left : level.selections | std::views::reverse | std::views::take(inner + 1))
    static_cast<Selection&>(*left).position.reset();
}

void SelectStatement(Interpreter& in, Cursor& c) {
  RequireProgram(in);
  const SideEffectPtr before = SideEffectsOf(in).Interrupted(in);
  const std::shared_ptr<SelectionLoop> loop =
      before && before->selection ? before->selection : ReadSelection(in, c);
  if (!loop) return;
  Selection& s = static_cast<Selection&>(*loop);
  c.Move(c.InLine().Begin() + s.behind);
  // An interrupted statement may never be retried.
  struct Beginning {
    Selection& s;
    bool isOver = false;
    ~Beginning() {
      if (isOver) return;
      s.LeaveFile();
      s.position.reset();
    }
  } beginning{s};
  if (!s.isPrepared) Prepare(in, loop);
  ForgetLeftLoops(s);
  const bool hasBegun = Fetch(loop, before);
  beginning.isOver = true;
  if (hasBegun) {
    s.hasBegun = true;
    PushFrame(in, FrameKind::Selection, StepAfter(in, c.InLine(), c.Code()));
    in.level->selections.push_back(loop);
    return;
  }
  EndSelection(s);
  CodePlace behind = FindBlockEnd(in, {&c.InLine(), c.Code()}, Token::Next, Token::Select);
  in.jump = StepAt(in, *behind.line, behind.code);
}

void NextStatement(Interpreter& in, Cursor& c) {
  c.Expect(Token::Record);
  RequireLoop(in, InnermostLoop(in), FrameKind::Selection, Error::NoStructure);
  CloseInnerLoops(in, *in.step, FrameKind::Selection);
  const auto& frames = in.level->frames;
  const std::shared_ptr<SelectionLoop> loop = in.level->selections.back();
  if (Fetch(loop, SideEffectsOf(in).Interrupted(in)))
    (c.InLine().executed ? c.InLine().executed->behind : in.jump) = frames.back().back;
  else
    PopFrame(in);
}

}  // namespace

void RegisterSelectStatements(Interpreter& in) {
  in.handlers.Set(Token::Select, SelectStatement);
  in.handlers.Set(Token::Next, NextStatement);
}

}  // namespace vlt
