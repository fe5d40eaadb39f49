// Two-phase commit: a transaction over several files takes effect in all of them or in none, for everybody at the same
// moment, whatever ends the program.
//
//   staged     Each file has the changes in its shadow pages, as a commit that doesn't count yet, with the names of all
//              files and the transaction's number. All that has reached the disk.
//   decided    The first file leads: it says that the transaction counts, by one store, which then reaches the disk.
//   committed  Each file counts the commit for itself, is saved and forgets the number, the leader last.
//
// Databases that take part commit before the transaction is decided. A kill between the two leaves only their half
// committed, since two commits can't be one. The leader notes that there are databases: the process that drops what is
// left of such a transaction writes that to the log.
//
// As long as any file has the number, the leader says what became of the transaction, and every process that finds a
// number asks:
//
// - Readers take no lock. They look at the leader's shadow pages, and treat what is staged in their own file as
//   committed, or as absent. The answer holds only while the number is there.
// - A process that gets the lock of a file and finds a number there knows that the program is gone. Before anything
//   else, it commits what is staged and saves it, or drops it; in the leader, it has the other files finished first. If
//   others read at the same moment, or if it may not write, it remains a reader.
// - A process that closes a file, or wants its changes on the disk, leaves the number and all shadow pages to the next
//   one.
#include <algorithm>
#include <chrono>
#include <thread>

#include "keyed/common/disk_store.h"
#include "platform/files_of_libraries.h"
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
    canShare &= store->HasLive();
  }
  if (changed.empty() || !canShare || (changed.size() == 1 && !commitOthers)) {
    if (commitOthers) commitOthers();
    for (DiskStore* store : changed) store->ForGood([store] { store->WriteHeld(); });
    return;
  }

  std::string names;
  std::vector<File*> files;
  for (DiskStore* store : changed) {
    names.append(store->file_->Path()).append(1, '\0');
    files.push_back(store->file_);
  }
  const uint64_t number = ShadowPages::NewNumber();
  DiskStore& leader = *changed.front();
  const auto roleOf = [&](DiskStore* store) {
    if (store != &leader) return ShadowPages::kFollows;
    return commitOthers ? ShadowPages::kLeadsWithOthers : ShadowPages::kLeads;
  };
  size_t begun = 0;
  try {
    for (DiskStore* store : changed) {
      store->BeginStatement();
      ++begun;
      if (store->file_->ReadOnly()) throw OsError(kOsBusy);
      if (store->IsDiskFull()) throw OsError(kOsDiskFull);
      store->WriteLive([&] { store->live_->Stage(number, roleOf(store), names); });
    }
    File::SyncAll(files);
    if (commitOthers) {
      leader.live_->LetOthersCommit();
      commitOthers();
    }
    leader.live_->Decide();  // from now on, others may have seen the commit
  } catch (...) {
    while (begun-- > 0) {
      if (changed[begun]->live_) changed[begun]->live_->Abandon();
      changed[begun]->UndoStatement();
    }
    throw;
  }

  for (DiskStore* store : changed) {
    store->live_->SeeStaged(number, true);
    store->state_ = store->live_->Now();
    store->ChangesWritten();
    store->isUnsafe_ = true;
  }
  try {
    leader.file_->Sync();
    for (DiskStore* store : changed) store->live_->CommitStaged();
    SaveTogether(changed);
    for (size_t i = changed.size(); i-- > 0;) changed[i]->live_->ForgetStaged();
  } catch (const ValueError&) {
    // EndTransaction reports why the disk refuses it. The next process that has the files tries again.
  }
}

// --- Readers

// Returns false if the answer requires the lock.
bool DiskStore::SeesTransaction() {
  for (;;) {
    const ShadowPages::Staged staged = live_->StagedHere();
    if (staged.transaction == 0 || live_->Sees(staged.transaction)) return true;
    const std::optional<bool> counts =
        staged.leads ? staged.isDecided : AskLeader(staged.transaction);
    if (counts && live_->SeeStaged(staged.transaction, *counts)) return true;
    if (!counts && live_->StagedHere().transaction == staged.transaction) return false;
  }
}

std::optional<bool> DiskStore::AskLeader(uint64_t transaction) {
  const auto answer = [&]() -> std::optional<bool> {
    if (!leader_) return std::nullopt;
    const ShadowPages::Staged there = leader_->Now();
    const bool leads = there.transaction == transaction && there.leads;
    // The answer belongs to this transaction only if the number is still there.
    if (!leads || leader_->Now().transaction != transaction) return std::nullopt;
    return there.isDecided;
  };
  std::optional<bool> counts = answer();
  if (counts) return counts;
  try {
    const std::vector<std::string> names = live_->StagedNames();
    if (names.empty() || live_->StagedHere().transaction != transaction) return std::nullopt;
    for (const std::string& name : PartsOf(transaction, names.front(), Search::kByName)) {
      leader_ = ShadowPages::Elsewhere::In(File::Open(name, Access::kRead, Sharing::kUnseen));
      counts = answer();
      if (counts) break;
    }
  } catch (const ValueError&) {
    // The file belongs to others.
  }
  return counts;
}

// --- After a kill

// Returns false if the other files have to be settled first, without this lock.
// Requires: the header lock.
bool DiskStore::Settle() {
  const ShadowPages::Staged staged = live_->StagedHere();
  const std::vector<std::string> names = live_->StagedNames();
  if (!CanShareMemory()) RequireParts(staged.transaction, names);
  // If there are no names, a power cut came before the transaction could count.
  const bool counts = staged.leads
                          ? staged.isDecided
                          : !names.empty() && CountsWith(names.front(), staged.transaction);
  if (file_->ReadOnly() || (use_ == Use::kStatement && !lock_.TryLock(*file_))) {
    live_->SeeStaged(staged.transaction, counts);
    return true;
  }
  if (counts) {
    live_->CommitStaged();
    unsettled_ = {staged.transaction, {}};
    for (size_t i = 1; staged.leads && i < names.size(); ++i)
      for (std::string& name : PartsOf(staged.transaction, names[i]))
        unsettled_.names.push_back(std::move(name));
    if (!unsettled_.names.empty()) return false;
  }
  // Dropped changes leave marks, and others may rely on what was there before.
  if (!counts) live_->ForgetStaged();
  if (!counts && staged.mayBeElsewhere && host_.report) {
    std::string all;
    for (const std::string& name : names) all.append(all.empty() ? "" : ", ").append(name);
    host_.report("A program was ended while it saved a transaction, whose changes are not in " +
                 all + ". A database in this transaction may have committed its part");
  }
  if (CanShareMemory()) SaveLive();
  if (counts) live_->ForgetStaged();
  return true;
}

// The names are those on the server. From another computer, the files are looked for beside this one, and those in
// other folders may be out of reach. Then nothing may be committed, dropped or cut off.
void DiskStore::RequireParts(uint64_t transaction, const std::vector<std::string>& names) {
  for (const std::string& name : names) {
    const std::string beside = std::string(FolderPart(file_->Path())).append(FileNamePart(name));
    if (FindFile(beside) || FindFile(name) || !PartsOf(transaction, name).empty()) continue;
    if (host_.report)
      host_.report("A transaction in " + file_->Path() + " and " + name +
                   " was not finished: open the file once on its server, where both files are");
    throw OsError(kOsBusy);
  }
}

// Waits until the number has gone from the other file, not for the lock of that file. The process that has that lock
// settles the transaction first, and may wait for this file afterwards: a deadlock.
void DiskStore::SettleElsewhere() {
  struct IsSettled {};
  File* const file = file_;
  const auto [transaction, names] = std::exchange(unsettled_, {});
  for (const std::string& name : names) try {
      const File other = File::Open(name, Access::kRead, Sharing::kUnseen);
      const auto whileWaiting = [&, number = transaction] {
        if (ShadowPages::StagedIn(other).transaction != number) throw IsSettled{};
        if (host_.whileWaiting) host_.whileWaiting();
      };
      for (;; whileWaiting()) try {
          File visited = File::Open(name);
          if (visited.ReadOnly()) {
            OsError refused(kOsBusy);
            refused.missesRight = true;
            throw refused;
          }
          if (host_.visit) host_.visit(visited, whileWaiting);
        } catch (const OsError& e) {
          // Another process has it alone, and settles it.
          if (e.number != kOsBusy || e.missesRight) throw;
          std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    } catch (const IsSettled&) {
      file_ = file;
    }
}

namespace {

ShadowPages::Staged StagedIn(const std::string& name) {
  try {
    return ShadowPages::StagedIn(File::Open(name, Access::kRead, Sharing::kUnseen));
  } catch (const OsError& e) {
    if (e.number != kOsNotFound) throw;
    return {};
  }
}

}  // namespace

// The files of a transaction may have been copied, restored or renamed since. The one beside this file is tried first,
// then the one at the noted path: if either exists without the number, it has been settled. If neither exists, it may
// be any file in their folders. A folder that can't be listed counts as one without it.
std::vector<std::string> DiskStore::PartsOf(uint64_t transaction, const std::string& name,
                                            Search search) {
  const FileId own = file_->Id();
  std::vector<std::string> parts;
  // Returns true if there is such a file.
  const auto look = [&](const std::string& place, const std::vector<FileId>& untouched = {}) {
    const std::optional<FileInfo> info = FindFile(place);
    if (!info || info->kind != FileKind::kFile || info->id == own ||
        std::ranges::find(untouched, info->id) != untouched.end())
      return false;
    if (StagedIn(place).transaction == transaction) parts.push_back(place);
    return true;
  };
  const std::string here(FolderPart(file_->Path())), there(FolderPart(name));
  const std::string beside = here + std::string(FileNamePart(name));
  bool isThere = look(beside);
  if (beside != name) try {
      isThere |= look(name);
    } catch (const ValueError&) {
      if (!isThere) throw;
    }
  if (isThere || search == Search::kByName) return parts;
  const std::vector<FileId> untouched = FilesOfLibraries();
  for (const std::string& folder : {here, there}) try {
      if (!parts.empty()) break;
      for (const FolderEntry& entry : ListFolder(folder)) try {
          look(folder + entry.name, untouched);
        } catch (const ValueError&) {
          // The file belongs to others.
        }
    } catch (const OsError&) {
      // This process may not list the folder.
    }
  return parts;
}

// The leader's answer has to be on the disk before anybody acts on it.
bool DiskStore::CountsWith(const std::string& leader, uint64_t transaction) {
  for (const std::string& name : PartsOf(transaction, leader)) {
    File file = File::Open(name, Access::kRead, Sharing::kUnseen);
    const ShadowPages::Staged there = ShadowPages::StagedIn(file);
    if (there.transaction != transaction || !there.leads) continue;
    if (there.isDecided) file.Sync();
    return there.isDecided;
  }
  if (host_.report && !FindFile(leader))
    host_.report("A transaction in " + file_->Path() + " and " + leader +
                 " was not finished, and the second file is missing");
  return false;
}

}  // namespace vlt
