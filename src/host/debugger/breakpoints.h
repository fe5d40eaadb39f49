// Breakpoints. A definition is a line of text:
//
//     Program=orders.bas,Statement=40,Test=A>5        if the expression is true there
//     Program=orders.bas,Change=TOTAL                 if the value has changed since the last check
//
// The extension .bas may be left out. Without a program, the breakpoint applies to all programs;
// without a statement, to every line; without a condition, always. The first four letters of each
// keyword are enough.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "host/debugger/typed_expression.h"

namespace vlt {

class Breakpoints {
 public:
  explicit Breakpoints(Interpreter& in) : in_(in) {}

  // Returns false if the definition is invalid.
  bool Add(std::string_view definition);
  static bool MakesSense(std::string_view definition) {
    Point point;
    return Read(definition, point);
  }
  // Returns a warning if a valid definition may never stop a program, else an empty string.
  std::string DoubtOf(std::string_view definition) const;
  void Remove(size_t index);
  // Returns true if there is such a place, or if the program isn't found: it may be created later,
  // or be in another folder. Always returns true if the programs run on another machine.
  bool Finds(std::string_view program, std::string_view statement) const;
  void Clear();
  size_t Count() const { return points_.size(); }
  const std::string& At(size_t index) const { return points_[index]->definition; }

  // Returns the list in the format of FIN(0,"*BreakList"): two zeros, the number of breakpoints in
  // two bytes, and each definition after its length.
  std::string List() const;
  // Index of the breakpoint that has stopped the program last; -1: none.
  int lastHit = -1;
  bool isNewHit = false;  // true until it has been shown

 private:
  struct Point {
    std::string definition, program, statement;
    enum { kAlways, kChange, kTest } kind = kAlways;
    TypedExpression expression{""};
    std::string last;
    bool hasLast = false;

    bool IsIn(const Program& running) const;
  };
  static bool Read(std::string_view definition, Point& point);
  static int LineOf(const Point& point, const Program& program);  // 0: not in this program
  struct Found {
    std::shared_ptr<Program> program;  // null: there is no such program
    bool hasStatement = false;
  };
  Found Find(const Point& point) const;
  bool Holds(Point& point);
  void TakeValues(bool begins);
  bool StopsBefore(const Step& next);
  void Watch();

  Interpreter& in_;
  // Shared, since a program called by a condition may change the list.
  std::vector<std::shared_ptr<Point>> points_;
};

}  // namespace vlt
