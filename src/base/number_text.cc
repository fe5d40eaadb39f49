/*
 * Turns a Number into characters, either in the plain form or through a mask. Apart from the fast
 * paths, both ways start from ToDigits, which yields a row of digits and the position of the
 * decimal point, and both drop trailing zeros before they write. For a mask, FormatNumberMask
 * counts the places with MaskPlan, rounds, checks that the number fits, and lets MaskWriter fill
 * the space from left to right. FormatNumber tries this first and turns to the fallbacks of the
 * style only if it fails.
 */
#include "base/number_text.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>

#include "base/error.h"

namespace vlt {
namespace {

std::string_view WithoutTrailingZeros(const Digits& digits) {
  std::string_view text = digits.View();
  while (!text.empty() && text.back() == '0') text.remove_suffix(1);
  return text;
}

char* Put(char* out, std::string_view text) {
  return std::copy(text.begin(), text.end(), out);
}

// Writes a form such as .15E+21.
char* WriteExponentForm(std::string_view digits, char decimalPoint, int exponent, char* out) {
  *out++ = decimalPoint;
  out = Put(out, digits.empty() ? "0" : digits);
  *out++ = 'E';
  *out++ = exponent < 0 ? '-' : '+';
  int size = std::abs(exponent);
  if (size >= 100) *out++ = static_cast<char>('0' + size / 100);
  *out++ = static_cast<char>('0' + size / 10 % 10);
  *out++ = static_cast<char>('0' + size % 10);
  return out;
}

// Facts about a mask that are needed before the first digit is written.
struct MaskPlan {
  // Counts the decimals, too, so places - decimals is the room before the point.
  int places = 0;
  int decimals = 0;
  bool hasZeroPlace = false;
  bool blankWhenZero = false;
  char fill = ' ';

  explicit MaskPlan(std::string_view mask) {
    bool behindPoint = false;
    for (char c : mask) {
      if (c == '.' || c == '!') {
        behindPoint = true;
        blankWhenZero |= c == '!';
      } else if (c == '#' || c == '0' || (c == '*' && places == 0)) {
        ++places;
        if (behindPoint) ++decimals;
        hasZeroPlace |= c == '0';
        if (c == '*') fill = '*';
      }
    }
  }
};

// A sign between digits (one before, two after) always shows.
bool IsBetweenDigits(const MaskPlan& plan, int placesDone) {
  // In ##-##-## the first sign has 2 places done and 4 left, so it always shows. In ##-# only 1 is
  // left, and the sign depends on the number.
  return placesDone >= 1 && plan.places - placesDone >= 2;
}

bool IsCreditMark(std::string_view mask, size_t at) {
  return (mask[at] == 'C' || mask[at] == 'D') && mask.substr(at + 1).starts_with('R');
}

// Writes a number through a mask, from left to right. Currency and signs are held back until the
// number becomes significant: at the first digit that shows, at the decimal point, or at a sign between digits.
class MaskWriter {
 public:
  // nextDigit_ starts below 0 if the number has fewer digits before the point than the mask has
  // places there: 12.5 in ###.## has the digits 125 and point 2, so the places get the indexes -1
  // to 3. Index -1 is a leading zero, index 3 a trailing one.
  MaskWriter(const Arithmetic& a, const MaskPlan& plan, const Digits& digits, char* out)
      : a_(a),
        plan_(plan),
        digits_(WithoutTrailingZeros(digits)),
        nextDigit_(digits.point - (plan.places - plan.decimals)),
        negative_(digits.negative),
        out_(out) {}

  void Write(std::string_view mask) {
    for (size_t i = 0; i < mask.size(); ++i) {
      if (IsCreditMark(mask, i)) {
        WriteCredit(mask[i++]);
      } else {
        WritePlace(mask[i]);
      }
    }
    // If nothing became significant, the held characters are still missing. Writing them here
    // makes the result as long as the mask.
    out_ = Put(out_, held_);
  }

 private:
  void WritePlace(char c) {
    switch (c) {
      case '*':
        if (placesDone_ > 0) {
          *out_++ = c;
          break;
        }
        [[fallthrough]];
      case '#':
      case '0':
        WriteDigit(c == '0');
        break;
      case '.':
      case '!':
        behindPoint_ = true;
        WriteSignificant(digits_.empty() && !plan_.hasZeroPlace ? plan_.fill : a_.point);
        break;
      case ',':
        *out_++ = significant_ ? a_.thousands : plan_.fill;
        break;
      case '$':
        WriteFloating(significant_ ? '$' : a_.currency);
        break;
      case '-':
      case '(':
      case ')':
      case '+':
        WriteSign(c);
        break;
      case 'B':
        *out_++ = ' ';
        break;
      default:
        *out_++ = c;
    }
  }

  void WriteDigit(bool always) {
    int index = nextDigit_++;
    ++placesDone_;
    bool isWithin = index >= 0 && index < static_cast<int>(digits_.size());
    char digit = isWithin ? digits_[static_cast<size_t>(index)] : '0';
    // Before the point only leading zeros are padding, behind it only places after the last digit.
    // So 1.05 in #.### keeps its inner 0 and ends with one fill character.
    bool isPadding =
        behindPoint_ ? index >= static_cast<int>(digits_.size()) : !significant_ && digit == '0';
    if (always || !isPadding) {
      WriteSignificant(digit);
    } else {
      *out_++ = plan_.fill;
    }
  }

  void WriteSign(char c) {
    if (IsBetweenDigits(plan_, placesDone_)) {
      WriteSignificant(c);
    } else if (c == '+') {
      WriteFloating(negative_ ? '-' : '+');
    } else {
      WriteFloating(negative_ ? c : plan_.fill);
    }
  }

  void WriteCredit(char first) {
    if (negative_) {
      out_ = Put(out_, "CR");
    } else if (first == 'D') {
      out_ = Put(out_, "DR");
    } else {
      out_ = std::fill_n(out_, 2, plan_.fill);
    }
  }

  void WriteFloating(char c) {
    if (significant_)
      *out_++ = c;
    else
      held_ += c;
  }

  // Characters held so far go directly before c, not where the mask has them: $##0 turns 5 into
  // two blanks, the currency character and 5.
  void WriteSignificant(char c) {
    significant_ = true;
    out_ = Put(out_, held_);
    held_.clear();
    *out_++ = c;
  }

  const Arithmetic& a_;
  const MaskPlan& plan_;
  std::string_view digits_;
  int nextDigit_;  // index into digits_; outside of it are leading and trailing zeros
  bool negative_;
  int placesDone_ = 0;
  bool behindPoint_ = false;
  bool significant_ = false;
  std::string held_;
  char* out_;  // has room for as many characters as the mask
};

// Writes x from its last digit to its first over a row of zeros: 42 in 5 places gives 00042. If
// digits are left when the places run out, as for 123 in 2 places, the text gets its old length
// back.
bool WriteWithZeros(uint64_t x, size_t places, std::string& text) {
  const size_t start = text.size();
  text.resize(start + places, '0');
  for (size_t at = text.size(); x != 0; x /= 10) {
    if (at == start) return text.resize(start), false;
    text[--at] = static_cast<char>('0' + x % 10);
  }
  return true;
}

}  // namespace

char* WriteNumber(const Arithmetic& a, const NumberTextStyle& style, Number x, char* out) {
  // Fast path: most numbers are whole, and look the same in every style without an exponent.
  constexpr int64_t kTooLong = kPowerOfTen[kMostPlaces];
  if (x.scale == 0 && !style.alwaysExponent && x.mantissa < kTooLong && x.mantissa > -kTooLong)
    return std::to_chars(out, out + kMostNumberText, x.mantissa).ptr;
  Digits digits = ToDigits(x);
  std::string_view shown = WithoutTrailingZeros(digits);
  char decimalPoint = a.localText ? a.point : '.';
  char* start = out;
  if (digits.negative) *out++ = '-';
  if (style.alwaysExponent || std::abs(digits.point) > 18)
    return WriteExponentForm(shown, decimalPoint, digits.point, out);

  int length = static_cast<int>(shown.size());
  // The number of shown digits that stand before the point. 1250 has the digits 125 and point 4,
  // so whole is 3 and one 0 follows. 0.05 has the digit 5 and point -1, so whole is 0, and one 0
  // stands between the point and the 5.
  int whole = std::clamp(digits.point, 0, length);
  out = Put(out, shown.substr(0, static_cast<size_t>(whole)));
  if (digits.point > whole) out = std::fill_n(out, digits.point - whole, '0');
  if (digits.point <= 0) *out++ = '0';
  if (length > whole) {
    *out++ = decimalPoint;
    if (digits.point < 0) out = std::fill_n(out, -digits.point, '0');
    out = Put(out, shown.substr(static_cast<size_t>(whole)));
  }
  // 0.5 becomes .5, while the length test keeps a lone 0.
  if (style.dropLeadingZero && out - start >= 2 && *start == '0')
    out = std::copy(start + 1, out, start);
  return out;
}

std::string NumberToText(const Arithmetic& a, const NumberTextStyle& style, Number x) {
  char text[kMostNumberText];
  return {text, WriteNumber(a, style, x, text)};
}

bool FormatNumberMask(const Arithmetic& a, Number x, std::string_view mask, std::string& text) {
  // Fast path: many masks consist of zeros, as for order numbers and the days of dates.
  if (x.scale == 0 && x.mantissa >= 0 && mask.find_first_not_of('0') == mask.npos)
    return WriteWithZeros(static_cast<uint64_t>(x.mantissa), mask.size(), text);
  MaskPlan plan(mask);
  // Rounding must come before the check, since it can add a digit: 9.99 in #.# becomes 10.0 and no
  // longer fits.
  if (x.scale > plan.decimals) x = ScaleNumber(x, plan.decimals, ScaleMode::kRound);
  Digits digits = ToDigits(x);
  // digits.point is the number of digits before the decimal point. Nothing has been appended yet,
  // so text stays as it was.
  if (digits.point + plan.decimals > plan.places) return false;

  size_t start = text.size();
  text.resize(start + mask.size());
  MaskWriter(a, plan, digits, &text[start]).Write(mask);
  // Tests the rounded x: 0.004 in a mask with two decimals and "!" is blank, too. The blanks
  // replace even a fill of '*'.
  if (x.IsZero() && plan.blankWhenZero) text.replace(start, text.npos, text.size() - start, ' ');
  return true;
}

MaskRoom RoomIn(std::string_view mask) {
  MaskPlan plan(mask);
  MaskRoom room{plan.places - plan.decimals, plan.decimals};
  // Counts places as MaskWriter does, so that a sign counts as minus here exactly if it depends on
  // the number there.
  int placesDone = 0;
  for (size_t i = 0; i < mask.size(); ++i) {
    char c = mask[i];
    if (c == '#' || c == '0' || (c == '*' && placesDone == 0)) ++placesDone;
    bool isSign = c == '-' || c == '+' || c == '(' || c == ')';
    room.minus |= IsCreditMark(mask, i) || (isSign && !IsBetweenDigits(plan, placesDone));
  }
  return room;
}

bool FormatNumber(const Arithmetic& a, const NumberTextStyle& style, Number x,
                  std::string_view mask, std::string& text) {
  if (FormatNumberMask(a, x, mask, text)) return true;
  // Each comma gives room for one more digit at the same width: 12345 doesn't fit #,### but fits
  // #####.
  if (style.commasAsPlaces && mask.find(',') != mask.npos) {
    std::string wider(mask);
    std::replace(wider.begin(), wider.end(), ',', '#');
    if (FormatNumberMask(a, x, wider, text)) return true;
  }
  if (style.overflowFill != 0 && !mask.empty()) {
    text.append(mask.size(), style.overflowFill);
  } else if (style.plainTextOnOverflow) {
    text += NumberToText(a, style, x);
  } else {
    return false;
  }
  return true;
}

}  // namespace vlt
