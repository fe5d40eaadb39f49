// Displays a screen. The screen never waits for a view, so it behaves the same in a service, in a test and
// with any view.
#pragma once

#include <functional>
#include <string_view>

#include "drawing/canvas.h"
#include "drawing/mnemonic_stream.h"
#include "platform/console.h"
#include "terminal/screen.h"
#include "ui/system.h"

namespace vlt {

// Receives a copy of the output, to display it elsewhere.
class TerminalCopy : public TextSink {
 public:
  // Characters without mnemonics, from a position in the current window on. The cursor is left after them.
  virtual void Cells(int column, int line, std::string_view characters) = 0;
  virtual void EndInput() = 0;  // line feed after the user's input
  void SetLook(Attributes look);
};

// A text window as displayed. Lengths are in points.
struct ShownWindow {
  Box place, restored;         // current place, and the place when it isn't maximised
  int columns = 0, lines = 0;  // visible part
  Size room;                   // cells that fit into it, which can be more than it has
  ui::FrameState state = ui::kNormal;
};

// Purpose of a font: text or drawings, in the current window or as the default for all (kUsual...).
enum class FontUse { kText, kUsualText, kDrawings, kUsualDrawings };

class View {
 public:
  virtual ~View() = default;

  // Updates the display.
  virtual void Show(Screen& screen) = 0;
  // Updates the display while a program runs. Its final output must not depend on when this is called.
  virtual void ShowMeanwhile(Screen& screen) { Show(screen); }
  virtual void Bell() {}
  virtual void ShowLight(bool /*on*/) {}  // light colours, for screenshots that are sent elsewhere
  virtual void SendToDevice(std::string_view /*control*/) {}
  // Draws in the current window (drawing/window_mnemonics.h). Returns false if drawings can't be displayed.
  virtual bool Draw(Screen&, uint8_t /*kind*/, std::string_view /*data*/) { return false; }
  virtual void ClearDrawings(Screen&) {}
  // Returns the available size in cells, or an empty size if it never changes.
  virtual ConsoleSize Room() const { return {}; }
  virtual ShownWindow Measure(const TextWindow& window) {
    return {.columns = window.place.width, .lines = window.place.height};
  }
  // Font names as in programs (drawing/font_text.h).
  virtual void SetFont(Screen&, FontUse, std::string_view /*text*/) {}
  virtual std::string FontOf(Screen&, FontUse) { return {}; }
  // Returns the size of a text in units of drawings, 16 to a column. Returns nothing if all characters have
  // the same size.
  virtual std::optional<Size> TextSize(Screen&, std::string_view /*text*/,
                                       std::string_view /*font*/, int /*width*/) {
    return std::nullopt;
  }
  virtual std::string Fonts(std::string_view /*query*/) { return {}; }  // see drawing/font_list.h
  virtual void SetIcon(Screen&, const Picture&, bool /*ofAll*/) {}
  // Returns a screenshot of the current window if it stands alone, otherwise of all windows. Empty if there
  // is none.
  virtual Picture Capture(Screen&) { return {}; }
  virtual TerminalCopy* copy() { return nullptr; }
  virtual void ForgetKeys() {}                   // discards input held by the window system
  virtual void AwaitsKey() {}                    // the program waits for a key or checks for one
  virtual void PromptReads(bool /*on*/) {}       // keys are for the prompt, not for controls
  virtual bool IsGone() const { return false; }  // the user has left
  virtual bool IsVisible() const { return true; }
  // A function waits for an answer from the user's side.
  virtual bool IsAsked() const { return false; }
  // Terminal::HangUp calls these two functions, with a last Show between them.
  virtual void StopListening() {}               // ignores the user's input from now on
  virtual void HangUp() {}                      // tells the user's side that the connection ends
  virtual Size cell() const { return {1, 1}; }  // size of a character in points
  // Functions of the interpreter for the terminal: loadPicture finds the pictures of 'PICTURE'(, playSound
  // plays the sounds of 'MN21'(, and changeSetting stores the settings of 'OPTION'(.
  std::function<Picture(std::string_view name, double scale, const PictureRoom& room)> loadPicture;
  // For pages on which a program continues to draw, see channels/named_pictures.h.
  std::function<std::string(std::string_view name)> nameOfPage;
  std::function<Picture(std::string_view page)> pictureOfPage;
  std::function<void(std::string_view text)> playSound;
  std::function<void(std::string_view name, std::string_view value)> changeSetting;
  // Returns true if printed text may hide the terminal by a mnemonic with this data. Unset: always.
  std::function<bool(std::string_view data)> mayHide;
  std::function<std::optional<std::string>(std::string_view name)> readSetting;

  // Describes how the output came about, for a view that writes lines and has no screen.
  virtual void Printed(std::string_view /*characters*/) {}
  // From one column to another on the same line.
  virtual void MovedAlong(int /*from*/, int /*to*/) {}
  virtual void MovedAway(int /*column*/) {}  // to another line, or after a clear
  virtual void EndedLine() {}
  virtual bool IsWithinLine() const { return false; }  // independent of the cursor's column
};

// Displays nothing. For tests and for programs without a user.
class NullView : public View {
 public:
  void Show(Screen&) override {}
};

}  // namespace vlt
