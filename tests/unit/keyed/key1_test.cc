// The bytes of "key]" files.
#include <gtest/gtest.h>

#include "keyed/keyed_file.h"
#include "platform/scratch.h"

namespace vlt {
namespace {

KeyedDefinition WithExternalKey(uint32_t keyLength, uint32_t recordSize) {
  KeyedDefinition d;
  d.format = KeyedFormat::kKey1;
  d.keys = {WholeExternalKey(keyLength)};
  d.externalKeyLength = keyLength;
  d.recordSize = recordSize;
  d.separator = kUsualSeparator;
  return d;
}

struct Expected {
  uint64_t offset;
  const char* hex;
};

void ExpectBytes(const std::string& name, std::initializer_list<Expected> places) {
  File file = File::Open(name, Access::kRead);
  for (const Expected& place : places) {
    std::string wanted = place.hex, found;
    for (unsigned char c : file.Read(place.offset, (wanted.size() + 1) / 3)) {
      char text[4];
      snprintf(text, sizeof text, found.empty() ? "%02X" : " %02X", c);
      found += text;
    }
    EXPECT_EQ(found, wanted) << "at " << place.offset;
  }
}

class Key1Test : public ScratchFolder {
 protected:
  std::unique_ptr<KeyedFile> Open() { return files_.Open(File::Open(name_)); }

  std::string name_ = "data";
  KeyedFiles files_;
};

TEST_F(Key1Test, EqualSlots) {
  files_.Create(name_, WithExternalKey(4, 20));
  ExpectBytes(name_, {{0, "5B 56 6C 74 6B 65 79 5D 00 14"},
                      {18, "00 04"},
                      {28, "00 00 02 00 00 00 0A 00"},
                      {104, "00 FF 00 04 FF"},
                      {240, "01 40"}});
  EXPECT_EQ(Open()->Write({.key = "AB"}, "xy\x8A"), KeyedAnswer::kDone);
  ExpectBytes(name_, {{2560,
                       "02 41 42 00 00 00 03 78 79 8A 00 00 00 00 00 00 00 00 00 00 00 00 "
                       "00 00 00 00 00"},
                      {512,
                       "FE 00 00 02 00 02 FF FF F6 00 02 41 42 00 00 00 00 00 00 FF FF FF FF "
                       "FF"},
                      {14, "00 00 00 01"},
                      {28, "00 00 00 00 00 00 0A 1B 01 00 00 00 00 00 02 00"},
                      {249, "00 00 00 01 01 00"}});
  EXPECT_EQ(File::Open(name_).Size(), 2587u);
  EXPECT_EQ(Open()->Remove({.key = "AB"}), KeyedAnswer::kDone);
  ExpectBytes(name_, {{2560, "FF 00 00 00 00"},
                      {14, "00 00 00 00"},
                      {24, "00 00 0A 00 00 00 02 00"},
                      {36, "02 00 00 00 00 00 00 00"},
                      {253, "02 00"}});
}

TEST_F(Key1Test, RecordsInBlocks) {
  KeyedDefinition definition = WithExternalKey(4, 20);
  definition.anyLength = true;
  files_.Create(name_, definition);
  EXPECT_EQ(Open()->Write({.key = "AB"}, "xy\x8A"), KeyedAnswer::kDone);
  ExpectBytes(name_, {{241, "41"},
                      {518, "FC 80 FE 00"},
                      {2560, "80 00 00 0A 00 01 07 EC 07 F0"},
                      {4598, "02 41 42 00 00 00 03 78 79 8A"},
                      {4608, "FE 00 00 12 00 02 FF FF F5 FF 02 41 42 00 00"},
                      {32, "00 00 1A 00"},
                      {40, "00 00 12 00"}});
}

TEST_F(Key1Test, OwnSeparator) {
  KeyedDefinition definition = WithExternalKey(4, 50);
  definition.separator = 0x7C;
  files_.Create(name_, definition);
  ExpectBytes(name_, {{241, "48"}, {247, "7C"}});
}

}  // namespace
}  // namespace vlt
