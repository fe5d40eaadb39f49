// Forms on a text terminal: implements the views of ui/controls.h with characters, one point per cell.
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

// Base of all these views: an area of cells that can have the focus.
class TextControl {
 public:
  TextControl(class TextForms& forms, TextWindow& window, Box place);
  virtual ~TextControl();
  TextControl(const TextControl&) = delete;

  // Handles an event for this control. Returns false for a key that it doesn't use.
  virtual bool HandleEvent(const ui::Event& event) = 0;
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
  // Writes a text in one line of the control, cut or padded to the width.
  void Write(int line, std::string_view text, Attributes look, int from = 0, int width = -1);
  // Returns the attributes of the control, or of its selected rows.
  Attributes Look(bool isChosen = false) const;
  Attributes LookOfField(bool isChosen) const;  // underlined, so that empty fields are visible
  void Changed();
  TextForms& forms_;
  TextWindow& window_;
  const ui::Id id_;
  Layer layer_;
  Point cursor_;  // relative to the layer's corner, as of the last Paint
  bool enabled_ = true;
  ui::Colours colours_;
};

class TextForms : public Forms {
 public:
  TextForms(Screen& screen, const InputRing& ring) : screen_(screen), ring_(ring) {}

  std::unique_ptr<ui::ControlMaker> MakerIn(TextWindow& window) override;
  Size cell() const override { return {1, 1}; }
  // Access to the clipboard that fields and programs share.
  std::function<std::string()> readClipboard;
  std::function<void(std::string_view text)> writeClipboard;
  std::function<void()> bell;  // called for a key that doesn't fit
  // Returns the program's definition of the mnemonic '*T': three bytes each for normal, focused and disabled
  // controls and for selected rows. They contain the switches and the two colours of an attribute. Empty:
  // default attributes.
  std::function<std::string_view()> looks;
  void FocusText(TextWindow&) override {}  // the control has already lost the focus

  // Handles a key or mouse event from the ring. Returns false if it isn't for a control.
  bool TakeKey(std::string_view key);
  bool HasControls(const TextWindow& window) const;
  std::optional<ScrollTarget> Focused() const;  // the control with the keyboard focus

 private:
  friend class TextControl;
  TextControl* UnderMouse(Point& place) const;
  bool TakeMouse(int buttons);
  bool TakeWheel(int step);

  Screen& screen_;
  const InputRing& ring_;
  std::vector<TextControl*> controls_;  // in the order of their creation
  TextControl *focused_ = nullptr, *pressed_ = nullptr;
  ui::Id lastId_ = 0;
};

}  // namespace vlt
