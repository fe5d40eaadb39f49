// Program control: called programs, program files and objects, as the interpreter's core uses them.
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

  // Logs an error that no code receives, as in a method for an event: once for each line.
  void LogUnheardError(int error);

  ProgramCache cache;
  EntryMaps maps;
  Objects objects;
  std::vector<std::unique_ptr<MemberOwner>> memberOwners;  // owners of handles that aren't objects
  std::unique_ptr<RemoteObjects> distant;  // objects on the client; null if the terminal is local
  // CALL with a name in square brackets, which calls a program on another machine. Returns false if
  // the name doesn't lead to one.
  bool (*callElsewhere)(Interpreter& in, std::string_view name, Arguments& arguments) = nullptr;
  // Returns the serial of the channel opened last. Each new channel has a higher one than all
  // before it.
  uint64_t (*lastChannel)(Interpreter& in) = nullptr;
  void (*unlockRecordsSince)(Interpreter& in, uint64_t channel) = nullptr;
  void (*linkControls)(Interpreter& in, Cursor& c, int32_t from) = nullptr;  // DROP from TO ...
  // Called for each program that has been loaded from a file.
  std::function<void(const Program&)> loaded;
  // Step for numbering texts without line numbers, fixed when the start-up is over.
  int lineStep = 0;
  std::string knownPassword;  // digest of a password; programs protected by it aren't locked

  Arguments spareArguments;  // an empty list whose memory the next call reuses

  // Programs that were left are kept here, because they may still be executing their last
  // statement.
  std::shared_ptr<Program> lastLeft;
  // Programs left by LeaveAllPrograms inside nested runs.
  std::vector<std::shared_ptr<Program>> allLeft;

 private:
  Variable* FindField(Kind kind, std::string_view name);

  std::set<std::pair<std::string, int>> unheard_;  // programs and lines
  Interpreter& in_;
};

inline Programs& ProgramsOf(Interpreter& in) {
  return static_cast<Programs&>(*in.objects);
}

// Installs program control in a new interpreter.
void RegisterPrograms(Interpreter& in);

}  // namespace vlt
