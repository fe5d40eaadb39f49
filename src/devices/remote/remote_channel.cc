// Files of another machine as channels: "[rmt]NAME" is one of the client that displays the
// terminal, "[rpc:LINK]NAME" one of a partner. Each operation is a request; file_answers.cc
// documents the fields.
#include "devices/remote/remote_channel.h"

#include <algorithm>

#include "base/mnemonic_code.h"
#include "base/scoped_value.h"
#include "base/text.h"
#include "builtins/program/programs.h"
#include "channels/callback_locks.h"
#include "channels/channels.h"
#include "channels/field_list.h"
#include "channels/loop_positions.h"
#include "channels/named_pictures.h"
#include "channels/state.h"
#include "core/parameter_names.h"
#include "core/waiting.h"
#include "devices/remote/answers.h"
#include "devices/remote/call_values.h"
#include "devices/remote/client_link.h"
#include "devices/remote/distant_client.h"
#include "devices/remote/link.h"
#include "devices/remote/pictures.h"
#include "drawing/mnemonic_stream.h"
#include "drawing/printer_mnemonics.h"

namespace vlt {
namespace {

constexpr int kAnySize = 10240;  // size of a record, if the program leaves it open
constexpr int kMostKeys = 50;
constexpr size_t kMostCame = 1000;  // records that are kept for a retry
constexpr int kLevelWithLimits = 10;

class RemoteChannel : public Channel {
 public:
  RemoteChannel(Interpreter& i, Opening& opening, std::string_view name,
                std::shared_ptr<RemoteLink> link)
      : Channel(i, *opening.kind), link_(std::move(link)) {
    const int size = opening.request.size;
    FieldWriter fields = link_->Fields();
    fields.Byte(opening.forLoad     ? '*'
                : opening.readOnly  ? 'I'
                : opening.purge     ? 'P'
                : opening.exclusive ? 'L'
                                    : ' ');
    fields.Short(size == -1 ? 1 : size);
    fields.Text(name);
    fields.Text(opening.options);
    if (IsExact()) {
      fields.Short(opening.request.open.recordSize);
      fields.Short(opening.separator);
    }
    const OpenOptions::Layout layout = opening.request.open.layout;
    const bool wantsOwn = layout == OpenOptions::Layout::kOwn;
    const bool wantsOther = layout == OpenOptions::Layout::kOther;
    try {
      answer_ = link_->Ask('F', wantsOwn ? 'o' : wantsOther ? '^' : 'O', fields);
    } catch (const ValueError& refusal) {
      if (refusal.error == Error::Access && name.starts_with('*'))  // a printer
        in.errors.texts.NoteOwn(refusal.error,
                                std::string(name) + " may not be used by this program");
      throw;
    }
    FieldReader answer(answer_);
    file_ = answer.Short();
    recordSize = static_cast<uint16_t>(answer.Short());
    if (size == -1) recordSize = kAnySize;
    bufferSize = recordSize;
    highestKey = kMostKeys;
    if (wantsOwn) ownList = ReadFieldList(answer.Rest());
    if (wantsOther) otherList = ReadFieldList(answer.Rest());
    if (!IsExact()) return;
    // A field list extends to the end of the answer, so the facts need a request of their own.
    const bool hasList = wantsOwn || wantsOther;
    const std::string facts =
        hasList ? link_->Ask('f', 'k', OfThisFile()) : std::string(answer.Rest());
    FieldReader fact(facts);
    opening.separator = fact.Short();
    highestKey = fact.Short();
    takesPosition_ = fact.Byte();
    keepsLoops_ =
        link_->level >= kLevelWithLoops && takesPosition_ && opening.request.open.recordSize == 0;
    while (!fact.AtEnd()) keyNames.emplace_back(fact.Text());
  }

  Answer Read(const Request& request, std::string_view& record) override {
    const bool isExtract = request.statement == Token::Extract;
    if (request.position != 1 && !takesPosition_) Refuse(Error::FileType);
    const bool inOrder = request.by == RecordBy::kOrder && !KeepsForLoop();
    if (request.loop && !inTrigger) ForgetTriggersRecords();
    if (inOrder && next_ < came_->size()) {
      const Came& came = (*came_)[next_++];
      LoopsOf(in).TakeOver(request.loop, came.loop);
      record = answer_ = came.record;
      return Answer::kDone;
    }
    // Unless it is told, the other machine can't distinguish an event from the program that it
    // interrupts.
    if (!IsExact() && isExtract && IsHeldForProgram(*this) && held_ && held_->IsMeantBy(request))
      RaiseBusy(in);
    const Answer answer = Ask(request, record);
    held_.reset();
    if (isExtract && answer == Answer::kDone) Hold(request);
    if (inOrder && answer == Answer::kDone) {
      if (came_->size() == kMostCame) {
        came_ = std::make_shared<std::vector<Came>>();
        noted_ = 0;
      }
      came_->push_back({std::string(record), LoopsOf(in).AnnouncedNumber(request.loop), inTrigger});
      next_ = came_->size();
      readBy_ = request.keyNumber;
    }
    return answer;
  }

  // Records that were read in order are kept while a PositionRestorer leads to them, and are then returned
  // again from here.
  void MarkPosition() override {
    if (came_.use_count() == 1 && next_ == came_->size()) {
      came_->clear();
      next_ = 0;
    }
    noted_ = next_;
  }
  PositionRestorer SavePosition(bool) override {
    return [this, came = came_, noted = noted_] {
      if (came == came_) next_ = std::min(noted, came->size());
    };
  }
  void ReleaseRecordLock() override { held_.reset(); }  // the next operation does it there
  bool HasRecordLock() const override { return held_.has_value(); }

  Answer Write(const Request& request, std::string_view record) override {
    const bool replaces = request.statement == Token::Update && IsExact();
    const bool isNew = request.statement == Token::Insert || request.branch.missing;
    FieldWriter fields = Options(request, replaces ? 'U' : isNew ? 'D' : ' ');
    fields.Text(record);
    answer_ = link_->Ask('F', 'W', fields);
    const Answer answer = TakeStatus(record);
    if (request.keepLock && IsExact() && answer == Answer::kDone) Hold(request);
    return answer;
  }

  Answer Remove(const Request& request) override {
    answer_ = link_->Ask('F', '-', Options(request, ' '));
    std::string_view rest;
    return TakeStatus(rest, true);
  }

  void MoveBy(const Request& request, int records) override {
    FieldWriter fields = Options(request, ' ');
    fields.Short(request.keyNumber);
    fields.Long(records);
    answer_ = link_->Ask('F', 'm', fields);
    std::string_view rest;
    TakeStatus(rest);
  }

  // The position is sent with the next operation.
  Answer MoveToKey(const Request&) override { return Answer::kDone; }
  Answer MoveToIndex(const Request&) override { return Answer::kDone; }

  Answer Key(const Request& request, KeyOf which, std::string_view& key) override {
    constexpr char kLetters[] = {'C', ' ', 'P', 'F', 'L', 'N'};  // in the order of KeyOf
    return AskForKey(request, kLetters[static_cast<int>(which)], key);
  }
  std::string_view JoinKey(int key, const std::vector<std::string_view>& parts) override {
    if (!IsExact()) return Channel::JoinKey(key, parts);
    FieldWriter fields = OfThisFile();
    fields.Short(key);
    for (const std::string_view part : parts) fields.Text(part);
    return joinedKey_ = link_->Ask('f', 'j', fields);
  }
  bool StopsAtLastKey() const override { return IsExact(); }
  bool HasLoopsElsewhere() const override { return true; }
  // Forgets what a condition has read before a retry: the other machine returns to the loop's record by itself.
  void BeginAtLoopRecord() override {
    if (keepsLoops_ && !KeepsForLoop()) came_->resize(next_);
  }
  Answer Index(const Request& request, vlt::Number& index) override {
    return AskForNumber(request, 'I', index);
  }
  Answer RecordNumber(const Request& request, vlt::Number& number) override {
    return AskForNumber(request, 'R', number);
  }

  // Text is sent with its mnemonics at the end of the statement.
  void PutText(std::string_view text) override { printed_.stream.Write(text, printed_); }
  void Mnemonic(uint16_t code) override {
    printed_.stream.Reset();
    printed_.Mnemonic(code);
  }
  void MoveTo(int column, int line) override {
    printed_.stream.Reset();
    printed_.MoveTo(column, line);
  }
  void MoveToColumn(int column) override {
    printed_.stream.Reset();
    printed_.MoveToColumn(column);
  }
  void BeginText() override { hasSentPart_ = false; }
  bool TakeBackText() override {
    if (hasSentPart_) return false;
    printed_.bytes.clear();
    return true;
  }
  void EndText(const Request&) override {
    if (printed_.bytes.empty()) return;
    TellDefinitions();
    SendDrawnPictures(in, *link_, printed_.bytes);
    FieldWriter fields = OfThisFile();
    fields.Text(std::exchange(printed_.bytes, {}));
    link_->Tell(in, 'F', 'p', fields);
  }
  int Column() override { return PlaceNow().column; }
  int Line() override { return PlaceNow().line; }
  DeviceFacts AsDevice() override { return {.lineUnits = PlaceNow().lineUnits}; }

  void Purge(const Request& request) override {  // OPEN PURGE has done it there
    if (request.statement != Token::Open) Refuse();
  }
  bool TryLockExclusive() override {
    link_->Ask('F', 'L', OfThisFile());
    return true;
  }
  void UnlockExclusive() override { link_->Ask('F', 'U', OfThisFile()); }

  // Written data must have arrived and been saved. If it wasn't, for example because the disk is
  // full, the file stays open, as a local one would. Closing a file whose link is lost is no error,
  // unless the statement has an ERR=.
  void Close() override {
    EndText({});
    const std::optional<Error> failed =
        CatchError(in, [&] { link_->Tell(in, 'F', 'C', OfThisFile()); });
    const bool isLost = failed == Error::TerminalLost;
    if (failed && (!isLost || CurrentRequest(in).hasErr)) RaiseError(in, *failed);
    link_.reset();
  }

  void DefineKey(std::string_view key, std::optional<int> value) {
    FieldWriter fields = OfThisFile();
    fields.Text(key);
    fields.Byte(value ? '+' : '-');
    fields.Short(value.value_or(0));
    link_->Tell(in, 'F', 'd', fields);
  }

  std::string Describe(char function, std::string_view item) {
    return AskAbout(*link_, file_, function, item);
  }
  std::string Fonts(std::string_view query) override { return Describe('f', query); }
  Size TextSize(std::string_view text, std::string_view font, int width) override {
    if (!printed_.bytes.empty()) PlaceNow();  // sends it
    return AskTextSize(*link_, file_, text, font, width);
  }
  int file() const { return file_; }
  bool IsOver(const RemoteLink& link) const { return link_.get() == &link; }

 private:
  bool IsExact() const { return link_->level >= kExactLevel; }

  Answer Ask(const Request& request, std::string_view& record) {
    FieldWriter fields = Options(request, request.statement == Token::Extract ? 'E'
                                          : request.statement == Token::Find  ? 'F'
                                                                              : ' ');
    fields.Short(request.keyNumber);
    try {
      answer_ = link_->Ask('F', 'R', fields);
    } catch (const ValueError& refusal) {
      constexpr Error kOfTheLink[] = {Error::NoRecord, Error::FileIo, Error::TerminalLost};
      const bool isOfLink = std::ranges::find(kOfTheLink, refusal.error) != std::end(kOfTheLink);
      if (refusal.error == Error::TerminalLost) KeepText(Error::TerminalLost, Error::NotAllowed);
      if (isOfLink) Fail(Error::NotAllowed);
      answer_.clear();  // any other error is the record's, as if it had come as an answer
      AppendBig<uint16_t>(answer_, static_cast<uint16_t>(refusal.error));
    }
    return TakeStatus(record);
  }

  // Keeps the explanation of an error that gets another number.
  void KeepText(Error from, Error to) {
    if (const std::string* text = in.errors.texts.Own(static_cast<int>(from)))
      in.errors.texts.NoteOwn(to, *text);
  }

  // Sends the channel's definitions by MNEMONIC that have changed.
  void TellDefinitions() {
    for (const auto& [code, definition] : definitions) {
      std::string& told = told_[code];
      if (told == definition.text) continue;
      told = definition.text;
      FieldWriter fields = OfThisFile();
      fields.Short(code);
      fields.Text(told);
      link_->Ask('F', 'M', fields);
    }
  }

  FieldWriter OfThisFile() const {
    FieldWriter fields = link_->Fields();
    fields.Short(file_);
    return fields;
  }

  // Returns true while a trigger program reads, and the SELECT loop that it interrupts is about to get a record again.
  bool KeepsForLoop() const {
    return inTrigger && next_ < came_->size() && keepsLoops_ && LoopsOf(in).IsInterrupted(*this);
  }

  // A trigger program that runs before a loop's record also runs before each retry, and then it reads again.
  void ForgetTriggersRecords() {
    if (!keepsLoops_) return;
    for (; next_ > 0 && (*came_)[next_ - 1].inTrigger; --next_)
      came_->erase(came_->begin() + static_cast<std::ptrdiff_t>(next_) - 1);
    noted_ = std::min(noted_, next_);
  }

  // If the request isn't for the next record that is kept here, the other machine must move back
  // itself.
  void GoBackThere(const Request& request) {
    if (KeepsForLoop()) return LoopsOf(in).TakeOver(*this, (*came_)[next_].loop);
    const int ahead = static_cast<int>(came_->size() - next_);
    if (ahead == 0) return;
    came_->resize(next_);
    // FIND leaves the position as it is if there is no such record.
    const bool needsPosition = request.by == RecordBy::kOrder || request.statement == Token::Find;
    if (!needsPosition || !takesPosition_) return;
    Request back = request;
    back.statement = Token::Read;
    back.by = RecordBy::kOrder;
    back.key = {};
    back.loop = 0;
    const ScopedValue goesBack(goesBack_, true);
    back.keyNumber = readBy_;
    const bool hasRecord = next_ > 0;  // it only becomes the current one there when it is read
    MoveBy(back, -ahead - hasRecord);
    std::string_view record;
    if (hasRecord) Ask(back, record);
  }

  FieldWriter Options(const Request& request, char letter) {
    GoBackThere(request);
    FieldWriter fields = OfThisFile();
    const int limit = request.busy.isGiven ? request.busy.seconds * 100 : request.timeLimit;
    if (IsExact()) {
      const bool tellsLoops = link_->level >= kLevelWithLoops;
      fields.Byte(tellsLoops ? '&' : '+');
      fields.Long(limit < 0 ? -1 : limit);
      fields.Long(request.size);
      fields.Long(request.busy.seconds);
      fields.Short(separator);
      fields.Short(defaultKey);
      fields.Byte(ReadsHeedLocks(in));
      fields.Byte(IsHeldForProgram(*this));
      fields.Byte(request.keepLock);
      fields.Byte(request.isBegin);
      fields.Text(request.lastKey);
      if (tellsLoops) {
        LoopsOfPartner loops = LoopsOf(in).Describe(*this, request);
        loops.isFetching &= !goesBack_;  // the loop moves back, too
        loops.Describe(fields);
      }
    } else if (link_->level >= kLevelWithLimits && (limit >= 0 || request.size)) {
      fields.Byte('*');
      fields.Long(limit < 0 ? -100 : limit);
      fields.Long(request.size);
    }
    const RecordBy by = request.by;
    fields.Byte(by == RecordBy::kKey      ? 'K'
                : by == RecordBy::kIndex  ? 'I'
                : by == RecordBy::kNumber ? '#'
                                          : ' ');
    fields.Byte(letter);
    if (by == RecordBy::kKey) {
      fields.Text(request.key);
    } else {
      fields.TextOrNone(std::nullopt);
    }
    fields.Long(by == RecordBy::kIndex || by == RecordBy::kNumber ? request.index : -1);
    return fields;
  }

  // Removes the status from the answer; `rest` is what follows it.
  Answer TakeStatus(std::string_view& rest, bool triesAgain = false) {
    const int status = FieldReader(answer_).Short();
    rest = std::string_view(answer_).substr(std::min<size_t>(2, answer_.size()));
    if (status == -1) return Answer::kDone;
    if (status == static_cast<int>(Error::EndOfFile)) return Answer::kEnd;
    if (status == static_cast<int>(Error::NoRecord)) return Answer::kNoRecord;
    if (status == static_cast<int>(Error::Busy)) {
      // Ctrl+C has ended the wait at the other end.
      if (TakeSignals(in) || in.interrupts) RaiseError(in, Error::Interrupted);
      if (!triesAgain || IsExact()) RaiseBusy(in);
    }
    RaiseError(in, status);
  }

  Answer AskForKey(const Request& request, char letter, std::string_view& key) {
    FieldWriter fields = Options(request, letter);
    fields.Short(request.keyNumber);
    answer_ = link_->Ask('F', 'K', fields);
    return TakeStatus(key, true);
  }
  Answer AskForNumber(const Request& request, char letter, vlt::Number& number) {
    std::string_view bytes;
    const Answer answer = AskForKey(request, letter, bytes);
    if (answer == Answer::kDone) number = FieldReader(bytes).Long();
    return answer;
  }

  struct Place {
    int lineUnits, column, line;
  };
  // Calculates the place after the output that waits for a text file, as TextChannel does.
  struct PlaceInFile : TextSink {
    explicit PlaceInFile(Place start) : place(start) {}
    void Print(std::string_view text) override { place.column += static_cast<int>(text.size()); }
    void Mnemonic(uint16_t code) override {
      const bool endsPage = code == MnemonicCode("FF"), endsLine = code == MnemonicCode("LF");
      if (endsPage || endsLine || code == MnemonicCode("CR")) place.column = 0;
      place.line = endsPage ? 0 : place.line + endsLine;
    }
    void MoveTo(int column, int line) override { place.column = column, place.line = line; }
    void MoveToColumn(int column) override { place.column = column; }
    void WindowMnemonic(uint8_t, std::string_view) override {}

    Place place;
  };

  // Returns the place after the output of the statement so far. That output may change the cells of a
  // page, as 'L8' does, so it is sent first. The text for a file waits, because it is discarded if the
  // statement fails.
  Place PlaceNow() {
    const Place place = AskPlace();
    if (printed_.bytes.empty()) return place;
    if (place.lineUnits == 0) {
      PlaceInFile next(place);
      MnemonicStream().Write(printed_.bytes, next);
      return next.place;
    }
    hasSentPart_ = true;
    EndText({});
    return AskPlace();
  }
  Place AskPlace() const {
    const std::string answer = link_->Ask('f', '@', OfThisFile());
    FieldReader place(answer);
    const int lineUnits = place.Long(), column = place.Short();
    return {lineUnits, column, place.Short()};
  }

  // The other end treats all mnemonics as this program's own. So only complete ones are sent, and
  // 'AB' only if it really is the program's own.
  struct Printed : MnemonicWriter {
    MnemonicStream stream;
    void Mnemonic(uint16_t code) override {
      if (code != kGiveUpPages || !stream.IsWriting()) MnemonicWriter::Mnemonic(code);
    }
  };

  // A record that EXTRACT has locked, as the statement named it.
  struct Held {
    RecordBy by;
    std::string key;
    int64_t index;

    bool IsMeantBy(const Request& request) const {
      if (request.by == RecordBy::kOrder) return true;  // in order, the same record is next
      return request.by == by &&
             (by == RecordBy::kKey ? request.key == key : request.index == index);
    }
  };

  void Hold(const Request& request) {
    held_ = Held{request.by, std::string(request.key), request.index};
  }

  struct Came {
    std::string record;
    uint32_t loop = 0;       // that has read it: see LoopPositions::AnnouncedNumber
    bool inTrigger = false;  // a trigger program has read it
  };
  // The next record in order is number `next_` of these; after them, the other machine returns it.
  std::shared_ptr<std::vector<Came>> came_ = std::make_shared<std::vector<Came>>();
  size_t next_ = 0, noted_ = 0;
  int readBy_ = 0;  // number of the key in whose order they came
  bool goesBack_ = false;

  std::shared_ptr<RemoteLink> link_;
  int file_ = 0;  // its number there
  bool takesPosition_ = false;
  // The other machine can return to a loop's record. In text files it can't, whether it reads lines or records of a
  // given size.
  bool keepsLoops_ = false;
  std::optional<Held> held_;
  std::string joinedKey_;
  std::string answer_;
  Printed printed_;
  bool hasSentPart_ = false;  // part of the current statement's output
  std::map<uint16_t, std::string> told_;
};

std::unique_ptr<Channel> OpenRemote(Interpreter& in, Opening& opening) {
  std::string_view name = opening.path;
  std::shared_ptr<RemoteLink> link = TakeLink(in, name);
  if (!link) return nullptr;
  return std::make_unique<RemoteChannel>(in, opening, name, std::move(link));
}

void RunOnFile(Interpreter& in, std::string_view name, std::string_view word,
               std::string_view rest) {
  const std::shared_ptr<RemoteLink> link = TakeLink(in, name);
  if (!link) RaiseError(in, Error::FileName);
  RunRemotely(*link, std::string(word) + " " + QuoteBasicString(name) + std::string(rest));
}

bool EraseRemote(Interpreter& in, const std::string& path) {
  RunOnFile(in, path, "ERASE", {});
  return true;
}

// A picture that was drawn here is sent as a file; a statement saves one that was drawn there.
void SavePictureThere(Interpreter& in, Channel& channel, std::string_view name) {
  const std::shared_ptr<RemoteLink> link = TakeLink(in, name);
  if (!link) RaiseError(in, Error::FileName);
  if (const auto* remote = dynamic_cast<RemoteChannel*>(&channel); remote && remote->IsOver(*link))
    return RunRemotely(
        *link, "SAVE FILE (" + std::to_string(remote->file()) + ") TO " + QuoteBasicString(name));
  constexpr int kLevelWithWholeFiles = 13;
  if (link->level < kLevelWithWholeFiles) RaiseError(in, Error::NotAvailable);
  FieldWriter fields = link->Fields();
  fields.Text(name);
  fields.Rest(PictureFileOf(channel, name));
  link->Ask('F', 'B', fields);
}

constinit const ChannelKind kRemoteKind = {
    .names = {"[rmt]", "[rpc:"},
    .open = OpenRemote,
    .erase = EraseRemote,
    .runThere = RunOnFile,
    .savePicture = SavePictureThere,
    .code = {1, 1, 'T'},
    .describe =
        [](Channel& channel, char function, std::string_view item) {
          return static_cast<RemoteChannel&>(channel).Describe(function, item);
        },
    .hasKeys = true,
    .countsRecords = true,
    .takesPosition = true,
    .takesRecordSize = true,
    .takesNegativeIndex = true,
    .takesTimeLimit = true,
    .purgesShared = true};

void GiveBack(Interpreter& in, Argument& argument, SentValue value) {
  Variable* const source = argument.source;
  if (!source || source->flags & kReadOnly) return;
  if (value.kind != argument.kind || value.isArray != argument.isArray) Fail(Error::ValueKind);
  if (value.isArray) {
    GiveArray(in, *source, std::move(value.array), false);
  } else if (value.kind == Kind::Text) {
    if (!value.layout.empty()) DefineRecord(in, *source, value);
    Store(in, {source}, std::string_view(value.text));
  } else {
    Store(in, {source}, value.number);
  }
}

constexpr int kLevelWithParameters = 11;

FieldWriter ParameterFields(Interpreter& in, const RemoteLink& client, std::string_view name) {
  FieldWriter fields = client.Fields();
  fields.Rest(name);
  fields.Short(GetParameter(in, name[0], name[1]));
  return fields;
}

// Sends the few parameters that concern the client too.
void TellParameter(Interpreter& in, std::string_view name) {
  const std::shared_ptr<RemoteLink>& client = RemoteStateOf(in).client;
  const bool isShared = std::ranges::find(kSharedParameters, name) != std::end(kSharedParameters);
  if (client) client->packsFrom = in.parameters[param::kPackedFrom];
  if (!client || !isShared || client->level < kLevelWithParameters) return;
  client->Tell(in, '$', 'P', ParameterFields(in, *client, name));
}

// Calls a program of the other end. Changed arguments come back as from any other call.
bool CallThere(Interpreter& in, std::string_view program, Arguments& arguments) {
  const std::shared_ptr<RemoteLink> link = TakeLink(in, program);
  if (!link) return false;
  const bool isExact = link->level >= kExactLevel;
  FieldWriter fields = link->Fields();
  fields.Text(program);
  if (isExact) DescribeArithmetic(fields, in.arithmetic);
  for (const Argument& argument : arguments) AppendArgument(in, fields, argument);
  std::string answer;
  std::optional<Error> failed =
      CatchError(in, [&] { answer = link->Ask('$', isExact ? 'c' : 'C', fields); });
  FieldReader values(answer);
  if (isExact && !failed)
    if (const int code = values.Long(); code >= 0)
      failed = static_cast<Error>(values.AtEnd() ? code : values.Long());
  for (Argument& argument : arguments) {
    if (values.AtEnd()) break;
    const auto giveBack = [&] { GiveBack(in, argument, TakeValue(values)); };
    if (failed)
      CatchError(in, giveBack);  // the program's own error is the one that counts
    else
      giveBack();
  }
  if (failed) {
    ForbidRetry(in, *failed);
    RaiseError(in, *failed);
  }
  return true;
}

}  // namespace

std::string AskAbout(RemoteLink& link, int file, char what, std::string_view item) {
  FieldWriter fields = link.Fields();
  fields.Short(file);
  if (!item.empty()) fields.Text(item);
  return link.Ask('f', what, fields);
}

// Clients of our own kind return the height with the width; others need another request.
Size AskTextSize(RemoteLink& link, int file, std::string_view text, std::string_view font,
                 int width) {
  FieldWriter fields = link.Fields();
  fields.Short(file);
  fields.Text(text);
  fields.Long(width);
  fields.Text(font);
  const std::string answer = link.Ask('f', 'w', fields);
  FieldReader size(answer);
  const int wide = size.Long();
  return {wide, size.AtEnd() ? FieldReader(link.Ask('f', 'h', fields)).Long() : size.Long()};
}

bool IsRemote(const Channel& channel) {
  return channel.Is(kRemoteKind);
}

void DefineRemoteKey(Channel& channel, std::string_view key, std::optional<int> value) {
  static_cast<RemoteChannel&>(channel).DefineKey(key, value);
}

void RunRemotely(RemoteLink& link, std::string_view statement) {
  FieldWriter fields = link.Fields();
  fields.Text(statement);
  link.Ask('$', 'E', fields);
}

void NoteNumberFormat(Interpreter& in, ClientLink& client) {
  if (client.level < kLevelWithParameters) return;
  for (const std::string_view name : {"DP", "TH", "CU", "!D"})
    client.Note('$', 'P', ParameterFields(in, client, name));
}

void RegisterRemote(Interpreter& in) {
  AddChannelKind(in, kRemoteKind);
  ProgramsOf(in).callElsewhere = CallThere;
  ProgramsOf(in).memberOwners.push_back(std::make_unique<DistantMaker>());
  RegisterNamedLinks(in);
  OnParameter(in, [&in](std::string_view name) { TellParameter(in, name); });
  RegisterAnswers(in);
}

}  // namespace vlt
