#include "devices/tcp/network_error.h"

#include <algorithm>
#include <iterator>

#include "core/ports.h"
#include "platform/os_error.h"

namespace vlt {
namespace {

constexpr int kFirstNumber = 10000;

struct Known {
  int osNumber, shown;
  Error error;
};

constexpr Known kKnown[] = {
    {32, 10058, Error::EndOfFile},    // written to after the end
    {100, 10048, Error::SystemCall},  // the port is in use
    {101, 10049, Error::NoFile},      // no address of this machine
    {106, 10053, Error::EndOfFile},   // aborted
    {107, 10061, Error::NoFile},      // refused
    {108, 10054, Error::EndOfFile},   // reset
    {110, 10065, Error::EndOfFile},   // no route to the host
    {116, 10050, Error::EndOfFile},   // the network is down
    {118, 10051, Error::EndOfFile},   // no route to the network
    {119, 10055, Error::SystemCall},  // no buffer space
    {126, 10057, Error::EndOfFile},   // not connected
    {138, 10060, Error::EndOfFile},   // no answer
};

}  // namespace

Error NoteNetworkError(Interpreter& in, int osNumber, int socket, std::string_view peer) {
  const auto known = std::ranges::find(kKnown, osNumber, &Known::osNumber);
  const bool isKnown = known != std::end(kKnown);
  const int shown = isKnown ? known->shown : kFirstNumber + osNumber;
  const Error error = isKnown ? known->error : Error::SystemCall;
  const std::string text =
      "[TCP][Winsock]Error status:" + std::to_string(shown) + " (" + std::to_string(socket) + ":" +
      std::string(peer.empty() ? "<Unk>" : peer) + ") " + OsErrorText(osNumber);
  in.host->Log(text);
  in.errors.texts.NoteLibrary(error, text);
  return error;
}

}  // namespace vlt
