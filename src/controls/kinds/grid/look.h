// Appearance and input options of a cell. A cell contains only the values that were set for it. All others
// come from its column.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "drawing/canvas.h"

namespace vlt::gui {

// --- Alignment ---

enum AlignBits : uint8_t {
  kLeft = 1,
  kRight = 2,
  kCentre = 4,
  kTop = 8,
  kBottom = 16,
  kMiddle = 32
};

// For example "TR"; without a vertical part, the text is centred vertically.
uint8_t ParseAlign(std::string_view text);
std::string AlignText(std::optional<uint8_t> align);

// --- Cell types ---

struct CellType {
  enum Kind : uint8_t { kText, kChoices, kCheck, kButton, kLookup };
  enum Flag : uint16_t {
    kOneLine = 1,
    kSeveralLines = 2,
    kEllipsis = 4,    // a text that doesn't fit ends with dots
    kGrowsDown = 8,   // only its editor has several lines
    kShowsText = 16,  // displays the cell's text instead of its value
    kRaised = 32,
    kRecessed = 64,
    kMark = 128,         // a check mark instead of a cross
    kHidesButton = 256,  // except in the current cell
    kTyped = 512,        // accepts typed values, not only those of the list
    kQuery = 1024,       // accepts no typed values
  };
  const char* name;
  Kind kind;
  uint16_t flags;

  bool Has(Flag flag) const { return (flags & flag) != 0; }
};
extern const CellType kCellTypes[23];
const CellType* FindCellType(std::string_view name);  // returns null for an unknown name

// --- Shared values ---

// Codes that represent the choices of a cell, in the same order.
struct CodeTable {
  std::string text;
  int width = 0;  // length of each code; 0: each code ends with the last character of `text`

  std::optional<std::string_view> At(int index) const;
  int Find(std::string_view code) const;  // -1: none
};

// Returns the part with that index from a list in which each part ends with the list's last character.
std::optional<std::string_view> PartAt(std::string_view list, int index);
int FindPart(std::string_view list, std::string_view part);  // -1: none

struct CellPicture {
  std::string name;
  Picture picture;  // transparent areas have no colour
};

// --- Appearance ---

struct CellStyle {
  std::optional<Rgb> textColour, backColour, topTick, bottomTick;
  std::optional<uint8_t> align;
  std::optional<uint8_t> topBorder, leftBorder, bottomBorder, rightBorder;  // 1 to 3 points
  std::optional<const CellType*> type;
  // In addition to its value: the choices of a list, or the caption of a check box.
  std::optional<std::string> text;
  std::optional<std::string> font;
  std::optional<std::string> mask;  // numeric if it contains "#"
  std::optional<std::string> emptyText, tip, tag;
  std::optional<bool> isLocked, makesCapitals, impliesDecimals;
  std::optional<int> limit;
  std::optional<std::shared_ptr<const CodeTable>> codes;
  std::optional<std::shared_ptr<const CellPicture>> picture;
  // Only for columns:
  std::optional<bool> sortsOnClick;  // when its heading is clicked
  std::optional<std::string> dateOrder;
};

inline bool IsNumberMask(std::string_view mask) {
  return mask.find('#') != mask.npos;
}

}  // namespace vlt::gui
