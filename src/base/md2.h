// A digest of 1989 by which programs may still know their texts. Today's libraries have it no longer.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

std::string Md2(std::string_view text);                             // 16 bytes
std::string KeyedMd2(std::string_view key, std::string_view text);  // the same as HMAC

}  // namespace vlt
