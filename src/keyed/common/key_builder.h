// From a record to its keys, from a program's KEY= to the form in which keys are stored, and back.
//
// A stored key is made of its segments one after the other, each filled to its length. All keys but
// key 0 end in 4 bytes that tell equal ones apart. In a file that doesn't pad its keys these 4
// bytes stand right behind what the last segment holds; the fill comes after them and doesn't count
// for the length.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "keyed/common/key_definition.h"
#include "keyed/common/key_tree.h"

namespace vlt {

constexpr uint32_t kKeySuffix = 4;

struct RecordView {
  std::string_view externalKey;
  std::string_view data;
};

struct KeyRules {
  int separator = -1;  // between the fields of a record; -1: fields that describe themselves
  bool padded = false;
  // Numbers of 8 bytes were once taken for empty fields, and their keys stand in old files.
  bool oldNumbers = false;
};

// Each character of a record once, the last one first. Any of them can be the separator that its writer has used: WRITE
// ends a record with it, WRITE RECORD doesn't.
std::string PossibleSeparators(std::string_view data);

// The field of a record that a segment is taken from; null data when the record ends before it.
std::string_view SegmentField(const KeySegment& segment, const KeyRules& rules,
                              const RecordView& record);

// An empty key stands for a record that is not in this key.
void BuildKey(const FileKey& definition, const KeyRules& rules, const RecordView& record,
              std::optional<uint32_t> suffix, KeyValue& key);

// What a program means by a key that it names: that of a record, or a place in the order. At the end of a place $FF$
// comes after all letters; in a record's key it is the letter y with diaeresis, whose capital comes before others.
enum class KeyUse { kMatch, kPlace };

// Brings the first bytes of a program's key into the stored form, and those of a stored one back:
// every step is its own reverse, but for folded letters.
void ConvertKey(const FileKey& definition, KeyValue& key, uint32_t length, KeyUse use);

// What the key functions answer for a stored key.
std::string KeyText(const FileKey& definition, const KeyRules& rules, const char* stored,
                    bool hasSuffix);

// Whether a key comes behind another text in the order in which its tree has them, both as programs see
// them. Segments that `end` doesn't reach don't count: behind "A" comes "B", but not "A" and "1".
bool IsKeyBeyond(const FileKey& definition, std::string_view key, std::string_view end);

// Several parts of a KEY=: each fills a segment but the last, which counts with its own bytes.
// Parts beyond the key's segments are ignored.
std::string JoinKeyParts(const FileKey& definition, const std::vector<std::string_view>& parts);

}  // namespace vlt
