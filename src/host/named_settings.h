// Settings of the terminal that programs read and change by name: FIN(0,"ICON") and
// 'OPTION'("ICON","shop.ico"). The colours of the palette belong to the screen.
//
//     ICON WDWICON                     icon in the title of all windows, of the current one
//     FONT STDFONT                     of the text in the current window, in all
//     GRAPHICFONT STDGRAPHICFONT       of drawings that name no font
//     RESOURCELIB                      a folder: images named "!..." are searched there first
//     CASCADETEXTFONT                  windows that are opened later get the current window's font
//     LOGFILE TRACEWDWTOLOGFILE
//     DebugWindow *WatchList *BreakList    see debugger_words.cc
//     Btn... CtlFrameClr ...           stored for programs only; the desktop's style draws buttons
//
// These settings travel in printed text, which may come from an untrusted source: a record, a
// client, a file. So a setting that does more than change the appearance is accepted only with a
// value that the program itself has created (OptionKeeper).
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "base/text.h"
#include "core/interpreter.h"

namespace vlt {

class Debugger;
class LogFile;
class Terminal;

inline constexpr std::string_view kShownAs = "MN22";  // with the data of that mnemonic

// Implemented by a host that must know each 'OPTION'( and 'MN22'( that the program itself creates.
class OptionKeeper {
 public:
  virtual void MadeOption(std::string_view name, std::string_view value) = 0;

 protected:
  ~OptionKeeper() = default;
};

class NamedSettings {
 public:
  NamedSettings(Interpreter& in, Terminal& terminal, Debugger& debugger, LogFile& log);

  void Set(std::string_view name, std::string_view value);
  void Made(std::string_view name, std::string_view value);  // by the program's own 'OPTION'(
  bool HasMade(std::string_view name, std::string_view value) const;
  // Returns nothing for an unknown name.
  std::optional<std::string> Read(std::string_view name) const;
  // Returns true for fonts, icons and colours: settings that don't read, write or run anything.
  static bool IsLook(std::string_view name);

 private:
  void SetIcon(std::string_view name, bool ofAll);

  Interpreter& in_;
  Terminal& terminal_;
  Debugger& debugger_;
  LogFile& log_;
  static constexpr std::string_view kUsualIcon = "Varlenta";
  std::string icon_{kUsualIcon};
  std::set<std::string> made_;
  std::map<std::string, std::string, LessIgnoringCase> looks_;
};

}  // namespace vlt
