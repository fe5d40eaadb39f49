/*
 * Maps a digest number to an algorithm name and lets OpenSSL compute the digest in one call, plain
 * or as HMAC, within a library context of its own. Numbers without a name and failed calls leave
 * by exception, so a returned string is a complete digest.
 */
#include "base/digest.h"

#include <openssl/evp.h>
#include <openssl/provider.h>

#include "base/error.h"

namespace vlt {
namespace {

constexpr int kHmac = 7;

const char* DigestName(int type) {
  switch (type) {
    case 1:
      return "MD5";
    case 2:
      return "MD4";
    case 3:
      return "MD2";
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

// The old digests live in a provider of their own, which the library loads only when asked.
OSSL_LIB_CTX* Library() {
  // Built on the first call, once even if threads race for it, and kept until the process ends.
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
  unsigned char bytes[EVP_MAX_MD_SIZE];
  size_t length = 0;
  // HMAC can't be nested: a keyedType of 7 reaches the default case and throws Error::Range.
  const char* name = DigestName(type == kHmac ? keyedType : type);
  bool done;
  if (type == kHmac)
    done = EVP_Q_mac(Library(), "HMAC", nullptr, name, nullptr, key.empty() ? "" : key.data(),
                     key.size(), reinterpret_cast<const unsigned char*>(data.data()), data.size(),
                     bytes, sizeof bytes, &length);
  else
    done = EVP_Q_digest(Library(), name, nullptr, data.data(), data.size(), bytes, &length);
  if (!done) Fail(Error::NotAvailable);
  return {reinterpret_cast<const char*>(bytes), length};
}

}  // namespace vlt
