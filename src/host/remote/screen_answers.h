// What a program on another machine asks of the terminal here: to print, to show boxes and menus, to tell what it
// is. Requests of controls are entered by their own room.
//
//   P     text                      printed, with its mnemonics
//   e     column, line, text        characters as they are, in the current window; the cursor stays behind them
//   e L                             a line feed behind what was typed
//   w                               the program waits for a key
//   *                               32 bytes, as POINTER_STATUS has them, with our level
//   ' '   features, abilities       8 bytes; the last one 1: we unpack
//   ?     text, title, options      MSGBOX: the word that it gives
//   g     kind, title, name, folder, filters, extension    GET_FILE: the names, one in each line
//   N @   S or N, column, line, menu            POPUP_MENU: the path, or the code in two bytes
//   N     code, text                MENU_BAR; the letters stand in menu_bar.cc
//   H     file, topic, control      SYS_HELP
//   m     command, notice           MULTI_MEDIA: 2 bytes with the number of an error, and what went wrong
//   O     control                   WINDOW_INFO: 64 bytes
//   + R, + W  text                  CLIP_BOARD
//   W     P or a blank, text        PRINTER, of this machine
#pragma once

#include "core/interpreter.h"

namespace vlt {

class Permissions;

// These must outlive the interpreter.
void RegisterScreenAnswers(Interpreter& in, const Permissions& permissions);

}  // namespace vlt
