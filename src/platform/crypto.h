// Message digests and ciphers, by the numbers and names that programs know them by.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vlt {

// 1 MD5, 2 MD4, 3 MD2, 4 SHA1, 6 RIPEMD160, each of the data alone; 7 HMAC of data and key with the
// digest of that number. Error::Range for any other, Error::NotAvailable where the crypto library
// lacks one.
std::string MessageDigest(int type, std::string_view data, std::string_view key = {},
                          int keyedType = 0);

enum class CipherWay { kEncipher, kDecipher };

// A cipher by its name, such as "BF-CBC". Key and vector are filled up with zeros where the cipher
// wants more. Error::Component for an unknown name, Error::NotAvailable where the crypto library
// lacks the cipher, Error::ValueList when it refuses key or data.
std::string Cipher(CipherWay way, std::string_view name, std::string_view key,
                   std::optional<std::string_view> vector, std::string_view data);
std::string CipherNames();  // joined by commas

}  // namespace vlt
