// Program files: the format in which SAVE stores programs, ready to run.
//
// A header of 256 bytes, then the image. All numbers are big-endian.
//
//   0-7      "[Vltprg]"
//   8-9      size of the image; 0 if it is larger than 65534: the wide fields below are used then
//   12-13    offset of the line table in the image
//   14-15    offset of the names and constants
//   16-17    number of names
//   18-29    user who saved it, padded with blanks
//   70-73    time of saving: seconds since 1970, local time
//   74-81    password digest, masked (program_protection.h); 0 without a password
//   84       1. Files of older systems have 0: they mark references in another way, their end line is
//            32000, and a program with a password has only the digest: its image isn't scrambled
//   89       1 with a password: the image is scrambled
//   90-91    a random number drawn at saving
//   94-95    access mask
//   96-99    size of the image, 100-103 line table, 104-107 names and constants: the wide fields
//   112      variant of the scrambling
//
// The image begins with the lines in order, each after its length (two bytes); the last one is the
// end line, 253 232 166 255. Then follow
//
//   line table   for each line the offset of its length, four bytes
//   names        an offset from here for each name and one more for their end, two bytes; then the
//                names, each after its length byte; or 255 and the number of a name that a site
//                shares among its programs (core/shared_names.h): table and entry (three bytes)
//   constants    seven bytes each, the body of a number token, up to the end of the image
//
// Lines are token code (core/code.h) in its stored form: names and numbers are indexes of two bytes
// with the high bit set, references to lines are tokens 252 and 253 with an index. Small whole
// numbers stay as they are, and so does everything that found no room in its table. Without
// constants, every number is written out.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/program.h"
#include "core/shared_names.h"
#include "platform/native_mark.h"

namespace vlt {

inline constexpr size_t kNativeHeader = 256;
inline const std::string kProgramTag = NativeMark("prg");

struct SaveStamp {
  std::string user;
  uint32_t time = 0;  // local seconds since 1970
  uint16_t random = 0;
};

std::string MakeProgramFile(const Program& program, const SaveStamp& stamp);

// Fills a new program. Throws Error::EndOfFile if the file is shorter than its header says, and
// Error::FileType if anything else is invalid. All offsets and lengths are checked.
void ReadProgramFile(std::string_view file, Program& program, const SharedNames& shared = {});

// References to lines and labels that the program doesn't have.
struct MissingReference {
  int line;
  std::string target;
};
std::vector<MissingReference> FindMissingReferences(const Program& program);

}  // namespace vlt
