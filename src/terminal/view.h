// What shows a screen to people. The screen itself never waits for a view: it is the same for a
// service, in a test, and behind any of these.
#pragma once

#include <functional>
#include <string_view>

#include "drawing/canvas.h"
#include "drawing/mnemonic_stream.h"
#include "platform/console.h"
#include "terminal/screen.h"
#include "ui/system.h"

namespace vlt {

// Who else gets what is printed, to show it somewhere else.
class TerminalCopy : public TextSink {
 public:
  // Characters as they are, from a place of the current window on. The cursor stays behind them.
  virtual void Cells(int column, int line, std::string_view characters) = 0;
  virtual void EndInput() = 0;  // a line feed behind what was typed
  void SetLook(Attributes look);
};

// A text window as people see it. Lengths are points of the display.
struct ShownWindow {
  Box place, restored;         // as it is, and when it is not maximised
  int columns = 0, lines = 0;  // in view
  ui::FrameState state = ui::kNormal;
};

// What a font is for: the text of the current window or of all, and the drawings there.
enum class FontUse { kText, kUsualText, kDrawings, kUsualDrawings };

class View {
 public:
  virtual ~View() = default;

  // Brings what people see up to date.
  virtual void Show(Screen& screen) = 0;
  // The same while a program runs on, at any moment: what it prints must not depend on when.
  virtual void ShowMeanwhile(Screen& screen) { Show(screen); }
  virtual void Bell() {}
  virtual void ShowLight(bool /*on*/) {}  // as on a light desktop, for pictures that go elsewhere
  virtual void SendToDevice(std::string_view /*control*/) {}
  // A drawing in the current window (drawing/window_mnemonics.h); false where none can be shown.
  virtual bool Draw(Screen&, uint8_t /*kind*/, std::string_view /*data*/) { return false; }
  virtual void ClearDrawings(Screen&) {}
  // How many cells have room now; nothing where that never changes.
  virtual ConsoleSize Room() const { return {}; }
  virtual ShownWindow Measure(const TextWindow& window) {
    return {.columns = window.place.width, .lines = window.place.height};
  }
  // Fonts as programs name them (drawing/font_text.h).
  virtual void SetFont(Screen&, FontUse, std::string_view /*text*/) {}
  virtual std::string FontOf(Screen&, FontUse) { return {}; }
  // In units of drawings, 16 to a column; nothing where all letters are alike.
  virtual std::optional<Size> TextSize(Screen&, std::string_view /*text*/,
                                       std::string_view /*font*/, int /*width*/) {
    return std::nullopt;
  }
  virtual std::string Fonts(std::string_view /*query*/) { return {}; }  // see drawing/font_list.h
  virtual void SetIcon(Screen&, const Picture&, bool /*ofAll*/) {}
  // What people see of the current window when it stands alone, else of all; empty without a picture.
  virtual Picture Capture(Screen&) { return {}; }
  virtual TerminalCopy* copy() { return nullptr; }
  virtual void ForgetKeys() {}                   // that wait with the window system
  virtual void AwaitsKey() {}                    // the program waits for one, or looks for one
  virtual void PromptReads(bool /*on*/) {}       // keys are commands, for who has the controls
  virtual bool IsGone() const { return false; }  // nobody looks any more
  virtual bool IsVisible() const { return true; }
  virtual bool IsAsked() const { return false; }  // somebody waits for an answer from there
  // The two ends of Terminal::HangUp, with a last Show between them.
  virtual void StopListening() {}               // what people do from now on goes nowhere
  virtual void HangUp() {}                      // whoever looks hears that this was all
  virtual Size cell() const { return {1, 1}; }  // of a character, in points
  // What the interpreter does for the terminal: it finds the pictures of 'PICTURE'(, plays the sounds of 'MN21'(,
  // and keeps the settings of 'OPTION'(.
  std::function<Picture(std::string_view name, double scale, const PictureRoom& room)> loadPicture;
  // Of pages that a program goes on drawing, see channels/named_pictures.h.
  std::function<std::string(std::string_view name)> nameOfPage;
  std::function<Picture(std::string_view page)> pictureOfPage;
  std::function<void(std::string_view text)> playSound;
  std::function<void(std::string_view name, std::string_view value)> changeSetting;
  // Whether a text may hide the terminal by this data of its mnemonic. Unset: always.
  std::function<bool(std::string_view data)> mayHide;
  std::function<std::optional<std::string>(std::string_view name)> readSetting;

  // How the text came about, for a view that writes lines and has no screen.
  virtual void Printed(std::string_view /*characters*/) {}
  virtual void MovedAlong(int /*from*/, int /*to*/) {}  // columns of the same line
  virtual void MovedAway(int /*column*/) {}             // to another line, or after a clear
  virtual void EndedLine() {}
  virtual bool IsWithinLine() const { return false; }  // whatever column the cursor has
};

// Shows nothing, for tests and for programs that nobody watches.
class NullView : public View {
 public:
  void Show(Screen&) override {}
};

}  // namespace vlt
