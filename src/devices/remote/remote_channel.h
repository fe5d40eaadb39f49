// Gives programs access to other machines: to their files, programs and commands.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/interpreter.h"
#include "drawing/canvas.h"

namespace vlt {

class Channel;
class ClientLink;
class RemoteLink;

void RunRemotely(RemoteLink& link, std::string_view statement);

// Asks about a file of the peer, by its number there; 0 is the terminal. file_answers.cc lists the
// letters.
std::string AskAbout(RemoteLink& link, int file, char what, std::string_view item);
Size AskTextSize(RemoteLink& link, int file, std::string_view text, std::string_view font,
                 int width);

// For files of another machine. DefineRemoteKey is DEFCTL; without a value, the key loses its own.
bool IsRemote(const Channel& channel);
void DefineRemoteKey(Channel& channel, std::string_view key, std::optional<int> value);

// Sends the characters that numbers are written with to a client that connects. Without them, the
// client would use those of its own settings, and read the program's 1234.56 as 123456. Later
// changes are sent automatically.
void NoteNumberFormat(Interpreter& in, ClientLink& client);

void RegisterRemote(Interpreter& in);

}  // namespace vlt
