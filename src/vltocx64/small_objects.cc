/*
 * Implements small objects that programs use through numbered members. Each object maps names to
 * numbers, by a table in members() or by FindOwn, and its Get, Put and Call then choose by that
 * number. ForEachObject and ConstantsObject work on data that they received when they were
 * created, while *MASTER and *ERROR keep nothing themselves and read or change the state of the
 * Library. MakeSmallObject creates the objects that a program can ask for by name alone.
 */
#include "vltocx64/small_objects.h"

#include "base/version.h"
#include "vltocx64/program_object.h"

namespace vlt::ocx {

// *FOREACH
// ------------------------------------------------------------------------------------------------

std::span<const Member> ForEachObject::members() const {
  // "_" and "Data" share number 3, so both read the current element. "Next" may be called or read;
  // the flags say which uses a member permits.
  static constexpr Member kMembers[] = {
      {"_", 3, kGet}, {"Reset", 1, kCall}, {"Next", 2, kCall | kGet}, {"Data", 3, kGet}};
  return kMembers;
}

Answer ForEachObject::Get(Command& command, int member) {
  // Besides 3, only "Next" can be read, so reading it must advance the loop just as a call does.
  return member == 3 ? Answer(element_) : Call(command, member);
}

Answer ForEachObject::Call(Command&, int member) {
  // Cleared first, so that "Data" holds no old element after "Reset" or past the end. With two
  // items, "Next" returns true, true, false, and "Data" is then the first item, the second, and
  // empty. Further calls keep returning false because next_ stays at 2.
  element_ = {};
  if (member == 1) {
    next_ = 0;
    return Variant::Boolean(true);
  }
  if (next_ == items_.size()) return Variant::Boolean(false);
  element_ = items_[next_++];
  return Variant::Boolean(true);
}

// *CONSTANTS
// ------------------------------------------------------------------------------------------------

std::optional<FoundMember> ConstantsObject::FindOwn(std::string_view name) {
  // The index in values_ serves as the member number, which Get uses without a check. This holds
  // as long as values_ keeps its order after construction. If names differ only in case, the first
  // one wins.
  for (size_t i = 0; i < values_.size(); ++i)
    if (EqualIgnoringCase(values_[i].first, name)) return FoundMember{static_cast<int>(i), kGet};
  return std::nullopt;
}

void ConstantsObject::ListOwn(std::vector<std::string>& names) {
  for (const auto& [name, value] : values_) names.push_back(name);
}

Answer ConstantsObject::Get(Command& command, int member) {
  command.NeedCount(0);
  return Variant::Integer(values_[static_cast<size_t>(member)].second);
}

namespace {

// *MASTER
// ------------------------------------------------------------------------------------------------

class MasterObject : public Object {
 public:
  explicit MasterObject(Library& library) : Object(library, "*MASTER") {}
  std::string_view kindName() const override { return "Master"; }

  std::span<const Member> members() const override {
    // The flags keep the methods below simple: only "ListVltMethods" can be put and only "Item"
    // can be called, so Put and Call ignore the number. Another member with kPut or kCall needs a
    // distinction there.
    static constexpr Member kMembers[] = {
        {"_", kCount, kGet},         {"Count", kCount, kGet},
        {"Item", kItem, kCall},      {"Version", kVersionText, kGet},
        {"CallCount", kCalls, kGet}, {"ListVltMethods", kListsBuiltIns, kGet | kPut}};
    return kMembers;
  }

  Answer Get(Command& command, int member) override {
    command.NeedCount(0);
    switch (member) {
      case kCount:
        return Variant::Integer(static_cast<int64_t>(library_.Handles().size()));
      case kVersionText:
        return Variant::Text(kVersion);
      case kCalls:
        return Variant::Integer(library_.calls);
      default:
        return Variant::Boolean(library_.listsBuiltIns);
    }
  }
  void Put(Command& command, int) override {
    command.NeedCount(1);
    library_.listsBuiltIns = command.Truth(0);
  }
  Answer Call(Command& command, int) override {
    // The list is fetched once, so that the check and the access below use the same one. Positions
    // count from 0: with three handles, 2 is the last and 3 is refused.
    const std::vector<int32_t> handles = library_.Handles();
    const int32_t position = command.Index(0);
    if (position < 0 || position >= static_cast<int64_t>(handles.size()))
      command.Refuse(kWrongIndex);
    return Variant::Integer(handles[static_cast<size_t>(position)]);
  }

 private:
  enum { kCount = 1, kItem, kVersionText, kCalls, kListsBuiltIns };
};

// *ERROR
// ------------------------------------------------------------------------------------------------

class ErrorObject : public Object {
 public:
  explicit ErrorObject(Library& library) : Object(library, "*ERROR") {}
  std::string_view kindName() const override { return "Error"; }

  std::span<const Member> members() const override {
    static constexpr Member kMembers[] = {{"_", kNumber, kGet},
                                          {"OleError", kOleError, kGet},
                                          {"Number", kNumber, kGet},
                                          {"Description", kDescription, kGet},
                                          {"HelpFile", kHelp, kGet},
                                          {"HelpContext", kContext, kGet},
                                          {"Clear", kClear, kCall},
                                          {"Source", kSource, kGet},
                                          {"Code", kCode, kGet | kCall},
                                          {"Facility", kFacility, kGet | kCall},
                                          {"Severity", kSeverity, kGet | kCall}};
    return kMembers;
  }

  Answer Get(Command& command, int member) override {
    // "Code", "Facility" and "Severity" accept an argument even when they are read, so they must
    // leave before the check that there is none.
    if (member >= kCode) return Call(command, member);
    command.NeedCount(0);
    const LastFailure& last = library_.last;
    // Codes are stored unsigned, but programs see them as signed 32-bit numbers: 0x80020009
    // becomes -2147352567.
    const auto signedCode = [](uint32_t code) {
      return Variant::Integer(static_cast<int32_t>(code));
    };
    switch (member) {
      case kOleError:
        return signedCode(last.code);
      case kNumber:
        return signedCode(last.number);
      case kDescription:
        return Variant::Text(last.description);
      case kSource:
        return Variant::Text(last.source);
      case kHelp:
        return Variant::Text("");
      default:
        return Variant::Integer(0);
    }
  }

  // Splits any error code; without an argument, that of the last failure.
  Answer Call(Command& command, int member) override {
    if (member == kClear) {
      command.NeedCount(0);
      // Resets the whole record, so number, description and source disappear together.
      library_.last = {};
      return {};
    }
    if (command.count() > 1) command.Refuse(kWrongCount);
    // The cast undoes the signed form that Get returns: -2147352567 is 0x80020009 again. From
    // this, "Code" takes the low 16 bits, 9; "Facility" shifts to 0x8002 and masks it to 2;
    // "Severity" finds the top bit set and returns -1.
    const uint32_t code =
        command.count() ? static_cast<uint32_t>(command.Integer(0)) : library_.last.code;
    if (member == kCode) return Variant::Integer(code & 0xFFFF);
    if (member == kFacility) return Variant::Integer(code >> 16 & 0x1FFF);
    return Variant::Integer(code >> 31 ? -1 : 0);
  }

 private:
  // The order matters: Get sends everything from kCode on to Call, so a member without arguments
  // must come before kCode.
  enum {
    kOleError = 1,
    kNumber,
    kDescription,
    kHelp,
    kContext,
    kClear,
    kSource,
    kCode,
    kFacility,
    kSeverity
  };
};

}  // namespace

// Only the first part of the name decides. ForEachObject and ConstantsObject are absent because
// they need their contents at construction.
std::shared_ptr<Object> MakeSmallObject(Library& library, const ObjectName& name,
                                        ComponentHost& host) {
  if (EqualIgnoringCase(name.parts[0], "*PROXY")) return std::make_shared<ProxyObject>(library);
  if (EqualIgnoringCase(name.parts[0], "*GLOBAL")) return MakeGlobalObject(library, host);
  if (EqualIgnoringCase(name.parts[0], "*MASTER")) return std::make_shared<MasterObject>(library);
  if (EqualIgnoringCase(name.parts[0], "*ERROR")) return std::make_shared<ErrorObject>(library);
  return nullptr;
}

}  // namespace vlt::ocx
