/* Runs BASIC before and after an update. */
#include <stdio.h>
#include <unistd.h>

#include "varlenta.h"

static int Do(char* text) {
  VltBlock command = {.code = VLT_EXECUTE, .count = 1};
  VltSetText(&command.arguments[0], text);
  return VltCommand(&command);
}

int main(void) {
  Do("SERIAL \"inside\"");
  while (access("updated", F_OK) != 0) usleep(20000);
  /* Runs in the same process as the first command, but only once the file "updated" exists. A
     result of zero prints "failed". */
  puts(Do("OPEN (1)\"*pdf*;FILE=inside.pdf\"; PRINT (1)\"Printed\"; CLOSE (1)") ? "Printed" : "failed");
  return 0;
}
