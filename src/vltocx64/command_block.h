// The commands that the interpreter passes to the library for each member that a program reads,
// sets or calls.
#pragma once

#include <cstdint>

#include "ui/component.h"

namespace vlt::ocx {

enum ValueType : uint32_t {
  kMissing = 0,  // an omitted argument
  kInteger = 1,
  kUnsigned = 2,
  kBoolean = 3,
  kReal = 4,
  kText = 6,
  kHandle = 7,  // of an object of this library
  kLong = 8,    // a whole number with more digits than a double keeps
};

constexpr int kMostArguments = 20;
constexpr int32_t kFirstHandle = 10'000'000;
constexpr uint32_t kBeginsChain = 0x4000;    // X'A'B: set in the verb of A
constexpr uint32_t kMemberFollows = 0x8000;  // likewise

#pragma pack(push, 1)
struct BlockValue {
  uint32_t type = kMissing;
  // Length of a string. For a whole number: the handle of the object that the program knows by it,
  // if there is one.
  uint32_t length = 0;
  union {
    int32_t integer;
    uint32_t natural;
    int64_t whole;
    double real = 0;
    const char* text;
  };
};

struct CommandBlock {
  uint32_t verb = 0;  // 1 reads, 2 sets, 3 calls
  int32_t handle = 0;
  const char* name = nullptr;  // ends with a zero
  // Before the command: what is wanted, a number or a string. Afterwards: the result, or why there
  // is none. A string belongs to the library and is valid until its next command.
  BlockValue answer;
  int32_t count = 0;
  BlockValue arguments[kMostArguments];
};
#pragma pack(pop)
static_assert(sizeof(CommandBlock) == 356);

// The library's functions.
struct Functions {
  int32_t (*version)();
  int32_t (*initialize)();
  void (*terminate)();
  int32_t (*create)(char* name, int32_t x, int32_t y, int32_t width, int32_t height,
                    ComponentHost* host);
  Component* (*widget)(int32_t handle);
  void (*destroy)(uint32_t handle);
  int32_t (*addNamed)(const char* name, Component* component, ComponentHost* host);
  int32_t (*command)(CommandBlock* block);
  int32_t (*sink)(uint32_t handle, uint32_t object, char* text, int32_t size);
  int32_t (*sinkEvent)(uint32_t handle, const char* event, int32_t enable, char* text,
                       int32_t size);
};
constexpr const char* kFunctionNames[] = {
    "VltOcxVer",     "VltInitializeOcx",  "VltUnInitializeOcx", "VltCreateOcx", "VltObjectWindow",
    "VltDestroyOcx", "VltAddNamedObject", "VltOcxCommand",      "VltSink",      "VltSinkEvent"};
// The buffer with the name receives the reason if nothing was created.
constexpr int kNameSize = 4096;

}  // namespace vlt::ocx
