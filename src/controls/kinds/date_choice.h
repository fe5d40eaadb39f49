// A button next to a field, and the calendar that it opens.
#pragma once

#include "controls/kinds/field.h"

namespace vlt::gui {

class DateChoice {
 public:
  DateChoice(Controls& owner, Field& field) : owner_(owner), field_(field) {}

  void Set(std::string_view settings);
  std::string Settings() const;  // empty while it is off
  bool isOn() const { return isOn_; }

  void Show();  // updates the button to the state of the field
  void Open();
  bool Close() { return std::exchange(calendar_, nullptr) != nullptr; }
  bool Owns(ui::Id id) const;
  bool HandleEvent(const ui::Event& event);  // returns false for events of the field

 private:
  std::string Format() const;
  int DateInField() const;  // yyyymmdd; 0: none
  void TakeDate(int date);

  Controls& owner_;
  Field& field_;
  bool isOn_ = false, showsButton_ = true;
  std::string contents_, format_;
  int width_ = -1, height_ = -1;  // size of the button in hundredths; -1: as high as the field
  std::unique_ptr<ui::ButtonView> button_;
  std::unique_ptr<ui::CalendarView> calendar_;
};

}  // namespace vlt::gui
