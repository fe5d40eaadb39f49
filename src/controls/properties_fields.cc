// Properties of fields, some of which lists have too.
#include "controls/kinds/date_choice.h"
#include "controls/kinds/field.h"
#include "controls/kinds/kinds.h"
#include "controls/kinds/offers.h"
#include "controls/properties.h"

namespace vlt::gui {
namespace {

// The cast is unchecked. Properties that lists share have to use ListControlOf, because a list is
// not a Field.
Field& FieldOf(PropertyCall& c) {
  return static_cast<Field&>(c.control);
}
ListControl& ListControlOf(PropertyCall& c) {
  return static_cast<ListControl&>(c.control);
}

void Length(PropertyCall& c) {
  ListControl& field = ListControlOf(c);
  if (!c.writes) return c.Give(Number(field.limit));
  const int limit = c.Integer();
  if (limit <= 0) Fail(Error::Component);
  // The kind is tested before FieldOf, whose cast holds for fields only.
  const bool isMasked = c.control.kind.number == kMultiLine && !FieldOf(c).format().empty();
  // A multi-line field with a format keeps its limit. The write is still checked for being
  // positive, but then has no effect and raises no error.
  if (!isMasked) field.limit = limit;
}

// Programs count two characters for a line end.
std::string WithLineEnds(std::string_view text) {
  std::string lines;
  for (char c : text) lines += c == '\n' ? std::string("\r\n") : std::string(1, c);
  return lines;
}
// Turns a position in the edited text into the program's count by expanding the text before it. In
// "ab\ncd", position 3 becomes 4, because the line end counts twice.
int ToProgram(const ListControl& field, int at) {
  return static_cast<int>(
      WithLineEnds(field.EditedText().text.substr(0, static_cast<size_t>(at))).size());
}
// The reverse of ToProgram. In "ab\ncd", offset 4 gives position 3. Offset 3 would fall inside the
// line end and also gives 3, just after it. Offsets beyond the text stop at its end. The offset
// has 64 bits because SelectLength passes a sum that may exceed an int.
int FromProgram(const ListControl& field, int64_t offset) {
  const std::string& text = field.EditedText().text;
  int at = 0;
  for (; offset > 0 && at < static_cast<int>(text.size()); ++at)
    offset -= text[static_cast<size_t>(at)] == '\n' ? 2 : 1;
  return at;
}

void SelectOffset(PropertyCall& c) {
  ListControl& field = ListControlOf(c);
  ui::FieldText text = field.EditedText();
  // The selection may run backwards, with from after to, so its start is the smaller of the two.
  int offset = ToProgram(field, std::min(text.from, text.to));
  c.Value(offset, 0, INT32_MAX);
  if (!c.writes) return;
  // Writing an offset drops the selection and leaves an empty one at that place. A program that
  // wants both has to write the offset first and the length after it.
  text.from = text.to = FromProgram(field, offset);
  field.SetEditedText(text);
}

void SelectLength(PropertyCall& c) {
  ListControl& field = ListControlOf(c);
  ui::FieldText text = field.EditedText();
  const int begin = std::min(text.from, text.to);
  const int from = ToProgram(field, begin);
  // The difference of two converted positions, so a line end inside the selection counts as two
  // characters.
  int length = ToProgram(field, std::max(text.from, text.to)) - from;
  c.Value(length, 0, INT32_MAX);
  if (!c.writes) return;
  text.from = begin;
  // Widened before adding: a length of INT32_MAX is allowed and would overflow an int as soon as
  // the selection starts after 0.
  text.to = FromProgram(field, int64_t{from} + length);
  field.SetEditedText(text);
}

void SelectText(PropertyCall& c) {
  ListControl& field = ListControlOf(c);
  ui::FieldText text = field.EditedText();
  // minmax returns references, so from and to refer to the members of text. Those must not change
  // before the last use below.
  const auto [from, to] = std::minmax(text.from, text.to);
  const auto begin = static_cast<size_t>(from), length = static_cast<size_t>(to - from);
  if (!c.writes) return c.Give(WithLineEnds(text.text.substr(begin, length)));
  std::string written = c.text;
  // The edited text keeps line ends as '\n' alone. Dropping '\r' lets a program write back what it
  // has read without doubling anything.
  std::erase(written, '\r');
  text.text.replace(begin, length, written);
  // The written text becomes the new selection. Its length is taken after the '\r' characters are
  // gone, in the field's own count.
  field.SetEditedText({text.text, from, from + static_cast<int>(written.size())});
}

void Nul(PropertyCall& c) {
  c.Value(FieldOf(c).hint, 8192);
  if (c.writes) FieldOf(c).ShowSettings();
}

void Lock(PropertyCall& c) {
  // A copy, so that the field's state changes through Lock() and not behind its back.
  bool locked = FieldOf(c).isLocked;
  c.Value(locked);
  if (c.writes) FieldOf(c).Lock(locked);
}

void Scroll(PropertyCall& c) {
  Field& field = FieldOf(c);
  if (!c.writes) return c.Give(Number(field.scrollBars));
  // Writing can take scroll bars away but not add them. With 3 stored, writing 1 leaves 1, and
  // writing 3 afterwards still leaves 1.
  field.scrollBars &= c.Integer();
  field.ShowSettings();
}

void ScrollWheel(PropertyCall& c) {
  int& wheel = ListControlOf(c).wheel;
  c.Value(wheel, INT32_MIN, INT32_MAX);
  // Either view may be missing or be of another type; the cast then gives null and the view is
  // passed over. Any value other than 0 turns wheel scrolling on. The loop also runs after a read,
  // where it applies the stored value again.
  for (ui::ControlView* view : {c.control.view(), c.control.listView()})
    if (auto* rows = dynamic_cast<ui::RowsView*>(view)) rows->ScrollByWheel(wheel != 0);
}

// One function serves both the width and the height; the member pointer selects which. The size is
// checked in a copy, so a negative one fails before the field is changed.
template <int Field::*kSize>
void SizeWithFocus(PropertyCall& c) {
  Field& field = FieldOf(c);
  int size = field.*kSize;
  c.Hundredths(size);
  if (size < 0) Fail(Error::Range);
  field.*kSize = size;
}

// --- Auto-completion and calendar ---

void AutoComplete(PropertyCall& c) {
  Field& field = FieldOf(c);
  if (!c.writes) return c.Give(field.offers() ? field.offers()->entries.Settings() : "");
  // Empty text removes the offers altogether, after which reading gives empty text again.
  if (c.text.empty()) return field.DropOffers();
  field.NeedOffers().entries.Set(c.in, c.text);
}

void AutoValue(PropertyCall& c) {
  SuggestionList* offers = FieldOf(c).offers();
  if (!c.writes) return c.Give(offers ? offers->Items() : "");
  // Without offers, a write is ignored. AutoComplete has to be set before items can be stored.
  if (offers) offers->SetItems(c.text);
}

void AutoCtl(PropertyCall& c) {
  c.Value(FieldOf(c).offersValue, INT32_MIN, INT32_MAX);
}

void Calendar(PropertyCall& c) {
  if (!c.writes) return c.Give(FieldOf(c).dates().Settings());
  FieldOf(c).dates().Set(c.text);
}

}  // namespace

void AddFieldProperties(PropertyEntries& entries) {
  const PropertyEntry own[] = {
      {Property::kAuto, [](PropertyCall& c) { c.Value(ListControlOf(c).reportsAll); }},
      {Property::kSep, [](PropertyCall& c) { c.Value(ListControlOf(c).separator, false); }},
      {Property::kSepLoad, [](PropertyCall& c) { c.Value(ListControlOf(c).loadSeparator, false); }},
      {Property::kSignalOnExit, [](PropertyCall& c) { c.Value(ListControlOf(c).signalsExit); }},
      {Property::kLen, Length},
      {Property::kLock, Lock},
      {Property::kUppercase, [](PropertyCall& c) { c.Value(FieldOf(c).makesCapitals); }},
      {Property::kNul, Nul},
      {Property::kScroll, Scroll},
      {Property::kScrollWheel, ScrollWheel},
      {Property::kGenerateScrollEom,
       [](PropertyCall& c) { c.Value(FieldOf(c).reportsWheel, INT32_MIN, INT32_MAX); }},
      {Property::kImpliedDecimal, [](PropertyCall& c) { c.Value(FieldOf(c).impliesDecimals); }},
      {Property::kOnFocusCols, SizeWithFocus<&Field::widthWithFocus>},
      {Property::kOnFocusLines, SizeWithFocus<&Field::heightWithFocus>},
      {Property::kAutoComplete, AutoComplete},
      {Property::kAutoValue, AutoValue},
      {Property::kAutoCtl, AutoCtl},
      {Property::kCalendar, Calendar},
      {Property::kSelectOffset, SelectOffset},
      {Property::kSelectLength, SelectLength},
      {Property::kSelectText, SelectText},
  };
  entries.insert(entries.end(), std::begin(own), std::end(own));
}

}  // namespace vlt::gui
