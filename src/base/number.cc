// Decimal arithmetic: the general cases that the fast paths of number.h leave out, and the
// conversions to and from doubles, strings, digits and binary strings.
#include "base/number.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/bytes.h"
#include "base/characters.h"
#include "base/error.h"

namespace vlt {
namespace {

using Wide = unsigned __int128;

// A number during a calculation: its sign is separate, and its absolute value stays below 2^63.
struct Magnitude {
  uint64_t value;
  // May leave the range of an int8_t during a calculation. Join() hands it to MakeNumber(), which
  // checks it.
  int64_t scale;
  bool negative;
};

constexpr uint64_t kLimit = uint64_t{1} << 63;
// Replaces 2^63 where it doesn't fit: one digit and one decimal place less.
constexpr uint64_t kLimitShortened = 922337203685477581;
// Any mantissa below this limit has room for another digit.
constexpr uint64_t kRoomForDigit = uint64_t{3276} << 48;

// INT64_MIN has no positive counterpart, so it comes back one decimal place shorter. Callers must
// go on with the scale of the result, not with that of x.
Magnitude Split(Number x) {
  if (x.mantissa >= 0) return {static_cast<uint64_t>(x.mantissa), x.scale, false};
  if (x.mantissa == INT64_MIN) return {kLimitShortened, x.scale - 1, true};
  return {static_cast<uint64_t>(-x.mantissa), x.scale, true};
}

// The value must be below 2^63 here, or the cast would turn it negative.
Number Join(const Magnitude& m) {
  int64_t mantissa = static_cast<int64_t>(m.value);
  return MakeNumber(m.negative ? -mantissa : mantissa, m.scale);
}

// Keeps the value below 2^63 when a round-up carries 2^63 - 1 over the limit.
void Increment(Magnitude& m) {
  if (++m.value == kLimit) {
    m.value = kLimitShortened;
    --m.scale;
  }
}

// Raises the scale to the target, or as far as the magnitude allows.
Magnitude Raise(Magnitude m, int64_t target) {
  // Zero has no digits that could run out of room, so it reaches any target at once.
  if (m.value == 0) return {0, target, m.negative};
  // Tries the largest step first. With value 25 and 20 places to go, 18 places would need a value
  // of at most 9, but 17 places allow 92, so the scale rises by 17.
  for (auto places = std::min<int64_t>(target - m.scale, kMostPlaces); places > 0; --places) {
    if (m.value <= INT64_MAX / kPowerOfTen[places])
      return {m.value * kPowerOfTen[places], m.scale + places, m.negative};
  }
  return m;
}

// Expects at least one place from ScaleNumber(). The recursive call below may pass 0, which
// divides by 1 and changes nothing.
int64_t DropPlaces(int64_t mantissa, int64_t places, ScaleMode mode) {
  // Rounds halves away from zero: -25 / 10 gives -2 with rest -5, and since -10 <= -10 the result
  // is -3.
  auto divide = [&mantissa](int64_t divisor) {
    int64_t rest = mantissa % divisor;
    return mantissa / divisor + (rest * 2 >= divisor) - (rest * 2 <= -divisor);
  };
  // Prices and quantities mostly need these two cases, and division by a constant is faster.
  if (mode == ScaleMode::kRound && places == 2) return divide(100);
  if (mode == ScaleMode::kRound && places == 1) return divide(10);

  if (mantissa == INT64_MIN)  // kLimitShortened has one place less
    return DropPlaces(-static_cast<int64_t>(kLimitShortened), places - 1, mode);
  if (places > kMostPlaces) {
    // No mantissa reaches 10^19, so dropping 19 or more places always loses digits unless the
    // mantissa is 0.
    if (mode == ScaleMode::kExact && mantissa != 0) Fail(Error::Range);
    constexpr auto kHalf = static_cast<int64_t>(kPowerOfTen[kMostPlaces] * 5);
    // 10^19 doesn't fit in an int64_t, so 19 places are decided by comparing with half of it. From
    // 20 places on, the quotient is below 0.1 and rounds to 0.
    if (mode != ScaleMode::kRound || places > kMostPlaces + 1) return 0;
    return (mantissa >= kHalf) - (mantissa <= -kHalf);
  }
  auto divisor = static_cast<int64_t>(kPowerOfTen[places]);
  if (mode == ScaleMode::kRound) return divide(divisor);
  if (mode == ScaleMode::kExact && mantissa % divisor != 0) Fail(Error::Range);
  return mantissa / divisor;
}

struct Aligned {
  int64_t x, y, scale;
};

// Raises the lower scale as far as possible, then lowers the other one to it.
Aligned AlignFarApart(Number x, Number y) {
  // The references only name the two copies by their scale. The result still has x and y in the
  // order of the arguments.
  Number& low = x.scale < y.scale ? x : y;
  Number& high = x.scale < y.scale ? y : x;
  // The order matters: this call may stop below the wanted scale, and the next one then rounds to
  // the scale that was reached. 10^17 with scale 0 and 0.005 meet at scale 1, as 10^18 and 0.
  low = ScaleNumber(low, high.scale, ScaleMode::kRound);
  high = ScaleNumber(high, low.scale, ScaleMode::kRound);
  return {x.mantissa, y.mantissa, x.scale};
}

// Multiplies the mantissa with the lower scale if the product fits, which loses nothing. Only
// AlignFarApart() may round digits away.
inline Aligned Align(Number x, Number y) {
  int64_t places = x.scale - y.scale;
  if (places == 0) return {x.mantissa, y.mantissa, x.scale};
  int64_t raised;
  auto raise = [&raised](int64_t mantissa, int64_t by) {
    // The limit also keeps the index inside kPowerOfTen, since scales can be up to 255 apart.
    return by <= kMostPlaces &&
           !__builtin_mul_overflow(mantissa, static_cast<int64_t>(kPowerOfTen[by]), &raised);
  };
  if (places > 0 && raise(y.mantissa, places)) return {x.mantissa, raised, x.scale};
  if (places < 0 && raise(x.mantissa, -places)) return {raised, y.mantissa, y.scale};
  return AlignFarApart(x, y);
}

// Gives an exact result the scale that FromDouble would give it.
Number WithScaleOfDouble(const Arithmetic& a, Number x) {
  if (x.IsZero()) return {};
  // In 18-digit form, this scale fills the mantissa up to 18 digits: 1.5 has two digits and scale
  // 1, so the target is 17.
  int64_t target = a.EighteenDigits() ? x.scale + 18 - ToDigits(x).length : a.precision;
  // The 18-digit form only adds zeros and never shortens x. Otherwise x gets exactly the
  // precision, up or down, as far as its mantissa has room.
  if (target > x.scale || !a.EighteenDigits()) x = ScaleNumber(x, target, ScaleMode::kRound);
  return x;
}

}  // namespace

Number MakeNumber(int64_t mantissa, int64_t scale) {
  if (scale >= INT8_MIN && scale <= INT8_MAX) return {mantissa, scale};
  // Zero is never too large, whatever its scale. It falls through and gets scale 0.
  if (scale < INT8_MIN && mantissa != 0) Fail(Error::Arithmetic);
  return {};
}

// The mode matters only when the scale falls. When it rises, Raise() may stop early, so callers
// that need the exact target must check the scale of the result.
Number ScaleNumber(Number x, int64_t target, ScaleMode mode) {
  target = std::clamp<int64_t>(target, INT8_MIN, INT8_MAX);
  if (target < x.scale) return {DropPlaces(x.mantissa, x.scale - target, mode), target};
  return target == x.scale ? x : Join(Raise(Split(x), target));
}

// Handles different scales and sums beyond 64 bits. Unlike SubtractSlow(), it rounds the exact sum
// once instead of each operand.
Number AddSlow(Arithmetic& a, Number left, Number right) {
  a.marks |= kRoundAfterAdd;
  auto [x, y, scale] = Align(left, right);
  int64_t sum;
  if (!__builtin_add_overflow(x, y, &sum)) return {sum, scale};
  // The sum gives up a decimal place. Halves round towards plus infinity, also in negative sums.
  __int128 shifted = static_cast<__int128>(x) + y + 5;
  // Division truncates towards zero, so the next line turns it into a floor. A sum ending in
  // -...816 becomes -...811 with the 5 added, then -...81 with a rest, then -...82.
  __int128 tenth = shifted / 10;
  if (shifted < 0 && shifted % 10 != 0) --tenth;
  return MakeNumber(static_cast<int64_t>(tenth), scale - 1);
}

Number SubtractSlow(Arithmetic& a, Number left, Number right) {
  a.marks |= kRoundAfterAdd;
  auto [x, y, scale] = Align(left, right);
  int64_t difference;
  // One pass is enough: two mantissas shortened to a tenth differ by less than 2^61. Rounding each
  // operand is visible in the result: last digits 15 and 4 become 2 and 0, difference 2, though 11
  // would round to 1.
  while (__builtin_sub_overflow(x, y, &difference) || !FitsSixtyTwoBits(difference)) {
    // Both numbers give up a decimal place.
    Number shorterX{x, scale}, shorterY{y, scale};
    // ScaleNumber() clamps its target to -128, so below that it would no longer drop a digit.
    if (--scale < INT8_MIN) Fail(Error::Arithmetic);
    shorterX = ScaleNumber(shorterX, scale, ScaleMode::kRound);
    shorterY = ScaleNumber(shorterY, scale, ScaleMode::kRound);
    x = shorterX.mantissa;
    y = shorterY.mantissa;
  }
  return {difference, scale};
}

Number MultiplySlow(Arithmetic& a, Number x, Number y) {
  a.marks |= kRoundAfterMultiply;
  Magnitude left = Split(x), right = Split(y);
  // Both factors are below 2^63, so the product fits in 126 bits.
  Wide product = static_cast<Wide>(left.value) * right.value;
  int64_t scale = left.scale + right.scale;
  unsigned divisor = 1, rest = 0;
  while (product >> 62 != 0) {
    // The step sizes decide which digits survive. A product of 2^64 loses two places, although one
    // would bring it below 2^62.
    int places = product >> 80 != 0 ? 4 : product >> 64 != 0 ? 2 : 1;
    divisor = static_cast<unsigned>(kPowerOfTen[places]);
    rest = static_cast<unsigned>(product % divisor);
    product /= divisor;
    scale -= places;
  }
  // Only the rest of the last step counts; earlier steps truncate. Without any step, rest is 0 and
  // nothing is added.
  if (rest * 2 > divisor) ++product;  // an exact half is dropped
  return Join({static_cast<uint64_t>(product), scale, left.negative != right.negative});
}

Number Divide(Arithmetic& a, Number x, Number y) {
  a.marks |= kRoundAfterMultiply;
  if (y.IsZero()) {
    if (!a.zeroDivisorGivesZero) Fail(Error::Arithmetic);
    return {};
  }
  if (x.IsZero()) return {};

  Magnitude dividend = Split(x), divisor = Split(y);
  bool negative = dividend.negative != divisor.negative;
  // Equal scales cancel out, so a quotient without rest is returned as a whole number with scale
  // 0: 6.00 / 2.00 is 600 / 200 = 3, not 3.00.
  if (x.scale == y.scale && (dividend.value | divisor.value) < (1u << 30)) {
    uint32_t whole = static_cast<uint32_t>(dividend.value) / static_cast<uint32_t>(divisor.value);
    if (whole * divisor.value == dividend.value) return Join({whole, 0, negative});
  }

  bool eighteen = a.EighteenDigits();
  // Without the 18-digit form, the quotient of the raised dividend has just the wanted places. For
  // 2 / 3 with precision 2, 200 / 3 gives 66, rest 2, and rounding makes it 0.67. A dividend with
  // more places keeps them.
  int64_t target = eighteen ? dividend.scale + 18 : a.precision + divisor.scale;
  if (target > dividend.scale) dividend = Raise(dividend, target);
  if (a.divideInDoubles) {
    dividend.negative = divisor.negative = false;
    Number quotient = FromDouble(a, ToDouble(Join(dividend)) / ToDouble(Join(divisor)));
    return negative ? Negate(quotient) : quotient;
  }

  Magnitude quotient{dividend.value / divisor.value, dividend.scale - divisor.scale, negative};
  uint64_t rest = dividend.value % divisor.value;
  // Long division for the digits that Raise() had no room for. It ends when the division comes out
  // even, the mantissa is full or the precision is reached.
  while (rest != 0 && quotient.value < kRoomForDigit &&
         (eighteen || quotient.scale < a.precision)) {
    // The steps keep quotient.value below 2^63: below 32 * 2^48 = 2^53 it can take a factor of
    // 1000, below 327 * 2^48 a factor of 100. The limit in the loop condition leaves room for 10.
    uint64_t larger = std::max(quotient.value, rest) >> 48;
    int places = larger < 32 ? 3 : larger < 327 ? 2 : 1;
    if (!eighteen) places = std::min(places, static_cast<int>(a.precision - quotient.scale));
    Wide shifted = static_cast<Wide>(rest) * kPowerOfTen[places];
    quotient.value =
        quotient.value * kPowerOfTen[places] + static_cast<uint64_t>(shifted / divisor.value);
    rest = static_cast<uint64_t>(shifted % divisor.value);
    quotient.scale += places;
  }
  // Rounds the absolute value, so halves go away from zero.
  if (rest >= divisor.value - rest) Increment(quotient);
  return Join(quotient);
}

Number Power(Arithmetic& a, Number x, Number y) {
  a.marks |= kRoundAfterMultiply;
  if (y.scale == 0 && y.mantissa >= 0 && y.mantissa < 500) {
    Number result{1};
    // Each product may round in MultiplySlow(), so the order is part of the result. Squaring would
    // need fewer steps but could give other digits.
    for (int64_t i = 0; i < y.mantissa; ++i) result = Multiply(a, result, x);
    return result;
  }
  // Also applies to whole negative exponents: -2 to the power of -1 is an error.
  if (x.mantissa < 0) Fail(Error::Arithmetic);
  // An infinite result, as from 0 to a negative power, fails in FromDouble().
  return FromDouble(a, std::pow(ToDouble(x), ToDouble(y)));
}

Number Remainder(Arithmetic& a, Number left, Number right) {
  if (right.IsZero() && a.zeroDivisorGivesZero) return {};
  a.marks |= kRoundAfterMultiply;
  auto [x, y, scale] = Align(left, right);
  // Tests the aligned value because Align() can round a tiny divisor to 0 beside a huge left
  // operand.
  if (y == 0) Fail(Error::Arithmetic);

  // INT64_MIN % -1 overflows, so this divisor is handled apart. Its rest is 0 for every x.
  int64_t rest = y == -1 ? 0 : x % y;
  // In C++ the rest has the sign of the dividend: -7 % 3 is -1, and adding the divisor gives 2.
  if (a.remainderTakesDivisorSign && rest != 0 && (rest < 0) != (y < 0)) rest += y;
  auto isShort = [](int64_t m) { return m == static_cast<int32_t>(m); };
  return isShort(x) && isShort(y) ? Number{rest, scale} : WithScaleOfDouble(a, {rest, scale});
}

int CompareSlow(const Arithmetic& a, Number left, Number right) {
  auto [x, y, scale] = Align(left, right);
  // Rounds after aligning, so with precision 2, 1.004 and 1.00 become 1004 and 1000, then 100 and
  // 100, and count as equal.
  if ((a.rounding & kRoundComparisons) && scale > a.precision) {
    Number shorterX{x, scale}, shorterY{y, scale};
    shorterX = RoundToPrecision(a, shorterX);
    shorterY = RoundToPrecision(a, shorterY);
    x = shorterX.mantissa;
    y = shorterY.mantissa;
  }
  return x > y ? 1 : x < y ? -1 : 0;
}

Number Negate(Number x) {
  if (x.mantissa != INT64_MIN) return {-x.mantissa, x.scale};
  return MakeNumber(kLimitShortened, x.scale - 1);
}

double ToDouble(Number x) {
  // Divides once for each place: a single division by a power of ten would give other last bits.
  double value = static_cast<double>(x.mantissa);
  for (int64_t i = x.scale; i > 0; --i) value /= 10.0;
  for (int64_t i = x.scale; i < 0; ++i) value *= 10.0;
  return value;
}

Number FromDouble(const Arithmetic& a, double value) {
  double rest = std::fabs(value);
  if (rest == 0) return {};
  // Written as a negation so that NaN fails, too.
  if (!(rest <= 1e127)) Fail(Error::Arithmetic);

  int scale = 0;
  if (a.EighteenDigits()) {
    // Brings the value to 18 digits. For tiny values the scale passes 127, and MakeNumber()
    // returns 0.
    for (; rest < 1e17; ++scale) rest *= 10;
  } else {
    scale = a.precision;
    rest *= static_cast<double>(kPowerOfTen[a.precision]);
  }
  // Keeps the mantissa below 10^18 at the cost of places: 1e17 with precision 2 starts as 1e19 and
  // ends as 1e17 with scale 0.
  for (; rest >= 1e18; --scale) rest /= 10;

  // Adds the half only to the low part, since the whole value has no bit left for it.
  constexpr double kHighUnit = 4294967296.0;
  double high = std::floor(rest / kHighUnit);
  double low = rest - high * kHighUnit;
  if (!a.unrounded) low += 0.5;
  // The parts must be added, not combined with a bitwise or: the half can lift low to 2^32, which
  // carries into the high part.
  int64_t mantissa = (static_cast<int64_t>(high) << 32) + static_cast<int64_t>(low);
  return MakeNumber(value < 0 ? -mantissa : mantissa, scale);
}

int64_t ToInt64(Number x) {
  x = ScaleNumber(x, 0, ScaleMode::kExact);
  // The scale is still negative if the value has no room as a 64-bit integer.
  if (x.scale != 0) Fail(Error::Range);
  return x.mantissa;
}

int32_t ToInt32Slow(Number x) {
  x = ScaleNumber(x, 0, ScaleMode::kRound);
  if (x.scale != 0 || x.mantissa != static_cast<int32_t>(x.mantissa)) Fail(Error::Range);
  return static_cast<int32_t>(x.mantissa);
}

namespace {

// Reads the parts of a number in their order: prefix, digits, suffix.
class NumberReader {
 public:
  NumberReader(const Arithmetic& a, std::string_view text) : a_(a), rest_(text) {}

  bool Read(Number& x) {
    if (!Prefix()) return false;
    // An empty or blank text reads as 0, but a sign or currency character alone isn't a number.
    if (rest_.empty() && !sign_ && !currency_) {
      x = {};
      return true;
    }
    if (!Digits() || !anyDigit_ || !Suffix()) return false;
    // Throws instead of returning false if an exponent makes the number too large, as in 1E+200.
    x = Join({mantissa_, scale_, sign_ == '-'});
    return true;
  }

 private:
  // Prefix and suffix share sign_, so "5-" is negative and "-5-" is refused.
  bool Sign(char c) {
    if (sign_) return false;
    sign_ = c;
    return true;
  }

  bool Prefix() {
    for (; !rest_.empty(); rest_.remove_prefix(1)) {
      char c = rest_.front();
      if (c == a_.currency) {
        if (currency_) return false;
        currency_ = true;
      } else if (c == '+' || c == '-') {
        if (!Sign(c)) return false;
      } else if (c != ' ') {
        break;
      }
    }
    return true;
  }

  // Skips thousands separators wherever they stand, without checking groups. The point is compared
  // first, so it wins if both characters are the same.
  bool Digits() {
    char point = a_.localText ? a_.point : '.';
    char thousands = a_.localText ? a_.thousands : ',';
    bool behindPoint = false;
    for (; !rest_.empty(); rest_.remove_prefix(1)) {
      char c = rest_.front();
      if (IsDigit(c)) {
        anyDigit_ = true;
        if (behindPoint) ++scale_;
        // Once the mantissa is full, digits are cut off, not rounded. A whole digit then lowers
        // the scale: 12345678901234567891 becomes 1234567890123456789 with scale -1. Behind the
        // point, the two changes of the scale cancel out.
        if (mantissa_ < kRoomForDigit) {
          mantissa_ = mantissa_ * 10 + static_cast<uint64_t>(c - '0');
        } else {
          --scale_;
        }
      } else if (c == point) {
        if (behindPoint) return false;
        behindPoint = true;
      } else if (c != thousands && !(c == ' ' && a_.blanksInNumbers)) {
        break;
      }
    }
    return true;
  }

  bool Suffix() {
    for (; !rest_.empty(); rest_.remove_prefix(1)) {
      char c = rest_.front();
      if (c == 'E' || c == 'e') return Exponent(rest_.substr(1));
      if (c == '+' || c == '-') {
        if (!Sign(c)) return false;
      } else if (c != ' ') {
        return false;
      }
    }
    return true;
  }

  bool Exponent(std::string_view text) {
    // The sign is required: 1E+5 is a number, 1E5 isn't.
    if (text.empty() || (text[0] != '+' && text[0] != '-')) return false;
    bool negative = text[0] == '-';
    int exponent = 0;
    for (char c : text.substr(1)) {
      if (!IsDigit(c)) return false;
      // The cap keeps long exponents from overflowing an int.
      exponent = std::min(exponent * 10 + (c - '0'), 100000000);
    }
    scale_ += negative ? exponent : -exponent;
    return true;
  }

  const Arithmetic& a_;
  std::string_view rest_;
  char sign_ = 0;
  bool currency_ = false;
  bool anyDigit_ = false;
  uint64_t mantissa_ = 0;
  int scale_ = 0;
};

// Looks at each character once, so point and comma can change places. Replacing one after the
// other would turn both into the same character.
void Translate(std::string& text, const char (&from)[3], const char (&to)[3]) {
  for (char& c : text) {
    const char* found = std::find(std::begin(from), std::end(from), c);
    if (found != std::end(from)) c = to[found - from];
  }
}

}  // namespace

bool ParseNumber(const Arithmetic& a, std::string_view text, Number& x) {
  // Fast path: most numbers are whole and short.
  constexpr size_t kShort = 14;
  if (!text.empty() && text.size() <= kShort && std::ranges::all_of(text, IsDigit)) {
    int64_t whole = 0;
    for (char c : text) whole = whole * 10 + (c - '0');
    x = whole;
    return true;
  }
  return NumberReader(a, text).Read(x);
}

void UnlocalizeNumberText(const Arithmetic& a, std::string& text) {
  // The first match wins: if thousands and point are the same character, it becomes a comma.
  Translate(text, {a.thousands, a.point, a.currency}, {',', '.', '$'});
}

void LocalizeNumberText(const Arithmetic& a, std::string& text) {
  Translate(text, {',', '.', '$'}, {a.thousands, a.point, a.currency});
}

Digits ToDigits(Number x) {
  Magnitude m = Split(x);
  Digits digits;
  digits.negative = m.negative;
  // Zero loses its scale here: 0.00 gives one digit and point 0.
  if (m.value == 0) {
    digits.text[0] = '0';
    digits.length = 1;
    return digits;
  }
  char* end = std::end(digits.text);
  char* first = end;
  for (uint64_t rest = m.value; rest != 0; rest /= 10)
    *--first = static_cast<char>('0' + rest % 10);
  digits.length = static_cast<int>(end - first);
  // 1.25 has three digits and scale 2, so point is 1. For 0.005 it is 1 - 3 = -2, and for 15 with
  // scale -2 it is 4.
  digits.point = digits.length - static_cast<int>(m.scale);
  std::copy(first, end, digits.text);
  return digits;
}

Number FromBinary(Arithmetic& a, std::string_view bytes) {
  if (bytes.empty()) return {};
  size_t direct = std::min<size_t>(bytes.size(), 8);
  Number x{ReadSignedBigField(bytes.substr(0, direct))};
  // The first bytes carry the sign; later ones are added as unsigned values. Nine bytes 0xFF give
  // -1, then -256 + 255 = -1.
  for (char c : bytes.substr(direct))
    x = Add(a, Multiply(a, x, {256}), {static_cast<unsigned char>(c)});
  return x;
}

std::string ToBinary(Arithmetic& a, Number x, int length) {
  x = ScaleNumber(x, 0, ScaleMode::kExact);
  std::string bytes(static_cast<size_t>(std::max(length, 0)), '\0');
  auto next = bytes.rbegin();
  // A negative scale means that the value is too large for 64 bits. The lowest bytes stay 0 while
  // dividing by 256 brings it into range.
  for (; next != bytes.rend() && x.scale < 0; ++next) {
    x = Divide(a, x, {256});
    x = ScaleNumber(x, 0, ScaleMode::kTruncate);
  }
  // The shift keeps the sign, so negative numbers fill the front with 0xFF. Higher bytes that
  // don't fit are dropped without an error: 258 in one byte is 2.
  for (; next != bytes.rend(); ++next, x.mantissa >>= 8) *next = static_cast<char>(x.mantissa);
  return bytes;
}

}  // namespace vlt
