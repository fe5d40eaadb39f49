// What the interpreter needs of a window system, without a word of the one that does it.
//
// Lengths are points (pixels at scale 1), texts are bytes of Windows-1252. Everything runs on one
// thread. What people and the desktop do is only noted, and taken as events when nothing of the
// window system is on the stack. What a program changes causes no event. Nothing here throws.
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

using Id = int32_t;  // of a view, menu or dialog: 0 none, never given twice

enum Modifier { kShift = 1, kControl = 2, kAlt = 4 };

// Keys without a character. All others come as their letter, in capitals.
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
  kKeyF1 = 0x140,  // and on, to F24
};

enum MouseButton { kLeftButton = 1, kRightButton = 2, kMiddleButton = 4 };

struct Event {  // what a person or the desktop did
  enum Kind {
    kKey,    // code and modifiers
    kText,   // typed, by an input method too, or pasted
    kPress,  // code: the button; twice: the second press of a double click
    kRelease,
    kMove,
    kWheel,        // code: steps up, or down when negative
    kWheelAcross,  // code: steps to the right, or left when negative
    kFocus,        // source has it now, other had it before
    kResized,      // x and y: the new size inside; code: a FrameState
    kShown,        // the first picture is on the display
    kRescaled,
    kRecoloured,   // the desktop has other colours
    kCloseWished,  // of a frame; source 0: of the session
    kHelpWished,   // on what stands at this place of the view
    kScrolled,
    kChosen,    // source: the menu, code: the item; 0: none
    kAnswered,  // source: the dialog, code: the button; 0: it was closed
    // Of the views in controls.h
    kPressed,      // code: the mouse button, or the key
    kEdited,       // a person has changed the text
    kPicked,       // code: the row, -1 the headings; x: the column
    kToggled,      // code: the row whose branch is to open or close
    kStatePicked,  // code: the row whose state was clicked
    kColumnSized,  // code: the column, x: its new width
    kArrow,        // the list of a field is to drop, or to close
    kClosed,       // a list that dropped: somebody clicked elsewhere
    kSignalled,    // a widget has something to tell (component.h)
    kDropped,      // rows of other were dragged here; code: the row below the mouse, or -1
    kClickWaits,   // a click is held
  } kind = kKey;
  Id source = 0, other = 0;
  int code = 0, modifiers = 0, x = 0, y = 0;
  bool twice = false;
  std::string text;
};

struct MenuItem {
  int code = 0;      // in kChosen; 0: a line between items, or the head of a menu
  std::string text;  // "&" stands before the letter that chooses it
  std::string keys;  // shown at the right end
  Picture picture;
  bool enabled = true;
  bool checked = false;
  bool bold = false;
  std::optional<Rgb> behind, margin;  // the ground of the text, and that left of it
  std::vector<MenuItem> items;        // of a menu inside the menu
};
using Menu = std::vector<MenuItem>;

enum FrameState { kNormal, kMinimised, kMaximised };

constexpr int kQuietBeforeRights = 1000;  // milliseconds

struct Question {  // a message with buttons
  enum Icon { kNoIcon, kInformation, kWarning, kError, kQuestionMark } icon = kNoIcon;
  std::string title, text;
  std::vector<std::string> buttons;  // the first one answers 1
  int preferred = 1;                 // what Enter chooses
  int atEscape = 0;                  // what Escape and the window's closing answer
  bool onTop = false;                // of everything on the display
  bool beeps = false;                // whoever asks sounds its icon first
  // Keys that were meant for something else must not answer it: it takes none until nobody has pressed one for a
  // second, and then no letters.
  bool givesRights = false;
};

struct FileQuestion {  // answered by names, one in each line
  enum Kind { kOpen = 1, kOpenSeveral, kSave, kFolder } kind = kOpen;  // as other machines are told
  std::string title;
  std::string folder, name;           // to begin with
  std::vector<std::string> filters;   // "Texts (*.txt *.csv)" for each choice of names
  std::string extension;              // of a file to save that was named without one
  bool mayBeNew = false;              // a file to open need not be there yet
  bool asksBeforeOverwriting = true;  // which is up to whoever asks
  bool givesRights = false;           // as above
};

struct FontQuestion {  // answered by one of fixed pitch, as "face,height"
  Font font;  // to begin with
};

struct PrinterQuestion {  // answered by its settings
  std::string title;
  std::vector<std::string> printers;
  std::string settings;  // to begin with, such as PRINTER=Office;COPIES=2
};

using AnyQuestion = std::variant<Question, FileQuestion, FontQuestion, PrinterQuestion>;

struct FrameLook {
  std::string title;
  Picture icon;
  Box place;  // on the display; negative x or y: wherever the desktop puts it
  bool resizable = true, minimisable = true, maximisable = true;
  bool titled = true, closable = true, dialog = false, onTop = false;
  bool takesFocus = true;      // when it appears
  bool hasMenuButton = false;  // at the end of its menu bar; it counts as the key for menus
  bool hasHelpButton = false;  // where the desktop has one: AwaitHelp
  bool hasIcon = true;
};

// Only what is set changes.
struct ViewState {
  enum Change : int8_t { kKeep = -1, kOff = 0, kOn = 1 };
  Change shown = kKeep, enabled = kKeep, onTop = kKeep, focused = kKeep;
  Change minimised = kKeep, maximised = kKeep;
};

class View {  // destroying it takes it off the display, at any moment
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

// What a pane can have drawn as the desktop draws it. Texts are the business of whoever asks.
enum class Part { kHeading, kCheckBox, kButton, kDropButton };
enum PartState {
  kPartOn = 1,
  kPartPressed = 2,
  kPartDisabled = 4,
  kPartSortedUp = 8,  // a heading: its column has the smallest first
  kPartSortedDown = 16,
};

// While a button is held beyond its edge, it notes the last move again and again.
class Pane : public View {  // terminal windows, bars, buttons, charts
 public:
  virtual Canvas& canvas() = 0;  // keeps its picture: nobody is asked to paint
  // The cells have moved by that many points; what comes in is drawn next.
  virtual void Scroll(Box part, int across, int down) = 0;
  virtual void SetCaret(Box place) = 0;  // blinks; an empty box: none
  virtual void SetPointer(Pointer pointer) = 0;
  virtual void Draw(Part part, Box place, int state = 0) = 0;  // PartState
  virtual void SetShadow(bool on) = 0;                         // a soft one, on what lies below
};

// Shows a part of what stands inside it, with scroll bars where that is larger.
class Port : public View {  // notes clicks beside what stands inside
 public:
  virtual void SetExtent(Size inside) = 0;
  virtual void KeepInView(Box place) = 0;  // moves no further than it must
};

class Frame : public View {  // a window of the desktop
 public:
  virtual void SetTitle(std::string_view title, const Picture& icon) = 0;
  virtual void SetMenuBar(const Menu& menu) = 0;
  virtual void OpenMenuBar() = 0;  // for the keyboard
  virtual Size size() const = 0;   // inside, below the menu bar
  // As people have left it: what it has when it is neither minimised nor maximised.
  virtual Box place() const = 0;
  virtual FrameState state() const = 0;
  // Until it has appeared on the display, with its picture. Only the first time takes a moment.
  virtual void AwaitPlace() const {}
  // On the display: the corner of the room inside, below title and menu bar.
  virtual Point corner() const { return {place().x, place().y}; }
};

struct Desktop {
  double scale = 1;
  std::vector<Box> screens;
  Font fixedFont, menuFont;
  Rgb face, faceText, field, fieldText, selection, selectionText, border;
  Rgb idleSelection, idleSelectionText;  // where the keyboard is elsewhere
  int doubleClickTime = 400;             // milliseconds
  int wheelRows = 3;                     // that one step of the wheel scrolls
  int scrollBar = 16;                    // how wide one is
  bool isDark = false;
};

class ControlMaker;  // controls.h

class System {  // one for the process, made by libvltui; the tests have a fake one
 public:
  virtual ~System() = default;

  // Sleeps until a descriptor is ready, something was noted, Wake was called or the time is over.
  // Negative: no end. Windows live on meanwhile, and no program code runs.
  virtual void Sleep(std::span<Watched> descriptors, int milliseconds) = 0;
  virtual bool Take(Event& next) = 0;  // in the order in which they happened
  // Keys and clicks stay with the window system until it is over. They then belong to whatever has the keyboard
  // by that time.
  virtual void HoldKeys(bool on) = 0;
  virtual void ForgetKeys() = 0;  // that are held
  // Whether one of them does not wait, such as a click that stops the program: kKey or kPress, as the view in that
  // frame would note it; source 0 is the button of the window's own menu. `isFirst`: none was held before.
  std::function<bool(const Event& event, Id frame, bool isFirst)> passes;
  virtual void Play(const Event& event) = 0;  // as if a person had done it

  virtual std::unique_ptr<Frame> NewFrame(const FrameLook& look, Frame* owner) = 0;
  virtual std::unique_ptr<Pane> NewPane(View& inside, Box place) = 0;
  virtual std::unique_ptr<Port> NewPort(View& inside, Box place) = 0;
  virtual std::unique_ptr<ControlMaker> NewMaker(View& inside) = 0;
  virtual Id Open(const Menu& menu, View& inside, Point at) = 0;  // kChosen
  virtual Id Ask(const AnyQuestion& question, Id owner) = 0;      // kAnswered
  virtual void Close(Id menuOrDialog) = 0;

  virtual const Desktop& desktop() const = 0;
  // What a site has chosen for captions and bars, and for tips under the mouse. Without a height: the desktop's.
  virtual void ChooseFonts(const Font& captions, const Font& tips) = 0;
  virtual std::string Clipboard() = 0;
  virtual void SetClipboard(std::string_view text) = 0;
  // For pictures that leave the display: all is as on a light desktop until it is over.
  virtual void ShowLight(bool /*on*/) {}
  virtual void HoldSession(std::string_view reason) = 0;  // nobody logs out unasked; empty: over
  virtual void AwaitHelp() = 0;  // the next click only says where it is wished
  virtual void Beep() = 0;
  virtual Picture CaptureScreen() = 0;  // with all windows, for pictures of tests
};

// What libvltui offers. Null, with the reason, where there is no display.
using OpenSystem = System* (*)(std::string* reason);
inline constexpr const char* kOpenSystemName = "VltOpenSystem";

}  // namespace vlt::ui
