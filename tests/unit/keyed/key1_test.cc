// The exact bytes of "key]" files.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "keyed/check/check.h"
#include "keyed/keyed_file.h"
#include "platform/scratch.h"
#include "platform/whole_file.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

// Builds the usual definition of these tests: one key, which is the whole external key, and
// records of equal slots. Tests change single members of the result before they create the file.
// The record size doesn't include the key: with a key of 4 and records of 20, a slot takes 1 + 4 +
// 2 + 20 = 27 bytes.
KeyedDefinition WithExternalKey(uint32_t keyLength, uint32_t recordSize) {
  KeyedDefinition d;
  d.format = KeyedFormat::kKey1;
  d.keys = {WholeExternalKey(keyLength)};
  d.externalKeyLength = keyLength;
  d.recordSize = recordSize;
  d.separator = kUsualSeparator;
  return d;
}

// The bytes from an offset on, as pairs of capital hexadecimal digits with one space between them.
// ExpectBytes compares text, so small letters or a further space would make it fail.
struct Expected {
  uint64_t offset;
  const char* hex;
};

// Reads as many bytes as the text names and compares them as text, so that a failure shows both in
// hexadecimal digits.
void ExpectBytes(const std::string& name, std::initializer_list<Expected> places) {
  File file = File::Open(name, Access::kRead);
  for (const Expected& place : places) {
    std::string wanted = place.hex, found;
    // A text of n bytes has 3n - 1 characters, since no space follows the last pair. "00 04" has 5
    // characters, and (5 + 1) / 3 gives 2 bytes.
    for (unsigned char c : file.Read(place.offset, (wanted.size() + 1) / 3)) {
      // Space for a blank, two digits and the closing zero.
      char text[4];
      snprintf(text, sizeof text, found.empty() ? "%02X" : " %02X", c);
      found += text;
    }
    EXPECT_EQ(found, wanted) << "at " << place.offset;
  }
}

// Changes bytes directly, past the classes for keyed files. The temporary File ends with the
// statement, so it isn't an additional user of the file afterwards.
void Patch(const std::string& name, uint64_t offset, std::string_view bytes) {
  File::Open(name).Write(offset, bytes);
}

class Key1Test : public ScratchFolder {
 protected:
  // Each call gives a new channel from the same KeyedFiles. In Open()->Write(...) the channel ends
  // with the statement, before ExpectBytes looks at the file.
  std::unique_ptr<KeyedFile> Open() { return files_.Open(File::Open(name_)); }

  std::string name_ = "data";
  KeyedFiles files_;
};

TEST_F(Key1Test, EqualSlots) {
  // In the new file, the four bytes from 28 on are 512 and those from 32 on are 2560. 512 is where
  // the first block of keys will be, and 2560 is where the first slot will be, 2048 bytes behind
  // it.
  files_.Create(name_, WithExternalKey(4, 20));
  ExpectBytes(name_, {{0, "5B 56 6C 74 6B 65 79 5D 00 14"},
                      {18, "00 04"},
                      {28, "00 00 02 00 00 00 0A 00"},
                      {104, "00 FF 00 04 FF"},
                      {240, "01 40"}});
  EXPECT_EQ(Open()->Write({.key = "AB"}, "xy\x8A"), KeyedAnswer::kDone);
  // The slot has the key's length, the key filled to 4 bytes, the data's length in two bytes and
  // the data filled to 20. The entry in the block at 512 names the slot by its negative address:
  // FF FF F6 00 is -2560. Behind it follows an entry of FF bytes, higher than the key. In the
  // header, the bytes from 32 on are now 00 00 0A 1B, or 2587, the new end of the file: 2560 + 27.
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
  // Removing marks the slot with FF, and the header takes both places back: the bytes from 24 on
  // name the slot at 2560 and those from 28 on the block at 512. The bytes from 40 on, which named
  // the block of keys, are zero again.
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
  // Here a record lies at the end of a block: its 10 bytes from 4598 on end at 4608, where the
  // block of keys begins. The key's entry has FF FF F5 FF, which is -2561, one beyond the block's
  // address of 2560. The header names the end of the file, 6656 or 1A 00, and the block of keys,
  // 4608 or 12 00.
  ExpectBytes(name_, {{241, "41"},
                      {518, "FC 80 FE 00"},
                      {2560, "80 00 00 0A 00 01 07 EC 07 F0"},
                      {4598, "02 41 42 00 00 00 03 78 79 8A"},
                      {4608, "FE 00 00 12 00 02 FF FF F5 FF 02 41 42 00 00"},
                      {32, "00 00 1A 00"},
                      {40, "00 00 12 00"}});
}

// Earlier versions created such files: their option allows long records, which don't fit into a
// slot.
TEST_F(Key1Test, SlotsRefuseWhatTheyCannotReturn) {
  KeyedDefinition definition = WithExternalKey(4, 20);
  definition.longRecords = true;
  definition.packing = Packing::kZlib;
  files_.Create(name_, definition);
  // A record of exactly the slot's size is still accepted, and one more byte is refused even
  // though the definition allows long records. The read below shows that the refused write left
  // the earlier record as it was.
  EXPECT_EQ(Open()->Write({.key = "A"}, std::string(20, 'x')), KeyedAnswer::kDone);
  EXPECT_THROW(Open()->Write({.key = "A"}, std::string(21, 'x')), ValueError);
  std::string_view data;
  auto file = Open();
  EXPECT_EQ(file->Read({.key = "A"}, data), KeyedAnswer::kDone);
  EXPECT_EQ(data.size(), 20u);
}

// Files of earlier versions are converted when a channel with write access is the only one that has
// them open.
TEST_F(Key1Test, RecordsKeepTheirPlaces) {
  // The byte at 255 tells the two kinds of file apart. The test sets it back to 00 and then opens
  // the file under conditions that do or don't allow the conversion.
  constexpr Expected kMoves = {255, "00"}, kStays = {255, "28"};
  KeyedDefinition definition = WithExternalKey(4, 20);
  definition.anyLength = true;
  files_.Create(name_, definition);
  ExpectBytes(name_, {kStays});
  // The length must be given, because a string_view made from "\0" alone would be empty and
  // nothing would be written.
  Patch(name_, 255, std::string_view("\0", 1));
  // The channel ends at once. With read access only, opening must leave the byte as it is.
  files_.Open(File::Open(name_, Access::kRead));
  ExpectBytes(name_, {kMoves});
  {
    // This handle does nothing but stay open, so that the channel in the next line isn't the only
    // user. Writing works, but the file isn't converted.
    File user = File::Open(name_);
    EXPECT_EQ(Open()->Write({.key = "AB"}, "xy"), KeyedAnswer::kDone);
    ExpectBytes(name_, {kMoves});
  }
  RefuseRoom(true);
  std::string_view data;
  EXPECT_EQ(Open()->Read({.key = "AB"}, data), KeyedAnswer::kDone) << "reading needs no room";
  RefuseRoom(false);
  // Now nobody else has the file open, there is room and the channel can write, so opening
  // converts the file. Its definition then no longer has long records, and 21 bytes are refused.
  auto writer = Open();
  ExpectBytes(name_, {kStays});
  EXPECT_FALSE(writer->Definition().longRecords);
  EXPECT_THROW(writer->Write({.key = "AB"}, std::string(21, 'x')), ValueError);

  // No block has space for this record and the address of a further part.
  name_ = "large";
  // That is 32751 bytes. The third write replaces the first record, so this also covers a record
  // that is written over at this size.
  definition = WithExternalKey(4, 32768 - 10 - 3 - 4);
  definition.anyLength = true;
  files_.Create(name_, definition);
  for (const char* key : {"A", "B", "A"})
    EXPECT_EQ(Open()->Write({.key = key}, std::string(definition.recordSize, 'x')),
              KeyedAnswer::kDone);
  ExpectBytes(name_, {kMoves});
}

TEST_F(Key1Test, OwnSeparator) {
  KeyedDefinition definition = WithExternalKey(4, 50);
  definition.separator = 0x7C;
  files_.Create(name_, definition);
  // Compared with the 40 in EqualSlots, the byte at 241 has 08 added, and 247 holds the separator
  // itself.
  ExpectBytes(name_, {{241, "48"}, {247, "7C"}});
}

// Our programs don't create such files.
TEST_F(Key1Test, TwoRecordsWithTheSameKey) {
  files_.Create(name_, WithExternalKey(4, 20));
  for (const char* key : {"A", "B", "C"}) Open()->Write({.key = key}, key);
  // The third slot begins at 2560 + 54, and its key one byte later, behind the length. This turns
  // "C" into "B" in the slot, while the block of keys still has "C" until the key is rebuilt.
  Patch(name_, 2560 + 2 * 27 + 1, "B");
  auto file = Open();
  RebuiltKey rebuilt = file->RebuildKey(0);
  EXPECT_EQ(rebuilt.entries, 3u);
  // The duplicate is reported by the index of its slot, counted from 0. It still gets an entry, so
  // reading in order returns three records.
  EXPECT_EQ(rebuilt.duplicates, std::vector<uint32_t>{2});
  std::string_view data;
  for (int i = 0; i < 3; ++i) EXPECT_EQ(file->Read({}, data), KeyedAnswer::kDone);
  EXPECT_EQ(file->Read({}, data), KeyedAnswer::kEnd);
}

// Key 0 ends in a sequence number from the file.
TEST_F(Key1Test, SequenceKey) {
  KeyedDefinition definition = WithExternalKey(4, 20);
  definition.keys = {{"", {{1, 0, 2, 0, 0}}}, {"", {{2, 0, 2, 0, 0}}}};
  definition.externalKeyLength = 0;
  files_.Create(name_, definition);
  // The digit is in a literal of its own, because "\x8A1" would be read as one hexadecimal number.
  for (const char* data : {"BB\x8A"
                           "1",
                           "AA\x8A"
                           "2",
                           "AB\x8A"
                           "3"})
    Open()->Write({}, data);
  // The entry for key 0 is at 104 to 107. The first four new bytes continue it, the next four are
  // the entry for key 1, moved behind them, and FF ends the table.
  Patch(name_, 108, std::string_view("\xFE\x20\0\0\1\2\0\2\xFF", 9));
  // Clears the addresses of both keys' blocks, four bytes each, and below the address of the next
  // free block. The keys built under the old definition would not fit the new one.
  Patch(name_, 40, std::string(8, '\0'));
  Patch(name_, 28, std::string(4, '\0'));
  auto file = Open();
  EXPECT_EQ(file->RebuildKey(0).duplicates.size(), 0u);
  EXPECT_THROW(file->Write({}, "AA"), ValueError);
  std::string_view data;
  std::string seen;
  while (file->Read({}, data) == KeyedAnswer::kDone) seen += data.back();
  // In the order of the first field, AA, AB and BB, the last characters are 2, 3 and 1.
  EXPECT_EQ(seen, "231");
  // The sequence number isn't part of what a caller asks for: "AB" alone finds the record.
  EXPECT_EQ(file->Read({.key = "AB"}, data), KeyedAnswer::kDone);
}

TEST_F(Key1Test, IndexOfWhatIsNoRecord) {
  files_.Create(name_, WithExternalKey(4, 20));
  auto file = Open();
  for (int i = 0; i < 400; ++i) file->Write({.key = std::to_string(i)}, "x");
  uint32_t found = 0;
  std::string_view data;
  // A block of 2048 bytes covers about 76 slots of 27 bytes. Indexes that point into such a block
  // or behind the end of the file must not count as records.
  for (uint32_t i = 0; i < 2000; ++i) found += file->Read({.index = i}, data) == KeyedAnswer::kDone;
  EXPECT_EQ(found, 400u) << "blocks of keys lie among the slots";
}

TEST_F(Key1Test, GoesOnInSegments) {
  KeyedDefinition definition = WithExternalKey(9, 900);
  definition.anyLength = true;
  files_.host.segmentSize = 200000;
  files_.Create(name_, definition);
  auto file = Open();
  for (int i = 0; i < 600; ++i)
    ASSERT_EQ(file->Write({.key = std::to_string(i * 7 % 600)}, std::string(900, 'x')),
              KeyedAnswer::kDone);
  file->Close();
  EXPECT_LE(FindFile(name_)->size, 200000u);
  EXPECT_TRUE(FindFile("data.003"));
  CheckReport report = CheckKeyedFile(name_);
  EXPECT_EQ(report.faults, std::vector<std::string>());
  EXPECT_EQ(report.records, 600u);

  // A segment can be in another place.
  RenameFile("data.002", "elsewhere");
  // The small file in place of the segment leads to the new name. Once it is erased, nothing leads
  // to "elsewhere" any more, and reading must throw instead of ending early as if the file were
  // complete.
  WriteWholeFile("data.002", "[Vltlnk]elsewhere" + std::string(60, '\0'));
  EXPECT_EQ(CheckKeyedFile(name_).faults, std::vector<std::string>());
  EraseFile("data.002");
  EXPECT_THROW(
      {
        std::string_view data;
        for (file = Open(); file->Read({}, data) == KeyedAnswer::kDone;) continue;
      },
      ValueError);
}

// If a process was killed while it emptied a file of several segments, the next process can repeat
// that.
TEST_F(Key1Test, IsEmptiedAgainAfterAKill) {
  KeyedDefinition definition = WithExternalKey(9, 900);
  definition.anyLength = true;
  files_.host.segmentSize = 100000;
  // Each round makes a new file and kills the child one change later. The loop ends when the child
  // exits with 0, because it then made fewer changes than the number at which it would have been
  // killed.
  for (int kill = 1, status = -1; status != 0; ++kill) {
    if (FindFile(name_)) EraseFile(name_);
    files_.Create(name_, definition);
    auto file = Open();
    for (int i = 0; i < 250; ++i) file->Write({.key = std::to_string(i)}, std::string(900, 'x'));
    // The parent's channel is closed before the fork, so the child doesn't inherit it, and the
    // child opens the file through a KeyedFiles of its own.
    file.reset();
    const pid_t child = fork();
    if (child == 0) {
      KeyedFiles own;
      own.host.segmentSize = 100000;
      auto purged = own.Open(File::Open(name_));
      if (!purged->TryLockExclusive()) _exit(9);
      // Counting begins after the file is open and locked, so the kills fall into Purge and Close.
      KillAtWrite(kill, false);
      purged->Purge();
      purged->Close();
      _exit(0);
    }
    waitpid(child, &status, 0);
    ASSERT_TRUE(status == 0 || WIFSIGNALED(status));
    file = Open();
    ASSERT_TRUE(file->TryLockExclusive());
    // Odd rounds repeat the purge. Even rounds add a key instead, which must also work on a file
    // that is only partly emptied.
    if (kill % 2)
      ASSERT_NO_THROW(file->Purge()) << "killed at change " << kill;
    else
      ASSERT_NO_THROW(file->AddKey(WholeExternalKey(5))) << "killed at change " << kill;
    EXPECT_EQ(file->Write({.key = "1"}, "new"), KeyedAnswer::kDone);
    ASSERT_NO_THROW(file->Close()) << "killed at change " << kill;
    const CheckReport report = CheckKeyedFile(name_);
    EXPECT_EQ(report.faults, std::vector<std::string>()) << "killed at change " << kill;
    // After a repeated purge only the new record is left. Without it, the interrupted purge either
    // took effect, which leaves 1, or it didn't, which leaves 250, since key "1" replaces a record
    // that is there.
    EXPECT_TRUE(report.records == 1 || (kill % 2 == 0 && report.records == 250));
    if (HasFailure()) return;
  }
}

}  // namespace
}  // namespace vlt
