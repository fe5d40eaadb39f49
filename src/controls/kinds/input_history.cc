/*
 * Remembers texts that a user has entered in a keyed data file, and finds those that begin with
 * what is being typed. The object holds only settings: Find and Keep open the file for each call
 * through WithFile, which also closes it. An entry consists of the text and the day of its last
 * use, each followed by the file's separator. The same file may hold records of a program, so
 * DayOfEntry decides what counts as an entry before anything is removed or overwritten.
 */
#include "controls/kinds/input_history.h"

#include <algorithm>

#include "base/calendar.h"
#include "base/text.h"
#include "builtins/state.h"
#include "channels/statements.h"
#include "controls/kinds/settings_text.h"
#include "devices/remote/answers.h"

namespace vlt::gui {
namespace {

constexpr int kChannel = 65007;

std::string_view TakeField(const Channel& file, std::string_view& record) {
  const char separator = static_cast<char>(file.separator);
  return TakePart(record, {&separator, 1});
}

// Fields count from 1. `record` is a copy of the view, so the caller's view isn't moved on.
std::string_view FieldOf(const Channel& file, std::string_view record, int field) {
  while (--field > 0 && !record.empty()) TakeField(file, record);
  return TakeField(file, record);
}

// Records of fixed size are padded with zeros.
std::string_view WithoutPadding(std::string_view record) {
  return TrimRight(record, '\0');
}

// Returns the day on which an entry was last used, as yyyymmdd. Returns an empty string for any other record,
// which belongs to a program.
std::string_view DayOfEntry(const Channel& file, std::string_view record) {
  constexpr size_t kDigits = 8;
  record = WithoutPadding(record);
  const bool hasText = !TakeField(file, record).empty();
  const std::string_view day = TakeField(file, record);
  const bool isDay = day.size() == kDigits && day.find_first_not_of("0123456789") == day.npos;
  // After the text and the day nothing may be left. A record with a third field belongs to a
  // program, even if its second field looks like a day.
  return hasText && isDay && record.empty() ? day : std::string_view();
}

// Returns true for an entry, or for a string without a date that a program has stored, if the key contains
// all of it.
bool CanBecomeEntry(const Channel& file, std::string_view record, size_t keyLength) {
  if (!DayOfEntry(file, record).empty()) return true;
  record = WithoutPadding(record);
  // A longer string could differ from the new text after the end of the key, and overwriting it
  // would lose that part. TakeField must be evaluated first, since it removes the first field from
  // `record` before the rest is checked.
  return TakeField(file, record).size() <= keyLength && record.empty();
}

}  // namespace

// Without a file, `work` isn't called at all, and an error may end it early. Callers therefore set
// their result to a usable value beforehand.
template <typename Work>
void InputHistory::WithFile(Interpreter& in, bool changes, Work work) const {
  if (file_.empty()) return;
  CatchError(in, [&] {
    Channel& file = OpenFile(in, kChannel, file_, {.readOnly = !changes, .links = links_});
    WorkAndClose(in, file, [&] { work(file); });
  });
}

// Settings are applied in the order in which they are given, and unknown names are ignored.
// Settings that aren't mentioned keep their values.
void InputHistory::Set(Interpreter& in, std::string_view settings) {
  ForEachSetting(settings, [&](std::string_view name, std::string_view value) {
    auto is = [&](std::string_view wanted) { return EqualIgnoringCase(name, wanted); };
    if (is("AUTOPURGE")) purges_ = EqualIgnoringCase(value, "YES");
    if (is("READONLY")) isReadOnly_ = !EqualIgnoringCase(value, "NO");
    if (is("DATAFILE")) {
      FileHere file = FileUsedHere(in, value, Permissions::kWrite);
      file_ = std::move(file.path);
      links_ = file.links;
    }
    if (is("PREFIX")) prefix_ = value;
    if (is("DISPLAY")) display_ = value;
    if (is("RETVAL")) returnValue_ = value;
    if (is("EXPIRED")) expired_ = ToInt(value);
    if (is("FIELD")) field_ = ToInt(value);
    if (is("LENGTH")) length_ = ToInt(value);
    // The setting counts from 1 and the member from 0. A negative member means that the key
    // supplies the offset.
    if (is("OFFSET")) offset_ = ToInt(value) - 1;
    if (!is("KNO")) return;
    key_ = 0;
    if (value.find_first_not_of("0123456789") == value.npos) {
      key_ = ToInt(value);
    } else {
      // The name of a key can only be looked up in the file, so DATAFILE must come before KNO. If
      // the file can't be opened, the key stays 0.
      WithFile(in, false, [&](Channel& file) { key_ = std::max(0, KeyNumber(in, &file, value)); });
    }
  });
}

// Leaves out what isn't set. OFFSET is converted back to counting from 1, and KNO is written as a
// number even if it was given as a name.
std::string InputHistory::Settings() const {
  std::string text = Setting("AUTOPURGE", purges_) + Setting("DATAFILE", file_) +
                     Setting("EXPIRED", std::to_string(expired_));
  auto add = [&text](std::string_view name, std::string_view value) {
    if (!value.empty()) text += Setting(name, value);
  };
  add("PREFIX", prefix_);
  text += Setting("READONLY", isReadOnly_) + Setting("KNO", std::to_string(key_));
  if (field_ >= 0) add("FIELD", std::to_string(field_));
  if (offset_ >= 0) add("OFFSET", std::to_string(offset_ + 1));
  if (length_ >= 0) add("LENGTH", std::to_string(length_));
  add("DISPLAY", display_);
  add("RETVAL", returnValue_);
  return text;
}

// Falls back to key 0 if the file doesn't have as many keys as the setting expects.
int InputHistory::KeyIn(const Channel& file) const {
  return key_ <= file.highestKey ? key_ : 0;
}

// Returns the displayed part of a record. The first segment of the key supplies what the settings omit. Key
// definitions look like this: ["NAME":2:1:20:"C"]+[3:1:4],[1:1:6]. For a key stored apart from the records,
// there is only its length.
InputHistory::Place InputHistory::ShownPlace(Channel& file) const {
  const FileFacts facts = file.Facts();
  std::string keys;  // without the quoted names and options
  bool isQuoted = false;
  // Names are removed first, because a quoted name could contain the commas, colons and brackets
  // at which the text is split below.
  for (char c : facts.keyText) {
    if (c == '"') isQuoted = !isQuoted;
    if (c != '"' && !isQuoted) keys += c;
  }
  std::string_view rest = keys;
  // Skips one definition for each key before the wanted one. In the example above, key 1 leads to
  // [1:1:6], which gives field 1, offset 0 and length 6.
  for (int key = KeyIn(file); key > 0; --key) TakePart(rest, ",");
  std::string_view segment = TakePart(rest, ",+");
  Place place{1, 0, 0};
  if (segment.starts_with('[')) {
    // A removed name leaves its colon behind: ["NAME":2:1:20:"C"] has become [:2:1:20:] and gives
    // field 2, offset 0 and length 20.
    segment.remove_prefix(segment.starts_with("[:") ? 2 : 1);
    place.field = std::max(ToInt(TakePart(segment, ":")), 1);
    place.offset = std::max(ToInt(TakePart(segment, ":")), 1) - 1;
  }
  place.length = ToInt(TakePart(segment, ":]"));
  if (place.length == 0) place.length = 256;
  // Settings take precedence over the key. LENGTH is applied in Shown, which must know whether the
  // length was set or comes from the key.
  if (field_ >= 0) place.field = field_;
  if (offset_ >= 0) place.offset = offset_;
  return place;
}

// An entry may be longer than its key.
std::string InputHistory::Shown(const Channel& file, const Place& place,
                                std::string_view record) const {
  std::string_view text = FieldOf(file, record, place.field);
  // substr throws if it starts beyond the end, so a short field is limited to an empty text.
  text = text.substr(std::min(text.size(), static_cast<size_t>(place.offset)));
  const int length = length_ > 0 ? length_ : place.length;
  // An entry is cut only if LENGTH is set, other records also at the length of the key. The prefix
  // is removed afterwards and therefore gets additional room: with a prefix of 3 and a length of
  // 20, 23 characters are taken.
  if (length_ > 0 || DayOfEntry(file, record).empty())
    text = text.substr(0, static_cast<size_t>(length) + prefix_.size());
  text = TrimRight(text);
  if (!prefix_.empty() && text.starts_with(prefix_)) text.remove_prefix(prefix_.size());
  return std::string(text);
}

bool InputHistory::IsExpired(Interpreter& in, const Channel& file, std::string_view record) const {
  const int used = ToInt(DayOfEntry(file, record));
  // A record without a valid day gives a number below this limit, so records of a program never
  // expire.
  if (!purges_ || isReadOnly_ || expired_ <= 0 || used < 10'000'000) return false;
  // With a limit of 30, an entry used 30 days ago stays, and one used 31 days ago has expired.
  return Today(*in.builtins) - DateToDayNumber(used / 10000, used / 100 % 100, used % 100) >
         expired_;
}

std::vector<std::string> InputHistory::Find(Interpreter& in, std::string_view typed) const {
  constexpr size_t kMost = 10;
  std::vector<std::string> found;
  const std::string wanted = MapBytes(prefix_ + std::string(typed), in.builtins->upper);
  // The file is opened for writing only if expired entries may have to be removed.
  WithFile(in, purges_ && !isReadOnly_, [&](Channel& file) {
    RequestGuard guard(in);
    Request& request = CurrentRequest(in);
    request = {.channel = &file,
               .number = file.number,
               .statement = Token::Read,
               .by = RecordBy::kKey,
               .key = wanted,
               .keyNumber = KeyIn(file)};
    const Place place = ShownPlace(file);
    std::string key;  // `request` refers to it
    std::string_view record;
    Answer answer = file.Read(request, record);
    // Counts the records read and not the texts found, so a search stays short even among many
    // expired or equal entries. It may return fewer than ten texts although more would match.
    for (size_t taken = 0; taken < kMost;) {
      if (answer == Answer::kDone) {
        ++taken;
        const std::string text = Shown(file, place, record);
        if (IsExpired(in, file, record)) {
          // Without a key, REMOVE deletes the record that was just read. With one, it would search the first
          // key, whatever KNO is.
          file.Remove({.channel = &file, .number = file.number, .statement = Token::Remove});
        } else if (!text.empty() && std::find(found.begin(), found.end(), text) == found.end()) {
          found.push_back(text);
        }
      }
      std::string_view next;
      // Each round switches twice: by order to ask for the next key, then by key to read its
      // record. This also works if the first read found nothing, because the typed text is usually
      // only the beginning of a key. The loop ends at the first key that doesn't begin with it.
      request.by = RecordBy::kOrder;
      if (file.Key(request, KeyOf::kNext, next) != Answer::kDone || !next.starts_with(wanted))
        break;
      key = next;
      request.by = RecordBy::kKey;
      request.key = key;
      answer = file.Read(request, record);
    }
  });
  return found;
}

// Doesn't change a file of a program, whose records contain more than a text.
void InputHistory::Keep(Interpreter& in, std::string_view text) const {
  if (isReadOnly_ || TrimLeft(text).empty()) return;
  WithFile(in, true, [&](Channel& file) {
    // An entry has its text in the first field. If another field is displayed, or the file has no
    // separator, nothing is stored.
    if (file.separator < 0 || ShownPlace(file).field != 1) return;
    const std::string entry = prefix_ + std::string(TrimLeft(text));
    const Date today = SplitDayNumber(Today(*in.builtins));
    const char separator = static_cast<char>(file.separator);
    const std::string record = entry + separator + ZeroPadded(today.year, 4) +
                               ZeroPadded(today.month, 2) + ZeroPadded(today.day, 2) + separator;
    // Applies the same test that later recognises entries. A separator within the text would move
    // the day out of the second field.
    if (DayOfEntry(file, record).empty()) return;  // the text has several lines
    RequestGuard guard(in);
    Request& request = CurrentRequest(in);
    request = {.channel = &file, .number = file.number, .statement = Token::Read, .keyNumber = 0};
    // If no longest key is reported, the whole entry is used as the key and no length limit
    // applies.
    const size_t longest = file.LongestKey(request), keyLength = longest ? longest : entry.npos;
    const std::string key = entry.substr(0, keyLength);
    std::string_view old;
    auto isForeign = [&] { return !CanBecomeEntry(file, old, keyLength); };
    // This request names no key, so the record it reads is a sample of the file. If it belongs to
    // a program, the file isn't changed.
    if (file.Read(request, old) == Answer::kDone && isForeign()) return;
    request.by = RecordBy::kKey;
    request.key = key;
    const bool isThere = file.Read(request, old) == Answer::kDone;
    // The sample may have been an entry while this key belongs to a record of a program, so the
    // record to be replaced is checked as well.
    if (isThere && isForeign()) return;
    // A text that is already there is written again with today's day, which keeps it from
    // expiring. A new one is inserted.
    request.statement = isThere ? Token::Write : Token::Insert;
    if (!file.keyIsApart) request.by = RecordBy::kOrder;
    WriteRecord(in, request, file, record);
  });
}

}  // namespace vlt::gui
