#include "ui/qt/widgets/widget_maker.h"

#include <QApplication>
#include <QPrintDialog>
#include <QPrinter>
#include <QtUiTools/QUiLoader>

namespace vlt::ui::qt {
namespace {

// Plug-ins lie in the folder "designer" beside the interpreter.
class LoaderMaker : public WidgetMaker {
 public:
  LoaderMaker() { loader_.addPluginPath(QApplication::applicationDirPath() + "/designer"); }
  QStringList Names() override { return loader_.availableWidgets(); }
  QWidget* Make(const QString& name, QWidget* parent) override {
    return Names().contains(name) ? loader_.createWidget(name, parent) : nullptr;
  }
  QDialog* MakePrinterDialog(const QString& settings, QWidget* owner) override;
  QString ChosenIn(QDialog& printerDialog) override;

 private:
  QUiLoader loader_;
};

// The dialog finds the printers by itself.
QDialog* LoaderMaker::MakePrinterDialog(const QString& settings, QWidget* owner) {
  auto* dialog = new QPrintDialog(owner);
  QPrinter& printer = *dialog->printer();
  for (const QString& item : settings.split(';')) {
    const QString name = item.section('=', 0, 0), value = item.section('=', 1);
    if (name == "PRINTER") printer.setPrinterName(value);
    if (name == "COPIES") printer.setCopyCount(value.toInt());
    if (name == "DUPLEX" && value == "2") printer.setDuplex(QPrinter::DuplexLongSide);
    if (name == "DUPLEX" && value == "3") printer.setDuplex(QPrinter::DuplexShortSide);
    if (name == "ORIENTATION" && value == "LANDSCAPE")
      printer.setPageOrientation(QPageLayout::Landscape);
    if (name == "RANGE") dialog->setOption(QPrintDialog::PrintPageRange, value == "QUERY");
  }
  return dialog;
}

QString LoaderMaker::ChosenIn(QDialog& printerDialog) {
  auto& dialog = static_cast<QPrintDialog&>(printerDialog);
  const QPrinter& printer = *dialog.printer();
  const bool isFile = printer.outputFormat() == QPrinter::PdfFormat;
  const bool isWide = printer.pageLayout().orientation() == QPageLayout::Landscape;
  const int duplex = printer.duplex() == QPrinter::DuplexLongSide    ? 2
                     : printer.duplex() == QPrinter::DuplexShortSide ? 3
                                                                     : 0;
  const QSizeF paper = printer.pageLayout().pageSize().size(QPageSize::Millimeter) * 10;
  QString text =
      QString("PRINTER=%1;COPIES=%2;DUPLEX=%3;ORIENTATION=%4;PAPERWIDTH=%5;PAPERLENGTH=%6")
          .arg(isFile ? QString() : printer.printerName())
          .arg(printer.copyCount())
          .arg(duplex)
          .arg(isWide ? "LANDSCAPE" : "PORTRAIT")
          .arg(qRound(paper.width()))
          .arg(qRound(paper.height()));
  if (isFile) text += ";FILE=" + printer.outputFileName();
  if (dialog.printRange() == QPrintDialog::PageRange)
    text += QString(";RANGE=%1:%2").arg(printer.fromPage()).arg(printer.toPage());
  return text;
}

}  // namespace
}  // namespace vlt::ui::qt

extern "C" __attribute__((visibility("default"))) vlt::ui::qt::WidgetMaker* VltGetWidgetMaker() {
  static auto* const maker = new vlt::ui::qt::LoaderMaker;
  return maker;
}
