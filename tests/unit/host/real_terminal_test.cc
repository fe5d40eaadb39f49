// The interpreter in a real terminal: tmux types the keys and shows the screen.
#include <gtest/gtest.h>

#include <array>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <thread>

#include "base/encoding.h"
#include "base/line_drawing.h"
#include "core/lexicon_file.h"
#include "platform/wait.h"
#include "terminal/screen.h"
#include "terminal/terminal.h"

namespace vlt {
namespace {

// Gives each test a tmux server of its own, named by socket_, in which the interpreter runs as it
// would for a user. Start or StartInShell opens a detached session, Type sends keys to it, and
// Await reads the screen again and again until an expected text is there. Typing doesn't wait for
// the program, so the tests keep in step with it by awaiting a text before they send keys that
// depend on it. Restart gives up the server in the middle of a test, so that a second session can
// follow.
class RealTerminal : public testing::Test {
 protected:
  // Also runs after a failed expectation. Ending the server ends its sessions with it, including
  // the sleep that Start leaves behind.
  ~RealTerminal() override { Tmux("kill-server"); }

  // The command passes through a shell, so the quotes in it are for that shell. Error messages of
  // tmux become part of the result, and its exit status is dropped: a command that fails shows
  // itself by an unexpected text.
  std::string Tmux(const std::string& command) {
    std::string output;
    // The name after -L separates this server from one that the user may be running, and the empty
    // configuration keeps personal key bindings and colours out of the tests.
    std::string line = "tmux -L " + socket_ + " -f /dev/null " + command + " 2>&1";
    FILE* pipe = popen(line.c_str(), "r");
    std::array<char, 4096> bytes;
    while (size_t n = fread(bytes.data(), 1, bytes.size(), pipe)) output.append(bytes.data(), n);
    pclose(pipe);
    return output;
  }
  // The whole command stands in single quotes, so the program's name must not contain any. After
  // the program, the session shows its exit status as "ended 0", for example, and the sleep keeps
  // the last screen readable. An empty name starts the interpreter at its prompt. The trap catches
  // the signal instead of ignoring it, because an ignored signal would also be ignored by the
  // program that the shell starts.
  void Start(const std::string& program, const std::string& size = "-x 80 -y 25") {
    // Without the trap, the shell would end with the program that Ctrl+C has ended.
    Tmux("new-session -d " + size + " 'trap : INT; LC_ALL=C.UTF-8 " + BuiltPath("vltwin") + " " +
         program + "; echo ended $?; sleep 60'");
  }
  // Starts the program in an interactive shell, which can be used after the program was stopped.
  void StartInShell(const std::string& program, const std::string& size = "-x 80 -y 25") {
    // Without --norc, the user's own prompt and aliases would get into the screens that the tests
    // compare.
    Tmux("new-session -d " + size + " 'bash --norc'");
    Type("'" + BuiltPath("vltwin") + " " + program + "' Enter");
  }
  // Words that tmux knows are keys, such as Enter, BSpace, C-c for Ctrl+C or M-n for Alt+N, and
  // other words are sent as their characters. A text with spaces needs quotes to remain one word.
  // After -l, everything is sent literally, which the mouse reports need. The call returns when
  // tmux has the keys, not when the program has read them.
  void Type(const std::string& keys) { Tmux("send-keys " + keys); }
  // tmux leaves out the spaces at the end of each row. This is why expected texts can continue
  // with a line end directly after the last visible character.
  std::string Screen() { return Tmux("capture-pane -p"); }
  // With -e, the text contains the escape sequences for colours and other attributes. As the
  // cursor's position follows, two equal results mean the same picture.
  std::string Look() {
    return Tmux("capture-pane -e -p") + Tmux("display-message -p '#{cursor_x},#{cursor_y}'");
  }
  // Waits until the screen shows this text, or begins with it, and returns the screen.
  std::string Await(const std::string& text, bool atTop = false) {
    std::string screen;
    // Waits for 400 times 50 ms, about 20 seconds, plus the time that tmux takes. A text that is
    // still on the screen from an earlier step is found at once, so callers have to choose one
    // that the awaited step brings.
    for (int tries = 0; tries < 400; ++tries) {
      screen = Screen();
      if (atTop ? screen.starts_with(text) : screen.find(text) != screen.npos) return screen;
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    // This failure doesn't end the test: the caller gets the last screen and goes on, and the
    // message shows what was there instead.
    ADD_FAILURE() << "never shown: " << text << "\n" << screen;
    return screen;
  }

  // A server that is ending would still accept the next session, so the next one gets a new name.
  void Restart() {
    Tmux("kill-server");
    socket_ = NewName();
  }

 private:
  // The clock's count differs between two calls as long as the clock has moved on, which is enough
  // for servers that are started one after the other.
  static std::string NewName() {
    return "vlt" + std::to_string(std::chrono::steady_clock::now().time_since_epoch().count());
  }
  std::string socket_ = NewName();
};

TEST_F(RealTerminal, TakesAnOrder) {
  Start(ProjectPath("examples/order_entry.bas"));
  std::string form = Await("F4 Exit");
  Type("F2");
  Await("Eriksson AB");
  Type("Down Down Enter");
  Await("Customer  Clarke and Daughter");
  std::string again = Screen();
  // The list of customers has covered a part of the form. After the choice it must be gone, and
  // its rows with it.
  EXPECT_EQ(again.find("Eriksson"), again.npos);
  Type("Enter 31122026 Enter");
  Await("Delivery  31-12-2026");
  // The quotes make the space a part of the item's name. The last Enter has no text before it, and
  // leads to the question whether to save.
  Type("'Oak table' Enter 12 Enter 149.5 Enter Enter");
  std::string covered = Await("Save this order? (Y/N)");
  // The total is 12 * 149.50 = 1,794.00. It is still visible to the right of the box, and the
  // item's name to the left, so the box covers no more than its own cells.
  EXPECT_NE(covered.find("│ Oak table     ┌─────────────Save─────────────┐ 1,794.00      │"),
            covered.npos)
      << covered;
  Type("Y Enter");
  Await("Order 1002");
  Type("F4");
  Await("Goodbye\nended");
}

TEST_F(RealTerminal, KeepsCustomersByKeysAlone) {
  Start(ProjectPath("examples/customers.bas"));
  Await("Dumont SA");
  Type("M-n");
  // The name contains a comma and a vertical bar, the character that separates the items when a
  // list is loaded. It must come back from the file and into the list in one piece.
  Type("-l 'Miller, Sons|Co'");
  Type("Tab");
  Type("-l Leeds");
  Type("M-s");
  std::string screen = Await("Miller, Sons|Co is saved.");
  EXPECT_NE(screen.find("1005    Miller, Sons|Co                 Leeds"), screen.npos) << screen;
  // A colleague changes the customer that is still in the form.
  std::ofstream("colleague.bas")
      << "OPEN (1)\"customers\"\n"
         "WRITE (1,KEY=\"1005\")\"1005\",\"Miller\",\"Hull\",0,\"Y\",1\n";
  // The second program has ended, and its record is written, before the form saves again. So the
  // form holds an outdated record at that moment, without any race.
  EXPECT_EQ(std::system((BuiltPath("vltwin") + " colleague.bas").c_str()), 0);
  Type("M-s");
  screen = Await("Another user has changed this customer");
  // The refusal also brings the other user's values into view.
  EXPECT_NE(screen.find("Hull"), screen.npos) << screen;
  Type("M-f");
  Type("-l mill");
  Type("M-d");
  screen = Await("Delete Miller?");
  // The search text "mill" finds Miller in spite of its small letter, and leaves Dumont out of the
  // list.
  EXPECT_EQ(screen.find("Dumont"), screen.npos) << screen;
  // Typed ahead: the keys after the answer are for the form.
  Type("Enter M-f BSpace BSpace BSpace BSpace");
  // Four times BSpace removes the four letters of "mill", so the list is complete again, except
  // for the deleted customer.
  screen = Await("Dumont SA");
  EXPECT_EQ(screen.find("1005"), screen.npos) << screen;
}

// Programs connect to this machine through ssh, as if it were another one.
class OwnSshServer {
 public:
  // Programs get these variables by inheritance, and a tmux server keeps the environment in which
  // it was started. The object must therefore exist before Start, and a server that is already
  // running wouldn't notice it.
  OwnSshServer() {
    namespace fs = std::filesystem;
    fs::create_directory("keys");
    // The stream is a temporary object and closes the file at the end of the statement, so the
    // file is complete before a program can read it. Many tests here write their programs in this
    // way.
    std::ofstream("ssh.ini") << "[ssh://localhost]\nCommand=" << BuiltPath("vltwin") << "\n";
    setenv("VLT_KEYS", fs::absolute("keys").c_str(), 1);
    setenv("VLTSSH", ProjectPath("tests/with_sshd").c_str(), 1);
    setenv("VLTINI", fs::absolute("ssh.ini").c_str(), 1);
  }
  ~OwnSshServer() {
    // The variables belong to the whole test process. If they stayed, later tests would also
    // connect through this server.
    for (const char* name : {"VLT_KEYS", "VLTSSH", "VLTINI"}) unsetenv(name);
  }
};

// Compares every cell, with colours and cursor.
TEST_F(RealTerminal, LooksTheSameFromAnotherMachine) {
  const std::string program = ProjectPath("examples/order_entry.bas");
  // Plays the same session for any start address and returns one picture for each awaited step, so
  // that pictures with the same index can be compared.
  const auto play = [&](const std::string& start) {
    std::vector<std::string> seen;
    // The awaited text can appear before the rest of its window does, above all over a connection.
    // So the picture is taken when two looks, 100 ms apart, are equal. The first comparison is
    // with an empty string, which forces at least one second look.
    const auto await = [&](const std::string& text) {
      Await(text);
      std::string before, now = Look();
      for (; now != before; now = Look()) {  // until the screen no longer changes
        before = now;
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
      }
      seen.push_back(now);
    };
    Start(start);
    await("F4 Exit");
    Type("F2");
    await("Eriksson AB");
    Type("Down Down Enter");
    await("Customer  Clarke and Daughter");
    // "Oak tabel" loses its last two letters and gets "le", which makes "Oak table". Two steps to
    // the left then put the cursor before the "l", so the X gives "Oak tabXle".
    Type("Enter 31122026 Enter 'Oak tabel' BSpace BSpace le");
    await("Oak table");
    Type("Left Left X");
    await("Oak tabXle");
    Type("Enter 999 Enter 9999.99 Enter");
    // 999 * 9999.99 = 9,989,990.01, a total that needs many columns.
    await("Total                                      9,989,990.01");
    Type("F4");
    await("ended");
    // The next session needs a new server, because this one would pass on the environment from
    // before OwnSshServer was created.
    Restart();
    return seen;
  };
  // This must come before the variables are set, since it is the local picture that the other one
  // is measured by.
  const std::vector<std::string> here = play(program);
  const OwnSshServer server;
  const std::vector<std::string> there = play("ssh://localhost/" + program);
  // The loop below uses one index for both lists, so the test must end here if their lengths
  // differ.
  ASSERT_EQ(here.size(), there.size());
  for (size_t i = 0; i < here.size(); ++i) EXPECT_EQ(here[i], there[i]) << "at step " << i;

  // The error message is below the window that was visible.
  std::ofstream("fails.bas") << "PRINT 'CS',\"lower\",'PUSH','CS',\"upper\"; A=1/0\n";
  // The path is absolute, as it must hold without regard to the directory in which the other side
  // starts.
  Start("ssh://localhost/" + std::filesystem::absolute("fails.bas").string());
  const std::string failed = Await("ended 1");
  // The window with "upper" was the visible one when the division failed. It stays at the top with
  // the message right below it, and "lower" doesn't come back.
  EXPECT_TRUE(failed.starts_with("upper\nDivision by zero")) << failed;
}

// Returns a customer's record after the example has ended.
std::string Customer(const std::string& number) {
  // Sends a small program to the interpreter's standard input. The doubled backslashes leave \n
  // for printf, which turns it into line ends. The number is put into the quoted text as it is, so
  // it must consist of plain digits or letters.
  FILE* program =
      popen(("printf 'OPEN (1)\"customers\"\\nREAD (1,KEY=\"" + number +
             "\")N$,A$,B$,L,C$,P\\nPRINT A$,\"/\",B$,L,C$,P\\n' | " + BuiltPath("vltwin") + " 2>&1")
                .c_str(),
            "r");
  std::array<char, 4096> bytes;
  // fread returns at the end of the output or when the array is full, so one call is enough for a
  // record of less than 4096 bytes.
  std::string output(bytes.data(), fread(bytes.data(), 1, bytes.size(), program));
  pclose(program);
  return output;
}

// Each OBTAIN of this program is followed by a PRINT in a row of its own, so every step of the
// test leaves its result on the screen. Item 2, "banana", is chosen at the start.
TEST_F(RealTerminal, HasControlsWithKeysOfTheirOwn) {
  std::ofstream("keys.bas")
      << "PRINT 'CS',\n"
         "LIST_BOX 10,@(0,1,12,5); LIST_BOX LOAD 10,\"apple|banana|berry|Damson|\"\n"
         "LIST_BOX WRITE 10,2; MULTI_LINE 20,@(0,8,10,3); SET_FOCUS 10\n"
         "MULTI_LINE WRITE 20,\"aaaa bbbb cccc\"\n"
         "OBTAIN @(0,15),K$; LIST_BOX READ 10,A$; PRINT @(0,15),CTL,A$,\n"
         "OBTAIN @(0,16),K$; LIST_BOX READ 10,A$; PRINT @(0,16),CTL,A$,\n"
         "OBTAIN @(0,14),K$; LIST_BOX READ 10,A$; PRINT @(0,14),CTL,A$,\n"
         "DEFCTL $09$=9; OBTAIN @(0,17),K$; SET_FOCUS READ N; PRINT @(0,17),CTL,N,\n"
         "BUTTON 30,@(0,-1,8,1)=\"&Help\"; OBTAIN @(0,18),K$; PRINT @(0,18),CTL,\n"
         "MULTI_LINE 40,@(40,1,12,1); MULTI_LINE WRITE 40,\"one\"\n"
         "SET_FOCUS 40; OBTAIN @(0,19),K$\n";
  Start("keys.bas");
  const std::string form = Await("cccc");
  // The text has no line ends of its own. The field breaks it between the words.
  EXPECT_NE(form.find("aaaa\nbbbb\ncccc"), form.npos) << form;
  // From "banana", the letter b goes on to the next item with it, "berry". Pressed again, it
  // starts over from the top and returns to "banana".
  Type("b Enter");
  Await("10berry");
  Type("b Enter");
  Await("10banana");
  Type("d Enter");  // no item begins with a lower-case d
  Await("10Damson");
  Type("Tab");
  // DEFCTL has given Tab the value 9, so the program hears 9 instead of the list's own number. The
  // 10 after it shows that the focus has stayed in the list.
  Await(" 9 10");
  Type("M-h");  // on a text terminal, only a letter represents the buttons of a window's bar
  Await("\n 30\n");
  Await("one");
  // Selects the whole text "one", cuts it out and pastes it twice, so the field must show
  // "oneone".
  Type("C-a C-x C-v C-v");
  Await("oneone");
}

// Runs without tmux: the program opens a window of the desktop, which Qt draws without a display,
// and the keys and clicks come from a file of steps. The result is checked in the customer file
// and not on a screen.
TEST(WindowOfTheDesktop, KeepsCustomers) {
  // A file from an earlier run could already contain customer 1005, and the new customer would
  // then not be the one that is read below.
  unlink("customers");
  std::ofstream("steps")
      << "type york\n"
         "click 20,4\n"
         "key Alt+N\n"
         "type Evans\nkey Tab\ntype Hull\nkey Tab\ntype 75.5\nkey Tab\nkey Space\n"
         "click 63,13\n"
         "click 30,17\n"
         "click 12,1\nkey Alt+C\nkey X\n";
  // If a step waits for something that doesn't come, timeout ends the program after a minute. Its
  // status isn't 0 then, so the test fails instead of hanging.
  const std::string start = "VLTUSER=steps VLTTERM=window QT_QPA_PLATFORM=offscreen timeout 60 " +
                            BuiltPath("vltwin") + " ";
  EXPECT_EQ(std::system((start + ProjectPath("examples/customers.bas") + " >shown 2>&1").c_str()),
            0);
  // Another process reads the record, so it must really be in the file. "york", which was typed
  // before the new customer was begun, isn't part of it.
  EXPECT_EQ(Customer("1005"), "Evans/Hull 75.5N 2\n");
}

// The file dialog and the file are on the user's machine.
TEST(WindowOfTheDesktop, KeepsFilesOfAProgramElsewhere) {
  namespace fs = std::filesystem;
  // Files that were left from an earlier run would satisfy the checks at the end without anything
  // having been written.
  fs::remove_all("there");
  fs::create_directory("there");
  unlink("mine.txt");
  // The program on the other side changes its directory first. Its customer file is therefore
  // created in "there", while the exported file must appear in the directory of the test, which is
  // the user's.
  std::ofstream("there/start.bas") << "CHDIR \"" << fs::absolute("there").string() << "\"\nRUN \""
                                   << ProjectPath("examples/customers.bas") << "\"\n";
  std::ofstream("steps") << "menu Customer/Export list...\nfile mine.txt\nmenu Customer/Exit\n";
  const OwnSshServer server;
  EXPECT_EQ(std::system(("VLTUSER=steps VLTTERM=window QT_QPA_PLATFORM=offscreen timeout 60 " +
                         BuiltPath("vltwin") + " ssh://localhost/" +
                         fs::absolute("there/start.bas").string() + " >shown 2>&1")
                            .c_str()),
            0);
  EXPECT_TRUE(fs::exists("there/customers"));
  std::string line;
  std::getline(std::ifstream("mine.txt"), line);
  // getline removes the line feed but not the carriage return before it, so this line also proves
  // that the file has the line ends CR LF.
  EXPECT_EQ(line, "1001\tAdams & Sons\tBath\t  1200.00\r");
}

// If the program returns to a wrong entry, the next input overwrites it. A list keeps Ctrl+C for
// itself.
TEST_F(RealTerminal, KeysInAFormDoWhatTheyDoInAWindow) {
  // The program shows the number of the control and a running count for each event that it hears.
  // For the text "bad" it sends the user back to field 11 with RETRY.
  std::ofstream("back.bas") << "MULTI_LINE 11,@(2,1,20,1); MULTI_LINE 12,@(2,2,20,1)\n"
                               "LIST_BOX 13,@(2,4,20,3); LIST_BOX LOAD 13,\"one|two|\"\n"
                               "SET_FOCUS 11\n"
                               "L: OBTAIN @(0,10),K$; V=CTL; N=N+1; IF V=4 THEN END\n"
                               "PRINT @(0,12+N),\"heard\",V,N,\n"
                               "IF V=11 THEN MULTI_LINE READ 11,A$; IF A$=\"bad\" THEN SET_FOCUS "
                               "RETRY 11\n"
                               "GOTO L\n";
  Start("back.bas");
  Type("bad Tab");
  Await("heard 11 1");
  // "good" takes the place of "bad" because the program has returned to the entry as a whole. The
  // same control is heard again, with the next count.
  Type("good Tab");
  Await("heard 11 2");
  std::ofstream("two.txt") << "two\nthree\n";  // a line end isn't an Enter there
  Tmux("load-buffer two.txt");
  // With -p, tmux marks the beginning and the end of the paste for programs that have asked for
  // it. This lets the field take the line end as a space: the event comes from the Tab afterwards
  // and not from the pasted text.
  Tmux("paste-buffer -p");
  Type("Tab");
  Await("heard 12 3");
  Type("C-c");
  Await("heard 13 4");
  Await(" good");
  Await("two three");
  Type("F4");
  Await("ended");
}

// The program prints the chosen items, the number of the key and a count. The count grows by two
// in each round, since another event comes before that of F1; awaiting the count keeps a result
// from an earlier round from being taken for the new one.
TEST_F(RealTerminal, SeveralItemsAreChosenByKeysAndByClicks) {
  std::ofstream("several.bas") << "LIST_BOX 11,@(1,1,20,8),OPT=\"#\"\n"
                                  "LIST_BOX LOAD 11,\"Ant|Bee|Cat|Cow|\"\n"
                                  "L: SET_FOCUS 11; OBTAIN @(0,20),K$; V=CTL; N=N+1\n"
                                  "LIST_BOX READ 11,A$; PRINT @(0,12),A$,V,N,\"  \",\n"
                                  "IF V<>4 THEN GOTO L\n";
  Start("several.bas");
  // The first S-Down chooses Ant and Bee, the second adds Cat, and S-Up takes Cat away again.
  Type("Home S-Down S-Down S-Up F1");
  Await("Ant|Bee| 1 2");
  // With Ctrl, the cursor moves from Ant to Cat without choosing anything on the way, and Space
  // then adds Cat. Bee stays out.
  Type("Home C-Down C-Down Space F1");
  Await("Ant|Cat| 1 4");
  Type("Home C-Down C-Space F1");
  Await("Ant|Bee| 1 6");
  // This is how a terminal reports a click: button, column and row, counted from 1, with M for
  // pressing and m for releasing. The four items are in rows 2 to 5, so row 3 is Bee. A click
  // without Ctrl or Shift replaces the earlier choice.
  Type("-l '\x1b[<0;3;3M\x1b[<0;3;3m'");
  Type("F1");
  Await("Bee| 1 8");
  Type("-l '\x1b[<16;3;5M\x1b[<16;3;5m'");  // with Ctrl
  Type("F1");
  Await("Bee|Cow| 1 10");
  // Shift chooses from the item of the last click, Cow in row 5, to Cat in row 4. Bee, which was
  // chosen before, is dropped.
  Type("-l '\x1b[<4;3;4M\x1b[<4;3;4m'");  // with Shift
  Type("F1");
  Await("Cat|Cow| 1 12");
  Type("F4");
  Await("ended");
}

// A message box, a menu and a window that appear in between get the keys that were typed for them,
// but not the Tab before these.
TEST_F(RealTerminal, WhatIsTypedAheadLandsInItsField) {
  // The WAIT after each event makes the program slow on purpose: the keys for the box, the menu
  // and the window are there before these are opened.
  std::ofstream("ask.bas")
      << "PRINT 'CS',\"Form\",; FOR I=1 TO 4; MULTI_LINE I,@(2,I*2,20,1); NEXT\n"
         "SET_FOCUS 1\n"
         "REPEAT; OBTAIN @(0,20),K$; V=CTL; WAIT .1\n"
         "IF V=1 THEN MSGBOX \"Sure?\",\"\",\"YESNO\",A$\n"
         "IF V=2 THEN POPUP_MENU \"[&One,&Two]\",B$\n"
         "IF V=3 THEN PRINT 'WINDOW'(20,5,30,8,\"Sub\"),; OBTAIN C$; PRINT 'POP',\n"
         "UNTIL V=12\n"
         "PRINT @(0,20),; FOR I=1 TO 4; MULTI_LINE READ I,F$; PRINT F$,\"/\",; NEXT\n"
         "PRINT A$,B$,C$\n";
  // The script takes the place of ssh, so the second round uses the connection without needing a
  // server. It must be set before Start, as the session inherits it.
  setenv("VLTSSH", ProjectPath("tests/without_ssh").c_str(), 1);
  for (const std::string where : {"", "ssh://guest@here/"}) {
    Start(where + std::filesystem::absolute("ask.bas").string());
    Await("Form");
    // Tab in field 1 opens the box, which gets the y. Tab in field 2 opens the menu, where t
    // chooses Two. Tab in field 3 opens the window, which reads "xyz". F12 ends the loop, and the
    // fields hold ab, cd, ef and gh.
    Type("ab Tab y cd Tab t ef Tab xyz Enter gh F12");
    Await("ab/cd/ef/gh/YESTxyz");
    Restart();
  }
  unsetenv("VLTSSH");
}

// In a field, Ctrl+C copies. Pressed repeatedly, it still stops the program, as the Stop button and
// QUIT in an event do.
TEST_F(RealTerminal, AFormCanBeStopped) {
  std::ofstream("form.bas") << "DEF CLASS \"W\"\n"
                               "METHOD Tick() Tick FOR EVENT \"Timeout\"\n"
                               "END_DEF\n"
                               "DEF OBJECT S,\"*system\"; W=NEW(\"W\"); ON EVENT FROM S PROCESS W\n"
                               "MULTI_LINE 11,@(2,1,20,1); BUTTON -1001,@(2,3,10,1)=\"Stop\"\n"
                               "SET_FOCUS 11\n"
                               "L: OBTAIN @(0,10),K$; PRINT @(0,12),\"heard\",CTL; GOTO L\n"
                               "TICK: QUIT\n";
  Start("form.bas");
  Await("[ Stop ]");
  // The first Ctrl+C copies and leaves the program running, so the c after it is still added to
  // the text in the field.
  Type("ab C-c c");
  Await("abc");
  Type("d");
  Await("abcd");
  // One Ctrl+C would be taken for copying. Five of them at short intervals tell the program that
  // the user wants it to stop.
  const auto insist = [this] {
    for (int times = 0; times < 5; ++times) {
      Type("C-c");
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
  };
  insist();
  Await("GOTO L\n1>");
  // Tab leaves the field, which the program reports as 11, and moves on to the button. Enter then
  // presses Stop, and the prompt appears again.
  Type("RUN Enter Tab Enter");
  Await("GOTO L\n1>RUN\nheard 11");
  Await("\n1>");
  // This time nobody presses anything: after half a second, the event calls Tick, whose QUIT ends
  // the interpreter while the form is waiting.
  Type("'ENABLE EVENT TIME_OF_DAY=.5' Enter RUN Enter");
  Await("ended");
}

TEST_F(RealTerminal, WaitsAsLongAsAProgramSays) {
  std::ofstream("limit.bas") << "PRINT \"Name: \",\n"
                                "INPUT (0,TIM=.5,ERR=LATE)A$\n"
                                "LATE: PRINT \" too late\",ERR\n"
                                "PRINT \"Working ...\",\n"
                                "REPEAT\n"
                                "UNTIL 0\n";
  Start("limit.bas");
  // Nobody types, so the INPUT gives up after half a second and branches to LATE. ERR is 0 there,
  // which tells this case from an error.
  Await("Name:  too late 0");
  Await("Working ...");  // shown while the program continues
  // After Ctrl+C, the program can be inspected.
  Type("C-c");
  Await("UNTIL 0\n1>");
  Type("'PRINT ERR' Enter QUIT Enter");
  Await("1>PRINT ERR\n 0\n1>QUIT\nended");
}

// The method of an event can change the program's windows in any way.
TEST_F(RealTerminal, EventsAreSeenWhileAnInputOrAMenuWaits) {
  // The event prints its count ten times a second in the top row. Its first call after %DROPS was
  // set also removes the window below the menu and opens another one.
  std::ofstream("clock.bas")
      << "DEF CLASS \"Clock\"\n"
         "METHOD Tick() Tick FOR EVENT \"Timeout\"\n"
         "END_DEF\n"
         "DEF OBJECT S,\"*system\"\n"
         "C=NEW(\"Clock\"); ON EVENT FROM S PROCESS C\n"
         "PRINT 'CS',\n"
         "ENABLE EVENT TIME_OF_DAY=.1\n"
         "INPUT @(0,3),\"Name: \",A$\n"
         "PRINT 'WINDOW'(5,5,40,9,\"Order\"),\n"
         "%DROPS=1\n"
         "POPUP_MENU \"[&Open,&Save]\",N\n"
         "PRINT 'WDROP'(-1),@(0,5),\"Chosen\",N\n"
         "END\n"
         "TICK: %T++\n"
         "PRINT @(0,0),\"tick\",%T,\n"
         "IF %DROPS THEN %DROPS=0; PRINT 'WDROP'(-1),\"gone\",'WINDOW'(60,1,1,1),\n"
         "RETURN\n";
  Start("clock.bas");
  Await("tick 3");
  // The name is typed in two parts with several events between them. It must come out as one word,
  // at the place of the input, although each event prints elsewhere.
  Type("Smi");
  Await("tick 9");
  Type("th");
  Await("Name: Smith");
  Type("Enter");
  const std::string menu = Await("gone");
  // The window "Order" has been dropped while the menu was open above it. The menu must remain and
  // still take the keys, so Down and Enter choose its second item.
  EXPECT_EQ(menu.find("Order"), menu.npos) << menu;
  EXPECT_NE(menu.find("│  Save  │"), menu.npos) << menu;
  Type("Down Enter");
  Await("Chosen 2");
}

TEST_F(RealTerminal, AShortTextClosesWhenTheUserTypesOn) {
  // The second text has 99 lines, so it can't be shown as a whole and has to be scrolled.
  std::ofstream("help.bas") << "PRINT 'CS',\n"
                               "SYS_HELP \"'As on the invoice\"; INPUT \"Name: \",A$\n"
                               "T$=\"'\"; FOR I=1 TO 99; T$=T$+STR(I)+$0A$; NEXT I\n"
                               "SYS_HELP T$; INPUT \"Town: \",B$\n"
                               "PRINT A$,\" in \",B$\n";
  Start("help.bas");
  Await("As on the invoice");
  // The first letter closes the text and isn't lost: it belongs to the name. End, in contrast, is
  // a key for the text itself and leaves it open.
  Type("Miller Enter");
  Await("│  1   │");
  Type("End");  // it is longer than the screen
  Await("│  99  │");
  Type("Ulm Enter");
  Await("Miller in Ulm");
}

// However long the user takes: the typed line is for the event that asks for it, and doesn't cause
// another event.
TEST_F(RealTerminal, AnEventMayAskWhoeverTypes) {
  // The program has no INPUT of its own in its loop. A typed line causes the event, the event
  // reads it as a record and then asks for a name, and the loop ends after two orders.
  std::ofstream("orders.bas") << "DEF CLASS \"Orders\"\n"
                                 "METHOD Came(C) CAME FOR EVENT \"DataAvailable\"\n"
                                 "END_DEF\n"
                                 "DEF OBJECT S,\"*system\"\n"
                                 "O=NEW(\"Orders\"); ON EVENT FROM S PROCESS O\n"
                                 "ENABLE EVENT DATA 0\n"
                                 "WHILE %BOOKED<2; WAIT .1; WEND\n"
                                 "END\n"
                                 "CAME: READ RECORD A$; INPUT \"Name: \",B$\n"
                                 "%BOOKED++; PRINT A$,\" for \",B$; RETURN\n";
  Start("orders.bas");
  Type("Nuts Enter");
  Await("Name:");
  Type("Mil");
  // The pause is in the middle of the name. The input has to keep "Mil" through it, and must not
  // end by itself.
  std::this_thread::sleep_for(std::chrono::milliseconds(5500));
  Type("ler Enter");
  Await("Nuts for Miller");
  Type("Bolts Enter");
  // "Name:" alone is still on the screen from the first order. In the second round it follows the
  // typed word directly, which makes this text unique.
  Await("BoltsName:");
  Type("Smith Enter");
  Await("Bolts for Smith");
}

TEST_F(RealTerminal, ScrollsAMessageThatIsLongerThanTheScreen) {
  std::ofstream("long.bas") << "PRINT 'CS',\n"
                               "FOR I=1 TO 40; A$+=\"Row\"+STR(I)+$0A$; NEXT I\n"
                               "MSGBOX A$,\"Faults\",\"YESNO\",B$; PRINT \"Chosen \",B$\n";
  Start("long.bas");
  Await("[ No ]");
  Type("NPage NPage");
  const std::string end = Await("Row40");
  // 40 rows don't fit into 25 lines. Paging moves the text, while the buttons stay in view.
  EXPECT_NE(end.find("[ Yes ]  [ No ]"), end.npos) << end;
  Type("n");
  Await("Chosen NO");
}

TEST_F(RealTerminal, ShowsFilesByOneFilterAfterTheOther) {
  // The stream creates an empty file, as its name is what matters here.
  std::ofstream("stock.csv");
  std::ofstream("README");
  std::ofstream("pick.bas")
      << "GET_FILE READ F$,\"\",\"Pick\",\"Tables|*.csv|Notes|READ*|\"; PRINT "
         "\"Chosen \",F$(LEN(F$)-5)\n";
  Start("pick.bas");
  const std::string tables = Await("stock.csv");
  // The first filter takes names that end in .csv. README must be missing here, or its appearance
  // after Tab would prove nothing.
  EXPECT_EQ(tables.find("README"), tables.npos) << tables;
  Type("Tab");
  Await("README");
  Type("README Enter");
  Await("Chosen README");
}

TEST_F(RealTerminal, TakesLettersOfTwoCharactersAndNamesOfAnyLetters) {
  std::filesystem::create_directories("letters/Łódź");
  std::ofstream("letters/Łódź/size") << "found\n";
  std::ofstream("letters.bas")
      << "INPUT A$; PRINT A$,LEN(A$)\n"
         "GET_FILE READ F$,\"letters\",\"Which?\"; OPEN (1)F$; READ (1)X$; PRINT X$\n"
         "INPUT X$\n";
  Start("letters.bas");
  // The u and the combining dots arrive as two characters. The program must get one letter, and so
  // counts 6 in "Müller".
  Type("-l 'Mu\u0308ller'");
  Type("Enter");
  // The two letters that can't be shown appear as question marks. The name itself must be kept as
  // it is, because the program opens a file below this directory in the end.
  Await("?ód?/");
  Type("Down Enter");
  Await("letters/?ód?");
  Type("Down Enter");
  Await("Müller 6\nfound");
}

// The user types a town while the host asks for permission to write the user's files.
TEST_F(RealTerminal, WhatIsTypedGivesNoRights) {
  // A profile that already existed would make the check for its absence fail, whatever the
  // question did.
  unlink("profile");
  std::ofstream("town.bas") << "PRINT 'CS','PICTURE'(0,0,90,90,\"!Calendar\"),\"Town: \",; ACCEPT "
                               "K$\n"  // there is no picture here, but the text
                               "SERIAL \"[rmt]profile\",ERR=*NEXT\n"
                               "PRINT 'CS',\"Error\",ERR; ACCEPT K$\n"
                               "F$=\"profile\"; GET_FILE WRITE F$,\"\",\"Pick\"; PRINT \"Chosen "
                               "\",F$(LEN(F$)-6)\n";
  setenv("VLTSSH", ProjectPath("tests/without_ssh").c_str(), 1);
  Start("ssh://guest@here/" + std::filesystem::absolute("town.bas").string());
  // The variable is no longer needed: the tmux server was started with it and keeps its own copy
  // of the environment.
  unsetenv("VLTSSH");
  const auto aSecond = [] { std::this_thread::sleep_for(std::chrono::milliseconds(1300)); };
  Await("Town:");
  // ACCEPT takes the first letter, and the program goes on to the question. The other letters and
  // the Enter come while the question appears, and must not answer it.
  Type("B a l l a r a t Enter");
  Await("wants to create this file");
  Type("o a");
  aSecond();
  Type("o a");
  aSecond();
  // The letters keep coming with pauses of more than a second, and the question is still open.
  EXPECT_NE(Screen().find("wants to create"), std::string::npos) << Screen();
  Type("Enter");
  // Enter alone doesn't give the permission either: the program gets error 61, and no file is
  // created.
  Await("Error 61");
  EXPECT_FALSE(std::filesystem::exists("profile"));
  Type("x");
  Await("Pick");
  // This Enter comes as soon as the dialog is visible, too early to be an answer to it. The same
  // key, a good second later, is accepted.
  Type("Enter");
  aSecond();
  EXPECT_EQ(Screen().find("Chosen"), std::string::npos) << Screen();
  Type("Enter");
  Await("Chosen profile");
}

// Closing the terminal answers no question, neither here nor on another machine.
TEST_F(RealTerminal, AClosedTerminalGivesNoAnswer) {
  const std::string questions[] = {"INPUT A$", "MSGBOX \"Sure?\",\"\",\"YESNO\",A$",
                                   "POPUP_MENU \"[Yes=1,No=2]\",A",
                                   "GET_FILE READ A$,\"\",\"Which?\""};
  setenv("VLTSSH", ProjectPath("tests/without_ssh").c_str(), 1);
  const std::string program = std::filesystem::absolute("asks.bas").string();
  for (const std::string& question : questions) {
    // "asked" marks that the program has come as far as the question, and "answered" that it has
    // gone on behind it. SETERR also leads errors to the second mark, so a question that ends with
    // an error counts as answered, too.
    std::ofstream(program) << "SETERR BEHIND\nPRINT 'CS',\"Asked\"; SERIAL \"asked\"\n"
                           << question << "\nBEHIND: SERIAL \"answered\"\n";
    for (const std::string& address : {program, "ssh://me@here/" + program}) {
      Start(address);
      Await("Asked");
      // "Asked" is printed before the mark is written and the question is put. The pause gives the
      // program time to get there before its terminal disappears.
      std::this_thread::sleep_for(std::chrono::milliseconds(300));
      Restart();
      // A wrong answer would be written after the terminal has closed, so the check has to wait
      // for it.
      std::this_thread::sleep_for(std::chrono::milliseconds(700));
      // unlink checks and tidies up at once: it returns 0 if the file was there, and the next
      // round starts without it. For "answered", success is the failure.
      EXPECT_TRUE(unlink("asked") == 0) << question;
      EXPECT_NE(unlink("answered"), 0) << question << " " << address;
    }
  }
  unsetenv("VLTSSH");
}

TEST_F(RealTerminal, TellsWhereTheMouseWas) {
  std::ofstream("mouse.bas") << "DEFCTL $00FF01$=7\n"
                                "PRINT 'CS','WINDOW'(10,5,40,10,\"Menu\"),\"Choose\"\n"
                                "INPUT A$\n"
                                "P$=POINTER_STATUS\n"
                                "PRINT CTL,ASC(P$),ASC(MID(P$,2)),ASC(MID(P$,3)),\" done\"\n"
                                "INPUT A$\n"
                                "P$=POINTER_STATUS\n"
                                "PRINT ASC(MID(P$,2)),ASC(MID(P$,3)),\" next\"\n"
                                "INPUT A$\n";
  setenv("VLTSSH", ProjectPath("tests/without_ssh").c_str(), 1);
  for (const std::string where : {"", "ssh://guest@here/"}) {
    Start(where + std::filesystem::absolute("mouse.bas").string());
    Await("Choose");
    // Reports count from 1 on the whole screen, the program from 0 inside its window. The window
    // begins at 10,5 and has a frame of one cell, so column 16 becomes 16-1-10-1 = 4 and row 9
    // becomes 9-1-5-1 = 2. The second click, at 18,10, gives 6 and 3.
    Type("-l '\x1b[<0;16;9M\x1b[<0;18;10M'");  // the second click doesn't wait for the program
    Await(" 7 1 4 2 done");
    Await(" 6 3 next");
    Restart();
  }
  unsetenv("VLTSSH");
}

// The program's screen has 25 lines, and the terminal shows the last 24.
TEST_F(RealTerminal, ClicksMeanWhatIsSeen) {
  std::ofstream("clicks.bas") << "PRINT 'CS',\n"
                                 "BUTTON 12,@(2,13,10,1)=\"Delete\"\n"
                                 "BUTTON 13,@(2,14,10,1)=\"Cancel\"\n"
                                 "OBTAIN @(0,24),K$; PRINT @(20,5),\"clicked\",CTL,\n"
                                 "MSGBOX \"Sure?\",\"\",\"YESNO\",A$; PRINT @(20,6),\"said \",A$,\n"
                                 "OBTAIN @(0,24),K$\n";
  // Looks for the label on the visible screen and clicks on its first character, so the test
  // doesn't have to know by how many lines the picture is shifted.
  const auto click = [this](const std::string& label) {
    const std::string before = Await(label);
    const size_t at = before.find(label), start = before.rfind('\n', at);
    const auto line = std::count(before.begin(), before.begin() + static_cast<ptrdiff_t>(at), '\n');
    // The part reaches from the beginning of the row up to and including the first byte of the
    // label, which gives a column that counts from 1. In the first row, rfind returns npos, and
    // the unsigned sums wrap round to the same result.
    std::string text = before.substr(start + 1, at - start);
    // Frames consist of characters with several bytes in UTF-8. Bytes of the form 10xxxxxx
    // continue a character, so leaving them out counts characters instead of bytes.
    const auto column =
        std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; });
    Type("-l '\x1b[<0;" + std::to_string(column) + ";" + std::to_string(line + 1) + "M'");
  };
  Start("clicks.bas", "-x 80 -y 24");
  click("Cancel");
  Await("clicked 13");
  click("No ]");
  Await("said NO");
}

// The program's input is in line 25, which isn't visible.
TEST_F(RealTerminal, ABoxHasRoomInASmallTerminalAndLeavesTheFormWhereItIs) {
  std::ofstream("narrow.bas") << "PRINT 'CS',\"First line\",\n"
                                 "BUTTON 12,@(2,8,10,1)=\"Delete\"\n"
                                 "SET_FOCUS 12; OBTAIN @(0,24),K$\n"
                                 "MSGBOX \"Delete this order for good and all its lines?\",\"\","
                                 "\"YESNO\",A$\n"
                                 "BUTTON 13,@(2,9,10,1)=A$; OBTAIN @(0,24),K$\n"
                                 "GET_FILE F$,\"\",\"Which one?\"\n";
  Start("narrow.bas", "-x 40 -y 24");
  Await("Delete");
  Type("Enter");
  const std::string box = Await("[ Yes ]  [ No ]");
  // The question is longer than the 40 columns. It is broken into lines, and its end must be
  // visible together with the buttons.
  EXPECT_NE(box.find("all its lines?"), box.npos) << box;
  Type("n");
  EXPECT_TRUE(Await("[ NO ]").starts_with("First line"));
  Type("Enter");
  const std::string files = Await("Name: _");
  // All four corners are visible only if the dialog fits into the terminal as a whole.
  for (const char* corner : {"┌", "┐", "└", "┘"})
    EXPECT_NE(files.find(corner), files.npos) << files;
}

// Below the shell's output, the position of the form would be unknown.
TEST_F(RealTerminal, AFormForTheMouseTakesTheWholeTerminal) {
  std::ofstream("below.bas") << "PRINT \"Choose\"; BUTTON 12,@(2,3,10,1)=\"Go\"\n"
                                "OBTAIN K$; PRINT \"clicked\",CTL\n";
  Tmux("new-session -d -x 80 -y 25 'seq 10; LC_ALL=C.UTF-8 " + BuiltPath("vltwin") +
       " below.bas; sleep 60'");
  Await("Choose\n\n\n", true);
  Type("-l '\x1b[<0;6;4M'");
  Await("clicked 12");
}

TEST_F(RealTerminal, AFormOf24LinesShowsWhereSomebodyTypes) {
  unlink("customers");
  // Waits up to 200 times 20 ms for the cursor. Position and visibility are compared as one text,
  // so a hidden cursor at the right place isn't enough. tmux counts columns and rows from 0.
  const auto awaitCursor = [this](const std::string& place) {
    std::string now;
    for (int tries = 0; tries < 200 && now != place + " shown\n"; ++tries) {
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      now = Tmux("display-message -p '#{cursor_x},#{cursor_y} #{?cursor_flag,shown,hidden}'");
    }
    EXPECT_EQ(now, place + " shown\n");
  };
  Start(ProjectPath("examples/customers.bas"), "-x 80 -y 24");
  Await("Dumont SA");
  Type("Lyon");
  awaitCursor("14,1");
  Type("Tab");
  awaitCursor("2,4");  // a list without a selected row: the cursor is below its heading
  Type("Tab");
  awaitCursor("10,12");
}

TEST_F(RealTerminal, PagesOfAListingFollowTheTerminalsSize) {
  std::ofstream program("many.bas");
  for (int line = 1; line <= 60; ++line) program << line * 10 << " PRINT " << line << "\n";
  // This stream lives until the end of the test, so it has to be closed here. Otherwise, the
  // interpreter could load a file whose last lines are still in the buffer.
  program.close();
  Start("");
  Type("'LOAD \"many.bas\"' Enter LIST Enter");
  Await("0230 PRINT 23\n-- more");
  Tmux("resize-window -x 60 -y 12");
  Type("PageDown");  // arrives as several bytes
  // In 12 rows, a page has ten lines: 24 to 33, and then 34 to 43. The new size must be used from
  // the next page on, without a line being skipped or shown twice.
  Await("0330 PRINT 33\n-- more");
  Type("Space");
  Await("0430 PRINT 43\n-- more");
}

TEST_F(RealTerminal, TwoPointsRunToTheEndOfALoopOrSubroutine) {
  std::ofstream("steps.bas") << "GOSUB COUNTS\nPRINT \"back\"\nEND\n"
                                "COUNTS: ESCAPE\nFOR I=1 TO 3\nPRINT I\nNEXT I\nA=1\nRETURN\n";
  Start("steps.bas");
  Await("ESCAPE\n1>");
  Type(". Enter . Enter . Enter");
  Await("0070 NEXT I\n1>");
  Type(".. Enter");
  Await("\n 2\n 3\n0080 A=1\n1>");
  Type(".. Enter");
  Await("0020 PRINT \"back\"\n1>");
}

TEST_F(RealTerminal, LinesStayWhereTheyAreWhenTheTerminalChangesItsWidth) {
  std::ofstream("width.bas") << "FOR I=1 TO 6; PRINT DIM(60,\"x\"); NEXT; INPUT \"Name: \",A$\n"
                                "PRINT \"Hello \",A$\n";
  Start("width.bas");
  Await("Name:");
  Type("abc");
  Await("Name: abc");
  // Rows of 60 characters no longer fit into 40 columns, so tmux breaks them, and the line with
  // the input moves. What is typed next must still follow "abc".
  Tmux("resize-window -x 40 -y 25");
  Type("def");
  Await("Name: abcdef");
  Tmux("resize-window -x 90 -y 25");
  Type("ghi");
  // In the wide terminal, each row is whole again. Nothing may have been overwritten or written
  // twice while the width was changing.
  Await("xxx\nName: abcdefghi\n");
  Type("Enter");
  Await("Name: abcdefghi\nHello abcdefghi\n");
}

TEST_F(RealTerminal, ShowsThePartAroundTheCursorOfASmallTty) {
  std::ofstream("corner.bas") << "PRINT 'CS',@(70,20),\"corner\",\n"
                                 "INPUT A$\n"
                                 "SHELL WAIT \"echo Ready; read N\"\n"
                                 "PRINT @(70,20),\"again!\",\n"
                                 "INPUT A$\n";
  Start("corner.bas", "-x 60 -y 15");
  Await("corner");
  Type("Enter");
  Await("Ready");
  Tmux("resize-window -x 50 -y 12");
  Type("Enter");
  Await("again!");
}

TEST_F(RealTerminal, WhoStopsAFormGoesOnBelowIt) {
  StartInShell(ProjectPath("examples/order_entry.bas"), "-x 80 -y 24");
  Await("F4 Exit");
  Type("C-z");
  std::string stopped = Await("Stopped");
  // The shell writes below the form and not over it. If the form had vanished, find would return
  // npos, the largest value, and the comparison would fail.
  EXPECT_LT(stopped.find("F4 Exit"), stopped.find("Stopped"));
  Type("fg Enter");
  Await(" Orders");
}

TEST_F(RealTerminal, AFormThatWasStoppedHasTheMouseAgain) {
  std::ofstream("button.bas") << "PRINT 'CS',; BUTTON 2,@(2,3,10,1)=\"Delete\"; OBTAIN A$\n";
  StartInShell("button.bas", "-x 80 -y 24");
  // Tells whether the program in the terminal has asked for mouse reports. While it is stopped,
  // the shell would get them as if they were typed.
  const auto hasMouse = [&] { return Tmux("display-message -p '#{mouse_standard_flag}'"); };
  Await("Delete ]");
  EXPECT_EQ(hasMouse(), "1\n");
  Type("C-z");
  Await("Stopped");
  EXPECT_EQ(hasMouse(), "0\n");
  // The double quotes pass the empty quotes on to the shell in the terminal, which joins the word.
  // So "cleared" is in the output of the command but not in the command as it was typed.
  Type("\"clear; echo clear''ed\" Enter");  // or Await would find the old button
  Await("cleared");
  Type("fg Enter");
  Await("Delete ]");
  EXPECT_EQ(hasMouse(), "1\n");
}

TEST_F(RealTerminal, ATypedLineIsSeenAgainBelowWhatTheShellWrote) {
  std::ofstream("plain.bas") << "INPUT \"Name: \",A$; PRINT \"Hello \",A$\n";
  StartInShell("plain.bas", "-x 30 -y 24");
  Await("Name:");
  Type("'a long name that needs two rows '");
  Await("o rows");
  Type("C-z");
  Await("Stopped");
  Type("fg Enter");
  // The prompt and the first 24 characters of the name fill the 30 columns exactly, so the rest
  // begins with "wo rows" in the next row. After fg, both rows are drawn again below the shell's
  // text.
  Await("plain.bas\nName: a long name that needs t\nwo rows");
  Type("here Enter");
  Await("wo rows here\nHello a long name that needs t\nwo rows here");
}

TEST_F(RealTerminal, LeavesTheTtyToTheCommandThatIsStillRunning) {
  // While the first command waits for a name, an event starts another one ten times a second. When
  // such a short command ends, the terminal must stay with the first one, or its read would get
  // nothing.
  std::ofstream("commands.bas") << "DEF CLASS \"Listener\"\n"
                                   "METHOD Tick() Tick FOR EVENT \"Timeout\"\n"
                                   "END_DEF\n"
                                   "DEF OBJECT S,\"*system\"\n"
                                   "L=NEW(\"Listener\")\n"
                                   "ON EVENT FROM S PROCESS L\n"
                                   "ENABLE EVENT TIME_OF_DAY=.1\n"
                                   "SHELL WAIT \"sleep .5; echo Name:; read N; echo Hello $N\"\n"
                                   "STOP\n"
                                   "TICK: SHELL WAIT \"true\"; RETURN\n";
  Start("commands.bas");
  Await("Name:");
  Type("Ann Enter");
  Await("Hello Ann");
}

// Runs in the background of an interactive shell.
TEST_F(RealTerminal, WorksInTheBackgroundUntilItAsks) {
  std::ofstream("works.bas") << "WAIT 1\nSERIAL \"worked\"\nPRINT 'CS',\"Form\",\n"
                                "INPUT @(0,3),\"Name: \",A$\nPRINT \"{\",A$,\"}\"\n";
  StartInShell("works.bas &");
  Type("'echo me''anwhile' Enter");
  // The line end before the word tells the output from the typed command, which contains the word
  // after "echo ".
  Await("\nmeanwhile");
  // The program waits for one second before it writes its file, so it must have reached its form
  // by now. As a job in the background, it is stopped there until the user fetches it.
  std::this_thread::sleep_for(std::chrono::milliseconds(2500));
  Type("Enter");  // a shell reports stopped jobs with its next prompt
  const std::string screen = Await("Stopped");
  EXPECT_TRUE(std::filesystem::exists("worked")) << screen;
  Type("fg Enter");
  Await("Name:");
  Type("Millex BSpace r Enter");
  Await("{Miller}");
}

// As with su -c: in such a session, keys of the terminal send no signals.
TEST_F(RealTerminal, HasTheKeysInASessionOfItsOwn) {
  std::ofstream("asks.bas") << "INPUT \"Name: \",A$\nPRINT \"{\",A$,\"}\"\nL: GOTO L\n";
  // setsid starts the program in a new session, for which this terminal isn't the controlling one,
  // and -w waits for its end. Ctrl+C then arrives as an ordinary character.
  Tmux("new-session -d -x 80 -y 25 'setsid -w " + BuiltPath("vltwin") + " asks.bas; sleep 60'");
  Await("Name:");
  // The i goes in behind the M, and the e before the last r: "Mllr" becomes "Millr" and then
  // "Miller".
  Type("Mllr Left Left Left i Right Right e Enter");
  Await("{Miller}");
  // The program is in an endless loop now and reads nothing itself. The interpreter has to notice
  // the key all the same.
  Type("C-c");
  Await("\n1>");
}

// If the client was stopped, a program on another machine waits for it. Without this message, it
// ends after half a minute of silence.
TEST_F(RealTerminal, AStoppedClientSaysSo) {
  std::ofstream("asks.bas") << "INPUT \"Name: \",A$; PRINT \"Hello \",A$\n";
  // This relay stands in for ssh. It passes on what the client sends, and appends the same bytes
  // to the file "said", where the test can read them.
  std::ofstream("ssh") << "#!/usr/bin/env python3\n"
                          "import os, select, subprocess, sys\n"
                          "there = subprocess.Popen([\"" +
                              ProjectPath("tests/without_ssh") +
                              "\", *sys.argv[1:]], stdin=subprocess.PIPE)\n"
                              "while select.select([0], [], []) and (said := os.read(0, 4096)):\n"
                              "    open('said', 'ab').write(said)\n"
                              "    os.write(there.stdin.fileno(), said)\n";
  std::filesystem::permissions("ssh", std::filesystem::perms::owner_all);
  // Returns the last three bytes. If the file is shorter or doesn't exist yet, min keeps the
  // position from falling below 0, and the comparison simply fails until the next try.
  const auto saysLast = [] {
    std::stringstream said;
    said << std::ifstream("said").rdbuf();
    const std::string all = said.str();
    return all.substr(all.size() - std::min<size_t>(all.size(), 3));
  };
  setenv("VLTSSH", std::filesystem::absolute("ssh").c_str(), 1);
  StartInShell("ssh://me@here/" + std::filesystem::absolute("asks.bas").string());
  unsetenv("VLTSSH");
  Await("Name:");
  Type("C-z");
  Await("Stopped");
  // The relay may write later than the shell.
  const std::string stops("\0\xFD\3", 3);
  for (int tries = 0; tries < 100 && saysLast() != stops; ++tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  // The expected message begins with a zero byte, so its length has to be given explicitly. It
  // must be the last thing that the client has sent before it stopped.
  EXPECT_EQ(saysLast(), stops);
  Type("fg Enter");
  Await("asks.bas\nName:");
  Type("Ann Enter");
  Await("Hello Ann");
}

// For example in the shell of an editor.
TEST_F(RealTerminal, AsksInLinesWhereThereIsNoMore) {
  std::ofstream("delete.bas") << "MSGBOX \"Delete all?\",\"\",\"YESNOCANCEL\",A$\nPRINT A$\n";
  Tmux("new-session -d -x 80 -y 25 'TERM=dumb " + BuiltPath("vltwin") + " delete.bas; sleep 60'");
  Await("Delete all?\nYes, No, Cancel [Yes]:");
  Type("maybe Enter");
  // "maybe" is none of the answers, so the same question is put again instead of the default being
  // taken. After that, the single letter n is enough for No.
  Await("maybe\nYes");
  Type("n Enter");
  Await("]: n\nNO");
}

// Another terminal replaces the program's own, which is only a pipe here.
TEST_F(RealTerminal, StandsInForAnother) {
  unlink("device");
  // The pane only lends its device: tty writes the device's name to a file, and sleep keeps the
  // pane open without reading the keys.
  Tmux("new-session -d -x 80 -y 25 'tty >device; exec sleep 60'");
  std::string device;
  for (int tries = 0; device.empty() && tries < 200; ++tries) {
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    std::getline(std::ifstream("device"), device);
  }
  // The first REDIRECT comes before TERMINAL has made the channel a terminal. It fails with error
  // 10, and the message still goes to the pipe.
  std::ofstream("redirect.bas") << "PRINT \"before\"\n"
                                   "OPEN (5)\"" +
                                       device +
                                       "\"\n"
                                       "SETERR *PROCEED\n"
                                       "REDIRECT 5; PRINT ERR\n"
                                       "TERMINAL (5)60,12; PRINT (5)'CS',@(20,3),\"Name: \",\n"
                                       "REDIRECT 5; INPUT A$; PRINT 'WINDOW'(30,5,12,3,\"T\"),A$,\n"
                                       "REPEAT\nUNTIL 0\n";
  // Runs beside the test and not inside tmux. popen returns at once, so the keys can be typed on
  // the other terminal while the program is running.
  FILE* program = popen((BuiltPath("vltwin") + " redirect.bas 2>&1 </dev/null").c_str(), "r");
  Await("Name:");
  Type("Mary Enter");
  // The window is 12 columns wide, which leaves 10 inside its frame: the name and six spaces.
  Await("│Mary      │");
  // Ctrl+C on that terminal shows the prompt there.
  Type("C-c");
  Await("│1>        │");
  Type("QUIT Enter");
  std::array<char, 4096> bytes;
  // Reads until the program has ended. What was printed after the second REDIRECT must not be
  // here, since it went to the other terminal.
  std::string output(bytes.data(), fread(bytes.data(), 1, bytes.size(), program));
  pclose(program);
  EXPECT_EQ(output, "before\n 10\n");
}

TEST_F(RealTerminal, AnInterruptedInputGoesOn) {
  // At first, Ctrl+C calls STOPPED, and RETURN leads back to the INPUT, which asks again. After
  // SETESC *ESCAPE, the same key leads to the prompt.
  std::ofstream("asks.bas") << "SETESC STOPPED\n"
                               "INPUT \"Name: \",A$\n"
                               "PRINT \"Hello \",A$\n"
                               "SETESC *ESCAPE\n"
                               "INPUT \"Town: \",A$\n"
                               "PRINT \"In \",A$\n"
                               "END\n"
                               "STOPPED: PRINT \"not yet\",ERR\n"
                               "RETURN\n";
  Start("asks.bas");
  Await("Name:");
  Type("C-c");
  Await("not yet 127\nName:");
  Type("Ann Enter");
  Await("Hello Ann\nTown:");
  Type("C-c RUN Enter");  // what follows Ctrl+C is kept, also if it arrives in the same moment
  Await("INPUT \"Town: \",A$\n1>");
  Await("1>RUN\nTown:");
  Type("Rome Enter");
  Await("In Rome\n->");
}

// Other users wait for the end of a transaction, so it must not stay open while someone sits at the
// prompt.
TEST_F(RealTerminal, CtrlCWaitsForTheEndOfATransaction) {
  std::ofstream("book.bas") << "KEYED \"stock\",8,0,-40,OPT=\"1\"; OPEN (1)\"stock\"\n"
                               "TRANSACTION BEGIN; WRITE (1,KEY=\"A1\")5\n"
                               "PRINT \"begun\"; FOR I=1 TO 10; WAIT .1; NEXT I\n"
                               "TRANSACTION SAVE\n"
                               "PRINT \"booked\"; WAIT 9; END\n";
  std::ofstream("ask.bas") << "TRANSACTION BEGIN; INPUT \"How many? \",N\n";
  Start("book.bas");
  Await("begun");
  Type("C-c");
  const std::string screen = Await("\n1>");
  EXPECT_NE(screen.find("0050 PRINT \"booked\""), screen.npos) << screen;
  Type("'RUN \"ask.bas\"' Enter");
  Await("How many?");
  Type("C-c");
  Await("0010 TRANSACTION BEGIN");
}

TEST_F(RealTerminal, LeavesByCtrlD) {
  Start("");
  Await("->");
  Type("AB C-d BSpace BSpace C-d");  // Ctrl+D only ends the prompt on an empty line
  Await("->\nended 0");
}

TEST_F(RealTerminal, NothingWrittenBesideThePromptOrAtItIsLostWithoutAWord) {
  const auto content = [](const char* name) {
    std::stringstream text;
    text << std::ifstream(name).rdbuf();
    return text.str();
  };
  std::ofstream("both") << "PRINT \"a\"\nPRINT \"b\"\n";
  Start("");
  Await("->");
  Type("'LOAD \"both\"' Enter '10 PRINT 1' Enter 'PRINT 7*7' Enter");
  Await(" 49");
  std::ofstream("both") << "by the editor\n";
  Type("SAVE Enter");
  Await("both has been changed since it was loaded: repeat SAVE to replace it");
  EXPECT_EQ(content("both"), "by the editor\n");
  Type("SAVE Enter 'PRINT 8*8' Enter");
  Await(" 64");
  EXPECT_EQ(content("both"), "PRINT 1\nPRINT \"b\"\n");
  // SAVE with a name, or in a program, replaces the file without a warning.
  std::ofstream("both") << "by the editor\n";
  Type("'SAVE \"both\"' Enter '30 SAVE' Enter 'PRINT 9*9' Enter");
  Await(" 81");
  EXPECT_EQ(content("both"), "PRINT 1\nPRINT \"b\"\n");
  std::ofstream("both") << "by the editor\n";
  Type("RUN Enter 'PRINT 6*6' Enter");
  Await(" 36");
  EXPECT_EQ(content("both"), "PRINT 1\nPRINT \"b\"\nSAVE\n");
  Type("'40 PRINT 2' Enter QUIT Enter");
  Await("Unsaved program: type SAVE, or repeat the line to discard the changes\n");
  Type("'LOAD \"both\"' Enter 'PRINT 9*9' Enter C-d");
  Await("press Ctrl+D again to discard the changes");
  Type("C-d");
  Await("ended 0");
}

TEST_F(RealTerminal, TellsOfStatementsThatDoWhatNobodyHasMeant) {
  const std::pair<const char*, const char*> slips[] = {
      {"IF A=1 THEN B=1\nELSE B=2\n",
       "Line 20: ELSE belongs in the line of its IF, or directly after its }"},
      {"SWITCH 1\nCASE 2\nBREAK\nDEFAULT:\nPRINT 1\nEND_SWITCH\n",
       "Line 40: DEFAULT: is a label here; write DEFAULT without a colon"},
      {"SWITCH 1\nDEFAULT\nSWITCH 2\nCASE 2\nEND_SWITCH\nCASE 1\nEND_SWITCH\n",
       "Line 60: DEFAULT comes before this CASE, and takes its values"},
      {"A=1\n}\n", "Line 20: this } has no matching {"},
      {"GOSUB A\nEND\nA: RETURN\nA: RETURN\n",
       "Line 40: A: is also a label in line 30, and nothing refers to this one"},
      {"A=1\nEND:\nA=2\n", "Line 20: END: is a label here; separate statements with a semicolon"},
      {"READ RECORD (9)R$\nDIM R$:\"NO:C(4)\"\n",
       "Line 20: this DIM clears R$ after its READ RECORD: put the DIM first"},
      {"PRINT FNA(2)\nDEF FNA(X)=X; A=1\nDEF FNB(X)=X; ! double\n",
       "Line 20: statements after DEF in the same line never run"},
      {"A$=DTE(0:\"%%d %Dz\")\nPRINT DTE(JUL(0,0,0):\"%Y-%m-%d\")\n",
       "Line 20: DTE( takes %D for the day and %M for the month; %m is the minute"},
      {"PRINT (0,TIM=A=B,ENND=C)1\n",
       "Line 10: ENND= is not an option of the channel, but a comparison"},
      {"D$=\"15022027\"; N=1\nPRINT STR(D$:\"00/00/0000\"),N:\"0\"\nPRINT "
       "N,D$(1,8):\"00/00/0000\"\n",
       "Line 30: PRINT ignores masks for strings: write STR(D$:...)"},
      {"A=RND(1)\nPRINT 1/0\n",
       "Line 10: RND(1) is always 0: write RND for a fraction, RND(6) for 0 to 5"},
      {"A=1; IF A != 0 THEN PRINT A\n", "Line 10: \"Not equal\" is <>; ! begins a remark"},
      {"A=0\nWHILE A != 0\nWEND\n", "Line 20: \"Not equal\" is <>; ! begins a remark"},
      {"REPEAT; A++\nUNTIL A != 3\n", "Line 20: \"Not equal\" is <>; ! begins a remark"},
  };
  // These statements look like the slips above but are meant as they are, for example remarks that
  // begin with "!=". They must cause no message.
  std::ofstream("fine.bas") << "GOSUB A\nEND\nPRINT: RETURN\nA: B{1:1}=0\nIF A THEN {\n}\nRETURN\n"
                               "A=5 != both\nWHILE A !=== down to 0 ===\nA-=1\nWEND\n";
  std::ofstream("calls.bas") << "CALL \"0.bas\"\n";
  for (int i = 0; const auto& [program, slip] : slips) {
    std::ofstream(std::to_string(i++) + ".bas") << program;
  }
  Start("");
  Await("->");
  // Goes through the pairs in the same order as the loop that wrote the files, so the number leads
  // to the right file again.
  for (int i = 0; const auto& [program, slip] : slips) {
    const std::string name = std::to_string(i++) + ".bas";
    Type("'RUN \"" + name + "\"' Enter");  // also after an error
    Await(std::string(slip) + "\n");
    // The screen is cleared first, since the message of RUN is still there. The text awaited next
    // joins the command and the message, so LOAD itself must give it.
    Type("\"PRINT 'CS'\" Enter 'LOAD \"" + name + "\"' Enter");
    Await(std::string("LOAD \"") + name + "\"\n" + slip + "\n");
  }
  Type("\"PRINT 'CS'\" Enter 'RUN \"calls.bas\"' Enter");
  // For a program that was called, the message also names the file, as the line number alone could
  // mean the caller.
  Await("RUN \"calls.bas\"\n0.bas: " + std::string(slips[0].second) + "\n->");
  Type("\"PRINT 'CS'\" Enter 'RUN \"fine.bas\"' Enter");
  Await("RUN \"fine.bas\"\n->");
  Type("'A=5; IF A != 0 THEN PRINT A' Enter");
  Await("PRINT A\n\"Not equal\" is <>; ! begins a remark\n->");
}

TEST_F(RealTerminal, TellsWhatALoopLacksAndWhereAProgramStands) {
  std::ofstream("open.bas") << "FOR I=1 TO 3\nPRINT I\n";
  std::ofstream("slips.bas") << "10 INPUT \"N: \",N,END=DONE\n20 DONE=1\n";
  std::ofstream("nowhere.bas") << "10 GOSUB 800\n20 PRINT 1\n";
  std::ofstream("day.bas") << "10 TIME$=\"\"; PRINT TIME$\n20 PRINT \"day \",DATE$\n";
  std::ofstream("waits.bas") << "10 IF INKEY$=\"\" THEN GOTO 10\n";
  std::ofstream("typed.bas") << "10 PRICE=5,A1=5\n20 IF DEBUG THEN PRINT A2,\n30 PRINT PRIE\n";
  std::ofstream("left.bas") << "FOR I=1 TO 3\nGOTO OUT\nNEXT I\nOUT: PRINT \"out\"\n";
  std::ofstream("called") << "A=1\nESCAPE\nEXIT\n";
  std::ofstream("calls") << "CALL \"called\"\nESCAPE\n";
  // The program runs twice in one session, the first time without its error output. The message
  // belongs there, so it must be visible only once.
  Start("open.bas 2>/dev/null; " + BuiltPath("vltwin") + " open.bas");
  const std::string screen = Await("ended");
  // The first and the last occurrence are the same if there is just one. They are also the same if
  // there is none, which the next check rules out.
  EXPECT_EQ(screen.find("FOR in line 10 has no NEXT"), screen.rfind("FOR in line 10 has no NEXT"));
  EXPECT_NE(screen.find("FOR in line 10 has no NEXT"), screen.npos) << screen;
  Restart();
  Start("");
  Await("->");
  Type("'RUN \"left.bas\"' Enter 'RUN \"open.bas\"' Enter");
  // "left.bas" leaves its loop by GOTO. The prompt follows "out" directly, so this doesn't count
  // as a missing NEXT.
  EXPECT_NE(Await("FOR in line 10 has no NEXT").find("out\n->"), screen.npos);
  Type("'RUN \"slips.bas\"' Enter 7 Enter");
  Await("Line 10: END= belongs in parentheses: INPUT (0,END=...)\n->");
  Type("'RUN \"nowhere.bas\"' Enter");
  Await("Line 10: GOSUB 800 ends the program: there is no such line, nor a later one\n->");
  Type("'RUN \"day.bas\"' Enter");
  Await("Line 20: DATE$ is a variable without a value: write DTE(0) for today's date\n->");
  Type("'RUN \"waits.bas\"' Enter");
  Await("RUN \"waits.bas\"\n");
  Type("C-c");  // the program waits for a key that is never read
  Await(
      "GOTO 0010\nLine 10: INKEY$ is a variable without a value: write ACCEPT A$ to read a "
      "key\n1>");
  Type("'RUN \"typed.bas\"' Enter");
  Await("Line 30: PRIE is a variable without a value: did you mean PRICE?\n->");
  Type("'PRINT MATCH_LENGHT' Enter");
  Await("\nMATCH_LENGHT is a variable without a value: did you mean MATCH_LENGTH?\n->");
  Type("'A$=INKEY$' Enter");
  Await("\nINKEY$ is a variable without a value: write ACCEPT A$ to read a key\n->");
  Type("'RUN \"calls\"' Enter");
  // The called program stops at level 2. RUN lets it go on and return to its caller, which then
  // stops at its own ESCAPE at level 1.
  Await("\ncalled 0020 ESCAPE\n2>");
  Type("RUN Enter");
  Await("\ncalls 0020 ESCAPE\n1>");
  // The quotes have to pass through C++ and the shell. The backslashes that remain for the shell
  // keep the inner double quotes in the text, and -l sends the result without looking for key
  // names.
  Type("-l \"PRINT 'OPTION'(\\\"DebugWindow\\\",\\\"break add sale 20\\\"),\"");
  Type("Enter");
  Await("The following invalid breakpoint definition is being removed: sale 20");
}

// Without an answer, a user would wait for a breakpoint that never stops. Input at a breakpoint may
// be meant for the program.
TEST_F(RealTerminal, AnswersWhoeverSetsAStop) {
  std::ofstream("order.bas") << "ASK:\nINPUT \"Quantity: \",QTY\n\nPRINT \"taken\",QTY\nGOTO ASK\n";
  static constexpr const char* kCases[][2] = {
      {"Program=ordr", "There is no program ordr so far"},
      {"Program=Order.vtc", "There is no program Order.vtc so far"},
      {"Program=order,Statement=30", "order.bas has no line 0030, the next one is 0040"},
      {"Program=order,Statement=AKS", "order.bas has no label AKS"},
      {"Program=order,Change=QYT", "order.bas doesn't contain QYT"},
      {"Program=order,Test=QTY)", "QTY) is not valid from ) on"},
      {"", "is being removed: nothing"},
      {"Program=order,Change=QTY", "->"},
  };
  Start("");
  for (const auto& [definition, answer] : kCases) {
    Await("->");
    // Clears the screen in the same statement, so an answer can't be one of an earlier case.
    Type("-l \"PRINT 'CS','OPTION'(\\\"DebugWindow\\\",\\\"break add " + std::string(definition) +
         "\\\"),\"");
    Type("Enter");
    Await(answer);
  }
  Type("'RUN \"order.bas\"' Enter");
  Await("Quantity:");
  Type("20 Enter");
  Await("\n0040 PRINT \"taken\",QTY\n1>");
  // The user means the program, but a line number alone deletes the line at the prompt. The answer
  // shows the deleted line, so it can be typed again.
  Type("20 Enter");
  Await("to restore it:\n0020 INPUT \"Quantity: \",QTY\n1>");
  // Changes by the user, or by BEGIN, don't count as changes of the variable by the program.
  Type("QTY=30 Enter RUN Enter");
  Await("taken 30\n");
  Type("C-c");
  Await("1>\n");
  // The line that "20" has deleted isn't saved, so the first RUN of a file only warns.
  Type("END Enter 'BEGIN; PRINT \"new\"; RUN \"order.bas\"' Enter");
  Await("repeat the line to discard the changes\n1>");
  Type("'BEGIN; PRINT \"new\"; RUN \"order.bas\"' Enter");
  // "new" is directly followed by the question, so neither BEGIN nor the start of the program has
  // triggered the breakpoint.
  EXPECT_NE(Await("\nQuantity:").find("\nnew\nQuantity:"), std::string::npos) << Screen();
}

TEST_F(RealTerminal, TellsThatAProgramWasNotDone) {
  std::ofstream("endless.bas") << "PRINT \"Working\"\nREPEAT\nUNTIL 0\n";
  Start("endless.bas");
  Await("Working");
  Type("C-c");
  Await("1>");
  Type("C-d");
  // 130 is 128 plus 2, the number of SIGINT: the status that shells give to a program ended by
  // Ctrl+C. A script can thus tell it from a program that has finished.
  Await("ended 130");
}

TEST_F(RealTerminal, RemembersCommands) {
  Start("");
  Await("->");
  Type("'PRINT 1+1' Enter Up");
  Await("->PRINT 1+1\n 2\n->PRINT 1+1");
  // BSpace removes the last 1 of the recalled line and 5 takes its place, so a recalled command
  // can be edited before it runs.
  Type("BSpace 5 Enter");
  Await("->PRINT 1+5\n 6\n->");
  // Text that was already typed is replaced, and can be restored.
  Type("LI Up");
  Await("->PRINT 1+5\n 6\n->PRINT 1+5\n");
  Type("Down");
  Await("->PRINT 1+5\n 6\n->LI\n");
  Type("Up");
  Await("->PRINT 1+5\n 6\n->PRINT 1+5\n");
  Type("Enter QUIT Enter");
  Await("->QUIT\nended");
}

// Returns the lines of the screen in the format of tmux, followed by the cursor position.
std::string Dump(Terminal& terminal) {
  Screen& screen = terminal.screen();
  screen.Refresh();
  std::string dump;
  for (int line = 0; line < screen.lines(); ++line) {
    std::string text;
    for (int column = 0; column < screen.columns(); ++column) {
      const Cell& cell = screen.Row(line)[column];
      // In graphics mode, a cell holds a code for a piece of a line, which must become the
      // character that tmux shows for it.
      AppendUtf8(text, cell.attributes.Has(kGraphics) ? LineDrawing(cell.character)
                                                      : ToUnicode(cell.character));
    }
    // Leaves out the spaces at the end, as tmux does. In an empty row nothing is found, and npos +
    // 1 is 0, so an empty line remains.
    dump += text.substr(0, text.find_last_not_of(' ') + 1) + "\n";
  }
  return dump + std::to_string(screen.cursorColumn()) + "," + std::to_string(screen.cursorLine()) +
         "\n";
}

TEST_F(RealTerminal, ShowsWhatEveryMnemonicDoes) {
  // Mnemonics in quotes, and text between them. ("!w" can't be written like this.)
  std::string_view steps =
      "'RS''CS''SB'protected'SF'free'CF''LF'first line'LF'second line'CR'S'RT''RT'C'LT''LT'"
      "'BS'E'DN''DN'below'UP'above'VT'higher'CH''F1'F'F:'I'B4'R'BK''F2'S'B0''F7''DF''DN''BR'"
      "reversed'ER''BB'blinking'EB''BU'underlined'EU''LF''LF''LF''LF''GS'0123456789:'GE''LF'"
      "characters'CR''RT''RT''DC''DC''RT''IC''IC''LF'cleared to the end'LT''LT''LT''CL''LF'"
      "line one'LF'line two'LF'line three'UP''LI'inserted'UP''LD''C0''C1''C2''C3''EW''CR''LT'"
      "edge'BW''CR''ME''MN''UC''LC''BJ''EJ''SX''ZX''SN''EE''BE''BI''EI''BO''EO''ET''BT''RC'"
      "'TR''RL''NI''RP''+E''-E''+F''-F''+I''-I''+P''-P''+T''-T''+V''-V''+X''-X''+Z''-Z''2D'"
      "'3D''4D''+W''-W''CA''CD''+N''-N''DN''DN''-U'held'+U''+C''-C''DO''GF''ES''SL''S0''EL'"
      "'RB''CI''TW''EG''BM''BG''SR''RM''WC''CH'copy'WS'under the copy'WS''WR''CH''LT''SD''LF'"
      "home'SE''CH''LT''LF'scrolled'UP''UP''CE'the end'RT'";
  WaitPoint wait;
  // The model gets the same steps as the real terminal, but directly and without an interpreter or
  // tmux in between. Both pictures must be equal in the end.
  std::unique_ptr<Terminal> model = Terminal::OpenHidden(wait);
  std::ofstream program("mnemonics.bas");
  while (!steps.empty()) {
    bool isMnemonic = steps[0] == '\'';
    // A mnemonic takes four characters, two letters and their quotes. Anything else is text up to
    // the next quote, or to the end if there is none.
    std::string step(steps.substr(0, isMnemonic ? 4 : steps.find('\'')));
    steps.remove_prefix(step.size());
    // The model gets the control sequence for a mnemonic, for example escape, C and S for 'CS'.
    // The program gets the same step as a PRINT, whose comma at the end prevents a line end that
    // the model doesn't have.
    model->Write(isMnemonic ? "\x1b" + step.substr(1, 2) : step);
    program << "PRINT " << (isMnemonic ? step : '"' + step + '"') << ",\n";
  }
  // The program has to stay, because its end would change the screen before the comparison.
  program << "WAIT 60\n";
  program.close();
  Start("mnemonics.bas");
  Await("the end");
  EXPECT_EQ(Screen() + Tmux("display -p '#{cursor_x},#{cursor_y}'"), Dump(*model));
}

}  // namespace
}  // namespace vlt
