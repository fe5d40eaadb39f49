// User input while a message box or a window opens, as the desktop sends it. Qt drops some of it
// before our code gets it.
#include <gtest/gtest.h>

#include <QApplication>
#include <QLabel>
#include <QMessageBox>
#include <QPointer>
#include <QTest>
#include <QTimer>

#include "ui/controls.h"

namespace vlt::ui {

System& TheSystem();  // qt_test.cc

namespace {

class QuestionTest : public testing::Test {
 protected:
  QuestionTest() {
    frame->Change({.shown = ViewState::kOn});
    pane->Change({.shown = ViewState::kOn, .focused = ViewState::kOn});
    Heard();
    window = WindowOf(*frame);
  }

  static QWindow* WindowOf(const Frame& frame) {
    for (QWidget* widget : QApplication::topLevelWidgets())
      if (widget->property("vltId").toInt() == frame.id()) return widget->windowHandle();
    return nullptr;
  }

  // Sends keys as the desktop does, to the window below.
  void Type(const char* letters) {
    for (; *letters; ++letters) QTest::keyClick(window, *letters);
  }
  void Click() { QTest::mouseClick(window, Qt::LeftButton, {}, {50, 50}); }
  Id Ask(bool givesRights = false) {
    return system.Ask(
        Question{
            .text = "Go?", .buttons = {"&Yes", "&No"}, .atEscape = 2, .givesRights = givesRights},
        frame->id());
  }
  // Returns answers and letters in the order of their arrival; "!" for a click.
  std::string Heard() {
    std::string heard;
    for (int idle = 0; idle < 3; ++idle) {
      system.Sleep({}, 10);
      for (Event event; system.NextEvent(event); idle = 0) {
        if (event.kind == Event::kAnswered) {
          heard += std::to_string(event.code);
          system.Close(event.source);
        }
        if (event.kind == Event::kText) heard += event.text;
        if (event.kind == Event::kPress) heard += "!";
      }
    }
    return heard;
  }

  System& system = TheSystem();
  std::unique_ptr<Frame> frame =
      system.NewFrame({.title = "Orders", .place = {0, 0, 300, 200}}, nullptr);
  std::unique_ptr<Pane> pane = system.NewPane(*frame, {0, 0, 300, 200});
  QWindow* window = nullptr;
};

TEST_F(QuestionTest, IsAnsweredByWhatIsTypedWhileItOpens) {
  Type("a");
  EXPECT_EQ(Heard(), "a");
  Ask();
  Type("nb");
  EXPECT_EQ(Heard(), "2b");
  const Id rights = Ask(true);
  Type("y");
  EXPECT_EQ(Heard(), "") << "somebody has given rights without a look";
  system.Close(rights);
}

TEST_F(QuestionTest, ShowsWordsThatAreWiderThanItsBox) {
  const Id id =
      system.Ask(ui::Question{.text = "Raised in 0630 " + std::string(200, 'W') + "=NO$,NAME$",
                              .buttons = {"OK"}},
                 frame->id());
  Heard();
  const QLabel* label = nullptr;
  for (const QWidget* widget : QApplication::topLevelWidgets())
    if (qobject_cast<const QMessageBox*>(widget) && widget->isVisible())
      label = widget->findChild<QLabel*>("qt_msgbox_label");
  ASSERT_TRUE(label);
  for (const QString& line : label->text().split('\n'))
    EXPECT_LE(label->fontMetrics().horizontalAdvance(line.section(' ', -1)), label->width());
  EXPECT_EQ(label->text().count('W'), 200);
  system.Close(id);
}

TEST_F(QuestionTest, TheNewestIsAnsweredFirst) {
  const Id first = Ask(), second = Ask();
  Type("ny");
  std::vector<Id> answered;
  for (Event event; answered.size() < 2;) {
    system.Sleep({}, 2000);
    ASSERT_TRUE(system.NextEvent(event)) << "a key was lost";
    if (event.kind != Event::kAnswered) continue;
    EXPECT_EQ(event.code, answered.empty() ? 2 : 1);
    answered.push_back(event.source);
    system.Close(event.source);
  }
  EXPECT_EQ(answered, (std::vector{second, first}));
}

TEST_F(QuestionTest, ALetterOfAButtonHasChosenItAtOnce) {
  system.Ask(FileQuestion{.kind = FileQuestion::kSave, .folder = "/", .name = "orders"},
             frame->id());
  QTest::keyClick(window, Qt::Key_S, Qt::AltModifier);
  Type("b");
  EXPECT_EQ(Heard(), "1b");
}

// Qt's dialogs do this, for example to confirm that a file is deleted. They block all other windows
// meanwhile.
TEST_F(QuestionTest, DialogsAskByBoxesOfTheirOwn) {
  const Id id = Ask();
  Heard();
  QWidget* question = QApplication::activeWindow();
  ASSERT_TRUE(qobject_cast<QMessageBox*>(question));
  QMessageBox box(QMessageBox::Warning, "", "Delete?", QMessageBox::Yes | QMessageBox::No,
                  question);
  QTimer::singleShot(0, [&] { QTest::keyClick(question->windowHandle(), 'y'); });
  QTimer::singleShot(200, [&] { QTest::keyClick(box.windowHandle(), 'n'); });
  QTimer::singleShot(2000, &box, [&] { box.done(0); });
  EXPECT_EQ(box.exec(), QMessageBox::No) << "unseen, or by no key at all";
  system.Close(id);
}

// For example the windows of the debugger.
TEST_F(QuestionTest, WindowsThatBelongToNobodyKeepTheirKeys) {
  const Id box = Ask();
  const auto beside = system.NewFrame({.title = "Lines", .place = {0, 0, 90, 90}}, nullptr);
  const auto list = system.NewPane(*beside, {0, 0, 90, 90});
  beside->Change({.shown = ViewState::kOn, .focused = ViewState::kOn});
  list->Change({.shown = ViewState::kOn, .focused = ViewState::kOn});
  Heard();
  QTest::keyClick(WindowOf(*beside), 'n');
  EXPECT_EQ(Heard(), "n");
  system.Close(box);
}

// The desktop needs some time to move the focus. Keys that are typed meanwhile arrive at the
// previous window.
TEST_F(QuestionTest, TheDesktopFollowsTheProgramLater) {
  auto above = system.NewFrame({.title = "Look up", .place = {0, 0, 90, 90}}, frame.get());
  auto list = system.NewPane(*above, {0, 0, 90, 90});
  const auto heardAt = [&] {
    std::string heard;
    for (int idle = 0; idle < 3; ++idle) {
      system.Sleep({}, 10);
      for (Event event; system.NextEvent(event); idle = 0)
        if (event.kind == Event::kText)
          heard += (list && event.source == list->id() ? "^" : "") + event.text;
    }
    return heard;
  };
  above->Change({.shown = ViewState::kOn, .focused = ViewState::kOn});
  list->Change({.shown = ViewState::kOn, .focused = ViewState::kOn});
  Type("a");
  EXPECT_EQ(heardAt(), "^a");

  // Once the focus has moved, keys typed in the window below are meant for it.
  QWindow* const opened = WindowOf(*above);
  window->requestActivate();
  Type("c");
  EXPECT_EQ(heardAt(), "c");

  // Keys that are still on their way to a closed window are meant for the one below.
  opened->requestActivate();
  heardAt();
  const QPointer<QWindow> gone = opened;
  list.reset();
  above.reset();
  frame->Change({.focused = ViewState::kOn});
  pane->Change({.focused = ViewState::kOn});
  ASSERT_TRUE(gone);
  QTest::keyClick(gone, 'd');
  EXPECT_EQ(heardAt(), "d");
}

TEST_F(QuestionTest, WindowsBelowTakeNoClick) {
  Click();
  EXPECT_EQ(Heard(), "!");
  const Id box = Ask();
  Click();
  EXPECT_EQ(Heard(), "");
  system.Close(box);
  Click();
  EXPECT_EQ(Heard(), "!");
}

}  // namespace
}  // namespace vlt::ui
