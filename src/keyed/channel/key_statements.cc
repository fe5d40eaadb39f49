// ADD KEY, DROP KEY, RENAME KEY, KEYED LOAD, KEY_MASK, and DICTIONARY for the items that a file has beside its records.
#include "builtins/program/program_files.h"
#include "channels/channels.h"
#include "channels/field_format.h"
#include "keyed/channel/keyed_channel.h"
#include "keyed/channel/state.h"
#include "keyed/channel/statements.h"
#include "keyed/common/definition_text.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

// Opens a file exclusively, for one change of its keys.
void WithFileAlone(Interpreter& in, std::string_view name,
                   const std::function<void(KeyedChannel&)>& work) {
  Channel& channel = OpenFile(in, kFileWorkChannel, name, {.exclusive = true, .anyJournal = true});
  WorkAndClose(in, channel, [&] {
    auto* keyed = dynamic_cast<KeyedChannel*>(&channel);
    if (!keyed || keyed->Is(kKeyedMemoryKind)) RaiseError(in, Error::FileType);
    RequireWritable(*keyed);
    work(*keyed);
  });
}

// The operands are evaluated first: a function among them may open and close any channel.
void AddKeyStatement(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordKey);
  std::string name(c.Text());
  c.Expect(Token::Comma, Error::Syntax);
  KeyedDefinition d;
  WithFileAlone(in, name, [&](KeyedChannel& channel) { d = channel.Keyed().Definition(); });
  ReadKeyDefinition(in, c, d);
  CheckDefinition(d);
  c.ErrClause();
  WithFileAlone(in, name, [&](KeyedChannel& channel) { channel.Keyed().AddKey(d.keys.back()); });
}

// A key by its number or its name.
class WantedKey {
 public:
  explicit WantedKey(const Value& value) : text_(value.text), value_(value) {
    if (value_.IsText()) value_.text = text_;
  }
  WantedKey(const WantedKey&) = delete;
  int NumberIn(Interpreter& in, const Channel& channel) const {
    return KeyNumber(in, &channel, value_);
  }

 private:
  const std::string text_;
  Value value_;
};

void DropKeyStatement(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordKey);
  std::string name(c.Text());
  c.Expect(Token::Comma, Error::Syntax);
  const WantedKey key(c.Any());
  c.ErrClause();
  WithFileAlone(in, name,
                [&](KeyedChannel& channel) { channel.Keyed().DropKey(key.NumberIn(in, channel)); });
}

void RenameKeyStatement(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordKey);
  std::string name(c.Text());
  c.Expect(Token::Comma, Error::Syntax);
  const WantedKey key(c.Any());
  c.Expect(Token::To, Error::Syntax);
  const std::string keyName(c.Text());
  c.ErrClause();
  WithFileAlone(in, name, [&](KeyedChannel& channel) {
    const int number = key.NumberIn(in, channel);
    if (number < 0 || keyName.starts_with('#')) RaiseError(in, Error::Key);
    channel.Keyed().NameKey(number, keyName);
  });
}

// --- KEYED LOAD

// Shows a line on the terminal. The next one overwrites it, unless isLast is set.
void ShowLine(Interpreter& in, const std::string& text, bool isLast) {
  Channel& terminal = NeedChannel(in, 0);
  terminal.Mnemonic(MnemonicCode("CR"));
  terminal.PutText(text);
  terminal.Mnemonic(MnemonicCode("CL"));
  if (isLast) terminal.Mnemonic(MnemonicCode("LF"));
}

int64_t RebuildKey(Interpreter& in, KeyedFile& file, int key) {
  ShowLine(in, "Clearing existing keys", false);
  RebuiltKey result = file.RebuildKey(
      key, [&in](int percent) { ShowLine(in, ZeroPadded(percent, 2) + "% loaded", false); });
  for (uint32_t index : result.duplicates)
    ShowLine(in, "Duplicate key found at index " + std::to_string(index), true);
  if (result.damaged > 0)
    ShowLine(in, std::to_string(result.damaged) + " damaged records left out", true);
  ShowLine(in,
           "Done - loaded key number " + std::to_string(key) + " with " +
               std::to_string(result.entries) + " keys",
           true);
  return static_cast<int64_t>(result.entries);
}

void LoadKeysStatement(Interpreter& in, Cursor& c) {
  c.Expect(Token::Load);
  if (!ReadChannelClause(in, c, Token::Keyed)) return;
  KeyedChannel& channel = KeyedChannelOf(in, Error::FileType);
  KeyedFile& file = channel.Keyed();
  if (file.Definition().recordSize == 0) RaiseError(in, Error::FileType);
  RequireWritable(channel);
  const int only = CurrentRequest(in).keyNumber;
  int64_t& count = in.keyedState->rebuiltEntries;
  const int first = std::max(only, 0), last = only < 0 ? channel.highestKey : only;
  for (int key = first; key <= last; ++key) {
    const int64_t entries = RebuildKey(in, file, key);
    if (key == first) count = entries;
    if (entries != count && !file.Definition().anyLength) count = -1;
  }
}

// --- KEY_MASK

void KeyMaskStatement(Interpreter& in, Cursor& c) {
  constexpr int kMostKey = 16;
  uint16_t& mask = in.keyedState->keyMask;
  if (c.Accept(Token::Read)) {
    std::string text;
    AppendBig<uint16_t>(text, mask);
    Store(in, c.Target(), Value(std::string_view(in.scratch.Copy(text))));
    return;
  }
  bool on = c.Take() == Token::On;
  auto set = [&](uint16_t keys) { mask = on ? mask | keys : mask & ~keys; };
  Value first = c.Any();
  if (first.IsText()) {
    if (first.text.size() != 2) RaiseError(in, Error::Length);
    return set(ReadBig<uint16_t>(first.text.data()));
  }
  for (int key = ToInt32(first.number);; key = c.Integer()) {
    if (key < 1 || key > kMostKey) RaiseError(in, Error::Range);
    set(static_cast<uint16_t>(1 << (kMostKey - key)));
    if (!c.Accept(Token::Comma)) return;
  }
}

// --- DICTIONARY

// An item has strings, each after its length: one byte up to 127, otherwise two with the top bit set.
constexpr size_t kShortText = 127;
constexpr size_t kLongestText = 0x7FFF;
constexpr uint16_t kLongMark = 0x8000;

void AppendItemText(Interpreter& in, std::string& item, std::string_view text) {
  if (text.size() > kLongestText) RaiseError(in, Error::Refused);
  if (text.size() <= kShortText) {
    item += static_cast<char>(text.size());
  } else {
    AppendBig<uint16_t>(item, static_cast<uint16_t>(kLongMark | text.size()));
  }
  item += text;
}

// Returns an empty string if nothing more is there, or not all of it.
std::string_view TakeItemText(std::string_view& item) {
  size_t head = 1, length = item.empty() ? 0 : static_cast<uint8_t>(item[0]);
  if (length > kShortText) {
    head = 2;
    length = item.size() < 2 ? item.size() : ReadBig<uint16_t>(item.data()) & kLongestText;
  }
  if (item.size() < head + length) return item = {};
  std::string_view text = item.substr(head, length);
  item.remove_prefix(head + length);
  return text;
}

void ReadItem(Interpreter& in, Cursor& c, KeyedFile& file, int number) {
  std::optional<std::string> item = file.ReadItem(number);
  if (!item) return EndAt(in, Answer::kNoRecord);
  std::string_view rest = *item;
  do Store(in, c.Target(), Value(TakeItemText(rest)));
  while (c.Accept(Token::Comma));
}

void WriteItem(Interpreter& in, Cursor& c, int number) {
  constexpr size_t kMost = 40860;
  std::string item;
  do {
    Value value = c.Any();
    AppendItemText(in, item, value.IsText() ? value.text : TextOfNumber(in, c, value.number));
  } while (c.Accept(Token::Comma));
  KeyedChannel& channel = KeyedChannelOf(in, Error::NotAllowed);
  KeyedFile& file = channel.Keyed();
  if (item.size() > kMost || item.size() + 100 > file.Definition().blockSizeKb * 1024)
    RaiseError(in, Error::Refused);
  if (!file.WriteItem(number, item)) return EndAt(in, Answer::kEnd);
  channel.TakeKeyNames();
}

void LoadSharedNames(Interpreter& in, Cursor& c) {
  std::string name(c.Text());
  c.ErrClause();
  std::string path = FindOnSearchPath(in, name);
  if (path.empty()) RaiseNoFile(in);
  in.sharedNames = SharedNames(ReadWholeFile(path));
}

void DictionaryStatement(Interpreter& in, Cursor& c) {
  Token verb = c.Take();
  if (verb == Token::Load) return LoadSharedNames(in, c);
  bool fromEnd = c.Accept(Token::FnKey);
  if (!ReadChannelClause(in, c, Token::Dictionary)) return;
  KeyedChannel& channel = KeyedChannelOf(in, Error::NotAllowed);
  if (verb != Token::Read) RequireWritable(channel);
  const Request& request = CurrentRequest(in);
  int number = request.by == RecordBy::kIndex ? static_cast<int>(request.index) : 0;
  if (fromEnd) number = -number;
  if (verb == Token::Read) return ReadItem(in, c, channel.Keyed(), number);
  Advise(in, Error::NotAllowed,
         "This item holds the password or a key's name. An item is free if READ raises error 11");
  if (verb == Token::Write) return WriteItem(in, c, number);
  if (!channel.Keyed().RemoveItem(number)) EndAt(in, Answer::kNoRecord);
}

}  // namespace

KeyedChannel& KeyedChannelOf(Interpreter& in, Error otherwise) {
  auto* keyed = dynamic_cast<KeyedChannel*>(CurrentRequest(in).channel);
  if (!keyed || keyed->closed || keyed->Is(kKeyedMemoryKind)) RaiseError(in, otherwise);
  return *keyed;
}

void RegisterKeyStatements(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::Add, Token::WordKey, AddKeyStatement);
  t.Set(Token::Drop, Token::WordKey, DropKeyStatement);
  t.Set(Token::Rename, Token::WordKey, RenameKeyStatement);
  t.Set(Token::Keyed, Token::Load, LoadKeysStatement);
  t.Set(Token::KeyMask, KeyMaskStatement);
  t.Set(Token::Dictionary, DictionaryStatement);
}

}  // namespace vlt
