/*
 * Puts a line of text above the list and keeps the two in step: choosing an item writes its text
 * into the line, and typing selects the item with the same text, or none. A drop-down list is open
 * exactly while rows_ is set; Drop and GoBack close it. Choices made while it is open only set
 * isChanged_, which Drop reports on closing and GoBack takes back. As long as there is no field,
 * edited_ alone holds the text, until NewView passes it on.
 */
#include "controls/kinds/combo.h"

#include <algorithm>

#include "base/typed_text.h"
#include "controls/kinds/kinds.h"
#include "drawing/pictures.h"
#include "terminal/forms.h"
#include "terminal/key_definitions.h"

namespace vlt::gui {

Combo::Combo(Controls& owner, const ControlKind& k, const ListRequest& request)
    : List(owner, k, request),
      drops_(k.number == kDropBox || k.number == kVardropBox),
      isEditable_(k.number == kVarlistBox || k.number == kVardropBox) {
  limit = request.limit;
}

// --- Functions for programs ---

void Combo::Read(ListRequest& request) {
  if (!isEditable_ || request.wantsNumber) return List::Read(request);
  request.found = Trimmed(EditedText().text);
}

// If the user can type, the program can write any text.
void Combo::Write(const ListRequest& request) {
  // A value from the program outdates the state that Escape would restore.
  before_.reset();
  // After Load the line is already empty, so the user's input comes from loadedOver_. It must be
  // taken before the line is overwritten, because Rewritten needs the old state.
  const ui::FieldText before = loadedOver_ ? *loadedOver_ : EditedText();
  loadedOver_.reset();
  if (!isEditable_ || request.value) {
    List::Write(request);
  } else {
    ChooseTyped(Trimmed(*request.text));
    SetEditedText({std::string(Trimmed(*request.text))});
  }
  if (isEditable_ && owner_.focus().IsIn(*this)) SetEditedText(Rewritten(before, edited_.text));
}

void Combo::Load(ListRequest& request) {
  before_.reset();
  List::Load(request);
  if (request.item) return;
  // Of several loads in a row, only the first still sees the user's input; the later ones find the
  // emptied line.
  if (!loadedOver_) loadedOver_ = EditedText();
  SetEditedText({});
}

void Combo::Choose(int item, bool on) {
  List::Choose(item, on);
  ShowChosen();
}

void Combo::ChooseNone() {
  List::ChooseNone();
  ShowChosen();
}

const ui::FieldText& Combo::EditedText() const {
  // Once the field exists, its text counts. The result refers to edited_, so a later call may
  // change it under the caller.
  if (field_) edited_ = field_->Text();
  return edited_;
}

void Combo::SetEditedText(const ui::FieldText& text) {
  edited_ = text;
  if (field_) field_->SetText(edited_);
}

// --- The user's actions ---

int Combo::LineHeight() const {
  return std::max(1, static_cast<int>(owner_.terminal().forms()->cell().height));
}

Box Combo::PlaceOfRows(Box place) const {
  const int line = LineHeight();
  // The list gets at least one line, and a drop-down list no more than its items need: with a
  // height of 100, lines of 20 and 3 items, that is min(80, 60) = 60.
  int height = std::max(place.height - line, line);
  if (drops_) height = std::min(height, std::max(count(), 1) * line);
  return {place.x, place.y + line, place.width, height};
}

void Combo::PlaceViews(Box place) {
  field_->Place({place.x, place.y, place.width, LineHeight()});
  if (rows_) rows_->Place(PlaceOfRows(place));
}

void Combo::NewView(ui::ControlMaker& maker, Box place) {
  field_ = maker.NewField(place);
  field_->SetLook({.readOnly = !isEditable_, .framed = !HasOption('B'), .arrow = drops_});
  if (isEditable_) field_->SetRule(this);
  // The rows of a drop-down list are made by Drop instead.
  if (!drops_) List::NewView(maker, place);
  PlaceViews(place);
  SetEditedText(edited_);
}

// A drop-down list isn't part of the picture.
Picture Combo::Capture() {
  if (drops_ || !rows_) return List::Capture();
  return Joined(field_->Capture(), rows_->Capture());
}

bool Combo::Owns(ui::Id id) {
  return (field_ && field_->id() == id) || (rows_ && rows_->id() == id);
}

void Combo::ShowChosen() {
  // Chosen counts from 1, with 0 for none, while Text counts rows from 0.
  const int chosen = Chosen();
  const std::string text = chosen ? Text(chosen - 1, 0) : "";
  // Typing replaces the text.
  SetEditedText({text, 0, isEditable_ ? static_cast<int>(text.size()) : 0});
}

// Changes in an open drop-down list are reported when it closes.
void Combo::Drop(bool open) {
  // Does nothing if the list is already as wanted, so a close event after GoBack reports nothing.
  if (!drops_ || open == (rows_ != nullptr)) return;
  if (open) {
    before_ = {Chosen(), EditedText(), isChanged_};
    // The list opens at its final place, because some desktops can't move an open one.
    rows_ = NewMaker()->NewDroppedRows(PlaceOfRows(PlaceInPoints()), LineHeight());
    ShowLook();
    return ShowItems();
  }
  rows_.reset();
  nextCode_ = kClicked;
  if (isChanged_) Report();
}

// Restores the previous value. The program isn't told of values that were only browsed.
void Combo::GoBack() {
  if (!before_) return Drop(false);
  rows_.reset();
  // Calls the functions of List, because those of this class would replace the line by the item's
  // text, and the saved text may match no item.
  List::ChooseNone();
  if (before_->chosen) List::Choose(before_->chosen);
  SetEditedText(before_->text);
  isChanged_ = before_->isChanged;
}

bool Combo::Close() {
  const bool isOpen = drops_ && rows_;
  if (isOpen) GoBack();
  return isOpen;
}

void Combo::FocusGained(bool marks) {
  loadedOver_.reset();
  if (isEditable_ && marks)
    SetEditedText({EditedText().text, 0, static_cast<int>(edited_.text.size())});
}

void Combo::MoveTo(int row, Choice) {
  if (IsChosen(row + 1)) return;
  Choose(row + 1);
  // While the list is open, the change is only noted, so that browsing doesn't disturb the
  // program.
  if (drops_ && rows_) {
    isChanged_ = true;
  } else {
    Changed();
  }
}

// Chooses the item with this text, if there is one.
void Combo::ChooseTyped(std::string_view text) {
  List::ChooseNone();
  current = FindCode(text);
  if (current) at(current).isSelected = true;
  MarkStale();
}

void Combo::Typed() {
  loadedOver_.reset();
  ChooseTyped(EditedText().text);
  Changed();
  // The program has been told of this input, so Escape must not undo it.
  if (reportsAll) before_.reset();
}

bool Combo::Type(ui::FieldText& field, std::string_view typed) const {
  return PutTyped(field, AsTyped(typed, false, owner_.separator), limit);
}

bool Combo::TakeKey(const ui::Event& event) {
  const bool isOpen = drops_ && rows_, opens = drops_ && event.code == ui::kKeyDown;
  // Alt with Up or Down opens or closes the list, and Down alone opens it. In an open list, Down
  // without Alt goes on to List.
  if (event.modifiers & ui::kAlt || (opens && !isOpen)) {
    if (event.code != ui::kKeyUp && event.code != ui::kKeyDown) return false;
    Drop(!isOpen);
    const bool isWindow = owner_.terminal().kind() == Terminal::Kind::kWindow;
    if (rows_ && !isWindow && !current && count()) MoveTo(0, Choice::kAlone);
  } else if (isOpen && event.code == ui::kKeyEscape) {
    GoBack();
  } else if (isOpen && event.code == ui::kKeyEnter) {
    Drop(false);
  } else {
    return List::TakeKey(event);
  }
  return true;
}

// In a window, an open drop-down list has the focus, so typed text is passed to the line.
bool Combo::TakeText(std::string_view typed) {
  if (!isEditable_) return ItemControl::TakeText(typed);
  ui::FieldText text = EditedText();
  if (!Type(text, typed)) return true;
  SetEditedText(text);
  Typed();
  return true;
}

bool Combo::HandleEvent(const ui::Event& event) {
  switch (event.kind) {
    case ui::Event::kEdited:
      Typed();
      return true;
    case ui::Event::kArrow:
      owner_.focus().Give(this, MovedBy::kMouse);
      Drop(!rows_);
      return true;
    case ui::Event::kClosed:
      Drop(false);
      return true;
    case ui::Event::kPicked:
      if (!drops_) return List::HandleEvent(event);
      // Chooses before closing, so that Drop finds isChanged_ set and reports the choice.
      if (event.code >= 0 && event.code < count()) MoveTo(event.code, Choice::kAlone);
      Drop(false);
      return true;
    case ui::Event::kWheel:
      // The wheel changes the item only while the list is closed. Without items it must stop here,
      // because clamp needs an upper limit of at least 0.
      if (!drops_ || rows_ || !wheel || !count()) return true;
      MoveTo(std::clamp(CurrentRow() - event.code, 0, count() - 1), Choice::kAlone);
      nextCode_ = event.code > 0 ? kKeyUp : kKeyDown;
      if (isChanged_) Report();
      return true;
    default:
      return List::HandleEvent(event);
  }
}

void AddCombos(Kinds& kinds) {
  const Maker<ListRequest> make = MakeControl<Combo>;
  kinds.push_back({kVarlistBox, "VARLIST_BOX", 0x0040, make});
  kinds.push_back({kDropBox, "DROP_BOX", 0x0020, make});
  kinds.push_back({kVardropBox, "VARDROP_BOX", 0x0080, make});
}

}  // namespace vlt::gui
