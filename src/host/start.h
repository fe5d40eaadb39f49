// What is found out before the interpreter begins: the words of the command line, the settings file and
// the library folder.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "window/window_state.h"

namespace vlt {

bool AsksForHelp(std::string_view word);  // -h, --help, --version
std::string HelpText();
std::string ReferencePath();  // of docs/language.md; empty where it is missing

// [-C:settings file] [-L:library folder] [-RS|-MN|-MX|-HD] [-XY[=value]] ... [program] ...
//     [-ARG arguments of the program]
//
// The words of Commandline under [Config] in the settings stand before all but the first three.
struct StartOptions {
  std::vector<std::string> words;  // as they were given
  std::string settingsFile;        // where it is, or would be made
  std::string libraryFolder;
  WindowState window = WindowState::kAsLeft;
  bool isService = false;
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
// Throws a std::runtime_error if the settings file can't be read, or if the words name two programs. A program named by
// Commandline is replaced by the one in the words.
StartOptions ReadCommandLine(std::vector<std::string> words);

inline constexpr const char* kOnlyOneProgram =
    "Only one program can be named. Words for the program come after -ARG";
// Whether the words after these are for a program.
bool HasProgramOrArguments(const std::vector<std::string>& words);
// Returns the words as a line for the shell, with -ARG before the second program. Empty if there is no second one.
std::string WithArgumentsMarked(const std::vector<std::string>& words);

struct SettingsFile {
  std::string path;  // where it is, or would be made
  // One in the current folder that others may write, too. Only the parameters in its Commandline count.
  std::string shared;
};
// Takes the words that name it.
SettingsFile TakeSettingsFile(std::vector<std::string>& words);
SettingsFile TakeSettingsWord(std::vector<std::string>& words);  // only the first one
// Blanks and commas part them. Quotes keep such inside a word, and "\" a quote inside those.
std::vector<std::string> WordsOf(std::string_view line);

// The settings file, "vlt.ini" where nothing else is said (named, or VLTINI): in the user's and the common
// configuration folder below the interpreter's own path and in "varlenta" there, in the current folder, beside
// the interpreter. Where none exists, the place in the user's folder where one would be made. Beside a shared one that is
// a place where nobody looks else: what windows keep there takes its parameters from no other start.
SettingsFile FindSettingsFile(std::string_view named, std::string_view interpreter);

// The one that is named, else VLTLIB; else "library" or "lib" beside the interpreter or in the configuration
// folders. Empty when there is none.
std::string FindLibraryFolder(std::string_view named, std::string_view interpreter);

}  // namespace vlt
