// Components: DEF OBJECT X,"org.example.Calc" and all that is neither an object of a class nor an XML
// document. The work is done by the library vltocx64, which is loaded for the first of them.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "builtins/objects/member_access.h"
#include "platform/library.h"
#include "vltocx64/command_block.h"

namespace vlt::gui {

class WidgetControl;

class Components final : public MemberOwner, public ComponentHost {
 public:
  explicit Components(Interpreter& in);
  ~Components() override;

  // Of the language
  bool Read(Interpreter& in, const MemberRequest& request, Value& value) override;
  bool Write(Interpreter& in, const MemberRequest& request, const Value& value) override;
  bool Drop(Interpreter& in, int32_t handle) override;
  int32_t Make(Interpreter& in, const NewObjectRequest& request) override;
  int32_t EventSource(Interpreter& in, int32_t handle) override;
  void Connect(Interpreter& in, int32_t source, int32_t object) override;
  void Attend(Interpreter& in, int32_t source, std::string_view event, bool on) override;

  // Of the library
  int OnReadable(int descriptor, std::function<void()> handler) override;
  int Soon(std::function<void()> handler) override;
  int After(int milliseconds, std::function<void()> handler) override;
  int Visit(Door door, std::function<void()> handler, std::string from) override;
  void Forget(int number) override;
  bool Serve(const std::string& answerOf) override;
  void ServiceIsOver() override;
  int Notify(int32_t sender, VltBlock& block) override;
  bool HasMethod(int32_t sender, const std::string& event) override;
  std::shared_ptr<Component> NewWidget(std::string_view name, Box place, Failure& why) override;
  std::vector<std::string> WidgetNames() override;
  std::string Choose(const std::vector<std::string>& names) override;
  Picture FindPicture(std::string_view name, Failure& why) override;
  std::string FilePath(std::string_view name, bool isNew) override;

 private:
  void Load();
  int32_t HandleOf(int32_t number) const;  // 0 when it is none of ours
  int32_t Number(int32_t handle) const;    // as programs get it
  int32_t NewNumber(int32_t handle);
  void ReadArguments(Cursor& c, ocx::CommandBlock& block);
  void Run(ocx::CommandBlock& block, const MemberRequest& request);
  void ServeWhatIsDue();
  void DropHandle(int32_t handle);
  std::shared_ptr<Component> Show(std::unique_ptr<WidgetControl> control);
  Value ValueOf(const ocx::BlockValue& answer, Kind kind);

  Interpreter& in_;
  WidgetControl* newWidget_ = nullptr;  // that the library is making an object of
  ocx::Functions functions_ = {};
  std::map<int32_t, int32_t> handles_;  // by the numbers that DEF OBJECT has given
  std::vector<std::weak_ptr<Component>> widgets_;
  std::set<int32_t> passing_;  // made in the middle of a chain, whose next member comes
  bool isDue_ = false;         // something that Soon was asked for
  int notifying_ = 0;
  int64_t notified_ = 0;  // SYSTEM_INFO(121)
};

}  // namespace vlt::gui
