// Making new files, for the statements of this room and of those below.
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

// The options at the end of a statement that makes a file.
struct CreateOptions {
  int blockKilobytes = 0;        // BSZ=
  std::string options;           // OPT=
  std::optional<int> separator;  // SEP=, as ReadSeparator gives it
};
CreateOptions ReadCreateOptions(Interpreter& in, Cursor& c);

// One of the numbers behind commas: nothing where it is left out.
std::optional<int> ReadOptionalNumber(Cursor& c);

// A new file in the first place where its folder exists. `fill` writes what it holds; when it fails
// there is no file. Error::NoFile when any place has a file of that name already.
void CreateFile(Interpreter& in, std::string_view name, const ChannelKind& kind,
                const std::function<void(File&)>& fill);

void CreateIndexedFile(Interpreter& in, std::string_view name, const IndexedHeader& header);
void CreateProgramFile(Interpreter& in, std::string_view name);
void CreateDirectoryFile(Interpreter& in, std::string_view name);

}  // namespace vlt
