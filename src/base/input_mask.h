// A mask that guides the typing of a text: which character may stand where.
//
//     0      a digit                     A a    a letter; the capital makes capitals
//     Z z    a letter or digit           X x    any character
//     C c    as A and a, shown as X while empty
//     \c     c itself                    c(n)   c, n times
//
// Every other character stands in the field from the start. Numbers have masks of another kind
// (number_field.h).
//
// The contents of such a field are a text as long as the mask, with zero bytes in its empty places.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

class InputMask {
 public:
  static constexpr size_t kLongest = 128;

  explicit InputMask(std::string_view mask);  // Error::Length when it is too long

  std::string EmptyField() const { return std::string(places_.size(), '\0'); }
  // Whether a key there would part a number: digits stand in front, and more can follow.
  bool IsWithinDigits(size_t cursor) const {
    const auto isDigit = [this](size_t place) { return places_[place].kind == '0'; };
    return cursor > 0 && cursor <= places_.size() && isDigit(cursor - 1) &&
           (cursor == places_.size() || isDigit(cursor));
  }

  bool IsFull(const std::string& field) const;  // nothing can be typed behind what stands there

  // The keys. Each gives false when it has no effect, and passes over the mask's own characters. One of those may also be
  // typed at its place. Who stands behind all that is typed goes on there, however far to the right he sees the cursor.
  bool Type(std::string& field, size_t& cursor, char c) const;
  bool Delete(std::string& field, size_t& cursor) const;
  bool Backspace(std::string& field, size_t& cursor) const;

  // The field as a whole line fills it, typed with or without the mask's own characters. Nothing
  // when the mask refuses it.
  std::optional<std::string> Fill(std::string_view line) const;

  // Behind the last typed place. What is shown from there on is only a hint.
  static size_t TypedEnd(std::string_view field) { return field.find_last_not_of('\0') + 1; }

  // What a program gets: all that is shown up to there, without the mask's own characters. And the way back.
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
