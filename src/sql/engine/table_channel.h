// A table as a channel: the operations of keyed files as SQL statements.
//
// Tables are read in pages: a few rows are requested and read to their end, so that no open answer keeps others from
// writing. A program that uses up a page at once gets a larger one, as long as that makes each row cheaper.
#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "sql/engine/channel.h"
#include "sql/engine/position.h"
#include "sql/engine/record_cache.h"
#include "sql/engine/server_locks.h"
#include "sql/engine/sql_channel.h"
#include "sql/engine/table.h"

namespace vlt::sql {

class TableChannel : public SqlChannel {
 public:
  TableChannel(Interpreter& i, const Opening& opening, const Options& options,
               const std::vector<ColumnFacts>& facts, SessionPtr session, const Driver& driver);

  Answer Read(const Request& request, std::string_view& record) override;
  Answer Write(const Request& request, std::string_view record) override;
  Answer Remove(const Request& request) override;
  size_t ByteFieldLength(std::string_view before) const override {
    return Rows().ByteFieldLength(before, SeparatorOf(separator));
  }
  void Purge(const Request&) override;

  // Do nothing: the statement's own work finds the record.
  Answer MoveToKey(const Request&) override { return Answer::kDone; }
  Answer MoveToIndex(const Request&) override { return Answer::kDone; }
  void MoveBy(const Request& request, int records) override;
  void MarkPosition() override;
  PositionRestorer SavePosition(bool anyway) override;

  Answer Key(const Request& request, KeyOf which, std::string_view& key) override;
  std::string PlaceInKey(int key) override;
  Answer Index(const Request& request, vlt::Number& index) override;
  Answer RecordNumber(const Request& request, vlt::Number& number) override;
  std::string_view JoinKey(int key, const std::vector<std::string_view>& parts) override;
  bool StopsAtLastKey() const override { return true; }
  size_t LongestKey(const Request& request) const override;

  bool TryLockExclusive() override;
  void UnlockExclusive() override;
  void ReleaseRecordLock() override;
  bool HasRecordLock() const override { return position_.IsLocked(); }
  bool IsInTransaction() const override { return InTransaction(); }
  void Close() override;

  FileFacts Facts() override;
  int64_t CountRows();
  const std::string& TableName() const { return options_.table; }

 private:
  static constexpr size_t kFirstPage = 8, kLargestPage = 40000;
  static constexpr size_t kLargestBytes = 4 << 20;  // of a page
  static constexpr int kFreshFor = 1000;            // milliseconds; then a record may have changed
  using Clock = std::chrono::steady_clock;

  const Layout& Rows() const { return table_.Rows(); }
  bool HasKeys() const { return !Rows().Keys().empty(); }
  std::vector<std::string> PrimaryKey();
  void NeedKey();
  void UseKey(const Request& request);
  using Bound = Layout::Bound;
  Place Known(size_t key, std::string_view text) const;
  Place KeyValues(size_t key, std::string_view text, Bound bound = Bound::kNone);
  Value AsStored(const sql::Column& column, Value value, Bound bound = Bound::kNone);
  Place BesideRows(size_t key, Place place);
  Place BeforeRows(Place place, bool isBegin);
  bool GoToNextAlike(size_t key, Place& place, size_t column, const Value& given);
  Place CurrentPlace(bool isBegin = false);
  Answer GiveKey(const Place& place, std::string_view& key);
  // Clears the page, for other rows.
  sql::Rows& NewPage();
  void Select(const Statement& statement);  // into a new page

  // Reading in the order of a key
  bool IsFresh() const;
  void GoBefore(Place place);
  bool Advance(std::string_view lastKey, bool isBegin = false);
  void CompletePage();
  bool IsNextAlike();
  bool AdvanceWithoutKey();
  bool AdvanceByRow();
  bool StepBack();
  bool SelectOne(size_t key, const Place& place, int step, bool backwards);
  bool SelectEnd(size_t key, bool isLast) { return SelectOne(key, {}, 1, isLast); }

  // Reading
  void Take(size_t row);
  bool TakeFirst(std::string_view& record);
  bool TakeOnly(std::string_view& record);
  Answer Found(std::string_view& record);
  Answer FoundAgain(std::string_view& record);
  void FindByKey(size_t key, const Place& values, sql::Rows& row);
  void FindRow(const Statement& statement, sql::Rows& row);
  void FindAlike(size_t key, Place place, size_t from, bool isGiven, sql::Rows& row);
  bool HasHighLetters(size_t key, const Place& values, const sql::Rows& row) const;
  bool IsInHand(const Request& request);
  Answer ReadRow(const Request& request, std::string_view& record);
  Answer ReadFrom(const Request& request, std::string_view& record);
  Answer ReadByKey(const Request& request, std::string_view& record);
  void GoToPlace(std::string_view key);
  Place PlaceFor(std::string_view key);
  Answer ReadNumbered(const Request& request, std::string_view& record);
  Answer Missing(const Place& wanted, std::string_view& record);
  Answer KeyAfter(const Request& request, std::string_view& key);

  // EXTRACT
  std::string FirstKeyText(const Place& key) const;
  void BeginInTurn();
  void Alone(const std::function<bool()>& take, const std::function<void()>& work);
  void Undisturbed(const Place& key, const std::function<void()>& change);
  bool Hold();
  void SetLocked(const Place& key);
  void HoldInTransaction();

  // Changes (table_changes.cc)
  using Fields = std::vector<Layout::Found>;
  using Parts = std::vector<Layout::Part>;
  struct Row {  // in a table, as it was read
    const sql::Rows* rows = nullptr;
    size_t at = 0;
    uint64_t asOf = 0;   // how many changes by this program it contains
    bool isNow = false;  // there were none since
    std::optional<std::string_view> At(size_t column) const { return rows->At(at, column); }
    Value Whole(size_t column) const { return rows->Whole(at, column); }
  };
  Row InHand() const;
  void RunChange(const Statement& statement, sql::Rows& rows, const Statement* oneRow = nullptr);
  void ChangeOne(const Statement& statement, const Place& key, sql::Rows& rows);
  bool HasPrimaryKey(bool mustKnow = false);
  sql::Rows AskOfColumns(std::string_view question, const Options& where);
  void FindFilled();
  void FindFilledIn(const Options& where, const std::vector<std::string>& names);
  bool IsFilled(const Layout::Found& field) const;
  void NeedUncleared(const Layout::Found& field, const Place& key) const;
  Value NewKeyPart(size_t column);
  Place IndexPlace(int64_t index) const;
  Place ApartKey(const Request& request);
  bool CompleteKey(const Fields& fields, Place& key);
  void NeedRoom(size_t column, const Value& value) const;
  void NeedWhole(const Layout::Found& field, const Row& row, bool isSame) const;
  Parts PartsOf(const Fields& fields, const Place& key, const Row& row) const;
  bool IsAsGiven(const Layout::Found& field, const Row& row) const;
  Value Copied(const Layout::Found& field) const;
  bool IsMeant(const Place& key, const Row& row) const;
  bool Update(const Parts& parts, const Place& key);
  bool IsThere(const Place& key);
  bool IsUnique(const Place& key);
  void Insert(const Parts& parts, const Place& key, sql::Rows& row);
  bool FindImplied();
  bool Replace(const Fields& fields, const Place& key, Row row);
  Answer Store(const Fields& fields, const Place& key, const Request& request, bool isNew);
  void Written(const Parts& parts, const Row& before, const sql::Rows& now);

  const Table table_;
  const std::shared_ptr<const sql::Rows::ColumnList> columns_;
  const bool isIndexed_;
  TableLock lock_;
  std::unique_ptr<ServerLock> serverLock_;
  std::shared_ptr<RecordCache> cache_;
  std::vector<std::shared_ptr<StoredFieldList>> lists_;  // by the type of a record

  size_t key_ = 0;
  Position position_;
  Place begun_;   // where reading in order has begun
  int step_ = 0;  // finds the next page: see Table::Beyond
  sql::Rows page_;
  size_t next_ = 0, pageSize_ = kFirstPage;
  bool isNextTold_ = false;     // KEY( has returned the next row's
  bool isBeyondFirst_ = false;  // MoveBy went there
  // Times while reading in order. If a page takes many times as long as the quickest, the time goes into its rows: a
  // larger one would only need more memory, which takes time as well.
  Clock::duration pageTook_{}, quickestPage_{};
  int64_t readAt_ = INT64_MIN / 2;
  uint64_t changesThen_ = 0;
  std::string lastKey_;
  std::unique_ptr<MoreRows> rest_;      // of a table without keys
  std::optional<std::string> lastRow_;  // its row number, if such a table is read in pages
  bool hasBegun_ = false;               // to read such a table
  uint64_t pages_ = 0;
  struct {
    bool hasBegun = false;
    uint64_t pages = 0;
    size_t next = 0, count = 0;
  } noted_;  // of a table without keys

  std::string record_, keyText_;
  struct {
    size_t key = 0;
    std::string text;
    Place place;                         // empty if another row has been read since
  } told_;                               // returned by a function such as KEY(
  std::vector<Table::Implied> implied_;  // for new rows, after the server was asked for them
  std::vector<Filling> filled_;          // by column, from the first WRITE on
  std::vector<std::string> defaults_;    // the same: expressions for new keys
  bool isZeroNothing_ = false;           // in the record of this WRITE, 0 may mean NULL
  bool hasPrimaryKey_ = false;
  int looks_ = 0;        // for a second row with the key of one that is about to be changed
  uint64_t& changedAt_;  // the last change of the table by this program
};

}  // namespace vlt::sql
