/*
 * Evaluates built-in functions from token code that is put together by hand, without the compiler.
 * T(), N() and S() encode tokens, numbers and strings, and Call() joins them to a function call,
 * which can itself be an argument. Give() wraps an expression in a Line, evaluates it with a
 * Cursor and returns the value as text, or the number of the error, so one comparison serves both
 * outcomes.
 */
#include "builtins/functions.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace vlt {
namespace {

// Helpers that build token code.
std::string T(Token token) {
  // Codes above 255 take two bytes, the high one first.
  int code = static_cast<int>(token);
  std::string bytes;
  if (code > 255) bytes += static_cast<char>(code >> 8);
  return bytes += static_cast<char>(code);
}
// Writes the byte 3, the scale and six bytes of the mantissa, highest first, so the mantissa must
// be below 2^48. A negative number becomes a minus token before the positive one.
std::string N(int64_t mantissa, int scale = 0) {
  std::string bytes = {3, static_cast<char>(scale)};
  if (mantissa < 0) return T(Token::Minus) + N(-mantissa, scale);
  for (int shift = 40; shift >= 0; shift -= 8) bytes += static_cast<char>(mantissa >> shift);
  return bytes;
}
// The length goes into a single byte, so a text can have at most 255 characters.
std::string S(std::string_view text) {
  return std::string{5, 0, static_cast<char>(text.size())}.append(text);
}
const std::string kEnd = T(Token::CloseParen);
const std::string kNext = T(Token::Comma);

template <class... More>
std::string Call(Token function, const std::string& first, const More&... more) {
  // There is no token for the opening parenthesis; the first argument follows the function
  // directly. The fold puts a comma before each further argument.
  return T(function) + first + (std::string() + ... + (kNext + more)) + kEnd;
}

class Functions : public testing::Test {
 protected:
  Functions() { RegisterFunctions(in); }

  // Returns the value as a string, or an error as "error N".
  std::string Give(const std::string& expression) {
    // The expression stands between two zero bytes at the start of the line and the byte 255 at
    // its end.
    Line line(std::string(2, 0) + expression + "\xFF", in.level->program.get());
    std::string result;
    std::optional<Error> failed = CatchError(in, [&] {
      Cursor c(in, line, line.FirstToken());
      Value value = c.Any();
      result = value.IsText() ? std::string(value.text) : std::string(NumberText(in, value.number));
      // The cursor must stop exactly at the end byte, which shows that the function has consumed
      // all its arguments. An error skips this check.
      EXPECT_EQ(*c.Code(), 255);
    });
    return failed ? "error " + std::to_string(static_cast<int>(*failed)) : result;
  }
  // An error text is converted to hex as well, so it still differs from the expected digits.
  std::string Hex(const std::string& expression) { return BytesToHex(Give(expression)); }

  Interpreter in;
};

TEST_F(Functions, OnNumbers) {
  EXPECT_EQ(Give(Call(Token::FnFrac, N(-2756, 3))), "-0.76");
  EXPECT_EQ(Give(Call(Token::FnInt, N(-27, 1))), "-2");
  EXPECT_EQ(Give(Call(Token::FnSqr, N(2))), "1.41");
  EXPECT_EQ(Give(Call(Token::FnSqr, N(-2))), "error 40");
  EXPECT_EQ(Give(Call(Token::FnLog, N(0))), "error 40");
  // Gives the position of the first digit relative to the point: 12.50 has two digits before it,
  // and 0.05 has one zero after it.
  EXPECT_EQ(Give(Call(Token::FnDigits, N(1250, 2))), "2");
  EXPECT_EQ(Give(Call(Token::FnDigits, N(5, 2))), "-1");
  EXPECT_EQ(Give(Call(Token::FnDigits, N(0))), "0");
  // A negative argument restarts the sequence, so the same argument gives the same number again.
  EXPECT_EQ(Give(Call(Token::FnRnd, N(-5))), "0.01798165");
  EXPECT_EQ(Give(Call(Token::FnRnd, N(-5))), "0.01798165");
  EXPECT_EQ(Give(Call(Token::FnMod, N(7), N(0))), "error 40");
  EXPECT_EQ(Give(Call(Token::FnRound, N(-25, 1), N(0))), "-3");
  EXPECT_EQ(Give(Call(Token::FnMax, N(1), N(30, 1), N(2))), "3");
}

TEST_F(Functions, OnTexts) {
  const std::string eq = T(Token::Equal), lt = T(Token::Less);
  // An operator between the two strings selects the kind of search. The third argument 0 counts
  // the matches, overlapping ones too: AA is found twice in AAA.
  EXPECT_EQ(Give(Call(Token::FnPos, S("AA") + eq + S("AAA"), N(1), N(0))), "2");
  // Finds the first character greater than B. In the cases below, a negative step searches from
  // the right, the colon looks for any character of the set, and the power sign for one outside
  // it.
  EXPECT_EQ(Give(Call(Token::FnPos, S("B") + lt + S("ABC"))), "3");
  EXPECT_EQ(Give(Call(Token::FnPos, S("A") + eq + S("ABA"), N(-1))), "3");
  EXPECT_EQ(Give(Call(Token::FnPos, S("0123456789") + T(Token::Colon) + S("AB7C"))), "3");
  EXPECT_EQ(Give(Call(Token::FnPos, S("AB") + T(Token::Power) + S("AB7C"))), "3");
  // A negative length takes the characters before the position: 2 and 3, counting from 1.
  EXPECT_EQ(Give(Call(Token::FnMid, S("ABCDEF"), N(4), N(-2))), "BC");
  EXPECT_EQ(Give(Call(Token::FnMid, S("ABCDEF"), N(5), N(9))), "EF");
  EXPECT_EQ(Give(Call(Token::FnMid, S("ABCDEF"), N(-2))), "EF");
  EXPECT_EQ(Give(Call(Token::FnReplace, S("aaa"), S("aa"), S("b"))), "ba");
  EXPECT_EQ(Give(Call(Token::FnReplace, S("a-b-c"), S("-"), S("++"))), "a++b++c");
  // A negative count selects a match from the right. Both 5 and -3 are beyond the two matches and
  // change nothing.
  EXPECT_EQ(Give(Call(Token::FnReplace, S("a-b-c"), S("-"), S("+"), N(-1))), "a-b+c");
  EXPECT_EQ(Give(Call(Token::FnReplace, S("a-b-c"), S("-"), S("+"), N(5))), "a-b-c");
  EXPECT_EQ(Give(Call(Token::FnReplace, S("a-b-c"), S("-"), S("+"), N(-3))), "a-b-c");
  EXPECT_EQ(Give(Call(Token::FnTransform, S("  hello   world  "), N(3 + 32 + 256))), "Hello World");
  EXPECT_EQ(Give(Call(Token::FnTbl, N(1), S("a"), S("b"), S("c"))), "b");
  EXPECT_EQ(Give(Call(Token::FnTbl, N(3), S("a"), S("b"), S("c"))), "error 41");
  // With three strings, it translates characters. The first b in the second string decides, so b
  // becomes x and never y.
  EXPECT_EQ(Give(Call(Token::FnTbl, S("abcb"), S("bb"), S("xy"))), "axcx");
  EXPECT_EQ(Give(Call(Token::FnSortItems, S("b,a,c,"), S(","))), "a,b,c,");
  EXPECT_EQ(Give(Call(Token::FnSortItems, S("CCAABB"), N(2))), "AABBCC");
  // Every item needs its separator, including the last.
  EXPECT_EQ(Give(Call(Token::FnSortItems, S("ab,a"), S(","))), "error 71");
}

TEST_F(Functions, ThatConvert) {
  const std::string mask = T(Token::Colon);
  EXPECT_EQ(Hex(Call(Token::FnBase100, N(-6), N(1))), "8B");  // one higher than the separator
  EXPECT_EQ(Give(Call(Token::FnUnbase100, S("\x8B"))), "-6");
  EXPECT_EQ(Give(Call(Token::FnUnbase100, Call(Token::FnBase100, N(-1234567890), N(8)))),
            "-1234567890");
  EXPECT_EQ(Hex(Call(Token::FnRadix40, S("ab"))), "5370");
  EXPECT_EQ(Give(Call(Token::FnRadix40Text, S("\x53\x70"))), "AB ");
  // The checksum of ab is the start value for c, so the result is the checksum of abc.
  EXPECT_EQ(Hex(Call(Token::FnCrc, S("c"), Call(Token::FnCrc, S("ab")))), "9738");
  EXPECT_EQ(Hex(Call(Token::FnHash, S("AB"))), "0146");
  EXPECT_EQ(Hex(Call(Token::FnHash, S("ABC"))), "055B");
  // These digests of abc are the known values of SHA-1 and MD4, and the next one is that of
  // HMAC-MD5, so they check the functions against the standards and not against themselves.
  EXPECT_EQ(Hex(Call(Token::FnHash, S("abc"), N(4))), "A9993E364706816ABA3E25717850C26C9CD0D89D");
  EXPECT_EQ(Hex(Call(Token::FnHash, S("abc"), N(2))), "A448017AAF21D8525FC10AE87AA6729D");
  EXPECT_EQ(Hex(Call(Token::FnHash, S("what do ya want for nothing?"), S("Jefe"), N(7), N(1))),
            "750C783E6AB0B503EAA86E310A5DB738");
  EXPECT_EQ(Give(Call(Token::FnHash, S("abc"), N(8))), "error 41");
  const std::string encipher = T(Token::Password), decipher = T(Token::Extract);
  const std::string key = T(Token::OptSiz) + N(16) + T(Token::OptTbl) + S("12345678");
  for (const char* cipher : {"BF-CBC", "DES-EDE3-CBC", "CAST5-OFB", "RC4"}) {
    // The enciphered text is not fixed here. It only has to differ from the plain text and to come
    // back with the same key arguments.
    std::string secret =
        Call(Token::FnHash, encipher + S("a text of some blocks"), S(cipher), S("short") + key);
    EXPECT_NE(Give(secret), "a text of some blocks");
    EXPECT_EQ(Give(Call(Token::FnHash, decipher + secret, S(cipher), S("short") + key)),
              "a text of some blocks");
  }
  EXPECT_EQ(Give(Call(Token::FnHash, encipher + S("x"), S("ROT-13"), S("k"))), "error 60");
  EXPECT_EQ(Give(Call(Token::FnHash, decipher + S("no block"), S("BF-CBC"), S("k"))), "error 48");
  EXPECT_EQ(Give(Call(Token::FnStr, N(12345, 1) + mask + S("###,##0.00"))), "  1,234.50");
  // The third argument replaces a number that doesn't fit the mask; without it, error 43 is
  // raised.
  EXPECT_EQ(Give(Call(Token::FnStr, N(12345) + mask + S("###.##"), S("many"))), "many");
  EXPECT_EQ(Give(Call(Token::FnStr, N(12345) + mask + S("###.##"))), "error 43");
  EXPECT_EQ(Give(Call(Token::FnStr, S("1234") + mask + S("00-00"))), "12-34");
  EXPECT_EQ(Give(Call(Token::FnNum, S("1,234.50-"))), "-1234.5");
  EXPECT_EQ(Give(Call(Token::FnNum, S("12x"))), "error 26");
}

TEST_F(Functions, OnBytes) {
  EXPECT_EQ(Give(Call(Token::FnAnd, N(129, 1), N(10))), "8");
  EXPECT_EQ(Give(Call(Token::FnAnd, S("AB"), S("A"))), "error 46");
  // A blank is 0x20, the bit that separates capitals from small letters in ASCII.
  EXPECT_EQ(Give(Call(Token::FnXor, S("AB"), S("  "))), "ab");
  EXPECT_EQ(Give(Call(Token::FnNot, N(5))), "0");
  // The eight bytes are the IEEE 754 form of 1.0, highest byte first. Given such a string, the
  // function converts it back to a number.
  EXPECT_EQ(Hex(Call(Token::FnDouble, N(1))), "3FF0000000000000");
  EXPECT_EQ(Give(Call(Token::FnDouble, Call(Token::FnDouble, N(-125, 2)))), "-1.25");
  EXPECT_EQ(Give(Call(Token::FnUnhex, S("4a4B"))), "JK");
  EXPECT_EQ(Give(Call(Token::FnUnhex, S("4A4"))), "error 46");
  EXPECT_EQ(Give(Call(Token::FnUnhex, S("4G"))), "error 75");
  // The letter means opposite things in the two functions: FnPad fills on the left, while
  // FnJustify puts the text there.
  EXPECT_EQ(Give(Call(Token::FnPad, S("AB"), N(5), S("L"))), "   AB");
  EXPECT_EQ(Give(Call(Token::FnJustify, S("AB"), N(5), S("L"))), "AB   ");
  // Five blanks can't be halved, so the odd one goes to the right.
  EXPECT_EQ(Give(Call(Token::FnPad, S("ABC"), N(8), N(2))), "  ABC   ");
  EXPECT_EQ(Give(Call(Token::FnPad, S("ABC"), N(2))), "AB");
  EXPECT_EQ(Give(Call(Token::FnPad, S("AB"), N(4), S("L"), S("*"))), "**AB");
  EXPECT_EQ(Give(Call(Token::FnStrip, S("  AB  "), S("b"))), "AB");
  EXPECT_EQ(Give(Call(Token::FnStrip, S("+A-B+"), S("A"), T(Token::Star) + S("+-"))), "AB");
  EXPECT_EQ(Give(Call(Token::FnStrip, T(Token::Mnemonic) + S("a\x1B"
                                                             "RBb\x1Bmn\x01\x02xxc"))),
            "abc");
  EXPECT_EQ(Give(Call(Token::FnDim, N(5), S("ab"))), "ababa");
  EXPECT_EQ(Give(Call(Token::FnSwapBytes, S("abcdefgh"))), "hgfedcba");
  // This is token code and not a value, so each use compresses again. FnDim builds the long text
  // because S() can't encode one of that size.
  const std::string packed = Call(Token::FnCompress, Call(Token::FnDim, N(100000), S("ab")));
  EXPECT_EQ(Give(Call(Token::FnLen, Call(Token::FnUncompress, packed))), "100000");
  // The first 40 bytes alone must raise an error instead of giving part of the text.
  EXPECT_EQ(Give(Call(Token::FnUncompress, Call(Token::FnMid, packed, N(1), N(40)))), "error 15");
}

}  // namespace
}  // namespace vlt
