// Channels on paper and on pictures.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "channels/channel_kind.h"
#include "devices/print_backend/canvas_target.h"

namespace vlt {

std::unique_ptr<Channel> OpenBitmap(Interpreter& in, Opening& opening);
std::unique_ptr<Channel> OpenPrinter(Interpreter& in, Opening& opening);
std::optional<std::string> PrinterFact(Channel& channel, std::string_view name);
void RegisterPrinterStatement(Interpreter& in);
// For a client that shows the programs of another machine.
void RegisterPrinterAnswers(Interpreter& in);

// Returns the letter that is as wide as a cell of a proportional font.
std::string CellLetter(const Interpreter& in);

}  // namespace vlt
