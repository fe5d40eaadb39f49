/*
 * Remembers a variable's text without copying it at first. The constructor marks the variable as
 * held, and Save() must be called before its text changes. Snapshots form a stack in the
 * interpreter, so they must end in reverse order.
 */
#include "core/string_snapshot.h"

#include <cassert>

#include "core/interpreter.h"

namespace vlt {
namespace {

std::weak_ptr<LifetimeToken> ExistenceOf(Variable& variable) {
  // The variable owns the token, so the weak pointer expires with it.
  if (!variable.existence) variable.existence = std::make_shared<LifetimeToken>();
  return variable.existence;
}

}  // namespace

StringSnapshot::StringSnapshot(Interpreter& in, Variable& variable)
    : in_(in),
      outer_(std::exchange(in.stringSnapshot, this)),
      variable_(variable),
      existence_(ExistenceOf(variable))
#ifndef NDEBUG
      ,
      before_(variable.text)
#endif
{
  variable.flags |= kHeld;
}

StringSnapshot::~StringSnapshot() {
  in_.stringSnapshot = outer_;
  // A variable that no longer exists must not be touched.
  if (!saved_ && !existence_.expired()) variable_.flags &= static_cast<uint8_t>(~kHeld);
}

bool StringSnapshot::IsUnchanged() const {
  assert(saved_ || variable_.text == before_);
  return !saved_;
}

void StringSnapshot::Save(Interpreter& in, Variable& variable) {
  variable.flags &= static_cast<uint8_t>(~kHeld);
  // Finds the innermost snapshot of this variable that has no copy yet.
  StringSnapshot* held = in.stringSnapshot;
  while (held && (&held->variable_ != &variable || held->saved_)) held = held->outer_;
  assert(held);
  if (held) held->saved_ = variable.text;
}

}  // namespace vlt
