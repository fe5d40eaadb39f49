// Cache of the values that READ returns, so that a program can read its form without a round trip for each
// control. The client that displays the form sends changed values by itself: before a key, and before the
// answer to any request that may have changed them. It sends nothing while the user may be typing, so READ
// has to ask then.
//
//   position  8   number of request bytes that the client had served at that time
//   focus     2   the control with the keyboard focus
//   for each control whose READ result has changed since the last message:
//     number  2
//     kind    1   the letter of its requests, L for all lists and fields; 0: READ has to ask
//     chosen  4   result for a numeric variable; -1: none
//     text        none: nothing is chosen, and READ fails
//     codes       of the user's actions; each READ takes one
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

// The client's side.
class ValueReporter {
 public:
  // Returns the message with all changes; `position` as above.
  std::string Changes(Controls& controls, int64_t position);
  // Returns true if this request may change what READ returns, or waits for the user.
  static bool MayChange(char command);

 private:
  std::map<int, ReadValue> told_;
};

// The program's side. It repeats only what the client has sent, and invalidates it at each request that may
// change it.
class ClientValueCache {
 public:
  ClientValueCache(Controls& controls, ClientLink& link);
  ~ClientValueCache();
  ClientValueCache(const ClientValueCache&) = delete;

  // These functions return false if the client has to be asked. `fields`: those of the request.
  bool Read(ButtonRequest& request, char kind, const FieldWriter& fields);
  bool Read(ListRequest& request, char kind, const FieldWriter& fields);
  void ForgetAll() { isForgotten_ = true; }

 private:
  struct Known {
    ReadValue value;
    int64_t takenAt = 0;  // position of the request that has taken a code
  };
  void Apply(std::string_view told);
  void Follow(char command, char code, std::string_view payload);
  int CurrentWindow() const;
  void LookAtWindows();
  Known* Find(int number, char kind);
  char TakeCode(Known& known, char kind, const FieldWriter& fields);

  Controls& controls_;
  ClientLink& link_;
  std::map<int, Known> known_;
  // Positions after the requests that may have changed the controls. Values that the client sent before it
  // served these requests are outdated.
  std::map<int, int64_t> changedAt_;
  int64_t allChangedAt_ = 0, toldAt_ = 0;
  int focus_ = 0;
  int window_ = 0;  // serial number of the current window: control numbers differ between windows
  bool isForgotten_ = false;
  int64_t freshUntil_ = 0;
};

}  // namespace vlt::gui
