#include "channels/kinds/unavailable.h"

#include "channels/statements.h"

namespace vlt {
namespace {

// What a database holds is erased by that.
bool EraseNowhere(Interpreter& in, const std::string&) {
  RaiseError(in, Error::NotAvailable);
}

bool EraseWithoutClient(Interpreter& in, const std::string&) {
  RaiseError(in, Error::FileName);
}

constexpr ChannelKind Database(std::string_view name, char letter) {
  return {.names = {name},
          .erase = EraseNowhere,
          .withoutSecrets = WithoutPasswords,
          .code = {1, 1, letter},
          .hasKeys = true,
          .countsRecords = true,
          .takesPosition = true,
          .takesNegativeIndex = true,
          .purgesShared = true,
          .unlocksAnyTime = true};
}

constexpr ChannelKind kKinds[] = {
    Database("[oci]", 'o'),
    Database("[db2]", 'b'),
    Database("[mysql]", 'Q'),
    Database("[ado]", 'a'),
    {.names = {"[rmt]", "[rpc:"},
     .erase = EraseWithoutClient,
     .code = {1, 1, 'T'},
     .hasKeys = true,
     .countsRecords = true,
     .takesRecordSize = true,
     .takesNegativeIndex = true,
     .takesTimeLimit = true,
     .purgesShared = true},
    {.names = {"*winprt*", "*windev*", "*bitmap*"},
     .code = {15, 1, 'W'},
     .takesRecordSize = true,
     .isDevice = true,
     .hasPage = true},
    {.names = {"*pdf*"}, .code = {15, 1, 'F'}, .takesRecordSize = true, .isDevice = true},
    {.names = {"[dde]"}, .erase = EraseNowhere, .code = {1, 1, 'E'}},
};

}  // namespace

constinit const std::span<const ChannelKind> kUnavailableKinds = kKinds;

}  // namespace vlt
