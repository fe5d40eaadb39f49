// Every line that the grammar allows must be listed as it was meant.
#include "core/random_lines.h"

#include <gtest/gtest.h>

#include "core/compiler.h"
#include "core/lister.h"
#include "long_run.h"

namespace vlt {
namespace {

TEST(RandomLines, ListAsTheyWereMeant) {
  const int rounds = IsLongRun() ? 500 : 20;
  LineWriter writer;
  int good = 0, all = 0;
  for (int round = 0; round < rounds; ++round) {
    for (size_t form = 0; form < writer.Forms(); ++form, ++all) {
      const std::string line = writer.Line(form);
      const CompileResult first = CompileLine(&ShippedLexicon(), {}, line);
      if (first.error) continue;  // unsuitable kinds of values, or signs that join to a word
      ++good;
      const std::string listed = ListLine(ShippedLexicon(), {}, first.code);
      ASSERT_EQ(CompileLine(&ShippedLexicon(), {}, listed).code, first.code) << line << "\n"
                                                                             << listed;
    }
  }
  EXPECT_GT(good, all * 9 / 10);
}

}  // namespace
}  // namespace vlt
