// Key definitions as people write them, and back.
//
//   20                            a key of 20 bytes beside the record: key 0
//   [2:1:8]                       8 bytes of field 2 from its first one on
//   20,["BYNAME":2:1:8:"DU"]+[KEY:1:4],[0:1:5]    all together
//
// A comma begins the next key, + the next segment of one. A segment: its key's name, the field (0:
// the whole record; KEY: the key beside it), where it begins, its length, option letters:
//
//   U      no two records with this key     D      descending
//   C L    capital, small letters           T      without accents
//   N K    only pad characters: not in this key, or an empty key; :hh gives the character
//   Z      ends at a zero byte              S      bytes reversed
//   -      with a sign                      + # I  numbered by the file: 001, "  1", binary
#pragma once

#include <string>
#include <string_view>

#include "keyed/definition.h"

namespace vlt {

// Error::Syntax, Error::Range, Error::Length, Error::HexDigits or Error::Key says what is wrong.
void ParseKeyDefinitions(std::string_view text, KeyedDefinition& definition);
std::string FormatKeyDefinitions(const KeyedDefinition& definition);

// The option letters of one segment, whose other parts are set. `all` holds the keys before it; the
// segment belongs to the last one.
void ParseSegmentOptions(std::string_view letters, const FileKeys& all, KeySegment& segment);

// What a new file asks of its keys as a whole: names that differ, lengths and places that fit.
void CheckDefinition(const KeyedDefinition& definition);

}  // namespace vlt
