#include "host/process_dump.h"

#include <cstdarg>
#include <cstdio>

#include "base/text.h"
#include "base/version.h"
#include "builtins/program/programs.h"
#include "builtins/state.h"
#include "channels/channels.h"
#include "controls/controls.h"
#include "core/call_levels.h"
#include "core/program_path.h"
#include "host/terminal_channel.h"
#include "platform/clock.h"
#include "platform/folder.h"
#include "platform/process.h"
#include "terminal/screen.h"

namespace vlt {
namespace {

constexpr const char* kLine = "------\r\n";

__attribute__((format(printf, 2, 3))) void Add(std::string& text, const char* format, ...) {
  char line[600];
  va_list values;
  va_start(values, format);
  std::vsnprintf(line, sizeof line, format, values);
  va_end(values);
  text.append(line).append("\r\n");
}

std::string TimeText(int64_t seconds) {
  const LocalTime time = ToLocalTime(seconds);
  char text[40];
  std::snprintf(text, sizeof text, "%04d-%02d-%02d@%02d:%02d:%02d", time.year, time.month, time.day,
                time.hour, time.minute, time.second);
  return text;
}

void AddPrograms(Interpreter& in, std::string& text) {
  text.append("\r\n").append(kLine).append("Program Backtrace:\r\n");
  const CallLevels levels(in);
  for (int number = levels.Last(); levels.Has(number); --number) {
    const std::string& name = levels.At(number).program->name;
    Add(text, " Lvl %3.3d: %s (line:%d)", number, name.empty() ? "<No program name>" : name.c_str(),
        levels.LineOf(number));
  }
}

void AddFiles(Interpreter& in, std::string& text) {
  text.append(kLine).append("Open Files:\r\n");
  for (Channel* channel = ChannelFrom(in, 1); channel;
       channel = ChannelFrom(in, channel->number + 1)) {
    Add(text, " File %5.5d: %s", channel->number,
        std::string(PathForProgram(in, channel->path)).c_str());
    if (channel->readOnly) Add(text, "  (Open for input only)");
    if (channel->forLoad) Add(text, "  (File has been opened for LOAD)");
    if (channel->exclusive) Add(text, "  (File is locked for exclusive use)");
    if (channel->HasRecordLock()) Add(text, "  (File has EXTRACT pending)");
  }
}

void AddObjects(Interpreter& in, std::string& text) {
  text.append(kLine).append("Active Objects:\r\n");
  Objects& objects = ProgramsOf(in).objects;
  for (size_t i = 1; i < objects.Size(); ++i) {
    const Object* object = objects.ByIndex(static_cast<int32_t>(i));
    if (!object) continue;
    std::string creator;
    if (object->creator) creator = ", created by " + std::to_string(object->creator);
    Add(text, " Object: %d has %d references%s", objects.Handle(object->index), object->references,
        creator.c_str());
  }
}

void AddControls(Interpreter& in, std::string& text) {
  text.append(kLine).append("Windows/Controls:\r\n");
  Terminal& terminal = TerminalOf(in);
  auto add = [&](const gui::Control& control) {
    Add(text, "   %s %d\t(%s)", WithCapital(control.kind.name).c_str(), control.number,
        control.message.c_str());
  };
  std::vector<const gui::Control*> common;
  gui::Controls& controls = gui::Controls::Of(terminal);
  for (const auto& window : terminal.screen().windows()) {
    Add(text, "  Window #%d wd=%d hi=%d", window->number, window->place.width,
        window->place.height);
    controls.ForAll([&](gui::Control& control) {
      if (control.window == window.get() && !controls.IsGlobal(control)) add(control);
    });
  }
  text.append(kLine).append("Common Controls:\r\n");
  controls.ForAll([&](gui::Control& control) {
    if (controls.IsGlobal(control)) add(control);
  });
}

}  // namespace

std::string WithCapital(std::string_view name) {
  std::string shown = MapBytes(name, kLowerCase);
  if (!shown.empty()) shown[0] = MapByte(shown[0], kUpperCase);
  return shown;
}

std::string ProcessDump(Interpreter& in) {
  std::string text;
  const std::optional<FileInfo> program = FindFile(ProgramPath());
  Add(text, "Varlenta Version %s -- Build date %s\r\n------------------", kVersion,
      TimeText(program ? program->modified : 0).c_str());
  Add(text, "Process dump as of: %s", TimeText(Clock().Seconds()).c_str());
  AddPrograms(in, text);
  AddFiles(in, text);
  AddObjects(in, text);
  AddControls(in, text);
  return text;
}

std::string UseSoFar(Interpreter& in) {
  constexpr int kReads = 70, kWrites = 71;
  auto counted = [&](int number) { return *in.builtins->counters.at(number); };
  int64_t open = 0;
  for (Channel* channel = ChannelFrom(in, 1); channel;
       channel = ChannelFrom(in, channel->number + 1))
    ++open;
  const ProgramCache& cache = ProgramsOf(in).cache;
  const std::pair<const char*, int64_t> kFacts[] = {
      {"Memory in use (KB)", ProcessSize() / 1024},
      {"Open channels", open},
      {"File reads", counted(kReads)},
      {"File writes", counted(kWrites)},
      {"Program loads", cache.Loads()},
      {"Programs kept", static_cast<int64_t>(cache.Programs().size())}};
  std::string text;
  for (const auto& [name, value] : kFacts)
    text.append(name).append(": ").append(std::to_string(value)).append("\n");
  return text;
}

}  // namespace vlt
