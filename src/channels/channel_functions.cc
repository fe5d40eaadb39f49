// Functions and system variables that describe the open channels.
#include "base/bytes.h"
#include "base/text.h"
#include "builtins/functions.h"
#include "builtins/state.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/ports.h"
#include "core/program_path.h"

namespace vlt {
namespace {

Channel& ChannelArgument(Interpreter& in, Cursor& c) {
  return NeedChannel(in, c.Integer(0, kMostChannel));
}

Value PathFunction(Interpreter& in, Cursor& c) {
  const int number = c.Integer(-1, kMostChannel);
  return PathForProgram(in, number < 0 ? in.fileNames.lastPath : NeedChannel(in, number).path);
}

// Finds a channel by the name that it was opened with, or else by the places where that name is looked for.
Value ChannelOfFunction(Interpreter& in, Cursor& c) {
  const std::string typed(c.Text());
  const bool forObject = c.At(Token::For);
  const int32_t object = in.objects->Current();
  if (forObject && !object) RaiseError(in, Error::Object);
  auto find = [&](auto isWanted) -> const Channel* {
    for (const auto& channel : StateOf(in).open) {
      if (channel->number > kMostChannel) break;
      const bool qualifies = channel->owner ? channel->owner == object : !forObject;
      if (qualifies && isWanted(*channel)) return channel.get();
    }
    return nullptr;
  };
  RequestGuard guard(in);
  FileName name(in, typed);
  const Channel* found = nullptr;
  if (TrimRight(typed).size() <= 12)
    found =
        find([&](const Channel& ch) { return EqualIgnoringCase(ch.givenName, name.ShortName()); });
  while (!found && name.Next())
    found =
        find([&](const Channel& ch) { return EqualIgnoringCase(ch.path, in.fileNames.lastPath); });
  return found ? found->number : -1;
}

Value SeparatorFunction(Interpreter& in, Cursor& c) {
  const int separator = ChannelArgument(in, c).separator;
  return separator < 0 ? std::string_view() : OneByte(in, separator);
}

Value OpenOptionFunction(Interpreter& in, Cursor& c) {
  return std::string_view(ChannelArgument(in, c).openOptions);
}

Value ColumnFunction(Interpreter& in, Cursor& c) {
  return ChannelArgument(in, c).Column();
}
Value LineFunction(Interpreter& in, Cursor& c) {
  return ChannelArgument(in, c).Line();
}

// System variables
// ------------------------------------------------------------------------------------------------

Value FreeChannel(Interpreter& in) {
  const int free = LowestFreeNumber(in, 0);
  return free > MostUserChannel(in) ? -1 : free;
}

Value HighChannel(Interpreter& in) {
  return FreeChannelNumber(in, 1, MostUserChannel(in));
}
Value UpperChannel(Interpreter& in) {
  return FreeChannelNumber(in, MostUserChannel(in) + 1, MostChannel(in));
}

Value OpenChannels(Interpreter& in) {
  std::string numbers;
  for (const auto& channel : StateOf(in).open)
    if (channel->number <= kMostChannel)
      AppendBig<uint16_t>(numbers, static_cast<uint16_t>(channel->number));
  return in.scratch.Copy(numbers);
}

// DEF LFA=number, DEF LFO=number
template <int LastUsed::*member>
void DefineNumber(Interpreter& in, Cursor& c) {
  c.Take();
  c.Expect(Token::Equal);
  const int number = c.Integer(0, MostChannel(in));
  c.ErrClause();
  StateOf(in).last.*member = number;
}

}  // namespace

void RegisterChannelFunctions(Interpreter& in) {
  const Counters& counters = StateOf(in).counters;
  in.builtins->counters = {
      {50, &counters.blocksRead},     {51, &counters.blocksWritten}, {60, &counters.lockWaits},
      {61, &counters.locksRefused},   {62, &counters.opens},         {63, &counters.writesVerified},
      {64, &counters.writesRepeated}, {65, &counters.readsVerified}, {66, &counters.readsRepeated},
      {70, &counters.reads},          {71, &counters.writes},
  };

  HandlerTables& t = in.handlers;
  t.Set(Token::FnPath, PathFunction, Kind::Text);
  t.Set(Token::FnChannelOf, ChannelOfFunction, Kind::Number);
  t.Set(Token::FnSeparator, SeparatorFunction, Kind::Text);
  t.Set(Token::FnOpenOption, OpenOptionFunction, Kind::Text);
  t.Set(Token::FnCol, ColumnFunction, Kind::Number);
  t.Set(Token::FnRow, LineFunction, Kind::Number);

  t.Set(Token::VarFreeChannel, FreeChannel, Kind::Number);
  t.Set(Token::VarHighChannel, HighChannel, Kind::Number);
  t.Set(Token::VarUpperChannel, UpperChannel, Kind::Number);
  t.Set(Token::VarOpenChannels, OpenChannels, Kind::Text);
  t.Set(
      Token::VarLfa, [](Interpreter& i) { return Value(StateOf(i).last.channel); }, Kind::Number);
  t.Set(
      Token::VarLfo, [](Interpreter& i) { return Value(StateOf(i).last.opened); }, Kind::Number);
  t.Set(
      Token::VarInputOption,
      [](Interpreter& i) { return Value(std::string_view(StateOf(i).last.inputOption)); },
      Kind::Text);
  t.Set(Token::Def, Token::VarLfa, DefineNumber<&LastUsed::channel>);
  t.Set(Token::Def, Token::VarLfo, DefineNumber<&LastUsed::opened>);
}

}  // namespace vlt
