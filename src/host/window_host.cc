/*
 * Ties an interpreter to the window that shows its terminal. The constructor puts callbacks into
 * the view and the interpreter, and the destructor clears them, so most control arrives through
 * these callbacks. PromptComes and ProgramRuns switch between waiting for the user and running a
 * program; the value of a closed window, the command window and the hold on the desktop's session
 * follow this state. The settings file is read anew wherever a setting is needed, so no copy has
 * to be kept up to date.
 */
#include "host/window_host.h"

#include "base/text.h"
#include "base/version.h"
#include "channels/named_pictures.h"
#include "core/command_mode.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "devices/printer/choice.h"
#include "drawing/mnemonic_stream.h"
#include "drawing/window_mnemonics.h"
#include "host/process_dump.h"
#include "host/start.h"
#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/wait.h"
#include "terminal/dialogs.h"
#include "terminal/forms.h"
#include "terminal/key_definitions.h"
#include "terminal/terminal.h"

namespace vlt {

std::unique_ptr<WindowHost> WindowHost::For(Interpreter& in, Debugger& debugger,
                                            Terminal& terminal) {
  // The cast gives null for any other kind of view, and a terminal may have no forms. Both are
  // checked because the constructor stores references, which can't be null.
  auto* view = dynamic_cast<WindowView*>(&terminal.view());
  ui::System* system = terminal.forms() ? terminal.forms()->system() : nullptr;
  if (!view || !system) return nullptr;
  return std::unique_ptr<WindowHost>(new WindowHost(in, debugger, terminal, *view, *system));
}

WindowHost::WindowHost(Interpreter& in, Debugger& debugger, Terminal& terminal, WindowView& view,
                       ui::System& system)
    : in_(in),
      debugger_(debugger),
      terminal_(terminal),
      view_(view),
      system_(system),
      debuggerWindows_(in, debugger, terminal, view, system),
      commandWindow_(debugger, terminal, view) {
  // The callbacks keep the address of this object, so it must stay where it is until the
  // destructor has removed them.
  view.menuAdditions = [this] { return Menu(); };
  view.onEvent = [this](const ui::Event& event) {
    // Counted before anyone handles the event, so clicks that a debugger window takes are
    // included. The comparison adds 1 or 0.
    clicks_ += event.kind == ui::Event::kPress || event.kind == ui::Event::kPressed ||
               event.kind == ui::Event::kClickWaits;
    // The first handler that returns true ends the search, so F10 opens the menu bar only if none
    // of the windows before it took the key.
    return (state_ && state_->HandleEvent(event)) || debuggerWindows_.HandleEvent(event) ||
           commandWindow_.HandleEvent(event) || TakeMenuKey(event);
  };
  view.closedValue = [this] {
    constexpr int kKey4 = 4;
    // With the parameter set, closing the window gives a running program 4, as if that key had
    // been pressed. At the prompt it is always kWindowClosed.
    return in_.parameters[param::kClosingIsKey4] && !isAtPrompt_ ? kKey4 : kWindowClosed;
  };
  // Ends the current input, so that the prompt appears again in the right window.
  debuggerWindows_.onCommandWindow = [this] {
    constexpr int kOther = -1;
    if (isAtPrompt_) terminal_.PutEvent(kOther);
  };
  in.debugging->resumes = [this] { ProgramRuns(); };
}

WindowHost::~WindowHost() {
  view_.menuAdditions = nullptr;
  view_.onEvent = nullptr;
  view_.closedValue = nullptr;
  // Without this, resuming a program later would call into a destroyed object.
  in_.debugging->resumes = nullptr;
  HoldSession(false);
}

void WindowHost::Begin() {
  const IniFile settings(in_.start.settingsFile);
  const auto warn = [this](std::string_view title, std::string text) {
    terminal_.dialogs().Ask({.icon = ui::Question::kWarning,
                             .title = std::string(title),
                             .text = std::move(text),
                             .buttons = {"OK"}});
  };
  // The first key with a value decides. If its folder can't be used, the user is warned and the
  // second key isn't tried.
  for (const char* key : {"ResourceLib32", "ResourceLib"}) {
    const std::string folder = settings.Text("Config", key);
    if (folder.empty()) continue;
    if (!UsePictureFolder(in_, folder))
      warn("Error", std::string("Unable to load ") + key + ":" + folder);
    break;
  }
  const std::string icon = settings.Text("Config", "Icon");
  if (icon.empty()) return;
  MadePicture(in_, icon);
  view_.changeSetting("ICON", icon);
  // changeSetting reports nothing here, so the setting is read back: a different value means that
  // the icon wasn't accepted.
  if (view_.readSetting("ICON") != icon) warn("Unable to load ICON", icon);
}

bool WindowHost::TakeMenuKey(const ui::Event& event) {
  constexpr int kKeyF10 = ui::kKeyF1 + 9;
  // F10 together with a modifier, or without the parameter, isn't taken and goes on to the other
  // handlers.
  if (event.kind != ui::Event::kKey || event.code != kKeyF10 || event.modifiers ||
      !in_.parameters[param::kMenuKey])
    return false;
  terminal_.dialogs().OpenMenuBar();
  return true;
}

void WindowHost::PromptComes() {
  using namespace std::string_view_literals;
  isAtPrompt_ = true;
  // Shows the window if a program has hidden it: otherwise, nobody could answer.
  if (!in_.start.hidden)
    terminal_.Write(WindowMnemonicText(window_mnemonic::kShowTerminal, "\0\3"sv));
  commandWindow_.Show();
  debugger_.Stopped();
  // No program runs now, so the desktop may end the session without asking.
  HoldSession(false);
}

void WindowHost::ProgramRuns() {
  isAtPrompt_ = false;
  commandWindow_.Hide();
  HoldSession(true);
}

// The desktop shows the user this text. "*ignore*" is for programs that may be ended at any time.
void WindowHost::HoldSession(bool on) {
  // PromptComes can be called several times in a row. Only a real change reaches the desktop and
  // reads the settings file.
  if (on == holdsSession_) return;
  holdsSession_ = on;
  // An empty text withdraws the request.
  if (!on) return system_.HoldSession({});
  std::string reason = IniFile(in_.start.settingsFile).Text("Config", "ShutdownMsg");
  if (EqualIgnoringCase(reason, "*ignore*")) return;
  if (reason.empty()) reason = "Application still active.";
  // Drops a leading ^ by using the comparison as the start position: "^Busy" gives "Busy", and
  // "Busy" stays whole. The default text above ensures that there is a first character.
  system_.HoldSession(reason.substr(reason[0] == '^'));
}

// --- The menu ---

std::vector<MenuAction> WindowHost::Menu() {
  // Built anew for each call, so the check mark and the debugger's entry show the present state.
  std::vector<MenuAction> menu;
  menu.push_back({"&Printer Setup", [this] { SetUpPrinter(); }});
  const int pdf = IniFile(in_.start.settingsFile).Number("Config", "AutoEnablePDF");
  // A negative number in the settings hides this entry. TogglePdf writes only 0 or 1, so using the
  // entry never removes it.
  if (pdf >= 0)
    menu.push_back({.text = "&Use internal PDF driver",
                    .run = [this] { TogglePdf(); },
                    .checked = in_.parameters[param::kPdfEnabled] != 0});
  if (debugger_.IsOffered())
    menu.push_back({.text = "&Debugging Environment", .items = debuggerWindows_.Menu()});
  menu.push_back({});
  menu.push_back({"&About Varlenta", [this] { ShowAbout(); }});
  return menu;
}

// The chosen printer becomes *winprt*.
void WindowHost::SetUpPrinter() {
  std::optional<InstalledPrinters> printers;
  // CatchError returns true if the action failed. Failing to list the printers leads to the
  // warning below, while an error during the choice is dropped.
  if (!CatchError(in_, [&] { printers.emplace(in_); })) {
    CatchError(in_, [&] { AskForPrinter(in_, *printers); });  // the user may cancel it
    return;
  }
  terminal_.dialogs().Ask({.icon = ui::Question::kWarning,
                           .title = "Printer Setup",
                           .text = "No printer is set up. Add one in the desktop's settings.",
                           .buttons = {"OK"}});
}

void WindowHost::TogglePdf() {
  // A reference, so the change applies at once, whether or not the file can be written afterwards.
  int32_t& enabled = in_.parameters[param::kPdfEnabled];
  enabled = enabled == 0;
  try {
    IniFile(in_.start.settingsFile).Set("Config", "AutoEnablePDF", enabled ? "1" : "0");
  } catch (const OsError&) {  // the setting then only lasts until the end
  }
}

void WindowHost::ShowAbout() {
  ui::Question about{.icon = ui::Question::kInformation,
                     .title = std::string("About Varlenta ") + kVersion};
  about.text = WithCapital(LoginName()) + " on " + WithCapital(HostName()) + "\n\n" + UseSoFar(in_);
  about.buttons = {"OK", "&Info"};
  // The buttons count from 1, so 3 is the reference. It is only offered if there is a path, and
  // therefore OpenByDesktop never gets an empty one.
  const std::string reference = ReferencePath();
  if (!reference.empty()) about.buttons.push_back("&Reference");
  about.atEscape = 1;
  const int button = terminal_.dialogs().Ask(about).button;
  if (button == 2) ShowState();
  if (button != 3) return;
  try {
    OpenByDesktop(reference);
  } catch (const OsError&) {
    terminal_.dialogs().Ask(
        {.icon = ui::Question::kInformation,
         .title = "Reference",
         .text = "Opening documents needs a desktop. The reference is " + reference,
         .buttons = {"OK"}});
  }
}

void WindowHost::ShowState() {
  constexpr int kWidth = 600, kHeight = 420;
  // The lines are kept in a member because the list window fetches them by index later, when the
  // dump itself is gone. A dump of "a\r\nb" becomes the lines "a" and "b".
  stateLines_.clear();
  const std::string dump = ProcessDump(in_);
  for (std::string_view rest = dump; !rest.empty();)
    stateLines_.emplace_back(TrimRight(TakePart(rest, "\n"), '\r'));
  if (!state_) {
    state_ = std::make_unique<ListWindow>(
        system_, ui::FrameLook{.title = "Current state", .place = {-1, -1, kWidth, kHeight}},
        &view_.frame());
    // Both actions are called while the window handles an event, so they run after it.
    auto later = [this](std::function<void()> action) {
      return [this, action] { in_.host->waitPoint().After(0, action); };
    };
    // Closing destroys the ListWindow. Done directly, this would delete the window in the middle
    // of its own event handling.
    const auto close = later([this] { state_.reset(); });
    state_->onClose = close;
    state_->SetMenu({{"&Refresh", later([this] { ShowState(); })}, {"&Done", close}});
    state_->frame().Change({.shown = ui::ViewState::kOn});
  }
  // A refresh comes here with the window already open, so it only replaces the lines and their
  // number.
  state_->ShowLines([this](size_t at) -> const std::string& { return stateLines_[at]; },
                    stateLines_.size());
}

}  // namespace vlt
