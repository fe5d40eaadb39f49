/*
 * Finds cell types by name and converts between the texts that programs use and values: alignment
 * letters to bits and back, and indexes to codes and back. A CodeTable cuts its text at a fixed
 * width, or else leaves the work to PartAt and FindPart, which cut at the list's last character.
 * Returned parts are views of the list or table, so that text must outlive them.
 */
#include "controls/kinds/grid/look.h"

#include <algorithm>

#include "base/text.h"

namespace vlt::gui {

// Programs get the list in this order.
constexpr CellType kCellTypes[23] = {
    {"Normal", CellType::kText, 0},
    {"SingleLine", CellType::kText, CellType::kOneLine},
    {"Multi_line", CellType::kText, CellType::kSeveralLines},
    {"Ellipsis", CellType::kText, CellType::kEllipsis},
    {"EllipsisDrop", CellType::kText, CellType::kEllipsis | CellType::kGrowsDown},
    {"UseTextNormal", CellType::kText, CellType::kShowsText},
    {"UseTextSingleLine", CellType::kText, CellType::kShowsText | CellType::kOneLine},
    {"UseTextEllipsis", CellType::kText, CellType::kShowsText | CellType::kEllipsis},
    {"CheckBox", CellType::kCheck, 0},
    {"CheckBoxRaised", CellType::kCheck, CellType::kRaised},
    {"CheckBoxRecessed", CellType::kCheck, CellType::kRecessed},
    {"CheckMark", CellType::kCheck, CellType::kMark},
    {"CheckMarkRaised", CellType::kCheck, CellType::kMark | CellType::kRaised},
    {"CheckMarkRecessed", CellType::kCheck, CellType::kMark | CellType::kRecessed},
    {"DropBox", CellType::kChoices, 0},
    {"DropBoxHideBtn", CellType::kChoices, CellType::kHidesButton},
    {"VarDropBox", CellType::kChoices, CellType::kTyped},
    {"VarDropBoxHideBtn", CellType::kChoices, CellType::kTyped | CellType::kHidesButton},
    {"Button", CellType::kButton, 0},
    {"Lookup", CellType::kLookup, 0},
    {"LookupHideBtn", CellType::kLookup, CellType::kHidesButton},
    {"Query", CellType::kLookup, CellType::kQuery},
    {"QueryHideBtn", CellType::kLookup, CellType::kQuery | CellType::kHidesButton},
};

const CellType* FindCellType(std::string_view name) {
  const auto found =
      std::find_if(std::begin(kCellTypes), std::end(kCellTypes),
                   [&](const CellType& type) { return EqualIgnoringCase(type.name, name); });
  return found == std::end(kCellTypes) ? nullptr : found;
}

// Letters may come in any order. The last one for each direction counts, and other characters are
// ignored.
uint8_t ParseAlign(std::string_view text) {
  uint8_t across = 0, down = 0;
  for (char c : text) {
    switch (MapByte(c, kUpperCase)) {
      case 'T':
        down = kTop;
        break;
      case 'B':
        down = kBottom;
        break;
      case 'L':
        across = kLeft;
        break;
      case 'C':
        across = kCentre;
        break;
      case 'R':
        across = kRight;
        break;
      default:
        break;
    }
  }
  // The middle is used only if a horizontal letter was given: "R" gives kMiddle | kRight = 34, but
  // "" gives kTop | kLeft = 9.
  if (!down) down = across ? kMiddle : kTop;
  return down | (across ? across : uint8_t{kLeft});
}

// kMiddle has no letter because ParseAlign restores it: 34 becomes "R", which is read as 34 again.
std::string AlignText(std::optional<uint8_t> align) {
  const uint8_t bits = align.value_or(kTop | kLeft);
  std::string text;
  constexpr std::pair<AlignBits, char> kLetters[] = {
      {kTop, 'T'}, {kBottom, 'B'}, {kLeft, 'L'}, {kCentre, 'C'}, {kRight, 'R'}};
  for (const auto& [bit, letter] : kLetters)
    if (bits & bit) text += letter;
  return text;
}

// --- Lists in a string ---

std::optional<std::string_view> PartAt(std::string_view list, int index) {
  if (index < 0 || list.empty()) return std::nullopt;
  const char end = list.back();
  // The search succeeds while text remains, because the character it looks for is also the last
  // one. From "a,b,", index 1 leaves "b," and index 2 leaves nothing.
  for (; index > 0 && !list.empty(); --index) list.remove_prefix(list.find(end) + 1);
  if (list.empty()) return std::nullopt;
  return list.substr(0, list.find(end));
}

int FindPart(std::string_view list, std::string_view part) {
  if (list.empty()) return -1;
  const char end = list.back();
  for (int index = 0; !list.empty(); ++index) {
    const size_t size = list.find(end);
    if (list.substr(0, size) == part) return index;
    list.remove_prefix(size + 1);
  }
  return -1;
}

std::optional<std::string_view> CodeTable::At(int index) const {
  if (width <= 0) return PartAt(text, index);
  const size_t size = static_cast<size_t>(width), from = static_cast<size_t>(index) * size;
  // An incomplete code at the end doesn't count: "01102" with width 2 contains only "01" and "10".
  if (index < 0 || from + size > text.size()) return std::nullopt;
  return std::string_view(text).substr(from, size);
}

int CodeTable::Find(std::string_view code) const {
  if (width <= 0) return FindPart(text, code);
  const auto size = static_cast<size_t>(width);
  if (code.size() != size) return -1;
  // Compares only at the starts of codes: in "0110" with width 2, "10" gives 1, but "11" isn't
  // found.
  for (size_t from = 0; from + size <= text.size(); from += size)
    if (text.compare(from, size, code) == 0) return static_cast<int>(from / size);
  return -1;
}

}  // namespace vlt::gui
