/*
 * Keeps a channel's current record and the place where each key continues. Take only borrows the
 * caller's rows. Before those are replaced, LeavePage copies the one row that is needed, so that
 * the current, noted and saved positions stay readable. Writes are passed on to the other
 * positions at the same record, and Release ends a row lock along with its connection's
 * transaction.
 */
#include "sql/engine/position.h"

#include <algorithm>
#include <utility>

namespace vlt::sql {

void Position::Take(const Rows& rows, size_t row, uint64_t asOf) {
  // Must run before the rows are replaced, since Of(0) reads the old record. The values asked for
  // stay valid only while the same record is taken again.
  if (now_.askedBy && (!now_.hasRecord || Of(0) != table_.PlaceOf(0, rows, row)))
    now_.askedBy.reset();
  // A shared pointer without an owner: its use count is 0, by which MakeOwn recognizes borrowed
  // rows.
  now_.rows = {std::shared_ptr<const Rows>(), &rows};
  now_.row = row;
  now_.asOf = asOf;
  now_.hasRecord = true;
  now_.written.reset();
  now_.comesAgain = false;
  now_.unread.clear();
  now_.missed.reset();
  for (std::optional<Place>& place : now_.asked) place.reset();
}

void Position::MakeOwn(Snapshot& snapshot) {
  if (!snapshot.rows || snapshot.rows.use_count() > 0) return;
  auto own = std::make_shared<Rows>();
  own->SetColumns(snapshot.rows->SharedColumns());
  own->AddRow(*snapshot.rows, snapshot.row);
  snapshot.rows = std::move(own);
  snapshot.row = 0;
}

void Position::LeavePage() {
  // Compared first, because MakeOwn changes the pointer and the row. Equal positions then share
  // one copy.
  const bool isSame = noted_.rows == now_.rows && noted_.row == now_.row;
  MakeOwn(now_);
  if (isSame) {
    noted_.rows = now_.rows;
    noted_.row = now_.row;
  } else {
    MakeOwn(noted_);
  }
}

std::shared_ptr<const Position::Snapshot> Position::MarkedPosition() {
  MakeOwn(noted_);
  std::erase_if(saved_, [](const auto& snapshot) { return snapshot.expired(); });
  auto snapshot = std::make_shared<Snapshot>(noted_);
  // Held weakly: the caller decides how long the snapshot lives, and SetWritten can still update
  // it until then.
  saved_.push_back(snapshot);
  return snapshot;
}

void Position::SetWritten() {
  const Place key = Of(0);
  const auto update = [&](Snapshot& snapshot) {
    if (!snapshot.hasRecord || table_.PlaceOf(0, *snapshot.rows, snapshot.row) != key) return;
    // This pointer outlives the page, so now_ must own its row already. The snapshot's own row
    // stays as it was read.
    snapshot.written = now_.rows;
    snapshot.asOf = now_.asOf;
  };
  update(noted_);
  for (const auto& saved : saved_)
    if (const auto snapshot = saved.lock()) update(*snapshot);
}

void Position::StartOver() {
  // The size must remain, as the keys index this list without a check.
  now_ = {.asked = std::vector<std::optional<Place>>(now_.asked.size())};
}

bool Position::IsNew() const {
  return !now_.rows && std::ranges::none_of(now_.asked, &std::optional<Place>::has_value);
}

Place Position::From(size_t key) const {
  if (now_.asked[key]) return *now_.asked[key];
  // After Forget the old row is still here, so the key continues from it even without a current
  // record.
  return now_.rows ? Of(key) : Place();
}

bool Position::IsAmong(const Rows& rows) const {
  for (size_t row = 0; row < rows.Count(); ++row)
    if (HasRecord() && rows.IsSame(row, *now_.rows, now_.row)) return true;
  return false;
}

void Position::RunChange(const Statement& statement, Rows& rows, const Statement* oneRow) {
  holder_->RunChange(statement, rows, oneRow);
  // Reached only if the change succeeded; otherwise Release has nothing to commit unless an
  // earlier change did.
  hasWritten_ = true;
}

bool Position::IsLockedAt(const Snapshot& snapshot) const {
  return held_ && snapshot.comesAgain && snapshot.hasRecord &&
         *held_ == table_.PlaceOf(0, *snapshot.rows, snapshot.row);
}

void Position::Release(Session& session) {
  held_.reset();
  now_.comesAgain = false;
  // The lock's state is cleared before EndRowLock, which may throw.
  const bool hasWritten = std::exchange(hasWritten_, false);
  const SessionPtr holder = std::exchange(holder_, nullptr);
  if (!holder) return;
  // If nothing was written, nothing is lost with the connection. Until the change is final, the table may have another
  // row.
  const uint64_t asOf = std::exchange(now_.asOf, 0);
  session.EndRowLock(
      holder, hasWritten ? Client::TransactionStep::kCommit : Client::TransactionStep::kRollBack);
  // Skipped if ending the lock throws: the record then counts as containing no change.
  now_.asOf = asOf;
}

}  // namespace vlt::sql
