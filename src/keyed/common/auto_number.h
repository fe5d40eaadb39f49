// Fields that the file numbers by itself.
#pragma once

#include <cstdint>
#include <string>

#include "keyed/common/key_builder.h"

namespace vlt {

// A record on its way into the file, with the bytes of one automatic segment in it.
class AutoField {
 public:
  // Widens a field that is too short for its segment. Error::Refused when it cannot be.
  AutoField(const KeySegment& segment, const KeyRules& rules, std::string& externalKey,
            std::string& data);

  // The number there; 0 asks for one. Error::ValueKind when it is no number, Error::Length when the
  // segment has a width that no number has.
  uint64_t Number() const;

  // False when the number has no room.
  bool Fill(uint32_t number);

 private:
  const KeySegment& segment_;
  char* bytes_;
};

}  // namespace vlt
