#include "devices/remote/link.h"

#include <climits>

#include "base/text.h"
#include "core/parameter_names.h"
#include "devices/network_state.h"

namespace vlt {
namespace {

constexpr std::string_view kClient = "[rmt]", kPartner = "[rpc:";

// Returns the size that a request must stay below, for a peer of that level.
size_t LimitFor(int level) {
  return level >= 10 ? INT_MAX : level >= 8 ? 65534 : 32168;
}

}  // namespace

void RemoteLink::CheckSize(const FieldWriter& fields) const {
  if (fields.bytes.size() >= LimitFor(level) || (level < 10 && fields.hasLongText))
    Fail(Error::Length);
}

std::string RemoteLink::Ask(char command, char code, const FieldWriter& fields) {
  CheckSize(fields);
  untold_ = 0;
  return Exchange(command, code, fields.bytes, true);
}

void RemoteLink::Tell(Interpreter& in, char command, char code, const FieldWriter& fields) {
  const int64_t most = in.parameters[param::kUnansweredKilobytes] * 1024;
  const bool waits = !in.parameters[param::kNoRemoteWaits] || level < 2 || in.errors.branch ||
                     (most && untold_ >= most);
  if (waits) {
    Ask(command, code, fields);
    return;
  }
  CheckSize(fields);
  untold_ += static_cast<int64_t>(fields.bytes.size());
  Exchange(command, code, fields.bytes, false);
}

RemoteState& RemoteStateOf(Interpreter& in) {
  return NetworkOf(in).remote;
}

std::shared_ptr<RemoteLink> TakeLink(Interpreter& in, std::string_view& name) {
  constexpr size_t kLongestName = 12;
  RemoteState& state = RemoteStateOf(in);
  if (state.client && BeginsIgnoringCase(name, kClient)) {
    name.remove_prefix(kClient.size());
    return state.client;
  }
  const size_t end = name.find(']');
  if (state.named.empty() || !BeginsIgnoringCase(name, kPartner) || end == name.npos)
    return nullptr;
  const std::string_view partner = name.substr(kPartner.size(), end - kPartner.size());
  if (partner.empty() || partner.size() > kLongestName) RaiseError(in, Error::RemoteLink);
  for (const RemoteState::Named& one : state.named) {
    if (!EqualIgnoringCase(TrimRight(one.name), TrimRight(partner))) continue;
    name.remove_prefix(end + 1);
    one.link->AskLevel();
    return one.link;
  }
  RaiseError(in, Error::RemoteLink);
}

}  // namespace vlt
