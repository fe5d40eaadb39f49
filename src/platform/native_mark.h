// The mark that every file of the system's own kinds begins with: "[Vlt", three letters for the kind, "]".
//
// An installation may keep its files apart from others: the first three characters of the environment's
// VLT__ID then stand in the place of "Vlt".
#pragma once

#include <string>
#include <string_view>

namespace vlt {

const std::string& NativeMagic();               // "[Vlt"
std::string NativeMark(std::string_view kind);  // "[Vltkey]" for "key"

// An open file whose mark would have something done, such as a link: only with an x among its permissions, whosever.
// Nothing that programs write has one, and no attachment, whatever mark a stranger gives it.
bool MayAct(int descriptor);

}  // namespace vlt
