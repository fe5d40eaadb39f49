/*
 * Writes and removes the small files by which the message bus finds the program for a service
 * name. RegisterService checks the name and the program's path before it touches the disk, then
 * creates the folder and writes the file. UnregisterService builds the same file name through
 * FileOfService, so both refuse the same names. Errors of the system arrive as OsError and leave
 * as Failure with a readable text.
 */
#include "vltocx64/registration.h"

#include <algorithm>

#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/whole_file.h"
#include "ui/component.h"

namespace vlt::ocx {
namespace {

void MakeIfMissing(const std::string& folder) {
  try {
    MakeFolder(folder);
  } catch (const OsError& error) {
    // A folder that exists already counts as success; other errors go on to RegisterService, which
    // turns them into a Failure.
    if (error.number != kOsExists) throw;
  }
}

// A line end would begin another setting in the file.
bool IsOneLine(const std::string& text) {
  return !text.empty() && std::none_of(text.begin(), text.end(), [](char c) {
    // Without the cast, bytes of UTF-8 text above 0x7F could be negative as char and pass for
    // control characters.
    return static_cast<uint8_t>(c) < ' ' || c == '\x7F';
  });
}

// The bus parses the command by the rules of a shell, after those of the file, where a backslash
// must be doubled.
std::string Quoted(const std::string& path) {
  std::string quoted = "'";
  for (char c : path) {
    // Nothing can be escaped within single quotes, so a quote closes the string, adds a quote in
    // double quotes and opens it again.
    if (c == '\'')
      quoted += "'\"'\"'";
    else if (c == '\\')
      quoted += "\\\\";
    else
      quoted += c;
  }
  return quoted + "'";
}

std::string FileOfService(const std::string& folder, const std::string& service) {
  // A slash would lead to a file outside the folder.
  if (!IsOneLine(service) || service.find('/') != service.npos) throw Failure{kNoClass};
  return folder + "/" + service + ".service";
}

}  // namespace

std::string ServiceFolder(bool forUser) {
  std::string folder = "/usr/local/share";
  if (forUser) {
    const std::string home = EnvironmentValue("HOME").value_or("");
    folder = EnvironmentValue("XDG_DATA_HOME").value_or(home + "/.local/share");
  }
  return folder.append("/dbus-1/services");
}

void RegisterService(const std::string& folder, const std::string& service,
                     const std::string& program, const std::string& arguments) {
  const std::string file = FileOfService(folder, service);
  const std::string path = NativePath(program);
  if (!path.starts_with('/') || !IsOneLine(path))
    throw Failure{kNoParameter, "The program of a service needs its full path"};
  try {
    // Creates the parents from the top down, since a folder can't be made before its parent. The
    // search begins at 1 to skip the leading slash: /a/b/c gives /a and /a/b here, and the full
    // path follows after the loop.
    for (size_t end = folder.find('/', 1); end != folder.npos; end = folder.find('/', end + 1))
      MakeIfMissing(folder.substr(0, end));
    MakeIfMissing(folder);
    // The path is quoted as one word, but the arguments are added as they are, so that several
    // words stay several arguments.
    WriteWholeFile(file, "[D-BUS Service]\nName=" + service + "\nExec=" + Quoted(path) +
                             (arguments.empty() ? "" : " " + arguments) + "\n");
  } catch (const OsError& error) {
    throw Failure{kNotRunning, "The service cannot be registered in " + folder + ": " +
                                   OsErrorText(error.number)};
  }
}

void UnregisterService(const std::string& folder, const std::string& service) {
  try {
    EraseFile(FileOfService(folder, service));
  } catch (const OsError& error) {
    // Removing a service that isn't registered succeeds.
    if (error.number != kOsNotFound)
      throw Failure{kNotRunning, folder + ": " + OsErrorText(error.number)};
  }
}

}  // namespace vlt::ocx
