#include "sql/engine/table_channel.h"

#include <algorithm>
#include <cstdlib>

#include "base/text.h"
#include "channels/channels.h"
#include "channels/field_list.h"
#include "core/code.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/source.h"
#include "platform/wait.h"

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
  // Behind the line's number and the word IOLIST, without the end
  constexpr size_t kHead = 3;
  return std::make_shared<StoredFieldList>(
      std::string_view(list.code).substr(kHead, list.code.size() - kHead - 1));
}

// OPEN LOAD and some options keep rows in memory, for all channels with the same table.
std::shared_ptr<RecordCache> CacheFor(State& state, const Options& o, const Driver& driver,
                                      bool isForLoad, const std::string& place) {
  const PrefixName prefix = driver.prefix.name;
  const bool isWhole = isForLoad || o.cachesAll;
  if ((prefix != PrefixName::kAdo && prefix != PrefixName::kMySql) ||
      (!isWhole && o.cacheTime == 0))
    return nullptr;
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

int64_t ToNumber(const std::string& text) {
  return std::atoll(text.c_str());
}

}  // namespace

TableChannel::TableChannel(Interpreter& i, const Opening& opening, const Options& options,
                           const std::vector<ColumnFacts>& facts, SessionPtr session,
                           const Driver& driver)
    : SqlChannel(i, opening, options, std::move(session), driver),
      table_(options, facts, session_->Kind(), driver.prefix,
             PagingFor(driver, options, session_->Kind())),
      columns_(ColumnsOf(table_.Rows())),
      isIndexed_(!options.indexColumn.empty()),
      lock_(LockOf(i, options, *session_)),
      connect_([&i, options, &driver] {
        return std::make_shared<Session>(i, [options, &driver] { return driver.connect(options); });
      }) {
  const Layout& layout = Rows();
  recordSize = bufferSize = layout.RecordSize();
  highestKey = std::max(static_cast<int>(layout.Keys().size()) - 1, 0);
  keyIsApart = options.keyIsApart;
  for (const auto& key : layout.Keys()) keyNames.push_back(key.name);
  for (int type = 0; type < layout.Types(); ++type)
    lists_.push_back(CompileList(in, layout.FieldList(type)));
  fieldList = ownList = lists_[0];
  if (HasKeys()) cache_ = CacheFor(*state_, options, driver, opening.forLoad, session_->Place());

  bool isOpen = false;
  Guarded(in, [&] {
    if (options.usesNamedLocks && session_->TheClient().Locks())
      serverLock_ = LockByName(state_, session_, options.table);
    else if (options.locksAtServer)
      serverLock_ = LockTables(session_, options.database, options.table, options.timeLimit);
    // Where the server has locks by name, it alone knows who has the table.
    const bool isByName = serverLock_ && !options.locksAtServer;
    isOpen = isByName || (opening.exclusive && !serverLock_ ? lock_.TakeAlone() : lock_.Share());
    if (isOpen && serverLock_) isOpen = serverLock_->Open(opening.exclusive);
  });
  if (!isOpen) Refuse(Error::Busy);  // somebody has the table alone
}

void TableChannel::NeedKey() {
  if (HasKeys()) return;
  std::string text = "No KEY=, KEYDATA= or IND= says how the table's records are found";
  sql::Rows key;
  std::string columns;
  try {
    const size_t names = session_->Catalog(Client::List::kPrimaryKey, options_.table, key);
    for (size_t row = 0; row < key.Count(); ++row)
      columns += (row ? "," : "") + key.Text(row, names);
  } catch (const Failure&) {  // it is only said to help
  }
  if (!columns.empty()) text += ". Its primary key is KEY=" + columns;
  in.errors.apiText = text;
  in.errors.apiTextOf = static_cast<int>(Error::NotAllowed);
  Refuse();
}

void TableChannel::UseKey(const Request& request) {
  NeedKey();
  const size_t key = static_cast<size_t>(request.keyNumber >= 0 ? request.keyNumber : defaultKey);
  if (key == key_) return;
  key_ = key;
  place_ = begun_ = hasHand_ ? HandPlace(key_) : Place();
  DropPage();
}

Place TableChannel::KeyValues(size_t key, std::string_view text) const {
  return Rows().KeyValues(Rows().Keys()[key], TrimRight(text, '\0'));
}

Answer TableChannel::GiveKey(const Place& place, std::string_view& key) {
  keyText_ = Rows().KeyText(Rows().Keys()[key_], place);
  key = keyText_;
  return Answer::kDone;
}

// --- Reading

Answer TableChannel::Read(const Request& request, std::string_view& record) {
  const bool isExtract = request.statement == Token::Extract;
  verb_ = isExtract ? "EXTRACT" : request.statement == Token::Find ? "FIND" : "READ";
  if (isExtract) NeedKey();
  const Answer answer = isExtract && isExtracted_ && request.by == RecordBy::kOrder
                            ? Answer::kDone
                            : ReadRow(request, record);
  if (answer != Answer::kDone || !isExtract) return answer;
  if (!Hold()) return Answer::kNoRecord;
  record = record_;
  return answer;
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
  if (request.by != RecordBy::kOrder) return ReadByKey(request, record);
  if (std::exchange(isExtracted_, false)) return Found(record);
  if (!Advance(request.lastKey)) return Answer::kEnd;
  Take(next_++);
  return Found(record);
}

Answer TableChannel::Found(std::string_view& record) {
  record = record_;
  return Answer::kDone;
}

Answer TableChannel::ReadByKey(const Request& request, std::string_view& record) {
  const bool isByIndex = isIndexed_ && request.by == RecordBy::kIndex;
  if (isIndexed_ && !isByIndex) Refuse();
  Place wanted;
  try {
    wanted = isByIndex ? IndexPlace(request.index) : KeyValues(key_, request.key);
  } catch (const ValueError& error) {
    if (error.error != Error::ValueKind) throw;
    return Answer::kNoRecord;  // no number has letters
  }
  const size_t segments = Rows().Keys()[key_].segments.size();
  isExtracted_ = false;
  // The one that KEY( has just told of is here already.
  if (next_ < page_.Count() && wanted.size() == segments && IsFresh()) {
    Place next = table_.PlaceOf(key_, page_, next_);
    next.resize(segments);
    if (next == wanted) {
      Take(next_++);
      return Found(record);
    }
  }
  const bool mayKeep = cache_ && request.statement != Token::Extract &&
                       (key_ == 0 || driver_.prefix.name == PrefixName::kAdo);
  const std::string name = std::to_string(key_) + '\n' + std::string(request.key);
  if (const sql::Rows* kept = mayKeep ? cache_->Find(name, state_->changes) : nullptr) {
    NewPage() = *kept;
  } else {
    const bool isBehindAll = !wanted.empty() && wanted.back() == kBehindAll;
    if (isBehindAll)
      NewPage();
    else
      Select(table_.WithKey(key_, wanted, false));
    if (mayKeep && page_.Count()) cache_->Put(name, page_);
  }
  if (TakeOnly(record)) {
    begun_ = place_;
    return Answer::kDone;
  }
  if (request.statement != Token::Find) GoBefore(wanted);
  return isIndexed_ ? Missing(wanted, record) : Answer::kNoRecord;
}

// A number between others may have no row.
Answer TableChannel::Missing(const Place& wanted, std::string_view& record) {
  if (!Advance({})) return Answer::kEnd;
  if (driver_.prefix.name != PrefixName::kOci) return Answer::kNoRecord;
  GoBefore(wanted);
  record = {};
  return Answer::kDone;
}

// RNO= counts from 1 in the order of the key, IND= from 0 where the way through the table has begun.
Answer TableChannel::ReadNumbered(const Request& request, std::string_view& record) {
  if (request.by == RecordBy::kIndex) {
    if (!driver_.prefix.numbersRows) Refuse(Error::NotAvailable);
    isExtracted_ = false;
    if (HasKeys()) {
      const Place begun = begun_;
      GoBefore(begun);
    } else {
      hasBegun_ = false;
    }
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
  for (; records > 0 && Advance(request.lastKey); --records) Take(next_++);
  std::string_view record;
  for (; records < 0 && StepBack(); ++records) TakeOnly(record);
}

// --- Keys

Answer TableChannel::Key(const Request& request, KeyOf which, std::string_view& key) {
  constexpr std::string_view kVerbs[] = {"KEC", "KEY", "KEP", "KEF", "KEL", "KEN"};
  verb_ = kVerbs[static_cast<size_t>(which)];
  if (which == KeyOf::kStep) {
    return Inform(request, *columns_, key);
  }
  if (isIndexed_) Refuse();
  UseKey(request);
  std::string_view record;
  if (request.by == RecordBy::kNumber) {
    Select(table_.Numbered(key_, request.index));
    if (page_.Count() == 0) return Answer::kEnd;
    const Place numbered = table_.PlaceOf(key_, page_, 0);
    DropPage();
    return GiveKey(numbered, key);
  }
  const bool isUnmoved = driver_.prefix.isUnmoved;
  const Place before = place_;
  if (request.by == RecordBy::kKey) GoBefore(KeyValues(key_, request.key));
  bool isThere = false;
  switch (which) {
    case KeyOf::kCurrent:
      if (!hasHand_) return Answer::kNoRecord;
      return GiveKey(HandPlace(key_), key);
    case KeyOf::kNext:
      if (isExtracted_) return GiveKey(place_, key);
      if (!Advance(request.lastKey)) return Answer::kEnd;
      return GiveKey(table_.PlaceOf(key_, page_, next_), key);
    case KeyOf::kPrevious:
      if (in.parameters[param::kKeysFollowOrder] && request.by == RecordBy::kOrder && hasHand_ &&
          !isExtracted_)
        return GiveKey(HandPlace(key_), key);
      isThere = StepBack();
      break;
    default:
      isThere = SelectEnd(key_, which == KeyOf::kLast);
  }
  if (isThere) GiveKey(table_.PlaceOf(key_, page_, 0), key);
  if (isUnmoved) {
    GoBefore(before);
  } else if (isThere) {
    TakeOnly(record);
    begun_ = place_;
  }
  return isThere ? Answer::kDone : Answer::kEnd;
}

Answer TableChannel::Index(const Request& request, vlt::Number& index) {
  if (!isIndexed_) Refuse();
  UseKey(request);
  if (!Advance({})) return Answer::kEnd;
  index = ToNumber(table_.PlaceOf(0, page_, next_)[0].value_or("0"));
  return Answer::kDone;
}

// From 1, in the order of the key: of the record with that key, or else in hand. By [mysql], as on files, it is
// then that of the next one.
Answer TableChannel::RecordNumber(const Request& request, vlt::Number& number) {
  const bool isMySql = driver_.prefix.name == PrefixName::kMySql;
  const bool isGiven = request.by == RecordBy::kKey;
  UseKey(request);
  Place place = place_;
  if (isGiven && request.key.empty()) return Answer::kNoRecord;
  if (isGiven && isMySql) {  // there the channel stays where it is
    sql::Rows found;
    Run(table_.WithKey(key_, KeyValues(key_, request.key), false), found);
    if (found.Count() == 0) return Answer::kNoRecord;
    place = table_.PlaceOf(key_, found, 0);
  } else if (isGiven) {
    std::string_view record;
    if (const Answer answer = ReadByKey(request, record); answer != Answer::kDone) return answer;
    place = place_;
  }
  number = isMySql ? 1 : 0;
  if (place.empty()) return Answer::kDone;
  sql::Rows count;
  Run(table_.CountBefore(key_, place), count);
  const bool isNext = isMySql && !isGiven && !isExtracted_ && hasHand_ && HandPlace(key_) == place;
  number = ToNumber(count.Text(0, 0)) + (isNext ? 2 : 1);
  return Answer::kDone;
}

std::string_view TableChannel::JoinKey(int key, const std::vector<std::string_view>& parts) {
  if (key < 0 || static_cast<size_t>(key) >= Rows().Keys().size()) Refuse(Error::Key);
  keyText_ = Rows().JoinKey(Rows().Keys()[static_cast<size_t>(key)], {parts.begin(), parts.end()});
  return keyText_;
}

// --- Changes

// The field shows what the record in hand has shown there.
bool TableChannel::IsAsGiven(const Layout::Found& field) const {
  const sql::Column& column = Rows().Columns()[field.column];
  const std::string given = Rows().FieldText(column, InHand(field.column), SeparatorOf(separator));
  if (column.IsBinary()) return field.text == given;
  const std::string_view text = TrimRight(TrimLeft(field.text)),
                         before = TrimRight(TrimLeft(given));
  if (text == before || !column.IsNumber()) return text == before;
  // Programs hold numbers of fewer digits than some databases.
  vlt::Number number, was;
  return ParseNumber(in.arithmetic, text, number) && ParseNumber(in.arithmetic, before, was) &&
         Compare(Arithmetic(), number, was) == 0;
}

// `key` is that of the record, unless it stands apart and is known.
std::vector<Layout::Part> TableChannel::PartsOf(const std::vector<Layout::Found>& fields,
                                                Place& key, bool& isInHand) const {
  const auto& segments = Rows().Keys().empty() ? std::vector<Key::Segment>() : table_.Order(0);
  std::vector<Layout::Part> parts;
  for (size_t i = 0; i < key.size(); ++i) parts.push_back({segments[i].column, key[i]});
  for (size_t i = key.size(); i < segments.size(); ++i) {
    auto field = std::ranges::find(fields, segments[i].column, &Layout::Found::column);
    if (field == fields.end())
      key.push_back(std::nullopt);
    else if (const auto old = hasHand_ ? InHand(field->column) : std::nullopt;
             old && IsAsGiven(*field))
      key.push_back(std::string(*old));
    else
      key.push_back(Rows().ToKeyValue(Rows().Columns()[field->column], field->text));
  }
  isInHand = hasHand_ && !segments.empty() && HandPlace(0) == key;
  for (const Layout::Found& field : fields) {
    if (std::ranges::count(parts, field.column, &Layout::Part::column)) continue;
    const sql::Column& column = Rows().Columns()[field.column];
    auto segment = std::ranges::find(segments, field.column, &Key::Segment::column);
    const auto old = isInHand ? InHand(field.column) : std::nullopt;
    if (segment != segments.end()) {
      parts.push_back({field.column, key[static_cast<size_t>(segment - segments.begin())]});
    } else if (old && IsAsGiven(field)) {
      // A character without a byte, the rest of a long text or the time of a day are not lost so.
      const bool isMore = HandRows().IsLossy(handAt_, field.column) ||
                          Rows().FieldText(column, old, SeparatorOf(separator)) != *old;
      parts.push_back({field.column, std::string(*old), isMore});
    } else {
      parts.push_back({field.column, Rows().ToValue(column, field.text)});
    }
  }
  return parts;
}

// In a column for texts they have eight digits, and so stand in their order.
Place TableChannel::IndexPlace(int64_t index) const {
  const bool isNumber = Rows().Columns()[Rows().Keys()[0].segments[0].column].IsNumber();
  return {isNumber ? std::to_string(index) : ZeroPadded(static_cast<int>(index), 8)};
}

Place TableChannel::ApartKey(const Request& request) {
  if (!keyIsApart) return {};
  if (isIndexed_) {
    if (request.by == RecordBy::kIndex) return IndexPlace(request.index);
    if (HoldsRecord()) return HandPlace(0);
    const int64_t index =
        SelectEnd(0, true) ? ToNumber(table_.PlaceOf(0, page_, 0)[0].value_or("0")) + 1 : 0;
    DropPage();
    return IndexPlace(index);
  }
  if (request.by == RecordBy::kKey) {
    Place key = KeyValues(0, request.key);
    key.resize(Rows().Keys()[0].segments.size());
    return key;
  }
  if (!hasHand_) Refuse();
  return HandPlace(0);
}

Answer TableChannel::Write(const Request& request, std::string_view record) {
  const bool mustBeNew = request.missing || request.statement == Token::Insert;
  const bool mustExist = request.statement == Token::Update;
  verb_ = mustExist ? "UPDATE" : request.statement == Token::Insert ? "INSERT" : "WRITE";
  if (mustExist) NeedKey();
  Place key = ApartKey(request);
  bool isInHand = false;
  const std::vector<Layout::Part> parts =
      PartsOf(Rows().Fields(record, SeparatorOf(separator)), key, isInHand);
  if (parts.empty()) Refuse(Error::Length);
  if (!HasKeys()) {  // then none can be changed
    if (!Insert(parts)) return Answer::kNoRecord;
    return Answer::kDone;
  }
  Answer answer{};
  Undisturbed(key, [&] { answer = Store(parts, key, mustExist, mustBeNew, isInHand); });
  return answer;
}

Answer TableChannel::Store(const std::vector<Layout::Part>& parts, const Place& key, bool mustExist,
                           bool mustBeNew, bool isInHand) {
  if (mustExist || (isInHand && !mustBeNew)) {
    if (Update(parts, key)) return Written(parts, key);
    if (mustExist) return Answer::kNoRecord;
    if (options_.mustFind)
      RaiseFailure(in, {Trouble::kOther, "Nobody has the row in hand any more", ""});
  }
  if (Insert(parts)) return Written(parts, key);
  if (mustBeNew) return Answer::kNoRecord;
  // When not the first key stands there already, but another value that may stand only once, there is none.
  return Update(parts, key) ? Written(parts, key) : Answer::kNoRecord;
}

bool TableChannel::Update(const std::vector<Layout::Part>& parts, const Place& key) {
  std::vector<Layout::Part> changed = parts;
  // The row must still be there, whatever is written.
  if (std::ranges::all_of(changed, &Layout::Part::isKept)) {
    const size_t first = table_.Order(0)[0].column;
    changed.push_back({first, key[0]});
  }
  sql::Rows done;
  Change(table_.Update(changed, key), done);
  Count(Counter::kUpdates);
  if (done.changed != 0 || !session_->Kind().countsChanged) return done.changed != 0;
  Guarded(in, [&] { session_->Run(table_.WithKey(0, key, false), done); });
  return done.Count() > 0;
}

// False for a duplicate.
bool TableChannel::Insert(const std::vector<Layout::Part>& parts) {
  const Statement& statement = Note(table_.Insert(parts));
  bool isNew = true;
  Guarded(in, [&] {
    sql::Rows done;
    try {
      RunChange(statement, done);
    } catch (const Failure& failure) {
      if (failure.trouble != Trouble::kDuplicate) throw;
      isNew = false;
    }
  });
  if (isNew) Count(Counter::kInserts);
  return isNew;
}

// The channel stands behind the record that was written.
Answer TableChannel::Written(const std::vector<Layout::Part>& parts, const Place& key) {
  const bool isSameRow = hasHand_ && HandPlace(0) == key;
  sql::Rows row;
  row.SetColumns(columns_);
  for (size_t i = 0; i < columns_->size(); ++i) {
    auto part = std::ranges::find(parts, i, &Layout::Part::column);
    if (isSameRow && (part == parts.end() || part->isKept))
      row.AddCell(InHand(i), HandRows().IsLossy(handAt_, i));
    else
      row.AddCell(part == parts.end() ? std::nullopt
                                      : std::optional<std::string_view>(part->value));
  }
  handRows_ = std::move(row);
  handAt_ = 0;
  isHandInPage_ = false;
  hasHand_ = true;
  isExtracted_ = false;
  // The rows read ahead are good as long as this one stays where it was.
  Place place = HandPlace(key_);
  if (isSameRow && place == place_ && changesThen_ + 1 == state_->changes)
    changesThen_ = state_->changes;
  else
    GoBefore(std::move(place));
  return Answer::kDone;
}

Answer TableChannel::Remove(const Request& request) {
  verb_ = "REMOVE";
  NeedKey();
  if (request.by != RecordBy::kKey && !hasHand_) Refuse();
  const Place key = request.by == RecordBy::kKey ? KeyValues(0, request.key) : HandPlace(0);
  DropPage();
  sql::Rows done;
  Undisturbed(key, [&] { Change(table_.Remove(key), done); });
  if (done.changed == 0) return Answer::kNoRecord;
  Count(Counter::kDeletes);
  hasHand_ = false;
  isExtracted_ = false;
  return Answer::kDone;
}

void TableChannel::Purge(const Request&) {
  verb_ = "PURGE";
  DropPage();
  sql::Rows done;
  Change(table_.Purge(), done);
  hasHand_ = false;
  place_.clear();
}

// --- EXTRACT and LOCK

std::string TableChannel::FirstKeyText(const Place& key) const {
  return Rows().KeyText(Rows().Keys()[0], key);
}

void TableChannel::BeginInTurn() {
  if (session_->HasChanges()) return;
  constexpr int kPatience = 5000;  // milliseconds
  const bool hasTurn = in.host->waitPoint().Retry([this] { return lock_.TakeTurn(); }, kPatience);
  const struct Ending {
    TableLock& lock;
    bool hasTurn;
    ~Ending() {
      if (hasTurn) lock.EndTurn();
    }
  } ending{lock_, hasTurn};
  if (state_->inTransaction)
    JoinTransaction();
  else
    session_->BeginChange();
}

// Where the database has no locks for rows, those of the lock file stand in for them. Nobody else can write from the
// moment one is looked for to the end of the work, so that no change gets lost between them.
void TableChannel::Alone(const std::function<bool()>& take, const std::function<void()>& work) {
  constexpr int kPatience = 100;  // milliseconds; most are held for moments only
  const bool hadChanges = session_->HasChanges();
  bool isTaken = false;
  Guarded(in, [&] {
    isTaken = in.host->waitPoint().Retry(
        [&] {
          BeginInTurn();
          if (take()) return true;
          if (!hadChanges) session_->End(Client::Turn::kRollBack);
          return false;
        },
        kPatience);
  });
  if (!isTaken) Refuse(Error::Busy);
  if (hadChanges || state_->inTransaction) return work();
  try {
    work();
  } catch (...) {
    try {
      session_->End(Client::Turn::kRollBack);
    } catch (const Failure&) {  // the first one is told
    }
    throw;
  }
  Guarded(in, [&] { session_->Finish(); });
}

void TableChannel::Undisturbed(const Place& key, const std::function<void()>& change) {
  if (session_->Kind().hasRowLocks) return change();
  const std::string name = FirstKeyText(key);
  Alone([&] { return !lock_.IsHeldByOthers(name); }, change);
}

// Keeps others from changing the record in hand, which is read once more: it may have changed until
// now. False when it is gone. Outside of a transaction a connection of its own holds it, so that what
// other channels write is final at once.
bool TableChannel::Hold() {
  ReleaseRecordLock();
  const Place key = HandPlace(0);
  const bool hasRowLocks = session_->Kind().hasRowLocks;
  const Statement statement = table_.WithKey(0, key, true);
  if (!hasRowLocks) {
    Alone([&] { return lock_.HoldRecord(FirstKeyText(key)); }, [&] { Run(statement, NewPage()); });
  } else if (state_->inTransaction) {
    Change(statement, NewPage());
  } else {
    const Statement& sent = Note(statement);
    Guarded(in, [&] {
      if (!holder_ || !holder_->IsUsable()) holder_ = connect_();
      holder_->BeginChange();
      holder_->Run(sent, NewPage());
    });
  }
  std::string_view record;
  isExtracted_ = TakeOnly(record);
  if (!isExtracted_) ReleaseRecordLock();
  return isExtracted_;
}

void TableChannel::ReleaseRecordLock() {
  lock_.ReleaseRecord();
  if (!holder_) return;
  // Where nothing was written, nothing is lost with the connection.
  const bool hasWritten = std::exchange(holderHasWritten_, false);
  Guarded(in, [&] { holder_->End(hasWritten ? Client::Turn::kCommit : Client::Turn::kRollBack); });
}

bool TableChannel::HoldsRecord() const {
  return lock_.HoldsRecord() || (holder_ && holder_->HasChanges());
}

bool TableChannel::TryTakeAlone() {
  if (!serverLock_) return lock_.TakeAlone();
  bool isTaken = false;
  Guarded(in, [&] { isTaken = serverLock_->TakeAlone(); });
  return isTaken;
}

void TableChannel::Share() {
  bool isDone = true;
  if (serverLock_)
    Guarded(in, [&] { isDone = serverLock_->GiveBack(); });
  else if (!lock_.Share())
    Refuse(Error::Busy);
  if (!isDone) Refuse(Error::Channel);
}

void TableChannel::Close() {
  rest_.reset();
  holder_.reset();
  serverLock_.reset();
  lock_.Close();
  SqlChannel::Close();
}

// --- What is known of the table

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
