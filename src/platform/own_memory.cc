#include "platform/own_memory.h"

#include <sys/uio.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cinttypes>
#include <cstdio>
#include <cstring>
#include <memory>

namespace vlt {
namespace {

constexpr uint64_t kPage = 4096;

// Returns true if the range lies in mapped memory with that right ("r" or "w"), according to the system's list.
bool IsMapped(uint64_t address, size_t length, char right) {
  std::unique_ptr<FILE, int (*)(FILE*)> maps(std::fopen("/proc/self/maps", "re"), std::fclose);
  char line[512], rights[5];
  uint64_t from, to, end = address + length;
  while (maps && address < end && std::fgets(line, sizeof line, maps.get())) {
    if (std::sscanf(line, "%" SCNx64 "-%" SCNx64 " %4s", &from, &to, rights) != 3) continue;
    if (address >= from && address < to && std::strchr(rights, right)) address = to;
  }
  return maps && address >= end;
}

// The system copies between two addresses, and reports an error if one is wrong. If a sandbox
// forbids that call, the system's list of mapped memory is used instead.
bool Copy(uint64_t address, void* own, size_t length, bool write) {
  if (address + length < address) return false;
  void* there = reinterpret_cast<void*>(address);
  iovec here = {own, length}, remote = {there, length};
  ssize_t done = write ? process_vm_writev(getpid(), &here, 1, &remote, 1, 0)
                       : process_vm_readv(getpid(), &here, 1, &remote, 1, 0);
  if (done >= 0) return static_cast<size_t>(done) == length;
  if (errno != EPERM && errno != ENOSYS) return false;
  if (!IsMapped(address, length, write ? 'w' : 'r')) return false;
  std::memcpy(write ? there : own, write ? own : there, length);
  return true;
}

}  // namespace

bool ReadOwnMemory(uint64_t address, size_t length, std::string& bytes) {
  std::string found;
  // Reads piece by piece: a length beyond all memory is refused like a wrong address, and not
  // allocated first.
  for (size_t done = 0; done < length;) {
    size_t part = std::min<size_t>(length - done, 1 << 20);
    found.resize(done + part);
    if (!Copy(address + done, found.data() + done, part, false)) return false;
    done += part;
  }
  bytes = std::move(found);
  return true;
}

bool ReadOwnText(uint64_t address, std::string& text) {
  std::string found;
  char page[kPage];
  for (;;) {
    size_t part = kPage - address % kPage;  // the next page may not exist
    if (!Copy(address, page, part, false)) return false;
    const void* end = std::memchr(page, 0, part);
    found.append(page, end ? static_cast<const char*>(end) - page : part);
    if (end) break;
    address += part;
  }
  text = std::move(found);
  return true;
}

bool WriteOwnMemory(uint64_t address, std::string_view bytes) {
  return Copy(address, const_cast<char*>(bytes.data()), bytes.size(), true);
}

}  // namespace vlt
