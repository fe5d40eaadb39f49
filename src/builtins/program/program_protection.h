// Programs with a password: they run, but can't be listed or changed until it is entered.
//
// This only hides the listing and is no encryption: a program must run without its password, so its
// file contains everything that is needed to read it. The constants of these functions are part of
// the file format and never change.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

inline constexpr size_t kDigestSize = 8;
inline constexpr int kScramblings = 4;  // variants of the cipher, see header byte 112

std::string PasswordDigest(std::string_view password);  // Requires: a password that isn't empty.

// The digest as stored in the header, mixed with the time and the random number there.
std::string MaskDigest(std::string_view digest, std::string_view time, std::string_view random);
std::string UnmaskDigest(std::string_view masked, std::string_view time, std::string_view random);

// The cipher of one program file, initialised from its header. It has a state: the bytes must pass
// through it in their order.
class Scrambler {
 public:
  Scrambler(std::string_view header, std::string_view digest);
  void Scramble(std::string& bytes);
  void Unscramble(std::string& bytes);

 private:
  using Table = std::array<uint8_t, 256>;

  void Prepare(uint8_t start, uint8_t step);

  Table forward_, backward_;
  std::array<uint8_t, 8> steps_{};
  std::array<uint8_t, 8> row_{};
  uint8_t mix_ = 0;
  int position_;
};

}  // namespace vlt
