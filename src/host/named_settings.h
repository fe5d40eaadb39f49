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
//
// They travel in printed text, and that may come from anywhere: a record, a partner, a file. So what does more than
// change looks counts only with a value that the program itself has made.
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

// A host that hears of each 'OPTION'( which the program itself makes, and of 'MN22'(.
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
  std::set<std::string> made_;
  std::map<std::string, std::string, LessIgnoringCase> looks_;
};

}  // namespace vlt
