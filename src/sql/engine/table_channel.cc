#include "sql/engine/table_channel.h"

#include <algorithm>
#include <cstdlib>

#include "base/text.h"
#include "channels/callback_locks.h"
#include "channels/channels.h"
#include "channels/field_list.h"
#include "core/code.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/source.h"
#include "core/waiting.h"
#include "sql/client/literal.h"

namespace vlt::sql {
namespace {

Paging PagingFor(const Driver& driver, const Options& options, const Database& database) {
  if (options.pagesByRowNumber)
    return *options.pagesByRowNumber ? DatabaseCalled("Oracle").paging : database.paging;
  return driver.pagesLike.empty() ? database.paging : DatabaseCalled(driver.pagesLike).paging;
}

std::shared_ptr<StoredFieldList> CompileList(Interpreter& in, const std::string& items) {
  const CompileResult list = CompileSource(in, "IOLIST " + items);
  if (list.error) RaiseError(in, Error::FieldList);
  // After the line's number and the word IOLIST, without the end
  constexpr size_t kHead = 3;
  return std::make_shared<StoredFieldList>(
      std::string_view(list.code).substr(kHead, list.code.size() - kHead - 1));
}

// Cache for OPEN LOAD and some options, shared by all channels with the same table.
std::shared_ptr<RecordCache> CacheFor(State& state, const Options& o, const Driver& driver,
                                      bool isForLoad, const std::string& place) {
  const bool isWhole = isForLoad || o.cachesAll;
  if (driver.prefix.caching == Caching::kNone || (!isWhole && o.cacheTime == 0)) return nullptr;
  std::weak_ptr<RecordCache>& known =
      state.caches[place + '\n' + o.schema + '.' + o.table + (isWhole ? "\n*" : "")];
  std::shared_ptr<RecordCache> cache = known.lock();
  if (!cache) {
    cache = std::make_shared<RecordCache>(o.cacheSize, isWhole ? 0 : o.cacheTime);
    known = cache;
  }
  return cache;
}

std::shared_ptr<const Rows::ColumnList> ColumnsOf(const Layout& layout) {
  auto columns = std::make_shared<Rows::ColumnList>();
  for (const Column& column : layout.Columns()) columns->push_back(column.facts);
  return columns;
}

// A key that ends in $FF$ is a place in the order: programs use it to go to the end of a group.
bool EndsHigh(std::string_view key) {
  return TrimRight(TrimRight(key, '\0')).ends_with('\xFF');
}

int64_t ToNumber(const std::string& text) {
  return std::atoll(text.c_str());
}

}  // namespace

TableChannel::TableChannel(Interpreter& i, const Opening& opening, const Options& options,
                           const std::vector<ColumnFacts>& facts, SessionPtr session,
                           const Driver& driver)
    : SqlChannel(i, opening, options, std::move(session), driver),
      table_(options, facts, session_->Kind(), driver.prefix,
             PagingFor(driver, options, session_->Kind()), i.arithmetic),
      columns_(ColumnsOf(table_.Rows())),
      isIndexed_(!options.indexColumn.empty()),
      lock_(LockOf(i, options, *session_)),
      position_(table_),
      changedAt_(state_->changedAt[session_->Place() + '\n' +
                                   MapBytes(options.schema + '.' + options.table, kLowerCase)]) {
  const Layout& layout = Rows();
  recordSize = bufferSize = layout.RecordSize();
  readOnly = readOnly || options.readsOnly;
  hasByteFields = layout.HasBytes();
  highestKey = std::max(static_cast<int>(layout.Keys().size()) - 1, 0);
  keyIsApart = options.keyIsApart;
  for (const auto& key : layout.Keys()) keyNames.push_back(key.name);
  for (int type = 0; type < layout.Types(); ++type)
    lists_.push_back(CompileList(in, layout.FieldList(type, [this](const std::string& name) {
      return CompileSource(in, "LET " + name + "=0").error.has_value();
    })));
  fieldList = ownList = lists_[0];
  if (HasKeys()) cache_ = CacheFor(*state_, options, driver, opening.forLoad, session_->Place());

  bool isOpen = false;
  Guarded(in, [&] {
    if (options.usesNamedLocks && session_->TheClient().Locks())
      serverLock_ = LockByName(state_, session_, options.table);
    else if (options.locksAtServer)
      serverLock_ = LockTables(session_, options.database, options.table, options.timeLimit);
    // If the server has named locks, it alone knows who has the table open.
    const bool isByName = serverLock_ && !options.locksAtServer;
    isOpen = isByName ||
             (opening.exclusive && !serverLock_ ? lock_.TryLockExclusive() : lock_.TryLockShared());
    if (isOpen && serverLock_) isOpen = serverLock_->Open(opening.exclusive);
  });
  if (!isOpen) Refuse(Error::Busy);  // somebody else has locked the table
}

void TableChannel::Close() {
  rest_.reset();
  state_->holders.erase(this);
  serverLock_.reset();
  lock_.Close();
  SqlChannel::Close();
}

// Returns the names of the primary key's columns, if the database tells them.
std::vector<std::string> TableChannel::PrimaryKey() {
  std::vector<std::string> names;
  try {
    sql::Rows key;
    const size_t column =
        session_->Catalog(Client::List::kPrimaryKey, {options_.schema, options_.table}, key);
    for (size_t row = 0; row < key.Count(); ++row) names.push_back(key.Text(row, column));
  } catch (const Failure&) {  // the program's statement works without them
  }
  return names;
}

void TableChannel::NeedKey() {
  if (HasKeys()) return;
  std::string text =
      "To find records by a key, the table needs KEY=, KEYDATA= or IND= in its options";
  const char* before = ". Its primary key is KEY=";
  for (const std::string& name : PrimaryKey()) (text += std::exchange(before, ",")) += name;
  RaiseFailure(in, {FailureKind::kOther, text, ""}, Error::NotAllowed);
}

void TableChannel::UseKey(const Request& request) {
  NeedKey();
  const size_t key = static_cast<size_t>(request.keyNumber >= 0 ? request.keyNumber : defaultKey);
  if (key == key_) return;
  key_ = key;
  begun_ = position_.From(key_);
  NewPage();
}

// Rows that differ may look alike in a key: because of NULL and an empty string, characters without a byte, or trailing
// blanks. A program that uses the key of the current record, or the one that a function returned last, means that row.
Place TableChannel::Known(size_t key, std::string_view text) const {
  if (table_.HasLetters(key)) return {};
  if (!told_.place.empty() && told_.key == key && told_.text == text) return told_.place;
  if (!position_.HasRecord()) return {};
  Place place = position_.Of(key);
  place.resize(Rows().Keys()[key].segments.size());
  return Rows().KeyText(Rows().Keys()[key], place) == text ? place : Place();
}

Place TableChannel::KeyValues(size_t key, std::string_view text, Bound bound) {
  if (bound == Bound::kNone)
    if (Place known = Known(key, text); !known.empty()) return known;
  const auto& segments = Rows().Keys()[key].segments;
  Place values = Rows().KeyValues(Rows().Keys()[key], TrimRight(text, '\0'), bound);
  for (size_t i = 0; i < values.size(); ++i)
    values[i] = AsStored(Rows().Columns()[segments[i].column], std::move(values[i]), bound);
  return bound == Bound::kLast ? BesideRows(key, std::move(values)) : values;
}

// The key continues among the rows that share the first values of a place. Rows may have trailing blanks there that a
// key doesn't show, or an empty string in place of NULL. If no row has exactly the given values, this returns the place
// with the values of rows that look the same, as far as there are any.
Place TableChannel::BesideRows(size_t key, Place place) {
  const Place given(place.begin(), place.end() - (place.empty() ? 0 : 1));
  if (!table_.MayLookAlike(key, given) || std::ranges::any_of(given, IsBetweenValues)) return place;
  const auto isThere = [&](const Place& begin) {
    sql::Rows row;
    FindRow(table_.WithBegin(key, begin), row);
    return row.Count() > 0;
  };
  if (isThere(given)) return place;
  Place begin;
  for (const Value& value : given) {
    begin.push_back(value);
    if (table_.MayLookAlike(key, begin.size() - 1, value) && !isThere(begin) &&
        !GoToNextAlike(key, begin, begin.size() - 1, value))
      break;
  }
  std::ranges::move(begin, place.begin());
  return place;
}

// Returns the place before all rows that a program means by the first values of a key: they may have trailing blanks
// there, letters in another case, or an empty string in place of NULL. `isBegin`: a range begins there, and
// Table::Beyond finds the rows with trailing blanks itself.
Place TableChannel::BeforeRows(Place place, bool isBegin) {
  place = BesideRows(key_, std::move(place));
  if (place.empty()) return place;
  const size_t last = place.size() - 1;
  const sql::Key::Segment& segment = table_.Order(key_)[last];
  const Value given = place[last];
  if (segment.letters && given && given->form == Content::Form::kBytes &&
      GoToNextAlike(key_, place, last, given))
    place[last]->text = TrimRight(place[last]->text);
  if (segment.isDescending && !(isBegin && given))
    place[last] = Rows().Values().LastAlike(Rows().Columns()[segment.column], place[last]);
  return place;
}

// Replaces the column's value with the next one that looks like `given`, in rows that share the values before it.
// Returns false if there is none.
bool TableChannel::GoToNextAlike(size_t key, Place& place, size_t column, const Value& given) {
  Value& value = place[column];
  if (value && !table_.Order(key)[column].letters && !table_.MayLookAlike(key, column, value))
    return false;
  sql::Rows row;
  const auto end = place.begin() + static_cast<ptrdiff_t>(column) + 1;
  FindRow(table_.WithNextAlike(key, {place.begin(), end}, given), row);
  if (row.Count()) value = table_.PlaceOf(key, row, 0)[column];
  return row.Count() > 0;
}

// A 7 in a program may be a string in a column without a type, and 0.3 may have more digits than it shows.
Value TableChannel::AsStored(const sql::Column& column, Value value, Bound bound) {
  const auto isNumber = [](std::string_view written) {
    return ReadLiteral(written).kind == Literal::Kind::kNumber;
  };
  if (!column.facts.isLiteral || !value || IsBehindAll(value) || !isNumber(value->text))
    return value;
  sql::Rows there;
  const bool isPlace = IsBetweenValues(value);
  Run(table_.LikeNumber(column, value->text, bound == Bound::kLast || isPlace), there);
  if (there.Count()) {
    Value stored = there.Whole(0, 0);
    if (isPlace) stored->form = value->form;
    return stored;
  }
  if (column.IsNumber()) return value;
  Run(table_.First(column), there);
  return there.Count() && !isNumber(there.Text(0, 0)) ? InQuotes(value->text) : value;
}

Answer TableChannel::GiveKey(const Place& place, std::string_view& key) {
  const sql::Key& ours = Rows().Keys()[key_];
  told_ = {key_, Rows().KeyText(ours, place), place};
  told_.place.resize(ours.segments.size());
  key = told_.text;
  return Answer::kDone;
}

// --- Reading

Answer TableChannel::Read(const Request& request, std::string_view& record) {
  const bool isExtract = request.statement == Token::Extract;
  verb_ = isExtract ? "EXTRACT" : request.statement == Token::Find ? "FIND" : "READ";
  if (!isExtract) return ReadRow(request, record);
  NeedKey();
  const bool isLocked = position_.IsLocked() && IsHeldForProgram(*this);
  if (position_.IsLocked() && request.by == RecordBy::kOrder) {
    if (isLocked) RaiseBusy(in);
    return FoundAgain(record);
  }
  // While somebody else has locked the record, the channel stays where it is.
  Position::Undo undo(position_);
  Answer answer = IsInHand(request) ? Answer::kDone : ReadRow(request, record);
  if (answer == Answer::kDone && isLocked && position_.LockedKey() == position_.Of(0))
    RaiseBusy(in);
  if (answer == Answer::kDone && !Hold()) answer = Answer::kNoRecord;
  undo.isDone = true;
  if (answer != Answer::kDone) ReleaseRecordLock();
  record = record_;
  return answer;
}

// Returns true if the request means the current record. Others may have its key, and the first of them is not meant.
bool TableChannel::IsInHand(const Request& request) {
  if (request.by != RecordBy::kKey || isIndexed_ || !position_.HasRecord()) return false;
  UseKey(request);
  if (key_ > 0) return false;
  try {
    return KeyValues(0, request.key) == position_.Of(0);
  } catch (const ValueError&) {
    return false;
  }
}

Answer TableChannel::ReadRow(const Request& request, std::string_view& record) {
  if (request.by == RecordBy::kIndex && request.index < 0) {
    const Answer answer = DescribeColumn(*columns_, -request.index, record_);
    record = record_;
    return answer;
  }
  if (request.by == RecordBy::kIndex && !isIndexed_) return ReadNumbered(request, record);
  if (!HasKeys() && request.by == RecordBy::kOrder) {
    if (!AdvanceWithoutKey()) return Answer::kEnd;
    Take(next_++);
    return Found(record);
  }
  UseKey(request);
  if (request.by == RecordBy::kNumber) return ReadNumbered(request, record);
  if (request.isBegin && !isIndexed_) {
    const Answer answer = ReadFrom(request, record);
    // A range of a single key finds its row in any case, even if the column sorts lower-case letters after all others.
    const bool isSingle = TrimRight(request.key) == TrimRight(request.lastKey);
    if (answer != Answer::kEnd || !isSingle || !table_.HasLetters(key_)) return answer;
  }
  if (request.by != RecordBy::kOrder) return ReadByKey(request, record);
  if (position_.IsLocked()) return FoundAgain(record);
  if (!Advance(request.lastKey, position_.ComesAgain())) return Answer::kEnd;
  Take(next_++);
  return Found(record);
}

Answer TableChannel::Found(std::string_view& record) {
  record = record_;
  return Answer::kDone;
}

// Returns the current record once more.
Answer TableChannel::FoundAgain(std::string_view& record) {
  position_.SetUnread({});
  record_.clear();
  Rows().AddRecord(record_, position_.InHand(), position_.Row(), SeparatorOf(separator));
  return Found(record);
}

// Finds the first row, in their order, that has these values. If there is none, finds a row that looks the same in a
// key.
void TableChannel::FindByKey(size_t key, const Place& values, sql::Rows& row) {
  Count(Counter::kSelects);
  FindRow(table_.WithKey(key, values), row);
  if (row.Count() == 0) {
    const Place whole = table_.Complete(key, values);
    if (table_.HasLetters(key) && table_.MayLookAlike(key, whole))
      FindRow(table_.WithKey(key, whole, 0), row);
    else if (!table_.HasLetters(key))
      FindAlike(key, whole, 0, true, row);
  }
  if (row.Count() && !HasHighLetters(key, values, row)) row.Clear();
}

// Leaves `row` empty also if the database refuses a value, such as an invalid UUID: no row has it.
void TableChannel::FindRow(const Statement& statement, sql::Rows& row) {
  const Statement& sent = Note(statement);
  Guarded(in, [&] {
    try {
      session_->Run(sent, row);
    } catch (const Failure& failure) {
      if (failure.kind != FailureKind::kNoSuchValue) throw;
      row.Clear();
    }
  });
}

// Finds a row that looks the same in a key. Tries the values that look alike one after the other, because an index
// needs a single value in each column but the last. Before the column `from`, the place already has such values.
// `isGiven`: they are those of the key, which no row has exactly.
void TableChannel::FindAlike(size_t key, Place place, size_t from, bool isGiven, sql::Rows& row) {
  const size_t last = place.size() - 1;
  while (from < last && !table_.MayLookAlike(key, from, place[from])) ++from;
  if (from == last) {
    if (!isGiven || table_.MayLookAlike(key, last, place[last]))
      FindRow(table_.WithKey(key, place, last), row);
    return;
  }
  const Value given = place[from];
  do {
    FindAlike(key, place, from + 1, isGiven, row);
    isGiven = false;
  } while (row.Count() == 0 && GoToNextAlike(key, place, from, given));
}

// Some collations regard "ÿ" as "y". With "Mar"+$FF$, which is a place after all names that begin with "Mar", they find
// "Mary".
bool TableChannel::HasHighLetters(size_t key, const Place& values, const sql::Rows& row) const {
  const auto endsHigh = [](std::string_view text) {
    return text.ends_with('\xFF') || text.ends_with('\x9F');
  };
  for (size_t i = 0; i < values.size(); ++i) {
    if (!values[i] || values[i]->form != Content::Form::kBytes || !endsHigh(values[i]->text))
      continue;
    const Value found = table_.PlaceOf(key, row, 0)[i];
    if (found && !endsHigh(TrimRight(found->Bytes()))) return false;
  }
  return true;
}

// Reads the first row that is not before a key.
Answer TableChannel::ReadFrom(const Request& request, std::string_view& record) {
  Place first;
  try {
    first = KeyValues(key_, request.key, Bound::kFirst);
  } catch (const ValueError& error) {
    if (error.error != Error::ValueKind) throw;
    return Answer::kEnd;  // no number has letters
  }
  position_.Miss(key_, first);
  NewPage();
  if (!Advance(request.lastKey, true)) return Answer::kEnd;
  Take(next_++);
  begun_ = position_.From(key_);
  return Found(record);
}

Answer TableChannel::ReadByKey(const Request& request, std::string_view& record) {
  const bool isByIndex = isIndexed_ && request.by == RecordBy::kIndex;
  if (isIndexed_ && !isByIndex) Refuse();
  Place wanted;
  try {
    wanted = isByIndex ? IndexPlace(request.index) : KeyValues(key_, request.key);
  } catch (const ValueError& error) {
    if (error.error != Error::ValueKind) throw;
    // No number has letters. But the next record may be the first one of a month, for example.
    if (request.statement != Token::Find) GoToPlace(request.key);
    return Answer::kNoRecord;
  }
  // The row whose key KEY( has just returned is here already, and it is meant even if others have its key.
  if (isNextTold_ && IsFresh()) {
    Place next = table_.PlaceOf(key_, page_, next_);
    next.resize(Rows().Keys()[key_].segments.size());
    const bool isExact = next == wanted || (told_.text == request.key && told_.place == next);
    for (Value& value : next)
      if (value) value = value->Bytes();
    if (isExact || next == wanted) {
      Take(next_++);
      return Found(record);
    }
  }
  const bool mayKeep = cache_ && request.statement != Token::Extract &&
                       (key_ == 0 || driver_.prefix.caching == Caching::kAllKeys);
  std::string name = std::to_string(key_);
  for (const Value& value : wanted)
    name += value ? ' ' + std::to_string(value->text.size()) + '=' + value->text : " none";
  if (const sql::Rows* kept = mayKeep ? cache_->Find(name, state_->changes) : nullptr) {
    NewPage() = *kept;
  } else {
    NewPage();
    if (wanted.empty() || !IsBehindAll(wanted.back())) FindByKey(key_, wanted, page_);
    if (mayKeep && page_.Count()) cache_->Put(name, page_);
  }
  if (TakeFirst(record)) {
    begun_ = position_.From(key_);
    if (key_ == 0) position_.SetAskedBy(table_.Complete(0, wanted));
    return Answer::kDone;
  }
  if (request.statement != Token::Find) position_.Miss(key_, wanted);
  if (request.statement != Token::Find && EndsHigh(request.key)) GoToPlace(request.key);
  return isIndexed_ ? Missing(wanted, record) : Answer::kNoRecord;
}

// Goes to the place of a key that no record has. The channel stays where it is if the key has no place in the order
// either.
void TableChannel::GoToPlace(std::string_view key) {
  try {
    Place place = KeyValues(key_, key, Bound::kFirst);
    NewPage();
    position_.Miss(key_, std::move(place));
  } catch (const ValueError& error) {
    if (error.error != Error::ValueKind) throw;
  }
}

// Returns the place of a record, or the one where it would stand.
Place TableChannel::PlaceFor(std::string_view key) {
  try {
    if (!EndsHigh(key)) {
      const Place place = KeyValues(key_, key);
      if (place.size() < table_.Order(key_).size()) return BeforeRows(place, false);
      sql::Rows row;
      if (table_.MayLookAlike(key_, place) && place != Known(key_, key))
        FindByKey(key_, place, row);
      return row.Count() ? table_.PlaceOf(key_, row, 0) : BesideRows(key_, place);
    }
  } catch (const ValueError& error) {
    if (error.error != Error::ValueKind) throw;
  }
  return BesideRows(key_, KeyValues(key_, key, Bound::kFirst));
}

// A number between others may have no row.
Answer TableChannel::Missing(const Place& wanted, std::string_view& record) {
  if (!Advance({})) return Answer::kEnd;
  if (!driver_.prefix.fillsGaps) return Answer::kNoRecord;
  GoBefore(wanted);
  record = {};
  return Answer::kDone;
}

// RNO= counts from 1 in the order of the key, IND= from 0 where reading in order has begun.
Answer TableChannel::ReadNumbered(const Request& request, std::string_view& record) {
  if (request.by == RecordBy::kIndex) {
    if (!driver_.prefix.numbersRows) Refuse(Error::NotAvailable);
    if (HasKeys())
      GoBefore(begun_);
    else
      hasBegun_ = false;
    for (int64_t left = request.index;; --left) {
      if (!(HasKeys() ? Advance({}) : AdvanceWithoutKey())) return Answer::kEnd;
      Take(next_++);
      if (left <= 0) return Found(record);
    }
  }
  bool isThere = false;
  if (options_.numbersByProcedure) {
    try {
      session_->Run(Note(table_.NumberedByProcedure(key_, request.index)), NewPage());
      isThere = page_.Columns().size() == Rows().Columns().size();
    } catch (const Failure&) {  // the database has no such procedure
    }
  }
  if (!isThere) Select(table_.Numbered(key_, request.index));
  return TakeOnly(record) ? Answer::kDone : Answer::kEnd;
}

void TableChannel::MoveBy(const Request& request, int records) {
  for (; records > 0; --records) {
    if (!(HasKeys() ? Advance(request.lastKey) : AdvanceWithoutKey())) return;
    Take(next_++);
  }
  if (records == 0) return;
  NeedKey();  // rows without an order have none before them
  std::string_view record;
  for (; records < 0 && StepBack(); ++records) TakeOnly(record);
  // After a move to one step before the first row, that row comes next. Only beyond that place is the end.
  if (records < 0) GoBefore({});
  isBeyondFirst_ = records < -1;
}

void TableChannel::MarkPosition() {
  if (HasKeys())
    position_.MarkPosition();
  else
    noted_ = {hasBegun_, pages_, next_, page_.Count()};
}

PositionRestorer TableChannel::SavePosition(bool) {
  if (HasKeys())
    return [this, snapshot = position_.MarkedPosition()] {
      if (position_.IsLocked() && !position_.IsLockedAt(*snapshot)) ReleaseRecordLock();
      position_.GoBack(*snapshot);
      NewPage();
    };
  // Rows without an order can be read again as long as they are here.
  return [this, noted = noted_] {
    if (!noted.hasBegun)
      hasBegun_ = false;
    else if (pages_ == noted.pages)
      next_ = noted.next;
    else if (pages_ == noted.pages + 1 && noted.next == noted.count)
      next_ = 0;
  };
}

// --- Keys

Answer TableChannel::Key(const Request& request, KeyOf which, std::string_view& key) {
  constexpr std::string_view kVerbs[] = {"KEC", "KEY", "KEP", "KEF", "KEL", "KEN"};
  verb_ = kVerbs[static_cast<size_t>(which)];
  const bool isGiven = request.by == RecordBy::kKey;
  if (which == KeyOf::kStep && !isGiven) return Inform(request, *columns_, key);
  if (isIndexed_) Refuse();
  BeforeMove(in, *this);
  UseKey(request);
  if (which == KeyOf::kStep) return KeyAfter(request, key);
  std::string_view record;
  if (request.by == RecordBy::kNumber) {
    Select(table_.Numbered(key_, request.index));
    if (page_.Count() == 0) return Answer::kEnd;
    const Place numbered = table_.PlaceOf(key_, page_, 0);
    NewPage();
    return GiveKey(numbered, key);
  }
  if (which == KeyOf::kCurrent)
    return position_.HasRecord() ? GiveKey(position_.Of(key_), key) : Answer::kNoRecord;
  if (which == KeyOf::kNext && position_.IsLocked() && !isGiven)
    return GiveKey(position_.Of(key_), key);
  if (which == KeyOf::kPrevious && !isGiven && in.parameters[param::kKeysFollowOrder] &&
      position_.HasRecord() && !position_.ComesAgain())
    return GiveKey(position_.Of(key_), key);

  // A record that a program has locked, and is going to write, remains the current one.
  std::optional<Position::Undo> undo;
  if (driver_.prefix.isUnmoved || position_.ComesAgain()) undo.emplace(position_);
  if (!undo && (isGiven || which != KeyOf::kNext)) KeepLoopPositions(in, *this);
  if (isGiven) GoBefore(PlaceFor(request.key));
  bool isThere = false;
  if (which == KeyOf::kNext) {
    isThere = Advance(request.lastKey, !isGiven && position_.ComesAgain());
    if (isThere) GiveKey(table_.PlaceOf(key_, page_, next_), key);
    isNextTold_ = isThere;
    if (isGiven && undo) NewPage();
    return isThere ? Answer::kDone : Answer::kEnd;
  }
  isThere = which == KeyOf::kPrevious ? StepBack() : SelectEnd(key_, which == KeyOf::kLast);
  if (isThere) GiveKey(table_.PlaceOf(key_, page_, 0), key);
  if (isThere && !undo) {
    TakeOnly(record);
    begun_ = position_.From(key_);
  }
  NewPage();
  return isThere ? Answer::kDone : Answer::kEnd;
}

// The text of a first key is the same however the database writes its values. NULL looks like an empty string there.
std::string TableChannel::PlaceInKey(int key) {
  const auto number = static_cast<size_t>(key);
  if (number >= Rows().Keys().size() || !position_.HasRecord()) return {};
  Place place = position_.Of(number);
  if (key == 0) place.resize(Rows().Keys()[0].segments.size());
  std::string text;
  for (const Value& value : place) {
    text += value ? '=' : '-';
    if (key > 0 && value) text += std::to_string(value->text.size()) + ' ' + value->text;
  }
  return key > 0 ? text : text + Rows().KeyText(Rows().Keys()[0], place);
}

// KEN( with KEY=: returns the key after that one. The channel stays where it is.
Answer TableChannel::KeyAfter(const Request& request, std::string_view& key) {
  sql::Rows row;
  FindByKey(key_, KeyValues(key_, request.key), row);
  if (row.Count() == 0) return Answer::kNoRecord;
  const Place place = table_.PlaceOf(key_, row, 0);
  const bool isThere = SelectOne(key_, place, table_.FirstStep(key_, place), false);
  if (isThere) GiveKey(table_.PlaceOf(key_, page_, 0), key);
  NewPage();
  return isThere ? Answer::kDone : Answer::kEnd;
}

Answer TableChannel::Index(const Request& request, vlt::Number& index) {
  if (!isIndexed_) Refuse();
  UseKey(request);
  if (!Advance({})) return Answer::kEnd;
  index = ToNumber(table_.PlaceOf(0, page_, next_)[0].value_or("0").text);
  return Answer::kDone;
}

// Returns the number, from 1, in the order of the key: of the record with the given key, which then is the current one,
// or otherwise of the current record. With some prefixes, as in files, the channel stays where it is, and without a
// given key it is the number of the next record.
Answer TableChannel::RecordNumber(const Request& request, vlt::Number& number) {
  const bool numbersNext = driver_.prefix.numbersNext;
  const bool isGiven = request.by == RecordBy::kKey;
  UseKey(request);
  Place place = position_.From(key_);
  if (isGiven) {
    if (request.key.empty()) return Answer::kNoRecord;
    sql::Rows found;
    FindByKey(key_, KeyValues(key_, request.key), found);
    if (found.Count() == 0) return Answer::kNoRecord;
    place = table_.PlaceOf(key_, found, 0);
    if (!numbersNext && !position_.ComesAgain()) {
      KeepLoopPositions(in, *this);
      std::string_view record;
      NewPage() = std::move(found);
      TakeOnly(record);
    }
  }
  number = numbersNext ? 1 : 0;
  if (place.empty()) return Answer::kDone;
  sql::Rows count;
  Run(table_.CountBefore(key_, place), count);
  const bool isNext = numbersNext && !isGiven && !position_.ComesAgain() && position_.HasRecord() &&
                      position_.Of(key_) == place;
  number = ToNumber(count.Text(0, 0)) + (isNext ? 2 : 1);
  return Answer::kDone;
}

std::string_view TableChannel::JoinKey(int key, const std::vector<std::string_view>& parts) {
  if (key < 0 || static_cast<size_t>(key) >= Rows().Keys().size()) Refuse(Error::Key);
  keyText_ = Rows().JoinKey(Rows().Keys()[static_cast<size_t>(key)], {parts.begin(), parts.end()});
  return keyText_;
}

size_t TableChannel::LongestKey(const Request& request) const {
  const auto number = static_cast<size_t>(request.keyNumber >= 0 ? request.keyNumber : defaultKey);
  return number < Rows().Keys().size()
             ? static_cast<size_t>(Rows().KeyLength(Rows().Keys()[number]))
             : 0;
}

// --- Facts about the table

FileFacts TableChannel::Facts() {
  FileFacts facts;
  facts.keys = static_cast<int>(Rows().Keys().size());
  if (keyIsApart) facts.keySize = Rows().KeyLength(Rows().Keys()[0]);
  if (HasKeys()) facts.keyText = Rows().KeyDefinitions();
  return facts;
}

int64_t TableChannel::CountRows() {
  sql::Rows count;
  Run(table_.Count(), count);
  return ToNumber(count.Text(0, 0));
}

std::unique_ptr<Channel> OpenTable(Interpreter& in, const Opening& opening, const Options& options,
                                   const std::vector<ColumnFacts>& facts, SessionPtr session,
                                   const Driver& driver) {
  return std::make_unique<TableChannel>(in, opening, options, facts, std::move(session), driver);
}

std::optional<std::string> TableFact(Channel& channel, std::string_view name) {
  auto* table = dynamic_cast<TableChannel*>(&channel);
  if (!table) return std::nullopt;
  if (EqualIgnoringCase(name, "NUMREC") || EqualIgnoringCase(name, "RECORDS_USED"))
    return std::to_string(table->CountRows());
  return EqualIgnoringCase(name, "FILENAME") ? std::optional(table->TableName()) : std::nullopt;
}

}  // namespace vlt::sql
