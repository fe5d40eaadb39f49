#include "channels/kinds/unavailable.h"

#include "channels/statements.h"

namespace vlt {
namespace {

bool EraseNowhere(Interpreter& in, const std::string&) {
  RaiseError(in, Error::NotAvailable);
}

constexpr ChannelKind kKinds[] = {
    {.names = {"[dde]"}, .erase = EraseNowhere, .code = {1, 1, 'E'}},
};

}  // namespace

constinit const std::span<const ChannelKind> kUnavailableKinds = kKinds;

}  // namespace vlt
