// Reads a document's text into a tree.
//
// By itself it opens nothing but the DTD that the DOCTYPE names, and that only where it lies beside the
// document or below: a document comes from anybody, and must not make this system read other files or
// call addresses.
#pragma once

#include <cstdint>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "vltxml/encoding.h"
#include "vltxml/tree.h"

namespace vlt::xml {

// Says what is wrong with a document, and where.
struct ParseError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct Source {
  // Gives the bytes from a place on, fewer than asked for only at the end.
  std::function<size_t(uint64_t at, char* to, size_t room)> read;
  std::string folder;              // of the file, as the system names it; empty: no DTD is read
  const char* encoding = nullptr;  // whatever the text says of itself
};

struct Parsed {
  Tree tree;
  Index root = 0;
  Encoding encoding;
};

Parsed Parse(const Source& source);

}  // namespace vlt::xml
