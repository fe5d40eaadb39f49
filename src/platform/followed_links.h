// Follows symbolic links only where the account that made the link could go itself.
//
// Users of a shared folder can put links into it. Without this rule, such a link would let a
// colleague read and change files that only the user of the program may access, above all those of
// root. So every file that a program names is opened here.
//
// Links of this user and of root are always followed, and so are those below /proc, to which
// /dev/stdout leads. Of access lists, only the rights of the owner, the file's group and everybody
// count. An account that the system doesn't know has the rights of everybody.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/file.h"
#include "platform/folder_handle.h"

namespace vlt {

// Opens a native path like the system's open(). If another user's link leads to a file or folder
// that this other user may not open in this way, returns -1 and sets errno to kRefusedLink.
// A folder that is opened with O_PATH must be writable for the other user if it is for this one.
int OpenPath(const char* path, int flags);

// Does the same, but fails with ELOOP if the path contains any link.
int OpenWithoutLinks(const char* path, int flags);

// For changes of a name, which may be missing or that of a link. Throws OsError if another user's
// link leads to a folder in which the other user couldn't change the name. If `links` is kRefused,
// throws Error::Access if any folder of the path is a link, even one that was put there just now.
ResolvedPath ResolveParent(const std::string& path, Links links = Links::kFollowed);

// Throws the refusal if this user may write a file, but links prevent that it is written or created.
void RequireWritableByLinks(std::string_view name);
// Does the same for a file that was opened by this name, and that this user may replace even without
// the right to write it. Throws kOsBusy if the name refers to another file now.
void RequireWritableByLinks(std::string_view name, const File& opened);

// Returns true if anybody except for this user and root may write the open file.
bool OthersMayWrite(const File& file);

// For an open file that refers to another one: throws OsError if anybody who may write the open
// file couldn't open the target. If the target could be read, but not written, the first function
// returns the refusal instead.
std::optional<OsError> RequireReadableByLinkFile(const File& link, std::string_view target);
void RequireWritableByLinkFile(const File& link, std::string_view target);

}  // namespace vlt
