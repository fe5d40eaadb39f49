// Message boxes and dialogs. They don't block: the answer arrives later as an event (kAnswered).
#pragma once

#include <QDialog>
#include <QPointer>
#include <map>

#include "ui/qt/keyboard.h"
#include "ui/qt/notes.h"

namespace vlt::ui::qt {

class Questions {
 public:
  Questions(Notes& notes, Keyboard& keyboard) : notes_(notes), keyboard_(keyboard) {}
  ~Questions();
  Id Ask(const AnyQuestion& question, QWidget* owner);
  bool Close(Id dialog);

 private:
  void Answer(Id dialog, int code, std::string text);
  Notes& notes_;
  Keyboard& keyboard_;
  std::map<Id, QPointer<QDialog>> open_;
};

}  // namespace vlt::ui::qt
