/*
 * Decides where printed output goes: to a printer of the print server, to a file, or nowhere.
 * ChoosePrinter splits the text of an OPEN into a selector and settings, and combines them with
 * the interpreter's DevicesState, which remembers the usual printer and settings between calls. A
 * selector that asks, or that takes things as they are, updates this state; a named or default
 * printer starts from fresh settings. The print server is asked only when a printer has to be
 * offered or looked up, so output to a file can work without one.
 */
#include "devices/printer/choice.h"

#include <algorithm>
#include <array>

#include "base/text.h"
#include "devices/state.h"
#include "platform/folder.h"
#include "platform/ini_file.h"

namespace vlt {
namespace {

constexpr std::string_view kNowhere = "NUL:", kNothing = "/dev/null";
constexpr std::string_view kCalledOff = "Unknown PrintDlg Error: 0";

// Finds "Office" or "Office on CUPS" by its name or description, which may contain " on " too.
const PrinterFacts* Find(const std::vector<PrinterFacts>& printers, std::string_view name) {
  // Tries the whole name first, then cuts it at the last " on " and tries again, so "Office on
  // CUPS" ends up as "Office". Cutting from the right keeps names that contain " on " themselves.
  for (;;) {
    for (const PrinterFacts& printer : printers)
      if (EqualIgnoringCase(printer.name, name) || EqualIgnoringCase(printer.description, name))
        return &printer;
    const size_t port = name.rfind(" on ");
    if (port == name.npos) return nullptr;
    name = name.substr(0, port);
  }
}

// The settings may contain the name without the port that old programs append: "HP LaserJet 4 on
// LPT1:".
std::string NameMeantBy(Interpreter& in, const std::string& name) {
  const IniFile settings(in.start.settingsFile);
  const std::string meant = settings.Text("printers", name);
  // Looks up the full name, then the name without its port. If the settings have neither, the name
  // comes back unchanged.
  return meant.empty() ? settings.Text("printers", name.substr(0, name.rfind(" on ")), name)
                       : meant;
}

// A printer whose output is discarded may stand for a file of the library: "Bills FAX" for _FAX_.
std::string ReplacementFor(Interpreter& in, std::string_view printer) {
  // Only the second word counts: "Bills FAX" gives "_FAX_" in the library folder. A name of one
  // word has no replacement.
  const size_t blank = printer.find(' ');
  if (blank == printer.npos) return {};
  std::string_view rest = TrimLeft(printer.substr(blank));
  const std::string word(TakePart(rest, " "));
  // A slash or ".." would lead out of the library folder, so such a word stands for no file.
  if (word.empty() || word.find_first_of("/\\") != word.npos || word.find("..") != word.npos)
    return {};
  const std::string path = in.fileNames.libraryFolder + "/_" + word + "_";
  return FindFile(path) ? path : std::string();
}

struct Selector {
  enum Kind { kAsk, kUsual, kSystem, kNamed } kind = kAsk;
  std::string name;
};

// Takes the first item, unless it is a setting. Some words in its place are no names.
Selector TakeSelector(std::string_view& options) {
  constexpr std::pair<std::string_view, Selector::Kind> kWords[] = {{"", Selector::kAsk},
                                                                    {"NORMAL", Selector::kAsk},
                                                                    {"SETUP", Selector::kAsk},
                                                                    {"ASIS", Selector::kUsual},
                                                                    {"DEFAULT", Selector::kSystem}};
  const std::string_view first = options.substr(0, options.find(';'));
  // The item stays in the options here, for the caller to read, and the result is kAsk.
  if (first.find('=') != first.npos || EqualIgnoringCase(first, "RAW")) return {};
  TakePart(options, ";");
  for (const auto& [word, kind] : kWords)
    if (EqualIgnoringCase(first, word)) return {kind, {}};
  return {Selector::kNamed, std::string(first)};
}

}  // namespace

InstalledPrinters::InstalledPrinters(Interpreter& in) : in_(in) {
  PrinterList list = AtPrintServer(
      in, [](Paper& paper, const Paper::Cancel& cancel) { return paper.Printers(cancel); });
  // No program could name such a printer: the rest of the name would be taken for options, such as
  // FILE=.
  std::erase_if(list.printers, [](const PrinterFacts& printer) {
    // Without the cast, letters above 127 would be negative where char is signed, and would pass
    // for control characters.
    return std::ranges::any_of(printer.name, [](char c) { return c == ';' || uint8_t(c) < ' '; });
  });
  if (list.printers.empty()) {
    const std::string reason = list.failure.empty() ? "no printer is set up" : list.failure;
    Advise(in, Error::NoFile,
           "Nothing can be printed here: " + reason +
               ". *pdf* works without a printer, and lpadmin adds one");
    RaiseError(in, Error::NoFile, "PrintDlg Error - Dev Names Structure is Null: " + reason);
  }
  // The list is never empty from here on, which Find relies on when it takes the first printer.
  all_ = std::move(list.printers);
}

const PrinterFacts& InstalledPrinters::Find(const std::string& name) const {
  const PrinterFacts* found = nullptr;
  if (name.empty()) {
    // Without a default printer, the first in the list serves.
    const auto usual = std::ranges::find(all_, true, &PrinterFacts::isDefault);
    found = usual == all_.end() ? &all_.front() : &*usual;
  } else {
    // The qualifier is needed because the method's own name hides the free function.
    found = vlt::Find(all_, NameMeantBy(in_, name));
  }
  if (!found) {
    std::string text = "There is no printer " + name + ". Printers: ";
    for (const PrinterFacts& printer : all_)
      text.append(&printer == &all_.front() ? "" : ", ").append(printer.name);
    RaiseError(in_, Error::NoFile, text);
  }
  return *found;
}

void AskForPrinter(Interpreter& in, const InstalledPrinters& printers) {
  constexpr std::string_view kPrinter = "PRINTER=", kForServer = "SERVER=", kTray = "InputSlot";
  DevicesState& usual = DevicesOf(in);
  PrintQuestion question;
  for (const PrinterFacts& printer : printers.all()) question.printers.push_back(printer.name);
  question.settings =
      std::string(kPrinter) + printers.Find(usual.printer).name + ";" + usual.printing.Text();
  if (usual.printing.offersRange) question.settings += ";RANGE=QUERY";
  // An unchanged answer leaves the usual settings untouched.
  const std::string before = question.settings;
  if (!in.host->AskPrinter(question)) RaiseError(in, Error::NoFile, kCalledOff);
  if (question.settings == before) return;
  usual.printing.Apply(question.settings);
  // The server options of the new answer replace the old ones; they are not added to them.
  usual.printing.forServer.clear();
  for (std::string_view rest = question.settings; !rest.empty();) {
    std::string_view item = TakePart(rest, ";");
    if (item.starts_with(kPrinter)) usual.printer = item.substr(kPrinter.size());
    if (!item.starts_with(kForServer)) continue;
    item.remove_prefix(kForServer.size());
    // "SERVER=InputSlot=Upper" is split into the name "InputSlot" and the value "Upper".
    const std::string_view name = TakePart(item, "=");
    if (name == kTray) usual.printing.source.clear();  // chosen by the program
    usual.printing.forServer.emplace_back(name, item);
  }
}

PrinterChoice ChoosePrinter(Interpreter& in, const Opening& opening) {
  PrinterChoice choice{.isRaw = BeginsIgnoringCase(opening.path, "*windev*")};
  // Takes what follows the second asterisk: "*windev*Office" leaves "Office", and the options are
  // appended after a semicolon.
  const std::string text =
      opening.path.substr(opening.path.find('*', 1) + 1) + ";" + opening.options;
  std::string_view options = text;
  if (options.starts_with(';')) options.remove_prefix(1);
  const Selector selector = TakeSelector(options);
  if (BeginsIgnoringCase(options, "RAW")) {
    choice.isRaw = true;
    options.remove_prefix(3);
    if (options.starts_with(';')) options.remove_prefix(1);
  }
  // Filled on first use, so the server is asked at most once here, and not at all if nothing needs
  // a printer.
  std::optional<InstalledPrinters> known;
  const auto printers = [&]() -> const InstalledPrinters& {
    return known ? *known : known.emplace(in);
  };
  DevicesState& usual = DevicesOf(in);
  std::string name = selector.name;
  if (selector.kind == Selector::kAsk || selector.kind == Selector::kUsual) {
    // These settings stay in force, except for the file.
    usual.printing.file.clear();
    usual.printing.Apply(options);
    if (selector.kind == Selector::kAsk && usual.printing.file.empty())
      AskForPrinter(in, printers());
    choice.settings = usual.printing;
    name = usual.printer;
  } else {
    // For DEFAULT the name is still empty, which makes Find choose the default printer.
    choice.settings.Apply(options);
  }
  PrinterSettings& settings = choice.settings;
  // The settings file can map a printer to NUL:. Its output is discarded, unless the options name
  // a file.
  if (EqualIgnoringCase(NameMeantBy(in, name), kNowhere)) {
    choice.replacement = ReplacementFor(in, name);
    if (settings.file.empty()) settings.file = kNothing;
  }
  choice.onlyMeasures = opening.readOnly;
  // This question lists no printers; its answer is taken as the name of the file.
  if (settings.file.empty() && settings.printsToFile) {
    PrintQuestion question;
    if (!in.host->AskPrinter(question) || question.settings.empty())
      RaiseError(in, Error::NoFile, kCalledOff);
    settings.file = question.settings;
  }
  // Output to a file ends here, before a printer is looked up.
  if (!settings.file.empty()) return choice;
  const PrinterFacts& found = printers().Find(name);
  if (!found.takesJobs)
    RaiseError(in, Error::SystemCall, "The printer " + found.name + " doesn't accept jobs now");
  choice.printer = found.name;
  return choice;
}

}  // namespace vlt
