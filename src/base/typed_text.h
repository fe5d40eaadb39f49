// What people type or paste, on its way into an input, a field or a cell.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// The byte that parts the fields of a record is also the letter Š. While it does, what people type has an S for it:
// a name would cut its record in two.
constexpr char kLetterThatParts = '\x8A';
char SparingRecord(char typed, char fieldSeparator);
// The same for letters that a change has brought, such as the capitals that a mask makes. Both texts are as long.
void SpareRecord(std::string& after, std::string_view before, char fieldSeparator);

// A place for one line takes no line end: one inside becomes a blank, and one at the end goes.
std::string AsTyped(std::string_view text, bool severalLines, char fieldSeparator);

}  // namespace vlt
