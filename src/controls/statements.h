// Shared functions for the statements of controls.
#pragma once

#include "controls/controls.h"
#include "core/cursor.h"
#include "core/interpreter.h"

namespace vlt::gui {

// Returns the controls of the terminal, updated with the interpreter's settings. Throws Error::NotAvailable
// without a terminal.
Controls& ControlsOf(Interpreter& in);
// Like ControlsOf, but throws if there is no window. `needed`: the subject of the message, such as "A grid".
Controls& ControlsInWindow(Interpreter& in, std::string_view needed);

int ReadNumber(Cursor& c);  // throws Error::Range
int ReadNewNumber(int number);
char ReadKey(Cursor& c);  // for KEY=, converted to a capital; throws Error::Length
// Reads the area after the number. The cursor is then after the closing parenthesis.
Area ReadArea(Cursor& c);
// Throws Error::Position if the area is outside the current window. Drop-down lists may extend below it.
void CheckInside(Controls& controls, const Area& area, bool drops = false);
// Returns true if the area fits on a bar around the text windows. Windows that stand alone have no bars.
bool FitsOnBar(Controls& controls, const Area& area);
// Reads an option common to buttons and lists. Returns false for any other.
bool ReadOption(Cursor& c, ControlRequest& request);
bool HasOption(const ControlRequest& request, char letter);
// Reads the area and the options of a new control, except buttons.
void ReadNewList(Cursor& c, Controls& controls, ListRequest& request);
// Reads the string or number of WRITE after a comma.
void ReadWritten(Cursor& c, ListRequest& request);

void RegisterButtonStatements(HandlerTables& t);
void RegisterListStatements(HandlerTables& t);
void RegisterGridStatement(HandlerTables& t);
void RegisterControlStatements(HandlerTables& t);
void RegisterChartStatement(HandlerTables& t);
void RegisterScrollBarStatements(HandlerTables& t);
void RegisterClientControlStatement(HandlerTables& t);

}  // namespace vlt::gui
