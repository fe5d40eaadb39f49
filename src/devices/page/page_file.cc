/*
 * Collects the bytes of a document and writes them in large blocks, to a new file, a device or a
 * replacement for an existing file. Write is followed by Complete or Finish, or by GiveUp, which
 * leaves an existing file as it was.
 */
#include "devices/page/page_file.h"

#include <optional>

#include "core/file_names.h"
#include "core/interpreter.h"
#include "platform/folder.h"

namespace vlt {

constexpr size_t kWriteAtOnce = 256 * 1024;

PageFile PageFile::OpenNew(Interpreter& in, std::string_view typed) {
  FileName name(in, typed);
  while (name.Next()) {
    const std::optional<FileInfo> found = FindFile(name.Path());
    if (!found) continue;
    File file = File::Open(name.Path(), Access::kReadWrite, Sharing::kExclusive);
    // A device gets no path, so Remove closes it without deleting anything.
    if (found->kind != FileKind::kFile) return PageFile(std::move(file));
    PageFile made({}, name.Path());
    made.successor_.emplace(std::move(file), name.Path());
    return made;
  }
  std::optional<OsError> failure;
  for (name.RestartForCreation(); name.Next();) {
    try {
      File file = File::Create(name.Path(), Sharing::kExclusive);
      file.Publish();
      return PageFile(std::move(file), name.Path());
    } catch (const OsError& error) {
      failure = error;
    }
  }
  if (failure) throw *failure;
  RaiseError(in, Error::NoFile);
}

void PageFile::Write(std::string_view bytes) {
  waiting_ += bytes;
  if (waiting_.size() >= kWriteAtOnce) Flush();
}

void PageFile::Flush() {
  // After a failure, the document has a gap. Throwing again keeps Complete from putting it in
  // place.
  if (failure_) throw *failure_;
  try {
    file().WriteWhole(written_, waiting_);
  } catch (const OsError& error) {
    failure_ = error;
    throw;
  }
  written_ += waiting_.size();
  waiting_.clear();
}

void PageFile::Complete() {
  try {
    Flush();
    // Only after Flush, so the old file is replaced by a whole document.
    if (successor_) successor_->TakePlace();
  } catch (OsError& refusal) {
    // CLOSE would be retried after Error::Busy, and then succeed without the document.
    if (refusal.error == Error::Busy) {
      refusal.advice = PathFromHere(path_) + ": " + refusal.Text();
      refusal.error = Error::NotAllowed;
    }
    throw;
  }
}

void PageFile::Finish() {
  Complete();
  file().Close();
}

void PageFile::Remove() {
  file().Close();
  successor_.reset();
  // Emptying path_ makes a second call delete nothing.
  if (!path_.empty()) EraseFile(std::exchange(path_, {}));
}

void PageFile::GiveUp() {
  if (!successor_) return Remove();
  successor_.reset();
  // The path names the existing file here, which a later Remove would delete.
  path_.clear();
}

}  // namespace vlt
