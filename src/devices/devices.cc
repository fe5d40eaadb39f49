#include "devices/devices.h"

#include "devices/pdf/pdf.h"
#include "devices/printer/printer.h"

namespace vlt {
namespace {

constinit const ChannelKind kPrinterKind = {.names = {"*winprt*", "*windev*"},
                                            .open = OpenPrinter,
                                            .code = {15, 1, 'W'},
                                            .takesRecordSize = true,
                                            .isDevice = true,
                                            .hasPage = true};
constinit const ChannelKind kBitmapKind = {.names = {"*bitmap*"},
                                           .open = OpenBitmap,
                                           .code = {15, 1, 'W'},
                                           .takesRecordSize = true,
                                           .isDevice = true,
                                           .hasPage = true};

}  // namespace

void RegisterDevices(Interpreter& in) {
  RegisterPdf(in);
  AddChannelKind(in, kPrinterKind);
  AddChannelKind(in, kBitmapKind);
}

}  // namespace vlt
