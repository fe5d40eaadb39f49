// systemd, as far as a service of ours needs it: where its units lie, and what it wants to hear.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// Root's units are the machine's; everybody else has his own.
std::string ServiceFolder();
std::string StartTarget();  // what wants the services that start by themselves

// This process was started as one that tells when it is ready.
bool IsAwaitedAsService();
void TellServiceManager(std::string_view state);
void ReadServicesAgain();  // after a unit has come or gone; where nobody listens nothing happens

// With all folders above it that are missing.
void MakeFolders(std::string_view name);
void LinkTo(std::string_view target, std::string_view link);  // in place of one that is there

}  // namespace vlt
