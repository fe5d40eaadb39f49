// What people read below "Syntax error": which mistake it probably is, and what to write instead.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "core/compiler.h"

namespace vlt {

inline constexpr std::string_view kUnequalAdvice = "\"Not equal\" is <>; ! begins a remark";

// Empty where nothing better is known than the place. `compiles` tells whether a source text would do: what is proposed
// has been tried.
std::string SyntaxAdvice(std::string_view source, const CompileResult& compiled,
                         const Lexicon& lexicon,
                         const std::function<bool(std::string_view source)>& compiles);

// Whether a name may be a slip in typing a word of the language, both in capitals.
bool MayBeTypedFor(std::string_view name, std::string_view word);

}  // namespace vlt
