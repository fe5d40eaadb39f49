// A window that is smaller than its form: the control with the focus is always visible.
#include <gtest/gtest.h>

#include <QApplication>
#include <QWidget>

#include "ui/controls.h"

namespace vlt::ui {

// Checks on real Qt widgets that a port scrolls to where the keyboard is. The fixture puts a form
// of 800 by 800 into a port of 200 by 100 and makes controls on that form. Each test gives one
// control the focus, moves its current place or shrinks the port, and asks IsSeen.
System& TheSystem();  // qt_test.cc

namespace {

struct Numbers : Rows {
  int Count() const override { return 40; }
  std::string Text(int row, int) const override { return std::to_string(row); }
  bool IsSelected(int) const override { return false; }
};

struct Prices : Cells {
  Size Count() const override { return {20, 20}; }
  Point Current() const override { return current; }
  std::string Name(Point) const override { return "Price"; }
  std::string Text(Point) const override { return "2.50"; }
  // The cells cover 800 by 400. Cell 15,15 starts at 600,300, far outside the port.
  Box PlaceOf(Point cell) const override { return {cell.x * 40, cell.y * 20, 40, 20}; }
  Point current;
};

class SmallWindowTest : public testing::Test {
 protected:
  SmallWindowTest() {
    port->SetExtent({800, 800});
    for (View* view : {static_cast<View*>(frame.get()), static_cast<View*>(port.get()),
                       static_cast<View*>(form.get())})
      view->Change({.shown = ViewState::kOn});
    Settle();
  }

  void Settle() {
    // Scrolling may take several rounds of events, so it waits five times before it discards them.
    for (int i = 0; i < 5; ++i) system.Sleep({}, 5);
    for (Event event; system.NextEvent(event);) {
    }
  }
  void GiveKeyboard(View& view) {
    view.Change({.shown = ViewState::kOn, .focused = ViewState::kOn});
    Settle();
  }
  // Returns true if a place is visible. `place`: position on the form that contains the control with
  // the focus.
  static bool IsSeen(Box place) {
    // Needs a focused control directly on the form, so call GiveKeyboard first.
    const QWidget* widget = QApplication::focusWidget()->parentWidget();
    QPoint middle(place.x + place.width / 2, place.y + place.height / 2);
    // Follows the middle of the place up to the window; each widget on the way must contain it. A
    // place that is cut off at its edges still counts.
    for (; !widget->isWindow(); widget = widget->parentWidget()) {
      if (!widget->rect().contains(middle)) return false;
      middle = widget->mapToParent(middle);
    }
    return true;
  }

  System& system = TheSystem();
  std::unique_ptr<Frame> frame =
      system.NewFrame({.title = "Orders", .place = {0, 0, 200, 150}}, nullptr);
  std::unique_ptr<Port> port = system.NewPort(*frame, {0, 0, 200, 100});
  std::unique_ptr<Pane> form = system.NewPane(*port, {0, 0, 800, 800});
  std::unique_ptr<ControlMaker> maker = system.NewMaker(*form);
};

TEST_F(SmallWindowTest, ShowsTheRowOfAList) {
  const auto list = maker->NewRows({0, 0, 150, 780});
  Numbers numbers;
  list->SetRows(&numbers);
  GiveKeyboard(*list);
  // Goes down and then up again. Nothing settles in between, so SetCurrent must scroll at once.
  for (int row : {0, 25, 10}) {
    list->SetCurrent(row);
    EXPECT_TRUE(IsSeen(list->PlaceOf(row))) << row;
  }
}

TEST_F(SmallWindowTest, ShowsTheCellOfAGrid) {
  const auto grid = maker->NewDrawn({0, 0, 800, 400});
  Prices prices;
  grid->SetCells(&prices);
  GiveKeyboard(*grid);
  for (Point cell : {Point{15, 0}, Point{15, 15}, Point{0, 3}}) {
    prices.current = cell;
    grid->CurrentChanged();
    EXPECT_TRUE(IsSeen(prices.PlaceOf(cell))) << cell.x << "," << cell.y;
  }
}

TEST_F(SmallWindowTest, ShowsTheFieldAlsoWhenItGetsSmallerStill) {
  const Box place{20, 70, 100, 20};
  const auto field = maker->NewField(place);
  GiveKeyboard(*field);
  EXPECT_TRUE(IsSeen(place));
  // The field's middle is at y = 80: visible in a height of 100, but not in 50 without scrolling.
  port->Place({0, 0, 200, 50});
  Settle();
  EXPECT_TRUE(IsSeen(place));
}

}  // namespace
}  // namespace vlt::ui
