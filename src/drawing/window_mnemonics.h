// The window mnemonics: ESC m n kind length data. Functions of the language build them, and the
// terminal carries them out when they are printed. Numbers in the data are big-endian.
//
//      1, 2, 20, 27   open a window: x, y (2 bytes each), width, height, number, then its title, its first
//                     text and its option letters, each after its length; 255 for none
//      3, 4           drop, bring forward: number; 255 is the current one
//      6              usable part: column, line, width, height; 0 for as far as there is
//      7              attributes: switches, or foreground and background, or all three
//      21             sound
//      22             shows the terminal: -1 hidden, 0 minimised, 1 normal, 2 maximised, 3 as it was (2 bytes)
//      23             caret: high half 0 flat, low half 0 thin, both 0 none
//      24             text in a section of the message bar: 0 to 3 (2 bytes), counted text
//      29             where these sections end: up to three columns (2 bytes), 0 after the last
//      40, 45         window setting: name and value, each counted; 45 counts the value in 4 bytes
//      43, 44         text colour, background colour: number (2 bytes) or counted name
//
// The other kinds draw or belong to windows and printers. A character screen ignores them.
#pragma once

#include <cstdint>

namespace vlt::window_mnemonic {

enum : uint8_t {
  kWindow = 1,
  kDialogue = 2,
  kDrop = 3,
  kBringForward = 4,
  kPoint = 5,
  kUsablePart = 6,
  kAttributes = 7,
  kPicture = 8,
  kLine = 9,
  kRectangle = 10,
  kPolygon = 11,
  kPie = 12,
  kCircle = 13,
  kArc = 14,
  kFlood = 15,
  kPen = 16,
  kBrush = 17,
  kFont = 18,
  kTextAtPoint = 19,
  kStandAloneWindow = 20,
  kSound = 21,
  kShowTerminal = 22,
  kCaret = 23,
  kMessage = 24,
  kGroup = 25,
  kText = 26,
  kInnerWindow = 27,  // positioned from the corner of the window below it
  kFrame = 28,
  kMessageSections = 29,
  kLinesPerInch = 32,
  kCharactersPerInch = 33,
  kBrushByName = 38,
  kPenByName = 39,
  kOption = 40,
  kLongText = 41,
  kTextColour = 43,
  kColourBehind = 44,
  kLongOption = 45,
};

enum ShownTerminal { kShownLater = -2, kNotShown = -1 };  // of kShowTerminal; shown from 0 on

enum GroupOperation { kSelectGroup = 156, kDeleteGroup = 158, kHideGroup = 169, kShowGroup = 170 };

}  // namespace vlt::window_mnemonic
