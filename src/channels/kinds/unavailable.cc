#include "channels/kinds/unavailable.h"

#include "channels/statements.h"

namespace vlt {
namespace {

bool EraseNowhere(Interpreter& in, const std::string&) {
  RaiseError(in, Error::NotAvailable);
}

bool EraseWithoutClient(Interpreter& in, const std::string&) {
  RaiseError(in, Error::FileName);
}

constexpr ChannelKind kKinds[] = {
    {.names = {"[rmt]", "[rpc:"},
     .erase = EraseWithoutClient,
     .code = {1, 1, 'T'},
     .hasKeys = true,
     .countsRecords = true,
     .takesRecordSize = true,
     .takesNegativeIndex = true,
     .takesTimeLimit = true,
     .purgesShared = true},
    {.names = {"[dde]"}, .erase = EraseNowhere, .code = {1, 1, 'E'}},
};

}  // namespace

constinit const std::span<const ChannelKind> kUnavailableKinds = kKinds;

}  // namespace vlt
