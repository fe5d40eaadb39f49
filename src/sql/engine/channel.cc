#include "sql/engine/channel.h"

#include <algorithm>

#include "base/text.h"
#include "channels/channels.h"
#include "channels/field_list.h"
#include "core/code.h"
#include "core/ports.h"
#include "core/source.h"
#include "platform/clock.h"
#include "sql/engine/locks.h"

namespace vlt::sql {
namespace {

constexpr char kUsualSeparator = '\x8A';
constexpr int kStatementBuffer = 16384;

char SeparatorOf(int separator) {
  return separator >= 0 ? static_cast<char>(separator) : kUsualSeparator;
}

// What both kinds of channels share: the connection, and how its failures reach the program.
class SqlChannel : public Channel {
 public:
  SqlChannel(Interpreter& i, const Opening& opening, SessionPtr session,
             std::shared_ptr<State> state)
      : Channel(i, *opening.kind), session_(std::move(session)), state_(std::move(state)) {}

  void Close() override { LeaveSession(in, std::move(session_)); }

 protected:
  void Run(const Statement& statement, Rows& rows) {
    lastStatement_ = statement;
    Guarded([&] { session_->Run(statement, rows); });
  }

  // A change waits for the end of an open transaction.
  void Change(const Statement& statement, Rows& rows) {
    lastStatement_ = statement;
    Guarded([&] { RunChange(statement, rows); });
  }
  void RunChange(const Statement& statement, Rows& rows) {
    if (holder_ && holder_->HasChanges()) return holder_->Run(statement, rows);
    if (state_->inTransaction && !session_->HasChanges()) {
      session_->BeginChange(true);
      state_->changed.push_back(session_);
    }
    session_->Run(statement, rows);
  }

  template <typename Work>
  void Guarded(Work work) {
    std::optional<Failure> failed;
    try {
      work();
    } catch (const Failure& failure) {
      failed = failure;
    }
    if (failed) RaiseFailure(in, *failed);
  }

  std::string_view ShownStatement() {
    shown_ = lastStatement_.Shown();
    if (shown_.empty()) Refuse();
    return shown_;
  }

  SessionPtr session_;
  SessionPtr holder_;  // has a record that EXTRACT holds
  const std::shared_ptr<State> state_;
  Statement lastStatement_;

 private:
  std::string shown_;
};

// WRITE runs a statement, READ gives the rows of its answer.
class StatementChannel : public SqlChannel {
 public:
  StatementChannel(Interpreter& i, const Opening& opening, const Options& options,
                   SessionPtr session, std::shared_ptr<State> state)
      : SqlChannel(i, opening, std::move(session), std::move(state)), options_(options) {
    recordSize = bufferSize = opening.request.size > 0 ? opening.request.size : kStatementBuffer;
  }

  Answer Write(const Request&, std::string_view record) override {
    if (!options_.statement.empty()) Refuse();
    Execute(TrimRight(TrimRight(record, '\0'), SeparatorOf(separator)));
    return rows_.changed == 0 && !options_.missesAreFine ? Answer::kNoRecord : Answer::kDone;
  }

  Answer Read(const Request&, std::string_view& record) override {
    if (!hasRun_ && !options_.statement.empty()) Execute(options_.statement);
    if (!hasRun_) return Answer::kNoRecord;
    if (next_ >= rows_.Count()) return Answer::kEnd;
    record_.clear();
    for (size_t i = 0; i < rows_.columns.size(); ++i) {
      std::string_view value = rows_.At(next_, i).value_or("");
      record_.append(options_.keepsBlanks ? value : TrimRight(value)) += SeparatorOf(separator);
    }
    ++next_;
    record = record_;
    return Answer::kDone;
  }

  Answer Key(const Request&, KeyOf which, std::string_view& key) override {
    if (which != KeyOf::kStep) Refuse();
    key = ShownStatement();
    return Answer::kDone;
  }
  // How many rows the last statement has changed.
  Answer RecordNumber(const Request&, vlt::Number& number) override {
    number = std::max<int64_t>(rows_.changed, 0);
    return Answer::kDone;
  }

 private:
  void Execute(std::string_view text) {
    Statement statement;
    statement += text;
    next_ = 0;
    Change(statement, rows_);
    hasRun_ = true;
  }

  const Options options_;
  Rows rows_;
  size_t next_ = 0;
  bool hasRun_ = false;
  std::string record_;
};

TableLock LockOf(Interpreter& in, const Options& options, const Session& session) {
  return {in.channels->PrefixFile(),
          session.Place() + '\n' + MapBytes(options.schema + '.' + options.table, kLowerCase)};
}

// The way through the table goes in pages: a few rows are asked for and read to their end, so that no
// open answer keeps others from writing. A program that uses up a page at once gets a larger one.
class TableChannel : public SqlChannel {
 public:
  TableChannel(Interpreter& i, const Opening& opening, const Options& options,
               const std::vector<ColumnFacts>& facts, SessionPtr session,
               std::shared_ptr<State> state, std::function<SessionPtr()> connect,
               const Paging* paging)
      : SqlChannel(i, opening, std::move(session), std::move(state)),
        table_(options, facts, session_->Kind(), paging ? *paging : session_->Kind().paging),
        isIndexed_(!options.indexColumn.empty()),
        lock_(LockOf(i, options, *session_)),
        connect_(std::move(connect)) {
    if (!lock_.Share()) Refuse(Error::Busy);  // somebody has the table alone
    const Layout& layout = table_.Rows();
    recordSize = bufferSize = layout.RecordSize();
    highestKey = std::max(static_cast<int>(layout.Keys().size()) - 1, 0);
    keyIsApart = options.keyIsApart;
    for (const auto& key : layout.Keys()) keyNames.push_back(key.name);
    const CompileResult list = CompileSource(in, "IOLIST " + layout.FieldList());
    if (list.error) Refuse(Error::Code);
    // Behind the line's number and the word IOLIST, without the end
    constexpr size_t kHead = 3;
    ownList = std::make_shared<StoredFieldList>(
        std::string_view(list.code).substr(kHead, list.code.size() - kHead - 1));
    fieldList = ownList;
  }

  Answer Read(const Request& request, std::string_view& record) override {
    const bool isExtract = request.statement == Token::Extract;
    const Answer answer = isExtract && isExtracted_ && request.by == RecordBy::kOrder
                              ? Answer::kDone
                              : ReadRow(request, record);
    if (answer != Answer::kDone || !isExtract) return answer;
    if (!Hold()) return Answer::kNoRecord;
    record = record_;
    return answer;
  }

  Answer ReadRow(const Request& request, std::string_view& record) {
    UseKey(request);
    if (request.by == RecordBy::kNumber) {
      Run(table_.Numbered(key_, request.index), page_);
      return TakeOnly(record) ? Answer::kDone : Answer::kEnd;
    }
    if (request.by == RecordBy::kKey || (isIndexed_ && request.by == RecordBy::kIndex))
      return ReadByKey(request, record);
    if (request.by == RecordBy::kIndex) Refuse();
    if (std::exchange(isExtracted_, false)) {
      record = record_;
      return Answer::kDone;
    }
    if (!Advance(request.lastKey)) return Answer::kEnd;
    Take(next_++);
    record = record_;
    return Answer::kDone;
  }

  Answer Write(const Request& request, std::string_view record) override {
    NeedKey();
    const Layout& layout = table_.Rows();
    std::vector<Layout::Part> parts = layout.Parts(record, SeparatorOf(separator));
    if (keyIsApart) {
      const Place key = ApartKey(request);
      for (size_t i = 0; i < key.size(); ++i)
        parts.insert(parts.begin() + static_cast<ptrdiff_t>(i),
                     {layout.Keys()[0].segments[i].column, key[i]});
    }
    if (parts.empty()) Refuse(Error::Length);
    const Place key = FirstKeyOf(parts);
    DropPage();
    CheckHeld(key);
    const bool isInHand = hand_ && *hand_ == key;
    const bool mustBeNew = request.missing || request.statement == Token::Insert;
    const bool mustExist = request.statement == Token::Update;
    Rows done;
    if (mustExist || (isInHand && !mustBeNew)) {
      Change(table_.Update(Changed(parts, isInHand), key), done);
      if (done.changed == 0 && mustExist) return Answer::kNoRecord;
      if (done.changed != 0) return Written(parts, key);
    }
    if (Inserted(parts)) return Written(parts, key);
    if (mustBeNew) return Answer::kNoRecord;
    Change(table_.Update(parts, key), done);
    // Not the first key stands there already, but another value that may stand only once.
    return done.changed == 0 ? Answer::kNoRecord : Written(parts, key);
  }

  Answer Remove(const Request& request) override {
    NeedKey();
    if (request.by != RecordBy::kKey && !hand_) Refuse();
    const Place key = request.by == RecordBy::kKey ? KeyValues(0, request.key) : *hand_;
    DropPage();
    CheckHeld(key);
    Rows done;
    Change(table_.Remove(key), done);
    if (done.changed == 0) return Answer::kNoRecord;
    hand_.reset();
    isExtracted_ = false;
    return Answer::kDone;
  }

  // The record is looked for by the statement's own work.
  Answer MoveToKey(const Request&) override { return Answer::kDone; }
  Answer MoveToIndex(const Request&) override { return Answer::kDone; }
  void MoveBy(const Request& request, int records) override {
    for (; records > 0 && Advance(request.lastKey); --records) Take(next_++);
    for (; records < 0 && StepBack(); ++records) continue;
  }

  Answer Key(const Request& request, KeyOf which, std::string_view& key) override {
    if (which == KeyOf::kStep) {
      key = ShownStatement();
      return Answer::kDone;
    }
    NeedKey();
    UseKey(request);
    if (request.by == RecordBy::kKey) GoBefore(KeyValues(key_, request.key));
    switch (which) {
      case KeyOf::kCurrent:
        if (!hand_) return Answer::kNoRecord;
        return GiveKey(place_, key);
      case KeyOf::kNext:
        if (isExtracted_) return GiveKey(place_, key);
        if (!Advance(request.lastKey)) return Answer::kEnd;
        return GiveKey(table_.PlaceOf(key_, page_, next_), key);
      case KeyOf::kPrevious:
        return StepBack() ? GiveKey(place_, key) : Answer::kEnd;
      default: {
        Run(table_.End(key_, which == KeyOf::kLast), page_);
        std::string_view record;
        return TakeOnly(record) ? GiveKey(place_, key) : Answer::kEnd;
      }
    }
  }

  Answer Index(const Request& request, vlt::Number& index) override {
    if (!isIndexed_) Refuse();
    UseKey(request);
    if (!Advance({})) return Answer::kEnd;
    index = ToIndex(table_.PlaceOf(0, page_, next_)[0]);
    return Answer::kDone;
  }

  // From 1, in the order of the key.
  Answer RecordNumber(const Request& request, vlt::Number& number) override {
    NeedKey();
    UseKey(request);
    if (request.by == RecordBy::kKey) {
      std::string_view record;
      if (const Answer answer = ReadByKey(request, record); answer != Answer::kDone) return answer;
    }
    number = 0;
    if (!hand_) return Answer::kDone;
    Rows count;
    Run(table_.CountBefore(key_, place_), count);
    number = std::atoll(std::string(count.At(0, 0).value_or("0")).c_str()) + 1;
    return Answer::kDone;
  }

  std::string_view JoinKey(int key, const std::vector<std::string_view>& parts) override {
    const Layout& layout = table_.Rows();
    if (key < 0 || static_cast<size_t>(key) >= layout.Keys().size()) Refuse(Error::Key);
    key_text_ =
        layout.KeyText(layout.Keys()[static_cast<size_t>(key)], {parts.begin(), parts.end()});
    return key_text_;
  }
  bool IsBeyond(int, std::string_view, std::string_view) const override { return false; }

  bool TryTakeAlone() override { return lock_.TakeAlone(); }
  void Share() override {
    if (!lock_.Share()) Refuse(Error::Busy);
  }
  void ReleaseRecordLock() override {
    lock_.ReleaseRecord();
    if (holder_) Guarded([&] { holder_->End("COMMIT"); });
  }
  bool HoldsRecord() const override {
    return lock_.HoldsRecord() || (holder_ && holder_->HasChanges());
  }
  void Close() override {
    holder_.reset();
    lock_.Close();
    SqlChannel::Close();
  }

  void Purge(const Request&) override {
    DropPage();
    Rows done;
    Change(table_.Purge(), done);
    hand_.reset();
    place_.clear();
  }

  int64_t CountRows() {
    Rows count;
    Run(table_.Count(), count);
    return std::atoll(std::string(count.At(0, 0).value_or("0")).c_str());
  }

 private:
  static constexpr size_t kFirstPage = 8, kLargestPage = 40000;
  static constexpr int kFreshFor = 1000;  // milliseconds; then a record may have changed

  void NeedKey() const {
    if (table_.Rows().Keys().empty()) {
      in.errors.apiText = "No KEY=, KEYDATA= or IND= says how the table's records are found";
      in.errors.apiTextOf = static_cast<int>(Error::NotAllowed);
      Refuse();
    }
  }

  void UseKey(const Request& request) {
    NeedKey();
    const size_t key = static_cast<size_t>(request.keyNumber >= 0 ? request.keyNumber : defaultKey);
    if (key == key_) return;
    DropPage();
    key_ = key;
    place_ = hand_ ? table_.PlaceOf(key_, handRow_, 0) : Place();
    depth_ = Full();
  }

  Place KeyValues(size_t key, std::string_view text) const {
    return table_.Rows().KeyValues(table_.Rows().Keys()[key], TrimRight(text, '\0'));
  }

  Answer GiveKey(const Place& place, std::string_view& key) {
    key_text_ = table_.Rows().KeyText(table_.Rows().Keys()[key_], place);
    key = key_text_;
    return Answer::kDone;
  }

  // --- The way through the table

  // The depth at which the search behind place_ begins: see Table::Beyond.
  int Full() const {
    const size_t order = table_.Order(key_).size();
    return static_cast<int>(place_.size() < order ? place_.size() : order - 1);
  }
  void DropPage() {
    page_.Clear();
    next_ = 0;
    depth_ = Full();
  }
  void GoBefore(Place place) {
    place_ = std::move(place);
    DropPage();
  }

  // Makes page_[next_] the row behind place_. False when there is none.
  bool Advance(std::string_view lastKey) {
    const bool isFresh = Ticks() - readAt_ < kFreshFor && lastKey == lastKey_;
    if (next_ < page_.Count() && isFresh) return true;
    pageSize_ =
        isFresh && !page_.columns.empty() ? std::min(pageSize_ * 4, kLargestPage) : kFirstPage;
    if (!isFresh || next_ < page_.Count()) depth_ = Full();
    lastKey_ = lastKey;
    const Place last = lastKey.empty() ? Place() : KeyValues(key_, lastKey);
    for (; depth_ >= 0; --depth_) {
      Statement statement;
      if (!table_.Beyond(statement, key_, place_, static_cast<size_t>(depth_), false, last,
                         pageSize_))
        continue;
      Run(statement, page_);
      next_ = 0;
      readAt_ = Ticks();
      if (page_.Count() == 0) continue;
      // A full page may have more behind it, of that level too.
      depth_ =
          page_.Count() == pageSize_ ? static_cast<int>(table_.Order(key_).size()) - 1 : depth_ - 1;
      return true;
    }
    page_.Clear();
    next_ = 0;
    return false;
  }

  bool StepBack() {
    for (int depth = Full(); depth >= 0; --depth) {
      // In front of a place that is no row lie none with all of its values.
      if (static_cast<size_t>(depth) == place_.size()) continue;
      Statement statement;
      if (!table_.Beyond(statement, key_, place_, static_cast<size_t>(depth), true, {}, 1))
        continue;
      Run(statement, page_);
      std::string_view record;
      if (TakeOnly(record)) return true;
    }
    return false;
  }

  // --- The record in hand

  void Take(size_t row) {
    const Layout& layout = table_.Rows();
    record_ = layout.Record(page_, row, SeparatorOf(separator));
    place_ = table_.PlaceOf(key_, page_, row);
    hand_ = table_.PlaceOf(0, page_, row);
    handRow_.Clear();
    handRow_.columns = page_.columns;
    for (size_t i = 0; i < page_.columns.size(); ++i)
      handRow_.AddCell(page_.At(row, i), page_.IsLossy(row, i));
  }
  // The one row that was asked for.
  bool TakeOnly(std::string_view& record) {
    const bool isThere = page_.Count() > 0;
    if (isThere) Take(0);
    DropPage();
    record = record_;
    return isThere;
  }

  Answer ReadByKey(const Request& request, std::string_view& record) {
    const Place wanted = isIndexed_ && request.by == RecordBy::kIndex
                             ? Place{std::to_string(request.index)}
                             : KeyValues(key_, request.key);
    const size_t segments = table_.Rows().Keys()[key_].segments.size();
    isExtracted_ = false;
    // The one that KEY( has just told of is here already.
    if (next_ < page_.Count() && wanted.size() == segments && Ticks() - readAt_ < kFreshFor) {
      Place next = table_.PlaceOf(key_, page_, next_);
      next.resize(segments);
      if (next == wanted) {
        Take(next_++);
        record = record_;
        return Answer::kDone;
      }
    }
    Run(table_.WithKey(key_, wanted, false), page_);
    if (TakeOnly(record)) return Answer::kDone;
    if (request.statement != Token::Find) GoBefore(wanted);
    return isIndexed_ ? Answer::kEnd : Answer::kNoRecord;
  }

  // --- EXTRACT

  std::string FirstKeyText(const Place& key) const {
    return table_.Rows().KeyText(table_.Rows().Keys()[0], key);
  }

  void CheckHeld(const Place& key) const {
    if (!session_->Kind().hasRowLocks && lock_.IsHeldByOthers(FirstKeyText(key)))
      Refuse(Error::Busy);
  }

  // Keeps others from changing the record in hand, which is read once more: it may have changed until
  // now. False when it is gone. Outside of a transaction a connection of its own holds it, so that what
  // other channels write is final at once.
  bool Hold() {
    ReleaseRecordLock();
    const Place key = *hand_;
    const bool hasRowLocks = session_->Kind().hasRowLocks;
    const Statement statement = table_.WithKey(0, key, true);
    if (!hasRowLocks && !lock_.HoldRecord(FirstKeyText(key))) Refuse(Error::Busy);
    if (!hasRowLocks) {
      Run(statement, page_);
    } else if (state_->inTransaction) {
      Change(statement, page_);
    } else {
      lastStatement_ = statement;
      Guarded([&] {
        if (!holder_) holder_ = connect_();
        holder_->BeginChange(true);
        holder_->Run(statement, page_);
      });
    }
    std::string_view record;
    isExtracted_ = TakeOnly(record);
    if (!isExtracted_) ReleaseRecordLock();
    return isExtracted_;
  }

  static int64_t ToIndex(const Value& value) { return std::atoll(value.value_or("0").c_str()); }

  // --- Changes

  Place ApartKey(const Request& request) {
    if (isIndexed_) {
      if (request.by == RecordBy::kIndex) return {std::to_string(request.index)};
      Run(table_.End(0, true), page_);
      const int64_t index = page_.Count() ? ToIndex(table_.PlaceOf(0, page_, 0)[0]) + 1 : 0;
      return {std::to_string(index)};
    }
    if (request.by == RecordBy::kKey) return KeyValues(0, request.key);
    if (!hand_) Refuse();
    return *hand_;
  }

  Place FirstKeyOf(const std::vector<Layout::Part>& parts) const {
    Place key;
    for (const auto& segment : table_.Rows().Keys()[0].segments) {
      auto part = std::ranges::find(parts, segment.column, &Layout::Part::column);
      key.push_back(part == parts.end() ? std::nullopt : part->value);
    }
    return key;
  }

  // What a record couldn't hold, and comes back as it was given, stays as it is in the table.
  std::vector<Layout::Part> Changed(const std::vector<Layout::Part>& parts, bool isInHand) const {
    if (!isInHand) return parts;
    const Layout& layout = table_.Rows();
    std::vector<Layout::Part> changed;
    for (const Layout::Part& part : parts) {
      const sql::Column& column = layout.Columns()[part.column];
      const auto old = handRow_.At(0, part.column);
      const bool isCut = old && old->size() > static_cast<size_t>(column.length);
      const bool wasWhole = !handRow_.IsLossy(0, part.column) && !isCut;
      const std::string_view given = old.value_or("").substr(0, static_cast<size_t>(column.length));
      if (wasWhole || layout.ToValue(column, given) != part.value) changed.push_back(part);
    }
    return changed;
  }

  // False for a duplicate.
  bool Inserted(const std::vector<Layout::Part>& parts) {
    lastStatement_ = table_.Insert(parts);
    bool isNew = true;
    Guarded([&] {
      Rows done;
      try {
        RunChange(lastStatement_, done);
      } catch (const Failure& failure) {
        if (failure.trouble != Trouble::kDuplicate) throw;
        isNew = false;
      }
    });
    return isNew;
  }

  // The channel stands behind the record that was written.
  Answer Written(const std::vector<Layout::Part>& parts, const Place& key) {
    isExtracted_ = false;
    Place place;
    for (const auto& segment : table_.Order(key_)) {
      auto part = std::ranges::find(parts, segment.column, &Layout::Part::column);
      place.push_back(part == parts.end() ? std::nullopt : part->value);
    }
    GoBefore(std::move(place));
    Rows row;
    row.columns = handRow_.columns;
    hand_ = key;
    handRow_.Clear();
    for (const sql::Column& column : table_.Rows().Columns())
      handRow_.columns.push_back(column.facts);
    for (size_t i = 0; i < handRow_.columns.size(); ++i) {
      auto part = std::ranges::find(parts, i, &Layout::Part::column);
      handRow_.AddCell(part == parts.end() ? std::nullopt
                                           : std::optional<std::string_view>(part->value));
    }
    return Answer::kDone;
  }

  const Table table_;
  const bool isIndexed_;
  TableLock lock_;
  const std::function<SessionPtr()> connect_;
  size_t key_ = 0;

  Place place_;    // in the order of the key: the record in hand, or where one would stand
  int depth_ = 0;  // the level at which the next page is looked for
  Rows page_;
  size_t next_ = 0, pageSize_ = kFirstPage;
  int64_t readAt_ = INT64_MIN / 2;
  std::string lastKey_;

  std::optional<Place> hand_;  // the first key of the record last read or written
  Rows handRow_;
  std::string record_, key_text_;
  bool isExtracted_ = false;  // it is also the next one
};

// What the table has, as the database declares it.
std::vector<ColumnFacts> Describe(Session& session, const Options& options) {
  Statement ask;
  ask += "SELECT * FROM ";
  if (!options.schema.empty()) (ask += QuoteName(options.schema, session.Kind())) += ".";
  (ask += QuoteName(options.table, session.Kind())) += " WHERE 1=0";
  Rows answer;
  session.Run(ask, answer);
  std::vector<ColumnFacts> facts = answer.columns;
  if (session.Kind().declaredTypes.empty()) return facts;

  Statement types;
  ((types += session.Kind().declaredTypes) += QuoteName(options.table, session.Kind())) += ")";
  session.Run(types, answer);
  for (size_t row = 0; row < answer.Count(); ++row) {
    auto column = std::ranges::find(facts, answer.At(row, 1).value_or(""), &ColumnFacts::name);
    if (column == facts.end()) continue;
    const std::string type = MapBytes(answer.At(row, 2).value_or(""), kUpperCase);
    auto has = [&type](std::string_view word) { return type.find(word) != type.npos; };
    column->type = has("CHAR") || has("TEXT") || has("CLOB") ? ColumnFacts::Type::kText
                   : has("BLOB") || has("BINARY")            ? ColumnFacts::Type::kBytes
                   : has("TIME")                             ? ColumnFacts::Type::kTime
                   : has("DATE")                             ? ColumnFacts::Type::kDate
                   : type.empty()                            ? ColumnFacts::Type::kText
                                                             : ColumnFacts::Type::kNumber;
    const size_t size = type.find('(');
    column->size = size == type.npos ? (column->type == ColumnFacts::Type::kNumber ? 18 : 0)
                                     : std::atoi(type.c_str() + size + 1);
    const size_t decimals = type.find(',', std::min(size, type.size()));
    column->decimals = decimals == type.npos ? 0 : std::atoi(type.c_str() + decimals + 1);
  }
  return facts;
}

struct Opened {
  Options options;
  SessionPtr session;
};

Opened Connect(Interpreter& in, std::string_view path, std::string_view more, const Driver& driver,
               State& state) {
  std::string text(path.substr(path.find(']') + 1));
  if (!more.empty()) (text += ';') += more;
  Opened opened{ReadOptions(text, IniFile(in.start.settingsFile), driver.prefix), nullptr};
  const Options& o = opened.options;
  std::optional<Failure> failed;
  try {
    const std::string login =
        o.source + '\n' + o.database + '\n' + o.connection + '\n' + o.user + '\n' + o.password;
    opened.session = OpenSession(state, std::string(driver.prefix.section) + '\n' + login,
                                 o.isAlone, [&] { return driver.connect(o); });
  } catch (const Failure& failure) {
    failed = failure;
  }
  if (failed) RaiseFailure(in, *failed);
  return opened;
}

}  // namespace

std::unique_ptr<Channel> OpenChannel(Interpreter& in, Opening& opening, const Driver& driver,
                                     const std::shared_ptr<State>& state) {
  Opened opened = Connect(in, opening.path, opening.options, driver, *state);
  const Options& options = opened.options;
  if (options.table.empty() || !options.statement.empty())
    return std::make_unique<StatementChannel>(in, opening, options, opened.session, state);
  std::vector<ColumnFacts> facts;
  std::optional<Failure> failed;
  try {
    facts = Describe(*opened.session, options);
  } catch (const Failure& failure) {
    failed = failure;
  }
  if (failed) {
    in.errors.apiText = failed->text;
    in.errors.apiTextOf = static_cast<int>(Error::NoFile);
    RaiseError(in, Error::NoFile);
  }
  auto connect = [options, driver] {
    return std::make_shared<Session>("", driver.connect(options));
  };
  return std::make_unique<TableChannel>(in, opening, options, facts, opened.session, state, connect,
                                        driver.paging);
}

void DropTable(Interpreter& in, std::string_view name, const Driver& driver,
               const std::shared_ptr<State>& state) {
  const Opened opened = Connect(in, name, {}, driver, *state);
  if (!LockOf(in, opened.options, *opened.session).TakeAlone()) RaiseError(in, Error::Busy);
  Statement drop;
  std::optional<Failure> failed;
  try {
    const std::vector<ColumnFacts> facts = Describe(*opened.session, opened.options);
    Options plain;
    plain.table = opened.options.table;
    plain.schema = opened.options.schema;
    Rows done;
    opened.session->Run(Table(plain, facts, opened.session->Kind(), Paging()).Drop(), done);
  } catch (const Failure& failure) {
    failed = failure;
  }
  if (failed) RaiseFailure(in, *failed);
}

}  // namespace vlt::sql
