#include "platform/folder.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "platform/followed_links.h"
#include "platform/os_error.h"
#include "platform/other_process.h"
#include "platform/path.h"
#include "platform/scratch.h"
#include "platform/trust.h"
#include "platform/wait.h"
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

  // The exact name has priority. If only two others differ in case, neither is chosen.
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

// A program that fills a large folder knows which names don't exist, even if others work there too.
TEST_F(FolderTest, SeesNamesakesInALargeFolderThatIsWatched) {
  const auto make = [](const std::string& name) { ASSERT_EQ(close(creat(name.c_str(), 0666)), 0); };
  for (int i = 0; i < 600; ++i) make("old" + std::to_string(i));
  for (int i = 0; i < 100; ++i) {
    const std::string number = std::to_string(i);
    EXPECT_FALSE(FindFile("New" + number));
    make("new" + number);
    EXPECT_TRUE(FindFile("NEW" + number)) << i;
    switch (i % 20 == 7 ? 2 : i % 2) {
      case 0:
        ASSERT_EQ(unlink(("new" + number).c_str()), 0);
        EXPECT_FALSE(FindFile("NEW" + number)) << i;
        break;
      case 1:
        ASSERT_EQ(rename(("new" + number).c_str(), ("moved" + number).c_str()), 0);
        EXPECT_FALSE(FindFile("NEW" + number)) << i;
        EXPECT_TRUE(FindFile("MOVED" + number)) << i;
        break;
      case 2:
        WaitPoint().Serve(1, Awaited::kUsers);  // ends the watch of the folder
    }
    EXPECT_TRUE(FindFile("OLD" + number)) << i;
  }

  // The system drops events if a program doesn't read its queue for too long.
  size_t longestQueue = 0;
  std::ifstream("/proc/sys/fs/inotify/max_queued_events") >> longestQueue;
  ASSERT_GT(longestQueue, 0u);
  for (size_t events = 0; events <= longestQueue; events += 4) {
    ASSERT_EQ(rename("old0", "moved"), 0);
    ASSERT_EQ(rename("moved", "old0"), 0);
  }
  make("late");
  EXPECT_TRUE(FindFile("LATE"));
}

// A forked process gets no events of the folders that its parent watches.
TEST_F(FolderTest, SeesNamesakesInALargeFolderAfterAFork) {
  const auto make = [](const std::string& name) { ASSERT_EQ(close(creat(name.c_str(), 0666)), 0); };
  for (int i = 0; i < 600; ++i) make("old" + std::to_string(i));
  for (int i = 0; i < 10; ++i) {
    EXPECT_FALSE(FindFile("NEW" + std::to_string(i)));
    make("new" + std::to_string(i));
  }
  OtherProcess child([] {
    raise(SIGSTOP);
    EXPECT_TRUE(FindFile("LATE"));
  });
  ASSERT_TRUE(child.Stops());
  make("late");
  child.End();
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

  // A name that programs can't write can still be opened as the folder lists it.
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

// The name in the folder, the program's form of it and the form for shell commands all mean the
// same file.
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
  // Names that look like others are still found.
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

// A settings file can name a program to start. Other users trust the owner of the folder, but root
// doesn't.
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
  EXPECT_EQ(TrustIn("hers/vlt.ini"), Trust::kShared) << "she may have renamed another file of his";
}

// A user with write access to the folder can give any file there this name. A user with write
// access to the file can change its contents.
TEST_F(FolderTest, TellsWhoHasASayInAFile) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can try this";
  constexpr uid_t kStranger = 64001;
  constexpr gid_t kFirm = 64002;
  static constexpr struct {
    const char* what;
    mode_t folder, file;
    gid_t folderGroup, fileGroup;
    Trust expected;
  } kCases[] = {
      {"a group of its own", 0775, 0664, 0, 0, Trust::kWhole},
      {"the firm reads", 0750, 0640, kFirm, kFirm, Trust::kWhole},
      {"the firm writes the file", 0755, 0664, 0, kFirm, Trust::kShared},
      {"the firm writes the folder", 0770, 0644, kFirm, 0, Trust::kShared},
      {"it may move a file of his there", 01770, 0644, kFirm, 0, Trust::kShared},
      {"all write the folder", 0777, 0644, 0, 0, Trust::kShared},
      {"all write the file", 0755, 0666, 0, 0, Trust::kNone},
  };
  MakeFolder("firm");
  WriteWholeFile("firm/vlt.ini", "[Config]\n");
  for (const auto& one : kCases) {
    ASSERT_EQ(chown("firm", 0, one.folderGroup) | chown("firm/vlt.ini", 0, one.fileGroup), 0);
    ASSERT_EQ(chmod("firm", one.folder) | chmod("firm/vlt.ini", one.file), 0);
    EXPECT_EQ(TrustIn("firm/vlt.ini"), one.expected) << one.what;
  }

  // A hard link, a symbolic link of the same user, and one of another user.
  ASSERT_EQ(chmod("firm", 01777) | chmod("firm/vlt.ini", 0644), 0);
  ASSERT_EQ(link("firm/vlt.ini", "firm/second"), 0);
  EXPECT_EQ(TrustIn("firm/second"), Trust::kShared);
  MakeFolder("own");
  ASSERT_EQ(symlink("../other", "own/vlt.ini"), 0);
  WriteWholeFile("other", "[Config]\n");
  EXPECT_EQ(TrustIn("own/vlt.ini"), Trust::kWhole);
  ASSERT_EQ(symlink("../other", "firm/link"), 0);
  EXPECT_EQ(TrustIn("firm/link"), Trust::kShared) << "somebody else may have given it that name";
  ASSERT_EQ(lchown("own/vlt.ini", kStranger, kStranger), 0);
  EXPECT_EQ(TrustIn("own/vlt.ini"), Trust::kNone);
}

// Permissions of a program that opens a file through a symbolic link, or through a link file, when
// both belong to another user.
TEST_F(FolderTest, LinksLeadWhereTheirOwnersMayGo) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can try this";
  constexpr uid_t kOther = 64001;
  enum May { kNothing, kRead, kWrite };
  static constexpr struct {
    const char* what;
    mode_t folder, file;
    uid_t owner;
    May may;
  } kCases[] = {
      {"all may write", 0755, 0666, 0, kWrite},
      {"all may read", 0755, 0644, 0, kRead},
      {"the owner of both", 0755, 0600, kOther, kWrite},
      {"nobody else may read", 0755, 0600, 0, kNothing},
      {"nobody else may go there", 0700, 0666, 0, kNothing},
      {"others may do more than the owner", 0755, 0066, kOther, kNothing},
  };
  char place[] = "/tmp/vlt-links.XXXXXX";  // other users may have no access to the test's folder
  ASSERT_TRUE(mkdtemp(place));
  ASSERT_EQ(chmod(place, 0755) | chdir(place), 0);
  MakeFolder("in");
  WriteWholeFile("in/file", "text");
  WriteWholeFile("native", "stands for in/file");
  ASSERT_EQ(symlink("in/file", "link") | lchown("link", kOther, kOther), 0);
  ASSERT_EQ(chown("native", kOther, kOther), 0);
  for (const auto& one : kCases) {
    SCOPED_TRACE(one.what);
    ASSERT_EQ(chown("in/file", one.owner, 0) | chmod("in/file", one.file) | chmod("in", one.folder),
              0);
    if (one.may == kNothing) {
      EXPECT_THROW(File::Open("link"), OsError);
      EXPECT_THROW(RequireReadableByLinkFile(File::Open("native"), "in/file"), OsError);
      continue;
    }
    const bool isReadOnly = one.may == kRead;
    EXPECT_EQ(File::Open("link").ReadOnly(), isReadOnly);
    EXPECT_EQ(RequireReadableByLinkFile(File::Open("native"), "in/file").has_value(), isReadOnly);
  }

  // For a link file, everyone with write access to it counts. For a symbolic link to a log, only
  // its owner does.
  ASSERT_EQ(chmod("in", 0750) | chown("native", 0, kOther) | chmod("native", 0664), 0);
  EXPECT_THROW(RequireReadableByLinkFile(File::Open("native"), "in/file"), OsError);
  EXPECT_THROW(AppendToFile("link", "more"), OsError);
  ASSERT_EQ(chmod("native", 0644) | lchown("link", 0, 0), 0);
  EXPECT_FALSE(RequireReadableByLinkFile(File::Open("native"), "in/file"));
  AppendToFile("link", " and more");
  EXPECT_EQ(ReadWholeFile("in/file"), "text and more");
  std::filesystem::remove_all(place);
}

}  // namespace
}  // namespace vlt
