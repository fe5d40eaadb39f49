#include "devices/remote/client_link.h"

#include <algorithm>

#include "base/bytes.h"
#include "devices/remote/answers.h"
#include "platform/end_signal.h"
#include "platform/signals.h"

namespace vlt {
namespace {

constexpr size_t kMuchTypedAhead = size_t{1} << 20;
constexpr int kFeatureLevel = 1;
constexpr int kMostTries = 5;
constexpr int kLookEvery = 5'000, kPatience = 25'000, kPatienceAtEnd = 30'000,
              kRest = 50;  // milliseconds
constexpr char kMark = '\x16';
constexpr std::string_view kEvent("\0\x80", 2), kInterruptKey("\3");

}  // namespace

ClientLink::ClientLink(WaitPoint& wait, std::unique_ptr<TerminalLine> line)
    : wait_(wait), line_(std::move(line)), heard_(wait.Now()) {
  Listen();
  heartbeat_ = wait_.Every(kLookEvery, [this] { LookAfterClient(); });
}

ClientLink::~ClientLink() {
  for (int number : {watch_, rest_, heartbeat_})
    if (number) wait_.Forget(number);
}

// A line that was cut reports no error. But clients of our own kind say every ten seconds that they
// are there, so their silence is a timeout.
void ClientLink::LookAfterClient() {
  if (rest_ || isStopped_) heard_ = wait_.Now();  // it may have said so, or can't
  isSilent_ |= level >= kFirstOwnLevel && wait_.Now() - heard_ > kPatience;
  TellIfGone();
}

void ClientLink::TellIfGone() {
  if (IsGone() && onGone) std::exchange(onGone, nullptr)();
}

// --- Sending ---

std::string ClientLink::Frame(char command, char code, std::string_view payload,
                              bool isAnswered) const {
  const bool packs = packs_ && packsFrom && payload.size() > static_cast<size_t>(packsFrom);
  if (kind_ != 0 && code == '$') code = '&';
  return FrameText(command, code, payload, isAnswered || level < 2, packs);
}

// A single plain character needs no frame.
void ClientLink::EndText() {
  if (printed_.empty()) return;
  const std::string text = std::exchange(printed_, {});
  const bool isPlain = text.size() == 1 && text[0] >= ' ' && text[0] <= '~';
  toSend_ += isPlain ? text : Frame('P', ' ', text, false);
  unanswered_ += static_cast<int64_t>(text.size());
  position_ += static_cast<int64_t>(text.size());
}

void ClientLink::Count(char command, char code, std::string_view payload) {
  position_ += static_cast<int64_t>(payload.size());
  if (onRequest) onRequest(command, code, payload);
}

void ClientLink::Note(char command, char code, const FieldWriter& fields) {
  EndText();
  toSend_ += Frame(command, code, fields.bytes, false);
  unanswered_ += static_cast<int64_t>(fields.bytes.size());
  Count(command, code, fields.bytes);
}

void ClientLink::Flush() {
  EndText();
  if (toSend_.empty() || IsGone()) return;
  line_->Write(std::exchange(toSend_, {}));
  if (!rest_) Receive();  // data that arrived while the other end accepted nothing
}

// The goodbye arrives after everything that was sent before. Clients of another kind may want to
// answer first. None is sent if the program was killed: without a goodbye, the client tells its
// user.
void ClientLink::SayGoodbye() {
  if (IsGone() || WasKilled()) return;
  const std::shared_ptr<Awaited> awaited = Send('z', ' ', {}, level < kFirstOwnLevel);
  Flush();
  if (awaited)
    wait_.Until([&] { return awaited->answer || IsGone() || EndRequested(); }, kPatienceAtEnd);
}

void ClientLink::HangUp() {
  SayGoodbye();
  isHungUp_ = true;
  for (int* number : {&watch_, &rest_, &heartbeat_}) wait_.Forget(std::exchange(*number, 0));
  line_->HangUp();
}

// Returns null if no answer is expected.
std::shared_ptr<ClientLink::Awaited> ClientLink::Send(char command, char code,
                                                      std::string_view payload, bool isAnswered) {
  EndText();
  const std::string frame = Frame(command, code, payload, isAnswered);
  toSend_ += frame;
  Count(command, code, payload);
  if (!isAnswered) return nullptr;
  awaited_.push_back(std::make_shared<Awaited>(Awaited{frame}));
  return awaited_.back();
}

std::string ClientLink::Exchange(char command, char code, std::string_view payload,
                                 bool isAnswered) {
  const std::shared_ptr<Awaited> awaited = Send(command, code, payload, isAnswered);
  if (!awaited) return {};
  if (rest_) Listen();
  Flush();
  struct Asking {
    int& count;
    explicit Asking(int& c) : count(++c) {}
    ~Asking() { --count; }
  } asking(asking_);
  wait_.Until([&] { return awaited->answer || IsGone() || EndRequested(); });
  if (isHungUp_) Fail(Error::Channel);  // closed by program code meanwhile
  if (!awaited->answer) Fail(Error::TerminalLost);
  unanswered_ = 0;
  if (awaited->answer->kind == Answered::kRefused) {
    const auto refusal = static_cast<Error>(awaited->answer->error);
    if (onRefused) onRefused(refusal, awaited->answer->data);
    Fail(refusal);
  }
  return std::move(awaited->answer->data);
}

// --- Receiving ---

void ClientLink::Listen() {
  wait_.Forget(std::exchange(rest_, 0));
  watch_ = wait_.OnReadable(line_->Input(), [this] { Receive(); });
}

// Users who type faster than any program reads have to wait. But while an answer is awaited,
// reading continues, because the answer comes after what was typed.
void ClientLink::RestFromKeys() {
  wait_.Forget(std::exchange(watch_, 0));
  const bool isRead = !typedAhead || typedAhead() < kMuchTypedAhead;
  if (isRead || !awaited_.empty()) return Listen();
  rest_ = wait_.After(kRest, [this] { RestFromKeys(); });
}

void ClientLink::Receive() {
  const std::string more = line_->Read();
  received_ += more;
  if (!more.empty()) heard_ = wait_.Now();
  if (line_->IsGone() && watch_) wait_.Forget(std::exchange(watch_, 0));
  std::string_view rest = received_;
  try {
    while (!rest.empty()) {
      size_t taken = TakeKeys(rest);
      if (!taken) taken = TakeAnswer(rest);
      if (!taken) break;
      rest.remove_prefix(taken);
    }
  } catch (const ValueError&) {
    isSilent_ = true;  // the data makes no sense any more
  }
  received_.erase(0, received_.size() - rest.size());
  const size_t unread = typedAhead ? typedAhead() : 0;
  isSilent_ |= unread > most;
  if (watch_ && unread > kMuchTypedAhead) RestFromKeys();
  TellIfGone();
}

// Returns the length of the keys and events at the beginning, as far as they are complete.
size_t ClientLink::TakeKeys(std::string_view bytes) {
  if (bytes.starts_with(kValues) || bytes.starts_with(kReasons)) return TakeLongNews(bytes);
  size_t length = 0;
  if (bytes[0] == '\0') {
    length = bytes.starts_with(kEvent) ? 4 : 3;
    if (bytes.size() < length) return 0;
  } else if (bytes[0] == kMark) {
    if (bytes.size() < 2 || BeginsAnswer(bytes[1])) return 0;
    length = bytes[1] == kMark ? 1 : 2;
  } else {
    length = std::min(bytes.find_first_of(std::string_view("\0\x16", 2)), bytes.size());
  }
  const std::string_view keys = bytes.substr(0, length);
  isStopped_ = keys == kStopped;
  // An untrusted client at a port of the program may not interrupt it: there, this is a key like
  // any other.
  const bool isVisitor = !line_->Address().empty();
  if (keys == kInterrupt && !isVisitor) {
    RequestInterrupt();
  } else if (keys == kInterrupt) {
    if (onKeys) onKeys(kInterruptKey);
  } else if (keys == kDebuggerNews) {
    if (onDebugger) onDebugger();
  } else if (keys != kStillThere && !isStopped_) {
    isKeyAsked_ = false;
    if (onKeys) onKeys(keys);
  }
  return length;
}

size_t ClientLink::TakeLongNews(std::string_view bytes) {
  constexpr size_t kHead = kValues.size() + 4;
  if (bytes.size() < kHead) return 0;
  const size_t length = ReadBig<uint32_t>(&bytes[kValues.size()]);
  if (length > most) Fail(Error::TerminalLost);
  if (bytes.size() - kHead < length) return 0;
  const std::string_view news = bytes.substr(kHead, length);
  if (bytes.starts_with(kReasons))
    reasons_ = news;
  else if (onValues)
    onValues(news);
  return kHead + length;
}

// Returns the length of the answer at the beginning, or 0 if more bytes must come.
size_t ClientLink::TakeAnswer(std::string_view bytes) {
  if (bytes[0] != kMark) return 0;
  std::optional<Answered> answer = ReadAnswer(bytes, LinkKind::kTerminal, most);
  if (!answer) return 0;
  const size_t length = answer->length;
  if (awaited_.empty()) return length;  // to an abandoned request
  const std::shared_ptr<Awaited> awaited = awaited_.front();
  awaited_.pop_front();
  const bool isDamaged = answer->kind == Answered::kDamaged;
  if (answer->kind == Answered::kRefused) answer->data = std::exchange(reasons_, {});
  if (!isDamaged && answer->kind != Answered::kFrameAgain) {
    awaited->answer = std::move(answer);
    return length;
  }
  if (isDamaged && ++awaited->tries > kMostTries) {
    answer->kind = Answered::kRefused;
    answer->error = static_cast<int>(Error::TerminalLost);
    awaited->answer = std::move(answer);
    return length;
  }
  awaited_.push_back(awaited);
  if (isDamaged) {
    // The head of the frame, without its payload.
    std::string again = FrameText(kAnswerAgain, ' ', {});
    again.replace(6, 2, awaited->frame, 6, 2);
    line_->Write(again);
  } else {
    line_->Write(awaited->frame);
  }
  return length;
}

void ClientLink::AskForKey() {
  recentReads.Clear();
  if (std::exchange(isKeyAsked_, true)) return;
  Note('w', ' ', Fields());
  Flush();
}

// --- Description and abilities ---

std::string ClientLink::Describe() {
  constexpr size_t kKind = 31;
  std::string description = Ask('*', ' ', Fields());
  if (description.size() < kDescriptionSize) description.resize(kDescriptionSize);
  const int before = level;
  if (description[kLevelInDescription] == '\xFF') description[kLevelInDescription] = '\0';
  level = static_cast<uint8_t>(description[kLevelInDescription]);
  const char letter = description[kKind];
  kind_ = letter == 'J' ? std::max(kind_, 1) : 0;
  if (before != 0 || level < 4) return description;

  if (letter == 'j') kind_ = 2;
  const bool isOrdinary = level >= 11 && kind_ == 0;
  FieldWriter abilities = Fields();
  if (level >= 10) abilities.Short(kFeatureLevel);
  // Users here might take an explanation from an untrusted client for one of ours.
  const uint32_t knows = kAsksForKeys | kKnowsValues | (IsUntrusted() ? 0 : kKnowsReasons);
  if (isOrdinary) abilities.Long(kPacks | (level >= kFirstOwnLevel ? knows : 0));
  const std::string answer = Ask(' ', isOrdinary ? '$' : level >= 10 ? '+' : ' ', abilities);
  position_ = 0;
  if (!isOrdinary || answer.size() < 8) return description;
  const auto has = ReadBig<uint32_t>(&answer[4]);
  packs_ = has & kPacks;
  takesPictures_ = level >= kFirstOwnLevel && has & kTakesPictures;
  tellsValues_ = level >= kFirstOwnLevel && has & kKnowsValues;
  return description;
}

}  // namespace vlt
