/*
 * Parses a mask into a list of places and applies it to a field, a string with one byte per place
 * in which zero means empty. The object keeps no field or cursor: callers own both and pass them
 * to the key functions. Type() handles one key and Put() a whole text; Fill() and FieldOf() try
 * Put() first and then type the text key by key.
 */
#include "base/input_mask.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "base/error.h"
#include "base/text.h"

namespace vlt {

InputMask::InputMask(std::string_view mask) {
  constexpr std::string_view kKinds = "0AaZzXxCc";
  for (size_t i = 0; i < mask.size(); ++i) {
    bool quoted = mask[i] == '\\' && i + 1 < mask.size();
    if (quoted) ++i;
    char c = mask[i];
    Place place = quoted || kKinds.find(c) == kKinds.npos ? Place{0, c} : Place{c, ' '};
    size_t count = 1;
    // A "(" that doesn't begin a complete count is an ordinary character: 0(3) gives three digits,
    // but 0() gives a digit and two fixed characters.
    if (i + 1 < mask.size() && mask[i + 1] == '(') {
      const char* digits = mask.data() + i + 2;
      size_t number = 0;
      auto end = std::from_chars(digits, mask.data() + mask.size(), number);
      if (end.ptr > digits && end.ptr < mask.data() + mask.size() && *end.ptr == ')') {
        count = number;
        i = static_cast<size_t>(end.ptr - mask.data());
      }
    }
    // places_ never exceeds kLongest, so the subtraction can't wrap, whereas adding a huge count
    // to the size could.
    if (count > kLongest - places_.size()) Fail(Error::Length);
    places_.insert(places_.end(), count, place);
  }
}

size_t InputMask::NextTyped(size_t place) const {
  while (place < places_.size() && !IsTyped(place)) ++place;
  return place;
}

bool InputMask::IsFull(const std::string& field) const {
  return NextTyped(TypedEnd(field)) == places_.size();
}

// Returns the character in the form that the place requires, or nothing if the place refuses it.
std::optional<char> InputMask::Accept(size_t place, char c) const {
  char kind = places_[place].kind;
  if (kind == 'C') kind = 'A';
  if (kind == 'c') kind = 'a';
  std::string taken;
  if (kind == 0 || ApplyStringMask({&c, 1}, {&kind, 1}, taken)) return std::nullopt;
  return taken.front();
}

bool InputMask::Type(std::string& field, size_t& cursor, char c) const {
  const size_t before = std::exchange(cursor, std::min(cursor, TypedEnd(field)));
  // The mask's own characters come first. In 00/00 after 12, the cursor is at 3 but is pulled back
  // to 2, so a typed / matches there and moves it to 3 again. If later digits are present it stays
  // at 3, and the last loop finds the / behind it.
  for (size_t i = cursor; i < places_.size() && !IsTyped(i); ++i) {
    if (places_[i].fixed != c) continue;
    cursor = i + 1;
    return true;
  }
  size_t place = NextTyped(cursor);
  if (std::optional<char> accepted = place < places_.size() ? Accept(place, c) : std::nullopt) {
    field[place] = *accepted;
    cursor = NextTyped(place + 1);
    return true;
  }
  // The cursor may have skipped the character already.
  for (size_t i = cursor; i > 0 && !IsTyped(i - 1); --i)
    if (places_[i - 1].fixed == c) return true;
  cursor = before;
  return false;
}

bool InputMask::Delete(std::string& field, size_t& cursor) const {
  if (cursor >= places_.size() || !IsTyped(cursor) || field[cursor] == '\0') return false;
  // Later characters don't move up, since each was accepted for its own place.
  field[cursor] = '\0';
  return true;
}

bool InputMask::Backspace(std::string& field, size_t& cursor) const {
  // In 00/00 with 123 typed and the cursor at 3, this steps back over the / and clears the 2 at
  // place 1.
  size_t place = std::min(cursor, TypedEnd(field));
  while (place > 0 && !IsTyped(place - 1)) --place;
  if (place == 0) return false;
  cursor = place - 1;
  field[cursor] = '\0';
  return true;
}

// A blank leaves its place empty, unless more characters follow: then it is kept.
std::optional<std::string> InputMask::Put(std::string_view text, bool asShown) const {
  std::string field = EmptyField();
  size_t place = 0, end = 0;
  for (char c : text) {
    if (!asShown) place = NextTyped(place);
    if (place == places_.size()) return std::nullopt;
    if (std::optional<char> accepted = Accept(place, c)) {
      field[place] = *accepted;
      // Blanks that Accept() refuses don't advance `end`, so the final fill empties those at the
      // tail and keeps those between accepted characters.
      end = place + 1;
    } else if (c != (IsTyped(place) ? ' ' : places_[place].fixed)) {
      return std::nullopt;
    } else if (IsTyped(place)) {
      field[place] = ' ';
    }
    ++place;
  }
  std::fill(field.begin() + static_cast<std::ptrdiff_t>(end), field.end(), '\0');
  return field;
}

std::optional<std::string> InputMask::Fill(std::string_view line) const {
  // Put() needs the mask's own characters in the line here; typing key by key also takes 1234 for
  // 00/00.
  if (std::optional<std::string> field = Put(line, true)) return field;
  std::string field = EmptyField();
  size_t cursor = 0;
  for (char c : line)
    if (!Type(field, cursor, c)) return std::nullopt;
  return field;
}

std::optional<std::string> InputMask::FieldOf(std::string_view typed) const {
  std::optional<std::string> field = Put(typed, false);
  return field ? field : Fill(typed);
}

std::string InputMask::Typed(std::string_view field) const {
  // Starts from the shown text so that a gap yields its placeholder: 1, empty, 3 in the mask 000
  // gives 103.
  const std::string shown = Shown(field);
  std::string typed;
  for (size_t i = 0; i < TypedEnd(field); ++i)
    if (IsTyped(i)) typed += shown[i];
  return typed;
}

std::string InputMask::Shown(std::string_view field) const {
  auto empty = [](const Place& place) {
    switch (place.kind) {
      case 0:
        return place.fixed;
      case '0':
      case 'Z':
      case 'z':
        return '0';
      case 'C':
      case 'c':
        return 'X';
      default:
        return ' ';
    }
  };
  std::string shown(field);
  for (size_t i = 0; i < shown.size(); ++i)
    if (shown[i] == '\0') shown[i] = empty(places_[i]);
  return shown;
}

}  // namespace vlt
