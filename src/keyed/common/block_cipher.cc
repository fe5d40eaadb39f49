/*
 * Enciphers and deciphers blocks of a keyed file, and enciphers single texts for the journal. A
 * BlockCipher loads its key once into two OpenSSL contexts, one for each direction; after that,
 * Run sets only the tweak for each block. The contexts are changed by every call, so one object
 * can't serve two threads at once. EncipherText is independent of them and makes its own key and
 * context.
 */
#include "keyed/common/block_cipher.h"

#include "base/error.h"
#include "platform/openssl.h"

namespace vlt {
namespace {

constexpr uint32_t kPlain = 5;

const unsigned char* Bytes(const char* text) {
  return reinterpret_cast<const unsigned char*>(text);
}

EVP_CIPHER_CTX* Context(void* context) {
  return static_cast<EVP_CIPHER_CTX*>(context);
}

}  // namespace

void BlockCipher::Free::operator()(void* context) const {
  EVP_CIPHER_CTX_free(Context(context));
}

BlockCipher::BlockCipher(std::string_view key)
    : encipher_(EVP_CIPHER_CTX_new()), decipher_(EVP_CIPHER_CTX_new()) {
  // 0 prepares deciphering, 1 enciphering. The size is tested first, as OpenSSL reads 64 bytes of
  // key without knowing how many there are.
  for (int forth : {0, 1})
    if (key.size() != kKeySize ||
        !EVP_CipherInit_ex(Context(forth ? encipher_.get() : decipher_.get()), EVP_aes_256_xts(),
                           nullptr, Bytes(key.data()), nullptr, forth))
      Fail(Error::NotAvailable);
}

void BlockCipher::Run(const Block& block, char* to, bool encipher) {
  EVP_CIPHER_CTX* context = Context(encipher ? encipher_.get() : decipher_.get());
  unsigned char tweak[16] = {};
  // The number stays readable in the enciphered block, so deciphering finds the same tweak.
  std::memcpy(tweak, block.bytes + 1, 4);
  // Decipher works in place, where source and target are the same bytes.
  std::memmove(to, block.bytes, kPlain);
  int length = static_cast<int>(block.size - kPlain), done = 0;
  if (!EVP_CipherInit_ex(context, nullptr, nullptr, nullptr, tweak, -1) ||
      !EVP_CipherUpdate(context, reinterpret_cast<unsigned char*>(to + kPlain), &done,
                        Bytes(block.bytes + kPlain), length) ||
      done != length)
    Fail(Error::Damaged);
}

std::string EncipherText(std::string_view fileKey, std::string_view text) {
  constexpr std::string_view kPurpose = "journal";
  constexpr size_t kCount = 16;
  unsigned char key[EVP_MAX_MD_SIZE];
  // Hashing the purpose with the file's key gives the 32 bytes that AES-256 needs, and a key other
  // than the file's own.
  const std::string source = std::string(kPurpose) + std::string(fileKey);
  std::string entry(kCount + text.size(), '\0');
  auto* bytes = reinterpret_cast<unsigned char*>(entry.data());
  const std::unique_ptr<EVP_CIPHER_CTX, FreeOpenSsl> context(EVP_CIPHER_CTX_new());
  int done = 0;
  if (!EVP_Digest(source.data(), source.size(), key, nullptr, EVP_sha256(), nullptr) ||
      RAND_bytes(bytes, kCount) != 1 ||
      !EVP_EncryptInit_ex(context.get(), EVP_aes_256_ctr(), nullptr, key, bytes) ||
      !EVP_EncryptUpdate(context.get(), bytes + kCount, &done, Bytes(text.data()),
                         static_cast<int>(text.size())))
    Fail(Error::NotAvailable);
  return entry;
}

}  // namespace vlt
