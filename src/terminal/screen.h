// The character screen: a stack of text windows, the last of which is the current one, and the picture that
// they form together. It doesn't depend on the view that displays it.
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
  int number = 0;                    // 0: the lowest free number
  std::optional<std::string> title;  // an empty title still creates a frame
  int kind = window_mnemonic::kWindow;
  // Options for desktop windows; a text terminal accepts all of them, so that forms open everywhere.
  std::string letters;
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
  // Other parts of the interpreter may open one window with this number, which programs can't use.
  static constexpr int kSystemNumber = 255;

  // `fresh`: colours and attributes of an empty screen.
  Screen(int columns, int lines, Attributes fresh = {});

  // In a desktop window, which is black on white.
  bool isInWindow() const { return fresh_ != Attributes{}; }

  int columns() const { return columns_; }
  int lines() const { return lines_; }
  // Changes the size of the picture. Does nothing if other windows than the base window are open.
  void Resize(int columns, int lines);

  TextWindow& window() { return *windows_.back(); }
  const TextWindow& window() const { return *windows_.back(); }
  // The top window last.
  const std::vector<std::unique_ptr<TextWindow>>& windows() const { return windows_; }
  bool IsBaseAlone() const { return windows_.size() == 1; }
  bool HasWindow(int number) const;
  bool IsBase(const TextWindow& window) const { return &window == base_; }
  // Removes the interpreter's own window from the stack, so that programs don't find it, and restores it.
  void SetAside();
  void BringBack();
  void DropAside();
  bool IsAside(int number) const { return aside_ && aside_->number == number; }

  // While errors are ignored, an impossible request does nothing.
  bool ignoreErrors = false;        // 'EG'
  bool alwaysIgnoreErrors = false;  // parameter 'EG'
  bool IgnoresErrors() const { return ignoreErrors || alwaysIgnoreErrors; }
  void Refuse() const;  // throws Error::Position unless errors are ignored

  void Open(const WindowRequest& request);
  void DropCurrent();
  void Drop(int number);
  void DropAll();  // except the base window
  void BringForward(int number);
  void Exchange();   // swaps the current window with the one below it
  void Duplicate();  // opens a copy of the current window above it
  // Moves a window. Part of its title stays visible.
  void Move(int number, int column, int line);
  void Reset();  // replaces the current window by an empty one of full size

  // Places a window of the interpreter above all others, until Uncover. Programs that run in the meantime
  // print below it.
  void Cover(TextWindow& window);
  void Uncover(const TextWindow& window);

  // Output to the current window.
  void Print(std::string_view characters);
  void LineFeed();
  void MoveTo(int column, int line);
  void Clear();

  Caret caret = Caret::kNormal;
  bool isBaseHidden = false;  // a program uses windows of its own instead

  // True until a program clears the screen, moves the cursor up or opens a window. Until then the lines can
  // be displayed on a terminal like those of any command.
  bool flowing() const { return flowing_; }
  // Called when another window is current, or a window was closed.
  std::function<void()> onOtherWindow;
  // Called before the error of a program that closes the first window.
  std::function<void()> onFirstKept;
  std::function<void()> beforeTakeOver;  // called before the picture changes
  void TakeOver();                       // ends flowing()

  // --- For views ---

  bool hasOwnFrames = true;  // frames are drawn with line characters; false: the view draws them

  // Returns a line of the picture as of the last Refresh.
  const Cell* Row(int line) const { return &picture_[static_cast<size_t>(line * columns_)]; }
  void RepaintAll() { stale_.set(); }
  // Updates the picture. Returns the lines that may have changed since the last call.
  std::bitset<kMost> Refresh();
  // Returns the lines on which text was printed since the last call.
  PrintedLines TakePrinted() { return std::exchange(printed_, {}); }
  // Windows of the interpreter above all others, the topmost last.
  const std::vector<TextWindow*>& covers() const { return covers_; }
  // Position of the cursor in the picture. It may be outside, because windows may extend beyond the edge.
  int cursorColumn() const;
  int cursorLine() const;

  // Lines that a full-size window has scrolled out. Collected only while keepScrolled is set; the view
  // removes them.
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
  // The window that covers the whole screen, below all others. It can't be closed.
  const TextWindow* base_;
  std::unique_ptr<TextWindow> aside_;
  std::vector<TextWindow*> covers_;
  std::vector<Cell> picture_;
  std::bitset<kMost> stale_;   // lines of the picture to compose again
  std::bitset<kMost> unseen_;  // lines composed since the last Refresh
  bool flowing_ = true;
  PrintedLines printed_;
  int lastGroup_ = 0, lastSerial_ = 0;
};

}  // namespace vlt
