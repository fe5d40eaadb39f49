/*
 * Opens and resolves paths with symbolic links, and refuses those where the owner of a followed
 * link lacks the rights for the access. The kernel is asked first, by openat2() without links; a
 * Walk follows the path part by part only if that meets a link or the call is unavailable. The
 * Walk holds descriptors of the folder and the last part, and collects the owners of links as
 * parties. Their rights are checked on these descriptors, which are then used for opening, so
 * names changed in between don't matter. Files that contain a target are judged likewise, with
 * everybody who may write them as parties.
 */
#include "platform/followed_links.h"

#include <fcntl.h>
#include <grp.h>
#include <linux/magic.h>
#include <linux/openat2.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <sys/xattr.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <vector>

#include "platform/native_path.h"
#include "platform/trust.h"

namespace vlt {
namespace {

constexpr int kMostLinks = 40;
// O_PATH holds a file without the right to read it, and without the effects that opening a device
// or pipe can have.
constexpr int kHeld = O_PATH | O_CLOEXEC;

// The values equal the three bits of each class in a file mode, so shifted modes can be compared
// with them directly.
enum Right : unsigned { kSearch = 1, kWrite = 2, kRead = 4 };

// Accounts whose rights decide about a link: one user, all members of a group, or everybody.
struct Party {
  std::string name;
  // Empty for a group or everybody, and then equal to no owner in the comparisons below.
  std::optional<uid_t> user;
  std::vector<gid_t> groups;
  std::string link;  // the path of the link
};

// If the account is unknown, the party keeps a name such as "user 1234" and has no groups.
Party PartyOfUser(uid_t user, std::string link) {
  Party party = {"user " + std::to_string(user), user, {}, std::move(link)};
  std::vector<char> room(16384);
  struct passwd entry;
  struct passwd* known = nullptr;
  if (getpwuid_r(user, &entry, room.data(), room.size(), &known) != 0 || !known) return party;
  party.name = known->pw_name;
  int count = 64;
  // If the room is too small, getgrouplist() stores the number needed in count. With 100 groups,
  // the first call fails and sets 100, and the second succeeds.
  do {
    party.groups.resize(static_cast<size_t>(count));
  } while (getgrouplist(known->pw_name, known->pw_gid, party.groups.data(), &count) < 0);
  party.groups.resize(static_cast<size_t>(count));
  return party;
}

// If the file has an access list, the group bits of its mode are the maximum for all users and
// groups of the list. The rights of the file's group are then in the list.
unsigned RightsOfGroup(int descriptor, const struct stat& status) {
  const unsigned most = status.st_mode >> 3 & 7;
  const std::string path = LinkTo(descriptor);
  constexpr const char* kList = "system.posix_acl_access";
  // No list, or a file system without lists: the group bits of the mode count as they are.
  const ssize_t size = getxattr(path.c_str(), kList, nullptr, 0);
  if (size <= 0) return most;
  std::vector<char> list(static_cast<size_t>(size));
  if (getxattr(path.c_str(), kList, list.data(), list.size()) != size) return 0;
  posix_acl_xattr_entry entry;
  for (size_t at = sizeof(posix_acl_xattr_header); at + sizeof entry <= list.size();
       at += sizeof entry) {
    std::memcpy(&entry, &list[at], sizeof entry);
    // With mode 0664 and a list that grants the file's group only reading, 4 & 6 leaves 4.
    if (le16toh(entry.e_tag) == ACL_GROUP_OBJ) return le16toh(entry.e_perm) & most;
  }
  return 0;
}

// The first class that matches decides, as in the system: with mode 0604 and no access list, a
// member of the file's group gets 0, though everybody else may read. A file that can't be examined
// gives no rights.
unsigned RightsOf(const Party& party, int descriptor) {
  struct stat status;
  if (fstat(descriptor, &status) != 0) return 0;
  if (party.user == status.st_uid) return status.st_mode >> 6 & 7;
  const bool isMember = std::ranges::find(party.groups, status.st_gid) != party.groups.end();
  return isMember ? RightsOfGroup(descriptor, status) : status.st_mode & 7;
}

bool IsSame(const struct stat& a, const struct stat& b) {
  return a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}

// Returns true if the party may search the folder and all folders around it.
bool MayReach(const Party& party, int folder) {
  // Goes up by "..", starting from the held folder rather than from a path, so it checks the
  // folders that are really around it.
  Descriptor current(openat(folder, ".", kHeld));
  while (current && (RightsOf(party, current.Number()) & kSearch) != 0) {
    Descriptor above(openat(current.Number(), "..", kHeld));
    struct stat inner, outer;
    if (!above || fstat(current.Number(), &inner) != 0 || fstat(above.Number(), &outer) != 0)
      return false;
    // The root is its own parent, so arriving there means that every folder on the way could be
    // searched.
    if (IsSame(inner, outer)) return true;
    current = std::move(above);
  }
  return false;
}

ResolvedPath Hold(Descriptor descriptor, std::string_view name) {
  FolderHandle folder(std::move(descriptor));
  // Built before the move, as the folder is empty afterwards. The path goes through its
  // descriptor, so both are returned together.
  std::string path = folder.PathOf(name);
  return {std::move(folder), std::move(path)};
}

// The start of a path: a folder that is held (FolderHandle::PathOf), the root or the current folder.
struct Start {
  int folder = AT_FDCWD;
  const char* path;
};

// "/proc/self/fd/7/a/b" gives folder 7 and "a/b", and "/proc/self/fd/7/" gives 7 and ".". Passed
// on unchanged, such a path would be refused, because its number is itself a link. The result
// points into the given text, which must outlive it.
Start StartOf(const char* path) {
  constexpr std::string_view kHeldPaths = "/proc/self/fd/";
  if (!std::string_view(path).starts_with(kHeldPaths)) return {.path = path};
  char* rest = nullptr;
  const auto folder = static_cast<int>(std::strtol(path + kHeldPaths.size(), &rest, 10));
  if (*rest != '/') return {.path = path};
  rest += std::strspn(rest, "/");
  return {folder, *rest ? rest : "."};
}

// Follows a path part by part. Each folder on the way stays the one that was checked, whatever
// others put in its place.
class Walk {
 public:
  // Returns false and sets errno if the path leads nowhere. Only its last part may be missing.
  bool To(std::string path, bool followsLast);

  bool HasLinks() const { return links_ > 0; }
  // Means something only after To() has returned true: then just the last part doesn't exist.
  bool IsMissing() const { return !last_; }
  bool IsAt(const File& file) const;
  std::string Path() const { return PathNow(folder_.Number()).append("/").append(name_); }

  // Returns the owners of the links that were followed, except for this user and root.
  const std::vector<Party>& Parties() const { return parties_; }
  bool Allows(const Party& party, unsigned rights) const;
  bool AllowsChangeOfName(const Party& party) const;
  unsigned RightsFor(int flags) const;

  int Open(int flags);
  // Gives the folder away, so this must be the last use of the object.
  ResolvedPath Hold() { return vlt::Hold(std::move(folder_), name_); }

 private:
  bool Follow(std::string& rest);

  // After To(), folder_ contains the last part and last_ is that part itself, or empty if it is
  // missing.
  Descriptor folder_, last_;
  std::string name_;
  int links_ = 0;
  std::vector<Party> parties_;
};

// For "a/b", the first round holds "a" and makes it the folder, and the second holds "b" and
// returns.
bool Walk::To(std::string path, bool followsLast) {
  if (path.empty()) {
    errno = ENOENT;
    return false;
  }
  const Start start = StartOf(path.c_str());
  folder_ = Descriptor(openat(start.folder, start.path[0] == '/' ? "/" : ".", kHeld));
  // start.path points into path, so it is copied before path is overwritten.
  path = std::string(start.path);
  while (folder_) {
    const size_t begin = std::min(path.find_first_not_of('/'), path.size());
    const size_t end = std::min(path.find('/', begin), path.size());
    // Nothing is left but slashes, as in "/": the folder itself is the last part.
    name_ = begin == end ? "." : path.substr(begin, end - begin);
    path.erase(0, end);
    const bool isLast = path.find_first_not_of('/') == path.npos;
    // With O_PATH and O_NOFOLLOW, a link is opened itself instead of its target.
    last_ = Descriptor(openat(folder_.Number(), name_.c_str(), kHeld | O_NOFOLLOW));
    struct stat status;
    if (!last_) return isLast && errno == ENOENT;
    if (fstat(last_.Number(), &status) != 0) return false;
    // A slash after the last part also makes a link be followed, whatever followsLast says.
    if (S_ISLNK(status.st_mode) && (followsLast || !path.empty())) {
      if (!Follow(path)) return false;
      // The target now stands at the start of path, and the next round opens its first part.
      if (!last_) continue;
      if (fstat(last_.Number(), &status) != 0) return false;
    }
    // For "file/", this isn't true yet. The file becomes the folder, and opening "." in it fails
    // with ENOTDIR in the next round.
    if (isLast && (path.empty() || S_ISDIR(status.st_mode))) return true;
    folder_ = std::move(last_);
  }
  return false;
}

// Puts the target before the rest of the path. A link below /proc may lead to something without a
// path, so it is opened.
bool Walk::Follow(std::string& rest) {
  // Counts over the whole path, so that links which lead to each other end with ELOOP at the 41st.
  if (++links_ > kMostLinks) {
    errno = ELOOP;
    return false;
  }
  struct stat link;
  struct statfs system;
  if (fstat(last_.Number(), &link) != 0 || fstatfs(last_.Number(), &system) != 0) return false;
  if (system.f_type == PROC_SUPER_MAGIC) {
    // Without O_NOFOLLOW, the system itself goes to the target. Since last_ is then set, To()
    // continues with it instead of reading a target text.
    last_ = Descriptor(openat(folder_.Number(), name_.c_str(), kHeld));
    return static_cast<bool>(last_);
  }
  if (link.st_uid != geteuid() && link.st_uid != 0)
    parties_.push_back(PartyOfUser(link.st_uid, Path()));
  char target[PATH_MAX];
  // The empty name reads the link that is held, not what may have taken its place.
  const ssize_t length = readlinkat(last_.Number(), "", target, sizeof target);
  if (length <= 0) return false;
  // With "/c" left and the target "x/y", the rest becomes "x/y/c". A relative target starts in the
  // folder of the link, which folder_ still holds.
  rest.insert(0, target, static_cast<size_t>(length));
  if (target[0] == '/') folder_ = Descriptor(open("/", kHeld));
  last_ = Descriptor();
  return true;
}

bool Walk::IsAt(const File& file) const {
  struct stat found, wanted;
  return last_ && fstat(last_.Number(), &found) == 0 && fstat(file.Descriptor(), &wanted) == 0 &&
         IsSame(found, wanted);
}

bool Walk::Allows(const Party& party, unsigned rights) const {
  // Creating a file needs the right to write in its folder instead.
  if (!last_) return AllowsChangeOfName(party);
  // Each right asked for must be there: with 4 granted and 6 wanted, ~4 & 6 leaves 2, so it is
  // refused.
  return MayReach(party, folder_.Number()) && (~RightsOf(party, last_.Number()) & rights) == 0;
}

bool Walk::AllowsChangeOfName(const Party& party) const {
  const int folder = folder_.Number();
  if ((RightsOf(party, folder) & kWrite) == 0 || !MayReach(party, folder)) return false;
  struct stat around, file;
  // A missing file has no owner to protect, so writing in the folder is enough. If an existing one
  // can't be examined, the answer is no.
  if (!last_ || fstat(folder, &around) != 0 || fstat(last_.Number(), &file) != 0) return !last_;
  // In a folder with the sticky bit, such as /tmp, only the owners of the file or the folder may
  // rename or erase it.
  return (around.st_mode & S_ISVTX) == 0 || party.user == around.st_uid ||
         party.user == file.st_uid;
}

unsigned Walk::RightsFor(int flags) const {
  if ((flags & O_PATH) != 0) {
    // Such a descriptor may later be used to change something. So if this process could write
    // there, the owner of the link must be able to, as well.
    const bool isWritable =
        last_ && faccessat(AT_FDCWD, LinkTo(last_.Number()).c_str(), W_OK, AT_EACCESS) == 0;
    return isWritable ? kSearch | kWrite : kSearch;
  }
  const int access = flags & O_ACCMODE;
  // O_RDONLY is 0 and can't be tested as a bit, so the whole access mode is compared.
  return access == O_RDONLY ? kRead : access == O_WRONLY ? kWrite : kRead | kWrite;
}

// Fails with EEXIST if somebody has just created the file.
int Walk::Open(int flags) {
  if (!last_) {
    errno = ENOENT;
    if ((flags & O_CREAT) == 0) return -1;
    // O_EXCL keeps this from opening a file that has appeared since To() found none and whose
    // rights nobody has checked.
    return openat(folder_.Number(), name_.c_str(), flags | O_EXCL | O_NOFOLLOW, 0666);
  }
  struct stat status;
  if (fstat(last_.Number(), &status) != 0) return -1;
  errno = S_ISLNK(status.st_mode) ? ELOOP : ENOTDIR;
  if (S_ISLNK(status.st_mode) || ((flags & O_DIRECTORY) != 0 && !S_ISDIR(status.st_mode)))
    return -1;
  if ((flags & O_PATH) != 0) return last_.Release();
  // Opens the held file again through its descriptor. That path is itself a link, so O_NOFOLLOW
  // would make this fail, and O_CREAT isn't needed for an existing file.
  return open(LinkTo(last_.Number()).c_str(), flags & ~(O_CREAT | O_NOFOLLOW));
}

int OpenDirectly(const char* path, int flags) {
  open_how how = {};
  how.flags = static_cast<uint64_t>(flags);
  // openat2() rejects a mode if no file can be created.
  if ((flags & O_CREAT) != 0) how.mode = 0666;
  how.resolve = RESOLVE_NO_SYMLINKS;
  const Start start = StartOf(path);
  return static_cast<int>(syscall(SYS_openat2, start.folder, start.path, &how, sizeof how));
}

// Older systems lack the call, and some containers forbid it.
bool MayLackCall() {
  return errno == ENOSYS || errno == EPERM;
}

// Returns all who may write the file, except for this user and root.
std::vector<Party> WritersOf(const File& link) {
  struct stat status;
  if (fstat(link.Descriptor(), &status) != 0) FailOs();
  const std::string path = link.SystemPath();
  std::vector<Party> writers;
  // The owner counts even without the right to write, since he can grant it to himself at any
  // time.
  if (status.st_uid != geteuid() && status.st_uid != 0)
    writers.push_back(PartyOfUser(status.st_uid, path));
  if ((RightsOfGroup(link.Descriptor(), status) & kWrite) != 0 && !IsOwnGroup(status.st_gid))
    writers.push_back({"members of its group", {}, {status.st_gid}, path});
  if ((status.st_mode & S_IWOTH) != 0) writers.push_back({"other users", {}, {}, path});
  return writers;
}

std::string Refusal(const Party& party, const std::string& target) {
  return PathFromHere(PathOfEntry(party.link)) + ": a link to " + PathOfEntry(target) + ", where " +
         NameFromNative(party.name) + " may not do this";
}

void RequireWritable(const Walk& walk) {
  for (const Party& party : walk.Parties())
    if (!walk.Allows(party, kWrite)) throw LinkRefusal(Refusal(party, walk.Path()));
}

}  // namespace

int OpenPath(const char* path, int flags) {
  const int opened = OpenDirectly(path, flags);
  // Errors other than a link or an unavailable call are final.
  if (opened >= 0 || (errno != ELOOP && !MayLackCall())) return opened;
  // If somebody creates the missing file between the walk and Open(), a new walk finds and checks
  // it. After the fourth attempt, EEXIST is returned.
  for (int triesLeft = 3;; --triesLeft) {
    Walk walk;
    if (!walk.To(path, (flags & O_NOFOLLOW) == 0)) return -1;
    const bool isNew = walk.IsMissing();
    if (isNew && (flags & O_CREAT) == 0) return walk.Open(flags);
    for (const Party& party : walk.Parties())
      if (!walk.Allows(party, walk.RightsFor(flags)))
        return RefuseLink(Refusal(party, walk.Path()));
    const int found = walk.Open(flags);
    if (found >= 0 || !isNew || errno != EEXIST || triesLeft == 0) return found;
  }
}

int OpenWithoutLinks(const char* path, int flags) {
  const int opened = OpenDirectly(path, flags);
  if (opened >= 0 || !MayLackCall()) return opened;
  Walk walk;
  // Follows the last part too, so that a link there is counted. The result is then ELOOP, as from
  // the system call.
  if (!walk.To(path, true)) return -1;
  if (!walk.HasLinks()) return walk.Open(flags);
  errno = ELOOP;
  return -1;
}

ResolvedPath ResolveParent(const std::string& path, Links links) {
  if (path.empty()) FailOs(ENOENT);
  // Slashes at the end are ignored: "a/b//" gives the folder "a/" and the name "b". A path of
  // slashes alone becomes "/.", the root and ".".
  const size_t end = path.find_last_not_of('/') + 1;
  if (end == 0) return ResolveParent("/.", links);
  const size_t begin = path.rfind('/', end - 1) + 1;
  const std::string around = begin == 0 ? "." : path.substr(0, begin);
  if (Descriptor folder(OpenWithoutLinks(around.c_str(), kHeld | O_DIRECTORY)); folder)
    return Hold(std::move(folder), path.substr(begin, end - begin));
  if (errno != ELOOP) FailOs();
  if (links == Links::kRefused) Fail(Error::Access);
  Walk walk;
  // The last part isn't followed, because erasing or renaming applies to the link itself.
  if (!walk.To(path, false)) FailOs();
  for (const Party& party : walk.Parties())
    if (!walk.AllowsChangeOfName(party)) {
      RefuseLink(Refusal(party, walk.Path()));
      FailOs();
    }
  return walk.Hold();
}

void RequireWritableByLinks(std::string_view name) {
  Walk walk;
  if (walk.To(NativePath(name), true)) RequireWritable(walk);  // otherwise nobody can open it
}

void RequireWritableByLinks(std::string_view name, const File& opened) {
  Walk walk;
  // The name may lead to another file by now. Rights to that one would say nothing about the
  // opened file.
  if (!walk.To(NativePath(name), true) || !walk.IsAt(opened)) throw OsError(kOsBusy);
  RequireWritable(walk);
}

bool OthersMayWrite(const File& file) {
  return !WritersOf(file).empty();
}

// Has three results: nothing if all writers of the link file may read and write the target, a
// returned refusal if some may only read it, and an exception as soon as one may not even read it.
// The caller can thus still open the target for reading.
std::optional<OsError> RequireReadableByLinkFile(const File& link, std::string_view target) {
  const std::vector<Party> writers = WritersOf(link);
  Walk walk;
  // A target that nobody can reach is refused when it is opened.
  if (writers.empty() || !walk.To(NativePath(target), true)) return std::nullopt;
  std::optional<OsError> refusal;
  for (const Party& party : writers) {
    if (walk.Allows(party, kRead | kWrite)) continue;
    refusal = LinkRefusal(Refusal(party, walk.Path()));
    if (!walk.Allows(party, kRead)) throw *refusal;
  }
  return refusal;
}

void RequireWritableByLinkFile(const File& link, std::string_view target) {
  // For writing, the refusal that reading would tolerate is final.
  if (const std::optional<OsError> refusal = RequireReadableByLinkFile(link, target))
    throw *refusal;
}

}  // namespace vlt
