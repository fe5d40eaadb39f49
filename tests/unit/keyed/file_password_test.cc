/*
 * Tests how a file's key is locked up and how blocks are enciphered. FileLock::Make hands out a
 * key and a lock, which gives the same key back for the right password or installation.
 * PasswordItem turns the lock's bytes into text for one file number, and LockOf gets them back for
 * that number only.
 */
#include "keyed/common/file_password.h"

#include <gtest/gtest.h>

#include "base/error.h"
#include "keyed/common/block_cipher.h"

namespace vlt {
namespace {

TEST(FilePassword, OpensToThePasswordAlone) {
  std::string key, found;
  FileLock lock = FileLock::Make("twelve chars", "", true, key);
  std::string item = PasswordItem("", lock.Bytes(), 77);
  EXPECT_TRUE(item.starts_with(kPasswordTag));
  EXPECT_EQ(item.find("twelve"), item.npos);

  FileLock stored(LockOf(item, 77));
  EXPECT_TRUE(stored.OpenByPassword("twelve chars", found));
  EXPECT_EQ(found, key);
  EXPECT_FALSE(stored.OpenByPassword("twelve chart", found));
  EXPECT_FALSE(stored.OpenByInstallation("installation", found));
  EXPECT_THROW(LockOf(item, 78), ValueError) << "another file's";
  // Replacing the lock in an item must keep the other text that follows it, here "\2xy".
  EXPECT_EQ(LockOf(PasswordItem(item + "\2xy", "", 77), 77), "");
  EXPECT_TRUE(PasswordItem(item + "\2xy", "", 77).ends_with("\2xy"));
}

TEST(FilePassword, TheInstallationCanStandInForIt) {
  for (bool isEnciphered : {false, true}) {
    std::string key, found;
    FileLock lock = FileLock::Make("secret", "installation", isEnciphered, key);
    EXPECT_TRUE(lock.OpenByInstallation("installation", found));
    EXPECT_EQ(found, key);
    EXPECT_FALSE(lock.OpenByInstallation("another one", found));
    EXPECT_FALSE(lock.OpenByInstallation("", found));
    EXPECT_TRUE(lock.OpenByPassword("secret", found));
    EXPECT_EQ(found, key);
  }
}

TEST(BlockCipher, KeepsHeadAndLength) {
  BlockCipher cipher(std::string(BlockCipher::kKeySize / 2, 'a') +
                     std::string(BlockCipher::kKeySize / 2, 'b'));
  std::string plain(1024, 'x'), same = plain, secret(1024, '\0');
  Block block{.bytes = plain.data(), .size = 1024};
  block.SetHead(BlockKind::kData, 512);
  cipher.Encipher(block, secret.data());
  // The first five bytes stay readable, and a long run of equal bytes must not show through in the
  // rest.
  EXPECT_EQ(secret.substr(0, 5), plain.substr(0, 5));
  EXPECT_EQ(secret.find("xx"), secret.npos);
  std::string other(1024, '\0');
  block.SetHead(BlockKind::kData, 1536);
  cipher.Encipher(block, other.data());
  // Compares from byte 5 on, so that a difference in the readable head alone isn't enough.
  EXPECT_NE(other.substr(5), secret.substr(5)) << "equal blocks must not look equal";
  // The block points into plain, so the head for 1536 was written there too. Without this step,
  // plain would no longer be what secret was made from, and the last comparison would fail.
  block.SetHead(BlockKind::kData, 512);
  std::string back = secret;
  Block found{.bytes = back.data(), .size = 1024};
  cipher.Decipher(found);
  EXPECT_EQ(back, plain);
}

}  // namespace
}  // namespace vlt
