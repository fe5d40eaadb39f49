#include "keyed/check/repair.h"

#include <utility>

#include "keyed/common/file_password.h"
#include "keyed/common/named_items.h"
#include "keyed/keyed_file.h"
#include "platform/folder.h"
#include "platform/followed_links.h"
#include "platform/os_error.h"
#include "platform/path.h"

namespace vlt {
namespace {

// Copies the file's other items. The names of keys and the password have been copied already.
void CopyItems(KeyedFile& from, KeyedFile& to) {
  try {
    int end = 1;
    while (to.ReadItem(end)) ++end;
    constexpr int kMostItems = 1000;  // a damaged chain may have a cycle
    for (int n = 1; n <= kMostItems; ++n) {
      const std::optional<std::string> item = from.ReadItem(n);
      if (!item) break;
      if (!NamedItems::NamedKey(*item) && !item->starts_with(kPasswordTag))
        to.WriteItem(end++, *item);
    }
  } catch (const ValueError&) {  // items after a damaged one can't be found
  }
}

RepairReport Copy(KeyedFile& from, KeyedFile& to) {
  RepairReport report;
  if (from.HasPassword()) to.CopyPassword(from);
  report.expected = from.Records();
  const bool hasExternalKey = from.Definition().HasExternalKey();
  report.unreadable = from.ReadAll([&](const RecordView& record, int separator) {
    to.SetSeparator(separator);
    RecordChoice choice;
    if (hasExternalKey) choice.key = record.externalKey;
    try {
      const KeyedAnswer answer =
          to.Write(choice, record.data, {.wanted = WriteOptions::kNew, .anyLength = true});
      ++(answer == KeyedAnswer::kDone ? report.records : report.refused);
    } catch (const ValueError&) {
      ++report.refused;
    }
  });
  to.CountOnFrom(from);
  CopyItems(from, to);
  return report;
}

// Returns the path of the open file if the name is a link. The link still leads to the file after the repair, since the
// new file is put where the old one is.
std::string WithoutLink(std::string_view name, const File& file) {
  const std::string folder(FolderPart(name)), real = file.Path();
  const std::string here = RealPath(folder.empty() ? "." : folder);
  return real == here + "/" + std::string(FileNamePart(name)) ? std::string(name) : real;
}

}  // namespace

RepairReport RepairKeyedFile(std::string_view named, std::string_view password) {
  File damaged = File::Open(named, Access::kReadWrite, Sharing::kExclusive);
  const std::string name = WithoutLink(named, damaged);
  const std::string old = name + std::string(kDamagedSuffix), repaired = name + ".repaired";
  if (FindFile(old)) throw OsError(kOsExists);
  // Each file has its own cache: blocks of one are released while the other one is read.
  KeyedFiles damagedFiles, soundFiles;
  auto from = damagedFiles.Open(std::move(damaged), KeyedFiles::OnlyThis(password));
  if (from->SystemFile().ReadOnly()) {
    RequireWritableByLinks(named);
    OsError refused(kOsBusy);
    refused.missesRight = true;
    throw refused;
  }
  if (from->Definition().recordSize == 0) Fail(Error::FileType);

  KeyedDefinition definition = from->Definition();
  definition.enciphered = false;
  File made = File::Create(repaired, Sharing::kExclusive);
  soundFiles.MakeEmpty(made, definition);
  from->SystemFile().GiveRightsTo(made.Descriptor());
  made.Publish();
  auto to = soundFiles.Open(std::move(made));
  to->TryLockExclusive();
  RepairReport report;
  try {
    report = Copy(*from, *to);
    to->Close();
    from->Close();
  } catch (...) {
    to.reset();
    EraseFile(repaired);
    throw;
  }
  RenameFile(name, old);
  RenameFile(repaired, name);
  report.damaged = old;
  return report;
}

}  // namespace vlt
