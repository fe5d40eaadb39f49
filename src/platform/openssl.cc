#include "platform/openssl.h"

#include <dlfcn.h>

#include "base/error.h"

namespace vlt {

void* FindInOpenSsl(const char* function) {
  // Loads the version whose headers were used. libssl brings libcrypto along.
  static void* const library = dlopen("libssl.so." OPENSSL_MSTR(OPENSSL_SHLIB_VERSION), RTLD_LAZY);
  void* found = library ? dlsym(library, function) : nullptr;
  if (!found) Fail(Error::NotAvailable);
  return found;
}

}  // namespace vlt
