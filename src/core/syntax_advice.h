// Hints below the message "Syntax error": the likely mistake, and what to write instead.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "core/compiler.h"

namespace vlt {

inline constexpr std::string_view kUnequalAdvice = "\"Not equal\" is <>; ! begins a remark";

// Returns an empty string if there is no better hint than the position. `compiles` returns whether
// a source text compiles: each proposal is tested with it.
std::string SyntaxAdvice(std::string_view source, const CompileResult& compiled,
                         const Lexicon& lexicon,
                         const std::function<bool(std::string_view source)>& compiles);

// Returns true if a name may be a typing error for a word of the language. Both must be in upper
// case.
bool MayBeTypedFor(std::string_view name, std::string_view word);

}  // namespace vlt
