// Sounds of the desktop's theme and from files. Another program plays them in the background.
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"
#include "ui/system.h"

namespace vlt {

// 'MN21': "STOP", "INFO", "QUESTION" or "?", "EXCLAMATION" or "!" play a sound of the theme;
// "*file" plays a file, and with ",W" after it waits for the end. For any other text, and if a
// sound can't be played, the bell rings.
void PlaySound(Interpreter& in, std::string_view text);
ui::Question::Icon IconNamed(std::string_view word);  // for these words, as MSGBOX shows them
void SystemSound(Interpreter& in, ui::Question::Icon icon);

}  // namespace vlt
