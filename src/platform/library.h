// Loads shared libraries by name while the interpreter runs.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <map>
#include <string>
#include <string_view>

namespace vlt {

// Programs refer to a library by a number, which is checked here and never used as an address.
class Libraries {
 public:
  Libraries() = default;
  ~Libraries();
  Libraries(const Libraries&) = delete;
  Libraries& operator=(const Libraries&) = delete;

  // Loads a library and returns its number, or 0 if there is none. "tools.dll" is also searched for
  // as tools.so and libtools.so, and "libc" as libc.so.6. A name with a path is loaded only if
  // `mayLoad` allows the file.
  using Permission = std::function<bool(const std::string& path)>;
  int64_t Load(std::string_view name, const Permission& mayLoad = {});
  bool Free(int64_t library);  // false if it isn't loaded
  // Returns the address of an entry, or nullptr if it doesn't exist.
  void* Find(int64_t library, std::string_view entry) const;

  std::string LastFailure() const { return lastFailure_; }  // why Load() returned 0

 private:
  std::map<int64_t, int> loaded_;  // how often each library was loaded
  std::string lastFailure_;
};

// Ends the process without running exit handlers: those of some libraries take longer than a small
// program.
[[noreturn]] void EndBeforeLibraries(int status);

// Returns the path of the file that contains this code: the program, or the library with which
// another program runs it. The other files of the interpreter are beside it.
std::string OwnFile();

// The interpreter loads its own libraries when it first needs them. By then, an update may have
// replaced them by versions that an older program can't use. HoldOwnLibraries() keeps handles of
// the files, so that OwnLibrary() finds them again. It doesn't read them.
void HoldOwnLibraries(std::initializer_list<const char*> names);
std::string OwnLibrary(const std::string& name);  // returns the path for loading it

// Calls a C function that takes integers and addresses and returns an int.
inline constexpr int kMostCallArguments = 40;
int32_t CallEntry(void* entry, const std::array<int64_t, kMostCallArguments>& arguments);

}  // namespace vlt
