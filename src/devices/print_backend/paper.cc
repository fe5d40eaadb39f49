/*
 * Connects the interpreter to the printing library at run time: it loads libvltpaper, looks up the
 * exported function and calls it, or raises an error that names the needed packages.
 */
#include "devices/print_backend/paper.h"

#include "core/interpreter.h"
#include "platform/library.h"

namespace vlt {

Paper& PaperOf(Interpreter& in) {
  static Libraries libraries;  // never unloaded, because cairo and CUPS can't be
  const int64_t library = libraries.Load(OwnLibrary("libvltpaper.so"));
  auto open = reinterpret_cast<OpenPaper>(libraries.Find(library, kOpenPaperName));
  if (!open)
    RaiseError(in, Error::SystemCall,
               libraries.LastFailure() +
                   "; printing pages needs the packages libcairo2, libcups2 and libhpdf-2.3.0");
  return *open();
}

}  // namespace vlt
