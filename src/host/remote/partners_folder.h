// What partners may do here: read what lies in one folder, write its keyed files, and call its programs. Whoever may
// call programs must not be able to write one, so only keyed files are open for that.
#pragma once

#include <string>

#include "devices/remote/answers.h"

namespace vlt {

class PartnersFolder : public Permissions {
 public:
  explicit PartnersFolder(std::string folder) : folder_(std::move(folder)) {}  // its real path

  std::string Program(vlt::Interpreter& in, std::string_view name) override;

 private:
  AllowedFile Allow(const std::string& path, Use use) override;

  const std::string folder_;
};

}  // namespace vlt
