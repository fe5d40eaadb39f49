#include "platform/standard_streams.h"

#include <poll.h>
#include <unistd.h>

#include <cerrno>

#include "platform/os_error.h"

namespace vlt {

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
  while (!bytes.empty() && !readerIsGone_) {
    ssize_t n = write(STDOUT_FILENO, bytes.data(), bytes.size());
    if (n > 0) {
      bytes.remove_prefix(static_cast<size_t>(n));
    } else if (errno == EAGAIN) {
      pollfd output = {STDOUT_FILENO, POLLOUT, 0};
      poll(&output, 1, -1);
    } else if (errno == EPIPE) {
      readerIsGone_ = true;
    } else if (errno != EINTR) {
      FailOs();
    }
  }
}

}  // namespace vlt
