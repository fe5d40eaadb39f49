// The machine's print server (CUPS): its printers, and the jobs that are sent to them.
#include <cups/cups.h>
#include <cups/pwg.h>
#include <langinfo.h>
#include <locale.h>

#include <algorithm>

#include "base/encoding.h"
#include "devices/print_backend/library/cairo_sheet.h"
#include "devices/print_backend/library/haru_document.h"

namespace vlt {
namespace {

using Cancel = Paper::Cancel;

// CUPS returns null for an option or attribute that is not there, which becomes an empty string
// here.
std::string Text(const char* utf8) {
  return utf8 ? FromUtf8(utf8) : std::string();
}

// The library keeps its settings per thread.
class Connection {
 public:
  // Keeps a reference to the cancel flag, which must outlive the connection. If connecting fails,
  // the list stays null with a count of 0: all() is then empty and Find() returns null, but
  // server() is null too and has to be checked before use.
  explicit Connection(const Cancel& cancel) : cancel_(cancel) {
    // A prompt for a password would appear on the terminal, in the middle of a form.
    cupsSetPasswordCB2([](const char*, http_t*, const char*, const char*,
                          void*) -> const char* { return nullptr; },
                       nullptr);
    // The limit is in milliseconds: 30 * 1000 = 30000. The 1 before it asks for a blocking
    // connection.
    server_ = httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1,
                           kPatience * 1000, nullptr);
    if (!server_) return;
    // Set before the printers are listed, so that a server that falls silent during the listing
    // can be given up as well.
    httpSetTimeout(server_, 1, GoesOn, this);
    count_ = cupsGetDests2(server_, &all_);
  }
  ~Connection() {
    cupsFreeDests(count_, all_);
    httpClose(server_);
  }
  // A copy would free the list and close the server twice, and the timeout callback holds the
  // address of this object.
  Connection(const Connection&) = delete;

  http_t* server() const { return server_; }
  // Tells a server that stayed silent from a call that was cancelled, so that callers can report
  // the right reason.
  bool IsSilent() const { return silentSeconds_ >= kPatience; }
  std::span<cups_dest_t> all() const { return {all_, static_cast<size_t>(count_)}; }
  // The result points into the list that this connection owns, so it must not be used after the
  // connection is gone.
  cups_dest_t* Find(const std::string& name) const {
    return cupsGetDest(EncodeText(name, {}).c_str(), nullptr, count_, all_);
  }

 private:
  static constexpr int kPatience = 30;  // seconds

  // Timeout callback: called after every second without data. Returns 0 to give up.
  static int GoesOn(http_t*, void* connection) {
    auto& self = *static_cast<Connection*>(connection);
    // The flag is tested first, so a cancelled wait adds no second. The count is not reset when
    // data arrives: it adds up over the whole connection. The 29th silent second still goes on,
    // the 30th gives up.
    return self.cancel_ == 0 && ++self.silentSeconds_ < kPatience;
  }

  const Cancel& cancel_;
  int silentSeconds_ = 0;
  http_t* server_ = nullptr;
  cups_dest_t* all_ = nullptr;
  int count_ = 0;
};

const char* Option(const cups_dest_t& destination, const char* name) {
  return cupsGetOption(name, destination.num_options, destination.options);
}

// The user's own settings of a printer, which apply where the program says nothing.
class Options {
 public:
  // CUPS lists facts about the printer, such as printer-info, among the same options. They are no
  // settings for a job and are left out.
  explicit Options(const cups_dest_t& destination) {
    for (int i = 0; i < destination.num_options; ++i) {
      const cups_option_t& own = destination.options[i];
      if (!std::string_view(own.name).starts_with("printer-") &&
          !std::string_view(own.name).starts_with("device-"))
        Add(own.name, own.value);
    }
  }
  ~Options() { cupsFreeOptions(count, all); }
  // A copy would free the same array twice.
  Options(const Options&) = delete;
  void Add(const std::string& name, const std::string& value) {
    // If the program names a tray, the user's default tray would override it under its older name.
    if (name == "media-col") count = cupsRemoveOption("InputSlot", count, &all);
    // CUPS may reallocate the array, so both the count and the pointer are updated. A name that is
    // already there gets the new value, so whatever is added last wins.
    count = cupsAddOption(name.c_str(), value.c_str(), count, &all);
  }

  int count = 0;
  cups_option_t* all = nullptr;
};

// Returns the paper size of the locale.
PrinterDetails UsualDetails() {
  PrinterDetails details;
  // Reads the user's locale from the environment without changing the locale of the process. If
  // that fails, the defaults of PrinterDetails stay.
  const locale_t here = newlocale(LC_PAPER_MASK, "", nullptr);
  if (!here) return details;
  const auto millimetres = [here](nl_item item) {
    // For these items, glibc returns the number itself in place of the pointer, so it must not be
    // read as a string.
    return static_cast<int>(reinterpret_cast<intptr_t>(nl_langinfo_l(item, here)));
  };
  // From millimetres to hundredths: 210 becomes 21000.
  details.width = millimetres(_NL_PAPER_WIDTH) * 100;
  details.height = millimetres(_NL_PAPER_HEIGHT) * 100;
  freelocale(here);
  return details;
}

// Overwrites only what the printer reports; the rest keeps the values that the caller has put into
// details. Needs a server and an info that are not null.
void Describe(http_t* server, cups_dest_t* destination, cups_dinfo_t* info,
              PrinterDetails& details) {
  cups_size_t size;
  ipp_attribute_t* media = cupsFindDestDefault(server, destination, info, "media");
  const char* chosen = Option(*destination, "media");
  // The user's own choice of paper goes before the printer's default. With neither, the size of
  // the locale stays.
  const char* name = chosen ? chosen : media ? ippGetString(media, 0, nullptr) : nullptr;
  if (name && cupsGetDestMediaByName(server, destination, info, name, 0, &size)) {
    details.width = size.width;
    details.height = size.length;
    details.left = size.left;
    details.right = size.right;
    details.top = size.top;
    details.bottom = size.bottom;
  } else if (const pwg_media_t* known = name ? pwgMediaForPWG(name) : nullptr) {
    // The printer doesn't know this name, but the standard table of paper sizes does. The table
    // has no margins, so those stay as they were.
    details.width = known->width;
    details.height = known->length;
  }
  if (ipp_attribute_t* trays = cupsFindDestSupported(server, destination, info, "media-source"))
    for (int i = 0; i < ippGetCount(trays); ++i)
      details.trays.push_back(Text(ippGetString(trays, i, nullptr)));
  if (ipp_attribute_t* dots =
          cupsFindDestDefault(server, destination, info, "printer-resolution")) {
    int down = 0;
    ipp_res_t unit = IPP_RES_PER_INCH;
    const int across = ippGetResolution(dots, 0, &down, &unit);
    // Letters are outlines: a coarser resolution would only make their positions less exact.
    if (unit == IPP_RES_PER_INCH) details.dotsPerInch = std::max(details.dotsPerInch, across);
  }
}

class SystemPaper : public Paper {
 public:
  std::unique_ptr<Sheet> NewDocument(ByteSink sink, Size page, double dotsPerInch) override {
    return std::make_unique<CairoSheet>(std::move(sink), page, dotsPerInch);
  }
  std::unique_ptr<Sheet> NewPicture(Size pixels) override {
    return std::make_unique<CairoSheet>(pixels);
  }
  std::unique_ptr<PdfDocument> NewPdf(const PdfOptions& options, ByteSink sink) override {
    return std::make_unique<HaruDocument>(options, std::move(sink));
  }

  PrinterList Printers(const Cancel& cancel) override {
    PrinterList list;
    const Connection connection(cancel);
    // The library doesn't mark the server's default printer for a user who has settings of their
    // own for any printer.
    const bool isMarked = std::ranges::any_of(connection.all(), &cups_dest_t::is_default);
    // Left empty when a printer is already marked, so that the comparison below can't mark a
    // second one.
    const std::string usual =
        isMarked || !connection.server() ? "" : Text(cupsGetDefault2(connection.server()));
    for (const cups_dest_t& destination : connection.all()) {
      const char* accepts = Option(destination, "printer-is-accepting-jobs");
      list.printers.push_back({Text(destination.name), Text(Option(destination, "printer-info")),
                               destination.is_default || Text(destination.name) == usual,
                               !accepts || std::string_view(accepts) != "false"});
    }
    if (connection.IsSilent()) list.failure = kSilent;
    return list;
  }

  PrinterDetails Ask(const std::string& printer, const Cancel& cancel) override {
    PrinterDetails details = UsualDetails();
    if (printer.empty()) return details;
    const Connection connection(cancel);
    cups_dest_t* destination = connection.Find(printer);
    // Stays null if the printer is unknown or the server gives no answer; the usual paper is
    // returned then.
    cups_dinfo_t* info = destination ? cupsCopyDestInfo(connection.server(), destination) : nullptr;
    if (info) Describe(connection.server(), destination, info, details);
    cupsFreeDestInfo(info);
    return details;
  }

  // Works in three steps: create a job, send its one document, and find out what became of it if
  // no answer came. A job that was created but failed is cancelled, so that it doesn't stay in the
  // queue.
  std::string Send(const PrintJob& job, const Cancel& cancel) override {
    const Connection connection(cancel);
    cups_dest_t* destination = connection.Find(job.printer);
    // The library keeps only its latest error, so this must be called right after the step that
    // failed, before another request replaces the text.
    const auto failure = [&] {
      return connection.IsSilent() ? kSilent : Text(cupsLastErrorString());
    };
    if (!connection.server()) return "There is no print server";
    if (!destination)
      return connection.IsSilent() ? kSilent
                                   : "The print server doesn't know the printer " + job.printer;
    // Options are added from weakest to strongest: the user's own, then the paper size of the job,
    // then those the program gave. Each replaces an earlier one of the same name.
    Options options(*destination);
    // For example, 21000 by 29700 gives iso_a4_210x297mm. A size of 0, or one the library can't
    // name, leaves the user's paper in force.
    if (const pwg_media_t* media =
            job.width > 0 && job.height > 0 ? pwgMediaForSize(job.width, job.height) : nullptr)
      options.Add("media", media->pwg);
    for (const auto& [name, value] : job.options) options.Add(name, value);

    cups_dinfo_t* info = cupsCopyDestInfo(connection.server(), destination);
    int number = 0;
    // The success codes of IPP end with this one, so the comparison also accepts a job for which
    // the server ignored or replaced some attributes.
    const bool isBegun = info && cupsCreateDestJob(connection.server(), destination, info, &number,
                                                   EncodeText(job.title, {}).c_str(), options.count,
                                                   options.all) <= IPP_STATUS_OK_EVENTS_COMPLETE;
    std::string reason = isBegun ? "" : failure();
    const Sent sent = isBegun ? SendFile(connection, destination, info, number, job) : Sent::kNo;
    if (isBegun && sent == Sent::kNo) reason = failure();
    // A lost answer doesn't prove a lost document: the server may have it already. Reporting a
    // failure then could make the user print it twice, so the server is asked first.
    if (sent == Sent::kHalf ||
        (sent == Sent::kUnknown && !HasDocument(*destination, number, cancel)))
      reason = "The connection to the print server was lost";
    // Uses the library's default connection, because the one above may be broken or still waiting
    // for an answer.
    if (isBegun && !reason.empty()) cupsCancelDestJob(CUPS_HTTP_DEFAULT, destination, number);
    cupsFreeDestInfo(info);
    return reason;
  }

 private:
  static inline const std::string kSilent = "The print server does not answer";

  // kNo: the server refused, and the library knows why. kHalf: the connection broke while data was
  // being written.
  enum class Sent { kNo, kHalf, kYes, kUnknown };  // kUnknown: the server has not answered

  static Sent SendFile(const Connection& connection, cups_dest_t* destination, cups_dinfo_t* info,
                       int number, const PrintJob& job) {
    http_t* const server = connection.server();
    // The last 1 marks this as the only document of the job. The server must say that it is ready
    // before data may follow.
    if (cupsStartDestDocument(server, destination, info, number, "document", job.type.c_str(), 0,
                              nullptr, 1) != HTTP_STATUS_CONTINUE)
      return Sent::kNo;
    // Reads blocks of 65536 bytes until one comes back empty. A file of 150000 bytes goes out as
    // 65536, 65536 and 18928.
    for (uint64_t offset = 0;;) {
      const std::string part = job.file->Read(offset, 65536);
      if (part.empty()) break;
      const http_status_t status = cupsWriteRequestData(server, part.data(), part.size());
      if (status != HTTP_STATUS_CONTINUE)
        return status == HTTP_STATUS_ERROR ? Sent::kHalf : Sent::kNo;
      offset += part.size();
    }
    // Without an answer, the library returns the status of the previous request.
    const ipp_status_t status = cupsFinishDestDocument(server, destination, info);
    if (httpGetStatus(server) != HTTP_STATUS_OK) return Sent::kUnknown;
    return status <= IPP_STATUS_OK_EVENTS_COMPLETE ? Sent::kYes : Sent::kNo;
  }

  // Asks over a new connection, since the old one gave no answer. If the question can't be asked
  // or brings no usable answer, the result is false, and Send treats the document as lost.
  static bool HasDocument(const cups_dest_t& destination, int number, const Cancel& cancel) {
    const Connection again(cancel);
    const char* const printer = Option(destination, "printer-uri-supported");
    if (!again.server() || !printer) return false;
    static constexpr const char* kWanted[] = {"number-of-documents", "job-state"};
    ipp_t* question = ippNewRequest(IPP_OP_GET_JOB_ATTRIBUTES);
    ippAddString(question, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, printer);
    ippAddInteger(question, IPP_TAG_OPERATION, IPP_TAG_INTEGER, "job-id", number);
    ippAddString(question, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr,
                 cupsUser());
    ippAddStrings(question, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "requested-attributes",
                  std::size(kWanted), nullptr, kWanted);
    // cupsDoRequest frees the question, so only the answer is left to delete.
    ipp_t* const answer = cupsDoRequest(again.server(), question, "/");
    ipp_attribute_t* const count = ippFindAttribute(answer, kWanted[0], IPP_TAG_INTEGER);
    ipp_attribute_t* const state = ippFindAttribute(answer, kWanted[1], IPP_TAG_ENUM);
    // The server may have deleted the document after printing it.
    const bool hasIt = (count && ippGetInteger(count, 0) > 0) ||
                       (state && ippGetInteger(state, 0) == IPP_JSTATE_COMPLETED);
    ippDelete(answer);
    return hasIt;
  }
};

}  // namespace
}  // namespace vlt

// The plain C name and the visibility let PaperOf find this function by name at run time. The
// library owns the object, so callers must not delete it.
extern "C" __attribute__((visibility("default"))) vlt::Paper* VltOpenPaper() {
  static vlt::SystemPaper paper;
  return &paper;
}
