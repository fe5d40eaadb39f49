// What a disk may have of a file when the power goes: all that was synced, and of what was written since any part,
// sector by sector.
#pragma once

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>
#include <map>
#include <random>
#include <string>
#include <unordered_set>
#include <vector>

#include "platform/whole_file.h"
#include "platform/write_fault.h"

namespace vlt {

inline constexpr size_t kSector = 512, kPage = 4096;

// The file as the programs see it, and as a disk may have it.
class FileOnDisk {
 public:
  explicit FileOnDisk(std::string content) : now_(content), disk_(std::move(content)) {}

  // written: how many of a hundred sectors reach the disk soon.
  void Apply(const DiskEvent& event, unsigned written, std::mt19937& random) {
    switch (event.kind) {
      case DiskEvent::kWrite:
        now_.resize(std::max<size_t>(now_.size(), event.offset + event.bytes.size()));
        event.bytes.copy(&now_[event.offset], event.bytes.size());
        for (size_t at = event.offset / kSector * kSector; at < event.offset + event.bytes.size();
             at += kSector) {
          unsynced_.insert(at);
          if (random() % 100 < written) WriteSector(at);
        }
        break;
      case DiskEvent::kResize:
        now_.resize(event.offset);
        cut_ = std::min<size_t>(cut_, event.offset);
        if (random() % 100 < written) Cut();
        break;
      case DiskEvent::kSync:
        if (cut_ != std::string::npos) Cut();
        for (size_t at : unsynced_)
          if (at < now_.size()) WriteSector(at);
        disk_.resize(now_.size());
        unsynced_.clear();
    }
  }

  const std::string& Now() const { return now_; }
  const std::string& OnDisk() const { return disk_; }

 private:
  // What is written behind the new end of a file comes after the cut.
  void Cut() {
    if (cut_ < disk_.size()) disk_.resize(cut_);
    cut_ = std::string::npos;
  }

  void WriteSector(size_t at) {
    if (at + kSector > cut_) Cut();
    std::string_view sector = std::string_view(now_).substr(at, kSector);
    disk_.resize(std::max(disk_.size(), at + sector.size()));
    sector.copy(&disk_[at], sector.size());
  }

  std::string now_, disk_;
  std::unordered_set<size_t> unsynced_;
  size_t cut_ = std::string::npos;
};

// Shared memory reaches the disk at any moment: each state of it is as good as a write.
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
    for (auto& [name, file] : files_) LookAt(name, file);
  }

  void LookAt(const std::string& name, const FileOnDisk& file) {
    const std::string& known = file.Now();
    Memory& memory = memories_[name];
    struct stat status;
    stat(name.c_str(), &status);
    const size_t size = static_cast<size_t>(status.st_size);
    if (size != known.size()) return;  // it is just being cut off
    if (size != memory.size) memory.Map(name, size);
    for (size_t at = 0; at < size; at += kPage) {
      if (std::memcmp(memory.bytes + at, &known[at], std::min(kPage, size - at)) == 0) continue;
      for (size_t sector = at; sector < std::min(at + kPage, size); sector += kSector) {
        const std::string_view bytes(memory.bytes + sector, std::min(kSector, size - sector));
        if (known.compare(sector, kSector, bytes) != 0)
          record_.events.push_back({name, DiskEvent::kWrite, sector, std::string(bytes)});
      }
    }
  }

  // Seen in a way that counts for nobody as a use of the file.
  struct Memory {
    char* bytes = nullptr;
    size_t size = 0;

    void Map(const std::string& name, size_t newSize) {
      if (bytes) munmap(bytes, size);
      const int file = open(name.c_str(), O_RDONLY);
      size = newSize;
      bytes = static_cast<char*>(mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0));
      close(file);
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
