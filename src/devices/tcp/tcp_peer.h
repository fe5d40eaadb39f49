// A connection of a channel, in plain text or by TLS.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "devices/tcp/socket_watch.h"
#include "devices/tcp/tls.h"
#include "platform/console.h"
#include "platform/socket.h"
#include "platform/wait.h"

namespace vlt {

struct TcpPeer {
  Socket socket;
  std::unique_ptr<Tls> tls;
  std::string address;
  std::string customer;        // see NetworkAddress
  bool isInHandshake = false;  // the TLS handshake is in progress
  bool isNew = false;          // not reported to a program yet
  bool isReady = false;        // the channel has it in its queue of ReadyPeers
  bool isEnding = false;       // it sends no more
  bool isWritten = false;      // a WRITE to it is in progress
  bool isGone = false;         // or accepts nothing: what was written to it is lost
  int64_t since = 0;           // start of its handshake
  int64_t order = 0;           // of arrival

  std::optional<size_t> Receive(char* to, size_t room) {
    return tls ? tls->Receive(to, room) : socket.Receive(to, room);
  }
  std::optional<size_t> Send(std::string_view bytes) {
    return tls ? tls->Send(bytes) : socket.Send(bytes);
  }
};

// The same connection as a user's terminal.
std::unique_ptr<TerminalLine> MakeTerminalLine(WaitPoint& wait,
                                               std::shared_ptr<SocketWatch> sockets, TcpPeer peer);

}  // namespace vlt
