// What a statement asks of a control, read from the program and not yet carried out. So one that belongs
// to another terminal could be sent there as it is.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/number.h"
#include "core/token.h"

namespace vlt::gui {

constexpr int kHighestNumber = 32000;
constexpr int kHighestWidget = 32767;  // whose numbers are given by DEF OBJECT

// In hundredths of a character cell.
struct Area {
  int column = 0, line = 0, width = 0, height = 0;
};

struct ControlRequest {
  int kind = 0;
  Token verb = Token::None;  // none: a new control
  int number = 0;
  int focusValue = 0;  // of SET_FOCUS

  // Of a new control
  Area area;
  std::string options;  // its letters
  std::string font, message, tip, spokenName;
  int menuValue = 0;  // what a right click queues
};

struct ButtonRequest : ControlRequest {
  int member = 0;  // of a radio button; 0: not named
  bool isGlobal = false;
  std::string caption;
  std::optional<std::string> states;  // TBL=
  std::string written;                // WRITE
  std::string answer;  // READ: the state, unless it is a push button, and what pressed it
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

  std::optional<Number> foundNumber;  // the answer, when it is a number
  std::string found;
  char code = 0;  // what happened to the control
};

// Cells as programs name them: from 1; 0 means all, -1 the headings.
struct GridCells {
  int column = 0, row = 0, columns = 1, rows = 1;
};

struct GridRequest : ListRequest {  // the answer is in `cells`, `found` and `code`
  Token then = Token::None;         // READ, NEXT or RESET behind SELECT
  GridCells cells;
  bool takesLongCells = true;  // in an answer: older programs read 2 bytes of each number
};

struct ChartRequest;  // kinds/chart/chart_control.h

struct ScrollBarRequest : ControlRequest {
  int value = 0;  // WRITE, and the answer of READ
  int maximum = 0, page = 0, line = 0;
};

struct LinkRequest {  // DROP from TO to
  int from = 0, to = 0;
  Token verb = Token::Return;  // RETURN, REMOVE, DISABLE, ENABLE
  int value = 0;               // queued when something was dropped
};

// Of a control that only a client has. What the names, numbers and texts mean, the client knows.
struct ClientControlRequest : ControlRequest {
  static constexpr int kWhole = -2, kByName = -1;  // in place of an item's number

  std::string type, content, table;  // of a new control
  char key = 0;
  int setting = 0;

  int item = 0;
  std::string itemName;
  int part = 0;
  std::optional<std::string> text;  // none for LOAD n,item,*
  std::string answer;               // READ and DEFCTL with a variable
};

// SHOW CONTROL and its like name many at once; member 0 means all radio buttons of a number.
struct ListedControl {
  int number = 0, member = 0;
};

}  // namespace vlt::gui
