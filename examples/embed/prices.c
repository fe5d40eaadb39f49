/* Calculates a price in BASIC from a C program:
 *
 *     tools/build.sh build vltembed
 *     cc -Isrc/embed examples/embed/prices.c -o prices build/libvltwin.so -Wl,-rpath,$PWD/build
 */
#include <stdio.h>

#include "varlenta.h"

static int Do(VltBlock* command, uint32_t code, char* text) {
  memset(command, 0, sizeof *command);
  command->code = code;
  command->count = 1;
  VltSetText(&command->arguments[0], text);
  return VltCommand(command);
}

int main(void) {
  VltBlock command;
  if (!Do(&command, VLT_EXECUTE, "TAX=19") ||
      !Do(&command, VLT_EVALUATE, "ROUND(99.95*(1+TAX/100),2)")) {
    fprintf(stderr, "%.*s\n", (int)command.answer.length, command.answer.v.text);
    return 1;
  }
  printf("99.95 plus tax is %.2f\n", command.answer.v.real);
  return !VltUnInitialize();
}
