// Where a terminal's forms meet its text windows. Whoever makes controls gets their views here, for a
// window of the desktop and for a text terminal alike, and hears of what people do in them.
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

  // For views that stand in this text window; their places are points from its upper left corner.
  virtual std::unique_ptr<ui::ControlMaker> MakerIn(TextWindow& window) = 0;
  // For controls on the bars around the text windows: line -1 is that above them, -2 the message bar, and -3 and on
  // stand above that. Null where there are none.
  virtual std::unique_ptr<ui::ControlMaker> MakerOnBar(int /*line*/) { return nullptr; }
  virtual Box PlaceOnBar(int /*line*/) const { return {}; }  // the whole line
  // For a scroll bar along the right or lower edge of a text window that fills a window of the desktop: it stands
  // beside the text. Null for any other.
  virtual std::unique_ptr<ui::ControlMaker> MakerAtEdge(TextWindow&, bool /*right*/) {
    return nullptr;
  }
  virtual Box PlaceAtEdge(TextWindow&, bool /*right*/) { return {}; }
  virtual void FreeEdge(TextWindow&, bool /*right*/) {}
  virtual Size cell() const = 0;  // of a character, in such points
  // Of one in that window, which may have a font of its own.
  virtual Size CellOf(TextWindow& /*window*/) { return cell(); }
  // The letters of that window, each as wide as its cells, and those of captions and headings: the desktop's, larger
  // where people have made the letters larger.
  virtual Font FontOf(TextWindow& /*window*/) { return {}; }
  virtual Font captionFont() const { return {}; }
  // How much larger than usual people have made them.
  virtual double growth() const { return 1; }
  // How high letters of one line are there: what sizes of fonts count.
  virtual int LetterHeightOf(TextWindow& window) { return CellOf(window).height; }
  // As programs count it, the same all the time.
  virtual Size countedCell() const { return cell(); }
  virtual double scale() const { return 1; }       // of the display
  virtual void FocusText(TextWindow& window) = 0;  // keys are the terminal's again
  virtual void ShowMessage(std::string_view) {}    // on the message bar, until the next one
  // Over a button; a link has its own whatever the settings say.
  virtual ui::Pointer ButtonPointer(bool /*isEnabled*/, bool /*isLink*/) const {
    return ui::Pointer::kArrow;
  }
  virtual ui::System* system() { return nullptr; }  // null on a text terminal

  // The cell of the screen on which somebody has clicked; nothing beside the text of the current window.
  virtual std::optional<Point> CellAt(const ui::Event& /*click*/) const { return std::nullopt; }

  // Something was done in one of these views. False for a key that the program should get.
  std::function<bool(const ui::Event& event)> onEvent;
  std::function<bool(ui::Id view)> stopsProgram;  // whether a click there does
  std::function<void()> onCellSize;               // places have to be worked out anew
  // The current text window gets the keyboard, unless one of its controls takes it.
  std::function<bool()> onFocus;
};

}  // namespace vlt
