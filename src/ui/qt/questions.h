// Message boxes and dialogs. They don't block: the answer arrives later as an event (kAnswered).
#pragma once

#include <QDialog>
#include <QPointer>
#include <map>

#include "ui/qt/event_queue.h"
#include "ui/qt/keyboard.h"

namespace vlt::ui::qt {

class Questions {
 public:
  Questions(EventQueue& queue, Keyboard& keyboard) : queue_(queue), keyboard_(keyboard) {}
  ~Questions();
  Id Ask(const AnyQuestion& question, QWidget* owner);
  bool Close(Id dialog);

 private:
  void Answer(Id dialog, int code, std::string text);
  EventQueue& queue_;
  Keyboard& keyboard_;
  std::map<Id, QPointer<QDialog>> open_;
};

}  // namespace vlt::ui::qt
