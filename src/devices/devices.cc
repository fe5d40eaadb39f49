/*
 * Gives an interpreter its page channels and the PRINTER statement, and keeps the state that
 * devices and connections share. RegisterDevices adds the channel kinds, which name the function
 * that opens a channel. DevicesOf and NetworkOf create their state at the first call, so it
 * doesn't exist before something asks for it.
 */
#include "devices/devices.h"

#include "devices/network_state.h"
#include "devices/pdf/pdf.h"
#include "devices/printer/printer.h"
#include "devices/state.h"

namespace vlt {
namespace {

constinit const ChannelKind kPrinterKind = {.names = {"*winprt*", "*windev*"},
                                            .open = OpenPrinter,
                                            .code = {15, 1, 'W'},
                                            .fact = PrinterFact,
                                            .takesRecordSize = true,
                                            .isDevice = true,
                                            .hasPage = true};
// Differs from kPrinterKind only in its name and in the function that opens it.
constinit const ChannelKind kBitmapKind = {.names = {"*bitmap*"},
                                           .open = OpenBitmap,
                                           .code = {15, 1, 'W'},
                                           .fact = PrinterFact,
                                           .takesRecordSize = true,
                                           .isDevice = true,
                                           .hasPage = true};

}  // namespace

// Later calls return the same object, so its count of pages goes on from channel to channel.
DevicesState& DevicesOf(Interpreter& in) {
  if (!in.devicesState) in.devicesState = std::make_shared<DevicesState>();
  return *in.devicesState;
}

NetworkState& NetworkOf(Interpreter& in) {
  if (!in.networkState) in.networkState = std::make_shared<NetworkState>();
  return *in.networkState;
}

void RegisterDevices(Interpreter& in) {
  RegisterPdf(in);
  RegisterPrinterStatement(in);
  AddChannelKind(in, kPrinterKind);
  AddChannelKind(in, kBitmapKind);
}

}  // namespace vlt
