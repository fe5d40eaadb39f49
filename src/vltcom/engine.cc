/*
 * Packs commands for the BASIC interpreter into a VltBlock and turns the answer into a Variant or
 * an object's handle. Commands go through Do, where a refusal becomes a Failure with the
 * interpreter's text; OrdinalOf goes past it, because there a refusal is an ordinary answer. An
 * argument that is an object takes a detour: NumberOf gives the handle of an interpreter's object,
 * or has Name define a component for an object on the bus. Name keeps the component's number in
 * lent_ under the object's address, where CallerGone finds it once the lender has left.
 */
#include "vltcom/engine.h"

#include <iostream>

#include "base/encoding.h"
#include "vltcom/script_object.h"
#include "vltocx64/block_values.h"
#include "vltocx64/bus_object.h"

namespace vlt::com {

// Variable for an object that is being passed to the interpreter.
static constexpr const char* kPassed = "%VLT_COMOBJ";

void Engine::Start() {
  if (!VltInitialize(1)) throw Failure{kFailed, "Failed to initialize the Varlenta library"};
  isStarted_ = true;
}

// The flag is cleared first, so a second Stop does nothing.
void Engine::Stop() {
  if (std::exchange(isStarted_, false)) VltUnInitialize();
}

Answer Engine::Do(uint32_t code, int32_t handle, const std::string& name,
                  std::span<const Variant> arguments) {
  if (arguments.size() > VLT_MOST_ARGUMENTS)
    throw Failure{kWrongCount, "The Varlenta library is limited to 20 arguments"};
  VltBlock block = {};
  // An object argument makes Do call itself: NumberOf runs Execute and Evaluate, which use blocks
  // of their own. These pass nothing but text, so the recursion ends there.
  const ocx::BlockArguments values(block, arguments,
                                   [&](const Variant& value, size_t) { return NumberOf(value); });
  block.code = code;
  block.handle = handle;
  block.name = name.c_str();
  if (traces) Trace(block);
  if (!VltCommand(&block)) {
    std::string text = ocx::TextOf(block.answer);
    throw Failure{kRefused, text.empty() ? "The command has failed" : std::move(text)};
  }
  if (block.answer.type == VLT_OBJECT) return {{}, block.answer.v.integer};
  return {ocx::ValueOf(block.answer)};
}

Variant Engine::Execute(const std::string& line) {
  const Variant text = Variant::Text(line);
  return Do(VLT_EXECUTE, 0, "", {&text, 1}).value;
}

// Returns 0 instead of throwing if the interpreter refuses, so that a test for a dropped object
// needs no handler. Handle 0 is never sent.
int64_t Engine::OrdinalOf(int32_t handle) {
  VltBlock block = {};
  block.code = VLT_ORDINAL;
  block.handle = handle;
  const ocx::BlockArguments answer(block, {}, nullptr);
  if (!handle || !VltCommand(&block)) return 0;
  return static_cast<int64_t>(ToReal(ocx::ValueOf(block.answer)).value_or(0));
}

void Engine::Name(const std::string& variable, Component& object) {
  auto* const other = dynamic_cast<ocx::BusObject*>(&object);
  if (!other) throw Failure{kWrongType};
  // This object was one of the interpreter's own.
  if (other->address().path.starts_with(kScriptPath)) throw Failure{kReleased, kObjectIsDropped};
  // The program that offers an object is often the one that waits for this call: without the
  // timeout, that would be a deadlock.
  constexpr int kPatience = 5000;
  if (!other->Answers(kPatience))
    throw Failure{kCallCancelled,
                  "The object does not answer: its program must not block while it waits; in "
                  "Python, use reply_handler and error_handler"};
  const std::string address = other->address().service + other->address().path;
  // A new address starts with number 0. The old number is put into the variable and checked before
  // use; if it no longer leads to this address, DEF OBJECT defines the component anew and the
  // reference stores its number in lent_.
  int32_t& number = lent_[address];
  Execute(variable + "=" + std::to_string(number));
  if (IsAt(variable, address)) return;  // scripts often pass the same object again
  Execute("DEF OBJECT " + variable + ",\"" + address + "\"");
  number = static_cast<int32_t>(ToReal(Evaluate(variable)).value_or(0));
}

Variant Engine::Evaluate(const std::string& expression) {
  const Variant text = Variant::Text(expression);
  return Do(VLT_EVALUATE, 0, "", {&text, 1}).value;
}

// A program may have dropped the object, and its number may belong to another one by now.
bool Engine::IsAt(const std::string& variable, const std::string& address) {
  // A refusal means that the number leads to no object with such a name, which counts as no.
  try {
    return BytesOf(Evaluate(variable + "'VltName$")) == address;
  } catch (const Failure&) {
    return false;
  }
}

void Engine::CallerGone(const std::string& caller) {
  std::erase_if(lent_, [&](const auto& lent) {
    // The slash ends the caller's name: without it, the end of :1.4 would also release /Obj of
    // :1.42, whose key is :1.42/Obj.
    if (!lent.first.starts_with(caller + "/")) return false;
    Failure ignored;
    Guarded(ignored, [&] {
      Execute(kPassed + ("=" + std::to_string(lent.second)));
      if (IsAt(kPassed, lent.first)) Execute(std::string("DROP OBJECT ").append(kPassed));
    });
    return true;
  });
}

// The interpreter's own objects return as themselves; any other becomes a component there.
int32_t Engine::NumberOf(const Variant& value) {
  if (auto* const own = dynamic_cast<ScriptObject*>(value.object.get())) {
    if (!own->IsThere()) throw Failure{kReleased, kObjectIsDropped};
    return own->handle();
  }
  if (!value.object) throw Failure{kWrongType};
  // All objects pass through the same variable. Its number is read at once, so a second object
  // argument can overwrite it.
  Name(kPassed, *value.object);
  return static_cast<int32_t>(ToReal(Evaluate(kPassed)).value_or(0));
}

void Engine::Trace(const VltBlock& block) const {
  std::cerr << "FC : " << block.code << "\nHandle : " << block.handle << "\nName : " << block.name
            << "\nArg Count : " << block.count << "\n";
  for (int32_t i = 0; i < block.count; ++i) {
    const VltValue& value = block.arguments[i];
    std::cerr << "Arg(index = " << i + 1 << "; type = " << value.type
              << "; status = " << value.status << ") : ";
    if (value.type == VLT_STRING)
      std::cerr << '"' << ToUtf8(ocx::TextOf(value).substr(0, 20)) << "\" (first 20 bytes)\n";
    else if (value.type == VLT_FLOAT)
      std::cerr << value.v.real << "\n";
    else
      std::cerr << value.v.integer << "\n";
  }
}

}  // namespace vlt::com
