#include "platform/path.h"

#include <sys/random.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <optional>
#include <vector>

#include "base/encoding.h"
#include "base/text.h"
#include "platform/listed_name.h"
#include "platform/namesakes.h"
#include "platform/native_path.h"
#include "platform/os_error.h"

namespace vlt {
namespace {

bool IsSeparator(char c) {
  return c == '/' || c == '\\';
}

// Returns the drive at the start of a name, counted from 0 for "A".
std::optional<int> DriveOf(std::string_view name) {
  if (name.size() < 2 || name[1] != ':') return std::nullopt;
  int drive = MapByte(name[0], kUpperCase) - 'A';
  if (drive < 0 || drive >= 26) return std::nullopt;
  return drive;
}

std::string_view WithoutDrive(std::string_view name) {
  if (!IsOnOurDrive(name)) throw OsError(kOsNotFound);
  return DriveOf(name) ? name.substr(2) : name;
}

bool Exists(const std::string& path) {
  struct stat status;
  return lstat(path.c_str(), &status) == 0;
}

// In the name of an entry, U+F000 plus its code replaces a character that means something else to
// programs, as in other systems that store such names.
constexpr char32_t kStandIns = 0xF000;

// Returns true for control characters, which have an effect when they are printed or read as a
// line, for "\" and "*" anywhere, for ":" after the first letter, and for a blank at the end.
bool MeansOther(std::string_view name, size_t i) {
  const char c = name[i];
  if (c == ':') return i == 1;
  if (c == ' ') return i + 1 == name.size();
  return c == '\\' || c == '*' || (c > 0 && c < ' ') || c == '\x7F';
}

std::string WithoutStandIns(std::string path) {
  for (size_t at = 0; (at = path.find('\xEF', at)) != path.npos; ++at) {
    std::string_view rest = std::string_view(path).substr(at);
    const size_t before = rest.size();
    const int32_t letter = NextUtf8(rest) - static_cast<int32_t>(kStandIns);
    if (letter > 0 && letter <= 0x7F && letter != '/')
      path.replace(at, before - rest.size(), 1, static_cast<char>(letter));
  }
  return path;
}

}  // namespace

bool IsPortName(std::string_view name) {
  if (!name.empty() && name.back() == ':') name.remove_suffix(1);
  const std::string_view kind = name.substr(0, 3), digits = name.substr(kind.size());
  const size_t most = EqualIgnoringCase(kind, "com") ? 2 : EqualIgnoringCase(kind, "lpt") ? 1 : 0;
  return !digits.empty() && digits.size() <= most &&
         digits.find_first_not_of("0123456789") == digits.npos;
}

bool IsOnOurDrive(std::string_view name) {
  return DriveOf(name).value_or(kDrive) == kDrive;
}

std::string_view FileNamePart(std::string_view path) {
  return path.substr(FolderPart(path).size());
}

std::string_view FolderPart(std::string_view path) {
  size_t last = path.find_last_of("/\\");
  return path.substr(0, last == path.npos ? 0 : last + 1);
}

std::string FullPath(std::string_view name) {
  for (std::string_view special : {"_winprt_", "_windev_", "_bitmap_"})
    if (BeginsIgnoringCase(name, special)) {
      std::string path(name);
      path[0] = path[special.size() - 1] = '*';
      return path;
    }
  if (IsPortName(name.substr(0, name.find(';')))) return std::string(name);
  name = WithoutDrive(name);

  std::string all = name.empty() || !IsSeparator(name[0]) ? CurrentFolder() + '/' : std::string();
  all += name;
  std::vector<std::string_view> parts;
  for (size_t begin = 0; begin <= all.size();) {
    size_t end = std::min(all.find_first_of("/\\", begin), all.size());
    std::string_view part = std::string_view(all).substr(begin, end - begin);
    if (part == "..") {
      if (!parts.empty()) parts.pop_back();
    } else if (!part.empty() && part != ".") {
      parts.push_back(part);
    }
    begin = end + 1;
  }
  std::string path;
  for (std::string_view part : parts) path.append("/").append(part);
  return path.empty() ? "/" : path;
}

std::string RealPath(std::string_view name) {
  const std::string full = FullPath(name);
  char path[PATH_MAX];
  if (realpath(NativePath(full).c_str(), path)) return PathOfEntry(path);
  struct stat link;
  const bool isLink = lstat(NativePath(full).c_str(), &link) == 0;
  const std::string_view last = FileNamePart(full);
  if (isLink || last.empty()) return {};
  const std::string folder(full, 0, full.size() - last.size());
  if (!realpath(NativePath(folder).c_str(), path)) return {};
  return PathOfEntry(path).append("/").append(last);
}

std::string PlainNativePath(std::string_view name) {
  name = WithoutDrive(name);
  if (name.empty()) throw OsError(kOsNotFound);
  // The system would ignore everything from a zero byte on, and see another name than the caller has checked.
  if (name.find('\0') != name.npos) Fail(Error::FileName);
  std::string path = NameToNative(name);
  std::replace(path.begin(), path.end(), '\\', '/');
  std::string meant = WithoutStandIns(path);
  return meant == path || Exists(path) ? path : meant;  // a file may really have this name
}

// If a program has read the name from a file, it may already be in the system's form.
bool IsInListOf(std::string_view folder, std::string_view name) {
  if (!IsOnOurDrive(folder) || name.find('\0') != name.npos) return false;
  const std::string place = folder.empty() ? std::string() : NativePath(folder);
  const auto isThere = [&](const std::string& native) {
    return Exists(place + native) || HasPieceIn(place, native);
  };
  const std::string native = NameToNative(name);
  return isThere(native) || (native != name && isThere(std::string(name)));
}

std::string NameOfEntry(std::string_view native, std::string_view others) {
  std::string name;
  for (size_t i = 0; i < native.size(); ++i) {
    const char c = native[i];
    const bool isOther = MeansOther(native, i) || others.find(c) != others.npos;
    isOther ? AppendUtf8(name, kStandIns + static_cast<char32_t>(c)) : name.push_back(c);
  }
  return NameFromNative(name);
}

std::string PathOfEntry(std::string_view native) {
  std::string path;
  while (!native.empty()) {
    const size_t end = std::min(native.find('/'), native.size());
    path += NameOfEntry(native.substr(0, end));
    path += native.substr(end, 1);
    native.remove_prefix(std::min(end + 1, native.size()));
  }
  return path;
}

std::string UniqueNumber() {
  uint32_t random = 0;
  if (getrandom(&random, sizeof random, 0) != sizeof random) FailOs();
  return std::to_string(random);
}

std::string LinkTo(int descriptor) {
  return "/proc/self/fd/" + std::to_string(descriptor);
}

std::string PathNow(int descriptor) {
  char path[PATH_MAX];
  const ssize_t length = readlink(LinkTo(descriptor).c_str(), path, sizeof path);
  if (length <= 0 || length == sizeof path) return {};
  return {path, static_cast<size_t>(length)};
}

bool FindNamesake(std::string& path) {
  size_t end = path.find_last_not_of('/');
  if (end == path.npos) return false;
  size_t begin = path.rfind('/', end);
  begin = begin == path.npos ? 0 : begin + 1;
  std::string folder = path.substr(0, begin);
  std::string name = path.substr(begin, end + 1 - begin), rest = path.substr(end + 1);

  bool changed = !folder.empty() && !Exists(folder) && FindNamesake(folder);
  if (!changed || !Exists(folder + name)) {
    std::string other = FindIgnoringCase(folder, name);
    if (!other.empty() && other != name) {
      name = other;
      changed = true;
    }
  }
  if (changed) path = folder + name + rest;
  return changed;
}

std::string NativePath(std::string_view name) {
  std::string path = PlainNativePath(name);
  if (!Exists(path)) FindNamesake(path);
  return path;
}

// Converts each part of a name by itself, also within commands and lists, where quotes and line
// ends surround names.
template <class Convert>
static std::string ByPart(std::string_view text, Convert convert) {
  if (std::ranges::none_of(text, [](char c) { return (c & 0x80) != 0; })) return std::string(text);
  std::string all;
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of("/\\'\"\n"), text.size());
    all += convert(text.substr(0, end));
    all += text.substr(end, 1);
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return all;
}

std::string NameFromNative(std::string_view native) {
  return ByPart(native, [](std::string_view part) {
    std::string name;
    return FromUtf8Exactly(part, name) ? name : std::string(part);
  });
}

std::string NameToNative(std::string_view name) {
  return ByPart(name, [](std::string_view part) {
    std::string bytes;
    const bool isNative = IsUtf8(part) && !FromUtf8Exactly(part, bytes);
    return isNative ? std::string(part) : ToUtf8(part);
  });
}

}  // namespace vlt
