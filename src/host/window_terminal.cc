/*
 * Loads the window system from a shared library and builds a terminal whose view is a window.
 * LoadWindowSystem comes first, since OpenWindowTerminal needs the system that it returns.
 * Settings, view, terminal, dialogs and forms are then made in this order, because later ones
 * refer to earlier ones. The wait hands arriving events to WindowEvents, which offers each to one
 * handler after another until it is taken, while the window system asks the same object which
 * events may overtake others. If the environment names a script, a scripted user acts in place of
 * a person and the output is echoed.
 */
#include "host/window_terminal.h"

#include "drawing/system_fonts.h"
#include "host/scripted_user.h"
#include "host/start.h"
#include "host/terminal_functions.h"
#include "platform/large_memory.h"
#include "platform/library.h"
#include "platform/process.h"
#include "platform/standard_streams.h"
#include "platform/whole_file.h"
#include "terminal/screen.h"
#include "terminal/stream_view.h"
#include "window/window_commands.h"
#include "window/window_dialogs.h"
#include "window/window_forms.h"
#include "window/window_input.h"
#include "window/window_mouse.h"
#include "window/window_view.h"
#include "window/window_wait.h"

namespace vlt {

static ui::System* OpenWindowSystem(std::string& reason) {
  static Libraries libraries;  // never unloaded, which a window system doesn't support
  const int64_t library = libraries.Load(OwnLibrary("libvltui.so"));
  // The load isn't checked separately: if it fails, no function is found either, and LastFailure
  // gives the reason for both cases.
  auto open = reinterpret_cast<ui::OpenSystem>(libraries.Find(library, ui::kOpenSystemName));
  if (open) return open(&reason);
  reason = libraries.LastFailure();
  // The loader's message starts with the library it couldn't find, so this recognizes that Qt is
  // missing rather than the interpreter's own library.
  if (reason.starts_with("libQt6"))
    reason += "\nInstall the packages libqt6widgets6 and libqt6printsupport6.";
  return nullptr;
}

// Reading the fonts takes about as long as the first requests to the display, so both run in
// parallel.
ui::System* LoadWindowSystem(std::string& reason) {
  // 4 << 20 is 4194304 bytes, or 4 MiB.
  constexpr size_t kUntilShown = 4 << 20;  // memory that a window needs before it is visible
  TakeMemoryAhead(kUntilShown);
  std::thread fonts = StartReadingFonts();
  ui::System* system = OpenWindowSystem(reason);
  // Needed even if no window system was opened: destroying a std::thread that hasn't been joined
  // ends the process.
  fonts.join();
  if (system) system->StartNoBus();
  return system;
}

namespace {

// For tests: the program's output is also written to standard output, as in a script.
class EchoedView : public WindowView {
 public:
  using WindowView::WindowView;

  void Show(Screen& screen) override {
    WindowView::Show(screen);
    lines_.Show(screen);
  }
  // This and the next three calls go to the stream alone, without calling the versions of
  // WindowView.
  void Printed(std::string_view characters) override { lines_.Printed(characters); }
  void MovedAlong(int from, int to) override { lines_.MovedAlong(from, to); }
  void MovedAway(int column) override { lines_.MovedAway(column); }
  void EndedLine() override { lines_.EndedLine(); }

 private:
  // Declared before lines_, whose callback writes to it, so that it is destroyed after lines_.
  StandardStreams streams_;
  StreamView lines_{[this](std::string_view bytes) { streams_.Write(bytes); }};
};

// Distributes the user's events in the window. They are offered, in this order, to the debugger,
// dialogs and menus, controls, the mouse, the window's own commands, and finally the program.
class WindowEvents {
 public:
  WindowEvents(WindowWait& wait, ui::System& system, std::shared_ptr<WindowSettings> settings,
               Terminal& terminal, WindowView& view, WindowDialogs& dialogs, WindowForms& forms)
      : settings_(std::move(settings)),
        wait_(wait),
        terminal_(terminal),
        view_(view),
        dialogs_(dialogs),
        forms_(forms),
        input_(terminal, view),
        commands_(terminal, view, system, wait, *settings_),
        mouse_(terminal, view, commands_) {}

  void TakeAll() {
    // Collected over all waiting events, so that the terminal is flushed at most once for the
    // whole batch.
    bool isChanged = false;
    for (ui::Event event; wait_.NextEvent(event);) {
      // Noted before the event is offered, because a dialog or another handler may take it and end
      // this round of the loop.
      if (event.kind == ui::Event::kAnswered) commands_.NoteAnswer();
      if ((view_.onEvent && view_.onEvent(event)) || dialogs_.HandleEvent(event) ||
          (forms_.onEvent && forms_.onEvent(event)))
        continue;
      const bool isTaken = mouse_.HandleEvent(event) || commands_.HandleEvent(event);
      // A new mark counts as a change even if neither the mouse nor the commands took the event.
      isChanged = isChanged || isTaken || view_.mark.IsNew();
      if (!isTaken) input_.HandleEvent(event);
    }
    if (isChanged) {
      terminal_.Flush();
    } else if (terminal_.addition()) {
      terminal_.addition()->ShowChanges();
    }
  }

  // Events that can stop a program never wait for it. Events that only concern the window wait only
  // for keys before them.
  bool Passes(const ui::Event& event, ui::Id frame, bool isFirst) const {
    // Events of other frames, and events without a source, don't belong to the program and pass at
    // once.
    const bool isOfProgram = view_.HasFrame(frame) && event.source != 0;
    if (!isOfProgram) return true;
    const bool isOnText = view_.HasPane(event.source);
    if (event.kind == ui::Event::kKey) {
      // Other modifiers may be held as well, since only the bit of Ctrl is tested. On the text,
      // only this key and the menu key pass; other keys keep their order for the program.
      const bool isCopy = event.code == 'C' && event.modifiers & ui::kControl;
      return isOnText && (isCopy || event.code == ui::kKeyMenu);
    }
    // Either the terminal's key definitions or those of the current window can ask for the mouse.
    // The program then expects clicks in order with its keys, so they mustn't overtake.
    const bool isRead =
        terminal_.keys().MouseWanted() || terminal_.screen().window().keys.MouseWanted();
    return (isOnText && !isRead && isFirst) ||
           (forms_.stopsProgram && forms_.stopsProgram(event.source));
  }

 private:
  // Members are initialized in this order: commands_ uses *settings_, and mouse_ uses commands_,
  // so both must come after what they refer to.
  const std::shared_ptr<WindowSettings> settings_;
  WindowWait& wait_;
  Terminal& terminal_;
  WindowView& view_;
  WindowDialogs& dialogs_;
  WindowForms& forms_;
  WindowInput input_;
  WindowCommands commands_;
  WindowMouse mouse_;
};

constexpr int kColumns = Screen::kLeastColumns, kLines = Screen::kLeastLines;

std::unique_ptr<WindowView> OpenView(ui::System& system, std::shared_ptr<WindowSettings> settings,
                                     bool isForTest) {
  const WindowStart start = settings->Start(system.desktop());
  // A test's view gets no onEnd, so a test run doesn't change the stored place of the window.
  if (isForTest) return std::make_unique<EchoedView>(system, start, kColumns, kLines);
  auto view = std::make_unique<WindowView>(system, start, kColumns, kLines);
  // The callback shares ownership of the settings, so they still exist when the view ends. The
  // place is kept if isPeoples is set or the settings already have one.
  view->onEnd = [settings](const ui::Frame& frame, Size room, Size cell, bool isPeoples) {
    if (isPeoples || settings->hasPlace) settings->KeepPlace(frame, room, cell);
  };
  return view;
}

void LetUserPlay(const std::string& script, WindowWait& wait, ui::System& system, WindowView& view,
                 Terminal& terminal) {
  // Shared because a std::function must be copyable. The callback then keeps the user alive.
  auto user = std::make_shared<ScriptedUser>(system, view, terminal, ReadWholeFile(script));
  wait.onIdle = [user, &terminal] {
    // The script only goes on when something waits for input, so its steps don't run ahead of the
    // program. Otherwise false tells the wait that nothing was played.
    const bool isAwaited = terminal.IsReading() || terminal.dialogs().isWaiting;
    if (isAwaited) user->PlayNext();
    return isAwaited;
  };
}

}  // namespace

std::unique_ptr<Terminal> OpenWindowTerminal(WindowWait& wait, ui::System& system,
                                             const StartOptions& options) {
  const std::optional<std::string> script = EnvironmentValue("VLTUSER");
  auto settings = std::make_shared<WindowSettings>(options.settingsFile, options.window);
  // Must precede OpenView, which takes the start values of the window from these settings.
  settings->ChooseFonts(system);
  std::unique_ptr<WindowView> ownView = OpenView(system, settings, script.has_value());
  // Taken before the pointer is moved into the terminal. The view itself stays at its address, so
  // the reference remains valid.
  WindowView& view = *ownView;
  std::unique_ptr<Terminal> terminal =
      Terminal::OpenWith(Terminal::Kind::kWindow, wait, kColumns, kLines, std::move(ownView));
  // The view had to exist before the terminal could be made, so it learns of the screen only now.
  view.Attach(terminal->screen());
  auto dialogs =
      std::make_unique<WindowDialogs>(system, view, wait, *terminal, settings->boxesOnTop);
  auto forms = std::make_unique<WindowForms>(system, view, *settings);
  auto events =
      std::make_shared<WindowEvents>(wait, system, settings, *terminal, view, *dialogs, *forms);
  // Holds a plain pointer: the callback given to OnEvents below is what keeps the WindowEvents
  // alive.
  system.passes = [e = events.get()](const ui::Event& event, ui::Id frame, bool isFirst) {
    return e->Passes(event, frame, isFirst);
  };
  wait.OnEvents([events] { events->TakeAll(); });
  // Moving the pointers doesn't move the objects, so the references in WindowEvents stay valid.
  terminal->SetDialogs(std::move(dialogs));
  terminal->SetForms(std::move(forms));
  ShowStandardMenuBar(*terminal);
  if (script) LetUserPlay(*script, wait, system, view, *terminal);
  return terminal;
}

}  // namespace vlt
