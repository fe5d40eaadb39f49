// The tasks of grid.bas in a QTableView on a QStandardItemModel.
#include <QApplication>
#include <QElapsedTimer>
#include <QScrollBar>
#include <QStandardItemModel>
#include <QTableView>
#include <cstdio>
#include <cstdlib>

int main(int count, char** words) {
  QApplication application(count, words);
  const int rows = std::atoi(words[1]);
  QTableView view;
  view.resize(1000, 700);
  view.show();
  QApplication::processEvents();
  if (count > 2) return 0;  // measures the memory of an empty view

  QElapsedTimer timer;
  auto report = [&](const char* task, int times = 1) {
    QApplication::processEvents();
    std::printf("%s %.6f\n", task, static_cast<double>(timer.nsecsElapsed()) / 1e9 / times);
    timer.start();
  };
  timer.start();
  QStandardItemModel model(rows, 8);
  for (int row = 0; row < rows; ++row) {
    const QString texts[] = {QString("Article %1").arg(row * 7919 % rows, 6, 10, QChar('0')), "Bath",
                             QString::number(row * 31 % 977), "03/03/15", "1.25", "2", "3", "x"};
    for (int column = 0; column < 8; ++column)
      model.setItem(row, column, new QStandardItem(texts[column]));
  }
  view.setModel(&model);
  report("filled and shown");
  for (int i = 0; i < 1000; ++i) {
    view.verticalScrollBar()->setValue(i * 41 % rows);
    QApplication::processEvents();
  }
  report("a step of scrolling", 1000);
  model.sort(0);
  report("sorted by text");
  // Ends without destructors: the model would be destroyed before its view, which takes minutes.
  std::fflush(stdout);
  std::_Exit(0);
}
