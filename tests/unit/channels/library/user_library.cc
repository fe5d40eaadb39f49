// A library that serves channels: it answers with what it was asked. Another entry calls the interpreter back.
#include <dlfcn.h>

#include <cstdint>
#include <cstdio>
#include <cstring>

#include "embed/varlenta.h"

namespace {

struct Block {
  int32_t channel, operation, position, length;
  char* options;
  int32_t dataLength;
  char* data;
  int32_t number, keyNumber;
};

int loads = 0;

}  // namespace

// Gives what the program's variable A is worth six times.
extern "C" int32_t CallBack() {
  const auto command = reinterpret_cast<int (*)(VltBlock*)>(dlsym(RTLD_DEFAULT, "VltCommand"));
  if (!command) return -1;
  char text[] = "A*6";
  VltBlock block = {};
  block.code = VLT_EVALUATE;
  block.count = 1;
  VltSetText(&block.arguments[0], text);
  return command(&block) ? block.answer.v.integer : -2;
}

extern "C" int32_t EndIt() {
  const auto end = reinterpret_cast<int (*)()>(dlsym(RTLD_DEFAULT, "VltUnInitialize"));
  return end ? end() : -1;
}

// Gives the numbers 1, 2, ... in turn, each once.
extern "C" int32_t Numbers(Block* block) {
  static int last = 0;
  if (block->operation == 1) block->length = 100;
  if (block->operation == 3) block->length = std::snprintf(block->data, 100, "%d", ++last);
  return -1;
}

extern "C" int32_t Entry(Block* block) {
  switch (block->operation) {
    case -1:
      ++loads;
      break;
    case 1:
      block->channel = 77;
      block->length = 100;
      block->number = 2;
      break;
    case 3:
      if (block->number == 9) return 2;
      if (block->number == 8) block->length = 5000;
      if (block->number == 8) break;
      block->length = std::snprintf(block->data, 100, "%d %d %d %d %d", block->channel,
                                    block->position, block->number, block->keyNumber, loads);
      break;
    case 6:
      return 11;
  }
  return -1;
}
