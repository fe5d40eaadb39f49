// A client library of databases. It is loaded for the first connection that needs it.
#pragma once

#include <string>
#include <string_view>

#include "platform/library.h"
#include "sql/client/client.h"

namespace vlt::sql {

// Derived classes declare the functions that they call, each in a line with VLT_CALL. If one is missing, a Failure is
// thrown.
class ClientLibrary {
 protected:
  // `absent`: the message if there is no such library.
  ClientLibrary(std::string_view name, const char* absent) : library_(libraries_.Load(name)) {
    if (!library_) throw Failure{FailureKind::kOther, absent, ""};
  }

  template <typename Function>
  Function* Find(const char* name) const {
    void* const found = libraries_.Find(library_, name);
    if (!found)
      throw Failure{FailureKind::kOther, std::string("Unable to get addresses: ") + name, ""};
    return reinterpret_cast<Function*>(found);
  }

 private:
  Libraries libraries_;
  const int64_t library_;
};

// Declares a function by the name that it has in the library's own header.
#define VLT_CALL(name) decltype(::name)* const name = Find<decltype(::name)>(#name)

}  // namespace vlt::sql
