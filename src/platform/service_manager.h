// systemd, as far as our services need it: where its units are, and which messages it expects.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// Root's units are those of the machine. Every other user has their own.
std::string ServiceFolder();
std::string StartTarget();  // the target that starts services automatically

// Returns true if this process was started as a service that reports when it is ready.
bool IsAwaitedAsService();
void TellServiceManager(std::string_view state);
void ReadServicesAgain();  // after a unit was added or removed; does nothing without systemd

// Also creates all folders above it that are missing.
void MakeFolders(std::string_view name);
void LinkTo(std::string_view target, std::string_view link);  // replaces an existing link

}  // namespace vlt
