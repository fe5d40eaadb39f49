// The printers of the machine's print server, and what goes there.
#include <cups/cups.h>
#include <cups/pwg.h>

#include "base/encoding.h"
#include "devices/paper/library/cairo_sheet.h"

namespace vlt {
namespace {

// CUPS returns null for an option that isn't set; that becomes an empty text here.
std::string Text(const char* utf8) {
  return utf8 ? FromUtf8(utf8) : std::string();
}

// Owns the list that cupsGetDests allocates. What Find returns and the strings of a destination
// point into it, so they must not be used after this object is gone.
class Destinations {
 public:
  Destinations() : count_(cupsGetDests(&all_)) {}
  ~Destinations() { cupsFreeDests(count_, all_); }
  Destinations(const Destinations&) = delete;

  cups_dest_t* begin() const { return all_; }
  cups_dest_t* end() const { return all_ + count_; }
  cups_dest_t* Find(const std::string& name) const {
    return cupsGetDest(name.c_str(), nullptr, count_, all_);
  }

 private:
  // Must stay declared before count_: members are initialised in this order, and the call that
  // sets count_ also fills all_. The other way round, nullptr would overwrite the list.
  cups_dest_t* all_ = nullptr;
  int count_;
};

const char* Option(const cups_dest_t& destination, const char* name) {
  return cupsGetOption(name, destination.num_options, destination.options);
}

class SystemPaper : public Paper {
 public:
  // A question for a password would go to the terminal, into the middle of a form.
  SystemPaper() {
    // A null password makes CUPS give up the authentication, so the request fails instead of
    // waiting.
    cupsSetPasswordCB2([](const char*, http_t*, const char*, const char*,
                          void*) -> const char* { return nullptr; },
                       nullptr);
  }

  std::unique_ptr<Sheet> NewDocument(const std::string& file, Size page, int dotsPerInch) override {
    return std::make_unique<CairoSheet>(file, page, dotsPerInch);
  }
  std::unique_ptr<Sheet> NewPicture(Size pixels) override {
    return std::make_unique<CairoSheet>(pixels);
  }

  std::vector<PrinterFacts> Printers() override {
    std::vector<PrinterFacts> printers;
    // The loop keeps the temporary list alive until its end, and Text makes strings of their own
    // for the result.
    for (const cups_dest_t& destination : Destinations()) {
      // A printer that doesn't report this counts as accepting jobs.
      const char* accepts = Option(destination, "printer-is-accepting-jobs");
      printers.push_back({Text(destination.name), Text(Option(destination, "printer-info")),
                          destination.is_default != 0,
                          !accepts || std::string_view(accepts) != "false"});
    }
    return printers;
  }

  PrinterDetails Ask(const std::string& printer) override {
    PrinterDetails details;
    const Destinations all;
    cups_dest_t* destination = all.Find(printer);
    // Waits at most 5000 milliseconds for the connection. If the printer is unknown or can't be
    // reached, the caller gets the defaults of PrinterDetails.
    http_t* server = destination ? cupsConnectDest(destination, CUPS_DEST_FLAGS_NONE, 5000, nullptr,
                                                   nullptr, 0, nullptr, nullptr)
                                 : nullptr;
    if (!server) return details;
    cups_dinfo_t* info = cupsCopyDestInfo(server, destination);
    if (info) Describe(server, destination, info, details);
    cupsFreeDestInfo(info);
    httpClose(server);
    return details;
  }

  std::string Send(const PrintJob& job) override {
    const Destinations all;
    const cups_dest_t* destination = all.Find(job.printer);
    if (!destination) return "Nobody knows the printer " + job.printer;
    cups_option_t* options = nullptr;
    // cupsAddOption replaces an option of the same name, so the order decides: first the user's
    // settings, then those of the job, last the document format. If the user has set two-sided
    // printing and the job asks for one side, the job wins.
    int count = 0;
    // What the user has set for this printer counts where the program says nothing.
    for (int i = 0; i < destination->num_options; ++i) {
      const cups_option_t& own = destination->options[i];
      // Options such as printer-info and device-uri describe the printer and are no settings of a
      // job.
      if (!std::string_view(own.name).starts_with("printer-") &&
          !std::string_view(own.name).starts_with("device-"))
        count = cupsAddOption(own.name, own.value, count, &options);
    }
    for (const auto& [name, value] : job.options)
      count = cupsAddOption(name.c_str(), value.c_str(), count, &options);
    count = cupsAddOption("document-format", job.type.c_str(), count, &options);
    const int number = cupsPrintFile(job.printer.c_str(), job.file.c_str(),
                                     EncodeText(job.title, {}).c_str(), count, options);
    cupsFreeOptions(count, options);
    // Job numbers start at 1, and 0 means that the job was refused.
    return number > 0 ? std::string() : Text(cupsLastErrorString());
  }

 private:
  // Overwrites only what the printer tells, so that the defaults in details remain for the rest.
  // The attributes found belong to info, which is why their texts are copied and nothing is freed
  // here.
  static void Describe(http_t* server, cups_dest_t* destination, cups_dinfo_t* info,
                       PrinterDetails& details) {
    cups_size_t size;
    ipp_attribute_t* media = cupsFindDestDefault(server, destination, info, "media");
    const char* chosen = Option(*destination, "media");
    // The user's own choice of paper comes before the printer's default; with neither, name is
    // null and the size stays as it is.
    const char* name = chosen ? chosen : media ? ippGetString(media, 0, nullptr) : nullptr;
    if (name && cupsGetDestMediaByName(server, destination, info, name, 0, &size)) {
      // CUPS gives these in hundredths of a millimetre, as PrinterDetails wants them: A4 is 21000
      // by 29700.
      details.width = size.width;
      details.height = size.length;
      details.left = size.left;
      details.right = size.right;
      details.top = size.top;
      details.bottom = size.bottom;
    } else if (const pwg_media_t* known = name ? pwgMediaForPWG(name) : nullptr) {
      // The table of standard papers knows no margins, so those keep their default of 635.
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
      // Only the resolution across counts: 300 by 600 dots per inch gives 300. Values per
      // centimetre or below 72 are ignored.
      if (across >= 72 && unit == IPP_RES_PER_INCH) details.dotsPerInch = across;
    }
  }
};

}  // namespace
}  // namespace vlt

// LoadPaper looks this function up by its name at run time. C linkage keeps the name plain, and
// the visibility exports it even where the library hides its symbols by default.
extern "C" __attribute__((visibility("default"))) vlt::Paper* VltOpenPaper() {
  // Made at the first call and shared by all callers, who must not delete it.
  static vlt::SystemPaper paper;
  return &paper;
}
