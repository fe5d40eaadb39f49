// Watches: expressions whose values a developer wants to see, and the lines that show them.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "host/debugger/typed_expression.h"

namespace vlt {

class Watches {
 public:
  explicit Watches(Interpreter& in) : in_(in) {}

  void Add(std::string_view expression);
  void Remove(size_t index);
  void Clear() { all_.clear(); }
  size_t Count() const { return all_.size(); }
  const std::string& At(size_t index) const { return all_[index]->expression.source(); }

  // Evaluates all expressions. Returns true if a line has changed.
  bool Refresh();
  std::vector<std::string> Lines() const;
  int OwnerOf(size_t line) const;  // index of the expression to which a line belongs; -1: none

  const std::vector<std::string>& LinesAt(size_t index) const { return all_[index]->lines; }
  void SetLines(size_t index, std::vector<std::string> lines) {
    all_[index]->lines = std::move(lines);
  }

  int partSize = 0;  // longer strings are split into parts of this size; 0: never

  // Returns the list in the format of FIN(0,"*WatchList"): a zero, the size of parts, and each
  // expression after its length.
  std::string List() const;

 private:
  struct Watch {
    TypedExpression expression;
    std::vector<std::string> lines;
  };
  std::vector<std::string> LinesOf(Watch& watch);

  Interpreter& in_;
  // Shared, since a program called by an expression may change the list.
  std::vector<std::shared_ptr<Watch>> all_;
};

}  // namespace vlt
