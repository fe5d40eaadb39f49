// The members that every object has, whatever it stands for.
#include <algorithm>

#include "vltocx64/library.h"

namespace vlt::ocx {
namespace {

enum {
  kAll = 0,
  kError = 1,  // known to Library::Execute
  kEvents,
  kHeight,
  kLeft,
  kTop,
  kWidth,
  kName,
  kWindow,
  kAlias,
  kMode,
  kId,
  kFree,
  kRest,
  kMakeGlobal,
  kParent,
  kIsA,
  kDescribe,
  kTypeLibrary,
  kVerb,
  kForEach,
  kConstants,
  kAllocateRecord,
  kRecords,
  kSave,
  kVisible,
};

constexpr Member kMembers[] = {
    {"*", kAll, kGet},
    {"VltError", kError, kGet},
    {"VltEvents", kEvents, kGet},
    {"VltHeight", kHeight, kGet | kPut},
    {"VltLeft", kLeft, kGet | kPut},
    {"VltTop", kTop, kGet | kPut},
    {"VltWidth", kWidth, kGet | kPut},
    {"VltName", kName, kGet},
    {"VltHandle", kWindow, kGet},
    {"VltAlias", kAlias, kCall},
    {"VltMode", kMode, kGet | kPut},
    {"VltID", kId, kGet},
    {"VltFree", kFree, kCall},
    {"VltExtData", kRest, kGet},
    {"VltMakeGlobal", kMakeGlobal, kCall},
    {"VltParent", kParent, kGet | kPut},
    {"VltISA", kIsA, kGet},
    {"VltDescribe", kDescribe, kCall},
    {"VltTypeLib", kTypeLibrary, kGet},
    {"VltDoVerb", kVerb, kCall},
    {"VltForEach", kForEach, kGet | kCall},
    {"VltConstants", kConstants, kGet},
    {"VltAllocRecord", kAllocateRecord, kCall},
    {"VltRecords", kRecords, kGet},
    {"VltSave", kSave, kCall},
    {"VltVisible", kVisible, kGet | kPut},
};

// Returns a list. It may be long, so the rest that an earlier one has left is discarded.
Answer List(Object& object, const std::string& text) {
  object.rest.clear();
  return Variant::Text(text);
}

// Asked for a number, it tells how much is left and takes nothing. Asked for a text, it removes
// what it returns: a rest of 70000 bytes comes as 32000, 32000 and 6000, then as an empty text.
Answer TakeRest(Command& command) {
  constexpr size_t kMost = 32000;
  std::string& rest = command.object.rest;
  if (!command.wantsText) return Variant::Integer(static_cast<int64_t>(rest.size()));
  const std::string part = rest.substr(0, kMost);
  rest.erase(0, part.size());
  return Variant::Text(part);
}

// Points into the caller's box, so that the same choice serves for reading and for writing. A
// member that isn't listed counts as the top side, so callers must sort out other members first.
int* SideOf(Box& box, int member) {
  switch (member) {
    case kHeight:
      return &box.height;
    case kWidth:
      return &box.width;
    case kLeft:
      return &box.x;
    default:
      return &box.y;
  }
}

// -1 shows a widget, -3 hides it, -4 gives it the keyboard.
void DoVerb(Component& widget, int32_t verb) {
  // Any other verb does nothing, and VltDoVerb still answers true as long as there is a widget.
  if (verb == -1) widget.Show(true);
  if (verb == -3) widget.Show(false);
  if (verb == -4) widget.Focus();
}

}  // namespace

std::span<const Member> BuiltInMembers() {
  return kMembers;
}

Answer GetBuiltIn(Command& command, int member) {
  command.NeedCount(0);
  Object& object = command.object;
  const std::shared_ptr<Component> widget = object.widget();
  const bool wantsObject = member == kForEach || member == kConstants;
  // These two members answer with an object, which the kVariant form is refused. The check stands
  // before the switch, so no object is made in vain.
  if (wantsObject && command.form == Command::kVariant) command.Refuse(kUnknownInterface);
  switch (member) {
    case kAll:
      return List(object, JoinSorted(object.Names(command.library.listsBuiltIns)));
    case kError:
      if (command.wantsText) return Variant::Text(object.lastError ? object.lastText : "");
      return Variant::Integer(static_cast<int32_t>(object.lastError));
    case kEvents:
      if (!command.wantsText) return Variant::Integer(object.boundTo());
      return List(object, object.Events());
    case kHeight:
    case kLeft:
    case kTop:
    case kWidth: {
      // Tells a program that the object has no widget. Assigning a position or size to such an
      // object has no effect and gives no error.
      if (!widget) return Variant::Integer(-1);
      Box area = widget->Area();
      return Variant::Integer(*SideOf(area, member));
    }
    case kName:
      return Variant::Text(object.className);
    case kWindow:
      // The answer is the object's own handle, the same as VltID, and 0 if it has no widget.
      return Variant::Integer(widget ? object.handle : 0);
    case kMode:
      // An object without a widget counts as taking input.
      return Variant::Integer(!widget || widget->TakesInput());
    case kId:
      return Variant::Integer(object.handle);
    case kRest:
      return TakeRest(command);
    case kParent:
      return Variant::Integer(object.parent);
    case kIsA:
      return Variant::Text(object.kindName());
    case kTypeLibrary:
      return Variant::Text("");
    case kForEach:
      return object.ForEach(command);
    case kConstants:
      return object.Constants(command);
    case kRecords:
      return List(object, object.Records());
    default:
      return Variant::Boolean(widget && widget->IsVisible());
  }
}

void PutBuiltIn(Command& command, int member) {
  command.NeedCount(1);
  Object& object = command.object;
  if (member == kParent) {
    // An object can be detached from its parent but not given another one, so 0 is the one value
    // accepted. `level` is reset together with `parent`.
    if (command.Index(0) != 0) command.Refuse(kWrongType);
    object.parent = object.level = 0;
    return;
  }
  const std::shared_ptr<Component> widget = object.widget();
  if (!widget) return;
  if (member == kMode) return widget->TakeInput(command.Truth(0));
  if (member == kVisible) return widget->Show(command.Truth(0));
  // Changes one side and keeps the other three. An area at 10, 20 of 300 by 200 becomes 400 by 200
  // in the same place when VltWidth is set to 400. Members other than the four sides must have
  // returned before this.
  Box area = widget->Area();
  *SideOf(area, member) = command.Integer(0);
  widget->Move(area);
}

Answer CallBuiltIn(Command& command, int member) {
  Object& object = command.object;
  switch (member) {
    case kAlias:
      command.NeedCount(2);
      object.AddAlias(command.Text(0), command.Text(1));
      break;
    case kFree:
      // "Children", in any case, releases what belongs to the object and keeps the object. With no
      // argument, or with another one, the object itself is released. Nothing after the release
      // uses `object`.
      if (command.count() && command.IsText(0) && EqualIgnoringCase(command.Text(0), "Children"))
        command.library.ReleaseChildren(object.handle);
      else
        command.library.Release(object.handle);
      break;
    case kMakeGlobal:
      return object.MakeGlobal(command);
    case kDescribe: {
      std::string text;
      for (const std::string& line : object.Describe(command.Text(0)))
        text += (text.empty() ? "" : "\r\n") + line;
      return Variant::Text(text);
    }
    case kVerb: {
      const int32_t verb = command.Index(0);
      const std::shared_ptr<Component> widget = object.widget();
      if (!widget) return Variant::Boolean(false);
      DoVerb(*widget, verb);
      break;
    }
    case kForEach:
      // VltForEach may be read or called. Both ways lead to the same code, which refuses
      // arguments.
      return GetBuiltIn(command, member);
    case kAllocateRecord:
      // The same rule as in GetBuiltIn: a member that answers with an object isn't available in
      // this form.
      if (command.form == Command::kVariant) command.Refuse(kUnknownInterface);
      return object.AllocateRecord(command);
    default:
      return object.Save(command);
  }
  return Variant::Boolean(true);
}

}  // namespace vlt::ocx
