// Opening: from a name to a channel of the right kind.
//
// Names such as "[odb]...", "*memory*" and COM1 are no files. The kind of a file shows in its first bytes:
//
//   0-3    "[Vlt"
//   4-7    the kind: "key]" "ky2]" "ind]" "prg]" "vdf]", or a link: "lnk]" to another file, "dev]"
//          and "apr]" to a device
//   8-67   of a link: the name that it stands for, filled with blanks
//   68-79  of a link: the type of the device
//
// A text file may begin like a link, too, and may come from an untrusted source. So a link acts only if somebody on
// this machine has allowed that, by an x among its permissions.
//
// Key files of other systems are also recognised by their first bytes. Everything else is a text file.
#include <algorithm>

#include "base/text.h"
#include "builtins/program/calls.h"
#include "builtins/program/program_files.h"
#include "channels/field_list.h"
#include "channels/journal.h"
#include "channels/kinds/kinds.h"
#include "channels/mistaken_name.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/trace.h"
#include "channels/trigger.h"
#include "core/file_names.h"
#include "core/parameter_names.h"
#include "core/parts.h"
#include "core/ports.h"
#include "platform/followed_links.h"
#include "platform/native_mark.h"
#include "platform/path.h"
#include "platform/wait.h"

namespace vlt {
namespace {

constexpr size_t kHeaderSize = 256;
constexpr int kMostLinks = 11;
constexpr size_t kShortName = 12;
constexpr int kPatience = 100;  // milliseconds
constexpr std::string_view kFile = "FILE=";
constexpr int kCannotRead = 9;  // the system's number for a file open only for writing

// An attempt to open a name at one place.
class Opener {
 public:
  Opener(Interpreter& in, const Request& request, OpenMode mode, std::string path,
         std::string options)
      : in_(in),
        mode_(mode),
        opening_{.request = request, .path = std::move(path), .options = std::move(options)} {
    opening_.separator = request.separator;
    opening_.readOnly = mode.readOnly;
    opening_.forLoad = mode.forLoad;
    opening_.exclusive = mode.exclusive;
    opening_.purge = mode.purge;
    opening_.links = mode.links;
  }

  // Returns null if there is no such file.
  std::unique_ptr<Channel> Open() {
    std::unique_ptr<Channel> channel;
    for (std::string tried; !channel; ++links_) {
      if (opening_.path == tried) return nullptr;
      opening_.kind = &kSerialKind;
      if (!FindKind()) return nullptr;
      if (!opening_.kind->open) RaiseError(in_, Error::NotAvailable);
      if (mode_.purge && opening_.file && opening_.file.ReadOnly()) RefuseWriting();
      tried = opening_.path;
      channel = opening_.kind->open(in_, opening_);
    }
    const ChannelKind& kind = channel->kind;
    channel->path = kind.Shown(opening_.path);
    channel->openOptions = kind.Shown(opening_.options);
    channel->separator = opening_.separator;
    channel->deviceType = deviceType_;
    channel->deviceLink = deviceLink_;
    channel->exclusive |= opening_.exclusive;
    channel->readOnly |= opening_.readOnly;
    channel->mayNotWrite = mayNotWrite_;
    channel->writeOnly = writeOnly_;
    return channel;
  }

 private:
  bool FindKind() {
    for (;; ++links_) {
      if (links_ > kMostLinks) RaiseError(in_, Error::FileName);
      if (FindNamedKind()) return true;
      auto info = FindFile(opening_.path);
      if (!info) {
        TraceFailure(kOsNotFound, " opening file ");
        TraceFailure(kOsNotFound, " on stat() of file ");
        return false;
      }
      opening_.path = FullPath(opening_.path);  // "[1] x" is only a name that looks special
      if (info->kind == FileKind::kFolder) {
        opening_.kind = &kDirectoryKind;
        opening_.readOnly = true;
        return true;
      }
      if (info->kind == FileKind::kCharacterDevice) {
        SetPlainKind(kTerminalKind);
        if (opening_.request.open.recordSize) opening_.kind = &kFixedRecordKind;
        opening_.exclusive = true;
        OpenTheFile();
        return true;
      }
      // A plain OPEN of a pipe reads it, until the last process that writes there has closed it.
      if (info->kind == FileKind::kPipe) {
        SetPlainKind(kTerminalKind);
        opening_.readOnly |= !opening_.exclusive;
        OpenTheFile();
        return true;
      }
      OpenTheFile();
      if (opening_.request.open.recordSize) {
        opening_.kind = &kFixedRecordKind;
        return true;
      }
      if (info->kind != FileKind::kFile || !ReadHeader()) return true;
      FollowLink();
    }
  }

  bool FindNamedKind() {
    const ChannelKind* kind = KindOfName(in_, opening_.path);
    if (!kind) return false;
    if (kind == &kTerminalKind) {
      SetPlainKind(*kind);
      return true;
    }
    if (opening_.request.open.recordSize && !kind->takesRecordSize)
      RaiseError(in_, Error::FileType);
    opening_.kind = kind;
    return true;
  }

  // A file or device behind a device link is still used through that link.
  void SetPlainKind(const ChannelKind& kind) {
    if (opening_.kind != &kDeviceLinkKind) opening_.kind = &kind;
  }

  // A program that wants a file for itself often misses it by a moment. So this tries again for a moment, even if the
  // statement itself doesn't wait (RETRY=0).
  void OpenTheFile() {
    std::optional<OsError> refusal;
    in_.host->waitPoint().Retry(
        [&] { return !(refusal = TryToOpen()) || refusal->number != kOsBusy; },
        opening_.exclusive ? kPatience : 0);
    if (refusal) {
      TraceFailure(refusal->number, " opening file ");
      if (mode_.readOnly && CanOnlyBeWritten()) RaiseError(in_, Error::NotAllowed);
      throw *refusal;
    }
    if (!opening_.file.ReadOnly()) return;
    mayNotWrite_ |= !opening_.readOnly;
    opening_.readOnly = true;
  }

  [[noreturn]] void RefuseWriting() {
    if (linkRefusal_) throw *linkRefusal_;
    RequireWritableByLinks(opening_.path);
    RaiseError(in_, Error::NotAllowed);
  }

  std::optional<OsError> TryToOpen() {
    try {
      opening_.file =
          File::Open(opening_.path, opening_.readOnly ? Access::kRead : Access::kReadWrite,
                     opening_.exclusive ? Sharing::kExclusive : Sharing::kShared, mode_.links);
      return std::nullopt;
    } catch (const OsError& error) {
      return error;
    }
  }

  bool CanOnlyBeWritten() const {
    try {
      return static_cast<bool>(
          File::Open(opening_.path, Access::kReadWrite, Sharing::kShared, mode_.links));
    } catch (const OsError&) {
      return false;
    }
  }

  void TraceFailure(int number, std::string_view where) {
    if (!Traces(in_, kTraceRecords)) return;
    TracePath(in_, "System Error #" + std::to_string(number) + std::string(where), opening_.path);
  }

  // Returns true if the header is that of a link that acts. Otherwise the kind is known now.
  bool ReadHeader() {
    try {
      opening_.header = opening_.file.Read(0, kHeaderSize);
    } catch (const OsError& error) {
      if (error.number != kCannotRead) throw;
      writeOnly_ = true;
    }
    std::string_view header = opening_.header;
    const bool native = header.size() == kHeaderSize && header.starts_with(in_.fileNames.magic);
    std::string_view tag = native ? header.substr(4, 4) : std::string_view();
    SetPlainKind(kSerialKind);
    if (tag == "lnk]" || tag == "dev]" || tag == "apr]") {
      if (!LinkActs()) return false;
      deviceLink_ |= tag != "lnk]";
      if (tag == "apr]") opening_.kind = &kDeviceLinkKind;
      return true;
    }
    const auto& kinds = StateOf(in_).kinds;
    auto known = std::ranges::find(kinds, tag, &ChannelKind::mark);
    if (native && known != kinds.end()) opening_.kind = *known;
    if (header.size() == kHeaderSize && !native) RefuseForeignFile();
    return false;
  }

  // Refuses key files of other systems. As text files, they would take records that ruin them.
  void RefuseForeignFile() {
    std::string_view header = opening_.header;
    constexpr size_t kVersion = 7;
    const bool isIndex = header.starts_with("\xFE\x53") && EndsIgnoringCase(opening_.path, ".idx");
    const bool isKeyed =
        header.starts_with("<<bbx>>") && (header[kVersion] == 2 || header[kVersion] == 6);
    if (isIndex || isKeyed) RaiseError(in_, Error::NotAvailable);
  }

  // Returns false if the file is a text. A file that neither acts nor ends as every text does may be an old link: it
  // must not take the records that are meant for its target.
  bool LinkActs() {
    if (mode_.links == Links::kRefused) RaiseError(in_, Error::Access);
    const File& file = opening_.file;
    if (MayAct(file.Descriptor())) return true;
    if (file.Read(file.Size() - 1, 1) == "\n") return false;
    RefuseSaying("a link to " + LinkTarget() + ", which works only after chmod +x");
  }

  std::string LinkTarget() const {
    return std::string(TrimRight(std::string_view(opening_.header).substr(8, 60)));
  }

  [[noreturn]] void RefuseSaying(const std::string& reason) {
    RaiseErrorWithHint(in_, Error::NotAllowed, PathFromHere(opening_.path) + ": " + reason);
  }

  void FollowLink() {
    std::string_view type = TrimRight(std::string_view(opening_.header).substr(68, kShortName));
    if (!type.empty()) deviceType_ = type;
    std::string target = LinkTarget();
    const ChannelKind* const kind = KindOfName(in_, target);
    if (kind == &kUserLibraryKind) RefuseSaying("a link cannot lead to a library");
    if (kind && kind->choosesCode && kind->choosesCode(target) && OthersMayWrite(opening_.file))
      RefuseSaying("a link with CONNECT= works only if no other user may write it");
    if (target.empty()) RaiseError(in_, Error::FileName);
    const File link = std::move(opening_.file);
    opening_.readOnly = mode_.readOnly;  // whatever this user may do with the link
    mayNotWrite_ = false;
    if (target == "*") {
      // The terminal's own device; the console goes by another name here.
      opening_.path = FindChannel(in_, 0)->path;
      if (opening_.path.empty() || opening_.path == "CON") opening_.path = "/dev/tty";
      return;
    }
    if (target[0] == '*' && !in_.fileNames.libraryFolder.empty()) {
      std::string path = in_.fileNames.libraryFolder + "/_" + target.substr(1);
      if (FindFile(path)) target = path;
    }
    const bool special = target[0] == '[' || target[0] == '*';
    opening_.path = special ? target : FullPath(target);
    LimitAccess(link);
  }

  // Nobody gets access to a file by writing a link to it.
  void LimitAccess(const File& link) {
    if (KindOfName(in_, opening_.path)) {
      std::string_view rest = opening_.path;
      rest.remove_prefix(rest.find('*', 1) + 1);  // "*pdf*FILE=x" names a file, too
      while (!rest.empty())
        if (const std::string_view option = TakePart(rest, ";"); BeginsIgnoringCase(option, kFile))
          RequireWritableByLinkFile(link, PlaceOf(option.substr(kFile.size())));
      return;
    }
    linkRefusal_ = RequireReadableByLinkFile(link, opening_.path);
    mayNotWrite_ = linkRefusal_ && !opening_.readOnly;
    opening_.readOnly |= mayNotWrite_;
  }

  // Returns where a device finds or creates the file that its options name.
  std::string PlaceOf(std::string_view name) const {
    FileName places(in_, name);
    while (places.Next())
      if (FindFile(places.Path())) return places.Path();
    places.RestartForCreation();
    places.Next();
    return places.Path();
  }

  Interpreter& in_;
  const OpenMode mode_;
  Opening opening_;
  std::string deviceType_;
  std::optional<OsError> linkRefusal_;  // to write what the last link leads to
  bool deviceLink_ = false;
  int links_ = 0;
  bool writeOnly_ = false;
  bool mayNotWrite_ = false;
};

void TakeRequest(Channel& channel, const Request& request) {
  channel.number = request.number;
  channel.recordName = request.recordName;
  if (request.open.layout == OpenOptions::Layout::kGiven)
    channel.fieldList = std::make_shared<StoredFieldList>(request.open.layoutItems);
}

// IOL=* and IOL=^: selects one of the lists that the file itself has.
void ChooseOwnList(Interpreter& in, Channel& channel, OpenOptions::Layout layout) {
  if (layout != OpenOptions::Layout::kOwn && layout != OpenOptions::Layout::kOther) return;
  channel.fieldList = layout == OpenOptions::Layout::kOwn ? channel.ownList : channel.otherList;
  if (!channel.fieldList) RaiseError(in, Error::NoLayout);
}

// A device link may name a type of device: the library has a program that sets such a channel up. Returns the channel,
// which is another object if the program has made a terminal of it.
Channel& RunDeviceProgram(Interpreter& in, Channel& channel) {
  const std::string type = channel.deviceType.substr(0, channel.deviceType.find(' '));
  if (type.empty()) return channel;
  const int number = channel.number;
  int answer = static_cast<int>(Error::FileName);
  if (type.find_first_of("/\\:") == type.npos && type != "..") {
    RequestGuard guard(in);
    const std::string program = "*dev/" + type;
    answer = HasSystemProgram(in, program) ? RunProgram(in, program).code
                                           : static_cast<int>(Error::NoFile);
  }
  Channel* now = FindChannel(in, number);
  if (now && answer == Outcome::kEnded) return *now;
  if (now) CloseChannel(in, *now);
  RaiseError(in, answer < 0 ? static_cast<int>(Error::Channel) : answer);
}

// Reserves a channel number. While a file is being opened, a program may ask for its password, and open channels of its
// own.
class NumberInUse {
 public:
  NumberInUse(Interpreter& in, int number) : opening_(StateOf(in).opening) {
    opening_.push_back(number);
  }
  ~NumberInUse() { opening_.pop_back(); }

 private:
  std::vector<int>& opening_;
};

class TerminalAlias : public Channel {
 public:
  explicit TerminalAlias(Interpreter& in) : Channel(in, kTerminalKind) { isAlias = true; }
};

}  // namespace

bool MeansTerminal(Interpreter& in, std::string_view name) {
  return name.size() <= kShortName && PadRight(name, kShortName) == FindChannel(in, 0)->givenName;
}

Channel& OpenNamed(Interpreter& in, const Request& request, std::string_view typed, OpenMode mode) {
  const NumberInUse inUse(in, request.number);
  FileName name(in, typed);
  std::string options = name.OpenOptions();
  if (!options.empty() && !request.open.options.empty()) options += ';';
  options += request.open.options;
  std::unique_ptr<Channel> opened;
  while (!opened && name.Next()) {
    opened = Opener(in, request, mode, name.Path(), options).Open();
    if (!opened && Traces(in, kTraceFailedOpens))
      TracePath(in, "Tried to open ", in.fileNames.lastPath, " and failed");
  }
  if (!opened) RaiseNoFile(in);

  ChannelsState& state = StateOf(in);
  Channel& channel = *opened;
  TakeRequest(channel, request);
  channel.typedName = channel.kind.Shown(typed);
  channel.givenName = name.ShortName();
  if (channel.readOnly) channel.journalId = 0;
  AddChannel(in, std::move(opened));
  ++state.counters.opens;
  state.last.opened = channel.number;
  if (channel.journalId != 0 && !mode.anyJournal && !IsJournalOpen(in)) {
    CloseChannel(in, channel);
    RaiseError(in, Error::NoJournal);
  }
  return RunDeviceProgram(in, channel);
}

Channel& OpenFile(Interpreter& in, int number, std::string_view name, OpenMode mode) {
  const Request request{.number = number,
                        .statement = Token::Open,
                        .separator = in.parameters[param::kFieldSeparator]};
  Channel* opened = nullptr;
  RunOrRetryWhileBusy(in, [&] { opened = &OpenNamed(in, request, name, mode); });
  return *opened;
}

Channel& OpenKeyedFile(Interpreter& in, int number, std::string_view name, OpenMode mode) {
  Channel& channel = OpenFile(in, number, name, mode);
  if (channel.kind.IsKeyedFile()) return channel;
  CloseChannel(in, channel);
  RaiseError(in, Error::FileType);
}

namespace {

void OpenOne(Interpreter& in, Cursor& c, const OpenMode& mode, bool forObject) {
  if (!ReadChannelClause(in, c, Token::Open)) return;
  std::string name;
  if (const WorkedOut* before = CurrentRequest(in).workedOut) {
    name = before->value;
    c.Skip();
  } else {
    name = TrimRight(c.Text(), '\0');
  }
  const Holding holding(CurrentRequest(in), {name, {}});
  const Request request = CurrentRequest(in);
  if (request.number == 0) RaiseError(in, Error::Channel);
  if (name.empty()) RaiseErrorWithHint(in, Error::FileName, "The name is an empty text");
  if (name.size() > 512) RaiseError(in, Error::FileName);
  RefuseMistakenName(in, name);

  if (MeansTerminal(in, name)) {
    auto alias = std::make_unique<TerminalAlias>(in);
    alias->number = request.number;
    AddChannel(in, std::move(alias));
    return;
  }
  Channel* opened = nullptr;
  RunOrRetryWhileBusy(in, [&] { opened = &OpenNamed(in, request, name, mode); });
  Channel& channel = *opened;
  if (Traces(in, kTraceOpens)) TracePath(in, "Open file:", channel.path);
  if (forObject) channel.owner = in.objects->Current();
  std::optional<Error> refused = CatchError(in, [&] {
    if (mode.purge) channel.Purge(request);
    channel.purgedAtOpen = mode.purge;
    channel.forLoad = mode.forLoad;
    CheckTriggerProgram(in, channel);
    ChooseOwnList(in, channel, request.open.layout);
  });
  if (refused) {
    CloseChannel(in, channel);
    RaiseError(in, *refused);
  }
  in.objects->ChannelOpened(channel.number, channel.owner);
}

void OpenStatement(Interpreter& in, Cursor& c) {
  const bool forObject = c.Accept(Token::WordObject);
  if (forObject && !in.objects->Current()) RaiseError(in, Error::Object);
  OpenMode mode;
  if (c.Accept(Token::Input))
    mode.readOnly = true;
  else if (c.Accept(Token::Load))
    mode.readOnly = mode.forLoad = true;
  else if (c.Accept(Token::Lock))
    mode.exclusive = true;
  else if (c.Accept(Token::Purge))
    mode.exclusive = mode.purge = true;

  ForEachPart(in, c, [&] { OpenOne(in, c, mode, forObject); });
}

}  // namespace

void RegisterOpenStatements(Interpreter& in) {
  in.handlers.Set(Token::Open, OpenStatement);
}

}  // namespace vlt
