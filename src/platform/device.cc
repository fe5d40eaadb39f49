/*
 * Reads and writes serial ports and pipes without blocking. Settings parsed from text become a
 * terminal mode, which the constructor applies and the destructor replaces by the earlier one.
 * Input passes through a buffer, from which ReadByte() takes single bytes and decodes the marks
 * that the mode makes the driver insert, so the two must agree. Output to a port is limited by
 * what its driver still holds.
 */
#include "platform/device.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>

#include "base/text.h"

namespace vlt {
namespace {

constexpr size_t kOutputQueue = 512;

struct Speed {
  int baud;
  speed_t code;
};
constexpr Speed kSpeeds[] = {
    {110, B110},     {150, B150},       {300, B300},       {600, B600},       {1200, B1200},
    {2400, B2400},   {4800, B4800},     {9600, B9600},     {19200, B19200},   {38400, B38400},
    {57600, B57600}, {115200, B115200}, {230400, B230400}, {460800, B460800}, {921600, B921600},
};

// The whole text must be a number that fits: "96x", an empty text and an overflow give nullopt.
std::optional<int> ParseInteger(std::string_view text) {
  int value = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return value;
}

// 96 stands for 9600, as 11 does for 110.
const Speed* FindSpeed(int number) {
  for (const Speed& speed : kSpeeds)
    if (speed.baud == number) return &speed;
  // The table must stay in ascending order, since the first match counts: 11 begins both 110 and
  // 115200.
  for (const Speed& speed : kSpeeds)
    if (number >= 10 && number < 100 &&
        std::to_string(speed.baud).starts_with(std::to_string(number)))
      return &speed;
  return nullptr;
}

tcflag_t DataBits(int bits) {
  return bits == 5 ? CS5 : bits == 6 ? CS6 : bits == 7 ? CS7 : CS8;
}

termios ModeFor(const PortSettings& settings, termios mode) {
  // This must come first, because it clears PARMRK and IXON, which are set below.
  cfmakeraw(&mode);
  mode.c_cflag &= ~(CSIZE | CSTOPB | PARENB | PARODD | CMSPAR | CRTSCTS);
  mode.c_cflag |= CREAD | CLOCAL | HUPCL | DataBits(settings.dataBits);
  if (settings.stopBits == 2) mode.c_cflag |= CSTOPB;
  // Mark and space parity are the odd and even settings with CMSPAR added: M sets PARODD, S
  // doesn't.
  if (settings.parity != 'N') mode.c_cflag |= PARENB;
  if (settings.parity == 'O' || settings.parity == 'M') mode.c_cflag |= PARODD;
  if (settings.parity == 'M' || settings.parity == 'S') mode.c_cflag |= CMSPAR;
  // Breaks and damaged bytes come marked among the others: FF 00 and the byte; FF itself comes twice.
  mode.c_iflag |= PARMRK;
  if (settings.parity != 'N') mode.c_iflag |= INPCK;
  if (settings.flow == PortSettings::Flow::kCharacters) mode.c_iflag |= IXON | IXOFF;
  if (settings.flow == PortSettings::Flow::kLines) mode.c_cflag |= CRTSCTS;
  mode.c_cc[VSTART] = 17;
  mode.c_cc[VSTOP] = 19;
  const Speed* speed = FindSpeed(settings.speed);
  cfsetspeed(&mode, speed ? speed->code : B9600);
  return mode;
}

bool AwaitsWriter(int descriptor) {
  struct stat status;
  if (fstat(descriptor, &status) != 0 || !S_ISFIFO(status.st_mode)) return false;
  pollfd pipe = {descriptor, POLLIN, 0};
  // With no writer so far, poll() reports nothing and returns 0. After the last writer has closed,
  // it reports a hangup and returns 1.
  return poll(&pipe, 1, 0) == 0;
}

}  // namespace

// Takes speed, parity, data bits and stop bits, then a letter for flow control. "96,e,7,2,x" gives
// 9600, E, 7, 2 and kCharacters. An empty field keeps its default, and a value out of range makes
// the whole text invalid.
std::optional<PortSettings> ParsePortSettings(std::string_view text) {
  PortSettings settings;
  text = TrimRight(text);
  char letter = text.empty() ? 0 : MapByte(text.back(), kUpperCase);
  // The flow letter is cut off before the fields are counted, so it may follow any of them, as in
  // "9600,x".
  if (std::string_view("XCPD").find(letter) != std::string_view::npos && letter) {
    settings.flow = letter == 'X' ? PortSettings::Flow::kCharacters : PortSettings::Flow::kLines;
    text.remove_suffix(1);
    while (!text.empty() && (text.back() == ',' || text.back() == ' ')) text.remove_suffix(1);
  }
  for (int field = 0; auto part = NextDelimitedToken(text, ','); ++field) {
    if (part->empty()) continue;
    if (field == 1) {
      settings.parity = MapByte(part->front(), kUpperCase);
      if (part->size() != 1 || std::string_view("NEOMS").find(settings.parity) == part->npos)
        return std::nullopt;
      continue;
    }
    std::optional<int> number = ParseInteger(*part);
    const Speed* speed = number && field == 0 ? FindSpeed(*number) : nullptr;
    if (speed) {
      settings.speed = speed->baud;
    } else if (field == 2 && number && *number >= 5 && *number <= 8) {
      settings.dataBits = *number;
    } else if (field == 3 && number && (*number == 1 || *number == 2)) {
      settings.stopBits = *number;
    } else {
      return std::nullopt;
    }
  }
  return settings;
}

bool Device::HasSettings(const File& file) {
  termios mode;
  // tcgetsid() fails for a terminal that doesn't control this process, so a port passes. The
  // terminal of the process's own session is refused.
  return tcgetattr(file.Descriptor(), &mode) == 0 && tcgetsid(file.Descriptor()) != getsid(0);
}

Device::Device(File file, const std::optional<PortSettings>& settings) : file_(std::move(file)) {
  const int flags = fcntl(Descriptor(), F_GETFL);
  if (flags < 0 || fcntl(Descriptor(), F_SETFL, flags | O_NONBLOCK) != 0) FailOs();
  if (!settings) return;
  // The old mode is kept before anything changes, as the destructor restores it and takes a null
  // pointer to mean that there is nothing to restore.
  before_ = std::make_unique<termios>();
  if (tcgetattr(Descriptor(), before_.get()) != 0) FailOs();
  termios mode = ModeFor(*settings, *before_);
  if (tcsetattr(Descriptor(), TCSANOW, &mode) != 0) FailOs();
}

Device::~Device() {
  if (!before_) return;
  tcsetattr(Descriptor(), TCSANOW, before_.get());
  // Lowering DTR tells the other side that the connection is over. It has to happen here, while
  // the descriptor is still open.
  int lines = TIOCM_DTR;
  ioctl(Descriptor(), TIOCMBIC, &lines);
}

bool Device::NextRaw(unsigned char& byte) {
  if (next_ == input_.size()) {
    input_.resize(512);
    next_ = 0;
    const ssize_t count = read(Descriptor(), input_.data(), input_.size());
    // Saved at once, since the calls in AwaitsWriter() may overwrite errno.
    const int error = errno;
    // After a failed or empty read the buffer has size 0, equal to next_, so the next call reads
    // again.
    input_.resize(count > 0 ? static_cast<size_t>(count) : 0);
    // A port whose peer has gone returns an error. A pipe that no program has opened for writing
    // yet returns the same as one that all writers have closed.
    if ((count == 0 && !AwaitsWriter(Descriptor())) || (count < 0 && error == EIO)) ended_ = true;
    if (count < 0 && error != EIO && error != EAGAIN && error != EINTR) FailOs(error);
    if (count <= 0) return false;
  }
  byte = static_cast<unsigned char>(input_[next_++]);
  return true;
}

int Device::ReadByte() {
  unsigned char byte;
  if (!NextRaw(byte)) return ended_ ? kEnd : kNothing;
  // Only a port marks its input; from a pipe, FF is plain data. On a port, FF FF gives the byte
  // FF, FF 00 00 gives kBreak, and FF 00 41 gives kLineError.
  if (byte != 0xFF || !IsPort()) return byte;
  unsigned char mark, damaged;
  if (!NextRaw(mark) || mark == 0xFF) return 0xFF;
  if (!NextRaw(damaged)) return kLineError;
  return damaged == 0 ? kBreak : kLineError;
}

size_t Device::Queued() const {
  int queued = 0;
  return IsPort() && ioctl(Descriptor(), TIOCOUTQ, &queued) == 0 ? static_cast<size_t>(queued) : 0;
}

// May take only a part, or nothing if the device is busy; the caller has to offer the rest again.
// With 500 bytes queued at a port, at most 12 more are accepted.
size_t Device::Write(std::string_view bytes) {
  if (IsPort()) {
    const size_t queued = Queued();
    if (queued >= kOutputQueue) return 0;
    bytes = bytes.substr(0, kOutputQueue - queued);
  }
  const ssize_t count = write(Descriptor(), bytes.data(), bytes.size());
  if (count >= 0) return static_cast<size_t>(count);
  if (errno != EAGAIN && errno != EINTR) FailOs();
  return 0;
}

void Device::SetBreak(bool on) {
  if (IsPort() && ioctl(Descriptor(), on ? TIOCSBRK : TIOCCBRK) != 0) FailOs();
}

}  // namespace vlt
