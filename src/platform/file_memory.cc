#include "platform/file_memory.h"

#include <fcntl.h>
#include <linux/futex.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <cstring>
#include <fstream>
#include <functional>
#include <mutex>
#include <string>

#include "platform/native_path.h"

namespace vlt {
namespace {

constexpr uintptr_t kPage = 4096;

size_t LeftInPage(const char* at, size_t size) {
  return std::min<size_t>(size, kPage - reinterpret_cast<uintptr_t>(at) % kPage);
}

}  // namespace

// Handles access to pages that are gone (SIGBUS). Signals belong to the process, so the list of all
// mapped memory does, too.
struct LostMemory {
  static std::mutex changing;
  static std::atomic<FileMemory*> first;
  static std::atomic<uint64_t> losses;
  static struct sigaction before;

  // Returns a copy of the page, or zeros if the page is gone.
  static void* CopyOf(void* page) {
    void* copy = mmap(nullptr, kPage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (copy == MAP_FAILED) return copy;
    const iovec to = {copy, kPage}, from = {page, kPage};
    process_vm_readv(getpid(), &to, 1, &from, 1, 0);  // returns an error, not a fault
    return copy;
  }

  // Replaces the page by a copy, so that the code that has accessed it continues.
  static void Handle(int signal, siginfo_t* info, void* context) {
    char* address = static_cast<char*>(info->si_addr);
    for (FileMemory* memory = first; memory; memory = memory->next_) {
      if (address < memory->bytes_ || address >= memory->bytes_ + memory->size_) continue;
      void* page = reinterpret_cast<void*>(reinterpret_cast<uintptr_t>(address) & ~(kPage - 1));
      void* copy = CopyOf(page);
      if (copy == MAP_FAILED ||
          mremap(copy, kPage, kPage, MREMAP_MAYMOVE | MREMAP_FIXED, page) != page)
        break;
      memory->isLost_ = true;
      ++losses;
      return;
    }
    if (before.sa_flags & SA_SIGINFO) return before.sa_sigaction(signal, info, context);
    if (before.sa_handler != SIG_DFL && before.sa_handler != SIG_IGN)
      return before.sa_handler(signal);
    ::signal(signal, SIG_DFL);  // the access is repeated and ends the process
  }

  static void Watch() {
    struct sigaction present;
    if (sigaction(SIGBUS, nullptr, &present) != 0 ||
        ((present.sa_flags & SA_SIGINFO) && present.sa_sigaction == Handle))
      return;
    before = present;
    struct sigaction action = {};
    action.sa_sigaction = Handle;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    sigaction(SIGBUS, &action, nullptr);
  }

  static void Add(FileMemory& memory) {
    std::lock_guard guard(changing);
    Watch();
    memory.next_ = first;
    if (memory.next_) memory.next_->previous_ = &memory;
    first = &memory;
  }

  static void Remove(FileMemory& memory) {
    std::lock_guard guard(changing);
    if (memory.next_) memory.next_->previous_ = memory.previous_;
    if (memory.previous_)
      memory.previous_->next_ = memory.next_;
    else
      first = memory.next_;
  }
};

std::mutex LostMemory::changing;
std::atomic<FileMemory*> LostMemory::first;
std::atomic<uint64_t> LostMemory::losses;
struct sigaction LostMemory::before;

// Mapped memory keeps the locks of its descriptor, even after that is closed. So it gets a
// descriptor of its own, without locks, if the system allows one.
FileMemory::FileMemory(const File& file, uint64_t offset, size_t size, Kind kind) : size_(size) {
  const bool isShared = kind == kShared;
  const int rights = isShared && file.ReadOnly() ? PROT_READ : PROT_READ | PROT_WRITE;
  int own = -1;
  if (isShared) {
    const int access = file.ReadOnly() ? O_RDONLY : O_RDWR;
    own = open(LinkTo(file.Descriptor()).c_str(), access | O_CLOEXEC);
  }
  void* memory = mmap(nullptr, size, rights, isShared ? MAP_SHARED : MAP_PRIVATE | MAP_ANONYMOUS,
                      own >= 0 || !isShared ? own : file.Descriptor(),
                      isShared ? static_cast<off_t>(offset) : 0);
  const int failure = errno;
  if (own >= 0) close(own);
  errno = failure;
  if (memory == MAP_FAILED) FailOs();
  bytes_ = static_cast<char*>(memory);
  LostMemory::Add(*this);
}

FileMemory::~FileMemory() {
  LostMemory::Remove(*this);
  munmap(bytes_, size_);
}

uint64_t FileMemory::Losses() {
  return LostMemory::losses;
}

uint64_t FileMemory::Run() {
  static const uint64_t run = [] {
    std::ifstream file("/proc/sys/kernel/random/boot_id");
    std::string name;
    std::getline(file, name);
    return std::hash<std::string>()(name);
  }();
  return run;
}

void FileMemory::Await(const std::atomic<uint32_t>& number, uint32_t known, int milliseconds,
                       uint32_t who) {
  timespec limit;  // an absolute time, as FUTEX_WAIT_BITSET requires
  clock_gettime(CLOCK_MONOTONIC, &limit);
  const int64_t end = limit.tv_nsec / 1000000 + milliseconds;
  limit = {limit.tv_sec + end / 1000, end % 1000 * 1000000};
  syscall(SYS_futex, &number, FUTEX_WAIT_BITSET, known, &limit, nullptr, who);
}

bool FileMemory::Wake(const std::atomic<uint32_t>& number, uint32_t whom) {
  return syscall(SYS_futex, &number, FUTEX_WAKE_BITSET, INT_MAX, nullptr, nullptr, whom) > 0;
}

void FileMemory::Copy(char* to, const char* from, size_t size) {
  for (size_t part; size > 0; to += part, from += part, size -= part)
    std::memcpy(to, from, part = LeftInPage(to, size));
}

void FileMemory::Clear(char* from, size_t size) {
  for (size_t part; size > 0; from += part, size -= part)
    std::memset(from, 0, part = LeftInPage(from, size));
}

}  // namespace vlt
