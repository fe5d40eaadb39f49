// Closing channels, in an order that matters: everything that runs program code comes before anything is given up.
#include "channels/close.h"

#include "builtins/program/calls.h"
#include "channels/callback_locks.h"
#include "channels/journal.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/transactions.h"
#include "channels/trigger.h"
#include "channels/update_logs.h"
#include "core/parts.h"
#include "core/ports.h"

namespace vlt {
namespace {

// Mnemonics that a program can define for the end of a channel: a program, a text that is sent, and a command
constexpr uint16_t kClosingProgram = MnemonicCode("*X");
constexpr uint16_t kClosingText = MnemonicCode("*C");
constexpr uint16_t kClosingCommand = MnemonicCode("*R");

}  // namespace

bool RunsAtClose(uint16_t mnemonic) {
  return mnemonic == kClosingProgram || mnemonic == kClosingCommand;
}

namespace {

std::string TakeDefinition(Channel& channel, uint16_t code) {
  auto node = channel.definitions.extract(code);
  return node ? std::move(node.mapped().text) : std::string();
}

void RunClosingProgram(Interpreter& in, Channel& channel) {
  const std::string program = TakeDefinition(channel, kClosingProgram);
  if (program.empty()) return;
  StateOf(in).last.channel = channel.number;
  RequestGuard guard(in);
  RunProgram(in, program);
}

}  // namespace

void CloseChannel(Interpreter& in, Channel& channel) {
  RequestGuard guard(in);  // the programs that run here may close it themselves
  channel.CheckClose();
  in.objects->ChannelClosing(channel.number, channel.owner);
  if (!channel.trigger.empty() && !channel.closeTriggered) {
    channel.closeTriggered = true;
    RunTrigger(in, channel, Label::kPreClose);
  }
  if (!channel.closed) RunClosingProgram(in, channel);
  if (channel.closed) return;
  channel.closeTriggered = false;  // if it can't be closed now, the program may try again
  channel.CheckClose();            // these programs may have changed the file in a transaction
  channel.trigger.clear();

  if (!channel.isAlias) {
    if (channel.definitions.contains(kClosingText)) {
      channel.Mnemonic(kClosingText);
      channel.EndText(StateOf(in).request);
    }
    const std::string command = TakeDefinition(channel, kClosingCommand);
    OnRecordUnlocked(channel);
    if (channel.journalId > 0) AppendToJournal(in, JournalKind::kClose, {}, channel.journalId);
    channel.Close();
    channel.file.Close();
    if (!command.empty()) in.host->RunCommand({.line = command});
  }
  if (StateOf(in).prefixFile == &channel) StateOf(in).prefixFile = nullptr;
  std::erase(StateOf(in).lookupFiles, &channel);
  RemoveChannel(in, channel);
  if (channel.changed) WriteUpdateLogs(in);
}

std::optional<Error> CloseAnyway(Interpreter& in, Channel& channel) {
  const std::optional<Error> failed = CatchError(in, [&] { CloseChannel(in, channel); });
  if (failed && !channel.closed && CatchError(in, [&] { CloseChannel(in, channel); })) {
    // A transaction needs the channel until its end.
    if (CatchError(in, [&] { channel.CheckClose(); })) return failed;
    // The channel lives on for a while, and would keep the file locked.
    CatchError(in, [&] { channel.Close(); });
    channel.file.Close();
    RemoveChannel(in, channel);
  }
  return failed;
}

void WorkAndClose(Interpreter& in, Channel& channel, Callable work) {
  channel.closesAfterWork = true;
  const std::optional<Error> failed = CatchError(in, work);
  const std::optional<Error> unclosed = CloseAnyway(in, channel);
  if (failed || unclosed) RaiseError(in, failed ? *failed : *unclosed);
}

// Channels of other objects stay open, and so do those that are being closed already. The first error is raised at the
// end.
void CloseUserChannels(Interpreter& in) {
  RequestGuard guard(in);
  in.channels->SelectTerminal();
  std::optional<Error> failure;
  for (int number = 1; Channel* channel = ChannelFrom(in, number);) {
    if (channel->number > MostUserChannel(in)) break;
    number = channel->number + 1;
    if (channel->closeTriggered) continue;
    if (channel->owner && channel->owner != in.objects->Current()) continue;
    channel->CheckClose();
    const std::optional<Error> failed = CloseAnyway(in, *channel);
    if (!failure) failure = failed;
  }
  if (failure) RaiseError(in, *failure);
  FindChannel(in, 0)->Reset();
}

// Called when the interpreter ends: no error keeps a channel open.
void CloseAllChannels(Interpreter& in) {
  StateOf(in).isEnding = true;
  auto tell = [&](std::optional<Error> failed) {
    const int number = static_cast<int>(failed.value_or(Error{}));
    if (failed && number != in.errors.number) in.host->ReportError(number);
  };
  RequestGuard guard(in);
  in.channels->SelectTerminal();
  tell(CatchError(in, [&] { RollBackAll(in); }));
  for (int number = 1; Channel* channel = ChannelFrom(in, number);) {
    number = channel->number + 1;
    tell(CatchError(in, [&] { CloseChannel(in, *channel); }));
  }
  FindChannel(in, 0)->Reset();
}

namespace {

void CloseStatement(Interpreter& in, Cursor& c) {
  if (!c.At(Token::OpenParen)) {
    // All or none: if a file can't be closed now, the others stay open, too.
    for (const auto& channel : StateOf(in).open)
      if (channel->number > 0 && channel->number <= MostUserChannel(in)) channel->CheckClose();
    return CloseUserChannels(in);
  }
  ForEachPart(in, c, [&] {
    ReadChannelClause(in, c, Token::Close);
    const Request& request = CurrentRequest(in);
    if (request.number == 0) RaiseError(in, Error::Range);
    Channel* channel = request.channel;
    if (channel && !channel->closeTriggered)
      CloseChannel(in, *channel);
    else if (request.hasErr)
      RaiseError(in, Error::Channel);
  });
}

}  // namespace

void RegisterCloseStatement(Interpreter& in) {
  in.handlers.Set(Token::Close, CloseStatement);
}

}  // namespace vlt
