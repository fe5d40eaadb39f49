// Creates the views of controls for a terminal's text windows, both in desktop windows and on a text
// terminal, and passes the user's actions on.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string_view>

#include "ui/controls.h"

namespace vlt {

class TextWindow;

class Forms {
 public:
  virtual ~Forms() = default;

  // For views in this text window. Their positions are in points from its upper left corner.
  virtual std::unique_ptr<ui::ControlMaker> MakerIn(TextWindow& window) = 0;
  // For controls on the bars around the text windows. Line -1 is the tool bar above them, -2 the message bar,
  // and -3 and below are lines above the message bar. Null if there are no bars.
  virtual std::unique_ptr<ui::ControlMaker> MakerOnBar(int /*line*/) { return nullptr; }
  virtual Box PlaceOnBar(int /*line*/) const { return {}; }  // area of the whole line
  // For a scroll bar at the right or lower edge of a text window that fills a desktop window, next to the
  // text. Null for other windows.
  virtual std::unique_ptr<ui::ControlMaker> MakerAtEdge(TextWindow&, bool /*right*/) {
    return nullptr;
  }
  virtual Box PlaceAtEdge(TextWindow&, bool /*right*/) { return {}; }
  virtual void FreeEdge(TextWindow&, bool /*right*/) {}
  virtual Size cell() const = 0;  // size of a character in points
  // Size of a character in that window, which may have a font of its own.
  virtual Size CellOf(TextWindow& /*window*/) { return cell(); }
  // The text font of that window, with characters as wide as its cells; and the font of captions and
  // headings, which is the desktop's, enlarged by the user's zoom factor.
  virtual Font FontOf(TextWindow& /*window*/) { return {}; }
  virtual Font captionFont() const { return {}; }
  // Zoom factor chosen by the user.
  virtual double growth() const { return 1; }
  // Height of a line of text without line spacing. Font sizes in programs refer to it.
  virtual int LetterHeightOf(TextWindow& window) { return CellOf(window).height; }
  // Cell size for the coordinates of programs. It never changes.
  virtual Size countedCell() const { return cell(); }
  virtual double scale() const { return 1; }       // scale factor of the display
  virtual void FocusText(TextWindow& window) = 0;  // returns the keyboard focus to the terminal
  // Displayed on the message bar until the next message.
  virtual void ShowMessage(std::string_view) {}
  // Mouse pointer over a button. Links have a pointer of their own, whatever the settings say.
  virtual ui::Pointer ButtonPointer(bool /*isEnabled*/, bool /*isLink*/) const {
    return ui::Pointer::kArrow;
  }
  virtual ui::System* system() { return nullptr; }  // null on a text terminal

  // Returns the screen cell of a click, or nothing if it isn't on the text of the current window.
  virtual std::optional<Point> CellAt(const ui::Event& /*click*/) const { return std::nullopt; }

  // Called for events of these views. Returns false for a key that the program should get.
  std::function<bool(const ui::Event& event)> onEvent;
  std::function<bool(ui::Id view)> stopsProgram;  // true if a click there stops the program
  std::function<void()> onCellSize;               // called when positions must be recalculated
  // Called when the current text window would get the keyboard focus. Returns true if one of its controls
  // takes it.
  std::function<bool()> onFocus;
};

}  // namespace vlt
