// Message digests (hashes) and ciphers, by the numbers and names that programs use.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vlt {

// Returns a digest. The types 1 MD5, 2 MD4, 3 MD2, 4 SHA1 and 6 RIPEMD160 use only the data. Type 7
// is the HMAC of data and key, with the digest `keyedType`. Throws Error::Range for any other type,
// and Error::NotAvailable if the crypto library lacks the digest.
std::string MessageDigest(int type, std::string_view data, std::string_view key = {},
                          int keyedType = 0);

enum class CipherDirection { kEncipher, kDecipher };

// Encrypts or decrypts by the name of a cipher, such as "BF-CBC". Key and initialisation vector are
// padded with zeros if the cipher needs longer ones. Throws Error::Component if the name is
// unknown, Error::NotAvailable if the crypto library lacks the cipher, and Error::ValueList if it
// refuses the key or the data.
std::string Cipher(CipherDirection way, std::string_view name, std::string_view key,
                   std::optional<std::string_view> vector, std::string_view data);
std::string CipherNames();  // separated by commas

}  // namespace vlt
