// Components: DEF OBJECT X,"org.example.Calc" and everything that is neither an object of a class nor an XML
// document. They are implemented by the library vltocx64, which is loaded on first use.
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

  // Called by the language (MemberOwner).
  bool Read(Interpreter& in, const MemberRequest& request, Value& value) override;
  bool Write(Interpreter& in, const MemberRequest& request, const Value& value) override;
  bool Drop(Interpreter& in, int32_t handle) override;
  int32_t Make(Interpreter& in, const NewObjectRequest& request) override;
  int32_t EventSource(Interpreter& in, int32_t handle) override;
  void Connect(Interpreter& in, int32_t source, int32_t object) override;
  void Attend(Interpreter& in, int32_t source, std::string_view event, bool on) override;

  // Called by the library (ComponentHost).
  int OnReadable(int descriptor, std::function<void()> handler) override;
  int Soon(std::function<void()> handler) override;
  int After(int milliseconds, std::function<void()> handler) override;
  int ScheduleCallback(CallbackSource source, std::function<void()> handler,
                       std::string from) override;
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
  int32_t HandleOf(int32_t number) const;  // 0 for a number that isn't a component's
  int32_t Number(int32_t handle) const;    // as returned to programs
  int32_t NewNumber(int32_t handle);
  void ReadArguments(Cursor& c, ocx::CommandBlock& block);
  void Run(ocx::CommandBlock& block, const MemberRequest& request);
  void ServeWhatIsDue();
  void DropHandle(int32_t handle);
  std::shared_ptr<Component> Show(std::unique_ptr<WidgetControl> control);
  Value ValueOf(const ocx::BlockValue& answer, Kind kind);

  Interpreter& in_;
  WidgetControl* newWidget_ = nullptr;  // the widget for which the library is creating an object
  ocx::Functions functions_ = {};
  std::map<int32_t, int32_t> handles_;  // keys: the numbers returned by DEF OBJECT
  std::vector<std::weak_ptr<Component>> widgets_;
  // Temporary objects within a chain of members, until the next member is read.
  std::set<int32_t> passing_;
  bool isDue_ = false;  // a callback passed to Soon or ScheduleCallback is pending
  int notifying_ = 0;
  int64_t notified_ = 0;  // SYSTEM_INFO(121)
};

}  // namespace vlt::gui
