// Answers requests about files that another interpreter opens here. Their numbers at the other end
// are those of channels here.
//
//   F O  mode, record size, name, OPT=       opens: number, longest record, and the answer of f k. Mode: * for LOAD, I for
//                                            reading, L exclusive, P emptied, else a blank. F o and F ^: instead of the
//                                            answer of f k, the file's own field list, or its other one, as a line after
//                                            the space for its length. From level 14 on, RECORD_SIZE= and the field
//                                            separator follow OPT=
//   F C, F L, F U  number                    CLOSE, LOCK, UNLOCK
//   F R  options, KNO=                       reads: E is EXTRACT, F is FIND
//   F W  options, record                     writes: D a new record, as with a DOM=, U replaces one
//   F -  options                             REMOVE
//   F m  options, KNO=, number               moves by so many records, also backwards
//   F K  options, KNO=                       a key (blank C P F L N), IND( (I) or RNO( (R)
//   F p  number, text                        PRINT
//   F M  number, mnemonic, text              MNEMONIC
//   F d  number, key, + or -, value          DEFCTL, which needs a terminal
//   F B  name, bytes                         a whole file, such as a picture
//   f b, f n  number, item                   FIB(, FIN(
//   f k  number                              the field separator, the highest key number, whether it takes POSITION=, the
//                                            keys' names
//   f j  number, key, texts                  one string made of the values for the key's segments
//   f @  number                              the cell's shape (DeviceFacts::lineUnits), column and line
//   f f  number, which                       the names of fonts
//   f w  number, text, width, font           the width of a text, then its height; f h: that alone
//
// In all requests "f" except f k and f j, number 0 is the terminal.
//
// Options: the number; from level 10 on "*" with TIM= and SIZ= if one of them is given; K, I, # or
// a blank for what names the record; a letter for what to do; the key; the index. From level 14 on
// there is always a "+" instead of the "*", with everything that the channel and the statement have
// said: TIM= in hundredths or -1, SIZ=, for how many seconds to retry if the record is busy (4
// bytes each), the field separator, the current key number, whether reads respect locks, whether an
// event reads while the program that it interrupts has the channel's record, whether the record
// stays locked, and for SELECT whether the key begins its list, and the key that ends the list.
// From level 15 on there is a "&" instead, and the SELECT loops on the channel follow: how many are
// open, and for each, the outermost first, the number that identifies it (4 bytes) and that of its
// key; the number of the loop to whose record the channel returns before the request (4 bytes; 0:
// none); whether the innermost one is fetching a record, and whether it makes this request.
//
// The answers to R, W, -, m and K begin with FF FF, or with the number of an error in two bytes.
#include <algorithm>

#include "channels/callback_locks.h"
#include "channels/channels.h"
#include "channels/close.h"
#include "channels/field_list.h"
#include "channels/file_information.h"
#include "channels/loop_positions.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/update_logs.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "devices/remote/answers.h"
#include "drawing/canvas.h"
#include "drawing/mnemonic_stream.h"
#include "platform/signals.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

constexpr int kFirstNumber = 20000;  // called programs use those below
constexpr int kLook = 2;  // between two attempts at a busy record, in hundredths of a second
constexpr int kMostSeconds = 9999;  // for retries

Channel& ChannelOf(RemoteCall& call) {
  Channel* channel = FindChannel(call.in, call.fields.Short());
  if (!channel || channel->number < kFirstNumber) Fail(Error::Channel);
  return *channel;
}

int TakeSeparator(FieldReader& fields) {
  return std::clamp(fields.Short(), -1, 255);
}

// Adds what the peer has to know about a file to use it like one of its own.
void AppendFacts(FieldWriter& fields, const Channel& channel) {
  fields.Short(channel.separator);
  fields.Short(channel.highestKey);
  fields.Byte(channel.kind.takesPosition);
  for (const std::string& name : channel.keyNames) fields.Text(name);
}

void Open(RemoteCall& call) {
  Interpreter& in = call.in;
  const char mode = static_cast<char>(call.fields.Byte());
  const int size = call.fields.Short();
  const std::string_view name = call.fields.Text(), options = call.fields.Text();
  const bool isExact = !call.fields.AtEnd();
  const int recordSize = call.fields.Short(), separator = TakeSeparator(call.fields);
  if (recordSize < 0) Fail(Error::Range);
  OpenMode how{.readOnly = mode == 'I' || mode == '*',
               .forLoad = mode == '*',
               .exclusive = mode == 'L' || mode == 'P',
               .purge = mode == 'P',
               .links = Links::kRefused};
  const AllowedFile file =
      call.permissions.File(in, name, how.readOnly ? Permissions::kRead : Permissions::kWrite);
  const bool isReadOnly = file.readOnly || (file.recordsOnly && recordSize);
  if (isReadOnly && how.purge) Fail(Error::Access);
  how.readOnly |= isReadOnly;
  const Request request{.number = LowestFreeNumber(in, kFirstNumber),
                        .statement = Token::Open,
                        .separator = isExact ? separator : in.parameters[param::kFieldSeparator],
                        .size = size == 1 ? -1 : size,
                        .open = {.recordSize = recordSize, .options = options}};
  Channel& channel = OpenNamed(in, request, file.path, how);
  const std::optional<Error> refused = CatchError(in, [&] {
    if (how.purge) channel.Purge(request);
    channel.purgedAtOpen = how.purge;
  });
  if (refused) {
    CloseChannel(in, channel);
    RaiseError(in, *refused);
  }
  FieldWriter answer(call.fields.level);
  answer.Short(channel.number);
  answer.Short(std::min(channel.recordSize, UINT16_MAX));
  const auto& list = call.code == 'o' ? channel.ownList : channel.otherList;
  if (call.code == 'O') {
    AppendFacts(answer, channel);
  } else if (list) {
    answer.Short(0);
    answer.Rest(std::string_view(list->Code()).substr(2));  // without the number of a line
  }
  call.answer = std::move(answer.bytes);
}

// Returns the channel that a request is about, which may be the terminal.
Channel& AnyChannelOf(RemoteCall& call) {
  const int number = FieldReader(call.fields).Short();
  if (number) return ChannelOf(call);
  call.fields.Short();
  return *FindChannel(call.in, 0);
}

// The channel of a request, and the letter for what to do. `request` is the current request from
// then on, with the position and the options that were sent.
struct Positioned {
  Channel& channel;
  Request& request;
  char letter = ' ';
  Answer answer = Answer::kDone;
};

void TakeTerms(FieldReader& fields, Request& request, Channel& channel, bool tellsLoops) {
  request.timeLimit = std::max(fields.Long(), -1);
  request.size = fields.Long();
  request.busy.seconds = fields.Long();
  request.separator = channel.separator = TakeSeparator(fields);
  const int key = fields.Short();
  if (key < 0 || key > channel.highestKey) Fail(Error::Key);
  channel.defaultKey = key;
  StateOf(channel.in).locksReads = fields.Byte();
  channel.isLockedByCaller = fields.Byte();
  request.keepLock = fields.Byte();
  request.isBegin = fields.Byte();
  request.lastKey = fields.Text();
  if (!tellsLoops) return;
  LoopsOfPartner loops;
  loops.Describe(fields);
  for (const LoopsOfPartner::Loop& loop : loops.open)
    if (loop.key < 0 || loop.key > channel.highestKey) Fail(Error::Range);
  request.loop = LoopsOf(channel.in).Synchronize(channel, loops);
  if (loops.reads && request.loop == 0) Fail(Error::Range);
}

Positioned ReadOptions(RemoteCall& call) {
  FieldReader& fields = call.fields;
  Request& request = CurrentRequest(call.in);
  Positioned at{ChannelOf(call), request};
  request = {.channel = &at.channel,
             .number = at.channel.number,
             .statement = Token::Read,
             .separator = at.channel.separator,
             .busy = {.seconds = call.in.parameters[param::kBusyRetries]}};
  char by = static_cast<char>(fields.Byte());
  if (by == '*') {
    request.timeLimit = std::max(fields.Long(), -1);
    request.size = fields.Long();
  } else if (by == '+' || by == '&') {
    TakeTerms(fields, request, at.channel, by == '&');
  }
  if (by == '*' || by == '+' || by == '&') by = static_cast<char>(fields.Byte());
  if (request.timeLimit >= 0) request.busy = {.seconds = request.timeLimit / 100, .isGiven = true};
  at.letter = static_cast<char>(fields.Byte());
  request.key = fields.Text();
  request.index = fields.Long();
  // The limits that statements have for IND=, RNO= and SIZ=.
  const ChannelKind& kind = at.channel.kind;
  if (request.size < 0 && !kind.takesNegativeSize) Fail(Error::Range);
  if (by == 'I' && request.index < 0 && !kind.takesNegativeIndex) Fail(Error::Range);
  if (by == '#' && request.index < 1) Fail(Error::Range);
  if (by == 'K') request.by = RecordBy::kKey;
  if (by == 'I') request.by = RecordBy::kIndex;
  if (by == '#') {
    const bool counts = kind.countsRecords;
    request.by = counts ? RecordBy::kNumber : RecordBy::kIndex;
    if (!counts) --request.index;
  }
  return at;
}

// Reads KNO= of the statement; -1 if there was none.
void TakeKeyNumber(RemoteCall& call, Positioned& at) {
  const int key = call.fields.Short();
  if (key < -1 || key > at.channel.highestKey) Fail(Error::Key);
  at.request.keyNumber = key;
}

void GoThere(Positioned& at) {
  if (at.request.by == RecordBy::kKey) at.answer = at.channel.MoveToKey(at.request);
  if (at.request.by == RecordBy::kIndex) {
    if (!at.channel.kind.hasKeys) LoopsOf(at.channel.in).BeforeMove(at.channel);
    at.answer = at.channel.MoveToIndex(at.request);
  }
}

// Errors of a record are returned as an answer, too. Busy records are retried here, because only
// this end knows when they are free again.
template <typename Work>
void AnswerWithStatus(RemoteCall& call, Work work) {
  Answer answer = Answer::kDone;
  std::optional<Error> failed;
  const Request& request = CurrentRequest(call.in);
  bool& locksReads = StateOf(call.in).locksReads;
  const bool before = locksReads;  // for the programs that are called here
  for (;;) {
    RemoteCall once = call;
    failed = CatchError(call.in, [&] { answer = work(once); });
    call.answer = std::move(once.answer);
    const int limit = std::clamp(request.busy.seconds, 0, kMostSeconds) * 1000;
    if (failed != Error::Busy || SignalPending() || !call.in.errors.attempt.MayWait(limit)) break;
    call.in.host->Wait(kLook);
  }
  // The client may never ask again, and others would wait for it.
  const auto& waitForTurn = StateOf(call.in).waitForTurn;
  if (failed == Error::Busy && request.channel && waitForTurn) waitForTurn(*request.channel, 0);
  locksReads = before;
  const int status = failed                        ? static_cast<int>(*failed)
                     : answer == Answer::kEnd      ? static_cast<int>(Error::EndOfFile)
                     : answer == Answer::kNoRecord ? static_cast<int>(Error::NoRecord)
                                                   : -1;
  FieldWriter front(call.fields.level);
  front.Short(status);
  call.answer.insert(0, front.bytes);
}

void Read(RemoteCall& asked) {
  AnswerWithStatus(asked, [&](RemoteCall& call) {
    Positioned at = ReadOptions(call);
    TakeKeyNumber(call, at);
    if (at.letter == 'E') at.request.statement = Token::Extract;
    if (at.letter == 'F') at.request.statement = Token::Find;
    GoThere(at);
    if (at.answer != Answer::kDone) return at.answer;
    std::string_view record;
    at.answer = ReadRecord(call.in, at.request, record);
    call.answer = record;
    const Request& request = at.request;
    if (at.answer != Answer::kDone || request.lastKey.empty() || request.channel->StopsAtLastKey())
      return at.answer;
    const std::string key = KeyInHand(call.in);
    return request.channel->IsBeyond(request.keyNumber, key, request.lastKey) ? Answer::kEnd
                                                                              : Answer::kDone;
  });
}

void Move(RemoteCall& asked) {
  AnswerWithStatus(asked, [&](RemoteCall& call) {
    Positioned at = ReadOptions(call);
    TakeKeyNumber(call, at);
    at.channel.MoveBy(at.request, call.fields.Long());
    LoopsOf(call.in).TakeAlong(at.channel);
    return Answer::kDone;
  });
}

void Write(RemoteCall& asked) {
  AnswerWithStatus(asked, [&](RemoteCall& call) {
    Positioned at = ReadOptions(call);
    at.request.statement = at.letter == 'U' ? Token::Update : Token::Write;
    if (at.letter == 'D') at.request.branch.missing = {0, Token::Next};
    GoThere(at);
    if (at.answer != Answer::kDone) return at.answer;
    PrepareOutput(at.channel);
    MarkUpdated(call.in, at.channel);
    return WriteRecord(call.in, at.request, at.channel, call.fields.Text());
  });
}

void Remove(RemoteCall& asked) {
  AnswerWithStatus(asked, [&](RemoteCall& call) {
    Positioned at = ReadOptions(call);
    at.request.statement = Token::Remove;
    GoThere(at);
    if (at.answer != Answer::kDone) return at.answer;
    PrepareOutput(at.channel);
    MarkUpdated(call.in, at.channel);
    at.answer = RemoveRecord(call.in, at.request);
    if (at.answer == Answer::kDone) at.channel.ReleaseRecordLock();
    return at.answer;
  });
}

void Key(RemoteCall& asked) {
  struct Letter {
    char letter;
    KeyOf which;
  };
  static constexpr Letter kLetters[] = {{'C', KeyOf::kCurrent},  {' ', KeyOf::kNext},
                                        {'P', KeyOf::kPrevious}, {'F', KeyOf::kFirst},
                                        {'L', KeyOf::kLast},     {'N', KeyOf::kStep}};
  AnswerWithStatus(asked, [&](RemoteCall& call) {
    Positioned at = ReadOptions(call);
    TakeKeyNumber(call, at);
    GoThere(at);
    if (at.answer != Answer::kDone) return at.answer;
    if (at.letter == 'I' || at.letter == 'R') {
      vlt::Number number;
      at.answer = at.letter == 'I' ? at.channel.Index(at.request, number)
                                   : at.channel.RecordNumber(at.request, number);
      FieldWriter value(call.fields.level);
      value.Long(ToInt32(number));
      call.answer = std::move(value.bytes);
      return at.answer;
    }
    for (const Letter& letter : kLetters) {
      if (letter.letter != at.letter) continue;
      std::string_view key;
      at.answer = at.channel.Key(at.request, letter.which, key);
      call.answer = key;
      return at.answer;
    }
    Fail(Error::NotAvailable);
  });
}

// The mnemonics in the text are the program's own, not those of a string that it prints.
struct OnChannel : TextSink {
  explicit OnChannel(Channel& c) : channel(c) {}
  void Print(std::string_view characters) override { channel.PutText(characters); }
  void Mnemonic(uint16_t code) override { channel.Mnemonic(code); }
  void MoveTo(int column, int line) override { channel.MoveTo(column, line); }
  void MoveToColumn(int column) override { channel.MoveToColumn(column); }
  void WindowMnemonic(uint8_t kind, std::string_view data) override {
    channel.PutText(WindowMnemonicText(kind, data));
  }
  Channel& channel;
};

void Print(RemoteCall& call) {
  Channel& channel = ChannelOf(call);
  Request& request = CurrentRequest(call.in);
  request = {.channel = &channel, .number = channel.number, .statement = Token::Print};
  PrepareOutput(channel);
  channel.BeginText();
  OnChannel sink(channel);
  const std::optional<Error> failed =
      CatchError(call.in, [&] { MnemonicStream().Write(call.fields.Text(), sink); });
  if (failed) {
    channel.TakeBackText();
    RaiseError(call.in, *failed);
  }
  channel.EndText(request);
}

void Lock(RemoteCall& call) {
  Channel& channel = ChannelOf(call);
  channel.ReleaseRecordLock();
  if (!channel.exclusive && !channel.TryLockExclusive()) Fail(Error::Busy);
  channel.exclusive = true;
}

void Unlock(RemoteCall& call) {
  UnlockChannel(ChannelOf(call));
}

void DefineMnemonic(RemoteCall& call) {
  Channel& channel = ChannelOf(call);
  const auto code = static_cast<uint16_t>(call.fields.Short());
  if (RunsAtClose(code)) call.permissions.RunAnything();
  const std::string_view text = call.fields.Text();
  channel.definitions.erase(code);
  if (!text.empty()) channel.definitions[code].text = text;
}

void TellFacts(RemoteCall& call) {
  FieldWriter answer(call.fields.level);
  AppendFacts(answer, ChannelOf(call));
  call.answer = std::move(answer.bytes);
}

void JoinKey(RemoteCall& call) {
  Channel& channel = ChannelOf(call);
  const int key = call.fields.Short();
  if (key < 0 || key > channel.highestKey) Fail(Error::Key);
  std::vector<std::string_view> parts;
  while (!call.fields.AtEnd()) parts.push_back(call.fields.Text());
  call.answer = channel.JoinKey(key, parts);
}

void Shape(RemoteCall& call) {
  Channel& channel = AnyChannelOf(call);
  FieldWriter answer(call.fields.level);
  answer.Long(channel.AsDevice().lineUnits);
  answer.Short(channel.Column());
  answer.Short(channel.Line());
  call.answer = std::move(answer.bytes);
}

void Measure(RemoteCall& call) {
  Channel& channel = AnyChannelOf(call);
  const std::string_view text = call.fields.Text();
  const int width = call.fields.Long();
  const Size size = channel.TextSize(text, call.fields.Text(), width);
  FieldWriter answer(call.fields.level);
  if (call.code == 'w') answer.Long(size.width);
  answer.Long(size.height);
  call.answer = std::move(answer.bytes);
}

void ListFonts(RemoteCall& call) {
  Channel& channel = AnyChannelOf(call);
  call.answer = channel.Fonts(call.fields.Text());
}

void DefineKey(RemoteCall& call) {
  ChannelOf(call);
  Fail(Error::FileType);
}

void MakeWholeFile(RemoteCall& call) {
  const AllowedFile file = call.permissions.File(call.in, call.fields.Text(), Permissions::kMake);
  WriteCheckedFile(file.path, call.fields.Rest());
}

}  // namespace

void UnlockChannel(Channel& channel) {
  OnRecordUnlocked(channel);
  if (channel.exclusive) channel.UnlockExclusive();
  channel.exclusive = false;
}

void RegisterFileAnswers(Interpreter& in) {
  for (char code : {'O', 'o', '^'}) SetAnswer(in, 'F', code, Open);
  SetAnswer(in, 'F', 'C', [](RemoteCall& call) { CloseChannel(call.in, ChannelOf(call)); });
  SetAnswer(in, 'F', 'R', Read);
  SetAnswer(in, 'F', 'm', Move);
  SetAnswer(in, 'F', 'W', Write);
  SetAnswer(in, 'F', '-', Remove);
  SetAnswer(in, 'F', 'K', Key);
  SetAnswer(in, 'F', 'p', Print);
  SetAnswer(in, 'F', 'L', Lock);
  SetAnswer(in, 'F', 'U', Unlock);
  SetAnswer(in, 'F', 'M', DefineMnemonic);
  SetAnswer(in, 'F', 'd', DefineKey);
  SetAnswer(in, 'F', 'B', MakeWholeFile);
  SetAnswer(in, 'f', 'k', TellFacts);
  SetAnswer(in, 'f', 'j', JoinKey);
  SetAnswer(in, 'f', '@', Shape);
  SetAnswer(in, 'f', 'f', ListFonts);
  SetAnswer(in, 'f', 'w', Measure);
  SetAnswer(in, 'f', 'h', Measure);
  SetAnswer(in, 'f', 'b',
            [](RemoteCall& call) { call.answer = FileBlock(call.in, AnyChannelOf(call)); });
  SetAnswer(in, 'f', 'n', [](RemoteCall& call) {
    Channel& channel = AnyChannelOf(call);
    call.answer = FileFact(call.in, channel, call.fields.Text());
  });
}

}  // namespace vlt
