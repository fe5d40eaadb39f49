// How a channel reads its table in order.
#include <algorithm>
#include <utility>

#include "channels/field_list.h"
#include "platform/clock.h"
#include "sql/engine/table_channel.h"

namespace vlt::sql {

sql::Rows& TableChannel::NewPage() {
  position_.LeavePage();
  page_.Clear();
  ++pages_;
  next_ = 0;
  isNextTold_ = isBeyondFirst_ = false;
  changesThen_ = state_->changes;
  return page_;
}

void TableChannel::Select(const Statement& statement) {
  Count(Counter::kSelects);
  Run(statement, NewPage());
}

// Returns true if nothing was changed here since, and others hardly had time for it.
bool TableChannel::IsFresh() const {
  return RecentTicks() - readAt_ < kFreshFor && changesThen_ == state_->changes;
}

void TableChannel::GoBefore(Place place) {
  position_.GoTo(key_, std::move(place));
  NewPage();
}

// Returns the place from which the key continues. `isBegin`: see BeforeRows.
Place TableChannel::CurrentPlace(bool isBegin) {
  if (position_.IsMissed(key_)) position_.GoTo(key_, BeforeRows(position_.From(key_), isBegin));
  return position_.From(key_);
}

// Makes page_[next_] the row after the place of the key; `isBegin`: or at it. Returns false if there is none.
bool TableChannel::Advance(std::string_view lastKey, bool isBegin) {
  if (std::exchange(isBeyondFirst_, false)) return false;
  const bool isFresh = IsFresh() && lastKey == lastKey_;
  if (next_ < page_.Count() && (isFresh || IsNextAlike())) return true;
  const bool isUsedUp = isFresh && !page_.Columns().empty();
  const Place place = CurrentPlace(isBegin);
  if (!isUsedUp)
    step_ = isBegin && !place.empty() ? static_cast<int>(place.size()) * 2 - 1
                                      : table_.FirstStep(key_, place);
  if (const int given = options_.top ? options_.top : options_.readNext)
    pageSize_ = static_cast<size_t>(given);
  else if (!isUsedUp)
    pageSize_ = kFirstPage;
  else if (pageTook_ < 8 * quickestPage_ && page_.Size() <= kLargestBytes)
    pageSize_ = std::min(pageSize_ * 4, kLargestPage);
  lastKey_ = lastKey;
  const Place last = lastKey.empty() ? Place() : KeyValues(key_, lastKey, Bound::kLast);
  const Clock::time_point begun = Clock::now();
  for (; step_ >= 0; --step_) {
    Statement statement;
    const bool isThere =
        table_.Beyond(statement, key_, place, step_, false, last, pageSize_, isBegin);
    isBegin = false;
    if (!isThere) continue;
    Select(statement);
    readAt_ = RecentTicks();
    if (page_.Count() == 0) continue;
    pageTook_ = Clock::now() - begun;
    quickestPage_ = isUsedUp ? std::min(quickestPage_, pageTook_) : pageTook_;
    // After a full page there may be more rows, of that step, too.
    const bool isFull = page_.Count() == pageSize_;
    step_ = isFull ? table_.LastStep(key_) : step_ - 1;
    if (isFull) CompletePage();
    return true;
  }
  NewPage();
  return false;
}

// Several rows may have the same values in all columns of the order. Reading continues after these values, so all rows
// with the values of a page's last row belong to the page. If its last two rows differ, the last one is read once more
// with the next page, which takes next to no time.
void TableChannel::CompletePage() {
  const size_t last = page_.Count() - 1;
  if (last > 0 && !table_.MayBeAlike(key_, page_, last - 1, last)) return page_.DropLastRow();
  if (HasPrimaryKey()) return;
  const Statement select = table_.WithPlace(key_, table_.PlaceOf(key_, page_, last));
  sql::Rows alike;
  Guarded(in, [&] { session_->Run(select, alike); });
  if (alike.Count() < 2) return;
  const auto isAlike = [&](size_t row) {
    for (size_t i = 0; i < alike.Count(); ++i)
      if (alike.IsSame(i, page_, row)) return true;
    return false;
  };
  while (page_.Count() > 0 && isAlike(page_.Count() - 1)) page_.DropLastRow();
  for (size_t row = 0; row < alike.Count(); ++row) page_.AddRow(alike, row);
}

// Only the page tells which of such rows were returned already, however old it is.
bool TableChannel::IsNextAlike() {
  if (next_ == 0 || !table_.MayBeAlike(key_, page_, next_ - 1, next_)) return false;
  return table_.PlaceOf(key_, page_, next_ - 1) == table_.PlaceOf(key_, page_, next_) ||
         !HasPrimaryKey(true);
}

// Rows without an order come as the database has them: its answer stays open until they are read. In a file, that would
// keep everybody from writing. But a file numbers its rows.
bool TableChannel::AdvanceWithoutKey() {
  constexpr size_t kRows = 500;
  if (!std::exchange(hasBegun_, true)) {
    rest_.reset();
    lastRow_.reset();
    if (session_->Kind().isFile && AdvanceByRow()) return true;
    const Statement& sent = Note(table_.All());
    Guarded(in, [&] { rest_ = session_->Begin(sent, NewPage(), kRows); });
  }
  if (next_ < page_.Count()) return true;
  if (lastRow_) {
    bool isThere = false;
    Guarded(in, [&] { isThere = AdvanceByRow(); });
    return isThere;
  }
  if (!rest_) return false;
  const auto columns = page_.SharedColumns();
  NewPage().SetColumns(columns);
  bool hasMore = false;
  Guarded(in, [&] { hasMore = session_->Read(*rest_, page_, kRows); });
  if (!hasMore) rest_.reset();
  return page_.Count() > 0;
}

// Returns false at the end, and if rows have no numbers: in views they have none, or NULL.
bool TableChannel::AdvanceByRow() {
  constexpr size_t kRows = 500;
  try {
    session_->Run(Note(table_.ByRow(lastRow_, kRows)), NewPage());
  } catch (const Failure&) {
    if (lastRow_ || !session_->IsUsable()) throw;
    return false;
  }
  if (page_.Count() == 0) return false;
  const auto last = page_.At(page_.Count() - 1, Rows().Columns().size());
  if (last) lastRow_ = *last;
  return last.has_value();
}

// Makes the row before the place of the key the page.
bool TableChannel::StepBack() {
  const Place place = CurrentPlace();
  // Before a place without a row, there is no row with all of its values.
  const int first = std::min(table_.FirstStep(key_, place), static_cast<int>(place.size()) * 2 - 1);
  return SelectOne(key_, place, first, true);
}

bool TableChannel::SelectOne(size_t key, const Place& place, int step, bool backwards) {
  for (; step >= 0; --step) {
    Statement statement;
    if (!table_.Beyond(statement, key, place, step, backwards, {}, 1)) continue;
    Select(statement);
    if (page_.Count()) return true;
  }
  return false;
}

// --- The current record

void TableChannel::Take(size_t row) {
  isNextTold_ = false;
  told_.place.clear();
  const char end = SeparatorOf(separator);
  record_.clear();
  Rows().AddRecord(record_, page_, row, end);
  if (HasKeys()) position_.Take(page_, row, changesThen_);
  if (lists_.size() > 1 && fieldList == ownList)
    fieldList = ownList = lists_[static_cast<size_t>(Rows().TypeOf(page_, row, end))];
}

// Takes the row that was requested by a key, and that comes before others like it.
bool TableChannel::TakeFirst(std::string_view& record) {
  next_ = 1;
  if (page_.Count() < 2 || !IsNextAlike()) return TakeOnly(record);
  if (key_ > 0) CompletePage();
  readAt_ = INT64_MIN / 2;  // the rows after them are still to be looked for
  Take(0);
  record = record_;
  return true;
}

// Takes the only row that was requested.
bool TableChannel::TakeOnly(std::string_view& record) {
  const bool isThere = page_.Count() > 0;
  if (isThere) Take(0);
  NewPage();
  record = record_;
  return isThere;
}

}  // namespace vlt::sql
