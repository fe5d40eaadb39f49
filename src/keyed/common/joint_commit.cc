// Transactions over several files: in all of them or in none, whatever ends the program.
//
//   staged     Each file has the changes in its live pages, with the transaction's number and the names of all, and
//              they have reached the disk. Readers don't see them yet.
//   decided    One file leads: it says that they count.
//   committed  They count in each file for itself, and are saved. The leader forgets the number last.
//
// Whoever finds a number there after a kill asks the leader.
#include <algorithm>

#include "keyed/common/disk_store.h"
#include "platform/folder.h"
#include "platform/path.h"

namespace vlt {

void DiskStore::CommitTogether(const std::vector<DiskStore*>& stores,
                               const std::function<void()>& commitOthers) {
  std::vector<DiskStore*> changed;
  bool canShare = true;
  for (DiskStore* store : stores) {
    store->file_ = store->holder_;
    if (store->Dirty().empty() && !store->HeaderChanged()) continue;
    changed.push_back(store);
    canShare &= store->CanShareMemory();
  }
  if (changed.empty() || !canShare || (changed.size() == 1 && !commitOthers)) {
    if (commitOthers) commitOthers();
    for (DiskStore* store : changed) store->WriteHeld();
    return;
  }

  std::string names;
  std::vector<File*> files;
  for (DiskStore* store : changed) {
    names.append(store->file_->Path()).append(1, '\0');
    files.push_back(store->file_);
  }
  const uint64_t number = LivePages::NewNumber();
  DiskStore& leader = *changed.front();
  size_t begun = 0;
  try {
    for (DiskStore* store : changed) {
      store->BeginStatement();
      ++begun;
      if (store->file_->ReadOnly()) throw OsError(kOsBusy);
      if (store->IsDiskFull()) throw OsError(kOsDiskFull);
      store->WriteLive([&] { store->live_->Stage(number, store == &leader, names); });
    }
    File::SyncAll(files);
    if (commitOthers) commitOthers();
    leader.live_->Decide();
    leader.file_->Sync();
  } catch (...) {
    for (size_t i = 0; i < begun; ++i) {
      if (changed[i]->live_) changed[i]->live_->Abandon();
      changed[i]->UndoStatement();
    }
    throw;
  }
  for (DiskStore* store : changed) {
    store->live_->CommitStaged();
    store->state_ = store->live_->Now();
    store->ChangesWritten();
    store->isUnsafe_ = true;
  }
  // The leader comes last: as long as it says that the transaction counts, all others can be settled.
  SaveTogether(changed);
  for (size_t i = changed.size(); i-- > 0;) changed[i]->live_->ForgetStaged();
}

// A program was killed while it saved a transaction over several files. Whoever gets the lock of one of them
// first finishes its part there, or drops it.
void DiskStore::Settle() {
  if (file_->ReadOnly() || !lock_.TryLock(*file_)) return;
  const LivePages::Staged staged = live_->StagedHere();
  const std::vector<std::string> names = live_->StagedNames();
  // Without names a power cut came before the transaction could count.
  if (staged.leads ? staged.isDecided
                   : !names.empty() && CountsWith(names.front(), staged.transaction)) {
    live_->CommitStaged();
    if (staged.leads)
      for (size_t i = 1; i < names.size(); ++i) SettleElsewhere(names[i], staged.transaction);
    SaveLive();
  }
  live_->ForgetStaged();
}

namespace {

LivePages::Staged StagedIn(const std::string& name) {
  try {
    return LivePages::StagedIn(File::Open(name, Access::kRead, Sharing::kUnseen));
  } catch (const OsError& e) {
    if (e.number != kOsNotFound) throw;
    return {};
  }
}

}  // namespace

// The files of one transaction may have been copied, restored or renamed since. The one beside this file comes
// first, then the one that there was; without either it may be any in their folders.
std::vector<std::string> DiskStore::PartsOf(uint64_t transaction, const std::string& name) {
  const FileId own = file_->Id();
  std::vector<std::string> parts;
  auto look = [&](const std::string& place) {
    const std::optional<FileInfo> info = FindFile(place);
    const bool isOther = info && info->kind == FileKind::kFile && info->id != own;
    if (isOther && StagedIn(place).transaction == transaction) parts.push_back(place);
  };
  const std::string here(FolderPart(file_->Path())), there(FolderPart(name));
  const std::string beside = here + std::string(FileNamePart(name));
  look(beside);
  if (beside != name) try {
      look(name);
    } catch (const ValueError&) {
      if (parts.empty()) throw;
    }
  for (const std::string& folder : {here, there}) {
    if (!parts.empty() || !FindFile(folder)) break;
    for (const FolderEntry& entry : ListFolder(folder)) try {
        look(folder + entry.name);
      } catch (const ValueError&) {
        // It belongs to others.
      }
  }
  return parts;
}

bool DiskStore::CountsWith(const std::string& leader, uint64_t transaction) {
  for (const std::string& name : PartsOf(transaction, leader)) {
    const LivePages::Staged there = StagedIn(name);
    if (there.transaction == transaction && there.leads) return there.isDecided;
  }
  if (host_.report && !FindFile(leader))
    host_.report("A transaction over " + file_->Path() + " and " + leader +
                 " was not finished, and the second file is gone");
  return false;
}

// It is the number there that is waited for, not the lock: whoever has that one settles the transaction first,
// and may wait for this file afterwards.
void DiskStore::SettleElsewhere(const std::string& name, uint64_t transaction) {
  for (const std::string& place : PartsOf(transaction, name))
    while (StagedIn(place).transaction == transaction) {
      File file = File::Open(place);
      if (host_.visit) host_.visit(file);
      if (host_.whileWaiting) host_.whileWaiting();
    }
}

}  // namespace vlt
