#include "platform/amended_file.h"

#include <signal.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <optional>
#include <utility>

#include "platform/folder.h"
#include "platform/path.h"
#include "platform/process.h"

namespace vlt {
namespace {

constexpr uint64_t kPage = 4096;
constexpr size_t kPiece = 1 << 20;
constexpr int kMillisecondsForOthers = 1000;
// So soon after a change of our own nobody can have read the file, and be about to change it.
constexpr uint64_t kTooSoonForOthers = 20000;

int64_t Now() {
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::nanoseconds>(now).count();
}

// Of a copy, with the number of its process behind it.
constexpr std::string_view kCopy = ".new";

// What killed processes have left beside the file.
void EraseLeftCopies(const std::string& name) {
  const std::string_view folder = FolderPart(name);
  const std::string start = name.substr(folder.size()).append(kCopy);
  for (const FolderEntry& entry : ListFolder(folder)) {
    const std::string_view rest =
        std::string_view(entry.name).substr(std::min(start.size(), entry.name.size()));
    if (!entry.name.starts_with(start) || rest.find_first_not_of("0123456789-") != rest.npos)
      continue;
    const int process = std::atoi(rest.data());
    if (process > 0 && kill(process, 0) != 0 && errno == ESRCH)
      EraseFile(std::string(folder) + entry.name);
  }
}

// Keeps others from changing the file, which may take the copy's place meanwhile.
class Gate {
 public:
  Gate(File& file, File& copy) : file_(file), copy_(copy) {
    if (!file_.Lock(Region::Gate(), LockKind::kExclusive, kMillisecondsForOthers))
      throw OsError(kOsBusy);
  }
  ~Gate() {
    for (File* file : {&file_, &copy_})
      if (*file) file->Unlock(Region::Gate());
  }
  Gate(const Gate&) = delete;

 private:
  File &file_, &copy_;
};

}  // namespace

AmendedFile::AmendedFile(std::string_view name, const FileInfo& whenRead)
    : name_(FullPath(name)), known_(whenRead) {}

AmendedFile::~AmendedFile() {
  if (copy_) file_.EraseBeside(suffix_);
}

void AmendedFile::Open() {
  if (file_) return;
  file_ = File::Open(name_);
  if (file_.ReadOnly()) throw OsError(kOsBusy);
}

size_t AmendedFile::Read(uint64_t at, char* to, size_t room) {
  Open();
  return file_.Read(at, to, room);
}

// A file that was renamed, or replaced by another one, has a new version too. That of a change of our own
// lies between the version before it and the moment when it was done.
bool AmendedFile::IsAsKnown() const {
  const FileInfo now = file_.Info();
  const uint64_t last = std::max(known_.version, static_cast<uint64_t>(changedAt_));
  return now.id == known_.id && now.size == known_.size && now.version >= known_.version &&
         now.version <= last;
}

bool AmendedFile::Replace(uint64_t from, uint64_t to, std::string_view text) {
  Open();
  const uint64_t size = known_.size + text.size() - (to - from);
  const bool isInPlace = from / kPage == (size - 1) / kPage;
  const bool isAlone = static_cast<uint64_t>(Now() - changedAt_) < kTooSoonForOthers;
  std::optional<Gate> gate;
  if (!isAlone) {
    gate.emplace(file_, copy_);
    if (!IsAsKnown()) return false;
  }

  if (from < known_.size - tail_.size()) tail_ = file_.Read(from, known_.size - from);
  const uint64_t tailAt = known_.size - tail_.size();
  tail_.replace(from - tailAt, to - from, text);
  try {
    if (isInPlace)
      file_.Write(from, std::string_view(tail_).substr(from - tailAt));
    else
      WriteCopy(from, tailAt);
  } catch (const OsError&) {
    tail_.clear();
    throw;
  }
  if (tail_.size() > kPiece) tail_ = {};
  same_ = std::min(same_, from);
  known_.size = size;
  changedAt_ = Now();
  return true;
}

void AmendedFile::WriteCopy(uint64_t from, uint64_t tailAt) {
  if (!copy_) {
    try {
      EraseLeftCopies(name_);
    } catch (const OsError&) {  // they do no harm
    }
    suffix_ =
        std::string(kCopy) + std::to_string(ProcessId()) + "-" + std::to_string(file_.Descriptor());
    copy_ = file_.OpenBeside(suffix_, true);
    if (!copy_) throw OsError(kOsBusy);
    copy_.Resize(0);
    same_ = 0;
  }
  while (same_ < tailAt) {
    const std::string piece = file_.Read(same_, std::min<uint64_t>(kPiece, tailAt - same_));
    copy_.Write(same_, piece);
    same_ += piece.size();
  }
  same_ = std::min(same_, from);
  copy_.Write(same_, std::string_view(tail_).substr(same_ - tailAt));
  same_ = from;
  if (file_.SwapWithBeside(suffix_)) {
    std::swap(file_, copy_);
  } else {
    file_ = std::move(copy_);
    copy_ = File();
  }
  tail_.erase(0, from - tailAt);
  known_ = file_.Info();
}

void AmendedFile::Sync() {
  if (file_) file_.Sync();
}

}  // namespace vlt
