/*
 * Builds a dialog with a column of captioned text fields, a line for an error message and a row of
 * buttons, and runs it by events. The constructor derives the layout from the measured captions.
 * HandleEvent then moves the focus, cancels or calls Accept, which hands the texts to check_ and
 * either shows the fault in its field or finishes through done_. The form never destroys itself:
 * isDone tells the owner that it is finished.
 */
#include "window/input_form.h"

#include <algorithm>

namespace vlt {

using State = ui::ViewState;

namespace {

constexpr int kGap = 10, kFieldWidth = 360, kButtonWidth = 90;

}  // namespace

// `fields` must not be empty, because the first one gets the focus and Tab divides by their
// number.
InputForm::InputForm(ui::System& system, ui::Frame& owner, std::string_view title,
                     const std::vector<Field>& fields,
                     std::function<std::optional<Fault>(const Texts&)> check,
                     std::function<void(const Texts&)> done)
    : system_(system), check_(std::move(check)), done_(std::move(done)) {
  // The size of 10 by 10 is a placeholder: the text can be measured only on the canvas of a pane,
  // which needs the frame.
  frame_ = system.NewFrame({.title = std::string(title),
                            .place = {-1, -1, 10, 10},
                            .resizable = false,
                            .minimisable = false,
                            .maximisable = false,
                            .dialog = true},
                           &owner);
  pane_ = system.NewPane(*frame_, {0, 0, 10, 10});
  const Font font = system.desktop().menuFont;
  line_ = pane_->canvas().Measure("X", font).height + kGap;
  int captionWidth = 0;
  for (const Field& field : fields)
    captionWidth = std::max(captionWidth, pane_->canvas().Measure(field.caption, font).width);
  // A caption 80 wide puts the fields at 100 and makes the form 470 wide.
  const int left = captionWidth + 2 * kGap;
  width_ = left + kFieldWidth + kGap;
  // Two more lines: the error message, and the buttons.
  height_ = static_cast<int>(fields.size() + 2) * (line_ + kGap) + kGap;
  // With two fields and a line_ of 26, the height is 4 * 36 + 10 = 154.
  pane_->Place({0, 0, width_, height_});
  const std::unique_ptr<ui::ControlMaker> maker = system.NewMaker(*pane_);
  int y = kGap;
  for (const Field& field : fields) {
    captions_.push_back(field.caption);
    auto view = maker->NewField({left, y, kFieldWidth, line_});
    view->SetLook({});
    view->SetFont(font);
    view->SetSpoken(field.caption, {});
    // The range from 0 to the length spans the whole text, whereas Accept starts the range at the
    // fault.
    const int size = static_cast<int>(field.text.size());
    view->SetText({field.text, 0, size});
    view->Change({.shown = State::kOn});
    fields_.push_back(std::move(view));
    y += line_ + kGap;
  }
  // NewButton counts from width_ and height_, so both must be final by now.
  ok_ = NewButton(2, "OK");
  cancel_ = NewButton(1, "Cancel");
  Draw();
  pane_->Change({.shown = State::kOn});
  frame_->Place({-1, -1, width_, height_});
  frame_->Change({.shown = State::kOn});
  Focus(0);
}

// `place` counts from the right, in the last line.
std::unique_ptr<ui::ButtonView> InputForm::NewButton(int place, const char* caption) {
  // In a form 470 wide, place 1 begins at 370, place 2 at 270 and place 3 at 170. Place 2, the OK
  // button, is the preferred one.
  auto button = system_.NewMaker(*pane_)->NewButton(
      {width_ - place * (kButtonWidth + kGap), height_ - line_ - 2 * kGap, kButtonWidth, line_});
  button->SetFont(system_.desktop().menuFont);
  button->SetFace({.caption = caption, .preferred = place == 2});
  button->Change({.shown = State::kOn});
  return button;
}

void InputForm::AddBrowse(std::function<void()> browse) {
  onBrowse_ = std::move(browse);
  browse_ = NewButton(3, "Browse");
}

// `field` must be a valid index. The frame is focused as well, because the focus may be in another
// window when a browse function delivers its text.
void InputForm::SetText(size_t field, std::string_view text) {
  fields_[field]->SetText({std::string(text), 0, static_cast<int>(text.size())});
  frame_->Change({.focused = State::kOn});
  Focus(field);
}

void InputForm::Draw() {
  const ui::Desktop& desktop = system_.desktop();
  Canvas& canvas = pane_->canvas();
  // Filling the whole form first also erases the previous error message.
  canvas.Shape({.box = {0, 0, width_, height_}}, {.style = Pen::kNone},
               {.pattern = Brush::kSolid, .colour = desktop.face});
  const TextLook look{.font = desktop.menuFont, .colour = desktop.faceText};
  // Half a gap more than the top of the field centres the caption: with text 16 high, the field
  // reaches from 10 to 36 and the caption from 15 to 31.
  int y = kGap + kGap / 2;
  for (const std::string& caption : captions_) {
    canvas.Text({kGap, y}, caption, look);
    y += line_ + kGap;
  }
  // After the loop, `y` is at the line below the last field. fault_ is empty until a check fails.
  canvas.Text({kGap, y}, fault_, look);
}

void InputForm::Focus(size_t field) {
  focused_ = field;
  fields_[field]->Change({.focused = State::kOn});
}

void InputForm::Accept() {
  Texts texts;
  for (const auto& field : fields_) texts.push_back(field->Text().text);
  if (const std::optional<Fault> fault = check_(texts)) {
    const std::string& text = texts[fault->field];
    const int end = static_cast<int>(text.size());
    // A place beyond the text is moved to its end: place 7 in "abc" becomes 3.
    fields_[fault->field]->SetText({text, std::min(static_cast<int>(fault->place), end), end});
    fault_ = fault->text;
    Draw();
    return Focus(fault->field);
  }
  isDone = true;
  done_(texts);
}

bool InputForm::HandleEvent(const ui::Event& event) {
  const auto field =
      std::ranges::find_if(fields_, [&](const auto& view) { return view->id() == event.source; });
  // browse_ is null unless AddBrowse was called.
  const bool browses = browse_ && event.source == browse_->id();
  const bool isButton = browses || event.source == ok_->id() || event.source == cancel_->id();
  const bool isOurs = field != fields_.end() || isButton || event.source == frame_->id() ||
                      event.source == pane_->id();
  if (!isOurs) return false;
  // Tab goes on from the field that had the last event, even if the user got there with the mouse.
  if (field != fields_.end()) focused_ = static_cast<size_t>(field - fields_.begin());
  switch (event.kind) {
    case ui::Event::kCloseWished:
      // Closing, Cancel and Escape only set isDone, so done_ isn't called.
      isDone = true;
      break;
    case ui::Event::kPressed:
      if (event.source == ok_->id()) Accept();
      if (event.source == cancel_->id()) isDone = true;
      if (browses) onBrowse_();
      break;
    case ui::Event::kKey:
      if (event.code == ui::kKeyEnter) Accept();
      if (event.code == ui::kKeyEscape) isDone = true;
      if (event.code == ui::kKeyTab) {
        // Going back is a step of size - 1, which avoids a negative index: with three fields,
        // Shift+Tab in field 0 leads to (0 + 2) % 3 = 2.
        const size_t step = event.modifiers & ui::kShift ? fields_.size() - 1 : 1;
        Focus((focused_ + step) % fields_.size());
      }
      break;
    default:
      break;
  }
  return true;
}

}  // namespace vlt
