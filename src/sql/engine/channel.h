// Opens what a name such as "[odb]shop;customers;KEY=id" refers to.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "channels/channel.h"
#include "sql/engine/driver.h"
#include "sql/engine/locks.h"
#include "sql/engine/session.h"

namespace vlt::sql {

std::unique_ptr<Channel> OpenChannel(Interpreter& in, Opening& opening, const Driver& driver);
// Deletes a table, for ERASE.
void DropTable(Interpreter& in, std::string_view name, const Driver& driver);
// Returns facts for FIN(. Rows are only counted when a program asks.
std::optional<std::string> TableFact(Channel& channel, std::string_view name);

// The two kinds of channels: a table that works like a keyed file, and one that takes statements.
std::unique_ptr<Channel> OpenTable(Interpreter& in, const Opening& opening, const Options& options,
                                   const std::vector<ColumnFacts>& facts, SessionPtr session,
                                   const Driver& driver);
std::unique_ptr<Channel> OpenStatements(Interpreter& in, const Opening& opening,
                                        const Options& options, SessionPtr session,
                                        const Driver& driver);

TableLock LockOf(Interpreter& in, const Options& options, const Session& session);

}  // namespace vlt::sql
