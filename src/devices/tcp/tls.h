// TLS over a socket that never blocks.
//
// A client always checks the server's certificate, unless it was told to trust any (CA=*): its
// chain, by the system's authorities or those of a file, and the name in it. A server's own
// certificate in that file is accepted under any name, so that self-signed certificates can be
// listed there.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "devices/tcp/tcp_name.h"
#include "platform/openssl.h"
#include "platform/socket.h"

namespace vlt {

// Why TLS failed, as programs see it below the error: Error::SystemCall if `isSystem`, else
// Error::NotAllowed.
struct TlsFailure {
  std::string text;
  bool isSystem = false;
};

// Cache: one context for each set of files, because reading the authorities takes longer than
// connecting.
class TlsContexts {
 public:
  std::shared_ptr<SSL_CTX> For(const TcpName& name);

 private:
  std::map<std::string, std::shared_ptr<SSL_CTX>> made_;
};

class Tls {
 public:
  Tls(std::shared_ptr<SSL_CTX> context, Socket& socket, const TcpName& name);

  enum Progress { kDone, kWantsToRead, kWantsToWrite };
  Progress Handshake();  // throws TlsFailure

  // Like those of Socket.
  std::optional<size_t> Receive(char* to, size_t room);
  std::optional<size_t> Send(std::string_view bytes);
  bool HoldsMore() const { return SSL_pending(ssl_.get()) > 0; }
  void Finish() { SSL_shutdown(ssl_.get()); }
  const std::string& Authorities() const { return name_.authorities; }
  bool EndedInTime() const { return endedInTime_; }  // the peer has closed the session properly

  // Returns SSL_CIPHER, X509_ISSUER, MY_X509_SUBJECT ...
  std::optional<std::string> Fact(std::string_view name) const;

 private:
  void CheckPeer() const;
  std::optional<size_t> Transferred(int result);

  std::shared_ptr<SSL_CTX> context_;
  std::unique_ptr<SSL, FreeOpenSsl> ssl_;
  const TcpName name_;  // a copy: another channel may take the connection over
  bool endedInTime_ = false;
};

}  // namespace vlt
