// What a program on another machine may do on this one. The person who sits here decides, and the settings
// file says what he has decided for good:
//
//     [ssh://clerk@office]
//     Command=/srv/varlenta/run        the interpreter there
//     Files=/home/clerk/Export         folders whose files it may use, parted by semicolons
//     Trust=1                          it may do all that the person can: run programs, for one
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
  std::set<std::string> chosen_;    // in dialogs, and by "once"
  std::set<std::string> readable_;  // by "once", and no more than that
  Reply clipboard_ = kNo;
  bool hasAskedForClipboard_ = false;
};

}  // namespace vlt
