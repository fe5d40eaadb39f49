/*
 * Keeps connections to a message bus going within the host's event loop, by way of sd-bus. Each
 * way of opening one ends in Start, which has the host watch the connection and waits until it is
 * ready. Pump then takes in messages, and Take passes signals to their handlers, calls to the
 * exported objects and answers to the Call that waits for them. `bus_` becomes null when the
 * connection ends, which can happen whenever the host is served, so code that has waited must test
 * it again.
 */
#include "vltocx64/bus.h"

#include <cerrno>
#include <cstring>

#include "base/encoding.h"
#include "base/text.h"
#include "vltocx64/exported_objects.h"

namespace vlt::ocx {
namespace {

[[noreturn]] void Lost() {
  throw Failure{kNotRunning, "The connection to the message bus is lost"};
}

// sd-bus returns errors as negative errno values. A lost connection gets a failure of its own, so
// that it can be told from a call that couldn't be built or sent.
void Check(int result) {
  if (result == -ENOTCONN || result == -ECONNRESET) Lost();
  if (result < 0) throw Failure{kWrongType, std::strerror(-result)};
}

}  // namespace

// A connection
// ------------------------------------------------------------------------------------------------

std::shared_ptr<Bus> Bus::Start(ComponentHost& host, sd_bus* bus, int result,
                                const std::string& missing) {
  if (result < 0) {
    sd_bus_unref(bus);
    throw Failure{kNotRunning, missing + " (" + std::strerror(-result) + ")"};
  }
  std::shared_ptr<Bus> made(new Bus(host));
  made->bus_ = bus;
  Bus* const raw = made.get();
  // Holds a plain pointer, because a shared one would keep the Bus alive for as long as the watch
  // exists. Close ends the watch.
  raw->watch_ = host.OnReadable(sd_bus_get_fd(bus), [raw] { raw->Pump(); });
  raw->Pump();
  // The handshake advances in Pump, which the watch calls while the host is served. The loop also
  // ends if Pump meets an error and closes the connection; `failure_` then holds the reason.
  while (raw->bus_ && !sd_bus_is_ready(raw->bus_))
    if (!host.Serve({})) throw Failure{kCallCancelled};
  if (!raw->bus_ && raw->failure_ == -ENOBUFS)
    throw Failure{kNotRunning, "The message bus has no room for another program"};
  if (!raw->bus_) throw Failure{kNotRunning, missing};
  return made;
}

std::shared_ptr<Bus> Bus::OpenUser(ComponentHost& host) {
  sd_bus* bus = nullptr;
  const int result = sd_bus_open_user(&bus);
  return Start(host, bus, result, "This user has no message bus");
}

std::shared_ptr<Bus> Bus::OpenSystem(ComponentHost& host) {
  sd_bus* bus = nullptr;
  const int result = sd_bus_open_system(&bus);
  return Start(host, bus, result, "The system has no message bus");
}

std::shared_ptr<Bus> Bus::Adopt(ComponentHost& host, sd_bus* started) {
  return Start(host, started, 0, "The connection has ended");
}

std::shared_ptr<Bus> Bus::OpenRemote(ComponentHost& host, const std::string& machine, bool ofUser) {
  // A name that begins with "-" would be an option of the command.
  if (machine.empty() || machine[0] == '-')
    throw Failure{kNotRunning, "This is not a valid machine name"};
  // BatchMode keeps ssh from asking for a password, which nobody could answer here. "--" ends the
  // options, so what follows is the machine and the command to run there.
  std::vector<std::string> words = {
      "ssh", "-xT", "-o", "BatchMode=yes", "--", machine, "systemd-stdio-bridge"};
  // The remote shell knows the address.
  if (ofUser) words.push_back("-p${DBUS_SESSION_BUS_ADDRESS:-unix:path=$XDG_RUNTIME_DIR/bus}");
  std::vector<char*> command;
  for (std::string& word : words) command.push_back(word.data());
  command.push_back(nullptr);
  sd_bus* bus = nullptr;
  int result = sd_bus_new(&bus);
  // Each step runs if the one before succeeded, so Start receives the first error and drops the
  // unfinished connection.
  if (result >= 0) result = sd_bus_set_exec(bus, "ssh", command.data());
  if (result >= 0) result = sd_bus_set_bus_client(bus, 1);
  if (result >= 0) result = sd_bus_start(bus);
  return Start(host, bus, result, "The message bus of " + machine + " cannot be reached");
}

Bus::Bus(ComponentHost& host) : host_(host) {}

void Bus::Close() {
  if (!bus_) return;
  host_.Forget(watch_);
  sd_bus_close_unref(std::exchange(bus_, nullptr));
}

Bus::~Bus() {
  // Goes first, while the connection is still open, so that what it sends on its way out leaves
  // with the flush below.
  offered_.reset();
  if (bus_) sd_bus_flush(bus_);  // sends the names that were released
  Close();
}

std::string Bus::name() const {
  const char* name = nullptr;
  if (bus_) sd_bus_get_unique_name(bus_, &name);
  return TextOrEmpty(name);
}

ExportedObjects& Bus::offered() {
  if (!offered_) offered_ = std::make_unique<ExportedObjects>(*this);
  return *offered_;
}

// Messages
// ------------------------------------------------------------------------------------------------

void Bus::Pump() {
  for (;;) {
    sd_bus_message* message = nullptr;
    // `bus_` is read anew in each round, because a handler run by Take may have closed the
    // connection. A positive result without a message still means progress, so the loop goes on
    // until 0.
    const int result = bus_ ? sd_bus_process(bus_, &message) : 0;
    if (result < 0) {
      failure_ = result;
      Close();
      if (offered_ && offered_->IsForAll()) host_.ServiceIsOver();
      return;
    }
    if (result == 0) return;
    if (message) Take(Message(message));
  }
}

void Bus::Take(Message message) {
  uint8_t type = 0;
  sd_bus_message_get_type(message.get(), &type);
  if (type == SD_BUS_MESSAGE_SIGNAL) {
    // Every handler receives every signal, whichever rule it was registered with, so it must check
    // for itself whether the signal concerns it. Rewinding lets each one read from the start.
    for (auto& [number, signal] : signals_) {
      sd_bus_message_rewind(message.get(), true);
      signal.handler(*message);
    }
    return;
  }
  if (type == SD_BUS_MESSAGE_METHOD_CALL) return offered().ScheduleCall(std::move(message));
  uint64_t call = 0;
  sd_bus_message_get_reply_cookie(message.get(), &call);
  const auto waiting = waiting_.find(call);
  // An answer that nobody waits for any more, such as one that comes after the time limit, is
  // dropped.
  if (waiting != waiting_.end()) *waiting->second = std::move(message);
}

Message Bus::NewCall(const Address& address, const char* interface, const char* member) {
  if (!bus_) Lost();
  sd_bus_message* call = nullptr;
  Check(sd_bus_message_new_method_call(bus_, &call, address.service.c_str(), address.path.c_str(),
                                       interface, member));
  return Message(call);
}

Message Bus::NewSignal(const std::string& path, const std::string& interface,
                       const std::string& name) {
  if (!bus_) Lost();
  sd_bus_message* signal = nullptr;
  Check(sd_bus_message_new_signal(bus_, &signal, path.c_str(), interface.c_str(), name.c_str()));
  return Message(signal);
}

// Returns the program behind a service's name, which identifies it when it calls back. The name may
// have moved to another program since; its answer shows that.
std::string Bus::ProgramBehind(const std::string& service) {
  if (service.starts_with(':') || service == kDaemon) return service;
  // Enters an empty name before asking. If the question fails, the empty name stays and the bus
  // isn't asked again; Call fills it in once the service has answered.
  const auto [known, isNew] = owners_.try_emplace(service);
  if (!isNew) return known->second;
  Failure notRunning;  // the call starts it
  Guarded(notRunning, [&] {
    const Message answer = Ask("GetNameOwner", service);
    const char* owner = "";
    if (sd_bus_message_read(answer.get(), "s", &owner) > 0) owners_[service] = owner;
  });
  return owners_[service];
}

bool Bus::AreSame(const std::string& one, const std::string& other) {
  if (one == other) return true;
  const std::string program = ProgramBehind(one);
  return !program.empty() && program == ProgramBehind(other);
}

Message Bus::Call(Message call, int limit) {
  // The host is served during the wait, and code that runs then may give up the last other
  // reference to this Bus.
  const std::shared_ptr<Bus> held = shared_from_this();
  if (!bus_) Lost();
  const std::string service = TextOrEmpty(sd_bus_message_get_destination(call.get()));
  const std::string program = ProgramBehind(service);
  if (!bus_) Lost();
  struct Wait {  // however the wait ends, nothing writes to `answer` afterwards
    Bus& bus;
    uint64_t call = 0;
    int timer = 0;
    bool isOver = false;
    ~Wait() {
      bus.waiting_.erase(call);
      if (timer) bus.host_.Forget(timer);
    }
  } wait{*this};
  Check(sd_bus_send(bus_, call.get(), &wait.call));
  Message answer;
  waiting_[wait.call] = &answer;
  sd_bus_flush(bus_);
  // A limit of 0 means that no timer is set, and the wait lasts until an answer, a lost connection
  // or a cancellation.
  if (limit) wait.timer = host_.After(limit, [&wait] { wait.isOver = true; });
  while (!answer) {
    if (!bus_) Lost();
    if (wait.isOver || !host_.Serve(program)) throw Failure{kCallCancelled};
  }
  // Done before the error check, because an error also shows which program answered. This corrects
  // a name that has moved to another program.
  if (service != kDaemon) owners_[service] = TextOrEmpty(sd_bus_message_get_sender(answer.get()));
  if (sd_bus_message_is_method_error(answer.get(), nullptr)) throw FailureOf(*answer);
  return answer;
}

void Bus::Send(Message message) {
  if (!bus_) return;
  sd_bus_send(bus_, message.get(), nullptr);
  sd_bus_flush(bus_);
}

Message Bus::Ask(const char* member, const std::string& text) {
  Message call = NewCall({kDaemon, "/org/freedesktop/DBus"}, kDaemon, member);
  Check(sd_bus_message_append(call.get(), "s", text.c_str()));
  return Call(std::move(call));
}

void Bus::Tell(const char* member, const std::string& text) {
  if (!bus_) return;
  Message call = NewCall({kDaemon, "/org/freedesktop/DBus"}, kDaemon, member);
  if (sd_bus_message_append(call.get(), "s", text.c_str()) >= 0) Send(std::move(call));
}

// The bus handles messages in order, so the rule is in effect for the next call.
int Bus::OnSignal(const std::string& rule, SignalHandler handler) {
  Tell("AddMatch", rule);
  signals_[++lastSignal_] = {rule, std::move(handler)};
  return lastSignal_;
}

void Bus::Forget(int number) {
  const auto signal = signals_.find(number);
  if (signal == signals_.end()) return;
  // The daemon recognizes a rule by its text, so this must be the one that was given to AddMatch.
  Tell("RemoveMatch", signal->second.rule);
  signals_.erase(signal);
}

// A service in Python sends the whole traceback, in indented lines. The error itself comes last.
void CutTraceback(std::string& text) {
  size_t line = text.rfind("Traceback (most recent call last)");
  if (line == text.npos) return;
  do {
    // Skips the heading and the indented lines, so that "ValueError: bad" remains of a traceback
    // that ends with it. If no further line exists, npos + 1 is 0, which ends the loop and leaves
    // the text whole.
    line = text.find('\n', line) + 1;
  } while (line && text[line] == ' ');
  text.erase(0, line);
}

Failure FailureOf(sd_bus_message& message) {
  const sd_bus_error* error = sd_bus_message_get_error(&message);
  std::string text = FromUtf8(TextOrEmpty(error ? error->message : nullptr));
  while (!text.empty() && static_cast<uint8_t>(text.back()) <= ' ') text.pop_back();
  // Needs the trailing line breaks removed first. Otherwise a traceback with nothing but indented
  // lines would be cut to an empty text.
  CutTraceback(text);
  Failure failure{kRefused, std::move(text)};
  failure.source = TextOrEmpty(error ? error->name : nullptr);
  if (failure.text.empty()) failure.text = failure.source;
  return failure;
}

}  // namespace vlt::ocx
