#include "platform/process.h"

#include <fcntl.h>
#include <pwd.h>
#include <signal.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstdlib>

#include "base/characters.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/signals.h"
#include "platform/wait.h"

namespace vlt {
namespace {

// Exit codes of a shell for a command that it may not execute, or can't find.
constexpr int kShellMayNotStart = 126;
constexpr int kShellFindsNothing = 127;

// Settings for another program: it doesn't inherit our handling of signals.
class SpawnSettings {
 public:
  explicit SpawnSettings(int moreFlags = 0) {
    posix_spawnattr_init(&attributes);
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);
    sigaddset(&signals, SIGPIPE);
    sigaddset(&signals, SIGXFSZ);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    posix_spawnattr_setflags(&attributes, static_cast<short>(POSIX_SPAWN_SETSIGMASK |
                                                             POSIX_SPAWN_SETSIGDEF | moreFlags));
    posix_spawn_file_actions_init(&files);
  }
  ~SpawnSettings() {
    posix_spawn_file_actions_destroy(&files);
    posix_spawnattr_destroy(&attributes);
  }
  SpawnSettings(const SpawnSettings&) = delete;

  pid_t Spawn(const char* const* words) {
    pid_t process = 0;
    const int error =
        posix_spawnp(&process, words[0], &files, &attributes, const_cast<char**>(words), environ);
    if (error != 0) FailOs(error);
    return process;
  }

  posix_spawnattr_t attributes;
  posix_spawn_file_actions_t files;
};

std::vector<const char*> Pointers(const std::vector<std::string>& words) {
  std::vector<const char*> pointers;
  for (const std::string& word : words) pointers.push_back(word.c_str());
  pointers.push_back(nullptr);
  return pointers;
}

int OpenProcess(pid_t process) {
  return static_cast<int>(syscall(SYS_pidfd_open, process, 0));
}

pid_t Spawn(std::string_view line, bool detached, int output = -1) {
  const char* shell = std::getenv("SHELL");
  if (!shell || !*shell) shell = "/bin/sh";
  std::string command = NameToNative(line);
  const char* arguments[] = {shell, command.empty() ? nullptr : "-c", command.c_str(), nullptr};
  SpawnSettings settings(detached ? POSIX_SPAWN_SETSID : 0);
  for (int stream = 0; detached && stream <= 2; ++stream)
    posix_spawn_file_actions_addopen(&settings.files, stream, "/dev/null", O_RDWR, 0);
  if (output >= 0) {
    posix_spawn_file_actions_addopen(&settings.files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    for (int stream : {STDOUT_FILENO, STDERR_FILENO})
      posix_spawn_file_actions_adddup2(&settings.files, output, stream);
  }
  return settings.Spawn(arguments);
}

int WaitForEnd(pid_t process) {
  int status = 0;
  while (waitpid(process, &status, 0) < 0 && errno == EINTR) continue;
  return WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
}

// Collects the processes that have ended since. Otherwise they would stay in the system's table (as
// zombies) for as long as this process runs.
void Leave(pid_t process) {
  static std::vector<pid_t> left;
  std::erase_if(left, HasEnded);
  left.push_back(process);
}

}  // namespace

static int AwaitCommand(const CommandUse& use, WaitPoint& wait) {
  int descriptor = OpenProcess(use.process);
  if (descriptor >= 0) {
    bool ended = false;
    int watch = wait.OnReadable(descriptor, [&] { ended = true; });
    wait.Until([&] { return ended || (use.isLeft && use.isLeft()); });
    wait.Forget(watch);
    close(descriptor);
    if (!ended) return Leave(use.process), 0;
  }
  const int status = WaitForEnd(use.process);
  if (status == kShellFindsNothing) throw OsError(kOsNotFound);
  if (status == kShellMayNotStart) throw OsError(kOsBusy);
  return status;
}

int RunCommand(std::string_view line, WaitPoint& wait, CommandUse& use) {
  if (!use.onOutput) {
    InterruptsIgnored theirs;
    use.process = Spawn(line, false);
    return AwaitCommand(use, wait);
  }
  struct Pipe {
    int ends[2];
    Pipe() {
      if (pipe2(ends, O_CLOEXEC) != 0) FailOs();
      fcntl(ends[0], F_SETFL, O_NONBLOCK);
    }
    ~Pipe() {
      for (int end : ends) close(end);
    }
  } output;
  const auto take = [&] {
    char bytes[4096];
    for (ssize_t count; (count = read(output.ends[0], bytes, sizeof bytes)) > 0;)
      use.onOutput({bytes, static_cast<size_t>(count)});
  };
  struct Watch {
    WaitPoint& wait;
    int number;
    ~Watch() { wait.Forget(number); }
  } watch{wait, wait.OnReadable(output.ends[0], take)};
  use.process = Spawn(line, false, output.ends[1]);
  const int status = AwaitCommand(use, wait);
  take();
  return status;
}

int StartProgram(const std::vector<std::string>& words, int input, int output, int errors) {
  SpawnSettings settings;
  if (input >= 0) posix_spawn_file_actions_adddup2(&settings.files, input, STDIN_FILENO);
  if (output >= 0) posix_spawn_file_actions_adddup2(&settings.files, output, STDOUT_FILENO);
  if (errors >= 0) posix_spawn_file_actions_adddup2(&settings.files, errors, STDERR_FILENO);
  // Ignored signals stay ignored in the new program.
  struct Ignored {
    explicit Ignored(int number) : signal(number) {
      struct sigaction action = {};
      action.sa_handler = SIG_IGN;
      sigaction(signal, &action, &before);
    }
    ~Ignored() { sigaction(signal, &before, nullptr); }
    const int signal;
    struct sigaction before = {};
  } interrupt(SIGINT), stop(SIGTSTP);
  return settings.Spawn(Pointers(words).data());
}

int ForkProcess() {
  const pid_t process = fork();
  if (process < 0) FailOs();
  if (process == 0) ::signal(SIGINT, SIG_IGN);
  return process;
}

int EndOfProgram(int process, int patience) {
  constexpr int kLook = 10'000;  // microseconds
  siginfo_t state = {};
  const auto hasEnded = [&] {
    return waitid(P_PID, static_cast<id_t>(process), &state, WEXITED | WNOHANG | WNOWAIT) != 0 ||
           state.si_pid != 0;
  };
  for (const int64_t end = Ticks() + patience; patience >= 0 && !hasEnded(); usleep(kLook)) {
    if (Ticks() < end) continue;
    AskToEnd(process);
    break;
  }
  return WaitForEnd(process);
}
bool HasEnded(int process) {
  return waitpid(process, nullptr, WNOHANG) != 0;
}
void AskToEnd(int process) {
  kill(process, SIGTERM);
}

// Returns true if a command doesn't exist: nobody waits for the shell, so its error would be lost.
// A line that doesn't begin with a plain word is left to the shell.
static bool IsMissing(std::string_view line) {
  const std::string_view word = line.substr(0, line.find(' '));
  const auto isPlain = [](char c) {
    return IsLetter(c) || IsDigit(c) || std::string_view("._-+/").find(c) != std::string_view::npos;
  };
  if (word.empty() || !std::ranges::all_of(word, isPlain)) return false;
  return WaitForEnd(SpawnSettings().Spawn(
             Pointers({"sh", "-c", "command -v \"$0\" >/dev/null", std::string(word)}).data())) !=
         0;
}

int StartCommand(std::string_view line) {
  if (IsMissing(line)) throw OsError(kOsNotFound);
  const pid_t process = Spawn(line, true);
  Leave(process);
  return process;
}

StartedProgram::StartedProgram(const std::vector<std::string>& words) {
  SpawnSettings settings(POSIX_SPAWN_SETSID);
  for (int stream = 0; stream <= 2; ++stream)
    posix_spawn_file_actions_addopen(&settings.files, stream, "/dev/null", O_RDWR, 0);
  process_ = settings.Spawn(Pointers(words).data());
  descriptor_ = OpenProcess(process_);
}

StartedProgram::~StartedProgram() {
  if (descriptor_ >= 0) close(descriptor_);
  Leave(process_);
}

void StartedProgram::End() {
  kill(process_, SIGTERM);
}

bool IsProgramFile(std::string_view name) {
  return access(NativePath(name).c_str(), X_OK) == 0;
}

void OpenByDesktop(std::string_view fileOrAddress) {
  StartedProgram opener({"xdg-open", NameToNative(fileOrAddress)});
}

int ProcessId() {
  return getpid();
}

std::string ProgramPath() {
  char path[PATH_MAX];
  ssize_t length = readlink("/proc/self/exe", path, sizeof path);
  if (length < 0) FailOs();
  return NameFromNative({path, static_cast<size_t>(length)});
}

std::string HostName() {
  char name[HOST_NAME_MAX + 1] = "";
  gethostname(name, HOST_NAME_MAX);
  return name;
}

int64_t ProcessSize() {
  const int file = open("/proc/self/statm", O_RDONLY | O_CLOEXEC);
  if (file < 0) return 0;
  char text[128] = {};
  const ssize_t length = read(file, text, sizeof text - 1);
  close(file);
  if (length <= 0) return 0;
  // The file begins with the size of the address space, then the part that is in memory, both in pages.
  long long pages = 0;
  std::sscanf(text, "%*d %lld", &pages);
  return pages * sysconf(_SC_PAGESIZE);
}

std::string LoginName() {
  char buffer[4096];
  passwd entry, *found = nullptr;
  getpwuid_r(getuid(), &entry, buffer, sizeof buffer, &found);
  return found ? NameFromNative(entry.pw_name) : HostName();
}

std::string HomeOf(const std::string& user) {
  char buffer[4096];
  passwd entry, *found = nullptr;
  getpwnam_r(NameToNative(user).c_str(), &entry, buffer, sizeof buffer, &found);
  return found ? NameFromNative(entry.pw_dir) : "";
}

std::vector<std::string> Environment() {
  std::vector<std::string> all;
  for (char** entry = environ; entry && *entry; ++entry) all.push_back(NameFromNative(*entry));
  return all;
}

std::optional<std::string> EnvironmentValue(std::string_view name) {
  const char* value = std::getenv(NameToNative(name).c_str());
  if (!value) return std::nullopt;
  return NameFromNative(value);
}

void SetEnvironmentValue(std::string_view name, std::string_view value) {
  if (setenv(NameToNative(name).c_str(), NameToNative(value).c_str(), 1) != 0) FailOs();
  tzset();  // in case it was TZ
}

void ForgetEnvironmentValue(std::string_view name) {
  if (unsetenv(NameToNative(name).c_str()) != 0) FailOs();
  tzset();
}

}  // namespace vlt
