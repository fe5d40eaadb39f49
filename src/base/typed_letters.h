// Letters that people type or paste, or that XML documents contain, and for which programs have no byte: the base letter
// stands for them, since a name is still a name then. Łukasz Özdoğan is Lukasz Özdogan. encoding.h is strict: by that,
// files and databases see that a letter would be lost.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// Adds the byte of a character to a text. False, and the text is unchanged, when nothing stands for it.
bool AppendTyped(std::string& text, char32_t character);

std::string TypedFromUtf8(std::string_view text);  // with "?" for such a character

}  // namespace vlt
