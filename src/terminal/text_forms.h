// Forms on a text terminal: the views of ui/controls.h made of characters, one point to each cell.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "terminal/forms.h"
#include "terminal/input_ring.h"
#include "terminal/layer.h"
#include "terminal/sight.h"

namespace vlt {

class Screen;

// What all of these views are besides: cells that people can reach.
class TextControl {
 public:
  TextControl(class TextForms& forms, TextWindow& window, Box place);
  virtual ~TextControl();
  TextControl(const TextControl&) = delete;

  // An event that was meant for it. False for a key for which it has no use.
  virtual bool Take(const ui::Event& event) = 0;
  virtual void Paint() = 0;

  bool IsEnabled() const { return enabled_; }
  bool HasFocus() const;
  TextWindow& window() const { return window_; }
  Layer& layer() { return layer_; }
  ui::Id number() const { return id_; }
  Point cursor() const { return cursor_; }
  bool Note(ui::Event event);

 protected:
  void PlaceLayer(Box place);
  void ChangeLayer(const ui::ViewState& state);
  // A text in one line of it, cut or filled up to the width.
  void Write(int line, std::string_view text, Attributes look, int from = 0, int width = -1);
  // As the terminal shows controls, or their chosen rows.
  Attributes Look(bool isChosen = false) const;
  Attributes LookOfField(bool isChosen) const;  // also when it is empty
  void Changed();
  TextForms& forms_;
  TextWindow& window_;
  const ui::Id id_;
  Layer layer_;
  Point cursor_;  // from the layer's corner, as it was painted last
  bool enabled_ = true;
  ui::Colours colours_;
};

class TextForms : public Forms {
 public:
  TextForms(Screen& screen, const InputRing& ring) : screen_(screen), ring_(ring) {}

  std::unique_ptr<ui::ControlMaker> MakerIn(TextWindow& window) override;
  Size cell() const override { return {1, 1}; }
  // What people copy in fields, and programs find on the clipboard.
  std::function<std::string()> readClipboard;
  std::function<void(std::string_view text)> writeClipboard;
  std::function<void()> bell;  // for a key that does not fit
  // The mnemonic '*T' of a program: three bytes each, for controls at rest, with the keyboard, disabled, and for
  // what is chosen in them. They are the switches and the two colours of an attribute. Empty: the usual look.
  std::function<std::string_view()> looks;
  void FocusText(TextWindow&) override {}  // a control has left it

  // A key or mouse button as the ring gives it. False when it is none of a control's.
  bool TakeKey(std::string_view key);
  bool HasControls(const TextWindow& window) const;
  std::optional<Sight> Focused() const;  // the control with the keyboard

 private:
  friend class TextControl;
  TextControl* UnderMouse(Point& place) const;
  bool TakeMouse(int buttons);
  bool TakeWheel(int step);

  Screen& screen_;
  const InputRing& ring_;
  std::vector<TextControl*> controls_;  // in the order in which they were made
  TextControl *focused_ = nullptr, *pressed_ = nullptr;
  ui::Id lastId_ = 0;
};

}  // namespace vlt
