// How a channel goes through its table, and what it keeps of the record in hand.
#include <algorithm>

#include "channels/field_list.h"
#include "platform/clock.h"
#include "sql/engine/table_channel.h"

namespace vlt::sql {

// Of the last one only the record in hand is kept: the next takes its memory, not new one.
sql::Rows& TableChannel::NewPage() {
  if (std::exchange(isHandInPage_, false)) {
    handRows_.Clear();
    handRows_.SetColumns(page_.SharedColumns());
    handRows_.AddRow(page_, std::exchange(handAt_, 0));
  }
  page_.Clear();
  next_ = 0;
  return page_;
}

void TableChannel::Select(const Statement& statement) {
  Count(Counter::kSelects);
  Run(statement, NewPage());
}

// Nobody here has changed anything since, and others had hardly time for it.
bool TableChannel::IsFresh() const {
  return RecentTicks() - readAt_ < kFreshFor && changesThen_ == state_->changes;
}

void TableChannel::DropPage() {
  NewPage();
  step_ = HasKeys() ? table_.FirstStep(key_, place_) : 0;
}

void TableChannel::GoBefore(Place place) {
  place_ = std::move(place);
  DropPage();
}

// Makes page_[next_] the row behind place_. False when there is none.
bool TableChannel::Advance(std::string_view lastKey) {
  const bool isFresh = IsFresh() && lastKey == lastKey_;
  if (next_ < page_.Count() && isFresh) return true;
  const bool isUsedUp = isFresh && !page_.Columns().empty();
  if (!isUsedUp) step_ = table_.FirstStep(key_, place_);
  if (const int given = options_.top ? options_.top : options_.readNext)
    pageSize_ = static_cast<size_t>(given);
  else if (!isUsedUp)
    pageSize_ = kFirstPage;
  else if (pageTook_ < 8 * quickestPage_ && page_.Size() <= kLargestBytes)
    pageSize_ = std::min(pageSize_ * 4, kLargestPage);
  lastKey_ = lastKey;
  const Place last = lastKey.empty() ? Place() : KeyValues(key_, lastKey);
  const Clock::time_point begun = Clock::now();
  for (; step_ >= 0; --step_) {
    Statement statement;
    if (!table_.Beyond(statement, key_, place_, step_, false, last, pageSize_)) continue;
    Select(statement);
    readAt_ = RecentTicks();
    changesThen_ = state_->changes;
    if (page_.Count() == 0) continue;
    pageTook_ = Clock::now() - begun;
    quickestPage_ = isUsedUp ? std::min(quickestPage_, pageTook_) : pageTook_;
    // A full page may have more behind it, of that step too.
    step_ = page_.Count() == pageSize_ ? table_.LastStep(key_) : step_ - 1;
    return true;
  }
  NewPage();
  return false;
}

// Rows without an order come as the database has them: its answer stays open until they are read.
bool TableChannel::AdvanceWithoutKey() {
  constexpr size_t kRows = 500;
  if (!std::exchange(hasBegun_, true)) {
    rest_.reset();
    const Statement& sent = Note(table_.All());
    Guarded(in, [&] { rest_ = session_->Begin(sent, NewPage(), kRows); });
  }
  if (next_ < page_.Count()) return true;
  if (!rest_) return false;
  const auto columns = page_.SharedColumns();
  NewPage().SetColumns(columns);
  bool hasMore = false;
  Guarded(in, [&] { hasMore = session_->Read(*rest_, page_, kRows); });
  if (!hasMore) rest_.reset();
  return page_.Count() > 0;
}

// The row in front of place_ is then the page.
bool TableChannel::StepBack() {
  // In front of a place that is no row lie none with all of its values.
  const int first =
      std::min(table_.FirstStep(key_, place_), static_cast<int>(place_.size()) * 2 - 1);
  return SelectOne(key_, place_, first, true);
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

// --- The record in hand

void TableChannel::Take(size_t row) {
  const char end = SeparatorOf(separator);
  record_.clear();
  Rows().AddRecord(record_, page_, row, end);
  if (HasKeys()) {
    table_.SetPlace(place_, key_, page_, row);
    hasHand_ = true;
  }
  handAt_ = row;
  isHandInPage_ = true;
  if (lists_.size() > 1 && fieldList == ownList)
    fieldList = ownList = lists_[static_cast<size_t>(Rows().TypeOf(page_, row, end))];
}

// The one row that was asked for.
bool TableChannel::TakeOnly(std::string_view& record) {
  const bool isThere = page_.Count() > 0;
  if (isThere) Take(0);
  DropPage();
  record = record_;
  return isThere;
}

}  // namespace vlt::sql
