// Sounds: those of the desktop's theme, and files. A player is started beside the interpreter.
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"
#include "ui/system.h"

namespace vlt {

// 'MN21': "STOP", "INFO", "QUESTION" or "?", "EXCLAMATION" or "!" of the theme; "*file" plays one, with ",W"
// behind it to its end. Anything else, and what cannot be played, rings the bell.
void PlaySound(Interpreter& in, std::string_view text);
ui::Question::Icon IconNamed(std::string_view word);  // those words, and what MSGBOX shows for them
void SystemSound(Interpreter& in, ui::Question::Icon icon);

}  // namespace vlt
