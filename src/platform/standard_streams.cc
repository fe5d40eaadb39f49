/*
 * Moves bytes through the standard streams and hides partial writes, interrupted calls and
 * non-blocking descriptors from callers. StandardStreams and WriteToStandardOutput wait as long as
 * it takes. StreamLine instead takes both streams over for a connection in both directions: its
 * Write also reads, Receive collects the bytes in received_, and Read hands them out.
 */
#include "platform/standard_streams.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <cerrno>
#include <iostream>
#include <utility>

#include "base/terminal_text.h"
#include "platform/os_error.h"

namespace vlt {

int WriteToStandardOutput(std::string_view bytes) {
  while (!bytes.empty()) {
    ssize_t n = write(STDOUT_FILENO, bytes.data(), bytes.size());
    if (n >= 0) {
      bytes.remove_prefix(static_cast<size_t>(n));
    } else if (errno == EAGAIN) {
      // Another program that has the same stream open has made it non-blocking.
      pollfd output = {STDOUT_FILENO, POLLOUT, 0};
      poll(&output, 1, -1);
    } else if (errno != EINTR) {
      return errno;
    }
  }
  return 0;
}

bool IsTerminal(int stream) {
  return isatty(stream) != 0;
}

std::string ForPeople(std::string_view text, int stream) {
  return IsTerminal(stream) ? WithoutControls(text, "?") : std::string(text);
}

void WriteToStandardError(std::string_view text) {
  std::cerr << ForPeople(text, STDERR_FILENO);
}

namespace {

class StreamLine : public TerminalLine {
 public:
  // The copies get numbers from 3 on, so replacing descriptors 0 and 1 below doesn't affect them.
  // dup2 leaves the new 0 and 1 without the close-on-exec flag, so commands inherit them.
  StreamLine()
      : input_(fcntl(STDIN_FILENO, F_DUPFD_CLOEXEC, 3)),
        output_(fcntl(STDOUT_FILENO, F_DUPFD_CLOEXEC, 3)) {
    if (input_ < 0 || output_ < 0) FailOs();
    for (int stream : {input_, output_})
      fcntl(stream, F_SETFL, fcntl(stream, F_GETFL) | O_NONBLOCK);
    const int nothing = open("/dev/null", O_RDONLY | O_CLOEXEC);
    dup2(nothing, STDIN_FILENO);
    close(nothing);
    dup2(STDERR_FILENO, STDOUT_FILENO);
  }
  ~StreamLine() override {
    close(input_);
    close(output_);
  }

  int Input() const override { return input_; }
  // Bytes that came before the end are still to be read, so the line isn't gone until Read has
  // taken them.
  bool IsGone() const override { return isGone_ && received_.empty(); }
  std::string Read() override {
    Receive();
    return std::exchange(received_, {});
  }

  // Also reads, to avoid a deadlock: the peer may be writing, too, and not read before we do. Its
  // messages also show that it is still there.
  void Write(std::string_view bytes) override {
    while (!bytes.empty() && !isGone_) {
      const ssize_t sent = write(output_, bytes.data(), bytes.size());
      if (sent >= 0) {
        bytes.remove_prefix(static_cast<size_t>(sent));
      } else if (errno == EAGAIN) {
        pollfd both[] = {{output_, POLLOUT, 0}, {input_, POLLIN, 0}};
        // Gives up after 25 seconds in which neither direction moves, or once more than 32 MiB
        // wait unread.
        isGone_ = poll(both, 2, kPatience) == 0 || received_.size() > kMostReceived;
        if (both[1].revents) Receive();
      } else if (errno != EINTR) {
        isGone_ = true;
      }
    }
  }

 private:
  static constexpr int kPatience = 25'000;  // milliseconds
  static constexpr size_t kMostReceived = size_t{32} << 20;

  void Receive() {
    char bytes[65536];
    const ssize_t count = read(input_, bytes, sizeof bytes);
    if (count > 0) received_.append(bytes, static_cast<size_t>(count));
    isGone_ |= count == 0 || (count < 0 && errno != EAGAIN && errno != EINTR);
  }

  const int input_, output_;
  std::string received_;
  bool isGone_ = false;
};

}  // namespace

std::unique_ptr<TerminalLine> TakeStandardStreams() {
  return std::make_unique<StreamLine>();
}

std::string StandardStreams::Read() {
  std::string bytes(1 << 16, '\0');
  for (;;) {
    ssize_t n = read(kInput, bytes.data(), bytes.size());
    // 0 bytes, the end of the input, become an empty string; so do failures other than EAGAIN and
    // EINTR.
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
  // Once true, the flag stays so, because the early return skips this assignment. Callers get no
  // error for a closed pipe, only ReaderIsGone().
  readerIsGone_ = error == EPIPE;
  if (error != 0 && error != EPIPE) FailOs(error);
}

}  // namespace vlt
