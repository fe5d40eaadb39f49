/*
 * Checks that XML documents are read, extended and saved without damage to what the file already
 * had. Most tests write a small file, open it as a Document, add elements with Build, save them
 * with Commit and then read the file again to compare. Two system functions are replaced for the
 * whole program, and the variables beside them let a test shift the clock, refuse an exchange of
 * names or run code in the middle of a commit. Tests share these variables and the current folder,
 * so one that sets secondsBehind or hasExchange sets it back at its end.
 */
#include "vltxml/document.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <random>
#include <utility>

#include "base/encoding.h"
#include "platform/file.h"
#include "platform/folder.h"
#include "platform/whole_file.h"
#include "platform/write_fault.h"

// Simulates the differences of a file server: its clock may be ahead, and it can't exchange the
// names of two files.
static int secondsBehind = 0;
// If false, an exchange fails with EINVAL, as on file systems that don't support it. Other renames
// still work.
static bool hasExchange = true;
// Simulates another program that runs when the system has interrupted ours, just after it has read
// the clock.
static std::function<void()> meanwhile;

// Takes the place of the library function of this name. It has to ask the system directly, because
// a call of clock_gettime would come back here.
extern "C" int clock_gettime(clockid_t clock, timespec* now) {
  const long result = syscall(SYS_clock_gettime, clock, now);
  // Setting our clock back has the same effect as a server clock that is ahead: with 2, a file
  // written now seems to come from 2 seconds in the future.
  now->tv_sec -= secondsBehind;
  // Empties the variable before the call, so the function runs once, even if it reads the clock
  // itself.
  if (clock == CLOCK_REALTIME && meanwhile) std::exchange(meanwhile, nullptr)();
  return static_cast<int>(result);
}

extern "C" int renameat2(int fromFolder, const char* from, int toFolder, const char* to,
                         unsigned flags) {
  if (flags != RENAME_EXCHANGE || hasExchange)
    return static_cast<int>(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags));
  errno = EINVAL;
  return -1;
}

namespace vlt::xml {
namespace {

// Widens each ASCII character to two bytes, so '<' becomes 3C 00, or 00 3C if isBig. The \xFF put
// in front is only a marker that turns into the byte order mark, FF FE or FE FF.
std::string Utf16(std::string_view ascii, bool isBig) {
  std::string text;
  for (char c : "\xFF" + std::string(ascii)) {
    const char other = c == '\xFF' ? '\xFE' : '\0';
    const char first = c == '\xFF' ? '\xFF' : c;
    text += isBig ? other : first;
    text += isBig ? first : other;
  }
  return text;
}

// Looks only at children of the current element. Index 0 stands for "not found", which is why the
// root has index 1.
std::string ValueOf(const Document& document, std::string_view child) {
  const Index found = FindChild(document.Elements(), document.Current(), child);
  return found ? std::string(document.Elements()[found].Value()) : "none";
}

// Catches nothing but ParseError, so another exception makes the test fail.
std::string FaultIn(const std::string& text) {
  try {
    Document::FromText(text);
  } catch (const ParseError& error) {
    return error.what();
  }
  return "none";
}

TEST(Document, NewElementsComeInTheEncodingOfTheFile) {
  struct Case {
    const char* name;
    std::string file, added;
  };
  const std::string body = "<r><old>x</old></r>";
  // Programs pass Windows bytes, \xFC for ü and \x80 for the euro sign. A file whose encoding
  // lacks the character gets its number instead: Latin 1 has no euro sign, so &#8364; is expected.
  // The UTF-16 strings need their length of 14, because they contain zero bytes.
  const Case cases[] = {
      {"UTF-8", "\xEF\xBB\xBF" + body, "<n a=\"\xE2\x82\xAC\">M\xC3\xBC &lt; 5 \xE2\x82\xAC</n>"},
      {"Latin 1", "<?xml version='1.0' encoding='ISO-8859-1'?>" + body,
       "<n a=\"&#8364;\">M\xFC &lt; 5 &#8364;</n>"},
      {"Windows", "<?xml version='1.0' encoding='windows-1252'?>" + body,
       "<n a=\"\x80\">M\xFC &lt; 5 \x80</n>"},
      {"Vietnamese", "<?xml version='1.0' encoding='windows-1258'?>" + body,
       "<n a=\"\x80\">M\xFC &lt; 5 \x80</n>"},
      {"Cyrillic", "<?xml version='1.0' encoding='koi8-r'?>" + body,
       "<n a=\"&#8364;\">M&#252; &lt; 5 &#8364;</n>"},
      {"UTF-16 LE", Utf16(body, false), std::string("<\0n\0 \0a\0=\0\"\0\xAC\x20", 14)},
      {"UTF-16 BE", Utf16(body, true), std::string("\0<\0n\0 \0a\0=\0\"\x20\xAC", 14)},
  };
  for (const Case& c : cases) {
    WriteWholeFile("encoded.xml", c.file);
    Document document = Document::Open("encoded.xml");
    document.Build("n", "M\xFC < 5 \x80");
    // Goes to the element that Build has just made.
    document.AddAttribute("a", "\x80");
    document.Commit();
    EXPECT_NE(ReadWholeFile("encoded.xml").find(c.added), std::string::npos) << c.name;
    const Document again = Document::Open("encoded.xml");
    EXPECT_EQ(ValueOf(again, "n"), "M\xFC < 5 \x80") << c.name;
    EXPECT_EQ(ValueOf(again, "old"), "x") << c.name;
  }
}

TEST(Document, EveryNameThatIsTakenOpensAgain) {
  // Tries each byte but 0 as the second character of a name. A name may be refused, but one that
  // is taken must come back unchanged. If "a " were taken, for example, the file would have an
  // element "a", and the search would give "none".
  for (int byte = 1; byte < 256; ++byte) {
    WriteWholeFile("named.xml", "<r/>");
    Document document = Document::Open("named.xml");
    const std::string name = std::string("a") + static_cast<char>(byte);
    try {
      document.Build(name, "x");
    } catch (const BuildError&) {
      continue;
    }
    document.Commit();
    EXPECT_NO_THROW(EXPECT_EQ(ValueOf(Document::Open("named.xml"), name), "x")) << byte;
  }
}

TEST(Document, TextsOfProgramsAreInTheirBytesUnlessTheySayOtherwise) {
  // Three of the texts declare no encoding. There, a lone \xFC can't be UTF-8 and is taken as it
  // is, while \xC3\xBC is valid UTF-8 and becomes the single byte \xFC.
  for (const char* text :
       {"<r><a>M\xFCller</a></r>", "<?xml version='1.0'?><r><a>M\xFCller</a></r>",
        "<r><a>M\xC3\xBCller</a></r>",
        "<?xml version='1.0' encoding='latin1'?><r><a>M\xFCller</a></r>"})
    EXPECT_EQ(ValueOf(Document::FromText(text), "a"), "M\xFCller") << text;
}

TEST(Document, NewElementsStandWhereAPersonWouldPutThem) {
  struct Case {
    const char *file, *path, *result;
  };
  // An empty path adds to the root. Line ends and indentation follow the neighbors, so a child of
  // an element at 4 spaces gets 6, and tabs stay tabs. Where the parent has text or CDATA, no
  // white space is added, since it would become part of the text.
  const Case cases[] = {
      {"<r/>", "", "<r>\n  <n/>\n</r>"},
      {"<r></r>\n", "", "<r>\n  <n/>\n</r>\n"},
      {"<r>\r\n\t<a/>\r\n</r>", "", "<r>\r\n\t<a/>\r\n\t<n/>\r\n</r>"},
      {"<r>\n    <a>\n    </a>\n    <b/>\n</r>", "a",
       "<r>\n    <a>\n      <n/>\n    </a>\n    <b/>\n</r>"},
      {"<r>\n    <a>\n    </a>\n    <b/>\n</r>", "b",
       "<r>\n    <a>\n    </a>\n    <b>\n      <n/>\n    </b>\n</r>"},
      {"<r><a x='1' /></r>", "a", "<r><a x='1' >\n  <n/>\n</a></r>"},
      {"<r>text <i>of</i> its own </r>", "", "<r>text <i>of</i> its own <n/></r>"},
      {"<r><![CDATA[x]]></r>", "", "<r><![CDATA[x]]><n/></r>"},
  };
  for (const Case& c : cases) {
    WriteWholeFile("placed.xml", c.file);
    Document document = Document::Open("placed.xml");
    const SearchTarget child{NodeType::kElement, c.path, {}, Match::kName};
    if (*c.path) ASSERT_TRUE(document.Go(Move::kChild, child));
    document.Build("n", "");
    document.Commit();
    EXPECT_EQ(ReadWholeFile("placed.xml"), c.result) << c.file;
    // Elements that are added next, here and on higher levels, get the right position too.
    document.Build("m", "1");
    document.Commit();
    while (document.Go(Move::kParent, {})) continue;
    document.Build("last", "");
    document.Commit();
    // Reading the file again shows that it is still well-formed after three commits by the same
    // document. The root is element 1, and its last child must be the one added last.
    const Document again = Document::Open("placed.xml");
    EXPECT_EQ(again.Elements().NameText(again.Elements()[again.Elements().LastChild(1)].name),
              "last");
  }
}

TEST(Document, SaysWhatIsWrongAndWhere) {
  // Column 7 is the name in the end tag: after the space and <a>, the tag begins in column 5.
  EXPECT_EQ(FaultIn("<r>\n <a></b></r>"), "Line 2, column 7: </b> ends <a> of line 2");
  EXPECT_EQ(FaultIn("<r>A & B</r>"), "Line 1, column 7: not well-formed (invalid token)");
  EXPECT_EQ(FaultIn(""), "Line 1, column 1: no element found");
  EXPECT_EQ(FaultIn("<r>&x;</r>"), "Line 1, column 4: &x; is not declared");
  EXPECT_EQ(FaultIn("<?xml version='1.0' encoding='Shift_JIS'?><r/>"),
            "Line 1, column 1: The encoding Shift_JIS is not known");
  EXPECT_EQ(FaultIn(std::string("<\0\0\0r\0\0\0", 8)), "The encoding UTF-32 is not known");
  // Entities that an unread DTD may define are missing, in text and in attributes.
  const std::string dtd = "<!DOCTYPE r SYSTEM 'http://localhost/r.dtd'>";
  EXPECT_EQ(FaultIn(dtd + "<r>plain</r>"), "none");
  // The document type takes 44 columns and <r> the next three, so the reference after "Caf" is in
  // column 51.
  EXPECT_EQ(FaultIn(dtd + "<r>Caf&eacute;</r>"),
            "Line 1, column 51: &eacute; has no text: its DTD was not read");
  // A fault in an attribute is reported at the start of its element, here column 45, not at the
  // reference.
  EXPECT_EQ(FaultIn(dtd + "<r a='&lt;' b='Caf&eacute;'/>"),
            "Line 1, column 45: &eacute; has no text: its DTD was not read");
  // Entity a has 100 characters, and each of the six from b to g repeats the one before it ten
  // times, so &g; would expand to 100 million characters.
  std::string bomb = "<!DOCTYPE r [<!ENTITY a '" + std::string(100, 'x') + "'>";
  for (char c = 'b'; c < 'h'; ++c) {
    bomb += std::string("<!ENTITY ") + c + " '";
    for (int i = 0; i < 10; ++i) bomb += std::string("&") + static_cast<char>(c - 1) + ";";
    bomb += "'>";
  }
  // Demands an error but not a certain message.
  EXPECT_NE(FaultIn(bomb + "]><r>&g;</r>"), "none");
}

TEST(Document, ReadsNoFileButItsDtdBesideIt) {
  if (!FindFile("inside")) MakeFolder("inside");
  // Declares one entity with its text and one that refers to a further file, so the test can tell
  // reading the DTD from following what it names.
  WriteWholeFile("inside/r.dtd", "<!ENTITY co 'Company'><!ENTITY out SYSTEM '../secret'>");
  WriteWholeFile("outside.dtd", "<!ENTITY co 'Company'>");
  WriteWholeFile("secret", "secret");
  const auto open = [](const std::string& text) {
    WriteWholeFile("inside/d.xml", text);
    return ValueOf(Document::Open("inside/d.xml"), "a");
  };
  EXPECT_EQ(open("<!DOCTYPE r SYSTEM 'r.dtd'><r><a>The &co; Ltd</a></r>"), "The Company Ltd");
  // A DTD in another folder isn't read, so its entity has no text, and that is an error.
  EXPECT_THROW(open("<!DOCTYPE r SYSTEM '../outside.dtd'><r><a>&co;</a></r>"), ParseError);
  // Here the DTD itself is read, but the file that it names isn't.
  EXPECT_THROW(open("<!DOCTYPE r SYSTEM 'r.dtd'><r><a>&out;</a></r>"), ParseError);
}

// Each commit is killed at every change that it makes to a file, and in the middle of it.
TEST(Document, AKillLeavesTheOldFileOrTheNewOne) {
  LeaveOutSyncs();
  constexpr int kCommits = 40;
  const std::string value(150, 'v');
  // The four kinds combine both ways of being killed with both ways of replacing a file: 0 and 1
  // have the exchange of names, 1 and 3 are killed in the middle of a write.
  for (int kind = 0; kind < 4; ++kind) {
    const bool torn = kind % 2;
    hasExchange = kind < 2;
    // Moves the kill one change further each time. The loop ends when the child comes through all
    // its commits and exits with 0.
    for (int kill = 1, status = -1; status != 0; ++kill) {
      WriteWholeFile("killed.xml", "<r>\n</r>\n");
      int progress[2];
      ASSERT_EQ(pipe(progress), 0);
      const pid_t child = fork();
      if (child == 0) {
        Document document = Document::Open("killed.xml");
        // Set after the document is open and only in the child, so the parent can go on writing
        // files.
        KillAtWrite(kill, torn);
        for (int i = 0; i < kCommits; ++i) {
          document.Build("n", value);
          document.Commit();
          document.Go(Move::kParent, {});
          // Reports a finished commit with one byte. What is in the pipe outlasts the kill, so the
          // parent learns how far the child came.
          if (write(progress[1], "", 1) != 1) _exit(9);
        }
        _exit(0);
      }
      // Without this, the parent would hold the pipe open itself, and its read loop would never
      // see the end.
      close(progress[1]);
      Index finished = 0;
      for (char byte; read(progress[0], &byte, 1) == 1;) ++finished;
      close(progress[0]);
      waitpid(child, &status, 0);
      ASSERT_TRUE(status == 0 || WIFSIGNALED(status));
      // Size includes the unused index 0 and the root, so 2 is subtracted to get the added
      // elements.
      const Index found = Document::Open("killed.xml").Elements().Size() - 2;
      // One more than reported is right too: the child may be killed after the new file is in
      // place but before it has sent its byte.
      EXPECT_TRUE(found == finished || found == finished + 1)
          << "killed at change " << kill << ": " << found << " of " << finished;
    }
  }
  hasExchange = true;
  // Files that killed processes have left are removed with the next change.
  {
    Document document = Document::Open("killed.xml");
    document.Build("n", std::string(5000, 'v'));
    document.Commit();
  }
  for (const FolderEntry& entry : ListFolder("."))
    EXPECT_FALSE(entry.name.starts_with("killed.xml.new")) << entry.name;
}

// The file must match the state of the open document, including offsets: the next element depends
// on them.
void ExpectSame(const Tree& known, Index i, const Tree& read, Index j, const std::string& file) {
  const Element &a = known[i], &b = read[j];
  const auto whole = [](const Tree& tree, const Element& e) {
    std::string text = std::string(tree.NameText(e.name)) + "=" + std::string(e.Value());
    for (const Attribute* k = e.attributes; k; k = k->Next())
      text += " " + std::string(tree.NameText(k->name)) + "=" + std::string(k->Value());
    // Elements from an entity have no place of their own in the file, so their offsets aren't
    // compared.
    if (!e.isFromEntity)
      text += " at " + std::to_string(e.begin) + "-" + std::to_string(e.end) +
              (e.isEmptyTag ? "/" : "") + (e.hasText ? "t" : "");
    return text;
  };
  ASSERT_EQ(whole(known, a), whole(read, b)) << file;
  Index k = a.firstChild, l = b.firstChild;
  for (; k && l; k = known[k].next, l = read[l].next) ExpectSame(known, k, read, l, file);
  // Both must be 0 here. If not, one element has more children than the other.
  ASSERT_EQ(k, l) << file;
}

TEST(Document, WhatIsAddedAnywhereIsInTheFileAndNothingElseHasMoved) {
  std::mt19937 random(7);
  const auto below = [&](size_t n) { return random() % n; };
  const auto one = [&](std::initializer_list<const char*> of) {
    return std::string(of.begin()[below(of.size())]);
  };
  // Makes a random element that is well-formed, with mixed line ends, comments, CDATA and
  // entities. From depth 4 on, elements get no contents, which ends the recursion.
  const std::function<std::string(int)> element = [&](int depth) {
    const std::string name = one({"a", "b", "c:d"});
    std::string text = "<" + name + one({"", " k='v'", " k = \"<&#10;\" ", "\n"});
    // A bare '<' isn't allowed in an attribute, so it is replaced to keep the input valid.
    if (text.find("\"<") != text.npos) text.replace(text.find("\"<") + 1, 1, "&lt;");
    if (below(3) == 0) return text + "/>";
    text += ">";
    for (size_t n = depth < 4 ? below(5) : 0; n; --n)
      text += one({"", "", "\n", "\r\n\t", "  "}) +
              (below(3) ? element(depth + 1)
                        : one({"text", "<!-- - -->", "<![CDATA[ ]]>", "&e;", "&x;", "<?p q?>"}));
    return text + one({"", "\n", "\n  ", "\r\n"}) + "</" + name + one({"", " "}) + ">";
  };
  for (int round = 0; round < 150; ++round) {
    std::string text = "<!DOCTYPE r [<!ENTITY e '<i><j/></i>'><!ENTITY x 'y'>]>" + one({"", "\n"}) +
                       "<r>" + element(0) + one({"", "\n"}) + "</r>" +
                       one({"", "\n", "\r\n<!-- end -->\n", " <?p?>"});
    const size_t kind = below(4);
    if (below(2)) {  // up to the end of a page
      // A text of 1,000 bytes gets 3,057 to 3,096 spaces and so ends at 4,057 to 4,096 bytes, just
      // before the end of the page. The limit of 4,000 keeps the number positive for longer texts,
      // which get 57 to 96.
      const size_t size = 4096 - std::min<size_t>(4000, text.size()) - below(40);
      text.insert(text.find("<r>") + 3, std::string(size, ' '));
    }
    if (kind == 1) text = "\xEF\xBB\xBF" + text;
    // Of the kinds, 0 stays as it is, 1 has a UTF-8 mark, 2 is big-endian and 3 little-endian
    // UTF-16.
    if (kind > 1) text = Utf16(text, kind == 2);
    WriteWholeFile("moved.xml", text);
    Document document = Document::Open("moved.xml");
    for (int step = 0; step < 12; ++step) {
      const SearchTarget any{NodeType::kElement, {}, {}, Match::kAny};
      // A move may fail, for example to a child of an empty element. That doesn't matter, because
      // any position will do.
      for (size_t moves = below(4); moves; --moves)
        document.Go(static_cast<Move>(1 + below(5)), any);
      document.Build("n", one({"", "", " x ", "<\x80>"}));
      for (size_t n = below(3); n; --n) document.AddChild("m", one({"", "\r]]>"}));
      if (below(2)) document.AddAttribute("k", one({"", " \n'\""}));
      if (below(10) == 0) document.Build("o", std::string(below(6000), 'o'));
      // An element in the text of an entity can't be extended in the file. The same document is
      // used in the next step, so what was refused must not stay in its tree, or ExpectSame would
      // find it there.
      if (document.Elements()[document.Current()].isFromEntity) {
        EXPECT_THROW(document.Commit(), BuildError);
        continue;
      }
      document.Commit();
      const std::string file = ReadWholeFile("moved.xml");
      const Document again = Document::Open("moved.xml");
      ExpectSame(document.Elements(), 1, again.Elements(), 1, file);
      // After a mismatch, the further steps would only report the same damage again.
      if (HasFatalFailure()) return;
    }
  }
}

// A size limit allows a part of a write, as a full disk does.
TEST(Document, ARefusedChangeLeavesTheFileAndTheNextOneGoesOn) {
  // By default, this signal ends the process when a write exceeds the limit. If it is ignored, the
  // write fails with an error instead.
  signal(SIGXFSZ, SIG_IGN);
  const auto limit = [](rlim_t size) {
    // Lowers only the soft limit. The hard one stays, so the test can lift the limit again.
    const rlimit limits = {size, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &limits);
  };
  for (const rlim_t size : {500, 4096, 5000, 9000}) {
    WriteWholeFile("limited.xml", "<r>\n</r>\n");
    Document document = Document::Open("limited.xml");
    Index count = 0;
    const auto add = [&](size_t length) {
      document.Build("n", std::string(length, 'v'));
      document.Commit();
      document.Go(Move::kParent, {});
      // Reached only if Commit didn't throw, so the count is that of the finished commits.
      ++count;
    };
    const auto inFile = [] { return Document::Open("limited.xml").Elements().Size() - 2; };
    limit(size);
    // The loop has no other end than the exception.
    EXPECT_THROW(for (;;) add(150), OsError);
    EXPECT_EQ(inFile(), count);
    // This one is longer than each of the limits, and it goes through the same document that has
    // just failed once.
    EXPECT_THROW(add(20000), OsError);
    EXPECT_EQ(inFile(), count);
    limit(RLIM_INFINITY);
    for (int i = 0; i < 60; ++i) {
      add(100);
      EXPECT_EQ(inFile(), count);
    }
  }
}

TEST(Document, SomebodyElsesChangesStay) {
  WriteWholeFile("shared.xml", "<r/>");
  Document first = Document::Open("shared.xml"), second = Document::Open("shared.xml");
  // Both build on the same version of the file before either saves.
  for (Document* document : {&first, &second}) document->Build("n", "");
  first.Commit();
  // The file has changed since this document read it, so a commit could overwrite the other
  // element. Opening it again is the way to go on.
  EXPECT_THROW(second.Commit(), BuildError);
  second = Document::Open("shared.xml");
  second.Build("m", "");
  second.Commit();
  first.Build("o", "");
  // Now the first document is the outdated one, although it was the first to save.
  EXPECT_THROW(first.Commit(), BuildError);
  EXPECT_EQ(ReadWholeFile("shared.xml"), "<r>\n  <n/>\n  <m/>\n</r>");
}

// Readers may continue in a newer version, but only if nothing except the last tag has moved.
TEST(Document, WhoReadsWhileElementsComeInTheMiddleGetsNoneTwice) {
  std::string text = "<r><a></a>";
  while (text.size() < 20000) text += "\n  <n>1</n>";
  WriteWholeFile("read.xml", text + "\n</r>");
  Document document = Document::Open("read.xml");
  std::vector<std::pair<File, std::string>> readers;
  // Alternates between the end of the root, where only the last tag has to move, and an element
  // near the start, where everything after it does.
  for (const char* parent : {"", "a", "", "a", "a", "", "", "a"}) {
    const std::string now = ReadWholeFile("read.xml");
    // Leaves out the last 5 bytes, the line end and </r>, because an addition at the end may
    // replace them.
    readers.emplace_back(File::Open("read.xml", Access::kRead), now.substr(0, now.size() - 5));
    if (*parent) document.Go(Move::kChild, {NodeType::kElement, parent, {}, Match::kName});
    document.Build("n", std::string(5000, 'v'));
    document.Commit();
    while (document.Go(Move::kParent, {})) continue;
  }
  // Each reader opened the file before one of the changes and reads only now, after all of them.
  // It must still get what was there when it opened the file.
  for (const auto& [file, read] : readers) EXPECT_EQ(file.Read(0, read.size()), read);
}

TEST(Document, WhatAnotherProgramAddsInTheMiddleOfAChangeIsNotLost) {
  WriteWholeFile("both.xml", "<r/>");
  Document first = Document::Open("both.xml");
  Index count = 0;
  // Either document may be refused, but an element counts only if its commit has reported success.
  const auto add = [&](Document& document) {
    document.Build("n", "");
    try {
      document.Commit();
      ++count;
    } catch (const OsError&) {
    } catch (const BuildError&) {
    }
    document.Go(Move::kParent, {});
  };
  add(first);
  add(first);
  // Runs at the next reading of the real-time clock, and so while the first document is at work on
  // its third element.
  meanwhile = [&] {
    Document second = Document::Open("both.xml");
    add(second);
  };
  add(first);
  // The replaced clock_gettime empties the variable, so this shows that the interruption has
  // really happened.
  EXPECT_FALSE(meanwhile);
  // It doesn't matter who succeeds. The file must have exactly the elements whose commits did.
  EXPECT_EQ(Document::Open("both.xml").Elements().Size() - 2, count);
}

TEST(Document, TheClockOfAFileServerMayBeAhead) {
  WriteWholeFile("ahead.xml", "<r/>");
  secondsBehind = 2;
  Document first = Document::Open("ahead.xml"), second = Document::Open("ahead.xml");
  // Each commit leaves a file time that is ahead of our clock. The document must not take its own
  // change for that of another program.
  for (int i = 0; i < 3; ++i) {
    first.Build("n", "");
    EXPECT_NO_THROW(first.Commit());
  }
  second.Build("n", "");
  // The tolerance must not go so far that a real change by somebody else is missed.
  EXPECT_THROW(second.Commit(), BuildError);
  secondsBehind = 0;
}

// For any input, there is a result or an error.
TEST(Document, SurvivesAnyDamage) {
  const std::string_view pieces[] = {"<r",
                                     ">",
                                     "<a x='1'",
                                     "/>",
                                     "</a>",
                                     "</r>",
                                     "<!DOCTYPE r [",
                                     "]>",
                                     "&lt;",
                                     "&e;",
                                     "<!--",
                                     "-->",
                                     "<![CDATA[",
                                     "]]>",
                                     "<?p ?>",
                                     " ",
                                     "\n",
                                     "text",
                                     "'",
                                     "\"",
                                     "=",
                                     "\xC3\xA4",
                                     "\xE4",
                                     "<!ENTITY e '<a>x</a>'>",
                                     "<!ENTITY % p SYSTEM 'x'>%p;",
                                     "SYSTEM 'x'"};
  std::string sample =
      "<?xml version='1.0' encoding='UTF-8'?><!DOCTYPE r [<!ENTITY e 'x'>]>\n"
      "<r a='1&lt;2'>\n <a k='v'>one &e; <!-- c --> two</a><b><![CDATA[<>]]></b><c/>\n</r>\n";
  std::mt19937 random(1);
  const auto below = [&](size_t n) { return random() % n; };
  int opened = 0;
  for (int i = 0; i < 20000; ++i) {
    std::string text;
    // Odd rounds overwrite one to three bytes of a valid document, even ones join up to twelve
    // fragments, so both nearly right and quite wrong texts occur.
    if (i % 2) {
      text = sample;
      for (size_t n = 1 + below(3); n; --n) text[below(text.size())] = static_cast<char>(random());
    } else {
      for (size_t n = 1 + below(12); n; --n) text += pieces[below(std::size(pieces))];
    }
    try {
      Document document = Document::FromText(text);
      ++opened;
      document.Go(Move::kChild, {NodeType::kElement, {}, {}, Match::kAny});
      document.Build("n", "v");
      // Only ParseError is caught below, so any other exception from these calls fails the test.
      document.Commit();
    } catch (const ParseError&) {
    }
  }
  // Makes sure that the steps after parsing are tested too, not just the errors.
  EXPECT_GT(opened, 100);
}

TEST(Document, NestsAsDeepAsItLikes) {
  // With so many levels, a function that called itself for each one would use up the stack, be it
  // in parsing, searching or destroying the tree.
  constexpr int kDeep = 1000000;
  std::string text;
  for (int i = 0; i < kDeep; ++i) text += "<a>";
  for (int i = 0; i < kDeep; ++i) text += "</a>";
  Document document = Document::FromText(text);
  const SearchTarget any{NodeType::kElement, {}, {}, Match::kAny};
  // Starts at 1 because the document begins at its root, the outermost <a>, so 999,999 moves lead
  // to the innermost.
  int depth = 1;
  while (document.Go(Move::kChild, any)) ++depth;
  EXPECT_EQ(depth, kDeep);
}

}  // namespace
}  // namespace vlt::xml
