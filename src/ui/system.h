// The interface to a window system. The interpreter depends on this interface only, not on its implementation
// in ui/qt.
//
// Lengths are in points (pixels at scale 1), strings are Windows-1252. Everything runs on one thread.
// Callbacks of the window system only record events. The interpreter takes them when no function of the
// window system is on the stack. Changes by the program cause no events. Nothing here throws.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "drawing/canvas.h"
#include "platform/wait.h"

namespace vlt::ui {

using Id = int32_t;  // identifies a view, menu or dialog; 0: none; ids are never reused

enum Modifier { kShift = 1, kControl = 2, kAlt = 4 };

// Keys without a character. Other keys have the code of their character, as a capital letter.
enum Key {
  kKeyBackspace = 0x100,
  kKeyTab,
  kKeyEnter,
  kKeyEscape,
  kKeyInsert,
  kKeyDelete,
  kKeyHome,
  kKeyEnd,
  kKeyPageUp,
  kKeyPageDown,
  kKeyLeft,
  kKeyRight,
  kKeyUp,
  kKeyDown,
  kKeyBreak,
  kKeyMenu,
  kKeyF1 = 0x140,  // up to F24
};

enum MouseButton { kLeftButton = 1, kRightButton = 2, kMiddleButton = 4 };

struct Event {  // an action of the user or the desktop
  enum Kind {
    kKey,    // code, modifiers
    kText,   // typed text, also by an input method, or pasted
    kPress,  // code: the button; twice: second press of a double click
    kRelease,
    kMove,
    kWheel,        // code: steps up, negative: down
    kWheelAcross,  // code: steps to the right, negative: left
    kFocus,        // source has the focus now, other had it before
    kResized,      // x, y: the new size inside; code: a FrameState
    kShown,        // the window has appeared
    kRescaled,
    kRecoloured,   // the colours of the desktop have changed
    kCloseWished,  // the user closes a frame; source 0: the session
    kHelpWished,   // help was requested for this place of the view
    kScrolled,
    kChosen,    // source: the menu, code: the item; 0: none
    kAnswered,  // source: the dialog, code: the button; 0: closed
    // Events of the views in controls.h:
    kPressed,      // code: the mouse button, or the key
    kEdited,       // the user has changed the text
    kPicked,       // code: the row, -1: headings; x: the column
    kToggled,      // code: the row whose branch is to open or close
    kStatePicked,  // code: the row whose state was clicked
    kColumnSized,  // code: the column, x: its new width
    kArrow,        // the drop-down list of a field is to open or close
    kClosed,       // a drop-down list was closed by a click elsewhere
    kSignalled,    // a widget has sent a signal (component.h)
    kDropped,      // rows of `other` were dropped here; code: the row below the mouse, or -1
    kClickWaits,   // a click is held back (HoldKeys)
  } kind = kKey;
  Id source = 0, other = 0;
  int code = 0, modifiers = 0, x = 0, y = 0;
  bool twice = false;
  std::string text;
};

struct MenuItem {
  int code = 0;      // in kChosen; 0: a separator, or the title of a submenu
  std::string text;  // "&" precedes the access key
  std::string keys;  // keyboard shortcut, displayed at the right end
  Picture picture;
  bool enabled = true;
  bool checked = false;
  bool bold = false;
  // In the first item: the menu is a text to read. Any key closes it, and the program gets that key, unless it is Enter
  // or Escape.
  bool isNote = false;
  std::optional<Rgb> behind, margin;  // background colours of the text and of the margin left of it
  std::vector<MenuItem> items;        // submenu
};
using Menu = std::vector<MenuItem>;

enum FrameState { kNormal, kMinimised, kMaximised };

constexpr int kQuietBeforeRights = 1000;  // milliseconds

struct Question {  // a message box
  enum Icon { kNoIcon, kInformation, kWarning, kError, kQuestionMark } icon = kNoIcon;
  std::string title, text;
  std::vector<std::string> buttons;  // the first button answers 1
  int preferred = 1;                 // the button for Enter
  int atEscape = 0;                  // the answer for Escape, or when the window is closed
  bool onTop = false;                // above all other windows
  bool beeps = false;                // the caller plays the sound of the icon first
  // The answer grants permissions, so keys that were typed for something else must not give it. The dialog
  // ignores the keyboard until no key was pressed for a second. On a text terminal, letters don't answer it
  // afterwards either.
  bool givesRights = false;
};

struct FileQuestion {  // the answer contains file names, one per line
  // The numbers are sent to other machines.
  enum Kind { kOpen = 1, kOpenSeveral, kSave, kFolder } kind = kOpen;
  std::string title;
  std::string folder, name;           // initial values
  std::vector<std::string> filters;   // for example "Texts (*.txt *.csv)"
  std::string extension;              // added to the name of a file to save if it has none
  bool mayBeNew = false;              // the file to open needn't exist
  bool asksBeforeOverwriting = true;  // implemented by the caller
  bool givesRights = false;           // see Question
};

struct FontQuestion {  // the answer is a fixed-pitch font, as "face,height"
  Font font;           // initial value
};

struct PrinterQuestion {  // the answer contains the printer's settings
  std::string title;
  std::vector<std::string> printers;
  std::string settings;  // initial values, such as PRINTER=Office;COPIES=2
};

using AnyQuestion = std::variant<Question, FileQuestion, FontQuestion, PrinterQuestion>;

struct FrameLook {
  std::string title;
  Picture icon;
  Box place;  // on the screen; negative x or y: the desktop chooses the place
  bool resizable = true, minimisable = true, maximisable = true;
  bool titled = true, closable = true, dialog = false, onTop = false;
  bool takesFocus = true;      // when it appears
  bool hasMenuButton = false;  // at the end of its menu bar; works like the menu key
  bool hasHelpButton = false;  // if the desktop offers one: see AwaitHelp
  bool hasIcon = true;
};

// Values other than kKeep change the view.
struct ViewState {
  enum Change : int8_t { kKeep = -1, kOff = 0, kOn = 1 };
  Change shown = kKeep, enabled = kKeep, onTop = kKeep, focused = kKeep;
  Change minimised = kKeep, maximised = kKeep;
};

class View {  // destroying it removes it from the display, at any time
 public:
  virtual ~View() = default;
  virtual Id id() const = 0;
  virtual void Place(Box place) = 0;
  virtual void Change(const ViewState& state) = 0;
  virtual Picture Capture() = 0;
};

enum class Pointer {
  kArrow,
  kText,
  kHand,
  kForbidden,
  kWait,
  kCross,
  kSizeAcross,
  kSizeDown,
  kSizeFalling,  // from the upper left to the lower right
  kSizeRising,
  kSizeAll,
  kUp,
  kHelp,
  kBusy,
  kHappy,
  kSad,
  kNone,
};

// Parts that a pane draws in the desktop's style. The caller draws the texts.
enum class Part { kHeading, kCheckBox, kButton, kDropButton };
enum PartState {
  kPartOn = 1,
  kPartPressed = 2,
  kPartDisabled = 4,
  kPartSortedUp = 8,  // a heading whose column is sorted in ascending order
  kPartSortedDown = 16,
};

// While a mouse button is held outside the pane, the last move event is repeated.
class Pane : public View {  // for terminal windows, bars and charts
 public:
  virtual Canvas& canvas() = 0;  // keeps its contents: there are no paint requests
  // Moves the pixels of `part` by that many points. The caller then draws the uncovered area.
  virtual void Scroll(Box part, int across, int down) = 0;
  virtual void SetCaret(Box place) = 0;  // blinking text cursor; an empty box: none
  virtual void SetPointer(Pointer pointer) = 0;
  virtual void Draw(Part part, Box place, int state = 0) = 0;  // state: PartState flags
  virtual void SetShadow(bool on) = 0;                         // a soft shadow around the pane
};

// A scroll area: displays part of its contents, with scroll bars if they are larger.
class Port : public View {  // reports clicks next to its contents
 public:
  virtual void SetExtent(Size inside) = 0;
  virtual void KeepInView(Box place) = 0;  // scrolls no further than necessary
};

class Frame : public View {  // a top-level window
 public:
  virtual void SetTitle(std::string_view title, const Picture& icon) = 0;
  virtual void SetMenuBar(const Menu& menu) = 0;
  virtual void OpenMenuBar() = 0;  // for use with the keyboard
  virtual Size size() const = 0;   // inside, below the menu bar
  // The place as the user has left it. For a minimised or maximised frame: its normal place.
  virtual Box place() const = 0;
  virtual FrameState state() const = 0;
  // Waits until the frame has appeared on the screen. Only the first call takes a moment.
  virtual void AwaitPlace() const {}
  // Returns the screen coordinates of the area inside, below title and menu bar.
  virtual Point corner() const { return {place().x, place().y}; }
};

struct Desktop {
  double scale = 1;
  std::vector<Box> screens;
  Font fixedFont, menuFont;
  Rgb face, faceText, field, fieldText, selection, selectionText, border;
  Rgb idleSelection, idleSelectionText;  // selection without keyboard focus
  int doubleClickTime = 400;             // in milliseconds
  int wheelRows = 3;                     // scrolled by one step of the wheel
  int scrollBar = 16;                    // width
  bool isDark = false;
};

class ControlMaker;  // controls.h

class System {  // created once per process, by libvltui; tests use a fake
 public:
  virtual ~System() = default;

  // Prevents the window system from starting a message bus if the desktop has none, which takes longer than the rest
  // of the start-up. Requires: no other thread reads the environment, which this function changes for a moment.
  virtual void StartNoBus() {}

  // Sleeps until a descriptor is ready, an event was recorded or the time is over. A negative time means no
  // timeout. Windows keep working in the meantime, and no program code runs.
  virtual void Sleep(std::span<Watched> descriptors, int milliseconds) = 0;
  virtual bool NextEvent(Event& next) = 0;  // in chronological order
  // While on, the window system holds keys and clicks back. Afterwards they go to the view that has the focus
  // by then.
  virtual void HoldKeys(bool on) = 0;
  virtual void ForgetKeys() = 0;  // discards held input
  // Returns true for input that must not be held back, such as a click that stops the program. The event is
  // kKey or kPress, as the view in that frame would record it. Source 0 is the button of the window's own
  // menu. `isFirst`: no other input was held before.
  std::function<bool(const Event& event, Id frame, bool isFirst)> passes;
  virtual void Play(const Event& event) = 0;  // simulates the user's action

  virtual std::unique_ptr<Frame> NewFrame(const FrameLook& look, Frame* owner) = 0;
  virtual std::unique_ptr<Pane> NewPane(View& inside, Box place) = 0;
  virtual std::unique_ptr<Port> NewPort(View& inside, Box place) = 0;
  virtual std::unique_ptr<ControlMaker> NewMaker(View& inside) = 0;
  virtual Id Open(const Menu& menu, View& inside, Point at) = 0;  // the answer is kChosen
  virtual Id Ask(const AnyQuestion& question, Id owner) = 0;      // the answer is kAnswered
  virtual void Close(Id menuOrDialog) = 0;

  virtual const Desktop& desktop() const = 0;
  // Sets the fonts for captions and menu bars, and for tooltips. Without a height, the desktop's font is
  // used.
  virtual void ChooseFonts(const Font& captions, const Font& tips) = 0;
  virtual std::string Clipboard() = 0;
  virtual void SetClipboard(std::string_view text) = 0;
  // For screenshots that leave the display: while on, everything has the colours of a light desktop.
  virtual void ShowLight(bool /*on*/) {}
  // Asks the desktop to confirm a logout; empty: no longer.
  virtual void HoldSession(std::string_view reason) = 0;
  virtual void AwaitHelp() = 0;  // the next click only chooses the place for kHelpWished
  virtual void Beep() = 0;
  virtual Picture CaptureScreen() = 0;  // with all windows, for the screenshots of tests
};

// Entry point of libvltui. Returns null and sets the reason if there is no display.
using OpenSystem = System* (*)(std::string* reason);
inline constexpr const char* kOpenSystemName = "VltOpenSystem";

}  // namespace vlt::ui
