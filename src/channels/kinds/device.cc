// Devices: serial ports (COM1), printers (LPT1), anything with a name in /dev, and links to them.
//
// The settings file says which device a port is, and how a serial one is set if OPEN has no OPT=:
//
//   [ports]
//   COM1=/dev/ttyUSB0
//   COM1:=19200,N,8,1,X
//   LPT1=/dev/usb/lp0
//   SCALES=/dev/ttyS2
//
// Text is sent when its statement ends. A read takes a line, which ends with CR, LF or both. SIZ= takes at most that
// many bytes; if it is negative, exactly that many, line ends included.
#include "platform/device.h"

#include <algorithm>

#include "base/text.h"
#include "channels/channels.h"
#include "channels/kinds/device.h"
#include "channels/kinds/kinds.h"
#include "channels/side_effects.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/text_channel.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "platform/folder.h"
#include "platform/ini_file.h"
#include "platform/path.h"

namespace vlt {
namespace {

constexpr int kDefaultBuffer = 512;
constexpr size_t kLookEvery = 4096;  // bytes of a line without an end, between two checks
constexpr int kDefaultLinkBuffer = 256;
constexpr int kPrinterPatience = 3000;  // hundredths of a second, as all times here
constexpr int kRetryDelay = 1000;
constexpr int kRetryPatience = 200;
constexpr int kUsualBreak = 25;
constexpr int kDrainPatience = 300;
constexpr int kNoLimit = -1;

constexpr std::string_view kSection = "ports";

}  // namespace

const IniFile& DeviceSettings(Interpreter& in) {
  std::optional<IniFile>& settings = StateOf(in).settings;
  if (!settings) settings.emplace(in.start.settingsFile);
  return *settings;
}

namespace {

std::string PortName(std::string_view path) {
  return MapBytes(TrimRight(FileNamePart(path), ':'), kUpperCase);
}

// A wait for a device. It ends on a timeout, or if somebody interrupts it.
class DeviceWait {
 public:
  DeviceWait(Interpreter& in, int hundredths) : in_(in) { Restart(hundredths); }

  void Restart(int hundredths) { end_ = hundredths < 0 ? INT64_MAX : Now() + hundredths * 10; }
  bool IsOver() const { return Now() >= end_; }

  // The statement is retried when the interrupt has been served.
  void ForInput(const Device& device) const {
    const int64_t left = end_ == INT64_MAX ? kNoLimit : std::max<int64_t>(end_ - Now() + 9, 0) / 10;
    WaitForDescriptor(in_, {device.Descriptor(), true}, static_cast<int>(left));
    if (TakeSignals(in_)) RaiseError(in_, Error::Interrupted);
  }
  // Rests for a moment. Text that has been sent in part can't be sent again, so the program gets an error if it is
  // interrupted.
  void Rest() const {
    in_.host->Wait(1);
    if (!SignalPending()) return;
    ClearInterrupt();
    TakeSignals(in_);
    RaiseError(in_, Error::Interrupted);
  }

 private:
  int64_t Now() const { return in_.host->waitPoint().Now(); }

  Interpreter& in_;
  int64_t end_ = 0;
};

// Returns how much of a text has been sent already: all of `sent`, or the lines that are still the same.
size_t SameStart(std::string_view sent, std::string_view text) {
  if (text.starts_with(sent)) return sent.size();
  const auto [end, other] = std::ranges::mismatch(sent, text);
  return sent.substr(0, static_cast<size_t>(end - sent.begin())).rfind('\n') + 1;
}

class DeviceChannel : public TextChannel {
 public:
  DeviceChannel(Interpreter& i, const ChannelKind& k, std::unique_ptr<Device> device,
                bool isPrinter, int size)
      : TextChannel(i, k), device_(std::move(device)), isPrinter_(isPrinter) {
    recordSize = bufferSize = size;
    exclusive = true;
  }

  Answer Read(const Request& request, std::string_view& record) override {
    if (Is(kDeviceLinkKind)) Refuse();
    const DeviceWait wait(in, request.timeLimit);
    const size_t limit = static_cast<size_t>(request.size          ? std::abs(request.size)
                                             : request.input.limit ? request.input.limit
                                                                   : kTextLimit);
    const bool plainBytes = request.size < 0;
    line_.erase(0, std::exchange(taken_, 0));
    // Bytes that have come before a timeout or an error stay for the next read.
    while (line_.size() < limit) {
      if (!device_) Refuse(Error::Channel);  // program code has closed it while this waited
      const int byte = device_->ReadByte();
      if (byte == Device::kNothing) {
        if (wait.IsOver()) RaiseBusy(in);
        wait.ForInput(*device_);
      } else if (byte == Device::kLineError) {
        Refuse(Error::Cancelled);
      } else if (byte < 0) {
        if (line_.empty()) return Answer::kEnd;
        break;
      } else if (std::exchange(afterReturn_, false) && byte == '\n' && !plainBytes) {
        continue;
      } else if (!plainBytes && (byte == '\r' || byte == '\n')) {
        afterReturn_ = byte == '\r';
        break;
      } else {
        line_ += static_cast<char>(byte);
        if (line_.size() % kLookEvery == 0) CheckLongRead(in, line_.size());
      }
    }
    taken_ = std::min(line_.size(), limit);
    record = std::string_view(line_).substr(0, taken_);
    return Answer::kDone;
  }

  Answer Write(const Request&, std::string_view record) override {
    Send(record);
    return Answer::kDone;
  }

  Answer MoveToIndex(const Request&) override { return Answer::kDone; }  // see Send
  Answer Index(const Request&, vlt::Number& index) override {
    if (Is(kDeviceLinkKind)) Refuse();
    index = 0;
    return Answer::kDone;
  }
  void Purge(const Request&) override {}
  void EndInput() override {
    Mnemonic(MnemonicCode("LF"));
    EndText(CurrentRequest(in));
  }
  void EndText(const Request& request) override {
    TextChannel::EndText(request);
    if (!printed_.empty()) Send(std::exchange(printed_, {}));
  }

  std::unique_ptr<Device> TakeDevice() { return std::move(device_); }

  void Close() override {
    DeviceWait wait(in, kDrainPatience);
    for (size_t queued = device_->Queued(); queued > 0 && !wait.IsOver();) {
      const bool isInterrupted = CatchError(in, [&] { wait.Rest(); }).has_value();
      if (!device_) return;  // an event has closed it
      if (isInterrupted) break;
      const size_t now = device_->Queued();
      if (now != queued) wait.Restart(kDrainPatience);
      queued = now;
    }
    device_.reset();
  }

 protected:
  void EndLine(std::string_view text) override { PutPart(std::string(text) + "\r\n"); }

  // A link to a device that is connected to a terminal: two mnemonics of its own switch that device on and off.
  void PutPart(std::string_view text) override {
    if (!Is(kDeviceLinkKind)) return void(printed_ += text);
    auto definition = [this](uint16_t code) {
      const MnemonicDefinition* found = FindDefinition(code);
      return found ? found->text : std::string();
    };
    printed_.append(definition(MnemonicCode("PS"))).append(text);
    printed_ += definition(MnemonicCode("PE"));
  }

 private:
  // If a statement fails here and is retried, it sends only the rest, unless something else has been sent since. If the
  // program continues elsewhere, the next text is sent from its start.
  //
  // With IND=, a port gets a break instead of the text, as long as TIM= says.
  void Send(std::string_view text) {
    const Request& request = CurrentRequest(in);
    const bool isOurs = request.channel == this;
    int limit = isOurs ? request.timeLimit : kNoLimit;
    if (limit < 0 && in.parameters[param::kDeviceTimeLimit])
      limit = in.parameters[param::kDeviceTimeLimit] * 100;
    if (isOurs && request.by == RecordBy::kIndex && device_->IsPort()) return SendBreak(limit);
    if (isPrinter_) {
      if (limit < 0) limit = kPrinterPatience;
      limit += static_cast<int>(text.size()) * in.parameters[param::kCharacterTimeLimit] / 10;
    }
    SideEffects& sideEffects = SideEffectsOf(in);
    const bool runsAgain = unfinished_ && sideEffects.Earlier(in, SideEffect::kSent) == unfinished_;
    if (!runsAgain) unfinished_ = nullptr;
    sent_.resize(runsAgain ? SameStart(sent_, text) : 0);
    text.remove_prefix(sent_.size());
    in.host->waitPoint().SaveFirst();
    for (DeviceWait wait(in, limit); !text.empty();) {
      if (!device_) Refuse(Error::Channel);
      std::optional<size_t> sent;
      try {
        sent = device_->Write(text);
        const std::string_view part = text.substr(0, *sent);
        // The time limit is for each line. On a printer it begins again whenever the printer takes something.
        if (part.find('\n') != part.npos || (isPrinter_ && !part.empty())) wait.Restart(limit);
        sent_ += part;
        text.remove_prefix(*sent);
      } catch (const OsError&) {
      }
      if (!text.empty() && !unfinished_)
        unfinished_ = sideEffects.Add(in, SideEffect::kSent, {}, {});
      const bool isLate = !text.empty() && wait.IsOver();
      if (isLate && !isPrinter_) RaiseBusy(in);
      if (!sent || isLate) {
        AskForRetry();
        wait.Restart(isPrinter_ ? kRetryPatience : limit);
      } else if (*sent == 0 || device_->IsPort()) {
        if (!text.empty()) wait.Rest();
      }
    }
  }

  void SendBreak(int hundredths) {
    device_->SetBreak(true);
    std::optional<Error> stopped = CatchError(in, [&] {
      for (DeviceWait wait(in, hundredths < 0 ? kUsualBreak : hundredths); !wait.IsOver();)
        wait.Rest();
    });
    if (!device_) Refuse(Error::Channel);  // an event has closed it, and with it the break
    device_->SetBreak(false);
    if (stopped) RaiseError(in, *stopped);
  }

  void AskForRetry() {
    const int setting = DeviceSettings(in).Number("Config", "RetryDeviceError");
    BoxContents box{.caption = "Device Error",
                    .text = "Error writing to device " + std::string(FileNamePart(path)) +
                            ".\r\nSystem will retry in 10 seconds",
                    .buttons = BoxButtons::kRetryCancel,
                    .timeLimit = kRetryDelay};
    if (setting && in.host->ShowBox(box)) return DeviceWait(in, kNoLimit).Rest();
    if (setting & 2) in.interrupts = 1;
    Refuse(Error::NotReady);
  }

  std::unique_ptr<Device> device_;
  const bool isPrinter_;
  std::string line_;
  size_t taken_ = 0;          // of the line, by the last read
  bool afterReturn_ = false;  // a line feed that belongs to it may follow
  std::string printed_;       // by the running statement
  std::string sent_;          // of the last text,
  SideEffectPtr unfinished_;  // whose statement has not ended here
};

// Opens the device file of a port.
File OpenPort(Interpreter& in, const std::string& name, bool isPrinter) {
  std::string usual;
  if (IsPortName(name))
    usual =
        (isPrinter ? "/dev/usb/lp" : "/dev/ttyS") + std::to_string(std::stoi(name.substr(3)) - 1);
  const std::string device = DeviceSettings(in).Text(kSection, name, usual);
  try {
    return File::Open(device, Access::kReadWrite, Sharing::kExclusive);
  } catch (const OsError& error) {
    in.errors.systemError = error.number;
    if (isPrinter)
      RaiseErrorWithHint(
          in, Error::NoFile,
          error.number == kOsBusy
              ? name + " is in use by another program or channel"
              : name + " is " + device + ", unless the settings file names another device");
    if (error.number == kOsBusy)
      RaiseErrorWithSystemText(in, Error::Busy, "IE_OPEN Device already open");
    if (error.number == kOsInputOutput)
      RaiseErrorWithSystemText(in, Error::Channel, "IE_HARDWARE Hardware not available/in use");
    RaiseErrorWithSystemText(in, Error::NoFile, "IE_BADID Invalid/unsupported device I.D.");
  }
}

std::unique_ptr<Device> OpenSerialPort(Interpreter& in, const Opening& opening, File file,
                                       std::string_view name) {
  std::string text = opening.options;
  if (text.empty()) text = DeviceSettings(in).Text(kSection, std::string(name) + ':', "96,N,8,1");
  std::optional<PortSettings> settings = ParsePortSettings(text);
  if (!settings)
    RaiseErrorWithSystemText(in, Error::NotAllowed,
                             "Error: Missing/Invalid Device Control information");
  try {
    return std::make_unique<Device>(std::move(file), settings);
  } catch (const OsError&) {
    RaiseError(in, Error::NotAllowed);
  }
}

std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  const std::string port = opening.file ? std::string() : PortName(opening.path);
  // LPT1=*windev*;Office
  if (const std::string other = port.empty() ? "" : DeviceSettings(in).Text(kSection, port, "");
      other.starts_with('*')) {
    opening.path = other;
    return nullptr;
  }
  const bool isPrinter = port.starts_with("LPT");
  File file = port.empty() ? std::move(opening.file) : OpenPort(in, port, isPrinter);
  std::unique_ptr<Device> device = !isPrinter && Device::HasSettings(file)
                                       ? OpenSerialPort(in, opening, std::move(file), port)
                                       : std::make_unique<Device>(std::move(file));
  const int usual = opening.kind == &kDeviceLinkKind ? kDefaultLinkBuffer : kDefaultBuffer;
  return std::make_unique<DeviceChannel>(in, *opening.kind, std::move(device), isPrinter,
                                         opening.request.size > 0 ? opening.request.size : usual);
}

}  // namespace

// With a folder before its name, a file is a file, whatever its sender calls it. But no file in the current folder
// replaces a port that the settings name.
bool IsDeviceName(Interpreter& in, std::string_view path) {
  const std::string_view name = FileNamePart(path);
  const bool isPort =
      IsPortName(name) || (!name.ends_with(':') && DeviceSettings(in).Find(kSection, name));
  if (!isPort || FullPath(path) == FullPath(name)) return isPort;
  const std::optional<FileInfo> file = FindFile(path);
  return !file || file->kind != FileKind::kFile;
}

std::unique_ptr<Device> TakeDevice(Channel& channel) {
  auto* device = dynamic_cast<DeviceChannel*>(&channel);
  return device && channel.Is(kTerminalKind) ? device->TakeDevice() : nullptr;
}

constinit const ChannelKind kTerminalKind = {.takesName = IsDeviceName,
                                             .open = Open,
                                             .code = {15, 15, '*'},
                                             .takesNegativeSize = true,
                                             .takesTimeLimit = true,
                                             .isDevice = true,
                                             .hasPage = true};
constinit const ChannelKind kDeviceLinkKind = {.open = Open, .code = {5, 15, 'A'}, .hasPage = true};

}  // namespace vlt
