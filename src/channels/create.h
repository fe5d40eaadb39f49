// Creates files, for the statements of this module and of those that depend on it.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "channels/channel_kind.h"
#include "channels/kinds/indexed.h"
#include "core/interpreter.h"
#include "platform/file.h"

namespace vlt {

// Options at the end of a statement that creates a file
struct CreateOptions {
  int blockKilobytes = 0;        // BSZ=
  std::string options;           // OPT=
  std::optional<int> separator;  // SEP=, as ReadSeparator returns it
};
CreateOptions ReadCreateOptions(Interpreter& in, Cursor& c);

// Reads one of the numbers after commas. Returns nothing if it is omitted.
std::optional<int> ReadOptionalNumber(Cursor& c);

// Creates a file in the first place whose folder exists. `fill` writes its contents; if that fails, there is no file.
// Raises Error::NoFile if any place has a file of that name already.
void CreateFile(Interpreter& in, std::string_view name, const ChannelKind& kind,
                const std::function<void(File&)>& fill);

void CreateIndexedFile(Interpreter& in, std::string_view name, const IndexedHeader& header);
void CreateProgramFile(Interpreter& in, std::string_view name);
void CreateDirectoryFile(Interpreter& in, std::string_view name);

}  // namespace vlt
