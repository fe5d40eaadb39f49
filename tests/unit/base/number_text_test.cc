/*
 * Covers the way from numbers to text and, in the last test, back from typed text. NumberToText()
 * writes a number without a mask, FormatNumberMask() lays it into the places of a mask and reports
 * whether it fits, and FormatNumber() adds the fallbacks that a NumberTextStyle selects when it
 * doesn't. The characters for point, thousands and currency come from Arithmetic.
 */
#include "base/number_text.h"

#include <gtest/gtest.h>

#include "base/error.h"
#include "base/number_field.h"

namespace vlt {
namespace {

TEST(NumberText, PlainForm) {
  Arithmetic a, comma;
  comma.localText = true;
  comma.point = ',';
  NumberTextStyle plain, short_, exponent;
  short_.dropLeadingZero = true;
  exponent.alwaysExponent = true;
  // Trailing zeros go, so {1250, 2} is 12.5. The exponent form puts the point before the first
  // digit: INT64_MAX has 19 digits and gets E+19, and 1.5e20 becomes .15E+21. Without the leading
  // zero, 0.25 is .25, but -0.25 keeps it.
  const struct {
    const Arithmetic& a;
    const NumberTextStyle& style;
    Number x;
    const char* text;
  } cases[] = {
      {a, plain, {1250, 2}, "12.5"},
      {a, plain, {700, 2}, "7"},
      {a, plain, {-25, 2}, "-0.25"},
      {a, plain, {1200}, "1200"},
      {a, plain, {0, 2}, "0"},
      {a, plain, {5, 3}, "0.005"},
      {a, plain, {3333333333333333333, 19}, "0.3333333333333333333"},
      {a, plain, {-1234567890123456789, 37}, "-0.0000000000000000001234567890123456789"},
      {a, plain, {15, -19}, ".15E+21"},
      {a, plain, {INT64_MAX}, ".9223372036854775807E+19"},
      {a, plain, {1, 127}, ".1E-126"},
      {a, short_, {25, 2}, ".25"},
      {a, short_, {-25, 2}, "-0.25"},
      {a, short_, {0}, "0"},
      {a, exponent, {-15, 1}, "-.15E+01"},
      {comma, plain, {15, 1}, "1,5"},
  };
  for (const auto& c : cases) EXPECT_EQ(NumberToText(c.a, c.style, c.x), c.text);
}

TEST(NumberText, Masks) {
  Arithmetic a;
  // A text that fits is as long as its mask, with blanks or the fill character in unused places.
  // Rounding to the places of the mask comes before the check of the size, so 999.5 doesn't fit
  // into three places.
  const struct {
    Number x;
    const char* mask;
    const char* text;  // null if the number doesn't fit
  } cases[] = {
      {{12345, 1}, "###,##0.00", "  1,234.50"},
      {{125, 1}, "$###.##", " $12.5 "},
      {{-125, 1}, "###.00-", " 12.50-"},
      {{125, 1}, "###.00-", " 12.50 "},
      {{0}, "##.##", "     "},
      {{3112}, "00-00", "31-12"},
      {{12345}, "###.##", nullptr},
      {{9995, 1}, "###", nullptr},  // rounds up to four digits
      {{5, 2}, "#0.00", " 0.05"},
      {{5, 2}, "##.##", "  .05"},
      {{1005, 2}, "##.###", "10.05 "},
      {{12}, "*##,###.00", "*****12.00"},
      {{-12}, "($###)", " ($12)"},
      {{12}, "-$###", "  $12"},
      {{12}, "+###", " +12"},
      {{-12}, "###+", " 12-"},
      {{12}, "##-##", "  -12"},
      {{5}, "##-#", "   5"},
      {{-12}, "##-#", " 1-2"},
      {{-5}, "#CR", "5CR"},
      {{5}, "#CR", "5  "},
      {{5}, "#DR", "5DR"},
      {{0}, "$0!00", "     "},
      {{0}, "$##", "  $"},
      {{100}, "#B##", "1 00"},
      {{-4, 3}, "0.00-", "0.00 "},  // rounds to zero, which has no sign
      {{15, -1}, "#,###", "  150"},
      {{7}, "No. 00", nullptr},  // the point is before all digits
      {{7}, "No 00", "No 07"},
      {{7}, "", nullptr},
  };
  for (const auto& c : cases) {
    // The start value shows that the text is appended, and that nothing is added if the number
    // doesn't fit.
    std::string text = "=";
    bool fits = FormatNumberMask(a, c.x, c.mask, text);
    EXPECT_EQ(fits, c.text != nullptr) << c.mask;
    EXPECT_EQ(text, std::string("=") + (c.text ? c.text : "")) << c.mask;
  }
}

TEST(NumberText, MasksUseTheCharactersOfTheSettings) {
  Arithmetic a;
  a.point = ',';
  a.thousands = '.';
  a.currency = '\x80';
  std::string text;
  // The mask itself keeps the point, comma and dollar sign; only the output uses the characters of
  // the settings.
  FormatNumberMask(a, {123456, 2}, "$#,###.00", text);
  // The literal is in two parts because the hex escape would otherwise take in the digits after
  // it.
  EXPECT_EQ(text,
            "\x80"
            "1.234,56");
}

TEST(NumberText, FallbacksWhenANumberDoesNotFit) {
  Arithmetic a;
  auto formatted = [&a](const NumberTextStyle& style, Number x, std::string_view mask) {
    std::string text;
    return FormatNumber(a, style, x, mask, text) ? text : "none";
  };
  // Five digits fit into #,### once the comma counts as a place. The fill character is repeated
  // for the whole length of the mask.
  NumberTextStyle commas, fill, plain;
  commas.commasAsPlaces = true;
  fill.overflowFill = '*';
  plain.plainTextOnOverflow = true;
  EXPECT_EQ(formatted(commas, {12345}, "#,###"), "12345");
  EXPECT_EQ(formatted(fill, {1000}, "##.##"), "*****");
  EXPECT_EQ(formatted(plain, {12345}, "###.##"), "12345");
  EXPECT_EQ(formatted({}, {12345}, "###.##"), "none");
}

TEST(NumberText, ATypedCommaPartsThousandsOrIsAPoint) {
  Arithmetic a;
  const Number none = -1;
  const struct {
    const char* text;
    Number x;
  } cases[] = {{"1,234", 1234},
               {"12,34,567", 1234567},
               {"12,50", {125, 1}},
               {"1,2,345", none},
               {"1234,5,678", none}};
  for (const auto& c : cases) {
    // A text that is refused leaves this -1, which is what the cases with none expect.
    Number x = none;
    ReadTypedNumber(a, c.text, x);
    // Compares values, so the test doesn't fix the scale that 12,50 is read with.
    EXPECT_EQ(Compare(a, x, c.x), 0) << c.text;
  }
}

}  // namespace
}  // namespace vlt
