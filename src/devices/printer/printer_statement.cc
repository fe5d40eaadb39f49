// PRINTER: lists the printers, and reads or sets the default printer and its settings.
#include "base/text.h"
#include "devices/printer/choice.h"
#include "devices/printer/printer.h"
#include "devices/remote/answers.h"
#include "devices/remote/link.h"
#include "devices/state.h"

namespace vlt {
namespace {

constexpr std::string_view kPort = " on CUPS";

// Each name ends with a comma, the last one too: two printers A and B give "A,B,".
std::string ListPrinters(Interpreter& in, bool withPorts) {
  const InstalledPrinters printers(in);
  std::string list;
  for (const PrinterFacts& printer : printers.all())
    list.append(printer.name).append(withPorts ? kPort : "").append(",");
  return list;
}

// The dialog comes first because it changes the very defaults that are read below; if the user
// cancels it, the error leaves before anything is returned. The printers are fetched even if only
// the properties are wanted, so a system without printers raises an error in both cases.
std::string ReadPrinter(Interpreter& in, bool asks, bool wantsProperties) {
  const InstalledPrinters printers(in);
  if (asks) AskForPrinter(in, printers);
  const DevicesState& usual = DevicesOf(in);
  return wantsProperties ? usual.printing.Text()
                         : printers.Find(usual.printer).name + std::string(kPort);
}

// Only READ PROPERTIES returns the driver, so a list with it contains all settings.
bool HasAllSettings(std::string_view list) {
  while (!list.empty()) {
    std::string_view item = TakePart(list, ";");
    if (EqualIgnoringCase(TakePart(item, "="), "DRIVER")) return true;
  }
  return false;
}

// Changes either the settings or the default printer, never both from the same text. A list of
// settings leaves the printer alone, but a new printer resets most settings.
void WritePrinter(Interpreter& in, bool areProperties, const std::string& text) {
  DevicesState& usual = DevicesOf(in);
  if (areProperties) {
    // Text() leaves out items without a value, so Apply alone could not clear them. A complete
    // list therefore starts from the defaults; forServer is carried over because Text() doesn't
    // contain it.
    if (HasAllSettings(text)) usual.printing = {.forServer = std::move(usual.printing.forServer)};
    return usual.printing.Apply(text);
  }
  // An unknown name throws here, before the settings below are touched. DEFAULT is stored as an
  // empty name, which Find takes as the usual printer.
  usual.printer = EqualIgnoringCase(text, "DEFAULT") ? "" : InstalledPrinters(in).Find(text).name;
  // Another printer begins with its own settings. Margins, offsets and the like remain, because they
  // belong to the program's forms.
  const PrinterSettings before = std::exchange(usual.printing, {});
  usual.printing.margins = before.margins;
  usual.printing.offset = before.offset;
  usual.printing.preStretches = before.preStretches;
  usual.printing.forces6x10 = before.forces6x10;
}

// The verbs, and their letters in requests to the machine that shows the program.
struct Verb {
  Token token;
  char letter;
};
// PrinterStatement parses with this table and RegisterPrinterAnswers registers from it, so both
// machines must agree on the letters. 'l' differs from 'd' by the port behind each name, and '?'
// differs from 'R' by the dialog.
constexpr Verb kVerbs[] = {{Token::Directory, 'd'},
                           {Token::List, 'l'},
                           {Token::Read, 'R'},
                           {Token::Input, '?'},
                           {Token::Write, 'W'}};

// Serves both the local statement and requests from another machine.
std::string Ask(Interpreter& in, char verb, bool ofProperties) {
  const bool lists = verb == 'd' || verb == 'l';
  return lists ? ListPrinters(in, verb == 'l') : ReadPrinter(in, verb == '?', ofProperties);
}

// Without SERVER, the printers are those of the user's machine.
void PrinterStatement(Interpreter& in, Cursor& c) {
  const bool isHere = c.Accept(Token::WordServer) || !RemoteStateOf(in).client;
  RemoteLink* const client = isHere ? nullptr : RemoteStateOf(in).client.get();
  char verb = '\0';
  // Once a verb is found, no further token is consumed.
  for (const Verb& one : kVerbs)
    if (!verb && c.Accept(one.token)) verb = one.letter;
  const bool ofProperties = c.Accept(Token::WordProperties);
  const char flag = ofProperties ? 'P' : ' ';
  if (verb == 'W') {
    const std::string text(c.Text());
    c.ErrClause();
    // Tested before the local and the remote path part, so both refuse an empty text.
    if (text.empty()) RaiseError(in, Error::Length);
    if (!client) return WritePrinter(in, ofProperties, text);
    FieldWriter fields = client->Fields();
    // The flag must go before the text, because the answering side reads them in that order.
    fields.Byte(flag);
    fields.Text(text);
    return client->Tell(in, 'W', verb, fields);
  }
  const Place place = c.Target();
  c.ErrClause();
  std::string answer;
  if (client) {
    FieldWriter fields = client->Fields();
    if (verb == 'R' || verb == '?') fields.Byte(flag);
    answer = client->Ask('W', verb, fields);
  } else {
    answer = Ask(in, verb, ofProperties);
  }
  // Reached only when the answer is complete, so an error in the query leaves the program's
  // variable as it was.
  Store(in, place, std::string_view(answer));
}

}  // namespace

void RegisterPrinterStatement(Interpreter& in) {
  in.handlers.Set(Token::Printer, PrinterStatement);
}

void RegisterPrinterAnswers(Interpreter& in) {
  // The first 'W' names the group of requests and is the same for all verbs; the letter selects
  // the one within it. The handler needs no captures because call.code tells it the verb.
  for (const Verb& verb : kVerbs)
    SetAnswer(in, 'W', verb.letter, [](RemoteCall& call) {
      const bool ofProperties = call.fields.Byte() == 'P';
      if (call.code == 'W')
        return WritePrinter(call.in, ofProperties, std::string(call.fields.Text()));
      call.answer = Ask(call.in, call.code, ofProperties);
    });
}

}  // namespace vlt
