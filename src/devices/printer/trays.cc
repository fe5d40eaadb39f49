/*
 * Translates between tray numbers and the server's tray names. Both directions rest on NumberOf,
 * so a number that TrayList gives out leads TrayName back to the same place in an unchanged list
 * without duplicate names.
 */
#include "devices/printer/trays.h"

#include <algorithm>

#include "base/characters.h"
#include "base/text.h"

namespace vlt {
namespace {

constexpr struct {
  int number;
  std::string_view name;
} kUsual[] = {{1, "top"},    {2, "bottom"},   {3, "middle"},
              {4, "manual"}, {5, "envelope"}, {7, "auto"}};

constexpr size_t kFirstOwn = 257;  // all other trays, in the order in which the server lists them

// Names of these trays on current printers.
constexpr std::string_view kNumbered[] = {"tray-1", "tray-2", "tray-3", "by-pass-tray"};

// With the trays "top" and "tray-2", the first gets 1 from kUsual, the second 257 + 1 = 258.
size_t NumberOf(size_t place, const std::vector<std::string>& trays) {
  for (const auto& [number, name] : kUsual)
    if (name == trays[place]) return static_cast<size_t>(number);
  return kFirstOwn + place;
}

}  // namespace

std::string TrayName(std::string_view source, const std::vector<std::string>& trays) {
  if (source.empty()) return {};
  const bool isNumber = IsDigit(source.front());
  const auto number = static_cast<size_t>(isNumber ? ToInt(source) : 0);
  // Without a list nothing can be checked: a name passes in lower case, a number only if kUsual
  // has it. Other numbers fall through to the empty result.
  if (trays.empty()) {  // the printer doesn't report its trays
    if (!isNumber) return MapBytes(source, kLowerCase);
    for (const auto& [usual, name] : kUsual)
      if (static_cast<size_t>(usual) == number) return std::string(name);
  }
  std::string name(source);
  std::ranges::replace(name, ' ', '-');  // "Tray 2"
  for (size_t i = 0; i < trays.size(); ++i)
    if (isNumber ? NumberOf(i, trays) == number : EqualIgnoringCase(trays[i], name))
      return trays[i];
  // Reached only when no tray has this number itself: 2 means "bottom" if that is listed,
  // otherwise "tray-2".
  const bool isUsual = isNumber && number >= 1 && number <= std::size(kNumbered);
  return isUsual && std::ranges::count(trays, kNumbered[number - 1])
             ? std::string(kNumbered[number - 1])
             : std::string();
}

std::string TrayList(const std::vector<std::string>& trays) {
  std::string list;
  for (size_t i = 0; i < trays.size(); ++i)
    list.append(std::to_string(NumberOf(i, trays))).append(":").append(trays[i]).append(",");
  return list;
}

}  // namespace vlt
