// Keys, as programs write them and as the values of their columns.
#include <algorithm>

#include "base/encoding.h"
#include "base/error.h"
#include "base/text.h"
#include "sql/client/literal.h"
#include "sql/engine/layout.h"

namespace vlt::sql {

namespace {

using Form = Column::Form;

}  // namespace

// AddKey compares this with kLongestKey, and KeyValues measures the text of programs by it, so a
// change to a column's length affects both.
int Layout::KeyLength(const Key& key) const {
  int length = 0;
  for (const Key::Segment& segment : key.segments) length += columns_[segment.column].length;
  return length;
}

std::string Layout::KeyText(const Key& key, const std::vector<Value>& values, char sign) const {
  std::vector<std::string> parts;
  // Stops at the shorter list: values for the first segments alone give the beginning of a key.
  for (size_t i = 0; i < key.segments.size() && i < values.size(); ++i) {
    const Key::Segment& segment = key.segments[i];
    // Room in which the conversion can build a text. The part is copied into `parts` before this
    // goes out of scope.
    std::string made;
    const Column& column = columns_[segment.column];
    const auto value = values[i] ? std::optional(values[i]->Bytes()) : std::nullopt;
    // With some prefixes, records have dates without times.
    const bool isWhole =
        column.facts.type == ColumnFacts::Type::kTime && conversion_.HasPlainDates(column);
    parts.emplace_back(isWhole ? conversion_.LocalMoment(column, value.value_or(""), made)
                               : conversion_.FieldText(column, value, made, sign));
    if (segment.letters)
      parts[i] = MapBytes(parts[i], segment.letters == 'C' ? kUpperCase : kLowerCase);
  }
  return JoinKey(key, std::move(parts));
}

std::string Layout::JoinKey(const Key& key, std::vector<std::string> parts) const {
  const char fill = options_.padsKeysWithZeros ? '\0' : ' ';
  std::string text;
  for (size_t i = 0; i < key.segments.size() && i < parts.size(); ++i) {
    const Column& column = columns_[key.segments[i].column];
    const size_t length = static_cast<size_t>(column.length);
    std::string& value = parts[i];
    if (column.IsNumber() && column.form == Form::kUsual) {
      // With a length of 5, "  42" becomes "42" and then "00042", so numbers fill their segment
      // even at the end of a key. A text of blanks only becomes empty.
      value.erase(0, value.find_first_not_of(' '));
      // Keeps the end of a number that is too long, so that the subtraction in the next line can't
      // go below 0.
      if (value.size() > length) value.erase(0, value.size() - length);
      value.insert(0, length - value.size(), value.empty() ? ' ' : '0');  // NULL is not 0
    } else if (i + 1 < key.segments.size()) {
      // Cuts as well as pads. What counts is the last segment of the key, not of the given parts,
      // so a partial key ends padded.
      value.resize(length, fill);
    }
    // Limits the last segment, which was not resized.
    text += value.substr(0, length);
  }
  return text;
}

Value Layout::KeyValue(const Key::Segment& segment, std::string_view part, Bound bound) const {
  const Column& column = columns_[segment.column];
  // Any letter other than C means lower case, so callers check first that the segment has one.
  const auto inCase = [&segment](std::string_view string) {
    return MapBytes(string, segment.letters == 'C' ? kUpperCase : kLowerCase);
  };
  const std::string_view given = TrimRight(part), beginning = TrimRight(given, '\xFF');
  if (bound != Bound::kNone && beginning.size() < given.size() && column.IsPlainText() &&
      !column.facts.behindLetters.empty()) {
    // With "AB" before the $FF$, the place is "AB" followed by behindLetters. The case is changed
    // first, while the text still has one byte for each character that MapBytes maps.
    const std::string place = ToUtf8(segment.letters ? inCase(beginning) : std::string(beginning))
                                  .append(column.facts.behindLetters);
    return Content(column.facts.isLiteral ? InQuotes(place) : place, Content::Form::kUtf8);
  }
  // If a key descends, its ranges begin with the last value.
  const bool isLast = (bound == Bound::kLast) != segment.isDescending;
  // No date or number has $FF$ in it, and no date is only a month. These are places between the values of rows.
  const bool isHigh = beginning.size() < given.size() && !column.IsBinary() &&
                      (column.facts.IsDate() || (column.IsNumber() && !column.facts.isBits));
  // Both cases give a place and no value: a date or number that ends in $FF$, and a date that is
  // incomplete.
  if (isHigh || conversion_.IsPartOfDay(column, given)) {
    if (bound == Bound::kNone) Fail(Error::ValueKind);  // no row has it
    // $FF$ always lies behind. An incomplete date lies before or behind its days, depending on
    // which end of the range is wanted.
    const bool isBehind = isHigh || isLast;
    Value edge = conversion_.FromKey(column, beginning, isBehind ? Bound::kLast : Bound::kFirst);
    // The new form keeps the edge from matching a row with the same value. NULL has no form to
    // change.
    if (edge) edge->form = isBehind ? Content::Form::kBehindValue : Content::Form::kBeforeValue;
    return edge;
  }
  // For a descending segment, kFirst turns into kLast and the reverse. kNone stays, as it asks for
  // equality.
  if (bound != Bound::kNone) bound = isLast ? Bound::kLast : Bound::kFirst;
  const Value value = conversion_.FromKey(column, part, bound);
  return segment.letters && value ? inCase(value->text) : value;
}

std::vector<Value> Layout::KeyValues(const Key& key, std::string_view text, Bound bound) const {
  const size_t most = static_cast<size_t>(KeyLength(key));
  // Must precede the check of the length, which would otherwise refuse a text that is only a place
  // behind the keys.
  if (bound == Bound::kLast) text = text.substr(0, most);  // no key that begins like this is longer
  if (text.size() > most) Fail(Error::Length);
  std::vector<Value> values;
  const Key::Segment* last = nullptr;  // the last one that has a value
  for (const Key::Segment& segment : key.segments) {
    // A text that ends early gives fewer values than segments; the others stay open.
    if (text.empty()) break;
    const Column& column = columns_[segment.column];
    // With lengths 5 and 10, a text of 8 characters gives parts of 5 and 3.
    const size_t length = std::min(text.size(), static_cast<size_t>(column.length));
    const std::string_view part = text.substr(0, length);
    text.remove_prefix(length);
    // Programs go to the end this way.
    if (!column.IsBinary() && part.find_first_not_of("\xFE\xFF") == part.npos) {
      // Nothing after this part can matter, so the loop ends. `last` stays at the segment before,
      // since this is no value of a row.
      values.push_back(Content("\xFF", Content::Form::kBehindAll));
      break;
    }
    values.push_back(KeyValue(segment, part, bound));
    last = &segment;
  }
  if (bound == Bound::kLast && last && !last->isDescending) {
    // Values and segments run in step, so the segment's place in the key is also the index of its
    // value.
    Value& value = values[static_cast<size_t>(last - key.segments.data())];
    value = conversion_.LastAlike(columns_[last->column], value);
  }
  return values;
}

// Returns the keys as statements define those of a file: [field:position:length] for each segment.
std::string Layout::KeyDefinitions() const {
  std::string text;
  for (const Key& key : keys_) {
    // The text is empty only for the first key. One that stands apart is defined by its length
    // alone, such as 20, and the others follow after a comma.
    if (options_.keyIsApart && text.empty()) {
      text = std::to_string(KeyLength(key));
      continue;
    }
    std::string name = key.name.empty() ? "" : '"' + key.name + "\":";
    if (!text.empty()) text += ',';
    for (const Key::Segment& segment : key.segments) {
      int position = 1;
      size_t field = 0;
      for (; field < fields_.size() && fields_[field].column != segment.column; ++field)
        position = fields_[field].isFixed ? position + columns_[fields_[field].column].length : 1;
      std::string place = std::to_string(field + 1);
      if (field == fields_.size()) {  // in the key beside the record
        place = "KEY";
        position = 1;
        // Adds the lengths of the segments before it: after a first segment of 10, the second
        // begins at 11.
        for (const Key::Segment& apart : keys_[0].segments) {
          if (apart.column == segment.column) break;
          position += columns_[apart.column].length;
        }
      }
      std::string letters = segment.letters ? std::string(1, segment.letters) : "";
      if (segment.isDescending) letters += 'D';
      // exchange empties the name after its first use, so only the first segment has it, as in
      // ["NAME":1:1:10:"D"]. Later segments are joined with "+[".
      text += (&segment == key.segments.data() ? "[" : "+[") + std::exchange(name, "") + place +
              ':' + std::to_string(position) + ':' +
              std::to_string(columns_[segment.column].length) +
              (letters.empty() ? "]" : ":\"" + letters + "\"]");
    }
  }
  return text;
}

}  // namespace vlt::sql
