/*
 * A table of names in binary form gives variables their access mask and attribute when they are
 * first looked up. Case doesn't matter, and a name outside the table gets a mask of 0.
 */
#include "core/shared_names.h"

#include <gtest/gtest.h>

#include "core/interpreter.h"

namespace vlt {
namespace {

TEST(SharedNames, GiveVariablesTheirAccessMask) {
  // The length is given because the text contains zero bytes, where a plain string would end.
  const std::string file(
      "\0\1"
      "\0\2"
      "\0\0\0\4\0\7"
      "\xFF\xFF\0\0\0\0"
      "\0\7"
      "\6SALARY"
      "\0\1"
      "\0\0\0\1",
      31);
  Interpreter in;
  in.sharedNames = SharedNames(file);
  EXPECT_EQ(FindVariable(in, Kind::Number, "Salary").accessMask, 4);
  EXPECT_EQ(FindVariable(in, Kind::Number, "Salary").attribute, 7);
  EXPECT_EQ(FindVariable(in, Kind::Number, "Other").accessMask, 0);
  RestVariables(in, *in.level);  // the next call of the program finds the variable again
  EXPECT_EQ(FindVariable(in, Kind::Number, "Salary").accessMask, 4);
  // Every shorter piece, from 0 to 30 bytes, must be refused.
  for (size_t length = 0; length < file.size(); ++length)
    EXPECT_THROW(SharedNames(std::string_view(file).substr(0, length)), ValueError);
}

}  // namespace
}  // namespace vlt
