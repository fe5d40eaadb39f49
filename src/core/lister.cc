/*
 * Turns the token code of one program line back into source text. ListLine() builds a CodeTape,
 * whose List() writes the line number and lets grammar::Machine walk through the code. A
 * successful Match() prints the next token and moves past it, so reading and printing stay in
 * step. Blanks, row breaks, colours and the mark of the running token depend on what was printed
 * before; that state is in `now_`, which Save() and Restore() copy together with the length of the
 * text.
 */
#include "core/lister.h"

#include <algorithm>
#include <cstring>

#include "base/bytes.h"
#include "base/characters.h"
#include "base/mnemonic_code.h"
#include "base/text.h"
#include "core/code.h"
#include "core/grammar_machine.h"
#include "core/lexicon.h"

namespace vlt {
namespace {

using grammar::SlotOf;

constexpr int kTabWidth = 3;  // columns of a tab, for breaking lines

// Adapter for grammar::Machine that reads token code and writes source text.
class CodeTape {
 public:
  // Everything that changes while text is written, so that an alternative that failed leaves no
  // trace.
  struct Mark {
    const uint8_t* at;
    size_t written;
    int shift;          // visible width of the last row = length of the text - shift
    int level;          // number of tabs before a new line
    uint16_t previous;  // the token printed last
    bool blank;         // a blank is due after the last word
    bool elseSeen;      // since the last IF
    TextKind colour;
    // kDue: the running token is reached, but its highlight isn't written yet. kOpen: it is
    // written, and EndColour() has to end it.
    enum { kNone, kDue, kOpen } running;
  };

  CodeTape(const Lexicon& lexicon, const ListSettings& settings, std::string_view code)
      : lexicon_(lexicon),
        settings_(settings),
        begin_(reinterpret_cast<const uint8_t*>(code.data())),
        end_(begin_ + code.size()) {
    now_.at = begin_ + 2;
    now_.level = 1;
  }

  std::string List();

  int Next() const {
    if (now_.at >= end_) return 0;
    return SlotOf(TokenAt(now_.at, end_));
  }
  bool Sees(uint16_t slot) const { return Next() == slot; }
  // The set has one bit per slot: slot 130 is bit 2 of set[2]. Returns 0 if the next token isn't
  // in it.
  int Find(const uint64_t* set) const {
    int slot = Next();
    return set[slot / 64] >> slot % 64 & 1 ? slot : 0;
  }
  bool Match(uint16_t slot);
  bool Number() {
    int slot = Next();
    return slot >= 3 && slot != 5 && Match(static_cast<uint16_t>(slot));
  }
  bool Name(uint16_t slot) { return Match(slot); }
  bool Rest();
  bool Digits();
  bool Drop(uint16_t slot) {
    PrintWord(slot);
    return true;
  }
  bool Byte(uint8_t byte) {
    if (now_.at >= end_ || *now_.at != byte) return false;
    ++now_.at;
    return true;
  }
  Mark Save() const {
    Mark mark = now_;
    mark.written = text_.size();
    return mark;
  }
  void Restore(const Mark& mark) {
    now_ = mark;
    text_.resize(mark.written);
  }
  void Failed(int) {}

 private:
  // An empty text counts as ending in a blank, so a line without a number gets no blank before its
  // first word.
  char Last() const { return text_.empty() ? ' ' : text_.back(); }
  // The blank after a word waits until something follows, so that NewLine() or the end of the line
  // can drop it.
  void PendingBlank() {
    if (now_.blank) text_ += ' ';
    now_.blank = false;
  }
  void NewLine(int tabs) {
    if (Last() == ' ') text_.pop_back();
    text_ += '\n';
    // With two tabs, the row starts at a width of 8: 2 characters plus 2 * 3 from the shift.
    now_.shift = static_cast<int>(text_.size()) - kTabWidth * tabs;
    text_.append(tabs, '\t');
    now_.blank = false;
  }
  void Escape(char a, char b) {
    text_ += {kEscape, a, b};
    now_.shift += 3;
  }
  void Colour(TextKind kind);
  void EndColour();

  void PrintBody(uint16_t slot);
  void PrintWord(uint16_t slot);
  void PrintWordText(const Lexicon::Word& word);
  void BreakBefore(uint16_t slot);
  void BreakBehind(uint16_t slot);
  void PrintName(uint16_t slot);
  void PrintNumber(uint16_t slot);

  const Lexicon& lexicon_;
  const ListSettings& settings_;
  const uint8_t* begin_;
  const uint8_t* end_;
  std::string text_;
  Mark now_{};
};

std::string CodeTape::List() {
  if (end_ - begin_ < 3) Fail(Error::Code);
  int number = ShortAt(begin_);
  if (number) text_ = FormatLineNumber(number) + ' ';
  now_.shift = static_cast<int>(text_.size());
  Token first = TokenAt(now_.at, end_);
  if (first == Token::None) {
    // Such a line holds plain text between its first token byte and its last byte. With 4 bytes
    // the text is empty; with 3, the range below would end before it begins.
    if (end_ - begin_ < 4) Fail(Error::Code);
    if (!text_.empty()) text_.pop_back();
    text_ += '?';
    Colour(TextKind::BadLine);
    text_.append(now_.at + 1, end_ - 1);
    EndColour();
    return std::move(text_);
  }
  if (first == Token::Label || first == Token::Rem || first == Token::Remark) {
    now_.level = 0;
  } else if (settings_.indent) {
    text_ += '\t';
    now_.shift -= kTabWidth;
  }
  if (!grammar::Machine(*this).Run()) Fail(Error::Code);
  while (Last() == '\t') text_.pop_back();
  // A separator at the end of the line has already begun another row, which would stay empty.
  if (Last() == '\n') text_.pop_back();
  return std::move(text_);
}

bool CodeTape::Match(uint16_t slot) {
  if (Next() != slot || slot == 0) return false;
  // The offset includes the two bytes of the line number, so the first token is at 2 and smaller
  // values mark nothing.
  if (static_cast<size_t>(now_.at - begin_) == settings_.running) now_.running = Mark::kDue;
  PrintBody(slot);
  bool takesRest = slot == SlotOf(Token::Rem) || slot == SlotOf(Token::Remark);
  bool ends = slot == SlotOf(Token::EndOfLine);
  // PrintBody() has to come before this step, because it reads the token at `now_.at`. After REM
  // and ! only the token byte is skipped, which leaves the remark for Rest().
  now_.at = ends || takesRest ? now_.at + 1 : SkipToken(now_.at, end_);
  now_.previous = slot;
  EndColour();
  return true;
}

// Prints the token at the reading position.
void CodeTape::PrintBody(uint16_t slot) {
  switch (static_cast<Token>(slot)) {
    case Token::EndOfLine:
      return;
    case Token::NumberName:
    case Token::StringName:
    case Token::Handle:
    case Token::Label:
      PrintName(slot);
      return;
    case Token::Member:
      text_ += '\'';
      return;
    case Token::LitScaled:
    case Token::LitExponent:
    case Token::LitInteger:
      PrintNumber(slot);
      return;
    case Token::LineNumber:
      SkipToken(now_.at, end_);
      PendingBlank();
      Colour(TextKind::Line);
      text_ += FormatLineNumber(ShortAt(now_.at + 1));
      return;
    case Token::LitString: {
      std::string_view text = TextAt(now_.at + 1, end_);
      PendingBlank();
      Colour(TextKind::Literal);
      text_ += '"';
      for (char c : text) text_.append(c == '"' ? 2 : 1, c);
      text_ += '"';
      return;
    }
    case Token::LitHex:
      PendingBlank();
      // Otherwise the name before it would become a string's.
      if (IsNameCharacter(Last())) text_ += ' ';
      Colour(TextKind::Literal);
      text_ += '$';
      text_ += BytesToHex(TextAt(now_.at + 1, end_));
      text_ += '$';
      return;
    case Token::LitMnemonic:
      SkipToken(now_.at, end_);
      PendingBlank();
      Colour(TextKind::Mnemonic);
      text_ += {'\'', static_cast<char>(now_.at[1]), static_cast<char>(now_.at[2]), '\''};
      return;
    case Token::LitText:
      PendingBlank();
      text_ += '[';
      Colour(TextKind::Literal);
      text_ += TextAt(now_.at + 1, end_);
      text_ += ']';
      return;
    default:
      PrintWord(slot);
  }
}

void CodeTape::PrintName(uint16_t slot) {
  std::string_view name = NameAt(now_.at + 1, end_);
  PendingBlank();
  // Directly behind another name character, the name would merge with it. After Token::FnFn it is
  // joined on purpose.
  if (IsNameCharacter(Last()) && now_.previous != SlotOf(Token::FnFn)) text_ += ' ';
  Colour(slot == SlotOf(Token::Label) ? TextKind::Line : TextKind::Name);
  bool small = settings_.smallNames && slot != SlotOf(Token::Label);
  for (char c : name) text_ += small ? Small(c) : c;
  if (slot == SlotOf(Token::StringName)) text_ += '$';
  if (slot == SlotOf(Token::Handle)) text_ += '\'';
}

// 1250 with two places is 12.50; with an exponent it is .1250E+02.
void CodeTape::PrintNumber(uint16_t slot) {
  PendingBlank();
  Colour(TextKind::Literal);
  SkipToken(now_.at, end_);
  if (slot == SlotOf(Token::LitInteger)) {
    text_ += std::to_string(ShortAt(now_.at + 1));
    return;
  }
  uint64_t mantissa = ReadBigField({reinterpret_cast<const char*>(now_.at) + 2, 6});
  std::string digits = std::to_string(mantissa);
  // The number of digits before the decimal point; the places are signed. 5 with 3 places gives 1
  // - 3 = -2 and becomes .005, while 125 with -2 places gives 5 and becomes 12500.
  int point = static_cast<int>(digits.size()) - static_cast<int8_t>(now_.at[1]);
  if (slot == SlotOf(Token::LitExponent)) {
    text_ += '.' + digits + 'E' + (point < 0 ? '-' : '+');
    std::string exponent = std::to_string(point < 0 ? -point : point);
    text_ += (exponent.size() < 2 ? "0" : "") + exponent;
    return;
  }
  // Otherwise a zero with two places would be listed as .00.
  if (mantissa == 0) {
    text_ += '0';
    return;
  }
  size_t before = point > 0 ? point : 0;
  text_ += digits.substr(0, before);
  if (before > digits.size()) text_.append(before - digits.size(), '0');
  if (before >= digits.size()) return;
  text_ += '.';
  if (point < 0) text_.append(-point, '0');
  text_ += digits.substr(before);
}

bool CodeTape::Digits() {
  // The preceding token was skipped together with its body.
  return true;
}

bool CodeTape::Rest() {
  if (now_.at >= end_) return false;
  now_.blank = false;
  // The last byte of the code isn't part of the remark and stays unread. An empty remark adds no
  // blank.
  if (now_.at < end_ - 1) {
    text_ += ' ';
    Colour(TextKind::Remark);
    text_.append(now_.at, end_ - 1);
    EndColour();
  }
  now_.at = end_ - 1;
  return true;
}

// Words.

void CodeTape::PrintWord(uint16_t slot) {
  const Lexicon::Word* word = lexicon_.WordOf(slot);
  if (!word) Fail(Error::Code);
  PendingBlank();
  if (slot == SlotOf(Token::Let) && settings_.hideLet) return;
  bool blankAfter = word->flags & kBlankAfter;
  if (word->flags & kBlankBefore) {
    if (Last() == '*') {
      // "GOTO *NEXT" has no blank, but a list that ends in * may have a word after it.
      bool apart = slot == SlotOf(Token::To) || slot == SlotOf(Token::EndIf) ||
                   slot == SlotOf(Token::Else) || slot == SlotOf(Token::WordFrom);
      if (apart)
        text_ += ' ';
      else
        blankAfter = false;
    } else if (static_cast<uint8_t>(Last()) > ' ' && Last() != '(' &&
               now_.previous != SlotOf(Token::Colon)) {
      // The cast above makes bytes from 0x80 on count as visible even where char is signed.
      text_ += ' ';
    }
  }
  // Two signs in a row would become one word: A- -B.
  char first = word->text[0];
  if ((first == '+' || first == '-') && Last() == first) text_ += ' ';
  if (settings_.indent) BreakBefore(slot);
  PrintWordText(*word);
  if (slot == SlotOf(Token::Table)) {
    text_ += ' ' + BytesToHex(TextAt(now_.at + 1, end_));
    return;
  }
  now_.blank = blankAfter;
  // Match() sets this too, but Drop() prints a word without it.
  now_.previous = slot;
  if (settings_.indent) BreakBehind(slot);
}

void CodeTape::PrintWordText(const Lexicon::Word& word) {
  bool quoted = word.text[0] == '\'';
  if (quoted) Colour(TextKind::Mnemonic);
  // A separator leaves the mark due, so the highlight goes to what is printed after it.
  if (now_.running == Mark::kDue && word.slot != SlotOf(Token::Separator)) {
    Escape('B', 'R');
    now_.running = Mark::kOpen;
  }
  for (size_t i = 0; i < word.text.size(); ++i) {
    char c = word.text[i];
    if (c == ' ' && !(word.flags & kListBlanks)) continue;
    if (!settings_.colours.empty() && !quoted) {
      if (c == '!')
        Colour(TextKind::Remark);
      else if (!IsLetter(c) && !std::strchr(" ',;_{}", c))
        Colour(TextKind::Sign);
    }
    text_ += settings_.smallWords ? Small(c) : c;
    if (c == '\'' && i > 0) EndColour();
  }
  EndColour();
}

// IF indents the rest of its line. THEN {, ELSE and END_IF begin lines of their own.
void CodeTape::BreakBefore(uint16_t slot) {
  switch (static_cast<Token>(slot)) {
    case Token::If:
      ++now_.level;
      now_.elseSeen = false;
      return;
    case Token::Else:
      // The first ELSE belongs to the innermost IF, a second one to the IF around it. Two IFs
      // raise the level from 1 to 3: the first ELSE is put at 2 tabs, the second lowers the level
      // to 2 and is put at 1.
      if (now_.elseSeen) --now_.level;
      now_.elseSeen = true;
      break;
    case Token::Then:
    case Token::EndIf:
      break;
    default:
      return;
  }
  // These words stand one tab to the left of the statements they control. More END_IFs than IFs
  // can take the level below 1, hence the limit.
  NewLine(std::max(now_.level - 1, 0));
  if (slot == SlotOf(Token::EndIf)) {
    --now_.level;
    now_.elseSeen = false;
  } else {
    text_ += ' ';
  }
}

void CodeTape::BreakBehind(uint16_t slot) {
  switch (static_cast<Token>(slot)) {
    case Token::Colon:
      // List() sets level 0 for a line that begins with a label. Its colon ends the label, and the
      // statements start in a new row. At higher levels, as before a mask in PRINT, a colon breaks
      // nothing.
      if (now_.level > 0) return;
      now_.level = 1;
      NewLine(1);
      return;
    case Token::Separator:
      NewLine(std::max(now_.level, 0));
      return;
    case Token::Comma:
    case Token::Plus:
    case Token::And:
    case Token::Or:
      // The check follows the word, so a row can exceed the width by its last item, and the comma
      // or operator stays at its end. The next row is one tab deeper. Width 0 turns this off.
      if (settings_.width && static_cast<int>(text_.size()) - now_.shift > settings_.width)
        NewLine(std::max(now_.level + 1, 0));
      return;
    default:
      return;
  }
}

// Colours.

void CodeTape::Colour(TextKind kind) {
  size_t index = static_cast<size_t>(kind);
  if (kind == now_.colour || index >= settings_.colours.size() || settings_.colours[index] == ' ')
    return;
  if (now_.running == Mark::kDue) {
    Escape('B', 'R');
    now_.running = Mark::kOpen;
  } else if (now_.running == Mark::kOpen && kind != TextKind::Remark) {
    // This resets the highlight too, so a running token loses it where another colour begins. A
    // remark sign keeps it.
    EndColour();
  }
  Escape('F', settings_.colours[index]);
  now_.colour = kind;
}

void CodeTape::EndColour() {
  // A mark that is still due survives this call, because only a colour or an open highlight needs
  // the reset.
  if (now_.colour == TextKind::None && now_.running != Mark::kOpen) return;
  Escape('R', 'M');
  now_.colour = TextKind::None;
  now_.running = Mark::kNone;
}

}  // namespace

std::string ListLine(const Lexicon& lexicon, const ListSettings& settings, std::string_view code) {
  return CodeTape(lexicon, settings, code).List();
}

}  // namespace vlt
