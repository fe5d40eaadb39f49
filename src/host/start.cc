/*
 * Turns the command line, the settings file and a few environment variables into StartOptions, and
 * locates the library folder. ReadCommandLine first takes out the options that must be known
 * before parsing, among them the name of the settings file. It then puts the words stored in that
 * file in front of the given ones and parses the result from left to right, so that a later
 * program name wins. The searches for settings and library build their folders from the
 * interpreter's path in the same way. A shared settings file in the current folder contributes
 * only plain parameters.
 */
#include "host/start.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>
#include <stdexcept>

#include "base/text.h"
#include "base/version.h"
#include "platform/file.h"
#include "platform/folder.h"
#include "platform/ini_file.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/standard_streams.h"
#include "platform/trust.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

// The length check demands a name before the ending: "a.ini" qualifies, ".ini" alone doesn't.
bool NamesSettings(std::string_view word) {
  return word.size() > 4 && (EndsIgnoringCase(word, ".INI") || EndsIgnoringCase(word, ".VLT"));
}

// The caller supplies the start of the sentence, so "Not used" becomes "Not used, because other
// users may have written it: " and the path.
void TellPassedOver(std::string_view what, const std::string& settingsFile) {
  WriteToStandardError(std::string(what)
                           .append(", because other users may have written it: ")
                           .append(NameToNative(settingsFile))
                           .append("\nPut the settings that you need into /etc/varlenta/vlt.ini\n"));
}

// A missing file is kept apart from an unsuitable one, because its path can still serve as the
// place where settings will be created.
enum class TextFile { kYes, kNo, kMissing };

// Returns kNo for program files, files with control characters, and files that can't be read: these
// are no settings files.
TextFile LookInto(const std::string& path) {
  std::string start;
  try {
    std::optional<FileInfo> info = FindFile(path);
    if (!info || info->kind != FileKind::kFile) return TextFile::kMissing;
    start = File::Open(path, Access::kRead).Read(0, 16);
  } catch (const OsError&) {
    return TextFile::kNo;
  }
  // The size check keeps compare() within the string. The three bytes after the bracket may be
  // anything, so "[abcprg]" counts as a program file.
  if (start.size() > 7 && start[0] == '[' && start.compare(4, 4, "prg]") == 0) return TextFile::kNo;
  // Without the cast, bytes from 128 up would be negative where char is signed, and accented
  // letters would pass for control characters. An empty file counts as text.
  const bool isText = std::ranges::all_of(start, [](char c) {
    return static_cast<uint8_t>(c) >= ' ' || c == '\t' || c == '\r' || c == '\n';
  });
  return isText ? TextFile::kYes : TextFile::kNo;
}

// An empty XDG_CONFIG_HOME is treated like an unset one.
std::string UserFolder() {
  std::string folder = EnvironmentValue("XDG_CONFIG_HOME").value_or("");
  return folder.empty() ? EnvironmentValue("HOME").value_or("") + "/.config" : folder;
}

// Compares only the beginning, so a word such as -args also ends the options.
bool MarksArguments(std::string_view word) {
  return BeginsIgnoringCase(word, "-ARG");
}

// Removes an option and returns its value, given as -C:value or in the next word, in any letter
// case. It may be anywhere before -ARG.
std::string TakeOption(std::vector<std::string>& words, std::string_view option) {
  for (auto at = words.begin(); at != words.end() && !MarksArguments(*at); ++at) {
    if (!BeginsIgnoringCase(*at, option)) continue;
    // The value must be copied before the erase, which moves the following words down.
    std::string value = at->substr(option.size());
    at = words.erase(at);
    // After the erase, `at` is the next word. Thus "-L:lib" removes one word, and "-L:" followed
    // by "lib" removes two; both return "lib". As the last word, "-L:" returns an empty string.
    if (!value.empty() || at == words.end()) return value;
    value = *at;
    words.erase(at);
    return value;
  }
  return {};
}

// The first word may name the settings file, unless an option has done so.
std::string TakeNamedSettings(std::vector<std::string>& words) {
  if (words.empty() || !NamesSettings(words[0])) return {};
  const std::string named = words[0];
  words.erase(words.begin());
  return named;
}

// Only as the first word, these options set the state of the window. Anywhere else, they are
// ordinary words.
WindowState TakeWindowState(std::vector<std::string>& words) {
  static constexpr struct {
    const char* option;
    WindowState state;
  } kStates[] = {{"-RS", WindowState::kRestored},
                 {"-MN", WindowState::kMinimised},
                 {"-MX", WindowState::kMaximised},
                 {"-HD", WindowState::kHidden}};
  // At most one word is removed: "-MX -HD" returns kMaximised and leaves -HD in the list.
  for (const auto& [option, state] : kStates) {
    if (words.empty() || !EqualIgnoringCase(words[0], option)) continue;
    words.erase(words.begin());
    return state;
  }
  return WindowState::kAsLeft;
}

// Returns the words that name programs, excluding those after -ARG.
std::vector<std::string> ProgramsIn(std::vector<std::string> words) {
  // Works on a copy and must remove words in the same order as ReadCommandLine, or the two would
  // disagree about which word is a program. The first word can name the settings file only once
  // these options are gone.
  for (const char* option : {"-L:", "-E:", "-A:"}) TakeOption(words, option);
  // If -C: has a value, a first word that ends in .ini or .vlt stays and counts as a program.
  if (TakeOption(words, "-C:").empty()) TakeNamedSettings(words);
  TakeWindowState(words);
  words.erase(std::ranges::find_if(words, MarksArguments), words.end());
  std::erase_if(words, [](const std::string& word) { return word.empty() || word[0] == '-'; });
  return words;
}

IniFile ReadSettings(const std::string& name) {
  // Turns the system's error into one whose message names the file, as ReadCommandLine promises
  // its callers.
  try {
    return IniFile(name);
  } catch (const OsError& error) {
    throw std::runtime_error(NameToNative(name) + ": " + OsErrorText(error.number));
  }
}

std::vector<std::string> WordsAlways(const std::string& settingsFile) {
  return WordsOf(ReadSettings(settingsFile).Text("Config", "Commandline"));
}

// The array parameter lets callers pass a list in braces; its length is deduced.
template <size_t count>
bool BeginsWithOneOf(std::string_view text, const char* const (&words)[count]) {
  return std::ranges::any_of(words,
                             [text](const char* one) { return BeginsIgnoringCase(text, one); });
}

// Returns true for parameters such as the number format. Options that name a program, folder, file
// or client are excluded, and so is FT, which affects which program is found.
bool IsPlainParameter(std::string_view word) {
  // For example, "-DP=44" passes, while "menu" and "-DR=/tmp" don't. "-AR" also covers -ARG.
  return word.size() > 2 && word[0] == '-' && !BeginsWithOneOf(word, {"-AR", "-DR", "-ID", "-FT"});
}

// Returns true if the file has other settings. Window size and position are ignored, since windows
// store them themselves.
bool HasMore(const std::string& settingsFile) {
  std::istringstream lines(ReadWholeFile(settingsFile));
  for (std::string line; std::getline(lines, line);) {
    const std::string_view key = TrimLeft(line);
    const bool isKnown = BeginsWithOneOf(key, {"Commandline", "TypeSizeLoc", "CellSize"});
    // A line counts as a setting only if it contains "=", so section headings and blank lines are
    // ignored, as are comments that start with a semicolon.
    if (!key.starts_with(';') && key.find('=') != key.npos && !isKnown) return true;
  }
  return false;
}

std::vector<std::string> SharedParameters(const std::string& settingsFile) {
  if (settingsFile.empty()) return {};
  std::vector<std::string> words = WordsAlways(settingsFile);
  // erase_if returns how many words were dropped. One dropped word, or one further setting in the
  // file, is enough for the message.
  const size_t others =
      std::erase_if(words, [](const std::string& word) { return !IsPlainParameter(word); });
  if (others || HasMore(settingsFile))
    TellPassedOver("Only parameters such as -DP=44 are used", settingsFile);
  return words;
}

std::string FolderOf(std::string_view interpreter) {
  // Trailing slashes are removed so that callers can append "/name"; the root folder becomes an
  // empty string.
  std::string folder(FolderPart(interpreter));
  while (!folder.empty() && folder.back() == '/') folder.pop_back();
  return folder;
}

constexpr const char* kOwnFolder = "/varlenta";

// Adds folders for the interpreter's full path, and for that path without its last one, two and
// three parts. Last comes the common folder, which users know and which stays the same if the
// interpreter is moved.
void AddFolders(std::vector<std::string>& folders, const std::string& base, std::string path) {
  // With base "/etc" and path "/opt/vlt/bin", this adds /etc/opt/vlt/bin, /etc/opt/vlt, /etc/opt,
  // /etc and finally /etc/varlenta. The path must be empty or start with a slash, because rfind()
  // has to find one; the break ends the loop before an empty path is cut.
  constexpr int kPartsToDrop = 3;
  for (int i = 0; i <= kPartsToDrop; ++i) {
    folders.push_back(base + path);
    if (path.empty()) break;
    path.resize(path.rfind('/'));
  }
  folders.push_back(base + kOwnFolder);
}

}  // namespace

std::string ReferencePath() {
  // In the build tree, docs is beside the interpreter's folder; otherwise it is where the package
  // installs it.
  for (const char* place : {"/../docs", "/../../share/doc/varlenta"}) {
    const std::string reference = FolderOf(ProgramPath()) + place + "/language.md";
    if (FindFile(reference)) return FullPath(reference);
  }
  return "";
}

bool AsksForHelp(std::string_view word) {
  return word == "-h" || word == "--help" || word == "--version";
}

std::string HelpText() {
  std::string text = "Varlenta ";
  text.append(kVersion).append(R"( runs Business BASIC programs.

  vltwin PROGRAM                  runs the program
  vltwin PROGRAM -ARG WORD ...    passes the words to the program
  vltwin                          opens a prompt; QUIT or Ctrl+D leaves it

In the source folder, use ./run instead of vltwin. In a window: VLTTERM=window vltwin PROGRAM

Ctrl+C stops a program that runs in a terminal. Then RUN continues, LIST shows it and QUIT leaves.
)");
  if (std::string reference = ReferencePath(); !reference.empty())
    text += "Every statement and function: " + reference + "\n";
  return text;
}

std::vector<std::string> WordsOf(std::string_view line) {
  constexpr std::string_view kBetween = " ,";
  std::vector<std::string> words;
  for (;;) {
    // find_first_not_of() returns npos if only separators are left. The minimum turns that into
    // the whole length, so the line becomes empty and the loop ends.
    line.remove_prefix(std::min(line.find_first_not_of(kBetween), line.size()));
    if (line.empty()) return words;
    const char quote = line[0];
    // A quote counts only at the start of a word: -DR="a b" is split into -DR="a and b".
    if (quote != '"' && quote != '\'') {
      const size_t end = std::min(line.find_first_of(kBetween), line.size());
      words.emplace_back(line.substr(0, end));
      line.remove_prefix(end);
      continue;
    }
    std::string word;
    size_t at = 1;
    for (; at < line.size() && line[at] != quote; ++at) {
      // If a backslash precedes the quote, isKept is 1 and moves `at` on to the quote, which is
      // then added without ending the word. Other backslashes are kept as they are.
      const bool isKept = line[at] == '\\' && at + 1 < line.size() && line[at + 1] == quote;
      word += line[at += isKept];
    }
    words.push_back(std::move(word));
    // Skips the closing quote. If it is missing, `at` is already the length of the line, and the
    // minimum prevents going past the end.
    line.remove_prefix(std::min(at + 1, line.size()));
  }
}

// A path from -C: is used as given, without a search, and is never treated as shared.
SettingsFile TakeSettingsFile(std::vector<std::string>& words) {
  const std::string given = TakeOption(words, "-C:");
  return given.empty() ? TakeSettingsWord(words) : SettingsFile{given, {}};
}

SettingsFile TakeSettingsWord(std::vector<std::string>& words) {
  return FindSettingsFile(TakeNamedSettings(words), ProgramPath());
}

// A bare -ARG is enough, even if no words follow it.
bool HasProgramOrArguments(const std::vector<std::string>& words) {
  return !ProgramsIn(words).empty() || std::ranges::any_of(words, MarksArguments);
}

std::string WithArgumentsMarked(const std::vector<std::string>& words) {
  const std::vector<std::string> programs = ProgramsIn(words);
  if (programs.size() < 2) return {};
  const auto first = std::ranges::find(words, programs[0]);
  // Starting after the first program finds the right word even if both have the same name.
  // ProgramsIn returned at least two words, so both searches succeed.
  const auto second = std::find(first + 1, words.end(), programs[1]);
  const auto mark = std::ranges::find_if(words, MarksArguments);
  std::string line;
  for (auto word = words.begin(); word != words.end(); ++word) {
    if (word == second) line += " -ARG";
    // An existing -ARG is left out, since the new one comes earlier: "a b -ARG c" becomes "a -ARG
    // b c".
    if (word != mark) line += ' ' + QuoteForShell(*word);
  }
  return line;
}

StartOptions ReadCommandLine(std::vector<std::string> words) {
  if (const std::string meant = WithArgumentsMarked(words); !meant.empty())
    throw std::runtime_error(std::string(kOnlyOneProgram) + ":\n  vltwin" + NameToNative(meant));
  // Copies the words before any are taken out, so that options.words keeps the whole line.
  StartOptions options{.words = words};
  options.libraryFolder = TakeOption(words, "-L:");
  options.debugLink = TakeOption(words, "-E:");
  options.partners = TakeOption(words, "-A:");
  // Must follow the three calls above and precede TakeWindowState, as each looks at whatever word
  // is then the first.
  const SettingsFile settings = TakeSettingsFile(words);
  options.settingsFile = settings.path;
  options.window = TakeWindowState(words);
  const std::vector<std::string> own = WordsAlways(settings.path);
  words.insert(words.begin(), own.begin(), own.end());
  // Inserted last and therefore in front: the order is shared parameters, Commandline, given
  // words. If Commandline names "menu" and the user "invoice", the later assignment makes
  // "invoice" the program.
  const std::vector<std::string> shared = SharedParameters(settings.shared);
  words.insert(words.begin(), shared.begin(), shared.end());

  for (size_t i = 0; i < words.size(); ++i) {
    const std::string& word = words[i];
    if (word.empty()) continue;
    if (word[0] != '-') {
      options.program = word;
      // No prompt after it, unless -NX or the start-up program asks for one. After -A: it is a folder.
      if (options.partners.empty()) options.parameters.push_back({'X', 'T', 1});
      continue;
    }
    if (word.size() < 3) continue;
    char first = MapByte(word[1], kUpperCase), second = MapByte(word[2], kUpperCase);
    if (MarksArguments(word)) {
      // The rest is copied unparsed, so words with a leading dash reach the program unchanged.
      options.arguments.assign(words.begin() + static_cast<ptrdiff_t>(i) + 1, words.end());
      break;
    }
    // "-dp=44" becomes D, P and 44. Without "=" directly after the two letters the value is 1, and
    // a value that isn't a number becomes 0.
    bool hasValue = word.size() > 3 && word[3] == '=';
    std::string value = hasValue ? word.substr(4) : "1";
    if (hasValue && first == 'I' && second == 'D')
      options.terminalId = value;
    else if (hasValue && first == 'D' && second == 'R')
      options.folder = value;
    else
      options.parameters.push_back({first, second, std::atoi(value.c_str())});
  }
  return options;
}

SettingsFile FindSettingsFile(std::string_view named, std::string_view interpreter) {
  std::string wanted(named);
  if (wanted.empty()) wanted = EnvironmentValue("VLTINI").value_or("");
  // Replaces an empty name and any name without a settings ending, so `wanted` has a first
  // character from here on.
  if (!NamesSettings(wanted)) wanted = "vlt.ini";
  std::replace(wanted.begin(), wanted.end(), '\\', '/');
  // A missing file is accepted here, since a full path also says where to create it. Only an
  // unsuitable file leads back to the search for vlt.ini.
  if (wanted[0] == '/' && LookInto(wanted) != TextFile::kNo) return {wanted, {}};
  if (wanted[0] == '/') wanted = "vlt.ini";

  const std::string own = FolderOf(interpreter);
  std::vector<std::string> folders;
  AddFolders(folders, UserFolder(), own);
  AddFolders(folders, "/etc", own);
  const std::string here = CurrentFolder();
  folders.push_back(here);
  folders.push_back(own);

  // HOME may still belong to another user.
  const auto made = [&](const std::string& folder) {
    const std::string path = UserFolder() + kOwnFolder + folder + wanted;
    // An empty path tells the caller that there is no place for settings, for instance because the
    // file there can't be read.
    return LookInto(path) == TextFile::kNo ? "" : path;
  };
  for (const std::string& folder : folders) {
    std::string path = folder + "/" + wanted;
    if (LookInto(path) != TextFile::kYes) continue;
    // Only the current folder is checked. The comparison is by path, so the interpreter's folder
    // is checked too if it is the current one.
    const Trust trust = folder == here ? TrustIn(path) : Trust::kWhole;
    if (trust == Trust::kWhole) return {path, {}};
    // The first path takes what windows store, the second supplies the parameters.
    if (trust == Trust::kShared) return {made("/windows/"), path};
    TellPassedOver("Not used", path);
  }
  return {made("/"), {}};
}

// The current folder isn't searched, since another user may have put a library there.
std::string FindLibraryFolder(std::string_view named, std::string_view interpreter) {
  auto isFolder = [](const std::string& path) {
    std::optional<FileInfo> info = FindFile(path);
    return info && info->kind == FileKind::kFolder;
  };
  std::string wanted(named);
  if (wanted.empty()) wanted = EnvironmentValue("VLTLIB").value_or("");
  // A named folder that doesn't exist gives an empty string; the search below isn't tried instead.
  if (!wanted.empty()) return isFolder(wanted) ? FullPath(wanted) : "";

  const std::string own = FolderOf(interpreter);
  // Unlike in the search for settings, the interpreter's own folder comes first.
  std::vector<std::string> folders = {own};
  AddFolders(folders, UserFolder(), own);
  AddFolders(folders, "/etc", own);
  // A folder counts as the library only if it contains a folder "_dev", so an unrelated "lib" is
  // passed over.
  for (const std::string& folder : folders)
    for (const char* name : {"/library", "/lib"})
      if (isFolder(folder + name + "/_dev")) return folder + name;
  return "";
}

}  // namespace vlt
