// TCP connections as channels. A program that connects has one peer. A program that serves a port
// has any number, and each READ makes the peer whose data it returns the current one.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "channels/replay_buffer.h"
#include "channels/text_channel.h"
#include "devices/tcp/outbox.h"
#include "devices/tcp/ready_peers.h"
#include "devices/tcp/socket_watch.h"
#include "devices/tcp/tcp_peer.h"

namespace vlt {

class TcpChannel : public TextChannel, private SocketOwner {
 public:
  TcpChannel(Interpreter& in, Opening& opening, TcpName name);
  // Opens a channel for a client that has connected, and proved who it is, before there was a
  // channel.
  static TcpChannel& Of(Interpreter& in, int number, TcpPeer peer);
  ~TcpChannel() override;
  // Separate from the constructor: if this throws, the destructor still removes the channel from
  // the wait point.
  void Open(int timeLimit);

  Answer Read(const Request& request, std::string_view& record) override;
  Answer Write(const Request& request, std::string_view record) override;
  Answer Remove(const Request& request) override;
  Answer MoveToKey(const Request& request) override;
  Answer MoveToIndex(const Request& request) override;
  void MarkPosition() override;
  PositionRestorer SavePosition(bool anyway) override;
  Answer Key(const Request& request, KeyOf which, std::string_view& key) override;
  Answer Index(const Request& request, vlt::Number& index) override;
  void Purge(const Request&) override {}
  void EndText(const Request& request) override;
  void AttendInput(bool on) override;
  void Close() override;

  std::optional<std::string> Fact(std::string_view name);
  std::unique_ptr<TerminalLine> TakeLine();  // the current peer as a terminal; null without one
  void NoticeLoss();  // of the current peer, within half a minute, even if nothing is sent to it

 protected:
  void EndLine(std::string_view text) override { printed_.append(text).append("\r\n"); }
  void PutPart(std::string_view text) override { printed_.append(text); }

 private:
  void Listen();
  void TakeOver(int socket, int hundredths);
  void SecureAndAdopt(TcpPeer peer, int hundredths);

  // The current peer, and the one whose record was returned last. `arrivals` tells them from later
  // peers, which may get the same socket numbers.
  struct Place {
    int current = -1, lastRead = -1;
    int64_t arrivals = 0;
  };
  struct Given {
    Answer answer;
    std::string record;
    Place place;  // after this record
    std::string address;
  };
  Answer GiveAgain(std::string_view& record);
  void TurnTo(const Place& place);
  bool IsStill(int socket, int64_t arrivals) const;

  Answer ReadNext(const Request& request, std::string_view& record);
  bool AwaitInput(const Request& request, int64_t end);
  bool MayAskAtOnce(const Request& request);
  std::optional<size_t> Receive(TcpPeer& peer, size_t room, bool soon);
  Answer Take(TcpPeer& peer, size_t count, std::string_view& record);

  // Callbacks at the wait point: none of these runs program code.
  void Serve(int socket, bool isEnding) override;
  void AcceptAll();
  void Accept(Socket socket);
  void Handshake(TcpPeer& peer);
  void BeginHandshake(TcpPeer& peer);
  void DropLate();
  TcpPeer& Add(TcpPeer peer);
  TcpPeer* Peer(int socket) const;  // null if it isn't one of this channel
  void Adopt(TcpPeer peer);
  void MakeReady(TcpPeer& peer);
  void AwaitMore(TcpPeer& peer, bool mayHoldMore = true);
  void Drop(int socket);
  void Forget(int socket);
  TcpPeer TakeOut(int socket);  // for another use
  void TellOfInput();

  void Send(std::string_view text);
  void LetTake(TcpPeer& peer);
  void AwaitSent(int socket);
  Error Note(int osNumber);
  int64_t SendUntil() const;
  std::string OwnAddress();
  const std::string& CurrentAddress() const;
  int64_t Now() const;

  const TcpName name_;
  const std::shared_ptr<SocketWatch> watched_;
  const std::shared_ptr<Outbox> outbox_;
  Socket listener_;
  // With SINGLE: a client that came before READ has reported the end of the previous one.
  Socket next_;
  std::unordered_map<int, std::shared_ptr<TcpPeer>> peers_;  // by socket
  int64_t arrivals_ = 0;
  int current_ = -1, lastRead_ = -1;
  Place noted_;
  ReplayBuffer<Given> given_;
  std::pair<Answer, std::string_view> last_;  // the last of these
  ReadyPeers ready_;
  bool expectsMore_ = false;            // within a moment
  int unwatched_ = -1;                  // a socket that may hold more than its watcher has reported
  int64_t nextLook_ = 0;                // when all other sockets have their turn again
  bool isAttended_ = false;             // an event handler wants to know about input
  bool isReading_ = false;              // a READ takes it at once
  int news_ = 0, rest_ = 0, late_ = 0;  // timers; 0: none
  std::string lastAddress_;             // of the last current peer
  std::string record_, printed_, answer_;
};

extern const ChannelKind kTcpKind;
void RegisterNetwork(Interpreter& in);

}  // namespace vlt
