// Program control: what the language asks of called programs, program files and objects.
#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "builtins/objects/distant_objects.h"
#include "builtins/objects/member_access.h"
#include "builtins/objects/objects.h"
#include "builtins/program/calls.h"
#include "builtins/program/entry_maps.h"
#include "builtins/program/program_cache.h"
#include "builtins/program/program_files.h"
#include "core/interpreter.h"
#include "core/ports.h"

namespace vlt {

class Programs final : public ObjectPort {
 public:
  explicit Programs(Interpreter& in) : objects(in), in_(in) {}

  Variable* FindVariable(Kind kind, std::string_view name, uint32_t index) override;
  void NamesChanged(const Variable& owner, bool hasNewFields) override;
  void ValueMoved(const Variable& from, Variable& to) override;
  int32_t Current() const override { return objects.Handle(objects.CurrentIndex()); }
  void ClearProperties() override;
  void SetPrecision(int places) override;
  void ChannelOpened(int number, int32_t owner) override;
  void ChannelClosing(int number, int32_t owner) override;
  void InputArrived(int number) override { objects.events.DataArrived(in_, number); }
  void InputRead(int number) override { objects.events.DataRead(number); }
  void LoadForRun(Cursor& c) override { vlt::LoadForRun(c); }
  const Step* CallProgram(const std::string& name, const Step* next) override;
  void MapEntry(Cursor& c, std::string_view text, bool isProgram) override {
    maps.Map(in_, c, text, isProgram);
  }
  void MemberStatement(Cursor& c) override { vlt::MemberStatement(in_, c); }
  bool LeaveProgram(const Value* result) override;
  void LeaveAllPrograms() override;
  void DestroyWaiting() override { objects.DestroyWaiting(); }
  void End() override;
  void OwnProgram() override;
  void ClearProgram() override;
  bool RunUtility(const std::string& line) override;
  void ClearingVariables() override;
  void ForEachVariable(const std::function<void(Variable&)>& visit) override;
  bool CallErrorProgram(Error& error) override;
  bool LeaveWithError(Error error) override;
  void Describe(ErrorInfo& error) override;

  // One that nobody hears of, as in a method for an event, goes into the log: once for each line.
  void LogUnheardError(int error);

  ProgramCache cache;
  EntryMaps maps;
  Objects objects;
  std::vector<std::unique_ptr<MemberOwner>> memberOwners;  // of handles that are no objects
  std::unique_ptr<DistantObjects> distant;                 // null: the terminal is here
  // CALL with a name that leads to another machine, in square brackets; false: it leads nowhere.
  bool (*callElsewhere)(Interpreter& in, std::string_view name, Arguments& arguments) = nullptr;
  // Each channel that is opened has a higher number than all before it.
  uint64_t (*lastChannel)(Interpreter& in) = nullptr;
  void (*freeRecordsBehind)(Interpreter& in, uint64_t channel) = nullptr;
  void (*linkControls)(Interpreter& in, Cursor& c, int32_t from) = nullptr;  // DROP from TO ...
  std::function<void(const Program&)> loaded;  // told of each program that has come from a file
  int lineStep = 0;  // by which texts without line numbers are counted, once the start is over
  std::string knownPassword;  // its digest: programs with this one are not locked

  Arguments spareArguments;  // an empty list whose memory the next call takes

  // Programs that were left may still be running their last statement.
  std::shared_ptr<Program> lastLeft;
  std::vector<std::shared_ptr<Program>> allLeft;  // when everything ended inside nested runs

 private:
  Variable* FindField(Kind kind, std::string_view name);

  std::set<std::pair<std::string, int>> unheard_;  // programs and lines
  Interpreter& in_;
};

inline Programs& ProgramsOf(Interpreter& in) {
  return static_cast<Programs&>(*in.objects);
}

// Puts program control into a new interpreter.
void RegisterPrograms(Interpreter& in);

}  // namespace vlt
