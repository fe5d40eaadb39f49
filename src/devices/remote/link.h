// The connection to another interpreter that answers requests (answers.h): the client that displays
// this one's terminal, or a partner that PROCESS SERVER has named.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/interpreter.h"
#include "devices/remote/fields.h"

namespace vlt {

class Permissions;
struct RemoteCall;

// Values of controls at the client that the program has read since it last waited for the user. If the
// program writes one back, that isn't sent: it would undo what the user has typed there meanwhile.
class RecentReads {
 public:
  // `way`: the statement or property, because the same control may have several representations.
  void Note(int control, std::string_view way, std::string_view value) {
    if (!currentWindow) return;
    if (const int now = currentWindow(); std::exchange(window_, now) != now) Clear();
    values_[control].insert_or_assign(std::string(way), value);
  }
  bool Contains(int control, std::string_view way, std::string_view value) const {
    const auto found = values_.find(control);
    if (found == values_.end() || window_ != currentWindow()) return false;
    const auto read = found->second.find(way);
    return read != found->second.end() && read->second == value;
  }
  void Forget(int control) { values_.erase(control); }
  void Clear() { values_.clear(); }

  // Returns the serial number of the program's current window, since control numbers differ between windows. Set by the
  // code that calls Forget for each control that the program changes. Without it, nothing is noted.
  std::function<int()> currentWindow;

 private:
  std::map<int, std::map<std::string, std::string, std::less<>>> values_;
  int window_ = 0;
};

class RemoteLink {
 public:
  virtual ~RemoteLink() = default;

  FieldWriter Fields() const { return FieldWriter(level); }
  // Waits for the answer. If the peer refuses, throws the same error here.
  std::string Ask(char command, char code, const FieldWriter& fields);
  // Sends a change, of which only a refusal matters. With parameter 'TU' it doesn't wait for that,
  // unless the statement has an ERR=: a refusal comes with the next answer.
  void Tell(Interpreter& in, char command, char code, const FieldWriter& fields);

  virtual void AskLevel() {}  // called before the first file or call, and asks only once

  int level = 0;      // the protocol level of the peer
  int packsFrom = 0;  // size of a request, in bytes, from which on it may be compressed; 0: never
  RecentReads recentReads;

 protected:
  virtual std::string Exchange(char command, char code, std::string_view payload,
                               bool isAnswered) = 0;

 private:
  void CheckSize(const FieldWriter& fields) const;

  int64_t untold_ = 0;  // bytes sent since the last answer
};

struct RemoteState {
  std::shared_ptr<RemoteLink> client;  // that shows the terminal; null: it is here
  struct Named {
    std::string name;
    std::shared_ptr<RemoteLink> link;
  };
  std::vector<Named> named;

  std::map<std::pair<char, char>, void (*)(RemoteCall&)> handlers;  // see answers.h
  // Serial numbers of channels that a called program left open when it failed
  // (statement_answers.cc).
  std::vector<uint64_t> abandoned;
  Permissions* permissions = nullptr;  // of the peer whose request is being answered
};
RemoteState& RemoteStateOf(Interpreter& in);

// Removes "[rmt]" or "[rpc:NAME]" from the beginning of a name and returns that link. Returns null
// if neither is there, or for "[rmt]" without a client.
std::shared_ptr<RemoteLink> TakeLink(Interpreter& in, std::string_view& name);

void RegisterNamedLinks(Interpreter& in);  // PROCESS SERVER

}  // namespace vlt
