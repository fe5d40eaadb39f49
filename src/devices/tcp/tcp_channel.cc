#include "devices/tcp/tcp_channel.h"

#include <algorithm>

#include "base/text.h"
#include "channels/channels.h"
#include "channels/kinds/device.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "devices/network_state.h"
#include "devices/tcp/network_error.h"
#include "devices/tcp/tcp_connect.h"
#include "platform/os_error.h"
#include "platform/process.h"

namespace vlt {
namespace {

constexpr int kUsualRecord = 4096;
constexpr int kSendPatience = 30'000;   // milliseconds, like all times here
constexpr int kShakePatience = 10'000;  // timeout for a client's TLS handshake
constexpr int kRestWithoutFiles = 1000;
constexpr int kOthersWait = 10;  // while a single peer is asked directly
constexpr int kMoment = 2;

std::shared_ptr<SocketWatch> WatchOf(Interpreter& in) {
  std::shared_ptr<SocketWatch>& watch = NetworkOf(in).sockets;
  if (!watch) watch = std::make_shared<SocketWatch>(in.host->waitPoint());
  return watch;
}

std::shared_ptr<Outbox> OutboxOf(Interpreter& in) {
  std::shared_ptr<Outbox>& outbox = NetworkOf(in).outbox;
  if (!outbox) outbox = std::make_shared<Outbox>(in.host->waitPoint(), WatchOf(in));
  return outbox;
}

}  // namespace

TcpChannel::TcpChannel(Interpreter& i, Opening& opening, TcpName name)
    : TextChannel(i, *opening.kind),
      name_(std::move(name)),
      watched_(WatchOf(i)),
      outbox_(OutboxOf(i)),
      lastAddress_(name_.host) {
  recordSize = bufferSize = opening.request.size ? std::abs(opening.request.size) : kUsualRecord;
}

TcpChannel::~TcpChannel() {
  TcpChannel::Close();
  for (int number : {news_, rest_, late_}) in.host->waitPoint().Forget(number);
}

Error TcpChannel::Note(int osNumber) {
  const TcpPeer* client = name_.IsServer() ? Peer(current_) : nullptr;
  return NoteNetworkError(in, osNumber, current_, client ? client->address : "");
}

int64_t TcpChannel::Now() const {
  return in.host->waitPoint().Now();
}

TcpChannel& TcpChannel::Of(Interpreter& in, int number, TcpPeer peer) {
  const Request request{.number = number, .statement = Token::Open};
  Opening opening{.request = request, .kind = &kTcpKind};
  auto channel = std::make_unique<TcpChannel>(in, opening, TcpName());
  TcpChannel& added = *channel;
  added.number = number;
  added.Adopt(std::move(peer));
  AddChannel(in, std::move(channel));
  return added;
}

// --- Opening ---

void TcpChannel::Open(int timeLimit) {
  if (name_.secure && name_.IsServer() && name_.certificate.empty())
    RaiseError(in, Error::NotAllowed, "A secure server needs a certificate: SECURE=file");
  if (name_.secure) CheckTls(in, name_);  // before connecting
  if (name_.socket) return TakeOver(*name_.socket, timeLimit);
  name_.IsServer() ? Listen() : Adopt(ConnectTo(in, name_, timeLimit));
}

void TcpChannel::Listen() {
  RaiseFileLimit();
  try {
    std::vector<NetworkAddress> addresses = FindAddresses(in, name_.bindTo, name_.port);
    if (addresses.empty()) RaiseError(in, Error::FileName);
    listener_ = Socket::ListenAtOne(std::move(addresses));
  } catch (const OsError& error) {
    RaiseError(in, Note(error.number));
  }
  watched_->Add(listener_.Descriptor(), *this);
}

// Takes over a connection of another channel, with its TLS, or a socket that this process has
// inherited.
void TcpChannel::TakeOver(int socket, int hundredths) {
  for (const auto& channel : StateOf(in).open)
    if (auto* other = dynamic_cast<TcpChannel*>(channel.get()); other && other->Peer(socket)) {
      other->AwaitSent(socket);  // other channels may be open afterwards
      break;
    }
  for (const auto& channel : StateOf(in).open) {
    auto* other = dynamic_cast<TcpChannel*>(channel.get());
    if (!other || other == this) continue;
    TcpPeer* peer = other->Peer(socket);
    if (!peer || peer->isInHandshake || peer->isWritten) continue;
    const bool wantsCheck = name_.secure && !name_.authorities.empty();
    if (peer->tls && wantsCheck && name_.authorities != peer->tls->Authorities())
      RaiseError(in, Error::NotAllowed, "Its certificate was not checked by that CA=");
    return SecureAndAdopt(other->TakeOut(socket), hundredths);
  }
  Socket adopted = Socket::Adopt(socket);
  if (!adopted.IsOpen()) RaiseError(in, Error::Channel);
  if (adopted.IsListening()) {
    listener_ = std::move(adopted);
    watched_->Add(listener_.Descriptor(), *this);
    return;
  }
  TcpPeer peer;
  peer.address = name_.IsServer() ? adopted.Peer().Text() : name_.host;
  peer.socket = std::move(adopted);
  SecureAndAdopt(std::move(peer), hundredths);
}

// Both ends may have used plain text until now.
void TcpChannel::SecureAndAdopt(TcpPeer peer, int hundredths) {
  if (name_.secure && !peer.tls) {
    BeginTls(in, name_, peer, Now() + (hundredths < 0 ? kShakePatience : hundredths * 10));
  }
  Adopt(std::move(peer));
}

// --- At the wait point ---

TcpPeer& TcpChannel::Add(TcpPeer peer) {
  if (name_.noDelay) peer.socket.Set(Socket::kNoDelay);
  if (name_.keepAlive) peer.socket.Set(Socket::kKeepAlive);
  watched_->Add(peer.socket.Descriptor(), *this);
  const int socket = peer.socket.Descriptor();
  peer.order = ++arrivals_;
  return *(peers_[socket] = std::make_shared<TcpPeer>(std::move(peer)));
}

TcpPeer* TcpChannel::Peer(int socket) const {
  const auto found = peers_.find(socket);
  return found == peers_.end() ? nullptr : found->second.get();
}

// A connection that the program itself has opened isn't reported as new.
void TcpChannel::Adopt(TcpPeer newPeer) {
  TcpPeer& peer = Add(std::move(newPeer));
  current_ = peer.socket.Descriptor();
  peer.isNew = peer.isReady = false;
  AwaitMore(peer);
}

void TcpChannel::MakeReady(TcpPeer& peer) {
  if (std::exchange(peer.isReady, true)) return;
  ready_.Add(peer.customer, peer.socket.Descriptor());
  TellOfInput();
}

// Data that TLS has decrypted already doesn't show at any socket.
void TcpChannel::AwaitMore(TcpPeer& peer, bool mayHoldMore) {
  if (peer.tls && peer.tls->HoldsMore()) return MakeReady(peer);
  if (mayHoldMore || peer.tls || peer.isEnding) watched_->Await(peer.socket.Descriptor());
}

void TcpChannel::Serve(int socket, bool isEnding) {
  if (socket == listener_.Descriptor()) return AcceptAll();
  TcpPeer& peer = *peers_.at(socket);
  if (peer.isInHandshake) return Handshake(peer);
  peer.isEnding |= isEnding;
  MakeReady(peer);
}

// With SINGLE, a connection that arrives beside a client is closed. But a client that has hung up
// doesn't count: the next one waits until READ has reported the end, and all others wait in the
// system's queue.
void TcpChannel::AcceptAll() {
  if (next_.IsOpen()) return;
  try {
    for (Socket socket; (socket = listener_.Accept()).IsOpen();) {
      if (!name_.single || peers_.empty()) {
        Accept(std::move(socket));
      } else if (peers_.begin()->second->socket.IsLeft()) {
        next_ = std::move(socket);
        return;
      }
    }
  } catch (const OsError&) {
    // Too many files are open. Retrying at once would only fail again.
    if (rest_) return;
    rest_ = in.host->waitPoint().After(kRestWithoutFiles, [this] {
      rest_ = 0;
      if (listener_.IsOpen()) watched_->Await(listener_.Descriptor());
    });
    return;
  }
  watched_->Await(listener_.Descriptor());
}

void TcpChannel::Accept(Socket socket) {
  const NetworkAddress address = socket.Peer();
  TcpPeer peer{.address = address.Text(), .customer = address.Customer(), .isNew = true};
  peer.socket = std::move(socket);
  TcpPeer& added = Add(std::move(peer));
  name_.secure ? BeginHandshake(added) : MakeReady(added);
}

void TcpChannel::BeginHandshake(TcpPeer& peer) {
  peer.isInHandshake = true;
  peer.since = Now();
  if (!late_) late_ = in.host->waitPoint().After(kShakePatience, [this] { DropLate(); });
}

// Drops clients that never finish their handshake.
void TcpChannel::DropLate() {
  int64_t oldest = INT64_MAX;
  std::vector<int> late;
  for (const auto& [socket, peer] : peers_) {
    if (!peer->isInHandshake) continue;
    if (Now() - peer->since >= kShakePatience)
      late.push_back(socket);
    else
      oldest = std::min(oldest, peer->since);
  }
  for (int socket : late) Drop(socket);
  late_ = 0;
  if (oldest == INT64_MAX) return;
  const auto left = static_cast<int>(oldest + kShakePatience - Now());
  late_ = in.host->waitPoint().After(std::max(left, 0), [this] { DropLate(); });
}

void TcpChannel::Handshake(TcpPeer& peer) {
  const int socket = peer.socket.Descriptor();
  try {
    // A client that sends nothing costs no more than one without TLS.
    if (!peer.tls)
      peer.tls = std::make_unique<Tls>(NetworkOf(in).tls.For(name_), peer.socket, name_);
    const Tls::Progress progress = peer.tls->Handshake();
    if (progress != Tls::kDone) return watched_->Await(socket, progress == Tls::kWantsToRead);
    peer.isInHandshake = false;
    MakeReady(peer);
  } catch (const TlsFailure& failure) {
    in.host->Log("[TCP] " + peer.address + ": " + failure.text);
    Drop(socket);
  }
}

// Schedules the callback for input. Callbacks run one after the other, so that each finds the
// client current whose data it has read. A READ that waits for more input takes it itself: a
// callback that was scheduled meanwhile would lose its patience and run in between.
void TcpChannel::TellOfInput() {
  if (news_ || !isAttended_ || isReading_) return;
  const CallbackSource source = {"channel " + std::to_string(number), name_.IsServer()};
  news_ = in.host->waitPoint().ScheduleCallback(source, [this] {
    news_ = 0;
    if (!ready_.IsEmpty()) in.objects->InputArrived(number);
  });
}

void TcpChannel::AttendInput(bool on) {
  isAttended_ = on;
  if (unwatched_ >= 0) watched_->Await(std::exchange(unwatched_, -1));
  if (!ready_.IsEmpty()) TellOfInput();
}

void TcpChannel::Drop(int socket) {
  const auto found = peers_.find(socket);
  if (found == peers_.end()) return;
  const std::shared_ptr<TcpPeer> peer = found->second;
  Forget(socket);
  outbox_->HangUp(peer);
}

void TcpChannel::Forget(int socket) {
  if (socket == current_) lastAddress_ = CurrentAddress();
  watched_->Remove(socket);
  if (const TcpPeer* peer = Peer(socket); peer && peer->isReady)
    ready_.Remove(peer->customer, socket);
  peers_.erase(socket);
  for (int* one : {&current_, &unwatched_})
    if (*one == socket) *one = -1;
  if (!next_.IsOpen()) return;
  Accept(std::exchange(next_, {}));
  watched_->Await(listener_.Descriptor());
}

TcpPeer TcpChannel::TakeOut(int socket) {
  const std::shared_ptr<TcpPeer> peer = peers_.at(socket);
  Forget(socket);
  return std::move(*peer);
}

// --- Reading ---

Answer TcpChannel::Read(const Request& request, std::string_view& record) {
  in.objects->InputRead(number);  // the next input is reported to event handlers again
  if (news_) in.host->waitPoint().Forget(std::exchange(news_, 0));
  const struct Reading {
    TcpChannel& channel;
    // An event handler may read as well.
    const bool outer = std::exchange(channel.isReading_, true);
    ~Reading() {
      channel.isReading_ = outer;
      if (!channel.closed && !channel.ready_.IsEmpty()) channel.TellOfInput();
    }
  } reading{*this};
  if (given_.HasNext()) return GiveAgain(record);
  const Answer answer = ReadNext(request, record);
  given_.NewCame();
  last_ = {answer, record};
  return answer;
}

void TcpChannel::MarkPosition() {
  given_.MarkPosition();
  noted_ = {current_, lastRead_, arrivals_};
}

PositionRestorer TcpChannel::SavePosition(bool anyway) {
  const bool hasTurned = current_ != noted_.current || lastRead_ != noted_.lastRead;
  if (!anyway && !hasTurned && !given_.HasCome()) return {};
  std::optional<Given> given;
  if (given_.HasCome())
    given = {
        last_.first, std::string(last_.second), {current_, lastRead_, arrivals_}, CurrentAddress()};
  return [this, place = noted_, back = given_.SavePosition(std::move(given))] {
    back();
    // If the program has lost its client, it may have found another one since.
    if (IsStill(place.current, place.arrivals)) TurnTo(place);
  };
}

Answer TcpChannel::GiveAgain(std::string_view& record) {
  Given given = given_.Next();
  TurnTo(given.place);
  lastAddress_ = std::move(given.address);
  record = record_ = std::move(given.record);
  last_ = {given.answer, record};
  return given.answer;
}

void TcpChannel::TurnTo(const Place& place) {
  const auto isStill = [&](int socket) { return IsStill(socket, place.arrivals); };
  current_ = isStill(place.current) ? place.current : -1;
  lastRead_ = isStill(place.lastRead) || !Peer(place.lastRead) ? place.lastRead : -1;
}

bool TcpChannel::IsStill(int socket, int64_t arrivals) const {
  const TcpPeer* peer = Peer(socket);
  return peer && peer->order <= arrivals;
}

// True if no key and no time limit can end the wait.
static bool WaitsForPeers(const Request& request) {
  return request.timeLimit < 0 && request.size >= 0;
}

Answer TcpChannel::ReadNext(const Request& request, std::string_view& record) {
  const auto room =
      static_cast<size_t>(request.size ? std::min(std::abs(request.size), recordSize) : recordSize);
  const int64_t end = request.timeLimit < 0 ? INT64_MAX : Now() + request.timeLimit * 10;
  record = {};
  for (;;) {
    if (closed) Refuse(Error::Channel);
    if (peers_.empty() && !listener_.IsOpen()) return Answer::kEnd;
    if (MayAskAtOnce(request)) {
      TcpPeer& peer = *peers_.begin()->second;
      if (const auto count = Receive(peer, room, true)) return Take(peer, *count, record);
    } else if (unwatched_ >= 0) {
      watched_->Await(unwatched_);
    }
    unwatched_ = -1;
    // A busy port has its next requests already, or will have them in a moment. One system call
    // finds them, where a complete wait takes three.
    if (ready_.IsEmpty() && Now() < nextLook_)
      watched_->Serve(WaitsForPeers(request) ? kMoment : 0);
    if (ready_.IsEmpty()) {
      const bool isThere = AwaitInput(request, end);
      if (closed) Refuse(Error::Channel);
      BeforeMove(in, *this);  // again, if an event handler has run
      if (!isThere) return Answer::kDone;
    }
    if (ready_.IsEmpty()) continue;
    TcpPeer& peer = *peers_.at(ready_.Take());
    peer.isReady = false;
    if (std::exchange(peer.isNew, false)) {  // a client has connected: an empty record reports it
      current_ = lastRead_ = peer.socket.Descriptor();
      AwaitMore(peer);
      return Answer::kDone;
    }
    if (const auto count = Receive(peer, room, false)) return Take(peer, *count, record);
    AwaitMore(peer);
  }
}

// The answer to a WRITE often arrives within a moment, and a full record is mostly followed by
// more. Asking the only peer directly takes one system call instead of three. Everything else that
// waits still has its turn every hundredth of a second.
bool TcpChannel::MayAskAtOnce(const Request& request) {
  if (!std::exchange(expectsMore_, false) || !ready_.IsEmpty() || peers_.size() != 1) return false;
  const TcpPeer& peer = *peers_.begin()->second;
  return !peer.tls && !peer.isNew && !outbox_->HasFor(peer) && WaitsForPeers(request) &&
         Now() < nextLook_;
}

// Returns false if a key was typed instead, which ends a wait with a negative SIZ=. Raises an error
// on a timeout or signal.
bool TcpChannel::AwaitInput(const Request& request, int64_t end) {
  const bool endsByKey = request.size < 0;
  const auto isTyped = [&] { return endsByKey && in.host->HasKey(); };
  const bool isThere =
      in.host->WaitFor([&] { return closed || !ready_.IsEmpty() || isTyped(); },
                       HundredthsUntil(in, end), endsByKey ? Awaited::kUsers : Awaited::kAnything);
  nextLook_ = Now() + kOthersWait;
  if (isThere) return closed || !ready_.IsEmpty();
  if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
  RaiseBusy(in);
}

// Returns 0 at the end of a connection, also of a broken one, and nullopt if there is no data.
std::optional<size_t> TcpChannel::Receive(TcpPeer& peer, size_t room, bool soon) {
  record_.resize(room);
  try {
    if (peer.isGone) return 0;
    if (peer.tls) return peer.tls->Receive(record_.data(), room);
    return soon ? peer.socket.ReceiveSoon(record_.data(), room)
                : peer.socket.Receive(record_.data(), room);
  } catch (const OsError& error) {
    current_ = peer.socket.Descriptor();
    Note(error.number);
    return 0;
  }
}

Answer TcpChannel::Take(TcpPeer& peer, size_t count, std::string_view& record) {
  current_ = lastRead_ = peer.socket.Descriptor();
  if (count == 0) {
    if (peer.tls && !peer.tls->EndedInTime())
      in.errors.texts.NoteLibrary(Error::EndOfFile,
                                  "The connection was cut off: data may be missing");
    Drop(lastRead_);
    return Answer::kEnd;
  }
  expectsMore_ = count == record_.size();
  if (expectsMore_ && peers_.size() == 1 && !peer.tls && !isAttended_)
    unwatched_ = lastRead_;  // the next READ asks it directly
  else
    AwaitMore(peer, expectsMore_);
  record = std::string_view(record_).substr(0, count);
  return Answer::kDone;
}

// --- Writing ---

Answer TcpChannel::Write(const Request&, std::string_view record) {
  if (record.empty()) return Answer::kDone;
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

// Reads nothing more from this client until it has accepted what was written to it, so that answers
// can't pile up.
void TcpChannel::LetTake(TcpPeer& peer) {
  const int socket = peer.socket.Descriptor();
  if (std::exchange(peer.isReady, false)) ready_.Remove(peer.customer, socket);
  if (unwatched_ == socket) unwatched_ = -1;
}

// Waits until everything is sent. Otherwise the next owner of the connection would write ahead of
// the rest.
void TcpChannel::AwaitSent(int socket) {
  const auto isWaiting = [&] {
    const TcpPeer* peer = closed ? nullptr : Peer(socket);
    return peer && outbox_->HasFor(*peer);
  };
  if (!isWaiting()) return;
  in.host->WaitFor([&] { return !isWaiting(); }, HundredthsUntil(in, SendUntil()));
  if (isWaiting()) Refuse(Error::Busy);
}

// A server doesn't wait for a single client, unless too much data is buffered for that client or
// TIM= says so.
//
// After a timeout, the connection is closed, because a text that was sent in part can't be sent
// again. During a wait, event handlers may write to other clients or remove this one; `peer` keeps
// its socket valid.
void TcpChannel::Send(std::string_view text) {
  const auto found = peers_.find(current_);
  if (found == peers_.end()) Refuse(Error::NoRecord);
  const int socket = current_;
  const std::shared_ptr<TcpPeer> peer = found->second;
  if (peer->isInHandshake) RaiseError(in, Error::Busy, "Client not securely connected yet.");
  if (peer->isWritten) RaiseBusy(in);  // in the middle of another WRITE
  // The peer will answer this, so records of its earlier answers are no longer replayed.
  given_.Forget([&](const Given& given) { return given.place.lastRead == socket; });
  struct Writing {
    bool& mark;
    explicit Writing(bool& m) : mark(m) { mark = true; }
    ~Writing() { mark = false; }
  } writing(peer->isWritten);

  const Request& request = CurrentRequest(in);
  const bool isTimed = request.channel == this && request.timeLimit >= 0;
  std::optional<int64_t> end;  // set when needed: mostly the system accepts everything at once
  expectsMore_ = true;
  in.host->waitPoint().SaveFirst();
  while (!text.empty()) {
    if (Peer(socket) != peer.get()) Refuse(Error::NoRecord);
    std::optional<size_t> sent;
    try {
      if (!outbox_->HasFor(*peer)) sent = peer->Send(text);
    } catch (const OsError& refusal) {
      // The next READ reports the end of the connection.
      peer->isEnding = true;
      MakeReady(*peer);
      const Error error = Note(refusal.number);
      RaiseError(in, error == Error::SystemCall ? error : Error::FileIo,
                 std::string(in.errors.texts.Library()));
    }
    if (sent) {
      text.remove_prefix(*sent);
      continue;
    }
    if (name_.IsServer() && !isTimed && outbox_->Keep(peer, text, *this)) return LetTake(*peer);
    if (!end) end = SendUntil();
    const int left = HundredthsUntil(in, *end);
    if (left > 0 && WaitForDescriptor(in, {socket, false}, left)) continue;
    if (Peer(socket) == peer.get()) {
      outbox_->Discard(*peer);
      Drop(socket);
    }
    if (TakeSignals(in)) RaiseError(in, Error::Interrupted);
    RaiseBusy(in);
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
  const auto socket = static_cast<int>(request.index);
  if (socket != request.index || !Peer(socket)) return Answer::kNoRecord;
  current_ = socket;
  return Answer::kDone;
}

Answer TcpChannel::MoveToKey(const Request& request) {
  if (EqualIgnoringCase(CurrentAddress(), request.key)) return Answer::kDone;
  const TcpPeer* newest = nullptr;
  for (const auto& [socket, peer] : peers_)
    if (EqualIgnoringCase(peer->address, request.key) && (!newest || peer->order > newest->order))
      newest = peer.get();
  if (!newest) return Answer::kNoRecord;
  current_ = newest->socket.Descriptor();
  return Answer::kDone;
}

std::string TcpChannel::OwnAddress() {
  const TcpPeer* peer = Peer(current_);
  const NetworkAddress own = listener_.IsOpen() ? listener_.Own()
                             : peer             ? peer->socket.Own()
                                                : NetworkAddress();
  if (own.bytes.empty()) return {};
  std::string text = own.Text();
  if (listener_.IsOpen() && name_.bindTo.empty()) {
    const std::vector<NetworkAddress> addresses = FindAddresses(in, HostName(), name_.port);
    text = addresses.empty() ? "{Unknown}" : addresses.front().Text();
  }
  return text + ";" + std::to_string(own.Port()) + ";" + HostName();
}

// A client that has disconnected can still be named.
const std::string& TcpChannel::CurrentAddress() const {
  const TcpPeer* peer = Peer(current_);
  return peer ? peer->address : lastAddress_;
}

Answer TcpChannel::Key(const Request&, KeyOf which, std::string_view& key) {
  if (which == KeyOf::kFirst) {
    answer_ = OwnAddress();
  } else if (which == KeyOf::kNext) {
    answer_ = CurrentAddress();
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
  const TcpPeer* peer = Peer(current_);
  if (item == "IPADDR") return CurrentAddress();
  return peer && peer->tls ? peer->tls->Fact(item) : std::nullopt;
}

// Afterwards, the connection no longer belongs to this channel.
std::unique_ptr<TerminalLine> TcpChannel::TakeLine() {
  AwaitSent(current_);
  if (!Peer(current_)) {
    if (name_.IsServer())
      Advise(in, Error::NotAllowed,
             "No client is connected: READ (" + std::to_string(number) + ")A$ waits for a client");
    return nullptr;
  }
  return MakeTerminalLine(in.host->waitPoint(), watched_, TakeOut(current_));
}

void TcpChannel::NoticeLoss() {
  if (TcpPeer* peer = Peer(current_)) peer->socket.Set(Socket::kNoticesLoss);
}

void TcpChannel::Close() {
  next_.Close();
  while (!peers_.empty()) Drop(peers_.begin()->first);
  if (listener_.IsOpen()) watched_->Remove(listener_.Descriptor());
  listener_.Close();
}

constinit const ChannelKind kTcpKind = {
    .names = {"[tcp]"},
    .open = [](Interpreter& in, Opening& opening) -> std::unique_ptr<Channel> {
      TcpName name = ReadTcpName(opening.path);
      // The section [TLS] names authorities for programs that nobody wants to change.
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
    .isForwardOnly = true,
    .takesNegativeSize = true,
    .takesTimeLimit = true,
    .isDevice = true,
    .hasPage = true,
    .tellsOfInput = true};

void RegisterNetwork(Interpreter& in) {
  AddChannelKind(in, kTcpKind);
}

}  // namespace vlt
