/*
 * Keeps the text of an input field in step between the program, which reads and writes it, the
 * view, in which the user types, and the rules for typing: a mask, or the room for the digits of a
 * number. A key is tested by Type() and then arrives as an edited event, which marks the entry as
 * unfinished until Complete() formats it. While there is a view, its text is the valid one, and
 * EditedText() copies it to edited_. What the program writes goes through SetText() or Write() to
 * Rewrite(), unless it would disturb a number that is still being typed.
 */
#include <algorithm>

#include "base/characters.h"
#include "controls/kinds/date_choice.h"
#include "controls/kinds/edit_menu.h"
#include "controls/kinds/field.h"
#include "controls/kinds/grid/values.h"
#include "controls/kinds/kinds.h"
#include "controls/kinds/offers.h"
#include "core/interpreter.h"
#include "core/ports.h"
#include "terminal/dialogs.h"
#include "terminal/forms.h"
#include "terminal/key_definitions.h"
#include "terminal/mnemonics.h"
#include "terminal/view.h"

namespace vlt::gui {

constexpr int kUsualLimit = 1024;  // for a single line

// Option letters decide most of the settings. Implied decimals come from 'I', or from the switch
// of the window unless 'i' overrules it.
Field::Field(Controls& owner, const ControlKind& k, const ListRequest& request)
    : ListControl(owner, k, request),
      hint(request.hint),
      scrollBars((HasOption('M') ? 0 : 1) | (HasOption('>') ? 2 : 0)),
      isLocked(HasOption('L')),
      makesCapitals(HasOption('U')),
      impliesDecimals(HasOption('I') || (!HasOption('i') && window->switches & kWindowI)) {
  limit = request.limit;
  SetFormat(request.format);
  // SetFormat() has run by now, so format_ can be asked. A field with a format or with several
  // lines keeps the limit 0, and then never counts as full in HandleEvent().
  if (!limit && format_.empty() && !HasSeveralLines()) limit = kUsualLimit;
  SetAttributes(request.attributes);
}

Field::~Field() = default;

// Reads settings such as "[AutoComplete]DATAFILE=names;[Calendar]CALENDAR=YES".
void Field::SetAttributes(std::string_view sections) {
  while (!sections.empty()) {
    TakePart(sections, "[");
    // The second value depends on the first: `sections` begins behind the bracket only once the
    // name has been taken. If no other '[' follows, find() returns npos and the text is all that
    // remains.
    const std::string_view name = TakePart(sections, "]"),
                           text = sections.substr(0, sections.find('['));
    if (EqualIgnoringCase(name, "AutoComplete"))
      NeedOffers().entries.Set(*owner_.interpreter, text);
    if (EqualIgnoringCase(name, "Calendar")) dates().Set(text);
    sections.remove_prefix(text.size());
  }
}

SuggestionList& Field::NeedOffers() {
  if (!offers_) offers_ = std::make_unique<SuggestionList>(owner_, *this);
  return *offers_;
}

void Field::DropOffers() {
  offers_.reset();
}

DateChoice& Field::dates() {
  if (!dates_) dates_ = std::make_unique<DateChoice>(owner_, *this);
  return *dates_;
}

void Field::SetFormat(std::string_view format) {
  constexpr size_t kLongestNumber = 20;
  if (format == format_) return;  // the user may be typing
  // Taken before the mask is replaced, because Text() asks the mask. Without an old format, the
  // displayed text is carried over as it stands, line feeds included.
  const std::string text = format_.empty() ? edited_.text : Text();
  // Otherwise SetText() could take the text carried over for one that the user is typing, and
  // return without applying the new format.
  isUnfinished_ = false;
  const bool isNumber = format.find('#') != format.npos;
  // Tested before room_, mask_ and format_ change, so a number format of more than 20 characters
  // leaves the old one in force.
  if (isNumber && format.size() > kLongestNumber) Fail(Error::Length);
  std::optional<MaskedText> mask;
  if (!isNumber && !format.empty()) mask.emplace(format);
  room_.reset();
  if (isNumber) room_.emplace(*owner_.arithmetic, format, "", false);
  mask_ = std::move(mask);
  format_ = format;
  // A text that doesn't match is rejected, and leaves the field empty.
  if (!format.empty()) SetText("");
  SetText(text);
}

// --- Functions for programs ---

std::string Field::Text() const {
  if (mask_) return mask_->Typed();
  std::string text = edited_.text;
  // The program sees its own separator between lines. SetText() does the reverse.
  std::replace(text.begin(), text.end(), '\n', separator);
  return std::string(Trimmed(text));
}

void Field::SetText(std::string_view written) {
  // Has to be known before the text changes: Rewrite() marks a text that is put into an empty
  // field, but otherwise goes by the user's selection.
  const bool wasEmpty = TypedEnd(EditedText()) == 0;
  std::string text(Trimmed(written));
  // A program that reads the field after each key and writes the same text back must not end the
  // entry or move the cursor.
  if (isUnfinished_ && text == Text()) return;  // the user is typing
  if (mask_) {
    if (!mask_->Set(text)) Fail(Error::Mask);
    text = mask_->Shown();
  } else if (room_) {
    Number x;
    const std::string nothing = {
        '0', ' ', '+', '-', '(', ')', '%', owner_.arithmetic->point, owner_.arithmetic->thousands};
    // A text made up only of zeros, blanks, signs, brackets, percent signs, points and thousands
    // separators counts as empty. "0.00" therefore clears a numeric field instead of being
    // formatted.
    const bool isEmpty = text.find_first_not_of(nothing) == text.npos;
    if (!isEmpty && !ReadNumberField(*owner_.arithmetic, text, x)) Fail(Error::ValueKind);
    if (!isEmpty) return Rewrite(x);
    // x is still 0 here. A "-" or "0" that the user has begun stays when the program writes it
    // back, whereas an empty text clears the field.
    if (!written.empty() && IsBeingTyped(x)) return;
    text.clear();
  } else {
    std::erase(text, '\r');
    std::replace(text.begin(), text.end(), separator, '\n');
  }
  Rewrite(std::move(text), wasEmpty);
}

void Field::Rewrite(std::string text, bool wasEmpty) {
  const ui::FieldText before = EditedText();
  // ShowText() forgets the refused keys. They are kept here, to be put back if text and selection
  // come out as they were.
  const RefusedKeys refused = refused_;
  isUnfinished_ = false;
  if (room_) room_.emplace(*owner_.arithmetic, format_, text, false);
  // Without the focus there is no selection to preserve. With it, a text in a field that was empty
  // is marked as on entry; otherwise the old text and selection are handed to Rewritten().
  if (!owner_.focus().IsIn(*this))
    edited_ = {std::move(text)};
  else
    edited_ = wasEmpty ? Entered(std::move(text)) : Rewritten(EditedText(), std::move(text));
  // A cursor without a selection is held at the typed end at most, which a mask may put before the
  // end of the displayed text.
  if (edited_.from == edited_.to)
    edited_.from = edited_.to = std::min(edited_.to, TypedEnd(edited_));
  ShowText();
  if (edited_ == before) refused_ = refused;  // the user may be typing the rest of that number
}

// Returns true if the user is typing this number. A program may read the field after each key and write the number
// back. The typed text then stays unchanged, also while it is marked: "1." isn't 1.00 yet, "-" isn't 0, and 1234 can
// be 12.34.
bool Field::IsBeingTyped(Number x) const {
  Number typed;
  ReadNumberField(*owner_.arithmetic, EditedText().text, typed);
  return isUnfinished_ && Compare(*owner_.arithmetic, typed, x) == 0;
}

void Field::Rewrite(Number x) {
  if (!IsBeingTyped(x))
    Rewrite(NumberToEdit(*owner_.arithmetic, format_, x), EditedText().text.empty());
}

void Field::Read(ListRequest& request) {
  request.found = Text();
}

void Field::Write(const ListRequest& request) {
  if (!request.value) return SetText(*request.text);
  if (!room_) return SetText(NumberToText(*owner_.arithmetic, {}, *request.value));
  // Only a number other than 0 is displayed as one. A 0 empties a numeric field, unless the user
  // is just typing a number of that value.
  if (!request.value->IsZero()) return Rewrite(*request.value);
  if (!IsBeingTyped({})) SetText("");
}

std::optional<Number> Field::ReadNumber() const {
  if (!room_) return std::nullopt;
  Number x;
  ReadNumberField(*owner_.arithmetic, Text(), x);  // 0 for an empty field
  return x;
}

void Field::Lock(bool on) {
  isLocked = on;
  ShowSettings();
}

// --- The user's actions ---

void Field::NewView(ui::ControlMaker& maker, Box place) {
  view_ = maker.NewField(place);
  view_->SetRule(this);
  ShowSettings();
  // From now on EditedText() replaces edited_ by the text of the view. A text written before the
  // view existed must therefore be handed over before anybody asks for it.
  ShowText();
  PlaceViews(place);
}

// While focused, the field may be larger than its normal area.
void Field::PlaceViews(Box place) {
  const Size cell = owner_.terminal().forms()->cell();
  // The size is in hundredths of a cell: 2050 with cells 8 wide gives 2050 * 8 / 100 = 164.
  if (hasFocusSize_ && widthWithFocus) place.width = widthWithFocus * cell.width / 100;
  if (hasFocusSize_ && heightWithFocus) place.height = heightWithFocus * cell.height / 100;
  view_->Place(place);
  if (dates_) dates_->Show();
}

void Field::ShowState() {
  ListControl::ShowState();
  if (dates_) dates_->Show();
}

void Field::ShowLook() {
  ListControl::ShowLook();
  ShowSettings();
}

void Field::ShowSettings() {
  // Nothing is lost without a view, since NewView() calls this again and the whole look is built
  // from the current settings each time.
  if (!view_) return;
  ui::FieldLook look;
  look.severalLines = HasSeveralLines();
  look.wraps = !(scrollBars & 2);
  look.hasBar = scrollBars & 1;
  look.readOnly = isLocked;
  look.inCell = isInCell;
  look.secret = IsSecret();
  look.framed = !HasOption('B');
  // 1 is right, 0 centred and -1 left. If both options are given, 'R' wins.
  look.align = HasOption('R') ? 1 : HasOption('C') ? 0 : -1;
  look.hint = hint;
  if (HasUsualFont()) look.lineHeight = owner_.terminal().forms()->CellOf(*window).height;
  view_->SetLook(look);
}

// The reference is to edited_, which later calls and rewrites change. Whoever needs the text as it
// was has to copy it, as Rewrite() does with `before`.
const ui::FieldText& Field::EditedText() const {
  if (view_) edited_ = view_->Text();
  return edited_;
}

void Field::SetEditedText(const ui::FieldText& text) {
  edited_ = text;
  if (mask_) mask_->Fill(edited_);
  ShowText();
}

void Field::Replace(std::string_view typed) {
  ui::FieldText text = EditedText();
  const int from = std::min(text.from, text.to), to = std::max(text.from, text.to);
  // An empty text means deletion. Erase() is asked first, because a mask removes characters in its
  // own way. Only with kAsUsual is the marked part cut out here, and the cursor put where it
  // began.
  if (typed.empty()) {
    if (Erase(text, false) == kAsUsual) {
      text.text.erase(static_cast<size_t>(from), static_cast<size_t>(to - from));
      text.from = text.to = from;
    }
  } else if (!Type(text, typed)) {
    return owner_.terminal().view().Bell();
  }
  if (view_) view_->SetText(text);
  // Takes the same path as a key, so that the flags, the reports to the program and the search for
  // suggestions follow.
  HandleEvent({.kind = ui::Event::kEdited});
}

// Opens the context menu, unless the program has a menu of its own, which then gets the click.
void Field::OnContextMenu(const ui::Event&) {
  if (menuValue || !owner_.interpreter) return;
  // The menu opens later, from the wait point, not in the middle of this event. The field is
  // remembered by its number and looked up, because it may have been removed by then.
  owner_.interpreter->host->waitPoint().After(0, [&owner = owner_, number = number] {
    auto* field = dynamic_cast<Field*>(owner.Find(number));
    if (!field) return;
    Dialogs& dialogs = owner.terminal().dialogs();
    const int chosen = dialogs.Choose(EditMenu(*field, dialogs), nullptr);
    field = dynamic_cast<Field*>(owner.Find(number));  // the field may be gone by now
    if (field) ChooseEdit(*field, dialogs, chosen);
  });
}

void Field::ShowText() {
  refused_ = {};
  if (!view_) return;
  view_->SetText(edited_);
  ShowIdle();
}

// Sets the formatted number that is displayed without focus. During input, the plain number is displayed. A
// secret one is never displayed.
void Field::ShowIdle() {
  if (!view_ || format_.empty() || mask_) return;
  const std::string& text = EditedText().text;
  const std::string shown = IsSecret() ? "" : ShownByMask(*owner_.arithmetic, format_, text);
  view_->SetIdleText(shown, PlacesToEdit(*owner_.arithmetic, shown, text));
}

// Returns the text and selection as when the field is entered with a key: typing replaces the text.
ui::FieldText Field::Entered(std::string text) const {
  ui::FieldText entered{std::move(text)};
  // With 'E' the cursor goes behind the typed text and nothing is marked. Otherwise a single line
  // is marked as a whole, but several lines aren't, so that one key doesn't wipe out a long text.
  if (HasOption('E'))
    entered.from = entered.to = TypedEnd(entered);
  else if (!HasSeveralLines())
    entered.to = static_cast<int>(entered.text.size());
  return entered;
}

void Field::FocusGained(bool marks) {
  refused_ = {};
  if (mask_) mask_->ForgetSteps();
  // PlaceViews() reads this flag, so it is set before the field is placed. FocusLost() likewise
  // clears it before placing the field again.
  hasFocusSize_ = widthWithFocus || heightWithFocus;
  if (hasFocusSize_ && view_) {
    Place();
    view_->Change({.onTop = ui::ViewState::kOn});
  }
  if (!marks || (HasSeveralLines() && !HasOption('E'))) return;
  edited_ = Entered(EditedText().text);
  ShowText();
}

// If a button that only signals gets the focus, the change isn't reported yet. The program may read the field
// nevertheless, so its amount is completed.
void Field::FocusLost() {
  // Must come before Complete(), which clears isUnfinished_: IsChanged() needs that flag to notice
  // a change that hasn't been recorded yet.
  isChanged_ = IsChanged();
  if (isUnfinished_) Complete();
  ShowIdle();
  if (offers_) offers_->Close();
  if (std::exchange(hasFocusSize_, false)) Place();
}

bool Field::TakeTab(bool /*back*/) {
  if (offers_) offers_->TakeMarked();
  if (dates_ && dates_->Close()) owner_.focus().Give(this, MovedBy::kKeys);
  return false;
}

bool Field::Close() {
  const bool isOpen = offers_ && offers_->IsOpen();
  if (isOpen) offers_->Close();
  return isOpen;
}

// Inserts the decimal point into digits typed without one, if decimals are implied: 1234 becomes 12.34.
std::string Field::WithImpliedPoint(std::string text) const {
  const char point = owner_.arithmetic->point;
  const size_t at = format_.find('.');
  // A point or thousands separator in the text shows that the user has placed the digits himself,
  // so the text stays as it is.
  const std::string byHand = {point, owner_.arithmetic->thousands};
  if (!impliesDecimals || at == format_.npos || text.find_first_of(byHand) != text.npos)
    return text;
  const auto decimals = static_cast<size_t>(
      std::count_if(format_.begin() + static_cast<std::ptrdiff_t>(at), format_.end(),
                    [](char c) { return c == '0' || c == '#'; }));
  // If there is no digit, find_last_of() returns npos, and adding 1 wraps it to 0. The minimum in
  // the next line then keeps `begin` from being npos.
  const size_t end = text.find_last_of("0123456789") + 1;  // 0: none
  const size_t begin = std::min(text.find_first_of("0123456789"), end);
  if (end == 0) return text;
  // Fills up with zeros until one digit stands before the point. With two decimals, "-5" has begin
  // 1 and end 2, becomes "-005", and the point goes in at max(2, 4) - 2 = 2: "-0.05". For "1234"
  // no zeros are needed, and the point goes in at 4 - 2 = 2.
  if (end - begin <= decimals) text.insert(begin, decimals + 1 - (end - begin), '0');
  text.insert(std::max(end, begin + decimals + 1) - decimals, 1, point);
  return text;
}

// With option A, the program may have read the typed number before it is complete. If Complete() changes more than its
// format, that still counts as a change.
bool Field::IsChanged() const {
  if (isChanged_ || !isUnfinished_ || !room_) return isChanged_;
  // Goes through the steps of Complete() on a copy. With two implied decimals, "1234" turns into
  // "12.34" and counts as changed, while "12.5" only lacks its format and doesn't.
  std::string text = WithImpliedPoint(EditedText().text);
  DropLooseThousands(*owner_.arithmetic, *room_, text);
  // These steps can leave a lone sign as it is, but Complete() will empty the field, and that is a
  // change too.
  const bool isSignAlone = !text.empty() && text.find_first_of("0123456789") == text.npos;
  return isSignAlone || text != edited_.text;
}

// Formats a completed number: "12.5" becomes "12.50".
void Field::Complete() {
  Number x;
  // The exchange stands first so that the flag is cleared in any case. Only typed digits get an
  // implied point: a number from the program already has its value.
  const bool isTyped = std::exchange(isUnfinished_, false) || isChanged_;
  if (mask_) return;
  if (HasOption('T')) {
    const std::string text(TrimRight(EditedText().text));
    const int end = static_cast<int>(text.size());
    // Trimming may have cut off the place where the cursor was, so both ends of the selection are
    // drawn back to the new end.
    edited_ = {text, std::min(edited_.from, end), std::min(edited_.to, end)};
  }
  std::string text = isTyped ? WithImpliedPoint(edited_.text) : edited_.text;
  if (room_ && isTyped && DropLooseThousands(*owner_.arithmetic, *room_, text))
    owner_.terminal().view().Bell();
  // A sign alone isn't a number.
  const bool isEmpty = text.find_first_of("0123456789") == text.npos;
  if (room_ && isEmpty) edited_ = {};
  // If the text can't be read as a number, it stays as typed.
  if (room_ && !isEmpty && ReadNumberField(*owner_.arithmetic, text, x))
    edited_ = Rewritten(edited_, NumberToEdit(*owner_.arithmetic, format_, x));
  if (room_ || HasOption('T')) ShowText();
}

void Field::FinishEntry() {
  // ReportChange() completes the entry itself. The other branch is for a number that the program
  // already knows and that lacks only its format.
  if (IsChanged())
    ReportChange();
  else if (isUnfinished_)
    Complete();
}

void Field::ReportChange() {
  // Comes first, so that the earlier entries and the program get the finished text, "12.50" and
  // not "12.5". Secret texts are not kept.
  Complete();
  if (offers_ && isChanged_ && !IsSecret()) offers_->entries.Keep(*owner_.interpreter, Text());
  ListControl::ReportChange();
}

bool Field::Type(ui::FieldText& field, std::string_view typed) const {
  // Refusals are remembered only for single keys in a field with a format, not for pasted text,
  // nor where just a limit applies.
  const bool isKey = typed.size() == 1 && !format_.empty();
  const ui::FieldText place = field;
  if (isKey && refused_.Refuses(place)) return false;
  if (TakesTyped(field, typed)) return true;
  if (!isKey) return false;
  const auto at = static_cast<size_t>(std::min(field.from, field.to));
  refused_.Note(
      place, typed[0],
      mask_ ? !mask_->IsWithinDigits(at) : PartsDigits(*owner_.arithmetic, format_, typed[0]));
  return false;
}

bool Field::TakeBack(const ui::FieldText& field) const {
  return refused_.TakeBack(field);
}

bool Field::Undo(ui::FieldText& field, bool again) const {
  if (mask_) mask_->Undo(field, again);
  // Only a mask undoes steps here. Without one, the answer is false and the text is untouched.
  return mask_.has_value();
}

int Field::TypedEnd(const ui::FieldText& field) const {
  return mask_ ? mask_->TypedEnd() : static_cast<int>(field.text.size());
}

ui::TypingRule::Erasing Field::Erase(ui::FieldText& field, bool back) const {
  if (mask_) return mask_->Erase(field, back) ? kErased : kRefused;
  // True if a single character is to go and there is one: nothing is marked, and the cursor is
  // neither at the start for backspace nor at the end for delete. Only this case in a numeric
  // field needs EraseSign().
  const bool isOne = field.from == field.to && field.to != (back ? 0 : TypedEnd(field));
  if (!room_ || !isOne) return kAsUsual;
  return EraseSign(*owner_.arithmetic, field, back) ? kErased : kRefused;
}

bool Field::TakesTyped(ui::FieldText& field, std::string_view typed) const {
  const std::string text = AsTyped(makesCapitals ? MapBytes(typed, kUpperCase) : typed,
                                   HasSeveralLines(), owner_.separator);
  if (mask_) return mask_->Type(field, text, owner_.separator);
  // Works on a copy, so that a refused text leaves the caller's text and selection as they were.
  ui::FieldText next = field;
  if (room_) MakePlace(*owner_.arithmetic, next, text);
  if (!PutTyped(next, text, limit)) return false;
  // Measured with the implied point in place, as the number will be completed: with two decimals,
  // "1234" needs room for two digits before the point, not four.
  const bool fits =
      !room_ || Fits(*owner_.arithmetic, *room_, WithImpliedPoint(next.text), Typing::kUnfinished);
  if (!fits) return false;
  field = std::move(next);
  return true;
}

void Field::TakeOffer(const std::string& text) {
  const int end = static_cast<int>(text.size());
  edited_ = {text, end, end};
  const bool fits = !mask_ || mask_->Fill(edited_);
  ShowText();
  if (owner_.focus().now() == this) view_->Change({.focused = ui::ViewState::kOn});
  owner_.focus().Give(this, MovedBy::kMouse);
  // A suggestion that the mask doesn't take ends with the bell, and no change is reported.
  if (!fits) return owner_.terminal().view().Bell();
  nextCode_ = kClicked;
  Changed();
}

// Searches suggestions when the display is updated, not at each key, because only the latest text matters.
void Field::ShowChanges() {
  // The flag is cleared even if the list of suggestions has been dropped since the key was typed.
  if (std::exchange(looksForOffers_, false) && offers_) offers_->Update();
}

bool Field::Owns(ui::Id id) {
  return ListControl::Owns(id) || (offers_ && offers_->Owns(id)) || (dates_ && dates_->Owns(id));
}

bool Field::HandleEvent(const ui::Event& event) {
  // The suggestions and the calendar come first; what they handle doesn't reach the field.
  if ((offers_ && offers_->HandleEvent(event)) || (dates_ && dates_->HandleEvent(event)))
    return true;
  if (event.kind == ui::Event::kEdited) {
    const ui::FieldText before = std::exchange(edited_, view_->Text());
    // A text that differs from the mask's own was changed without it. The mask takes it over, and
    // its version is displayed.
    if (mask_ && edited_.text != mask_->Shown()) {
      mask_->Follow(edited_);
      ShowText();
    }
    // True in both directions: when the last character goes and when the first one comes.
    const bool emptied = before.text.empty() != edited_.text.empty();
    const bool isFull = limit && edited_.text.size() >= static_cast<size_t>(limit);
    // Set before the report. A program that answers by writing the number back must find the entry
    // unfinished, or IsBeingTyped() would let it overwrite what was typed.
    isChanged_ = isUnfinished_ = true;
    if (reportsAll || (HasOption('N') && emptied) || (HasOption('F') && isFull)) Report();
    looksForOffers_ = offers_ != nullptr;
    if (looksForOffers_) MarkStale();
    return true;
  }
  if (event.kind == ui::Event::kWheel && reportsWheel) {
    nextCode_ = event.code > 0 ? kKeyUp : kKeyDown;
    Report();
  }
  if (event.kind == ui::Event::kKey && event.code == ui::kKeyEnter && !HasSeveralLines()) {
    ReportChange();
    return true;
  }
  // Keys and text that nobody has used are passed back as unhandled; other events end here.
  return event.kind != ui::Event::kKey && event.kind != ui::Event::kText;
}

void AddFields(Kinds& kinds) {
  kinds.push_back({kMultiLine, "MULTI_LINE", 0x0008, MakeControl<Field, ListRequest>});
}

}  // namespace vlt::gui
