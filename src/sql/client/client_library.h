// A library that speaks with databases. It is loaded when the first connection by it is wanted.
#pragma once

#include <string>
#include <string_view>

#include "platform/library.h"
#include "sql/client/client.h"

namespace vlt::sql {

// Who derives from it has the functions that are called, each in a line with VLT_CALL. Where one is missing a Failure
// is thrown.
class ClientLibrary {
 protected:
  // `absent`: what to say where there is no such library.
  ClientLibrary(std::string_view name, const char* absent) : library_(libraries_.Load(name)) {
    if (!library_) throw Failure{Trouble::kOther, absent, ""};
  }

  template <typename Function>
  Function* Find(const char* name) const {
    void* const found = libraries_.Find(library_, name);
    if (!found) throw Failure{Trouble::kOther, std::string("Unable to get addresses: ") + name, ""};
    return reinterpret_cast<Function*>(found);
  }

 private:
  Libraries libraries_;
  const int64_t library_;
};

// Under the name that the library's own header declares.
#define VLT_CALL(name) decltype(::name)* const name = Find<decltype(::name)>(#name)

}  // namespace vlt::sql
