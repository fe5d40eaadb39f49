// The automation server: scripts in any language run BASIC by the service Varlenta.Script on the message bus.
#include <cstdlib>
#include <iostream>

#include "base/text.h"
#include "platform/os_error.h"
#include "platform/process.h"
#include "platform/signals.h"
#include "platform/thread.h"
#include "platform/wait.h"
#include "vltcom/script.h"
#include "vltocx64/exported_objects.h"
#include "vltocx64/object.h"
#include "vltocx64/registration.h"

namespace vlt::com {
namespace {

constexpr const char* kService = "Varlenta.Script";
constexpr int kIdleTime =
    5000;  // milliseconds without a caller; then a server ends that the bus has started

class Host : public ComponentHost {
 public:
  int OnReadable(int descriptor, std::function<void()> handler) override {
    return wait_.OnReadable(descriptor, std::move(handler));
  }
  int Soon(std::function<void()> handler) override { return wait_.After(0, std::move(handler)); }
  int After(int milliseconds, std::function<void()> handler) override {
    return wait_.After(milliseconds, std::move(handler));
  }
  int ScheduleCallback(CallbackSource source, std::function<void()> handler,
                       std::string from) override {
    return wait_.ScheduleCallback(std::move(source), std::move(handler), std::move(from));
  }
  void Forget(int number) override { wait_.Forget(number); }
  bool Serve(const std::string& answerOf) override {
    const WaitPoint::ForAnswer awaited(wait_, answerOf);
    wait_.Serve(WaitPoint::kForever);
    return !SignalPending();
  }
  int Notify(int32_t, VltBlock&) override { return 0; }
  std::shared_ptr<Component> NewWidget(std::string_view, Box, Failure& why) override {
    why.Set(kNoClass);
    return nullptr;
  }
  std::vector<std::string> WidgetNames() override { return {}; }
  std::string Choose(const std::vector<std::string>&) override { return {}; }
  Picture FindPicture(std::string_view, Failure& why) override {
    why.Set(kNoParameter);
    return {};
  }
  std::string FilePath(std::string_view name, bool) override { return std::string(name); }

  WaitPoint& wait() { return wait_; }

 private:
  WaitPoint wait_;
};

bool IsStartedByBus() {
  return EnvironmentValue("DBUS_STARTER_ADDRESS").has_value();
}

// Signals reach this program, but its thread may be busy in the interpreter, whose library has its
// own copy of everything that listens to them. So another thread waits for signals and ends the
// interpreter.
Host& NewHost() {
  static auto* const signals = new WaitPoint;  // the first wait point is woken by signals
  static auto* const host = new Host;          // both stay until the process ends
  CatchSignals();
  StartThread([] {
    while (!SignalPending()) signals->Serve(WaitPoint::kForever);
    VltEnd();
    host->wait().Wake();
  }).detach();
  return *host;
}

// A single interpreter serves all callers, one call after the other.
int Serve() {
  Host& host = NewHost();
  const std::shared_ptr<ocx::Bus> bus = ocx::Bus::OpenUser(host);
  EndWithPeer(bus->descriptor());  // a program that a script has started may run forever
  const auto script = std::make_shared<Script>(*bus);
  bus->offered().Offer(kScriptPath, kService, script);
  int64_t lastUse = host.wait().Now();
  bus->offered().onCall = [&](const std::string& caller) { script->CallerCalls(caller); };
  bus->OnSignal(
      std::string("type='signal',sender='") + ocx::kDaemon + "',member='NameOwnerChanged'",
      [&](sd_bus_message& signal) {
        const char *name = "", *before = "", *now = "";
        if (sd_bus_message_is_signal(&signal, ocx::kDaemon, "NameOwnerChanged") > 0 &&
            sd_bus_message_read(&signal, "sss", &name, &before, &now) > 0 && !*now &&
            script->CallerLeaves(name)) {
          lastUse = host.wait().Now();
          host.Soon([script, gone = std::string(name)] { script->ClearAfter(gone); });
        }
      });
  if (!ocx::TakeName(*bus, kService)) {
    std::cerr << "vltcom: another program already serves " << kService << "\n";
    return 1;
  }
  const bool isBrief = IsStartedByBus();
  if (!isBrief) std::cerr << "vltcom: serving " << kService << " until Ctrl+C\n";
  while (bus->IsOpen() && !SignalPending()) {
    host.wait().Serve(isBrief ? kIdleTime / 5 : WaitPoint::kForever);
    if (isBrief && !script->HasCallers() && host.wait().Now() - lastUse >= kIdleTime) break;
  }
  script->End();
  return 0;
}

void Change(const std::string& folder, bool on) {
  if (on)
    ocx::RegisterService(folder, kService, ProgramPath(), "-Embedding");
  else
    ocx::UnregisterService(folder, kService);
  std::cout << "The message bus " << (on ? "now starts " : "no longer starts ") << kService << ": "
            << folder << "\n";
}

// Without the right to register for all users, a user registers for themselves alone.
int Register(bool forUser, bool on) {
  try {
    if (!forUser) Change(ocx::ServiceFolder(false), on);
  } catch (const Failure&) {
    forUser = true;
  }
  if (forUser) Change(ocx::ServiceFolder(true), on);
  return 0;
}

int ShowHelp() {
  std::cout
      << R"(vltcom runs BASIC for scripts: it is the service Varlenta.Script on the message bus.

  vltcom                       lets the bus start it, for all users if you may do that
  vltcom -UnregServer          takes that back
  vltcom -RegServerPerUser     the same for you alone
  vltcom -UnregServerPerUser
  vltcom -Embedding            serves until Ctrl+C
)";
  return 0;
}

int Run(const std::vector<std::string>& words) {
  if (words.empty() && !IsStartedByBus()) return Register(false, true);
  for (const std::string& word : words) {
    const std::string_view option =
        std::string_view(word).substr(word.find_first_not_of("-/") == 1);
    if (word == "--help" || word == "-h") return ShowHelp();
    if (EqualIgnoringCase(option, "RegServer")) return Register(false, true);
    if (EqualIgnoringCase(option, "UnregServer")) return Register(false, false);
    if (EqualIgnoringCase(option, "RegServerPerUser")) return Register(true, true);
    if (EqualIgnoringCase(option, "UnregServerPerUser")) return Register(true, false);
  }
  return Serve();
}

}  // namespace
}  // namespace vlt::com

int main(int argc, char** argv) {
  try {
    return vlt::com::Run({argv + 1, argv + argc});
  } catch (const vlt::Failure& failure) {
    std::cerr << "vltcom: " << vlt::ocx::TextOf(failure) << "\n";
  } catch (const vlt::OsError& error) {
    std::cerr << "vltcom: " << vlt::OsErrorText(error.number) << "\n";
  }
  return 1;
}
