/*
 * Connects keyed files to an interpreter: one channel class serves three channel types, and the
 * statements that work on such files are registered beside it, all sharing one KeyedState.
 */
#include "keyed/driver/keyed.h"

#include "keyed/driver/keyed_channel.h"
#include "keyed/driver/state.h"
#include "keyed/driver/statements.h"

namespace vlt {

namespace {

// The type is a template argument, so each instance is a plain function with the signature that
// SetChannelKind is given.
template <ChannelType type>
std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  return std::make_unique<KeyedChannel>(in, opening, type);
}

}  // namespace

void RegisterKeyed(Interpreter& in) {
  in.keyedState = std::make_shared<KeyedState>();
  KeyedFiles& files = in.keyedState->files;
  // Others keep a file for microseconds; longer only when they rebuild keys or hold a transaction.
  files.host.whileWaiting = [&in] {
    // Pending channel output goes out before the wait, so it isn't held back meanwhile.
    in.channels->Flush();
    in.host->Wait(0);
  };
  SetChannelKind(in, ChannelType::kKeyed, Open<ChannelType::kKeyed>);
  SetChannelKind(in, ChannelType::kKeyed2, Open<ChannelType::kKeyed2>);
  SetChannelKind(in, ChannelType::kKeyedMemory, Open<ChannelType::kKeyedMemory>);
  RegisterKeyedCreation(in);
  RegisterKeyStatements(in);
  RegisterFileInformation(in);
  RegisterDescribedFiles(in);
  RegisterKeyedTransactions(in);
  RegisterKeyedPasswords(in);
}

}  // namespace vlt
