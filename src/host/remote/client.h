// Shows a program that runs on another machine, and handles its requests to this one:
//
//     vltwin ssh://clerk@office/orders.bas ARGUMENTS
//
// The connection runs over ssh, which authenticates the user and encrypts the traffic. The path is
// relative to the home folder there; "//srv/..." is absolute.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "host/start.h"
#include "platform/wait.h"
#include "terminal/terminal.h"

namespace vlt {

struct RemoteProgram {
  std::string section;                 // section of the settings file: "ssh://clerk@office"
  std::string host, port;              // "clerk@office"
  std::string program;                 // path on that machine
  std::vector<std::string> arguments;  // for the program
  std::vector<std::string> ownWords;   // arguments for the local interpreter that shows it
};
// Returns nothing if no argument names another machine. Throws Error::FileName if the address is
// invalid, or if ssh would take it for an option.
std::optional<RemoteProgram> FindRemoteProgram(const std::vector<std::string>& words);

// Returns the command line for the shell of the other machine. Arguments are quoted, so that they
// arrive unchanged.
std::string CommandThere(const RemoteProgram& remote, std::string_view interpreter);

// Returns the program's exit code when it has ended.
int ShowRemoteProgram(const RemoteProgram& remote, const StartOptions& options, WaitPoint& wait,
                      const std::function<std::unique_ptr<Terminal>()>& openTerminal);

// ssh starts this program with this environment variable when it needs a password and has no tty to
// ask for it. The password is written to standard output.
inline constexpr const char* kAsksForPassword = "VLTASKPASS";
int AskForPassword(const std::string& prompt, Terminal& terminal);

}  // namespace vlt
