// Handlers on the client for requests of a remote program to the terminal: printing, boxes, menus
// and properties. Requests about controls are registered by their own module.
//
//   P     text                      printed, with the mnemonics that it contains
//   e     column, line, text        plain characters in the current window; moves the cursor after them
//   e L                             a line feed after typed input
//   w                               the program waits for a key
//   *                               32 bytes in the format of POINTER_STATUS, with our protocol level
//   ' '   features, abilities       8 bytes; if the last one is 1, we accept compressed data
//   ?     text, title, options      MSGBOX: the word of the chosen button
//   g     kind, title, name, folder, filters, extension    GET_FILE: the names, one in each line
//   N @   S or N, column, line, menu            POPUP_MENU: the path, or the code in two bytes
//   N     code, text                MENU_BAR; for the letters see menu_bar.cc
//   H     file, topic, control      SYS_HELP
//   m     command, notice           MULTI_MEDIA: error number in 2 bytes, and the error text
//   O     control                   WINDOW_INFO: 64 bytes
//   + R, + W  text                  CLIP_BOARD
//   W     P or a blank, text        PRINTER, for printers of this machine
#pragma once

#include "core/interpreter.h"

namespace vlt {

class Permissions;

// Requires: `permissions` outlives the interpreter.
void RegisterScreenAnswers(Interpreter& in, const Permissions& permissions);

}  // namespace vlt
