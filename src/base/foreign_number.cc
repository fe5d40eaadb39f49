#include "base/foreign_number.h"

#include <charconv>
#include <cmath>

#include "base/error.h"

namespace vlt {

double ToForeign(Number x) {
  // Mantissa and power of ten are exact as doubles in this range, so only their quotient is rounded.
  constexpr int64_t kMostExact = int64_t{1} << 53;
  if (x.scale >= 0 && x.scale <= kMostPlaces && x.mantissa >= -kMostExact &&
      x.mantissa <= kMostExact)
    return static_cast<double>(x.mantissa) / static_cast<double>(kPowerOfTen[x.scale]);
  const std::string text = std::to_string(x.mantissa) + "e" + std::to_string(-x.scale);
  double value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

Number FromForeign(const Arithmetic& a, double value) {
  constexpr double kLimit = 9223372036854775808.0;  // 2^63
  if (!std::isfinite(value)) Fail(Error::Arithmetic);
  if (std::abs(value) < kLimit && value == std::trunc(value)) return static_cast<int64_t>(value);

  // The shortest string that gives this double is what people wrote in the other program, such as
  // 1.9990000000000002e+1.
  char text[32];
  const auto scientific = std::chars_format::scientific;
  const char* const end = std::to_chars(text, text + sizeof text, value, scientific).ptr;
  int64_t mantissa = 0, places = 0;
  bool isFraction = false;
  const char* at = text + (value < 0);
  for (; *at != 'e'; ++at) {
    if (*at == '.') {
      isFraction = true;
      continue;
    }
    mantissa = mantissa * 10 + (*at - '0');
    places += isFraction;
  }
  int exponent = 0;
  std::from_chars(at + 1 + (at[1] == '+'), end, exponent);
  const Number number = MakeNumber(value < 0 ? -mantissa : mantissa, places - exponent);
  return a.EighteenDigits() ? number : RoundToPrecision(a, number);
}

}  // namespace vlt
