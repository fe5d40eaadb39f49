// What a prefix such as [odb] stands for. It lives as long as the program.
#pragma once

#include <memory>

#include "sql/client/databases.h"
#include "sql/engine/options.h"

namespace vlt::sql {

struct Driver {
  Prefix prefix;
  std::unique_ptr<Client> (*connect)(const Options& options);
  std::string_view pagesLike = {};  // another database than the one that is there
};

}  // namespace vlt::sql
