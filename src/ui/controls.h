// The views that forms consist of: buttons, fields, rows and scroll bars. They display what they are told and
// record what the user does. Their owner decides which item is selected, what a click means and what a text
// may contain. The same views exist on a text terminal.
//
// A view may call its owner for two things while it works: for the contents of a row, and to apply typed
// text. These callbacks answer from memory: they run no program code, use no view and throw nothing.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/typed_text.h"
#include "ui/system.h"

namespace vlt {
class Component;
}

namespace vlt::ui {

struct Colours {  // an unset colour is the desktop's
  std::optional<Rgb> text, behind;
  std::optional<Rgb> hover = std::nullopt;  // text colour while the mouse is over it
  friend bool operator==(const Colours&, const Colours&) = default;
};

struct ColouredPart {
  int from = 0;  // index of its first character; it ends where the next part begins
  Colours colours;
};

class ControlView : public View {
 public:
  virtual void SetFont(const Font& font) = 0;
  virtual void SetColours(const Colours& colours) = 0;
  virtual void SetTip(std::string_view tip) = 0;  // tooltip
  // For screen readers.
  virtual void SetSpoken(std::string_view name, std::string_view description) = 0;
};

// --- Buttons ---

struct ButtonFace {
  enum Kind { kPush, kCheck, kRadio } kind = kPush;
  enum Mark { kOff, kOn, kHalf } mark = kOff;
  enum PicturePlace { kLeft, kRight, kAbove, kBelow, kBehindText } place = kLeft;
  std::string caption;  // "&" precedes the underlined letter
  std::string name;     // displayed where pictures aren't available
  Picture picture, pressedPicture;
  // The picture contains four frames side by side: disabled, normal, hovered, pressed.
  bool isStrip = false;
  bool isDown = false;                    // stays pressed until its state changes
  bool isCrossed = false;                 // there is no picture for its state
  bool flat = false;                      // has a border only while the mouse is over it
  bool isClear = false;                   // transparent: the background shows through
  bool underlined = false;                // the caption
  bool preferred = false;                 // highlighted as the default button
  bool textLeft = false;                  // the caption is left of the mark
  bool dropPart = false;                  // a drop-down part at the right end, for a menu: kArrow
  bool takesKeys = true;                  // a click moves the keyboard focus to it
  bool isCheck = false, isRadio = false;  // role for screen readers, however the button looks
  Pointer pointer = Pointer::kArrow, disabledPointer = Pointer::kArrow;
};

class ButtonView : public ControlView {  // kPressed, code: the mouse button, the key, or 0; kArrow
 public:
  virtual void SetFace(const ButtonFace& face) = 0;
};

// --- Fields ---

using FieldText = EditedText;

class TypingRule {
 public:
  virtual ~TypingRule() = default;
  // Inserts typed or pasted text into the field. Returns false if it doesn't fit: the bell then rings.
  virtual bool Type(FieldText& field, std::string_view typed) const = 0;
  // Called for Backspace. Returns true if it only cancels a key that didn't fit, so that the text stays as it
  // is.
  virtual bool TakeBack(const FieldText& /*field*/) const { return false; }
  // Called for Backspace or Delete. kAsUsual: the field erases by itself. kRefused: the bell rings.
  enum Erasing { kAsUsual, kErased, kRefused };
  virtual Erasing Erase(FieldText& /*field*/, bool /*back*/) const { return kAsUsual; }
  // Undoes one step, or redoes it (`again`). Returns false if the field's own undo history is to be used.
  virtual bool Undo(FieldText& /*field*/, bool /*again*/) const { return false; }
  // Returns the end of the text that the user has typed. The rest, a suggestion, is displayed pale like a
  // hint.
  virtual int TypedEnd(const FieldText& field) const { return static_cast<int>(field.text.size()); }
};

struct FieldLook {
  bool severalLines = false, wraps = false, hasBar = true;
  bool readOnly = false, secret = false, framed = true;
  bool arrow = false;  // at the right end, for a drop-down list: kArrow
  // Editor in a table cell: keys that lead to other cells are recorded as events, Ctrl+Enter inserts a line
  // break.
  bool inCell = false;
  int align = -1;  // -1 left, 0 centred, 1 right
  // For several lines on the lines of a text window. 0: as high as the font.
  int lineHeight = 0;
  std::string hint;  // placeholder while the field is empty
};

class FieldView : public ControlView {  // kEdited; keys that don't edit are recorded as kKey
 public:
  virtual void SetLook(const FieldLook& look) = 0;
  virtual void SetRule(const TypingRule* rule) = 0;
  virtual FieldText Text() const = 0;
  virtual void SetText(const FieldText& text) = 0;
  // Like SetText, as a step that the user can undo.
  virtual void ChangeText(const FieldText& text) { SetText(text); }
  // Displayed instead of the text while the field has no keyboard focus, if it fits. A click between two of
  // its characters sets the cursor to the position in the text that `places` has for that index.
  virtual void SetIdleText(std::string_view /*text*/, const std::vector<int>& /*places*/) {}
};

// --- Rows: lists, list views and trees ---

struct Column {
  std::string heading;
  int width = 0;     // the last column is widened to the edge, unless `keepsWidth`
  int align = -1;    // -1 left, 0 centred, 1 right, 2 decimal point at the right edge
  int sorted = 0;    // 1: ascending, -1: descending
  int line = 0;      // for rows of several lines: the line that this column is on
  char point = '.';  // decimal point of its numbers
  bool keepsWidth = false;
};

class Rows {
 public:
  virtual ~Rows() = default;
  virtual int Count() const = 0;  // visible rows: without those in closed branches
  virtual std::string Text(int row, int column) const = 0;
  virtual bool IsSelected(int /*row*/) const { return false; }
  virtual Picture Icon(int /*row*/) const { return {}; }
  // Height of the highest picture; rows have room for it.
  virtual int PictureHeight() const { return 0; }
  virtual Colours ColoursOf(int /*row*/) const { return {}; }
  virtual std::vector<ColouredPart> PartsOf(int /*row*/, int /*column*/) const { return {}; }
  // Trees
  virtual bool IsTree() const { return false; }
  enum Branch { kLeaf, kClosed, kOpen };
  virtual Branch BranchOf(int /*row*/) const { return kLeaf; }
  virtual int Depth(int /*row*/) const { return 0; }
  virtual int State(int /*row*/) const { return 0; }  // displayed with StatePicture; 0: none
  virtual Picture StatePicture(int /*row*/) const { return {}; }
  // Returns true if more rows follow at this depth, so that the line of the branch continues below this row.
  virtual bool HasNextSibling(int /*row*/, int /*depth*/) const { return false; }
};

struct RowsLook {
  bool framed = true;
  // minimum height of a row, taken from the text window. 0: as high as the font
  int lineHeight = 0;
  bool onColumns = false;  // texts are aligned with the columns of the text window
  bool hasLines = false;   // lines from branches to their children
  std::optional<Rgb> lines = std::nullopt;
};

class RowsView
    : public ControlView {  // kPicked, kToggled, kStatePicked, kColumnSized; keys: kKey, kText
 public:
  virtual void SetColumns(std::vector<Column> columns, bool showsHeadings) = 0;
  virtual void SetRows(const Rows* rows) = 0;
  virtual void SetLook(const RowsLook&) {}
  virtual void Changed() = 0;  // call this after changes to the rows or the selection
  // Scrolls the row into view and draws the focus rectangle around it: keys move from this row. -1: none.
  virtual void SetCurrent(int row) = 0;
  virtual int FirstVisible() const = 0;
  virtual int VisibleCount() const = 0;
  virtual void ScrollTo(int row) = 0;
  virtual Box PlaceOf(int row) const = 0;    // place of its text, relative to the parent view
  virtual int RowAt(Point place) const = 0;  // -1: no row
  virtual int RowUnderMouse() const = 0;
  virtual void ScrollByWheel(bool /*on*/) {}
  virtual void AllowDrag() {}  // the view on which rows are dropped gets kDropped
};

// --- Scroll bars ---

// The action with which the user has scrolled.
enum ScrollStep {
  kThumbLeft,  // the thumb was released
  kThumbMoves,
  kLineBack,
  kLineOn,
  kPageBack,
  kPageOn,
  kToStart,
  kToEnd
};

struct ScrollRange {
  int low = 0, high = 0, page = 1, value = 0;
};

// kScrolled, code: the new value, x: a ScrollStep. The owner decides what the wheel does.
class ScrollBarView : public ControlView {
 public:
  virtual void SetRange(const ScrollRange& range) = 0;
};

// --- Dates ---

class CalendarView : public ControlView {};  // kPicked, code: yyyymmdd; kClosed

// --- System tray icons ---

struct Announcement {
  enum Icon { kNone, kInformation, kWarning, kError } icon = kNone;
  Picture picture;  // instead of the icon
  std::string title, text;
  int milliseconds = 10'000;
};

class TrayIcon {  // kPress, code: the mouse button; twice: a double click
 public:
  virtual ~TrayIcon() = default;
  virtual Id id() const = 0;
  virtual void Show(const Picture& picture, std::string_view tip, bool shown) = 0;
  virtual void Announce(const Announcement& announcement) = 0;
  bool hasMenu = false;  // a right click is reported at once, without waiting for a second one
};

// --- Owner-drawn controls: grids and charts ---

// Describes a table that is drawn on a pane to screen readers. Cells are {column, row} from 0. Row -1
// contains the headings.
class Cells {
 public:
  virtual ~Cells() = default;
  virtual Size Count() const = 0;
  virtual Point Current() const = 0;
  virtual std::string Name(Point cell) const = 0;
  virtual std::string Text(Point cell) const = 0;
  virtual Box PlaceOf(Point cell) const = 0;  // on the pane; empty if it isn't visible
};

class ControlMaker;

class DrawnView : public ControlView {  // produces all events of a pane
 public:
  virtual Pane& pane() = 0;
  // Places the view so that its frame lies outside these cells, as the frame of a field does. Returns the
  // area of the pane, including the frame. A neighbouring view may change that area later: kRescaled.
  virtual Box PlaceAround(Box cells) { return Place(cells), cells; }
  virtual std::unique_ptr<ControlMaker> MakerInside() = 0;  // for controls on the pane
  virtual void SetCells(const Cells* cells) = 0;
  // Call this when another cell is current, or its text has changed.
  virtual void CurrentChanged() = 0;
  virtual void TakeNoKeys() = 0;  // a click doesn't move the keyboard focus here
  // Drops what was dragged from here: the view at that place gets kDropped.
  virtual void Drop(Point /*at*/) {}
};

// --- Any other widget ---

class WidgetView : public ControlView {  // kSignalled
 public:
  // Gives access to its properties, methods and signals.
  virtual std::shared_ptr<Component> object() = 0;
};

// Creates all these views inside one view. Text terminals implement it too.
class ControlMaker {
 public:
  virtual ~ControlMaker() = default;
  virtual std::unique_ptr<ButtonView> NewButton(Box place) = 0;
  virtual std::unique_ptr<FieldView> NewField(Box place) = 0;
  virtual std::unique_ptr<RowsView> NewRows(Box place) = 0;
  // Opens above all other views until it is destroyed. `lineHeight`: the height of the line from which it
  // drops. If there is no room below, the list opens above that line.
  virtual std::unique_ptr<RowsView> NewDroppedRows(Box place, int lineHeight = 0) = 0;
  virtual std::unique_ptr<ScrollBarView> NewScrollBar(Box place, bool upright) = 0;
  // Opens below that place, or above it. Date 0: none selected yet.
  virtual std::unique_ptr<CalendarView> NewCalendar(Box /*beside*/, int /*yyyymmdd*/) {
    return nullptr;
  }
  virtual std::unique_ptr<TrayIcon> NewTrayIcon() { return nullptr; }
  virtual std::unique_ptr<DrawnView> NewDrawn(Box) { return nullptr; }  // null on a text terminal
  // Name is a class name, or "[file]" and a path. Returns null if there is no such class or readable file.
  virtual std::unique_ptr<WidgetView> NewWidget(std::string_view /*name*/, Box) { return nullptr; }
  virtual std::vector<std::string> WidgetNames() { return {}; }
};

}  // namespace vlt::ui
