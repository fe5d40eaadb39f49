// PRINTER: the printers that there are, the usual one and what it is to do.
#include "base/text.h"
#include "devices/printer/choice.h"
#include "devices/printer/printer.h"
#include "devices/state.h"

namespace vlt {
namespace {

constexpr std::string_view kPort = " on CUPS";

void ListPrinters(Interpreter& in, Cursor& c, bool withPorts) {
  const Place place = c.Target();
  c.ErrClause();
  const InstalledPrinters printers(in);
  std::string list;
  for (const PrinterFacts& printer : printers.all())
    list.append(printer.name).append(withPorts ? kPort : "").append(",");
  Store(in, place, std::string_view(list));
}

void ReadPrinter(Interpreter& in, Cursor& c, bool asks) {
  const bool wantsProperties = c.Accept(Token::WordProperties);
  const Place place = c.Target();
  c.ErrClause();
  const InstalledPrinters printers(in);
  if (asks) AskForPrinter(in, printers);
  const DevicesState& usual = DevicesOf(in);
  const std::string answer = wantsProperties
                                 ? usual.printing.Text()
                                 : printers.Find(usual.printer).name + std::string(kPort);
  Store(in, place, std::string_view(answer));
}

void WritePrinter(Interpreter& in, Cursor& c) {
  const bool areProperties = c.Accept(Token::WordProperties);
  const std::string text(c.Text());
  c.ErrClause();
  if (text.empty()) RaiseError(in, Error::Length);
  DevicesState& usual = DevicesOf(in);
  if (areProperties) return usual.printing.Apply(text);
  usual.printer = EqualIgnoringCase(text, "DEFAULT") ? "" : InstalledPrinters(in).Find(text).name;
  // Another printer begins with its own settings; the edges of forms are the program's.
  const PrinterSettings before = std::exchange(usual.printing, {});
  usual.printing.margins = before.margins;
  usual.printing.offset = before.offset;
  usual.printing.preStretches = before.preStretches;
  usual.printing.forces6x10 = before.forces6x10;
}

void PrinterStatement(Interpreter& in, Cursor& c) {
  c.Accept(Token::WordServer);
  switch (c.Take()) {
    case Token::Directory:
      return ListPrinters(in, c, false);
    case Token::List:
      return ListPrinters(in, c, true);
    case Token::Read:
      return ReadPrinter(in, c, false);
    case Token::Input:
      return ReadPrinter(in, c, true);
    default:
      return WritePrinter(in, c);
  }
}

}  // namespace

void RegisterPrinterStatement(Interpreter& in) {
  in.handlers.Set(Token::Printer, PrinterStatement);
}

}  // namespace vlt
