/*
 * Turns the text of key definitions into the keys of a KeyedDefinition, and back into text. A
 * Scanner consumes the source from the left, each segment goes into the last key so far, and one
 * table of option letters serves both directions. A segment joins its key only when it has been
 * read to its end, so the checks of its options see just the segments before it. What depends on
 * the record size or on all keys together is left to CheckDefinition.
 */
#include "keyed/common/definition_text.h"

#include <algorithm>

#include "base/error.h"
#include "base/text.h"

namespace vlt {
namespace {

constexpr uint32_t kLongestExternalKey = 127;
constexpr uint32_t kLongestSegment = 127;
constexpr uint32_t kMostFields = 254;
// Counted from 1, as in the text: the largest offset that can be parsed is 3838.
constexpr uint32_t kLastOffset = 3839;

struct OptionLetter {
  char letter;
  uint16_t bits;
  uint16_t clears;  // options that it replaces
  // Only options that are set already are compared with this, so two letters that exclude each
  // other must each name the other one.
  uint16_t incompatible;
};

constexpr uint16_t kNotSigned = kSigned;
constexpr uint16_t kNothingElse =
    kUpper | kLower | kPlainLetters | kStopAtZero | kDescending | kAutoNumber;

// In the order in which they are written.
constexpr OptionLetter kLetters[] = {
    {'D', kDescending, 0, kNotSigned},
    {'#', kAutoBlanks, 0, kNotSigned},
    {'+', kAutoZeros, 0, kNotSigned},
    {'-', kSigned, 0, kNothingElse},
    {'C', kUpper, kLower, kNotSigned},
    {'I', kAutoBinary | kReversed, 0, kNotSigned},
    {'L', kLower, kUpper, kNotSigned},
    {'M', kSequence, 0, 0xFFFF},
    {'S', kReversed, 0, 0},
    {'T', kPlainLetters, 0, kNotSigned},
    {'U', kUnique, 0, 0},
    {'Z', kStopAtZero, 0, kNotSigned},
    {'K', kEmptyIfPad, 0, kNoneIfPad},
    {'N', kNoneIfPad, 0, kEmptyIfPad},
};

bool HasAutoNumber(const FileKeys& keys) {
  return std::any_of(keys.begin(), keys.end(),
                     [](const FileKey& key) { return key.Has(kAutoNumber); });
}

// Parses the text from left to right.
class Scanner {
 public:
  explicit Scanner(std::string_view text) : text_(text) {}

  bool AtEnd() const { return text_.empty(); }
  char Peek() const { return text_.empty() ? '\0' : text_[0]; }
  char Take() {
    if (text_.empty()) Fail(Error::Length);
    char c = text_[0];
    text_.remove_prefix(1);
    return c;
  }
  bool Accept(char c) {
    // At the end Peek gives '\0', which could equal c; the second test keeps an empty text from
    // being shortened.
    if (Peek() != c || text_.empty()) return false;
    text_.remove_prefix(1);
    return true;
  }
  void Expect(char c) {
    if (Take() != c) Fail(Error::Syntax);
  }
  bool AcceptWord(std::string_view word) {
    if (!BeginsIgnoringCase(text_, word)) return false;
    text_.remove_prefix(word.size());
    return true;
  }

  uint32_t Number(uint32_t low, uint32_t high) {
    uint32_t value = 0;
    size_t digits = 0;
    // Nine digits at most, so the value can't overflow 32 bits.
    for (; !text_.empty() && text_[0] >= '0' && text_[0] <= '9' && digits < 9; ++digits)
      value = value * 10 + static_cast<uint32_t>(Take() - '0');
    if (digits == 0 || value < low || value > high) Fail(Error::Range);
    return value;
  }

  // Takes the end mark from the text too, but doesn't return it. The result points into the source
  // and copies nothing.
  std::string_view Until(char end) {
    size_t length = text_.find(end);
    if (length == text_.npos) Fail(Error::Length);
    std::string_view part = text_.substr(0, length);
    text_.remove_prefix(length + 1);
    return part;
  }

  // Two quotes stand for one.
  // Requires: the opening quote was read.
  std::string Quoted() {
    // For A""B" the first part is A; the next quote follows at once, so one quote and B are
    // appended, which gives A"B.
    std::string part(Until('"'));
    while (Accept('"')) part.append(1, '"').append(Until('"'));
    return part;
  }

  // The letters of a segment, with or without quotes.
  std::string_view Options() {
    if (Accept('"')) return Until('"');
    // Without quotes the bracket stays in the text, since ParseSegment expects it after the
    // options.
    size_t length = std::min(text_.find(']'), text_.size());
    std::string_view part = text_.substr(0, length);
    text_.remove_prefix(length);
    return part;
  }

 private:
  std::string_view text_;
};

void ParseSegment(Scanner& text, KeyedDefinition& d) {
  FileKey& key = d.keys.back();
  text.Expect('[');
  if (text.Accept('"')) {
    std::string name = text.Quoted();
    if (name.starts_with('#')) Fail(Error::Key);
    // Any segment may carry the name of its key; the last one that isn't empty counts.
    if (!name.empty()) key.name = name;
    text.Expect(':');
  }
  KeySegment segment;
  uint32_t longest = kLongestSegment;
  if (d.HasExternalKey() && text.AcceptWord("KEY")) {
    segment.field = KeySegment::kExternalKey;
    longest = d.externalKeyLength;
  } else {
    segment.field = static_cast<uint16_t>(text.Number(0, kMostFields));
  }
  text.Expect(':');
  segment.offset = static_cast<uint16_t>(text.Number(1, kLastOffset) - 1);
  text.Expect(':');
  // The minimum keeps the subtraction from wrapping around. If nothing is left, the range for the
  // length is 1 to 0, and every number fails.
  uint32_t left = kWidestKey - std::min(key.Width(), kWidestKey);
  segment.length = static_cast<uint8_t>(text.Number(1, std::min(longest, left)));
  if (text.Accept(':')) ParseSegmentOptions(text.Options(), d.keys, segment);
  text.Expect(']');
  key.segments.push_back(segment);
}

std::string OptionText(const KeySegment& segment) {
  std::string letters;
  for (const OptionLetter& letter : kLetters)
    if (segment.options & letter.bits & (letter.letter == 'I' ? ~kReversed : ~0))
      letters += letter.letter;
  if (segment.options & (kEmptyIfPad | kNoneIfPad)) letters += ':' + BytesToHex({&segment.pad, 1});
  return letters.empty() ? "" : ":\"" + letters + '"';
}

}  // namespace

void ParseSegmentOptions(std::string_view letters, const FileKeys& all, KeySegment& segment) {
  for (; !letters.empty(); letters.remove_prefix(1)) {
    char c = MapByte(letters[0], kUpperCase);
    // Ascending is the absence of an option, so this letter has no entry in the table: "DA" ends
    // up ascending.
    if (c == 'A') {
      segment.options &= ~kDescending;
      continue;
    }
    auto letter = std::find_if(std::begin(kLetters), std::end(kLetters),
                               [c](const OptionLetter& l) { return l.letter == c; });
    // Unknown characters are skipped without an error.
    if (letter == std::end(kLetters)) continue;
    // M is refused here in any case; its table entry serves only to write it.
    if (segment.options & letter->incompatible || c == 'M') Fail(Error::Key);
    // One segment in the whole file may be numbered. This one isn't among the keys yet, so its own
    // options are tested as well.
    if (letter->bits & kAutoNumber && (segment.options & kAutoNumber || HasAutoNumber(all)))
      Fail(Error::Key);
    if (c == 'I' &&
        (segment.field != 0 || (segment.length != 1 && segment.length != 2 && segment.length != 4)))
      Fail(Error::Key);
    // Clearing comes first, so of two letters that replace each other the later one wins: "CL"
    // means lower case.
    segment.options = static_cast<uint16_t>((segment.options & ~letter->clears) | letter->bits);
    if (c != 'K' && c != 'N') continue;
    if (all.size() <= 1) Fail(Error::Key);  // every record is in key 0
    segment.pad = 0;
    if (letters.size() > 3 && letters[1] == ':') {
      segment.pad = HexToBytes(letters.substr(2, 2))[0];
      // Leaves the last character for the loop to remove: of "N:20U" this takes "N:2", the loop
      // takes "0", and U is next.
      letters.remove_prefix(3);
    }
  }
}

// Appends to d.keys, which must be empty for the first definition to become key 0. After an error,
// d keeps what was parsed before it.
void ParseKeyDefinitions(std::string_view source, KeyedDefinition& d) {
  Scanner text(source);
  if (text.AtEnd()) Fail(Error::Length);
  if (text.Peek() != '[') {
    d.externalKeyLength = text.Number(1, kLongestExternalKey);
    d.keys.push_back(WholeExternalKey(d.externalKeyLength));
    if (text.AtEnd()) return;
    text.Expect(',');
  }
  // ParseSegment fills the last key, so there must be an empty one before each call that begins a
  // key.
  d.keys.emplace_back();
  for (;;) {
    ParseSegment(text, d);
    if (text.AtEnd()) return;
    char c = text.Take();
    if (c == ',') {
      d.keys.emplace_back();
    } else if (c != '+') {
      Fail(Error::Syntax);
    }
  }
}

std::string FormatKeyDefinitions(const KeyedDefinition& d) {
  std::string text;
  for (size_t i = 0; i < d.keys.size(); ++i) {
    if (i > 0) text += ',';
    for (const KeySegment& segment : d.keys[i].segments) {
      bool isFirst = &segment == &d.keys[i].segments.front();
      bool isExternal = segment.field == KeySegment::kExternalKey;
      if (!isFirst) text += '+';
      // As key 0 the external key is a bare number, the form that the parser reads first. In later
      // keys its parts are written as KEY segments.
      if (isExternal && i == 0) {
        text += std::to_string(d.HasExternalKey() ? d.externalKeyLength : segment.length);
        continue;
      }
      text += '[';
      if (isFirst && !d.keys[i].name.empty())
        text += QuoteBasicString(d.keys[i].name.substr(0, 127)) + ':';
      text += isExternal ? "KEY" : std::to_string(segment.field);
      text += ':' + std::to_string(segment.offset + 1) + ':' + std::to_string(segment.length) +
              OptionText(segment) + ']';
    }
  }
  return text;
}

void CheckDefinition(const KeyedDefinition& d) {
  for (size_t i = 0; i < d.keys.size(); ++i) {
    const FileKey& key = d.keys[i];
    if (key.segments.empty() || key.Width() == 0 || key.Width() > kWidestKey) Fail(Error::Key);
    for (size_t other = 0; other < i; ++other)
      if (!key.name.empty() && d.keys[other].name == key.name) Fail(Error::Key);
    for (const KeySegment& segment : key.segments) {
      uint32_t end = uint32_t{segment.offset} + segment.length;
      bool isExternal = segment.field == KeySegment::kExternalKey;
      // A segment may end at byte 3840 at most: position 3833 with length 8 just fits, 3834
      // doesn't.
      if (end > kLastOffset + 1) Fail(Error::Range);
      if (end > (isExternal ? d.externalKeyLength : d.recordSize)) Fail(Error::Key);
    }
  }
}

}  // namespace vlt
