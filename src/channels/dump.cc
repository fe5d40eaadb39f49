// DUMP: the state of the running program, on any channel that takes text.
#include "builtins/dump.h"

#include "channels/statements.h"
#include "core/ports.h"

namespace vlt {
namespace {

void DumpStatement(Interpreter& in, Cursor& c) {
  if (!ReadChannelClause(in, c, Token::Dump)) return;
  const Request& request = CurrentRequest(in);
  const Channel& target = LiveChannel(in, request);
  if (target.kind.isKeyed) target.RefuseSaying(kTakesNoText);
  const std::string text = DumpState(in, c, target.separator);
  Channel& channel = LiveChannel(in, request);
  PrepareOutput(channel);
  if (channel.number == 0) return in.host->ShowPages(text);
  for (std::string_view rest = text; !rest.empty();) {
    size_t end = rest.find('\n');
    channel.PutText(rest.substr(0, end));
    channel.Mnemonic(MnemonicCode("LF"));
    rest.remove_prefix(end + 1);
  }
  channel.EndText(request);
}

}  // namespace

void RegisterDumpStatement(Interpreter& in) {
  in.handlers.Set(Token::Dump, DumpStatement);
}

}  // namespace vlt
