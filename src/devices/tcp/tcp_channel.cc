#include "devices/tcp/tcp_channel.h"

#include <algorithm>
#include <array>

#include "base/text.h"
#include "channels/channels.h"
#include "channels/kinds/device.h"
#include "channels/state.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "platform/os_error.h"
#include "platform/process.h"

namespace vlt {
namespace {

constexpr int kUsualRecord = 4096;
constexpr int kSendPatience = 30'000;   // milliseconds, as all times here
constexpr int kShakePatience = 10'000;  // for a client that never finishes its handshake
constexpr int kTryAgain = 250;
constexpr int kRestWithoutFiles = 1000;

[[noreturn]] void Raise(Interpreter& in, const TlsFailure& failure) {
  RaiseError(in, failure.isSystem ? Error::SystemCall : Error::NotAllowed, failure.text);
}

TlsContexts& ContextsOf(Interpreter& in) {
  std::shared_ptr<TlsContexts>& contexts = StateOf(in).tls;
  if (!contexts) contexts = std::make_shared<TlsContexts>();
  return *contexts;
}

}  // namespace

TcpChannel::TcpChannel(Interpreter& i, Opening& opening, TcpName name)
    : TextChannel(i, *opening.kind), name_(std::move(name)) {
  recordSize = bufferSize = opening.request.size ? std::abs(opening.request.size) : kUsualRecord;
  watch_ = in.host->waitPoint().OnReadable(watched_.Descriptor(), [this] { Serve(); });
}

TcpChannel::~TcpChannel() {
  WaitPoint& wait = in.host->waitPoint();
  for (int number : {watch_, news_, rest_})
    if (number) wait.Forget(number);
}

int64_t TcpChannel::Now() const {
  return in.host->waitPoint().Now();
}

// --- Opening ---

void TcpChannel::Open(int timeLimit) {
  if (name_.secure && name_.IsServer() && name_.certificate.empty())
    RaiseError(in, Error::NotAllowed, "A secure server needs a certificate: SECURE=file");
  if (name_.socket && TakeOver(*name_.socket)) return;
  name_.IsServer() ? Listen() : Connect(timeLimit);
}

void TcpChannel::Listen() {
  RaiseFileLimit();
  try {
    const std::vector<NetworkAddress> addresses = LookUp(name_.bindTo, name_.port);
    if (addresses.empty()) RaiseError(in, Error::FileName);
    // One that takes both families, where there is one.
    const auto both = std::find_if(addresses.begin(), addresses.end(), [](const NetworkAddress& a) {
      return a.Text().find(':') != std::string::npos;
    });
    listener_ = Socket::Listen(both == addresses.end() ? addresses.front() : *both);
  } catch (const OsError& error) {
    RaiseError(in, Error::SystemCall, OsErrorText(error.number));
  }
  if (name_.secure) {
    try {
      ContextsOf(in).For(name_);
    } catch (const TlsFailure& failure) {
      Raise(in, failure);
    }
  }
  watched_.Add(listener_.Descriptor());
}

// One address after the other, until one answers. With a time limit a refusal is tried again: the server may
// be about to start.
void TcpChannel::Connect(int hundredths) {
  const int64_t end = hundredths < 0 ? INT64_MAX : Now() + hundredths * 10;
  auto addresses = std::make_shared<std::vector<NetworkAddress>>();
  const std::string host = name_.bindTo.empty() ? name_.host : name_.bindTo;
  const int port = name_.port;
  const bool found =
      in.host->waitPoint().RunAside([addresses, host, port] { *addresses = LookUp(host, port); },
                                    hundredths < 0 ? -1 : hundredths * 10);
  if (!found && TakeSignals(in)) RaiseError(in, Error::Interrupted);
  if (!found) GiveUpWaiting(in);
  if (addresses->empty()) RaiseError(in, Error::FileName, "No address is known for " + host);
  int failure = 0;
  for (;;) {
    for (const NetworkAddress& address : *addresses) {
      Peer peer;
      peer.socket = ConnectTo(address, end, failure);
      if (!peer.socket.IsOpen()) continue;
      peer.address = name_.host;
      if (name_.secure) {
        Secure(peer);
        FinishShaking(peer, end);
      }
      return Add(std::move(peer), false);
    }
    if (hundredths < 0) RaiseError(in, Error::NoFile, OsErrorText(failure));
    in.host->waitPoint().Until([] { return SignalWaits(); }, kTryAgain);
    if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
    if (Now() >= end) GiveUpWaiting(in);
  }
}

// Closed when nobody is there.
Socket TcpChannel::ConnectTo(const NetworkAddress& address, int64_t end, int& failure) {
  try {
    Socket socket = Socket::Connect(address);
    const int left =
        end == INT64_MAX ? -1 : static_cast<int>(std::max<int64_t>(end - Now(), 0) / 10);
    if (!WaitForDescriptor(in, {socket.Descriptor(), false}, left)) {
      if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
      GiveUpWaiting(in);
    }
    failure = socket.Failure();
    return failure ? Socket() : std::move(socket);
  } catch (const OsError& error) {
    failure = error.number;
    return {};
  }
}

void TcpChannel::Secure(Peer& peer) {
  try {
    peer.tls = std::make_unique<Tls>(ContextsOf(in).For(name_), peer.socket, name_);
  } catch (const TlsFailure& failure) {
    Raise(in, failure);
  }
  if (name_.authorities == "*" && !name_.IsServer())
    in.host->Log("[TCP] Any certificate is accepted from " + name_.host);
}

void TcpChannel::FinishShaking(Peer& peer, int64_t end) {
  try {
    for (Tls::Progress progress; (progress = peer.tls->Shake()) != Tls::kDone;) {
      const int left = end == INT64_MAX ? kSendPatience / 10
                                        : static_cast<int>(std::max<int64_t>(end - Now(), 0) / 10);
      if (WaitForDescriptor(in, {peer.socket.Descriptor(), progress == Tls::kWantsToRead}, left))
        continue;
      if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
      GiveUpWaiting(in);
    }
  } catch (const TlsFailure& failure) {
    Raise(in, failure);
  }
}

// Of another channel, with its TLS, or one that this process was started with.
bool TcpChannel::TakeOver(int socket) {
  for (const auto& channel : StateOf(in).open) {
    auto* other = dynamic_cast<TcpChannel*>(channel.get());
    if (!other || other == this || !other->peers_.contains(socket)) continue;
    Peer peer = std::move(other->peers_.extract(socket).mapped());
    other->watched_.Remove(socket);
    std::erase_if(other->ready_, [socket](const Ready& ready) { return ready.socket == socket; });
    if (other->current_ == socket) other->current_ = -1;
    Add(std::move(peer), false);
    return true;
  }
  Socket adopted = Socket::Adopt(socket);
  if (!adopted.IsOpen()) RaiseError(in, Error::Channel);
  if (adopted.IsListening()) {
    listener_ = std::move(adopted);
    watched_.Add(listener_.Descriptor());
    return true;
  }
  Peer peer;
  peer.address = name_.IsServer() ? adopted.Peer().Text() : name_.host;
  peer.socket = std::move(adopted);
  if (name_.secure) {
    Secure(peer);
    FinishShaking(peer, Now() + kShakePatience);
  }
  Add(std::move(peer), false);
  return true;
}

// --- At the wait point ---

void TcpChannel::Add(Peer peer, bool isNew) {
  const int socket = peer.socket.Descriptor();
  if (name_.noDelay) peer.socket.Set(Socket::kNoDelay);
  if (name_.keepAlive) peer.socket.Set(Socket::kKeepAlive);
  peers_[socket] = std::move(peer);
  watched_.Add(socket);
  if (!isNew) current_ = socket;
}

void TcpChannel::Serve() {
  const size_t before = ready_.size();
  for (int socket : watched_.TakeReady()) {
    if (socket == listener_.Descriptor()) {
      AcceptAll();
      continue;
    }
    const auto peer = peers_.find(socket);
    if (peer == peers_.end()) continue;
    if (peer->second.isShaking) {
      Shake(peer->second);
    } else {
      ready_.push_back({socket, false});
    }
  }
  if (ready_.size() > before) TellOfInput();
}

void TcpChannel::AcceptAll() {
  try {
    for (Socket socket; (socket = listener_.Accept()).IsOpen();) {
      if (name_.single && !peers_.empty()) continue;  // closes it
      Peer peer;
      peer.address = socket.Peer().Text();
      peer.socket = std::move(socket);
      peer.since = Now();
      const int number = peer.socket.Descriptor();
      if (name_.secure) {
        peer.tls = std::make_unique<Tls>(ContextsOf(in).For(name_), peer.socket, name_);
        peer.isShaking = true;
      }
      Add(std::move(peer), true);
      if (!name_.secure) ready_.push_back({number, true});
    }
  } catch (const OsError&) {
    // Too many files are open: asking again at once would only fail again.
    rest_ = in.host->waitPoint().After(kRestWithoutFiles, [this] {
      rest_ = 0;
      if (listener_.IsOpen()) watched_.Await(listener_.Descriptor());
    });
    return;
  } catch (const TlsFailure&) {
  }
  // Whoever never finishes his handshake goes when somebody else comes.
  std::vector<int> late;
  for (const auto& [number, peer] : peers_)
    if (peer.isShaking && Now() - peer.since > kShakePatience) late.push_back(number);
  for (int number : late) Drop(number);
  watched_.Await(listener_.Descriptor());
}

void TcpChannel::Shake(Peer& peer) {
  const int socket = peer.socket.Descriptor();
  try {
    const Tls::Progress progress = peer.tls->Shake();
    if (progress != Tls::kDone) return watched_.Await(socket, progress == Tls::kWantsToRead);
    peer.isShaking = false;
    ready_.push_back({socket, true});
  } catch (const TlsFailure& failure) {
    in.host->Log("[TCP] " + peer.address + ": " + failure.text);
    Drop(socket);
  }
}

// The program may wait again in what it does then: so not while this is served.
void TcpChannel::TellOfInput() {
  if (news_) return;
  news_ = in.host->waitPoint().After(0, [this] {
    news_ = 0;
    in.objects->InputArrived(number);
  });
}

void TcpChannel::Drop(int socket) {
  const auto peer = peers_.find(socket);
  if (peer == peers_.end()) return;
  if (peer->second.tls && !peer->second.isShaking) peer->second.tls->Finish();
  watched_.Remove(socket);
  std::erase_if(ready_, [socket](const Ready& ready) { return ready.socket == socket; });
  peers_.erase(peer);
  if (current_ == socket) current_ = -1;
}

// --- Reading ---

Answer TcpChannel::Read(const Request& request, std::string_view& record) {
  const Answer answer = ReadNext(request, record);
  // Who wants to hear of input hears of the next.
  in.objects->InputRead(number);
  if (!ready_.empty()) TellOfInput();
  return answer;
}

Answer TcpChannel::ReadNext(const Request& request, std::string_view& record) {
  const auto room =
      static_cast<size_t>(request.size ? std::min(std::abs(request.size), recordSize) : recordSize);
  const int64_t end = request.timeLimit < 0 ? INT64_MAX : Now() + request.timeLimit * 10;
  const int limit = request.timeLimit;
  for (;;) {
    if (closed) Refuse(Error::Channel);
    if (peers_.empty() && !listener_.IsOpen()) return Answer::kEnd;
    if (ready_.empty()) Serve();
    // With a negative SIZ= a key ends the wait.
    const auto isTyped = [&] { return request.size < 0 && in.host->HasKey(); };
    if (ready_.empty() && isTyped()) {
      record = {};
      return Answer::kDone;
    }
    if (ready_.empty()) {
      const int left = limit < 0 ? -1 : static_cast<int>(std::max<int64_t>(end - Now(), 0) / 10);
      const bool isThere =
          in.host->WaitFor([&] { return closed || !ready_.empty() || isTyped(); }, left);
      if (isThere) continue;
      if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
      GiveUpWaiting(in);
    }
    const Ready next = ready_.front();
    ready_.pop_front();
    const auto found = peers_.find(next.socket);
    if (found == peers_.end()) continue;
    Peer& peer = found->second;
    if (next.isNew) {  // a client has come: an empty record tells of him
      current_ = lastRead_ = next.socket;
      watched_.Await(next.socket);
      record = {};
      return Answer::kDone;
    }
    record_.resize(room);
    std::optional<size_t> count;
    try {
      count = peer.Receive(record_.data(), room);
    } catch (const OsError&) {
      count = 0;
    }
    if (!count) {
      watched_.Await(next.socket);
      continue;
    }
    current_ = lastRead_ = next.socket;
    if (*count == 0) {
      if (peer.tls && !peer.tls->EndedInTime())
        in.errors.apiText = "The connection was cut off: data may be missing";
      Drop(next.socket);
      return Answer::kEnd;
    }
    // What TLS has decrypted already shows at no socket.
    if (peer.tls && peer.tls->HoldsMore()) {
      ready_.push_back(next);
    } else {
      watched_.Await(next.socket);
    }
    record = std::string_view(record_).substr(0, *count);
    return Answer::kDone;
  }
}

// --- Writing ---

Answer TcpChannel::Write(const Request&, std::string_view record) {
  if (current_ < 0) return Answer::kNoRecord;
  Send(record);
  return Answer::kDone;
}

void TcpChannel::EndText(const Request& request) {
  TextChannel::EndText(request);
  if (printed_.empty()) return;
  const std::string text = std::exchange(printed_, {});
  if (current_ < 0) Refuse(Error::NoRecord);
  Send(text);
}

int64_t TcpChannel::SendUntil() const {
  const Request& request = CurrentRequest(in);
  if (request.channel == this && request.timeLimit >= 0) return Now() + request.timeLimit * 10;
  const int seconds = in.parameters[param::kDeviceTimeLimit];
  return Now() + (seconds ? seconds * 1000 : kSendPatience);
}

// A text that was sent in part cannot be sent again: then the connection is over.
void TcpChannel::Send(std::string_view text) {
  const int socket = current_;
  const int64_t end = SendUntil();
  while (!text.empty()) {
    const auto found = peers_.find(socket);
    if (found == peers_.end()) Refuse(Error::NoRecord);
    if (found->second.isShaking) RaiseError(in, Error::Busy, "Client not securely connected yet.");
    std::optional<size_t> sent;
    try {
      sent = found->second.Send(text);
    } catch (const OsError&) {
      Drop(socket);
      Refuse(Error::NoRecord);
    }
    if (sent) {
      text.remove_prefix(*sent);
      continue;
    }
    const int left = static_cast<int>(std::max<int64_t>(end - Now(), 0) / 10);
    if (left > 0 && WaitForDescriptor(in, {socket, false}, left)) continue;
    Drop(socket);
    if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
    GiveUpWaiting(in);
  }
}

// --- Clients ---

Answer TcpChannel::Remove(const Request&) {
  if (!name_.IsServer()) Refuse();
  Drop(current_);
  current_ = -1;
  return Answer::kDone;
}

Answer TcpChannel::MoveToIndex(const Request& request) {
  const auto peer = peers_.find(static_cast<int>(request.index));
  if (peer == peers_.end()) return Answer::kNoRecord;
  current_ = peer->first;
  return Answer::kDone;
}

Answer TcpChannel::MoveToKey(const Request& request) {
  const auto current = peers_.find(current_);
  if (current != peers_.end() && EqualIgnoringCase(current->second.address, request.key))
    return Answer::kDone;
  for (const auto& [socket, peer] : peers_) {
    if (!EqualIgnoringCase(peer.address, request.key)) continue;
    current_ = socket;
    return Answer::kDone;
  }
  return Answer::kNoRecord;
}

std::string TcpChannel::OwnAddress() const {
  const auto peer = peers_.find(current_);
  const NetworkAddress own = listener_.IsOpen()     ? listener_.Own()
                             : peer != peers_.end() ? peer->second.socket.Own()
                                                    : NetworkAddress();
  std::string text = own.Text();
  if (listener_.IsOpen() && name_.bindTo.empty()) {
    const std::vector<NetworkAddress> addresses = LookUp(HostName(), name_.port);
    text = addresses.empty() ? "{Unknown}" : addresses.front().Text();
  }
  return text + ";" + std::to_string(own.bytes.empty() ? 0 : own.Port()) + ";" + HostName();
}

Answer TcpChannel::Key(const Request&, KeyOf which, std::string_view& key) {
  const auto peer = peers_.find(current_);
  if (which == KeyOf::kFirst) {
    answer_ = OwnAddress();
  } else if (which == KeyOf::kNext) {
    answer_ = peer == peers_.end() ? name_.host : peer->second.address;
  } else {
    Refuse();
  }
  key = answer_;
  return Answer::kDone;
}

Answer TcpChannel::Index(const Request&, vlt::Number& index) {
  index = static_cast<int64_t>(lastRead_ >= 0 ? lastRead_ : current_);
  return Answer::kDone;
}

std::optional<std::string> TcpChannel::Fact(std::string_view name) {
  const std::string item = MapBytes(name, kUpperCase);
  const auto peer = peers_.find(current_);
  if (item == "IPADDR") return peer == peers_.end() ? name_.host : peer->second.address;
  return peer == peers_.end() || !peer->second.tls ? std::nullopt : peer->second.tls->Fact(item);
}

// The connection as a terminal: from then on the channel has no more use for it.
class TcpChannel::Line : public TerminalLine {
 public:
  Line(WaitPoint& wait, Peer peer) : wait_(wait), peer_(std::move(peer)) {
    peer_.socket.Set(Socket::kNoticesLoss);
  }
  ~Line() override {
    if (peer_.tls && !isGone_) peer_.tls->Finish();
  }

  int Input() const override { return peer_.socket.Descriptor(); }
  bool IsGone() const override { return isGone_; }
  std::string Read() override {
    std::string bytes;
    std::array<char, 4096> piece;
    try {
      while (const std::optional<size_t> count = peer_.Receive(piece.data(), piece.size())) {
        isGone_ |= *count == 0;
        if (isGone_) break;
        bytes.append(piece.data(), *count);
      }
    } catch (const OsError&) {
      isGone_ = true;
    }
    return bytes;
  }
  void Write(std::string_view bytes) override {
    const int64_t end = wait_.Now() + kSendPatience;
    while (!bytes.empty() && !isGone_) {
      try {
        const std::optional<size_t> sent = peer_.Send(bytes);
        if (sent) bytes.remove_prefix(*sent);
        if (!sent) wait_.Rest();
        isGone_ |= wait_.Now() > end;
      } catch (const OsError&) {
        isGone_ = true;
      }
    }
  }

 private:
  WaitPoint& wait_;
  Peer peer_;
  bool isGone_ = false;
};

std::unique_ptr<TerminalLine> TcpChannel::TakeLine() {
  const auto peer = peers_.find(current_);
  if (peer == peers_.end()) return nullptr;
  watched_.Remove(current_);
  std::erase_if(ready_, [this](const Ready& ready) { return ready.socket == current_; });
  current_ = -1;
  return std::make_unique<Line>(in.host->waitPoint(), std::move(peers_.extract(peer).mapped()));
}

void TcpChannel::Close() {
  while (!peers_.empty()) Drop(peers_.begin()->first);
  if (listener_.IsOpen()) watched_.Remove(listener_.Descriptor());
  listener_.Close();
}

constinit const ChannelKind kTcpKind = {
    .names = {"[tcp]"},
    .open = [](Interpreter& in, Opening& opening) -> std::unique_ptr<Channel> {
      TcpName name = ReadTcpName(opening.path);
      // [TLS] names those whom programs trust that nobody wants to change.
      if (!name.IsServer() && name.authorities.empty())
        name.authorities = DeviceSettings(in).Text("TLS", name.host);
      auto channel = std::make_unique<TcpChannel>(in, opening, std::move(name));
      channel->Open(opening.request.timeLimit);
      return channel;
    },
    .code = {14, 14, 'N'},
    .fact = [](Channel& channel,
               std::string_view name) { return static_cast<TcpChannel&>(channel).Fact(name); },
    .hasKeys = true,
    .takesNegativeSize = true,
    .takesTimeLimit = true,
    .isDevice = true,
    .hasPage = true,
    .tellsOfInput = true};

void RegisterNetwork(Interpreter& in) {
  AddChannelKind(in, kTcpKind);
}

}  // namespace vlt
