// Something with members that programs use: an object of another program, a widget, a picture, or what a
// program offers to others. Whoever uses one knows nothing of what stands behind it.
//
// A component throws nothing. It answers 0, or one of the codes below with a text in the failure. While it
// works, program code may run and let it go: hold a shared pointer for as long as a call takes.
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
#include "platform/visitors.h"

struct VltBlock;  // embed/varlenta.h

namespace vlt {

// As programs know them from 'VltError and *ERROR.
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
  kRefused = 0x80020009,  // by the object itself, which says why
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
  std::string text;    // Windows-1252; empty: that of the code
  std::string source;  // who has refused
  int parameter = 0;   // from 1; 0: none of them is to blame

  uint32_t Set(uint32_t newCode, std::string newText = {}, int wrongParameter = 0) {
    code = newCode, text = std::move(newText), parameter = wrongParameter;
    return newCode;
  }
};

// The type of a value as D-Bus writes it: i s d b v o ay a{sv} ... and D for a date.
struct ComponentValue {
  std::string name, type;
};

struct ComponentMember {
  std::string name;
  bool isMethod = false;
  bool canRead = true, canWrite = true;  // of a property
  std::vector<ComponentValue> parameters;
  std::string result;  // several types, one behind the other, for several results
};

struct ComponentEvent {
  std::string name;
  std::vector<ComponentValue> parameters;
};

struct ComponentType {
  std::string name;
  std::vector<ComponentMember> members;  // of two with one name the first counts
  std::vector<ComponentEvent> events;
  std::vector<std::pair<std::string, int32_t>> constants;
};

// Runs what may throw a Failure, and makes an answer of it.
template <typename Action>
uint32_t Guarded(Failure& why, Action action) {
  try {
    action();
    return kDone;
  } catch (const Failure& failure) {
    why = failure;
  } catch (const ValueError&) {
    why.Set(kFailed);
  } catch (const std::exception&) {  // the memory is used up
    why.Set(kTooLarge);
  }
  return why.code;
}

class Component : public std::enable_shared_from_this<Component> {
 public:
  virtual ~Component() = default;

  // Null when it cannot be found out now.
  virtual const ComponentType* type(Failure& why) = 0;
  virtual uint32_t Get(size_t member, Variant& value, Failure& why) = 0;
  virtual uint32_t Put(size_t member, const Variant& value, Failure& why) = 0;
  // An argument left out is Empty. Several results come as a list.
  virtual uint32_t Call(size_t member, std::span<const Variant> arguments, Variant& result,
                        Failure& why) = 0;

  // Whether an event is wanted. onEvents is called at the wait point when one can be taken, in their order.
  virtual void Attend(size_t /*event*/, bool /*on*/) {}
  virtual bool TakeEvent(size_t& /*event*/, std::vector<Variant>& /*arguments*/) { return false; }
  std::function<void()> onEvents;
  std::function<bool(size_t event)> runsProgram;  // asked of one that has come from outside
  // Asked after a use of it: whether that itself has caused some. They come before whatever a person did.
  virtual bool HasCausedEvents() { return false; }

  virtual Picture picture() const { return {}; }  // that it is

  // What a loop over it visits.
  virtual uint32_t List(std::vector<Variant>&, Failure& why) { return why.Set(kNoInterface); }

  // Of a widget
  virtual bool IsWidget() const { return false; }
  virtual Box Area() const { return {}; }
  virtual void Move(Box) {}
  virtual bool IsVisible() const { return false; }
  virtual void Show(bool) {}
  virtual void Focus() {}
  virtual bool TakesInput() const { return true; }
  virtual void TakeInput(bool) {}  // deaf to mouse and keys
  // The properties that differ from those of a new one, as they are set.
  virtual std::vector<std::pair<std::string, Variant>> Changes() { return {}; }
};

// Who uses components: an interpreter.
class ComponentHost {
 public:
  virtual ~ComponentHost() = default;

  // All give a number for Forget, and call back at the wait point.
  virtual int OnReadable(int descriptor, std::function<void()> handler) = 0;
  virtual int Soon(std::function<void()> handler) = 0;  // once
  virtual int After(int milliseconds, std::function<void()> handler) = 0;
  // For program code, once: one after the other through that door. `from`: the program that sends it.
  virtual int Visit(Door door, std::function<void()> handler, std::string from) = 0;
  virtual void Forget(int number) = 0;
  // Waits until something was served; false: Ctrl+C, which is then over. `answerOf`: the program that is awaited.
  virtual bool Serve(const std::string& answerOf) = 0;

  // The bus is gone by which all programs could reach what was offered here.
  virtual void ServiceIsOver() {}

  // Carries out a command for an object of a class. The sender is 0, or the component whose event it is.
  virtual int Notify(int32_t sender, VltBlock& block) = 0;
  // Whether program code runs for that event. All others are no more than a number for the next input.
  virtual bool HasMethod(int32_t /*sender*/, const std::string& /*event*/) { return false; }

  virtual std::shared_ptr<Component> NewWidget(std::string_view name, Box place, Failure& why) = 0;
  virtual std::vector<std::string> WidgetNames() = 0;
  // By a person; empty: none.
  virtual std::string Choose(const std::vector<std::string>& names) = 0;
  virtual Picture FindPicture(std::string_view name, Failure& why) = 0;
  // Where a file lies that a program names, or where a new one goes. Empty when there is none.
  virtual std::string FilePath(std::string_view name, bool isNew) = 0;
};

}  // namespace vlt
