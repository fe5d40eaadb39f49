// Where links lead: only where the account that made the link could go itself.
//
// People who share a folder can put links into it. Without this rule a colleague's link would let them read and change what
// only the user of the program may, root's files above all. So every file that a program names is opened here.
//
// Links of this user and of root always count, and so do those below /proc, to which /dev/stdout leads. Of access
// lists only the rights of the owner, the file's group and everybody count. An account that the system doesn't know has
// the rights of everybody.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/file.h"
#include "platform/held_folder.h"

namespace vlt {

// As the system's open, with a native path. If somebody else's link leads to what that user may not open in this way, -1
// and kRefusedLink. A folder that is opened with O_PATH must be writable for that user if it is for this one.
int OpenPath(const char* path, int flags);

// The same, but any link in the path is ELOOP.
int OpenWithoutLinks(const char* path, int flags);

// For changes of a name, which may be missing or that of a link. Throws an OsError if somebody else's link leads to a
// folder in which that user could not change it. A path without links stays one: any that somebody puts there is
// Error::Access if links are refused.
HeldName HoldName(const std::string& path, Links links = Links::kFollowed);

// Throws the refusal if links keep a file from being written or made that this user may write.
void RequireWritableByLinks(std::string_view name);

// For an open file that stands for another one: throws an OsError if anybody who may write it could not open the target.
// The first one returns the refusal if the target could be read, but not written.
std::optional<OsError> RequireReadableByLinkFile(const File& link, std::string_view target);
void RequireWritableByLinkFile(const File& link, std::string_view target);

}  // namespace vlt
