// The reference marks every statement that nobody has built: it must be right about each of them.
#include <gtest/gtest.h>

#include "core/code.h"
#include "core/step.h"
#include "host/session.h"

namespace vlt {
namespace {

TEST(Statements, AreBuiltOrGiveError99) {
  Interpreter in;
  RegisterRooms(in);
  constexpr int kPrefix = 149;  // of statements with a token of two bytes
  for (int i = 1; i < 512; ++i) {
    const bool isLong = i >= 256;
    if (!isLong && (i == kPrefix || !(kTokenClasses[i] & kStatementToken))) continue;
    const Token statement = static_cast<Token>(isLong ? Two(kPrefix, i & 0xFF) : i);
    std::string code = {0, 0};
    if (isLong) code += static_cast<char>(kPrefix);
    code += static_cast<char>(i);
    Line line(code + "\xFF", in.level->program.get());

    // Those that the core makes steps of by itself fail here for want of operands, or have no handler.
    const bool isBuilt = IsBuilt(in.handlers, statement, Token::None);
    if (isBuilt && in.handlers.Statement(statement, Token::None)) continue;
    std::optional<Error> failed = Protected(in, [&] {
      const Step* step = StepAt(in, line, line.FirstToken());
      Cursor c(in, line, line.FirstToken());
      if (step->handler) step->handler(in, c);
    });
    EXPECT_EQ(failed != Error::NotAvailable, isBuilt) << i;
  }
}

}  // namespace
}  // namespace vlt
