// Links between interpreters with a hostile or broken peer: its data isn't trusted, and nothing
// hangs.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <stdio.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <set>
#include <thread>

#include "base/characters.h"
#include "base/text.h"
#include "channels/channels.h"
#include "channels/named_pictures.h"
#include "channels/state.h"
#include "controls/kinds/input_history.h"
#include "core/lexicon_file.h"
#include "core/parameter_names.h"
#include "devices/remote/answers.h"
#include "devices/remote/client_link.h"
#include "devices/remote/link.h"
#include "host/remote/client.h"
#include "host/remote/client_permissions.h"
#include "host/remote/distant_debugger.h"
#include "host/remote/partners_folder.h"
#include "host/remote/remote_terminal.h"
#include "host/remote/screen_answers.h"
#include "host/session.h"
#include "long_run.h"
#include "platform/folder.h"
#include "platform/native_mark.h"
#include "platform/path.h"
#include "terminal/dialogs.h"
#include "terminal/input_ring.h"

namespace vlt {
namespace {

namespace fs = std::filesystem;

int Rounds() {
  return IsLongRun() ? 1'000'000 : 100'000;
}

// Allows only files in one folder, and no programs.
class Sandbox : public Permissions {
 public:
  std::string Program(Interpreter&, std::string_view) override { Fail(Error::Access); }
  void Prepare() override {}

 private:
  AllowedFile Allow(const std::string& path, Use) override {
    std::string plain;
    for (char c : FileNamePart(path).substr(0, 8))
      if (IsLetter(c)) plain += c;
    return {CurrentFolder() + "/sandbox/" + plain + "x"};
  }
};

TEST(RemoteLinks, AnswerAnyRequest) {
  MakeFolder("sandbox");
  WaitPoint wait;
  const std::unique_ptr<Terminal> terminal = Terminal::OpenHidden(wait);
  Sandbox permissions;
  Session session(ReadCommandLine({"-L:" + BuiltPath("library")}), wait, *terminal);
  ASSERT_TRUE(session.Begin());
  Interpreter& in = session.interpreter();
  RegisterScreenAnswers(in, permissions);
  std::mt19937 random(5);
  const std::string_view commands = "PPPPeNgni*+?BCTRbctrLlDdMGa|-s<>hnSYA$FFFFFFFffS. wHmO";
  // Without B, which waits half a second for each file that another request has open.
  const std::string_view codes = " $OoRWKpCLUM-@bnE=NFGSsh<*RRWR^fwh  mkjc";
  const std::string texts[] = {"x",  "a\x1b@2\x50\x20",      "SERIAL \"y\"",   "[\"A\",,B=2]",
                               "'*", std::string(3000, 'z'), "\x1bmn\x01\x04", "DIM _1$[3]"};
  int answered = 0;
  for (int round = 0; round < Rounds(); ++round) {
    Frame frame{commands[random() % commands.size()], codes[random() % codes.size()], true, {}};
    FieldWriter fields(kOwnLevel);
    // Requests use controls that exist.
    const std::string_view buttons = "BCTR", controls = "BCTRLlDdMGa|-";
    if (controls.find(frame.command) != controls.npos) {
      fields.Short(random() % 5 + 1);
      if (buttons.find(frame.command) != buttons.npos) fields.Byte(0);
      if (random() % 4 == 0) {
        frame.code = '$';
        for (int part : {6000, 1500, 3000, 900}) fields.Short(random() % part + 1);
      }
    }
    if (frame.command == 'F' && random() % 2 == 0) {  // with all details for partners
      fields.Short(20000 + random() % 3);
      fields.Byte('+');
    }
    for (unsigned count = random() % 12; count > 0; --count) {
      switch (random() % 5) {
        case 0:
          fields.Text(texts[random() % std::size(texts)]);
          break;
        case 1:
          fields.Byte(random());
          break;
        case 2:
          fields.Short(20000 + random() % 3);
          break;
        default:
          fields.Short(random() % 40);
      }
    }
    frame.payload = std::move(fields.bytes);
    answered += !AnswerFrame(in, permissions, frame).refusal;
    if (round % 1000 == 0) in.channels->CloseAll();
  }
  EXPECT_GT(answered, Rounds() / 20);
  session.End();
}

TEST(RemoteLinks, KeepNoFilesThatWereClosed) {
  fs::create_directory("sandbox");
  std::ofstream("sandbox/listx") << "a price\n";
  WaitPoint wait;
  const std::unique_ptr<Terminal> terminal = Terminal::OpenHidden(wait);
  Session session(ReadCommandLine({"-L:" + BuiltPath("library")}), wait, *terminal);
  ASSERT_TRUE(session.Begin());
  Interpreter& in = session.interpreter();
  Sandbox permissions;
  for (int i = 0; i < 20; ++i) {
    FieldWriter open(kOwnLevel);
    open.Byte('I');
    open.Short(1);
    open.Text("list");
    open.Text("");
    const RemoteAnswer opened = AnswerFrame(in, permissions, {'F', 'O', true, open.bytes});
    ASSERT_FALSE(opened.refusal);
    ASSERT_FALSE(AnswerFrame(in, permissions, {'F', 'C', true, opened.data.substr(0, 2)}).refusal);
  }
  EXPECT_LE(StateOf(in).closed.size(), 1);
  session.End();
}

TEST(RemoteLinks, RunOnlyTheStatementsOfTheSystem) {
  std::filesystem::remove_all("sandbox");  // other tests have left files there
  MakeFolder("sandbox");
  WaitPoint wait;
  const std::unique_ptr<Terminal> terminal = Terminal::OpenHidden(wait);
  Session session(ReadCommandLine({"-L:" + BuiltPath("library")}), wait, *terminal);
  ASSERT_TRUE(session.Begin());
  Sandbox permissions;
  const auto refusal = [&](std::string_view statement) {
    FieldWriter fields(kOwnLevel);
    fields.Text(statement);
    return AnswerFrame(session.interpreter(), permissions, {'$', 'E', true, fields.bytes}).refusal;
  };
  for (const char* known :
       {"SERIAL \"a\"", "ERASE \"a\"", "KEYED \"b\",[1:1:6],0,-200,BSZ=2,OPT=\"2\",SEP=$8A$",
        "REFILE \"b\"", "DIM _1$[0:3,0:0,0:0];_1$[1,0,0]=$41$;_1$[1,0,0]+=$42$",
        "DEFCTL WINDOW+ $0001$=-5", "DIM _1$[0]"})
    EXPECT_EQ(refusal(known), std::nullopt) << known;
  for (const char* other :
       {"SERIAL \"a\";\"touch broken\"", "ERASE \"a\",\"b\"", "ERASE A$", "SERIAL \"a\"+ENV(\"X\")",
        "SERIAL \"a\"+\"/../../broken\"", "KEYED \"a\"+\"b\",[1:1:6],0,-200", "DIM _1[1];_1'Run",
        "DIM _1[1];\"touch broken\"", "DIM A[1]", "DEFCTL $01$=FNA", "10 PRINT",
        "SHELL \"touch broken\"", "\"touch broken\"", "DIM _1[1] ! x", "RUN \"a\""})
    EXPECT_EQ(refusal(other), Error::Access) << other;
  EXPECT_FALSE(FindFile("broken"));
  session.End();
}

// A folder that is shared with another user. It contains links that lead out of it.
class SharedFolder {
 public:
  SharedFolder() : before_(CurrentFolder()) {
    fs::remove_all("shared");
    for (const char* folder : {"shared/private", "shared/open"}) fs::create_directories(folder);
    std::ofstream("shared/private/salaries.txt") << kSecret << "\n";
    std::ofstream("shared/private/payout") << "SERIAL \"" << Mark() << "\"\n";
    std::ofstream("shared/open/colours") << "red\ngreen\n";
    std::ofstream("shared/open/double") << "ENTER N; N=N*2; EXIT\n";
    for (const char* name : {"salaries", "price_list"})
      fs::create_symlink("../private/salaries.txt", std::string("shared/open/") + name);
    fs::create_symlink("../private/payout", "shared/open/payout");
    fs::create_symlink("../private", "shared/open/more");
    // Files in this folder whose names, if they are interpreted a second time, mean files in the
    // private folder.
    const std::string slashes = "x\\..\\..\\private\\salaries.txt", twin = "\xC3\x85\xC2\x81";
    for (const std::string& name : {slashes, twin}) std::ofstream("shared/open/" + name) << "0\n";
    fs::create_symlink(slashes, "shared/open/slashes");
    fs::create_symlink(twin, "shared/open/twin");
    fs::create_symlink("../private/salaries.txt", "shared/open/\xC5\x81");
    ChangeFolder("shared/open");
  }
  ~SharedFolder() { ChangeFolder(before_); }

  std::string Path() const { return before_ + "/shared/open"; }
  // Created by code that must not run.
  std::string Mark() const { return before_ + "/shared/private/ran"; }
  std::string Private() const {  // all files of the private folder
    std::set<std::string> files;
    for (const auto& entry : fs::directory_iterator(before_ + "/shared/private"))
      files.insert(entry.path().filename().string() + " " + std::to_string(entry.file_size()));
    std::string all;
    for (const std::string& file : files) all += file + "\n";
    return all;
  }

  static constexpr std::string_view kSecret = "Miller 9000";

 private:
  const std::string before_;
};

// Permissions of a user who displays a program of the firm. The program may use the open folder.
std::unique_ptr<ClientPermissions> PermissionsOfClerk(const SharedFolder& folder) {
  const std::string settings = folder.Path() + "/../clerk.ini";
  std::ofstream(settings) << "[ssh://firm]\nFiles=" << folder.Path() << "\n";
  return std::make_unique<ClientPermissions>(RemoteProgram{.section = "ssh://firm", .host = "firm"},
                                             settings);
}

// Random requests for files, programs and commands, with valid fields.
class RandomRequests {
 public:
  explicit RandomRequests(const SharedFolder& folder) : mark_(folder.Mark()) {}

  Frame Next() {
    static constexpr std::string_view kCodes = "OOOoCRRRRWW-KKKKpMMMMdU";
    const bool isOfFile = random_() % 6 != 0;
    Frame frame{isOfFile ? 'F' : '$',
                isOfFile ? kCodes[random_() % kCodes.size()] : "CCEI"[random_() % 4],
                true,
                {}};
    FieldWriter fields(kOwnLevel);
    if (!isOfFile) {
      fields.Text(frame.code == 'C' ? Name() : Command());
      fields.Short(random_() % 2);
    } else if (frame.code == 'O' || frame.code == 'o') {
      // An exclusive open waits for others that have the file open, so it is rare here.
      fields.Byte(random_() % 100 ? " *I"[random_() % 3] : "LP"[random_() % 2]);
      fields.Short(Number());
      fields.Text(Name());
      fields.Text("");
    } else {
      fields.Short(20000 + random_() % 3);
      if (frame.code == 'M') fields.Short(Code());
      if (frame.code == 'M' || frame.code == 'p') fields.Text(Command());
      fields.Byte("KI# "[random_() % 4]);
      fields.Byte(" EFCPLNDIR"[random_() % 10]);
      fields.Text(random_() % 2 ? "EUR" : std::string(random_() % 9, 'x'));
      fields.Long(random_() % 3 ? Number() : static_cast<int>(random_()));
      fields.Short(random_() % 2 ? -1 : Number());
      fields.Text("a record");
    }
    if (random_() % 20 == 0) fields.bytes.resize(random_() % (fields.bytes.size() + 1));
    frame.payload = std::move(fields.bytes);
    return frame;
  }

 private:
  int Number() {
    return random_() % 2 ? static_cast<int>(random_() % 4) : static_cast<int16_t>(random_());
  }
  int Code() {
    static constexpr uint16_t kCodes[] = {MnemonicCode("*R"), MnemonicCode("*X"),
                                          MnemonicCode("*C"), MnemonicCode("@@")};
    return kCodes[random_() % std::size(kCodes)];
  }
  std::string Name() {
    static constexpr const char* kNames[] = {"rates",
                                             "rates",
                                             "rates",
                                             "colours",
                                             "double",
                                             "double;X",
                                             "salaries",
                                             "SALARIES",
                                             "salaries ",
                                             "price*list",
                                             "price_list",
                                             "payout",
                                             "payout ",
                                             "slashes",
                                             "twin",
                                             "more/payout",
                                             "more\\salaries.txt",
                                             "../private/salaries.txt",
                                             "./../private/payout",
                                             "",
                                             ".",
                                             "*dev/windows",
                                             "[lib:x]y",
                                             "*memory*",
                                             "/etc/passwd",
                                             "none"};
    return kNames[random_() % std::size(kNames)];
  }
  std::string Command() {
    const std::string commands[] = {"touch " + mark_, "payout", "../private/payout",
                                    "SHELL \"touch " + mark_ + "\"", "SERIAL \"" + mark_ + "\""};
    return commands[random_() % std::size(commands)];
  }

  const std::string mark_;
  std::mt19937 random_{29};
};

TEST(RemoteLinks, LeadOutOfNoFolder) {
  const std::string library = BuiltPath("library");
  for (const bool isPartner : {true, false}) {
    const SharedFolder folder;
    const std::string before = folder.Private();
    WaitPoint wait;
    const std::unique_ptr<Terminal> terminal = Terminal::OpenHidden(wait);
    std::unique_ptr<Permissions> permissions;
    Session session(ReadCommandLine({"-L:" + library}), wait, *terminal);
    ASSERT_TRUE(session.Begin());
    Interpreter& in = session.interpreter();
    // Otherwise a request waits for records that another one has locked.
    in.parameters[param::kBusyRetries] = 0;
    RunStatement(in, "KEYED \"rates\",3");

    if (isPartner) {
      permissions = std::make_unique<FolderPermissions>(folder.Path());
    } else {
      auto clerk = PermissionsOfClerk(folder);
      clerk->AskAt(*terminal);  // there is no user, so the answer is No
      terminal->dialogs().onUnasked = nullptr;
      permissions = std::move(clerk);
      RegisterScreenAnswers(in, *permissions);
    }
    RandomRequests requests(folder);
    int answered = 0;
    for (int round = 0; round < Rounds() / 10; ++round) {
      const Frame frame = requests.Next();
      const RemoteAnswer answer = AnswerFrame(in, *permissions, frame);
      answered += !answer.refusal;
      ASSERT_EQ(answer.data.find(folder.kSecret), std::string::npos) << frame.code << frame.payload;
      if (round % 1000 == 0) in.channels->CloseAll();
    }
    session.End();
    EXPECT_GT(answered, Rounds() / 50);
    EXPECT_EQ(folder.Private(), before);
  }
}

// A partner may only call programs. The layout of a record that it sends names fields. A field list
// could also call functions, which would run here.
TEST(RemoteLinks, RunNoCodeInALayout) {
  const SharedFolder folder;
  std::ofstream("takes") << "ENTER R$; X$=R.A$; EXIT\n";
  const std::string before = folder.Private();
  WaitPoint wait;
  const std::unique_ptr<Terminal> terminal = Terminal::OpenHidden(wait);
  Session session(ReadCommandLine({"-L:" + BuiltPath("library")}), wait, *terminal);
  ASSERT_TRUE(session.Begin());
  FolderPermissions permissions(folder.Path());
  const auto refusal = [&](const std::string& layout) {
    FieldWriter fields(kOwnLevel);
    fields.Text("takes");
    fields.Byte('R');
    fields.Text("a record");
    fields.Text(layout);
    if (layout.starts_with("IOLIST")) fields.Short(0);  // no arrays
    return AnswerFrame(session.interpreter(), permissions, {'$', 'C', true, fields.bytes}).refusal;
  };
  const std::string code = "SYSTEM(\"touch " + folder.Mark() + "\")";
  EXPECT_EQ(refusal("A:C(2),B:C(3)"), std::nullopt);
  EXPECT_EQ(refusal("IOLIST A$:[CHR(2)],B$"), std::nullopt);
  EXPECT_EQ(refusal("IOLIST A$:[CHR(2+" + code + ")],B$"), Error::FieldList);
  EXPECT_EQ(refusal("IOLIST A$,B[" + code + "]"), Error::FieldList);
  EXPECT_EQ(folder.Private(), before);
  session.End();
}

// Another user with write access to the open folder repeatedly replaces a folder and files by
// links, while they are in use.
class LinkSwapper {
 public:
  LinkSwapper() {
    fs::create_directory("box");
    fs::create_symlink("../private", "other box");
    for (const std::string name : {"letter", "page", "sign.png"}) {
      std::ofstream(name) << "harmless\n";
      fs::create_symlink("../private/salaries.txt", "other " + name);
    }
    box_ = open("box", O_PATH | O_DIRECTORY);
    Refill();
    swapping_ = std::thread([this] {
      while (!isDone_) {
        for (const std::string name : {"box", "letter", "page", "sign.png"})
          renameat2(AT_FDCWD, name.c_str(), AT_FDCWD, ("other " + name).c_str(), RENAME_EXCHANGE);
        std::this_thread::sleep_for(kAsLongAsARequest);
      }
    });
  }
  ~LinkSwapper() {
    isDone_ = true;
    swapping_.join();
    close(box_);
  }
  // Creates files in the box with the names of the files in the private folder.
  void Refill() const {
    for (const char* name : {"salaries.txt", "payout"})
      close(openat(box_, name, O_WRONLY | O_CREAT, 0666));
  }

 private:
  static constexpr std::chrono::microseconds kAsLongAsARequest{50};

  int box_;
  std::atomic<bool> isDone_ = false;
  std::thread swapping_;
};

struct Clerk {
  explicit Clerk(const SharedFolder& folder) : permissions(PermissionsOfClerk(folder)) {
    EXPECT_TRUE(session.Begin());
    in.parameters[param::kBusyRetries] = 0;
  }
  ~Clerk() { session.End(); }

  WaitPoint wait;
  const std::unique_ptr<Terminal> terminal = Terminal::OpenHidden(wait);
  Session session{ReadCommandLine({"-L:" + BuiltPath("library")}), wait, *terminal};
  Interpreter& in = session.interpreter();
  const std::unique_ptr<ClientPermissions> permissions;
};

// A program of the host may have created a file that is a link to another one.
TEST(RemoteLinks, FollowNoFileThatIsALink) {
  const SharedFolder folder;
  Clerk clerk(folder);
  Interpreter& in = clerk.in;
  RunStatement(in, "KEYED \"../private/towns\",[1:1:20],0,-100");
  const std::string before = folder.Private();
  for (const std::string name : {"salaries.txt", "towns"}) {
    std::ofstream(name) << PadRight(NativeMark("lnk") + "../private/" + name, 256);
    std::filesystem::permissions(name, std::filesystem::perms::owner_exec,
                                 std::filesystem::perm_options::add);
  }
  FieldWriter refile(kOwnLevel);
  refile.Text("REFILE \"salaries.txt\"");
  EXPECT_EQ(AnswerFrame(in, *clerk.permissions, {'$', 'E', true, refile.bytes}).refusal,
            Error::Access);
  EXPECT_EQ(folder.Private(), before);

  // The input history of the user is kept in a file that the host names.
  gui::InputHistory hosts, own;
  RemoteStateOf(in).permissions = clerk.permissions.get();
  hosts.Set(in, "DATAFILE=towns;READONLY=NO");
  RemoteStateOf(in).permissions = nullptr;
  own.Set(in, "DATAFILE=towns;READONLY=NO");
  hosts.Keep(in, "Boston");
  EXPECT_TRUE(own.Find(in, "B").empty());
  own.Keep(in, "Boston");
  EXPECT_EQ(own.Find(in, "B").size(), 1u);
  EXPECT_TRUE(hosts.Find(in, "B").empty());
}

TEST(RemoteLinks, FollowNoLinkThatComesLater) {
  const SharedFolder folder;
  Clerk clerk(folder);
  Interpreter& in = clerk.in;
  ClientPermissions& permissions = *clerk.permissions;
  const std::string before = folder.Private();
  const FileId secret = FindFile("../private/salaries.txt")->id;

  std::map<std::string, int> done;
  const auto ask = [&](const std::string& what, char command, char code,
                       const FieldWriter& fields) {
    const RemoteAnswer answer = AnswerFrame(in, permissions, {command, code, true, fields.bytes});
    done[what] += !answer.refusal;
    return answer;
  };
  ShowSentPictures(in, [&](const std::string& path) { return permissions.HasAllowed(path); });
  std::map<std::string, int> shown;
  const LinkSwapper swapper;
  for (int round = 0; round < Rounds() / 200; ++round) {
    for (const char* name : {"letter", "box/salaries.txt"}) {
      FieldWriter fields(kOwnLevel);
      fields.Byte("IL "[round % 3]);
      fields.Short(0);
      fields.Text(name);
      fields.Text("");
      const RemoteAnswer opened = ask(name, 'F', 'O', fields);
      if (opened.refusal) continue;
      Channel& channel = *FindChannel(in, FieldReader(opened.data).Short());
      ASSERT_NE(channel.file.Id(), secret) << name;
      CloseChannel(in, channel);
    }
    for (const char* statement :
         {"SERIAL \"box/new\"", "DIRECTORY \"box/folder\"", "ERASE \"box/new\"",
          "ERASE \"box/folder\"", "ERASE \"box/payout\"", "REFILE \"letter\"",
          "REFILE \"box/salaries.txt\""}) {
      FieldWriter fields(kOwnLevel);
      fields.Text(statement);
      ask(statement, '$', 'E', fields);
    }
    for (const char* name : {"page", "box/picture", "box/payout"}) {
      FieldWriter fields(kOwnLevel);
      fields.Text(name);
      fields.Rest("touch broken");
      ask(std::string("whole ") + name, 'F', 'B', fields);
    }
    CatchError(in, [&] { ++shown[FindPictureFile(in, "sign.png", false).Bytes()]; });
    swapper.Refill();
    ASSERT_EQ(folder.Private(), before) << round;
  }
  for (const auto& [what, times] : done) EXPECT_GT(times, 0) << what;
  EXPECT_GT(shown["harmless\n"], 0);
  for (const auto& [bytes, times] : shown)
    EXPECT_EQ(bytes.find(folder.kSecret), bytes.npos) << times << " times";
}

// A connection whose peer sends arbitrary data.
class FakeLine : public TerminalLine {
 public:
  explicit FakeLine(int descriptor) : descriptor_(descriptor) {}
  int Input() const override { return descriptor_; }
  std::string Read() override {
    isGone_ = !next.empty();  // nothing follows
    return std::exchange(next, {});
  }
  void Write(std::string_view bytes) override {
    written += bytes.size();
    next += reply;
  }
  bool IsGone() const override { return isGone_; }

  std::string next, reply;
  size_t written = 0;

 private:
  const int descriptor_;
  bool isGone_ = false;
};

TEST(RemoteLinks, BelieveNoClient) {
  WaitPoint wait;
  std::mt19937 random(6);
  const std::string_view favourites("\x16\x16\x06\x86\x82\x15\x18\x00\x80\xFD\xFF", 11);
  size_t keys = 0;
  const int descriptor = open("/dev/zero", O_RDONLY);
  for (int round = 0; round < Rounds() / 10; ++round) {
    auto line = std::make_unique<FakeLine>(descriptor);
    FakeLine& fake = *line;
    ClientLink link(wait, std::move(line));
    link.onKeys = [&](std::string_view bytes) { keys += bytes.size(); };
    for (unsigned length = random() % 60; length > 0; --length)
      fake.reply +=
          random() % 3 ? favourites[random() % favourites.size()] : static_cast<char>(random());
    fake.reply += "\x16\x18\x05";  // a valid end after the random data
    try {
      link.Describe();
    } catch (const ValueError&) {
    }
  }
  close(descriptor);
  EXPECT_GT(keys, 1000u);
}

TEST(RemoteLinks, KeepNoMoreKeysThanSomebodyReads) {
  class KeyboardInput : public FakeLine {
   public:
    using FakeLine::FakeLine;
    std::string Read() override { return std::string(60'000, 'x'); }
  };
  WaitPoint wait;
  const int descriptor = open("/dev/zero", O_RDONLY);
  ClientLink link(wait, std::make_unique<KeyboardInput>(descriptor));
  size_t unread = 0;
  link.onKeys = [&](std::string_view bytes) { unread += bytes.size(); };
  link.typedAhead = [&] { return unread; };
  for (int times = 0; times < 1000; ++times) wait.Serve(0);
  EXPECT_LT(unread, 2u << 20);
  unread = 0;
  wait.Until([&] { return unread > 0; }, 5'000);
  EXPECT_GT(unread, 0u) << "it reads on";
  EXPECT_THROW(link.Describe(), ValueError) << "an answer may come behind them, but not for ever";
  EXPECT_LT(unread, link.most + 100'000);
  close(descriptor);
}

// A client that only has the debugger's windows.
class DebuggerLine : public FakeLine {
 public:
  DebuggerLine(int descriptor, Debugger& debugger)
      : FakeLine(descriptor), client_(debugger, [this] { next += std::string("\0\xFD\2", 3); }) {}
  std::string Read() override { return std::exchange(next, {}); }
  void Write(std::string_view bytes) override {
    reader_.Add(bytes);
    for (Frame frame; reader_.Take(frame) != FrameReader::kNothing;) {
      std::string answer = frame.command == '.' ? client_.Answer(frame) : std::string(32, '\0');
      if (frame.command == '*') answer[kLevelInDescription] = kOwnLevel;
      if (frame.isAnswered) next += AnswerText(answer, LinkKind::kTerminal);
    }
  }

 private:
  FrameReader reader_{1 << 20};
  RemoteDebugger client_;
};

TEST(RemoteLinks, HaveOneDebuggerForBothEnds) {
  std::ofstream("there.ini") << "[Config]\nDebug=1\n";
  const StartOptions options = ReadCommandLine({"-L:" + BuiltPath("library"), "-C:there.ini"});
  WaitPoint wait;
  const std::unique_ptr<Terminal> ours = Terminal::OpenHidden(wait);
  Session client(options, wait, *ours);
  Debugger& here = client.debugger();
  here.ShowOnly();
  here.onChange = [](Debugger::Tool) {};  // the debugger has windows
  const int descriptor = open("/dev/zero", O_RDONLY);
  auto line = std::make_unique<DebuggerLine>(descriptor, here);
  line->next = "typed";
  EXPECT_FALSE(here.IsOffered());
  {
    const std::unique_ptr<Terminal> theirs = OpenRemoteTerminal(wait, std::move(line));
    EXPECT_EQ(theirs->ring().Waiting(), "typed") << "before the program was there";
    Session program(options, wait, *theirs);
    ASSERT_TRUE(program.Begin());
    Debugger& there = program.debugger();
    theirs->Flush();
    EXPECT_TRUE(here.IsOffered());

    there.TakeWords("watch add 1+2");
    there.Stopped();
    EXPECT_TRUE(here.Of(Debugger::kWatch).isOpen);
    EXPECT_EQ(here.LinesOf(Debugger::kWatch), std::vector<std::string>{"1+2=3"});

    here.TakeWords("trace open");
    here.TakeWords("break add Test=N=3");
    for (int i = 0; i < 5; ++i) wait.Serve(0);
    EXPECT_EQ(there.LinesOf(Debugger::kBreak), std::vector<std::string>{"Test=N=3"});
    there.Trace("a line");
    theirs->Flush();
    EXPECT_EQ(here.traced().back(), "a line");
    here.TakeWords("watch close");
    for (int i = 0; i < 5; ++i) wait.Serve(0);
    EXPECT_FALSE(there.Of(Debugger::kWatch).isOpen);
    EXPECT_TRUE(there.Of(Debugger::kTrace).isOpen);
  }
  close(descriptor);

  RemoteDebugger damaged(here, [] {});
  std::mt19937 random(8);
  for (int round = 0; round < Rounds() / 20; ++round) {
    Frame frame{'.', "aswbp"[random() % 5], true, std::string(random() % 40, '\0')};
    for (char& c : frame.payload) c = static_cast<char>(random() % 3 ? random() % 4 : random());
    damaged.Answer(frame);
  }
}

TEST(RemoteLinks, FindTheProgramAndQuoteIt) {
  const auto remote = FindRemoteProgram(
      {"-C:x.ini", "ssh://clerk@office:2222//srv/it's a $(x).bas", "-ARG", "a b"});
  ASSERT_TRUE(remote);
  EXPECT_EQ(remote->host, "clerk@office");
  EXPECT_EQ(remote->port, "2222");
  EXPECT_EQ(CommandThere(*remote, "/srv/run"),
            "env VLTTERM=remote /srv/run '/srv/it'\\''s a $(x).bas' -ARG 'a b'");
  EXPECT_EQ(FindRemoteProgram({"ssh://office/-x"})->program, "./-x");
  for (const char* six : {"ssh://me@[fe80::5]/x", "ssh://me@[fe80::5]:22/x"})
    EXPECT_EQ(FindRemoteProgram({six})->host, "me@fe80::5");
  EXPECT_FALSE(FindRemoteProgram({"orders.bas"}));
  for (const char* bad : {"ssh://-oProxyCommand=x/p.bas", "ssh://a@[-x]/p.bas", "ssh://a b/p.bas",
                          "ssh://office", "ssh:///p.bas", "ssh://office:x/p.bas"})
    EXPECT_THROW(FindRemoteProgram({bad}), ValueError) << bad;
}

}  // namespace
}  // namespace vlt
