// The password of a keyed file, an item among its named entries. The item consists of values, each after a length byte:
//
//   "EXT"; an empty one; the lock, empty without a password; a check value (2) over "EXT", the lock
//   and the file's creation stamp, all but the last with their length bytes. Further values are kept.
//
// The lock contains nothing from which the password could be read:
//
//   0      0x01 the installation's own key opens it too; 0x02 the blocks are encrypted
//   1-4    rounds
//   5-20   salt
//   21-    for the password, and then for the installation's key if that opens the file too: the result
//          of PBKDF2 (HMAC-SHA256) with salt and rounds, from byte 32 on (16); in encrypted files
//          also the key of the blocks, wrapped (RFC 3394) with the first 32 bytes of that result (72)
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

class FileLock {
 public:
  // Throws Error::Access if these bytes are no lock.
  explicit FileLock(std::string_view stored);

  // Makes a lock, with a new key for the blocks if they are to be encrypted. If installationKey is empty, only the
  // password opens it.
  static FileLock Make(std::string_view password, std::string_view installationKey,
                       bool isEnciphered, std::string& blockKey);

  const std::string& Bytes() const { return bytes_; }

  // Return true if the secret opens the lock. blockKey is empty then if the file isn't encrypted.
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

constexpr std::string_view kPasswordTag = "\3EXT";  // the item begins with it

// Returns the lock in an item, empty if the file has no password. Throws Error::Access if the check value belongs to
// another file.
std::string_view LockOf(std::string_view item, uint32_t stamp);

// Returns the item with a new lock. The other values of an earlier item are kept.
std::string PasswordItem(std::string_view earlier, std::string_view lock, uint32_t stamp);

}  // namespace vlt
