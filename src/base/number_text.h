// Numbers as text: the plain form that PRINT and STR use, and the form a picture mask prescribes.
#pragma once

#include <string>
#include <string_view>

#include "base/number.h"

namespace vlt {

// What a program has set for number text, besides the characters in Arithmetic.
struct NumberTextStyle {
  bool alwaysExponent = false;
  bool dropLeadingZero = false;  // parameter LZ
  // What happens when a number does not fit its mask, tried in this order.
  bool commasAsPlaces = false;       // F,
  char overflowFill = 0;             // FO; 0 is none
  bool plainTextOnOverflow = false;  // FI
};

constexpr int kMostNumberText = 48;  // bytes that the plain form needs at most

// Writes the plain form and returns its end; it is at most kMostNumberText bytes long.
char* WriteNumber(const Arithmetic& a, const NumberTextStyle& style, Number x, char* out);
std::string NumberToText(const Arithmetic& a, const NumberTextStyle& style, Number x);

// Appends x in the form of the mask. False when it does not fit; the text is then unchanged.
//
//   #      digit; a leading zero, or one behind the last decimal, shows the fill character
//   0      digit that always shows
//   *      in front of all digits: a digit that makes '*' the fill character, else a blank
//   .      decimal point; "!" too, which blanks the whole result of zero
//   ,      thousands separator
//   $      currency character, just before the first digit
//   - ( )  show for negative numbers; in front, just before the first digit. Between digits (one
//          before, two behind) they always show
//   +      as "-", but '+' for other numbers
//   CR     shows for negative numbers; DR gives CR or DR
//   B      a blank, also in "0.00 GBP", which shows "G P": print such a currency as a string of its own.
//          Everything else stands for itself
bool FormatNumberMask(const Arithmetic& a, Number x, std::string_view mask, std::string& text);

// What a mask has room for.
struct MaskRoom {
  int whole = 0, decimals = 0;  // digits before and behind the point
  bool minus = false;           // something in it tells negative numbers apart
};
MaskRoom RoomIn(std::string_view mask);

// FormatNumberMask with the fallbacks of the style. False when none applies.
bool FormatNumber(const Arithmetic& a, const NumberTextStyle& style, Number x,
                  std::string_view mask, std::string& text);

}  // namespace vlt
