// Automatic fields: key segments that the file numbers by itself.
#pragma once

#include <cstdint>
#include <string>

#include "keyed/common/key_builder.h"

namespace vlt {

// An automatic segment of a record that is about to be written.
class AutoField {
 public:
  // Widens the field if it is too short for the segment. Throws Error::Refused if that is impossible.
  AutoField(const KeySegment& segment, const KeyRules& rules, std::string& externalKey,
            std::string& data);

  // Returns the number in the segment; 0 asks for a new one. Throws Error::ValueKind if it is no number, Error::Length
  // if a binary segment has a width that no number has.
  uint64_t Number() const;

  // Returns false if the number doesn't fit.
  bool Fill(uint32_t number);

 private:
  const KeySegment& segment_;
  char* bytes_;
};

}  // namespace vlt
