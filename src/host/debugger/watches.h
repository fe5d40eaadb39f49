// Expressions whose values a developer wants to see, and the lines that show them.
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

  // Works them out. True when a line has changed.
  bool Refresh();
  std::vector<std::string> Lines() const;
  int OwnerOf(size_t line) const;  // the expression that a line belongs to; -1: none

  const std::vector<std::string>& LinesAt(size_t index) const { return all_[index]->lines; }
  void SetLines(size_t index, std::vector<std::string> lines) {
    all_[index]->lines = std::move(lines);
  }

  int partSize = 0;  // longer texts are shown in parts; 0: whole

  // As FIN(0,"*WatchList") gives them: a zero, the size of parts, and each behind its length.
  std::string List() const;

 private:
  struct Watch {
    TypedExpression expression;
    std::vector<std::string> lines;
  };
  std::vector<std::string> LinesOf(Watch& watch);

  Interpreter& in_;
  std::vector<std::shared_ptr<Watch>> all_;  // what one calls may change the list
};

}  // namespace vlt
