// Converts key definitions from and to strings, as programs write them:
//
//   20                            an external key of 20 bytes, beside the record: key 0
//   [2:1:8]                       8 bytes of field 2, beginning with its first one
//   20,["BYNAME":2:1:8:"DU"]+[KEY:1:4],[0:1:5]    all together
//
// A comma begins the next key, + the next segment of the same key. A segment consists of its key's name, the field (0:
// the whole record; KEY: the external key), the position where it begins, its length, and option letters:
//
//   U      unique                           D      descending
//   C L    upper, lower case                T      without accents
//   N K    if it has only pad characters, the record isn't in this key (K: only if the key has no
//          other segment); :hh gives the pad character
//   Z      ends at a zero byte              S      bytes reversed
//   -      with a sign                      + # I  numbered by the file: 001, "  1", binary
#pragma once

#include <string>
#include <string_view>

#include "keyed/definition.h"

namespace vlt {

// Throws Error::Syntax, Error::Range, Error::Length, Error::HexDigits or Error::Key, depending on what is wrong.
void ParseKeyDefinitions(std::string_view text, KeyedDefinition& definition);
std::string FormatKeyDefinitions(const KeyedDefinition& definition);

// Sets the options of a segment from their letters; its other parts are set already. `all` holds the keys up to the one
// that the segment belongs to.
void ParseSegmentOptions(std::string_view letters, const FileKeys& all, KeySegment& segment);

// Checks the keys of a new file as a whole: names must differ, lengths and positions must fit.
void CheckDefinition(const KeyedDefinition& definition);

}  // namespace vlt
