// Characters as the display sends them, and as other programs put them into the clipboard.
#include <gtest/gtest.h>

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QWidget>

#include "ui/controls.h"

namespace vlt::ui {

// Sends a key event and a clipboard text through Qt and checks the single-byte text that System
// hands on.
System& TheSystem();  // qt_test.cc

namespace {

TEST(Letters, ThoseThatProgramsLackBecomeTheirBaseLetter) {
  System& system = TheSystem();
  const std::unique_ptr<Frame> frame = system.NewFrame({.place = {0, 0, 300, 200}}, nullptr);
  const std::unique_ptr<Pane> pane = system.NewPane(*frame, {0, 0, 300, 200});
  for (QWidget* widget : QApplication::allWidgets()) {
    if (widget->property("vltId").toInt() != pane->id()) continue;
    // The key code is unknown, so the letter can only be taken from the event's text.
    QKeyEvent key(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, QStringLiteral("Ł"));
    QApplication::sendEvent(widget, &key);
  }
  std::string typed;
  for (Event event; system.NextEvent(event);)
    if (event.kind == Event::kText) typed += event.text;
  EXPECT_EQ(typed, "L");
  QApplication::clipboard()->setText(QStringLiteral("Łukasz Özdoğan 中"));
  // Ö exists as the single byte D6 and stays, ğ loses its accent, and a character without a base
  // letter becomes a question mark.
  EXPECT_EQ(system.Clipboard(), "Lukasz \xD6zdogan ?");
}

}  // namespace
}  // namespace vlt::ui
