#include "platform/standard_streams.h"

#include <poll.h>
#include <unistd.h>

#include <cerrno>

#include "platform/os_error.h"

namespace vlt {

int WriteToStandardOutput(std::string_view bytes) {
  while (!bytes.empty()) {
    ssize_t n = write(STDOUT_FILENO, bytes.data(), bytes.size());
    if (n >= 0) {
      bytes.remove_prefix(static_cast<size_t>(n));
    } else if (errno == EAGAIN) {
      // Another program that has the same stream open has switched off its waiting.
      pollfd output = {STDOUT_FILENO, POLLOUT, 0};
      poll(&output, 1, -1);
    } else if (errno != EINTR) {
      return errno;
    }
  }
  return 0;
}

std::string StandardStreams::Read() {
  std::string bytes(1 << 16, '\0');
  for (;;) {
    ssize_t n = read(kInput, bytes.data(), bytes.size());
    if (n >= 0) {
      bytes.resize(static_cast<size_t>(n));
      return bytes;
    }
    pollfd input = {kInput, POLLIN, 0};
    if (errno == EAGAIN)
      poll(&input, 1, -1);
    else if (errno != EINTR)
      return {};
  }
}

void StandardStreams::Write(std::string_view bytes) {
  if (readerIsGone_) return;
  const int error = WriteToStandardOutput(bytes);
  readerIsGone_ = error == EPIPE;
  if (error != 0 && error != EPIPE) FailOs(error);
}

}  // namespace vlt
