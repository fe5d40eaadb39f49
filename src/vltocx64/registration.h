// Registers services: a file "NAME.service" tells the message bus which program serves a name.
#pragma once

#include <string>

namespace vlt::ocx {

// Returns the folder for these files: the user's own, or the one for all users.
std::string ServiceFolder(bool forUser);
// `program` is a full path. Throws a Failure.
void RegisterService(const std::string& folder, const std::string& service,
                     const std::string& program, const std::string& arguments = "");
void UnregisterService(const std::string& folder, const std::string& service);

}  // namespace vlt::ocx
