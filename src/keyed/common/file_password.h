// The password of a keyed file, as an item of its named entries: values behind a length byte each.
//
//   "EXT"; an empty one; the lock, empty without a password; a check value (2) over "EXT", the lock
//   and the file's creation stamp, all but the last with their length bytes. Further values are kept.
//
// The lock holds nothing that the password could be read from:
//
//   0      0x01 the installation's own key opens it too; 0x02 the blocks are enciphered
//   1-4    rounds
//   5-20   salt
//   21-    for the password, and behind that for the installation's key where that opens it too: what
//          PBKDF2 (HMAC-SHA256) makes of it with salt and rounds, from byte 32 on (16); in enciphered
//          files the key of the blocks, wrapped (RFC 3394) by the first 32 of those bytes (72)
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

class FileLock {
 public:
  // Error::Access when these are no such bytes.
  explicit FileLock(std::string_view stored);

  // With a new key for the blocks where they are to be enciphered. Without a key of the installation
  // only the password opens it.
  static FileLock Make(std::string_view password, std::string_view installationKey,
                       bool isEnciphered, std::string& blockKey);

  const std::string& Bytes() const { return bytes_; }

  // True when it opens; blockKey is empty in a file that isn't enciphered.
  bool OpenByPassword(std::string_view password, std::string& blockKey) const {
    return Open(password, 0, blockKey);
  }
  bool OpenByInstallation(std::string_view key, std::string& blockKey) const {
    return !key.empty() && Ways() > 1 && Open(key, 1, blockKey);
  }

 private:
  size_t Ways() const;
  size_t WaySize() const;
  bool Open(std::string_view secret, size_t way, std::string& blockKey) const;

  std::string bytes_;
};

constexpr std::string_view kPasswordTag = "\3EXT";  // the item begins so

// The lock of an item, empty when the file has no password. Error::Access when the check value is
// another file's.
std::string_view LockOf(std::string_view item, uint32_t stamp);

// The item with a new lock; of an earlier one the other values stay.
std::string PasswordItem(std::string_view earlier, std::string_view lock, uint32_t stamp);

}  // namespace vlt
