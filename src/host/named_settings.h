// What programs read and change of the terminal by name: FIN(0,"ICON") and 'OPTION'("ICON","shop.ico"). The colours of
// the palette stay with the screen.
//
//     ICON WDWICON                     pictures for the title of all windows, of the current one
//     FONT STDFONT                     of the text in the current window, in all
//     GRAPHICFONT STDGRAPHICFONT       of drawings that name none
//     RESOURCELIB                      a folder: pictures named "!..." are looked for there first
//     CASCADETEXTFONT                  windows that open from now on go on with the current one's font
//     LOGFILE TRACEWDWTOLOGFILE
//     DebugWindow *WatchList *BreakList    see debugger_words.cc
//     Btn... CtlFrameClr ...           kept for programs; the desktop's style draws buttons
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "base/text.h"
#include "core/interpreter.h"

namespace vlt {

class Debugger;
class LogFile;
class Terminal;

class NamedSettings {
 public:
  NamedSettings(Interpreter& in, Terminal& terminal, Debugger& debugger, LogFile& log);

  void Set(std::string_view name, std::string_view value);
  // Nothing for a name that is none of them.
  std::optional<std::string> Read(std::string_view name) const;
  // Fonts, pictures and colours, and nothing that reads, writes or runs anything.
  static bool IsLook(std::string_view name);

 private:
  void SetIcon(std::string_view name, bool ofAll);

  Interpreter& in_;
  Terminal& terminal_;
  Debugger& debugger_;
  LogFile& log_;
  static constexpr std::string_view kUsualIcon = "Varlenta";
  std::string icon_{kUsualIcon};
  std::map<std::string, std::string, LessIgnoringCase> looks_;
};

}  // namespace vlt
