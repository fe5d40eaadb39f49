#include "host/terminal/input_mask.h"

#include <algorithm>
#include <charconv>

#include "base/error.h"
#include "base/number_text.h"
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
    if (i + 1 < mask.size() && mask[i + 1] == '(') {
      const char* digits = mask.data() + i + 2;
      size_t number = 0;
      auto end = std::from_chars(digits, mask.data() + mask.size(), number);
      if (end.ptr > digits && end.ptr < mask.data() + mask.size() && *end.ptr == ')') {
        count = number;
        i = static_cast<size_t>(end.ptr - mask.data());
      }
    }
    if (count > kLongest - places_.size()) Fail(Error::Length);
    places_.insert(places_.end(), count, place);
  }
}

std::optional<char> InputMask::Accept(size_t place, char c) const {
  char kind = places_[place].kind;
  if (kind == 'C') kind = 'A';
  if (kind == 'c') kind = 'a';
  std::string taken;
  if (kind == 0 || ApplyStringMask({&c, 1}, {&kind, 1}, taken)) return std::nullopt;
  return taken.front();
}

char InputMask::Empty(size_t place) const {
  switch (places_[place].kind) {
    case 0:
      return places_[place].fixed;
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
}

bool NumberMaskAccepts(const Arithmetic& a, std::string_view mask, std::string_view text) {
  if (text.starts_with('-')) {
    bool signPlace = mask.find_first_of("-+(") != mask.npos || mask.find("CR") != mask.npos ||
                     mask.find("DR") != mask.npos;
    if (!signPlace) return false;
    text.remove_prefix(1);
  }
  size_t point = text.find(a.point);
  if (point != text.npos) {
    size_t maskPoint = std::min(mask.find_first_of(".!"), mask.size());
    auto isPlace = [](char c) { return c == '#' || c == '0'; };
    auto places =
        std::count_if(mask.begin() + static_cast<ptrdiff_t>(maskPoint), mask.end(), isPlace);
    if (places == 0 || text.size() - point - 1 > static_cast<size_t>(places)) return false;
  }
  if (text.empty() || text == std::string_view(&a.point, 1)) return true;
  Number number;
  std::string shown;
  return text.find_first_not_of("0123456789" + std::string(1, a.point)) == text.npos &&
         ParseNumber(a, text, number) && FormatNumberMask(a, number, mask, shown);
}

}  // namespace vlt
