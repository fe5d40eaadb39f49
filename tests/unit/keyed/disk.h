// Simulates the state of a disk after a power failure: it contains everything that was synced, and
// any of the sectors written since.
#pragma once

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <string>
#include <unordered_set>
#include <vector>

#include "platform/whole_file.h"
#include "platform/write_fault.h"

namespace vlt {

inline constexpr size_t kSector = 512, kPage = 4096;

// Contents of a sparse file, such as one with shadow pages.
class SparseFile {
 public:
  explicit SparseFile(std::string_view content) { Write(0, content); }

  size_t Size() const { return size_; }

  void Resize(size_t size) {
    if (size < size_) {
      pages_.erase(pages_.lower_bound((size + kPage - 1) / kPage), pages_.end());
      if (auto last = pages_.find(size / kPage); last != pages_.end())
        std::fill(last->second.begin() + size % kPage, last->second.end(), '\0');
    }
    size_ = size;
  }

  void Write(size_t offset, std::string_view bytes) {
    size_ = std::max(size_, offset + bytes.size());
    while (!bytes.empty()) {
      const size_t within = offset % kPage, part = std::min(kPage - within, bytes.size());
      bytes.copy(pages_[offset / kPage].data() + within, part);
      bytes.remove_prefix(part);
      offset += part;
    }
  }

  // Returns the sector that begins at `at`.
  std::string_view Sector(size_t at) const {
    static constexpr Page kZeros = {};
    const auto page = pages_.find(at / kPage);
    const char* bytes = page == pages_.end() ? kZeros.data() : page->second.data() + at % kPage;
    return {bytes, std::min(kSector, size_ - at)};
  }

  void Save(const std::string& name) const {
    std::ofstream file(name, std::ios::binary | std::ios::trunc);
    for (const auto& [number, page] : pages_) {
      file.seekp(static_cast<std::streamoff>(number * kPage));
      file.write(page.data(), page.size());
    }
    file.close();
    std::filesystem::resize_file(name, size_);
  }

 private:
  using Page = std::array<char, kPage>;

  size_t size_ = 0;
  std::map<size_t, Page> pages_;
};

// A file as programs see it, and as a disk may contain it.
class FileOnDisk {
 public:
  explicit FileOnDisk(std::string_view content) : now_(content), disk_(content) {}

  // `written`: percentage of the sectors that reach the disk soon.
  void Apply(const DiskEvent& event, unsigned written, std::mt19937& random) {
    switch (event.kind) {
      case DiskEvent::kWrite:
        now_.Write(event.offset, event.bytes);
        for (size_t at = event.offset / kSector * kSector; at < event.offset + event.bytes.size();
             at += kSector) {
          unsynced_.insert(at);
          if (random() % 100 < written) WriteSector(at);
        }
        break;
      case DiskEvent::kResize:
        now_.Resize(event.offset);
        cut_ = std::min<size_t>(cut_, event.offset);
        if (random() % 100 < written) Cut();
        break;
      case DiskEvent::kSync:
        if (cut_ != std::string::npos) Cut();
        for (size_t at : unsynced_)
          if (at < now_.Size()) WriteSector(at);
        disk_.Resize(now_.Size());
        unsynced_.clear();
    }
  }

  const SparseFile& Now() const { return now_; }
  const SparseFile& OnDisk() const { return disk_; }

 private:
  // Truncates the file. Data that is written after the new end comes later.
  void Cut() {
    if (cut_ < disk_.Size()) disk_.Resize(cut_);
    cut_ = std::string::npos;
  }

  void WriteSector(size_t at) {
    if (at + kSector > cut_) Cut();
    disk_.Write(at, now_.Sector(at));
  }

  SparseFile now_, disk_;
  std::unordered_set<size_t> unsynced_;
  size_t cut_ = std::string::npos;
};

// Records the changes in shared memory as writes, because the system can write it to the disk at
// any moment.
class MemoryOnDisk {
 public:
  MemoryOnDisk(DiskRecord& record, const std::vector<std::string>& names) : record_(record) {
    for (const std::string& name : names) files_.emplace(name, ReadWholeFile(name));
    record_.lookAtMemory = [this] { Look(); };
  }

 private:
  void Look() {
    for (; seen_ < record_.events.size(); ++seen_) {
      const DiskEvent& event = record_.events[seen_];
      files_.at(event.file).Apply(event, 0, random_);
    }
    for (auto& [name, file] : files_) LookAt(name, file.Now());
  }

  // Compares only data, and skips holes.
  void LookAt(const std::string& name, const SparseFile& known) {
    const int file = open(name.c_str(), O_RDONLY);
    struct stat status;
    fstat(file, &status);
    const off_t size = status.st_size;
    if (static_cast<size_t>(size) == known.Size()) {  // otherwise it is just being truncated
      Memory& memory = memories_[name];
      if (known.Size() != memory.size) memory.Map(file, known.Size());
      for (off_t begin, end = 0; (begin = lseek(file, end, SEEK_DATA)) >= 0 && begin < size;) {
        end = std::min(lseek(file, begin, SEEK_HOLE), size);
        for (size_t at = static_cast<size_t>(begin) / kSector * kSector;
             at < static_cast<size_t>(end); at += kSector) {
          const std::string_view sector = known.Sector(at);
          const char* bytes = memory.bytes + at;
          if (std::memcmp(bytes, sector.data(), sector.size()) != 0)
            record_.events.push_back({name, DiskEvent::kWrite, at, {bytes, sector.size()}});
        }
      }
    }
    close(file);
  }

  // A mapping that doesn't count as a use of the file.
  struct Memory {
    char* bytes = nullptr;
    size_t size = 0;

    void Map(int file, size_t newSize) {
      if (bytes) munmap(bytes, size);
      size = newSize;
      bytes = static_cast<char*>(mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0));
    }
    ~Memory() {
      if (bytes) munmap(bytes, size);
    }
  };

  DiskRecord& record_;
  std::map<std::string, FileOnDisk> files_;
  std::map<std::string, Memory> memories_;
  size_t seen_ = 0;
  std::mt19937 random_;
};

}  // namespace vlt
