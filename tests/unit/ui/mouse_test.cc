// Clicks as the display sends them. Events that tests simulate bypass this code.
#include <gtest/gtest.h>

#include <QApplication>
#include <QTest>
#include <QWindow>

#include "ui/controls.h"

namespace vlt::ui {

// Sends mouse clicks to a real Qt window and checks which button events reach the program. The
// fixture shows a frame with a pane in it, and Heard collects what the pane reports.
System& TheSystem();  // qt_test.cc

namespace {

class MouseTest : public testing::Test {
 protected:
  MouseTest() { frame->Change({.shown = ViewState::kOn}); }

  // A top-level widget has a window handle only once its native window exists, so the constructor
  // shows the frame first.
  QWindow* window() const {
    for (QWidget* widget : QApplication::topLevelWidgets())
      if (widget->property("vltId").toInt() == frame->id()) return widget->windowHandle();
    return nullptr;
  }
  // Returns the mouse button events that the pane has received.
  std::string Heard() {
    std::string heard;
    // Events may arrive late, so one empty round isn't the end. Any event, even from another view,
    // starts the count again.
    for (int idle = 0; idle < 3; ++idle) {
      system.Sleep({}, 10);
      for (Event event; system.NextEvent(event); idle = 0) {
        if (event.source != pane->id()) continue;
        if (event.kind == Event::kPress) heard += event.twice ? "twice " : "press ";
        if (event.kind == Event::kRelease) heard += "release ";
      }
    }
    return heard;
  }

  System& system = TheSystem();
  std::unique_ptr<Frame> frame =
      system.NewFrame({.title = "Orders", .place = {0, 0, 300, 200}}, nullptr);
  std::unique_ptr<Pane> pane = system.NewPane(*frame, {0, 0, 300, 200});
};

TEST_F(MouseTest, TwoClicksAreADoubleClickAndNoThird) {
  // The second press must arrive as twice only, without an ordinary press beside it.
  QTest::mouseDClick(window(), Qt::LeftButton, {}, {50, 50});
  EXPECT_EQ(Heard(), "press release twice release ");
}

TEST_F(MouseTest, ARightClickOnAControlOpensNothingBelowIt) {
  const std::unique_ptr<ButtonView> button = system.NewMaker(*pane)->NewButton({0, 0, 100, 60});
  button->Change({.shown = ViewState::kOn});
  QTest::mouseClick(window(), Qt::RightButton, {}, {50, 30});
  EXPECT_EQ(Heard(), "");
  // x = 150 lies beside the button, which is 100 wide, so here the pane itself is hit.
  QTest::mouseClick(window(), Qt::RightButton, {}, {150, 30});
  EXPECT_EQ(Heard(), "press release ");
}

}  // namespace
}  // namespace vlt::ui
