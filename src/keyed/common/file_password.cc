#include "keyed/common/file_password.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <memory>

#include "base/bytes.h"
#include "base/crc.h"
#include "base/error.h"
#include "keyed/common/block_cipher.h"

namespace vlt {
namespace {

constexpr uint32_t kRounds = 100000;
constexpr uint32_t kMostRounds = 10000000;
constexpr size_t kSalt = 5;
constexpr size_t kSaltSize = 16;
constexpr size_t kCheck = 21;
constexpr size_t kCheckSize = 16;
constexpr size_t kWrapped = 37;
constexpr size_t kWrappedSize = BlockCipher::kKeySize + 8;
constexpr size_t kWrappingKey = 32;

enum LockFlags : char { kRightsSuffice = 0x01, kEnciphered = 0x02 };

unsigned char* Bytes(std::string& text) {
  return reinterpret_cast<unsigned char*>(text.data());
}
const unsigned char* Bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

std::string Derive(std::string_view password, std::string_view salt, uint32_t rounds) {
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

// Wraps a key by another one, or takes it out again. Empty when it isn't by that one.
std::string Wrap(std::string_view key, std::string_view by, bool wrap) {
  std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> context(EVP_CIPHER_CTX_new(),
                                                                     EVP_CIPHER_CTX_free);
  EVP_CIPHER_CTX_set_flags(context.get(), EVP_CIPHER_CTX_FLAG_WRAP_ALLOW);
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

FileLock::FileLock(std::string_view stored) : bytes(stored) {
  if (bytes.size() < kWrapped) Fail(Error::Access);
  rightsSuffice = bytes[0] & kRightsSuffice;
  isEnciphered = bytes[0] & kEnciphered;
  size_t keys = isEnciphered ? rightsSuffice ? 2 : 1 : 0;
  if (bytes.size() != kWrapped + keys * kWrappedSize || ReadBig<uint32_t>(&bytes[1]) > kMostRounds)
    Fail(Error::Access);
}

FileLock FileLock::Make(std::string_view password, bool rightsSuffice, bool isEnciphered,
                        std::string_view installationKey, std::string& blockKey) {
  if (isEnciphered && rightsSuffice && installationKey.empty()) Fail(Error::Refused);
  std::string bytes(1, static_cast<char>((rightsSuffice ? kRightsSuffice : 0) |
                                         (isEnciphered ? kEnciphered : 0)));
  AppendBig<uint32_t>(bytes, kRounds);
  std::string salt = Random(kSaltSize);
  std::string key = Derive(password, salt, kRounds);
  bytes += salt + key.substr(kWrappingKey);
  blockKey.clear();
  if (isEnciphered) {
    blockKey = Random(BlockCipher::kKeySize);
    bytes += Wrap(blockKey, key, true);
    if (rightsSuffice) bytes += Wrap(blockKey, Derive(installationKey, salt, kRounds), true);
  }
  return FileLock(bytes);
}

std::string FileLock::KeyFrom(std::string_view secret) const {
  return Derive(secret, std::string_view(bytes).substr(kSalt, kSaltSize),
                ReadBig<uint32_t>(&bytes[1]));
}

bool FileLock::OpenByPassword(std::string_view password, std::string& blockKey) const {
  std::string_view stored = bytes;
  std::string key = KeyFrom(password);
  blockKey.clear();
  if (stored.substr(kCheck, kCheckSize) != std::string_view(key).substr(kWrappingKey)) return false;
  if (isEnciphered) blockKey = Wrap(stored.substr(kWrapped, kWrappedSize), key, false);
  return !isEnciphered || !blockKey.empty();
}

bool FileLock::OpenByRights(std::string_view installationKey, std::string& blockKey) const {
  blockKey.clear();
  if (!rightsSuffice || !isEnciphered) return rightsSuffice;
  if (installationKey.empty()) return false;
  std::string_view wrapped = std::string_view(bytes).substr(kWrapped + kWrappedSize);
  blockKey = Wrap(wrapped, KeyFrom(installationKey), false);
  return !blockKey.empty();
}

std::string_view LockOf(std::string_view item, uint32_t stamp) {
  ItemParts parts = Split(item);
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
  if (!earlier.empty()) item += Split(earlier).rest;
  return item;
}

}  // namespace vlt
