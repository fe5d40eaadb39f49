// Interface to an object with members that programs use: an object of another program, a widget, a picture,
// or an object that a program exports. Callers don't depend on which of these it is.
//
// Methods don't throw. They return 0, or one of the codes below with a message in the Failure. Program code
// may run during a call and release the component, so the caller must hold a shared pointer until the call
// returns.
#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/variant.h"
#include "drawing/canvas.h"
#include "platform/callback_scheduler.h"

struct VltBlock;  // embed/varlenta.h

namespace vlt {

// Error codes as programs see them in 'VltError and *ERROR.
enum FailureCode : uint32_t {
  kDone = 0,
  kNameTaken = 0x000401E7,
  kNotImplemented = 0x80004001,
  kNoInterface = 0x80004002,
  kNoValue = 0x80004003,
  kAborted = 0x80004004,
  kFailed = 0x80004005,
  kWrongVerb = 0x80004021,
  kCallCancelled = 0x80010002,
  kUnknownInterface = 0x80020001,
  kNoMember = 0x80020003,
  kNoParameter = 0x80020004,
  kWrongType = 0x80020005,
  kUnknownName = 0x80020006,
  kWrongVariant = 0x80020008,
  kRefused = 0x80020009,  // the object itself has raised an error, with a message
  kTooLarge = 0x8002000A,
  kWrongIndex = 0x8002000B,
  kWrongCount = 0x8002000E,
  kNotOptional = 0x8002000F,
  kNotRunning = 0x800401E3,
  kNoClass = 0x800401F3,
  kReleased = 0x800401FF,
};

struct Failure {
  uint32_t code = kDone;
  std::string text;    // Windows-1252; empty: the standard message for the code
  std::string source;  // the name of the error, or of the program that raised it
  int parameter = 0;   // the wrong parameter, from 1; 0: none

  uint32_t Set(uint32_t newCode, std::string newText = {}, int wrongParameter = 0) {
    code = newCode, text = std::move(newText), parameter = wrongParameter;
    return newCode;
  }
};

// The type is written as in D-Bus signatures: i s d b v o ay a{sv} ..., and D for a date.
struct ComponentValue {
  std::string name, type;
};

struct ComponentMember {
  std::string name;
  bool isMethod = false;
  bool canRead = true, canWrite = true;  // for properties
  std::vector<ComponentValue> parameters;
  std::string result;  // for several results: their types, one after the other
};

struct ComponentEvent {
  std::string name;
  std::vector<ComponentValue> parameters;
};

struct ComponentType {
  std::string name;
  std::vector<ComponentMember> members;  // if two have the same name, the first one is used
  std::vector<ComponentEvent> events;
  std::vector<std::pair<std::string, int32_t>> constants;
};

// Runs an action that may throw. Returns kDone, or the code of the failure, which it stores in `why`.
template <typename Action>
uint32_t Guarded(Failure& why, Action action) {
  try {
    action();
    return kDone;
  } catch (const Failure& failure) {
    why = failure;
  } catch (const ValueError&) {
    why.Set(kFailed);
  } catch (const std::exception&) {  // out of memory
    why.Set(kTooLarge);
  }
  return why.code;
}

class Component : public std::enable_shared_from_this<Component> {
 public:
  virtual ~Component() = default;

  // Returns null if the type can't be determined now.
  virtual const ComponentType* type(Failure& why) = 0;
  virtual uint32_t Get(size_t member, Variant& value, Failure& why) = 0;
  virtual uint32_t Put(size_t member, const Variant& value, Failure& why) = 0;
  // An omitted argument is Empty. Several results are returned as a list.
  virtual uint32_t Call(size_t member, std::span<const Variant> arguments, Variant& result,
                        Failure& why) = 0;

  // Subscribes to an event, or unsubscribes. When events are pending, onEvents is called at the wait point.
  // TakeEvent then returns them in order.
  virtual void Attend(size_t /*event*/, bool /*on*/) {}
  virtual bool TakeEvent(size_t& /*event*/, std::vector<Variant>& /*arguments*/) { return false; }
  std::function<void()> onEvents;
  // Set by the subscriber, and called for events from other processes. Returns true if program code handles the
  // event: it is then queued until that code may run.
  std::function<bool(size_t event)> runsProgram;
  // Returns true if using the component since the last call has caused events. They are delivered before the
  // user's input.
  virtual bool HasCausedEvents() { return false; }

  virtual Picture picture() const { return {}; }  // if the component is a picture

  // Appends the items that a loop over the component visits.
  virtual uint32_t List(std::vector<Variant>&, Failure& why) { return why.Set(kNoInterface); }

  // For widgets:
  virtual bool IsWidget() const { return false; }
  virtual Box Area() const { return {}; }
  virtual void Move(Box) {}
  virtual bool IsVisible() const { return false; }
  virtual void Show(bool) {}
  virtual void Focus() {}
  virtual bool TakesInput() const { return true; }
  virtual void TakeInput(bool) {}  // false: the widget ignores mouse and keyboard
  // Returns the properties whose values differ from those of a new widget, with their values.
  virtual std::vector<std::pair<std::string, Variant>> Changes() { return {}; }
};

// The environment of components: an interpreter, or the automation server.
class ComponentHost {
 public:
  virtual ~ComponentHost() = default;

  // These functions return a number for Forget. Their callbacks run at the wait point.
  virtual int OnReadable(int descriptor, std::function<void()> handler) = 0;
  virtual int Soon(std::function<void()> handler) = 0;  // runs once
  virtual int After(int milliseconds, std::function<void()> handler) = 0;
  // For a callback that runs program code, once. Callbacks of the same source (`source`) run one after the
  // other. `from`: the program that sends it.
  virtual int ScheduleCallback(CallbackSource source, std::function<void()> handler,
                               std::string from) = 0;
  virtual void Forget(int number) = 0;
  // Waits until something was served. Returns false on Ctrl+C, which is then cleared. `answerOf`: the program
  // whose answer the caller waits for.
  virtual bool Serve(const std::string& answerOf) = 0;

  // Called when the connection to the message bus is lost on which all programs could use the exported
  // objects.
  virtual void ServiceIsOver() {}

  // Executes a command for an object of a class. The sender is 0, or the component that raised the event.
  virtual int Notify(int32_t sender, VltBlock& block) = 0;
  // Returns true if program code handles the event. Other events only set a number for the next input.
  virtual bool HasMethod(int32_t /*sender*/, const std::string& /*event*/) { return false; }

  virtual std::shared_ptr<Component> NewWidget(std::string_view name, Box place, Failure& why) = 0;
  virtual std::vector<std::string> WidgetNames() = 0;
  // Lets the user choose a name. Returns an empty string if they choose none.
  virtual std::string Choose(const std::vector<std::string>& names) = 0;
  virtual Picture FindPicture(std::string_view name, Failure& why) = 0;
  // Returns the path of a file that a program names, or the path for a new one. Empty if there is none.
  virtual std::string FilePath(std::string_view name, bool isNew) = 0;
};

}  // namespace vlt
