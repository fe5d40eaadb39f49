// Shows a program that runs on another machine, and answers what it asks of this one:
//
//     vltwin ssh://clerk@office/orders.bas ARGUMENTS
//
// ssh carries the link: it knows who may do what there, and nobody on the way can read it. The path counts from
// the home folder, "//srv/..." from the root.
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
  std::string section;                 // of the settings file: "ssh://clerk@office"
  std::string host, port;              // "clerk@office"
  std::string program;                 // as it is called there
  std::vector<std::string> arguments;  // of the program
  std::vector<std::string> ownWords;   // for the interpreter that shows it
};
// Nothing when no word names another machine. Error::FileName for an address that makes no sense, or one that
// ssh would take for an option.
std::optional<RemoteProgram> FindRemoteProgram(const std::vector<std::string>& words);

// What the shell of the other machine is to run: each word arrives there as it is here.
std::string CommandThere(const RemoteProgram& remote, std::string_view interpreter);

// Until the program has ended; its exit code.
int ShowRemoteProgram(const RemoteProgram& remote, const StartOptions& options, WaitPoint& wait,
                      const std::function<std::unique_ptr<Terminal>()>& openTerminal);

// ssh starts us with this in the environment when it needs a password, and no tty is there to ask. It goes to
// standard output.
inline constexpr const char* kAsksForPassword = "VLTASKPASS";
int AskForPassword(const std::string& prompt, Terminal& terminal);

}  // namespace vlt
