/*
 * Turns the settings file into the main window's initial state, fonts, pointers and menu items,
 * and writes the user's choices back. The constructor reads what the program asks for directly,
 * while Start and ChooseFonts read the rest when they are called. KeepPlace stores position and
 * size under the same two keys that Start reads, so the order of the numbers must stay the same on
 * both sides. Stored values aren't relied on: lengths are checked, font heights are limited and
 * places are moved onto a screen before use.
 */
#include "window/window_settings.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>

#include "base/text.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/service_manager.h"
#include "window/pointers.h"

namespace vlt {
namespace {

constexpr const char *kFrame = "WindowFrame", *kPlace = "TypeSizeLoc", *kCell = "CellSize";
// Window states in TypeSizeLoc.
constexpr int kShownNormal = 1, kShownMinimised = 2, kShownMaximised = 3;

// Returns true for names that mean the desktop's default font.
bool IsDesktops(std::string_view face) {
  // The test for an empty name comes first because face[0] may not be read from an empty
  // string_view.
  return face.empty() || face[0] == '*' || EqualIgnoringCase(face, "Fixedsys") ||
         EqualIgnoringCase(face, "Terminal");
}

// Returns the font for captions or tooltips. Its height is 0 if the desktop's font is to be used.
Font CaptionFont(const IniFile& file, const std::string& use, int usualHeight,
                 const Font& desktops) {
  // Starts from the desktop's font, so that a setting without a usable name still changes the
  // height alone.
  Font font = desktops;
  const std::string face = file.Text("Font", use + "Name");
  const bool isNamed = !face.empty() && face[0] != '*' &&
                       !EqualIgnoringCase(face, "MS Sans Serif") &&
                       !EqualIgnoringCase(face, "System");
  if (isNamed) font.face = face;
  // The usual height only applies to a named face. With neither a name nor points the result is 0,
  // which leaves the height to the desktop. Points without a name still count, and 200 points
  // become 80.
  const int height = file.Number("Font", use + "Points", isNamed ? usualHeight : 0);
  font.height = std::clamp(height, 0, kLargestLetters);
  font.ofLetters = true;
  return font;
}

// Returns state, width, height, left, top.
std::optional<std::array<int, 5>> ReadPlace(const IniFile& file) {
  std::array<int, 5> n{};
  const std::string text = file.Text(kFrame, kPlace);
  // All five numbers must be there, or the entry counts as missing. "3,800,600,10,20" is a
  // maximised window of 800 x 600 at 10,20.
  if (std::sscanf(text.c_str(), "%d,%d,%d,%d,%d", &n[0], &n[1], &n[2], &n[3], &n[4]) != 5)
    return std::nullopt;
  return n;
}

}  // namespace

Box ScreenOf(const Box& window, const ui::Desktop& desktop) {
  const auto shown = [&](const Box& screen) {
    const Box part = screen.Common(window);
    // Widened before multiplying, so that the area can't overflow an int.
    return int64_t{part.width} * part.height;
  };
  const auto distance = [&](const Box& screen) {
    // Positive only if the window lies wholly to one side. A window that starts at 2000 is 80 away
    // from a screen that ends at 1920; if the ranges overlap, the 0 wins.
    const int across = std::max({screen.x - window.right(), window.x - screen.right(), 0});
    const int down = std::max({screen.y - window.bottom(), window.y - screen.bottom(), 0});
    return int64_t{across} * across + int64_t{down} * down;
  };
  // Pairs compare their first part first: the negated area makes the largest visible part the
  // minimum. The distance decides between equal areas, mainly when no screen shows the window and
  // all areas are 0.
  const auto best = std::ranges::min_element(desktop.screens, {}, [&](const Box& screen) {
    return std::pair(-shown(screen), distance(screen));
  });
  return best == desktop.screens.end() ? Box() : *best;
}

// If the screen is too small, the window is aligned with its upper left corner.
Box MovedInside(Box place, const Box& screen) {
  if (screen.IsEmpty() || place.x < 0 || place.y < 0) return place;
  // The lower limit is applied last, so it wins if the window is too large. On a screen from 0 to
  // 1000, a window at 900 with a width of 300 moves to 700; with a width of 1200, the inner step
  // gives -200 and the outer one 0.
  place.x = std::max(std::min(place.x, screen.right() - place.width), screen.x);
  place.y = std::max(std::min(place.y, screen.bottom() - place.height), screen.y);
  return place;
}

WindowSettings::WindowSettings(const std::string& settingsFile, WindowState wished)
    : file_(settingsFile), wished_(wished) {
  constexpr int kMostItems = 10;
  constexpr int kOverEnabled = 5, kOverDisabled = 6;
  for (const bool isLink : {false, true}) {
    // Links always get the usual pointers; the file is only asked for those of buttons.
    const auto number = [&](const char* key, int usual) {
      return PointerNumber(file_, isLink ? usual : file_.Number("Config", key, usual));
    };
    buttonPointers_[isLink][false] = number("ButtonDisableCursor", kOverDisabled);
    buttonPointers_[isLink][true] = number("ButtonCursor", kOverEnabled);
  }
  // Tells only that five numbers can be read. Start also checks the size before it uses the place.
  hasPlace = ReadPlace(file_).has_value();
  boxesOnTop = file_.Number("Config", "ForceMessageBoxOnTop");
  locksFont = file_.Number("Font", "LockFont") != 0;
  hasBold = !file_.Text("Font", "Name").starts_with('*');
  // The first entry without a number other than 0 ends the list, so a gap hides the items after
  // it. "Copy=5" gives the item "Copy" with the value 5.
  for (int i = 1; i <= kMostItems; ++i) {
    const std::string item = file_.Text("Config", "SysMenu" + std::to_string(i));
    const size_t equal = item.find('=');
    const int value = equal == item.npos ? 0 : std::atoi(item.c_str() + equal + 1);
    if (value == 0) break;
    userItems.emplace_back(item.substr(0, equal), value);
  }
}

WindowStart WindowSettings::Start(const ui::Desktop& desktop) const {
  WindowStart start;
  start.title = file_.Text(kFrame, "Caption", start.title);
  start.barHeight = file_.Number(kFrame, "MessageBar", -1);
  start.toolBarHeight = file_.Number(kFrame, "ToolBar", -1);
  start.font = desktop.fixedFont;
  if (const std::string face = file_.Text("Font", "Name"); !IsDesktops(face))
    start.font.face = face;
  if (const int points = file_.Number("Font", "Points"); points > 0) {
    start.font.height = std::min(points, kLargestLetters);
    start.font.ofLetters = true;
  }
  start.boldForeground = hasBold && file_.Number("Font", "Bold") != 0;

  const auto place = ReadPlace(file_);
  constexpr int kMost = 16000;  // more than any display has
  // Excludes 0 and negative lengths, because WindowView divides by the stored cell size. The upper
  // limit also keeps its products small: 16000 * 16000 still fits in an int.
  const auto isSize = [](int length) { return length > 0 && length <= kMost; };
  if (place && isSize((*place)[1]) && isSize((*place)[2])) {
    // The file has the size before the corner, a Box has it after.
    start.place = {(*place)[3], (*place)[4], (*place)[1], (*place)[2]};
    start.place = MovedInside(start.place, ScreenOf(start.place, desktop));
    // Read into a local variable first, so that a half-readable entry leaves start.cell empty.
    Size cell;
    const std::string text = file_.Text(kFrame, kCell);
    const int numbers = std::sscanf(text.c_str(), "%d,%d", &cell.width, &cell.height);
    if (numbers == 2 && isSize(cell.width) && isSize(cell.height)) start.cell = cell;
  }
  switch (wished_) {
    case WindowState::kAsLeft:
      // A window that was minimised when it was stored starts in normal size.
      if (place && (*place)[0] == kShownMaximised) start.state = ui::kMaximised;
      break;
    case WindowState::kRestored:
      break;
    case WindowState::kMinimised:
      start.state = ui::kMinimised;
      break;
    case WindowState::kMaximised:
      start.state = ui::kMaximised;
      break;
    case WindowState::kHidden:
      start.isHidden = true;
  }
  return start;
}

void WindowSettings::ChooseFonts(ui::System& system) const {
  constexpr int kUsualText = 12, kUsualTip = 10;
  const Font& desktops = system.desktop().menuFont;
  // Captions follow the points of the text font unless they have points of their own. This height
  // only matters if a caption face is named.
  const int ofText = file_.Number("Font", "Points", kUsualText);
  system.ChooseFonts(CaptionFont(file_, "SystemFont", ofText, desktops),
                     CaptionFont(file_, "TipFont", kUsualTip, desktops));
}

// Ignores errors: users without write permission continue without stored settings.
void WindowSettings::Keep(std::string_view section, std::string_view key, std::string_view value) {
  try {
    MakeFolders(FolderPart(file_.Name()));
    file_.Set(section, key, value);
  } catch (const OsError&) {
  }
}

void WindowSettings::KeepFont(const Font& font, const ui::Desktop& desktop) {
  // A chosen font replaces a name with '*', which had ruled out bold text.
  hasBold = true;
  const bool isDesktops = font.face == desktop.fixedFont.face;
  // IsDesktops recognises this name at the next start, so the face then follows the desktop's
  // fixed font.
  Keep("Font", "Name", isDesktops ? "Fixedsys" : font.face);
  Keep("Font", "Points", std::to_string(static_cast<int>(font.height)));
}

void WindowSettings::KeepPlace(const ui::Frame& frame, Size room, Size cell) {
  // A run that began minimised or hidden leaves the place of earlier runs untouched.
  if (IsUnseen(wished_)) return;
  const auto before = ReadPlace(file_);
  Box place = frame.place();
  // WindowView passes the stored size to SetRoom, so it must be the room inside the frame, not the
  // size of the frame itself.
  if (frame.state() == ui::kNormal) place.width = room.width, place.height = room.height;
  // Some desktops don't report the place of a window.
  if (place.x < 0 && place.y < 0 && before) place.x = (*before)[3], place.y = (*before)[4];
  const int state = frame.state() == ui::kMaximised   ? kShownMaximised
                    : frame.state() == ui::kMinimised ? kShownMinimised
                                                      : kShownNormal;
  // Enough for five ints: at most 11 characters each, four commas and the final zero make 60.
  char text[80];
  std::snprintf(text, sizeof text, "%d,%d,%d,%d,%d", state, place.width, place.height, place.x,
                place.y);
  Keep(kFrame, kPlace, text);
  Keep(kFrame, kCell, std::to_string(cell.width) + "," + std::to_string(cell.height));
}

}  // namespace vlt
