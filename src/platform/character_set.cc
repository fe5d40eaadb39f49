#include "platform/character_set.h"

#include <iconv.h>

#include <cerrno>
#include <cstdint>

namespace vlt {

std::optional<std::array<int32_t, 256>> SingleByteCharacters(const std::string& name) {
  const iconv_t converter = iconv_open("UTF-32LE", name.c_str());
  if (converter == reinterpret_cast<iconv_t>(-1)) return std::nullopt;
  std::optional<std::array<int32_t, 256>> characters(std::in_place);
  for (size_t i = 0; characters && i < characters->size(); ++i) {
    char byte = static_cast<char>(i), *from = &byte;
    int32_t character = -1;
    char* to = reinterpret_cast<char*>(&character);
    size_t left = 1, room = sizeof character;
    iconv(converter, nullptr, nullptr, nullptr, nullptr);
    if (iconv(converter, &from, &left, &to, &room) == static_cast<size_t>(-1)) character = -1;
    if (left && errno == EINVAL) {
      characters.reset();  // the first byte of several
    } else {
      iconv(converter, nullptr, nullptr, &to, &room);  // gets letters kept back for an accent
      (*characters)[i] = character;
    }
  }
  iconv_close(converter);
  return characters;
}

}  // namespace vlt
