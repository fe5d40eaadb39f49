/*
 * Makes the channel kinds known to an interpreter by passing them to AddChannelKind one at a time:
 * first the eleven named here, then those in kUnavailableKinds.
 */
#include "channels/kinds/kinds.h"

#include "channels/kinds/unavailable.h"
#include "channels/statements.h"

namespace vlt {

void RegisterKinds(Interpreter& in) {
  for (const ChannelKind* kind : {&kTerminalKind, &kDeviceLinkKind, &kSerialKind, &kIndexedKind,
                                  &kFixedRecordKind, &kMemoryKind, &kDirectoryKind, &kProgramKind,
                                  &kVariablesKind, &kProgramLibraryKind, &kUserLibraryKind})
    AddChannelKind(in, *kind);
  for (const ChannelKind& kind : kUnavailableKinds) AddChannelKind(in, kind);
}

}  // namespace vlt
