// Programs with a password: they run, but can neither be listed nor changed before it is given.
//
// This protects a listing from being read, not a secret: a program must run without its password,
// so all that is needed to read it stands in its file. The constants behind these functions belong
// to the file format and never change.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

inline constexpr size_t kDigestSize = 8;
inline constexpr int kScramblings = 4;  // variants, see header byte 112

std::string PasswordDigest(std::string_view password);  // of a text that is not empty

// The digest as it stands in the header, mixed with the time and the random number there.
std::string MaskDigest(std::string_view digest, std::string_view time, std::string_view random);
std::string UnmaskDigest(std::string_view masked, std::string_view time, std::string_view random);

// The cipher of one program file, set up from its header. Bytes go through it in their order.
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
