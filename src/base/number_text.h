// Converts numbers to strings: in the plain form of PRINT and STR(, or by a mask.
#pragma once

#include <string>
#include <string_view>

#include "base/number.h"

namespace vlt {

// A program's settings for numbers as strings, besides the characters in Arithmetic.
struct NumberTextStyle {
  bool alwaysExponent = false;
  bool dropLeadingZero = false;  // parameter LZ
  // If a number doesn't fit its mask, these are tried in this order.
  bool commasAsPlaces = false;       // F,
  char overflowFill = 0;             // FO; 0 is none
  bool plainTextOnOverflow = false;  // FI
};

constexpr int kMostNumberText = 48;  // the longest plain form, in bytes

// Writes the plain form, at most kMostNumberText bytes, and returns its end.
char* WriteNumber(const Arithmetic& a, const NumberTextStyle& style, Number x, char* out);
std::string NumberToText(const Arithmetic& a, const NumberTextStyle& style, Number x);

// Appends x as the mask shows it. Returns false, and leaves the text unchanged, if x doesn't fit.
//
//   #      digit; a leading zero, or one after the last decimal, shows the fill character
//   0      digit that always shows
//   *      before all digits: a digit that makes '*' the fill character, instead of a blank
//   .      decimal point; "!" too, which leaves the whole result blank if the number is 0
//   ,      thousands separator
//   $      currency character, directly before the first digit
//   - ( )  show for negative numbers; if they precede the digits, directly before the first one.
//          Between digits (one before, two after) they always show
//   +      as "-", but '+' for other numbers
//   CR     shows for negative numbers; DR gives CR or DR
//   B      a blank, also in "0.00 GBP", which shows "G P": print such a currency as a string of its own.
//          Everything else stands for itself
bool FormatNumberMask(const Arithmetic& a, Number x, std::string_view mask, std::string& text);

// Number of digits that fit a mask.
struct MaskRoom {
  int whole = 0, decimals = 0;  // digits before and after the decimal point
  bool minus = false;           // the mask has a sign for negative numbers
};
MaskRoom RoomIn(std::string_view mask);

// As FormatNumberMask, with the fallbacks of the style. Returns false if none applies.
bool FormatNumber(const Arithmetic& a, const NumberTextStyle& style, Number x,
                  std::string_view mask, std::string& text);

}  // namespace vlt
