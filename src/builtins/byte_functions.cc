// Functions that treat strings as bytes: bitwise operations, hexadecimal digits, padding,
// stripping, compression, byte order.
#include <algorithm>
#include <bit>
#include <functional>

#include "base/bytes.h"
#include "base/mnemonic_code.h"
#include "base/text.h"
#include "builtins/functions.h"
#include "builtins/packed_text.h"
#include "builtins/state.h"

namespace vlt {
namespace {

// Bits
// -------------------------------------------------------------------------------------------------

int64_t Whole(Number x) {
  // Number operands of the bitwise functions are reduced to integers here before their bits are
  // combined.
  return ToInt64(TruncateForStore(x));
}

// The first argument decides the kind of the operation. Two numbers are combined as 64-bit
// integers; two strings are combined byte by byte and must be of equal length, or Error::Length is
// raised. With std::bit_and, "A" (0x41) and "a" (0x61) give "A".
template <template <class> class Operation>
Value Combine(Interpreter& in, Cursor& c) {
  Value left = c.Any();
  c.Expect(Token::Comma);
  if (!left.IsText()) return Operation<int64_t>()(Whole(left.number), Whole(c.Number()));
  std::string_view right = c.Text();
  if (left.text.size() != right.size()) RaiseError(in, Error::Length);
  char* result = in.scratch.Allocate(right.size());
  std::transform(left.text.begin(), left.text.end(), right.begin(), result, Operation<char>());
  return std::string_view(result, right.size());
}

// A string has the bits of each byte inverted, so 0x0F becomes 0xF0. A number is negated logically
// instead: the result is 1 for zero and 0 for everything else.
Value Not(Interpreter& in, Cursor& c) {
  Value value = c.Any();
  if (!value.IsText()) return value.number.IsZero();
  char* result = in.scratch.Allocate(value.text.size());
  std::transform(value.text.begin(), value.text.end(), result, std::bit_not<char>());
  return std::string_view(result, value.text.size());
}

Value Hex(Interpreter& in, Cursor& c) {
  return in.scratch.Copy(BytesToHex(c.Text()));
}
Value Unhex(Interpreter& in, Cursor& c) {
  return in.scratch.Copy(HexToBytes(c.Text()));
}

// The table is looked up in the interpreter's state at each call, so a change to it takes effect
// at once. A star in place of the string returns the table itself, as a view of that state and not
// as a copy.
template <ByteTable BuiltinsState::*member>
Value Map(Interpreter& in, Cursor& c) {
  const ByteTable& table = (*in.builtins).*member;
  if (c.Accept(Token::Star)) return std::string_view(table.data(), table.size());
  std::string_view text = c.Text();
  char* result = in.scratch.Allocate(text.size());
  std::transform(text.begin(), text.end(), result, [&](char b) { return MapByte(b, table); });
  return std::string_view(result, text.size());
}

// Padding and stripping
// -------------------------------------------------------------------------------------------------

// Returns the length of the mnemonic at the start of the text: ESC and two letters. ESC m n is
// followed by a type, a length and that many bytes; ESC m x by a type, a length of four bytes and
// that many bytes.
size_t MnemonicLength(std::string_view text) {
  // The fixed parts are 3, 5 and 8 bytes long. In ESC m n, the type is at index 3 and the length
  // at index 4, so a length byte of 10 gives 15 in all. The cast to unsigned char keeps lengths
  // above 127 from turning negative.
  size_t length = 3;
  if (text.size() >= 5 && text.substr(1, 2) == "mn")
    length = 5 + static_cast<unsigned char>(text[4]);
  else if (text.size() >= 8 && text.substr(1, 2) == "mx")
    length = 8 + size_t{ReadBig<uint32_t>(&text[4])};
  // A mnemonic that is cut off, or whose length reaches past the end, takes the rest of the text.
  // The result thus never exceeds the text, which the caller's remove_prefix needs.
  return std::min(length, text.size());
}

// Copies the stretches between mnemonics. The output can't be longer than the input, so one
// allocation of that size is enough. Without an ESC, find returns npos and substr takes all that
// remains. Each ESC removes at least one byte, so the loop ends.
std::string_view WithoutMnemonics(Interpreter& in, std::string_view text) {
  char* result = in.scratch.Allocate(text.size());
  char* to = result;
  while (!text.empty()) {
    std::string_view plain = text.substr(0, text.find(kEscape));
    to = std::copy(plain.begin(), plain.end(), to);
    text.remove_prefix(plain.size());
    if (!text.empty()) text.remove_prefix(MnemonicLength(text));
  }
  return {result, static_cast<size_t>(to - result)};
}

// The order matters: StripSide casts the numbers 0 to 3 directly to these values.
enum class Side { Start, End, Both, Everywhere };

// Only the first letter of a string counts, in either case, and an empty string means the end, as
// does leaving the option out. Other letters raise Error::ValueKind, and numbers outside 0 to 3
// raise Error::Range.
Side StripSide(Interpreter& in, const Value& option) {
  if (!option.IsText()) {
    int64_t side = ToInt64(option.number);
    if (side < 0 || side > 3) RaiseError(in, Error::Range);
    return static_cast<Side>(side);
  }
  if (option.text.empty()) return Side::End;
  switch (MapByte(option.text[0], kUpperCase)) {
    case 'L':
      return Side::Start;
    case 'R':
      return Side::End;
    case 'B':
    case 'C':
      return Side::Both;
    case 'A':
      return Side::Everywhere;
    default:
      RaiseError(in, Error::ValueKind);
  }
}

// The arguments are the string, the side and the characters to strip, which default to the end and
// a space. Except with Side::Everywhere, the result is a view of the argument, since stripping at
// the ends only narrows it.
Value Strip(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Mnemonic)) return WithoutMnemonics(in, c.Text());
  std::string_view text = c.Text(), set = " ";
  Side side = c.Accept(Token::Comma) ? StripSide(in, c.Any()) : Side::End;
  if (c.Accept(Token::Comma)) {
    // Without a star, only the first character given is stripped; with one, each character of the
    // string is. So "xy" strips just "x", but with a star both "x" and "y". An empty string keeps
    // the default space.
    bool all = c.Accept(Token::Star);
    std::string_view given = c.Text();
    if (!given.empty()) set = all ? given : given.substr(0, 1);
  }
  if (side == Side::Everywhere) {
    char* result = in.scratch.Allocate(text.size());
    char* end = std::copy_if(text.begin(), text.end(), result,
                             [&](char b) { return set.find(b) == set.npos; });
    return std::string_view(result, end - result);
  }
  // If the text consists only of characters in the set, find_last_not_of returns npos, and adding
  // 1 wraps it to 0, which leaves an empty text. The next line needs std::min for the same case,
  // because npos is no valid prefix length.
  if (side != Side::Start) text = text.substr(0, text.find_last_not_of(set) + 1);
  if (side != Side::End) text.remove_prefix(std::min(text.find_first_not_of(set), text.size()));
  return text;
}

// The order matters: Pad casts the numbers 0 to 2 directly to these values. Unlike the letters,
// the numbers mean the same in PAD and JUSTIFY.
enum class Alignment { Right, Left, Centre };  // of the string within the padding

// In PAD, the letter names the side of the padding; in JUSTIFY, that of the string.
template <bool namesFill>
Value Pad(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  c.Expect(Token::Comma);
  int64_t length = c.Integer(0, -1);
  Alignment alignment = Alignment::Left;
  char fill = ' ';
  if (c.Accept(Token::Comma)) {
    Value option = c.Any();
    // Zero stands for an empty string, which keeps the default alignment and still allows a third
    // argument with the fill character. Only capital letters name a side; a small "l" is taken as
    // a fill character.
    char letter = option.IsText() && !option.text.empty() ? option.text[0] : 0;
    if (!option.IsText()) {
      int64_t number = ToInt64(option.number);
      if (number < 0 || number > 2) RaiseError(in, Error::Range);
      alignment = static_cast<Alignment>(number);
    } else if (letter == 'B' || letter == 'C') {
      alignment = Alignment::Centre;
    } else if (letter == 'L' || letter == 'R') {
      // "L" in PAD puts the padding on the left and so the string on the right; in JUSTIFY it puts
      // the string on the left. "R" is the reverse in both.
      alignment = (letter == 'L') == namesFill ? Alignment::Right : Alignment::Left;
    } else if (letter != 0) {
      // Another character is itself the fill, with the string at the left. A third argument would
      // then name the fill twice, so it is refused.
      fill = letter;
      if (c.At(Token::Comma)) RaiseError(in, Error::ValueKind);
    }
    if (c.Accept(Token::Comma)) {
      std::string_view given = c.Text();
      if (!given.empty()) fill = given[0];
    }
  }
  int64_t free = length - static_cast<int64_t>(text.size());
  // A string that is too long is cut at its end, whatever the alignment.
  if (free <= 0) return text.substr(0, length);
  // When centring, an odd byte goes after the string: "abc" in 8 bytes leaves 5 free, 2 before and
  // 3 after.
  int64_t before = alignment == Alignment::Left    ? 0
                   : alignment == Alignment::Right ? free
                                                   : free / 2;
  char* result = in.scratch.Allocate(length);
  char* to = std::fill_n(result, before, fill);
  to = std::copy(text.begin(), text.end(), to);
  std::fill_n(to, free - before, fill);
  return std::string_view(result, length);
}

// DIM
// -------------------------------------------------------------------------------------------------

Value ArrayBound(Cursor& c) {
  // The token tells which bound is wanted: the number of elements, the highest index or, for other
  // tokens, the lowest. With a lowest index of 0 and 11 elements, the highest is 10. A variable
  // without an array, or a dimension that the array lacks, gives 0.
  Token which = c.Take();
  const Variable& variable = c.Name();
  int dimension = c.Accept(Token::Comma) ? c.Integer(1, 3) : 1;
  const Array* array = variable.array.get();
  if (!array || dimension > array->dimensions) return 0;
  int size = array->sizes[dimension - 1], lower = array->lower[dimension - 1];
  return which == Token::FnNum ? size : which == Token::FnMax ? lower + size - 1 : lower;
}

Value Dim(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Read)) return ArrayBound(c);
  int64_t length = c.Integer(0, -1);
  std::string_view pattern = c.Accept(Token::Comma) ? c.Text() : " ";
  // An empty pattern has to be replaced, since the loop below advances by the pattern's size and
  // would never end.
  if (pattern.empty()) pattern = " ";
  char* result = in.scratch.Allocate(length);
  if (pattern.size() == 1) {
    std::fill_n(result, length, pattern[0]);
  } else {
    // The last copy is cut to fit: "abc" in 7 bytes gives "abcabca".
    for (int64_t i = 0; i < length; i += pattern.size())
      std::copy_n(pattern.data(), std::min<int64_t>(pattern.size(), length - i), result + i);
  }
  return std::string_view(result, length);
}

// Compression: a byte with the compression ratio, then the data as zlib writes it.
// -------------------------------------------------------------------------------------------------

Value Compress(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  if (text.empty()) return text;
  const std::string packed = Deflate(text);
  char* result = in.scratch.Allocate(packed.size() + 1);
  // The division rounds down and 1 is added, so the ratio times the stored size exceeds the
  // original size, unless the ratio is capped at 255 to fit its byte. For 1000 bytes packed into
  // 99, it is 1000 / 100 + 1 = 11.
  result[0] = static_cast<char>(std::min<size_t>(text.size() / (packed.size() + 1) + 1, 255));
  packed.copy(result + 1, packed.size());
  return std::string_view(result, packed.size() + 1);
}

// The ratio is only a hint and the data may be damaged, so only the actual result counts.
Value Uncompress(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  if (text.empty()) return text;
  // The ratio byte is skipped without being read. Data that can't be inflated raises
  // Error::SystemCall, and a result above kTextLimit raises Error::Length.
  std::optional<std::string> result = Inflate(text.substr(1), kTextLimit);
  if (!result) RaiseError(in, Error::SystemCall);
  if (result->size() > kTextLimit) RaiseError(in, Error::Length);
  return in.scratch.Copy(*result);
}

// Byte order
// -------------------------------------------------------------------------------------------------

Value Double(Interpreter& in, Cursor& c) {
  // The argument's kind sets the direction: a string of exactly 8 bytes becomes a number, and a
  // number becomes such a string. The bytes are an IEEE double with the highest byte first, so 1
  // is 3F F0 and six zero bytes.
  Value value = c.Any();
  if (value.IsText()) {
    if (value.text.size() != sizeof(double)) RaiseError(in, Error::Length);
    return FromDouble(in.arithmetic, std::bit_cast<double>(ReadBig<uint64_t>(value.text.data())));
  }
  char* bytes = in.scratch.Allocate(sizeof(double));
  WriteBig<uint64_t>(bytes, std::bit_cast<uint64_t>(ToDouble(value.number)));
  return std::string_view(bytes, sizeof(double));
}

// Swaps the two halves of each group of 2 * half bytes. Bytes at the end that don't fill a group
// stay: with 5 bytes and a half of 2, the last one isn't moved.
void SwapHalves(char* bytes, size_t length, size_t half) {
  for (size_t i = 0; i + 2 * half <= length; i += 2 * half)
    std::swap_ranges(bytes + i, bytes + i + half, bytes + i + half);
}

// The bits 1, 2 and 4 of the unit select swaps of bytes, pairs and groups of four, applied in
// turn. The default 7 reverses 8 bytes: "ABCDEFGH" becomes "BADCFEHG", "DCBAHGFE" and then
// "HGFEDCBA". A unit of 3 reverses 4 bytes. A string gives the unit as the value of its single
// byte; an empty one swaps nothing.
Value SwapBytes(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  int64_t units = 7;
  if (c.Accept(Token::Comma)) {
    Value unit = c.Any();
    if (unit.IsText() && unit.text.size() > 1) RaiseError(in, Error::Length);
    units = !unit.IsText() ? ToInt64(unit.number) : unit.text.empty() ? 0 : unit.text[0];
  }
  char* bytes = in.scratch.Allocate(text.size());
  std::copy(text.begin(), text.end(), bytes);
  for (int half : {1, 2, 4})
    if (units & half) SwapHalves(bytes, text.size(), half);
  return std::string_view(bytes, text.size());
}

}  // namespace

// Functions that can return a number as well as a string are set as Kind::Either, those that
// return only strings as Kind::Text. The kind has to follow if a handler's results change.
void RegisterByteFunctions(HandlerTables& t) {
  t.Set(Token::FnAnd, Combine<std::bit_and>, Kind::Either);
  t.Set(Token::FnIor, Combine<std::bit_or>, Kind::Either);
  t.Set(Token::FnXor, Combine<std::bit_xor>, Kind::Either);
  t.Set(Token::FnNot, Not, Kind::Either);
  t.Set(Token::FnHex, Hex, Kind::Text);
  t.Set(Token::FnUnhex, Unhex, Kind::Text);
  t.Set(Token::FnUpper, Map<&BuiltinsState::upper>, Kind::Text);
  t.Set(Token::FnLower, Map<&BuiltinsState::lower>, Kind::Text);
  t.Set(Token::FnStrip, Strip, Kind::Text);
  t.Set(Token::FnPad, Pad<true>, Kind::Text);
  t.Set(Token::FnJustify, Pad<false>, Kind::Text);
  t.Set(Token::FnDim, Dim, Kind::Either);
  t.Set(Token::FnCompress, Compress, Kind::Text);
  t.Set(Token::FnUncompress, Uncompress, Kind::Text);
  t.Set(Token::FnDouble, Double, Kind::Either);
  t.Set(Token::FnSwapBytes, SwapBytes, Kind::Text);
}

}  // namespace vlt
