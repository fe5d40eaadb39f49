/*
 * Makes and opens the lock of a keyed file, and packs it into the item that stores it. Make
 * derives a key from each secret with a common salt, stores the key's tail as a check and, for
 * enciphered files, wraps the block key with its head. Open repeats the derivation with the salt
 * and rounds found in the lock, and compares the tail before it unwraps anything. LockOf and
 * PasswordItem handle the item around the lock, whose checksum ties it to the file's stamp.
 */
#include "keyed/common/file_password.h"

#include <memory>

#include "base/bytes.h"
#include "base/crc.h"
#include "base/error.h"
#include "keyed/common/block_cipher.h"
#include "platform/openssl.h"

namespace vlt {
namespace {

constexpr uint32_t kRounds = 100000;
constexpr uint32_t kMostRounds = 10000000;
constexpr size_t kSalt = 5;
constexpr size_t kSaltSize = 16;
constexpr size_t kWays = 21;
constexpr size_t kCheckSize = 16;
constexpr size_t kWrappedSize = BlockCipher::kKeySize + 8;
constexpr size_t kWrappingKey = 32;

enum LockFlags : char { kByInstallation = 0x01, kEnciphered = 0x02 };

unsigned char* Bytes(std::string& text) {
  return reinterpret_cast<unsigned char*>(text.data());
}
const unsigned char* Bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

std::string Derive(std::string_view password, std::string_view salt, uint32_t rounds) {
  // 48 bytes: the first 32 wrap the block key, the last 16 are the check. Only the check may be
  // stored.
  std::string key(kWrappingKey + kCheckSize, '\0');
  if (!PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()), Bytes(salt),
                         static_cast<int>(salt.size()), static_cast<int>(rounds), EVP_sha256(),
                         static_cast<int>(key.size()), Bytes(key)))
    Fail(Error::NotAvailable);
  return key;
}

std::string Random(size_t size) {
  std::string bytes(size, '\0');
  if (RAND_bytes(Bytes(bytes), static_cast<int>(size)) != 1) Fail(Error::NotAvailable);
  return bytes;
}

// Wraps a key with another one, or unwraps it. Returns an empty string if it was wrapped with a different one.
std::string Wrap(std::string_view key, std::string_view by, bool wrap) {
  std::unique_ptr<EVP_CIPHER_CTX, FreeOpenSsl> context(EVP_CIPHER_CTX_new());
  // OpenSSL refuses wrap ciphers in a context without this flag.
  EVP_CIPHER_CTX_set_flags(context.get(), EVP_CIPHER_CTX_FLAG_WRAP_ALLOW);
  // Wrapping adds 8 bytes and unwrapping removes 8, so this is room enough for both; the true
  // length is set below.
  std::string result(key.size() + 16, '\0');
  int length = 0;
  if (!EVP_CipherInit_ex(context.get(), EVP_aes_256_wrap(), nullptr, Bytes(by), nullptr, wrap) ||
      EVP_CipherUpdate(context.get(), Bytes(result), &length, Bytes(key),
                       static_cast<int>(key.size())) <= 0)
    return {};
  result.resize(static_cast<size_t>(length));
  return result;
}

struct ItemParts {
  std::string_view lock, check, rest;
};

ItemParts Split(std::string_view item) {
  auto take = [&item] {
    // Without the cast, a length above 127 would be negative where char is signed. An empty item
    // fails below, as even length 0 needs its own byte.
    size_t length = item.empty() ? 0 : static_cast<unsigned char>(item[0]);
    if (item.size() < length + 1) Fail(Error::Access);
    std::string_view value = item.substr(1, length);
    item.remove_prefix(length + 1);
    return value;
  };
  take();
  take();
  ItemParts parts;
  parts.lock = take();
  parts.check = take();
  parts.rest = item;
  return parts;
}

// The stamp is part of the checksum but not of the item, so the caller must supply the same one
// when writing and reading.
std::string CheckValue(std::string_view lock, uint32_t stamp) {
  std::string checked(kPasswordTag);
  checked += static_cast<char>(lock.size());
  checked += lock;
  AppendBig<uint32_t>(checked, stamp);
  std::string value;
  AppendBig<uint16_t>(value, Crc16Update(checked));
  return value;
}

}  // namespace

size_t FileLock::Ways() const {
  return bytes_[0] & kByInstallation ? 2 : 1;
}

size_t FileLock::WaySize() const {
  return kCheckSize + (bytes_[0] & kEnciphered ? kWrappedSize : 0);
}

FileLock::FileLock(std::string_view stored) : bytes_(stored) {
  // The minimum is tested first because Ways, WaySize and the rounds read from those bytes. A lock
  // with one way and no block key has 21 + 16 = 37 bytes. The limit on rounds bounds the time that
  // Open can take.
  if (bytes_.size() < kWays || bytes_.size() != kWays + Ways() * WaySize() ||
      ReadBig<uint32_t>(&bytes_[1]) > kMostRounds)
    Fail(Error::Access);
}

FileLock FileLock::Make(std::string_view password, std::string_view installationKey,
                        bool isEnciphered, std::string& blockKey) {
  std::string bytes(1, static_cast<char>((installationKey.empty() ? 0 : kByInstallation) |
                                         (isEnciphered ? kEnciphered : 0)));
  AppendBig<uint32_t>(bytes, kRounds);
  std::string salt = Random(kSaltSize);
  bytes += salt;
  blockKey = isEnciphered ? Random(BlockCipher::kKeySize) : "";
  // The order fixes the way numbers: 0 for the password, 1 for the installation's key. An empty
  // password adds no entry, so the constructor then throws because of the size.
  for (std::string_view secret : {password, installationKey}) {
    if (secret.empty()) continue;
    std::string key = Derive(secret, salt, kRounds);
    bytes += key.substr(kWrappingKey);
    if (isEnciphered) bytes += Wrap(blockKey, key, true);
  }
  return FileLock(bytes);
}

bool FileLock::Open(std::string_view secret, size_t way, std::string& blockKey) const {
  std::string_view stored = bytes_;
  std::string_view its = stored.substr(kWays + way * WaySize(), WaySize());
  std::string key =
      Derive(secret, stored.substr(kSalt, kSaltSize), ReadBig<uint32_t>(stored.data() + 1));
  // Cleared before the comparison, so a wrong secret leaves no earlier key with the caller.
  blockKey.clear();
  if (its.substr(0, kCheckSize) != std::string_view(key).substr(kWrappingKey)) return false;
  if (its.size() == kCheckSize) return true;
  blockKey = Wrap(its.substr(kCheckSize), key, false);
  return !blockKey.empty();
}

std::string_view LockOf(std::string_view item, uint32_t stamp) {
  ItemParts parts = Split(item);
  // Without a lock the check value is ignored. The result points into the caller's item.
  if (!parts.lock.empty() && parts.check != CheckValue(parts.lock, stamp)) Fail(Error::Access);
  return parts.lock;
}

std::string PasswordItem(std::string_view earlier, std::string_view lock, uint32_t stamp) {
  std::string item(kPasswordTag);
  item += '\0';
  item += static_cast<char>(lock.size());
  item += lock;
  std::string check = CheckValue(lock, stamp);
  item += static_cast<char>(check.size());
  item += check;
  // The rest still has its length bytes, so it is appended as it is. Split would throw on an empty
  // item.
  if (!earlier.empty()) item += Split(earlier).rest;
  return item;
}

}  // namespace vlt
