// A connection to a message bus (D-Bus): calls, signals, and calls by other programs.
//
// Messages are read whenever some have arrived, and only recorded. They are handled at the wait
// point, with nothing of the connection on the stack. So a call waits there for its answer: windows
// keep working, and the program that was called may call back before it answers.
#pragma once

#include <systemd/sd-bus.h>

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "ui/component.h"
#include "vltocx64/interface_description.h"

namespace vlt::ocx {

class ExportedObjects;

struct MessageEnd {
  void operator()(sd_bus_message* message) const { sd_bus_message_unref(message); }
};
using Message = std::unique_ptr<sd_bus_message, MessageEnd>;

constexpr const char* kDaemon = "org.freedesktop.DBus";
constexpr const char* kProperties = "org.freedesktop.DBus.Properties";
constexpr const char* kIntrospectable = "org.freedesktop.DBus.Introspectable";
constexpr const char* kObjectManager = "org.freedesktop.DBus.ObjectManager";

// The object that a member belongs to.
struct Address {
  std::string service, path;
};

class Bus : public std::enable_shared_from_this<Bus> {
 public:
  // Connect to the user's own bus, the system's, or that of another machine by ssh. Throw a Failure
  // that says what is missing.
  static std::shared_ptr<Bus> OpenUser(ComponentHost& host);
  static std::shared_ptr<Bus> OpenSystem(ComponentHost& host);
  static std::shared_ptr<Bus> OpenRemote(ComponentHost& host, const std::string& machine,
                                         bool ofUser);
  static std::shared_ptr<Bus> Adopt(ComponentHost& host, sd_bus* started);
  ~Bus();

  Message NewCall(const Address& address, const char* interface, const char* member);
  Message NewSignal(const std::string& path, const std::string& interface, const std::string& name);
  // Waits for the answer, without a timeout unless one is given in milliseconds. If the service
  // refuses, throws a Failure with its text.
  Message Call(Message call, int limit = 0);
  void Send(Message message);  // without an answer
  // Call a method of the bus itself with a string, such as a name or a rule. Tell doesn't wait for
  // the answer.
  Message Ask(const char* member, const std::string& text);
  void Tell(const char* member, const std::string& text);

  // Subscribes to signals that the bus sends to this connection. The callback only records them.
  using SignalHandler = std::function<void(sd_bus_message& signal)>;
  int OnSignal(const std::string& rule, SignalHandler handler);
  void Forget(int signal);

  // True if both names belong to the same program: the name of its service, and the one by which it
  // answers.
  bool AreSame(const std::string& one, const std::string& other);

  bool IsOpen() const { return bus_ != nullptr; }
  std::string name() const;  // such as :1.42
  int descriptor() const { return sd_bus_get_fd(bus_); }
  ComponentHost& host() { return host_; }
  ExportedObjects& offered();  // what other programs can reach here
  SharedDescriptions& descriptions() { return descriptions_; }

 private:
  explicit Bus(ComponentHost& host);
  static std::shared_ptr<Bus> Start(ComponentHost& host, sd_bus* bus, int result,
                                    const std::string& missing);
  void Pump();
  void Take(Message message);
  std::string ProgramBehind(const std::string& service);
  void Close();

  struct Signal {
    std::string rule;
    SignalHandler handler;
  };
  ComponentHost& host_;
  sd_bus* bus_ = nullptr;
  int watch_ = 0;
  int failure_ = 0;
  std::map<uint64_t, Message*> waiting_;  // calls by their numbers, with the place for the answer
  std::map<std::string, std::string> owners_;  // cache: the programs behind the names of services
  std::map<int, Signal> signals_;
  int lastSignal_ = 0;
  std::unique_ptr<ExportedObjects> offered_;
  SharedDescriptions descriptions_;
};

// Converts an error message to a Failure.
Failure FailureOf(sd_bus_message& error);
inline std::string TextOrEmpty(const char* text) {
  return text ? text : "";
}

}  // namespace vlt::ocx
