// What is found out before the interpreter begins: the words of the command line, the settings file and
// the library folder.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vlt {


bool AsksForHelp(std::string_view word);  // -h, --help, --version
std::string HelpText();

// [-C:settings file] [-L:library folder] [-XY[=value]] ... [program] ... [-ARG arguments of the program]
struct StartOptions {
  std::string settingsFile;          // behind -C:, or a first word that ends in .ini or .vlt
  bool isSettingsFileFixed = false;  // -C: it is not looked for
  std::string libraryFolder;
  std::string debugLink;  // behind -E:, see debug_link.h
  std::string partners;   // behind -A:, see remote/partners.h
  std::string program;
  std::vector<std::string> arguments;  // of the program
  std::string folder;                  // -DR=
  std::string terminalId;              // -ID=
  struct Parameter {
    char first, second;
    int value;
  };
  std::vector<Parameter> parameters;
};
StartOptions ReadCommandLine(const std::vector<std::string>& words);

// The settings file, "vlt.ini" where nothing else is said (named, or VLTINI): in the user's and the common
// configuration folder below the interpreter's own path, in the current folder, beside the interpreter.
// Where none exists, the place where one would be made.
std::string FindSettingsFile(std::string_view named, std::string_view interpreter);

// The one that is named, else VLTLIB; else "library" or "lib" beside the interpreter or in the configuration
// folders. Empty when there is none.
std::string FindLibraryFolder(std::string_view named, std::string_view interpreter);

}  // namespace vlt
