// Properties of all kinds: place, state and appearance.
#include "base/text.h"
#include "controls/kinds/button.h"
#include "controls/kinds/field.h"
#include "controls/kinds/kinds.h"
#include "controls/kinds/list.h"
#include "controls/kinds/tree.h"
#include "controls/properties.h"
#include "drawing/font_text.h"

namespace vlt::gui {
namespace {

// Gives null for a control that is not a ListControl. Eom and Value take null to mean a button and
// then cast without a check.
ListControl* AsList(Control& control) {
  return dynamic_cast<ListControl*>(&control);
}

void Lines(PropertyCall& c) {
  // The sign is tested on the mantissa, so a negative fraction such as -0.5 counts as negative
  // too. A negative number is no height: it leaves the stored height alone and goes through
  // StandBeside and Place instead.
  if (!c.writes || c.number.mantissa >= 0) return c.Hundredths(c.control.area.height);
  c.control.StandBeside(true);
  c.control.Place();
}

void Visible(PropertyCall& c) {
  if (!c.writes) return c.Give(Number(!c.control.IsHidden()));
  c.control.Hide(c.Integer() == 0);
}

void Enabled(PropertyCall& c) {
  if (!c.writes) return c.Give(Number(!c.control.IsDisabled()));
  c.control.Disable(c.Integer() == 0);
}

void Focus(PropertyCall& c) {
  c.controls.focus().FollowWindows();
  if (!c.writes) return c.Give(Number(c.controls.focus().now() == &c.control));
  // Writing 0 passes the number 0 instead of this control's number, whichever control has the
  // focus at that moment.
  c.controls.FocusOn(c.Integer() ? c.control.number : 0);
}

void Font(PropertyCall& c) {
  if (!c.writes)
    return c.Give(c.control.font.empty() ? "DEFAULT" : std::string_view(c.control.font));
  constexpr int kHundredths = 100;
  if (EqualIgnoringCase(c.text, "DEFAULT")) c.text.clear();  // the value that reading returns
  const std::optional<FontRequest> wish = ParseFontText(c.text);
  // Empty text passes here, because it stands for the default font. Other text that cannot be
  // parsed fails before the control's font is touched.
  if (!wish && !c.text.empty()) Fail(Error::Component);
  const bool isNamed = wish && !wish->face.starts_with('*');
  // A named face is turned into a font first, and the text describing that font is stored, so a
  // later read may differ from what was written. A face that starts with '*' and the empty default
  // are stored as they came.
  c.control.font =
      isNamed ? FontText(MakeFont(*wish, {.lineHeight = kHundredths}, {}), kHundredths) : c.text;
  c.control.ShowLook();
}

void Tip(PropertyCall& c) {
  c.Value(c.control.tip, 511);
  // c.Value handles both directions, so the look needs renewing only after a write.
  if (c.writes) c.control.ShowLook();
}

// The code of the last action. Only READ removes it.
void Eom(PropertyCall& c) {
  ListControl* list = AsList(c.control);
  // A button holds a single code in pressedBy, so the property can work on that member directly. A
  // list goes through NextCode and SetCode below.
  if (!list) return c.Value(static_cast<Button&>(c.control).pressedBy, true);
  // Works on a copy. Reading therefore leaves the list's code in place, and a write reaches the
  // list only through SetCode.
  char code = list->NextCode();
  c.Value(code, true);
  if (c.writes) list->SetCode(code);
}

// Like READ and WRITE. A number means an item.
void Value(PropertyCall& c) {
  if (ListControl* list = AsList(c.control)) {
    ListRequest request;
    if (c.writes) {
      request.verb = Token::Write;
      if (c.isText) {
        request.text = c.text;
      } else {
        request.value = c.number;
      }
      return list->Do(request);
    }
    request.wantsNumber = !c.isText;
    // A field may supply a number of its own. If it has none, the call is marked as typed and goes
    // on to the ordinary read, still asking for a number.
    if (auto* field = dynamic_cast<Field*>(list); field && request.wantsNumber) {
      if (const std::optional<Number> number = field->ReadNumber()) return c.Give(*number);
      c.isTyped = true;
    }
    list->Read(request);
    if (!request.foundNumber) return c.Give(request.found);
    // Zero is no item, so a program that asks for a number gets an error here instead of 0.
    if (request.foundNumber->IsZero()) Fail(Error::ValueKind);
    return c.Give(*request.foundNumber);
  }
  auto& button = static_cast<Button&>(c.control);
  // For a radio button the value belongs to the group: it is the member that is on, not the state
  // of this one button. The group is read first because both reading and writing need that member.
  if (button.kind.number == kRadioButton) {
    ButtonRequest group;
    group.kind = kRadioButton;
    group.number = button.number;
    group.verb = Token::Read;
    c.controls.Do(group);
    // The cast keeps members from 128 up positive where char is signed. An empty answer yields the
    // string's terminating zero, hence 0 for "none on".
    const int on = static_cast<uint8_t>(group.answer[0]);
    if (!c.writes) return c.Give(Number(on));
    // Text such as "3" is parsed into c.number because c.Integer() converts from there. The
    // caller's number is put back straight afterwards, before any range error.
    const Number given = c.number;
    if (c.isText && !ParseNumber(*c.controls.arithmetic, c.text, c.number)) Fail(Error::ValueKind);
    const int member = c.Integer();
    c.number = given;
    if (member < 0 || member > 127) Fail(Error::Range);
    // Nothing is on and nothing shall be on, so there is no member that Off could name.
    if (member == 0 && on == 0) return;
    // Writing 3 switches member 3 on. Writing 0 while member 2 is on becomes Off for member 2,
    // since Off needs to know which member it is for.
    group.member = member ? member : on;
    group.verb = member ? Token::On : Token::Off;
    return c.controls.Do(group);
  }
  if (!c.writes) return c.Give(button.StateText());
  button.SetStateText(c.text);
}

// Whatever is not a button is cast to List without a check, so this property must be registered
// for those two sorts of control alone.
void Table(PropertyCall& c) {
  if (auto* button = dynamic_cast<Button*>(&c.control)) return c.Value(button->states, 255);
  c.Value(static_cast<List&>(c.control).table, 8192);
}

void Format(PropertyCall& c) {
  // The format arrives as a copy. A write changes the copy, and SetFormat then hands it to the
  // control, which would otherwise not learn of the change.
  auto of = [&c](auto& control, std::string format) {
    c.Value(format, 8192);
    if (c.writes) control.SetFormat(format);
  };
  // The kind number decides the cast. Field, Tree and List each have their own format functions,
  // hence the generic lambda above.
  if (c.control.kind.number == kMultiLine) {
    auto& field = static_cast<Field&>(c.control);
    of(field, field.format());
  } else if (c.control.kind.number == kTreeView) {
    auto& tree = static_cast<Tree&>(c.control);
    of(tree, tree.format());
  } else {
    auto& list = static_cast<List&>(c.control);
    of(list, list.Format());
  }
}

}  // namespace

// Appends to the entries and leaves those already there, so several such functions can fill one
// table.
void AddCommonProperties(PropertyEntries& entries) {
  const PropertyEntry own[] = {
      {Property::kCol, [](PropertyCall& c) { c.Hundredths(c.control.area.column); }},
      {Property::kLine, [](PropertyCall& c) { c.Hundredths(c.control.area.line); }},
      {Property::kCols, [](PropertyCall& c) { c.Hundredths(c.control.area.width); }},
      {Property::kLines, Lines},
      {Property::kLeft,
       [](PropertyCall& c) {
         // Left and Top pass the window's own column or line as the origin. Width and Height pass
         // 0, because a size does not depend on where the window stands.
         c.Pixels(c.control.area.column, c.controls.cell().width, c.control.window->area().column);
       }},
      {Property::kTop,
       [](PropertyCall& c) {
         c.Pixels(c.control.area.line, c.controls.cell().height, c.control.window->area().line);
       }},
      {Property::kWidth,
       [](PropertyCall& c) { c.Pixels(c.control.area.width, c.controls.cell().width, 0); }},
      {Property::kHeight,
       [](PropertyCall& c) { c.Pixels(c.control.area.height, c.controls.cell().height, 0); }},
      {Property::kCtlName, [](PropertyCall& c) { c.Give(std::string_view(c.control.kind.name)); }},
      {Property::kHWnd, [](PropertyCall& c) { c.Give(Number(c.control.ViewNumber())); }},
      {Property::kParent,
       [](PropertyCall& c) { c.Give(Number(c.control.view() ? c.control.window->number : 0)); }},
      {Property::kVisible, Visible},
      {Property::kEnabled, Enabled},
      {Property::kFocus, Focus},
      {Property::kKey, [](PropertyCall& c) { c.Value(c.control.key, true); }},
      {Property::kEom, Eom},
      {Property::kMenuCtl,
       [](PropertyCall& c) {
         c.Value(c.control.menuValue, -kHighestNumber, kHighestNumber);
         // The stored number alone changes nothing on the screen, so a write is followed by
         // ShowState.
         if (c.writes) c.control.ShowState();
       }},
      {Property::kOnFocusCtl,
       [](PropertyCall& c) { c.Value(c.control.focusValue, -kHighestNumber, kHighestNumber); }},
      {Property::kBackColour, [](PropertyCall& c) { c.Value(c.control.colours.behind, true); }},
      {Property::kTextColour, [](PropertyCall& c) { c.Value(c.control.colours.text, false); }},
      {Property::kHoverColour, [](PropertyCall& c) { c.Value(c.control.colours.hover, false); }},
      {Property::kFont, Font},
      {Property::kMsg, [](PropertyCall& c) { c.Value(c.control.message, 8192); }},
      {Property::kTip, Tip},
      {Property::kValue, Value},
      {Property::kTbl, Table},
      {Property::kFmt, Format},
      {Property::kPropList, [](PropertyCall& c) { c.Value(c.control.propertyList, kTextLimit); }},
      {Property::kPropSep, [](PropertyCall& c) { c.Value(c.control.propertySeparator, false); }},
      {Property::kPropValues, PropertyValues},
  };
  entries.insert(entries.end(), std::begin(own), std::end(own));
}

}  // namespace vlt::gui
