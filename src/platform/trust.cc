#include "platform/trust.h"

#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <string>
#include <vector>

#include "platform/folder.h"
#include "platform/native_path.h"

namespace vlt {
namespace {

using Users = std::vector<uid_t>;

bool IsOneOf(const Users& users, uid_t user) {
  return std::ranges::find(users, user) != users.end();
}

// Many systems give each user a group of the same name, which can write all files of the user.
bool IsGroupOfOne(gid_t group, const Users& trusted) {
  const struct group* const known = getgrgid(group);
  if (!known) return false;
  const std::string name = known->gr_name;
  for (char** member = known->gr_mem; *member; ++member)
    if (*member != name) return false;
  const struct passwd* const owner = getpwnam(name.c_str());
  if (!owner || owner->pw_gid != group || !IsOneOf(trusted, owner->pw_uid)) return false;
  bool isAlone = true;
  setpwent();
  while (const struct passwd* user = getpwent())
    isAlone &= user->pw_gid != group || user->pw_name == name;
  endpwent();
  return isAlone;
}

// If there is an access list, the group bits are the maximum for everybody in it, so others may be able to write.
bool GroupMayWrite(const std::string& path, const struct stat& status, const Users& trusted) {
  return (status.st_mode & S_IWGRP) != 0 &&
         (getxattr(path.c_str(), "system.posix_acl_access", nullptr, 0) > 0 ||
          !IsGroupOfOne(status.st_gid, trusted));
}

// Returns true if others can give a name in this folder to a file that isn't theirs. This includes
// folders such as /tmp, where they can't rename it: they can move it there from a folder that they
// share with its owner.
bool OthersMayName(const std::string& folder, const Users& trusted) {
  struct stat around;
  if (stat(folder.c_str(), &around) != 0 || !IsOneOf(trusted, around.st_uid)) return true;
  return (around.st_mode & S_IWOTH) != 0 || GroupMayWrite(folder, around, trusted);
}

Trust TrustIn(std::string path, const Users& trusted) {
  constexpr int kMostLinks = 11;
  bool isShared = false;
  for (int links = 0; links <= kMostLinks; ++links) {
    struct stat file;
    if (lstat(path.c_str(), &file) != 0 || !IsOneOf(trusted, file.st_uid)) return Trust::kNone;
    const std::string folder(FolderPart(path));
    isShared = isShared || OthersMayName(folder + ".", trusted);
    if (!S_ISLNK(file.st_mode)) {
      if ((file.st_mode & S_IWOTH) != 0) return Trust::kNone;
      return isShared || GroupMayWrite(path, file, trusted) ? Trust::kShared : Trust::kWhole;
    }
    char target[PATH_MAX];
    const ssize_t length = readlink(path.c_str(), target, sizeof target);
    if (length <= 0 || length == sizeof target) return Trust::kNone;
    path = (target[0] == '/' ? "" : folder) + std::string(target, static_cast<size_t>(length));
  }
  return Trust::kNone;
}

}  // namespace

Trust TrustIn(std::string_view name) {
  const std::string path = PlainNativePath(name);
  Users trusted = {geteuid(), 0};
  struct stat around;
  if (geteuid() != 0 && stat((std::string(FolderPart(path)) + ".").c_str(), &around) == 0)
    trusted.push_back(around.st_uid);
  return TrustIn(path, trusted);
}

bool IsOnlyOurs(std::string_view name) {
  return TrustIn(PlainNativePath(name), {geteuid(), 0}) == Trust::kWhole;
}

bool IsOwnGroup(uint32_t group) {
  return IsGroupOfOne(group, {geteuid(), 0});
}

bool IsFromTrusted(std::string_view name) {
  return TrustIn(name) == Trust::kWhole;
}

}  // namespace vlt
