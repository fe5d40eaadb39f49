// The sequences that terminals send, and the keys that they mean.
#include "terminal/key_decoder.h"

#include <gtest/gtest.h>

#include "terminal/key_definitions.h"

namespace vlt {
namespace {

using namespace std::string_literals;

TEST(KeyDecoder, KnowsTheKeysOfManyTerminals) {
  const std::string escape = "\x1b", f1 = SpecialKey(0, kKeyF1),
                    shiftF1 = SpecialKey(kShift, kKeyF1), controlF1 = SpecialKey(kCtrl, kKeyF1),
                    controlLeft = SpecialKey(kCtrl, kKeyLeft);
  struct {
    const char* sent;
    std::string keys;
  } cases[] = {
      // xterm, and tmux, which uses the same sequences
      {"\x1bOP", f1},
      {"\x1b[1;2P", shiftF1},
      {"\x1b[42~\x1b[45~", SpecialKey(0, kKeyF1 + 20) + SpecialKey(0, kKeyF1 + 23)},
      {"\x1b[1;5P", controlF1},
      {"\x1b[15;6~", SpecialKey(kShift | kCtrl, kKeyF1 + 4)},
      {"\x1b[1;5D", controlLeft},
      {"\x1b[1;2H", SpecialKey(kShift, kKeyHome)},
      {"\x1b[5;5~", SpecialKey(kCtrl, kKeyPageUp)},
      // Konsole and QTerminal
      {"\x1bO5P", controlF1},
      {"\x1bO2S", SpecialKey(kShift, kKeyF1 + 3)},
      {"\x1bO3Q", SpecialKey(0, kKeyF1 + 1)},
      // urxvt
      {"\x1b[11~", f1},
      {"\x1b[11^", controlF1},
      {"\x1b[7$", SpecialKey(kShift, kKeyHome)},
      {"\x1b[23$", SpecialKey(kShift, kKeyF1 + 10)},
      {"\x1b[24@", SpecialKey(kShift | kCtrl, kKeyF1 + 11)},
      {"\x1bOd", controlLeft},
      {"\x1b[b", SpecialKey(kShift, kKeyDown)},
      {"\x1b[8^", SpecialKey(kCtrl, kKeyEnd)},
      // PuTTY, where Shift+F1 is the same as F11
      {"\x1b[23~", SpecialKey(0, kKeyF1 + 10)},
      {"\x1bOD", controlLeft},
      {"\x1b[D", SpecialKey(0, kKeyLeft)},
      // screen and the Linux console
      {"\x1b[4~", SpecialKey(0, kKeyEnd)},
      {"\x1b[[A", f1},
      {"\x1b[[E", SpecialKey(0, kKeyF1 + 4)},
      {"\x1b[[x", ""},
      // a numeric keypad in application mode
      {"\x1bOp\x1bOy\x1bOk\x1bOm\x1bOl\x1bOn\x1bOM", "09+-,.\r"},
      // Two keys that arrive together remain two keys.
      {"\x1b\x1bOP", escape + f1},
      {"\x1b\x1b[A", escape + SpecialKey(0, kKeyUp)},
  };
  for (const auto& c : cases) {
    InputRing ring;
    KeyDecoder decoder(ring);
    decoder.hasNormalArrows = true;
    decoder.Decode(c.sent);
    EXPECT_EQ(ring.Waiting(), c.keys) << c.sent + 1;
    EXPECT_FALSE(decoder.IsWaiting()) << c.sent + 1;
    ring.Clear();
    // As on a slow connection.
    for (const char* byte = c.sent; *byte; ++byte) decoder.Decode({byte, 1});
    if (c.sent[1] != escape[0]) {
      EXPECT_EQ(ring.Waiting(), c.keys) << c.sent + 1;
    }
  }
}

// Arrows and Enter have their own bytes after the ESC of Alt.
TEST(KeyDecoder, AltComesWithItsLetter) {
  const auto alt = [](char letter) { return SpecialKey(kAltKey, letter); };
  const struct {
    std::vector<std::string> pieces;
    std::string keys;
  } kCases[] = {{{"\x1bs\x1bS"}, alt('s') + alt('S')},
                {{"\x1b", "\xC3", "\x96x"}, alt('\xD6') + "x"},
                {{"\x1bO"}, alt('O')},
                {{"\x1b["}, alt('[')},
                {{"\x1b\x1b[A"}, "\x1b" + SpecialKey(0, kKeyUp)},
                {{"\x1b\r\x1b\x7F"}, "\x1b\r\x1b\b"}};
  for (const auto& [pieces, keys] : kCases) {
    InputRing ring;
    KeyDecoder decoder(ring);
    for (const std::string& piece : pieces) decoder.Decode(piece);
    if (decoder.IsWaiting()) decoder.GiveUp();
    EXPECT_EQ(ring.Waiting(), keys) << pieces[0];
  }
}

TEST(KeyDecoder, NamesKeepTheirLetters) {
  InputRing ring;
  KeyDecoder decoder(ring);
  const std::string name = "Łukasz Özdoğan, Nguyễn", decomposed = "Ozdog\u0306an";
  decoder.Decode(name + "中");  // a character without a base letter
  EXPECT_EQ(ring.Waiting(), "Lukasz \xD6zdogan, Nguyen");
  ring.Clear();
  decoder.Decode("\x1b[200~" + name + decomposed + "中\x1b[201~");
  EXPECT_EQ(PastedTextOf(ring.TakeEvent()), "Lukasz \xD6zdogan, NguyenOzdogan?");
}

// Half of the text may arrive while the program is busy, and after a Tab.
TEST(KeyDecoder, APastedTextIsOneEventUntilSomebodyReadsLetters) {
  InputRing ring;
  KeyDecoder decoder(ring);
  decoder.Decode("\t\x1b[200~Mu");  // the ü as two characters, in pieces
  decoder.Decode("\xCC");
  decoder.Decode("\x88ller\x1b[A & Co\r\n12 High");
  EXPECT_EQ(ring.Waiting(), "\t");
  decoder.Decode(" Street\n\x1b[201~x");
  EXPECT_EQ(ring.TakeEvent(), "\t");
  const std::string event = ring.TakeEvent();
  EXPECT_EQ(PastedTextOf(event), "M\xFCller[A & Co\r12 High Street\r");
  EXPECT_EQ(ring.Waiting(), "x");
  ring.PutBack(event);
  ring.TypePasted();
  std::string line;
  while (!line.ends_with('\r')) line += ring.TakeEvent();
  EXPECT_EQ(line, "M\xFCller[A & Co\r");
  EXPECT_EQ(PastedTextOf(ring.TakeEvent()), "12 High Street\r") << "may be meant for a field";
  EXPECT_EQ(ring.Waiting(), "x");
}

// Like the keys that were typed before.
TEST(KeyDecoder, ATextWhileWhosePastingKeysAreForgottenIsForgottenWhole) {
  InputRing ring;
  KeyDecoder decoder(ring);
  decoder.Decode("\x1b[200~Muller\x1b[20");
  decoder.GiveUp();
  EXPECT_TRUE(ring.IsEmpty());
  decoder.Decode("1~x\x1b[200~y\x1b[201~");
  EXPECT_EQ(ring.TakeEvent(), "x");
  EXPECT_EQ(PastedTextOf(ring.TakeEvent()), "y");
}

// The user clicks two buttons while the program is busy: each click means the button under it.
TEST(KeyDecoder, ClicksKeepTheirPositionsUntilTheyAreRead) {
  InputRing ring;
  KeyDecoder decoder(ring);
  const auto position = [&] { return Point{ring.mouse.column, ring.mouse.line}; };
  decoder.Decode("\x1b[<0;3;5Mx\x1b[<0;9;7M");
  const std::string click = ring.TakeEvent();
  EXPECT_EQ(position(), (Point{2, 4}));
  ring.PutBack(click);
  ring.Before([&] { return decoder.Decode("\x1b[<64;20;20M"), true; });
  for (const Point expected : {Point{19, 19}, Point{2, 4}, Point{8, 6}}) {
    while (!IsMouseEvent(ring.Waiting())) ring.TakeEvent();
    ring.TakeByte();
    EXPECT_EQ(position(), expected);
    ring.PassOverRest();
  }
  EXPECT_TRUE(ring.IsEmpty());
}

}  // namespace
}  // namespace vlt
