// Fake forms without a display, with cells of 8 by 16 points. A test plays the user: it finds the
// view of a control by its position and simulates events.
#pragma once

#include <map>

#include "terminal/forms.h"
#include "terminal/text_window.h"
#include "ui/fake_system.h"

namespace vlt {

// Keeps the state of all controls in memory, so that a test can look at it and act on it. A
// FakeMaker creates the views, and each view enters its Shown in `views` under a new id and takes
// it out when destroyed. Setters called by the tested code write into Shown; the test finds it
// with At and sends events through Do to `onEvent`. The map only borrows the views, and they refer
// back to the forms, so the forms must outlive them.
class FakeForms : public Forms {
 public:
  static constexpr Size kCell{8, 16};

  // One struct serves all kinds of views. A view fills in only what its kind uses, and the rest
  // keeps its default. `rule` and `rows` are borrowed and must stay valid while they are set.
  struct Shown {  // the last state that was set for a view
    enum Kind { kButton, kField, kRows, kScrollBar, kCalendar, kDrawn } kind = kButton;
    ui::Id id = 0;
    Box place;
    bool shown = false, enabled = true;
    ui::ButtonFace face;
    ui::FieldLook look;
    ui::FieldText text;
    std::string idle;  // what a field without the focus shows instead
    const ui::TypingRule* rule = nullptr;
    const ui::Rows* rows = nullptr;
    int first = 0, current = -1;
    ui::ScrollRange range;
    // Null until FakeDrawn::pane() is called; then it points into the view's own pane and is valid
    // as long as the view.
    int* drawn = nullptr;  // all ui::PartStates painted there so far
  };

  std::unique_ptr<ui::ControlMaker> MakerIn(TextWindow& window) override;
  std::unique_ptr<ui::ControlMaker> MakerOnBar(int line) override;
  Box PlaceOnBar(int line) const override { return {0, 1000 - 100 * line, 800, 24}; }
  ui::System* system() override { return &system_; }
  Size cell() const override { return kCell; }
  void FocusText(TextWindow&) override { focused = 0; }
  void ShowMessage(std::string_view text) override { message = text; }

  // Returns the view whose corner is in this cell.
  Shown& At(int column, int line) {
    for (auto& [id, view] : views)
      if (view->place.x == column * kCell.width && view->place.y == line * kCell.height)
        return *view;
    ADD_FAILURE() << "nothing stands at " << column << "," << line;
    // ADD_FAILURE doesn't end the test, so the caller still needs an object. It is reset each time
    // because the caller may have changed it.
    static Shown none;
    return none = {};
  }

  bool Do(const Shown& view, ui::Event event) {
    event.source = view.id;
    return onEvent && onEvent(event);
  }
  // Sends the events in the order focus, release, pressed. A button gets the focus event only if
  // its face takes keys. `focused` doesn't change here, but only when the handler calls Change or
  // FocusText, or a view is destroyed.
  void Click(const Shown& view) {
    const bool takesKeys = view.kind != Shown::kButton || view.face.takesKeys;
    if (takesKeys) Do(view, {.kind = ui::Event::kFocus});
    Do(view, {.kind = ui::Event::kRelease, .code = ui::kLeftButton});
    if (view.kind == Shown::kButton)
      Do(view, {.kind = ui::Event::kPressed, .code = ui::kLeftButton});
  }
  void Key(const Shown& view, int code, int modifiers = 0) {
    Do(view, {.kind = ui::Event::kKey, .code = code, .modifiers = modifiers});
  }
  // An editable field passes the text through its rule, and kEdited follows only if the rule
  // returns true; without a rule nothing happens. Other views and read-only fields get the text as
  // an event.
  void Type(Shown& view, std::string_view text) {
    if (view.kind != Shown::kField || view.look.readOnly) {
      Do(view, {.kind = ui::Event::kText, .text = std::string(text)});
    } else if (view.rule && view.rule->Type(view.text, text)) {
      Do(view, {.kind = ui::Event::kEdited});
    }
  }

  std::map<ui::Id, Shown*> views;
  // Ids start at 1 because `lastId` is incremented before use, so 0 in `focused` means that no
  // view has the focus.
  ui::Id focused = 0, lastId = 0;
  std::string message, spoken;  // `spoken`: what a screen reader got from a grid

 private:
  ui::FakeSystem system_;
};

template <typename Interface>
class FakeView : public Interface {
 public:
  // The map stores the address of `view_`, so a view must stay where it was created. FakeMaker
  // ensures this by creating it on the heap.
  FakeView(FakeForms& forms, FakeForms::Shown::Kind kind, Box place) : forms_(forms) {
    view_.kind = kind;
    view_.id = ++forms.lastId;
    view_.place = place;
    forms.views[view_.id] = &view_;
  }
  ~FakeView() override {
    forms_.views.erase(view_.id);
    if (forms_.focused == view_.id) forms_.focused = 0;
  }

  ui::Id id() const override { return view_.id; }
  void Place(Box place) override { view_.place = place; }
  // kKeep leaves a state alone. Switching the focus off works only for the view that has it: if
  // view 3 has just got the focus, a late kOff for view 2 doesn't take it away.
  void Change(const ui::ViewState& state) override {
    if (state.shown != ui::ViewState::kKeep) view_.shown = state.shown == ui::ViewState::kOn;
    if (state.enabled != ui::ViewState::kKeep) view_.enabled = state.enabled == ui::ViewState::kOn;
    if (state.focused == ui::ViewState::kOn) forms_.focused = view_.id;
    if (state.focused == ui::ViewState::kOff && forms_.focused == view_.id) forms_.focused = 0;
  }
  Picture Capture() override { return {}; }
  void SetFont(const Font&) override {}
  void SetColours(const ui::Colours&) override {}
  void SetTip(std::string_view) override {}
  void SetSpoken(std::string_view, std::string_view) override {}

 protected:
  FakeForms& forms_;
  FakeForms::Shown view_;
};

class FakeButton : public FakeView<ui::ButtonView> {
 public:
  using FakeView::FakeView;
  void SetFace(const ui::ButtonFace& face) override { view_.face = face; }
};

class FakeField : public FakeView<ui::FieldView> {
 public:
  using FakeView::FakeView;
  void SetLook(const ui::FieldLook& look) override { view_.look = look; }
  void SetRule(const ui::TypingRule* rule) override { view_.rule = rule; }
  ui::FieldText Text() const override { return view_.text; }
  void SetText(const ui::FieldText& text) override { view_.text = text; }
  void SetIdleText(std::string_view text, const std::vector<int>&) override { view_.idle = text; }
};

class FakeRows : public FakeView<ui::RowsView> {
 public:
  using FakeView::FakeView;
  void SetColumns(std::vector<ui::Column>, bool) override {}
  void SetRows(const ui::Rows* rows) override { view_.rows = rows; }
  // Reads every visible row, as painting would.
  void Changed() override {
    // The results are dropped, since the calls alone exercise the callbacks. SetRows must come
    // first. With 10 rows, `first` 8 and room for 5, rows 8 and 9 are read.
    for (int row = view_.first; row < std::min(view_.rows->Count(), view_.first + VisibleCount());
         ++row) {
      view_.rows->Text(row, 0);
      view_.rows->Icon(row);
      view_.rows->StatePicture(row);
      view_.rows->Depth(row);
      view_.rows->ColoursOf(row);
      view_.rows->PartsOf(row, 0);
      view_.rows->IsSelected(row);
    }
  }
  // Scrolls just far enough to show the row. With room for 5 and `first` 0, row 7 moves `first` to
  // 3; row 2 then moves it to 2. A negative row doesn't scroll.
  void SetCurrent(int row) override {
    view_.current = row;
    if (row >= 0) view_.first = std::clamp(view_.first, std::max(0, row - VisibleCount() + 1), row);
  }
  int FirstVisible() const override { return view_.first; }
  // At least 1, or the lower bound for std::clamp in SetCurrent would exceed the upper one in a
  // view lower than a cell.
  int VisibleCount() const override {
    return std::max(1, view_.place.height / FakeForms::kCell.height);
  }
  void ScrollTo(int row) override { view_.first = row; }
  Box PlaceOf(int row) const override {
    const int height = FakeForms::kCell.height;
    return {view_.place.x, view_.place.y + (row - view_.first) * height, view_.place.width, height};
  }
  int RowAt(Point place) const override { return place.y / FakeForms::kCell.height; }
  int RowUnderMouse() const override { return -1; }
};

class FakeScrollBar : public FakeView<ui::ScrollBarView> {
 public:
  using FakeView::FakeView;
  void SetRange(const ui::ScrollRange& range) override { view_.range = range; }
};

class FakeCalendar : public FakeView<ui::CalendarView> {
 public:
  using FakeView::FakeView;
};

// A pane that paints nothing. Letters are half as wide as high.
class BlankPane : public ui::Pane, private Canvas {
 public:
  ui::Id id() const override { return 0; }
  void Place(Box) override {}
  void Change(const ui::ViewState&) override {}
  Picture Capture() override { return {}; }
  Canvas& canvas() override { return *this; }
  void Scroll(Box, int, int) override {}
  void SetCaret(Box) override {}
  void SetPointer(ui::Pointer) override {}
  // States add up and are not cleared here, so they tell what was drawn at some time, not where or
  // how often.
  void Draw(ui::Part, Box, int state) override { drawn |= state; }
  void SetShadow(bool) override {}

  int drawn = 0;  // all PartStates of the parts drawn so far

 private:
  // Width counts bytes: "abc" at height 16 is 24 points wide, three cells. A font height of 0 or
  // less stands for the cell height.
  Size Measure(std::string_view text, const Font& font) override {
    const int height = font.height > 0 ? static_cast<int>(font.height) : FakeForms::kCell.height;
    return {static_cast<int>(text.size()) * height / 2, height};
  }
  void Text(Point, std::string_view, const TextLook&) override {}
  void Lines(std::span<const Point>, const Pen&) override {}
  void Shape(const Outline&, const Pen&, const Brush&) override {}
  void Image(const Picture&, Box, Box) override {}
  std::optional<Rgb> At(Point) const override { return std::nullopt; }
  void Clip(Box) override {}
};

class FakeDrawn : public FakeView<ui::DrawnView> {
 public:
  using FakeView::FakeView;
  ui::Pane& pane() override {
    view_.drawn = &pane_.drawn;
    return pane_;
  }
  std::unique_ptr<ui::ControlMaker> MakerInside() override;
  void SetCells(const ui::Cells* cells) override { cells_ = cells; }
  // Needs SetCells first. A negative coordinate means no current cell, and `spoken` then keeps its
  // former text.
  void CurrentChanged() override {
    const Point current = cells_->Current();
    if (current.x >= 0 && current.y >= 0)
      forms_.spoken = cells_->Name(current) + " " + cells_->Text(current);
  }
  void TakeNoKeys() override {}

 private:
  BlankPane pane_;
  const ui::Cells* cells_ = nullptr;
};

// Views get a reference to the forms, not to their maker, so the maker may be destroyed before
// them.
class FakeMaker : public ui::ControlMaker {
 public:
  explicit FakeMaker(FakeForms& forms) : forms_(forms) {}

  std::unique_ptr<ui::ButtonView> NewButton(Box place) override {
    return std::make_unique<FakeButton>(forms_, FakeForms::Shown::kButton, place);
  }
  std::unique_ptr<ui::FieldView> NewField(Box place) override {
    return std::make_unique<FakeField>(forms_, FakeForms::Shown::kField, place);
  }
  std::unique_ptr<ui::RowsView> NewRows(Box place) override {
    return std::make_unique<FakeRows>(forms_, FakeForms::Shown::kRows, place);
  }
  std::unique_ptr<ui::RowsView> NewDroppedRows(Box place, int) override { return NewRows(place); }
  std::unique_ptr<ui::ScrollBarView> NewScrollBar(Box place, bool) override {
    return std::make_unique<FakeScrollBar>(forms_, FakeForms::Shown::kScrollBar, place);
  }
  std::unique_ptr<ui::CalendarView> NewCalendar(Box place, int) override {
    return std::make_unique<FakeCalendar>(forms_, FakeForms::Shown::kCalendar, place);
  }
  std::unique_ptr<ui::DrawnView> NewDrawn(Box place) override {
    return std::make_unique<FakeDrawn>(forms_, FakeForms::Shown::kDrawn, place);
  }

 private:
  FakeForms& forms_;
};

// Defined here because FakeMaker must be complete. Controls inside a drawn view enter the same map
// as all others.
inline std::unique_ptr<ui::ControlMaker> FakeDrawn::MakerInside() {
  return std::make_unique<FakeMaker>(forms_);
}

inline std::unique_ptr<ui::ControlMaker> FakeForms::MakerIn(TextWindow&) {
  return std::make_unique<FakeMaker>(*this);
}
inline std::unique_ptr<ui::ControlMaker> FakeForms::MakerOnBar(int) {
  return std::make_unique<FakeMaker>(*this);
}

}  // namespace vlt
