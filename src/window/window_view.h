// Displays the screen in desktop windows: the main window, and one more for each text window that stands
// alone.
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
  void Attach(Screen& screen);  // sets the screen to display; call it first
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
  // Cursor of the keyboard selection, as a screen cell. It replaces the normal cursor.
  std::optional<Point> markCaret;

  const std::string& title() const { return start_.title; }
  const Lettering& lettering() const { return lettering_; }
  // Zoom factor chosen by the user.
  double growth() const { return 1.0 * cell().height / usualHeight_; }
  // Sets the font for all windows without a font of their own.
  void SetLettering(const Font& font, bool boldForeground);
  // Call it after the desktop's colours have changed, or a window was moved to another screen.
  void Repaint();
  std::function<std::vector<MenuAction>()> menuAdditions;  // items added to the window's own menu
  // Returns the value that the program gets when the user closes the window.
  std::function<int()> closedValue;
  // Gets events first, for windows that other classes have opened. Returns false if the event is for the
  // terminal.
  std::function<bool(const ui::Event&)> onEvent;
  // Called by the destructor. `isPeoples`: the user has resized or maximised the main window.
  std::function<void(const ui::Frame& main, Size room, Size cell, bool isPeoples)> onEnd;
  std::function<void()> onCellSize;
  // Replaces the first section of the bar; empty: shows it again.
  void ShowMessage(std::string_view text);
  // Lines of the main window's bars, numbered as in Forms.
  ui::View& OpenBar(int line);
  Box PlaceOnBar(int line) const;
  // Returns the top-level window that this text window fills, or null if it shares one.
  Stage* FilledBy(const TextWindow& window);
  // Returns true if a control gets the focus, not the text window.
  std::function<bool()> controlTakesFocus;

  bool IsVisible() const override;  // true if any of its windows is visible
  // Handles a changed frame size. Returns the text window in that frame if it stands alone.
  TextWindow* Resized(Screen& screen, const ui::Event& event);
  bool HasFrame(ui::Id frame) const { return StageOf(frame) != nullptr; }
  bool IsFrameOf(int number, ui::Id frame) const;  // for a window that stands alone

  // Sets `cell` to the screen cell at a point of a text pane. Returns false for other views.
  bool CellAt(ui::Id pane, Point place, Point& cell) const;
  // True for the pane of a text window.
  bool HasPane(ui::Id view) const;
  // Finds it by its pane or inner frame.
  TextWindow* WindowOf(const Screen& screen, ui::Id view) const;
  InnerFrame* InnerFrameOf(ui::Id view) const;  // null for other views
  Box WordAt(const Screen& screen, ui::Id pane, Point cell) const;
  // The area not covered by text windows.
  bool IsGround(ui::Id view) const { return main_.port().id() == view; }
  int BarSectionAt(ui::Id bar, int x) const;  // -1 for other views
  Size cell() const { return lettering_.cell; }
  ui::Frame& frame() { return main_.frame(); }
  ui::Frame& FrameOf(const TextWindow& window);  // the window's own frame, or the main one
  WindowPane& current() { return *windows_.back().pane; }
  ui::Pane& currentWhole() { return Outermost(windows_.back()); }  // includes its frame
  ui::Frame& currentFrame();
  WindowPane& PaneOf(const TextWindow& window) { return *Find(window).pane; }

 private:
  struct Shown {
    // These three are declared before the pane, because they must outlive it.
    std::shared_ptr<Stage> own;         // the top-level window of a text window that stands alone
    std::shared_ptr<Stage> around;      // the stage of its parent window; null: the main one
    Point corner;                       // screen cell at the corner of that stage
    std::unique_ptr<InnerFrame> inner;  // frame of a window that the user may resize or close
    std::unique_ptr<WindowPane> pane;
    bool isNew = true, hasOwnFont = false;
    bool isTied = false;  // stands alone without a title bar, so the user can't move it
  };
  Shown& Find(const TextWindow& window);
  std::unique_ptr<Stage> MakeStage(const TextWindow& window);
  Point PlaceOnStage(const Shown& shown, const Rectangle& place) const;
  Point CornerOf(const Shown& shown, const Rectangle& place) const;
  void Arrange(Shown& shown, const TextWindow& window);
  void FitStage(Shown& shown);
  void FillStage(Shown& shown);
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
  // For all fonts after the first one.
  Lettering MeasureNext(const Font& font, bool boldForeground);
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
  // From the first font: coordinates of programs stay valid after a font change.
  const Size counted_;
  const int usualHeight_;     // cell height with the desktop's font
  const Font usualCaptions_;  // caption font for that cell height
  Font usualFont_, drawingFont_;
  std::vector<Shown> windows_;  // in stacking order, the current window last
  Size extent_;                 // screen size in cells
  int current_ = -1;            // serial number of the current window when it was last displayed
  Box caret_;
  bool isShown_ = false;   // whether the main window is visible
  bool wasShown_ = false;  // the main window was visible at some time
  bool allStayHidden_;     // until a program shows a window
  bool isLight_ = false;   // light colours although the desktop is dark
  bool waits_ = false;     // changes aren't displayed before the next input
};

}  // namespace vlt
