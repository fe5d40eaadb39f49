#include "channels/state.h"

#include "channels/journal.h"
#include "channels/loop_positions.h"
#include "channels/saved_positions.h"
#include "channels/side_effects.h"
#include "channels/transactions.h"
#include "channels/update_logs.h"

namespace vlt {

ChannelsState::ChannelsState()
    : sideEffects(std::make_unique<SideEffects>()),
      positions(std::make_unique<SavedPositions>()),
      loops(std::make_unique<LoopPositions>()),
      journal(std::make_unique<Journal>()),
      transactions(std::make_unique<Transactions>()),
      updateLogs(std::make_unique<UpdateLogs>()) {}

// Closes the channels one after the other, while everything else still exists: a keyed file that waits for its last
// save serves the others meanwhile.
ChannelsState::~ChannelsState() {
  while (!open.empty()) {
    const std::unique_ptr<Channel> last = std::move(open.back());
    open.pop_back();
  }
}

}  // namespace vlt
