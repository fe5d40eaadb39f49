#include "host/named_settings.h"

#include <algorithm>

#include "base/text.h"
#include "channels/named_pictures.h"
#include "devices/remote/remote_channel.h"
#include "drawing/font_text.h"
#include "drawing/palette.h"
#include "host/debugger/debugger.h"
#include "host/log_file.h"
#include "host/remote/remote_terminal.h"
#include "terminal/screen.h"
#include "terminal/terminal.h"
#include "terminal/view.h"

namespace vlt {
namespace {

constexpr std::pair<std::string_view, FontUse> kFonts[] = {
    {"FONT", FontUse::kText},
    {"STDFONT", FontUse::kUsualText},
    {"GRAPHICFONT", FontUse::kDrawings},
    {"STDGRAPHICFONT", FontUse::kUsualDrawings}};

const FontUse* FontOf(std::string_view name) {
  for (const auto& [word, use] : kFonts)
    if (EqualIgnoringCase(word, name)) return &use;
  return nullptr;
}

// Settings of the appearance that are only stored. They are numbers; some are colours, depending on
// the end of the name.
struct Look {
  std::string_view name;
  int usual = 0;
  bool IsColour() const {
    return !name.ends_with("Pct") && !name.ends_with("Middle") && usual == 0;
  }
};
constexpr Look kLooks[] = {
    {"BtnFocusHilight"}, {"BtnHoverHilight"}, {"BtnFaceClr"},        {"BtnFrameClr"},
    {"BtnNormTopPct"},   {"BtnNormMidPct"},   {"BtnNormBtmPct"},     {"BtnNormMiddle"},
    {"BtnNormTopClr"},   {"BtnNormMidClr"},   {"BtnNormBtmClr"},     {"BtnDownTopPct"},
    {"BtnDownMidPct"},   {"BtnDownBtmPct"},   {"BtnDownMiddle"},     {"BtnDownTopClr"},
    {"BtnDownMidClr"},   {"BtnDownBtmClr"},   {"CtlFrameClr"},       {"CbxMarkClr"},
    {"RbtMarkClr"},      {"FrameTextClr"},    {"TipTimerCycles", 40}};

const Look* LookNamed(std::string_view name) {
  for (const Look& look : kLooks)
    if (EqualIgnoringCase(look.name, name)) return &look;
  return nullptr;
}

// Returns true for settings that write files, open a folder for images, evaluate expressions, or
// can hide the window from its user.
bool DoesMore(std::string_view name) {
  constexpr std::string_view kNames[] = {"LOGFILE", "RESOURCELIB", "TRACEWDWTOLOGFILE",
                                         "DEBUGWINDOW", kShownAs};
  return std::ranges::any_of(kNames,
                             [&](std::string_view one) { return EqualIgnoringCase(name, one); });
}

std::string Noted(std::string_view name, std::string_view value) {
  return MapBytes(name, kUpperCase).append("=").append(value);
}

}  // namespace

NamedSettings::NamedSettings(Interpreter& in, Terminal& terminal, Debugger& debugger, LogFile& log)
    : in_(in), terminal_(terminal), debugger_(debugger), log_(log) {}

// If the icon can't be loaded, nothing changes. "*" is the program's icon, an empty name the
// default one.
void NamedSettings::SetIcon(std::string_view name, bool ofAll) {
  if (name == "*") name = icon_ == kUsualIcon ? std::string_view() : icon_;
  Picture icon;
  const bool isThere = name.empty() || !CatchError(in_, [&] {
                                          icon = FindPicture(in_, name, {.isFromText = true});
                                        }).has_value();
  if (!isThere) return;
  if (ofAll) icon_ = name;
  terminal_.view().SetIcon(terminal_.screen(), icon, ofAll);
}

bool NamedSettings::IsLook(std::string_view name) {
  constexpr std::string_view kOthers[] = {"ICON", "WDWICON", "CASCADETEXTFONT"};
  const auto isName = [name](std::string_view one) { return EqualIgnoringCase(one, name); };
  return FontOf(name) || LookNamed(name) || std::ranges::any_of(kOthers, isName);
}

void NamedSettings::Made(std::string_view name, std::string_view value) {
  if (DoesMore(name)) made_.insert(Noted(name, value));
}

bool NamedSettings::HasMade(std::string_view name, std::string_view value) const {
  return made_.contains(Noted(name, value));
}

void NamedSettings::Set(std::string_view name, std::string_view value) {
  if (DoesMore(name) && !HasMade(name, value)) return;
  if (const FontUse* use = FontOf(name)) {
    if (ParseFontText(value)) terminal_.view().SetFont(terminal_.screen(), *use, value);
  } else if (EqualIgnoringCase(name, "ICON") || EqualIgnoringCase(name, "WDWICON")) {
    SetIcon(value, EqualIgnoringCase(name, "ICON"));
  } else if (EqualIgnoringCase(name, "RESOURCELIB")) {
    UsePictureFolder(in_, value);
  } else if (EqualIgnoringCase(name, "CASCADETEXTFONT")) {
    terminal_.screen().window().passesFontOn = !value.starts_with('0');
  } else if (EqualIgnoringCase(name, "LOGFILE")) {
    log_ = LogFile(std::string(value));
  } else if (EqualIgnoringCase(name, "TRACEWDWTOLOGFILE")) {
    debugger_.copiesToLog = ToInt(value) != 0;
    debugger_.ApplyTrace();
  } else if (EqualIgnoringCase(name, "DEBUGWINDOW")) {
    debugger_.TakeWords(value);
  } else if (const Look* look = LookNamed(name)) {
    const auto colour = terminal_.screen().palette.Parse(value);
    looks_[std::string(look->name)] =
        look->IsColour() ? ColourText(colour) : std::to_string(ToInt(value));
  }
}

std::optional<std::string> NamedSettings::Read(std::string_view name) const {
  ClientLink* const client = ClientOf(in_);
  if (client && IsLook(name)) return AskAbout(*client, 0, 'n', name);
  const Screen& screen = terminal_.screen();
  for (std::string_view word : {"COLOUR", "COLOR"}) {
    if (!BeginsIgnoringCase(name, word) || name.size() == word.size()) continue;
    return screen.palette.Setting(ToInt(name.substr(word.size())));
  }
  if (const FontUse* use = FontOf(name)) return terminal_.view().FontOf(terminal_.screen(), *use);
  if (EqualIgnoringCase(name, "ICON")) return icon_;
  if (EqualIgnoringCase(name, "WDWICON")) return "";
  if (EqualIgnoringCase(name, "RESOURCELIB")) return PictureFolder(in_);
  if (EqualIgnoringCase(name, "CASCADETEXTFONT")) return screen.window().passesFontOn ? "1" : "0";
  if (EqualIgnoringCase(name, "TRACEWDWTOLOGFILE")) return debugger_.copiesToLog ? "1" : "0";
  if (EqualIgnoringCase(name, "*WatchList")) return debugger_.watches.List();
  if (EqualIgnoringCase(name, "*BreakList")) return debugger_.breakpoints.List();
  if (const Look* look = LookNamed(name)) {
    const auto set = looks_.find(look->name);
    if (set != looks_.end()) return set->second;
    return look->IsColour() ? ColourText(kBlack) : std::to_string(look->usual);
  }
  return std::nullopt;
}

}  // namespace vlt
