#include <algorithm>

#include "keyed/formats.h"
#include "keyed/keyed_file.h"
#include "platform/clock.h"

namespace vlt {

FileKey WholeExternalKey(uint32_t length) {
  FileKey key;
  key.segments.push_back({KeySegment::kExternalKey, 0, static_cast<uint8_t>(length), 0, 0});
  return key;
}

namespace {

// In files of earlier versions, records move when they grow. That ends when a program opens such a file for writing
// and nobody else has it open. OPEN must not fail because of this: on a full disk, the file stays as it is.
void KeepPlaces(File& file, KeyedStore& store) {
  if (!store.CanKeepPlaces() || file.ReadOnly() || !file.IsAlone()) return;
  try {
    store.Update(file, [&store] {
      store.KeepPlaces();
      return true;
    });
  } catch (const ValueError&) {
  }
}

}  // namespace

KeyedFiles::KeyedFiles() {
  host.visit = [this](File& file, const std::function<void()>& whileWaiting) {
    KeyedHost visitHost = host;
    visitHost.whileWaiting = whileWaiting;
    const std::shared_ptr<OpenKeyedFile> open = OpenByFormat(file, visitHost, cache_);
    open->store->Update(file, [] { return true; });
    open->store->Close(file, KeyedStore::Remaining::kNone);
  };
}

void KeyedFiles::Create(std::string_view name, const KeyedDefinition& definition) {
  File file = File::Create(name, Sharing::kExclusive);
  MakeEmpty(file, definition);
  file.Publish();
}

void KeyedFiles::MakeEmpty(File& file, const KeyedDefinition& definition) {
  file.KeepInPlace();
  lastStamp_ = std::max(lastStamp_ + 1, static_cast<uint32_t>(Clock().Seconds()));
  CreateByFormat(file, definition, lastStamp_);
  file.Sync();  // so that a power cut can't leave a name without the file's content
}

std::shared_ptr<OpenKeyedFile> KeyedFiles::OpenShared(File& file, const AskPassword& ask,
                                                      std::string_view path) {
  Known& known = known_[file.Id()];
  std::shared_ptr<OpenKeyedFile> shared = known.open.lock();
  if (shared) return shared;
  shared = OpenByFormat(file, host, cache_);
  Unlock(file, *shared, ask, path);
  KeepPlaces(file, *shared->store);
  shared->givenBack = &known.givenBack;
  known.open = shared;
  return shared;
}

std::unique_ptr<KeyedFile> KeyedFiles::Open(File file, const AskPassword& ask,
                                            std::string_view path) {
  std::shared_ptr<OpenKeyedFile> shared = OpenShared(file, ask, path);
  return std::make_unique<KeyedFile>(*this, std::move(shared), std::move(file));
}

std::unique_ptr<KeyedFile> KeyedFiles::OpenInMemory(const KeyedDefinition& definition) {
  auto file = std::make_unique<KeyedFile>(*this, MakeInMemory(definition, cache_), File());
  file->TryLockExclusive();
  return file;
}

}  // namespace vlt
