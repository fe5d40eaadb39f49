// FIB(, FID( and FIN(: describe open files and devices in fields at fixed positions, and item by item. Numbers are
// big-endian.
#include "channels/file_information.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/text.h"
#include "channels/channels.h"
#include "channels/statements.h"
#include "channels/trigger.h"
#include "core/parameter_names.h"
#include "core/parameters.h"
#include "core/ports.h"
#include "core/program_path.h"
#include "platform/clock.h"
#include "platform/path.h"

namespace vlt {
namespace {

constexpr size_t kShortName = 12;

bool IsDevice(const Channel& channel) {
  return channel.kind.isDevice || channel.deviceLink;
}

// A string of fixed length, zero where nothing was put
class Layout {
 public:
  // The zeros matter: the functions below leave out fields that do not apply, and those read as 0.
  explicit Layout(size_t size) : bytes_(size, '\0') {}

  // Requires: at + width is within the string. Nothing is checked here.
  void Put(size_t at, int width, int64_t value) {
    WriteBigField(&bytes_[at], width, static_cast<uint64_t>(value));
  }
  // Cuts a longer text at `width`. After a shorter one, the rest of the field keeps what it had:
  // zeros, or the blanks of PutPadded.
  void Put(size_t at, std::string_view text, size_t width) {
    text.copy(&bytes_[at], std::min(width, text.size()));
  }
  void PutPadded(size_t at, std::string_view text, size_t width) {
    std::fill_n(&bytes_[at], width, ' ');
    Put(at, text, width);
  }
  void Resize(size_t size) { bytes_.resize(size); }

  std::string bytes_;
};

// The parameter chooses between the name as the program gave it and the path of the opened file.
std::string_view ShownPath(Interpreter& in, const Channel& channel) {
  return in.parameters[param::kFileInfoAsTyped] ? channel.typedName
                                                : PathForProgram(in, channel.path);
}

// --- FIB(

constexpr size_t kBlockSize = 212;
// The path field starts at 24 and has 60 bytes, so the tail starts at 84. A key table of 128 bytes
// ends at 84 + 128 = 212, the size of the block.
constexpr size_t kTail = 84;
constexpr size_t kTableInBlock = 128;

// Lets the block grow if the table needs it, but never makes it shorter than 212. With no room
// given and a table of 200 bytes, it gets 84 + 200 = 284 bytes.
void PutKeyTable(Layout& block, const FileFacts& facts) {
  const size_t size = facts.keyTableRoom ? facts.keyTableRoom : facts.keyTable.size();
  block.Resize(std::max(kBlockSize, kTail + size));
  block.Put(kTail, facts.keyTable, size);
  if (facts.keyTableRoom && facts.keyTable.size() <= kTableInBlock) block.Put(kBlockSize, 1, 0xFF);
}

// Puts the look of what is printed next: switches, colour, background colour.
void PutLook(Layout& layout, size_t at, uint32_t look) {
  // Each field takes the low byte of what is left after the shift: a look of 0x030201 gives the
  // bytes 1, 2, 3.
  layout.Put(at, 1, look);
  layout.Put(at + 1, 1, look >> 8);
  layout.Put(at + 2, 1, look >> 16);
}

// Uses the tail, where keyed files have their key table, for the cursor's position, the screen
// size and the windows. A device without windows gets just the look and the position, and its
// block keeps 212 bytes.
void PutDevice(Interpreter& in, Channel& channel, Layout& block) {
  constexpr size_t kMostWindows = 10, kWindow = 11, kDriver = kBlockSize;
  const DeviceFacts device = channel.AsDevice();
  PutLook(block, 20, device.look);
  block.Put(kTail, 1, channel.Column());
  block.Put(kTail + 1, 1, channel.Line());
  if (device.windows.empty()) return;
  block.Put(kTail + 2, 1, device.columns);
  block.Put(kTail + 3, 1, device.lines);
  size_t at = kTail + 4;
  // A window takes 1 + 2 + 2 + 6 = 11 bytes. Ten of them reach from 88 to 198, so they stay within
  // the block; further windows are left out.
  for (size_t i = 0; i < std::min(device.windows.size(), kMostWindows); ++i, at += kWindow) {
    const DeviceFacts::Window& w = device.windows[i];
    // With the parameter at 1, window 1 is shown as 0.
    block.Put(at, 1, w.number - in.parameters[param::kCountFromZero]);
    block.Put(at + 1, 2, w.column);
    block.Put(at + 3, 2, w.line);
    size_t byte = at + 5;
    for (int value : {w.width, w.height, w.innerColumn, w.innerLine, w.innerWidth, w.innerHeight})
      block.Put(byte++, 1, value);
  }
  // The driver's name lies behind the block, so the string must grow to 212 + 12 = 224 bytes
  // before it is put there.
  block.Resize(kDriver + kShortName);
  block.PutPadded(kDriver, channel.deviceType, kShortName);
}

}  // namespace

// A kind with its own `describe` answers by itself, with 'b' for the block. For the others, the
// common fields come first, and then those for native data, keys and devices, as far as they
// apply.
std::string FileBlock(Interpreter& in, Channel& channel) {
  if (channel.kind.describe) return channel.kind.describe(channel, 'b', {});
  FileFacts facts = channel.Facts();
  Layout block(kBlockSize);
  block.Put(0, 3, facts.records);
  block.Put(3, channel.givenName, 6);
  block.Put(9, 1, channel.kind.code.number);
  block.Put(11, 3, facts.mostRecords);
  block.Put(14, 2, channel.recordSize);
  block.Put(18, 1, channel.kind.code.letter);
  block.Put(19, 1, channel.SystemFile().Descriptor());
  block.PutPadded(24, ShownPath(in, channel), 60);
  const bool isNativeData = channel.kind.isKeyed || channel.kind.hasJournal;
  if (isNativeData) {
    block.Put(10, 1, facts.keys);
    block.Put(16, 1, facts.flags);
    block.Put(17, 1, facts.options);
    // A negative separator means that fields carry their own length; the byte then stays 0.
    if (channel.separator >= 0) block.Put(20, 1, channel.separator);
  }
  if (channel.kind.isKeyed) PutKeyTable(block, facts);
  if (IsDevice(channel)) PutDevice(in, channel, block);
  return block.bytes_;
}

namespace {

// --- FID(

std::string Descriptor(Interpreter& in, Channel& channel) {
  // Gives one of four forms by the layout parameter: the FIB( block, the long one, the short one,
  // or a head of 8 bytes with the path after it. Devices come first, as the parameter has no
  // effect on them.
  int layout = in.parameters[param::kFileInfoLayout];
  if (IsDevice(channel)) {
    std::string_view name = TrimRight(channel.givenName);
    // The answer for a device is never empty: a name of blanks gives one blank.
    return std::string(name.empty() ? " " : name);
  }
  if (layout == kFidBlock) return FileBlock(in, channel);
  FileFacts facts = channel.Facts();
  if (layout == kFidLong) {
    constexpr int64_t kManyRecords = 32768;
    Layout d(22);
    d.Put(3, channel.givenName, 6);
    d.Put(9, 1, channel.kind.code.number);
    // A key of 10 bytes gives 14 here, or 16 for a file that may have 32768 records or more.
    d.Put(10, 1, facts.keySize + (facts.mostRecords >= kManyRecords ? 6 : 4));
    d.Put(11, 3, facts.mostRecords);
    d.Put(14, 2, channel.recordSize);
    // The name is split: its first six characters are at 3, the next two here.
    d.Put(20, std::string_view(channel.givenName).substr(6), 2);
    return d.bytes_;
  }
  if (layout == kFidShort) {
    Layout d(16);
    d.Put(0, channel.givenName, 6);
    d.Put(6, 1, channel.kind.code.number);
    d.Put(7, 1, facts.keySize);
    // Keeps 15 bits, so the field's highest bit is never set: 40000 becomes 40000 - 32768 = 7232.
    d.Put(8, 2, facts.mostRecords & 0x7FFF);
    d.Put(10, 2, channel.recordSize & 0x7FFF);
    return d.bytes_;
  }
  int code = channel.kind.code.beforePath;
  if (layout == kFidPathAndSerial && code == 1) code = 3;
  const bool isNative = channel.kind.IsKeyedFile();
  // This comes after the change from 1 to 3 and goes before it: a native file without a key size
  // gets 6 in either layout.
  if (isNative && (in.parameters[param::kKeyedAsIndexed] || facts.keySize == 0)) code = 6;
  Layout d(8);
  d.Put(0, 1, code);
  d.Put(1, 1, facts.keySize);
  // A kind with records of any length has -1 here, which is four bytes of 255.
  d.Put(2, 4, channel.kind.hasAnyLength ? -1 : facts.mostRecords);
  d.Put(6, 2, channel.recordSize);
  // The path follows the 8 bytes directly and has no end mark; its length is that of the rest.
  return d.bytes_.append(ShownPath(in, channel));
}

// --- FIN(

// Converts a key table to eight bytes for each segment: key, field, offset (2), length, descending, zeros.
std::string WideKeyTable(std::string_view table) {
  // 48 entries of 8 bytes make 384, the room that FileRecord has for the table.
  constexpr size_t kMostEntries = 48;
  std::string wide;
  for (size_t entries = 0; table.size() >= 4 && entries < kMostEntries; table.remove_prefix(4)) {
    auto byte = [table](size_t i) { return static_cast<uint8_t>(table[i]); };
    // 255 as the first byte ends the table. An entry with 254 is left out and does not count
    // towards the 48.
    if (byte(0) == 0xFF) break;
    if (byte(0) == 0xFE) continue;
    // The first byte holds two values: the key in its low half, the high part of the offset in its
    // upper half. The bytes 0x21, 3, 10, 0x85 become 1, 3, 2, 10, 5, 1, 0, 0: key 1, field 3,
    // offset 2 * 256 + 10 = 522, length 5, descending.
    for (int value : {byte(0) & 0xF, int{byte(1)}, byte(0) >> 4, int{byte(2)}, byte(3) & 0x7F,
                      byte(3) >> 7, 0, 0})
      wide += static_cast<char>(value);
    ++entries;
  }
  return wide + '\xFF';
}

// Fills a string that is larger than any of the results, and cuts it to the right size at the end.
std::string FileRecord(Interpreter& in, Channel& channel) {
  constexpr size_t kPlain = 68, kKeyTable = 85, kShortRecord = 215, kLongRecord = 471;
  constexpr size_t kWideRecord = 470, kMostTable = 384;
  Layout record(500);
  const std::optional<FileInfo> info = channel.Info();
  if (info) {
    // Shifts a time by the offset that holds at that very time, so one file's times may be shifted
    // differently in summer and winter. One hour east adds 3600.
    auto local = [](int64_t seconds) { return seconds + ToLocalTime(seconds).secondsEast; };
    record.Put(0, 4, static_cast<int64_t>(info->size));
    record.Put(4, 4, local(info->modified));
    record.Put(8, 4, local(info->accessed));
    record.Put(12, 4, local(info->created));
    record.Put(16, 2, static_cast<int64_t>(info->id.device));
    record.Put(18, 4, static_cast<int64_t>(info->id.inode));
    record.Put(22, 2, info->user);
    record.Put(24, 2, info->group);
    record.Put(28, 2, info->links);
  } else {
    // Without information from the system, the length comes from the channel, and the times, owner
    // and links stay 0.
    record.Put(0, 4, channel.Facts().length);
  }
  constexpr int kAlways = 5, kDirectory = 8;
  // A folder gives 5 + 8 = 13, anything else 5.
  record.Put(26, 2, kAlways | (info && info->kind == FileKind::kFolder ? kDirectory : 0));
  FileFacts facts = channel.Facts();
  record.Put(60, 4, facts.mostRecords);
  record.Put(64, 4, facts.position);
  if (!channel.kind.isKeyed) {
    // The position, at 64 with 4 bytes, is the last field of a file without keys: 64 + 4 = 68.
    record.Resize(kPlain);
    return record.bytes_;
  }
  record.Put(76, 4, facts.records);
  record.Put(84, 1, channel.defaultKey);
  bool isWide = in.parameters[param::kFileInfoLayout] >= kFidPath;
  std::string table = isWide ? WideKeyTable(facts.keyTable) : facts.keyTable;
  record.Put(kKeyTable, table, kMostTable);
  // The size follows from the layout, or else from the table as stored: up to 128 bytes fit the
  // short record, as 85 + 128 = 213 is below 215.
  record.Resize(isWide                                  ? kWideRecord
                : facts.keyTable.size() > kTableInBlock ? kLongRecord
                                                        : kShortRecord);
  return record.bytes_;
}

std::string DeviceRecord(Interpreter& in, Channel& channel) {
  constexpr uint32_t kSwitches = 0xFF, kHighestSwitch = 0x80;
  const DeviceFacts device = channel.AsDevice();
  Layout record(32);
  record.Put(0, 1, channel.Column());
  record.Put(1, 1, channel.Line());
  // Columns and lines are put twice. The second pair, at 6 and 7, is replaced below by the inner
  // size of the first window, if there is one, so this must come first.
  for (size_t at : {2u, 6u}) record.Put(at, 1, device.columns);
  for (size_t at : {3u, 7u}) record.Put(at, 1, device.lines);
  PutLook(record, 11, device.look);
  record.Put(24, 1, device.look & kHighestSwitch ? 0xFF : 0);
  record.Put(25, 1, device.look & kSwitches);
  if (!device.windows.empty()) {
    const DeviceFacts::Window& w = device.windows.front();
    // The window's place and that of its inner area within it are added: column 5 and inner column
    // 1 give 6.
    record.Put(4, 1, w.column + w.innerColumn);
    record.Put(5, 1, w.line + w.innerLine);
    record.Put(6, 1, w.innerWidth);
    record.Put(7, 1, w.innerHeight);
    record.Put(8, 2, w.number - in.parameters[param::kCountFromZero]);
    record.Put(18, 2, w.switches);
  }
  // Two texts follow the 32 bytes, each with a zero byte behind it: the path, and the driver
  // without its trailing blanks.
  return record.bytes_ + channel.path + '\0' + std::string(TrimRight(channel.deviceType)) + '\0';
}

// A key without a name is shown by its number. With a highest key of 2 and just key 0 named ID,
// the result is "ID,#1,#2,". Requires: highestKey is not negative, as it is compared as an
// unsigned number.
std::string KeyNames(const Channel& channel) {
  std::string names;
  for (size_t key = 0; key <= static_cast<size_t>(channel.highestKey); ++key) {
    bool hasName = key < channel.keyNames.size() && !channel.keyNames[key].empty();
    names += (hasName ? channel.keyNames[key] : '#' + std::to_string(key)) + ',';
  }
  return names;
}

// Gives the stored seconds as they are, without the shift to local time that FileRecord makes. The
// text is empty if the system has no information.
std::string FileTime(const Channel& channel, int64_t FileInfo::*time) {
  std::optional<FileInfo> info = channel.Info();
  return info ? std::to_string((*info).*time) : "";
}

std::string FullName(Channel& channel) {
  return std::string(PathForProgram(channel.in, channel.path));
}

// `get` is a plain function pointer, so a lambda in the table cannot capture anything; what it
// needs must come from the channel.
struct NamedFact {
  std::string_view name;
  std::string (*get)(Channel& channel);
};

// Items that every channel has
const NamedFact kNamedFacts[] = {
    {"FILENAME", [](Channel& ch) { return std::string(FileNamePart(ch.path)); }},
    {"PATHNAME", FullName},
    {"NAME", FullName},
    {"TRUE_TTY", FullName},
    {"HANDLE", [](Channel& ch) { return std::to_string(ch.SystemFile().Descriptor()); }},
    {"DEVHANDLE",
     [](Channel& ch) { return IsDevice(ch) ? std::to_string(ch.SystemFile().Descriptor()) : ""; }},
    {"BUFFERED", [](Channel&) { return std::string("1"); }},
    {"MAXKNO", [](Channel& ch) { return std::to_string(ch.highestKey); }},
    {"CURKNO", [](Channel& ch) { return std::to_string(ch.defaultKey); }},
    {"DRIVER", [](Channel& ch) { return std::string(TrimRight(ch.deviceType)); }},
    {"NUMREC", [](Channel& ch) { return std::to_string(ch.Facts().records); }},
    {"RECORDS_USED", [](Channel& ch) { return std::to_string(ch.Facts().records); }},
    {"MAXREC", [](Channel& ch) { return std::to_string(ch.Facts().mostRecords); }},
    {"RECORDS_ALLOWED", [](Channel& ch) { return std::to_string(ch.Facts().mostRecords); }},
    {"RSZ", [](Channel& ch) { return std::to_string(ch.recordSize); }},
    {"RECORD_SIZE", [](Channel& ch) { return std::to_string(ch.recordSize); }},
    {"EXTRACT", [](Channel& ch) { return std::string(ch.HasRecordLock() ? "1" : "0"); }},
    {"SEPARATOR",
     [](Channel& ch) {
       // A negative separator has no character to show, so a word stands for it.
       return ch.separator < 0 ? "*Dynamic*" : std::string(1, static_cast<char>(ch.separator));
     }},
    {"KEY_SIZE", [](Channel& ch) { return std::to_string(ch.Facts().keySize); }},
    {"KSZ", [](Channel& ch) { return std::to_string(ch.Facts().keySize); }},
    {"KEY_NAMES", [](Channel& ch) { return ch.kind.hasKeys ? KeyNames(ch) : ""; }},
    {"KEY_DEFINITION", [](Channel& ch) { return ch.Facts().keyText; }},
    {"KEY_OPTIONS", [](Channel& ch) { return ch.Facts().optionText; }},
    {"FILE_CREATE", [](Channel& ch) { return ch.CreationText(); }},
    {"UTC_CTIME", [](Channel& ch) { return FileTime(ch, &FileInfo::created); }},
    {"UTC_MTIME", [](Channel& ch) { return FileTime(ch, &FileInfo::modified); }},
    {"UTC_ATIME", [](Channel& ch) { return FileTime(ch, &FileInfo::accessed); }},
    {"IO_PROGRAM", [](Channel& ch) { return ch.trigger; }},
    {"FILELENGTH",
     [](Channel& ch) {
       std::optional<FileInfo> info = ch.Info();
       return std::to_string(info ? static_cast<int64_t>(info->size) : ch.Facts().length);
     }},
    {"LogFile", [](Channel& ch) { return ch.in.host->LogFile(); }},
};

// The channel is asked first, so its own answer goes before the table's, even if it is empty. An
// unknown name gives an empty text, not an error.
std::string FactByName(Channel& channel, std::string_view name) {
  if (std::optional<std::string> own = channel.Fact(name)) return *own;
  for (const NamedFact& fact : kNamedFacts)
    if (EqualIgnoringCase(fact.name, name)) return fact.get(channel);
  return {};
}

}  // namespace

// An empty item asks for the whole record, in the form for a device or a file.
std::string FileFact(Interpreter& in, Channel& channel, std::string_view item) {
  if (channel.kind.describe) return channel.kind.describe(channel, 'n', item);
  if (!item.empty()) return FactByName(channel, item);
  return IsDevice(channel) ? DeviceRecord(in, channel) : FileRecord(in, channel);
}

namespace {

// --- Functions

Channel& OpenChannelArgument(Interpreter& in, Cursor& c) {
  // Raises an error for a number out of range as well as for a channel that is not open, so the
  // callers always get a channel.
  const int number = c.Integer(0, kMostChannel);
  Channel* channel = FindChannel(in, number);
  if (!channel)
    RaiseErrorWithHint(in, Error::Channel, "Channel " + std::to_string(number) + " is not open");
  return *channel;
}

// The trigger program may replace this answer by its own.
Value Answered(Interpreter& in, Channel& channel, Label label, std::string text) {
  RequestGuard guard(in);
  // The copy is needed because `text` ends with this function, while the returned Value still
  // refers to the characters.
  std::string_view answer = in.scratch.Copy(text);
  std::optional<Value> other = RunTrigger(in, channel, label, answer);
  // An answer that is a number is ignored, and the original text stays.
  return other && other->IsText() ? *other : Value(answer);
}

Value FibFunction(Interpreter& in, Cursor& c) {
  Channel& channel = OpenChannelArgument(in, c);
  return Answered(in, channel, Label::kPostFib, FileBlock(in, channel));
}

Value FidFunction(Interpreter& in, Cursor& c) {
  Channel& channel = OpenChannelArgument(in, c);
  std::string text = Descriptor(in, channel);
  // A device's answer goes back directly, without a trigger program.
  if (IsDevice(channel)) return in.scratch.Copy(text);
  return Answered(in, channel, Label::kPostFid, std::move(text));
}

Value FinFunction(Interpreter& in, Cursor& c) {
  Channel& channel = OpenChannelArgument(in, c);
  const bool hasItem = c.Accept(Token::Comma);
  const std::string_view item = hasItem ? c.Text() : std::string_view();
  // An item that is given but empty must end here: FileFact would take it as a request for the
  // whole record.
  if (hasItem && item.empty()) return item;
  std::string text = FileFact(in, channel, item);
  if (channel.kind.describe) return in.scratch.Copy(text);  // its trigger program is there too
  return Answered(in, channel, Label::kPostFin, std::move(text));
}

}  // namespace

void RegisterFileInformation(Interpreter& in) {
  HandlerTables& t = in.handlers;
  // All three give text. Facts that are numbers, such as NUMREC, come as decimal digits.
  t.Set(Token::FnFib, FibFunction, Kind::Text);
  t.Set(Token::FnFid, FidFunction, Kind::Text);
  t.Set(Token::FnFin, FinFunction, Kind::Text);
}

}  // namespace vlt
