// Runs the interpreter as a systemd service:
//
//     vltwin -i orders "Order import" 1 /srv/orders "import.bas -ARG night"      installs it
//     vltwin -u orders                                                          removes it
//
// The 1 starts it at boot, 2 on demand, 3 not at all. The program's arguments may be followed by a
// description and the account that the service runs as. A user who isn't root installs it for their
// own account. If the first argument ends in .ini, it names the settings file; errors are written
// to the log that this file names. When the service starts, it looks for its settings as its own
// account: in the file that the program's arguments begin with, else in the usual places.
#pragma once

#include <string>
#include <vector>

namespace vlt {

enum class ServiceRequest { kNone, kInstall, kRemove, kRun };

// Removes the option from the front of the arguments and returns what it requests.
ServiceRequest TakeServiceRequest(std::vector<std::string>& words);

// Returns the text of the systemd unit.
std::string ServiceUnit(const std::vector<std::string>& words);

// Return the exit code.
int InstallService(const std::vector<std::string>& words);
int RemoveService(const std::vector<std::string>& words);

// For -s, which only the systemd unit uses. Removes the service's name from the arguments. Returns
// false if systemd isn't waiting for a service.
bool BeginService(std::vector<std::string>& words);
void ServiceIsReady();

}  // namespace vlt
