#include "platform/path.h"

#include <dirent.h>
#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "platform/native_path.h"
#include "platform/os_error.h"

namespace vlt {
namespace {

// Windows-1252 from 0x80 to 0x9F. The five bytes that it leaves open stand for themselves, so that
// every byte has a name on disk and comes back from there.
constexpr std::array<uint16_t, 32> kHighControls = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

bool IsAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return (c & 0x80) == 0; });
}

std::string ToUtf8(std::string_view text) {
  std::string out;
  for (unsigned char c : text) {
    int code = c >= 0x80 && c < 0xA0 ? kHighControls[c - 0x80] : c;
    if (code < 0x80) {
      out += static_cast<char>(code);
    } else if (code < 0x800) {
      out += static_cast<char>(0xC0 | code >> 6);
      out += static_cast<char>(0x80 | (code & 0x3F));
    } else {
      out += static_cast<char>(0xE0 | code >> 12);
      out += static_cast<char>(0x80 | (code >> 6 & 0x3F));
      out += static_cast<char>(0x80 | (code & 0x3F));
    }
  }
  return out;
}

// The byte for a code point, or -1.
int ByteFor(int code) {
  if (code < 0x80 || (code >= 0xA0 && code <= 0xFF)) return code;
  auto found = std::find(kHighControls.begin(), kHighControls.end(), code);
  return found == kHighControls.end() ? -1 : static_cast<int>(found - kHighControls.begin()) + 0x80;
}

unsigned char FoldCase(unsigned char c) {
  if (c >= 'A' && c <= 'Z') return c + 32;
  if (c >= 0xC0 && c <= 0xDE && c != 0xD7) return c + 32;
  if (c == 0x8A || c == 0x8C || c == 0x8E) return c + 16;
  return c == 0x9F ? 0xFF : c;
}

bool IsSeparator(char c) {
  return c == '/' || c == '\\';
}

bool HasDrive(std::string_view name) {
  unsigned char letter = name.empty() ? 0 : FoldCase(name[0]);
  return name.size() >= 2 && name[1] == ':' && letter >= 'a' && letter <= 'z';
}

// Drops the drive in front of a name.
std::string_view WithoutDrive(std::string_view name) {
  if (!HasDrive(name)) return name;
  if (FoldCase(name[0]) - 'a' != kDrive) throw OsError(kOsNotFound);
  return name.substr(2);
}

// COM1 to COM99 and LPT1 to LPT9, also with a colon or an option behind.
bool IsPort(std::string_view name) {
  size_t digits = 3;
  while (digits < name.size() && name[digits] >= '0' && name[digits] <= '9') ++digits;
  if (digits == 3 || digits > 5) return false;
  if (digits < name.size() && name[digits] != ':' && name[digits] != ';') return false;
  std::string_view kind = name.substr(0, 3);
  return SameName(kind, "com") || (SameName(kind, "lpt") && digits == 4);
}

struct CloseFolder {
  void operator()(DIR* folder) const { closedir(folder); }
};
using Folder = std::unique_ptr<DIR, CloseFolder>;

bool Exists(const std::string& path) {
  struct stat status;
  return lstat(path.c_str(), &status) == 0;
}

// The only entry of a folder that differs from the name in nothing but case; else empty.
std::string Namesake(const std::string& folder, std::string_view name) {
  Folder open(opendir(folder.empty() ? "." : folder.c_str()));
  if (!open) return {};
  std::string wanted = NameFromNative(name), found;
  while (const dirent* entry = readdir(open.get())) {
    std::string_view candidate = entry->d_name;
    if (IsAscii(candidate) ? !SameName(candidate, wanted)
                           : !SameName(NameFromNative(candidate), wanted))
      continue;
    if (!found.empty()) return {};
    found = candidate;
  }
  return found;
}

}  // namespace

bool SameName(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return FoldCase(x) == FoldCase(y); });
}

bool NameComesBefore(std::string_view a, std::string_view b) {
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                      [](char x, char y) { return FoldCase(x) < FoldCase(y); });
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
    if (SameName(name.substr(0, special.size()), special)) {
      std::string path(name);
      path[0] = path[special.size() - 1] = '*';
      return path;
    }
  if (IsPort(name)) return std::string(name);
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

std::string PlainNativePath(std::string_view name) {
  name = WithoutDrive(name);
  if (name.empty()) throw OsError(kOsNotFound);
  // Behind a zero byte the system would see another name than the caller checked.
  if (name.find('\0') != name.npos) Fail(Error::FileName);
  std::string path = IsAscii(name) ? std::string(name) : ToUtf8(name);
  std::replace(path.begin(), path.end(), '\\', '/');
  return path;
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
    std::string other = Namesake(folder, name);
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

std::string NameFromNative(std::string_view native) {
  if (IsAscii(native)) return std::string(native);
  std::string out;
  for (size_t i = 0; i < native.size();) {
    unsigned char lead = native[i];
    int length = lead < 0x80                   ? 1
                 : lead >= 0xC2 && lead < 0xE0 ? 2
                 : lead >= 0xE0 && lead < 0xF0 ? 3
                                               : 0;
    if (length == 0 || i + length > native.size()) return std::string(native);
    int code = length == 1 ? lead : lead & (0xFF >> (length + 1));
    for (int k = 1; k < length; ++k) {
      unsigned char next = native[i + k];
      if ((next & 0xC0) != 0x80) return std::string(native);
      code = code << 6 | (next & 0x3F);
    }
    int byte = ByteFor(code);
    if (byte < 0) return std::string(native);
    out += static_cast<char>(byte);
    i += length;
  }
  return out;
}

}  // namespace vlt
