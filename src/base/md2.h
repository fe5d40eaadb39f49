// MD2, a hash function of 1989 that current libraries no longer have. Programs may still need it to
// recognise strings that they once hashed.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

std::string Md2(std::string_view text);                             // 16 bytes
std::string KeyedMd2(std::string_view key, std::string_view text);  // HMAC with MD2

}  // namespace vlt
