// A pseudo-terminal replaces a serial port: the test reads at its other end what programs print,
// and writes what they read.
#include <fcntl.h>
#include <pty.h>
#include <termios.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

#include "channels/program.h"

namespace vlt {
namespace {

// Holds both ends of the pseudo-terminal: the test uses far_, programs open the other end by its
// name. near_ stays open throughout, so that the mode set here and bytes on their way outlast a
// program's own opening and closing.
class DeviceTest : public testing::Test {
 protected:
  DeviceTest() {
    char name[64];
    if (openpty(&far_, &near_, name, nullptr, nullptr) != 0) throw std::runtime_error("no pty");
    // Reads at the far end return at once when nothing has come. The loops in ExpectReceived and
    // Printed depend on this to notice the end and to give up.
    fcntl(far_, F_SETFL, O_NONBLOCK);
    device_ = name;
    termios mode;
    tcgetattr(near_, &mode);
    // Without raw mode the terminal would echo what Send writes and translate line ends. This call
    // also clears PARMRK, so the flag has to be set after it.
    cfmakeraw(&mode);
    mode.c_iflag |= PARMRK;  // as on an open port, so that it can find bytes that arrived before
    tcsetattr(near_, TCSANOW, &mode);
    // Variables outlast Run, so every program of a test can open DEV$.
    FindVariable(program_.in, Kind::Text, "DEV").text = device_;
  }
  ~DeviceTest() override { close(far_), close(near_); }

  void Send(const std::string& bytes) {
    ASSERT_EQ(write(far_, bytes.data(), bytes.size()), static_cast<ssize_t>(bytes.size()));
  }
  // Polls until as many bytes have come as are expected, or for 200 tries of 5 ms, about a second.
  // Surplus bytes in the last read make the comparison fail.
  void ExpectReceived(const std::string& expected) {
    std::string received;
    for (int tries = 0; received.size() < expected.size() && tries < 200; ++tries) {
      char bytes[4096];
      const ssize_t count = read(far_, bytes, sizeof bytes);
      if (count > 0) received.append(bytes, static_cast<size_t>(count));
      if (count <= 0) usleep(5000);
    }
    EXPECT_EQ(received, expected);
  }

  // Returns everything that arrives while the program runs. Three times, the printer is out of
  // paper for a while.
  std::string Printed(const std::string& program) {
    std::string received;
    std::atomic<bool> isOver = false;
    // Only this thread touches the received text until join, so just the flag has to be atomic.
    std::thread printer([&] {
      // Pauses come at 50,000, 100,000 and 150,000 bytes. After the third, stop is 200,000 and the
      // condition below skips all further ones.
      size_t stop = 50'000;
      for (char bytes[4096];;) {
        const ssize_t count = read(far_, bytes, sizeof bytes);
        if (count > 0) received.append(bytes, static_cast<size_t>(count));
        if (count <= 0 && isOver) break;
        if (count <= 0) usleep(1000);
        if (received.size() < stop || stop > 150'000) continue;
        stop += 50'000;
        // While nobody reads, the terminal's buffer fills up and the program has to wait. Its
        // waits are a hundred times shorter through BriefWait, so a time limit can run out within
        // these 200 ms.
        usleep(200'000);
      }
    });
    EXPECT_EQ(program_.Run(program), -1);
    isOver = true;
    printer.join();
    return received;
  }

  BasicProgram program_;
  std::string device_;

 private:
  int far_ = -1, near_ = -1;
};

TEST_F(DeviceTest, GivesLinesAndBytesAndKeepsWhatCameTooEarly) {
  // Everything here arrives before the program opens the port. CR LF, a lone CR and a lone LF each
  // end a line, while READ RECORD takes the following bytes as they are, 0x1A and 0xFF included.
  Send("one\r\ntwo\rthree\nAB\r\n\x1a\xffpart");
  // The READ with a time limit finds only "part" and has to fail before the rest comes. The last
  // READ has no limit and waits for it.
  std::thread late([this] {
    usleep(300'000);
    Send("ial\r");
  });
  EXPECT_EQ(program_.Run("OPEN (1)DEV$\n"
                         "READ (1)A$\n"
                         "READ (1)B$\n"
                         "READ (1)C$\n"
                         "READ RECORD (1,SIZ=1)D$\n"
                         "READ RECORD (1,SIZ=-5)E$\n"
                         "READ (1,TIM=.02,ERR=*NEXT)F$\n"
                         "N=ERR; READ RECORD (1,SIZ=1)G$; READ (1)F$\n"),
            -1);
  late.join();
  EXPECT_EQ(program_.Text("A") + program_.Text("B") + program_.Text("C"), "onetwothree");
  EXPECT_EQ(program_.Text("D"), "A");
  EXPECT_EQ(program_.Text("E"), "B\r\n\x1a\xff");
  EXPECT_EQ(program_.Number("N"), 0);
  // The bytes of the failed READ weren't lost: G$ gets "p" and F$ gets "artial".
  EXPECT_EQ(program_.Text("G") + program_.Text("F"), "partial");
}

TEST_F(DeviceTest, SendsWhatIsPrintedWhenItsStatementEnds) {
  EXPECT_EQ(program_.Run("OPEN (1,OPT=\"19200,E,7,1,X\")DEV$\n"
                         "MNEMONIC (1)'SB'=$1B45$\n"
                         "PRINT (1)\"ABCDE\",@(1),\"X\"\n"
                         "PRINT (1)'SB',\"N\",5,\n"
                         "WRITE (1)\"W\"\n"
                         "CLOSE (1)\n"),
            -1);
  // @(1) moves back within the line before it is sent, so X replaces the B of ABCDE. WRITE ends
  // its field with 0x8A and no line end. The literal is split because E would otherwise count as a
  // digit of \x1b.
  ExpectReceived(
      "AXCDE\r\n\x1b"
      "EN 5W\x8a");
  EXPECT_EQ(program_.Run("OPEN (1,OPT=\"fast\")DEV$\n"), 13);
}

TEST_F(DeviceTest, HasTheNameThatTheSettingsGiveIt) {
  // The settings write the name with a capital and the programs without, so case must not matter.
  std::ofstream("ports.ini") << "[ports]\nScales=" << device_ << "\nScales:=19200,E,7,1\n";
  program_.in.start.settingsFile = "ports.ini";
  // The port has to win over a file of the same name, or "tare" would land in the file.
  std::ofstream("scales") << "a file that somebody has sent";
  EXPECT_EQ(program_.Run("OPEN (1)\"scales\"; PRINT (1)\"tare\",\n"), -1);
  ExpectReceived("tare");
  EXPECT_EQ(program_.Run("SERIAL \"scales\"\n"), 10);
  unlink("ports.ini");
  unlink("scales");
}

TEST_F(DeviceTest, SendsTheRestWhenAStatementRunsAgainAndAllOfTheNextOne) {
  // Prints 400 notes, about 251,000 bytes, which is enough to reach all three pauses. T counts the
  // statements that ran out of time, and the parameter says how the program goes on after each.
  const auto run = [&](const std::string& then) {
    return Printed(
        "OPEN (1)DEV$; T=0; P$=DIM(200,\".\")\n"
        "FOR I=1 TO 400\n"
        "PRINT (1,TIM=1,ERR=NO_PAPER)\"Note\",I,P$,'LF',\"Bolt\",I,P$,'LF',\"Nut\",I,P$\n"
        "MORE: NEXT I; CLOSE (1); END\n"
        "NO_PAPER: T++; " +
        then + "\n");
  };
  // The text of one PRINT statement. The dots after the number keep note 1 from being found within
  // note 10.
  const auto note = [](int i) {
    std::string text;
    for (const char* what : {"Note", "Bolt", "Nut"})
      text += what + (" " + std::to_string(i)) + std::string(200, '.') + "\r\n";
    return text;
  };
  std::string all;
  for (int i = 1; i <= 400; ++i) all += note(i);
  EXPECT_TRUE(run("RETRY") == all);
  EXPECT_GE(program_.Number("T"), 3);

  // GOTO MORE gives up the interrupted statement. Just that note may be damaged, so the count of
  // missing notes has to equal T: the next statement is sent from its start.
  const std::string printed = run("GOTO MORE");
  int lost = 0;
  for (int i = 1; i <= 400; ++i) lost += printed.find(note(i)) == printed.npos;
  EXPECT_GE(lost, 3);
  EXPECT_EQ(lost, program_.Number("T"));
}

// A printer that is attached to a terminal: the link's mnemonics switch to it and back around every
// text.
TEST_F(DeviceTest, WrapsWhatGoesThroughALink) {
  // The device name follows the eight-byte mark and is filled with blanks up to 68, where the type
  // of the device would begin. Blanks there mean that it has none.
  std::string header = "[Vltapr]" + device_;
  header.resize(68, ' ');
  header.resize(256, ' ');
  std::ofstream("slave_printer") << header;
  chmod("slave_printer", 0700);  // otherwise no program follows the link
  EXPECT_EQ(program_.Run("OPEN (1)\"slave_printer\"\n"
                         "MNEMONIC (1)'PS'=\"<\",'PE'=\">\"\n"
                         "PRINT (1)\"A\",\n"
                         "PRINT (1)\"B\"\n"
                         "READ (1)A$\n"),
            13);
  ExpectReceived("<A><B\r\n>");
  unlink("slave_printer");
}

// A link can name the type of its device. A program of the library then configures the channel.
TEST_F(DeviceTest, IsSetUpByTheProgramForItsType) {
  std::filesystem::create_directories("devices/_dev");
  std::ofstream("devices/_dev/tape") << "MNEMONIC (LFO)'SB'=\"<\"\n";
  std::ofstream("devices/_dev/broken") << "OPEN (9)\"no such file\"\n";
  program_.in.fileNames.libraryFolder = std::filesystem::current_path() / "devices";
  // Each link is named after the last letter of its type: e for tape, n for broken and x for the
  // one with a path in it.
  for (std::string type : {"tape", "broken", "..\\x"}) {
    std::string header = "[Vltdev]" + device_;
    header.resize(68, ' ');
    header += type;
    header.resize(256, ' ');
    const std::string link = "devices/" + type.substr(type.size() - 1);
    std::ofstream(link) << header;
    chmod(link.c_str(), 0700);
  }
  // 'SB' is defined only by the program for tapes, so the "<" shows that it ran on the new
  // channel.
  EXPECT_EQ(program_.Run("OPEN (1)\"devices/e\"; PRINT (1)'SB',\n"), -1);
  ExpectReceived("<");
  // An error in the program for the type, here 12 for the missing file, becomes the error of OPEN.
  // A type that leads out of the folder is refused with 10.
  EXPECT_EQ(program_.Run("OPEN (1)\"devices/n\"\n"), 12);
  EXPECT_EQ(program_.Run("OPEN (1)\"devices/x\"\n"), 10);
  std::filesystem::remove_all("devices");
}

}  // namespace
}  // namespace vlt
