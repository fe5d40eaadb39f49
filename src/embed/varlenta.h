/* Runs BASIC code from other programs: fill a command block, call VltCommand, read its answer.
 *
 * Strings are Windows-1252 with a length. The string of an answer belongs to the caller, which frees it
 * with VLT_FREE_ANSWER or free(). A string that is passed by reference must come from malloc, because a
 * longer one may replace it. All calls except VltEnd must come from the thread that made the first one.
 */
#ifndef VARLENTA_H
#define VARLENTA_H

#include <stdint.h>
#include <string.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Types of values. */
enum {
  VLT_NONE = 0,
  VLT_INTEGER = 1,
  VLT_UNSIGNED = 2,
  VLT_BOOLEAN = 3,
  VLT_FLOAT = 4,
  VLT_STRING = 6,
  VLT_OBJECT = 7
};

/* Bits of a value's status. */
enum { VLT_BY_REFERENCE = 1, VLT_CHANGED = 2 };

/* Commands to an object, whose handle is in the block. */
enum {
  VLT_GET = 1, /* a property, or a method without arguments */
  VLT_SET = 2,
  VLT_CALL = 3,
  VLT_GET_OR_CALL = 4,
  VLT_FREE_ANSWER = 5, /* with any handle */
  VLT_QUERY_NAME = 10,
  VLT_REFERENCES = 11,
  VLT_DROP = 12,
  VLT_ORDINAL = 13 /* distinguishes it from an object that had the same handle before */
};

/* Commands to the interpreter: the handle is 0. VltUnInitialize ends it; QUIT and START raise error 34. */
enum {
  VLT_EXECUTE = 1001,
  VLT_EVALUATE = 1002,
  VLT_GET_PARAMETER = 1009,
  VLT_SET_PARAMETER = 1010,
  VLT_NEW_OBJECT = 1013
};

#define VLT_MOST_ARGUMENTS 20

#pragma pack(push, 1)
typedef struct VltValue {
  int32_t type;
  int32_t length; /* of a string */
  uint32_t status;
  union {
    int32_t integer;
    uint32_t natural;
    double real;
    char* text;
  } v;
} VltValue;

typedef struct VltBlock {
  uint32_t code;
  int32_t handle;
  const char* name; /* of a member or class */
  VltValue answer;
  int32_t count;
  VltValue arguments[VLT_MOST_ARGUMENTS];
} VltBlock;
#pragma pack(pop)

/* Returns 1, or 0 if the answer explains a failure. The first call starts the interpreter. */
int VltCommand(VltBlock* block);
int VltInitialize(int32_t mode);
int VltUnInitialize(void); /* returns 0 while a command runs, and for any thread but the first */
void VltEnd(void); /* from any thread: ends whatever runs or waits, because the process is to end */

/* Puts a string that ends with a zero into a value. */
static inline void VltSetText(VltValue* value, char* text) {
  value->type = VLT_STRING;
  value->length = (int32_t)strlen(text);
  value->v.text = text;
}

#ifdef __cplusplus
}
#endif

#endif
