/*
 * Resolves a host name, lets attempts to reach its addresses compete and, if asked, runs the TLS
 * handshake on the connection that wins. ConnectTo takes these steps under one deadline, which it
 * fixes before the lookup so that the lookup uses up its share. When a wait ends without a result,
 * signals are looked at first and raise Interrupted; only then does the lack of time count as
 * busy. CheckTls and BeginTls share the contexts kept in the network state.
 */
#include "devices/tcp/tcp_connect.h"

#include <algorithm>
#include <climits>
#include <map>

#include "core/ports.h"
#include "core/waiting.h"
#include "devices/network_state.h"
#include "devices/tcp/network_error.h"
#include "platform/os_error.h"

namespace vlt {
namespace {

constexpr int kShakePatience = 30'000;  // milliseconds, as all times here
constexpr int kFirstTryAgain = 10, kLastTryAgain = 250;
constexpr int kNextAddress = 250;

[[noreturn]] void Raise(Interpreter& in, const TlsFailure& failure) {
  RaiseError(in, failure.isSystem ? Error::SystemCall : Error::NotAllowed, failure.text);
}

// Returns a closed socket if no address answers. Some addresses are unreachable without any error,
// so an address that hasn't answered within a quarter of a second competes with the next one.
Socket ConnectToAny(Interpreter& in, const std::vector<NetworkAddress>& addresses, int64_t end,
                    int& failure) {
  SocketSet asked;
  std::map<int, Socket> sockets;
  auto next = addresses.begin();
  while (next != addresses.end() || !sockets.empty()) {
    if (next != addresses.end()) {
      try {
        Socket socket = Socket::Connect(*next++);
        const int descriptor = socket.Descriptor();
        asked.Add(descriptor, false);
        sockets[descriptor] = std::move(socket);
      } catch (const OsError& error) {
        failure = error.number;
        continue;
      }
    }
    const bool isLast = next == addresses.end();
    // While addresses are left, waits at most 250 ms, and the loop then starts the next attempt
    // beside those pending. With the last address, or if the deadline is nearer, `until` equals
    // `end`, so a wait without a result means that time is up.
    const int64_t until = isLast ? end : std::min(end, in.host->waitPoint().Now() + kNextAddress);
    if (!WaitForDescriptor(in, {asked.Descriptor(), true}, HundredthsUntil(in, until))) {
      if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
      if (until == end) RaiseBusy(in);
    }
    for (const SocketSet::Ready& one : asked.TakeReady()) {
      // The socket leaves both collections before its result is known, so a refused one can't be
      // reported again. Attempts still pending are dropped with `sockets` on return.
      Socket socket = std::move(sockets.extract(one.socket).mapped());
      asked.Remove(one.socket);
      failure = socket.Failure();
      if (!failure) return socket;
    }
  }
  return {};
}

}  // namespace

int HundredthsUntil(Interpreter& in, int64_t end) {
  if (end == INT64_MAX) return -1;
  // An end that has passed gives 0, since a negative number would mean no limit. 1,239 ms left
  // give 123.
  return static_cast<int>(std::max<int64_t>(end - in.host->waitPoint().Now(), 0) / 10);
}

std::vector<NetworkAddress> FindAddresses(Interpreter& in, const std::string& host, int port,
                                          int hundredths) {
  const int limit = hundredths < 0 ? WaitPoint::kForever : hundredths * 10;
  auto addresses = LookUpInBackground(in.host->waitPoint(), host, port, limit);
  if (addresses) return std::move(*addresses);
  if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
  RaiseBusy(in);
}

// Tries one address after the other until one answers. With a time limit, refused connections are
// retried, because the server may be about to start.
TcpPeer ConnectTo(Interpreter& in, const TcpName& name, int hundredths) {
  WaitPoint& wait = in.host->waitPoint();
  const int64_t end = hundredths < 0 ? INT64_MAX : wait.Now() + hundredths * 10;
  const std::string host = name.bindTo.empty() ? name.host : name.bindTo;
  const std::vector<NetworkAddress> addresses = FindAddresses(in, host, name.port, hundredths);
  if (addresses.empty()) RaiseError(in, Error::FileName, "No address is known for " + host);
  int failure = 0;
  // Pauses last 10, 20, 40, 80, 160 and from then on 250 ms. Without a time limit, the first round
  // that fails raises its last error instead.
  for (int pause = kFirstTryAgain;; pause = std::min(2 * pause, kLastTryAgain)) {
    TcpPeer peer;
    peer.socket = ConnectToAny(in, addresses, end, failure);
    if (peer.socket.IsOpen()) {
      peer.address = name.host;
      if (name.secure) BeginTls(in, name, peer, end);
      return peer;
    }
    if (hundredths < 0) RaiseError(in, NoteNetworkError(in, failure));
    wait.Until([] { return SignalPending(); }, pause);
    if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
    if (wait.Now() >= end) RaiseBusy(in);
  }
}

void CheckTls(Interpreter& in, const TcpName& name) {
  try {
    // The result is dropped here, but the cache keeps it, so a later connection with the same
    // unchanged files needn't read them again.
    NetworkOf(in).tls.For(name);
  } catch (const TlsFailure& failure) {
    Raise(in, failure);
  }
}

void BeginTls(Interpreter& in, const TcpName& name, TcpPeer& peer, int64_t end) {
  try {
    peer.tls = std::make_unique<Tls>(NetworkOf(in).tls.For(name), peer.socket, name);
    if (name.authorities == "*" && !name.IsServer())
      in.host->Log("[TCP] Any certificate is accepted from " + name.host);
    for (Tls::Progress progress; (progress = peer.tls->Handshake()) != Tls::kDone;) {
      // Without a deadline, each wait gets 30 seconds (3,000 hundredths) of its own, so the whole
      // handshake may take longer.
      const int left = end == INT64_MAX ? kShakePatience / 10 : HundredthsUntil(in, end);
      if (WaitForDescriptor(in, {peer.socket.Descriptor(), progress == Tls::kWantsToRead}, left))
        continue;
      if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
      RaiseBusy(in);
    }
  } catch (const TlsFailure& failure) {
    Raise(in, failure);
  }
}

}  // namespace vlt
