// What READ gives of fields, buttons, boxes and lists, so that a program reads its form without a journey for each. The
// client that shows the form tells it by itself: before a key, and before the answer to whatever may have changed it. It
// says nothing while people may be typing: who reads then has to ask.
//
//   position  8   the bytes of requests that the client had served when it looked
//   focus     2   the control that has the keyboard
//   for each control that reads otherwise than when it was told last:
//     number  2
//     kind    1   the letter of its requests, L for all lists and fields; 0: has to be asked
//     chosen  4   what a number gets; -1: none does
//     text        none: nothing is chosen, and READ fails
//     codes       of what was done there. Each READ takes one
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "controls/requests.h"
#include "devices/remote/client_link.h"

namespace vlt::gui {

class Controls;

struct ReadValue {
  int number = 0;
  char kind = 0;
  int chosen = -1;
  std::optional<std::string> text;
  std::string codes;

  bool operator==(const ReadValue&) const = default;
  void Fields(auto& f) {
    f.Short(number), f.Byte(kind), f.Long(chosen);
    f.TextOrNone(text), f.Text(codes);
  }
};

// At the client.
class ValuesHere {
 public:
  // What the program has to hear of; `position` as above.
  std::string News(Controls& controls, int64_t position);
  // Whether such a request may change what READ gives, or waits for people.
  static bool MayChange(char command);

 private:
  std::map<int, ReadValue> told_;
};

// At the program. It only ever repeats what the client has said, and forgets that at each request that may change it.
class ValuesThere {
 public:
  ValuesThere(Controls& controls, ClientLink& link);
  ~ValuesThere();
  ValuesThere(const ValuesThere&) = delete;

  // False: the client has to be asked. `fields` are those of the request.
  bool Read(ButtonRequest& request, char kind, const FieldWriter& fields);
  bool Read(ListRequest& request, char kind, const FieldWriter& fields);
  void ForgetAll() { isForgotten_ = true; }

 private:
  struct Known {
    ReadValue value;
    int64_t takenAt = 0;  // where the request stands that has taken a code
  };
  void Take(std::string_view told);
  void Follow(char command, char code, std::string_view payload);
  void LookAtWindows();
  Known* Find(int number, char kind);
  char TakeCode(Known& known, char kind, const FieldWriter& fields);

  Controls& controls_;
  ClientLink& link_;
  std::map<int, Known> known_;
  // Where the requests end that may have changed them. What the client has told before it served these is too old.
  std::map<int, int64_t> changedAt_;
  int64_t allChangedAt_ = 0, toldAt_ = 0;
  int focus_ = 0;
  int window_ = 0;  // the current one's serial: numbers mean other controls in each
  bool isForgotten_ = false;
  int64_t freshUntil_ = 0;
};

}  // namespace vlt::gui
