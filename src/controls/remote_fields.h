// Serialization of requests to controls, between a program and the client that displays them. One function
// describes the fields of each request for both sides: `f` writes them on one side and reads them on the
// other.
#pragma once

#include "base/number_text.h"
#include "controls/kinds/chart/chart_control.h"
#include "controls/kinds/kinds.h"
#include "devices/remote/answers.h"

namespace vlt::gui {

// Pairs a value in the program with its letter in a request. Both searches take the first match,
// so neither a meaning nor a letter may occur twice in a table if requests are to be read back as
// they were written.
struct Letter {
  int meaning;
  char letter;
};
// Case matters: 'L' and 'l', 'D' and 'd' are different kinds of list. The button letters B, C, T
// and R have to be capitals, since RemoteControls marks a global button by changing its letter to
// a small one.
inline constexpr Letter kKinds[] = {{kButton, 'B'},      {kCheckBox, 'C'},   {kTristateBox, 'T'},
                                    {kRadioButton, 'R'}, {kListBox, 'L'},    {kVarlistBox, 'l'},
                                    {kDropBox, 'D'},     {kVardropBox, 'd'}, {kMultiLine, 'M'}};
inline constexpr Letter kVerbs[] = {
    {int(Token::None), '$'},    {int(Token::Auto), 'a'},     {int(Token::Lock), 'L'},
    {int(Token::Unlock), 'U'},  {int(Token::Goto), 'G'},     {int(Token::Remove), '-'},
    {int(Token::Disable), 'D'}, {int(Token::Enable), 'E'},   {int(Token::Show), 's'},
    {int(Token::Hide), 'h'},    {int(Token::SetFocus), 'S'}, {int(Token::Find), 'F'},
    {int(Token::Load), '='},    {int(Token::Read), 'R'},     {int(Token::Write), 'W'},
    {int(Token::Clear), 'c'},   {int(Token::Delete), 'd'}};
// Buttons use two other letters.
inline constexpr Letter kSwitches[] = {{int(Token::On), 'N'}, {int(Token::Off), 'F'}};
// These are sent in the place of the kind's letter, for statements that name several controls.
inline constexpr Letter kListVerbs[] = {{int(Token::Disable), '>'},
                                        {int(Token::Enable), '<'},
                                        {int(Token::Show), 's'},
                                        {int(Token::Hide), 'h'}};

// Zero means that the table has no such entry. Callers rely on it: buttons then try another table,
// and lists reject the kind.
template <size_t kCount>
char LetterOf(const Letter (&letters)[kCount], int meaning) {
  for (const Letter& letter : letters)
    if (letter.meaning == meaning) return letter.letter;
  return '\0';
}
// Inverse of LetterOf, but an unknown letter is an error here instead of a zero.
template <size_t kCount>
int MeaningOf(const Letter (&letters)[kCount], char letter) {
  for (const Letter& one : letters)
    if (one.letter == letter) return one.meaning;
  Fail(Error::NotAvailable);
}

inline constexpr char kAgain = 'Y';    // SET_FOCUS RETRY
inline constexpr char kDefines = 'd';  // CLIENT_CONTROL DEFCTL

// Lowest levels at which certain fields are sent. Fields are recognised by their order alone, so
// writer and reader must work with the same level; otherwise the reader would take one field for
// another.
inline constexpr int kLevelWithMenus = 7, kLevelWithAttributes = 11, kLevelWithNames = 12,
                     kLevelWithManyPoints = 13;

template <class Fields>
void Describe(Fields& f, Area& area) {
  f.Place(area.column, area.line, area.width, area.height);
}

// Zero: the default.
template <class Fields>
void DescribeSeparator(Fields& f, std::optional<char>& separator) {
  // When writing, `sent` goes out as set here; when reading, Byte replaces it. A zero leaves the
  // separator as it was, so a reader's stays unset.
  char sent = separator.value_or('\0');
  f.Byte(sent);
  if (sent) separator = sent;
}

// Whether a value is a number or a string.
template <class Fields>
void DescribeKind(Fields& f, bool& isNumber) {
  char kind = isNumber ? 'N' : 'S';
  f.Byte(kind);
  isNumber = kind == 'N';
}

// Row and item numbers, of which older clients read only 2 bytes. The complete numbers follow after all other
// fields, which older clients ignore. A missing number is 0.
template <class Fields>
void DescribeWhole(Fields& f, std::initializer_list<int*> numbers) {
  // Row 70000 doesn't fit into the 2-byte field sent before. It follows here as a Long and
  // replaces what the reader took from that field, while a 0 leaves the 2-byte value in place.
  // Below kFirstOwnLevel nothing is written or read here.
  if (f.level < kFirstOwnLevel) return;
  for (int* number : numbers) {
    int whole = *number;
    f.Long(whole);
    if (whole) *number = whole;
  }
}

// --- Buttons ---

template <class Fields>
void Describe(Fields& f, ButtonRequest& r) {
  f.Short(r.number);
  f.Byte(r.member);
  if (r.verb == Token::None) {
    Describe(f, r.area);
    // At level 0 the caption is the last field and takes the remaining bytes; message, options and
    // the others are left out.
    if (f.level == 0) return f.Rest(r.caption);
    for (std::string* text : {&r.caption, &r.message, &r.options, &r.tip}) f.Text(*text);
    f.TextOrNone(r.states);
    f.Text(r.font);
    if (f.level >= kLevelWithMenus) f.Short(r.menuValue);
    if (f.level >= kLevelWithNames) f.Text(r.spokenName);
  } else if (r.verb == Token::SetFocus) {
    f.Short(r.focusValue);
  } else if (r.verb == Token::Write) {
    f.Rest(r.written);
  }
}

// --- Lists ---

// Joins the strings of an array, each followed by a character that occurs in none of them.
inline std::string Joined(const std::vector<std::string>& texts) {
  // Searches downwards from the line feed (10) for an unused character; if a string contains a
  // line feed, the tab (9) is tried next. The delimiter also follows the last string, so the end
  // of the result shows which one was chosen.
  std::string all;
  for (const std::string& text : texts) all += text;
  char delimiter = '\n';
  while (all.find(delimiter) != all.npos) --delimiter;
  std::string joined;
  for (const std::string& text : texts) joined += text + delimiter;
  return joined;
}

// -1 stands for the whole list, unless the complete number says otherwise.
template <class Fields>
void DescribeLoad(Fields& f, ListRequest& r) {
  // When writing, an array becomes one text, and a deletion is sent as a missing text. When
  // reading, a missing text sets `deletes`, so loading an empty text remains distinct from
  // deleting.
  if (r.texts) r.text = Joined(*r.texts);
  if (r.deletes) r.text.reset();
  int item = r.item.value_or(-1), whole = r.item.value_or(0);
  f.Short(item);
  f.TextOrNone(r.text);
  DescribeWhole(f, {&whole});
  // An unset item is sent as -1 and 0, and stays unset for the reader. Item 65535 has the same low
  // two bytes as -1, but then `whole` is 65535 and decides.
  if (whole || item != -1) r.item = whole ? whole : item;
  r.deletes = !r.text;
  // A deletion must name an item. The writer fails here too, before the request is sent.
  if (r.deletes && !r.item) Fail(Error::ValueKind);
}

// A number is sent without a text. If it is too large or has decimals, it is sent as a text, and the last
// byte distinguishes it from the program's own text.
template <class Fields>
void DescribeWritten(Fields& f, ListRequest& r) {
  int number = -1;
  bool isNumber = r.value.has_value();
  if (r.value) {
    // A positive scale means decimals; INT64_MAX then serves as a value outside the 2-byte range.
    // So 5 goes as a number, but 40000 and 3.5 go as texts.
    const int64_t whole = r.value->scale <= 0 ? ToInt64(*r.value) : INT64_MAX;
    if (whole >= INT16_MIN && whole <= INT16_MAX) {
      number = static_cast<int>(whole);
    } else {
      r.text = NumberToText({}, {}, *r.value);
    }
  }
  f.Short(number);
  f.TextOrNone(r.text);
  if (f.level >= kFirstOwnLevel) DescribeKind(f, isNumber);
  // Without a text, the 2-byte number is the value. With one, the kind decides; a reader below
  // kFirstOwnLevel gets no kind and keeps the text.
  if (!r.text) r.value = Number(number);
  if (!r.text || !isNumber) return;
  if (!ParseNumber({}, *r.text, r.value.emplace())) Fail(Error::ValueKind);
  // Value and text don't stay side by side: RemoteControls takes a set text for the program's own
  // when it checks whether a text is written back unchanged.
  r.text.reset();
}

// When reading, `verb` must be set before the call, and for a new list `kind` too, because they
// decide which fields follow. Verbs without a case send the number alone.
template <class Fields>
void Describe(Fields& f, ListRequest& r) {
  f.Short(r.number);
  switch (r.verb) {
    case Token::None:
      Describe(f, r.area);
      f.Byte(r.key);
      f.Short(r.limit);
      for (std::string* text :
           {&r.format, &r.options, &r.font, &r.message, &r.tip, &r.hint, &r.table})
        f.Text(*text);
      DescribeSeparator(f, r.separator);
      if (f.level >= kLevelWithMenus) f.Short(r.menuValue);
      if (f.level >= kLevelWithAttributes && r.kind == kMultiLine) f.Text(r.attributes);
      if (f.level >= kLevelWithNames) f.Text(r.spokenName);
      break;
    case Token::SetFocus:
      f.Short(r.focusValue);
      break;
    case Token::Find: {
      int item = r.item.value_or(0);
      f.Short(item);
      DescribeWhole(f, {&item});
      r.item = item;
      break;
    }
    case Token::Load:
      DescribeLoad(f, r);
      break;
    case Token::Read:
      DescribeKind(f, r.wantsNumber);
      break;
    case Token::Write:
      DescribeWritten(f, r);
      break;
    default:
      break;
  }
}

// A code, a number, and a text, which contains the complete number if it is longer.
inline std::string ListAnswer(const ListRequest& r) {
  // FIND returns the bare text, without code and number; TakeListAnswer makes the same
  // distinction.
  if (r.verb == Token::Find) return r.found;
  FieldWriter answer(kOwnLevel);
  answer.Byte(r.code);
  answer.Short(r.foundNumber ? ToInt32(*r.foundNumber) : 0);
  answer.Rest(r.foundNumber ? NumberToText({}, {}, *r.foundNumber) : r.found);
  return std::move(answer.bytes);
}

inline void TakeListAnswer(std::string_view bytes, ListRequest& r) {
  if (r.verb == Token::Find) {
    r.found = bytes;
    return;
  }
  FieldReader answer(bytes);
  answer.Byte(r.code);
  // Read even if no number is wanted, to get past its bytes to the text. A text that isn't empty
  // replaces this number: 12.5 arrives in full only there.
  Number number = answer.Short();
  r.found = answer.Rest();
  if (!r.wantsNumber) return;
  if (!r.found.empty() && !ParseNumber({}, r.found, number)) Fail(Error::ValueKind);
  r.foundNumber = number;
}

// --- Grids ---

inline constexpr Letter kGridVerbs[] = {
    {int(Token::None), '$'},   {int(Token::Add), 'a'},     {int(Token::Auto), 'A'},
    {int(Token::Clear), 'c'},  {int(Token::Delete), 'd'},  {int(Token::Select), '!'},
    {int(Token::Lock), 'L'},   {int(Token::Unlock), 'U'},  {int(Token::Goto), 'G'},
    {int(Token::Remove), '-'}, {int(Token::Disable), 'D'}, {int(Token::Enable), 'E'},
    {int(Token::Show), 's'},   {int(Token::Hide), 'h'},    {int(Token::SetFocus), 'S'},
    {int(Token::Find), 'F'},   {int(Token::Load), '='},    {int(Token::Read), 'R'},
    {int(Token::Write), 'W'}};
inline constexpr Letter kSelectVerbs[] = {{int(Token::None), ' '},
                                          {int(Token::Read), 'R'},
                                          {int(Token::Next), 'N'},
                                          {int(Token::Reset), 'r'}};

template <class Fields>
void Describe(Fields& f, GridRequest& r) {
  f.Short(r.number);
  GridCells& cells = r.cells;
  switch (r.verb) {
    case Token::None:
      Describe(f, r.area);
      f.Byte(r.key);
      DescribeSeparator(f, r.separator);
      for (std::string* text : {&r.format, &r.options, &r.font, &r.message, &r.tip}) f.Text(*text);
      if (f.level >= kLevelWithMenus) f.Short(r.menuValue);
      if (f.level >= kLevelWithNames) f.Text(r.spokenName);
      return;
    case Token::Select: {
      // The letter is turned back into a token on both sides, so the same lines write and read.
      // The blank for a plain SELECT has to be in the table, since MeaningOf fails for unknown
      // letters.
      char then = LetterOf(kSelectVerbs, static_cast<int>(r.then));
      f.Byte(then);
      r.then = static_cast<Token>(MeaningOf(kSelectVerbs, then));
      // READ, NEXT and RESET send no cells; a plain SELECT goes on to them.
      if (r.then != Token::None) return f.Byte(r.takesLongCells);
      [[fallthrough]];
    }
    case Token::Clear:
    case Token::Lock:
    case Token::Unlock:
      for (int* part : {&cells.column, &cells.row, &cells.columns, &cells.rows}) f.Short(*part);
      return DescribeWhole(f, {&cells.column, &cells.row, &cells.columns, &cells.rows});
    case Token::SetFocus:
      f.Short(r.focusValue);
      return;
    case Token::Read: {
      char then = r.then == Token::Next ? 'N' : ' ';
      f.Byte(then);
      return f.Byte(r.takesLongCells);
    }
    case Token::Add:
    case Token::Delete:
    case Token::Goto:
    case Token::Find:
    case Token::Load:
    case Token::Write: {
      f.Short(cells.column);
      f.Short(cells.row);
      if (r.verb == Token::Load || r.verb == Token::Write) {
        std::string text = r.text.value_or("");
        f.Text(text);
        r.text = text;
      }
      DescribeWhole(f, {&cells.column, &cells.row});
      if (r.verb != Token::Write || f.level < kFirstOwnLevel) return;
      bool isNumber = r.value.has_value();
      DescribeKind(f, isNumber);
      // The value itself isn't sent, so a WRITE with a value needs the number's text in `text` as
      // well. The lines above have made sure that `text` is set, if only to an empty string.
      if (isNumber && !ParseNumber({}, *r.text, r.value.emplace())) Fail(Error::ValueKind);
      return;
    }
    default:
      return;
  }
}

// Decides between Ask and Tell. A plain SELECT and SELECT with RESET have no answer.
inline bool HasAnswer(const GridRequest& r) {
  return r.verb == Token::Read || r.verb == Token::Find ||
         (r.verb == Token::Select && (r.then == Token::Read || r.then == Token::Next));
}

// An impossible column number says that the row needs more than 2 bytes: both then follow with 4 bytes each.
template <class Fields>
void DescribeAnswer(Fields& f, GridRequest& r) {
  constexpr int kLongCells = INT16_MIN;
  GridCells& cells = r.cells;
  if (r.verb == Token::Read) f.Byte(r.code);
  if (r.verb != Token::Find) {
    // Column 2 in row 40000 is sent as -32768 and a 2-byte row, then 2 and 40000 in full. The
    // reader recognises the -32768 and takes both numbers from there. Without takesLongCells, the
    // row has just its 2 bytes.
    const bool isLong = r.takesLongCells && cells.row > INT16_MAX;
    int column = isLong ? kLongCells : cells.column;
    f.Short(column);
    f.Short(cells.row);
    if (column != kLongCells)
      cells.column = column;
    else
      DescribeWhole(f, {&cells.column, &cells.row});
  }
  f.Rest(r.found);
}

// --- Charts ---

inline constexpr char kChartLetter = 'a';

template <class Fields>
void Describe(Fields& f, ChartRequest& r) {
  f.Short(r.number);
  if (r.verb == Token::Find || r.verb == Token::Write) {
    for (int* part : {&r.element.set, &r.element.point})
      f.level >= kLevelWithManyPoints ? f.Long(*part) : f.Short(*part);
  }
  if (r.verb == Token::None) {
    Describe(f, r.area);
    DescribeSeparator(f, r.separator);
    for (std::string* text : {&r.format, &r.options, &r.font, &r.message, &r.tip}) f.Text(*text);
    if (f.level >= kLevelWithMenus) f.Short(r.menuValue);
  } else if (r.verb == Token::Find || r.verb == Token::Read) {
    DescribeKind(f, r.wantsNumber);
  } else if (r.verb == Token::Load || r.verb == Token::Write) {
    // A number travels as a text. Only WRITE sends the kind with it, so the reader of a LOAD gets
    // a text even for a number.
    bool isNumber = r.value.has_value();
    std::string text = isNumber ? NumberToText({}, {}, *r.value) : r.text.value_or("");
    if (r.verb == Token::Write) DescribeKind(f, isNumber);
    f.Text(text);
    if (isNumber && !ParseNumber({}, text, r.value.emplace())) Fail(Error::ValueKind);
    if (!isNumber) r.text = text;
  }
}

// --- Scroll bars and links ---

inline constexpr Letter kBars[] = {{kVerticalBar, '|'}, {kHorizontalBar, '-'}};
inline constexpr Letter kLinkVerbs[] = {{int(Token::Return), '+'},
                                        {int(Token::Remove), '-'},
                                        {int(Token::Disable), 'D'},
                                        {int(Token::Enable), 'E'}};
inline constexpr char kLinkLetter = '~';

template <class Fields>
void Describe(Fields& f, ScrollBarRequest& r) {
  f.Short(r.number);
  if (r.verb == Token::None) {
    Describe(f, r.area);
    f.Text(r.options);
    if (f.level >= kLevelWithNames) f.Text(r.spokenName);
  } else if (r.verb == Token::Read) {
    // `value` is absent here because it is the result, which arrives in the answer.
    for (int* part : {&r.maximum, &r.page, &r.line}) f.Long(*part);
  } else if (r.verb == Token::Write) {
    for (int* part : {&r.value, &r.maximum}) f.Long(*part);
  }
}

template <class Fields>
void Describe(Fields& f, LinkRequest& r) {
  f.Short(r.from);
  f.Short(r.to);
  if (r.verb == Token::Return) f.Short(r.value);
}

}  // namespace vlt::gui
