// Statements in the manual about the program must be true.
#include <gtest/gtest.h>

#include <filesystem>
#include <regex>

#include "core/code.h"
#include "core/lexicon_file.h"
#include "core/step.h"
#include "host/session.h"

namespace vlt {
namespace {

// The reference marks every statement that isn't implemented.
TEST(Documents, KnowWhatGivesError99) {
  Interpreter in;
  RegisterModules(in);
  constexpr int kPrefix = 149;  // prefix of statements whose token has two bytes
  for (int i = 1; i < 512; ++i) {
    const bool isLong = i >= 256;
    if (!isLong && (i == kPrefix || !(kTokenClasses[i] & kStatementToken))) continue;
    const Token statement = static_cast<Token>(isLong ? Two(kPrefix, i & 0xFF) : i);
    std::string code = {0, 0};
    if (isLong) code += static_cast<char>(kPrefix);
    code += static_cast<char>(i);
    Line line(code + "\xFF", in.level->program.get());

    // Statements for which the core creates its own steps have no handler, or fail here because
    // they have no operands.
    const bool isBuilt = IsBuilt(in.handlers, statement, Token::None);
    if (isBuilt && in.handlers.Statement(statement, Token::None)) continue;
    std::optional<Error> failed = CatchError(in, [&] {
      const Step* step = StepAt(in, line, line.FirstToken());
      Cursor c(in, line, line.FirstToken());
      if (step->handler) step->handler(in, c);
    });
    EXPECT_EQ(failed != Error::NotAvailable, isBuilt) << i;
  }
}

TEST(Documents, NameFilesThatAreThere) {
  static const std::regex kPath("`([a-z_0-9]+/[a-z_0-9/]*(\\.[a-z]+)?)`");
  for (const char* document :
       {"README.md", "docs/architecture.md", "docs/core.md", "docs/developing.md"}) {
    const std::string text = ProjectFile(document);
    for (std::sregex_iterator i(text.begin(), text.end(), kPath), end; i != end; ++i) {
      const std::string path = (*i)[1];
      const bool exists = std::filesystem::exists(ProjectPath(path)) ||
                          std::filesystem::exists(ProjectPath("src/" + path));
      EXPECT_TRUE(exists || path.starts_with("build/")) << document << " names " << path;
    }
  }
}

}  // namespace
}  // namespace vlt
