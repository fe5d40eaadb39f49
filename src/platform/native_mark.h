// The magic bytes at the start of every file in one of the system's own formats: "[Vlt", three
// letters for the kind, "]".
//
// An installation can keep its files apart from others: the first three characters of the
// environment variable VLT__ID then replace "Vlt".
#pragma once

#include <string>
#include <string_view>

namespace vlt {

const std::string& NativeMagic();               // "[Vlt"
std::string NativeMark(std::string_view kind);  // "[Vltkey]" for "key"

// Returns true if the magic bytes of an open file may have an effect, as those of a link have. This
// requires an execute permission, for whomever. Files that programs write have none, and neither
// has an attachment, whatever magic bytes an untrusted sender gives it.
bool MayAct(int descriptor);

}  // namespace vlt
