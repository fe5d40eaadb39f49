#include "host/session.h"

#include <algorithm>

#include "base/text.h"
#include "base/version.h"
#include "builtins/functions.h"
#include "builtins/program/program_files.h"
#include "builtins/program/programs.h"
#include "builtins/state.h"
#include "channels/channels.h"
#include "channels/named_pictures.h"
#include "controls/register.h"
#include "core/command_mode.h"
#include "core/inner_prompt.h"
#include "core/lexicon.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/source.h"
#include "core/statements.h"
#include "core/waiting.h"
#include "devices/devices.h"
#include "devices/remote/remote_channel.h"
#include "devices/tcp/tcp_channel.h"
#include "host/device_terminal.h"
#include "host/dialogs/sounds.h"
#include "host/error_report.h"
#include "host/remote/distant_debugger.h"
#include "host/remote/remote_terminal.h"
#include "host/service.h"
#include "host/session_port.h"
#include "host/terminal_channel.h"
#include "host/terminal_functions.h"
#include "host/window_host.h"
#include "keyed/channel/keyed.h"
#include "platform/folder.h"
#include "platform/library.h"
#include "platform/native_mark.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/signals.h"
#include "platform/standard_streams.h"
#include "platform/whole_file.h"
#include "sql/sql.h"
#include "terminal/dialogs.h"
#include "terminal/input_ring.h"
#include "terminal/screen.h"
#include "terminal/view.h"

namespace vlt {

void RegisterModules(Interpreter& in) {
  RegisterFunctions(in);
  RegisterPrograms(in);
  RegisterChannels(in);
  RegisterKeyed(in);
  RegisterSql(in);
  RegisterDevices(in);
  RegisterNetwork(in);
  RegisterRemote(in);
  RegisterTerminal(in.handlers);
  RegisterControls(in);
  ProgramListing::Register(in.handlers);
}

// Sets what must be known before the first member that uses the host is constructed.
static Interpreter& Prepared(Interpreter& in, const StartOptions& options) {
  in.start = {.interpreter = ProgramPath(),
              .words = options.words,
              .program = options.program,
              .arguments = options.arguments,
              .settingsFile = options.settingsFile,
              .folder = CurrentFolder(),
              .hidden = IsUnseen(options.window)};
  HoldOwnLibraries(
      {"libvltui.so", "libvltpaper.so", "libvltxml.so", "libvltado.so", "libvltocx64.so"});
  RegisterModules(in);
  return in;
}

Session::Session(const StartOptions& options, WaitPoint& wait, Terminal& terminal)
    : options_(options),
      wait_(wait),
      terminal_(terminal),
      prompt_(in_),
      slips_(in_),
      listing_(in_),
      commands_(in_, wait, terminal),
      debugger_(Prepared(in_, options), options.settingsFile),
      namedSettings_(in_, terminal, debugger_, log_) {
  in_.host = std::make_unique<Port>(*this);
  terminal_.view().loadPicture = [this](std::string_view name, double scale,
                                        const PictureRoom& room) {
    return FindPicture(in_, name, {.scale = scale, .room = room, .isFromText = true});
  };
  terminal_.view().nameOfPage = [this](std::string_view name) { return NameOfPage(in_, name); };
  terminal_.view().pictureOfPage = [this, lives = std::weak_ptr(lives_)](std::string_view page) {
    return lives.expired() ? Picture() : PictureOfPage(in_, page);
  };
  terminal_.view().playSound = [this](std::string_view text) { PlaySound(in_, text); };
  terminal_.view().changeSetting = [this](std::string_view name, std::string_view value) {
    namedSettings_.Set(name, value);
  };
  terminal_.view().mayHide = [this](std::string_view data) {
    return namedSettings_.HasMade(kShownAs, data);
  };
  terminal_.view().readSetting = [this](std::string_view name) {
    return namedSettings_.Read(name);
  };
  terminal_.dialogs().onUnasked = [this](std::string_view text) {
    in_.host->Log("There was no user to ask: " + std::string(text));
    if (!terminal_.IsAttended()) WriteToStandardError(ToUtf8(text) + "\n");
  };
  in_.debugging->hasPerson = [this] { return TerminalOf(in_).IsAttended() && MayCommand(in_); };
  in_.debugging->ends = [this] { slips_.Ended(); };
  ProgramsOf(in_).loaded = [this](const Program& program) { slips_.Loaded(program); };
  settings_ = IniFile(in_.start.settingsFile);
  auto channel = std::make_unique<TerminalChannel>(in_, terminal_);
  NameTerminal(*channel);
  SetTerminal(in_, std::move(channel));
  NoteClient(in_);
  in_.memory.others.push_back([this] { return terminal_.TypedAheadSize(); });
  ReadSettings();
  window_ = WindowHost::For(in_, debugger_, terminal_);
  if (window_) commands_.clicks = [this] { return window_->clicks(); };
  clientDebugger_ = DebuggerAtClient::For(in_, debugger_);
  constexpr int kStartError = 84, kStartedProcess = 85, kIsService = 170;
  in_.builtins->counters[kStartError] = &commands_.startError;
  in_.builtins->counters[kStartedProcess] = &commands_.startedProcess;
  constexpr int kTextWindows = 31, kShownWindows = 81;  // the latter includes boxes and menus
  in_.builtins->measures[kTextWindows] = [this] {
    return static_cast<int64_t>(terminal_.screen().windows().size());
  };
  if (terminal_.kind() == Terminal::Kind::kWindow || terminal_.kind() == Terminal::Kind::kRemote)
    in_.builtins->measures[kShownWindows] = [this] {
      return static_cast<int64_t>(terminal_.screen().windows().size()) +
             terminal_.dialogs().isWaiting;
    };
  static constexpr int64_t kYes = 1;
  if (options_.isService) in_.builtins->counters[kIsService] = &kYes;
}

Session::~Session() = default;

// Sets the name by which programs distinguish terminals, FID(0).
void Session::NameTerminal(Channel& terminal) {
  constexpr size_t kLength = 12;
  std::string name = options_.terminalId;
  if (name.empty()) name = EnvironmentValue("VLTFID0").value_or("");
  if (name.empty()) name = settings_.Text("Config", "Fid0", "T0");
  terminal.givenName = PadRight(name, kLength);
  terminal.deviceType = PadRight("WINDOWS", kLength);
  terminal.path = terminal.typedName = "CON";
}

void Session::ReadSettings() {
  in_.fileNames.magic = NativeMagic();
  log_ = LogFile(settings_.Text("Config", "LogFile"));
  if (settings_.Number("Config", "AutoEnablePDF") > 0) in_.parameters[param::kPdfEnabled] = 1;
  if (options_.libraryFolder.empty()) options_.libraryFolder = settings_.Text("Config", "Library");
  if (options_.folder.empty() && !options_.isService)  // a service starts in the folder of its unit
    options_.folder = settings_.Text("Config", "Directory");
}

namespace {

// Returns the file for a language, or the English one if there is none.
std::string ReadLanguageFile(const std::string& name, const std::string& language) {
  if (!language.empty() && language.find('/') == language.npos) {
    try {
      return ReadWholeFile(name + language);
    } catch (const ValueError&) {
    }
  }
  return ReadWholeFile(name + "en");
}

}  // namespace

bool Session::LoadLibrary() {
  std::string folder = options_.libraryFolder;
  const std::string language = EnvironmentValue("LANG").value_or("");
  const std::string words = EnvironmentValue("VLTLANG").value_or("");
  in_.fileNames.substitutions = EnvironmentValue("VLTFLMAP").value_or("");
  try {
    const std::string found = FindLibraryFolder(folder, in_.start.interpreter);
    if (found.empty()) Fail(Error::NoFile);
    folder = found;
    in_.messages = Messages(ReadLanguageFile(folder + "/_mlfile.", language));
    in_.lexicon = std::make_shared<Lexicon>(
        ReadLanguageFile(folder + "/_lextbl.", words.empty() ? language : words));
  } catch (const ValueError&) {
    Complain({"The library folder is missing or damaged: " +
              (folder.empty() ? "there is none beside " + in_.start.interpreter : folder)});
    return false;
  }
  in_.fileNames.libraryFolder = folder;
  if (FindFile(folder + "/_ext/msgbox.gui")) in_.parameters[param::kBoxesByProgram] = 1;
  return true;
}

// Runs the program that initialises the terminal, which is required, and "*start.up", which is
// optional.
bool Session::RunLibraryPrograms() {
  constexpr const char *kTerminalProgram = "*dev/windows", *kStartUp = "*start.up";
  std::optional<Error> failed = CatchError(in_, [&] {
    for (const char* name : {kTerminalProgram, kStartUp}) {
      const bool isThere = HasSystemProgram(in_, name);
      if (name == kStartUp && !isThere) continue;
      if (!isThere) RaiseNoFile(in_);
      const Outcome outcome = name == kStartUp ? RunStartUp(in_, name) : RunProgram(in_, name);
      if (outcome.IsError()) RaiseError(in_, outcome.code);
    }
  });
  if (!restart_) startUp_ = StartUp::kOver;
  if (!failed) return true;
  Complain({"Error #100 - No driver for terminal type or library missing"});
  return false;
}

bool Session::Begin() {
  if (!LoadLibrary()) return false;
  for (const StartOptions::Parameter& p : options_.parameters)
    SetParameter(in_, p.first, p.second, p.value);
  const std::string folder = options_.folder.empty() ? CurrentFolder() : options_.folder;
  try {
    if (!options_.folder.empty()) ChangeFolder(folder);
    FindFile("*");  // throws if this user has no access, as in another user's home folder
  } catch (const OsError& e) {
    Complain({folder + ": " + e.Text()});
    return false;
  }
  const int places = in_.parameters[param::kPrecision];
  SetPrecision(in_, places);
  if (!RunLibraryPrograms()) return false;
  if (!ProgramsOf(in_).lineStep) ProgramsOf(in_).lineStep = in_.parameters[param::kLineStep];
  if (window_) {
    window_->Begin();
    debugger_.OpenAutomatic();
  }
  if (options_.isService) ServiceIsReady();
  if (const int now = in_.parameters[param::kPrecision]; now != places) SetPrecision(in_, now);
  if (!options_.debugLink.empty()) debugLink_ = DebugLink::Open(in_, wait_, options_.debugLink);
  if (debugLink_) debugLink_->AwaitResume();
  return true;
}

void Session::End() {
  if (EndRequested()) LogRequestToEnd(in_);
  in_.objects->End();
  // Closing files may fail, for example if the disk is full.
  std::optional<Error> failed = CatchError(in_, [this] { in_.channels->CloseAll(); });
  if (failed) ReportError(static_cast<int>(*failed));
  EndRedirection(in_);
  NoteClient(in_);
  terminal_.Flush();
}

std::optional<int> Session::Run() {
  CatchSignals();
  if (!Begin()) return 1;
  if (debuggerBefore_) debugger_.RestoreState(*std::exchange(debuggerBefore_, std::nullopt));
  // The start-up program may have executed QUIT.
  const bool isOver = restart_ || in_.parameters[param::kEndsInsteadOfPrompt] == kEndsAtOnce;
  if (!options_.program.empty() && !isOver) {
    RunTyped("RUN " + QuoteBasicString(options_.program));
  } else if (!isRestarted_ && !isOver && terminal_.IsAttended()) {
    ShowLine(std::string("Varlenta ") + kVersion);
    const std::string reference = ReferencePath();
    ShowLine("QUIT leaves the prompt" +
             (reference.empty() ? "" : "; reference: " + PathFromHere(reference)));
  }
  RunPrompt();
  End();
  if (restart_) return std::nullopt;
  if (in_.parameters[param::kEndsInsteadOfPrompt] != kEndsAtOnce && !EndRequested())
    terminal_.AwaitReader();
  return in_.exitCode;
}

Session::RestartState Session::StateForRestart() const {
  return {.parameters = in_.parameters,
          .memoryLimit = in_.memory.limit,
          .lineStep = static_cast<const Programs&>(*in_.objects).lineStep,
          .program = restart_->program,
          .debugger = debugger_.StateForRestart(),
          .isRestarted = isRestarted_ || startUp_ == StartUp::kOver,
          .startUp = startUp_ == StartUp::kOver ? StartUp::kFirst : StartUp::kAgain};
}

void Session::RestoreState(const RestartState& kept) {
  isRestarted_ = kept.isRestarted;
  startUp_ = kept.startUp;
  TakeParameters(in_, kept.parameters);
  TakeOverControls(in_);
  in_.memory.limit = kept.memoryLimit;
  ProgramsOf(in_).lineStep = kept.lineStep;
  debuggerBefore_ = kept.debugger;
  options_.parameters.clear();
  options_.folder.clear();
  options_.program = in_.start.program = kept.program;
}

// The start-up program executes START each time it runs, but only one restart is needed. It may
// name a program, which then runs before the prompt, or in place of the program that was to start.
void Session::StartUpAgain(const HostPort::Restart& restart) {
  if (!restart.program.empty()) {
    isRestarted_ |= options_.program.empty();  // the prompt follows the program
    options_.program = in_.start.program = restart.program;
  }
  if (startUp_ == StartUp::kAgain || !restart.whole) return;
  restart_ = restart;
  restart_->program = options_.program;
}

void Session::Start(const HostPort::Restart& restart) {
  if (restart.kilobytes) in_.memory.limit = int64_t{restart.kilobytes} * 1024;
  if (startUp_ != StartUp::kOver) return StartUpAgain(restart);
  if (restart.whole) {
    restart_ = restart;
    return;
  }
  EndProgram(in_);
  ClearVariables(in_);
  in_.objects->ClearProgram();
  if (!restart.program.empty()) in_.debugging->outside = "RUN " + QuoteBasicString(restart.program);
}

void Session::TellOfSlips() {
  const std::vector<std::string> slips = slips_.Take();
  if (slips.empty()) return;
  if (in_.parameters[param::kEndsInsteadOfPrompt]) return TellBelow(slips);
  for (const std::string& slip : slips) ShowLine(slip, true);
}

// Runs a command outside all runs, and then the commands that an inner prompt has left for this
// one.
void Session::RunTyped(std::string line) {
  do {
    in_.pending &= ~kPendingStop;  // everything that had to stop has stopped
    ExecuteCommand(in_, std::exchange(line, ""));
    TellOfSlips();
    line = std::exchange(in_.debugging->outside, "");
  } while (!line.empty());
}

// Runs commands until the interpreter ends or, inside a run, until a command decides how that
// continues.
void Session::RunPrompt(const InnerPrompt* inner) {
  while (!Ends() && !(inner && inner->IsOver())) {
    std::optional<std::string> command = ReadCommand();
    if (!command) return;
    inner ? ExecuteCommand(in_, *command) : RunTyped(*command);
  }
}

// Prompts and messages are only for a user who may give commands. If REDIRECT has replaced this
// user's terminal by that of a client, the redirection ends now, and with it the connection.
// Returns false if a program is reading from that client: then nobody gets the message.
static bool ComeHome(Interpreter& in, Terminal& own) {
  if (MayCommand(in)) return true;
  if (TerminalOf(in).IsReading()) return false;
  EndRedirection(in);
  NoteClient(in);
  own.Resume();
  return true;
}

void Session::PromptComes() {
  ++FindChannel(in_, 0)->texts;
  if (window_) window_->PromptComes();
  if (clientDebugger_) debugger_.Stopped();
}

// Returns nothing at the end of the input. If the user leaves while an interrupted program is
// stopped, the exit status says so.
std::optional<std::string> Session::ReadCommand() {
  std::optional<std::string> command;
  if (ComeHome(in_, terminal_)) {
    PromptComes();
    if (debugLink_) debugLink_->PromptComes();
    command = prompt_.Read();
  }
  if (command && debugLink_) debugLink_->PromptTakes(*command);
  if (command) return command;
  if (wasInterrupted_ && in_.hasStarted) EndByInterrupt();
  EndInterpreter(in_);
  return std::nullopt;
}

// Returns the line, after the program's name if the last stop was in another program. The main
// program's name is omitted.
std::string Session::ShownStop() {
  const std::string& name = in_.level->program->name;
  const std::string called = in_.level->caller ? name : "";
  const bool isOther = std::exchange(stoppedIn_, called) != called;
  const std::string line = ShownLine(in_, *in_.step->line);
  return isOther && !name.empty() ? name + " " + line : line;
}

// Returns true if the program continues. At a terminal, the prompt appears even if the program was
// started from the shell.
bool Session::Stopped(bool byInterrupt) {
  wasInterrupted_ = byInterrupt;
  const bool isHome = ComeHome(in_, terminal_), isAttended = isHome && TerminalOf(in_).IsAttended();
  if (debugLink_ && !isAttended && debugLink_->IsConnected()) return debugLink_->WaitForCommand();
  if (isAttended) {
    in_.parameters[param::kEndsInsteadOfPrompt] = 0;
  } else if (byInterrupt) {
    EndByInterrupt();
    EndInterpreter(in_);
    return false;
  } else if (in_.parameters[param::kEndsInsteadOfPrompt] || !isHome) {
    ReportError(static_cast<int>(Error::Interrupted));
    return false;
  }
  PromptComes();
  if (const std::string line = ShownStop(); !line.empty()) ShowLine(line);
  if (byInterrupt) {  // the program may have been waiting in vain
    slips_.Interrupted();
    TellOfSlips();
  }
  if (!in_.nestedRuns) return false;
  InnerPrompt inner(in_);
  RunPrompt(&inner);
  return inner.IsResumed();
}

// Starts a new line if the cursor isn't at the beginning of one.
void Session::ShowLine(std::string_view text, bool inErrorColour) {
  Terminal& terminal = TerminalOf(in_);
  terminal.BeginLine();
  const Attributes before = terminal.screen().window().attributes;
  if (inErrorColour)
    terminal.Mnemonic(
        MnemonicCode('F', static_cast<char>('0' + in_.parameters[param::kErrorColour])));
  terminal.Write(text);
  terminal.SetLook(before);
  terminal.Mnemonic(MnemonicCode("LF"));
}

// Writes to standard error, below the last screen.
void Session::TellBelow(const std::vector<std::string>& lines) {
  Terminal& terminal = TerminalOf(in_);
  terminal.BeginLine();
  terminal.Flush();
  terminal_.Suspend();
  for (const std::string& line : lines) WriteToStandardError(NameToNative(line) + '\n');
}

// Without a user, errors go to standard error, separate from the program's output, and set the exit
// code.
void Session::Complain(const std::vector<std::string>& lines) {
  TellBelow(lines);
  in_.exitCode = 1;
  if (terminal_.kind() != Terminal::Kind::kWindow || EndRequested()) return;
  // A user who has started the program from the desktop doesn't see standard error.
  ui::Question question{.icon = ui::Question::kError, .title = "Varlenta"};
  for (const std::string& line : lines) question.text += (question.text.empty() ? "" : "\n") + line;
  question.buttons = {"OK"};
  terminal_.dialogs().Ask(question);
  in_.parameters[param::kEndsInsteadOfPrompt] = kEndsAtOnce;
}

// A file's name may contain characters that would be printed as a mnemonic.
static std::string WithoutMnemonics(std::string text) {
  std::ranges::replace_if(
      text, [](char c) { return (c >= 0 && c < ' ' && c != '\n' && c != '\t') || c == 127; }, '?');
  return text;
}

// Logs the error for administrators, even if the user has closed the message.
void Session::LogEnd(const std::vector<std::string>& message) {
  std::string text = LoginName() + ":";
  for (const std::string& line : message) text += ' ' + WithoutMnemonics(line);
  in_.host->Log(text);
}

void Session::ReportError(int error) {
  if (in_.IsRunningProgram()) slips_.Ended();
  const bool endsHere = in_.parameters[param::kEndsInsteadOfPrompt];
  auto [lines, details] =
      ReportOf(in_, error, endsHere ? ErrorReport::kIsLast : ErrorReport::kIsHere);
  if (endsHere && in_.IsRunningProgram()) LogEnd(lines);
  if (endsHere || !ComeHome(in_, terminal_) || !TerminalOf(in_).IsAttended()) {
    lines.insert(lines.end(), details.begin(), details.end());
    // A client shows its windows until the end, and the message below them. A local terminal has
    // already been left.
    if (endsHere && ClientOf(in_)) TerminalChannelOf(in_, *FindChannel(in_, 0))->KeepWindows();
    return Complain(lines);
  }
  PromptComes();
  TerminalOf(in_).Mnemonic(MnemonicCode("RM"));
  for (const std::string& line : lines) ShowLine(WithoutMnemonics(line));
  for (const std::string& detail : details) ShowLine(WithoutMnemonics(detail), true);
}

// Only a service without a terminal reports it. The user of a client sees the error of the calling
// program.
void Session::ReportFailedCall(int error) {
  if (terminal_.kind() != Terminal::Kind::kHidden) return;
  auto [lines, details] = ReportOf(in_, error, ErrorReport::kHasEndedProgram);
  lines.insert(lines.end(), details.begin(), details.end());
  // A value that the partner has sent must not look like another message.
  for (std::string& line : lines)
    std::ranges::replace_if(
        line, [](char c) { return (c >= 0 && c < ' ') || c == '\x7F'; }, ' ');
  TellBelow(lines);
}

}  // namespace vlt
