/*
 * Keeps the list of breakpoints and decides before a statement whether the program stops there.
 * Read turns a definition into a Point, and every change of the list ends in Watch, which connects
 * the list with the interpreter. From then on StopsBefore compares the place of each point with
 * the next statement and asks Holds about its condition. Find, Finds and DoubtOf only look up
 * places, to warn about definitions that may never apply. lastHit is an index into the list, so
 * removing points resets it.
 */
#include "host/debugger/breakpoints.h"

#include "base/bytes.h"
#include "base/text.h"
#include "builtins/program/programs.h"
#include "core/command_mode.h"
#include "core/stops.h"
#include "platform/path.h"

namespace vlt {
namespace {

constexpr std::string_view kEnding = ".bas";

}  // namespace

// Parses a definition. The expression after Change= and Test= extends to the end of the line.
bool Breakpoints::Read(std::string_view definition, Point& point) {
  constexpr size_t kWord = 4, kLongestName = 250, kLongestStatement = 40, kLongestExpression = 100;
  point.definition = definition;
  // Needed for an empty definition, too: the loop below wouldn't run at all and would accept it.
  if (definition.find('=') == definition.npos) return false;
  while (!definition.empty()) {
    const std::string_view word = TrimLeft(definition.substr(0, definition.find('=')));
    if (definition.find('=') == definition.npos) return false;
    definition.remove_prefix(definition.find('=') + 1);
    const bool isChange = BeginsIgnoringCase(word, "CHAN"),
               isTest = BeginsIgnoringCase(word, "TEST");
    if (isChange || isTest) {
      point.kind = isTest ? Point::kTest : Point::kChange;
      // Takes all that is left, so the expression may contain commas and equal signs:
      // "Program=orders.bas,Test=A=5" gives the expression "A=5". Change= or Test= must therefore
      // come last.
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
  // The point is read before it is stored, so an invalid definition leaves the list untouched.
  if (!Read(definition, *point)) return false;
  points_.push_back(point);
  Watch();
  return true;
}

// The index must be below Count(). Later points move down by one, so an old lastHit could mean
// another point.
void Breakpoints::Remove(size_t index) {
  points_.erase(points_.begin() + static_cast<ptrdiff_t>(index));
  lastHit = -1;
  Watch();
}

// Looks in the running programs and in the file, which an editor may have changed.
Breakpoints::Found Breakpoints::Find(const Point& point) const {
  Found found;
  const auto look = [&](const std::shared_ptr<Program>& program) {
    if (found.hasStatement || !program || !point.IsIn(*program)) return;
    // A program that matches but lacks the statement is remembered as well. This lets callers tell
    // a missing program from a missing line; the search still goes on for one that has both.
    found.program = program;
    found.hasStatement =
        point.statement.empty() || program->FindExactly(LineOf(point, *program)) != nullptr;
  };
  // Running programs come first, from the current level outwards. Only then is the file looked up,
  // by the given name and with the extension: "orders", then "orders.bas".
  for (const Level* level = in_.level.get(); level; level = level->caller.get())
    look(level->program);
  for (const std::string_view ending : {std::string_view(), kEnding})
    if (!found.hasStatement && !point.program.empty())
      CatchError(in_, [&] {
        look(ProgramsOf(in_).cache.FindText(in_, std::string(point.program).append(ending)));
      });
  return found;
}

bool Breakpoints::Finds(std::string_view program, std::string_view statement) const {
  if (in_.debugging->isElsewhere) return true;
  const Found found = Find({.program = std::string(program), .statement = std::string(statement)});
  return found.hasStatement || !found.program;
}

std::string Breakpoints::DoubtOf(std::string_view definition) const {
  Point point;
  if (in_.debugging->isElsewhere || !Read(definition, point)) return "";
  const std::string& expression = point.expression.source();
  if (const auto fault = TypedExpression::Fault(in_, expression); fault && !expression.empty())
    return expression + " is not valid from " + expression.substr(*fault) + " on";
  if (point.program.empty()) return "";  // any running program may have the statement
  const Found found = Find(point);
  if (!found.program) return "There is no program " + point.program + " so far";
  const std::string name(FileNamePart(found.program->path));
  if (found.hasStatement) {
    const std::string missing =
        expression.empty() ? "" : TypedExpression::NameMissingIn(*found.program, in_, expression);
    return missing.empty() ? "" : name + " doesn't contain " + missing;
  }
  // A label gives 0 here, which separates it from a line number.
  const int number = ToInt(point.statement);
  if (number == 0) return name + " has no label " + point.statement;
  const int next = found.program->LineAt(number).Number();
  return name + " has no line " + FormatLineNumber(number) +
         (next == kEndLine ? "" : ", the next one is " + FormatLineNumber(next));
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
    // The length has to fit in one byte, so a longer definition is cut. A single breakpoint
    // "Statement=40" is listed as the bytes 0, 0, 0, 1, 12 and then its 12 characters.
    const std::string_view text = std::string_view(point->definition).substr(0, kLongest);
    list += static_cast<char>(text.size());
    list += text;
  }
  return list;
}

bool Breakpoints::Point::IsIn(const Program& running) const {
  if (program.empty() || program == running.name || program == running.path) return true;
  std::string_view file = FileNamePart(running.path);
  // The extension is dropped only if the rest has the length of the wanted name: "orders" has 6
  // characters and "orders.bas" 10, so they match.
  if (EndsIgnoringCase(file, kEnding) && file.size() == program.size() + kEnding.size())
    file.remove_suffix(kEnding.size());
  // A definition with a folder has to equal the name or the path exactly, which was checked above.
  return FolderPart(program).empty() && EqualIgnoringCase(program, file);
}

int Breakpoints::LineOf(const Point& point, const Program& program) {
  if (point.statement.empty() || !point.IsIn(program)) return 0;
  // A number is returned even if the program has no such line; Find checks that itself. For a
  // label, 0 also means that it wasn't found.
  if (const int number = ToInt(point.statement)) return number;
  const Line* line = program.FindLabel(MapBytes(point.statement, kUpperCase), 0);
  return line ? line->Number() : 0;
}

bool Breakpoints::Holds(Point& point) {
  if (point.kind == Point::kAlways) return true;
  const TypedExpression::Result now = point.expression.Evaluate(in_);
  // An expression that has no value at this place neither stops the program nor replaces the last
  // value.
  if (now.state != TypedExpression::kValue) return false;
  if (point.kind == Point::kTest) return now.isTrue;
  // The first value is only recorded. For the values 5, 5, 7 the results are false, false, true.
  // The exchange stands before hadLast in the condition because it must run in any case.
  const bool hadLast = std::exchange(point.hasLast, true);
  return std::exchange(point.last, now.text) != now.text && hadLast;
}

bool Breakpoints::StopsBefore(const Step& next) {
  // A condition may call a program; its statements must not start another check.
  if (in_.debugging->evaluates) return false;
  const Program& program = *next.line->program;
  for (size_t i = 0; i < points_.size(); ++i) {
    // This copy keeps the point alive if its own condition removes it from the list. For the same
    // reason the size is read again in each round.
    const std::shared_ptr<Point> point = points_[i];
    const bool isHere = point->statement.empty() ? point->IsIn(program)
                                                 : LineOf(*point, program) == next.line->Number();
    // The place is checked first, so a condition is evaluated only where its breakpoint applies.
    // The first hit in the order of the list ends the search.
    if (!isHere || !Holds(*point)) continue;
    lastHit = static_cast<int>(i);
    isNewHit = true;
    return true;
  }
  return false;
}

// RUN: only what a program changes from here on counts as a change.
void Breakpoints::TakeValues(bool begins) {
  // Goes through a copy, since Holds may run a program that changes the list.
  for (const std::shared_ptr<Point>& point : std::vector(points_)) {
    if (point->kind != Point::kChange) continue;
    if (begins) point->hasLast = false;
    // Called only to record the present value; the result doesn't matter. A point with a statement
    // records its first value when that statement is reached.
    if (point->statement.empty() && point->IsIn(*in_.level->program)) Holds(*point);
  }
}

// Breakpoints with a line are checked by that line itself, all others before every statement.
void Breakpoints::Watch() {
  Debugging& debugging = *in_.debugging;
  if (debugging.isElsewhere) return;
  // Withdrawn first and requested again below only if a point without a statement is left, so that
  // other programs don't pay for a check before every statement.
  in_.pending &= ~kPendingBreakpoints;
  if (!debugging.stops) {  // set only once, since one of the two functions may be running
    debugging.stops = [this](const Step& next) { return StopsBefore(next); };
    debugging.valuesStand = [this](bool begins) { TakeValues(begins); };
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
