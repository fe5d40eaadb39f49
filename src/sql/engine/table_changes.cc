// WRITE and REMOVE in a table.
//
// A field that a program writes as it was read leaves its column alone. So nobody's change is undone by a program that
// only wanted to change another field, and what a record can't hold stays in the table.
#include <algorithm>

#include "base/text.h"
#include "core/waiting.h"
#include "sql/engine/table_channel.h"

namespace vlt::sql {

TableChannel::Row TableChannel::InHand() const {
  if (!position_.HasRecord()) return {};
  return {&position_.InHand(), position_.Row(),
          std::max(changedAt_, state_->allChangedAt) <= position_.AsOf()};
}

// A change waits for the end of an open transaction.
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

// Of the one row with a key: a table may have several, and a blank key may mean several. Where its primary key keeps
// them away, nobody has to look.
void TableChannel::ChangeOne(const Statement& statement, const Place& key, sql::Rows& rows) {
  const Statement& sent = Note(statement);
  Guarded(in, [&] {
    if (HasPrimaryKey()) return RunChange(sent, rows);
    const Statement row = table_.ToHold(key);
    RunChange(sent, rows, &row);
  });
}

// All columns of the table's own primary key are in the first key. To ask takes as long as to look some times.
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

// The row may have more than the record shows there: the rest of a long text, a letter without a byte, or the time of
// a day.
bool TableChannel::MayBeMore(const Layout::Found& field) const {
  const sql::Column& column = Rows().Columns()[field.column];
  if (std::ranges::count(table_.Order(0), field.column, &Key::Segment::column)) return false;
  if (column.facts.IsDate()) return column.facts.type == ColumnFacts::Type::kTime;
  if (column.IsNumber()) return column.IsBinary();
  return field.text.size() >= static_cast<size_t>(column.most) ||
         field.text.find('?') != field.text.npos;
}

// Adds what the record has of the first key.
void TableChannel::CompleteKey(const Fields& fields, Place& key) {
  if (!HasKeys()) return;
  const Row hand = InHand();
  const auto& segments = table_.Order(0);
  for (size_t i = key.size(); i < segments.size(); ++i) {
    const sql::Column& column = Rows().Columns()[segments[i].column];
    auto field = std::ranges::find(fields, segments[i].column, &Layout::Found::column);
    if (field == fields.end())
      key.push_back(Rows().Values().BlankPart(column));
    else if (hand.rows && hand.At(field->column) && IsAsGiven(*field, hand))
      key.push_back(hand.Whole(field->column));
    else
      key.push_back(AsStored(column, Rows().Values().ToKeyValue(column, field->text)));
  }
}

void TableChannel::NeedRoom(size_t column, const Value& value) const {
  const std::string excess = Rows().Values().Excess(Rows().Columns()[column], value);
  if (!excess.empty()) RaiseFailure(in, {Trouble::kOther, excess, ""});
}

TableChannel::Parts TableChannel::PartsOf(const Fields& fields, const Place& key,
                                          const Row& row) const {
  const auto& segments = HasKeys() ? table_.Order(0) : std::vector<Key::Segment>();
  Parts parts;
  auto addKey = [&](size_t i) {
    const size_t column = segments[i].column;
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
    const sql::Column& column = Rows().Columns()[field.column];
    const bool isAsGiven = row.rows && IsAsGiven(field, row);
    const auto old = isAsGiven ? row.At(field.column) : std::nullopt;
    const auto before = row.rows ? row.At(field.column) : std::nullopt;
    const Value value =
        old ? row.Whole(field.column) : Rows().Values().Changed(column, field.text, before);
    if (!old) NeedRoom(field.column, value);
    const bool isMore = old && (row.rows->IsLossy(row.at, field.column) ||
                                !Rows().Values().ShowsAll(column, *old, SeparatorOf(separator)));
    parts.push_back({field.column, value, isMore || (isAsGiven && row.isNow && (old || !value))});
  }
  return parts;
}

// In a column for texts they have eight digits, and so stand in their order.
Place TableChannel::IndexPlace(int64_t index) const {
  const bool isNumber = Rows().Columns()[Rows().Keys()[0].segments[0].column].IsNumber();
  return {isNumber ? std::to_string(index) : ZeroPadded(static_cast<int>(index), 8)};
}

// The key of a record, where it stands apart.
Place TableChannel::ApartKey(const Request& request) {
  if (!keyIsApart) return {};
  if (isIndexed_) {
    if (request.by == RecordBy::kIndex) return IndexPlace(request.index);
    if (HoldsRecord()) return position_.Of(0);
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
  verb_ = mustExist ? "UPDATE" : request.statement == Token::Insert ? "INSERT" : "WRITE";
  if (mustExist) NeedKey();
  Place key = ApartKey(request);
  const Fields fields = Rows().Fields(record, SeparatorOf(separator));
  if (fields.empty() && !keyIsApart) Refuse(Error::Length);
  CompleteKey(fields, key);
  if (!HasKeys())  // then none can be changed
    return Insert(PartsOf(fields, key, {})) ? Answer::kDone : Answer::kNoRecord;
  Answer answer{};
  Undisturbed(key, [&] { answer = Store(fields, key, request); });
  if (answer != Answer::kDone || !request.keepLock) return answer;
  // What is written is final, as in a file, and the record is held from now on. Nothing is written once more when
  // somebody else was faster.
  Insist(
      in, [this] { Hold(); }, WhenInterrupted::kGiveUp);
  return answer;
}

Answer TableChannel::Store(const Fields& fields, const Place& key, const Request& request) {
  const bool mustBeNew = request.branch.missing || request.statement == Token::Insert;
  const bool mustExist = request.statement == Token::Update;
  const Row hand = InHand();
  const Row row = hand.rows && position_.Of(0) == key ? hand : Row();
  if (mustExist || (row.rows && !mustBeNew)) {
    if (Replace(fields, key, row)) return Answer::kDone;
    if (mustExist) return Answer::kNoRecord;
    if (options_.mustFind)
      RaiseFailure(in, {Trouble::kOther, "Nobody has the row in hand any more", ""});
  }
  const Parts parts = PartsOf(fields, key, row);
  if (Insert(parts)) {
    Written(parts, row);
    return Answer::kDone;
  }
  // When not the first key stands there already, but another value that may stand only once, there is none.
  return !mustBeNew && Replace(fields, key, {}) ? Answer::kDone : Answer::kNoRecord;
}

// To some databases "z001" and "Z001" are the same, or "BAR" and "BÄR": the row that they find may be another record.
// It is meant when a program has got it by that key, and keys with letters of their own know no case.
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

// Changes the row with that key. False when there is none. `row`: as it was read.
bool TableChannel::Replace(const Fields& fields, const Place& key, Row row) {
  sql::Rows found;
  const bool isCut = !row.isNow && std::ranges::any_of(fields, [this](const Layout::Found& field) {
    return MayBeMore(field);
  });
  if (!row.rows || isCut) {
    Run(table_.WithFirstKey(key), found);
    const Row there{&found, 0};
    if (found.Count() == 0 || (!row.rows && !IsMeant(key, there))) return false;
    row = there;
  }
  const Parts parts = PartsOf(fields, key, row);
  if (!Update(parts, key)) return false;
  row.isNow = row.isNow || found.Count() > 0;
  Written(parts, row);
  return true;
}

bool TableChannel::Update(const Parts& parts, const Place& key) {
  Parts changed = parts;
  // The row must still be there, whatever is written.
  if (std::ranges::all_of(changed, &Layout::Part::isKept))
    changed.push_back({table_.Order(0)[0].column, key[0]});
  sql::Rows done;
  ChangeOne(table_.Update(changed, key), key, done);
  Count(Counter::kUpdates);
  if (done.changed != 0 || !session_->Kind().countsChanged) return done.changed != 0;
  Guarded(in, [&] { session_->Run(table_.WithFirstKey(key), done); });
  return done.Count() > 0;
}

// False for a duplicate.
bool TableChannel::Insert(const Parts& parts) {
  bool isNew = true;
  Guarded(in, [&] {
    sql::Rows done;
    for (;;) {
      try {
        RunChange(Note(table_.Insert(parts, implied_)), done);
        return;
      } catch (const Failure& failure) {
        if (failure.trouble == Trouble::kNoValue && FindImplied()) continue;
        if (failure.trouble != Trouble::kDuplicate) throw;
        isNew = false;
        return;
      }
    }
  });
  if (isNew) Count(Counter::kInserts);
  return isNew;
}

// Columns that must have a value, and have no default: REC= may leave them out. Servers that aren't strict give them one.
bool TableChannel::FindImplied() {
  const Database& kind = session_->Kind();
  if (!implied_.empty() || kind.implied.empty()) return false;
  Statement ask(kind.implied);
  ask.Add(options_.table, ValueKind::kText);
  ask += " AND table_schema=";
  if (options_.schema.empty())
    ask += "DATABASE()";
  else
    ask.Add(options_.schema, ValueKind::kText);
  sql::Rows answer;
  session_->Run(ask, answer);
  for (size_t row = 0; row < answer.Count(); ++row) {
    const std::string name = answer.Text(row, 0);
    implied_.push_back(
        {name, ExactName(name, kind, driver_.prefix.quotesAll), answer.Text(row, 1)});
  }
  return !implied_.empty();
}

// The channel stands at the record that was written. `before`: what the row had.
void TableChannel::Written(const Parts& parts, const Row& before) {
  sql::Rows row;
  row.SetColumns(columns_);
  for (size_t i = 0; i < columns_->size(); ++i) {
    auto part = std::ranges::find(parts, i, &Layout::Part::column);
    if (before.rows && (part == parts.end() || part->isKept))
      row.AddFrom(*before.rows, before.at, i);
    else
      row.AddValue(part == parts.end() ? std::nullopt : part->value);
  }
  // A new row has values that the database gives where the record had none.
  const bool isKnown = before.rows ? before.isNow : parts.size() == columns_->size();
  const Place place = position_.From(key_);
  position_.Take(row, 0, isKnown ? state_->changes : 0);
  // The rows read ahead are good as long as this one stays where it was.
  if (before.isNow && changesThen_ + 1 == state_->changes && position_.From(key_) == place) {
    position_.LeavePage();
    changesThen_ = state_->changes;
  } else {
    NewPage();
  }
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
