// Conversions between numbers and strings, packed forms of both, checksums, hashes and encryption.
#include "base/bytes.h"
#include "base/characters.h"
#include "base/crc.h"
#include "base/text.h"
#include "builtins/functions.h"
#include "core/parameter_names.h"
#include "platform/crypto.h"

namespace vlt {
namespace {

Value Asc(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  if (text.empty()) RaiseError(in, Error::Length);
  // Without the cast, bytes from 128 on would become negative where char is signed: $FF$ has to
  // give 255.
  return static_cast<unsigned char>(text[0]);
}

Value Chr(Interpreter& in, Cursor& c) {
  return OneByte(in, c.Integer());
}

Value Num(Interpreter& in, Cursor& c) {
  Number x;
  const std::string_view text = c.Text();
  // Text that is no number ends in an error, so `x` is never returned without a value.
  if (!ParseNumber(in.arithmetic, text, x)) RaiseNoNumber(in, text);
  return x;
}

Value PlainText(Interpreter& in, Value value) {
  return value.IsText() ? value : Value(NumberText(in, value.number));
}

// Without a mask a number becomes its plain text and a string stays as it is. With a mask after
// the colon, the result is the masked text or, if the mask does not fit, one of the substitutes
// below.
Value Str(Interpreter& in, Cursor& c) {
  Value value = c.Any();
  if (!c.Accept(Token::Colon)) {
    // Applies to numbers without a mask only; a masked number goes to FormatNumberMask unrounded.
    if (!value.IsText() && in.parameters[param::kRoundWhatLeaves])
      value.number = RoundToPrecision(in.arithmetic, value.number);
    return PlainText(in, value);
  }
  std::string_view mask = c.Text();
  if (mask.size() > kMostText) RaiseError(in, Error::Length);
  std::string text;
  std::optional<Error> failed;
  if (value.IsText())
    failed = ApplyStringMask(value.text, mask, text);
  else if (!FormatNumberMask(in.arithmetic, value.number, mask, text))
    failed = Error::Mask;
  if (!failed) return in.scratch.Copy(text);
  // What happens after a failure, in this order: a text given after a comma replaces the result;
  // an ERR option or a parameter that is off raises the error; otherwise the unmasked value is
  // returned.
  if (c.Accept(Token::Comma)) return c.Text();
  if (c.At(Token::OptErr) || !in.parameters[param::kPlainWhereMaskOverflows]) {
    // A mask that does not fit is reported together with the value and the mask, other failures by
    // their number alone.
    if (*failed == Error::Mask) RaiseMaskMismatch(in, PlainText(in, value).text, mask);
    RaiseError(in, *failed);
  }
  return PlainText(in, value);
}

Value Bin(Interpreter& in, Cursor& c) {
  Number x = c.Number();
  c.Expect(Token::Comma);
  return in.scratch.Copy(ToBinary(in.arithmetic, x, c.Integer(0, 1024)));
}

Value Dec(Interpreter& in, Cursor& c) {
  return FromBinary(in.arithmetic, c.Text());
}

// Base 100: each byte holds two digits, as their value plus 32. From the field separator on it is
// one higher, so that the separator never occurs. In a negative number, 100 is added to the first
// pair.
// -------------------------------------------------------------------------------------------------

struct PairCode {
  // ToByte and ToPair undo each other. With a separator of 138, pair 105 becomes byte 137 and pair
  // 106 becomes 139, which ToPair turns back into 106. The highest pair, 199, gives 232 at most,
  // so the result fits in a byte.
  explicit PairCode(const Interpreter& in) : separator(in.parameters[param::kFieldSeparator]) {}
  int ToByte(int pair) const { return pair + 32 + IsShifted(pair + 32); }
  int ToPair(int byte) const { return byte - 32 - IsShifted(byte); }
  // A separator of 32 or less switches the shift off.
  bool IsShifted(int byte) const { return separator > ' ' && byte >= separator; }
  const int separator;
};

Value Base100(Interpreter& in, Cursor& c) {
  const int64_t number = ScaleNumber(c.Number(), 0, ScaleMode::kExact).mantissa;
  // Eight bytes, the default, hold 16 digits.
  int length = c.Accept(Token::Comma) ? c.Integer(0, 8) : 8;
  // The sign is removed in unsigned arithmetic because the lowest int64_t has no positive
  // counterpart.
  uint64_t rest = number < 0 ? -static_cast<uint64_t>(number) : number;
  const PairCode code(in);
  char* bytes = in.scratch.Allocate(length);
  // Fills the bytes from the last to the first, two digits at a time. Leaving the shift aside,
  // 1234 in two bytes gives 66 for 34 and then 44 for 12; for -1234 the first byte is 144. A
  // length of 0 gives an empty string.
  for (int i = length - 1; i >= 0; --i, rest /= 100) {
    int pair = static_cast<int>(rest % 100) + (i == 0 && number < 0 ? 100 : 0);
    bytes[i] = static_cast<char>(code.ToByte(pair));
  }
  return std::string_view(bytes, length);
}

Value Unbase100(Interpreter& in, Cursor& c) {
  std::string_view bytes = c.Text();
  // Eight pairs are at most 16 digits, so `value` cannot overflow.
  if (bytes.size() > 8) RaiseError(in, Error::Length);
  const PairCode code(in);
  int64_t value = 0;
  bool negative = false;
  for (char b : bytes) {
    int byte = static_cast<unsigned char>(b);
    // Bytes below 32 stand for no pair; -1 makes the range check below refuse them.
    int pair = byte < 32 ? -1 : code.ToPair(byte);
    if (pair > 99) {
      negative = true;
      pair -= 100;
    }
    // Also catches pairs that are still above 99 after 100 was taken off, as from byte 255.
    if (pair < 0 || pair > 99) RaiseError(in, Error::ValueKind);
    value = value * 100 + pair;
  }
  return negative ? -value : value;
}

// Radix 40: packs three characters into two bytes.
// -------------------------------------------------------------------------------------------------

constexpr std::string_view kRadix40 = " 0123456789-$ABCDEFGHIJKLMNOPQRSTUVWXYZ.";

// Reads three characters as digits in base 40, where the place in kRadix40 is the value of the
// digit. "ABC" is 13 * 1600 + 14 * 40 + 15 = 21375. The largest value, 63999, fits in 16 bits.
Value Radix40(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  // Rounds up: four characters need two words, and the second is filled with blanks.
  size_t words = (text.size() + 2) / 3;
  char* bytes = in.scratch.Allocate(words * 2);
  for (size_t word = 0; word < words; ++word) {
    size_t value = 0;
    for (size_t i = word * 3; i < word * 3 + 3; ++i) {
      // Small letters are packed as capitals, and a character outside the table as a blank.
      size_t index = kRadix40.find(i < text.size() ? Capital(text[i]) : ' ');
      value = value * 40 + (index == kRadix40.npos ? 0 : index);
    }
    WriteBig<uint16_t>(bytes + word * 2, static_cast<uint16_t>(value));
  }
  return std::string_view(bytes, words * 2);
}

Value Radix40Text(Interpreter& in, Cursor& c) {
  std::string_view bytes = c.Text();
  if (bytes.size() % 2) RaiseError(in, Error::Length);
  // Two bytes always give three characters, so the blanks that filled the last word come back as
  // part of the text.
  size_t length = bytes.size() / 2 * 3;
  char* text = in.scratch.Allocate(length);
  char* to = text;
  for (size_t i = 0; i < bytes.size(); i += 2) {
    // A word can be as high as 65535, but from 64000 on the first digit would be 40, one past the
    // end of the table. Such a word gets a zero byte there instead.
    int word = ReadBig<uint16_t>(&bytes[i]);
    *to++ = word < 64000 ? kRadix40[word / 1600] : '\0';
    *to++ = kRadix40[word / 40 % 40];
    *to++ = kRadix40[word % 40];
  }
  return std::string_view(text, length);
}

// Checksums, hashes and encryption
// -------------------------------------------------------------------------------------------------

uint16_t StartValue(Interpreter& in, std::string_view bytes) {
  // The start value of Crc and Hash must be exactly two bytes, the high one first: $0102$ is 258.
  if (bytes.size() != 2) RaiseError(in, Error::Length);
  return ReadBig<uint16_t>(bytes.data());
}

Value XorCheck(Interpreter& in, Cursor& c) {
  return OneByte(in, XorOfBytes(c.Text()));
}

Value Crc(Interpreter& in, Cursor& c) {
  std::string_view bytes = c.Text();
  uint16_t start = c.Accept(Token::Comma) ? StartValue(in, c.Text()) : 0;
  return TwoBytes(in, Crc16Update(bytes, start));
}

// HASH(PASSWORD data,cipher,key[,SIZ=key length][,TBL=initialisation vector]) encrypts; EXTRACT
// decrypts.
Value CipherText(Interpreter& in, Cursor& c, CipherDirection way) {
  std::string_view data = c.Text();
  c.Expect(Token::Comma);
  std::string_view name = c.Text();
  c.Expect(Token::Comma);
  // A copy, because the next line may lengthen the key.
  std::string key(c.Text());
  // SIZ can only lengthen the key, with zero bytes; a smaller number leaves it as it is.
  if (c.Accept(Token::OptSiz)) key.resize(std::max<size_t>(key.size(), c.Integer(0, 1024)));
  std::optional<std::string_view> vector;
  if (c.Accept(Token::OptTbl)) vector = c.Text();
  // Tested before any cipher is used. The name "*", which asks for the list of ciphers, needs no
  // key but still needs data that is not empty.
  if (data.empty() || (key.empty() && name != "*")) return std::string_view();
  if (name == "*") return in.scratch.Copy(CipherNames());
  return in.scratch.Copy(Cipher(way, name, key, vector, data));
}

Value Hash(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Password)) return CipherText(in, c, CipherDirection::kEncipher);
  if (c.Accept(Token::Extract)) return CipherText(in, c, CipherDirection::kDecipher);
  std::string_view bytes = c.Text();
  std::optional<std::string_view> key;
  int64_t type = 0, keyedType = 0;
  if (c.Accept(Token::Comma)) {
    // The kind of the second argument decides its meaning: a string is the key and may be followed
    // by two numbers, while a number is the type of the digest itself.
    Value next = c.Any();
    if (next.IsText()) {
      key = next.text;
      if (c.Accept(Token::Comma)) type = c.Integer();
      if (c.Accept(Token::Comma)) keyedType = c.Integer();
    } else {
      type = ToInt64(next.number);
    }
  }
  if (type != 0) {
    // The type is read with 64 bits. A value that an int cannot hold is refused here, before the
    // cast below would change it.
    if (type != static_cast<int>(type)) RaiseError(in, Error::Range);
    return in.scratch.Copy(MessageDigest(static_cast<int>(type), bytes, key.value_or(""),
                                         static_cast<int>(keyedType)));
  }
  if (keyedType != 0) RaiseError(in, Error::Range);
  // Without a type the result is the two-byte hash, and the key serves as its start value, so it
  // must be two bytes long.
  return TwoBytes(in, HashUpdate(bytes, key ? StartValue(in, *key) : 0));
}

// A template parameter chooses the parity, so that both versions have the signature that the
// handler table takes.
template <bool odd>
Value Parity(Interpreter& in, Cursor& c) {
  return in.scratch.Copy(WithParity(c.Text(), odd));
}

}  // namespace

// The kind beside each handler is that of its result and has to agree with what the handler
// returns.
void RegisterConversionFunctions(HandlerTables& t) {
  t.Set(Token::FnAsc, Asc, Kind::Number);
  t.Set(Token::FnChr, Chr, Kind::Text);
  t.Set(Token::FnNum, Num, Kind::Number);
  t.Set(Token::FnStr, Str, Kind::Text);
  t.Set(Token::FnBin, Bin, Kind::Text);
  t.Set(Token::FnDec, Dec, Kind::Number);
  t.Set(Token::FnBase100, Base100, Kind::Text);
  t.Set(Token::FnUnbase100, Unbase100, Kind::Number);
  t.Set(Token::FnRadix40, Radix40, Kind::Text);
  t.Set(Token::FnRadix40Text, Radix40Text, Kind::Text);
  t.Set(Token::FnXorCheck, XorCheck, Kind::Text);
  t.Set(Token::FnCrc, Crc, Kind::Text);
  t.Set(Token::FnHash, Hash, Kind::Text);
  t.Set(Token::FnOddParity, Parity<true>, Kind::Text);
  t.Set(Token::FnEvenParity, Parity<false>, Kind::Text);
}

}  // namespace vlt
