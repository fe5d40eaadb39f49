// Permissions of remote interpreters on this server: they may read the files of one folder, write
// its keyed files and call its programs. A client that may call programs must not be able to write
// one, so only keyed files can be opened for writing.
#pragma once

#include <string>

#include "devices/remote/answers.h"

namespace vlt {

class FolderPermissions : public Permissions {
 public:
  // Requires: the real path.
  explicit FolderPermissions(std::string folder) : folder_(std::move(folder)) {}

  std::string Program(vlt::Interpreter& in, std::string_view name) override;

 private:
  AllowedFile Allow(const std::string& path, Use use) override;

  const std::string folder_;
};

}  // namespace vlt
