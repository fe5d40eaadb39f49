/*
 * Keeps texts entered earlier in a keyed data file and looks up those that begin with what is
 * being typed. Set and Settings convert the configuration from and to text, and it decides which
 * file, key and part of a record are used. Keep writes an entry with the day it was used; Find
 * walks the keys in order, extracts the text with Shown and weeds out old entries with IsExpired.
 * File access goes through WithFile, which opens and closes the file around each piece of work.
 */
#include "controls/kinds/earlier_entries.h"

#include <algorithm>
#include <charconv>

#include "base/calendar.h"
#include "builtins/state.h"
#include "channels/statements.h"
#include "controls/kinds/settings_text.h"
#include "devices/remote/answers.h"

namespace vlt::gui {
namespace {

constexpr int kChannel = 65007;

// Gives 0 when the text doesn't start with a number, and ignores whatever follows the digits.
int ToNumber(std::string_view text) {
  int number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

// Fields count from 1, and a record with too few fields gives an empty text.
std::string_view FieldOf(const Channel& file, std::string_view record, int field) {
  const char separator = static_cast<char>(file.separator);
  while (--field > 0 && !record.empty()) TakePart(record, {&separator, 1});
  return TakePart(record, {&separator, 1});
}

}  // namespace

template <typename Work>
void EarlierEntries::WithFile(Interpreter& in, bool changes, Work work) const {
  if (file_.empty()) return;
  // The result of this outer call is dropped, so a file that can't be opened or read raises no
  // error in the caller. Find then returns whatever it had collected so far.
  Protected(in, [&] {
    Channel& file = OpenFile(in, kChannel, file_, {.readOnly = !changes, .links = links_});
    // An error in the work is caught here so that the channel is closed before the error is raised
    // again.
    const std::optional<Error> error = Protected(in, [&] { work(file); });
    CloseChannel(in, file);
    if (error) Fail(*error);
  });
}

void EarlierEntries::Set(Interpreter& in, std::string_view settings) {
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
    if (is("EXPIRED")) expired_ = ToNumber(value);
    if (is("FIELD")) field_ = ToNumber(value);
    if (is("LENGTH")) length_ = ToNumber(value);
    // Programs count offsets from 1, but this is stored from 0, and Settings adds the 1 back. A
    // negative value means not set.
    if (is("OFFSET")) offset_ = ToNumber(value) - 1;
    if (!is("KNO")) return;
    key_ = 0;
    if (value.find_first_not_of("0123456789") == value.npos) {
      key_ = ToNumber(value);
    } else {
      // A key given by name is looked up in the file, so DATAFILE must already be known when KNO
      // is reached. A negative result becomes key 0.
      WithFile(in, false, [&](Channel& file) { key_ = std::max(0, KeyNumber(in, &file, value)); });
    }
  });
}

std::string EarlierEntries::Settings() const {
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

// The key's first segment tells what nobody has set: "[1:1:20]".
std::string EarlierEntries::Shown(const Channel& file, std::string_view record) const {
  std::string keys = const_cast<Channel&>(file).Facts().keyText;
  std::string_view rest = keys;
  // Each key before the wanted one is skipped by taking the text up to its closing bracket.
  for (int key = 0; key < key_ && !rest.empty(); ++key) TakePart(rest, "]");
  const size_t open = rest.find('[');
  rest.remove_prefix(open == rest.npos ? rest.size() : open + 1);
  // Elements of a braced list are evaluated from left to right, so these are field, offset and
  // length in that order. [1:1:20] gives field 1, offset 0 and length 20; parts that are absent
  // read as 0 and fall back to 1, 1 and 256.
  const int parts[] = {ToNumber(TakePart(rest, ":")), ToNumber(TakePart(rest, ":")),
                       ToNumber(TakePart(rest, ":]"))};
  const int field = field_ >= 0 ? field_ : std::max(parts[0], 1);
  const int offset = offset_ >= 0 ? offset_ : std::max(parts[1], 1) - 1;
  int length = length_ > 0 ? length_ : parts[2] ? parts[2] : 256;
  // The prefix is stored in front of the text and removed below, so it mustn't use up the length:
  // 20 with a prefix of two characters takes 22.
  length += static_cast<int>(prefix_.size());
  std::string_view text = FieldOf(file, record, field);
  // The offset is capped because substr throws when it starts beyond the end.
  text = text.substr(std::min(text.size(), static_cast<size_t>(offset)));
  text = TrimRight(text.substr(0, static_cast<size_t>(length)));
  if (!prefix_.empty() && text.starts_with(prefix_)) text.remove_prefix(prefix_.size());
  return std::string(text);
}

bool EarlierEntries::IsExpired(Interpreter& in, const Channel& file,
                               std::string_view record) const {
  // The second field holds the day of last use as yyyymmdd, as written by Keep. Numbers with fewer
  // than eight digits aren't taken for dates, so such records never expire. With expired_ at 30,
  // an entry used 30 days ago stays and one used 31 days ago has expired.
  const int used = ToNumber(FieldOf(file, record, 2));
  if (!purges_ || isReadOnly_ || expired_ <= 0 || used < 10'000'000) return false;
  return Today(*in.builtins) - DateToDayNumber(used / 10000, used / 100 % 100, used % 100) >
         expired_;
}

std::vector<std::string> EarlierEntries::Find(Interpreter& in, std::string_view typed) const {
  constexpr size_t kMost = 10;
  std::vector<std::string> found;
  const std::string wanted = MapBytes(prefix_ + std::string(typed), in.builtins->upper);
  // The file is opened for changes only if expired entries may be removed.
  WithFile(in, purges_ && !isReadOnly_, [&](Channel& file) {
    RequestGuard guard(in);
    Request& request = CurrentRequest(in);
    request = {.channel = &file,
               .number = file.number,
               .statement = Token::Read,
               .by = RecordBy::kKey,
               .key = wanted,
               .keyNumber = key_};
    std::string_view record;
    Answer answer = file.Read(request, record);
    // The limit counts records read, including expired, empty and repeated ones, so fewer than ten
    // texts may come back.
    for (size_t taken = 0; taken < kMost;) {
      if (answer == Answer::kDone) {
        ++taken;
        const std::string text = Shown(file, record);
        if (IsExpired(in, file, record)) {
          const std::string kept(record);
          Request removal = request;
          removal.statement = Token::Remove;
          file.Remove(removal);
        } else if (!text.empty() && std::find(found.begin(), found.end(), text) == found.end()) {
          found.push_back(text);
        }
      }
      std::string_view next;
      request.by = RecordBy::kOrder;
      // The first read tries the typed text itself as a key, and from there the search steps to
      // the next key. Keys that share a beginning are adjacent, so the first one without it ends
      // the search.
      if (file.Key(request, KeyOf::kNext, next) != Answer::kDone || !next.starts_with(wanted))
        break;
      const std::string key(next);
      request.by = RecordBy::kKey;
      request.key = key;
      answer = file.Read(request, record);
    }
  });
  return found;
}

void EarlierEntries::Keep(Interpreter& in, std::string_view text) const {
  if (isReadOnly_ || TrimLeft(text).empty()) return;
  WithFile(in, true, [&](Channel& file) {
    const std::string key = prefix_ + std::string(TrimLeft(text));
    const Date today = SplitDayNumber(Today(*in.builtins));
    const char separator = static_cast<char>(file.separator);
    // With the prefix ab, the text Rome and a separator of |, the record is abRome|20240131| on 31
    // January 2024.
    const std::string record = key + separator + ZeroPadded(today.year, 4) +
                               ZeroPadded(today.month, 2) + ZeroPadded(today.day, 2) + separator;
    RequestGuard guard(in);
    Request& request = CurrentRequest(in);
    request = {.channel = &file, .number = file.number, .statement = Token::Write};
    // Where the key isn't part of the record, it has to be passed separately.
    if (file.keyIsApart) request.by = RecordBy::kKey, request.key = key;
    WriteRecord(in, request, file, record);
  });
}

}  // namespace vlt::gui
