// A fake window system without a display. Characters are 8 by 16 points, nothing is painted, and
// the test plays the user.
#pragma once

#include <algorithm>
#include <deque>
#include <functional>
#include <map>

#include "ui/controls.h"

namespace vlt::ui {

// Keeps a whole window system in memory, so that programs can be tested with simulated input. The
// user's actions and the answers to questions become events in one queue, which the program
// empties through NextEvent in the order they were noted. Each view enters itself under its id and
// records its place and state there for tests to read, while a field with the focus handles
// letters and editing keys itself. Views write to the system when they are destroyed, so it must
// outlive them.
class BlankCanvas : public Canvas {
 public:
  // Each byte is half as wide as the font is high, and a height of zero or less counts as 16:
  // "abc" measures 24 by 16. The product is halved last, so at height 15 the width is 45 / 2 = 22.
  Size Measure(std::string_view text, const Font& font) override {
    const int height = font.height > 0 ? static_cast<int>(font.height) : 16;
    return {static_cast<int>(text.size()) * height / 2, height};
  }
  void Text(Point, std::string_view text, const TextLook&) override { drawn += text; }
  void Lines(std::span<const Point>, const Pen&) override {}
  void Shape(const Outline&, const Pen&, const Brush&) override {}
  void Image(const Picture&, Box, Box) override {}
  std::optional<Rgb> At(Point) const override { return std::nullopt; }
  void Clip(Box) override {}
  std::string drawn;  // all texts since a test cleared it
};

class FakeSystem : public System {
 public:
  // --- Actions of the user ---

  void Type(std::string_view text) {
    for (char c : text) {
      // A field changes its text at once and reports kEdited. Elsewhere each byte becomes a kText
      // event of its own.
      if (FakeField* field = FieldWithFocus()) {
        field->TypeLetter({&c, 1});
      } else {
        Note({.kind = Event::kText, .source = focus, .text = std::string(1, c)});
      }
    }
  }
  // The field is asked first, and keys that it edits with never reach the queue as kKey. The
  // modifiers are passed on only with the event.
  void Press(int key, int modifiers = 0) {
    FakeField* field = FieldWithFocus();
    if (!field || !field->Edit(key))
      Note({.kind = Event::kKey, .source = focus, .code = key, .modifiers = modifiers});
  }
  // Clicks on a view, which gets the focus.
  void Click(Id view, Point at, bool twice = false) {
    // The change of focus is noted before the press, and not at all if the view has the focus
    // already.
    if (focus != view) {
      focus = view;
      Note({.kind = Event::kFocus, .source = view});
    }
    // A double click is a single press and release here, both marked as twice.
    for (Event::Kind kind : {Event::kPress, Event::kRelease})
      Note({.kind = kind,
            .source = view,
            .code = kLeftButton,
            .x = at.x,
            .y = at.y,
            .twice = twice});
  }
  void Note(Event event) { notes_.push_back(std::move(event)); }
  Id focus = 0;
  // The user's answer to a message box. Without it, the box is closed by Escape.
  std::function<Event(const Question&)> answer;

  // --- What the user sees ---

  struct Seen {
    Box place;
    bool isShown = false, isEnabled = true;
  };
  // Entries come and go with their views, so a missing id means that the view is gone.
  std::map<Id, Seen> views;
  // Ids stay in this list after their frames are destroyed.
  std::vector<Id> frames;  // in the order of their creation
  std::string spoken;      // what a screen reader got last

  // --- The interface ---

  void Sleep(std::span<Watched>, int) override {}
  // Never waits: an empty queue returns false and leaves next as it was.
  bool NextEvent(Event& next) override {
    if (notes_.empty()) return false;
    next = std::move(notes_.front());
    notes_.pop_front();
    return true;
  }
  void HoldKeys(bool) override {}
  void ForgetKeys() override {}
  void Play(const Event& event) override { Note(event); }
  std::unique_ptr<Frame> NewFrame(const FrameLook& look, Frame*) override {
    // FakeFrame is defined further down. That works because function bodies inside a class are
    // compiled as if the whole class were known.
    auto frame = std::make_unique<FakeFrame>(*this);
    frame->Place(look.place);
    frames.push_back(frame->id());
    return frame;
  }
  std::unique_ptr<Pane> NewPane(View&, Box) override { return std::make_unique<FakePane>(*this); }
  std::unique_ptr<Port> NewPort(View&, Box) override { return std::make_unique<FakePort>(*this); }
  std::unique_ptr<ControlMaker> NewMaker(View&) override {
    return std::make_unique<FakeMaker>(*this);
  }
  // The menu is answered at once: the choice is already queued when the caller learns the id that
  // it must match with the event's source.
  Id Open(const Menu&, View&, Point) override {
    Note({.kind = Event::kChosen, .source = ++lastId_});
    return lastId_;
  }
  Id Ask(const AnyQuestion& question, Id) override {
    const auto* message = std::get_if<Question>(&question);
    // Other kinds of question get code 0, and a message box without an answer function gets its
    // code for Escape.
    Event given{.code = message ? message->atEscape : 0};
    if (message && answer) given = answer(*message);
    // Whatever the test's answer holds, kind and source are set here, so that the event fits the
    // id returned.
    given.kind = Event::kAnswered;
    given.source = ++lastId_;
    Note(given);
    return lastId_;
  }
  void Close(Id) override {}
  const Desktop& desktop() const override { return desktop_; }
  void ChooseFonts(const Font&, const Font&) override {}
  std::string Clipboard() override { return clipboard_; }
  void SetClipboard(std::string_view text) override { clipboard_ = text; }
  void HoldSession(std::string_view) override {}
  void AwaitHelp() override {}
  Picture CaptureScreen() override { return {}; }
  void Beep() override {}

 private:
  // The common part of all views. The constructor takes the next id and makes the entry in views,
  // at first not shown but enabled. The destructor removes every trace of the id.
  template <typename Interface>
  class Fake : public Interface {
   public:
    explicit Fake(FakeSystem& system) : system_(system), id_(++system.lastId_) {
      system.views[id_];
    }
    ~Fake() override {
      system_.views.erase(id_);
      // Events still waiting from this view are dropped, so that the program doesn't get one from
      // a view that no longer exists.
      std::erase_if(system_.notes_, [&](const Event& event) { return event.source == id_; });
      if (system_.focus == id_) system_.focus = 0;
    }
    Id id() const override { return id_; }
    void Place(Box place) override { system_.views[id_].place = place; }
    void Change(const ViewState& state) override {
      Seen& seen = system_.views[id_];
      // kKeep leaves a state alone, so a change of one needs no knowledge of the others.
      if (state.shown != ViewState::kKeep) seen.isShown = state.shown == ViewState::kOn;
      if (state.enabled != ViewState::kKeep) seen.isEnabled = state.enabled == ViewState::kOn;
      // Unlike Click, this notes no kFocus event. Only kOn has an effect; the focus leaves a view
      // when another takes it or the view is destroyed.
      if (state.focused == ViewState::kOn) system_.focus = id_;
    }
    Picture Capture() override { return {}; }

   protected:
    FakeSystem& system_;
    const Id id_;
  };

  class FakeFrame : public Fake<Frame> {
   public:
    using Fake::Fake;
    void SetTitle(std::string_view, const Picture&) override {}
    void SetMenuBar(const Menu&) override {}
    void OpenMenuBar() override {}
    Size size() const override { return {place().width, place().height}; }
    Box place() const override { return system_.views[id_].place; }
    FrameState state() const override { return {}; }
  };

  class FakePort : public Fake<Port> {
   public:
    using Fake::Fake;
    void SetExtent(Size) override {}
    void KeepInView(Box) override {}
  };

  class FakePane : public Fake<Pane> {
   public:
    using Fake::Fake;
    Canvas& canvas() override { return canvas_; }
    void Scroll(Box, int, int) override {}
    void SetCaret(Box) override {}
    void SetPointer(Pointer) override {}
    void Draw(Part, Box, int) override {}
    void SetShadow(bool) override {}

   private:
    BlankCanvas canvas_;
  };

  template <typename Interface>
  class FakeControl : public Fake<Interface> {
   public:
    using Fake<Interface>::Fake;
    void SetFont(const Font&) override {}
    void SetColours(const Colours&) override {}
    void SetTip(std::string_view) override {}
    void SetSpoken(std::string_view, std::string_view) override {}
  };

  class FakeField : public FakeControl<FieldView> {
   public:
    // Entered by id so that Type and Press can reach the field's own functions, which the
    // interface doesn't have. The destructor takes the pointer out again before it dangles.
    explicit FakeField(FakeSystem& system) : FakeControl(system) { system.fields_[id_] = this; }
    ~FakeField() override { system_.fields_.erase(id_); }
    void SetLook(const FieldLook&) override {}
    void SetRule(const TypingRule* rule) override { rule_ = rule; }
    FieldText Text() const override { return text_; }
    void SetText(const FieldText& text) override { text_ = text; }

    // With a rule, changing the text is left to the rule, and a refusal ends here without an
    // event. Without one, the letter goes to the end of the text.
    void TypeLetter(std::string_view typed) {
      if (rule_ && !rule_->Type(text_, typed)) return;
      if (!rule_) text_.text += typed;
      system_.Note({.kind = Event::kEdited, .source = id_});
    }
    // Returns false for keys that don't edit, which Press then sends to the program.
    bool Edit(int key) {
      const int size = static_cast<int>(text_.text.size());
      if (key == kKeyHome || key == kKeyEnd) {
        text_.from = text_.to = key == kKeyHome ? 0 : size;
      } else if (key == kKeyLeft || key == kKeyRight) {
        // Moves from the end of the selection and drops it. The clamp keeps the position between 0
        // and the length of the text.
        text_.from = text_.to = std::clamp(text_.to + (key == kKeyLeft ? -1 : 1), 0, size);
      } else if (key == kKeyBackspace || key == kKeyDelete) {
        // A selection may run backwards, so its ends are put in order first. In "abcd", from 3 and
        // to 1 removes "bc".
        int from = std::min(text_.from, text_.to), to = std::max(text_.from, text_.to);
        if (from == to && key == kKeyDelete) to = std::min(to + 1, size);
        if (from == to) from = std::max(from - 1, 0);
        text_.text.erase(static_cast<size_t>(from), static_cast<size_t>(to - from));
        text_.from = text_.to = from;
        system_.Note({.kind = Event::kEdited, .source = id_});
      } else {
        return false;
      }
      return true;
    }

   private:
    const TypingRule* rule_ = nullptr;
    FieldText text_;
  };

  class FakeButton : public FakeControl<ButtonView> {
   public:
    using FakeControl::FakeControl;
    void SetFace(const ButtonFace&) override {}
  };

  class FakeRows : public FakeControl<RowsView> {
   public:
    using FakeControl::FakeControl;
    void SetColumns(std::vector<Column>, bool) override {}
    void SetRows(const Rows*) override {}
    void Changed() override {}
    void SetCurrent(int) override {}
    int FirstVisible() const override { return 0; }
    int VisibleCount() const override { return 10; }
    void ScrollTo(int) override {}
    Box PlaceOf(int) const override { return {}; }
    int RowAt(Point) const override { return -1; }
    int RowUnderMouse() const override { return -1; }
  };

  class FakeScrollBar : public FakeControl<ScrollBarView> {
   public:
    using FakeControl::FakeControl;
    void SetRange(const ScrollRange&) override {}
  };

  class FakeDrawn : public FakeControl<DrawnView> {
   public:
    // The pane is a view of its own with its own entry, and takes the id after the control's.
    explicit FakeDrawn(FakeSystem& system) : FakeControl(system), pane_(system) {}
    Pane& pane() override { return pane_; }
    std::unique_ptr<ControlMaker> MakerInside() override {
      return std::make_unique<FakeMaker>(system_);
    }
    void SetCells(const Cells* cells) override { cells_ = cells; }
    void TakeNoKeys() override {}
    // SetCells must have come first, as the pointer is used unchecked. With a negative current
    // cell, nothing new is spoken and the last words stay.
    void CurrentChanged() override {
      const Point current = cells_->Current();
      if (current.x >= 0 && current.y >= 0)
        system_.spoken = cells_->Name(current) + " " + cells_->Text(current);
    }

   private:
    FakePane pane_;
    const Cells* cells_ = nullptr;
  };

  class FakeMaker : public ControlMaker {
   public:
    explicit FakeMaker(FakeSystem& system) : system_(system) {}
    std::unique_ptr<ButtonView> NewButton(Box) override {
      return std::make_unique<FakeButton>(system_);
    }
    std::unique_ptr<FieldView> NewField(Box) override {
      return std::make_unique<FakeField>(system_);
    }
    std::unique_ptr<RowsView> NewRows(Box) override { return std::make_unique<FakeRows>(system_); }
    std::unique_ptr<RowsView> NewDroppedRows(Box, int) override {
      auto rows = std::make_unique<FakeRows>(system_);
      system_.focus = rows->id();  // it takes all keys
      return rows;
    }
    std::unique_ptr<ScrollBarView> NewScrollBar(Box, bool) override {
      return std::make_unique<FakeScrollBar>(system_);
    }
    std::unique_ptr<DrawnView> NewDrawn(Box) override {
      return std::make_unique<FakeDrawn>(system_);
    }

   private:
    FakeSystem& system_;
  };

  // Returns null if the focus is on another kind of view or nowhere.
  FakeField* FieldWithFocus() {
    const auto field = fields_.find(focus);
    return field == fields_.end() ? nullptr : field->second;
  }

  // The fixed font's height of 16 agrees with the default in BlankCanvas::Measure, which makes
  // characters 8 wide.
  Desktop desktop_{.screens = {{0, 0, 1600, 1000}}, .fixedFont = {.height = 16}};
  std::deque<Event> notes_;
  std::map<Id, FakeField*> fields_;
  std::string clipboard_;
  // Shared by views, menus and questions, so no id is given twice. It is raised before use, which
  // starts ids at 1 and leaves 0 for no focus.
  Id lastId_ = 0;
};

}  // namespace vlt::ui
