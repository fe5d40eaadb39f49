// A table as a channel that works like a keyed file, and a channel that takes statements.
#pragma once

#include "channels/channel.h"
#include "sql/engine/session.h"
#include "sql/engine/table.h"

namespace vlt::sql {

// What a prefix such as [odb] stands for.
struct Driver {
  Prefix prefix;
  std::unique_ptr<Client> (*connect)(const Options& options);
  const Paging* paging = nullptr;  // in place of the database's own
};

std::unique_ptr<Channel> OpenChannel(Interpreter& in, Opening& opening, const Driver& driver,
                                     const std::shared_ptr<State>& state);
// ERASE takes a table away.
void DropTable(Interpreter& in, std::string_view name, const Driver& driver,
               const std::shared_ptr<State>& state);

}  // namespace vlt::sql
