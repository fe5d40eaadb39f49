// The interpreter as a service of the machine, which systemd starts and stops:
//
//     vltwin -i orders "Order import" 1 /srv/orders "import.bas -ARG night"      installs it
//     vltwin -u orders                                                          removes it
//
// The 1 starts it with the machine, 2 on demand, 3 not at all. Behind the program's words may stand a description and
// the account that it runs as. Who is no root installs it for himself. A first word that ends in .ini names the settings
// file; what goes wrong stands in the log that this names. The service finds its own settings when it starts, as its
// account may read them: those that the program's words begin with, else in the usual places.
#pragma once

#include <string>
#include <vector>

namespace vlt {

enum class ServiceWish { kNone, kInstall, kRemove, kRun };

// Takes the words that say so off the front.
ServiceWish TakeServiceWish(std::vector<std::string>& words);

// What systemd is told of it.
std::string ServiceUnit(const std::vector<std::string>& words);

// The exit code.
int InstallService(const std::vector<std::string>& words);
int RemoveService(const std::vector<std::string>& words);

// For -s, which only the unit calls: takes the service's name off the words. False when nobody waits for a service.
bool BeginService(std::vector<std::string>& words);
void ServiceIsReady();

}  // namespace vlt
