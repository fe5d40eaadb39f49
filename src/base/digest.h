// Message digests, by the numbers that programs know them by.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// 1 MD5, 2 MD4, 3 MD2, 4 SHA1, 6 RIPEMD160, each of the data alone; 7 HMAC of data and key with the
// digest of that number. Error::Range for any other, Error::NotAvailable where the crypto library
// lacks one.
std::string MessageDigest(int type, std::string_view data, std::string_view key = {},
                          int keyedType = 0);

}  // namespace vlt
