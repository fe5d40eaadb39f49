// Devices that text goes to and comes from: serial ports, printers, whatever stands under a name in
// /dev. Nothing here waits.
//
// The settings of a serial port are "9600,N,8,1": speed (of which two digits are enough: 96), parity (N, E,
// O, M, S), data bits and stop bits. A letter at the very end asks for flow control: X by characters, C or P
// by the line CTS, D by DSR (which Linux does by CTS too).
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/file.h"

struct termios;

namespace vlt {

struct PortSettings {
  enum class Flow { kNone, kCharacters, kLines };
  int speed = 9600;
  char parity = 'N';
  int dataBits = 8;
  int stopBits = 1;
  Flow flow = Flow::kNone;
};
std::optional<PortSettings> ParsePortSettings(std::string_view text);

class Device {
 public:
  // Whether an open file is a terminal line with settings, but not the one that this process runs in.
  static bool HasSettings(const File& file);

  // Takes over an open file. kOsInvalid for settings that the port refuses; it gets its old ones back
  // at the end.
  explicit Device(File file, const std::optional<PortSettings>& settings = std::nullopt);
  ~Device();
  Device(const Device&) = delete;
  Device& operator=(const Device&) = delete;

  int Descriptor() const { return file_.Descriptor(); }
  bool IsPort() const { return before_ != nullptr; }

  enum Answer { kNothing = -1, kBreak = -2, kLineError = -3, kEnd = -4 };
  int ReadByte();  // a byte, or what came in its place

  // Takes what fits, of a port into a queue of 512 bytes; the number of bytes taken.
  size_t Write(std::string_view bytes);
  size_t Queued() const;  // on their way to the port
  void SetBreak(bool on);

 private:
  bool NextRaw(unsigned char& byte);

  File file_;
  std::unique_ptr<termios> before_;  // of a port
  std::string input_;
  size_t next_ = 0;
  bool ended_ = false;
};

}  // namespace vlt
