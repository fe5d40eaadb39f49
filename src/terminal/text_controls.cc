// Buttons, fields and rows made of characters.
#include <algorithm>
#include <climits>

#include "terminal/popup.h"
#include "terminal/text_forms.h"
#include "terminal/text_window.h"

namespace vlt {
namespace {

using ui::Event;

// Joins a view interface of the ui namespace to TextControl, so that each kind of control adds
// only its own contents, painting and events. Requests that characters can't express, such as
// fonts, tips and spoken names, are accepted and dropped, and Capture returns an empty picture.
template <typename Interface>
class TextView : public Interface, public TextControl {
 public:
  using TextControl::TextControl;

  ui::Id id() const override { return id_; }
  void Place(Box place) override {
    PlaceLayer(place);
    Changed();
  }
  void Change(const ui::ViewState& state) override { ChangeLayer(state); }
  Picture Capture() override { return {}; }
  void SetFont(const Font&) override {}
  void SetColours(const ui::Colours& colours) override { colours_ = colours; }
  void SetTip(std::string_view) override {}
  void SetSpoken(std::string_view, std::string_view) override {}
};

class TextButton : public TextView<ui::ButtonView> {
 public:
  using TextView::TextView;

  void SetFace(const ui::ButtonFace& face) override {
    face_ = face;
    Changed();
  }

  // Space presses a button of any kind, but Enter only a push button; for check and radio buttons
  // Enter goes on to Note like other events.
  bool HandleEvent(const Event& event) override {
    const bool presses = (event.kind == Event::kText && event.text == " ") ||
                         (event.kind == Event::kKey && event.code == ui::kKeyEnter &&
                          face_.kind == ui::ButtonFace::kPush);
    if (event.kind == Event::kPress && event.code == ui::kLeftButton) {
      // The drop part is the last three cells: with a width of 12, a click at x 9 to 11 reports
      // kArrow, and one further left kPressed.
      const bool drops = face_.dropPart && event.x >= layer_.place.width - 3;
      return Note({.kind = drops ? Event::kArrow : Event::kPressed, .code = event.code});
    }
    // The code tells how the button was pressed: a carriage return if the event has a code, as
    // with Enter, otherwise a space.
    if (presses) return Note({.kind = Event::kPressed, .code = event.code ? '\r' : ' '});
    return Note(event);
  }

  void Paint() override {
    const Attributes look = Look(HasFocus());
    // The caption takes only the middle row, so all rows are written first in the look without
    // focus.
    for (int line = 0; line < layer_.place.height; ++line) Write(line, "", Look());
    auto [text, letter] = Caption(face_.name.empty() ? face_.caption : face_.name);
    if (face_.dropPart) text += " v";
    constexpr std::string_view kMarks[] = {" ", "x", "-"};
    const std::string mark(kMarks[face_.mark]);
    std::string before;
    constexpr int kBrackets = 4;
    // Brackets take two cells on each side. "Save" needs 8 cells; in a button of 7 it is displayed
    // without brackets, and then without the "[*" of a pressed button.
    const bool hasRoom = static_cast<int>(text.size()) + kBrackets <= layer_.place.width;
    if (face_.kind == ui::ButtonFace::kPush && hasRoom)
      before = face_.isDown ? "[*" : "[ ", text += " ]";
    if (face_.kind == ui::ButtonFace::kCheck) before = "[" + mark + "] ";
    if (face_.kind == ui::ButtonFace::kRadio)
      before = face_.mark == ui::ButtonFace::kOn ? "(*) " : "( ) ";
    const int width = static_cast<int>(before.size() + text.size());
    const bool centred = face_.kind == ui::ButtonFace::kPush;
    // With a width of 12, "[ Save ]" starts at cell 2 and its caption, with the cursor, at cell 4.
    // A caption that is too wide starts at 0 instead of a negative cell.
    const int from = centred ? std::max(0, (layer_.place.width - width) / 2) : 0;
    const int line = layer_.place.height / 2;
    Write(line, before + text, look, from, width);
    // Position of the caption, or of the mark.
    const int first = centred ? static_cast<int>(before.size()) : 1;
    cursor_ = {std::min(from + first, layer_.place.width - 1), line};
    const int at = from + static_cast<int>(before.size()) + letter;
    // The access letter may be absent (negative) or cut off by the right edge. Without this check
    // the underline would go to a cell outside the row.
    if (letter >= 0 && at < layer_.place.width) {
      Cell& cell = layer_.Row(line)[at];
      cell.attributes = cell.attributes.With(kUnderline);
    }
  }

 private:
  ui::ButtonFace face_;
};

// Edits text_, in which `to` is the cursor and `from` the other end of the selection, so `from`
// may be the greater one: Shift+Left twice from position 5 gives from 5, to 3. Keys pass through
// HandleEvent to Type, Command or Edit, and what these don't use goes to Note. A typing rule, if
// set, decides about typed and erased characters.
class TextField : public TextView<ui::FieldView> {
 public:
  using TextView::TextView;

  void SetLook(const ui::FieldLook& look) override {
    look_ = look;
    Changed();
  }
  void SetRule(const ui::TypingRule* rule) override { rule_ = rule; }
  void Change(const ui::ViewState& state) override {
    // Must come before TextView::Change, while HasFocus still gives the old state. Each time the
    // field gets the focus, this also undoes an earlier press of Insert.
    if (state.focused == ui::ViewState::kOn && !HasFocus()) typingOver_ = {};
    TextView::Change(state);
  }
  // Resets `isOver`: only typed keys overwrite characters.
  ui::FieldText Text() const override { return {text_.text, text_.from, text_.to}; }
  void SetText(const ui::FieldText& text) override {
    // A program may replace the text with capitals after each letter.
    const bool goesOn =
        text.to == text_.to && text.text.size() == text_.text.size() && !typingOver_.IsOver(text_);
    // The comparison above needs the old text, so it is replaced only now. "ab" changed to "AB"
    // with the cursor still at 2 lets typing go on; a new length or cursor position doesn't.
    text_ = text;
    if (goesOn) typingOver_.GoOnBetween(text_);
    Changed();
  }
  // `places` gives the position in the real text for each position in the idle text, including its
  // end, so it needs one more entry than the text has characters. For "1,234" displayed instead of
  // "1234" these are 0, 1, 1, 2, 3, 4.
  void SetIdleText(std::string_view text, const std::vector<int>& places) override {
    idle_ = text;
    idlePlaces_ = places;
    Changed();
  }

  bool HandleEvent(const Event& event) override {
    if (event.kind == Event::kPress && event.code != ui::kLeftButton) return Note(event);
    if (event.kind == Event::kPress) {
      // Must be found before the focus is reported: with the focus, the field displays its real
      // text instead of the idle text, and the indent may change, so the same cell would mean
      // another position.
      const int place = PlaceAt({event.x, event.y});  // position in the displayed text
      Note({.kind = Event::kFocus});
      const bool onArrow = look_.arrow && event.x == layer_.place.width - 1;
      if (onArrow) return Note({.kind = Event::kArrow});
      // The position is limited again because the text may be shorter once the focus has been
      // reported.
      text_.from = text_.to = std::min(place, static_cast<int>(text_.text.size()));
      Changed();
      return true;
    }
    if (event.kind == Event::kWheel) return Note(event);
    // Determined anew for each key, as Type and the typing rule work on text_ itself.
    text_.isOver = typingOver_.IsOver(text_);
    const bool onlyShows = OnlyShows();
    if (event.kind == Event::kText && !onlyShows) {
      Type(event.text);
      return true;
    }
    if (onlyShows || event.kind != Event::kKey) return Note(event);
    // Codes below kKeyBackspace are letters here. Ctrl with other keys, such as the arrows, goes
    // to Edit, which then moves by words.
    if (event.modifiers & ui::kControl && event.code < ui::kKeyBackspace)
      return Command(static_cast<char>(event.code)) || Note(event);
    return Edit(event.code, event.modifiers) || Note(event);
  }

  void Paint() override {
    const bool onlyShows = OnlyShows();
    const Attributes look = LookOfField(onlyShows && HasFocus());
    std::vector<Line> lines = Lines();
    const size_t cursor = CursorLine(lines);
    const auto height = static_cast<size_t>(layer_.place.height);
    top_ = std::clamp(top_, cursor >= height ? cursor - height + 1 : 0, cursor);
    // Characters from this position on are dimmed. INT_MAX dims none, which is also needed for the
    // idle text, whose positions aren't those of text_.
    const int typedEnd = rule_ && !ShowsIdleText() ? rule_->TypedEnd(text_) : INT_MAX;
    for (size_t row = 0; row < height; ++row) {
      const int width = Width();
      const auto [line, left, indent, part] = RowOf(lines, row);
      const std::string shown = std::string(static_cast<size_t>(indent), ' ') + part;
      const bool isHint = text_.text.empty() && row == 0 && !HasFocus();
      Write(static_cast<int>(row), isHint ? look_.hint : shown, isHint ? look.With(kDim) : look, 0,
            width);
      if (look_.arrow) Write(static_cast<int>(row), "v", look, width);
      if (top_ + row == cursor)
        cursor_ = {onlyShows ? 0 : text_.to - line.from - left + indent, static_cast<int>(row)};
      const auto [marked, end] = std::minmax(text_.from, text_.to);
      for (int i = 0; i < width; ++i) {
        // The reverse of the calculation for cursor_: the text position displayed in cell i. It is
        // below line.from within the indent and reaches line.to or more after the text.
        const int place = line.from + left + i - indent;
        Cell& cell = layer_.Row(static_cast<int>(row))[i];
        // The limit line.to keeps the empty cells after a line unmarked when the selection
        // continues in the next line.
        if (HasFocus() && place >= marked && place < std::min(end, line.to))
          cell.attributes = cell.attributes.With(kReverse);
        if (place >= typedEnd && place < line.to) cell.attributes = cell.attributes.With(kDim);
      }
    }
  }

 private:
  struct Line {
    int from = 0, to = 0;
  };
  // A read-only field for a drop-down list.
  bool OnlyShows() const { return look_.arrow && look_.readOnly; }
  // The arrow takes the last column. At least one column remains, since scrolling and wrapping
  // calculate with this width.
  int Width() const { return std::max(1, layer_.place.width - (look_.arrow ? 1 : 0)); }
  bool ShowsIdleText() const {
    return !HasFocus() && !look_.severalLines && !idle_.empty() &&
           static_cast<int>(idle_.size()) <= Width();
  }

  // A displayed row of the field: the visible part of a line, after an indent.
  struct Row {
    Line line;
    // `left` counts the characters scrolled out at the left edge, `indent` the blank cells before
    // the text.
    int left = 0, indent = 0;
    std::string part;
  };
  Row RowOf(const std::vector<Line>& lines, size_t row) const {
    const size_t number = top_ + row;
    // Rows below the last line get an empty line.
    Row result{number < lines.size() ? lines[number] : Line()};
    const Line line = result.line;
    // A line that is wider than the field scrolls with the cursor.
    const int at = text_.to - line.from;
    // Leaves a cell for the cursor after the last character: with a width of 10 and the cursor at
    // 25, `left` is 16, characters 16 to 24 are displayed and the cursor is in cell 9.
    if (number == CursorLine(lines)) result.left = std::max(0, at - Width() + 1);
    result.part =
        text_.text.substr(static_cast<size_t>(std::min(line.from + result.left, line.to)),
                          static_cast<size_t>(std::max(0, line.to - line.from - result.left)));
    if (ShowsIdleText()) result.part = idle_;
    // One asterisk for each character, so that cells and text positions still correspond.
    if (look_.secret) result.part.assign(result.part.size(), '*');
    // With the focus, one cell is kept free for the cursor at the end. "123" aligned right in 10
    // cells is indented by 7, or by 6 with the focus, which puts the cursor in cell 9.
    const int spare = std::max(0, Width() - static_cast<int>(result.part.size()) - HasFocus());
    // A negative value aligns left, a positive one right, and zero centres.
    result.indent = look_.align < 0 ? 0 : look_.align ? spare : spare / 2;
    return result;
  }
  // Returns the text position for a cell: that of the character displayed there, or the end of the line.
  int PlaceAt(Point cell) const {
    const std::vector<Line> lines = Lines();
    const size_t last = lines.size() - 1;
    // A click below the text counts for its last line. top_ dates from the last Paint and may be
    // past the end if the text has become shorter since.
    const Row row =
        RowOf(lines, std::min(static_cast<size_t>(cell.y), last - std::min(top_, last)));
    const int at = std::clamp(cell.x - row.indent, 0, static_cast<int>(row.part.size()));
    return ShowsIdleText() ? idlePlaces_[static_cast<size_t>(at)] : row.line.from + row.left + at;
  }

  std::vector<Line> Lines() const {
    const int size = static_cast<int>(text_.text.size());
    std::vector<Line> lines;
    if (!look_.severalLines) return {{0, size}};
    for (int from = 0; from <= size;) {
      int end = static_cast<int>(
          std::min(text_.text.find('\n', static_cast<size_t>(from)), text_.text.size()));
      int next = end + 1;
      // A line is wrapped after its last space, unless it ends well before the edge.
      const int room = std::max(1, Width() - 1);
      if (look_.wraps && end - from >= room) {
        const size_t blank = text_.text.rfind(' ', static_cast<size_t>(from + room - 1));
        // A space at the very beginning doesn't count, as it would leave an empty line.
        const bool parts = blank != std::string::npos && static_cast<int>(blank) > from;
        // With room for 10, "hello big world" becomes 0 to 9 and 10 to 15, and the space at 9
        // belongs to neither. Twelve letters without a space become 0 to 10 and 10 to 12, with
        // nothing skipped.
        if (parts || end - from > room) {
          end = parts ? static_cast<int>(blank) : from + room;
          next = end + parts;
        }
      }
      lines.push_back({from, end});
      from = next;
    }
    return lines;
  }
  // The last line that doesn't begin after the cursor. Where a long word is split, the cursor at
  // the split is thus at the start of the second line.
  size_t CursorLine(const std::vector<Line>& lines) const {
    size_t line = 0;
    while (line + 1 < lines.size() && lines[line + 1].from <= text_.to) ++line;
    return line;
  }

  void Edited() {
    Changed();
    Note({.kind = Event::kEdited});
  }
  // typingOver_ is updated before kEdited is reported, because the program may answer with
  // SetText, which asks typingOver_ about the current state.
  void Erased() {
    typingOver_.GoOnBetween(text_);
    Edited();
  }
  void Bell() {
    if (forms_.bell) forms_.bell();
  }
  ui::TypingRule::Erasing Erase(bool back) {
    return rule_ ? rule_->Erase(text_, back) : ui::TypingRule::kAsUsual;
  }
  void Type(std::string_view typed) {
    if (look_.readOnly) return;
    // Input that is refused only rings the bell: the program gets no kEdited.
    if (!(rule_ ? rule_->Type(text_, typed) : PutTyped(text_, typed, 0))) return Bell();
    if (!text_.isOver) typingOver_.GoOnBetween(text_);
    Edited();
  }

  // Returns the selected text for the clipboard. Empty for secret fields.
  std::string Marked() const {
    const auto [from, to] = std::minmax(text_.from, text_.to);
    // Ctrl+C and Ctrl+X therefore act here as if nothing were selected, and Ctrl+X erases nothing.
    if (look_.secret) return "";
    return text_.text.substr(static_cast<size_t>(from), static_cast<size_t>(to - from));
  }

  // Handles Ctrl with A, C, X or V. Returns false if nothing is selected to copy: Ctrl+C then interrupts the
  // program.
  bool Command(char letter) {
    if (letter == 'A') {
      text_.from = 0;
      text_.to = static_cast<int>(text_.text.size());
      Changed();
    } else if (letter == 'V' && forms_.readClipboard) {
      std::string text = forms_.readClipboard();
      // Pasted text is inserted even while typed keys overwrite. It still goes through Type, and
      // so through the rule and the check for read-only fields.
      text_.isOver = false;
      if (!text.empty()) Type(text);
    } else if ((letter == 'C' || letter == 'X') && forms_.writeClipboard && !Marked().empty()) {
      forms_.writeClipboard(Marked());
      // As something is selected, this erases just the selection. In a read-only field it erases
      // nothing, so that Ctrl+X only copies.
      if (letter == 'X') return Edit(ui::kKeyDelete, 0);
      text_.from = text_.to;  // the next Ctrl+C interrupts
      Changed();
    } else {
      return false;
    }
    return true;
  }

  // Returns the position after the spaces that follow a word, or the beginning of the previous word.
  int WordFrom(int at, bool back) const {
    const std::string& text = text_.text;
    const int size = static_cast<int>(text.size());
    // Only spaces separate words; a line break is part of one. In "one two", going forward from 1
    // leads to 4, and back from 4 to 0.
    auto isBlank = [&](int place) { return text[static_cast<size_t>(place)] == ' '; };
    if (back) {
      while (at > 0 && isBlank(at - 1)) --at;
      while (at > 0 && !isBlank(at - 1)) --at;
    } else {
      while (at < size && !isBlank(at)) ++at;
      while (at < size && isBlank(at)) ++at;
    }
    return at;
  }

  // Cases that move the cursor set `to` and break to the common end; those that change the text
  // return on their own. False means that the key has no use here and goes on to Note.
  bool Edit(int key, int modifiers) {
    const int size = static_cast<int>(text_.text.size());
    const bool byWords = (modifiers & ui::kControl) != 0;
    int to = text_.to;
    switch (key) {
      case ui::kKeyInsert:
        typingOver_.inserts = !typingOver_.inserts;
        return true;
      case ui::kKeyLeft:
        to = byWords ? WordFrom(to, true) : std::max(0, to - 1);
        break;
      case ui::kKeyRight:
        to = byWords ? WordFrom(to, false) : std::min(size, to + 1);
        break;
      case ui::kKeyHome:
        to = Lines()[CursorLine(Lines())].from;
        break;
      case ui::kKeyEnd:
        to = Lines()[CursorLine(Lines())].to;
        break;
      case ui::kKeyUp:
      case ui::kKeyDown:
      case ui::kKeyPageUp:
      case ui::kKeyPageDown: {
        const std::vector<Line> lines = Lines();
        const int line = static_cast<int>(CursorLine(lines)),
                  last = static_cast<int>(lines.size()) - 1;
        const bool back = key == ui::kKeyUp || key == ui::kKeyPageUp;
        const int step = key == ui::kKeyUp || key == ui::kKeyDown ? 1 : layer_.place.height;
        const int wanted = std::clamp(back ? line - step : line + step, 0, last);
        // At the first or last line the key is left to others, for example to move to another
        // control.
        if (!look_.severalLines || wanted == line) return false;
        const Line& next = lines[static_cast<size_t>(wanted)];
        to = std::min(next.to, next.from + to - lines[static_cast<size_t>(line)].from);
        break;
      }
      case ui::kKeyEnter:
        if (!look_.severalLines || look_.readOnly) return false;
        PutTyped(text_, "\n", 0);
        Edited();
        return true;
      case ui::kKeyBackspace:
      case ui::kKeyDelete:
        if (look_.readOnly) return true;
        if (key == ui::kKeyBackspace && rule_ && rule_->TakeBack(text_)) return true;
        // The rule comes before the usual erasing, which follows only for kAsUsual. Any result
        // except kErased means a refusal and rings the bell.
        if (const auto done = Erase(key == ui::kKeyBackspace); done != ui::TypingRule::kAsUsual) {
          done == ui::TypingRule::kErased ? Erased() : Bell();
          return true;
        }
        // Puts the ends in order, then widens an empty selection by one character: at 3, Backspace
        // erases 2 to 3 and Delete 3 to 4. At the edge of the text nothing is left to erase, and
        // the key is used up without kEdited.
        if (text_.from > text_.to) std::swap(text_.from, text_.to);
        if (text_.from == text_.to) {
          if (key == ui::kKeyBackspace) text_.from = std::max(0, text_.from - 1);
          if (key == ui::kKeyDelete) text_.to = std::min(size, text_.to + 1);
        }
        if (text_.from == text_.to) return true;
        PutTyped(text_, "", 0);
        Erased();
        return true;
      default:
        return false;
    }
    text_.to = to;
    // With Shift, `from` stays where it was, which makes or extends a selection.
    if (!(modifiers & ui::kShift)) text_.from = to;
    Changed();
    return true;
  }

  ui::FieldLook look_;
  // Not owned; null if characters are typed and erased without a rule.
  const ui::TypingRule* rule_ = nullptr;
  ui::FieldText text_;
  std::string idle_;
  std::vector<int> idlePlaces_;
  TypingOver typingOver_;
  size_t top_ = 0;
};

// Displays rows that stay with their owner: Paint and the mouse ask rows_ for contents, depth and
// state each time, so nothing is copied here. A row may take several lines, according to the lines
// of its columns. Clicks are only reported; the current row changes through SetCurrent.
class TextRows : public TextView<ui::RowsView> {
 public:
  using TextView::TextView;

  void SetColumns(std::vector<ui::Column> columns, bool showsHeadings) override {
    columns_ = std::move(columns);
    headings_ = showsHeadings;
    TextControl::Changed();
  }
  void SetRows(const ui::Rows* rows) override {
    rows_ = rows;
    TextControl::Changed();
  }
  // Implements Changed for the interface too. The class name is needed, as the method would
  // otherwise call itself.
  void Changed() override { TextControl::Changed(); }
  void SetCurrent(int row) override {
    current_ = row;
    // Scrolls only as far as needed: with 5 visible rows and row 12, first_ may be 8 to 12. A
    // negative row means none and leaves the position alone.
    if (row >= 0) first_ = std::clamp(first_, std::max(0, row - VisibleCount() + 1), row);
    TextControl::Changed();
  }
  int FirstVisible() const override { return first_; }
  int VisibleCount() const override {
    // Counts whole rows: 10 lines with headings and two lines per row give 4, though Paint also
    // displays the first line of the fifth.
    return std::max(1, (layer_.place.height - (headings_ ? 1 : 0)) / LinesOfRow());
  }
  void ScrollTo(int row) override {
    first_ = std::max(0, row);
    TextControl::Changed();
  }
  int RowAt(Point place) const override {
    const int line = place.y - (headings_ ? 1 : 0), row = first_ + line / LinesOfRow();
    // The line of the headings is -1, which the division may round to 0, so the line is checked in
    // addition to the row.
    return line < 0 || !rows_ || row >= rows_->Count() ? -1 : row;
  }
  int RowUnderMouse() const override { return -1; }  // text terminals report only clicks
  Box PlaceOf(int row) const override {
    const Rectangle& place = layer_.place;
    // Skips what Paint puts before the text of a tree's row: two cells per level, two for the
    // branch and four for a state such as "[1] ". At depth 1 with a state, the text begins at cell
    // 8.
    const int left = 2 * rows_->Depth(row) + 2 + (rows_->State(row) ? 4 : 0);
    return {place.column + left, place.line + row - first_ + headings_, place.width - left, 1};
  }

  bool HandleEvent(const Event& event) override {
    if (event.kind == Event::kWheel) {
      constexpr int kStep = 3;
      // The last page stays full: of 20 rows with 8 visible, the first can be 12 at most.
      const int last = rows_ ? std::max(0, rows_->Count() - VisibleCount()) : 0;
      ScrollTo(std::clamp(first_ - event.code * kStep, 0, last));
      return Note({.kind = Event::kScrolled, .code = first_});
    }
    if (event.kind != Event::kPress) return Note(event);
    if (event.code != ui::kLeftButton) return Note(event);
    const int picked = RowAt({event.x, event.y});
    // A click below the rows only moves the focus, while one on the headings is reported as
    // kPicked with row -1.
    if (picked < 0 && !(headings_ && event.y == 0)) return Note({.kind = Event::kFocus});
    // Only the cell with the "+" or "-" opens or closes a branch: at depth 1 that is cell 2.
    const bool toggles = picked >= 0 && event.x == 2 * rows_->Depth(picked) &&
                         rows_->BranchOf(picked) != ui::Rows::kLeaf;
    int column = 0;
    // Subtracts widths until the click falls within a column: with widths 5, 8 and 4, x 7 is in
    // column 1. Everything further right belongs to the last column.
    for (int x = event.x; column + 1 < static_cast<int>(columns_.size()); ++column)
      if ((x -= columns_[static_cast<size_t>(column)].width) < 0) break;
    return Note({.kind = toggles ? Event::kToggled : Event::kPicked,
                 .code = picked,
                 .modifiers = event.modifiers,
                 .x = column,
                 .twice = event.twice});
  }

  void Paint() override {
    int line = 0;
    if (headings_) {
      std::string heading;
      for (size_t i = 0; i < columns_.size(); ++i) Put(heading, columns_[i].heading, i);
      Write(line++, heading, Look().With(kUnderline));
    }
    const int count = rows_ ? rows_->Count() : 0;
    // Used if the current row is out of view.
    cursor_ = {0, std::min(line, layer_.place.height - 1)};
    // `line` advances each time, but `row` only after the last line of its row, at the end of the
    // loop.
    for (int row = first_; line < layer_.place.height; ++line) {
      const int inside = (line - headings_) % LinesOfRow();
      if (row >= count) {
        Write(line, "", Look());
        continue;
      }
      std::string text;
      // Without columns, the text of column 0 is still displayed.
      for (size_t i = 0; i < std::max<size_t>(columns_.size(), 1); ++i) {
        if (!columns_.empty() && columns_[i].line != inside) continue;
        std::string part = rows_->Text(row, static_cast<int>(i));
        constexpr std::string_view kBranches[] = {"  ", "+ ", "- "};
        // The state is added before the branch and the indent, so that these end up in front of
        // it, as in "+ [1] name".
        if (i == 0 && rows_->State(row))
          part = "[" + std::to_string(rows_->State(row)) + "] " + part;
        if (i == 0 && rows_->IsTree())
          part = std::string(static_cast<size_t>(2 * rows_->Depth(row)), ' ') +
                 std::string(kBranches[rows_->BranchOf(row)]) + part;
        Put(text, part, i);
      }
      if (row == current_ && inside == 0) cursor_.y = line;
      Attributes look = Look(rows_->IsSelected(row));
      if (row == current_ && HasFocus()) look = look.With(kUnderline);
      Write(line, text, look);
      if (inside + 1 == LinesOfRow()) ++row;
    }
  }

 private:
  // Takes the number from the last column, so columns must be in the order of their lines; Put
  // also needs this to find the last column of a line.
  int LinesOfRow() const { return columns_.empty() ? 1 : columns_.back().line + 1; }

  // Returns the position of a column in its line.
  int LeftOf(size_t column) const {
    int left = 0;
    for (size_t i = 0; i < column; ++i)
      if (columns_[i].line == columns_[column].line) left += columns_[i].width;
    return left;
  }

  void Put(std::string& line, std::string_view text, size_t column) const {
    const bool isLast =
        column + 1 >= columns_.size() || columns_[column + 1].line != columns_[column].line;
    const ui::Column usual, &shown = column < columns_.size() ? columns_[column] : usual;
    const int left = column < columns_.size() ? LeftOf(column) : 0;
    constexpr int kByPoint = 2;  // decimals are beyond the column's edge
    int at = left;
    if (shown.align == kByPoint) {
      // Without a point, the end of the text counts. With a width of 6, "12.5" begins at cell 4
      // and "7" at cell 5, so that both have their units in cell 5.
      const size_t point = std::min(text.rfind(shown.point), text.size());
      at += std::max(0, shown.width - static_cast<int>(point));
    } else {
      // Leaves a space between two columns.
      const int rest = shown.keepsWidth ? shown.width : layer_.place.width - left;
      const int room = std::max(0, isLast ? rest : shown.width - 1);
      text = text.substr(0, static_cast<size_t>(room));
      const int spare = room - static_cast<int>(text.size());
      at += shown.align < 0 ? 0 : shown.align ? spare : spare / 2;
    }
    const size_t from = static_cast<size_t>(at), end = from + text.size();
    // replace needs a line that reaches at least to `from`, so the gap is filled with spaces
    // first.
    if (line.size() < end) line.resize(end, ' ');
    line.replace(from, text.size(), text);
  }

  std::vector<ui::Column> columns_;
  bool headings_ = false;
  const ui::Rows* rows_ = nullptr;
  int first_ = 0, current_ = -1;
};

class TextMaker : public ui::ControlMaker {
 public:
  TextMaker(TextForms& forms, TextWindow& window) : forms_(forms), window_(window) {}

  std::unique_ptr<ui::ButtonView> NewButton(Box place) override {
    return std::make_unique<TextButton>(forms_, window_, place);
  }
  std::unique_ptr<ui::FieldView> NewField(Box place) override {
    return std::make_unique<TextField>(forms_, window_, place);
  }
  std::unique_ptr<ui::RowsView> NewRows(Box place) override {
    return std::make_unique<TextRows>(forms_, window_, place);
  }
  std::unique_ptr<ui::RowsView> NewDroppedRows(Box place, int lineHeight) override {
    const int above = place.y - lineHeight - place.height;
    if (lineHeight && place.bottom() > window_.place.height && above >= 0) place.y = above;
    std::unique_ptr<ui::RowsView> rows = NewRows(place);
    rows->Change({.shown = ui::ViewState::kOn, .onTop = ui::ViewState::kOn});
    return rows;
  }
  // Null means that there is no scroll bar, so callers must check for it.
  std::unique_ptr<ui::ScrollBarView> NewScrollBar(Box, bool) override { return nullptr; }

 private:
  // Held as references and handed to each new control, so both must outlive the maker.
  TextForms& forms_;
  TextWindow& window_;
};

}  // namespace

std::unique_ptr<ui::ControlMaker> TextForms::MakerIn(TextWindow& window) {
  return std::make_unique<TextMaker>(*this, window);
}

}  // namespace vlt
