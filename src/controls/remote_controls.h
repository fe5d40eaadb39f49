// Controls of a terminal that a client shows. They live there, and what statements ask of them travels. The first
// letter of a request is that of the kind, the second one that of the verb (remote_fields.h).
#pragma once

#include <memory>
#include <set>
#include <vector>

#include "controls/requests.h"
#include "core/interpreter.h"
#include "devices/remote/link.h"

namespace vlt::gui {

class Controls;
class ValuesThere;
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
  void ForgetValues();  // controls have gone, or what was done in them

 private:
  Interpreter& in() const;  // whose statements they obey now

  Controls& controls_;
  std::shared_ptr<RemoteLink> link_;
  std::set<int> withPictures_;           // lists that have a column with them
  std::unique_ptr<ValuesThere> values_;  // null: the client tells none
};

// What a client answers (control_answers.cc).
void RegisterControlAnswers(Interpreter& in);

}  // namespace vlt::gui
