// Permissions of a remote program on the client's machine. The user is asked, and permanent
// decisions are stored in the settings file:
//
//     [ssh://clerk@office]
//     Command=/srv/varlenta/run        path of the interpreter there
//     Files=/home/clerk/Export         folders whose files it may use, separated by semicolons
//     Trust=1                          it may do everything that the user can, such as run programs
#pragma once

#include <set>
#include <string>

#include "devices/remote/answers.h"
#include "host/remote/client.h"
#include "platform/ini_file.h"

namespace vlt {

class ClientPermissions : public Permissions {
 public:
  ClientPermissions(const RemoteProgram& remote, const std::string& settingsFile);

  std::string Interpreter() const { return settings_.Text(section_, "Command", "vltwin"); }
  void AskAt(Terminal& terminal) { terminal_ = &terminal; }
  bool MayEnd();  // the connection

  std::string Program(vlt::Interpreter& in, std::string_view name) override;
  void Prepare() override {}
  void RunAnything() override;
  void ReadClipboard() override;
  void OpenDocument(std::string_view name) override;
  bool HasAllowed(const std::string& path) const override { return MayUse(path, kRead); }
  void Choose(std::string_view path) override { chosen_.emplace(path); }

 private:
  AllowedFile Allow(const std::string& path, Use use) override;
  bool MayUse(const std::string& path, Use use) const;

  enum Reply { kOnce = 1, kAlways, kNo };
  Reply Ask(std::string text, bool mayBeAlways);
  bool IsTrusted() const { return settings_.Number(section_, "Trust") == 1; }
  bool IsInFolders(const std::string& path) const;
  void Remember(std::string_view folder);

  const std::string section_, host_;
  IniFile settings_;
  Terminal* terminal_ = nullptr;
  std::set<std::string> chosen_;    // chosen in dialogs, or allowed by "once"
  std::set<std::string> readable_;  // allowed by "once", for reading only
  Reply clipboard_ = kNo;
  bool hasAskedForClipboard_ = false;
};

}  // namespace vlt
