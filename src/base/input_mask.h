// Input mask of a string: it decides which characters users can type at which place.
//
//     0      a digit                     A a    a letter; A, Z, X and C convert letters to upper case
//     Z z    a letter or digit           X x    any character
//     C c    as A and a, shown as X while empty
//     \c     c itself                    c(n)   c, n times
//
// All other characters are in the field from the start. Numbers have masks of another kind
// (number_field.h).
//
// The contents of such a field are a string as long as the mask, with zero bytes in the empty places.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

class InputMask {
 public:
  static constexpr size_t kLongest = 128;

  explicit InputMask(std::string_view mask);  // throws Error::Length if it is too long

  std::string EmptyField() const { return std::string(places_.size(), '\0'); }
  // Returns true if a key at the cursor would split a number: digits stand before it, and more can follow.
  bool IsWithinDigits(size_t cursor) const {
    const auto isDigit = [this](size_t place) { return places_[place].kind == '0'; };
    return cursor > 0 && cursor <= places_.size() && isDigit(cursor - 1) &&
           (cursor == places_.size() || isDigit(cursor));
  }

  bool IsFull(const std::string& field) const;  // no place is left after the last typed character

  // Keys. Each function returns false if the key has no effect. The cursor skips the mask's own
  // characters, but users may also type such a character at its place. If the cursor is anywhere
  // after the last typed character, Type() and Backspace() continue directly after that character.
  bool Type(std::string& field, size_t& cursor, char c) const;
  bool Delete(std::string& field, size_t& cursor) const;
  bool Backspace(std::string& field, size_t& cursor) const;

  // Returns the contents of the field after a user has typed a whole line, with or without the
  // mask's own characters. Returns nothing if the mask refuses the line.
  std::optional<std::string> Fill(std::string_view line) const;

  // Returns the place after the last typed character. Everything shown from there on is only a hint.
  static size_t TypedEnd(std::string_view field) { return field.find_last_not_of('\0') + 1; }

  // Returns the value for the program: what is shown up to TypedEnd(), without the mask's own
  // characters. FieldOf() converts such a value back.
  std::string Typed(std::string_view field) const;
  std::optional<std::string> FieldOf(std::string_view typed) const;

  std::string Shown(std::string_view field) const;

 private:
  struct Place {
    char kind;  // one of the letters above; 0 for a fixed character
    char fixed;
  };
  bool IsTyped(size_t place) const { return places_[place].kind != 0; }
  size_t NextTyped(size_t place) const;
  std::optional<char> Accept(size_t place, char c) const;
  std::optional<std::string> Put(std::string_view text, bool asShown) const;

  std::vector<Place> places_;
};

}  // namespace vlt
