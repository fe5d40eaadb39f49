// The string of a variable while T$=T$+FNLINE$(I) calls functions of the program.
//
// The string stays in the variable, so that the statement can append to it without a copy. A
// function may change the variable meanwhile, but the statement works with the old string. So code
// that changes a variable calls BeforeChange, which saves a copy first.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/variable.h"

namespace vlt {

class Interpreter;

// For shorter strings a copy is cheaper. A debug build holds all strings, and finds every change
// without a call of BeforeChange.
#ifdef NDEBUG
inline constexpr size_t kWorthHolding = 1000;
#else
inline constexpr size_t kWorthHolding = 0;
#endif

class StringSnapshot {
 public:
  StringSnapshot(Interpreter& in, Variable& variable);
  ~StringSnapshot();  // also if a function has failed and the variable no longer exists
  StringSnapshot(const StringSnapshot&) = delete;

  // Returns true if the variable still has the string.
  bool IsUnchanged() const;
  // Requires: IsUnchanged() is false.
  const std::string& Saved() const { return *saved_; }

  static void Save(Interpreter& in, Variable& variable);

 private:
  Interpreter& in_;
  StringSnapshot* const outer_;
  Variable& variable_;
  const std::weak_ptr<LifetimeToken> existence_;
  std::optional<std::string> saved_;
#ifndef NDEBUG
  const std::string before_;
#endif
};

// Call this before the string of a variable changes. Only LOCAL needn't, since it moves the string as it is.
inline void BeforeChange(Interpreter& in, Variable& variable) {
  if (variable.flags & kHeld) [[unlikely]]
    StringSnapshot::Save(in, variable);
}

}  // namespace vlt
