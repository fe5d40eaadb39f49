// The password of a keyed file, as an item of its named entries: values behind a length byte each.
//
//   "EXT"; an empty one; the lock, empty without a password; a check value (2) over "EXT", the lock
//   and the file's creation stamp, all but the last with their length bytes. Further values are kept.
//
// The lock holds nothing that the password could be read from:
//
//   0      0x01 programs with rights need no password; 0x02 the blocks are enciphered
//   1-4    rounds
//   5-20   salt
//   21-36  what PBKDF2 (HMAC-SHA256) makes of password, salt and rounds, from byte 32 on
//   37-    in enciphered files the key of the blocks, wrapped (RFC 3394) by its first 32 bytes; and,
//          where programs with rights need no password, once more by what the installation's key
//          gives in place of the password
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

struct FileLock {
  bool rightsSuffice = false;  // instead of the password
  bool isEnciphered = false;
  std::string bytes;  // as stored

  // With a new key for the blocks where they are to be enciphered. Error::Refused when programs with
  // rights are to open them and the installation has no key.
  static FileLock Make(std::string_view password, bool rightsSuffice, bool isEnciphered,
                       std::string_view installationKey, std::string& blockKey);

  // Error::Access when these are no such bytes.
  explicit FileLock(std::string_view stored);

  // True when it opens; blockKey is empty in a file that isn't enciphered.
  bool OpenByPassword(std::string_view password, std::string& blockKey) const;
  bool OpenByRights(std::string_view installationKey, std::string& blockKey) const;

 private:
  std::string KeyFrom(std::string_view secret) const;
};

constexpr std::string_view kPasswordTag = "\3EXT";  // the item begins so

// The lock of an item, empty when the file has no password. Error::Access when the check value is
// another file's.
std::string_view LockOf(std::string_view item, uint32_t stamp);

// The item with a new lock; of an earlier one the other values stay.
std::string PasswordItem(std::string_view earlier, std::string_view lock, uint32_t stamp);

}  // namespace vlt
