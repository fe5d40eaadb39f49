// Devices that programs write to and read from: serial ports, printers, everything that has a name
// in /dev. Nothing here waits.
//
// The settings of a serial port are "9600,N,8,1": speed (its first two digits are enough: 96),
// parity (N, E, O, M, S), data bits and stop bits. A letter at the very end asks for flow control:
// X by characters, C or P by the line CTS, D by DSR (for which Linux uses CTS, too).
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
  // Returns true if an open file is a terminal line with settings, but not the one in which this process runs.
  static bool HasSettings(const File& file);

  // Takes over an open file. Throws kOsInvalid if the port refuses the settings. The destructor
  // restores the port's old settings.
  explicit Device(File file, const std::optional<PortSettings>& settings = std::nullopt);
  ~Device();
  Device(const Device&) = delete;
  Device& operator=(const Device&) = delete;

  int Descriptor() const { return file_.Descriptor(); }
  bool IsPort() const { return before_ != nullptr; }

  enum Answer { kNothing = -1, kBreak = -2, kLineError = -3, kEnd = -4 };
  int ReadByte();  // returns a byte, or an Answer

  // Writes as much as fits (for a port, into a queue of 512 bytes), and returns the number of bytes written.
  size_t Write(std::string_view bytes);
  size_t Queued() const;  // bytes that the port has not sent yet
  void SetBreak(bool on);

 private:
  bool NextRaw(unsigned char& byte);

  File file_;
  std::unique_ptr<termios> before_;  // old settings of a port
  std::string input_;
  size_t next_ = 0;
  bool ended_ = false;
};

}  // namespace vlt
