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

// What such a field means. False when the text is no number; x is then unchanged. A separator that cannot part
// thousands is a point: 12,50 is not 1250. So what STR( writes is understood, too, where people have a comma.
bool ReadNumberField(const Arithmetic& a, std::string_view text, Number& x);

// The same where there is no mask: point and separator are those of NUM(.
bool ReadTypedNumber(const Arithmetic& a, std::string_view text, Number& x);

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
