// What people type or paste, on its way into an input, a field or a cell.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// A text while somebody edits it.
struct EditedText {
  std::string text;
  int from = 0, to = 0;  // the marked part; the cursor stands at its end
  bool isOver = false;   // a typed letter takes the place of the next one
  friend bool operator==(const EditedText&, const EditedText&) = default;
};

// Puts what was typed in place of the marked part. False when the text would get longer than `limit`; 0: any length.
bool PutTyped(EditedText& edited, std::string_view typed, int limit);

// Whether letters take the place of others, which the Insert key switches. Who has taken something out there, or has
// begun to type between two letters, goes on between them until he leaves the place.
class TypingOver {
 public:
  bool inserts = false;

  bool IsOver(const EditedText& place) const;
  void GoOnBetween(const EditedText& place) { between_ = place; }

 private:
  EditedText between_;
};

// The byte that parts the fields of a record is also the letter Š. While it does, what people type has an S for it:
// a name would cut its record in two.
constexpr char kLetterThatParts = '\x8A';
char SparingRecord(char typed, char fieldSeparator);
// The same for letters that a change has brought, such as the capitals that a mask makes. Both texts are as long.
void SpareRecord(std::string& after, std::string_view before, char fieldSeparator);

// A place for one line takes no line end: one inside becomes a blank, and one at the end goes. A tab, which would part the
// columns of a list, becomes a blank, too.
std::string AsTyped(std::string_view text, bool severalLines, char fieldSeparator);

// What a mask has refused stands behind the cursor, though nobody sees it: all that is typed next comes behind it and
// is refused as well. Else the digits on both sides of a refused point would join, and 2.5 would be 25. Backspace takes
// it back key by key, or all of it where nothing else stands. Who moves the cursor or changes the text has seen what
// stands there, and it is forgotten.
class RefusedKeys {
 public:
  bool Refuses(const EditedText& place);  // what is typed there now
  // A letter or a blank is no part of a number, and as good as not typed; nor is a sign where the mask itself parts
  // the digits.
  void Note(const EditedText& place, char refused, bool partsDigits);
  bool TakeBack(const EditedText& place);

 private:
  EditedText place_;
  int count_ = 0;
};

}  // namespace vlt
