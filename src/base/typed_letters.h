// Replaces letters that Windows-1252 lacks by their base letters, in text that people type or paste
// and in XML documents: Łukasz Özdoğan becomes Lukasz Özdogan, which is still a name. The functions
// of encoding.h don't do this, so that files and databases notice when a letter would be lost.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// Appends the byte for a character or for its base letter. Returns false, and leaves the text
// unchanged, if there is neither. An accent that can't be combined with the
// letter before it is dropped.
bool AppendTyped(std::string& text, char32_t character);

std::string TypedFromUtf8(std::string_view text);  // "?" for a character without a byte

}  // namespace vlt
