// Passwords of keyed files: checked when a file is opened, set, copied and removed.
#include "keyed/common/block_cipher.h"
#include "keyed/common/file_password.h"
#include "keyed/common/named_items.h"
#include "keyed/keyed_file.h"

namespace vlt {
namespace {

// After this many wrong passwords in a row, the program is regarded as one that guesses.
constexpr int kMostAttempts = 127;

// The text is copied inside the read, so it outlives it. An empty result stands for a file without
// a password.
std::string StoredLock(File& file, KeyedStore& store) {
  return store.Read(file, false, [&] {
    NamedItems items(store);
    std::optional<std::string_view> item = items.Read(items.Find(kPasswordTag));
    return item ? std::string(LockOf(*item, store.Stamp())) : std::string();
  });
}

}  // namespace

// Hands out the password once: the exchange empties given, so a second call returns nothing and
// Unlock fails instead of trying the same wrong password again.
KeyedFiles::AskPassword KeyedFiles::OnlyThis(std::string_view password) {
  return [given = std::string(password)]() mutable -> std::optional<std::string> {
    if (given.empty()) return std::nullopt;
    return std::exchange(given, {});
  };
}

void KeyedFiles::Unlock(File& file, OpenKeyedFile& open, const AskPassword& ask,
                        std::string_view path) {
  std::string stored = StoredLock(file, *open.store);
  if (stored.empty()) {
    // Without a lock there is nothing to get the block key from.
    if (open.definition.enciphered) Fail(Error::NotAvailable);
    return;
  }
  FileId id = file.Id();
  uint32_t stamp = open.store->Stamp();
  // A match skips the installation key and the password alike. Id, stamp and path must all agree,
  // so the same file under another path is unlocked anew.
  auto known = std::find_if(remembered_.begin(), remembered_.end(), [&](const Remembered& r) {
    return r.id == id && r.stamp == stamp && r.path == path;
  });
  if (known != remembered_.end()) {
    open.blockKey = known->blockKey;
  } else {
    FileLock lock(stored);
    bool isOpen = installationKey && lock.OpenByInstallation(installationKey(), open.blockKey);
    for (int attempt = 0; !isOpen; ++attempt) {
      std::optional<std::string> password;
      // Attempts count from 0, so ask is called at most 127 times. The next pass leaves password
      // unset and fails, as does a missing ask.
      if (ask && attempt < kMostAttempts) password = ask();
      if (!password) Fail(Error::Password);
      ++passwordChecks;
      isOpen = lock.OpenByPassword(*password, open.blockKey);
    }
    // The oldest entry makes room: with a limit of 2, A and B become B and C. With a limit of 0,
    // the test for an empty list prevents erasing from it.
    if (remembered_.size() >= mostRemembered && !remembered_.empty())
      remembered_.erase(remembered_.begin());
    if (mostRemembered > 0) remembered_.push_back({id, stamp, std::string(path), open.blockKey});
  }
  open.store->SetBlockKey(open.blockKey);
}

// StoreLock changes the block key but rewrites no records, so there must be none yet.
void KeyedFile::CheckPasswordChange() {
  if (!isAlone_ || file_.ReadOnly() || Records() > 0) Fail(Error::NotAllowed);
}

bool KeyedFile::HasPassword() {
  return !StoredLock(file_, Store()).empty();
}

void KeyedFile::StoreLock(std::string_view lock, bool isEnciphered, std::string_view blockKey) {
  CheckPasswordChange();
  Store().Update(file_, [&] {
    NamedItems items(Store());
    int n = items.Find(kPasswordTag);
    std::string earlier(items.Read(n).value_or(""));
    items.Write(n, PasswordItem(earlier, lock, Store().Stamp()));
    Store().SetEnciphered(isEnciphered);
    return true;
  });
  // These follow the update, so if it throws, the state in memory still has the earlier key.
  shared_->definition.enciphered = isEnciphered;
  shared_->blockKey = blockKey;
  Store().SetBlockKey(blockKey);
}

void KeyedFile::SetPassword(std::string_view password, bool byInstallation, bool encipher) {
  if (encipher && Definition().format == KeyedFormat::kKey1 && !Definition().anyLength)
    Fail(Error::FileType);
  // An empty password removes the lock and the enciphering, whatever the other arguments say.
  if (password.empty()) return StoreLock({}, false, {});
  std::string installation, key;
  if (byInstallation) {
    if (all_.installationKey) installation = all_.installationKey();
    if (installation.empty()) Fail(Error::Refused);
  }
  FileLock lock = FileLock::Make(password, installation, encipher, key);
  StoreLock(lock.Bytes(), encipher, key);
}

// Takes over lock and block key together, since the lock opens to that very key. No password is
// asked for.
void KeyedFile::CopyPassword(KeyedFile& from) {
  std::string lock = StoredLock(from.file_, from.Store());
  if (lock.empty()) Fail(Error::Password);
  StoreLock(lock, from.Definition().enciphered, from.shared_->blockKey);
}

std::string KeyedFile::Enciphered(std::string text) const {
  return shared_->blockKey.empty() ? text : EncipherText(shared_->blockKey, text);
}

}  // namespace vlt
