// Text that users type or paste into a line of input, a field or a cell.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// A string while a user edits it.
struct EditedText {
  std::string text;
  int from = 0, to = 0;  // the selection; the cursor is at `to`
  bool isOver = false;   // overwrite mode: a typed letter replaces the next one
  friend bool operator==(const EditedText&, const EditedText&) = default;
};

// Replaces the selection by the typed text. Returns false if the string would become longer than
// `limit` (0: no limit).
bool PutTyped(EditedText& edited, std::string_view typed, int limit);

// Decides whether typed letters replace others. The Insert key toggles `inserts`. After a user has
// deleted something or begun to insert between two letters, typing inserts at that place until the
// cursor leaves it.
class TypingOver {
 public:
  bool inserts = false;

  bool IsOver(const EditedText& place) const;
  void GoOnBetween(const EditedText& place) { between_ = place; }

 private:
  EditedText between_;
};

// The byte that separates the fields of a record is also the letter Š. With that separator, an Š
// that users type becomes an S. Otherwise a name would split its record.
constexpr char kLetterThatParts = '\x8A';
char SparingRecord(char typed, char fieldSeparator);
// Does the same for letters that an edit has created, such as the upper case that a mask makes.
// Bytes that are the same in `before` stay. Requires: equal lengths.
void SpareRecord(std::string& after, std::string_view before, char fieldSeparator);

// Converts typed or pasted text for a field. In a field with a single line, a line end inside the
// text becomes a blank, and line ends at its end are removed. A tab becomes a blank there, too, since
// it would separate the columns of a list.
std::string AsTyped(std::string_view text, bool severalLines, char fieldSeparator);

// Remembers keys that a mask has refused, as if they stood invisibly at the cursor: all keys that
// follow are refused as well. Otherwise the digits on both sides of a refused decimal point would
// join, and 2.5 would become 25. Backspace removes the refused keys one by one, or all of them if
// nothing stands before the cursor. They are forgotten when the user moves the cursor or changes the text.
class RefusedKeys {
 public:
  bool Refuses(const EditedText& place);  // call this for the next key
  // Letters and blanks aren't part of a number, so they don't block the keys that follow. Neither
  // does any key if the mask itself separates the digits there (partsDigits).
  void Note(const EditedText& place, char refused, bool partsDigits);
  bool TakeBack(const EditedText& place);

 private:
  EditedText place_;
  int count_ = 0;
};

}  // namespace vlt
