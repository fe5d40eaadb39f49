// Clicks as the display sends them. Those that a test plays never come this way.
#include <gtest/gtest.h>

#include <QApplication>
#include <QTest>
#include <QWindow>

#include "ui/system.h"

namespace vlt::ui {

System& TheSystem();  // qt_test.cc

namespace {

TEST(Mouse, TwoClicksAreADoubleClickAndNoThird) {
  System& system = TheSystem();
  auto frame = system.NewFrame({.title = "Orders", .place = {0, 0, 300, 200}}, nullptr);
  auto pane = system.NewPane(*frame, {0, 0, 300, 200});
  frame->Change({.shown = ViewState::kOn});
  for (QWidget* widget : QApplication::topLevelWidgets())
    if (widget->property("vltId").toInt() == frame->id())
      QTest::mouseDClick(widget->windowHandle(), Qt::LeftButton, {}, {50, 50});
  std::string heard;
  for (int idle = 0; idle < 3; ++idle) {
    system.Sleep({}, 10);
    for (Event event; system.Take(event); idle = 0) {
      if (event.kind == Event::kPress) heard += event.twice ? "twice " : "press ";
      if (event.kind == Event::kRelease) heard += "release ";
    }
  }
  EXPECT_EQ(heard, "press release twice release ");
}

}  // namespace
}  // namespace vlt::ui
