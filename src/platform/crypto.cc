/*
 * Computes digests, HMACs and ciphers with OpenSSL, and MD2 with the functions of base/md2.h. Both
 * entry points first check the caller's number or name against what they support. OpenSSL then
 * works in one shared library context, created at the first use.
 */
#include "platform/crypto.h"

#include <algorithm>
#include <memory>

#include "base/error.h"
#include "base/md2.h"
#include "platform/openssl.h"

namespace vlt {
namespace {

constexpr int kMd2 = 3, kHmac = 7;

const char* DigestName(int type) {
  switch (type) {
    case 1:
      return "MD5";
    case 2:
      return "MD4";
    case 4:
      return "SHA1";
    case 5:
      Fail(Error::NotAvailable);
    case 6:
      return "RIPEMD160";
    default:
      Fail(Error::Range);
  }
}

// The old digests and ciphers are in a separate provider, which the library loads only on request.
OSSL_LIB_CTX* Library() {
  // Once a provider is loaded by hand, OpenSSL no longer adds the default one by itself, so both
  // are named. The static variable runs this once, even if several threads arrive together.
  static OSSL_LIB_CTX* const library = [] {
    OSSL_LIB_CTX* made = OSSL_LIB_CTX_new();
    OSSL_PROVIDER_load(made, "default");
    OSSL_PROVIDER_load(made, "legacy");
    return made;
  }();
  return library;
}

}  // namespace

std::string MessageDigest(int type, std::string_view data, std::string_view key, int keyedType) {
  // MD2 must branch off before DigestName(), which has no case for 3. Type 7 with keyedType 4 goes
  // on as HMAC with SHA1 and returns 20 raw bytes, not hex digits.
  if (type == kMd2) return Md2(data);
  if (type == kHmac && keyedType == kMd2) return KeyedMd2(key, data);
  unsigned char bytes[EVP_MAX_MD_SIZE];
  size_t length = 0;
  const char* name = DigestName(type == kHmac ? keyedType : type);
  bool done;
  // An empty view may hold a null pointer, which OpenSSL takes for a key that isn't given.
  if (type == kHmac)
    done = EVP_Q_mac(Library(), "HMAC", nullptr, name, nullptr, key.empty() ? "" : key.data(),
                     key.size(), reinterpret_cast<const unsigned char*>(data.data()), data.size(),
                     bytes, sizeof bytes, &length);
  else
    done = EVP_Q_digest(Library(), name, nullptr, data.data(), data.size(), bytes, &length);
  if (!done) Fail(Error::NotAvailable);
  return {reinterpret_cast<const char*>(bytes), length};
}

namespace {

constexpr std::string_view kCiphers[] = {
    "DES-CBC",     "DES-ECB",     "DES-CFB",      "DES-OFB",   "DES-EDE-CBC",  "DES-EDE",
    "DES-EDE-CFB", "DES-EDE-OFB", "DES-EDE3-CBC", "DES-EDE3",  "DES-EDE3-CFB", "DES-EDE3-OFB",
    "DESX-CBC",    "RC4",         "IDEA-CBC",     "IDEA-ECB",  "IDEA-CFB",     "IDEA-OFB",
    "RC2-CBC",     "RC2-ECB",     "RC2-CFB",      "RC2-OFB",   "BF-CBC",       "BF-ECB",
    "BF-CFB",      "BF-OFB",      "CAST5-CBC",    "CAST5-ECB", "CAST5-CFB",    "CAST5-OFB",
    "RC5-CBC",     "RC5-ECB",     "RC5-CFB",      "RC5-OFB",
};

const unsigned char* Bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

// Pads to the length that the cipher needs, since the library reads that many bytes in any case.
std::string Filled(std::string_view text, int wanted) {
  std::string filled(text);
  // The inner maximum keeps a negative length from becoming a huge size_t. Longer text isn't cut:
  // with 8 wanted, 5 bytes get three zeros, and 10 stay 10.
  filled.resize(std::max<size_t>(text.size(), std::max(wanted, 0)));
  return filled;
}

}  // namespace

std::string CipherNames() {
  std::string names;
  for (std::string_view name : kCiphers) names.append(names.empty() ? "" : ",").append(name);
  return names;
}

std::string Cipher(CipherDirection way, std::string_view name, std::string_view key,
                   std::optional<std::string_view> vector, std::string_view data) {
  if (std::find(std::begin(kCiphers), std::end(kCiphers), name) == std::end(kCiphers))
    Fail(Error::Component);
  std::unique_ptr<EVP_CIPHER, FreeOpenSsl> cipher(
      EVP_CIPHER_fetch(Library(), std::string(name).c_str(), nullptr));
  if (!cipher) Fail(Error::NotAvailable);

  std::unique_ptr<EVP_CIPHER_CTX, FreeOpenSsl> context(EVP_CIPHER_CTX_new());
  const int enciphers = way == CipherDirection::kEncipher;
  // Sets only cipher and direction, since the context can't report the lengths of key and vector
  // before it has a cipher. The second call adds those two.
  if (!EVP_CipherInit_ex(context.get(), cipher.get(), nullptr, nullptr, nullptr, enciphers))
    Fail(Error::ValueList);
  // Keys always have the full length of the cipher: a shorter one would give other results than
  // those that programs have stored.
  const std::string fullKey = Filled(key, EVP_CIPHER_CTX_get_key_length(context.get()));
  const std::string fullVector =
      Filled(vector.value_or(""), EVP_CIPHER_CTX_get_iv_length(context.get()));
  if (!EVP_CipherInit_ex(context.get(), nullptr, nullptr, Bytes(fullKey),
                         vector ? Bytes(fullVector) : nullptr, enciphers))
    Fail(Error::ValueList);

  // Padding is on by default, so enciphering can add up to a block: 16 bytes under BF-CBC give 16
  // from the update and 8 from the final call.
  std::string result(data.size() + EVP_MAX_BLOCK_LENGTH, '\0');
  auto* out = reinterpret_cast<unsigned char*>(result.data());
  int length = 0, last = 0;
  if (!EVP_CipherUpdate(context.get(), out, &length, Bytes(data), static_cast<int>(data.size())) ||
      !EVP_CipherFinal_ex(context.get(), out + length, &last))
    Fail(Error::ValueList);
  result.resize(length + last);
  return result;
}

}  // namespace vlt
