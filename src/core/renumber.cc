/*
 * Renumbers compiled lines in two phases that share the table changes_. Plan chooses a new number
 * for each line in the range and checks it against the lines outside, without altering any line.
 * Only if it succeeds does Apply rewrite the references in the whole program, set the new numbers
 * and restore the order. The table has an extra entry at each end for the borders of the range, so
 * that a reference to a missing line can be placed between two neighbours.
 */
#include "core/renumber.h"

#include <algorithm>
#include <optional>

#include "base/characters.h"
#include "base/error.h"

namespace vlt {
namespace {

int NumberOf(const std::string& line) {
  return ReadBig<uint16_t>(line.data());
}

// Number that the remark at the start of a line asks for.
struct Wish {
  int value = 0;
  bool multiple = false;
  // 0 if the remark names no step.
  int step = 0;
};

std::optional<Wish> ReadWish(const std::string& line) {
  const uint8_t* begin = reinterpret_cast<const uint8_t*>(line.data());
  const uint8_t* end = begin + line.size() - 1;
  const uint8_t* at = begin + 2;
  if (at < end) at = SkipLabel(at, end);
  if (at >= end || !(IsAt(at, Token::Rem) || IsAt(at, Token::Remark))) return {};
  ++at;
  auto readDigits = [&](bool& multiple) {
    std::optional<int> value;
    for (; at < end; ++at) {
      if (*at == '^' && !multiple)
        multiple = true;
      else if (IsDigit(*at))
        value = std::min(value.value_or(0) * 10 + *at - '0', 65000);
      else
        break;
    }
    return value;
  };
  while (at < end && *at == ' ') ++at;
  Wish wish;
  std::optional<int> value = readDigits(wish.multiple);
  if (!value) return {};
  wish.value = *value;
  if (at < end && *at == ',') {
    ++at;
    bool isMultiple = true;  // a second ^ has no meaning
    wish.step = readDigits(isMultiple).value_or(0);
  }
  return wish;
}

struct Change {
  int before;
  int now;
  int next;  // number that the following line would get
};

class Renumberer {
 public:
  Renumberer(std::vector<std::string>& lines, const Renumbering& how) : lines_(lines), how_(how) {
    auto below = [](const std::string& line, int number) { return NumberOf(line) < number; };
    begin_ = std::lower_bound(lines.begin(), lines.end(), how.first, below) - lines.begin();
    end_ = std::lower_bound(lines.begin(), lines.end(), how.last + 1, below) - lines.begin();
  }

  bool IsEmpty() const { return begin_ == end_; }

  // Returns false if there is no number for a line, which `result` then names.
  bool Plan(RenumberedProgram& result);
  void Apply(RenumberedProgram& result);

 private:
  int MendedReference(int number) const;

  std::vector<std::string>& lines_;
  const Renumbering& how_;
  // Indexes of the range in lines_, with end_ excluded.
  size_t begin_, end_;
  std::vector<Change> changes_;
};

bool Renumberer::Plan(RenumberedProgram& result) {
  int before = begin_ > 0 ? NumberOf(lines_[begin_ - 1]) : 0;
  // This border entry stands for the line before the range, and passes the start number to the
  // first line.
  changes_.push_back({before, before, how_.start});
  int step = how_.step;
  bool keep = false;
  for (size_t i = begin_; i < end_; ++i) {
    int old = NumberOf(lines_[i]);
    int previous = changes_.back().now;
    int number = changes_.back().next;
    if (std::optional<Wish> wish = ReadWish(lines_[i])) {
      int value = wish->value;
      // Takes the next multiple above the previous number: for ^100, 230 leads to 300, and 300
      // leads to 400.
      if (wish->multiple && value > 0) value = (previous / value + 1) * value;
      // Stays in force for the following lines until one asks for a number other than 0.
      keep = value == 0;
      if (!keep) {
        step = how_.step;
        if (value <= kLastLine && value > previous)
          number = value;
        else
          result.refused.push_back(number);
      }
      // Comes after the reset above, so that the remark's own step wins.
      if (wish->step) step = wish->step;
    }
    if (keep) number = old;
    // A kept number fails if the lines before it have already reached or passed it.
    if (number > kLastLine || (keep && number <= previous)) {
      result.stuck = old;
      return false;
    }
    // The cap of 65000 makes a following line that takes this number fail the check above, and
    // still fits the two bytes of a reference.
    changes_.push_back({old, number, std::min(number + step, kLastLine + 1)});
  }

  // The new numbers must be free.
  for (size_t i = 0; i < lines_.size(); ++i) {
    if (i == begin_) i = end_;
    if (i == lines_.size()) break;
    int taken = NumberOf(lines_[i]);
    // Skips the first entry, whose number belongs to a line outside the range and would collide
    // with itself.
    auto change = std::lower_bound(changes_.begin() + 1, changes_.end(), taken,
                                   [](const Change& c, int number) { return c.now < number; });
    if (change == changes_.end() || change->now != taken) continue;
    result.stuck = change->before;
    return false;
  }
  int behind = end_ < lines_.size() ? NumberOf(lines_[end_]) : kLastLine + 1;
  // Added only after the check for free numbers, because it can carry the number of the line
  // behind the range, which would seem taken.
  changes_.push_back({behind, std::max(changes_.back().next, behind), 0});
  return true;
}

void Renumberer::Apply(RenumberedProgram& result) {
  for (std::string& line : lines_)
    ChangeReferences(line, [this](int number) { return MendedReference(number); });
  for (size_t i = begin_; i < end_; ++i) {
    const Change& change = changes_[i - begin_ + 1];
    WriteBig<uint16_t>(lines_[i].data(), change.now);
    result.numbers.emplace_back(change.before, change.now);
  }
  std::stable_sort(lines_.begin(), lines_.end(), [](const std::string& a, const std::string& b) {
    return NumberOf(a) < NumberOf(b);
  });
}

// Returns the new number for a reference. If the line doesn't exist, the reference stays between
// the same two lines.
int Renumberer::MendedReference(int number) const {
  if (number < how_.first || number > how_.last) return number;
  auto entry = std::lower_bound(changes_.begin() + 1, changes_.end(), number,
                                [](const Change& c, int wanted) { return c.before < wanted; });
  if (entry == changes_.end()) return number;
  if (entry->before == number) return entry->now;
  const Change& before = entry[-1];
  if (number > before.now && number < entry->now) return number;
  if (before.next < entry->now) return before.next;
  return entry->now - (entry->now - before.now) / 2;
}

}  // namespace

RenumberedProgram Renumber(std::vector<std::string> lines, const Renumbering& how) {
  // The new numbers must ascend, since Plan searches them by bisection.
  if (how.step <= 0) Fail(Error::Range);
  RenumberedProgram result;
  Renumberer renumberer(lines, how);
  if (!renumberer.IsEmpty() && renumberer.Plan(result)) renumberer.Apply(result);
  result.lines = std::move(lines);
  return result;
}

}  // namespace vlt
