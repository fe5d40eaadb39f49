// Libraries loaded by name while the interpreter runs.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <map>
#include <string>
#include <string_view>

namespace vlt {

// Programs hold a library by a number, which is checked here, never used as an address.
class Libraries {
 public:
  Libraries() = default;
  ~Libraries();
  Libraries(const Libraries&) = delete;
  Libraries& operator=(const Libraries&) = delete;

  // "tools.dll" is also looked for as tools.so and libtools.so, "libc" as libc.so.6. 0 when there is
  // none. A name with a path is loaded only if `mayLoad` allows the file.
  using Permission = std::function<bool(const std::string& path)>;
  int64_t Load(std::string_view name, const Permission& mayLoad = {});
  bool Free(int64_t library);  // false when it isn't loaded
  // The address of an entry; nullptr when it doesn't exist.
  void* Find(int64_t library, std::string_view entry) const;

  std::string LastFailure() const { return lastFailure_; }  // why Load gave 0

 private:
  std::map<int64_t, int> loaded_;  // how often each was loaded
  std::string lastFailure_;
};

// Ends the process without asking libraries to tidy up, which takes some of them longer than a small program.
[[noreturn]] void EndBeforeLibraries(int status);

// The file that holds this code: the program, or the library by which another program runs it. What belongs
// to the interpreter lies beside it.
std::string OwnFile();

// Libraries of the interpreter are loaded when they are first needed. By then an update may have put other ones beside
// it, which an older program cannot use. What is held from the start is found again; nothing of it is read before.
void HoldOwnLibraries(std::initializer_list<const char*> names);
std::string OwnLibrary(const std::string& name);  // the path to load it by

// Calls a C function that takes whole numbers and addresses and returns an int.
inline constexpr int kMostCallArguments = 40;
int32_t CallEntry(void* entry, const std::array<int64_t, kMostCallArguments>& arguments);

}  // namespace vlt
