#include "platform/service_manager.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstddef>
#include <cstring>

#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"

namespace vlt {

static constexpr const char* kSocket = "NOTIFY_SOCKET";

std::string ServiceFolder() {
  if (geteuid() == 0) return "/etc/systemd/system";
  const std::string settings = EnvironmentValue("XDG_CONFIG_HOME").value_or("");
  return (settings.empty() ? EnvironmentValue("HOME").value_or("") + "/.config" : settings) +
         "/systemd/user";
}

std::string StartTarget() {
  return geteuid() == 0 ? "multi-user.target" : "default.target";
}

bool IsAwaitedAsService() {
  return !EnvironmentValue(kSocket).value_or("").empty();
}

void TellServiceManager(std::string_view state) {
  const std::string path = NameToNative(EnvironmentValue(kSocket).value_or(""));
  sockaddr_un address{};
  if (path.size() < 2 || path.size() >= sizeof address.sun_path) return;
  address.sun_family = AF_UNIX;
  std::memcpy(address.sun_path, path.data(), path.size());
  if (path[0] == '@') address.sun_path[0] = '\0';  // an abstract name, without a file
  const int socket = ::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (socket < 0) return;
  const auto length = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + path.size());
  // If nobody listens any more, nobody misses the message.
  (void)sendto(socket, state.data(), state.size(), MSG_NOSIGNAL,
               reinterpret_cast<const sockaddr*>(&address), length);
  close(socket);
}

void ReadServicesAgain() {
  std::vector<std::string> words = {"systemctl", "daemon-reload"};
  if (geteuid() != 0) words.insert(words.begin() + 1, "--user");
  try {
    StartedProgram manager(words);
  } catch (const OsError&) {
  }
}

void MakeFolders(std::string_view name) {
  for (size_t end = name.find('/', 1);; end = name.find('/', end + 1)) {
    const std::string_view folder = name.substr(0, end);
    if (!folder.empty() && !FindFile(folder)) MakeFolder(folder);
    if (end == name.npos) return;
  }
}

void LinkTo(std::string_view target, std::string_view link) {
  unlink(NameToNative(link).c_str());
  if (symlink(NameToNative(target).c_str(), NameToNative(link).c_str()) != 0) FailOs();
}

}  // namespace vlt
