// Objects and controls at the client, for programs here, and the client's handlers for these
// requests.
//
//   Y R   N or S, handle, members           reads, or calls; "A R" without the letter below level 9
//   Y W   N or S, handle, members, value    sets
//   Y a   class, arguments                  NEW: the handle
//   Y $   name, column, line, width, height DEF OBJECT: the handle
//   Y #   handle, change                    REFERENCE: how many there are
//   Y -   handle                            DROP OBJECT
#pragma once

#include <memory>
#include <optional>

#include "builtins/objects/distant_objects.h"
#include "builtins/objects/member_access.h"
#include "devices/remote/link.h"

namespace vlt {

class DistantClient : public RemoteObjects {
 public:
  DistantClient(Interpreter& in, std::shared_ptr<RemoteLink> link)
      : in_(in), link_(std::move(link)) {}

  int Level() const override { return link_->level; }
  bool Has(int64_t handle) const override;
  std::string Read(int64_t handle, std::string_view path, Kind kind) override;
  void Write(int64_t handle, std::string_view path, Kind kind, std::string_view value) override;
  int32_t New(std::string_view type, std::string_view arguments) override;
  int32_t ChangeReferences(int64_t handle, int by) override;
  void Drop(int64_t handle) override;
  void Execute(std::string_view statements) override;

 private:
  FieldWriter Start(int64_t handle, std::string_view path, Kind kind);
  void MatchPrecision();

  Interpreter& in_;
  std::shared_ptr<RemoteLink> link_;
  std::optional<int> precision_;  // with which the client calculates, if this program has set it
};

// DEF OBJECT X,"[rmt]name"
class DistantMaker : public MemberOwner {
 public:
  bool Read(Interpreter&, const MemberRequest&, Value&) override { return false; }
  bool Write(Interpreter&, const MemberRequest&, const Value&) override { return false; }
  int32_t Make(Interpreter& in, const NewObjectRequest& request) override;
};

void RegisterObjectAnswers(Interpreter& in);

}  // namespace vlt
