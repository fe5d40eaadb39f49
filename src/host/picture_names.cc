#include "host/picture_names.h"

#include "base/error.h"
#include "core/file_names.h"
#include "drawing/picture_file.h"
#include "platform/folder.h"
#include "platform/whole_file.h"

namespace vlt {

Picture LoadPicture(Interpreter& in, std::string_view name) {
  for (FileName file(in, name); file.Next();)
    if (FindFile(file.Path())) return ReadPicture(ReadWholeFile(file.Path()));
  Fail(Error::NoFile);
}

}  // namespace vlt
