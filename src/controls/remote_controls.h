// Forwards requests to controls that a client on another machine displays and owns. The first letter of a
// request is that of the control's kind, the second one that of the verb (remote_fields.h).
#pragma once

#include <memory>
#include <set>
#include <vector>

#include "controls/requests.h"
#include "core/interpreter.h"
#include "devices/remote/link.h"

namespace vlt::gui {

class Controls;
class ClientValueCache;
struct ChartRequest;

class RemoteControls {
 public:
  RemoteControls(Controls& controls, std::shared_ptr<RemoteLink> link);
  ~RemoteControls();

  void Do(ButtonRequest& request);
  void Do(ListRequest& request);
  void Do(GridRequest& request);
  void Do(ChartRequest& request);
  void Do(ScrollBarRequest& request);
  void Do(ClientControlRequest& request);
  void Do(const LinkRequest& request);
  void Do(Token verb, const std::vector<ListedControl>& list);
  void Renumber(int from, int to);
  void Focus(int number, bool again);
  int Focused();
  void ForgetValues();  // call it when controls were deleted, or their events discarded

 private:
  Interpreter& in() const;  // the interpreter whose statements they execute now

  Controls& controls_;
  std::shared_ptr<RemoteLink> link_;
  std::set<int> withPictures_;                // lists with a column of picture names
  std::unique_ptr<ClientValueCache> values_;  // null: the client doesn't send values
};

// Registers the client's side (control_answers.cc).
void RegisterControlAnswers(Interpreter& in);

}  // namespace vlt::gui
