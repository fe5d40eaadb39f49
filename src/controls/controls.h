// The controls of one terminal: each text window has its own, others belong to all windows. What people
// do in them becomes values that end the program's next input.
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

constexpr int kBreakKey = -1001;  // the number of a control that interrupts the program

template <class Request>
using Maker = std::unique_ptr<Control> (*)(Controls&, const ControlKind&, const Request&);

struct ControlKind {
  int number;         // as programs and stored requests know it
  const char* name;   // the statement's word
  uint32_t classBit;  // in the table of properties
  // By the request of its statements. None: others make it than statements.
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
  Size cell() const;  // of a character, in points; 1 by 1 where nothing is shown
  // Of the interpreter, as they were when the last statement came.
  char separator = '\x8A';
  int wheel = 1;
  const Arithmetic* arithmetic = nullptr;
  Interpreter* interpreter = nullptr;
  Picture NeedPicture(std::string_view name);                 // raises what is wrong with it
  std::optional<Picture> FindPicture(std::string_view name);  // nothing then
  int actions = 0;                                            // what people did so far
  Control* usedLast = nullptr;                                // of the grids, by a statement

  std::unique_ptr<RemoteControls> client;  // has them all, when the terminal is at another machine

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

  // In the current window, then among those of all windows. Null for 0.
  Control* Find(int number);
  Control& Need(int number);  // Error::NoObject
  // The one that a control without a height of its own stands beside: that with a number 3000 lower, else the
  // next one to its left. Null for none.
  Control* LeftOf(const Control& control);
  // Each of them, those of the current window first, then of the windows that it has joined, until the
  // callback gives false.
  void ForEach(const std::function<bool(Control&)>& visit);
  void ForAll(const std::function<void(Control&)>& visit);  // of all windows

  // SET_FOCUS; 0 is the terminal itself. `again`: it is to tell of itself when it is left, changed or not.
  void FocusOn(int number, bool again = false);
  int FocusedNumber();  // 0: the terminal itself
  FocusKeeper& focus() { return focus_; }
  int rightClicked = 0;  // until a menu has opened there
  int lastHelped = 0;    // on which somebody wished for help

  // The program's next input ends with this value. -1001 interrupts the program.
  void Queue(int value);
  void QueueOnce(int value);   // unless it waits there
  void QueueFirst(int value);  // the same, but before all that waits there
  bool Unqueue(int value);     // false if it doesn't wait there

 private:
  [[noreturn]] void FailBecause(int number, const char* fault) const;  // Error::NoObject
  Control* FindShown(ui::Id view);
  static List& ListOf(TextWindow& window);
  static List& GlobalOf(TextWindow& window);  // those for all windows that stand in this one
  std::vector<TextWindow*> Reach() const;
  void ShowReach();
  void TakeDrop(Control& on, const ui::Event& event);
  Control* FindButton(const ButtonRequest& request);
  Control* FindButton(const ButtonRequest& request, bool isGlobal);
  template <class Request>
  void MakeOrDo(Control* found, Request& request, bool isGlobal);
  bool Take(const ui::Event& event);
  bool TakeSignal(const ui::Event& event);
  bool TakeKey(Control* control, const ui::Event& key);
  void WishMenu(Control& control, const ui::Event* click);
  bool TakeLetter(char letter);
  bool IsPrograms(const ui::Event& event);

  struct Link {  // items can be dragged from one to the other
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
