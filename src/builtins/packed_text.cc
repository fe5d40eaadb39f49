#include "builtins/packed_text.h"

#include <zlib.h>

#include "base/error.h"

namespace vlt {

std::string Deflate(std::string_view text) {
  uLongf length = compressBound(text.size());
  std::string packed(length, '\0');
  if (compress(reinterpret_cast<Bytef*>(packed.data()), &length,
               reinterpret_cast<const Bytef*>(text.data()), text.size()) != Z_OK)
    Fail(Error::SystemCall);
  packed.resize(length);
  return packed;
}

std::optional<std::string> Inflate(std::string_view packed, size_t limit) {
  z_stream stream{};
  if (inflateInit(&stream) != Z_OK) return std::nullopt;
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
  stream.avail_in = static_cast<uInt>(packed.size());
  std::string text;
  char piece[16384];
  int state = Z_OK;
  while (state == Z_OK && text.size() <= limit) {
    stream.next_out = reinterpret_cast<Bytef*>(piece);
    stream.avail_out = sizeof piece;
    state = inflate(&stream, Z_NO_FLUSH);
    text.append(piece, sizeof piece - stream.avail_out);
  }
  inflateEnd(&stream);
  if (state != Z_STREAM_END && text.size() <= limit) return std::nullopt;
  return text;
}

}  // namespace vlt
