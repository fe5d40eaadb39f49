// Callbacks that a module can define for a channel kind that it registers.
#include "base/text.h"
#include "channels/channel_kind.h"
#include "channels/kinds/kinds.h"
#include "channels/program.h"
#include "platform/path.h"
#include "platform/scratch.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

std::string seen;  // the calls that the kind has received

// A channel with one record, which every key finds. As a file, it translates names; as "[shop]...",
// it is a table.
class ShopChannel : public Channel {
 public:
  // Logs path and options as they arrive, passwords included, so that tests can compare what the
  // kind gets with what programs may see.
  ShopChannel(Interpreter& i, const Opening& opening) : Channel(i, *opening.kind) {
    recordSize = 100;
    seen += opening.path + '|' + opening.options + '\n';
  }

  // Opened as a keyed file, the channel looks up a name: the record gives the real path, and after
  // 0x8A its options. Opened as a table, it logs the last key of the request and gives its one
  // record, then the end.
  Answer Read(const Request& request, std::string_view& record) override {
    if (kind.IsKeyedFile()) {
      // Braces hold a value that contains semicolons, and }} stands for a brace within it, so the
      // whole of {a;b}};c} is one password.
      record = "[shop]stock;PSWD=secret\x8AKEEP=1;pwd={a;b}};c}";
      return request.key == "stock" ? Answer::kDone : Answer::kNoRecord;
    }
    seen += "to " + std::string(request.lastKey) + '\n';
    // The exchange marks the record as read and tells whether it was read before, so the second
    // call gives the end.
    if (std::exchange(isAtEnd_, true)) return Answer::kEnd;
    record = "carl\x8A";
    return Answer::kDone;
  }
  Answer MoveToKey(const Request&) override { return Answer::kDone; }
  Answer Key(const Request&, KeyOf which, std::string_view& key) override {
    if (which != KeyOf::kCurrent && which != KeyOf::kFirst && which != KeyOf::kLast) Refuse();
    key = "carl";  // the only record
    return Answer::kDone;
  }
  // The last key is a condition of the search, in the database's order.
  bool StopsAtLastKey() const override { return true; }

 private:
  bool isAtEnd_ = false;
};

// Null with an unchanged path means that there is no such table, which programs see as error 12.
// Null with a new path sends the interpreter on to open that name instead.
std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  if (opening.path == "[shop]none") return nullptr;
  if (opening.path == "[shop]list") {
    opening.path = "list";
    return nullptr;
  }
  return std::make_unique<ShopChannel>(in, opening);
}

// No value means that the kind doesn't know the fact. The interpreter then answers itself, as it
// does for RSZ with recordSize.
std::optional<std::string> Fact(Channel&, std::string_view name) {
  if (EqualIgnoringCase(name, "ROWS")) return "7";
  return std::nullopt;
}

// Each file callback logs its call. Creating succeeds only if the kind asked for is the serial
// one, and erasing fails only for "[shop]none", so a test can tell from the program's error that
// the result counts.
const ChannelKind kTable = {
    .names = {"[shop]"},
    .open = Open,
    .create =
        [](Interpreter&, const std::string& path, const ChannelKind& what) {
          seen += "create " + path + '\n';
          return &what == &kSerialKind;
        },
    .erase =
        [](Interpreter&, const std::string& path) {
          seen += "erase " + path + '\n';
          return path != "[shop]none";
        },
    .rename =
        [](Interpreter&, const std::string& path, std::string_view newName) {
          seen += "rename " + path + " to " + std::string(newName) + '\n';
          return true;
        },
    .withoutSecrets = WithoutPasswords,
    .fact = Fact,
    .hasKeys = true,
    .purgesShared = true,
    .unlocksAnyTime = true,
};
// Found by the mark at the start of a file, where "[Vltshp]" ends with it, instead of by a prefix
// of the name.
const ChannelKind kNames = {.mark = "shp]", .open = Open, .hasKeys = true, .isKeyed = true};

// The log is global and outlives a test, so it is cleared before each one.
struct Kinds : ScratchFolder {
  Kinds() {
    seen.clear();
    AddChannelKind(program.in, kTable);
    AddChannelKind(program.in, kNames);
  }
  BasicProgram program;
};

TEST_F(Kinds, NamesLeadThereWithAllOptionsAndNoPasswordIsKept) {
  // Mark and zeros together make a header of 256 bytes.
  WriteWholeFile("names", "[Vltshp]" + std::string(248, '\0'));
  EXPECT_EQ(program.Run("PREFIX FILE \"names\"\n"
                        "OPEN (1,OPT=\"TOP=5\")\"stock\"\n"
                        "A$=PATH(1)+\" \"+OPEN_OPTION(1)+\" \"+PATH(-1)\n"
                        "N=CHANNEL_OF(\"stock\")\n"
                        "UNLOCK (1)\n"),
            -1);
  // The options of the record come first and those of OPEN are added after a semicolon. The kind
  // gets the real passwords, while PATH and OPEN_OPTION show *** in their place.
  EXPECT_TRUE(seen.ends_with("[shop]stock;PSWD=secret|KEEP=1;pwd={a;b}};c};TOP=5\n")) << seen;
  EXPECT_EQ(program.Text("A"), "[shop]stock;PSWD=*** KEEP=1;pwd=***;TOP=5 [shop]stock;PSWD=***");
  EXPECT_EQ(program.Number("N"), 1);
}

TEST_F(Kinds, FileStatementsAskTheKindOfTheName) {
  EXPECT_EQ(program.Run("SERIAL \"[shop]a\"\n"
                        "PREFIX \"[shop]\"; ERASE \"b\"; PREFIX \"\"\n"
                        "RENAME \"[shop]b\" TO \"c\"\n"
                        "OPEN (1,ERR=*NEXT)\"[shop]none\"\n"
                        "E=ERR\n"
                        "ERASE \"[shop]none\",ERR=*NEXT\n"
                        "F=ERR\n"
                        "RENAME \"x\" TO \"[tcp]y\",ERR=*NEXT\n"),
            -1);
  // The prefix is joined to "b" before the kind is asked. The last RENAME, to a name of another
  // kind, fails without a call.
  EXPECT_EQ(seen, "create [shop]a\nerase [shop]b\nrename [shop]b to c\nerase [shop]none\n");
  EXPECT_EQ(program.Number("E"), 12);
  EXPECT_EQ(program.Number("F"), 12);
}

TEST_F(Kinds, ANameMayStandForAnother) {
  WriteWholeFile("list", "one\r\n");
  EXPECT_EQ(program.Run("OPEN (1)\"[shop]list\"; READ (1)A$; B$=PATH(1)\n"), -1);
  EXPECT_EQ(program.Text("A"), "one");
  EXPECT_TRUE(program.Text("B").ends_with("list"));
  EXPECT_EQ(program.Text("B").find("shop"), std::string::npos);
}

// "carl" comes after "M" in byte order, so comparing keys here would end the loop before its only
// record. StopsAtLastKey leaves that decision to the kind.
TEST_F(Kinds, TheEndOfASelectionIsPartOfTheRequest) {
  EXPECT_EQ(program.Run("SELECT N$ FROM \"[shop]stock\" BEGIN \"a\" END \"M\"\n"
                        "A$=A$+N$+FIN(LFO,\"rows\")+FIN(LFO,\"RSZ\")\n"
                        "NEXT RECORD\n"),
            -1);
  // The name "carl", 7 from Fact and 100 from recordSize, joined together.
  EXPECT_EQ(program.Text("A"), "carl7100");
  // Two reads, one for the record and one for the end, and both carry the last key.
  EXPECT_TRUE(seen.ends_with("to M\nto M\n")) << seen;
}

}  // namespace
}  // namespace vlt
