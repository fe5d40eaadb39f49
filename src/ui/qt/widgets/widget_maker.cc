#include "ui/qt/widgets/widget_maker.h"

#include <QApplication>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QtUiTools/QUiLoader>

namespace vlt::ui::qt {
namespace {

// Plug-ins are in the folder "designer" next to the interpreter.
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

// Base class with a prepared printer, because the dialog reads the printer's settings in its constructor.
struct SetPrinter {
  explicit SetPrinter(const QString& settings);
  QPrinter prepared;
};
class PrinterDialog : public SetPrinter, public QPrintDialog {
 public:
  PrinterDialog(const QString& settings, QWidget* owner)
      : SetPrinter(settings),
        QPrintDialog(&prepared, owner),
        firstPaper(prepared.pageLayout().pageSize()) {
    // The program controls pages and their order. A page range is only offered if the program says that it
    // uses one.
    const bool takesRange = settings.endsWith("RANGE=QUERY");
    for (QWidget* part : findChildren<QWidget*>())
      if (part->objectName() == "reverse" || (part->objectName() == "gbPrintRange" && !takesRange))
        part->setEnabled(false);
  }
  const QPageSize firstPaper;  // if the user doesn't change it, the program's paper size is used
};

SetPrinter::SetPrinter(const QString& settings) {
  for (const QString& item : settings.split(';')) {
    const QString name = item.section('=', 0, 0), value = item.section('=', 1);
    if (name == "PRINTER") prepared.setPrinterName(value);
    if (name == "COPIES") prepared.setCopyCount(value.toInt());
    if (name == "COLLATE") prepared.setCollateCopies(value == "YES");
    if (name == "DUPLEX" && value == "2") prepared.setDuplex(QPrinter::DuplexLongSide);
    if (name == "DUPLEX" && value == "3") prepared.setDuplex(QPrinter::DuplexShortSide);
    if (name == "ORIENTATION" && value == "LANDSCAPE")
      prepared.setPageOrientation(QPageLayout::Landscape);
  }
}

QDialog* LoaderMaker::MakePrinterDialog(const QString& settings, QWidget* owner) {
  return new PrinterDialog(settings, owner);
}

// Returns the options below "Properties" that only this printer has, such as its trays, as a list of name,
// value, name, value.
static QStringList OptionsForServer(const QPrinter& printer) {
  constexpr auto kServerOptions = QPrintEngine::PrintEnginePropertyKey(0xfe00);
  return printer.printEngine()->property(kServerOptions).toStringList();
}

QString LoaderMaker::ChosenIn(QDialog& printerDialog) {
  auto& dialog = static_cast<PrinterDialog&>(printerDialog);
  const QPrinter& printer = *dialog.printer();
  const bool isFile = printer.outputFormat() == QPrinter::PdfFormat;
  const bool isWide = printer.pageLayout().orientation() == QPageLayout::Landscape;
  const int duplex = printer.duplex() == QPrinter::DuplexLongSide    ? 2
                     : printer.duplex() == QPrinter::DuplexShortSide ? 3
                                                                     : 0;
  QString text = QString("PRINTER=%1;COPIES=%2;COLLATE=%3;DUPLEX=%4;ORIENTATION=%5")
                     .arg(isFile ? QString() : printer.printerName())
                     .arg(printer.copyCount())
                     .arg(printer.collateCopies() ? "YES" : "NO")
                     .arg(duplex)
                     .arg(isWide ? "LANDSCAPE" : "PORTRAIT");
  if (const QPageSize paper = printer.pageLayout().pageSize(); paper != dialog.firstPaper) {
    const QSizeF size = paper.size(QPageSize::Millimeter) * 10;
    text += QString(";PAPERWIDTH=%1;PAPERLENGTH=%2")
                .arg(qRound(size.width()))
                .arg(qRound(size.height()));
  }
  if (isFile) text += ";FILE=" + printer.outputFileName();
  const QStringList options = OptionsForServer(printer);
  for (int i = 0; i + 1 < options.size(); i += 2)
    if (!options[i + 1].contains(';')) text += ";SERVER=" + options[i] + "=" + options[i + 1];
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
