// The string of a variable while T$=T$+FNLINE$(I) calls functions of the program.
//
// The string stays in the variable, so that the statement can append to it without a copy. A function may change the
// variable meanwhile, but the statement works with the old string: whoever changes it calls BeforeChange, which saves a
// copy first.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/variable.h"

namespace vlt {

class Interpreter;

// Shorter strings are copied sooner than held. A debug build holds all of them, and finds every change that has gone past
// BeforeChange.
#ifdef NDEBUG
inline constexpr size_t kWorthHolding = 1000;
#else
inline constexpr size_t kWorthHolding = 0;
#endif

class HeldText {
 public:
  HeldText(Interpreter& in, Variable& variable);
  ~HeldText();  // also if the functions have failed, and the variable is gone
  HeldText(const HeldText&) = delete;

  // Whether the variable still has the string.
  bool IsUnchanged() const;
  // Requires: it hasn't.
  const std::string& Saved() const { return *saved_; }

  static void Save(Interpreter& in, Variable& variable);

 private:
  Interpreter& in_;
  HeldText* const outer_;
  Variable& variable_;
  const std::weak_ptr<LifetimeToken> existence_;
  std::optional<std::string> saved_;
#ifndef NDEBUG
  const std::string before_;
#endif
};

// Requires a call before the string of a variable changes in any way but by LOCAL, which puts it aside as it is.
inline void BeforeChange(Interpreter& in, Variable& variable) {
  if (variable.flags & kHeld) [[unlikely]]
    HeldText::Save(in, variable);
}

}  // namespace vlt
