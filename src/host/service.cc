#include "host/service.h"

#include <algorithm>
#include <iostream>
#include <set>

#include "base/characters.h"
#include "base/text.h"
#include "host/log_file.h"
#include "host/start.h"
#include "platform/clock.h"
#include "platform/folder.h"
#include "platform/ini_file.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/service_manager.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

// Order of the arguments.
enum { kName, kDisplayName, kStart, kFolder, kArguments, kDescription, kAccount };

constexpr const char* kWithoutName = "Install: Cannot retrieve service name";
constexpr const char* kOddName =
    "Install: Cannot retrieve service name: use letters, digits, \"_\", \"-\" and \".\"";

int Refuse(const std::string& settingsFile, const std::string& text) {
  LogFile(IniFile(settingsFile).Text("Config", "LogFile")).Write(Clock(), "", 0, text);
  std::cerr << text << "\n";
  return 1;
}

// The name also becomes a file name.
bool IsName(std::string_view name) {
  constexpr size_t kLongest = 200;
  return !name.empty() && name.size() <= kLongest && name[0] != '.' && name[0] != '-' &&
         std::ranges::all_of(name, [](char c) {
           return IsLetter(c) || IsDigit(c) || c == '_' || c == '-' || c == '.';
         });
}

// A line end would begin another setting.
char InLine(char c) {
  return static_cast<uint8_t>(c) < ' ' ? ' ' : c;
}

// Quotes a word for the unit file, so that systemd reads it back unchanged, as one word.
std::string Quoted(std::string_view word) {
  std::string quoted = "\"";
  for (char c : word) {
    if (c == '"' || c == '\\') quoted += '\\';
    if (c == '%' || c == '$') quoted += c;
    quoted += InLine(c);
  }
  return quoted + '"';
}

std::string PlainText(std::string_view text) {
  std::string shown;
  for (char c : text) shown.append(c == '%' ? 2 : 1, InLine(c));
  if (shown.ends_with('\\')) shown += ' ';  // otherwise, the next line would be joined to this one
  return shown;
}

std::string UnitFile(const std::string& name) {
  return ServiceFolder() + "/" + name + ".service";
}

// The folder also contains services of other programs.
bool IsOurs(const std::string& name) {
  const std::string file = UnitFile(name);
  return FindFile(file) && ReadWholeFile(file).find(" -s " + Quoted(name)) != std::string::npos;
}

std::string LinkFile(const std::string& name) {
  return ServiceFolder() + "/" + StartTarget() + ".wants/" + name + ".service";
}

// Returns the parameters that set how programs of this user write numbers. Only the user's first
// settings file counts.
std::set<std::string> SignsOf(const std::string& user) {
  for (const std::string& folder : {HomeOf(user) + "/.config", std::string("/etc")}) {
    const std::string settings = folder + "/varlenta/vlt.ini";
    if (!FindFile(settings)) continue;
    std::set<std::string> signs;
    for (const std::string& word : WordsOf(IniFile(settings).Text("Config", "Commandline")))
      for (const char* sign : {"-DP", "-TH", "-!D"})
        if (word.starts_with(sign)) signs.insert(word);
    return signs;
  }
  return {};
}

// Warns if the service would write numbers differently from the user who installs it: 0,25 in a
// record would be read as another amount.
void TellOtherSigns(const std::vector<std::string>& words) {
  if (words.size() <= kAccount || words[kAccount].empty()) return;
  const std::string person = EnvironmentValue("SUDO_USER").value_or(LoginName());
  if (SignsOf(person) != SignsOf(words[kAccount]))
    std::cerr << words[kAccount] << " writes numbers differently from " << person
              << ": put -DP=, -TH= and -!D into /etc/varlenta/vlt.ini, for all users\n";
}

}  // namespace

ServiceRequest TakeServiceRequest(std::vector<std::string>& words) {
  static constexpr std::pair<const char*, ServiceRequest> kWords[] = {
      {"-I", ServiceRequest::kInstall},
      {"-U", ServiceRequest::kRemove},
      {"-S", ServiceRequest::kRun}};
  for (const auto& [word, wish] : kWords) {
    if (words.empty() || !EqualIgnoringCase(words[0], word)) continue;
    words.erase(words.begin());
    return wish;
  }
  return ServiceRequest::kNone;
}

std::string ServiceUnit(const std::vector<std::string>& words) {
  const std::string& name = words[kName];
  std::string command = Quoted(ProgramPath()) + " -s " + Quoted(name);
  for (const std::string& word : WordsOf(words[kArguments])) command += " " + Quoted(word);
  auto optional = [&](size_t place) { return place < words.size() ? words[place] : std::string(); };
  const std::string description = optional(kDescription), account = optional(kAccount);

  std::string unit = "[Unit]\nDescription=" + PlainText(words[kDisplayName]);
  if (!description.empty()) unit += ": " + PlainText(description);
  if (words[kStart] == "3") unit += "\nRefuseManualStart=yes";
  // Services that the program may use are started first. Names that don't exist on a machine are
  // ignored.
  unit +=
      "\nWants=network-online.target"
      "\nAfter=network-online.target remote-fs.target postgresql.service mariadb.service "
      "mysql.service cups.service";
  unit += "\n\n[Service]\nType=notify\nExecStart=" + command;
  unit += "\nWorkingDirectory=" + PlainText(FullPath(words[kFolder]));
  if (!account.empty() && !EqualIgnoringCase(account, "interactive"))
    unit += "\nUser=" + PlainText(account);
  return unit + "\n\n[Install]\nWantedBy=" + StartTarget() + "\n";
}

int InstallService(const std::vector<std::string>& all) {
  static constexpr const char* kMissing[] = {"service name", "display name", "start type",
                                             "App Directory", "commandline arguments"};
  std::vector<std::string> words = all;
  const std::string settings = TakeSettingsWord(words).path;
  for (size_t i = 0; i < std::size(kMissing); ++i)
    if (i >= words.size() || words[i].empty())
      return Refuse(settings, std::string("Install: Cannot retrieve ") + kMissing[i]);
  const std::string& name = words[kName];
  if (!IsName(name)) return Refuse(settings, kOddName);
  const std::string& start = words[kStart];
  if (start != "1" && start != "2" && start != "3")
    return Refuse(settings, "Install: Start type invalid");
  if (!WithArgumentsMarked(WordsOf(words[kArguments])).empty())
    return Refuse(settings, std::string("Install: ").append(kOnlyOneProgram));
  try {
    if (FindFile(UnitFile(name))) throw OsError(kOsExists);
    MakeFolders(FolderPart(LinkFile(name)));
    WriteWholeFile(UnitFile(name), NameToNative(ServiceUnit(words)));
    if (start == "1") LinkTo(UnitFile(name), LinkFile(name));
    ReadServicesAgain();
    TellOtherSigns(words);
    return 0;
  } catch (const OsError& error) {
    return Refuse(settings, "Install: CreateService: " + OsErrorText(error.number));
  }
}

int RemoveService(const std::vector<std::string>& all) {
  std::vector<std::string> words = all;
  const std::string settings = TakeSettingsWord(words).path;
  if (words.empty()) return Refuse(settings, kWithoutName);
  if (!IsName(words[0])) return Refuse(settings, kOddName);
  if (!IsOurs(words[0]))
    return Refuse(settings, "Uninstall: OpenService: Varlenta has no service " + words[0]);
  try {
    if (FindFile(LinkFile(words[0]))) EraseFile(LinkFile(words[0]));
    EraseFile(UnitFile(words[0]));
    ReadServicesAgain();
    return 0;
  } catch (const OsError& error) {
    return Refuse(settings, "Uninstall: DeleteService: " + OsErrorText(error.number));
  }
}

bool BeginService(std::vector<std::string>& words) {
  const std::string settings = TakeSettingsWord(words).path;
  const char* fault = words.empty()          ? kWithoutName
                      : IsAwaitedAsService() ? nullptr
                                             : "Start: StartServiceCtrlDispatcher: only the service "
                                               "manager starts a program by -s";
  if (fault) return Refuse(settings, fault), false;
  words.erase(words.begin());
  return true;
}

void ServiceIsReady() {
  TellServiceManager("READY=1");
}

}  // namespace vlt
