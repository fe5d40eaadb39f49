// The character screen: a stack of text windows, of which the last is the current one, and the
// picture that they make together. It knows nothing of what shows it.
#pragma once

#include <algorithm>
#include <bitset>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "drawing/palette.h"
#include "drawing/window_mnemonics.h"
#include "terminal/text_window.h"

namespace vlt {

enum class Caret { kHidden, kNormal, kBar, kBlock, kUnderline };

struct WindowRequest {
  Rectangle place;
  int number = 0;                    // 0: the lowest one that is free
  std::optional<std::string> title;  // an empty one still makes a frame
  int kind = window_mnemonic::kWindow;
  std::string letters;  // for a window system: all are welcome, so that forms open everywhere
};

// Lines of the picture on which a program has printed.
struct PrintedLines {
  int first = 0, last = -1, newest = 0;
  bool IsEmpty() const { return last < first; }
  void Add(const PrintedLines& later) {
    if (later.IsEmpty()) return;
    first = IsEmpty() ? later.first : std::min(first, later.first);
    last = std::max(last, later.last);
    newest = later.newest;
  }
};

class Screen {
 public:
  static constexpr int kLeastColumns = 80, kLeastLines = 25, kMost = 255;
  static constexpr int kHighestNumber = 250;
  // Callers inside the system may open one window beyond the programs' numbers.
  static constexpr int kSystemNumber = 255;

  // `fresh` is the look of an empty screen.
  Screen(int columns, int lines, Attributes fresh = {});

  bool isInWindow() const { return fresh_ != Attributes{}; }  // of a desktop: black on white

  int columns() const { return columns_; }
  int lines() const { return lines_; }
  // Gives the picture another size. Only while the base window is alone.
  void Resize(int columns, int lines);

  TextWindow& window() { return *windows_.back(); }
  const TextWindow& window() const { return *windows_.back(); }
  const std::vector<std::unique_ptr<TextWindow>>& windows() const { return windows_; }  // top last
  bool IsBaseAlone() const { return windows_.size() == 1; }
  bool HasWindow(int number) const;
  bool IsBase(const TextWindow& window) const { return &window == base_; }
  // The system's own window may wait outside the stack, where no program meets it.
  void SetAside();
  void BringBack();
  void DropAside();
  bool IsAside(int number) const { return aside_ && aside_->number == number; }

  // While errors are to be ignored, a request that cannot be met does nothing.
  bool ignoreErrors = false;        // 'EG'
  bool alwaysIgnoreErrors = false;  // parameter 'EG'
  bool IgnoresErrors() const { return ignoreErrors || alwaysIgnoreErrors; }
  void Refuse() const;  // Error::Position, unless errors are ignored

  void Open(const WindowRequest& request);
  void DropCurrent();
  void Drop(int number);
  void DropAll();  // but the base window
  void BringForward(int number);
  void Exchange();   // the current window with the one below it
  void Duplicate();  // a copy of the current window, over it
  // Another place for a window; its title stays in sight.
  void Move(int number, int column, int line);
  void Reset();  // an empty window of the full size in place of the current one

  // A window of the system's over all others, until it is uncovered. Programs that run meanwhile print below it.
  void Cover(TextWindow& window);
  void Uncover(const TextWindow& window);

  // Printing in the current window.
  void Print(std::string_view characters);
  void LineFeed();
  void MoveTo(int column, int line);
  void Clear();

  Caret caret = Caret::kNormal;
  bool isBaseHidden = false;  // a program has windows of its own in its place

  // Until a program clears the screen, moves up or opens a window, its lines can go to a terminal
  // like those of any command.
  bool flowing() const { return flowing_; }
  std::function<void()> onOtherWindow;   // another one has become current, or one is gone
  std::function<void()> onFirstKept;     // before the error of a program that closes the first one
  std::function<void()> beforeTakeOver;  // called while the old picture still stands
  void TakeOver();                       // the screen is one from now on

  // --- For whoever shows the screen ---

  bool hasOwnFrames = true;  // of line characters; else who shows the windows draws theirs

  // The picture's line as it stands after Refresh.
  const Cell* Row(int line) const { return &picture_[static_cast<size_t>(line * columns_)]; }
  void RepaintAll() { stale_.set(); }
  // Brings the picture up to date; gives the lines that may differ from the last time.
  std::bitset<kMost> Refresh();
  // Where text was printed since the last time.
  PrintedLines TakePrinted() { return std::exchange(printed_, {}); }
  // Windows of the system's that lie over all others, the topmost last.
  const std::vector<TextWindow*>& covers() const { return covers_; }
  // The cursor's place in the picture; outside it when a window hangs over the edge.
  int cursorColumn() const;
  int cursorLine() const;

  // Lines that a full-size window has scrolled away since they were last taken. Collected on
  // request only.
  bool keepScrolled = false;
  std::vector<std::vector<Cell>> scrolled;

  Palette palette;

 private:
  using Windows = std::vector<std::unique_ptr<TextWindow>>;
  Windows::iterator Find(int number);
  int FreeNumber(int wanted) const;
  void MarkCovered(const TextWindow& window);
  void Compose(bool withCovers = true);
  void ScrollUp();
  void Remove(Windows::iterator window);
  void Leave(const TextWindow& gone);

  int columns_, lines_;
  const Attributes fresh_;
  Windows windows_;
  // The window that covers the whole screen and that the others stand on. It cannot be dropped.
  const TextWindow* base_;
  std::unique_ptr<TextWindow> aside_;
  std::vector<TextWindow*> covers_;
  std::vector<Cell> picture_;
  std::bitset<kMost> stale_;   // lines of the picture to be made anew
  std::bitset<kMost> unseen_;  // lines made since the last Refresh
  bool flowing_ = true;
  PrintedLines printed_;
  int lastGroup_ = 0, lastSerial_ = 0;
};

}  // namespace vlt
