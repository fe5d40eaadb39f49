// Shows the screen in windows of the desktop: the main one, and one more for each text window that stands alone.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "terminal/view.h"
#include "ui/system.h"
#include "window/inner_frame.h"
#include "window/menu_action.h"
#include "window/stage.h"
#include "window/window_pane.h"
#include "window/window_settings.h"

namespace vlt {

class WindowView : public View {
 public:
  WindowView(ui::System& system, const WindowStart& start, int columns, int lines);
  void Attach(Screen& screen);  // before all else: the one that it shows from now on
  ~WindowView() override;

  void Show(Screen& screen) override;
  void ShowMeanwhile(Screen& screen) override;
  void Bell() override { system_.Beep(); }
  void ShowLight(bool on) override;
  void ForgetKeys() override { system_.ForgetKeys(); }
  bool Draw(Screen& screen, uint8_t kind, std::string_view data) override;
  void ClearDrawings(Screen& screen) override;
  Picture Capture(Screen& screen) override;
  ConsoleSize Room() const override;
  ShownWindow Measure(const TextWindow& window) override;
  void SetFont(Screen& screen, FontUse use, std::string_view text) override;
  std::string FontOf(Screen& screen, FontUse use) override;
  std::optional<Size> TextSize(Screen& screen, std::string_view text, std::string_view font,
                               int width) override;
  void SetIcon(Screen& screen, const Picture& icon, bool ofAll) override;

  Mark mark;
  // In place of the cursor, while somebody marks by keys: a cell of the screen.
  std::optional<Point> markCaret;

  const std::string& title() const { return start_.title; }
  const Lettering& lettering() const { return lettering_; }
  double growth() const { return 1.0 * cell().height / usualHeight_; }  // of the letters, by people
  // Of all windows without a font of their own.
  void SetLettering(const Font& font, bool boldForeground);
  // After the desktop has other colours, or a window has come to another display.
  void Repaint();
  std::function<std::vector<MenuAction>()> menuAdditions;  // to the window's own menu
  std::function<int()> closedValue;  // what the program hears when somebody closes its window
  // Of windows that others have opened; false when it is for the terminal.
  std::function<bool(const ui::Event&)> onEvent;
  // At the end: whether people have given the main window another size.
  std::function<void(const ui::Frame& main, Size room, Size cell, bool isPeoples)> onEnd;
  std::function<void()> onCellSize;
  void ShowMessage(std::string_view text);  // instead of the bar's first section; empty: no longer
  // Lines of the main window's bars, as Forms counts them.
  ui::View& OpenBar(int line);
  Box PlaceOnBar(int line) const;
  // The window of the desktop that this one fills; null when it is one of several.
  Stage* FilledBy(const TextWindow& window);
  std::function<bool()> controlTakesFocus;  // instead of the current text window

  bool IsVisible() const override;  // any of its windows
  // The size of a frame has changed. Gives its text window when that stands alone.
  TextWindow* Resized(Screen& screen, const ui::Event& event);
  bool HasFrame(ui::Id frame) const { return StageOf(frame) != nullptr; }
  bool IsFrameOf(int number, ui::Id frame) const;  // of a window that stands alone

  // The cell of the screen below a point of one of the panes; false for another view.
  bool CellAt(ui::Id pane, Point place, Point& cell) const;
  bool HasPane(ui::Id view) const;                                // of a text window
  TextWindow* WindowOf(const Screen& screen, ui::Id view) const;  // by its pane or frame
  InnerFrame* InnerFrameOf(ui::Id view) const;                    // null for any other view
  Box WordAt(const Screen& screen, ui::Id pane, Point cell) const;
  bool IsGround(ui::Id view) const { return main_.port().id() == view; }  // beside all windows
  int BarSectionAt(ui::Id bar, int x) const;                              // -1 for another view
  Size cell() const { return lettering_.cell; }
  ui::Frame& frame() { return main_.frame(); }
  ui::Frame& FrameOf(const TextWindow& window);  // of its own, or the main one
  WindowPane& current() { return *windows_.back().pane; }
  ui::Pane& currentWhole() { return Outermost(windows_.back()); }  // with its frame
  ui::Frame& currentFrame();
  WindowPane& PaneOf(const TextWindow& window) { return *Find(window).pane; }

 private:
  struct Shown {
    // All of them outlive the pane in them.
    std::shared_ptr<Stage> own;         // of one that stands alone
    std::shared_ptr<Stage> around;      // of the one in which it lies; null: the main one
    Point corner;                       // of that one: a cell of the screen
    std::unique_ptr<InnerFrame> inner;  // of one that people may resize or close
    std::unique_ptr<WindowPane> pane;
    bool isNew = true, hasOwnFont = false;
    bool isTied = false;  // stands alone without a title: people cannot move it
  };
  Shown& Find(const TextWindow& window);
  std::unique_ptr<Stage> MakeStage(const TextWindow& window);
  Point PlaceOnStage(const Shown& shown, const Rectangle& place) const;
  Point CornerOf(const Shown& shown, const Rectangle& place) const;
  void Arrange(Shown& shown, const TextWindow& window);
  void FitStage(Shown& shown);
  void PlaceBesideMain(Shown& shown);
  void FitCaptions();
  const Stage& StageOf(const Shown& shown) const {
    return shown.own ? *shown.own : shown.around ? *shown.around : main_;
  }
  Stage& StageOf(const Shown& shown) {
    return const_cast<Stage&>(std::as_const(*this).StageOf(shown));
  }
  static ui::Pane& Outermost(const Shown& shown) {
    return shown.inner ? shown.inner->pane() : shown.pane->pane();
  }
  ui::Port& PortOf(const Shown& shown) {
    return shown.inner ? shown.inner->port() : StageOf(shown).port();
  }
  const Stage* StageOf(ui::Id frame) const;
  Stage* StageOf(ui::Id frame) { return const_cast<Stage*>(std::as_const(*this).StageOf(frame)); }
  Lettering Measure(const Font& font, bool boldForeground);
  Lettering MeasureNext(const Font& font, bool boldForeground);  // after the first one
  Font MakeFont(std::string_view text, const Font& inForce) const;
  Font MakeCellFont(std::string_view text, const Font& inForce) const;
  void Update(Screen& screen);
  void ShowOrder(Screen& screen);
  void ShowMain();
  void CentreMain();
  void ShowTerminal(Stage& stage, int how);
  void ChangeBar(Shown& shown, const std::function<void(MessageBar&)>& change);
  void ShowCaret(const Screen& screen);

  ui::System& system_;
  const WindowStart start_;
  const Screen* screen_ = nullptr;
  Stage main_;
  Lettering lettering_;
  const Size counted_;     // with which the first program began: the numbers that it has stay good
  const int usualHeight_;  // of a cell in the desktop's letters
  const Font usualCaptions_;  // for those letters
  Font usualFont_, drawingFont_;
  std::vector<Shown> windows_;  // in the order of the stack, the current one last
  Size extent_;                 // of the screen, in cells
  int current_ = -1;            // the serial of the current window, as it was shown last
  Box caret_;
  bool isShown_ = false;   // the main one
  bool wasShown_ = false;  // at some time
  bool allStayHidden_;     // until a program shows one
  bool isLight_ = false;   // though the desktop is dark
  bool waits_ = false;     // until the next input
};

}  // namespace vlt
