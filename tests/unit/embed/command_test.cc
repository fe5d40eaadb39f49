// Results that a C program gets when it runs BASIC with varlenta.h.
#include <gtest/gtest.h>
#include <malloc.h>

#include <cstdlib>
#include <fstream>
#include <string>
#include <thread>

#include "embed/varlenta.h"

// Holds the one block through which a test talks to the interpreter. Each Do first releases what
// the last call left, then fills the block and runs it, so an answer can be read only until the
// next Do or Release. Tests that fill the block themselves must call Release before.
class CommandTest : public testing::Test {
 protected:
  int Do(uint32_t code, std::initializer_list<const char*> texts = {}) {
    Release();
    block.code = code;
    // The text is copied with strdup because Release gives it back with free. Release has set
    // count to 0, so the arguments fill up from the first.
    for (const char* text : texts) VltSetText(&block.arguments[block.count++], strdup(text));
    return VltCommand(&block);
  }
  // For commands on an object. The block keeps the name as a bare pointer, so the name must
  // outlive the call.
  int Do(uint32_t code, int32_t handle, const char* name,
         std::initializer_list<const char*> texts = {}) {
    Release();
    block.code = code;
    block.handle = handle;
    block.name = name;
    for (const char* text : texts) VltSetText(&block.arguments[block.count++], strdup(text));
    return VltCommand(&block);
  }
  // Turns an answer of whatever type into text, so that tests can compare strings. Floats get the
  // six decimals of std::to_string: 1/4 reads "0.250000". Strings are taken by their length and
  // not up to a zero byte.
  std::string Answer() const {
    if (block.answer.type == VLT_NONE) return "";
    if (block.answer.type == VLT_FLOAT) return std::to_string(block.answer.v.real);
    if (block.answer.type != VLT_STRING) return std::to_string(block.answer.v.integer);
    return {block.answer.v.text, static_cast<size_t>(block.answer.length)};
  }
  void Release() {
    // Arguments belong to the test and the answer to the interpreter, so they are freed in
    // different ways. Clearing the block comes last, since both steps still need its pointers,
    // types and count.
    for (int i = 0; i < block.count; ++i)
      if (block.arguments[i].type == VLT_STRING) free(block.arguments[i].v.text);
    block.code = VLT_FREE_ANSWER;
    VltCommand(&block);
    block = {};
  }
  ~CommandTest() override { Release(); }

  VltBlock block = {};
};

TEST_F(CommandTest, LinesAndExpressions) {
  struct Case {
    uint32_t code;
    const char* text;
    int done, type;
    const char* answer;
  };
  // The cases run in order in one interpreter: X is set by one line and read by the next. A failed
  // command returns 0 and puts its message into the answer as a string. QUIT, END and START must
  // fail with error 34, also inside IF or EXECUTE, or a line could end the program that runs it.
  for (const Case& c :
       {Case{VLT_EVALUATE, "1+2", 1, VLT_INTEGER, "3"},
        Case{VLT_EVALUATE, "1/4", 1, VLT_FLOAT, "0.250000"},
        Case{VLT_EVALUATE, "2^40", 1, VLT_FLOAT, "1099511627776.000000"},
        Case{VLT_EVALUATE, "\"a\"+\"b\"", 1, VLT_STRING, "ab"},
        Case{VLT_EVALUATE, "1+", 0, VLT_STRING, "<Invalid Expression>"},
        Case{VLT_EVALUATE, "1/0", 0, VLT_STRING, "<Invalid Expression>"},
        Case{VLT_EXECUTE, "X=7; Y$=\"seven\"", 1, VLT_STRING, "<Execute successful>"},
        Case{VLT_EVALUATE, "X", 1, VLT_INTEGER, "7"},
        Case{VLT_EXECUTE, "A=1/0", 0, VLT_STRING, "<Execute Error: 40>"},
        Case{VLT_EXECUTE, "A=1; QUIT", 0, VLT_STRING, "<Execute Error: 34>"},
        Case{VLT_EXECUTE, "IF A=1 THEN QUIT", 0, VLT_STRING, "<Execute Error: 34>"},
        Case{VLT_EXECUTE, "IF A=1 THEN END", 0, VLT_STRING, "<Execute Error: 34>"},
        Case{VLT_EXECUTE, "EXECUTE \"START\"", 0, VLT_STRING, "<Execute Error: 34>"},
        Case{VLT_EXECUTE, "PRIMT 1", 0, VLT_STRING, "<Execute Error: 20>"},
        Case{VLT_EXECUTE, "", 0, VLT_STRING, "<Length of Parameter is invalid>"},
        Case{VLT_GET_PARAMETER, "'PD", 1, VLT_INTEGER, "2"},
        Case{VLT_GET_PARAMETER, "P", 0, VLT_STRING, "<Length of Parameter is invalid>"},
        Case{1005, "x", 0, VLT_STRING, "<Function not yet implemented>"},
        Case{999, "x", 0, VLT_STRING, "<Command out of range: 999>"}}) {
    EXPECT_EQ(Do(c.code, {c.text}), c.done) << c.text;
    EXPECT_EQ(block.answer.type, c.type) << c.text;
    EXPECT_EQ(Answer(), c.answer) << c.text;
  }
}

// A server runs lines for months, so they must be freed.
TEST_F(CommandTest, LinesThatHaveRunTakeNoMemory) {
  // Each turn runs a direct line, a numbered one and an expression with a long string. The Release
  // at the end frees the last answer, so that it doesn't count as lost memory.
  const auto run = [&](int count) {
    for (int i = 0; i < count; ++i) {
      ASSERT_EQ(Do(VLT_EXECUTE, {"A=1; B$=\"x\""}), 1);
      ASSERT_EQ(Do(VLT_EXECUTE, {"10 PRINT A"}), 1);
      ASSERT_EQ(Do(VLT_EVALUATE, {"UPPER(DIM(1000,B$))"}), 1);
    }
    Release();
  };
  // The first turns let the interpreter set up what it keeps for good, so that only steady growth
  // is measured afterwards.
  run(100);
  const size_t before = mallinfo2().uordblks;
  run(1000);
  // 50,000 bytes over 1000 turns are 50 for each. Losing one string of 1000 bytes in each turn
  // would come to a million.
  EXPECT_LT(mallinfo2().uordblks, before + 50'000);
}

// Only the thread that has started the interpreter can end it, and never while it works.
TEST_F(CommandTest, OthersCannotEndIt) {
  // A must still be 7 at the end, which shows that the interpreter has survived both attempts to
  // end it.
  ASSERT_EQ(Do(VLT_EXECUTE, {"A=7"}), 1);
  std::thread([] { EXPECT_EQ(VltUnInitialize(), 0); }).join();
  ASSERT_EQ(Do(VLT_EXECUTE, {"L$=ENV(\"VLT_BUILD\")+\"/tests/libuser_library.so\""}), 1);
  // 52 means that CallBack returned 42 while the expression was still being worked out.
  EXPECT_EQ(Do(VLT_EVALUATE, {"10+LIBRARY(L$,\"CallBack\")"}), 1);
  EXPECT_EQ(Answer(), "52");
  // The sum stays 7, so EndIt returned 0, the same refusal that the other thread got.
  EXPECT_EQ(Do(VLT_EVALUATE, {"A+LIBRARY(L$,\"EndIt\")"}), 1);
  EXPECT_EQ(Answer(), "7");
}

TEST_F(CommandTest, ObjectsAndTheirMembers) {
  // Each METHOD line names the label where its code begins. LONGER changes its own parameter,
  // which the call by reference below needs, and WRONG raises error 11 on purpose.
  std::ofstream("Tariff.pvc") << "DEF CLASS \"Tariff\"\n"
                                 "PROPERTY Name$,Rate\n"
                                 "METHOD Gross(N) GROSS\n"
                                 "METHOD Longer(T$) LONGER\n"
                                 "METHOD Wrong() WRONG\n"
                                 "END_DEF\n"
                                 "END\n"
                                 "GROSS: ENTER N\nRETURN N*(1+Rate/100)\n"
                                 "LONGER: ENTER T$\nT$=T$+\" and much more\"\nRETURN LEN(T$)\n"
                                 "WRONG: ESCAPE 11\n";
  ASSERT_EQ(Do(VLT_EXECUTE, {"LOAD CLASS \"Tariff\" FROM \"Tariff.pvc\""}), 1) << Answer();
  Release();
  block.code = VLT_NEW_OBJECT;
  block.name = "Tariff";
  ASSERT_EQ(VltCommand(&block), 1) << Answer();
  ASSERT_EQ(block.answer.type, VLT_OBJECT);
  // The handle is copied because the next Release clears the block.
  const int32_t tariff = block.answer.v.integer;

  EXPECT_EQ(Do(VLT_SET, tariff, "Rate", {"19"}), 1) << Answer();
  EXPECT_EQ(Do(VLT_GET, tariff, "Rate"), 1);
  EXPECT_EQ(Answer(), "19");
  // The refused text must leave the rate at 19, as the call of Gross shows: 100 * (1 + 19 / 100) =
  // 119.
  EXPECT_EQ(Do(VLT_SET, tariff, "Rate", {"much"}), 0);
  EXPECT_EQ(Answer(), "<Numeric data type expected>");
  Release();
  // Filled by hand, because Do passes only strings and this argument is a number.
  block = {.code = VLT_CALL, .handle = tariff, .name = "Gross", .count = 1};
  block.arguments[0] = {.type = VLT_INTEGER, .v = {.integer = 100}};
  EXPECT_EQ(VltCommand(&block), 1) << Answer();
  EXPECT_EQ(Answer(), "119.000000");

  // A string by reference that gets longer has new memory.
  Release();
  block = {.code = VLT_CALL, .handle = tariff, .name = "Longer", .count = 1};
  VltSetText(&block.arguments[0], strdup("this"));
  // This status lets the method's change to T$ come back in the argument.
  block.arguments[0].status = VLT_BY_REFERENCE;
  EXPECT_EQ(VltCommand(&block), 1) << Answer();
  // The text must be read from the block again, as the pointer from strdup may no longer hold.
  // Release will free the new one, so it has to come from malloc as well.
  EXPECT_EQ(std::string(block.arguments[0].v.text), "this and much more");
  EXPECT_EQ(block.arguments[0].status, VLT_BY_REFERENCE | VLT_CHANGED);

  struct Case {
    uint32_t code;
    int32_t handle;
    const char *name, *answer;
  };
  for (const Case& c : {Case{VLT_CALL, tariff, "Wrong", "<Error: 11 in Method Wrong>"},
                        Case{VLT_CALL, tariff, "None", "<Method name not found>"},
                        Case{VLT_GET_OR_CALL, tariff, "Rate", "<Property/Method name not found>"},
                        Case{VLT_GET, 100000, "Rate", "<Invalid Object ID>"},
                        Case{VLT_GET, tariff, "", "<Property/Method name is invalid>"}}) {
    EXPECT_EQ(Do(c.code, c.handle, c.name), 0) << c.name;
    EXPECT_EQ(Answer(), c.answer);
  }
  // Dropping needs no name. The handle is dead from then on, so the VLT_GET after it must fail.
  EXPECT_EQ(Do(VLT_DROP, tariff, nullptr), 1);
  EXPECT_EQ(Answer(), "<Object Dropped>");
  EXPECT_EQ(Do(VLT_GET, tariff, "Rate"), 0);
}
