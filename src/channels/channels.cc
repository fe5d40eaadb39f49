#include "channels/channels.h"

#include <algorithm>

#include "builtins/program/programs.h"
#include "channels/callback_locks.h"
#include "channels/kinds/kinds.h"
#include "channels/loop_positions.h"
#include "channels/mistaken_name.h"
#include "channels/record_template.h"
#include "channels/side_effects.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/transactions.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/program_path.h"
#include "core/waiting.h"
#include "platform/clock.h"

namespace vlt {
namespace {

constexpr int kFlushEvery = 100;  // milliseconds
// Hundredths of a second between two attempts to get something busy
constexpr int kLook = 2, kDistantLook = 10;
constexpr int kMostPlainUserChannel = 63;
constexpr int kMostExtendedUserChannel = 32767;
constexpr int kMostPlainChannel = 127;

bool LessNumber(const std::unique_ptr<Channel>& channel, int number) {
  return channel->number < number;
}

auto PlaceOf(ChannelsState& state, int number) {
  return std::lower_bound(state.open.begin(), state.open.end(), number, LessNumber);
}

std::string LinesOf(Interpreter& in, Channel& channel) {
  if (!channel.kind.hasLines) RaiseError(in, Error::FileType);
  const Request request{.channel = &channel, .number = channel.number, .statement = Token::Read};
  std::string lines;
  for (std::string_view record; channel.Read(request, record) == Answer::kDone;) {
    // After its text, a record of fixed length is filled with zeros.
    lines += record.substr(0, record.find_last_not_of('\0') + 1);
    lines += '\n';
    CheckLongRead(in, lines.size());
  }
  return lines;
}

// Runs an action on all open channels. A terminal that is shown elsewhere may have to wait, and program code that runs
// meanwhile opens and closes other channels.
template <typename Action>
void ForEachOpen(Interpreter& in, Action action, bool (*isMeant)(const Channel&) = nullptr) {
  const auto& open = StateOf(in).open;
  for (int number = 0;;) {
    auto at = PlaceOf(StateOf(in), number);
    while (isMeant && at != open.end() && !isMeant(**at)) ++at;
    if (at == open.end()) return;
    Channel& channel = **at;
    number = channel.number + 1;
    CatchError(in, [&] { action(channel); });
  }
}

// Functions of the channels that core/ calls
class Port : public ChannelPort {
 public:
  explicit Port(Interpreter& in) : in_(in) {}

  void PushContext() override {
    PositionsOf(in_).Secure(in_, true);
    PositionsOf(in_).BeginInner(in_);
    StateOf(in_).outer.push_back(StateOf(in_).request);
    StateOf(in_).terminals.push_back(StateOf(in_).open.front().get());
    SelectTerminal();
  }
  void PopContext() override {
    StateOf(in_).request = StateOf(in_).outer.back();
    StateOf(in_).outer.pop_back();
    StateOf(in_).terminals.pop_back();
    RequestEnd(in_);
  }
  void NoteLast() override { StateOf(in_).notes.push_back(StateOf(in_).last); }
  void PutBackLast() override { StateOf(in_).last = std::move(StateOf(in_).notes.back()); }
  void ForgetLast() override { StateOf(in_).notes.pop_back(); }
  void SelectTerminal() override {
    StateOf(in_).request = StateOf(in_).none;
    StateOf(in_).request.channel = StateOf(in_).open.front().get();
  }

  std::string JoinRecord(Variable& variable) override { return vlt::JoinRecord(in_, variable); }
  void SplitRecord(Variable& variable, std::string_view record) override {
    vlt::SplitRecord(in_, variable, record);
  }
  void MoveLayout(Record& record) override {
    const RecordLayout& old = *record.layout->layout;
    record.layout = std::make_shared<RecordTemplate>(
        RecordTemplate{std::make_shared<RecordLayout>(
                           RecordLayout{StoredFieldList(old.list.Items()), old.text, old.fields}),
                       record.layout->fields});
  }
  std::string RecordList(const Variable& variable) override {
    return StoredFieldList(ItemsOfRecord(variable, variable.name)).Code();
  }
  void DefineTemplate(Cursor& c, Variable& variable, bool isLocal) override {
    vlt::DefineTemplate(in_, c, variable, isLocal);
  }
  void TakeLayout(Variable& variable, const std::shared_ptr<RecordTemplate>& from) override {
    vlt::TakeLayout(in_, variable, *from);
  }
  Variable* FieldInHand(Kind kind, std::string_view name) override {
    return vlt::FieldInHand(in_, kind, name);
  }

  LineReference BranchFor(Error error) override {
    const Request& r = StateOf(in_).request;
    if (r.step != in_.step) return {};
    switch (error) {
      case Error::Busy:
        return r.branch.busy;
      case Error::EndOfFile:
        return r.branch.end;
      case Error::NoRecord:
        return r.branch.missing;
      default:
        return {};
    }
  }

  bool RetryBusy() override {
    const Request& r = StateOf(in_).request;
    const bool hasClause = r.step == in_.step;
    const int seconds = hasClause ? r.busy.seconds : in_.parameters[param::kBusyRetries];
    Channel& channel = hasClause && r.channel ? *r.channel : *FindChannel(in_, 0);
    // A signal that interrupts the waiting is served before the next attempt, and lets others pass meanwhile.
    const bool isInterrupted = TakeSignals(in_);
    if (isInterrupted || !in_.errors.attempt.MayWait(seconds * 1000)) {
      WaitForTurn(channel, 0);
      return isInterrupted;
    }
    in_.Request(kPendingAgain);
    FlushChannels(in_);
    const Waiting waiting(channel);
    waitsAt_ = {channel.serial, in_.nestedRuns};
    const int pause = channel.kind.isDistant ? kDistantLook : kLook;
    in_.host->Wait(WaitForTurn(channel, pause * 10) ? 0 : pause);
    if (TakeSignals(in_)) WaitForTurn(channel, 0);
    return true;
  }

  void EndSelection(SelectionLoop& loop) override { vlt::EndSelection(loop); }

  ChannelWork TakeSideEffects() override {
    // A statement that names its record finds it from anywhere.
    PositionsOf(in_).Secure(in_, CurrentRequest(in_).by == RecordBy::kOrder);
    SideEffectsOf(in_).NotePrinted(in_);
    return {SideEffectsOf(in_).Take(in_), PositionsOf(in_).Take(in_)};
  }
  void PutBack(const ChannelWork& taken) override {
    SideEffectsOf(in_).PutBack(taken.sideEffects);
    PositionsOf(in_).PutBack(taken.positions);
    in_.Request(kPendingAgain);
  }
  void PassOnRetryState() override {
    PositionsOf(in_).Secure(in_, false);
    SideEffectsOf(in_).NotePrinted(in_);
  }
  void TakeUp(const ChannelWork& before, const Step* was, const Step* now) override {
    PositionsOf(in_).GoBack(in_, before.positions);
    SideEffectsOf(in_).TakeUp(in_, before.sideEffects, was, now);
  }
  void AssignSideEffects(const Step* was, const Step* now) override {
    SideEffectsOf(in_).Reassign(was, now);
  }
  void KeepValues() override { SideEffectsOf(in_).KeepValues(in_); }
  void EndStatement() override {
    SideEffectsOf(in_).End(in_);
    LeaveQueue();
  }
  void TakeOverReads() override { PositionsOf(in_).TakeOver(in_); }
  int SetWritten(int run) override { return PositionsOf(in_).SetWritten(run); }

  std::string AdviceOn(Error error) override { return AdviceOnChannel(in_, error); }

  void Describe(ErrorInfo& error) override {
    constexpr size_t kMostKey = 127;
    error.lastChannel = StateOf(in_).last.channel;
    error.lastOpened = StateOf(in_).last.opened;
    // The key of an earlier statement is gone. That of a program that was called is here until the next statement.
    const Request& r = StateOf(in_).request;
    const bool isThere = r.step == in_.step || in_.errors.CameUpTo(in_.step);
    const bool hasKey = isThere && error.number == static_cast<int>(Error::NoRecord);
    error.key = hasKey ? r.key.substr(0, kMostKey) : std::string_view();
  }

  void TranslateFileName(std::string& name, std::string& options) override {
    RefuseMistakenName(in_, name, LibraryNames::kPass);
    name.resize(TrimRight(name).size());
    if (StateOf(in_).prefixFile) vlt::TranslateFileName(in_, name, options);
  }

  std::string ShownName(const std::string& path) override {
    const ChannelKind* kind = path.starts_with('/') ? nullptr : KindOfName(in_, path);
    if (kind) return kind->Shown(path);
    // A misspelled name of a database looks like that of a file.
    return path.find('=') == path.npos ? path : WithoutPasswords(path);
  }

  std::string PrefixFile() override {
    const Channel* file = StateOf(in_).prefixFile;
    return file ? file->path : std::string();
  }

  std::optional<std::string> LookUpText(std::string_view key) override {
    return vlt::LookUpText(in_, key);
  }
  std::string LookupFiles() override {
    std::string paths;
    const auto& files = StateOf(in_).lookupFiles;
    for (const Channel* file : files) {
      paths += PathForProgram(in_, file->path);
      if (files.size() > 1) paths += static_cast<char>(in_.parameters[param::kFieldSeparator]);
    }
    return paths;
  }

  int OutputChannel(Cursor& c) override {
    if (!ReadChannelClause(in_, c, Token::Trace)) RaiseError(in_, Error::NotAllowed);
    Request& request = StateOf(in_).request;
    request.statement = Token::Print;
    Channel& channel = LiveChannel(in_, request);
    PrepareOutput(channel);
    return channel.number;
  }
  bool WriteLine(int number, std::string_view text, bool withEnd) override {
    Channel* channel = FindChannel(in_, number);
    if (!channel) return false;
    RequestGuard guard(in_);
    Request& r = StateOf(in_).request;
    r = {.channel = channel, .number = number, .statement = Token::Print};
    ++channel->texts;
    channel->PutText(text);
    if (withEnd) channel->Mnemonic(MnemonicCode("LF"));
    channel->EndText(r);
    return true;
  }

  std::string ListingColours() override {
    const auto* colours = StateOf(in_).open.front()->FindDefinition(MnemonicCode("*H"));
    return colours ? colours->text : std::string();
  }
  void Flush() override { FlushChannels(in_); }
  void SaveFiles() override {
    // Each answer at a port calls this, and most channels of a service are connections.
    ForEachOpen(
        in_, [](Channel& channel) { channel.Flush(); },
        [](const Channel& channel) { return bool(channel.SystemFile()); });
  }
  void ParameterChanged(char first, char second) override {
    const char name[] = {first, second};
    for (const auto& handler : StateOf(in_).parameterHandlers) handler({name, sizeof name});
  }
  void FlushIfDue() override {
    if (Ticks() < nextFlush_) return;
    ForEachOpen(in_, [](Channel& channel) { channel.FlushIfDue(); });
    nextFlush_ = Ticks() + kFlushEvery;
  }
  void RollBack() override { RollBackAtEnd(in_); }
  bool IsInTransaction() override { return IsTransactionOpen(in_); }
  bool HasRecordLock(int who) override { return vlt::HasRecordLock(in_, who); }
  bool HasTransaction(int who) override {
    const Transactions& t = *StateOf(in_).transactions;
    return t.open && t.blocksCallbacks && t.owner == who;
  }
  void StopBlockingCallbacks() override { vlt::StopBlockingCallbacks(in_); }
  void LinesRenumbered(const std::function<int(int)>& numberOf) override {
    RenumberDataPlace(in_, numberOf);
  }
  // At the end of a run, its DATA lines are read from the first one again.
  void CloseUserChannels() override {
    in_.level->data = {};
    vlt::CloseUserChannels(in_);
  }
  void CloseAll() override { vlt::CloseAllChannels(in_); }
  std::string ReadLines(Cursor& c) override {
    if (!ReadChannelClause(in_, c, Token::Read)) return {};
    return LinesOf(in_, LiveChannel(in_, StateOf(in_).request));
  }
  std::string ReadLines(std::string_view file) override {
    RequestGuard request(in_);
    Channel& channel = OpenFile(in_, kFileWorkChannel, file, {.readOnly = true});
    std::string lines;
    WorkAndClose(in_, channel, [&] { lines = LinesOf(in_, channel); });
    return lines;
  }
  void WriteLines(std::string_view file, std::string_view lines) override {
    RequestGuard guard(in_);
    Channel& channel = OpenFile(in_, kFileWorkChannel, file, {.exclusive = true});
    WorkAndClose(in_, channel, [&] {
      PrepareOutput(channel);
      const Request request{
          .channel = &channel, .number = kFileWorkChannel, .statement = Token::Write};
      channel.Purge(request);
      while (!lines.empty()) {
        const size_t end = std::min(lines.find('\n'), lines.size());
        if (channel.Write(request, lines.substr(0, end)) != Answer::kDone)
          RaiseError(in_, Error::EndOfFile);
        lines.remove_prefix(std::min(end + 1, lines.size()));
      }
    });
  }
  void CloseOwned(int32_t object) override {
    for (int number = 1; Channel* channel = ChannelFrom(in_, number);) {
      number = channel->number + 1;
      if (channel->owner == object) CloseChannel(in_, *channel);
    }
  }
  bool IsOpen(int number) override { return FindChannel(in_, number) != nullptr; }
  bool AttendInput(int number, bool on) override {
    Channel* channel = FindChannel(in_, number);
    if (!channel || (number != 0 && !channel->kind.tellsOfInput)) return false;
    channel->AttendInput(on);
    return true;
  }

 private:
  // The statement may have ended without another attempt to get the record: others would wait for this program.
  void LeaveQueue() {
    if (!waitsAt_.channel || waitsAt_.run != in_.nestedRuns) return;
    if (Channel* channel = FindSerial(in_, std::exchange(waitsAt_, {}).channel))
      WaitForTurn(*channel, 0);
  }
  bool WaitForTurn(Channel& channel, int milliseconds) {
    const auto& wait = StateOf(in_).waitForTurn;
    return wait && wait(channel, milliseconds);
  }

  Interpreter& in_;
  int64_t nextFlush_ = 0;
  struct {
    uint64_t channel = 0;  // its serial number
    int run = 0;
  } waitsAt_;  // where the running statement waits for something busy
};

// Used until a host sets a terminal. Accepts everything and shows nothing.
class NoTerminal : public Channel {
 public:
  explicit NoTerminal(Interpreter& in) : Channel(in, kTerminalKind) {}
  Answer Read(const Request&, std::string_view&) override { return Answer::kEnd; }
  void PutText(std::string_view) override {}
  void Mnemonic(uint16_t) override {}
  void MoveTo(int, int) override {}
  void MoveToColumn(int) override {}
};

}  // namespace

void RegisterChannels(Interpreter& in) {
  in.channelsState = std::make_shared<ChannelsState>();
  auto terminal = std::make_unique<NoTerminal>(in);
  terminal->number = 0;
  AddChannel(in, std::move(terminal));
  in.channels = std::make_unique<Port>(in);
  in.channels->SelectTerminal();
  ProgramsOf(in).lastChannel = [](Interpreter& i) { return StateOf(i).lastSerial; };
  ProgramsOf(in).unlockRecordsSince = [](Interpreter& i, uint64_t serial) {
    for (const auto& channel : StateOf(i).open)
      if (channel->serial > serial && channel->HasRecordLock()) OnRecordUnlocked(*channel);
  };
  in.memory.others.push_back([&in] {
    int64_t taken = 0;
    for (const auto& channel : StateOf(in).open) taken += channel->MemoryTaken();
    return taken;
  });
  RegisterKinds(in);
  RegisterOpenStatements(in);
  RegisterCloseStatement(in);
  RegisterReadStatements(in);
  RegisterWriteStatements(in);
  RegisterPrintStatements(in);
  RegisterInputStatements(in);
  RegisterCreateStatements(in);
  RegisterFileStatements(in);
  RegisterLockStatements(in);
  RegisterDataStatements(in);
  RegisterTransactionStatements(in);
  RegisterSelectStatements(in);
  RegisterAttributeStatements(in);
  RegisterLookupStatement(in);
  RegisterPrefixFileStatement(in);
  RegisterKeyFunctions(in);
  RegisterLayoutFunctions(in);
  RegisterChannelFunctions(in);
  RegisterFileInformation(in);
  RegisterDumpStatement(in);
  RegisterTemplateFunction(in);
}

std::unique_ptr<Channel> SetTerminal(Interpreter& in, std::unique_ptr<Channel> terminal) {
  terminal->number = 0;
  if (!terminal->serial) terminal->serial = ++StateOf(in).lastSerial;
  std::swap(StateOf(in).open.front(), terminal);
  in.channels->SelectTerminal();
  return terminal;
}

void RedirectTerminal(Interpreter& in, Channel& channel) {
  ChannelsState& state = StateOf(in);
  auto at = PlaceOf(state, channel.number);
  std::unique_ptr<Channel> terminal = std::move(*at);
  state.open.erase(at);
  state.ownTerminal = SetTerminal(in, std::move(terminal));
}

void EndRedirection(Interpreter& in) {
  if (!IsRedirected(in)) return;
  std::unique_ptr<Channel> other = SetTerminal(in, std::move(StateOf(in).ownTerminal));
  other->number = kFormerTerminalChannel;
  Channel& channel = *other;
  AddChannel(in, std::move(other));
  CloseChannel(in, channel);
}

bool IsRedirected(Interpreter& in) {
  return StateOf(in).ownTerminal != nullptr;
}

Channel* FindChannel(Interpreter& in, int number) {
  const auto& open = StateOf(in).open;
  const auto found = std::ranges::lower_bound(
      open, number, {}, [](const std::unique_ptr<Channel>& channel) { return channel->number; });
  return found != open.end() && (*found)->number == number ? found->get() : nullptr;
}

Channel* FindSerial(Interpreter& in, uint64_t serial) {
  const auto& open = StateOf(in).open;
  const auto found = std::ranges::find(open, serial, [](const auto& one) { return one->serial; });
  return found != open.end() ? found->get() : nullptr;
}

Channel& NeedChannel(Interpreter& in, int number) {
  Channel* channel = FindChannel(in, number);
  if (!channel)
    RaiseErrorWithHint(in, Error::NotAllowed, "Channel " + std::to_string(number) + " is not open");
  return channel->isAlias ? *FindChannel(in, 0) : *channel;
}

Channel* ChannelFrom(Interpreter& in, int number) {
  auto at = PlaceOf(StateOf(in), number);
  return at == StateOf(in).open.end() ? nullptr : at->get();
}

bool IsFreeNumber(Interpreter& in, int number) {
  const std::vector<int>& opening = StateOf(in).opening;
  return !FindChannel(in, number) && std::ranges::find(opening, number) == opening.end();
}

int LowestFreeNumber(Interpreter& in, int from) {
  while (!IsFreeNumber(in, from)) ++from;
  return from;
}

int FreeChannelNumber(Interpreter& in, int low, int high) {
  int free = high;
  while (free >= low && !IsFreeNumber(in, free)) --free;
  return free >= low ? free : -1;
}

int MostUserChannel(Interpreter& in) {
  return in.parameters[param::kManyChannels] ? kMostExtendedUserChannel : kMostPlainUserChannel;
}

int MostChannel(Interpreter& in) {
  return in.parameters[param::kManyChannels] ? kMostChannel : kMostPlainChannel;
}

void AddChannel(Interpreter& in, std::unique_ptr<Channel> channel) {
  ChannelsState& state = StateOf(in);
  channel->serial = ++state.lastSerial;
  state.open.insert(PlaceOf(state, channel->number), std::move(channel));
}

void RemoveChannel(Interpreter& in, Channel& channel) {
  ChannelsState& state = StateOf(in);
  auto at = PlaceOf(state, channel.number);
  if (at == state.open.end() || at->get() != &channel) return;
  channel.closed = true;
  PositionsOf(in).Forget(channel);
  state.closed.push_back(std::move(*at));
  state.open.erase(at);
}

std::unique_ptr<Channel> TakeOutChannel(Interpreter& in, Channel& channel) {
  ChannelsState& state = StateOf(in);
  const auto at = PlaceOf(state, channel.number);
  PositionsOf(in).Forget(channel);
  std::unique_ptr<Channel> taken = std::move(*at);
  state.open.erase(at);
  return taken;
}

Channel& ReplaceChannel(Interpreter& in, Channel& channel, std::unique_ptr<Channel> other) {
  ChannelsState& state = StateOf(in);
  static_cast<ChannelData&>(*other) = std::move(static_cast<ChannelData&>(channel));
  channel.closed = true;
  other->serial = ++state.lastSerial;  // restorers lead to the old one
  other->isWaiting = false;
  channel.number = other->number;
  Channel& now = *other;
  PositionsOf(in).Replace(channel, now);
  SideEffectsOf(in).Replace(channel, now);
  state.closed.push_back(std::exchange(*PlaceOf(state, now.number), std::move(other)));
  if (state.request.channel == &channel) state.request.channel = &now;
  return now;
}

void FlushChannels(Interpreter& in) {
  ForEachOpen(in, [](Channel& channel) { channel.Flush(); });
}

bool LockRegion(Interpreter& in, File& file, const Region& region, int milliseconds) {
  constexpr int kMoment = 10;  // most locks are held for some microseconds
  int64_t& waits = StateOf(in).counters.lockWaits;
  return in.host->waitPoint().Retry(
      [&] { return file.Lock(region, LockKind::kExclusive, kMoment, &waits); }, milliseconds);
}

bool ReadsHeedLocks(Interpreter& in) {
  return StateOf(in).locksReads;
}

void OnParameter(Interpreter& in, std::function<void(std::string_view name)> handler) {
  StateOf(in).parameterHandlers.push_back(std::move(handler));
}

RequestGuard::RequestGuard(Interpreter& in) : in_(in) {
  PositionsOf(in).Secure(in, true);
  StateOf(in).outer.push_back(StateOf(in).request);
  ++StateOf(in).guards;
}

RequestGuard::~RequestGuard() {
  --StateOf(in_).guards;
  StateOf(in_).request = StateOf(in_).outer.back();
  StateOf(in_).outer.pop_back();
}

void CheckLongRead(Interpreter& in, size_t bytes) {
  if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
  if (static_cast<int64_t>(bytes) > in.memory.limit && !in.parameters[param::kNoMemoryLimit])
    RaiseError(in, Error::MemoryLimit);
}

void BeforeMove(Interpreter& in, Channel& channel) {
  // A link to another machine has channels of its own, which no statement knows.
  if (FindChannel(in, channel.number) == &channel) PositionsOf(in).Moves(in, channel);
}

void KeepLoopPositions(Interpreter& in, Channel& channel) {
  LoopsOf(in).BeforeMove(channel);
}

Request& CurrentRequest(Interpreter& in) {
  return StateOf(in).request;
}

void EndAt(Interpreter& in, Answer answer) {
  const Request& r = StateOf(in).request;
  const bool atEnd = answer == Answer::kEnd;
  const LineReference branch = atEnd ? r.branch.end : r.branch.missing;
  const Error error = atEnd ? Error::EndOfFile : Error::NoRecord;
  if (atEnd && r.channel && r.channel->number == 0) RaiseEndOfInput(in);
  if (!branch || r.step != in.step) RaiseError(in, error);
  BranchWithError(in, error, branch);
}

}  // namespace vlt
