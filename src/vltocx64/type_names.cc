/*
 * Takes D-Bus type signatures apart as plain text and names their types. TakeType is the basis: it
 * cuts one complete type off the front, which TypeName needs to tell one result from several, and
 * FindRecordTypes to find where a dictionary ends. TypeNameOf starts from a value instead of a
 * signature, and SplitList handles lists of members by a similar count of parentheses.
 */
#include "vltocx64/type_names.h"

#include <algorithm>
#include <utility>

namespace vlt::ocx {

std::string_view TakeType(std::string_view& types) {
  size_t end = 0;
  while (end < types.size() && types[end] == 'a') ++end;
  // Each 'a' before this point belongs to the type that follows. The loop stops at the character
  // that brings the count back to 0: of "aa{s(ii)}u", it takes "aa{s(ii)}" and leaves "u".
  int open = 0;
  for (; end < types.size(); ++end) {
    if (types[end] == '(' || types[end] == '{') ++open;
    if (types[end] == ')' || types[end] == '}') --open;
    if (open == 0) break;
  }
  // Adds the character at which the loop stopped; the limit matters when the text ended first, as
  // for an empty one.
  end = std::min(end + 1, types.size());
  const std::string_view type = types.substr(0, end);
  types.remove_prefix(end);
  return type;
}

std::string TypeName(std::string_view type) {
  static constexpr struct {
    char letter;
    const char* name;
  } kNames[] = {
      {'y', "VT_UI1"},      {'b', "VT_BOOL"},    {'n', "VT_I2"},      {'q', "VT_UI2"},
      {'i', "VT_I4"},       {'u', "VT_UI4"},     {'x', "VT_I8"},      {'t', "VT_UI8"},
      {'d', "VT_R8"},       {'D', "VT_DATE"},    {'s', "VT_BSTR"},    {'g', "VT_BSTR"},
      {'o', "VT_DISPATCH"}, {'v', "VT_VARIANT"}, {'(', "VT_VARIANT"}, {'{', "VT_USERDEF"},
      {'h', "VT_HRESULT"},
  };
  if (type.empty()) return "VT_VOID";
  std::string_view rest = type;
  if (TakeType(rest); !rest.empty()) return "VT_VARIANT";  // several results are a list
  // One 'a' is dropped to reach the element: "ai" gives VT_I4 and "a{sv}" gives VT_USERDEF, but
  // "aai" still begins with 'a' afterwards.
  if (type[0] == 'a' && type.size() > 1) type.remove_prefix(1);
  if (type[0] == 'a') return "VT_SAFEARRAY";  // of arrays: only one level is reported
  for (const auto& row : kNames)
    if (row.letter == type[0]) return row.name;
  return "Unknown";
}

std::string TypeNameOf(const Variant& value) {
  // Indexed by the number of the VariantType, so the order must follow that enumeration.
  static constexpr const char* kNames[] = {"VT_EMPTY",   "VT_NULL", "VT_I2",       "VT_I4",
                                           "VT_I8",      "VT_R4",   "VT_R8",       "VT_CY",
                                           "VT_DATE",    "VT_BSTR", "VT_DISPATCH", "VT_BOOL",
                                           "VT_DECIMAL", "VT_UI1",  "VT_VARIANT",  "VT_USERDEF"};
  const VariantType type = value.array ? value.array->element : value.type;
  return kNames[static_cast<size_t>(type)];
}

void FindRecordTypes(std::string_view types, std::vector<std::string>& found) {
  // The search goes on just one character later, inside the match, to find nested ones:
  // "a{sa{sv}}" yields itself and then "a{sv}". Types that are in `found` from an earlier call
  // aren't added again.
  for (size_t at = types.find("a{s"); at != types.npos; at = types.find("a{s", at + 1)) {
    std::string_view rest = types.substr(at);
    const std::string type(TakeType(rest));
    if (std::find(found.begin(), found.end(), type) == found.end()) found.push_back(type);
  }
}

std::vector<std::string> SplitList(std::string_view text) {
  std::vector<std::string> items;
  int depth = 0;
  std::string item;
  for (char c : text) {
    if (c == '(') ++depth;
    // An unmatched parenthesis must not make the depth negative, or later commas would no longer
    // separate.
    if (c == ')' && depth) --depth;
    if (c == ',' && !depth)
      items.push_back(std::exchange(item, {}));
    else if (!item.empty() || static_cast<uint8_t>(c) > ' ')
      item += c;
  }
  // A comma at the end adds no empty item, while two commas in a row do produce one.
  if (!item.empty()) items.push_back(item);
  return items;
}

}  // namespace vlt::ocx
