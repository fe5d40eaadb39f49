// A table as a channel: the operations of keyed files as statements.
//
// The way through the table goes in pages: a few rows are asked for and read to their end, so that no open
// answer keeps others from writing. A program that uses up a page at once gets a larger one, as long as that makes
// each row cheaper.
#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "sql/engine/channel.h"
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
  void Purge(const Request&) override;

  // The record is looked for by the statement's own work.
  Answer MoveToKey(const Request&) override { return Answer::kDone; }
  Answer MoveToIndex(const Request&) override { return Answer::kDone; }
  void MoveBy(const Request& request, int records) override;

  Answer Key(const Request& request, KeyOf which, std::string_view& key) override;
  Answer Index(const Request& request, vlt::Number& index) override;
  Answer RecordNumber(const Request& request, vlt::Number& number) override;
  std::string_view JoinKey(int key, const std::vector<std::string_view>& parts) override;
  bool IsBeyond(int, std::string_view, std::string_view) const override { return false; }

  bool TryTakeAlone() override;
  void Share() override;
  void ReleaseRecordLock() override;
  bool HoldsRecord() const override;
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
  void NeedKey();
  void UseKey(const Request& request);
  Place KeyValues(size_t key, std::string_view text) const;
  Answer GiveKey(const Place& place, std::string_view& key);
  // For rows that are to come. The record in hand keeps the old one when it stands there.
  sql::Rows& NewPage();
  void Select(const Statement& statement);  // into a new page

  // The way through the table
  bool IsFresh() const;
  void DropPage();
  void GoBefore(Place place);
  bool Advance(std::string_view lastKey);
  bool AdvanceWithoutKey();
  bool StepBack();
  bool SelectOne(size_t key, const Place& place, int step, bool backwards);
  bool SelectEnd(size_t key, bool isLast) { return SelectOne(key, {}, 1, isLast); }

  // The record in hand
  const sql::Rows& HandRows() const { return isHandInPage_ ? page_ : handRows_; }
  std::optional<std::string_view> InHand(size_t column) const {
    return HandRows().At(handAt_, column);
  }
  Place HandPlace(size_t key) const { return table_.PlaceOf(key, HandRows(), handAt_); }
  void Take(size_t row);
  bool TakeOnly(std::string_view& record);
  Answer Found(std::string_view& record);
  Answer ReadRow(const Request& request, std::string_view& record);
  Answer ReadByKey(const Request& request, std::string_view& record);
  Answer ReadNumbered(const Request& request, std::string_view& record);
  Answer Missing(const Place& wanted, std::string_view& record);

  // EXTRACT
  std::string FirstKeyText(const Place& key) const;
  void BeginInTurn();
  void Alone(const std::function<bool()>& take, const std::function<void()>& work);
  void Undisturbed(const Place& key, const std::function<void()>& change);
  bool Hold();

  // Changes
  Place IndexPlace(int64_t index) const;
  Place ApartKey(const Request& request);
  std::vector<Layout::Part> PartsOf(const std::vector<Layout::Found>& fields, Place& key,
                                    bool& isInHand) const;
  bool IsAsGiven(const Layout::Found& field) const;
  bool Update(const std::vector<Layout::Part>& parts, const Place& key);
  bool Insert(const std::vector<Layout::Part>& parts);
  Answer Store(const std::vector<Layout::Part>& parts, const Place& key, bool mustExist,
               bool mustBeNew, bool isInHand);
  Answer Written(const std::vector<Layout::Part>& parts, const Place& key);

  const Table table_;
  const std::shared_ptr<const sql::Rows::ColumnList> columns_;
  const bool isIndexed_;
  TableLock lock_;
  std::unique_ptr<ServerLock> serverLock_;
  const std::function<SessionPtr()> connect_;
  std::shared_ptr<RecordCache> cache_;
  std::vector<std::shared_ptr<StoredFieldList>> lists_;  // by the type of a record

  size_t key_ = 0;
  Place place_;   // in the order of the key: the record in hand, or where one would stand
  Place begun_;   // where the way through the table has begun
  int step_ = 0;  // by which the next page is looked for: see Table::Beyond
  sql::Rows page_;
  size_t next_ = 0, pageSize_ = kFirstPage;
  // On this way. A page that takes many times as long as the quickest has its time from its rows: larger ones
  // would only want more memory, which takes time as well.
  Clock::duration pageTook_{}, quickestPage_{};
  int64_t readAt_ = INT64_MIN / 2;
  uint64_t changesThen_ = 0;
  std::string lastKey_;
  std::unique_ptr<MoreRows> rest_;  // of a table without keys
  bool hasBegun_ = false;           // to read one

  bool hasHand_ = false;  // with a key, by which it is changed: the record last read or written
  sql::Rows handRows_;
  size_t handAt_ = 0;  // its row there, or in the page
  bool isHandInPage_ = false;
  std::string record_, keyText_;
  bool isExtracted_ = false;  // it is also the next one
};

}  // namespace vlt::sql
