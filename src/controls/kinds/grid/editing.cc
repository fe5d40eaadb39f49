// Editing cells: typing, choosing from a list, and toggling check boxes.
#include <algorithm>

#include "base/text.h"
#include "controls/kinds/grid/editor.h"
#include "controls/kinds/grid/values.h"
#include "controls/kinds/kinds.h"
#include "drawing/text.h"
#include "terminal/forms.h"
#include "terminal/text_window.h"
#include "terminal/view.h"

namespace vlt::gui {

// Sent for a cell with kQuery when the user presses Space (TakeText) or Enter (TakeInCell), in
// both cases only if the cell isn't locked.
constexpr char kAsked = '\xFF';  // event code of a lookup

// --- The editor ---

constexpr int kOneLine = 100, kSeveralLines = 200;  // heights of the editor

// One-line and multi-line editing share the same field kind and differ only in the height set
// here. That is why BeginLine can turn one into the other while the editor is open.
CellEditor::CellEditor(Controls& owner, TextWindow& in, const ListRequest& request,
                       bool severalLines)
    : Field(owner, KindOf(kMultiLine), request) {
  window = &in;
  area.height = severalLines ? kSeveralLines : kOneLine;
  separator = '\n';
  limit = request.limit;
  isInCell = true;
  scrollBars = 0;
}

// Text and look are set while the view isn't yet shown. The last step makes it visible and puts it
// above the grid's own view.
void CellEditor::Open(ui::ControlMaker& maker, Box place, std::string_view value) {
  NewView(maker, place);
  SetText(value);
  ShowLook();
  view()->Change({.shown = ui::ViewState::kOn, .onTop = ui::ViewState::kOn});
}

// What gets replaced depends on the selection, so Mark has to run first. The typing is tried on a
// copy: if Type refuses the characters, neither the view nor the field changes.
void CellEditor::TypeFirst(std::string_view typed) {
  ui::FieldText text = EditedText();
  if (!Type(text, typed)) return;
  static_cast<ui::FieldView*>(view())->ChangeText(text);
  SetEditedText(text);
}

// The selection is a pair of offsets into the text. For "abc", true gives 0 to 3 and false gives 3
// to 3, an empty selection behind the last character.
void CellEditor::Mark(bool all) {
  const int end = static_cast<int>(EditedText().text.size());
  SetEditedText({EditedText().text, all ? 0 : end, end});
}

// The new height must reach the view through ShowSettings before the line break is inserted,
// because the editor may have been opened for one line.
void CellEditor::BeginLine() {
  area.height = kSeveralLines;
  ShowSettings();
  view()->Change({.focused = ui::ViewState::kOn});
  Replace("\n");
}

// An unset offered_ is unequal to any text, even an empty one. So a cell that was opened with
// Begin::kEmpty and left empty returns "" and is really cleared. The text is read again after
// Complete, which may have altered it.
std::optional<std::string> CellEditor::Finish() {
  EditedText();  // updates the text from the view
  if (offered_ == Text()) return std::nullopt;
  isChanged_ = true;
  Complete();
  return Text();
}

// Opens the editor over the current cell and returns false if the cell can't be edited by typing:
// headings, locked cells, check boxes, cells with kQuery and lists without kTyped. It also refuses
// while another editor is open or before the grid has a view. The characters in typed replace the
// old value unless how is kAtEnd, in which case they are added to it.
bool Grid::Edit(Begin how, std::string_view typed) {
  const CellPosition at = current_;
  if (editor_ || !drawn_ || !sheet_.IsBody(at) || sheet_.IsLocked(at)) return false;
  const CellType& type = sheet_.TypeOf(at);
  if (type.kind == CellType::kCheck || type.Has(CellType::kQuery) ||
      (type.kind == CellType::kChoices && !type.Has(CellType::kTyped)))
    return false;
  LayOut();
  // Showing the cell may scroll the grid, so the layout is calculated again before SeenBox is
  // asked for the editor's place.
  view_.Show(at);
  view_.LayOut();

  const std::string& value = sheet_.ValueOf(at);
  const std::string mask = sheet_.Get(&CellStyle::mask, at, std::string());
  // A value that already contains a line break gets the high editor even if the cell's type
  // doesn't ask for it.
  const bool severalLines = type.Has(CellType::kSeveralLines) || type.Has(CellType::kGrowsDown) ||
                            value.find('\n') != value.npos;
  ListRequest request;
  request.kind = kMultiLine;
  request.number = number;
  request.font = FontText(at);
  request.options += 'B';
  if (sheet_.Get(&CellStyle::makesCapitals, at, false)) request.options += 'U';
  const uint8_t align = sheet_.Get(&CellStyle::align, at, uint8_t{kLeft});
  // If both bits are set, right wins over centre.
  if (align & (kRight | kCentre)) request.options += align & kRight ? 'R' : 'C';
  // A value that doesn't match the mask is edited without it.
  if (!mask.empty() && ThroughMask(*owner_.arithmetic, mask, value)) request.format = mask;
  // The limit applies only if no mask is in force, thus also when the value didn't match the mask.
  if (request.format.empty()) request.limit = sheet_.Get(&CellStyle::limit, at, 0);
  // From here on the cell is found through edited_, not current_, because the program may move
  // rows while the input is open.
  edited_ = TrackedCell(sheet_, at);
  selection_.Clear();
  target_ = current_;
  editor_ = std::make_unique<CellEditor>(owner_, *window, request, severalLines);
  editor_->impliesDecimals = ImpliesDecimals(at);
  editor_->colours = ColoursOf(at);
  editor_->spokenName = Name({at.column, at.row});
  editor_->Open(*maker_, view_.SeenBox(at), how == Begin::kEmpty ? "" : value);
  // Must come after Open and before TypeFirst, so that offered_ holds the value as the editor
  // shows it, without the typed characters. With kEmpty it stays unset: a cell "12" cleared and
  // left with Enter becomes empty, whereas one opened with kMarked and left untouched keeps "12".
  if (how != Begin::kEmpty) editor_->NoteOffered();
  editor_->Mark(how != Begin::kAtEnd);
  if (!typed.empty()) editor_->TypeFirst(typed);
  // If another control has the focus, the editor opens without taking it away.
  if (owner_.focus().now() == this) editor_->view()->Change({.focused = ui::ViewState::kOn});
  PlaceEditor();
  MarkStale();
  return true;
}

// Extends the editor over adjacent columns and rows as far as the text needs them, but leaves the button of a
// list or lookup visible. The frame around it is drawn by the grid.
void Grid::PlaceEditor() {
  if (!editor_) return;
  const bool isThere = FindEdited();
  const CellPosition at = edited_.at();
  Box box = isThere ? view_.SeenBox(at) : Box();
  const CellType& type = isThere ? sheet_.TypeOf(at) : kCellTypes[0];
  if (!box.IsEmpty() && type.kind == CellType::kText &&
      (settings.textRunsOn || type.Has(CellType::kGrowsDown))) {
    const std::string text = editor_->EditedText().text;
    const Font font = FontOf(at);
    const Box body = view_.Body();
    Canvas& canvas = drawn_->pane().canvas();
    if (editor_->HasSeveralLines()) {
      const int height = MeasureText(canvas, text + " ", font, box.width - 8).height + 3;
      // Adds whole rows below the cell until the text fits. With a cell at 40 that is 20 high,
      // rows of 20 and a text of 50, the row at 60 extends the box to 40 and the row at 80 to 60,
      // and then the loop changes nothing more.
      for (const Lane& row : view_.rows())
        if (row.from > box.y && box.height < height)
          box.height = std::min(row.end(), body.bottom()) - box.y;
      // If the rows end before the text fits, the box grows into the empty area below them, but
      // not past the body's bottom.
      box.height = std::max(box.height, std::min(height, body.bottom() - box.y));
    } else {
      const int width = canvas.Measure(text, font).width + 12;
      // Works like the rows above, but there is no extension behind the last column: the box ends
      // with a column or at the body's right edge.
      for (const Lane& column : view_.columns())
        if (column.from > box.x && box.width < width)
          box.width = std::min(column.end(), body.right()) - box.x;
    }
  }
  // The grid has to be redrawn only if the frame has moved or changed its size.
  if (editorFrame_ != box) MarkStale();
  editorFrame_ = box;
  // This case also covers an edited record that no longer exists. The editor stays open with its
  // text and is merely moved outside the grid's corner.
  if (box.IsEmpty()) return editor_->view()->Place({-9, -9, 1, 1});  // scrolled out of view
  const int button = HasButton(at) ? ButtonOf(at).width : 0;
  // Leaves two points on each side for the frame. A box of 100 by 20 with a button of 16 gives an
  // editor of 80 by 16. The size never falls below one point, however narrow the cell is.
  editor_->view()->Place(
      {box.x + 2, box.y + 2, std::max(box.width - 4 - button, 1), std::max(box.height - 4, 1)});
}

// Finds the edited record, which a LOAD may have moved to another row or removed.
bool Grid::FindEdited() {
  if (!edited_.Find(sheet_)) return false;
  // The current cell moves along, so a caller that only wants to know whether the record exists
  // changes the position as well.
  current_ = target_ = edited_.at();
  return true;
}

// Discards the input, because it isn't meant for another record.
void Grid::LoseEdited() {
  // An editor and a list aren't open together, and both calls return at once if theirs is closed.
  // The flag makes TakeBehindLost catch what the user goes on typing.
  EndEdit(false, 0);
  CloseChoices(false, 0);
  hasLostCell_ = true;
}

// Closes the editor and, if keeps is true, stores and reports the value. The editor is taken out
// of editor_ first, so code that runs from here on sees the grid as no longer being edited, while
// the local pointer keeps the text alive until the end.
void Grid::EndEdit(bool keeps, char code) {
  if (!editor_) return;
  const std::unique_ptr<CellEditor> editor = std::exchange(editor_, nullptr);
  if (owner_.focus().now() == this) drawn_->Change({.focused = ui::ViewState::kOn});
  MarkStale();
  if (!keeps) return;
  // The record was removed during the input, so there is no cell left for the text. The bell tells
  // the user that it is dropped.
  if (!FindEdited()) return owner_.terminal().view().Bell();
  const CellPosition at = edited_.at();
  // If the text wasn't changed, the cell's own value is used, so a value that the editor can't
  // fully display isn't damaged. The report is sent in this case too.
  std::string text = editor->Finish().value_or(sheet_.ValueOf(at));
  // Has to be calculated before the next line, which moves the text into the sheet.
  const std::string shown = CodeOf(at, text);
  sheet_.SetValue(at, std::move(text));
  Report(at.column + 1, at.row + 1, shown, code);
  drawn_->CurrentChanged();
}

// --- Keys in the editor ---

// Returns the code for the program of a key that ended the input: 0xF1 for F1, with Ctrl 0xE1, with Shift
// 0xD1.
char Grid::CodeOfKey(const ui::Event& event) {
  if (event.code == ui::kKeyEnter) return '\r';
  if (event.code == ui::kKeyTab) return '\t';
  if (event.code < ui::kKeyF1) return 0;
  const int lowered =
      (event.modifiers & ui::kControl ? 16 : 0) + (event.modifiers & ui::kShift ? 32 : 0);
  // Ctrl lowers the code by 16 and Shift by 32, and both add up. Shift+F2 gives 0xF1 + 1 - 32 =
  // 0xD2, and Ctrl+Shift+F1 gives 0xC1.
  return static_cast<char>(0xF1 + event.code - ui::kKeyF1 - lowered);
}

// Returns true if the input is used up here. False hands the key on to the caller: function keys
// do so after the input has been stored, and other keys held with Ctrl or Alt do so while the
// editor stays open.
bool Grid::TakeInEditor(const ui::Event& event) {
  const CellPosition at = edited_.at();
  if (event.kind == ui::Event::kEdited) {
    editor_->HandleEvent(event);
    if (view_.SeenBox(at).IsEmpty()) view_.Show(at);  // the user has scrolled meanwhile
    view_.LayOut();
    PlaceEditor();
    return true;
  }
  if (event.kind != ui::Event::kKey) return true;
  // Read before EndEdit, since the arrow keys below step from the edges of the joined block in
  // which the input took place.
  const Block block = sheet_.BlockOf(at);
  switch (event.code) {
    case ui::kKeyEscape:
      EndEdit(false, 0);
      return true;
    case ui::kKeyEnter:
      if (event.modifiers & ui::kControl && sheet_.TypeOf(at).Has(CellType::kEllipsis)) {
        editor_->BeginLine();
      } else {
        EndEdit(true, '\r');
      }
      return true;
    case ui::kKeyUp:
    case ui::kKeyDown: {
      const bool up = event.code == ui::kKeyUp;
      EndEdit(true, 0);
      // Wraps around between the last row and the first.
      const int rows = sheet_.rowCount(), row = up ? block.first.row - 1 : block.last.row + 1;
      // With 10 rows, Up from row 0 gives (-1 + 10) % 10 = 9 and Down from row 9 gives 0. An empty
      // grid gives 0 instead of a division by zero. If the target is locked, the input still ends,
      // but no move follows.
      const CellPosition next{block.first.column, rows ? (row + rows) % rows : 0};
      if (!sheet_.IsLocked(next)) MoveTo(next, By::kKeys);
      return true;
    }
    default:
      if (event.code < ui::kKeyF1) return !(event.modifiers & (ui::kControl | ui::kAlt));
      EndEdit(true, CodeOfKey(event));
      return false;
  }
}

// --- Check boxes ---

bool Grid::IsChecked(CellPosition at) const {
  // Any digit from 1 to 9 counts as checked unless the value starts with a minus: "1" and "05" are
  // checked, while "", "0" and "-1" aren't. The first character is read only after a digit was
  // found, so the value can't be empty there.
  const std::string& value = sheet_.ValueOf(at);
  return value.find_first_of("123456789") != value.npos && value[0] != '-';
}

// Writes plain "0" or "1", so a checked cell with the value "5" turns to "0" and then to "1".
void Grid::Toggle(CellPosition at, char code) {
  if (sheet_.IsLocked(at)) return;
  sheet_.SetValue(at, IsChecked(at) ? "0" : "1");
  MarkStale();
  ReportCell(at, code);
  drawn_->CurrentChanged();
}

// --- Drop-down lists ---

void Grid::Choices::MoveTo(int item) {
  // Out-of-range targets are allowed and end at the first or last item, which the key handling
  // relies on. The view must exist already.
  if (items.empty()) return;
  current = std::clamp(item, 0, Count() - 1);
  view->SetCurrent(current);
}

void Grid::Choices::MoveToLetter(std::string_view typed, Terminal& terminal) {
  const auto labelOf = [this](int item) { return items[static_cast<size_t>(item)]; };
  // The search starts from the current item. A negative result means that no label fits, and the
  // current item stays.
  const int item = search.Find(typed, current, Count(), labelOf, terminal);
  if (item >= 0) MoveTo(item);
}

// Opens the list for the current cell and returns whether it is open now. On success choices_ is
// set and stays set until CloseChoices, so it doubles as the mark of an open list.
bool Grid::OpenChoices() {
  const CellPosition at = current_;
  if (choices_ || editor_ || sheet_.IsLocked(at)) return false;
  choices_ = std::make_unique<Choices>();
  // ChoicesPlace asks edited_ for the cell, so this has to precede the making of the view.
  edited_ = TrackedCell(sheet_, at);
  std::string_view list;
  if (const std::string* text = sheet_.Get(&CellStyle::text, at)) list = *text;
  // The last character of the cell's text is its separator: "red;green;" gives the items "red" and
  // "green". It is copied because the list is shortened while the items are taken from it.
  const char end = list.empty() ? '\0' : list.back();
  while (!list.empty()) choices_->items.emplace_back(TakePart(list, {&end, 1}));
  LayOut();
  view_.Show(at);
  view_.LayOut();
  choices_->view = maker_->NewDroppedRows(ChoicesPlace(choices_->Count()));
  if (!choices_->view) {
    choices_.reset();
    return false;
  }
  choices_->beside = at;
  choices_->view->SetFont(FontOf(at));
  choices_->view->SetLook({.lineHeight = cell_.height, .onColumns = true});
  // The view reads its rows directly from the Choices object, which therefore must outlive it.
  choices_->view->SetRows(choices_.get());
  // If the value isn't among the items, current stays -1. Closing the list then changes nothing
  // until the user has moved to an item.
  const auto value = std::find(choices_->items.begin(), choices_->items.end(), sheet_.ValueOf(at));
  if (value != choices_->items.end())
    choices_->MoveTo(static_cast<int>(value - choices_->items.begin()));
  MarkStale();
  return true;
}

// Returns the place of the list: below its cell, or above if there is more room in the window. In points from
// the grid's corner. The list's frame is outside this area, and aligned with that of the cell.
Box Grid::ChoicesPlace(int count) const {
  constexpr int kFrame = 3;
  Box box = view_.SeenBox(edited_.at());
  box.x += kFrame;
  box.width = std::max(box.width - 2 * kFrame, 1);
  // The window's height is kept in character cells and converted to points here.
  const int item = cell_.height, window_ = window->place.height * cell_.height;
  const int above = pane_.y + box.y, below = window_ - above - box.height;
  int height = count * item;
  const int half = (window_ - box.height) / 2;
  // A list may take up at most half of the window's height without the cell. With a window of 400,
  // a cell of 16 and items of 16, half is 192, so 20 items are cut from 320 to 192, which is 12
  // items. If not even two items fit in half, up to three are asked for nevertheless.
  if (height > half) {
    const int fitting = half / item;
    height = (fitting > 1 ? fitting : std::min(count, 3)) * item;
  }
  // The list goes above only if it doesn't fit below and there is more room above. Its top then
  // stops at the window's upper edge, which is -pane_.y seen from the grid.
  if (below < height && above > below)
    return {box.x, std::max(box.y - height, -pane_.y), box.width, std::min(height, above)};
  // Below the cell at least one item stays visible, even if the window ends there.
  return {box.x, box.bottom(), box.width, std::max(std::min(height, below), item)};
}

// Moves the list with its cell.
void Grid::PlaceChoices() {
  // FindEdited also moves the current cell to the record. The list is placed again only if the
  // record's position has changed.
  if (!choices_ || !FindEdited() || choices_->beside == edited_.at()) return;
  choices_->beside = edited_.at();
  view_.Show(edited_.at());
  view_.LayOut();
  choices_->view->Place(ChoicesPlace(choices_->Count()));
}

void Grid::CloseChoices(bool chooses, char code) {
  if (!choices_) return;
  // As in EndEdit, the member is emptied first. The view goes before the items it reads, and the
  // items live on in the local pointer for the value stored below.
  const std::unique_ptr<Choices> choices = std::exchange(choices_, nullptr);
  choices->view.reset();
  if (owner_.focus().now() == this) drawn_->Change({.focused = ui::ViewState::kOn});
  MarkStale();
  if (!chooses || choices->current < 0) return;
  // The record may have been removed while the list was open, so the choice has no cell to go to.
  if (!FindEdited()) return owner_.terminal().view().Bell();
  sheet_.SetValue(edited_.at(), choices->items[static_cast<size_t>(choices->current)]);
  ReportCell(edited_.at(), code);
  drawn_->CurrentChanged();
}

// Handles input while the list is open. False is returned only for keys from F1 upwards, which
// first accept the current item and are then left to the caller.
bool Grid::TakeInChoices(const ui::Event& event) {
  switch (event.kind) {
    case ui::Event::kPicked:
      if (event.code < 0) return true;
      choices_->MoveTo(event.code);
      CloseChoices(true, 0);
      return true;
    case ui::Event::kClosed:
      CloseChoices(false, 0);
      return true;
    case ui::Event::kText:
      choices_->MoveToLetter(event.text, owner_.terminal());
      return true;
    case ui::Event::kKey:
      break;
    default:
      return true;
  }
  // A key ends the word typed so far, so the next letter starts a new search.
  choices_->search.End();
  // A page is one item less than the visible ones, so one item stays in sight, but it is never
  // less than one step.
  const int page = std::max(1, choices_->view->VisibleCount() - 1);
  const std::pair<int, int> kSteps[] = {{ui::kKeyUp, -1},
                                        {ui::kKeyDown, 1},
                                        {ui::kKeyPageUp, -page},
                                        {ui::kKeyPageDown, page},
                                        {ui::kKeyHome, -choices_->Count()},
                                        {ui::kKeyEnd, choices_->Count()}};
  for (const auto& [key, step] : kSteps) {
    if (event.code != key) continue;
    // Home and End step by the full count and rely on MoveTo to stop at the ends. From item 3 of
    // 5, Home aims at -2 and reaches 0. With no current item (-1), Down reaches item 0.
    choices_->MoveTo(choices_->current + step);
    return true;
  }
  // After either call choices_ is empty, so the lines below may look only at the event.
  if (event.code == ui::kKeyEscape) CloseChoices(false, 0);
  if (event.code == ui::kKeyEnter) CloseChoices(true, '\r');
  if (event.code < ui::kKeyF1) return true;
  CloseChoices(true, CodeOfKey(event));
  return false;
}

// --- Keys in a cell that is not being edited ---

bool Grid::TakeText(std::string_view typed) {
  // Text means something different for each type: Space toggles a check box, presses a button or
  // starts a lookup, and letters search in a list. Where a case breaks, the text opens the editor
  // instead. The result is true in any event, so typed text doesn't get past a body cell.
  const CellType& type = sheet_.TypeOf(current_);
  const bool isSpace = typed == " ";
  switch (type.kind) {
    case CellType::kCheck:
      if (isSpace) Toggle(current_, ' ');
      return true;
    case CellType::kButton:
      if (!isSpace) break;
      ReportCell(current_, ' ');
      return true;
    case CellType::kLookup:
      if (!type.Has(CellType::kQuery)) break;
      if (isSpace && !sheet_.IsLocked(current_)) ReportCell(current_, kAsked);
      return true;
    case CellType::kChoices:
      if (type.Has(CellType::kTyped)) break;
      // If the cell is locked, the list doesn't open, and the letter is swallowed without a
      // search.
      if (typed != "(" && OpenChoices()) choices_->MoveToLetter(typed, owner_.terminal());
      return true;
    case CellType::kText:
      break;
  }
  Edit(Begin::kMarked, typed);
  return true;
}

// Handles the clipboard keys without an editor. Cut and paste affect only the current cell.
bool Grid::TakeCopyKey(int code) {
  ui::System* system = owner_.terminal().forms()->system();
  if (!system) return false;
  if (code == 'C') system->SetClipboard(CopiedText());
  // The text must be on the clipboard before the editor opens empty. The cell itself keeps its
  // value until the input ends, so Escape undoes the cut.
  if (code == 'X') system->SetClipboard(CopiedText(current_));
  if (code == 'X') Edit(Begin::kEmpty);
  if (code == 'V') Edit(Begin::kMarked, system->Clipboard());
  return true;
}

// Handles input after the program has moved the edited cell away. The rest of a word rings the bell. A key
// that would end the input only resets this state.
bool Grid::TakeBehindLost(const ui::Event& event) {
  if (!hasLostCell_) return false;
  const bool isTyped = event.kind == ui::Event::kText || event.kind == ui::Event::kEdited ||
                       event.code == ui::kKeyBackspace || event.code == ui::kKeyDelete;
  // The state lasts as long as the user goes on typing; the first other event ends it. Enter and
  // Escape are used up with that, and the remaining keys work as usual.
  hasLostCell_ = isTyped;
  if (isTyped) owner_.terminal().view().Bell();
  return isTyped || event.code == ui::kKeyEnter || event.code == ui::kKeyEscape;
}

bool Grid::TakeInCell(const ui::Event& event) {
  if (TakeBehindLost(event)) return true;
  if (!sheet_.IsBody(current_)) return false;
  if (event.kind == ui::Event::kText) return TakeText(event.text);
  const CellType& type = sheet_.TypeOf(current_);
  const bool control = event.modifiers & ui::kControl, drops = type.kind == CellType::kChoices;
  switch (event.code) {
    case 'C':
    case 'X':
    case 'V':
      return control && TakeCopyKey(event.code);
    case ui::kKeyDown:
      // The key is used up even if the list can't be opened, for example in a locked cell.
      if (drops && event.modifiers & (ui::kControl | ui::kAlt)) return OpenChoices() || true;
      break;
    case ui::kKeyEnter: {
      const bool back = event.modifiers & ui::kShift;
      // In this mode Enter moves on instead of opening the cell, and Ctrl+Enter does what Enter
      // does otherwise. If Stop finds nothing to do in the grid, the focus goes to the next
      // control, or with Shift to the previous one.
      if (settings.enterMode && !control) {
        if (!Stop(ui::kKeyEnter, back)) owner_.focus().MoveOn(back);
      } else if (drops) {
        OpenChoices();
      } else if (type.kind == CellType::kButton) {
        ReportCell(current_, '\r');
      } else if (type.Has(CellType::kQuery)) {
        if (!sheet_.IsLocked(current_)) ReportCell(current_, kAsked);
      } else {
        Edit(Begin::kMarked);
      }
      return true;
    }
    case ui::kKeyInsert:
      // The comma makes the result true whether or not the cell could be opened, so the key is
      // used up as soon as the setting is on.
      return settings.insertsAndDeletes && (drops ? OpenChoices() : Edit(Begin::kAtEnd), true);
    case ui::kKeyDelete:
      return settings.insertsAndDeletes && (Edit(Begin::kEmpty), true);
    default:
      break;
  }
  return MoveByKey(event);
}

}  // namespace vlt::gui
