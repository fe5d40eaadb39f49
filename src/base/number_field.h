// A number typed into a field with a picture mask (number_text.h): which texts may stand there and
// what they mean. Digits, one point, thousands separators, a currency character and a sign in front
// or behind are typed as the settings have them.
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
//   a user                           INPUT at a terminal, fields, grid cells   ReadTypedNumber, with a mask ReadNumberField
//   another program or a colleague   READ, INPUT from a file, READ_DATA,       ReadStoredNumber
//                                    fields of records, columns of a database
//   the program itself               NUM(                                      ParseNumber (number.h)
//
// They differ in a separator that can't separate thousands, as in 12,50. For users it is the decimal point,
// ReadStoredNumber refuses it, and NUM( ignores it. Where the settings swap point and comma, the same holds for 12.50.
// All return false, and leave x unchanged, if the text isn't a number. An empty text is 0.

// Point and separator are those of masks, which may differ from those of NUM(. Also reads what STR( writes.
bool ReadNumberField(const Arithmetic& a, std::string_view text, Number& x);
bool ReadTypedNumber(const Arithmetic& a, std::string_view text, Number& x);
bool ReadStoredNumber(const Arithmetic& a, std::string_view text, Number& x);

// What people may type through a mask.
struct TypingRoom : MaskRoom {
  // What a program offers has room as it stands, also where the mask shows less of it: people correct 12.5 in ##0, too.
  // A text keeps its leading zeros, so they take places.
  TypingRoom(const Arithmetic& a, std::string_view mask, std::string_view offered, bool keepsZeros);
  bool keepsZeros;
};

// Whether there is room for a text that is a number, or (while it is being typed) may become one.
enum class Typing { kGoesOn, kDone };
bool Fits(const Arithmetic& a, const TypingRoom& room, std::string_view text, Typing typing);

// Whoever leaves the field may have begun thousands that have no room, as in 2,5 without decimals: they go, as if the
// separator had been refused when it was typed. False when there are none.
bool DropLooseThousands(const Arithmetic& a, const TypingRoom& room, std::string& text);

// Whether c is a sign that such a mask has between its digits, as in 31-12: people may type it or not.
bool PartsDigits(const Arithmetic& a, std::string_view mask, char c);

// A number as it is offered for editing: all of its digits, and at least the mask's decimals.
std::string NumberToEdit(const Arithmetic& a, std::string_view mask, Number x);

// For each place in a number as its mask shows it, the one behind the same digit in the text that is edited.
std::vector<int> PlacesToEdit(const Arithmetic& a, std::string_view shown, std::string_view edited);

// What keys do to a number that has a mask, in a field as in a typed line. Its point stays while people correct what is
// beside it, for 1250.00 without it would be 125000: who marks it can delete it. The separators of thousands go once
// somebody changes a digit in their midst, where they would part none.
//
// Makes the place for what is typed next. A digit takes the place of a digit alone, and a sign that of the same sign.
void MakePlace(const Arithmetic& a, EditedText& number, std::string_view typed);
// Backspace or Delete, where nothing is marked. False when it has no effect.
bool EraseSign(const Arithmetic& a, EditedText& number, bool back);

// A text variable may have such a mask too, and keeps its leading zeros. Whether c is a character of
// the mask itself that stands behind so many digits.
bool StandsInNumberMask(std::string_view mask, size_t digits, char c);
std::string DigitsThroughMask(const Arithmetic& a, std::string_view mask, std::string_view text);

}  // namespace vlt
