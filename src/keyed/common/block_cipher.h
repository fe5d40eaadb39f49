// Encrypts blocks: AES-256 in XTS mode over everything but the first 5 bytes (kind and number), with the block's number
// as the tweak. A block keeps its length.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "keyed/common/block.h"

namespace vlt {

class BlockCipher {
 public:
  static constexpr size_t kKeySize = 64;

  explicit BlockCipher(std::string_view key);

  static bool Covers(BlockKind kind) {
    return kind == BlockKind::kKeys || kind == BlockKind::kData;
  }

  void Encipher(const Block& block, char* to) { Run(block, to, true); }
  void Decipher(Block& block) { Run(block, block.bytes, false); }

 private:
  void Run(const Block& block, char* to, bool encipher);

  struct Free {
    void operator()(void* context) const;
  };
  std::unique_ptr<void, Free> encipher_, decipher_;
};

// Encrypts a string of any length with a key that is derived from the file's: 16 random bytes, then AES-256 in counter
// mode, beginning with them as the counter. So the journal reveals nothing of an encrypted file.
std::string EncipherText(std::string_view fileKey, std::string_view text);

}  // namespace vlt
