/*
 * Supplies what a channel does where its kind overrides nothing. Operations that need a kind's own
 * code end in RefuseSaying, which names the channel and the reason, or in the plain Refuse;
 * neither returns, so no answer has to follow. Others have a working fallback built on shared data
 * or on another virtual method.
 */
#include "channels/channel.h"

#include "base/text.h"
#include "drawing/canvas.h"
#include "platform/folder.h"
#include "platform/followed_links.h"

namespace vlt {

Channel::~Channel() = default;

void Channel::RefuseSaying(std::string_view reason, Error error) const {
  const std::string name = number == 0 ? "The terminal" : PathFromHere(path);
  RaiseErrorWithHint(in, error, name + ": " + std::string(reason));
}

void RequireWritable(const Channel& channel) {
  if (!channel.readOnly) return;
  // Comes first so that an error raised from the links takes precedence; if this returns, the
  // general refusal below still stops the write.
  if (channel.mayNotWrite) RequireWritableByLinks(channel.path);
  channel.RefuseSaying(channel.mayNotWrite ? "no permission to write" : "opened for reading only");
}

constexpr std::string_view kHasNoKeys = "it has no keys";

Answer Channel::Read(const Request&, std::string_view&) {
  RefuseSaying("it can't be read");
}
Answer Channel::Write(const Request&, std::string_view) {
  RefuseSaying("records can't be written to it");
}
Answer Channel::Remove(const Request&) {
  RefuseSaying("its records can't be removed");
}
Answer Channel::MoveToKey(const Request&) {
  RefuseSaying(kHasNoKeys);
}
Answer Channel::MoveToIndex(const Request&) {
  Refuse();
}
// Raises nothing, unlike its neighbours: the channel simply stays where it is.
void Channel::MoveBy(const Request&, int) {}

Answer Channel::Key(const Request&, KeyOf, std::string_view&) {
  RefuseSaying(kHasNoKeys);
}
Answer Channel::Index(const Request&, vlt::Number&) {
  Refuse();
}
Answer Channel::RecordNumber(const Request& request, vlt::Number& number) {
  Answer answer = Index(request, number);
  // Done whatever the answer is, so callers must look at that first. A kind without its own Index
  // has already raised an error.
  ++number.mantissa;
  return answer;
}
void Channel::SetKeyName(int key, std::string_view name) {
  // The list grows on demand: naming key 2 first makes three entries, with 0 and 1 empty. The key
  // must not be negative.
  if (keyNames.size() <= static_cast<size_t>(key)) keyNames.resize(static_cast<size_t>(key) + 1);
  keyNames[static_cast<size_t>(key)] = name;
}
std::string_view Channel::JoinKey(int, const std::vector<std::string_view>&) {
  Refuse(Error::Key);
}
bool Channel::IsBeyond(int, std::string_view key, std::string_view end) const {
  // Zero bytes at the end are padding and don't count: "A" followed by two of them is not beyond
  // "A", but "AB" is.
  return TrimRight(key, '\0') > TrimRight(end, '\0');
}

void Channel::PutText(std::string_view) {
  RefuseSaying(kTakesNoText, Error::Refused);
}
void Channel::Mnemonic(uint16_t) {
  RefuseSaying(kTakesNoText, Error::Refused);
}
void Channel::MoveTo(int, int) {
  RefuseSaying(kTakesNoText, Error::Refused);
}
void Channel::MoveToColumn(int) {
  RefuseSaying(kTakesNoText, Error::Refused);
}

Picture Channel::Shown() {
  return {};
}

void Channel::Resize(int, int) {
  Refuse();
}

Size Channel::TextSize(std::string_view text, std::string_view, int width) {
  const int length = static_cast<int>(text.size());
  return {length, length / std::max(width, 1)};
}

void Channel::Purge(const Request&) {
  Refuse();
}

void Channel::SetJournaled(bool) {
  Refuse(Error::FileType);
}

std::optional<FileInfo> Channel::Info() const {
  // Asks SystemFile instead of the member, so a kind that keeps its file elsewhere is described
  // too.
  return SystemFile() ? std::optional(SystemFile().Info()) : std::nullopt;
}

std::string Channel::QuotedName() const {
  return QuoteBasicString(typedName);
}

std::string Channel::SeparatorText() const {
  // Any negative separator is written as an asterisk; the default 138 is hexadecimal 8A and gives
  // ,SEP=$8A$.
  if (separator < 0) return ",SEP=*";
  const char byte = static_cast<char>(separator);
  return ",SEP=$" + BytesToHex({&byte, 1}) + '$';
}

bool Channel::TryLockExclusive() {
  // Without a file there is nothing to lock, which counts as success.
  return !file || file.TryLockExclusive();
}
void Channel::UnlockExclusive() {
  if (file) file.UnlockExclusive();
}

}  // namespace vlt
