// Connections as channels. A program that connects has one peer; one that serves a port has any number, and
// each READ makes the peer whose data it gives the current one.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "channels/comes_once.h"
#include "channels/text_channel.h"
#include "devices/tcp/outbox.h"
#include "devices/tcp/ready_peers.h"
#include "devices/tcp/socket_watch.h"
#include "devices/tcp/tcp_peer.h"

namespace vlt {

class TcpChannel : public TextChannel, private SocketOwner {
 public:
  TcpChannel(Interpreter& in, Opening& opening, TcpName name);
  // Opens one for somebody who has connected, and shown who he is, before there was a channel.
  static TcpChannel& Of(Interpreter& in, int number, TcpPeer peer);
  ~TcpChannel() override;
  // Apart from the constructor: what fails here must leave the wait point.
  void Open(int timeLimit);

  Answer Read(const Request& request, std::string_view& record) override;
  Answer Write(const Request& request, std::string_view record) override;
  Answer Remove(const Request& request) override;
  Answer MoveToKey(const Request& request) override;
  Answer MoveToIndex(const Request& request) override;
  void NotePlace() override;
  WayBack ToNotedPlace(bool anyway) override;
  Answer Key(const Request& request, KeyOf which, std::string_view& key) override;
  Answer Index(const Request& request, vlt::Number& index) override;
  void Purge(const Request&) override {}
  void EndText(const Request& request) override;
  void AttendInput(bool on) override;
  void Close() override;

  std::optional<std::string> Fact(std::string_view name);
  std::unique_ptr<TerminalLine> TakeLine();  // the current peer as a terminal; null without one
  void NoticeLoss();  // of the current peer, within half a minute, also when nothing is sent to it

 protected:
  void EndLine(std::string_view text) override { printed_.append(text).append("\r\n"); }
  void PutPart(std::string_view text) override { printed_.append(text); }

 private:
  void Listen();
  void TakeOver(int socket, int hundredths);
  void SecureAndAdopt(TcpPeer peer, int hundredths);

  // To whom it has turned, and whose record it has given. `arrivals`: who comes later may get their numbers.
  struct Place {
    int current = -1, lastRead = -1;
    int64_t arrivals = 0;
  };
  struct Given {
    Answer answer;
    std::string record;
    Place place;  // behind it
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

  // At the wait point: nothing of this runs program code.
  void Serve(int socket, bool isEnding) override;
  void AcceptAll();
  void LetIn(Socket socket);
  void Shake(TcpPeer& peer);
  void BeginShaking(TcpPeer& peer);
  void DropLate();
  TcpPeer& Add(TcpPeer peer);
  TcpPeer* Peer(int socket) const;  // null: none of this channel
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
  Socket next_;  // with SINGLE: who has come before READ has told that the one before him has gone
  std::unordered_map<int, std::shared_ptr<TcpPeer>> peers_;  // by socket
  int64_t arrivals_ = 0;
  int current_ = -1, lastRead_ = -1;
  Place noted_;
  ComesOnce<Given> given_;
  std::pair<Answer, std::string_view> last_;  // of these
  ReadyPeers ready_;
  bool expectsMore_ = false;            // at any moment
  int unwatched_ = -1;                  // a socket that may hold more than its watcher has told
  int64_t nextLook_ = 0;                // when all that waits has its turn again
  bool isAttended_ = false;             // somebody wants to hear of input
  bool isReading_ = false;              // somebody takes it at once
  int news_ = 0, rest_ = 0, late_ = 0;  // timers; 0: none
  std::string lastAddress_;             // of who was current
  std::string record_, printed_, answer_;
};

extern const ChannelKind kTcpKind;
void RegisterNetwork(Interpreter& in);

}  // namespace vlt
