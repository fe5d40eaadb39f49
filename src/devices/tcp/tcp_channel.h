// Connections as channels. A program that connects has one peer; one that serves a port has any number, and
// each READ makes the peer whose data it gives the current one.
#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>

#include "channels/text_channel.h"
#include "devices/tcp/tls.h"
#include "platform/console.h"
#include "platform/socket.h"

namespace vlt {

class TcpChannel : public TextChannel {
 public:
  TcpChannel(Interpreter& in, Opening& opening, TcpName name);
  ~TcpChannel() override;
  void Open(
      int timeLimit);  // apart from the constructor: what fails here must leave the wait point

  Answer Read(const Request& request, std::string_view& record) override;
  Answer Write(const Request& request, std::string_view record) override;
  Answer Remove(const Request& request) override;
  Answer MoveToKey(const Request& request) override;
  Answer MoveToIndex(const Request& request) override;
  Answer Key(const Request& request, KeyOf which, std::string_view& key) override;
  Answer Index(const Request& request, vlt::Number& index) override;
  void Purge(const Request&) override {}
  void EndText(const Request& request) override;
  void Close() override;

  std::optional<std::string> Fact(std::string_view name);
  std::unique_ptr<TerminalLine> TakeLine();  // the current peer as a terminal; null without one

 protected:
  void EndLine(std::string_view text) override { printed_.append(text).append("\r\n"); }
  void PutPart(std::string_view text) override { printed_.append(text); }

 private:
  class Line;
  struct Peer {
    Socket socket;
    std::unique_ptr<Tls> tls;
    std::string address;
    bool isShaking = false;
    int64_t since = 0;
    std::optional<size_t> Receive(char* to, size_t room) {
      return tls ? tls->Receive(to, room) : socket.Receive(to, room);
    }
    std::optional<size_t> Send(std::string_view bytes) {
      return tls ? tls->Send(bytes) : socket.Send(bytes);
    }
  };

  void Connect(int hundredths);
  Socket ConnectTo(const NetworkAddress& address, int64_t end, int& failure);
  void Listen();
  bool TakeOver(int socket);
  void Secure(Peer& peer);
  void FinishShaking(Peer& peer, int64_t end);

  Answer ReadNext(const Request& request, std::string_view& record);
  void Serve();  // at the wait point: nothing here runs program code
  void AcceptAll();
  void Shake(Peer& peer);
  void Add(Peer peer, bool isNew);
  void Drop(int socket);
  void TellOfInput();

  void Send(std::string_view text);
  int64_t SendUntil() const;
  std::string OwnAddress() const;
  int64_t Now() const;

  const TcpName name_;
  Socket listener_;
  std::map<int, Peer> peers_;  // by socket
  int current_ = -1, lastRead_ = -1;
  SocketSet watched_;
  int watch_ = 0, news_ = 0, rest_ = 0;  // numbers at the wait point; 0: none
  struct Ready {
    int socket;
    bool isNew;  // nobody has heard of it yet
  };
  std::deque<Ready> ready_;
  std::string record_, printed_, answer_;
};

extern const ChannelKind kTcpKind;
void RegisterNetwork(Interpreter& in);

}  // namespace vlt
