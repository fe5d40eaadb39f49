// The meaning of a prefix such as [odb]. It exists as long as the program.
#pragma once

#include <memory>

#include "sql/client/databases.h"
#include "sql/engine/options.h"

namespace vlt::sql {

struct Driver {
  Prefix prefix;
  std::unique_ptr<Client> (*connect)(const Options& options);
  std::string_view pagesLike = {};  // uses the paging of this database, whatever the real one is
};

}  // namespace vlt::sql
