// The exact bytes of links between machines, and how damaged data is handled.
#include <gtest/gtest.h>

#include <random>

#include "base/error.h"
#include "devices/remote/fields.h"
#include "devices/remote/frame.h"
#include "long_run.h"

namespace vlt {
namespace {

// Without the cast, a negative char would print as eight digits, such as FFFFFFD0, and be cut to
// its first two. The buffer holds two digits and the final zero.
std::string Hex(std::string_view bytes) {
  std::string text;
  char digits[3];
  for (char c : bytes) {
    snprintf(digits, sizeof digits, "%02X", static_cast<unsigned char>(c));
    text += digits;
  }
  return text;
}

// The largest payload that the readers below may accept, 1 MiB.
constexpr size_t kLongest = 1 << 20;

TEST(Frames, AreTheseBytes) {
  // A frame is 16 16 16 02, the command, a second character, the length, two bytes that depend on
  // the payload, and the payload. With false as the last argument the command gets its top bit, so
  // P turns from 50 into D0.
  EXPECT_EQ(Hex(FrameText('*', ' ', "")), "161616022A2000000000");
  EXPECT_EQ(Hex(FrameText('F', 'x', "abc")), "16161602467800039738616263");
  EXPECT_EQ(Hex(FrameText('P', ' ', "", false)), "16161602D02000000000");
  const std::string longest(65535, 'x');
  EXPECT_EQ(Hex(FrameText('F', 'x', longest).substr(0, 8)), "161616024678FFFF");
  // 65535 is the last length that fits into two bytes. One more sets the top bit of the second
  // character, 78 to F8, and the length takes four bytes.
  EXPECT_EQ(Hex(FrameText('F', 'x', longest + "x").substr(0, 10)), "1616160246F800010000");
  EXPECT_EQ(Hex(AnswerText("", LinkKind::kTerminal)), "16060000");
  EXPECT_EQ(Hex(AnswerText("abc", LinkKind::kTerminal)), "160600039738616263");
  EXPECT_EQ(Hex(RefusalText(11)), "16180B");
}

TEST(Frames, FieldsReadAsTheyWereWritten) {
  for (size_t length : {0, 65280, 65281, 200000}) {
    FieldWriter writer(kOwnLevel);
    writer.Text(std::string(length, 'x'));
    writer.TextOrNone(std::nullopt);
    writer.Long(-2);
    // A length up to 65280 takes two bytes, FF00. From 65281 on it takes five: FF and then
    // 0000FF01. For the other two lengths the head is empty, which matches anything.
    const char* const head = length == 65280 ? "FF00" : length == 65281 ? "FF0000FF01" : "";
    EXPECT_TRUE(Hex(writer.bytes.substr(0, 5)).starts_with(head));
    FieldReader reader(writer.bytes);
    EXPECT_EQ(reader.Text().size(), length);
    // The value is set beforehand, so a reader that leaves it untouched fails the test.
    std::optional<std::string> none = "x";
    reader.TextOrNone(none);
    EXPECT_FALSE(none);
    EXPECT_EQ(reader.Long(), -2);
    EXPECT_EQ(reader.Short(), 0);  // after the end
  }
  FieldWriter old(0);
  old.Place(150, 250, 101, 1);
  EXPECT_EQ(Hex(old.bytes), "01020201");
}

// Frames arrive in pieces, compressed or not, with text between them.
TEST(Frames, ArriveInAnyPieces) {
  std::mt19937 random(7);
  const std::string repeated(50000, 'y');
  std::string all =
      FrameText('F', 'R', repeated, true, true) + "A" + FrameText('P', ' ', "b", false);
  // The 50,000 equal characters fit in here only if they were really compressed.
  EXPECT_LT(all.size(), 1000u);
  for (int round = 0; round < 200; ++round) {
    FrameReader reader(kLongest);
    Frame frame;
    std::string seen;
    for (size_t at = 0; at < all.size();) {
      // Pieces have 1 to 40 bytes, so they also divide the heads of frames. The last piece may be
      // shorter; substr stops at the end.
      const size_t piece = random() % 40 + 1;
      reader.Add(std::string_view(all).substr(at, piece));
      at += piece;
      // One piece can complete several items, so the reader is asked until it has nothing left.
      for (FrameReader::Found found; (found = reader.Take(frame)) != FrameReader::kNothing;) {
        seen += found == FrameReader::kText ? 't' : frame.command;
        seen += frame.payload == repeated ? "*" : frame.payload;
      }
    }
    // This is the F frame with the long payload as "*", then the text A marked by t, then the P
    // frame with b.
    EXPECT_EQ(seen, "F*tAPb");
  }
}

TEST(Frames, AreFoundBehindNoise) {
  FrameReader reader(kLongest);
  // Each 16 could be the start of a frame, and the last one stands directly before the three that
  // really begin it.
  reader.Add(std::string(1'000'000, '\x16') + "A\x16" + FrameText('F', 'R', "x"));
  Frame frame;
  ASSERT_EQ(reader.Take(frame), FrameReader::kFrame);
  EXPECT_EQ(frame.payload, "x");
}

// For any bytes that arrive, both ends respond, report an error or ignore them, and use no more
// memory than allowed.
TEST(Frames, SurviveAnything) {
  std::mt19937 random(11);
  const int rounds = IsLongRun() ? 1'000'000 : 100'000;
  // The length is given because of the zero byte. Most of these bytes occur in the heads of frames
  // and answers, so changes hit the structure more often; 16 is there three times and is chosen
  // accordingly more often.
  const std::string_view favourites("\x16\x16\x16\x02\x82\x06\x86\x15\x18\x00\xFF!", 12);
  for (int round = 0; round < rounds; ++round) {
    std::string bytes = round % 2
                            ? FrameText('F', 'R', std::string(random() % 60, 'z'), true, true)
                            : AnswerText(std::string(random() % 60, 'z'), LinkKind::kTerminal);
    for (unsigned changes = random() % 6; changes > 0; --changes)
      bytes[random() % bytes.size()] =
          random() % 2 ? favourites[random() % favourites.size()] : static_cast<char>(random());
    try {
      FrameReader reader(kLongest);
      reader.Add(bytes);
      for (Frame frame; reader.Take(frame) != FrameReader::kNothing;) {
        EXPECT_LE(frame.payload.size(), kLongest);
        // The payload of a damaged frame is read as fields to its end, which tests that each read
        // either advances or throws.
        FieldReader fields(frame.payload);
        while (!fields.AtEnd()) fields.Text();
      }
      for (LinkKind kind : {LinkKind::kTerminal, LinkKind::kPrograms, LinkKind::kLibrary}) {
        // The same bytes are read as an answer of each kind, also those that were built as a
        // frame. An answer must not claim more bytes than have arrived.
        const std::optional<Answered> answer = ReadAnswer(bytes, kind, kLongest);
        if (answer) EXPECT_LE(answer->length, bytes.size());
      }
    } catch (const ValueError& error) {
      EXPECT_EQ(error.error, Error::TerminalLost);
    }
  }
}

}  // namespace
}  // namespace vlt
