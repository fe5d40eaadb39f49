#include "vltcom/engine.h"

#include <iostream>

#include "base/encoding.h"
#include "vltcom/script_object.h"
#include "vltocx64/block_values.h"
#include "vltocx64/bus_object.h"

namespace vlt::com {

void Engine::Start() {
  if (!VltInitialize(1)) throw Failure{kFailed, "Failed to initialize the Varlenta library"};
  isStarted_ = true;
}

void Engine::Stop() {
  if (std::exchange(isStarted_, false)) VltUnInitialize();
}

Answer Engine::Do(uint32_t code, int32_t handle, const std::string& name,
                  std::span<const Variant> arguments) {
  if (arguments.size() > VLT_MOST_ARGUMENTS)
    throw Failure{kWrongCount, "The Varlenta library is limited to 20 arguments"};
  VltBlock block = {};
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
  // Whoever offers an object is often the one who waits for this call.
  constexpr int kPatience = 5000;
  if (!other->Answers(kPatience))
    throw Failure{
        kCallCancelled,
        "The object does not answer: its program must not block while it waits, in Python by "
        "reply_handler and error_handler"};
  Execute("DEF OBJECT " + variable + ",\"" + other->address().service + other->address().path +
          "\"");
}

// One of the interpreter's own comes back; any other becomes a component there.
int32_t Engine::NumberOf(const Variant& value) {
  if (const auto* const own = dynamic_cast<ScriptObject*>(value.object.get())) return own->handle();
  if (!value.object) throw Failure{kWrongType};
  constexpr const char* kVariable = "%VLT_COMOBJ";
  Name(kVariable, *value.object);
  const Variant text = Variant::Text(kVariable);
  return static_cast<int32_t>(ToReal(Do(VLT_EVALUATE, 0, "", {&text, 1}).value).value_or(0));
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
