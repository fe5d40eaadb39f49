// A dialog with text fields. It stays open until the values are valid.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "ui/controls.h"
#include "ui/system.h"

namespace vlt {

class InputForm {
 public:
  struct Fault {
    size_t field = 0, place = 0;  // field index, and the position in its text
    std::string text;
  };
  struct Field {
    std::string caption, text;
  };
  using Texts = std::vector<std::string>;

  // `check` returns the first error in the texts. If there is none, the form calls `done` with the texts.
  InputForm(ui::System& system, ui::Frame& owner, std::string_view title,
            const std::vector<Field>& fields,
            std::function<std::optional<Fault>(const Texts&)> check,
            std::function<void(const Texts&)> done);

  // Adds a button that calls `browse`, which fills a field by SetText.
  void AddBrowse(std::function<void()> browse);
  void SetText(size_t field, std::string_view text);

  // Returns false if the event doesn't belong to this form.
  bool HandleEvent(const ui::Event& event);
  bool isDone = false;  // the owner may destroy the form

 private:
  std::unique_ptr<ui::ButtonView> NewButton(int place, const char* caption);
  void Draw();
  void Accept();
  void Focus(size_t field);

  ui::System& system_;
  std::unique_ptr<ui::Frame> frame_;
  std::unique_ptr<ui::Pane> pane_;
  std::vector<std::unique_ptr<ui::FieldView>> fields_;
  std::unique_ptr<ui::ButtonView> ok_, cancel_, browse_;
  std::function<void()> onBrowse_;
  std::vector<std::string> captions_;
  std::function<std::optional<Fault>(const Texts&)> check_;
  std::function<void(const Texts&)> done_;
  std::string fault_;
  int line_, width_, height_;
  size_t focused_ = 0;
};

}  // namespace vlt
