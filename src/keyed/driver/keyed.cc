#include "keyed/driver/keyed.h"

#include "keyed/driver/keyed_channel.h"
#include "keyed/driver/state.h"
#include "keyed/driver/statements.h"

namespace vlt {

void RegisterKeyed(Interpreter& in) {
  in.keyedState = std::make_shared<KeyedState>();
  KeyedFiles& files = in.keyedState->files;
  // Others keep a file for microseconds; longer only when they rebuild keys or hold a transaction.
  files.host.whileWaiting = [&in] {
    in.channels->Flush();
    in.host->Wait(0);
  };
  SetChannelKind(in, ChannelType::kKeyed,
                 [](Interpreter& i, Opening& o) -> std::unique_ptr<Channel> {
                   return std::make_unique<KeyedChannel>(i, o, ChannelType::kKeyed);
                 });
  SetChannelKind(in, ChannelType::kKeyed2,
                 [](Interpreter& i, Opening& o) -> std::unique_ptr<Channel> {
                   return std::make_unique<KeyedChannel>(i, o, ChannelType::kKeyed2);
                 });
  RegisterKeyedCreation(in);
  RegisterKeyStatements(in);
  RegisterFileInformation(in);
  RegisterKeyedTransactions(in);
  RegisterKeyedPasswords(in);
}

}  // namespace vlt
