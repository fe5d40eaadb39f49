// The way to another interpreter that answers requests (answers.h): the client that shows this one's terminal,
// or a partner that PROCESS SERVER has named.
#pragma once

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

class RemoteLink {
 public:
  virtual ~RemoteLink() = default;

  FieldWriter Fields() const { return FieldWriter(level); }
  // Waits for the answer. What the other end refuses with is raised as an error of this one.
  std::string Ask(char command, char code, const FieldWriter& fields);
  // For a change, of which only a refusal matters. With 'TU' nobody waits for that, unless the statement has an
  // ERR=: it comes with the next answer.
  void Tell(Interpreter& in, char command, char code, const FieldWriter& fields);

  virtual void AskLevel() {}  // once, before the first file or call

  int level = 0;      // what the other end knows
  int packsFrom = 0;  // bytes of a request from which on it may travel packed; 0: never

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
  // Serial numbers of channels that a called program has left open when it failed (statement_answers.cc).
  std::vector<uint64_t> abandoned;
  Permissions* permissions = nullptr;  // of the one whose request is being answered
};
RemoteState& RemoteStateOf(Interpreter& in);

// Cuts "[rmt]" or "[rpc:NAME]" off a name. Null where neither stands in front, or "[rmt]" without a client.
std::shared_ptr<RemoteLink> TakeLink(Interpreter& in, std::string_view& name);

void RegisterNamedLinks(Interpreter& in);  // PROCESS SERVER

}  // namespace vlt
