// Command-line arguments, settings file and library folder, which are evaluated before the
// interpreter starts.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "window/window_state.h"

namespace vlt {

bool AsksForHelp(std::string_view word);  // -h, --help, --version
std::string HelpText();
std::string ReferencePath();  // path of docs/language.md; empty if it is missing

// [-C:settings file] [-L:library folder] [-RS|-MN|-MX|-HD] [-XY[=value]] ... [program] ...
//     [-ARG arguments of the program]
//
// The options of Commandline under [Config] in the settings are inserted before all but the first
// three.
struct StartOptions {
  std::vector<std::string> words;  // as given
  std::string settingsFile;        // existing file, or where it would be created
  std::string libraryFolder;
  WindowState window = WindowState::kAsLeft;
  bool isService = false;
  std::string debugLink;  // value of -E:, see debug_link.h
  std::string partners;   // value of -A:, see remote/partners.h
  std::string program;
  std::vector<std::string> arguments;  // for the program
  std::string folder;                  // -DR=
  std::string terminalId;              // -ID=
  struct Parameter {
    char first, second;
    int value;
  };
  std::vector<Parameter> parameters;
};
// Throws std::runtime_error if the settings file can't be read, or if the words name two programs.
// The program in the words takes precedence over that of Commandline.
StartOptions ReadCommandLine(std::vector<std::string> words);

inline constexpr const char* kOnlyOneProgram =
    "Only one program can be named. Words for the program come after -ARG";
// Returns true if there is a program, or arguments for one.
bool HasProgramOrArguments(const std::vector<std::string>& words);
// Returns the words as a line for the shell, with -ARG before the second program. Empty if there is no second one.
std::string WithArgumentsMarked(const std::vector<std::string>& words);

struct SettingsFile {
  std::string path;  // existing file, or where it would be created
  // A file in the current folder that other users may write, too. Only the parameters in its
  // Commandline are used.
  std::string shared;
};
// Finds the settings file, and removes the words that name it.
SettingsFile TakeSettingsFile(std::vector<std::string>& words);
SettingsFile TakeSettingsWord(std::vector<std::string>& words);  // looks only at the first word
// Splits a line at blanks and commas. Quotes keep these inside a word; "\" before a quote keeps
// that quote.
std::vector<std::string> WordsOf(std::string_view line);

// Finds the settings file. Its name is "vlt.ini" unless another one is given (`named`, or VLTINI).
// The search order is: in the configuration folders of the user and of the system, each below the
// interpreter's own path and then in "varlenta"; the current folder; the folder of the interpreter.
// If there is no such file, returns the path in the user's folder where it would be created. If the
// file in the current folder is a shared one, this path is in a folder that no other start
// searches, so that what windows store there doesn't replace the parameters of other starts.
SettingsFile FindSettingsFile(std::string_view named, std::string_view interpreter);

// Returns the folder that is named, else VLTLIB; else "library" or "lib" in the interpreter's
// folder or in the configuration folders. Returns an empty string if there is none.
std::string FindLibraryFolder(std::string_view named, std::string_view interpreter);

}  // namespace vlt
