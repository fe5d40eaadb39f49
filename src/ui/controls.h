// The views that forms consist of: buttons, fields, rows and scroll bars. They show what they are told
// and note what people do; which item is chosen, what a click means and what a text may hold is decided
// by whoever made them. The same views exist on a text terminal.
//
// A view may ask back for two things while it works: what stands in a row, and what becomes of typed
// text. Whoever answers does so from memory: no program code, no view, no exception.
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

struct Colours {  // where one is missing the desktop's are shown
  std::optional<Rgb> text, behind;
  std::optional<Rgb> hover = std::nullopt;  // of the text under the mouse
  friend bool operator==(const Colours&, const Colours&) = default;
};

struct ColouredPart {
  int from = 0;  // the character with which it begins; it ends where the next one does
  Colours colours;
};

class ControlView : public View {
 public:
  virtual void SetFont(const Font& font) = 0;
  virtual void SetColours(const Colours& colours) = 0;
  virtual void SetTip(std::string_view tip) = 0;  // under the mouse
  // For people who hear their forms.
  virtual void SetSpoken(std::string_view name, std::string_view description) = 0;
};

// --- Buttons ---

struct ButtonFace {
  enum Kind { kPush, kCheck, kRadio } kind = kPush;
  enum Mark { kOff, kOn, kHalf } mark = kOff;
  enum PicturePlace { kLeft, kRight, kAbove, kBelow, kBehindText } place = kLeft;
  std::string caption;  // "&" stands before the letter that is underlined
  std::string name;     // shown where there are no pictures
  Picture picture, pressedPicture;
  // The picture holds four side by side: disabled, usual, under the mouse, pressed.
  bool isStrip = false;
  bool isDown = false;                    // until its state changes
  bool isCrossed = false;                 // its state has no picture
  bool flat = false;                      // an edge only under the mouse
  bool isClear = false;                   // what lies below shows through
  bool underlined = false;                // the caption
  bool preferred = false;                 // looks like the one that people press in the end
  bool textLeft = false;                  // of the mark
  bool dropPart = false;                  // at the right end, for a menu: kArrow
  bool takesKeys = true;                  // a click gives it the keyboard
  bool isCheck = false, isRadio = false;  // whatever it looks like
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
  // Puts what was typed or pasted into the field. False when it does not fit: the bell rings.
  virtual bool Type(FieldText& field, std::string_view typed) const = 0;
  // Backspace. True when it takes back a key that did not fit, so that nothing changes.
  virtual bool TakeBack(const FieldText& /*field*/) const { return false; }
  // Backspace or Delete. As usual: the field does it by itself. Refused: the bell rings.
  enum Erasing { kAsUsual, kErased, kRefused };
  virtual Erasing Erase(FieldText& /*field*/, bool /*back*/) const { return kAsUsual; }
  // One step back, or on again. False where the field itself knows what it has held.
  virtual bool Undo(FieldText& /*field*/, bool /*again*/) const { return false; }
  // Where the text ends that somebody has typed. What is shown behind it is pale, as a hint is.
  virtual int TypedEnd(const FieldText& field) const { return static_cast<int>(field.text.size()); }
};

struct FieldLook {
  bool severalLines = false, wraps = false, hasBar = true;
  bool readOnly = false, secret = false, framed = true;
  bool arrow = false;  // at the right end, for a list that drops: kArrow
  // Of a table: keys that lead to other cells are noted, Ctrl+Enter parts lines.
  bool inCell = false;
  int align = -1;  // -1 left, 0 centred, 1 right
  // Of several lines that stand on those of a text window. 0: as high as the font.
  int lineHeight = 0;
  std::string hint;  // while it is empty
};

class FieldView : public ControlView {  // kEdited; keys that do not edit are noted as kKey
 public:
  virtual void SetLook(const FieldLook& look) = 0;
  virtual void SetRule(const TypingRule* rule) = 0;
  virtual FieldText Text() const = 0;
  virtual void SetText(const FieldText& text) = 0;
  // The same as a step that people can undo.
  virtual void ChangeText(const FieldText& text) { SetText(text); }
  // Shown in its place while the keyboard is elsewhere, if there is room for it. A click between two of its letters
  // leads to the place in the text itself that has the same number.
  virtual void SetIdleText(std::string_view /*text*/, const std::vector<int>& /*places*/) {}
};

// --- Rows: lists, list views and trees ---

struct Column {
  std::string heading;
  int width = 0;     // the last one also takes what is left, unless `keepsWidth`
  int align = -1;    // -1 left, 0 centred, 1 right, 2 with the decimal point at the right edge
  int sorted = 0;    // 1: the rows have its smallest first, -1: its largest
  int line = 0;      // of each row, where rows have several
  char point = '.';  // of its numbers
  bool keepsWidth = false;
};

class Rows {
 public:
  virtual ~Rows() = default;
  virtual int Count() const = 0;  // of those that can be seen: not what lies in a closed branch
  virtual std::string Text(int row, int column) const = 0;
  virtual bool IsSelected(int /*row*/) const { return false; }
  virtual Picture Icon(int /*row*/) const { return {}; }
  virtual int PictureHeight() const { return 0; }  // of the highest; rows have room for it
  virtual Colours ColoursOf(int /*row*/) const { return {}; }
  virtual std::vector<ColouredPart> PartsOf(int /*row*/, int /*column*/) const { return {}; }
  // Trees
  virtual bool IsTree() const { return false; }
  enum Branch { kLeaf, kClosed, kOpen };
  virtual Branch BranchOf(int /*row*/) const { return kLeaf; }
  virtual int Depth(int /*row*/) const { return 0; }
  virtual int State(int /*row*/) const { return 0; }  // with a picture of its own; 0: none
  virtual Picture StatePicture(int /*row*/) const { return {}; }
  // Others lie behind it, or behind the branch of that depth in which it lies.
  virtual bool GoesOn(int /*row*/, int /*depth*/) const { return false; }
};

struct RowsLook {
  bool framed = true;
  int lineHeight = 0;      // of the text window: rows are no lower. 0: as high as the font
  bool onColumns = false;  // its texts begin on the columns of the window, too
  bool hasLines = false;   // from branches to what lies in them
  std::optional<Rgb> lines = std::nullopt;
};

class RowsView
    : public ControlView {  // kPicked, kToggled, kStatePicked, kColumnSized; keys: kKey, kText
 public:
  virtual void SetColumns(std::vector<Column> columns, bool showsHeadings) = 0;
  virtual void SetRows(const Rows* rows) = 0;
  virtual void SetLook(const RowsLook&) {}
  virtual void Changed() = 0;  // the rows, or which are selected
  // Brings a row into view, with a mark around it: it is the one that keys move from. -1: none.
  virtual void SetCurrent(int row) = 0;
  virtual int FirstVisible() const = 0;
  virtual int VisibleCount() const = 0;
  virtual void ScrollTo(int row) = 0;
  virtual Box PlaceOf(int row) const = 0;    // of its text, inside what the view stands in
  virtual int RowAt(Point place) const = 0;  // -1: none
  virtual int RowUnderMouse() const = 0;
  virtual void ScrollByWheel(bool /*on*/) {}
  virtual void AllowDrag() {}  // kDropped tells the other view
};

// --- Scroll bars ---

// How somebody has moved it.
enum ScrollStep {
  kThumbLeft,  // the thumb has been let go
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

// kScrolled, code: the new value, x: a ScrollStep. What the wheel means is decided outside.
class ScrollBarView : public ControlView {
 public:
  virtual void SetRange(const ScrollRange& range) = 0;
};

// --- Dates ---

class CalendarView : public ControlView {};  // kPicked, code: yyyymmdd; kClosed

// --- An icon in the desktop's bar ---

struct Announcement {
  enum Icon { kNone, kInformation, kWarning, kError } icon = kNone;
  Picture picture;  // in place of the icon
  std::string title, text;
  int milliseconds = 10'000;
};

class TrayIcon {  // kPress, code: the mouse button; twice: two clicks
 public:
  virtual ~TrayIcon() = default;
  virtual Id id() const = 0;
  virtual void Show(const Picture& picture, std::string_view tip, bool shown) = 0;
  virtual void Announce(const Announcement& announcement) = 0;
  bool hasMenu = false;  // right clicks are noted at once, and wait for no second one
};

// --- What its owner draws: grids and charts ---

// A table that is drawn on a pane, for people who hear their forms. Cells are {column, row} from 0; row -1
// has the headings.
class Cells {
 public:
  virtual ~Cells() = default;
  virtual Size Count() const = 0;
  virtual Point Current() const = 0;
  virtual std::string Name(Point cell) const = 0;
  virtual std::string Text(Point cell) const = 0;
  virtual Box PlaceOf(Point cell) const = 0;  // on the pane; empty when out of view
};

class ControlMaker;

class DrawnView : public ControlView {  // notes all that a pane does
 public:
  virtual Pane& pane() = 0;
  // Beside those cells stands its frame, as that of a field does. Gives the place of the pane, with the frame. When
  // something comes to stand beside it, it may need another one: kRescaled.
  virtual Box PlaceAround(Box cells) { return Place(cells), cells; }
  virtual std::unique_ptr<ControlMaker> MakerInside() = 0;  // for what stands on the pane
  virtual void SetCells(const Cells* cells) = 0;
  virtual void CurrentChanged() = 0;  // another cell, or its text
  virtual void TakeNoKeys() = 0;      // a click leaves the keyboard where it is
  virtual void Drop(Point /*at*/) {}  // what was dragged from here: kDropped tells the view there
};

// --- Any other widget ---

class WidgetView : public ControlView {  // kSignalled
 public:
  virtual std::shared_ptr<Component> object() = 0;  // what it can do
};

// Makes them all inside one view. A text terminal has one too.
class ControlMaker {
 public:
  virtual ~ControlMaker() = default;
  virtual std::unique_ptr<ButtonView> NewButton(Box place) = 0;
  virtual std::unique_ptr<FieldView> NewField(Box place) = 0;
  virtual std::unique_ptr<RowsView> NewRows(Box place) = 0;
  // Hangs over everything else until it is destroyed.
  // From a line that is so high: without room below it they open above that.
  virtual std::unique_ptr<RowsView> NewDroppedRows(Box place, int lineHeight = 0) = 0;
  virtual std::unique_ptr<ScrollBarView> NewScrollBar(Box place, bool upright) = 0;
  // Hangs below that place, or above it. 0: no date yet.
  virtual std::unique_ptr<CalendarView> NewCalendar(Box /*beside*/, int /*yyyymmdd*/) {
    return nullptr;
  }
  virtual std::unique_ptr<TrayIcon> NewTrayIcon() { return nullptr; }
  virtual std::unique_ptr<DrawnView> NewDrawn(Box) { return nullptr; }  // null on a text terminal
  // By the name of its class, or "[file]" and a path; null when it is none of these.
  virtual std::unique_ptr<WidgetView> NewWidget(std::string_view /*name*/, Box) { return nullptr; }
  virtual std::vector<std::string> WidgetNames() { return {}; }
};

}  // namespace vlt::ui
