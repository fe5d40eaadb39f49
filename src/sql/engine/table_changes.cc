// WRITE and REMOVE in a table.
//
// If a program writes a field as it was read, the column is left alone. So no change is undone by a program that only
// wanted to change another field, and content that a record can't hold stays in the table.
#include <algorithm>
#include <exception>
#include <map>
#include <tuple>

#include "base/text.h"
#include "core/waiting.h"
#include "sql/client/literal.h"
#include "sql/engine/packed.h"
#include "sql/engine/table_channel.h"

namespace vlt::sql {
namespace {

constexpr size_t kSome = 40;  // characters that a completely new text doesn't have

// Returns true if a text was made from the shown beginning of a longer one. `isSame`: it takes the place of that one,
// and isn't in another record. Pictures may have anything in common.
bool IsMadeOf(const Column& column, std::string_view text, std::string_view shown, bool isSame) {
  if (!isSame) return shown.size() >= kSome && text.find(shown) != text.npos;
  if (column.IsBinary()) return !WithoutFilling(text).empty();
  const bool isBytes = column.facts.type == ColumnFacts::Type::kBytes;
  const size_t run =
      isBytes ? std::min(shown.size(), kSome) : std::clamp<size_t>(shown.size() / 3, 1, kSome);
  const size_t step = run < kSome ? 1 : run;
  for (size_t at = isBytes ? shown.size() - run : 0; at + run <= shown.size(); at += step)
    if (text.find(shown.substr(at, run)) != text.npos) return true;
  return false;
}

// Returns true if nothing else can be asked after this failure.
bool IsOver(const Failure& failure) {
  return failure.kind == FailureKind::kLost || failure.kind == FailureKind::kUndone;
}

bool IsNumbered(Filling filling) {
  return filling >= Filling::kMissing && filling <= Filling::kAnyNumber;
}

}  // namespace

TableChannel::Row TableChannel::InHand() const {
  if (!position_.HasRecord()) return {};
  const bool isNow = std::max(changedAt_, state_->allChangedAt) <= position_.AsOf();
  if (const sql::Rows* written = position_.WrittenSince())
    return {written, 0, position_.AsOf(), isNow};
  return {&position_.InHand(), position_.Row(), position_.AsOf(), isNow};
}

// In an open transaction, a change is not final before its end.
void TableChannel::RunChange(const Statement& statement, sql::Rows& rows, const Statement* oneRow) {
  if (position_.HasHolder() && InTransaction()) HoldInTransaction();
  if (position_.HasHolder()) {
    ++state_->changes;
    position_.RunChange(statement, rows, oneRow);
  } else {
    JoinTransaction();
    session_->RunChange(statement, rows, oneRow);
  }
  changedAt_ = state_->changes;
}

// Changes the one row with a key. A table may have several, and a blank key may mean several. If its primary key
// prevents that, nobody has to look.
void TableChannel::ChangeOne(const Statement& statement, const Place& key, sql::Rows& rows) {
  const Statement& sent = Note(statement);
  Guarded(in, [&] {
    if (HasPrimaryKey()) return RunChange(sent, rows);
    const Statement row = table_.ToHold(key);
    RunChange(sent, rows, &row);
  });
}

// Returns true if all columns of the table's own primary key are in the first key. Asking takes as long as looking
// several times.
bool TableChannel::HasPrimaryKey(bool mustKnow) {
  constexpr int kSomeTimes = 10;
  if (mustKnow) looks_ = std::max(looks_, kSomeTimes - 1);
  if (hasPrimaryKey_ || ++looks_ != kSomeTimes) return hasPrimaryKey_;
  const std::vector<std::string> names = PrimaryKey();
  const auto isInFirstKey = [this](const std::string& name) {
    return std::ranges::any_of(Rows().Keys()[0].segments, [&](const Key::Segment& segment) {
      return Rows().Columns()[segment.column].name == name;
    });
  };
  return hasPrimaryKey_ = !names.empty() && std::ranges::all_of(names, isInFirstKey);
}

// --- From records to columns

// In a record from a list of fields, a number that is NULL shows as 0.
bool TableChannel::IsAsGiven(const Layout::Found& field, const Row& row) const {
  const sql::Column& column = Rows().Columns()[field.column];
  const std::optional<std::string_view> value = row.At(field.column);
  return (isZeroNothing_ && !value && Rows().Values().IsZero(column, field.text)) ||
         Rows().Values().IsAsGiven(column, field.text, value, SeparatorOf(separator));
}

sql::Rows TableChannel::AskOfColumns(std::string_view question, const Options& where) {
  const Database& kind = session_->Kind();
  const size_t at = question.find('?');
  Statement ask(question.substr(0, at));
  ask.Add(
      kind.folding == Folding::kNone ? where.table : Table::NameFor(where, kind, driver_.prefix),
      ValueKind::kText);
  ask += question.substr(at + 1);
  if (kind.schemasAreCatalogs && where.schema.empty())
    ask += " AND table_schema=DATABASE()";
  else if (kind.schemasAreCatalogs)
    (ask += " AND table_schema=").Add(where.schema, ValueKind::kText);
  sql::Rows answer;
  session_->Run(ask, answer);
  return answer;
}

void TableChannel::FindFilled() {
  if (!filled_.empty()) return;
  filled_.assign(columns_->size(), Filling::kNone);
  defaults_.assign(columns_->size(), "");
  if (session_->Kind().filled.empty()) return;
  std::vector<std::string> names;
  for (const ColumnFacts& column : *columns_) names.push_back(column.name);
  Guarded(in, [&] {
    try {
      FindFilledIn(options_, names);
    } catch (const Failure& failure) {
      // Not every user may ask that, and a lost server shows when the change runs.
      if (failure.kind == FailureKind::kOther || !session_->IsUsable()) return;
      filled_.clear();  // the next WRITE asks again
      throw;
    }
  });
}

// `names`: the columns of the channel, as they are called in that table or view. Empty if it doesn't have them.
void TableChannel::FindFilledIn(const Options& where, const std::vector<std::string>& names) {
  const Database& kind = session_->Kind();
  const sql::Rows answer = AskOfColumns(kind.filled, where);
  for (size_t row = 0; row < answer.Count(); ++row) {
    const auto column = std::ranges::find(names, answer.Text(row, 0));
    const auto filling = static_cast<Filling>(ToInt(answer.Text(row, 1)));
    const std::string expression = answer.Text(row, 2);
    if (column == names.end() || (filling == Filling::kKeyDefault && !CallsFunction(expression)))
      continue;
    const auto i = static_cast<size_t>(column - names.begin());
    filled_[i] = filling;
    if (filling >= Filling::kDefault) defaults_[i] = expression;
  }
  if (kind.viewText.empty()) return;
  const sql::Rows view = AskOfColumns(kind.viewText, where);
  std::map<std::pair<std::string, std::string>, std::vector<std::string>> tables;
  for (size_t i = 0; view.Count() && i < names.size(); ++i) {
    const auto behind = names[i].empty() ? std::nullopt : BehindView(view.Text(0, 0), names[i]);
    if (!behind) continue;
    std::vector<std::string>& there = tables[{behind->schema, behind->table}];
    there.resize(names.size());
    there[i] = behind->column;
  }
  for (const auto& [place, columns] : tables) {
    Options table = where;
    std::tie(table.schema, table.table) = place;
    FindFilledIn(table, columns);
  }
}

// Returns true if the database fills the column, whatever the record has there: a new row gets that value, and others
// keep theirs.
bool TableChannel::IsFilled(const Layout::Found& field) const {
  const Filling filling = filled_[field.column];
  if (filling == Filling::kNone || filling == Filling::kCalculated)
    return filling != Filling::kNone;
  const sql::Column& column = Rows().Columns()[field.column];
  const std::string_view text = TrimRight(field.text);
  if (!column.IsBinary() && text.empty()) return true;
  if (filling == Filling::kMissing || filling == Filling::kDefault) return false;
  return (filling == Filling::kKeyDefault && text == "0") || Rows().Values().IsZero(column, text);
}

// A program that has read a value can't replace it by an empty field. The value would stay, or become another one:
// MariaDB puts the current time in a timestamp.
void TableChannel::NeedUncleared(const Layout::Found& field, const Place& key) const {
  if (filled_[field.column] != Filling::kDefault || !position_.HasRecord() ||
      !InHand().At(field.column) || std::ranges::count(position_.Unread(), field.column) ||
      position_.Of(0) != key || IsAsGiven(field, InHand()))
    return;
  throw Failure{FailureKind::kOther,
                "The column " + Rows().Columns()[field.column].name + " must have a value", ""};
}

// Returns nothing if only the new row tells.
Value TableChannel::NewKeyPart(size_t column) {
  if (defaults_[column].empty()) return {};
  sql::Rows made;
  try {
    session_->Run(table_.Default(Rows().Columns()[column], defaults_[column]), made);
  } catch (const Failure& failure) {  // it may need other columns of the row
    if (IsOver(failure)) throw;
  }
  Value value = made.Count() ? made.Whole(0, 0) : Value();
  const bool isWritten = !session_->Kind().literalBegin.empty();
  if (value && isWritten && !Rows().Columns()[column].facts.isLiteral)
    value = ReadLiteral(value->text).text;
  return value;
}

// Adds what the record has of the first key, and values from the database where the record has none. Returns true if
// there are any: the row is a new one then.
bool TableChannel::CompleteKey(const Fields& fields, Place& key) {
  if (!HasKeys()) return false;
  bool isNew = false;
  const auto makePart = [&](size_t column) {
    isNew = true;
    return NewKeyPart(column);
  };
  const Row hand = InHand();
  const auto& segments = table_.Order(0);
  for (size_t i = 0; i < key.size(); ++i)  // the key beside the record
    if (!defaults_[segments[i].column].empty() &&
        key[i] == Rows().Values().BlankPart(Rows().Columns()[segments[i].column]))
      key[i] = makePart(segments[i].column);
  for (size_t i = key.size(); i < segments.size(); ++i) {
    const sql::Column& column = Rows().Columns()[segments[i].column];
    auto field = std::ranges::find(fields, segments[i].column, &Layout::Found::column);
    if (field == fields.end())
      key.push_back(Rows().Values().BlankPart(column));
    else if (hand.rows && (hand.At(field->column) || column.IsNumber()) && IsAsGiven(*field, hand))
      key.push_back(hand.Whole(field->column));
    else if (IsFilled(*field) && filled_[field->column] != Filling::kCalculated)
      key.push_back(makePart(field->column));
    else
      key.push_back(AsStored(column, Rows().Values().ToKeyValue(column, field->text)));
  }
  return isNew;
}

void TableChannel::NeedRoom(size_t column, const Value& value) const {
  const std::string excess = Rows().Values().Excess(Rows().Columns()[column], value);
  if (!excess.empty()) throw Failure{FailureKind::kOther, excess, ""};
}

// A program that changes a text has only what the record shows of it: the rest would be lost.
void TableChannel::NeedWhole(const Layout::Found& field, const Row& row, bool isSame) const {
  const sql::Column& column = Rows().Columns()[field.column];
  const auto value = row.rows ? row.At(field.column) : std::nullopt;
  const bool isHex = column.form == Column::Form::kHex;
  if (!value || column.IsNumber() || column.facts.IsDate() ||
      !(isHex || column.form == Column::Form::kUsual))
    return;
  const Literal literal = column.facts.isLiteral
                              ? ReadLiteral(*value)
                              : Literal{Literal::Kind::kText, std::string(*value)};
  if (literal.kind == Literal::Kind::kNumber) return;
  const std::string shown = Rows().Values().FieldText(column, value, SeparatorOf(separator));
  const std::string& whole = literal.text;
  const bool isDigits = isHex && column.facts.type == ColumnFacts::Type::kText;
  const size_t size = TrimRight(whole).size() / (isDigits ? 2 : 1);
  if (shown.empty() || size <= shown.size() || !IsMadeOf(column, field.text, shown, isSame)) return;
  const std::string most = std::to_string(shown.size()), all = std::to_string(size);
  const std::string form = isHex ? ":H" : column.IsBinary() ? ":B" : ":";
  throw Failure{FailureKind::kOther,
                "The record shows " + most + " of the " + all + " characters that " + column.name +
                    " has: the rest would be lost. " +
                    (column.most < Rows().Values().TextMax() ? "REC=" + column.name + form + all
                                                             : "TEXTMAX=" + all) +
                    " shows them all",
                ""};
}

// A copied record gets the complete text if it shows a part of one, and all characters of a text that has some without
// a byte.
Value TableChannel::Copied(const Layout::Found& field) const {
  const Row hand = InHand();
  const sql::Column& column = Rows().Columns()[field.column];
  const auto value = hand.rows ? hand.At(field.column) : std::nullopt;
  if (!value || column.IsNumber() || column.facts.IsDate() || !IsAsGiven(field, hand)) return {};
  // And not equal by chance
  const bool isSure = field.text.size() >= kSome || column.IsBinary() ||
                      column.facts.type == ColumnFacts::Type::kBytes;
  const bool isPart = hand.rows->IsLossy(hand.at, field.column) ||
                      (isSure && field.text != *value) || field.text.find('\0') != field.text.npos;
  return isPart ? hand.Whole(field.column) : Value();
}

TableChannel::Parts TableChannel::PartsOf(const Fields& fields, const Place& key,
                                          const Row& row) const {
  const auto& segments = HasKeys() ? table_.Order(0) : std::vector<Key::Segment>();
  Parts parts;
  auto addKey = [&](size_t i) {
    const size_t column = segments[i].column;
    const Filling filling = filled_[column];
    if (filling == Filling::kCalculated || (filling != Filling::kNone && !key[i])) return;
    const bool isSame = row.rows && row.Whole(column) == key[i];
    if (!isSame) NeedRoom(column, key[i]);
    parts.push_back({column, key[i], isSame});
  };
  for (size_t i = 0; i < segments.size() && keyIsApart; ++i) addKey(i);
  for (const Layout::Found& field : fields) {
    if (std::ranges::count(parts, field.column, &Layout::Part::column)) continue;
    auto segment = std::ranges::find(segments, field.column, &Key::Segment::column);
    if (segment != segments.end()) {
      addKey(static_cast<size_t>(segment - segments.begin()));
      continue;
    }
    if (IsFilled(field)) {
      NeedUncleared(field, key);
      continue;
    }
    const sql::Column& column = Rows().Columns()[field.column];
    const auto before = row.rows ? row.At(field.column) : std::nullopt;
    const bool isAsGiven = row.rows && IsAsGiven(field, row) &&
                           !(before && Rows().Values().HasLostBlanks(column, field.text, *before,
                                                                     SeparatorOf(separator)));
    if (isAsGiven && (before || column.IsNumber())) {
      parts.push_back({field.column, row.Whole(field.column), true});
      continue;
    }
    Value value = Copied(field);
    if (!value) {
      NeedWhole(field, row, true);
      NeedWhole(field, InHand(), false);
      value = Rows().Values().Changed(column, field.text, before);
      NeedRoom(field.column, value);
    }
    parts.push_back({field.column, value, isAsGiven && !value});
  }
  return parts;
}

// In a column for strings, these numbers have eight digits, so that they sort in their order.
Place TableChannel::IndexPlace(int64_t index) const {
  const bool isNumber = Rows().Columns()[Rows().Keys()[0].segments[0].column].IsNumber();
  return {isNumber ? std::to_string(index) : ZeroPadded(static_cast<int>(index), 8)};
}

// Returns the key of a record if it stands beside the record.
Place TableChannel::ApartKey(const Request& request) {
  if (!keyIsApart) return {};
  if (isIndexed_) {
    if (request.by == RecordBy::kIndex) return IndexPlace(request.index);
    if (HasRecordLock()) return position_.Of(0);
    const bool isThere = SelectEnd(0, true);
    const std::string last = isThere ? table_.PlaceOf(0, page_, 0)[0].value_or("0").text : "-1";
    NewPage();
    return IndexPlace(std::atoll(last.c_str()) + 1);
  }
  if (request.by == RecordBy::kKey) return table_.Complete(0, KeyValues(0, request.key));
  if (!position_.HasRecord()) Refuse();
  return position_.Of(0);
}

// --- WRITE

Answer TableChannel::Write(const Request& request, std::string_view record) {
  const bool mustExist = request.statement == Token::Update;
  hasMadeRecord = false;
  verb_ = mustExist ? "UPDATE" : request.statement == Token::Insert ? "INSERT" : "WRITE";
  if (mustExist) NeedKey();
  isZeroNothing_ = !request.wholeRecord;
  Place key = ApartKey(request);
  const Fields fields = Rows().Fields(record, SeparatorOf(separator));
  if (fields.empty() && !keyIsApart) Refuse(Error::Length);
  FindFilled();
  bool isNew = false;
  Guarded(in, [&] { isNew = CompleteKey(fields, key); });
  Answer answer{};
  const auto store = [&] { Guarded(in, [&] { answer = Store(fields, key, request, isNew); }); };
  if (!HasKeys()) {
    store();
    return answer;
  }
  Undisturbed(key, store);
  if (answer != Answer::kDone || !request.keepLock) return answer;
  // The written record is final, as in a file, and is locked from now on. If somebody else was faster, it isn't written
  // once more.
  std::vector<size_t> unread = position_.Unread();
  RetryWhileBusy(
      in, [this] { Hold(); }, WhenInterrupted::kGiveUp);
  position_.SetUnread(std::move(unread));
  return answer;
}

// `isNew`: the key comes from the database.
Answer TableChannel::Store(const Fields& fields, const Place& key, const Request& request,
                           bool isNew) {
  const bool mustBeNew = isNew || request.branch.missing || request.statement == Token::Insert;
  const bool mustExist = request.statement == Token::Update;
  const Row hand = HasKeys() ? InHand() : Row();  // otherwise none can be changed
  const Row row = hand.rows && position_.Of(0) == key ? hand : Row();
  if (mustExist || (row.rows && !mustBeNew)) {
    if (Replace(fields, key, row)) return Answer::kDone;
    if (mustExist) return Answer::kNoRecord;
    if (options_.mustFind)
      RaiseFailure(in, {FailureKind::kOther, "The row that was read is no longer there", ""});
  }
  std::exception_ptr refused;
  std::optional<std::string> duplicate;  // the database's own message
  try {
    const Parts parts = PartsOf(fields, key, row);
    // A row that contains such a number can't be a new one.
    const bool isNumbered =
        HasKeys() && std::ranges::any_of(parts, [this](const Layout::Part& part) {
          return filled_[part.column] == Filling::kAnyNumber;
        });
    if (isNumbered && mustBeNew && IsThere(key)) return Answer::kNoRecord;
    if (isNumbered && !mustBeNew && Replace(fields, key, {})) return Answer::kDone;
    sql::Rows made;
    Insert(parts, key, made);
    hasMadeRecord = true;
    if (HasKeys()) Written(parts, row, made);
    return Answer::kDone;
  } catch (const Failure& failure) {
    if (IsOver(failure) || failure.kind == FailureKind::kBusy) throw;
    refused = std::current_exception();
    if (failure.kind == FailureKind::kDuplicate) duplicate = failure.text;
  } catch (const ValueError&) {
    refused = std::current_exception();
  }
  // If a new row lacks a value, or can't have it, that says nothing about a row that exists.
  if (!duplicate && !IsUnique(key)) std::rethrow_exception(refused);
  // If the duplicate is not the first key, but another value that must be unique, there is no such row.
  if (!mustBeNew && HasKeys() && Replace(fields, key, {})) return Answer::kDone;
  if (!duplicate && !(mustBeNew && IsThere(key))) std::rethrow_exception(refused);
  if (duplicate) in.errors.texts.NoteLibrary(Error::NoRecord, *duplicate);
  return Answer::kNoRecord;
}

// Returns true if the database lets no second row have this key.
bool TableChannel::IsUnique(const Place& key) {
  if (!HasKeys() || !std::ranges::all_of(key, &Value::has_value)) return false;
  if (HasPrimaryKey(true)) return true;
  if (!session_->Kind().knowsConflicts) return false;
  try {
    sql::Rows plan;
    session_->Run(table_.NeedsUnique(), plan);
  } catch (const Failure&) {
    return false;
  }
  return true;
}

// Some databases regard "z001" and "Z001" as equal, or "BAR" and "BÄR": the row that they find may be another record.
// It is meant if the program has read it by that key. Case doesn't count in segments that programs see in one case
// only.
bool TableChannel::IsMeant(const Place& key, const Row& row) const {
  const Place found = table_.PlaceOf(0, *row.rows, row.at);
  if (position_.WasAskedBy(key) && position_.Of(0) == found) return true;
  const auto& segments = table_.Order(0);
  for (size_t i = 0; i < segments.size(); ++i) {
    if (Rows().Columns()[segments[i].column].facts.type != ColumnFacts::Type::kText) continue;
    const std::string_view wanted = TrimRight(key[i] ? std::string_view(key[i]->text) : ""),
                           there = TrimRight(found[i] ? std::string_view(found[i]->text) : "");
    if (segments[i].letters ? !EqualIgnoringCase(wanted, there) : wanted != there) return false;
  }
  return true;
}

// Changes the row with that key. Returns false if there is none. `row`: as it was read.
bool TableChannel::Replace(const Fields& fields, const Place& key, Row row) {
  sql::Rows found;
  if (!row.rows || row.asOf < state_->undoneAt) {  // otherwise the program has seen it as it is
    Run(table_.WithFirstKey(key), found);
    const Row there{&found, 0, state_->changes, true};
    if (found.Count() == 0 || (!row.rows && !IsMeant(key, there))) return false;
    row = there;
  }
  Parts parts = PartsOf(fields, key, row);
  // Another channel of this program may have changed the row since: a program that writes all of it as it was restores
  // it.
  if (!row.isNow && std::ranges::all_of(parts, &Layout::Part::isKept))
    for (Layout::Part& part : parts)
      part.isKept = std::ranges::count(table_.Order(0), part.column, &Key::Segment::column) > 0;
  if (!Update(parts, key)) return false;
  Written(parts, row, {});
  return true;
}

bool TableChannel::IsThere(const Place& key) {
  sql::Rows row;
  Guarded(in, [&] { session_->Run(table_.WithFirstKey(key), row); });
  return row.Count() > 0;
}

bool TableChannel::Update(const Parts& parts, const Place& key) {
  Parts changed = parts;
  // The row must still exist, whatever is written.
  const size_t first = table_.Order(0)[0].column;
  if (std::ranges::all_of(changed, &Layout::Part::isKept)) {
    if (filled_[first] == Filling::kAnyNumber || filled_[first] == Filling::kCalculated)
      return IsThere(key);
    changed.push_back({first, key[0]});
  }
  sql::Rows done;
  ChangeOne(table_.Update(changed, key), key, done);
  Count(Counter::kUpdates);
  return done.changed != 0 || (session_->Kind().countsChanged && IsThere(key));
}

// `row`: receives the row as it stands in the table, if the database has filled in a part of a key: all keys continue
// from there.
void TableChannel::Insert(const Parts& parts, const Place& key, sql::Rows& row) {
  const auto isMissing = [&parts](size_t column) {
    return std::ranges::count(parts, column, &Layout::Part::column) == 0;
  };
  bool isPartial = false;
  for (size_t i = 0; i < Rows().Keys().size(); ++i)
    isPartial |= std::ranges::any_of(table_.Order(i), isMissing, &Key::Segment::column);
  const Database& kind = session_->Kind();
  const bool bringsZero = std::ranges::any_of(parts, [this](const Layout::Part& part) {
    return filled_[part.column] == Filling::kZero && part.value == "0";
  });
  const auto tell = [&](std::string_view setting) {
    sql::Rows none;
    if (bringsZero && !setting.empty()) RunChange(Statement(setting), none);
  };
  tell(kind.keepsZero);
  std::optional<Failure> failed;
  do {
    failed.reset();
    try {
      RunChange(Note(table_.Insert(parts, implied_, isPartial)), row);
    } catch (const Failure& failure) {
      failed = failure;
    }
  } while (failed && failed->kind == FailureKind::kNoValue && FindImplied());
  if (!failed || !IsOver(*failed)) tell(kind.wishesByZero);
  if (failed) throw Failure(*failed);
  Count(Counter::kInserts);
  if (!isPartial || row.Count() > 0) return;
  size_t numbered = 0;
  while (numbered < filled_.size() && !(IsNumbered(filled_[numbered]) && isMissing(numbered)))
    ++numbered;
  Session& writer = position_.HasHolder() ? position_.Holder() : *session_;
  writer.Run(numbered < filled_.size() ? table_.LastNumbered(Rows().Columns()[numbered])
                                       : table_.WithFirstKey(key),
             row);
}

// Finds columns that must have a value and have no default: REC= may leave them out. Servers that aren't strict give
// them one.
bool TableChannel::FindImplied() {
  const Database& kind = session_->Kind();
  if (!implied_.empty() || kind.implied.empty()) return false;
  const sql::Rows answer = AskOfColumns(kind.implied, options_);
  for (size_t row = 0; row < answer.Count(); ++row) {
    if (answer.IsLossy(row, 0)) continue;  // no statement can name it
    const std::string name = answer.Text(row, 0);
    implied_.push_back(
        {name, ExactName(name, kind, driver_.prefix.quotesAll), answer.Text(row, 1)});
  }
  return !implied_.empty();
}

// Moves the channel to the record that was written. `before`: what the row had; `now`: what it has, if the database was
// asked.
void TableChannel::Written(const Parts& parts, const Row& before, const sql::Rows& now) {
  std::vector<size_t> unread;
  for (size_t i = 0; i < filled_.size(); ++i)
    if (filled_[i] == Filling::kDefault && !std::ranges::count(parts, i, &Layout::Part::column))
      unread.push_back(i);
  if (now.Count() == 1) {
    position_.Take(now, 0, state_->changes);
    position_.SetUnread(std::move(unread));
    NewPage();
    position_.SetWritten();
    return;
  }
  sql::Rows row;
  row.SetColumns(columns_);
  for (size_t i = 0; i < columns_->size(); ++i) {
    auto part = std::ranges::find(parts, i, &Layout::Part::column);
    if (before.rows && (part == parts.end() || part->isKept))
      row.AddFrom(*before.rows, before.at, i);
    else
      row.AddValue(part == parts.end() ? std::nullopt : part->value);
  }
  // A new row has values from the database where the record had none.
  const bool isKnown = before.rows ? before.isNow : parts.size() == columns_->size();
  const Place place = position_.From(key_);
  position_.Take(row, 0, isKnown ? state_->changes : before.asOf);
  position_.SetUnread(std::move(unread));
  // The rows that were read ahead are valid as long as this one has stayed where it was.
  if (before.isNow && changesThen_ + 1 == state_->changes && position_.From(key_) == place) {
    position_.LeavePage();
    changesThen_ = state_->changes;
  } else {
    NewPage();
  }
  position_.SetWritten();
}

// --- REMOVE

Answer TableChannel::Remove(const Request& request) {
  verb_ = "REMOVE";
  NeedKey();
  const bool isByIndex = isIndexed_ && request.by == RecordBy::kIndex;
  const bool isGiven = request.by == RecordBy::kKey || isByIndex;
  if (!isGiven && position_.IsNew()) Refuse();
  if (!isGiven && !position_.HasRecord()) return Answer::kNoRecord;
  sql::Rows row;
  if (isGiven) {
    FindByKey(0, isByIndex ? IndexPlace(request.index) : KeyValues(0, request.key), row);
    if (row.Count() == 0) return Answer::kNoRecord;
  }
  const Place key = isGiven ? table_.PlaceOf(0, row, 0) : position_.Of(0);
  sql::Rows done;
  Undisturbed(key, [&] { ChangeOne(table_.Remove(key), key, done); });
  if (done.changed == 0) return Answer::kNoRecord;
  Count(Counter::kDeletes);
  told_.place.clear();
  NewPage();
  if (isGiven) {
    position_.Take(row, 0, 0);
    position_.LeavePage();
  }
  position_.Forget();
  return Answer::kDone;
}

void TableChannel::Purge(const Request&) {
  verb_ = "PURGE";
  NewPage();
  sql::Rows done;
  const Statement& sent = Note(table_.Purge());
  Guarded(in, [&] { RunChange(sent, done); });
  position_.StartOver();
}

}  // namespace vlt::sql
