// Where programs are to stop. A definition is a line of text:
//
//     Program=orders.bas,Statement=40,Test=A>5        when that is true there
//     Program=orders.bas,Change=TOTAL                 when it has another value than at the last look
//
// The ending .bas may be left out. Without a program it holds in all, without a statement everywhere, without a
// condition always. Four letters of a word are enough.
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

  // False for what makes no sense.
  bool Add(std::string_view definition);
  static bool MakesSense(std::string_view definition) {
    Point point;
    return Read(definition, point);
  }
  // What people should know of a definition that makes sense, but may never stop a program; else empty.
  std::string DoubtOf(std::string_view definition) const;
  void Remove(size_t index);
  // Whether there is such a place. A program that is not found may still come, or lie in another folder.
  bool Finds(std::string_view program, std::string_view statement) const;
  void Clear();
  size_t Count() const { return points_.size(); }
  const std::string& At(size_t index) const { return points_[index]->definition; }

  // As FIN(0,"*BreakList") gives them: two zeros, their number in two bytes, and each behind its length.
  std::string List() const;
  // The one at which the program has stopped last; -1: none.
  int lastHit = -1;
  bool isNewHit = false;  // until somebody has shown it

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
  static int LineOf(const Point& point, const Program& program);  // 0: none there
  struct Found {
    std::shared_ptr<Program> program;  // null: none of that name
    bool hasStatement = false;
  };
  Found Find(const Point& point) const;
  bool Holds(Point& point);
  void TakeValues(bool begins);
  bool StopsBefore(const Step& next);
  void Watch();

  Interpreter& in_;
  std::vector<std::shared_ptr<Point>> points_;  // what a condition calls may change the list
};

}  // namespace vlt
