// Numbers that users type into a field with a number mask (number_text.h): which strings the field
// accepts, and what they mean. Users type digits, one decimal point, thousands separators, a
// currency character and a sign before or after the digits, as the settings define these characters.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/number.h"
#include "base/number_text.h"
#include "base/typed_text.h"

namespace vlt {

// The author of a text decides how it is read as a number:
//
//   written by                       read by                                   function
//   a user                           INPUT at a terminal, fields, grid cells   ReadTypedNumber, or with a mask
//                                                                              ReadNumberField
//   another program or a colleague   READ, INPUT from a file, READ_DATA,       ReadStoredNumber
//                                    fields of records, columns of a database, components
//   the program itself               NUM(                                      ParseNumber (number.h)
//
// They differ in a separator that can't separate thousands, as in 12,50. For users it is the decimal point,
// ReadStoredNumber refuses it, and NUM( ignores it. Where the settings swap point and comma, the same holds for 12.50.
// All return false, and leave x unchanged, if the text isn't a number. An empty text is 0.

// Decimal point and thousands separator are those of masks, which may differ from those of NUM(.
// Also reads what STR( writes.
bool ReadNumberField(const Arithmetic& a, std::string_view text, Number& x);
bool ReadTypedNumber(const Arithmetic& a, std::string_view text, Number& x);
bool ReadStoredNumber(const Arithmetic& a, std::string_view text, Number& x);

// Number of digits that users can type into a field with a mask.
struct TypingRoom : MaskRoom {
  // A number that the program offers always fits, even if the mask has fewer digits or decimals:
  // users can correct 12.5 in a field with the mask ##0. The leading zeros of a string variable are
  // kept (keepsZeros), so they need places, too.
  TypingRoom(const Arithmetic& a, std::string_view mask, std::string_view offered, bool keepsZeros);
  bool keepsZeros;
};

// Returns true if the text fits and is a number, or (with kUnfinished, while the user is typing) may
// still become one.
enum class Typing { kUnfinished, kDone };
bool Fits(const Arithmetic& a, const TypingRoom& room, std::string_view text, Typing typing);

// Call this when the user leaves the field. They may have begun a group of thousands that doesn't
// fit, as in 2,5 with a mask without decimals. Such groups are removed, as if the separator had
// been refused when it was typed. If it can't be a decimal point, as in 12 34, only the separator
// is removed. Returns false if there are no such groups.
bool DropLooseThousands(const Arithmetic& a, const TypingRoom& room, std::string& text);

// Returns true if the mask has the character c between its digits, as in 31-12. Users may type it
// or leave it out. Decimal points and commas don't count.
bool PartsDigits(const Arithmetic& a, std::string_view mask, char c);

// Returns a number as users edit it: with all of its digits, and at least the decimals of the mask.
std::string NumberToEdit(const Arithmetic& a, std::string_view mask, Number x);

// For each cursor position in a number as the mask shows it, returns the position at the same digit
// in the string that users edit.
std::vector<int> PlacesToEdit(const Arithmetic& a, std::string_view shown, std::string_view edited);

// Editing of a number that has a mask, in a field or in a line of input. The decimal point stays
// while users correct the digits beside it, since 1250.00 without it would be 125000. To delete the
// point, users select it. The thousands separators are removed as soon as a change before the end
// of the number would leave them in wrong places.
//
// Prepares the number for the characters that are typed next. In overwrite mode, a digit replaces
// only a digit, and any other character only the same character.
void MakePlace(const Arithmetic& a, EditedText& number, std::string_view typed);
// Handles Backspace (`back`) or Delete. Returns false if the key has no effect.
// Requires: no selection.
bool EraseSign(const Arithmetic& a, EditedText& number, bool back);

// A string variable may have such a mask, too, and keeps its leading zeros. Returns true if c is
// one of the mask's own characters and stands after that many digits.
bool StandsInNumberMask(std::string_view mask, size_t digits, char c);
std::string DigitsThroughMask(const Arithmetic& a, std::string_view mask, std::string_view text);

}  // namespace vlt
