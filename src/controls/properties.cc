/*
 * Reads and sets the properties of controls by name. ControlMembers finds the control and fills a
 * PropertyCall. Do then looks up the name for that kind of control, converts a written value to
 * the property's type and runs the first handler that fits. Handlers can use the Value functions,
 * which give the field on a read, and check and store it on a write. After a read, Convert adapts
 * the result to the expression. PropertyValues sends a whole list of names through the same Do.
 */
#include "controls/properties.h"

#include <algorithm>

#include "base/number_field.h"
#include "base/number_text.h"
#include "base/text.h"
#include "builtins/program/programs.h"
#include "channels/trace.h"
#include "controls/kinds/kinds.h"
#include "controls/register.h"
#include "controls/statements.h"
#include "drawing/palette.h"
#include "terminal/screen.h"

namespace vlt::gui {

// --- Values ---

int32_t PropertyCall::Integer() const {
  // Extra decimals are cut off until one is left, and only that one rounds, half away from zero.
  // So 2.49 becomes 24 tenths and then 2, while -2.5 becomes -3.
  Number x = number;
  for (; x.scale > 1; --x.scale) x.mantissa /= 10;
  if (x.scale == 1) x = Number((x.mantissa + (x.mantissa < 0 ? -5 : 5)) / 10);
  const int32_t value = ToInt32(x);
  // The lowest number has no positive counterpart, which many properties need.
  if (value == INT32_MIN) Fail(Error::Range);
  return value;
}

void PropertyCall::Value(int& field, int low, int high) {
  if (!writes) return Give(Number(field));
  const int32_t value = Integer();
  // Checked before the assignment, so a refused value leaves the field as it was.
  if (value < low || value > high) Fail(Error::Range);
  field = value;
}

void PropertyCall::Value(bool& field) {
  if (!writes) return Give(Number(field));
  field = Integer() != 0;
}

void PropertyCall::Value(std::string& field, size_t longest) {
  if (!writes) return Give(field);
  if (text.size() > longest) Fail(Error::Length);
  field = text;
}

void PropertyCall::Value(char& field, bool mayBeEmpty) {
  if (!writes) return Give(std::string_view(&field, 1));
  if (text.size() != 1 && !(mayBeEmpty && text.empty())) Fail(Error::Length);
  // Where an empty string is allowed, it is stored as a zero character.
  field = text.empty() ? '\0' : text[0];
}

void PropertyCall::Value(std::optional<Rgb>& colour, bool darkByDefault) {
  if (!writes) return Give(ColourText(colour));
  colour = controls.terminal().screen().palette.Parse(text, darkByDefault);
  control.ShowLook();
}

// Larger than any window, but small enough for calculations without overflow.
constexpr int64_t kFarthest = 1'000'000;

// Lowering the scale by 2 multiplies by 100 without touching the digits. Writing 12.345 thus
// stores 1235, and reading gives 12.35. A copy is scaled, so the call keeps its number.
void PropertyCall::Hundredths(int& field) {
  if (!writes) return Give(field % 100 ? Number(field, 2) : Number(field / 100));
  PropertyCall scaled = *this;
  scaled.number.scale -= 2;
  for (; scaled.number.scale < 0; ++scaled.number.scale) {
    // Tested before each multiplication, so the product can't exceed ten million.
    if (std::abs(scaled.number.mantissa) > kFarthest) Fail(Error::Range);
    scaled.number.mantissa *= 10;
  }
  TakeHundredths(field, scaled.Integer());
}

// The origin counts cells and is not part of the stored value: it is added on a read and
// subtracted on a write.
void PropertyCall::Pixels(int& hundredths, int cell, int origin) {
  if (!writes) return Give(Number(hundredths * cell / 100 + origin * cell));
  // Rounded away from zero, so that reading returns the same pixels.
  const int64_t pixels = int64_t{Integer()} - origin * cell;
  // With 8 pixels per cell and origin 0, 5 pixels become 507 / 8 = 63, which reads back as 504 /
  // 100 = 5. Plain division would store 62 and read back as 4.
  TakeHundredths(hundredths, (pixels * 100 + (pixels < 0 ? 1 - cell : cell - 1)) / cell);
}

void PropertyCall::TakeHundredths(int& field, int64_t value) {
  if (std::abs(value) > kFarthest) Fail(Error::Range);
  field = static_cast<int>(value);
  control.Place();
}

namespace {

// --- Names ---

const PropertyRow* FindRow(const Control& control, std::string_view name) {
  // A name counts only if its row covers this kind of control. Rows without an American spelling
  // skip the second comparison, or an empty name would match them.
  const auto row =
      std::find_if(std::begin(kProperties), std::end(kProperties), [&](const PropertyRow& r) {
        const bool named =
            EqualIgnoringCase(r.name, name) || (*r.american && EqualIgnoringCase(r.american, name));
        return named && r.classes & control.kind.classBit;
      });
  return row == std::end(kProperties) ? nullptr : &*row;
}

PropertyHandler HandlerOf(Property property, uint32_t classBit) {
  // Built once, on the first call. The order matters because the first match wins: grid, chart and
  // scroll bar entries come before the common ones and can override them, while those added later
  // can't.
  static const PropertyEntries entries = [] {
    PropertyEntries all;
    AddGridProperties(all);
    AddChartProperties(all);
    AddScrollBarProperties(all);
    AddCommonProperties(all);
    AddButtonProperties(all);
    AddFieldProperties(all);
    AddListProperties(all);
    AddTreeProperties(all);
    return all;
  }();
  for (const PropertyEntry& entry : entries)
    if (entry.property == property && entry.classes & classBit) return entry.handler;
  // The name is known, but no handler covers this kind of control.
  Fail(Error::NotAvailable);
}

void Do(PropertyCall& call, std::string_view name) {
  const PropertyRow* row = FindRow(call.control, name);
  if (!row || (call.writes && row->isReadOnly)) {
    Advise(call.in, Error::NoMember,
           row ? std::string(row->name) + " can only be read" : "PRINT X'* lists the properties");
    Fail(Error::NoMember);
  }
  // Such a write is ignored without an error. This comes before the conversion, so even a value of
  // the wrong type is accepted.
  if (call.writes && row->isKept) return;
  const Arithmetic& arithmetic = call.in.arithmetic;
  if (call.writes && !row->isText && call.isText) {
    if (!ParseNumber(arithmetic, call.text, call.number)) Fail(Error::ValueKind);
    call.isText = false;
  }
  if (call.writes && row->isText && !call.isText)
    call.text = NumberToText(arithmetic, {}, call.number);
  HandlerOf(row->property, call.control.kind.classBit)(call);
}

// Converts the result to the type that the expression needs.
void Convert(PropertyCall& call, bool wantsText) {
  if (call.isText == wantsText) return;
  const Arithmetic& arithmetic = call.in.arithmetic;
  if (wantsText) return call.Give(NumberToText(arithmetic, {}, call.number));
  // Text that a user may have typed gets its own number reader.
  const auto readNumber = call.isTyped ? ReadTypedNumber : ParseNumber;
  if (!readNumber(arithmetic, call.text, call.number)) Fail(Error::ValueKind);
  call.isText = false;
}

// Returns the names of all properties of the control's kind, each followed by a comma.
std::string NamesOf(const Control& control) {
  std::string names;
  // Names that start with an underscore are left out of the list, though they can still be used.
  for (const PropertyRow& row : kProperties)
    if (row.classes & control.kind.classBit && row.name[0] != '_')
      names.append(row.name).append(",");
  return names;
}

// --- Several properties at once ---

// Reads a list such as "Left,Top,Text$". Any character that can't be part of a name separates them.
template <typename Visit>
void ForEachName(std::string_view list, Visit visit) {
  auto isNamed = [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_' ||
           c == '*';
  };
  // The $ is skipped like a separator. In "Text$,Top", the comma behind it then forms an empty
  // name, which isn't visited.
  for (size_t at = 0; at < list.size();) {
    size_t end = at;
    while (end < list.size() && isNamed(list[end])) ++end;
    if (end > at) visit(list.substr(at, end - at), end < list.size() && list[end] == '$');
    at = end + 1;
  }
}

}  // namespace

void PropertyValues(PropertyCall& call) {
  // Copied because a listed property could change the control's list or separator while the loop
  // still runs over them.
  const std::string list = call.control.propertyList;
  const char separator = call.control.propertySeparator;
  std::string_view rest = call.text;
  std::string values;
  ForEachName(list, [&](std::string_view name, bool isText) {
    if (EqualIgnoringCase(name, "_PropValues")) Fail(Error::NoMember);  // would recurse forever
    PropertyCall one{call.in, call.controls, call.control, call.writes, isText};
    if (!call.writes) {
      if (name == "*") {
        one.Give(NamesOf(call.control));
      } else {
        Do(one, name);
      }
      // Each value is followed by the separator, the last one too.
      values += one.isText ? one.text : NumberToText(call.in.arithmetic, {}, one.number);
      values += separator;
      return;
    }
    // With the list "Left,Text$" and separator ;, the text "10;Save" sets Left to 10 and Text to
    // "Save". When the values run out, the remaining names get an empty text. If one fails, those
    // before it stay set.
    const size_t end = std::min(rest.find(separator), rest.size());
    one.isText = true;
    one.text = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    // Text that is not a number stays text, and Do decides whether the property takes it.
    if (!isText && ParseNumber(call.in.arithmetic, one.text, one.number)) one.isText = false;
    Do(one, name);
  });
  if (!call.writes) call.Give(values);
}

// --- C'Name ---

namespace {

// Writes a trace line such as: Setting 10'Text$="Save"
void Trace(const PropertyCall& call, std::string_view name) {
  // The name must have a row, as it is used unchecked below. Read calls this after Do has
  // succeeded, and Write looks for the row first.
  constexpr size_t kLongest = 200;
  const PropertyRow* row = FindRow(call.control, name);
  std::string value = call.isText ? call.text : NumberToText(call.in.arithmetic, {}, call.number);
  if (call.control.IsSecret()) value = "***";
  if (value.size() > kLongest) value.replace(kLongest, std::string::npos, "...");
  const std::string quote = call.isText ? "\"" : "";
  TraceText(call.in, (call.writes ? "Setting " : "Getting ") + std::to_string(call.control.number) +
                         "'" + row->name + (call.isText ? "$=" : "=") + quote + value + quote);
}

class ControlMembers : public MemberOwner {
 public:
  bool Read(Interpreter& in, const MemberRequest& request, Value& value) override {
    Control* control = Find(in, request.handle);
    if (!control) return false;
    PropertyCall call{in, ControlsOf(in), *control, false, request.kind == Kind::Text};
    if (request.name == "*") {
      call.Give(NamesOf(*control));
    } else {
      Do(call, request.name);
      Convert(call, request.kind == Kind::Text);
      if (Traces(in, kTraceGets)) Trace(call, request.name);
    }
    // call.text ends with this function, so the result is made from a copy in scratch.
    value = call.isText ? Value(in.scratch.Copy(call.text)) : Value(call.number);
    return true;
  }

  bool Write(Interpreter& in, const MemberRequest& request, const Value& value) override {
    Control* control = Find(in, request.handle);
    if (!control) return false;
    PropertyCall call{in, ControlsOf(in), *control, true, value.IsText()};
    if (value.IsText()) {
      call.text = value.text;
    } else {
      call.number = value.number;
    }
    // Traced before Do, so a set that then fails still appears, with its value as written.
    if (Traces(in, kTraceSets) && FindRow(*control, request.name)) Trace(call, request.name);
    Do(call, request.name);
    return true;
  }

  bool Drop(Interpreter& in, int32_t handle) override {
    Control* control = Find(in, handle);
    if (control) ControlsOf(in).Remove(*control);
    return control != nullptr;
  }

 private:
  // Finds a control. For a group of radio buttons, returns the one chosen by 'Id.
  static Control* Find(Interpreter& in, int32_t handle) {
    // Widened first, because the lowest 32-bit number has no absolute value in 32 bits.
    if (std::abs(int64_t{handle}) > kHighestNumber) return nullptr;
    Controls& controls = ControlsOf(in);
    Control* found = controls.Find(handle);
    // If no button stands for the group, the result of the plain search remains.
    controls.ForEach([&](Control& control) {
      if (control.number == handle && control.standsForGroup) found = &control;
      return true;
    });
    return found;
  }
};

}  // namespace

void RegisterProperties(Interpreter& in) {
  ProgramsOf(in).memberOwners.push_back(std::make_unique<ControlMembers>());
}

}  // namespace vlt::gui
