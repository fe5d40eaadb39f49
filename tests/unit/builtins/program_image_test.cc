// Program files: written programs can be read again, and damage is reported.
#include "builtins/program/program_image.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "builtins/program/program_protection.h"
#include "core/compiler.h"
#include "core/lexicon_file.h"

namespace vlt {
namespace {

using namespace std::string_literals;

// Compiles the lines with the shipped lexicon and stores their code. A failed ASSERT leaves only
// this function, so the calling test goes on with the lines stored so far.
void Fill(Program& program, std::initializer_list<const char*> lines) {
  for (const char* line : lines) {
    CompileResult compiled = CompileLine(&ShippedLexicon(), {}, line);
    ASSERT_FALSE(compiled.error) << line;
    program.Store(compiled.code);
  }
}

std::vector<std::string> Codes(const Program& program) {
  std::vector<std::string> codes;
  for (const auto& line : program.Lines()) codes.push_back(line->code);
  return codes;
}

void FillWithEverything(Program& program) {
  Fill(program,
       {"10 START: A=1.5; B$=\"text\"; C=1E3; %G=70000", "20 GOTO START; GOSUB 40; GOTO 35",
        "30 IF A$=\"x\" THEN X'Name$(1,\"b\")'Size=-12.25 ELSE GOTO NOWHERE",
        "40 START: PRINT $0A0B$,'CS',A[1,2] ! a remark \xE4", "50 TABLE 0041FF",
        "64999 DEF FNA(X)=X*10.5"});
}

TEST(ProgramImage, KeepsEveryLine) {
  Program program, read;
  FillWithEverything(program);
  // The suffix s keeps the zero bytes, where a plain literal would end at the first one. The first
  // two bytes are the line number, here 0x0100 or 256.
  program.Store("\x01\x00\0bad $ line\xFF"s);  // a line that doesn't compile
  program.accessMask = 0x1234;
  ReadProgramFile(MakeProgramFile(program, {"me", 1, 2}), read);
  EXPECT_EQ(Codes(read), Codes(program));
  EXPECT_EQ(read.accessMask, 0x1234);

  // The search runs on the program that was read, so it also shows that references still lead to
  // their targets after the round trip. A missing line is named with four digits, a missing label
  // by its text.
  std::vector<std::string> missing;
  for (const MissingReference& reference : FindMissingReferences(read))
    missing.push_back(std::to_string(reference.line) + " " + reference.target);
  EXPECT_EQ(missing, (std::vector<std::string>{"20 0035", "30 NOWHERE"}));
}

TEST(ProgramImage, HasTheFormatsBytes) {
  Program program;
  Fill(program, {"10 A=1"});
  std::string file = MakeProgramFile(program, {"me", 0x01020304, 0x0506});
  EXPECT_EQ(file.substr(0, 8), "[Vltprg]");
  EXPECT_EQ(file.substr(18, 12), "me          ");
  EXPECT_EQ(BytesToHex(file.substr(70, 4)), "01020304");
  EXPECT_EQ(file[84], 1);
  // A=1, with an index for its name, and the end line.
  EXPECT_EQ(BytesToHex(file.substr(256, 18)), "000A000A018000270B0001FF0004FDE8A6FF");
}

TEST(ProgramImage, IsScrambledWithAPassword) {
  Program program;
  FillWithEverything(program);
  program.isProtected = true;
  program.passwordDigest = PasswordDigest("Sesame");
  // The last number of the header selects the scrambling: 0xABCC is divisible by four, so the
  // variants 0 to 3 give each remainder once. kFirst is indexed by variant and needs a row for
  // each scrambling.
  for (uint16_t variant = 0; variant < kScramblings; ++variant) {
    std::string file =
        MakeProgramFile(program, {"me", 0x66778899, static_cast<uint16_t>(0xABCC + variant)});
    EXPECT_EQ(file.find("text"), file.npos);
    Program read;
    // Reading takes no password. The lines come back complete, but the program is marked as locked
    // and keeps the digest.
    ReadProgramFile(file, read);
    EXPECT_EQ(Codes(read), Codes(program));
    EXPECT_TRUE(read.isLocked);
    EXPECT_EQ(read.passwordDigest, program.passwordDigest);
    // Existing files depend on these constants, so the bytes must never change.
    static const char* const kFirst[] = {
        "F7A42666108222CF3E553E7A2F10D7F6", "F6A42766108222CEED0EED2A24EE7713",
        "F5A42466108222CDC752003552667595", "F4A42566108222CCAA55475341F9C8B8"};
    EXPECT_EQ(BytesToHex(file.substr(74, 8)) + BytesToHex(file.substr(256, 8)), kFirst[variant]);
  }
  EXPECT_EQ(BytesToHex(PasswordDigest("Sesame")), "B3511D3FA06845D8");
  EXPECT_EQ(BytesToHex(PasswordDigest("x")), "219647F86252768A");
}

// The format of older systems: references are tokens 7 and 10 with an index, the last line is
// 32000, and of a password only the digest is stored.
TEST(ProgramImage, ReadsTheOlderForm) {
  Program program, read;
  Fill(program, {"10 START: GOTO START; GOTO 20", "20 A=1"});
  std::string file = MakeProgramFile(program, {"me", 1, 2});
  // Patches the file in place. The search starts behind the header, so that header bytes can't
  // match, and each replacement below is as long as what it replaces, which keeps the line lengths
  // in the file right.
  auto replace = [&](const std::string& from, const std::string& to) {
    size_t at = file.find(from, kNativeHeader);
    ASSERT_NE(at, file.npos);
    file.replace(at, from.size(), to);
  };
  // The older form sets the top bit of an index: 0000 becomes 8000, and 0001 below becomes 8001.
  replace("\xFD\0\0"s, "\x0A\x80\0"s);
  replace("\xFC\0\1"s, "\x07\x80\1"s);
  // The number of the end line changes from FDE8, 65000, to 7D00, 32000.
  replace("\xFD\xE8\xA6\xFF", "\x7D\x00\xA6\xFF"s);
  // HasTheFormatsBytes expects 1 here; 0 marks the older form.
  file[84] = 0;
  ReadProgramFile(file, read);
  EXPECT_EQ(Codes(read), Codes(program));
  EXPECT_FALSE(read.isLocked);
  // One byte of the stored digest that isn't zero is enough to lock the program. The lines stay
  // readable, as this form doesn't scramble them.
  file[74] = 1;
  ReadProgramFile(file, read);
  EXPECT_EQ(Codes(read), Codes(program));
  EXPECT_TRUE(read.isLocked);
}

// Files of a site with shared names contain the number of a name instead of its text.
TEST(ProgramImage, KnowsSharedNames) {
  Program program, expected, read;
  Fill(program, {"10 ABCD=1"});
  Fill(expected, {"10 CUSTOMER=1"});
  std::string file = MakeProgramFile(program, {"me", 1, 2});
  // The name with its length byte takes five bytes, and so do 0xFF and the four-byte number 2, so
  // the lengths around them stay right.
  file.replace(file.find("\4ABCD"), 5, "\xFF\0\0\0\2"s);
  const SharedNames shared(
      "\0\1\0\2\xFF\xFF\0\0\0\0\0\0\0\0\0\0\0\x09\x08"
      "CUSTOMER"
      "\0\0"s);
  ReadProgramFile(file, read, shared);
  EXPECT_EQ(Codes(read), Codes(expected));
  // Without the table the line can still be read, and its name is then made from the number.
  ReadProgramFile(file, read);
  EXPECT_NE(read.Lines()[0]->code.find("_DE.0.2"), std::string::npos);
}

// Whatever a file contains, reading it either works or reports an error.
TEST(ProgramImage, SurvivesDamage) {
  Program program;
  FillWithEverything(program);
  const std::string whole = MakeProgramFile(program, {"me", 1, 2});
  // Another error code fails the test here, and another type of exception escapes and fails it
  // too. Each call starts with an empty program.
  auto read = [](const std::string& file) {
    Program damaged;
    try {
      ReadProgramFile(file, damaged);
    } catch (const ValueError& e) {
      EXPECT_TRUE(e.error == Error::FileType || e.error == Error::EndOfFile);
    }
  };
  // Cuts the file before each byte, then puts seven values in place of that byte. For 0x41 these
  // are 00, 01, 7F, 80, FF, 42 and C1, so that lengths, tokens and indexes become too small, too
  // large or slightly wrong.
  for (size_t i = 0; i < whole.size(); ++i) {
    read(whole.substr(0, i));
    for (int value : {0, 1, 0x7F, 0x80, 0xFF, whole[i] + 1, whole[i] ^ 0x80}) {
      std::string file = whole;
      file[i] = static_cast<char>(value);
      read(file);
    }
  }
}

}  // namespace
}  // namespace vlt
