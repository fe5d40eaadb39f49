#include "keyed/channel/keyed_channel.h"

#include <algorithm>

#include "channels/callback_locks.h"
#include "channels/channels.h"
#include "channels/journal.h"
#include "channels/trigger.h"
#include "core/message_box.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/program_path.h"
#include "core/waiting.h"
#include "keyed/channel/state.h"
#include "keyed/common/damage.h"
#include "keyed/common/definition_text.h"
#include "keyed/key1/header.h"
#include "platform/clock.h"
#include "platform/path.h"

namespace vlt {

// Writes the changes of records into the journal.
class KeyedChannel::Observer : public KeyedObserver {
 public:
  explicit Observer(KeyedChannel& channel) : channel_(channel) {}

  void BeforeReplace(const RecordView& old) override { Append(JournalKind::kBefore, old); }
  void BeforeRemove(const RecordView& old) override { Append(JournalKind::kRemoved, old); }
  void AfterWrite(const RecordView& record) override { Append(JournalKind::kAfter, record); }

 private:
  // An entry: the length of the external key, the key padded to its full length, the length of the data, the data. All
  // of it is encrypted if the file is.
  void Append(JournalKind kind, const RecordView& record) {
    std::string entry(1, static_cast<char>(record.externalKey.size()));
    entry += record.externalKey;
    entry.resize(channel_.keyed_->Definition().externalKeyLength + 1);
    AppendBig<uint16_t>(entry, static_cast<uint16_t>(record.data.size()));
    entry += record.data;
    AppendToJournal(channel_.in, kind, channel_.keyed_->Enciphered(std::move(entry)),
                    channel_.journalId);
  }

  KeyedChannel& channel_;
};

KeyedChannel::KeyedChannel(Interpreter& i, Opening& opening)
    : Channel(i, *opening.kind), state_(i.keyedState) {
  if (Is(kKeyedMemoryKind)) {
    OpenInMemory(opening);
  } else {
    OpenOnDisk(opening);
  }
  const KeyedDefinition& d = keyed_->Definition();
  recordSize = bufferSize = static_cast<int>(d.recordSize);
  if (d.separator != kUsualSeparator) opening.separator = d.separator;
  highestKey = static_cast<int>(d.keys.size()) - 1;
  keyIsApart = d.externalKeyLength > 0;
  TakeKeyNames();
  if (d.journaled || in.parameters[param::kJournalAll]) journalId = -1;
  hasSlots_ = d.format == KeyedFormat::kKey1 && !d.anyLength;
  keyed_->ConfirmCorrections([this] {
    MessageBox box("Keyed file");
    box.AddLine(path);
    box.Add("Correcting missing key");
    box.Confirm(in);
  });
  observer_ = std::make_unique<Observer>(*this);
  if (opening.exclusive && !keyed_->TryLockExclusive()) Refuse(Error::Busy);
}

void KeyedChannel::OpenOnDisk(Opening& opening) {
  number = opening.request.number;
  auto ask = [&]() -> std::optional<std::string> {
    const std::string shown(PathForProgram(in, opening.path));
    std::optional<Value> password = RunTrigger(in, *this, Label::kGetPassword, shown);
    if (!password || !password->IsText() || password->text.empty()) return std::nullopt;
    return std::string(password->text);
  };
  keyed_ = state_->files.Open(std::move(opening.file), ask, opening.path);
  // The further files have names of their own: renaming a file in the shell leaves them behind.
  if (const uint32_t part = keyed_->MissingPart())
    RaiseErrorSaying(in, kSegmentFile,
                     "File not found: " + opening.path.substr(FolderPart(opening.path).size()) +
                         PartSuffix(part));
}

// *memory*;10,[1:1:5]: the name defines the keys.
void KeyedChannel::OpenInMemory(const Opening& opening) {
  KeyedDefinition d;
  d.separator = opening.separator;
  ParseKeyDefinitions(std::string_view(opening.path).substr(opening.path.find(';') + 1), d);
  keyed_ = state_->files.OpenInMemory(d);
  exclusive = true;
}

KeyedChannel::~KeyedChannel() {
  state_->transaction.Forget(*this);
}

bool KeyedChannel::WaitForTurn(int milliseconds) {
  if (!keyed_->IsWaiting()) return false;
  if (milliseconds == 0) {
    keyed_->LeaveQueue();
    return true;
  }
  // A process that unlocks a record wakes this one. It looks by itself only because that process may have been killed.
  constexpr int kLeast = 100;
  const int64_t end = Ticks() + std::max(milliseconds, kLeast);
  for (int64_t left; (left = end - Ticks()) > 0 && !SignalPending();)
    if (keyed_->WaitInQueue(static_cast<int>(left))) break;
  return true;
}

RecordChoice KeyedChannel::Choose(const Request& request) {
  keyed_->SetSeparator(separator);
  RecordChoice choice;
  choice.keyNumber = request.keyNumber >= 0 ? request.keyNumber : defaultKey;
  if (request.by == RecordBy::kKey) choice.key = request.key;
  if (request.by == RecordBy::kIndex) choice.index = static_cast<uint32_t>(request.index);
  if (request.by == RecordBy::kNumber) choice.recordNumber = static_cast<uint64_t>(request.index);
  return choice;
}

Answer KeyedChannel::AnswerFor(KeyedAnswer answer) const {
  switch (answer) {
    case KeyedAnswer::kDone:
      return Answer::kDone;
    case KeyedAnswer::kMissing:
    case KeyedAnswer::kDuplicate:
      return Answer::kNoRecord;
    case KeyedAnswer::kEnd:
      return Answer::kEnd;
    case KeyedAnswer::kBusy:
      break;
  }
  RaiseError(in, Error::Busy);
}

Answer KeyedChannel::Read(const Request& request, std::string_view& record) {
  RecordChoice choice = Choose(request);
  choice.staysOnMiss = request.statement == Token::Find;
  choice.isBegin = request.isBegin;
  const bool isLocked = request.statement == Token::Extract && IsHeldForProgram(*this);
  KeyedAnswer answer = request.statement == Token::Extract
                           ? keyed_->Extract(choice, record, isLocked)
                           : keyed_->Read(choice, record, ReadsHeedLocks(in));
  if (answer == KeyedAnswer::kBusy && isLocked && HasRecordLock()) RaiseBusy(in);
  if (request.statement == Token::Extract) state_->transaction.NoteExtract(*this);
  if (answer == KeyedAnswer::kDone && hasSlots_ && separator >= 0 &&
      !in.parameters[param::kShortRecords]) {
    text_ = record;
    text_.resize(static_cast<size_t>(recordSize));
    record = text_;
  }
  return AnswerFor(answer);
}

void KeyedChannel::PrepareChange() {
  keyed_->SetObserver(TakesPartInJournal(in, *this) ? observer_.get() : nullptr);
  if (Is(kKeyed2Kind)) state_->transaction.Join(*this);
}

// A file in sole use is written about once a second. If WD is below its usual value, it is written after that many
// changes at the latest.
Answer KeyedChannel::Changed(KeyedAnswer answer) {
  constexpr int kUsual = kParameterTable[ParameterName("WD").index].initial;
  const int most = in.parameters[param::kUnwrittenChanges];
  if (exclusive && most < kUsual && ++heldBack_ >= most) {
    heldBack_ = 0;
    Flush();
  }
  if (answer == KeyedAnswer::kBusy) state_->transaction.LeaveIfUnchanged(*this);
  return AnswerFor(answer);
}

Answer KeyedChannel::Write(const Request& request, std::string_view record) {
  if (request.by == RecordBy::kKey && !keyIsApart)
    RefuseSaying("its keys are fields of the record: omit KEY= in WRITE");
  if (keyIsApart && request.by == RecordBy::kOrder && !HasRecordLock())
    RefuseSaying("it has an external key: WRITE (" + std::to_string(number) + ",KEY=...)");
  PrepareChange();
  WriteOptions options;
  options.keepLock = request.keepLock;
  if (request.statement == Token::Update)
    options.wanted = WriteOptions::kExisting;
  else if (request.statement == Token::Insert || request.branch.missing)
    options.wanted = WriteOptions::kNew;
  const KeyedAnswer answer = keyed_->Write(Choose(request), record, options);
  hasMadeRecord = keyed_->HasMadeRecord();
  if (request.keepLock) state_->transaction.NoteExtract(*this);
  return Changed(answer);
}

Answer KeyedChannel::Remove(const Request& request) {
  PrepareChange();
  return Changed(keyed_->Remove(Choose(request)));
}

void KeyedChannel::MoveBy(const Request& request, int records) {
  keyed_->Skip(Choose(request).keyNumber, records);
}

Answer KeyedChannel::Key(const Request& request, KeyOf which, std::string_view& key) {
  RecordChoice choice = Choose(request);
  auto ask = [&] {
    switch (which) {
      case KeyOf::kCurrent:
        return keyed_->CurrentKey(choice.keyNumber, text_);
      case KeyOf::kNext:
        if (!in.parameters[param::kKeysFollowOrder] || request.keyNumber < 0 || recordSize == 0 ||
            HasRecordLock())
          return keyed_->NextKey(choice, text_);
        choice.keyNumber = defaultKey;
        return keyed_->NextKey(choice, request.keyNumber, text_);
      case KeyOf::kPrevious:
        return keyed_->PreviousKey(choice, text_);
      case KeyOf::kFirst:
        return keyed_->FirstKey(choice.keyNumber, text_);
      case KeyOf::kLast:
        return keyed_->LastKey(choice.keyNumber, text_);
      case KeyOf::kStep:
        break;
    }
    return keyed_->KeyAfterNext(choice, text_);
  };
  Answer answer = AnswerFor(ask());
  key = text_;
  return answer;
}

Answer KeyedChannel::Index(const Request& request, vlt::Number& index) {
  uint32_t value = 0;
  Answer answer = AnswerFor(keyed_->Index(Choose(request), value));
  index = value;
  return answer;
}

Answer KeyedChannel::RecordNumber(const Request& request, vlt::Number& number) {
  uint64_t value = 0;
  Answer answer = AnswerFor(keyed_->RecordNumber(Choose(request), value));
  number = static_cast<int64_t>(value);
  return answer;
}

FileFacts KeyedChannel::Facts() {
  KeyedDefinition d = keyed_->Definition();
  for (size_t key = 0; key < std::min(d.keys.size(), keyNames.size()); ++key)
    d.keys[key].name = keyNames[key];  // the program may have given the keys other names
  bool isOlder = d.format == KeyedFormat::kKey1;
  FileFacts facts;
  facts.length = static_cast<int64_t>(keyed_->MemoryTaken());
  facts.records = static_cast<int64_t>(keyed_->Records());
  facts.mostRecords = std::max(d.records, 0);
  facts.keySize = static_cast<int>(d.externalKeyLength);
  facts.keys = static_cast<int>(d.keys.size());
  facts.keyTable = PackKeyTable(d.keys);
  if (isOlder && SystemFile()) facts.keyTableRoom = kKeyTableSize;
  if (SystemFile()) {
    // The header's own bytes, which may have flags that this engine doesn't know.
    facts.flags = keyed_->HeaderByte(isOlder ? 241 : 49);
    if (isOlder) facts.options = keyed_->HeaderByte(Key1Header::kOptions);
    // Programs see the option X, not how the file stores records that have grown.
    if (isOlder && !d.longRecords)
      facts.options &= ~(Key1Header::kContinued | Key1Header::kLimited);
  } else {
    facts.flags = d.separator >= 0 ? Key1Header::kSeparated : Key1Header::kDescribed;
  }
  facts.keyText = FormatKeyDefinitions(d);
  if (d.packing == Packing::kRuns) facts.optionText += 'C';
  if (d.longRecords) facts.optionText += 'X';
  if (d.packing == Packing::kZlib) facts.optionText += 'Z';
  facts.optionText += isOlder ? '0' : d.format == KeyedFormat::kKey2Wide ? '2' : '1';
  return facts;
}

std::string KeyedChannel::CreationText() {
  if (Is(kKeyedMemoryKind)) return Channel::CreationText();
  const KeyedDefinition& d = keyed_->Definition();
  if (recordSize == 0)
    return "SORT " + QuotedName() + ',' + std::to_string(d.externalKeyLength & 0x7F) +
           SeparatorText();
  const FileFacts facts = Facts();
  const bool isOlder = d.format == KeyedFormat::kKey1;
  std::string text = "KEYED " + QuotedName() + ',' + facts.keyText + ',' +
                     std::to_string(facts.mostRecords) + ',' +
                     std::to_string(d.anyLength || !isOlder ? -recordSize : recordSize);
  if (d.anyLength && isOlder && d.fillPercent != KeyedDefinition().fillPercent)
    text += ',' + std::to_string(d.fillPercent);
  text += ",BSZ=" + std::to_string(d.blockSizeKb) + ",OPT=\"" + facts.optionText + '"';
  return text + SeparatorText();
}

std::optional<FileInfo> KeyedChannel::Info() const {
  std::optional<FileInfo> info = Channel::Info();
  if (info) info->size = keyed_->DataSize();
  return info;
}

void KeyedChannel::SetJournaled(bool on) {
  if (Is(kKeyed2Kind) && state_->transaction.IsOpen()) Refuse();
  keyed_->SetJournaled(on);
}

void KeyedChannel::TakeKeyNames() {
  keyNames.clear();
  for (const FileKey& key : keyed_->Definition().keys) keyNames.push_back(key.name);
}

// Changes that can't be made safe at once are safe a second later, even while the program waits.
void KeyedChannel::Flush() {
  if (keyed_->Flush() || state_->flushTimer) return;
  state_->flushTimer = in.host->StartTimer(1000, [&in = in] {
    in.host->StopTimer(std::exchange(in.keyedState->flushTimer, 0));
    in.channels->Flush();
  });
}

bool KeyedChannel::IsInTransaction() const {
  return state_->transaction.Has(*this);
}

void KeyedChannel::CheckClose() {
  if (IsInTransaction())
    RefuseSaying("a transaction has changed it: use TRANSACTION SAVE or RESTORE first",
                 Error::Channel);
}

std::string_view KeyedChannel::JoinKey(int key, const std::vector<std::string_view>& parts) {
  text_ = JoinKeyParts(keyed_->Definition().keys[static_cast<size_t>(key)], parts);
  return text_;
}

size_t KeyedChannel::LongestKey(const Request& request) const {
  const int number = request.keyNumber >= 0 ? request.keyNumber : defaultKey;
  return keyed_->Definition().keys[static_cast<size_t>(number)].Width();
}

bool KeyedChannel::IsBeyond(int keyNumber, std::string_view key, std::string_view end) const {
  const size_t number = static_cast<size_t>(keyNumber >= 0 ? keyNumber : defaultKey);
  return IsKeyBeyond(keyed_->Definition().keys[number], key, end);
}

}  // namespace vlt
