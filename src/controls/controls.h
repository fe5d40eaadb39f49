// The controls of a terminal. Each text window has its own, and global ones can be used from all windows. The
// user's actions become event values that end the program's next input.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "base/number.h"
#include "controls/control.h"
#include "controls/focus.h"
#include "terminal/terminal.h"
#include "terminal/text_window.h"

namespace vlt {
class Interpreter;
}

namespace vlt::gui {

class RemoteControls;

constexpr int kBreakKey = -1001;  // a control with this number interrupts the program

template <class Request>
using Maker = std::unique_ptr<Control> (*)(Controls&, const ControlKind&, const Request&);

struct ControlKind {
  int number;         // in programs and stored requests
  const char* name;   // keyword of the statement
  uint32_t classBit;  // in the table of properties
  // Function for the request type of its statements. Empty if statements can't create this kind.
  std::variant<std::monostate, Maker<ButtonRequest>, Maker<ListRequest>, Maker<GridRequest>,
               Maker<ChartRequest>, Maker<ScrollBarRequest>>
      make;

  template <class Request>
  bool IsMadeBy() const {
    return std::holds_alternative<Maker<Request>>(make);
  }
  bool IsButton() const { return IsMadeBy<ButtonRequest>(); }
};

template <class Own, class Request>
std::unique_ptr<Control> MakeControl(Controls& owner, const ControlKind& kind,
                                     const Request& request) {
  return std::make_unique<Own>(owner, kind, request);
}

class Controls : public TerminalAddition {
 public:
  using List = std::vector<std::unique_ptr<Control>>;

  explicit Controls(Terminal& terminal);
  ~Controls() override;
  static Controls& Of(Terminal& terminal);

  Terminal& terminal() { return terminal_; }
  Size cell() const;  // size of a character in points; 1 by 1 if nothing is displayed
  // Settings of the interpreter as of the last statement.
  char separator = '\x8A';
  int wheel = 1;
  const Arithmetic* arithmetic = nullptr;
  Interpreter* interpreter = nullptr;
  // Throws if the picture can't be loaded.
  Picture NeedPicture(std::string_view name);
  // Returns nothing if the picture can't be loaded.
  std::optional<Picture> FindPicture(std::string_view name);
  int actions = 0;  // number of user actions so far
  // The grid that a statement has used last.
  Control* usedLast = nullptr;

  // Executes all requests if the terminal is displayed by a client on another machine.
  std::unique_ptr<RemoteControls> client;

  void Do(ButtonRequest& request);
  void Do(ListRequest& request);
  void Do(GridRequest& request);
  void Do(ChartRequest& request);
  void Do(ScrollBarRequest& request);
  void Do(const LinkRequest& request);
  void Do(Token verb, const std::vector<ListedControl>& list);  // DISABLE, ENABLE, SHOW, HIDE
  void Add(std::unique_ptr<Control> control, bool isGlobal);
  void Renumber(int from, int to);
  void Remove(Control& control);
  void Forget(Control& control);
  bool Has(const Control& control);
  void Cleared(TextWindow& window) override;
  static bool IsGlobal(const Control& control);
  bool IsUsable(const Control& control) const;
  void ShowLater(Control& control);
  void ShowChanges() override;
  void InputCleared() override;
  bool TellFirst(std::string_view key) override { return focus_.TellFirst(key); }
  std::string TakeWaitingKey() override { return focus_.TakeWaitingKey(); }
  void FinishEntry() override {
    if (focus_.now()) focus_.now()->FinishEntry();
  }
  bool TakeSpareKey(std::string_view key) override;
  void PromptReads(bool on) override { focus_.SetAside(on); }

  // Searches the current window, then the global controls. Returns null for 0.
  Control* Find(int number);
  Control& Need(int number);  // throws Error::NoObject
  // Returns the control whose position a control without a height of its own adopts: the one with a number
  // 3000 lower, else the next one on its left. Null if there is none.
  Control* LeftOf(const Control& control);
  // Visits the controls of the current window, then of the windows that it has joined, then the global ones,
  // until the callback returns false.
  void ForEach(const std::function<bool(Control&)>& visit);
  void ForAll(const std::function<void(Control&)>& visit);  // in all windows

  // SET_FOCUS; 0 is the terminal itself. `again`: the control will report when it loses the focus, even if it
  // wasn't changed.
  void FocusOn(int number, bool again = false);
  int FocusedNumber();  // 0: the terminal itself
  FocusKeeper& focus() { return focus_; }
  int rightClicked = 0;  // number of the last right-clicked control, until a menu has opened there
  int lastHelped = 0;    // number of the control for which help was requested last

  // The program's next input ends with this value. -1001 interrupts the program.
  void Queue(int value);
  void QueueOnce(int value);   // unless it is queued already
  void QueueFirst(int value);  // before all other values; moved there if queued already
  bool Unqueue(int value);     // returns false if it isn't queued

 private:
  [[noreturn]] void FailBecause(int number, const char* fault) const;  // throws Error::NoObject
  Control* FindShown(ui::Id view);
  static List& ListOf(TextWindow& window);
  static List& GlobalOf(TextWindow& window);  // global controls that were created in this window
  std::vector<TextWindow*> Reach() const;
  void ShowReach();
  void TakeDrop(Control& on, const ui::Event& event);
  Control* FindButton(const ButtonRequest& request);
  Control* FindButton(const ButtonRequest& request, bool isGlobal);
  template <class Operation>
  void NameOtherKind(const Control& control, const ControlKind& wanted, Operation operation) const;
  template <class Request>
  void MakeOrDo(Control* found, Request& request, bool isGlobal);
  bool HandleEvent(const ui::Event& event);
  bool TakeSignal(const ui::Event& event);
  bool TakeKey(Control* control, const ui::Event& key);
  void RequestContextMenu(Control& control, const ui::Event* click);
  bool TakeLetter(char letter);
  bool IsPrograms(const ui::Event& event);

  struct Link {  // allows dragging items from one control to the other
    Control *from, *to;
    int value;
    bool isDisabled = false;
  };

  Terminal& terminal_;
  std::vector<Link> links_;
  std::vector<Control*> stale_;
  FocusKeeper focus_;
};

}  // namespace vlt::gui
