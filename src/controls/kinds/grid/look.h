// How a cell looks and what may be typed into it. Only what was set for the cell is there: all else comes
// from its column.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "drawing/canvas.h"

namespace vlt::gui {

// --- Where a text stands ---

enum AlignBits : uint8_t {
  kLeft = 1,
  kRight = 2,
  kCentre = 4,
  kTop = 8,
  kBottom = 16,
  kMiddle = 32
};

uint8_t ParseAlign(std::string_view text);  // "TR"; with a side alone it stands in the middle
std::string AlignText(std::optional<uint8_t> align);

// --- Types of cells ---

struct CellType {
  enum Kind : uint8_t { kText, kChoices, kCheck, kButton, kLookup };
  enum Flag : uint16_t {
    kOneLine = 1,
    kSeveralLines = 2,
    kEllipsis = 4,    // what does not fit ends with dots
    kGrowsDown = 8,   // its editor alone has several lines
    kShowsText = 16,  // the cell's text and not its value
    kRaised = 32,
    kRecessed = 64,
    kMark = 128,         // not a cross
    kHidesButton = 256,  // but in the current cell
    kTyped = 512,        // anything may be typed, not only chosen
    kQuery = 1024,       // nothing may
  };
  const char* name;
  Kind kind;
  uint16_t flags;

  bool Has(Flag flag) const { return (flags & flag) != 0; }
};
extern const CellType kCellTypes[23];
const CellType* FindCellType(std::string_view name);  // null for none

// --- Shared values ---

// Codes that stand for the choices of a cell, in their order.
struct CodeTable {
  std::string text;
  int width = 0;  // of each; 0: the text's last character stands behind each

  std::optional<std::string_view> At(int index) const;
  int Find(std::string_view code) const;  // -1: none
};

// The part with that index of a list whose last character stands behind each.
std::optional<std::string_view> PartAt(std::string_view list, int index);
int FindPart(std::string_view list, std::string_view part);  // -1: none

struct CellPicture {
  std::string name;
  Picture picture;  // what is transparent has no colour
};

// --- The look ---

struct Look {
  std::optional<Rgb> textColour, backColour, topTick, bottomTick;
  std::optional<uint8_t> align;
  std::optional<uint8_t> topBorder, leftBorder, bottomBorder, rightBorder;  // 1 to 3 points
  std::optional<const CellType*> type;
  std::optional<std::string> text;  // beside its value: the choices of a list, what a box is called
  std::optional<std::string> font;
  std::optional<std::string> mask;  // of a number when it has a "#"
  std::optional<std::string> emptyText, tip, tag;
  std::optional<bool> isLocked, makesCapitals, impliesDecimals;
  std::optional<int> limit;
  std::optional<std::shared_ptr<const CodeTable>> codes;
  std::optional<std::shared_ptr<const CellPicture>> picture;
  // Of a column alone
  std::optional<bool> sortsOnClick;  // in its heading
  std::optional<std::string> dateOrder;
};

inline bool IsNumberMask(std::string_view mask) {
  return mask.find('#') != mask.npos;
}

}  // namespace vlt::gui
