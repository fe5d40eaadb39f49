// The debugger: trace, watches and breakpoints for running programs. It works without a window;
// debugger_windows.h shows it.
#pragma once

#include <array>
#include <deque>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "host/debugger/breakpoints.h"
#include "host/debugger/watches.h"
#include "platform/ini_file.h"

namespace vlt {

class Debugger {
 public:
  enum Tool { kTrace, kWatch, kBreak, kCommand };
  static constexpr size_t kTools = 4;

  // Settings are stored in vltdebug.ini in the folder of the settings file, with a section for each
  // tool.
  Debugger(Interpreter& in, const std::string& settingsFile);

  struct State {
    const char* const section;
    const char* const title;
    bool isOpen = false;
    bool onTop = false;
    bool automatic = false;  // opens when the interpreter starts
    std::string font;
  };
  State& Of(Tool tool) { return tools_[tool]; }
  void Open(Tool tool);
  void Close(Tool tool);
  void OpenAutomatic();
  bool IsOffered() const;  // true if the user may open the debugger
  // Called when a tool has been opened, closed or changed, or has new lines.
  std::function<void(Tool)> onChange;
  void Changed(Tool tool);
  void Stopped();                     // the program has stopped: updates all tools
  void SetOnTop(Tool tool, bool on);  // above all other windows
  void SaveSetting(Tool tool, const char* key, std::string_view value);
  std::string Setting(Tool tool, const char* key) const;

  // --- Trace ---
  void Trace(std::string_view line);
  // For a remote debugger: sends the lines there instead of storing them.
  std::function<void(std::string_view line)> onTraced;
  bool TracesElsewhere() const { return onTraced && tools_[kTrace].isOpen; }
  const std::deque<std::string>& traced() const { return traced_; }
  void SetTraceSize(int lines);
  int traceSize() const { return traceSize_; }
  bool suppressesProgram = false, logsErrors = false;
  bool copiesToLog = false;                           // also if the trace window is closed
  void ApplyTrace();                                  // call this after changing one of these
  int traceOptions() const { return traceOptions_; }  // channels/trace.h
  void SetTraceOption(int option, bool on);
  bool offersTraceOptions() const { return offersTraceOptions_; }

  // --- Watches and breakpoints ---
  Watches watches;
  Breakpoints breakpoints;

  // 'OPTION'("DebugWindow","watch size=50 add A$"): see debugger_words.cc
  void TakeWords(std::string_view text);
  void AddBreakpoint(std::string_view definition);
  std::function<void(std::string_view)> onCopy;  // to the clipboard
  void Clear(Tool tool);
  std::vector<std::string> LinesOf(Tool tool) const;

  // --- A program on another machine (host/remote/distant_debugger.h) ---
  // The state of all tools that both sides of a remote debugger must agree on.
  struct SharedState {
    int open = 0;  // a bit for each tool
    bool suppressesProgram = false, logsErrors = false;
    int traceOptions = 0, partSize = 0;
    std::vector<std::string> watches, breakpoints;
  };
  static constexpr size_t kMostTexts = 1000;
  SharedState sharedState() const;
  void Apply(const SharedState& shared);

  // --- After START, the next interpreter gets the same windows and lists ---
  struct RestartState {
    SharedState shared;
    std::deque<std::string> traced;
    bool hasCommandWindow = false;
  };
  RestartState StateForRestart() const { return {sharedState(), traced_, tools_[kCommand].isOpen}; }
  void RestoreState(RestartState kept);

  void ShowOnly();  // no program runs here; the debugger is hidden until the peer offers it
  void Offer() { isOffered_ = true; }

 private:
  void TellOfUnknown(std::string_view word) const;
  void TraceStatement(const Step& next);
  void RefreshWatches();

  Interpreter& in_;
  IniFile file_;      // of the tools
  IniFile mainFile_;  // of the interpreter
  std::array<State, kTools> tools_;
  int64_t openTools_ = 0;  // for SYSTEM_INFO
  std::deque<std::string> traced_;
  int traceSize_ = 2048;
  int traceOptions_ = 0;
  bool offersTraceOptions_ = false;
  const Program* tracedProgram_ = nullptr;
  int watchTimer_ = 0;
  bool isOffered_ = false;
  int selected_ = -1;  // the tool to which the next words apply; -1: none yet
};

}  // namespace vlt
