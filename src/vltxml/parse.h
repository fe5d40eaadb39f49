// Parses a document into a tree.
//
// The parser opens no other file than the DTD that the DOCTYPE names, and that only if it is in the
// document's folder or below. A document may come from an untrusted source, and must not make this
// machine read other files or connect to addresses.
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
  // Reads the bytes from an offset on. Returns fewer than asked for only at the end.
  std::function<size_t(uint64_t at, char* to, size_t room)> read;
  std::string folder;              // of the document, as the system names it; empty: no DTD is read
  const char* encoding = nullptr;  // if set, it overrides what the document declares
};

struct Parsed {
  Tree tree;
  Index root = 0;
  Encoding encoding;
};

Parsed Parse(const Source& source);

}  // namespace vlt::xml
