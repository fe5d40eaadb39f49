#include "platform/folder.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/scratch.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

using FolderTest = ScratchFolder;

TEST_F(FolderTest, FindsNamesAsProgramsWriteThem) {
  MakeFolder("Data");
  WriteWholeFile("Data/Orders", "x");
  for (std::string_view name :
       {"Data/Orders", "data\\ORDERS", "C:data/orders", "./DATA//orders", "data\\..\\Data\\Orders"})
    EXPECT_EQ(ReadWholeFile(name), "x") << name;
  EXPECT_EQ(ReadWholeFile("c:" + CurrentFolder() + "\\DATA\\ORDERS"), "x");
  EXPECT_FALSE(FindFile("D:\\Data\\Orders")) << "there is no other drive";

  // The exact name comes first, and a choice between two others is none.
  WriteWholeFile("data/new", "small");
  EXPECT_EQ(rename("Data/new", "Data/orders"), 0);
  EXPECT_EQ(ReadWholeFile("data/orders"), "small");
  EXPECT_FALSE(FindFile("data/ORDERS"));
}

TEST_F(FolderTest, SeesEachNewNamesakeAtOnce) {
  for (int i = 0; i < 60; ++i) {
    std::string name = "File" + std::to_string(i);
    EXPECT_FALSE(FindFile(name));
    ASSERT_EQ(close(creat(name.c_str(), 0666)), 0);
    EXPECT_TRUE(FindFile("FILE" + std::to_string(i))) << i;
    if (i % 10 == 0) usleep(25000);
  }
}

TEST_F(FolderTest, KeepsLettersBeyondAscii) {
  WriteWholeFile(
      "Gr\xF6\xDF"
      "e \x80",
      "x");  // "Größe €"
  EXPECT_EQ(access("Gr\xC3\xB6\xC3\x9F"
                   "e \xE2\x82\xAC",
                   F_OK),
            0);
  EXPECT_EQ(ReadWholeFile("GR\xD6\xDF"
                          "E \x80"),
            "x");
  EXPECT_EQ(ListFolder(".")[2].name,
            "Gr\xF6\xDF"
            "e \x80");

  // A name that no program can write still opens as the folder lists it.
  EraseFile(
      "Gr\xF6\xDF"
      "e \x80");
  for (const char* foreign : {"\xE4\xB8\xAD",
                              "\xF6"
                              "ld"}) {
    ASSERT_EQ(close(creat(foreign, 0666)), 0);
    EXPECT_TRUE(FindFile(ListFolder(".")[2].name)) << foreign;
    EraseFile(ListFolder(".")[2].name);
  }
  EXPECT_THROW(FindFile(std::string_view("a\0b", 3)), ValueError);
}

// What the folder lists, what the program makes of it, and what commands are given all mean the same file.
TEST_F(FolderTest, EveryNameLeadsBackToItsFile) {
  MakeFolder("B\xFCro");
  MakeFolder("done");
  for (const std::string native :
       {"Łódź", "Łódź, ü und 5 €", "Mu\u0308ller", "Fotos 😀", "中", "„Spaß“"}) {
    ASSERT_EQ(mkdir(("Büro/" + native).c_str(), 0777), 0);
    ASSERT_EQ(close(creat(("Büro/" + native + "/ü").c_str(), 0666)), 0);
    const std::string name = ListFolder("b\xFCro").back().name;
    EXPECT_TRUE(FindFile("B\xFCro/" + name + "/\xFC")) << native;
    EXPECT_EQ(NameToNative("lp 'B\xFCro/" + name + "/\xFC'"), "lp 'Büro/" + native + "/ü'");
    RenameFile("B\xFCro/" + name, "done/" + name);
    EXPECT_EQ(access(("done/" + native + "/ü").c_str(), F_OK), 0) << native;
  }
  // Names that look like others are found all the same.
  for (const char* native : {"Spaß“", "M\xFCller"}) {
    ASSERT_EQ(close(creat(native, 0666)), 0);
    EXPECT_EQ(NativePath(ListFolder(".").back().name), native);
    EraseFile(ListFolder(".").back().name);
  }
}

TEST_F(FolderTest, ListsInOrderWithoutCase) {
  MakeFolder("beta");
  for (std::string_view name : {"Gamma", "alpha", "Delta", "a"}) WriteWholeFile(name, "");
  std::string all;
  for (const FolderEntry& entry : ListFolder("."))
    all += entry.name + (entry.isFolder ? "/ " : " ");
  EXPECT_EQ(all, "./ ../ a alpha beta/ Delta Gamma ");
}

TEST_F(FolderTest, NeverReplacesByRenaming) {
  WriteWholeFile("a", "a");
  WriteWholeFile("b", "b");
  EXPECT_EQ(OsNumberOf([] { RenameFile("a", "b"); }), kOsExists);
  EXPECT_EQ(OsNumberOf([] { RenameFile("a", "B"); }), kOsExists);
  RenameFile("./a", "A");
  EXPECT_EQ(ListFolder(".")[2].name, "A");
  EXPECT_EQ(ReadWholeFile("b"), "b");
  EXPECT_EQ(OsNumberOf([] { RenameFile("none", "c"); }), kOsNotFound);
  EXPECT_EQ(OsNumberOf([] { RenameFile("b", "none/b"); }), kOsNotFound);
}

TEST_F(FolderTest, NumbersRefusalsAsProgramsKnowThem) {
  MakeFolder("full");
  WriteWholeFile("full/x", "");
  EXPECT_EQ(OsNumberOf([] { RemoveFolder("full"); }), 41);
  EXPECT_EQ(OsNumberOf([] { MakeFolder(std::string(300, 'x')); }), 38);
  EXPECT_EQ(OsNumberOf([] { MakeFolder("FULL"); }), kOsExists);
  EXPECT_EQ(OsNumberOf([] { ChangeFolder("none"); }), kOsNotFound);
  EXPECT_EQ(OsErrorText(41), "Directory not empty");
  EXPECT_EQ(OsErrorText(2), "No such file or directory");
  EXPECT_EQ(OsErrorText(104), "Unknown error 104")
      << "Linux has a text for it, with another meaning";
  EXPECT_EQ(OsError(36).error, Error::Busy);
  EXPECT_EQ(static_cast<int>(OsError(38).error), 256 + 38);
}

TEST_F(FolderTest, MakesFullPaths) {
  std::string here = CurrentFolder();
  EXPECT_EQ(FullPath("x"), here + "/x");
  EXPECT_EQ(FullPath("a\\.\\b/../c\\"), here + "/a/c");
  EXPECT_EQ(FullPath("C:\\a\\b"), "/a/b");
  EXPECT_EQ(FullPath("\\..\\.."), "/");
  EXPECT_EQ(FullPath("com12"), "com12");
  EXPECT_EQ(FullPath("LPT1"), "LPT1");
  EXPECT_EQ(FullPath("LPT1X"), here + "/LPT1X");
  EXPECT_EQ(FullPath("_winprt_;x"), "*winprt*;x");
  EXPECT_EQ(FileNamePart("a/b\\c"), "c");
  EXPECT_EQ(FolderPart("a/b\\c"), "a/b\\");
}

// A settings file there may name a program to start. The owner of a folder is believed by others, not by root.
TEST_F(FolderTest, RootTrustsNobodyElse) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can try this";
  constexpr uid_t kShe = 1001, kHe = 1002;
  MakeFolder("hers");
  WriteWholeFile("hers/vlt.ini", "[Config]\n");
  for (const char* name : {"hers", "hers/vlt.ini"}) ASSERT_EQ(chown(name, kShe, kShe), 0);
  EXPECT_FALSE(IsFromTrusted("hers/vlt.ini"));
  ASSERT_EQ(chmod(".", 0755), 0);
  ASSERT_EQ(seteuid(kHe), 0);
  const bool isBelieved = IsFromTrusted("hers/vlt.ini");
  ASSERT_EQ(seteuid(0), 0);
  EXPECT_TRUE(isBelieved);
  ASSERT_EQ(chown("hers/vlt.ini", 0, 0), 0);
  EXPECT_TRUE(IsFromTrusted("hers/vlt.ini"));
}

}  // namespace
}  // namespace vlt
