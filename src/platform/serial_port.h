// Serial ports: the settings that people write for them, and bytes both ways without waiting.
//
// Settings are "9600,N,8,1": speed (of which two digits are enough: 96), parity (N, E, O, M, S), data bits
// and stop bits. A letter at the very end asks for flow control: X by characters, C or P by the line CTS,
// D by DSR.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/file.h"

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

class SerialPort {
 public:
  // The port's device file, which nobody else may have open. kOsInvalid for settings that it refuses.
  SerialPort(std::string_view device, const PortSettings& settings);
  ~SerialPort();
  SerialPort(const SerialPort&) = delete;
  SerialPort& operator=(const SerialPort&) = delete;

  int Descriptor() const { return file_.Descriptor(); }

  enum Answer { kNothing = -1, kBreak = -2, kLineError = -3 };
  int ReadByte();  // a byte, or what came in its place

  // Takes what fits into a queue of 512 bytes; the number of bytes taken.
  size_t Write(std::string_view bytes);
  size_t Queued() const;
  void SetBreak(bool on);

 private:
  bool NextRaw(unsigned char& byte);

  File file_;
  std::string input_;
  size_t next_ = 0;
};

}  // namespace vlt
