#include "channels/kinds/kinds.h"

#include "channels/statements.h"

namespace vlt {

void RegisterKinds(Interpreter& in) {
  SetChannelKind(in, ChannelType::kTerminal, OpenDevice);
  SetChannelKind(in, ChannelType::kDeviceLink, OpenDeviceLink);
  SetChannelKind(in, ChannelType::kSerial, OpenSerial);
  SetChannelKind(in, ChannelType::kIndexed, OpenIndexed);
  SetChannelKind(in, ChannelType::kFixedRecord, OpenFixedRecord);
  SetChannelKind(in, ChannelType::kMemory, OpenMemory);
  SetChannelKind(in, ChannelType::kDirectory, OpenDirectory);
  SetChannelKind(in, ChannelType::kProgram, OpenProgramFile);
  SetChannelKind(in, ChannelType::kUserLibrary, OpenUserLibrary);
  SetChannelKind(in, ChannelType::kVariables, OpenVariablesFile);
}

}  // namespace vlt
