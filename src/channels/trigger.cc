#include "channels/trigger.h"

#include "channels/state.h"

namespace vlt {

std::optional<Value> RunTrigger(Interpreter& in, Channel& channel, Label label,
                                std::string_view /*record*/) {
  if (channel.trigger.empty() || channel.inTrigger ||
      (channel.missingLabels & static_cast<uint32_t>(label)))
    return std::nullopt;
  RaiseError(in, Error::NotAvailable);
}

void CheckTriggerProgram(Interpreter& in, Channel& channel) {
  if (!channel.trigger.empty()) RaiseError(in, Error::NotAvailable);
}

}  // namespace vlt
