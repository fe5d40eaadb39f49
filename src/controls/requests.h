// Requests of statements to controls, read from the program but not yet executed. If a control belongs to
// another terminal, its request can be sent there unchanged.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/number.h"
#include "core/token.h"

namespace vlt::gui {

constexpr int kHighestNumber = 32000;
constexpr int kHighestWidget = 32767;  // widget numbers are assigned by DEF OBJECT

// In hundredths of a character cell.
struct Area {
  int column = 0, line = 0, width = 0, height = 0;
};

struct ControlRequest {
  int kind = 0;
  Token verb = Token::None;  // None: creates a control
  int number = 0;
  int focusValue = 0;  // for SET_FOCUS

  // For a new control:
  Area area;
  std::string options;  // option letters
  std::string font, message, tip, spokenName;
  int menuValue = 0;  // event value for a right click
};

struct ButtonRequest : ControlRequest {
  int member = 0;  // number of a radio button in its group; 0: not given
  bool isGlobal = false;
  std::string caption;
  std::optional<std::string> states;  // TBL=
  std::string written;                // WRITE
  // Result of READ: the state, except for push buttons, and the code of what pressed it.
  std::string answer;
};

struct ListRequest : ControlRequest {
  std::string format, hint, table, attributes;
  char key = 0;
  std::optional<char> separator;
  int limit = 0;

  std::optional<int> item;                        // from 1
  std::optional<Number> value;                    // WRITE
  std::optional<std::string> text;                // WRITE, LOAD
  std::optional<std::vector<std::string>> texts;  // LOAD from an array
  bool deletes = false;                           // LOAD n,item,*
  bool wantsNumber = false;                       // READ

  std::optional<Number> foundNumber;  // the result if it is a number
  std::string found;
  char code = 0;  // code of the user's action
};

// Cells as numbered by programs: from 1; 0 means all, -1 the headings.
struct GridCells {
  int column = 0, row = 0, columns = 1, rows = 1;
};

struct GridRequest : ListRequest {  // the result is in `cells`, `found` and `code`
  Token then = Token::None;         // READ, NEXT or RESET after SELECT
  GridCells cells;
  bool takesLongCells = true;  // in an answer: older programs read 2 bytes of each number
};

struct ChartRequest;  // kinds/chart/chart_control.h

struct ScrollBarRequest : ControlRequest {
  int value = 0;  // for WRITE, and the result of READ
  int maximum = 0, page = 0, line = 0;
};

struct LinkRequest {  // DROP from TO to
  int from = 0, to = 0;
  Token verb = Token::Return;  // RETURN, REMOVE, DISABLE, ENABLE
  int value = 0;               // event value when something was dropped
};

// For a control that only clients implement. The client interprets the names, numbers and texts.
struct ClientControlRequest : ControlRequest {
  static constexpr int kWhole = -2, kByName = -1;  // instead of an item number

  std::string type, content, table;  // for a new control
  char key = 0;
  int setting = 0;

  int item = 0;
  std::string itemName;
  int part = 0;
  std::optional<std::string> text;  // unset for LOAD n,item,*
  std::string answer;               // for READ, and for DEFCTL with a variable
};

// SHOW CONTROL and similar statements refer to several controls at once. Member 0 means all radio buttons
// with that number.
struct ListedControl {
  int number = 0, member = 0;
};

}  // namespace vlt::gui
