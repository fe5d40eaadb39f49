// PASSWORD with a channel: the password of a keyed file.
#include "channels/channels.h"
#include "keyed/channel/keyed_channel.h"
#include "keyed/channel/state.h"
#include "keyed/channel/statements.h"
#include "platform/ini_file.h"

namespace vlt {
namespace {

constexpr size_t kLongestPassword = 240;

std::string InstallationKey(const Interpreter& in) {
  return IniFile(in.start.settingsFile).Text("Config", "FileKey");
}

void FilePasswordStatement(Interpreter& in, Cursor& c) {
  if (!ReadChannelClause(in, c, Token::Password)) return;
  KeyedFile& file = KeyedChannelOf(in, Error::FileType).Keyed();
  file.CheckPasswordChange();
  if (c.Accept(Token::Remove)) return file.SetPassword({}, false, false);
  if (c.Accept(Token::WordFrom)) {
    if (file.HasPassword()) RaiseError(in, Error::NotAllowed);
    if (!ReadChannelClause(in, c, Token::Password)) return;
    return file.CopyPassword(KeyedChannelOf(in, Error::FileType).Keyed());
  }
  std::string password(c.Text());
  if (password.size() > kLongestPassword) RaiseError(in, Error::Length);
  bool byInstallation = c.Accept(Token::Write);
  bool encipher = c.Accept(Token::And);
  if (byInstallation && InstallationKey(in).empty())
    Advise(in, Error::Refused, "WRITE needs a FileKey in the settings file");
  file.SetPassword(password, byInstallation, encipher);
}

}  // namespace

void RegisterKeyedPasswords(Interpreter& in) {
  in.keyedState->files.installationKey = [&in] { return InstallationKey(in); };
  in.handlers.Set(Token::Password, Token::OpenParen, FilePasswordStatement);
}

}  // namespace vlt
