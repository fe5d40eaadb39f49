#include "host/debugger/breakpoints.h"

#include <charconv>

#include "base/bytes.h"
#include "base/text.h"
#include "core/command_mode.h"
#include "core/stops.h"
#include "platform/path.h"

namespace vlt {

// What stands behind Change= and Test= goes on to the end of the line.
bool Breakpoints::Read(std::string_view definition, Point& point) {
  constexpr size_t kWord = 4, kLongestName = 250, kLongestStatement = 40, kLongestExpression = 100;
  point.definition = definition;
  if (definition.find('=') == definition.npos) return false;
  while (!definition.empty()) {
    const std::string_view word = TrimLeft(definition.substr(0, definition.find('=')));
    if (definition.find('=') == definition.npos) return false;
    definition.remove_prefix(definition.find('=') + 1);
    const bool isChange = BeginsIgnoringCase(word, "CHAN"),
               isTest = BeginsIgnoringCase(word, "TEST");
    if (isChange || isTest) {
      point.kind = isTest ? Point::kTest : Point::kChange;
      point.expression = TypedExpression(std::string(definition));
      return !definition.empty() && definition.size() <= kLongestExpression;
    }
    const std::string_view value = TrimRight(TakePart(definition, ","));
    if (word.size() < kWord) return false;
    if (BeginsIgnoringCase(word, "PROG") && value.size() <= kLongestName) {
      point.program = value;
    } else if (BeginsIgnoringCase(word, "STAT") && value.size() <= kLongestStatement) {
      point.statement = value;
    } else {
      return false;
    }
  }
  return true;
}

bool Breakpoints::Add(std::string_view definition) {
  const auto point = std::make_shared<Point>();
  if (!Read(definition, *point)) return false;
  points_.push_back(point);
  Watch();
  return true;
}

void Breakpoints::Remove(size_t index) {
  points_.erase(points_.begin() + static_cast<ptrdiff_t>(index));
  lastHit = -1;
  Watch();
}

bool Breakpoints::Finds(std::string_view program, std::string_view statement) const {
  if (in_.debugging->isElsewhere) return true;
  const Point point{.program = std::string(program), .statement = std::string(statement)};
  bool isLoaded = false;
  for (const Level* level = in_.level.get(); level; level = level->caller.get()) {
    if (!point.IsIn(*level->program)) continue;
    isLoaded = true;
    if (statement.empty() || level->program->FindExactly(LineOf(point, *level->program)))
      return true;
  }
  return !isLoaded;
}

void Breakpoints::Clear() {
  points_.clear();
  lastHit = -1;
  Watch();
}

std::string Breakpoints::List() const {
  constexpr size_t kLongest = 255;
  std::string list(2, '\0');
  AppendBig<uint16_t>(list, static_cast<uint16_t>(points_.size()));
  for (const auto& point : points_) {
    const std::string_view text = std::string_view(point->definition).substr(0, kLongest);
    list += static_cast<char>(text.size());
    list += text;
  }
  return list;
}

bool Breakpoints::Point::IsIn(const Program& running) const {
  return program.empty() || program == running.name || program == running.path ||
         (FolderPart(program).empty() && EqualIgnoringCase(program, FileNamePart(running.path)));
}

int Breakpoints::LineOf(const Point& point, const Program& program) {
  if (point.statement.empty() || !point.IsIn(program)) return 0;
  int number = 0;
  std::from_chars(point.statement.data(), point.statement.data() + point.statement.size(), number);
  if (number != 0) return number;
  const Line* line = program.FindLabel(MapBytes(point.statement, kUpperCase), 0);
  return line ? line->Number() : 0;
}

bool Breakpoints::Holds(Point& point) {
  if (point.kind == Point::kAlways) return true;
  const TypedExpression::Result now = point.expression.Evaluate(in_);
  if (now.state != TypedExpression::kValue) return false;
  if (point.kind == Point::kTest) return now.isTrue;
  const bool hadLast = std::exchange(point.hasLast, true);
  return std::exchange(point.last, now.text) != now.text && hadLast;
}

bool Breakpoints::StopsBefore(const Step& next) {
  if (in_.debugging->evaluates) return false;
  const Program& program = *next.line->program;
  for (size_t i = 0; i < points_.size(); ++i) {
    const std::shared_ptr<Point> point = points_[i];
    const bool isHere = point->statement.empty() ? point->IsIn(program)
                                                 : LineOf(*point, program) == next.line->Number();
    if (!isHere || !Holds(*point)) continue;
    lastHit = static_cast<int>(i);
    isNewHit = true;
    return true;
  }
  return false;
}

// Lines ask by themselves. What names no line is asked for before every statement.
void Breakpoints::Watch() {
  Debugging& debugging = *in_.debugging;
  if (debugging.isElsewhere) return;
  in_.pending &= ~kPendingBreakpoints;
  if (!debugging.stops) {  // else one of the two may be what runs
    debugging.stops = [this](const Step& next) { return StopsBefore(next); };
    debugging.stopsIn = [this](const Program& program) {
      std::vector<int> lines;
      for (const auto& point : points_)
        if (const int line = LineOf(*point, program)) lines.push_back(line);
      return lines;
    };
  }
  for (const auto& point : points_)
    if (point->statement.empty()) in_.Request(kPendingBreakpoints);
  PutStops(in_);
}

}  // namespace vlt
