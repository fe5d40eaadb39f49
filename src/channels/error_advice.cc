// Hints that users read below an error of a channel: which file it was, which key, and what was in the way. Many
// programs handle such errors (BUSY=, ERR=), so the text is not made where the error arises, but only if nothing has
// handled it.
#include <algorithm>
#include <utility>

#include "base/text.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/code.h"
#include "platform/folder.h"

namespace vlt {
namespace {

constexpr std::string_view kOpenElsewhere = "another program or channel has it open";

std::string Shown(std::string_view key) {
  constexpr size_t kMost = 40;
  std::string text(key.substr(0, kMost));
  std::ranges::replace_if(
      text, [](unsigned char c) { return c < ' ' || c == 127; }, '?');
  return QuoteBasicString(text) + (key.size() > kMost ? "..." : "");
}

// Returns how the statement names its record, or an empty string if that is merely the next one.
std::string RecordOf(const Request& r) {
  if (r.by == RecordBy::kKey && !r.isBegin) return "the key " + Shown(r.key);
  if (r.by == RecordBy::kIndex) return "IND=" + std::to_string(r.index);
  if (r.by == RecordBy::kNumber) return "RNO=" + std::to_string(r.index);
  return {};
}

// Returns the key of the next record. If that is busy, this doesn't wait for it again.
std::string NextRecord(Interpreter& in, Request& r) {
  if (!r.channel->kind.isKeyed) return {};
  std::string text;
  const BusyWait wait = std::exchange(r.busy, {.seconds = 0, .isGiven = true});
  CatchError(in, [&] {
    std::string_view key;
    if (r.channel->Key(r, KeyOf::kNext, key) == Answer::kDone) text = "the key " + Shown(key);
  });
  r.busy = wait;
  return text;
}

bool IsRead(const Request& r) {
  return r.statement == Token::Read || r.statement == Token::Find || r.statement == Token::Extract;
}
bool IsOnRecord(const Request& r) {
  return IsRead(r) || r.statement == Token::Write || r.statement == Token::Insert ||
         r.statement == Token::Update || r.statement == Token::Remove;
}

std::string OnBusy(Interpreter& in, Request& r) {
  if (r.statement == Token::Lock) return std::string(kOpenElsewhere);
  if (!IsOnRecord(r)) return {};
  // Connections and serial ports. Files on another machine take TIM= as well, but have records.
  if (r.channel->kind.isDevice && r.channel->kind.takesTimeLimit)
    return IsRead(r) ? "no data arrived within the time of TIM="
                     : "the peer did not accept all data in time";
  std::string record = RecordOf(r);
  if (record.empty() && IsRead(r)) record = NextRecord(in, r);
  return (record.empty() ? "the record" : "the record with " + record) +
         " is in use by another program or channel";
}

std::string OnMissing(const Request& r) {
  if (IsRead(r) || r.statement == Token::Remove) {
    const std::string record = RecordOf(r);
    return record.empty() ? record : "no record has " + record;
  }
  if (!r.channel->kind.isKeyed) return {};
  if (r.statement == Token::Write)
    return "another record has the same value in a unique key (letter U)";
  return r.statement == Token::Insert ? "a record with one of these keys already exists" : "";
}

std::string OnLength(const Request& r) {
  const size_t most = r.by == RecordBy::kKey ? r.channel->LongestKey(r) : 0;
  if (most == 0 || r.key.size() <= most) return {};
  return "the key " + Shown(r.key) + " has " + std::to_string(r.key.size()) +
         " characters, the file's keys have " + std::to_string(most);
}

std::string OnEndOfTyping(const Request& r) {
  if (r.statement == Token::Read)
    return "READ without a channel reads typed input; READ_DATA reads DATA lines";
  if (r.statement == Token::Input)
    return "There is no more input: INPUT (0,END=DONE)A$ would go to DONE";
  return {};
}

std::string ReasonFor(Interpreter& in, Request& r, Error error) {
  const ChannelKind& kind = r.channel->kind;
  switch (error) {
    case Error::Busy:
      return OnBusy(in, r);
    case Error::EndOfFile:
      return IsRead(r) ? kind.hasLines ? "there are no more lines" : "there are no more records"
                       : "";
    case Error::NoRecord:
      return OnMissing(r);
    case Error::Length:
      return OnLength(r);
    case Error::MustLock:
      return "LOCK (" + std::to_string(r.number) + ") must lock it first";
    default:
      return {};
  }
}

// Returns true for errors whose hint should name at least the file.
bool IsOfFiles(Error error) {
  constexpr Error kErrors[] = {Error::Busy,        Error::Refused,    Error::FileIo,
                               Error::WriteFailed, Error::NotAllowed, Error::FileType,
                               Error::Key,         Error::NoLayout};
  return std::ranges::find(kErrors, error) != std::end(kErrors) ||
         (error >= Error::Damaged && error < Error::NoLibraryEntry);
}

// For a statement that names a file and no channel: OPEN, ERASE, RENAME.
std::string AdviceOnNamed(const Interpreter& in, Error error) {
  if (in.fileNames.lookedFor != in.step || !IsOfFiles(error)) return {};
  const std::string name = PathFromHere(in.fileNames.lastPath);
  if (error == Error::Busy) return name + ": " + std::string(kOpenElsewhere);
  return in.IsRunningProgram() ? name : "";  // a typed line shows it
}

}  // namespace

std::string AdviceOnChannel(Interpreter& in, Error error) {
  Request& r = StateOf(in).request;
  if (r.step != in.step) return AdviceOnNamed(in, error);
  const Channel* channel = r.channel;
  if (!channel || channel->closed) return AdviceOnNamed(in, error);
  if (channel->number == 0)
    return error == Error::EndOfFile ? OnEndOfTyping(r) : AdviceOnNamed(in, error);
  // If the file has a trigger program, that may have refused.
  const std::string reason = channel->trigger.empty() ? ReasonFor(in, r, error) : "";
  const std::string name = PathFromHere(channel->path);
  if (!reason.empty()) return name + ": " + reason;
  return IsOfFiles(error) ? "Channel " + std::to_string(r.number) + " is " + name : "";
}

}  // namespace vlt
