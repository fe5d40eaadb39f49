// What the statements of controls have in common.
#pragma once

#include "controls/controls.h"
#include "core/cursor.h"
#include "core/interpreter.h"

namespace vlt::gui {

// Those of the terminal, with what they take from the interpreter. Error::NotAvailable without one.
Controls& ControlsOf(Interpreter& in);
// The same for "A grid" and others that no text terminal shows.
Controls& ControlsInWindow(Interpreter& in, std::string_view needed);

int ReadNumber(Cursor& c);  // Error::Range
int ReadNewNumber(int number);
char ReadKey(Cursor& c);  // of KEY=, in capitals; Error::Length
// Behind the number; the cursor then stands on what follows the parenthesis.
Area ReadArea(Cursor& c);
// Error::Position for one that does not fit into the current window; lists that drop may reach below it.
void CheckInside(Controls& controls, const Area& area, bool drops = false);
// On a bar around the text windows, which those that stand alone have not.
bool FitsOnBar(Controls& controls, const Area& area);
// The options that buttons and lists share. False for any other.
bool ReadOption(Cursor& c, ControlRequest& request);
bool HasOption(const ControlRequest& request, char letter);
// The area and the options of a new control, but for buttons.
void ReadNewList(Cursor& c, Controls& controls, ListRequest& request);
void ReadWritten(Cursor& c, ListRequest& request);  // behind a comma: the text or number of WRITE

void RegisterButtonStatements(HandlerTables& t);
void RegisterListStatements(HandlerTables& t);
void RegisterGridStatement(HandlerTables& t);
void RegisterControlStatements(HandlerTables& t);
void RegisterChartStatement(HandlerTables& t);
void RegisterScrollBarStatements(HandlerTables& t);
void RegisterClientControlStatement(HandlerTables& t);

}  // namespace vlt::gui
