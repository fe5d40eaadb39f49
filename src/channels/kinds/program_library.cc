// Programs in a library, "[lib:FILE]NAME": they can be created, erased and renamed like files, but no channel reads
// them yet.
#include "builtins/program/program_library.h"

#include "channels/kinds/kinds.h"
#include "platform/os_error.h"

namespace vlt {
namespace {

std::unique_ptr<Channel> OpenProgram(Interpreter& in, Opening& opening) {
  if (!FindProgramFile(opening.path)) return nullptr;
  RaiseError(in, Error::NotAvailable);
}

// Anything but a program goes to the next place.
bool CreateProgram(Interpreter& in, const std::string& path, const ChannelKind& what) {
  if (FindProgramFile(path)) RaiseFileExists(in);
  if (&what != &kProgramKind) return false;
  WriteProgramBytes(path, EmptyProgramHeader(in, what));
  return true;
}

bool Rename(Interpreter& in, const std::string& path, std::string_view newName) {
  try {
    return RenameProgram(path, newName);
  } catch (const OsError& error) {
    if (error.number == kOsExists) RaiseFileExists(in);
    throw;
  }
}

}  // namespace

constinit const ChannelKind kProgramLibraryKind = {
    .names = {"[lib:"},
    .open = OpenProgram,
    .create = CreateProgram,
    .erase = [](Interpreter&, const std::string& path) { return EraseProgram(path); },
    .rename = Rename,
    .code = {4, 4, 'p'},
    .takesRecordSize = true,
};

}  // namespace vlt
