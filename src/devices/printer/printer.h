// Channels on paper: what their openings have in common.
#pragma once

#include <memory>

#include "channels/channel_kind.h"
#include "devices/paper/canvas_target.h"
#include "devices/printer/options.h"

namespace vlt {

std::unique_ptr<Channel> OpenBitmap(Interpreter& in, Opening& opening);
std::unique_ptr<Channel> OpenPrinter(Interpreter& in, Opening& opening);

// Error::SystemCall where the library for printing is missing.
Paper& PaperOf(Interpreter& in);
// Where a sheet has room for text. The margins of the options count when the left or the upper one is given;
// `own` are those of the printer: left, top, right, bottom in thousandths of an inch.
void SetMargins(const PrinterOptions& options, std::array<int, 4> own, CanvasPage& page);

}  // namespace vlt
