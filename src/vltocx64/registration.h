// How the message bus learns which program serves a name: by a file "NAME.service" in a folder of its own.
#pragma once

#include <string>

namespace vlt::ocx {

// The user's own, or the one for all users.
std::string ServiceFolder(bool forUser);
// The program is named by its whole path. Throws a Failure.
void RegisterService(const std::string& folder, const std::string& service,
                     const std::string& program, const std::string& arguments = "");
void UnregisterService(const std::string& folder, const std::string& service);

}  // namespace vlt::ocx
