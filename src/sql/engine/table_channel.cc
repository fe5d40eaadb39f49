#include <algorithm>

#include "base/text.h"
#include "channels/channels.h"
#include "channels/field_list.h"
#include "core/code.h"
#include "core/source.h"
#include "platform/clock.h"
#include "sql/engine/channel.h"
#include "sql/engine/sql_channel.h"
#include "sql/engine/table.h"

namespace vlt::sql {
namespace {

// The way through the table goes in pages: a few rows are asked for and read to their end, so that no
// open answer keeps others from writing. A program that uses up a page at once gets a larger one.
class TableChannel : public SqlChannel {
 public:
  TableChannel(Interpreter& i, const Opening& opening, const Options& options,
               const std::vector<ColumnFacts>& facts, SessionPtr session, const Driver& driver)
      : SqlChannel(i, opening, std::move(session), i.sqlState),
        table_(options, facts, session_->Kind(),
               driver.paging ? *driver.paging : session_->Kind().paging),
        isIndexed_(!options.indexColumn.empty()),
        lock_(LockOf(i, options, *session_)),
        connect_(
            [options, &driver] { return std::make_shared<Session>("", driver.connect(options)); }) {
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
        return GiveKey(table_.PlaceOf(key_, handRow_, 0), key);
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
  bool IsLeftAlone(const Layout::Part& part) const {
    const sql::Column& column = table_.Rows().Columns()[part.column];
    const auto old = handRow_.At(0, part.column);
    const size_t length = static_cast<size_t>(column.length);
    const bool wasWhole = !old || (!handRow_.IsLossy(0, part.column) && old->size() <= length);
    return !wasWhole && table_.Rows().ToValue(column, old->substr(0, length)) == part.value;
  }

  std::vector<Layout::Part> Changed(const std::vector<Layout::Part>& parts, bool isInHand) const {
    if (!isInHand) return parts;
    std::vector<Layout::Part> changed;
    std::ranges::copy_if(parts, std::back_inserter(changed),
                         [this](const Layout::Part& part) { return !IsLeftAlone(part); });
    // The row must still be there, whatever is written.
    const size_t first = table_.Rows().Keys()[0].segments[0].column;
    if (changed.empty()) changed.push_back(*std::ranges::find(parts, first, &Layout::Part::column));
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
    const bool isSameRow = hand_ && *hand_ == key;
    Rows row;
    for (const sql::Column& column : table_.Rows().Columns()) row.columns.push_back(column.facts);
    for (size_t i = 0; i < row.columns.size(); ++i) {
      auto part = std::ranges::find(parts, i, &Layout::Part::column);
      if (isSameRow && (part == parts.end() || IsLeftAlone(*part)))
        row.AddCell(handRow_.At(0, i), handRow_.IsLossy(0, i));
      else
        row.AddCell(part == parts.end() ? std::nullopt
                                        : std::optional<std::string_view>(part->value));
    }
    handRow_ = std::move(row);
    hand_ = key;
    isExtracted_ = false;
    GoBefore(table_.PlaceOf(key_, handRow_, 0));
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

}  // namespace

std::unique_ptr<Channel> OpenTable(Interpreter& in, const Opening& opening, const Options& options,
                                   const std::vector<ColumnFacts>& facts, SessionPtr session,
                                   const Driver& driver) {
  return std::make_unique<TableChannel>(in, opening, options, facts, std::move(session), driver);
}

std::optional<std::string> TableFact(Channel& channel, std::string_view name) {
  auto* table = dynamic_cast<TableChannel*>(&channel);
  const bool isCount = EqualIgnoringCase(name, "NUMREC") || EqualIgnoringCase(name, "RECORDS_USED");
  return table && isCount ? std::optional(std::to_string(table->CountRows())) : std::nullopt;
}

}  // namespace vlt::sql
