// Builds the keys of a record, and converts a program's KEY= to the form in which keys are stored, and back.
//
// A stored key consists of its segments, each padded to its length. All keys but key 0, and key 0 with the option
// kSequence, end in 4 bytes that tell equal keys apart. In a file that doesn't pad its keys, these 4 bytes stand
// directly after the content of the last segment; the padding comes after them and doesn't count for the length.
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
  int separator = -1;  // between the fields of a record; -1: fields describe themselves
  bool padded = false;
  // Earlier versions took numbers of 8 bytes for empty fields, and old files have keys that were built that way.
  bool oldNumbers = false;
};

// Returns each character of a record once, the last one first. Each of them may be the separator that the record's
// writer has used: WRITE ends a record with it, WRITE RECORD doesn't. At the end comes a character that the record lacks:
// a program with another separator may have built a key, and took the record for a single field.
std::string PossibleSeparators(std::string_view data);

// Returns the field of a record that a segment is taken from; null data if the record ends before it.
std::string_view SegmentField(const KeySegment& segment, const KeyRules& rules,
                              const RecordView& record);

// If the built key is empty, the record is not in this key.
void BuildKey(const FileKey& definition, const KeyRules& rules, const RecordView& record,
              std::optional<uint32_t> suffix, KeyValue& key);

// The meaning of a key that a program gives: that of a record, or a place in the order. At the end of a place, $FF$
// comes after all letters; in a record's key it is the letter y with diaeresis, whose capital comes before others.
enum class KeyUse { kMatch, kPlace };

// Converts the first `length` bytes of a program's key to the stored form.
void ConvertKey(const FileKey& definition, KeyValue& key, uint32_t length, KeyUse use);

// Returns a stored key in the form that the key functions return to programs.
std::string KeyText(const FileKey& definition, const KeyRules& rules, const char* stored,
                    bool hasSuffix);

// Returns true if a key comes after `end` in the order of its tree; both are given as programs see them. Segments that
// `end` doesn't reach don't count: "B" comes after "A", but "A" and "1" don't.
bool IsKeyBeyond(const FileKey& definition, std::string_view key, std::string_view end);

// Joins the parts of a KEY= that has several: each is padded to its segment, except in the last segment of the key.
// Parts beyond the key's segments are ignored.
std::string JoinKeyParts(const FileKey& definition, const std::vector<std::string_view>& parts);

}  // namespace vlt
