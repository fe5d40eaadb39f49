/*
 * Checks how compiled statements are walked through without being run. SkipOperand steps over one
 * operand with its brackets, indexes and arguments, while SkipStatement and FindErrClause work on
 * whole statements. All of them get the end of the code as a limit.
 */
#include "core/code.h"

#include <gtest/gtest.h>

#include <vector>

#include "base/error.h"

namespace vlt {
namespace {

using Bytes = std::vector<uint8_t>;

TEST(Code, SkipsOperandsWithAllThatBelongsToThem) {
  // In "&&" the two bytes 38 are text, but 38 is also the code of a closing bracket. Only the
  // length 0, 2 before them shows that the brackets are closed by the two that follow.
  struct {
    const char* what;
    Bytes code;  // the code that must remain begins with 99
  } cases[] = {
      {"A[B[1]](2,3)++",
       {1, 1, 65, 53, 1, 1, 66, 53, 11, 0, 1, 54, 54, 36, 11, 0, 38, 37, 11, 0, 3, 38, 35, 70, 99}},
      {"-(LEN(\"&&\"))", {46, 36, 100, 5, 0, 2, 38, 38, 38, 38, 99}},
      {"IND(1,KEY=\"&\")", {95, 36, 11, 0, 1, 139, 5, 0, 1, 38, 38, 99}},
      {"DIM(READ MAX(A),2)", {72, 87, 204, 123, 1, 1, 65, 37, 11, 0, 2, 38, 99}},
      {"KEY_CODE(READ MAX(1),2)", {72, 97, 204, 123, 11, 0, 1, 38, 37, 11, 0, 2, 38, 99}},
      {"'CYAN'", {12, 36, 99}},
      {"FNA", {88, 1, 1, 65, 99}},
      {"H'Item(1)'Name$", {250, 1, 72, 1, 1, 73, 36, 11, 0, 1, 38, 248, 2, 1, 78, 99}},
      {"H'*", {250, 1, 72, 248, 47, 99}},
      {"H'[3]A'B", {250, 1, 72, 53, 11, 0, 3, 54, 250, 1, 65, 1, 1, 66, 99}},
  };
  for (auto& c : cases) {
    const uint8_t* end = c.code.data() + c.code.size();
    EXPECT_EQ(SkipOperand(c.code.data(), end), end - 1) << c.what;
  }
}

TEST(Code, FindsTheErrClauseOfTheStatementItself) {
  // CALL LEN("",ERR=1),A{1}[2],ERR=2 ; GOTO 3
  Bytes code = {152, 100, 5,  0,  0, 136, 7,  0,   1, 38, 37, 1,  1,   65, 55, 11, 0,
                1,   56,  53, 11, 0, 2,   54, 136, 7, 0,  2,  64, 180, 7,  0,  3,  255};
  const uint8_t* end = code.data() + code.size();
  // The first 136, at offset 5, belongs to LEN and must be passed over; the one of CALL is at 24.
  // The statement ends at 28, and the GOTO from 29 on has no such clause.
  EXPECT_EQ(FindErrClause(code.data(), end), code.data() + 24);
  EXPECT_EQ(SkipStatement(code.data(), end), code.data() + 28);
  EXPECT_EQ(FindErrClause(code.data() + 29, end), nullptr);
}

TEST(Code, DamagedCodeRaisesAnError) {
  // Lengths that reach beyond the end, such as 65535 with one byte left, brackets that are never
  // closed and operators without an operand must raise an error instead of reading on.
  for (const Bytes& code : {Bytes{1, 5, 65}, Bytes{5, 255, 255, 1}, Bytes{36, 11, 0, 1}, Bytes{46},
                            Bytes{72}, Bytes{250, 1, 65, 255}, Bytes{11, 0}}) {
    EXPECT_THROW(SkipOperand(code.data(), code.data() + code.size()), ValueError);
  }
}

}  // namespace
}  // namespace vlt
