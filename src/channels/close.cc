// Closing, in an order that matters: whatever runs program code comes before anything is given up.
#include "channels/journal.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/trigger.h"

namespace vlt {

void CloseChannel(Interpreter& in, Channel& channel) {
  channel.CheckClose();
  in.objects->ChannelClosing(channel.number, channel.owner);
  if (!channel.trigger.empty() && !channel.closeTriggered) {
    channel.closeTriggered = true;
    RunTrigger(in, channel, Label::kPreClose);
  }
  if (channel.closed) return;
  channel.trigger.clear();

  if (!channel.isAlias) {
    channel.ReleaseRecordLock();
    if (channel.journalId > 0) AppendToJournal(in, JournalKind::kClose, {}, channel.journalId);
    channel.Close();
    channel.file.Close();
  }
  if (StateOf(in).prefixFile == &channel) StateOf(in).prefixFile = nullptr;
  std::erase(StateOf(in).lookupFiles, &channel);
  RemoveChannel(in, channel);
  if (channel.changed) WriteUpdateLogs(in);
}

namespace {

// Those of other objects stay, and those that are closing already.
void CloseRange(Interpreter& in, int first, int last) {
  for (int number = first; Channel* channel = ChannelFrom(in, number); ++number) {
    number = channel->number;
    if (number > last) return;
    if (channel->closeTriggered) continue;
    if (channel->owner && channel->owner != in.objects->Current()) continue;
    CloseChannel(in, *channel);
  }
}

}  // namespace

void CloseUserChannels(Interpreter& in) {
  CloseRange(in, 1, MostUserChannel(in));
  FindChannel(in, 0)->Reset();
}

void CloseAllChannels(Interpreter& in) {
  CloseRange(in, 1, kPrefixFileChannel + 3);
  FindChannel(in, 0)->Reset();
}

void CloseStatement(Interpreter& in, Cursor& c) {
  if (!c.At(Token::OpenParen)) return CloseUserChannels(in);
  do {
    ReadChannelClause(in, c, Token::Close);
    const Request& request = CurrentRequest(in);
    if (request.number == 0) RaiseError(in, Error::Range);
    Channel* channel = request.channel;
    if (channel && !channel->closeTriggered)
      CloseChannel(in, *channel);
    else if (request.hasErr)
      RaiseError(in, Error::Channel);
  } while (c.Accept(Token::Comma));
}

}  // namespace vlt
