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
  static Libraries libraries;  // a window system cannot be unloaded
  const int64_t library = libraries.Load(OwnLibrary("libvltui.so"));
  auto open = reinterpret_cast<ui::OpenSystem>(libraries.Find(library, ui::kOpenSystemName));
  if (open) return open(&reason);
  reason = libraries.LastFailure();
  if (reason.starts_with("libQt6"))
    reason += "\nThe packages libqt6widgets6 and libqt6printsupport6 have it.";
  return nullptr;
}

// Reading about fonts takes as long as what the display is asked first: both at once.
ui::System* LoadWindowSystem(std::string& reason) {
  constexpr size_t kUntilShown = 4 << 20;  // what a window takes before it is seen
  TakeMemoryAhead(kUntilShown);
  std::thread fonts = StartReadingFonts();
  ui::System* system = OpenWindowSystem(reason);
  fonts.join();
  return system;
}

namespace {

// For tests: what the program prints also goes to standard output, as in a script.
class EchoedView : public WindowView {
 public:
  using WindowView::WindowView;

  void Show(Screen& screen) override {
    WindowView::Show(screen);
    lines_.Show(screen);
  }
  void Printed(std::string_view characters) override { lines_.Printed(characters); }
  void MovedAlong(int from, int to) override { lines_.MovedAlong(from, to); }
  void MovedAway(int column) override { lines_.MovedAway(column); }
  void EndedLine() override { lines_.EndedLine(); }

 private:
  StandardStreams streams_;
  StreamView lines_{[this](std::string_view bytes) { streams_.Write(bytes); }};
};

// What can stop a program never waits for it, and what is the window's own business only for keys before it.
bool DoesPass(const ui::Event& event, bool isFirst, const WindowView& view, Terminal& terminal,
              const Forms& forms) {
  const bool isOnText = view.HasPane(event.source);
  if (event.kind == ui::Event::kKey) {
    const bool isCopy = event.code == 'C' && event.modifiers & ui::kControl;
    return isOnText && (isCopy || event.code == ui::kKeyMenu);
  }
  const bool isRead =
      terminal.keys().MouseWanted() || terminal.screen().window().keys.MouseWanted();
  return (isOnText && !isRead && isFirst) ||
         (forms.stopsProgram && forms.stopsProgram(event.source));
}

}  // namespace

std::unique_ptr<Terminal> OpenWindowTerminal(WindowWait& wait, ui::System& system,
                                             const StartOptions& options) {
  constexpr int kColumns = Screen::kLeastColumns, kLines = Screen::kLeastLines;
  const std::optional<std::string> script = EnvironmentValue("VLTUSER");
  auto settings = std::make_shared<WindowSettings>(options.settingsFile, options.window);
  settings->ChooseFonts(system);
  const WindowStart start = settings->Start(system.desktop());
  std::unique_ptr<WindowView> view;
  if (script) {
    view = std::make_unique<EchoedView>(system, start, kColumns, kLines);
  } else {
    view = std::make_unique<WindowView>(system, start, kColumns, kLines);
    view->onEnd = [settings](const ui::Frame& frame, Size room, Size cell, bool isPeoples) {
      if (isPeoples || settings->hasPlace) settings->KeepPlace(frame, room, cell);
    };
  }
  WindowView& shown = *view;
  std::unique_ptr<Terminal> terminal =
      Terminal::OpenWith(Terminal::Kind::kWindow, wait, kColumns, kLines, std::move(view));
  auto input = std::make_shared<WindowInput>(*terminal, shown);
  auto dialogs =
      std::make_unique<WindowDialogs>(system, shown, wait, *terminal, settings->boxesOnTop);
  auto forms = std::make_unique<WindowForms>(system, shown, *settings);
  auto commands = std::make_shared<WindowCommands>(*terminal, shown, system, wait, *settings);
  auto mouse = std::make_shared<WindowMouse>(*terminal, shown, *commands);
  system.passes = [&shown, controls = forms.get(), t = terminal.get()](const ui::Event& event,
                                                                       ui::Id frame, bool isFirst) {
    const bool isOfProgram = shown.HasFrame(frame) && event.source != 0;
    return !isOfProgram || DoesPass(event, isFirst, shown, *t, *controls);
  };
  wait.OnEvents([&wait, &shown, settings, input, commands, mouse, answers = dialogs.get(),
                 controls = forms.get(), t = terminal.get()] {
    bool isChanged = false;
    for (ui::Event event; wait.Take(event);) {
      if (event.kind == ui::Event::kAnswered) commands->NoteAnswer();
      if ((shown.onEvent && shown.onEvent(event)) || answers->Take(event) ||
          (controls->onEvent && controls->onEvent(event)))
        continue;
      const bool taken = mouse->Take(event) || commands->Take(event);
      isChanged = isChanged || taken || shown.mark.IsNew();
      if (!taken) input->Take(event);
    }
    if (isChanged) {
      t->Flush();
    } else if (t->addition()) {
      t->addition()->ShowChanges();
    }
  });
  terminal->SetDialogs(std::move(dialogs));
  terminal->SetForms(std::move(forms));
  ShowStandardMenuBar(*terminal);
  if (script) {
    auto user = std::make_shared<ScriptedUser>(system, shown, *terminal, ReadWholeFile(*script));
    wait.onIdle = [user, t = terminal.get()] {
      const bool isAwaited = t->IsReading() || t->dialogs().isWaiting;
      if (isAwaited) user->PlayNext();
      return isAwaited;
    };
  }
  return terminal;
}

}  // namespace vlt
