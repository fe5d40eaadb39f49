/*
 * A file name is expanded into the ordered list of paths where it would be looked for, and the
 * tests compare that list as one string. The interpreter in the fixture supplies prefixes,
 * substitutions and parameters, and each test changes them before it asks for places. Nothing here
 * needs the files to exist.
 */
#include <gtest/gtest.h>

#include "core/interpreter.h"
#include "core/parameter_names.h"
#include "platform/folder.h"

namespace vlt {
namespace {

struct FileNames : testing::Test {
  // Returns the places where a name is looked for, without the path of the current folder.
  std::string Places(std::string_view name) {
    // The slash belongs to the text that is cut off. Without it the paths would keep a leading
    // slash, and a neighbouring folder whose name merely begins alike would be cut too.
    std::string places, here = CurrentFolder() + '/';
    // Next must succeed before Path is read, also for the first place.
    for (FileName file(in, name); file.Next();) {
      std::string path = file.Path();
      if (path.starts_with(here)) path.erase(0, here.size());
      places += (places.empty() ? "" : " ") + path;
    }
    return places;
  }
  void Prefix(int number, std::string text) { in.fileNames.prefixes[number].text = text; }

  Interpreter in;
};

TEST_F(FileNames, AreLookedForInTheirOrder) {
  in.fileNames.libraryFolder = "/lib";
  Prefix(0, "D1/ D2/");
  Prefix(3, "\"my files/\"");
  Prefix(10, "last/");
  // Prefixes apply in the order of their numbers, and the bare name comes last. Prefix 0 holds two
  // folders divided by a blank; quotes keep the blank in "my files/". Absolute and bracketed names
  // have just one place.
  const char* cases[][2] = {
      {"X  ", "D1/X D2/X my files/X last/X X"},
      {"*Cmd/Go", "/lib/_cmd/go D1/_Cmd/Go D2/_Cmd/Go my files/_Cmd/Go last/_Cmd/Go _Cmd/Go"},
      {"/abs/X", "/abs/X"},
      {"C:/abs/X", "/abs/X"},
      {"[odb]DSN;T", "[odb]DSN;T"},
      {"*Memory*", "*memory*"},
      {"*MEMORY*;1", "*MEMORY*;1"},
      {"*PDF*;a b", "*PDF*;a b"},
  };
  for (auto& [name, places] : cases) EXPECT_EQ(Places(name), places) << name;

  // A disabled prefix drops out although its text remains, and the parameter moves the bare name
  // from the end to the front.
  in.fileNames.prefixes[0].enabled = false;
  in.parameters[param::kTypedNameFirst] = 1;
  EXPECT_EQ(Places("X"), "X my files/X last/X");
}

TEST_F(FileNames, FillTheMarksOfAPrefix) {
  // A single star takes the name only if it has no dot; two stars take any name. Each equals sign
  // takes the next character, so CUST gives dC/U/. The name C has no second character, and the
  // prefix is left out.
  const char* cases[][3] = {
      {"data/*.dat", "CUST", "data/CUST.dat CUST"},
      {"data/*.dat", "CUST.X", "CUST.X"},
      {"data/**.dat", "CUST.X", "data/CUST.X.dat CUST.X"},
      {"d=/=/", "CUST", "dC/U/CUST CUST"},
      {"d=/=/", "C", "C"},
      {"[rpc:HQ] Q:/", "C", "[rpc:HQ]C C"},
  };
  for (auto& [prefix, name, places] : cases) {
    Prefix(0, prefix);
    EXPECT_EQ(Places(name), places) << prefix;
  }
}

TEST_F(FileNames, AreFoldedAndReplaced) {
  in.fileNames.substitutions = "#_";
  EXPECT_EQ(Places("A*b#c"), "A_b_c");
  in.parameters[param::kUpperCaseNames] = 1;
  EXPECT_EQ(Places("A*b#c"), "A_B_C");
  EXPECT_EQ(Places("/aB#"), "/aB_");
  EXPECT_EQ(Places("lpt1;nobiostest"), "LPT1");
  // The short name is the first 12 characters, here with a blank at the end.
  EXPECT_EQ(FileName(in, "a long file name").ShortName(), "a long file ");
  EXPECT_THROW(FileName(in, "   "), ValueError);
  EXPECT_THROW(FileName(in, std::string(512, 'x')), ValueError);
}

}  // namespace
}  // namespace vlt
