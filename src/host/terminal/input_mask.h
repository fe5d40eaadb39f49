// A mask that guides typing: which character may stand where.
//
//     0      a digit                     A a    a letter; the capital makes capitals
//     Z z    a letter or digit           X x    any character
//     C c    as A and a, shown as X while empty
//     \c     c itself                    c(n)   c, n times
//
// Every other character stands in the field from the start. A mask with '#' is for a number
// (base/number_text.h).
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/number.h"

namespace vlt {

class InputMask {
 public:
  static constexpr size_t kLongest = 128;

  explicit InputMask(std::string_view mask);  // Error::Length when it is too long

  size_t size() const { return places_.size(); }
  bool IsTyped(size_t place) const { return places_[place].kind != 0; }
  // The character as it is to stand there; nothing when the mask refuses it.
  std::optional<char> Accept(size_t place, char c) const;
  // What an empty place shows.
  char Empty(size_t place) const;

 private:
  struct Place {
    char kind;  // one of the letters above; 0 for a fixed character
    char fixed;
  };
  std::vector<Place> places_;
};

// For a mask with '#': whether a number that begins with this text can still fit.
bool NumberMaskAccepts(const Arithmetic& a, std::string_view mask, std::string_view text);

}  // namespace vlt
