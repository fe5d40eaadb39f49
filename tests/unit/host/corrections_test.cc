// Corrections in a field: the same keys and clicks change the same digits in a window and on a text
// terminal.
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <random>

#include "core/command_mode.h"
#include "core/cursor.h"
#include "core/source.h"
#include "host/scripted_user.h"
#include "host/session.h"
#include "host/window_terminal.h"
#include "long_run.h"
#include "project_files.h"
#include "terminal/input_ring.h"
#include "terminal/key_definitions.h"
#include "terminal/screen.h"
#include "terminal/text_forms.h"
#include "terminal/ui_keys.h"
#include "window/window_view.h"
#include "window/window_wait.h"

namespace vlt {
namespace {

using Steps = std::vector<std::string>;  // in the syntax of ScriptedUser

// A user at a form, and the program that has created it.
class Clerk {
 public:
  // Virtual because the fixture owns its clerk through a pointer to this class, and the derived
  // destructors have to end the session.
  virtual ~Clerk() = default;

  // For statements that must succeed: an error fails the test and names the line, but the test
  // goes on.
  void Run(const std::string& line) {
    const int failed = Try(line);
    EXPECT_EQ(failed, 0) << line;
  }
  // Returns the number of the error, or 0.
  int Try(const std::string& line) {
    Interpreter& in = session->interpreter();
    std::optional<Error> caught;  // takes the error, so that no message is shown
    // The earlier target is put back after the command, because caught is gone once this method
    // returns.
    auto* const before = std::exchange(in.errors.caught, &caught);
    const std::optional<Error> failed = TryCommand(in, line);
    in.errors.caught = before;
    // The returned error counts first, then the caught one. With neither, the empty Error gives 0.
    return static_cast<int>(failed ? *failed : caught.value_or(Error{}));
  }
  // Compiles the expression as the argument of a ? statement, steps over the ? and evaluates the
  // rest as a text without printing it. The result is copied, because the line and the cursor end
  // with this call.
  std::string Text(const std::string& expression) {
    CompileResult compiled = CompileSource(session->interpreter(), "? " + expression);
    Line line(std::move(compiled.code), session->interpreter().level->program.get());
    Cursor c(session->interpreter(), line, line.FirstToken());
    c.Take();
    return std::string(c.Text());
  }
  std::string Read(int field) {
    Run("MULTI_LINE READ " + std::to_string(field) + ",A$");
    return Text("A$");
  }
  // Performs the steps and ignores the events that the program gets.
  virtual void Do(const Steps& steps) = 0;
  // Runs a statement that asks for a line, and answers it.
  virtual void Answer(const std::string& statement, const Steps& steps) = 0;
  // Lets a test leave out steps that the text terminal has no counterpart for, such as dragging
  // and Ctrl+Z.
  virtual bool IsAtWindow() const = 0;

 protected:
  static StartOptions Options() {
    return ReadCommandLine(
        {"-L:" + BuiltPath("library"), "-C:" + testing::TempDir() + "clerk.ini"});
  }
  // Requires that the derived class has set terminal, which is used here at once.
  void Begin(WaitPoint& wait) {
    session = std::make_unique<Session>(Options(), wait, *terminal);
    EXPECT_TRUE(session->Begin());
  }
  // The derived destructors call this, because the wait point is a member of theirs and is
  // destroyed before the members of this class. The session goes before the terminal that it
  // refers to.
  void End() {  // requires: the wait point still exists
    session->End();
    session = nullptr;
    terminal = nullptr;
  }
  // Plays a program that takes input and does nothing with it. The loop ends when OBTAIN reports
  // an error, which is how the end of the input shows here.
  void Listen() {
    while (Try("OBTAIN @(0,24),K$") == 0) {
    }
  }

  std::unique_ptr<Terminal> terminal;
  std::unique_ptr<Session> session;
};

// Turns the steps into the bytes that a text terminal sends. They go to the text forms first, and
// what these leave over goes to the program through the ring.
class ClerkAtTerminal : public Clerk {
 public:
  ClerkAtTerminal() {
    terminal = Terminal::OpenHidden(wait_);
    auto owned = std::make_unique<TextForms>(terminal->screen(), terminal->ring());
    forms_ = owned.get();
    // Done before Begin, so that the session starts with the text forms. The terminal owns them
    // from here on, and forms_ stays as a borrowed pointer.
    terminal->SetForms(std::move(owned));
    Begin(wait_);
  }
  ~ClerkAtTerminal() override { End(); }
  bool IsAtWindow() const override { return false; }

  // The keys are put in beforehand, and the statement then finds them waiting. Listening in
  // between would take them away from it.
  void Answer(const std::string& statement, const Steps& steps) override {
    Do(steps, false);
    Run(statement);
  }
  void Do(const Steps& steps) override { Do(steps, true); }

 private:
  // With listens set, the program takes its input after each step, as it would while a user is
  // working slowly. Without it, the keys stay where they are for the next statement.
  void Do(const Steps& steps, bool listens) {
    for (const std::string& step : steps) {
      // What follows the first space: "98" for "type 98", or "6,3" for "click 6,3".
      const std::string rest = step.substr(step.find(' ') + 1);
      if (step.starts_with("type")) {
        for (char c : rest) Take({c});
      } else if (step.starts_with("click")) {
        const size_t comma = rest.find(',');
        terminal->ring().mouse.column = std::stoi(rest);
        terminal->ring().mouse.line = std::stoi(rest.substr(comma + 1));
        // The position is already in the ring, so the bytes carry the button alone. A click is a
        // press followed by a release.
        Take({'\0', '\xFF', kLeftButton});
        Take({'\0', '\xFF', static_cast<char>(kLeftButton | kReleased)});
      } else {
        Take(KeyOf(rest));
      }
      if (listens) Listen();
    }
  }

  // Knows the keys listed here, with or without Shift. Another name fails the test and gives an
  // empty key, so a combination with Ctrl must be kept to the window.
  static std::string KeyOf(std::string_view name) {
    static constexpr std::pair<std::string_view, int> kNames[] = {
        {"Home", ui::kKeyHome},   {"End", ui::kKeyEnd},       {"Left", ui::kKeyLeft},
        {"Tab", ui::kKeyTab},     {"Right", ui::kKeyRight},   {"Backspace", ui::kKeyBackspace},
        {"Enter", ui::kKeyEnter}, {"Delete", ui::kKeyDelete}, {"Insert", ui::kKeyInsert}};
    const bool shift = name.starts_with("Shift+");
    if (shift) name.remove_prefix(6);
    for (const auto& [known, code] : kNames)
      if (known == name) return KeyBytes(code, shift ? ui::kShift : 0);
    ADD_FAILURE() << name;
    return {};
  }
  void Take(const std::string& key) {
    // A key that the forms don't take goes to the program. A mouse event that they don't take is
    // dropped.
    if (!forms_->TakeKey(key) && !IsMouseEvent(key)) terminal->ring().Put(key);
  }

  WaitPoint wait_;
  TextForms* forms_;
};

// Uses the desktop's widgets on a platform without a display.
class ClerkAtWindow : public Clerk {
 public:
  ClerkAtWindow() {
    // The wait point has been built by now, and with it the desktop system that both of them use.
    terminal = OpenWindowTerminal(wait_, System(), Options());
    Begin(wait_);
  }
  ~ClerkAtWindow() override { End(); }
  bool IsAtWindow() const override { return true; }

  void Do(const Steps& steps) override {
    // The program listens during the whole script, since the scripted user can act only while
    // something waits for input.
    Play(steps, [this] { Listen(); });
  }
  void Answer(const std::string& statement, const Steps& steps) override {
    Play(steps, [&] { Run(statement); });
  }

 private:
  // Runs asked and lets a scripted user perform the steps meanwhile. Each time the wait point has
  // nothing to do, the user plays the next step.
  void Play(const Steps& steps, const std::function<void()>& asked) {
    std::string script;
    for (const std::string& step : steps) script += step + '\n';
    ScriptedUser user(System(), static_cast<WindowView&>(terminal->view()), *terminal, script);
    wait_.onIdle = [&user] { return user.PlayNext(), true; };
    asked();
    // The callback refers to user, which ends with this method, so it must not stay behind.
    wait_.onIdle = nullptr;
    // Taken back after each script, so that the same terminal can be given more input later.
    terminal->ring().ended = false;
  }

  static ui::System& System() {
    // Opened once per process and kept until it ends, because the clerks of all the window tests
    // share it.
    static ui::System* const system = [] {
      // Has to be set before the library is opened, so that Qt finds it when it chooses its
      // platform.
      setenv("QT_QPA_PLATFORM", "offscreen", 1);
      void* const library = dlopen(BuiltPath("libvltui.so").c_str(), RTLD_NOW);
      if (!library) throw std::runtime_error(dlerror());
      std::string reason;
      return reinterpret_cast<ui::OpenSystem>(dlsym(library, ui::kOpenSystemName))(&reason);
    }();
    return *system;
  }
  // Building this member opens the desktop system if no earlier clerk has done so, before the body
  // of the constructor runs.
  WindowWait wait_{System()};
};

// The user corrects field 102. Its text begins in column 1 of line 3, and the previous field is
// 101.
class CorrectionsTest : public testing::TestWithParam<bool> {
 protected:
  CorrectionsTest() {
    if (GetParam())
      clerk = std::make_unique<ClerkAtWindow>();
    else
      clerk = std::make_unique<ClerkAtTerminal>();
    // Removes a file that an earlier test or run has left, because the next statement creates it
    // anew.
    unlink("corrected");
    // F holds the number of the field, so that Leave can ask for its value as a property.
    clerk->Run("KEYED \"corrected\",4,0,-100; OPEN (1)\"corrected\"; F=102");
  }
  void MakeForm(const std::string& format, const std::string& options = "") {
    // Field 101 gives the user a place to come from. Field 102 covers columns 1 to 20, on which
    // the columns of the clicks are based.
    clerk->Run("MULTI_LINE 101,@(1,1,20,1); MULTI_LINE 102,@(1,3,20,1),FORMAT=\"" + format +
               "\",OPT=\"" + options + "\"");
  }
  // Leaves the field and returns its value. The program, its file and the field itself must have
  // the same one.
  std::string Leave() {
    clerk->Do({"key Tab"});
    // The value goes three ways: A$ is read from the control, B$ has gone through the file, and C$
    // is the property of the field.
    clerk->Run("MULTI_LINE READ 102,A$; WRITE (1,KEY=\"1\")A$; READ (1,KEY=\"1\")B$; C$=F'Value$");
    const std::string read = clerk->Text("A$");
    EXPECT_EQ(clerk->Text("B$"), read);
    EXPECT_EQ(clerk->Text("C$"), read);
    // Removes both fields, so that a test can make the next form under the same numbers.
    clerk->Run("MULTI_LINE REMOVE 101; MULTI_LINE REMOVE 102");
    return read;
  }

  std::unique_ptr<Clerk> clerk;
};
INSTANTIATE_TEST_SUITE_P(Terminals, CorrectionsTest, testing::Bool(),
                         [](const auto& of) { return std::string(of.param ? "Window" : "Text"); });

std::string Joined(const Steps& steps) {
  std::string all;
  for (const std::string& step : steps) all += step + "; ";
  return all;
}

TEST_P(CorrectionsTest, EachDigitIsTheOneThatIsMeant) {
  constexpr const char *kAmount = "#,###,##0.00", *kDate = "00/00/0000", *kNumber = "00000";
  constexpr const char* kBack = "key Backspace";
  const std::string left = "key Left", right = "key Right";
  // The value is what the program writes first, and stored is what Leave must return after the
  // steps. With needsWindow the case is left out at the text terminal.
  struct Case {
    const char *format, *options, *value;
    Steps steps;
    const char* stored;
    bool needsWindow = false;
  };
  // In "1,250.00" the comma is in column 2 and the point in column 6. A click there comes behind
  // the last 0 of 1250, Backspace leaves 125, and the 5 makes it 1255. A click in column 7 is
  // behind the point, and Backspace must pass over the point to the same 0. With the option R the
  // text ends in column 20, so 250.00 begins in 15 and its point is in 18.
  const Case cases[] = {
      // A click on 1,250.00 or 250.00
      {kAmount, "", "1250", {"click 6,3", kBack, "type 5"}, "1255.00"},
      {kAmount, "", "1250", {"click 7,3", kBack, "type 5"}, "1255.00"},
      {kAmount, "", "1250", {"drag 3,3 6,3", "type 300"}, "1300.00", true},
      {kAmount, "R", "250", {"click 18,3", kBack, "type 5"}, "255.00"},
      // The decimal point of a number
      {kAmount, "", "1250", {"key End", left, left, left, kBack, "type 5"}, "1255.00"},
      {"##0.00", "", "812.2", {"key End", left, left, kBack, "type 3"}, "813.20"},
      {kAmount, "", "1250", {"key End", left, left, left, "key Delete", "type 5"}, "12505.00"},
      {kAmount, "", "12.5", {"key Home", right, right, "key Shift+Right", "key Delete"}, "1250.00"},
      {kAmount, "", "", {"type 1,250.00", left, left, left, kBack}, "125.00"},
      {kAmount, "", "12.2", {"key Home", "key Delete", "key Delete", "type 7"}, "7.20"},
      {kAmount,
       "",
       "1250",
       {"key End", left, left, left, kBack, kBack, kBack, kBack, "type 7"},
       "7.00"},
      {"##0.00-", "", "12.5", {"key Home", "type -"}, "-12.50"},
      // After deleting characters, the user types others in their place.
      {kAmount, "", "1250", {"key Home", right, right, kBack, "type 98"}, "19850.00"},
      {"", "", "Miller", {"key Home", "key Shift+Right", "type Schm"}, "Schmiller"},
      // A value that the program has written fits, even if the mask can't show all of it.
      {"##0", "", "12.5", {"key End", kBack, "type 7"}, "12.7"},
      {"##0", "", "-12", {"key End", kBack, "type 7"}, "-17"},
      // Masks of digits
      {kDate, "", "15022027", {"key Home", right, right, kBack}, "10022027"},
      {kDate,
       "",
       "15022027",
       {"key Home", right, right, right, right, right, right, kBack, "type 3"},
       "15032027"},
      {kDate, "", "", {"type 15", "key Ctrl+z", "key Ctrl+z"}, "", true},
      {kDate, "", "", {"type 15", "key Ctrl+z", "key Ctrl+z", "key Ctrl+y"}, "1", true},
      {kDate, "", "15022027", {"key End", kBack}, "1502202"},
      {kDate, "", "15", {"click 9,3", "type 022027"}, "15022027"},
      {kDate, "", "15", {"key End", "type 022027"}, "15022027"},
      {kNumber, "", "12345", {"type 77"}, "77"},
      {kNumber, "E", "12", {"type 77"}, "1277"},
      {kNumber, "", "12", {"key End", kBack, "type 3"}, "13"},
      {"X(6)", "", "AB", {"key End", kBack, "type C"}, "AC"},
      {"XXXXXX", "", "AB", {"key End", "key Delete", "type C"}, "ABC"},
  };
  for (const Case& c : cases) {
    if (c.needsWindow && !clerk->IsAtWindow()) continue;
    // If the mouse comes first, the focus starts in field 101 and the click itself has to bring it
    // to 102. Otherwise the field has the focus before the first key.
    const bool byMouse = !c.steps[0].starts_with("key") && !c.steps[0].starts_with("type");
    MakeForm(c.format, c.options);
    clerk->Run("MULTI_LINE WRITE 102,\"" + std::string(c.value) + "\"; SET_FOCUS " +
               (byMouse ? "101" : "102"));
    clerk->Do(c.steps);
    EXPECT_EQ(Leave(), c.stored) << c.format << " " << c.value << ": " << Joined(c.steps);
  }
}

// Enter has ended the entry, so the next input replaces it. If the program returns to a field while
// the user is typing there, the input continues.
TEST_P(CorrectionsTest, WhoIsSentBackTypesAnew) {
  for (const char* format : {"00000", "#,##0.00", ""}) {
    // A mask with decimals completes the value when the field is left, so 89 is stored as 89.00.
    const std::string decimals = *format == '#' ? ".00" : "";
    MakeForm(format);
    clerk->Run("SET_FOCUS 102");
    clerk->Do({"type 75", "key Enter"});
    // The entry of 75 was ended by Enter, so the 8 replaces it.
    clerk->Run("SET_FOCUS 102");
    clerk->Do({"type 8"});
    // This time the entry is still open. The 9 is therefore added to the 8, which gives 89.
    clerk->Run("SET_FOCUS 102");
    clerk->Do({"type 9"});
    EXPECT_EQ(Leave(), "89" + decimals) << format;
  }
}

// --- At random ---

// Model of a field. It only knows what users can see.
class Model {
 public:
  // There are three kinds of field. A # makes it a number, another format that isn't empty makes
  // it a mask with fixed places, and an empty one takes free text.
  Model(std::string format, std::string value, bool overwrites, bool keepsZeros = false)
      : format_(std::move(format)),
        isNumber_(format_.find('#') != format_.npos),
        isMask_(!isNumber_ && !format_.empty()),
        overwrites_(overwrites),
        keepsZeros_(keepsZeros) {
    if (isNumber_) {
      room_ = RoomIn(format_);
      // Kept apart from room_, whose decimals may grow below. Stored fills up to the count that
      // the mask asks for.
      decimals_ = static_cast<size_t>(room_.decimals);
      // A value that the program has written always fits.
      const std::string digits = value.substr(value.starts_with('-'));
      // Without a point, the end of the digits takes its place. For "##0" and "12.5" the point is
      // at 2, so whole stays 3 and decimals grows from 0 to 1. A value without a point gives -1
      // there and changes nothing.
      const size_t point = std::min(digits.find('.'), digits.size());
      room_.whole = std::max(room_.whole, static_cast<int>(point));
      room_.decimals = std::max(room_.decimals, static_cast<int>(digits.size() - point) - 1);
      room_.minus |= value.starts_with('-');
    }
    // A mask has one character of text for each character of the format. The value is spread over
    // the places, so "15" in "00/00/0000" fills the first two, and a fixed character such as the
    // slash keeps a zero. The value must not be longer than the number of places.
    if (isMask_) text = std::string(format_.size(), '\0');
    for (size_t at = 0, i = 0; isMask_ && i < value.size(); ++at)
      if (IsPlace(at)) text[at] = value[i++];
    if (!isMask_) text = std::move(value);
    first_ = text;
    // A field is entered with its whole text marked, so the first character typed replaces it.
    Mark(0, Size());
  }

  std::string text;  // for a mask: zeros where nothing was typed
  // The marked range. The cursor is at to, which lies before from if the marking went to the left.
  int from = 0, to = 0;
  int Size() const { return static_cast<int>(text.size()); }
  bool IsMarked() const { return from != to; }
  bool IsNumber() const { return isNumber_; }
  bool IsMask() const { return isMask_; }
  const std::string& format() const { return format_; }
  // For a mask in which nothing was typed, find_last_not_of gives npos, and adding 1 turns it into
  // 0.
  int TypedEnd() const {
    return isMask_ ? static_cast<int>(text.find_last_not_of('\0') + 1) : Size();
  }
  bool IsFull() const {
    // Other numbers and free text never count as full. A number that keeps its zeros does once it
    // has as many digits as the mask.
    if (!isMask_) return keepsZeros_ && Size() == room_.whole;
    int at = TypedEnd();
    while (at < Size() && !IsPlace(static_cast<size_t>(at))) ++at;
    return at == Size();
  }
  bool HasDigits() const { return text.find_first_of("0123456789") != text.npos; }
  void Mark(int begin, int end) { from = begin, to = end; }

  // Returns false if the field refuses the character.
  bool Type(char c) {
    // A copy of the whole field. A refused character must not even delete what was marked, so
    // everything is put back from here.
    const Model before = *this;
    // The marking may go either way, so its ends are put in order first.
    const auto [begin, end] = std::minmax({from, to});
    if (isMask_) {
      Empty(begin, end);
      // After the last typed character, there are only placeholders.
      size_t at = std::min(static_cast<size_t>(begin), text.find_last_not_of('\0') + 1);
      while (at < text.size() && !IsPlace(at)) ++at;
      // X takes any character, 0 takes those up to '9', and the remaining kind of place takes
      // those above.
      const bool fits =
          at < text.size() && (format_[at] == 'X' || (format_[at] == '0') == (c <= '9'));
      if (!fits) return *this = before, false;
      text[at] = c;
      // Moves on over fixed characters: in "00/00/0000" the cursor goes from the second digit
      // straight to position 3.
      for (++at; at < text.size() && !IsPlace(at);) ++at;
      Mark(static_cast<int>(at), static_cast<int>(at));
      steps_.emplace_back(before.text, end);
      return true;
    }
    bool isOver = false;
    // Overwriting needs a character behind the cursor and no marking. It is suspended right after
    // a deletion or an insertion at this spot: if 1250 has lost its 2, then 9 and 8 are both
    // inserted, which gives 19850.
    if (begin == end && overwrites_ && end < Size() && between_ != std::pair(text, end)) {
      const char next = text[static_cast<size_t>(end)];
      // In a number, a digit overwrites nothing but a digit, so it is inserted before the point. A
      // point or a minus sign overwrites just its own kind, which amounts to stepping over it.
      isOver = !isNumber_ || (c >= '0' ? next >= '0' : c == next);
    }
    // Covers three cases at once: the marked part is replaced, the next character is overwritten,
    // or, if both counts are 0, the character is inserted.
    text.replace(static_cast<size_t>(begin), static_cast<size_t>(end - begin + isOver), 1, c);
    Mark(begin + 1, begin + 1);
    if (isNumber_ && !Fits()) return *this = before, false;
    if (!isOver) between_ = {text, to};
    return true;
  }
  // Deletes the marked part, or else one character: the one before the cursor with back, the one
  // behind it without.
  void Erase(bool back) {
    int begin = std::min(from, to), end = std::max(from, to);
    const bool isOne = begin == end;
    // Behind the last typed character a mask shows placeholders only, so Backspace starts from the
    // end of what was typed.
    if (isOne && back && isMask_) begin = std::min(begin, TypedEnd());
    if (isOne && back) do {
        --begin;
      } while (isMask_ && begin >= 0 && !IsPlace(static_cast<size_t>(begin)));
    if (isOne) end = begin + 1;
    // At the beginning or the end there is nothing to delete, and the field stays as it is.
    if (begin < 0 || end > Size()) return;
    if (isMask_) {
      // Delete on an empty place or on a fixed character changes nothing, and so leaves no step to
      // undo.
      if (isOne && !back && !text[static_cast<size_t>(begin)]) return;
      steps_.emplace_back(text, std::max(from, to));
      Empty(begin, end);
    } else {
      // A point between two digits can't be deleted alone. Delete stops before it, and Backspace
      // takes the digit on its other side: in 1250.00, with the cursor behind the point, this
      // leaves 125.00.
      if (isOne && IsPoint(begin)) {
        if (!back) return;
        --begin, --end;
      }
      text.erase(static_cast<size_t>(begin), static_cast<size_t>(end - begin));
    }
    // In a mask the characters behind keep their places, while other texts close up. In both cases
    // the cursor ends where the deletion began.
    Mark(begin, begin);
    between_ = {text, begin};
  }
  // Ctrl+Z undoes one step in a mask. In other texts, enough of them undo everything.
  void Undo() {
    if (!isMask_) {
      // Leaves the cursor alone, so the caller has to place it with Mark.
      text = first_;
    } else if (!steps_.empty()) {
      text = steps_.back().first;
      from = to = steps_.back().second;
      steps_.pop_back();
    }
  }

  std::string Stored() const {
    if (isMask_) {
      std::string typed;
      // An empty place before the last typed character is filled. If 15022027 loses its second
      // digit, the mask "00/00/0000" gives 10022027. Places behind the last typed character are
      // left out.
      for (size_t i = 0; i < text.find_last_not_of('\0') + 1; ++i)
        if (IsPlace(i)) typed += text[i] ? text[i] : format_[i] == '0' ? '0' : ' ';
      return typed;
    }
    if (!isNumber_ || keepsZeros_) return text;
    std::string digits = text;
    const bool isNegative = digits.starts_with('-');
    digits.erase(0, isNegative);
    // A sign or a point without digits is stored as an empty value.
    if (digits.find_first_of("0123456789") == digits.npos) return "";
    const size_t point = std::min(digits.find('.'), digits.size());
    std::string whole = digits.substr(0, point),
                rest = digits.substr(std::min(point + 1, digits.size()));
    whole.erase(0, std::min(whole.find_first_not_of('0'), whole.size()));
    // Adds zeros up to the decimals of the mask and drops those beyond them. With two decimals, 2
    // becomes 20. A longer value that the program has written keeps its other digits, so 12.7
    // stays as it is under "##0".
    rest.resize(std::max(decimals_, rest.find_last_not_of('0') + 1), '0');
    const bool isZero = (whole + rest).find_first_not_of('0') == std::string::npos;
    // A value of zero loses its minus sign, and a missing whole part is written as 0.
    return (isNegative && !isZero ? "-" : "") + (whole.empty() ? "0" : whole) +
           (rest.empty() ? "" : "." + rest);
  }

 private:
  bool IsPlace(size_t at) const {
    return format_[at] == '0' || format_[at] == 'A' || format_[at] == 'X';
  }
  // True for a point with a digit on both sides. The sign comes before '0' in the character set,
  // so it doesn't count as a digit.
  bool IsPoint(int at) const {
    const auto isDigit = [this](int i) {
      return i >= 0 && i < Size() && text[static_cast<size_t>(i)] >= '0';
    };
    return isNumber_ && text[static_cast<size_t>(at)] == '.' && isDigit(at - 1) && isDigit(at + 1);
  }
  void Empty(int begin, int end) {
    for (int i = begin; i < end; ++i) text[static_cast<size_t>(i)] = '\0';
  }
  // Checks the text as it would be after the key: at most one point, a minus sign only where there
  // is room for it, and no more digits than room_ allows.
  bool Fits() const {
    const std::string digits = text.substr(text.starts_with('-'));
    const size_t point = std::min(digits.find('.'), digits.size());
    if (digits.find_first_not_of("0123456789.") != digits.npos ||
        digits.find('.', point + 1) != digits.npos)
      return false;
    if (text.starts_with('-') && !room_.minus) return false;
    // Leading zeros take up no room, so 007 needs a single digit, unless the field keeps its
    // zeros. If the whole part has nothing but zeros, it needs none.
    const size_t first = keepsZeros_ ? 0 : std::min(digits.find_first_not_of('0'), point);
    const size_t decimals = digits.size() - std::min(point + 1, digits.size());
    // A point is also refused if there is no room for decimals, even if nothing follows it.
    return point - first <= static_cast<size_t>(room_.whole) &&
           decimals <= static_cast<size_t>(room_.decimals) &&
           (room_.decimals || point == digits.size());
  }

  std::string format_;
  // At least the room of the mask, and more if the program has written a larger value.
  MaskRoom room_;
  size_t decimals_ = 0;  // of the mask
  bool isNumber_, isMask_, overwrites_, keepsZeros_;
  // Where characters were deleted, or inserted between others.
  std::pair<std::string, int> between_;
  // The text after the program has written it, which is what Undo returns to outside masks.
  std::string first_;
  // For masks: the text before each change and the cursor that belongs to it, the latest at the
  // back.
  std::vector<std::pair<std::string, int>> steps_;
};

// The empty format stands here twice, so free text is chosen twice as often as a single mask.
constexpr const char* kFormats[] = {"#,###,##0.00",
                                    "##0.00",
                                    "######0.00-",
                                    "(##,##0.00)",
                                    "$##,##0.00",
                                    "##,##0",
                                    "##0",
                                    "0000#.00",
                                    "##0.0",
                                    "-##0.00",
                                    "##,##0.00CR",
                                    "#####.##",  // numbers
                                    "00000",
                                    "00/00/00",
                                    "00/00/0000",
                                    "(000) 000-0000",
                                    "AA-0000",
                                    "XXXX",
                                    "00.00.0000",
                                    "A000",
                                    "",
                                    ""};

// A random user, with a model that knows the intended result.
class RandomClerk {
 public:
  explicit RandomClerk(unsigned seed) : random_(seed) {}

  int Below(int most) { return static_cast<int>(random_() % static_cast<unsigned>(most)); }
  std::string Format() { return kFormats[Below(std::size(kFormats))]; }

  // Returns a value that a program may write there. Numbers rarely have more digits than their
  // mask.
  std::string Value(const std::string& format) {
    std::string value;
    if (format.find('#') == format.npos) {
      // For free text, the word just gives the length. Each of its letters is replaced by a random
      // capital.
      for (char c : format.empty() ? "Meier" : format)
        if (c == '0' || c == 'A' || c == 'X' || format.empty())
          value += static_cast<char>(c == '0' ? '1' + Below(9) : 'A' + Below(26));
      // One value in four is empty, one is cut to a shorter length, and two fill the mask.
      const int ways = Below(4);
      if (ways < 2) value.resize(static_cast<size_t>(ways * Below(static_cast<int>(value.size()))));
      return value;
    }
    const MaskRoom room = RoomIn(format);
    isWide = !Below(8);
    // The digits begin at 1, so a value has no leading zeros. Without a whole part the value stays
    // empty.
    for (int i = Below(std::min(room.whole, 6) + 1); i > 0; --i) value += Digit('1');
    if (value.empty()) return value;
    if (!Below(4) && (room.minus || isWide)) value.insert(0, "-");
    const char decimal = Digit(format.ends_with('#') ? '1' : '0');
    if (room.decimals) value += "." + std::string(static_cast<size_t>(room.decimals), decimal);
    // Adds a decimal that the mask can't show, and not a zero: 12 under "##0" may become 12.5.
    if (isWide) value += (room.decimals ? "" : ".") + std::string(1, Digit('1'));
    return value;
  }
  // Set by Value for numbers alone. After a mask or free text it still holds the answer for an
  // earlier value, so ask first whether the field is a number.
  bool isWide = false;

  // Half of the users have a decimal comma. The model always uses a point.
  bool hasComma = false;
  std::string Local(std::string text) const {
    if (hasComma) std::replace(text.begin(), text.end(), '.', ',');
    return text;
  }

  // Adds one or more steps that lead to the state of the model.
  void Type(Model& model, Steps& steps) {
    const std::string& format = model.format();
    const bool hasDigits = format.find_first_of("0#") != format.npos;
    const bool isLetter = !hasDigits || (format.starts_with("A") && Below(2));
    const char c = model.IsNumber() && !Below(6) ? ".-"[Below(2)]
                   : isLetter                    ? static_cast<char>('A' + Below(26))
                                                 : Digit('0');
    // A character that the model refuses is not sent to the field. The steps then hold just input
    // that must have an effect.
    if (model.Type(c)) steps.push_back("type " + (model.IsNumber() ? Local({c}) : std::string{c}));
  }
  void Erase(Model& model, Steps& steps) {
    const bool back = Below(3);
    model.Erase(back);
    steps.push_back(back ? "key Backspace" : "key Delete");
  }
  // Counts from the beginning, so the place is reached wherever the cursor was before.
  void GoTo(Model& model, Steps& steps, int place) {
    steps.push_back("key Home");
    steps.insert(steps.end(), static_cast<size_t>(place), "key Right");
    model.Mark(place, place);
  }
  // Deletes a few characters at a random position, and types others.
  void Correct(Model& model, Steps& steps) {
    GoTo(model, steps, Below(model.Size() + 1));
    for (int i = Below(5); i > 0; --i) Erase(model, steps);
    for (int i = Below(4); i > 0; --i) Type(model, steps);
  }

 private:
  char Digit(char least) { return static_cast<char>(least + Below('9' - least + 1)); }
  std::mt19937 random_;
};

TEST_P(CorrectionsTest, AtRandom) {
  // A long run tries something new each time. The seed is part of the message on failure, so the
  // run can be repeated with it.
  const unsigned seed = IsLongRun() ? std::random_device()() : 11;
  RandomClerk he(seed);
  const bool isWindow = clerk->IsAtWindow();
  const int rounds = IsLongRun() ? 10000 : 150;
  for (int round = 0; round < rounds && !HasFailure(); ++round) {
    if (round == rounds / 2) {
      // The second half of the rounds uses a decimal comma, and a point between thousands.
      clerk->Run("SET_PARAM 'DP'=44,'TH'=46,'!D'");
      he.hasComma = true;
    }
    const std::string format = he.Format(), value = he.Value(format);
    // The field overwrites at the text terminal and inserts in a window.
    Model model(format, value, !isWindow);
    const bool isNumber = model.IsNumber();
    const std::string options = isNumber && !he.Below(3) ? "R" : "";
    MakeForm(format, options);
    const std::string write =
        "MULTI_LINE WRITE 102,\"" + (isNumber ? he.Local(value) : value) + "\"";
    Steps steps;
    const auto column = [&](int letter, int size) {  // column of the position before that letter
      // A text on the left begins in column 1. One on the right ends in column 20, so with 6
      // characters and letter 3 the column is 21 - 6 + 3 = 18.
      return std::to_string((options.empty() ? 1 : 21 - size) + letter) + ",3";
    };
    // A number with more digits than its mask is not clicked at, since the text that STR computes
    // with the mask would not show all of them.
    switch (he.Below(isNumber && he.isWide ? 2 : 3)) {
      case 0:
        clerk->Run(write + "; SET_FOCUS 102");
        break;
      case 1:
        clerk->Run("SET_FOCUS 102; " + write);
        break;
      default: {  // by a click on the text that a field without the focus shows
        clerk->Run(write + "; SET_FOCUS 101");
        // Asks the interpreter for the text that a number shows with its mask. Otherwise just the
        // length matters, and a row of x stands for the text.
        std::string shown = clerk->Text(isNumber && !value.empty()
                                            ? "STR(" + value + ":\"" + format + "\")"
                                            : "\"" + std::string(model.text.size(), 'x') + "\"");
        if (isNumber) shown = std::string(TrimLeft(TrimRight(shown)));
        const int size = static_cast<int>(shown.size());
        int at = he.Below(size + 1), place = at;
        if (isNumber) {  // after the same digit, counted from the right
          const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
          while (at < size && (at == 0 || !isDigit(shown[static_cast<size_t>(at) - 1]))) ++at;
          place = model.Size();
          auto right = at < size ? std::count_if(shown.begin() + at, shown.end(), isDigit) : 0;
          const int first = model.text.starts_with('-');
          // Goes back in the text of the model past as many digits as lie to the right of the
          // click. In 1,250.00 with the click before the point these are two, which leads from 7
          // to 5 in 1250.00, and the point is then passed as well, to 4. A minus sign stays in
          // front.
          for (; right > 0 && place > first; --place)
            right -= isDigit(model.text[static_cast<size_t>(place) - 1]);
          if (place > 0 && model.text[static_cast<size_t>(place) - 1] == '.') --place;
        }
        // That column would be 21, outside the field. The user comes by Tab instead, and the whole
        // text stays marked as the model began.
        if (at == size && !options.empty()) {  // the field ends there
          steps.push_back("key Tab");
        } else {
          steps.push_back("click " + column(at, size));
          model.Mark(place, place);
        }
      }
    }
    for (int i = he.Below(9); i > 0; --i) {
      // Some actions need a window, a mask or a text on the left. Where that is missing, the
      // number falls through to the last branch, which moves the cursor by one.
      const int act = he.Below(14);
      if (act < 4) {
        he.Type(model, steps);
      } else if (act < 7) {
        he.Erase(model, steps);
      } else if (act == 7) {
        const bool isHome = he.Below(2);
        const int end = model.Size();
        model.Mark(isHome ? 0 : end, isHome ? 0 : end);
        steps.push_back(isHome ? "key Home" : "key End");
      } else if (act == 8 && isWindow && model.IsMask()) {
        model.Undo();
        steps.push_back("key Ctrl+z");
      } else if (act == 9 && isWindow && !model.IsMask()) {
        model.Undo();
        model.Mark(0, 0);
        // Outside masks, how much one Ctrl+Z takes back isn't modelled. The key is therefore
        // pressed often enough to undo everything, and Home then gives the cursor a known place.
        steps.insert(steps.end(), 40, "key Ctrl+z");
        steps.push_back("key Home");
      } else if (act == 10 && options.empty()) {
        const int at = he.Below(model.Size() + 1);
        model.Mark(at, at);
        steps.push_back("click " + column(at, 0));
      } else if (act > 11) {
        // Moving with Home and Right first ends a marking, so this is possible in any state.
        he.Correct(model, steps);
      } else if (!model.IsMarked() || (model.from < model.to && act == 11)) {
        // A marking that exists is extended, and only to the right, so the model needs no rule for
        // where an arrow key leaves the cursor when it ends a marking.
        const bool marks = he.Below(2) || model.IsMarked();
        const int way = he.Below(2) && !model.IsMarked() ? -1 : 1;
        const int next = std::clamp(model.to + way, 0, model.Size());
        model.Mark(marks ? model.from : next, next);
        steps.push_back(std::string("key ") + (marks ? "Shift+" : "") +
                        (way > 0 ? "Right" : "Left"));
      }
    }
    clerk->Do(steps);
    EXPECT_EQ(Leave(), isNumber ? he.Local(model.Stored()) : model.Stored())
        << seed << ", " << round << ": " << format << " \"" << value << "\" " << options << ": "
        << Joined(steps);
  }
}

// The same for lines typed on the screen, with and without the Insert key.
TEST_P(CorrectionsTest, LinesAtRandom) {
  const unsigned seed = IsLongRun() ? std::random_device()() : 12;
  RandomClerk he(seed);
  clerk->Run("PRECISION 6");
  const int rounds = IsLongRun() ? 10000 : 150;
  for (int round = 0; round < rounds && !HasFailure(); ++round) {
    if (round == rounds / 2) {
      clerk->Run("SET_PARAM 'DP'=44,'TH'=46,'!D'");
      he.hasComma = true;
    }
    // One round in eight reads digits into a text variable through a numeric mask. The model then
    // keeps leading zeros.
    const bool isDigits = !he.Below(8);
    const std::string format = isDigits ? "#####" : he.Format();
    std::string value = he.Value(isDigits ? "00000" : format);
    const bool isNumber = format.find('#') != format.npos && !isDigits;
    // The variable N needs a value, so an empty one becomes zero with the decimals of the mask,
    // such as 0.00. Without decimals a point is left at the end, which the next statement removes.
    if (isNumber && value.empty())
      value = "0." + std::string(static_cast<size_t>(RoomIn(format).decimals), '0');
    if (value.ends_with('.')) value.pop_back();
    const bool isOver = he.Below(2);
    Model model(format, value, isOver, isDigits);
    Steps steps;
    // The Insert key changes to overwriting for this line, and is pressed again before Enter so
    // that the next round starts from the same state.
    if (isOver) steps.push_back("key Insert");
    // The offered value is overwritten, unless another key comes first or there is room after it.
    const bool replaces =
        !isOver && !value.empty() && (isNumber || (!format.empty() && model.IsFull()));
    const int end = model.TypedEnd();
    model.Mark(replaces ? 0 : end, end);
    if (replaces && he.Below(2)) {
      // Tries until the model accepts a character, since a refused one adds no step and the
      // offered value would still be there.
      for (size_t typed = steps.size(); typed == steps.size();) he.Type(model, steps);
    } else {
      model.Mark(end, end);
      // A key that comes before the first character keeps the offered value, and the input goes on
      // at its end.
      if (replaces) steps.push_back("key End");
    }
    for (int i = he.Below(8); i > 0; --i) {
      const int act = he.Below(8);
      if (act < 3) {
        he.Type(model, steps);
      } else if (act < 5) {
        he.Erase(model, steps);
      } else if (act == 5) {
        model.Mark(model.TypedEnd(), model.TypedEnd());
        steps.push_back("key End");
      } else {
        he.Correct(model, steps);
      }
    }
    if (isNumber && !model.HasDigits()) {  // otherwise Enter waits for a digit
      he.GoTo(model, steps, model.Size());
      if (model.Type('5')) steps.push_back("type 5");
    }
    if (isOver) steps.push_back("key Insert");
    steps.push_back("key Enter");
    const std::string name = isNumber ? "N" : "A$",
                      mask = format.empty() ? "" : ":\"" + format + "\"";
    clerk->Run(name + "=" + (isNumber ? value : "\"" + value + "\""));
    clerk->Answer("OBTAIN EDIT @(0,5)," + name + mask, steps);
    const std::string stored = model.Stored();
    // A number is compared after the interpreter has converted the model's text too, so that both
    // sides are written in the same way.
    EXPECT_EQ(clerk->Text(isNumber ? "STR(N)" : "A$"),
              isNumber ? clerk->Text("STR(NUM(\"" + he.Local(stored) + "\"))") : stored)
        << seed << ", " << round << ": " << format << " \"" << value << "\": " << Joined(steps);
  }
}

}  // namespace
}  // namespace vlt
