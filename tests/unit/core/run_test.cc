/*
 * Programs are stored as ready code bytes, without the compiler, and run from their first line to
 * the end. Afterwards the variables and the error state show which statements were executed.
 * Variables are found by lower-case names although the code has capitals.
 */
#include <gtest/gtest.h>

#include <new>

#include "core/control.h"
#include "core/interpreter.h"

namespace vlt {
namespace {

std::string Code(std::initializer_list<int> bytes) {
  std::string code;
  for (int b : bytes) code += static_cast<char>(b);
  return code;
}

TEST(Run, CountsInALoop) {
  Interpreter in;
  Program& p = *in.level->program;
  p.Store(Code({0,  10, 178, 1, 1, 'I', 39,   11,   0,    1,
                67, 3,  0,   0, 0, 0,   0x98, 0x96, 0x80, 255}));  // 10000000
  p.Store(Code({0, 20, 1, 1, 'A', 39, 1, 1, 'A', 45, 1, 1, 'I', 255}));
  p.Store(Code({0, 30, 194, 1, 1, 'I', 255}));
  p.Store(Code({0, 40, 181, 1, 1, 'A', 43, 11, 0, 0, 1, 1, 'B', 39, 11, 0, 7, 255}));
  RunStatements(in, FirstStep(in, p.LineAt(0)));
  EXPECT_EQ(FindVariable(in, Kind::Number, "a").number.mantissa, 50000005000000);
  EXPECT_EQ(FindVariable(in, Kind::Number, "b").number.mantissa, 7);
}

TEST(Run, MemoryThatTheSystemRefusesIsAnErrorLikeAnyOther) {
  Interpreter in;
  in.handlers.Set(Token::Wait, [](Interpreter&, Cursor&) { throw std::bad_alloc(); });
  Program& p = *in.level->program;
  p.Store(Code({0, 10, 219, 7, 0, 30, 255}));  // SETERR 30
  p.Store(Code({0, 20, 229, 11, 0, 1, 255}));  // WAIT 1
  p.Store(Code({0, 30, 1, 1, 'A', 39, 11, 0, 1, 255}));
  RunStatements(in, FirstStep(in, p.LineAt(0)));
  EXPECT_EQ(in.errors.info->number, static_cast<int>(Error::Memory));
  EXPECT_EQ(FindVariable(in, Kind::Number, "a").number.mantissa, 1);
}

}  // namespace
}  // namespace vlt
