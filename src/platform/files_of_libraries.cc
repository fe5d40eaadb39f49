#include "platform/files_of_libraries.h"

#include <fcntl.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "platform/native_path.h"

namespace vlt {

// The system's information about a descriptor lists its locks. A File always has one that belongs
// to the descriptor (OFDLCK).
std::vector<FileId> FilesOfLibraries() {
  std::vector<FileId> files;
  std::error_code isUnknown;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fdinfo", isUnknown)) {
    std::ifstream file(entry.path());
    const std::string info(std::istreambuf_iterator<char>(file), {});
    struct statx status;
    if (info.find("OFDLCK") == info.npos &&
        statx(std::stoi(entry.path().filename()), "", AT_EMPTY_PATH, kStatusWanted, &status) == 0)
      files.push_back(InfoFrom(status).id);
  }
  return files;
}

}  // namespace vlt
