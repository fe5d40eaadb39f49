/*
 * Runs a server that gives remote interpreters access to one folder. ServePartners() checks the
 * options, then AwaitPartner() forks once per accepted client. The parent stays in that loop until
 * a signal ends it, while each child leaves it with its client and runs ServePartner(), whose
 * result becomes the exit code.
 */
#include "host/remote/partners.h"

#include <iostream>

#include "base/text.h"
#include "channels/channels.h"
#include "core/ports.h"
#include "devices/remote/serving.h"
#include "devices/tcp/tcp_channel.h"
#include "host/remote/connection_acceptor.h"
#include "host/remote/partners_folder.h"
#include "host/session.h"
#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/signals.h"
#include "platform/socket.h"

namespace vlt {
namespace {

constexpr int kPartnerChannel = 65004;
constexpr const char* kThisMachine = "127.0.0.1";

// Returns the exit code for a failure, so that callers can report and leave in one statement.
int Complain(std::string_view text) {
  std::cerr << text << "\n";
  return 1;
}

int ServePartner(const StartOptions& options, const std::string& folder, TcpPeer partner) {
  WaitPoint wait;
  const std::unique_ptr<Terminal> terminal = Terminal::OpenHidden(wait);
  Session session(options, wait, *terminal);
  if (!session.Begin()) return 1;
  Interpreter& in = session.interpreter();
  FolderPermissions permissions(folder);
  const std::optional<Error> failed = CatchError(in, [&] {
    // Read before `partner` is moved into the channel, because EndWithPeer() and AnswerOver()
    // still need the descriptor.
    const int socket = partner.socket.Descriptor();
    TcpChannel& channel = TcpChannel::Of(in, kPartnerChannel, std::move(partner));
    // If the client disconnects, its record locks and its running program end, too.
    channel.NoticeLoss();
    EndWithPeer(socket);
    ChangeFolder(folder);
    AnswerOver(in, channel, socket, permissions);
  });
  session.End();
  return failed ? 1 : 0;
}

// Returns once with each client, in a process of its own, and with nothing in this process when it
// has to end.
std::optional<TcpPeer> AwaitPartner(const TcpName& name, bool isGuarded, Socket listener) {
  ConnectionAcceptor acceptor(name, isGuarded, std::move(listener));
  std::vector<int> processes;
  while (std::optional<TcpPeer> partner = acceptor.Await()) {
    std::erase_if(processes, HasEnded);
    try {
      const int process = ForkProcess();
      // Returning destroys the acceptor in the child, which closes only the child's copies of the
      // listener and of pending connections. The parent goes on with its own.
      if (process == 0) return partner;
      processes.push_back(process);
    } catch (const OsError& error) {
      // If no process can be created, this client is dropped and the server continues with the
      // next one.
      std::cerr << OsErrorText(error.number) << "\n";
    }
  }
  return std::nullopt;
}

}  // namespace

int ServePartners(const StartOptions& options) {
  CatchSignals();
  const std::string folder = RealPath(options.program);
  const std::optional<FileInfo> info = FindFile(folder);
  if (options.program.empty() || !info || info->kind != FileKind::kFolder)
    return Complain("-A: needs the folder that partners may access");
  if (!BeginsIgnoringCase(options.partners, "[tcp]"))
    return Complain("-A: needs an address such as \"[tcp];9000;SECURE=own.pem;CA=partners.pem\"");
  const TcpName name = ReadTcpName(options.partners);
  const bool isGuarded = !name.certificate.empty() && !name.authorities.empty();
  const std::string bindTo = isGuarded || !name.bindTo.empty() ? name.bindTo : kThisMachine;
  if (!isGuarded && !bindTo.starts_with("127."))
    return Complain("Other machines can only connect with SECURE= and CA=");
  std::vector<NetworkAddress> addresses = LookUp(bindTo, name.port);
  if (addresses.empty()) return Complain("No address is known for " + bindTo);
  RaiseFileLimit();
  try {
    std::optional<TcpPeer> partner =
        AwaitPartner(name, isGuarded, Socket::ListenAtOne(std::move(addresses)));
    // Without a partner, this is the parent after a signal, and it ends with 0.
    return partner ? ServePartner(options, folder, std::move(*partner)) : 0;
  } catch (const TlsFailure& failure) {
    // Certificate files that can't be read are reported here, since the acceptor loads them before
    // it takes any client.
    return Complain(failure.text);
  }
}

}  // namespace vlt
