/*
 * Lets a terminal use a TCP connection, with or without TLS, through the interface of a timed line
 * writer. The line owns the peer until its destructor passes the socket to the shared watch. Once
 * reading finds the end or an error, `isGone_` stays set, and the destructor then skips the
 * farewell.
 */
#include "devices/tcp/tcp_peer.h"

#include <array>

#include "platform/os_error.h"
#include "platform/timed_line_writer.h"

namespace vlt {
namespace {

class TcpLine : public TimedLineWriter {
 public:
  TcpLine(WaitPoint& wait, std::shared_ptr<SocketWatch> sockets, TcpPeer peer)
      : TimedLineWriter(wait), sockets_(std::move(sockets)), peer_(std::move(peer)) {
    peer_.socket.Set(Socket::kNoticesLoss);
  }
  ~TcpLine() override {
    if (isGone_) return;
    // TLS writes its closing message to the socket, so this must come before the socket is given
    // away.
    if (peer_.tls) peer_.tls->Finish();
    sockets_->HangUp(std::make_shared<Socket>(std::move(peer_.socket)));
  }

  int Input() const override { return peer_.socket.Descriptor(); }
  std::string Address() const override { return peer_.address; }
  std::string Read() override {
    // The rest shows at the socket, except for data that TLS holds already.
    constexpr size_t kAtOnce = 1 << 16;
    std::string bytes;
    std::array<char, 4096> piece;
    try {
      while (const std::optional<size_t> count = peer_.Receive(piece.data(), piece.size())) {
        // A count of 0 is the end of the stream, while no count means nothing to read for now.
        // Bytes gathered before the end are still returned.
        isGone_ |= *count == 0;
        if (isGone_) break;
        bytes.append(piece.data(), *count);
        if (bytes.size() >= kAtOnce && !(peer_.tls && peer_.tls->HoldsMore())) break;
      }
    } catch (const OsError&) {
      isGone_ = true;
    }
    return bytes;
  }

 protected:
  size_t Send(std::string_view bytes) override { return peer_.Send(bytes).value_or(0); }

 private:
  const std::shared_ptr<SocketWatch> sockets_;
  TcpPeer peer_;
};

}  // namespace

std::unique_ptr<TerminalLine> MakeTerminalLine(WaitPoint& wait,
                                               std::shared_ptr<SocketWatch> sockets, TcpPeer peer) {
  return std::make_unique<TcpLine>(wait, std::move(sockets), std::move(peer));
}

}  // namespace vlt
