// One connection of a channel, in plain text or by TLS.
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
  std::string customer;    // see NetworkAddress
  bool isShaking = false;  // its handshake
  bool isNew = false;      // no program has heard of it yet
  bool isReady = false;    // the channel has it among those with something to read or to tell
  bool isEnding = false;   // what it has sent is all
  bool isWritten = false;  // a WRITE to it waits
  bool isGone = false;     // or takes nothing: what was written to it is lost
  int64_t since = 0;       // its handshake began
  int64_t order = 0;       // of its arrival

  std::optional<size_t> Receive(char* to, size_t room) {
    return tls ? tls->Receive(to, room) : socket.Receive(to, room);
  }
  std::optional<size_t> Send(std::string_view bytes) {
    return tls ? tls->Send(bytes) : socket.Send(bytes);
  }
};

// The same as somebody's terminal.
std::unique_ptr<TerminalLine> MakeTerminalLine(WaitPoint& wait,
                                               std::shared_ptr<SocketWatch> sockets, TcpPeer peer);

}  // namespace vlt
