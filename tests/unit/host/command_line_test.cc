// The interpreter in shells and scripts: where its output goes, and how it ends.
#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <fstream>
#include <string>

#include "core/lexicon_file.h"
#include "host/service.h"

namespace vlt {
namespace {

// Runs the commands in bash, with V set to the built interpreter, and returns what they write to
// standard output. Errors are dropped unless the commands redirect them, and the exit status is
// seen only where they echo it. The files that tests make stay in the working directory, so a name
// used twice may meet an older file.
std::string Shell(const std::string& commands) {
  std::ofstream("commands.sh") << "V=" << BuiltPath("vltwin") << "\n" << commands;
  FILE* pipe = popen("bash commands.sh 2>/dev/null", "r");
  std::string output;
  // Output longer than 4096 bytes comes in several parts. A read of 0 bytes ends the loop.
  std::array<char, 4096> bytes;
  while (size_t n = fread(bytes.data(), 1, bytes.size(), pipe)) output.append(bytes.data(), n);
  pclose(pipe);
  return output;
}

// The caller sees that the program didn't finish, and the file contains what was written.
TEST(CommandLine, DiesOfTheSignalThatEndsIt) {
  // The text goes into the file before "ready" is printed, so a signal sent after "ready" must
  // find it written. The program then waits in a called program inside a function, where ending is
  // hardest.
  std::ofstream("endless.bas") << "SERIAL \"out\"; OPEN LOCK (1)\"out\"; PRINT (1)\"written\"\n"
                                  "PRINT \"ready\"; X=FNWAITS\n"
                                  "DEF FNWAITS\nPERFORM \"waits\"\nRETURN 1\nEND_DEF\n";
  std::ofstream("waits") << "WAIT 60\n";
  // The shell reports 128 plus the number of the signal: 15 for TERM gives 143, 1 for HUP gives
  // 129, 2 for INT gives 130.
  for (auto [signal, status] : {std::pair("TERM", "143"), {"HUP", "129"}, {"INT", "130"}}) {
    // The old log is removed first, or the loop would find the "ready" of the last turn. "set -m"
    // is needed for INT, which bash otherwise makes background jobs ignore.
    EXPECT_EQ(Shell("rm -f out log; set -m; $V endless.bas >log </dev/null &\n"
                    "until grep -q ready log; do sleep .02; done; kill -" +
                    std::string(signal) + " $!; wait $!; echo $?; cat out"),
              std::string(status) + "\nwritten\r\n");
  }
}

TEST(CommandLine, TellsMessagesFromData) {
  // Standard output holds only the 4, so a script that reads it gets no messages mixed in. The
  // lines after an error still run, but the status is 1.
  EXPECT_EQ(
      Shell("printf 'PRINT 1/0\\nPRINT 2 3\\nPRINT 4\\n' | $V 2>errors; echo $?; cat errors"),
      " 4\n1\nDivision by zero or overflow\nSyntax error ...3\nA comma is missing before 3\n");
  std::ofstream("outer.bas") << "#!/usr/bin/env vltwin\nCALL \"inner\"\n";
  std::ofstream("inner") << "X=FNA(0)\nEND\nDEF FNA(N)=1/N\n";
  std::ofstream("missing.bas") << "OPEN (1)\"none\"\n";
  EXPECT_EQ(Shell("$V outer.bas 2>&1; $V missing.bas 2>&1"),
            "Division by zero or overflow (error 40) in outer.bas\n"
            "0020 CALL \"inner\"\n"
            "Raised in inner: 0010 X=FNA(0)\n"
            "File not found: none (error 12) in missing.bas\n"
            "0010 OPEN (1)\"none\"\n");
}

// LC_ALL=C shows that folders don't depend on the locale. The third "runs" comes from the
// settings, whose Directory leads to the t.bas in the first folder. A letter such as Ł from the
// input arrives in ACCEPT as "?".
TEST(CommandLine, AnyLetterMayStandInFoldersSettingsAndInput) {
  std::ofstream("key.bas") << "ACCEPT A$; PRINT A$\n";
  EXPECT_EQ(
      Shell("for f in 'Büro/Łódź' 'Büro/Fotos 😀'; do mkdir -p \"$f\"; cd \"$f\"\n"
            "echo 'OPEN (1)\"t.bas\"; PRINT \"runs\"' >t.bas; LC_ALL=C $V t.bas; cd ../..; done\n"
            "printf '; Großhandel\\n[Config]\\nDirectory=Büro/Łódź\\n' >our.ini\n"
            "$V our.ini t.bas; printf Łx | $V key.bas"),
      "runs\nruns\nruns\n?\n");
}

TEST(CommandLine, WaitsForWhoeverWritesToAPipe) {
  std::ofstream("reader.bas") << "OPEN (1)\"pipe\"\n"
                                 "L: READ (1,END=E)A$; PRINT A$; GOTO L\n"
                                 "E: PRINT \"end\"\n";
  // The reader opens the pipe before anything is written and must wait instead of seeing an end.
  // Only when printf closes the pipe may END=E be taken. The timeout keeps a reader that hangs
  // from blocking the tests.
  EXPECT_EQ(
      Shell("mkfifo pipe; (sleep .3; printf 'one\\ntwo\\n' >pipe) & timeout 20 $V reader.bas"),
      "one\ntwo\nend\n");
}

TEST(CommandLine, BeginsWithTheWordsOfTheSettings) {
  // The settings supply parameters, program and arguments at once. -PD=6 gives six decimals, and
  // the quoted words stay one argument.
  std::ofstream("own.ini") << "[Config]\nCommandline=-PD=6 shown.bas -ARG \"two words\"\n";
  std::ofstream("shown.bas") << "PRINT 1/3,ARG(1)\n";
  EXPECT_EQ(Shell("$V own.ini"), " 0.333333two words\n");
}

// Otherwise a data file could run instead of the program.
TEST(CommandLine, NamesOneProgram) {
  std::ofstream("import it.bas") << "PRINT \"import \",ARG(1)\n";
  std::ofstream("menu.bas") << "PRINT \"menu\"\n";
  std::ofstream("own.ini") << "[Config]\nCommandline=menu.bas\n";
  // The last line of the refusal is a command to copy, so the test runs it with eval, which needs
  // the shell function vltwin. Its quotes must keep names with blanks whole. The calls with
  // own.ini show that a program named by the caller takes the place of the one in the settings.
  EXPECT_EQ(
      Shell("vltwin() { $V \"$@\"; }\n"
            "$V -PD=4 'import it.bas' -SZ=9 'the list.csv' x 2>refused; echo $?; cat refused\n"
            "eval \"$(tail -1 refused)\"; $V own.ini; $V own.ini 'import it.bas' -ARG a\n"
            "$V -i orders Orders 1 /srv 'menu.bas list.csv' 2>&1"),
      "1\n"
      "Only one program can be named. Words for the program come after -ARG:\n"
      "  vltwin -PD=4 'import it.bas' -SZ=9 -ARG 'the list.csv' x\n"
      "import the list.csv\nmenu\nimport a\n"
      "Install: Only one program can be named. Words for the program come after -ARG\n");
}

TEST(CommandLine, KeepsThePromptWhereParametersAskForIt) {
  std::ofstream("shown.bas") << "PRINT \"shown\"\n";
  // Input is piped in each time. Without a parameter the interpreter ends after the program and
  // never reads PRINT 7. With -NX, or with a library whose start file sets 'NX', it goes on to the
  // prompt and prints 7.
  EXPECT_EQ(Shell("cp -rL $(dirname $V)/library own; echo \"SET_PARAM 'NX'\" >own/_start.up\n"
                  "for words in '' -NX -L:own; do echo PRINT 7 | $V shown.bas $words; done"),
            "shown\nshown\n 7\nshown\n 7\n");
}

TEST(CommandLine, NamesAndArgumentsHaveLettersOfAllKinds) {
  // The length is 3 because letters are counted, although "ä b" has four bytes in UTF-8.
  std::ofstream("größe.bas") << "PRINT ARG(1),LEN(ARG(1))\nMSGBOX \"Größe?\"\n";
  EXPECT_EQ(Shell("$V größe.bas -ARG 'ä b' 2>&1"), "ä b 3\nGröße?\n");
}

// A home folder that can't be read is passed over and the line still runs, but a working folder
// that can't be read stops the interpreter with a message. The folder is closed only after the
// shell has entered it, and sed cuts off the path before its name, which differs from place to
// place.
TEST(CommandLine, NamesAFolderThatMayNotBeRead) {
  // Root can read everything as long as it has its capabilities. HOME still belongs to another user
  // after some ways of changing the user.
  EXPECT_EQ(Shell("[ $(id -u) != 0 ] || as='setpriv --bounding-set -all'\n"
                  "mkdir closed; chmod 0 closed\n"
                  "echo PRINT 1 | env -u XDG_CONFIG_HOME HOME=$PWD/closed $as $V 2>&1\n"
                  "chmod 700 closed; cd closed; chmod 0 .\n"
                  "echo PRINT 1 | $as $V 2>&1 | sed 's/.*closed/closed/'"),
            " 1\nclosed: Permission denied\n");
}

TEST(CommandLine, NamesSettingsThatCannotBeRead) {
  // Settings named with -C must be readable, unlike those looked for in the home folder: a
  // directory in their place ends the run with status 1.
  EXPECT_EQ(Shell("mkdir unread.ini; $V -C:unread.ini 2>&1; echo $?"),
            "unread.ini: Is a directory\n1\n");
}

TEST(CommandLine, RefusesServicesThatMakeNoSense) {
  // The words stand unquoted so that the shell splits them. The last commands are joined by "||",
  // so each runs only because the one before has failed.
  EXPECT_EQ(
      Shell("for words in 'orders Orders 4' '../orders Orders 1' orders\n"
            "do $V -i $words /srv orders.bas 2>&1; echo $?; done\n"
            "$V -i orders Orders 4 /srv '-C:own.ini orders.bas' 2>&1\n"
            "$V -u ../orders 2>&1 || $V -u orders 2>&1 || $V -s orders 2>&1"),
      "Install: Start type invalid\n1\n"
      "Install: Cannot retrieve service name: use letters, digits, \"_\", \"-\" and \".\"\n1\n"
      "Install: Cannot retrieve App Directory\n1\n"
      "Install: Start type invalid\n"
      "Install: Cannot retrieve service name: use letters, digits, \"_\", \"-\" and \".\"\n"
      "Uninstall: OpenService: Varlenta has no service orders\n"
      "Start: StartServiceCtrlDispatcher: only the service manager starts a program by -s\n");
}

// A program that waits for input may still have events to handle.
TEST(CommandLine, AServiceThatWaitsForInputLivesUntilItIsStopped) {
  std::ofstream("service.bas") << "SERIAL \"out\"; OPEN LOCK (1)\"out\"; PRINT (1)\"ready\"\n"
                                  "INPUT A$\n";
  // NOTIFY_SOCKET makes -s acceptable without a service manager. A background job of this shell
  // has no input, so INPUT meets its end at once. The pause gives the service time to end by
  // mistake, and 143 shows that it still ran until TERM came.
  EXPECT_EQ(Shell("rm -f out; NOTIFY_SOCKET=$PWD/none $V -s orders service.bas 2>errors &\n"
                  "until grep -q ready out; do sleep .02; done; sleep .2\n"
                  "kill $!; wait $!; echo $?; cat errors"),
            "143\n");
}

// The user who installs the service may have settings that the service's account can't read.
TEST(CommandLine, AServiceFindsItsOwnSettings) {
  // Only the text of the unit is checked, so nothing is installed. Each word must get its own
  // quotes, with 'a b' kept as one argument, and own.ini must come before the program.
  const std::string unit =
      ServiceUnit({"orders", "Orders", "1", "/srv", "own.ini orders.bas -ARG 'a b'", "", "clerk"});
  EXPECT_NE(unit.find(" -s \"orders\" \"own.ini\" \"orders.bas\" \"-ARG\" \"a b\"\n"), unit.npos)
      << unit;
}

// The settings may start all programs in the firm's folder. A service that was installed for
// another folder stays there.
TEST(CommandLine, AServiceBeginsInItsOwnFolder) {
  // The program makes its file in the folder where it runs. Started plainly in trial, it follows
  // the Directory of the settings, so the file appears in firm. With -s it stays in trial. Both
  // folders are removed at the end because mkdir would fail on them in another run.
  EXPECT_EQ(Shell("mkdir firm trial; printf '[Config]\\nDirectory=%s/firm\\n' $PWD >own.ini\n"
                  "echo 'SERIAL \"made\"' | tee firm/where.bas >trial/where.bas; cd trial\n"
                  "export VLTINI=../own.ini NOTIFY_SOCKET=$PWD/none; $V where.bas; ls ../*/made\n"
                  "$V -s orders where.bas; ls made; rm -r ../firm ../trial"),
            "../firm/made\nmade\n");
}

}  // namespace
}  // namespace vlt
