// The position of a channel in its table.
//
// The current record, which WRITE and REMOVE change, is one thing, and the place from which a key continues is another.
// After a READ that finds nothing, there is no current record, and the key that was used continues after the value that
// isn't there, but all other keys still continue after the last record. A record that is locked by EXTRACT is the
// current one and the next one, too.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "sql/engine/session.h"
#include "sql/engine/table.h"

namespace vlt::sql {

class Position {
 public:
  explicit Position(const Table& table) : table_(table) {
    now_.asked.resize(table.Rows().Keys().size());
  }

  // Makes a record that was read or written the current one: all keys stand at it. Its row keeps its place until
  // LeavePage. `asOf`: how many changes by this program it contains.
  void Take(const Rows& rows, size_t row, uint64_t asOf);
  void LeavePage();  // the rows are about to be replaced
  // No record has these values: the key continues from there, and there is no current record.
  void Miss(size_t key, Place values) {
    GoTo(key, std::move(values));
    now_.hasRecord = now_.comesAgain = false;
    now_.missed = key;
  }
  void GoTo(size_t key, Place place) {
    now_.asked[key] = std::move(place);
    now_.missed.reset();
  }
  // Returns true if the key continues from values that a program has given. Rows may have trailing blanks there.
  bool IsMissed(size_t key) const { return now_.missed == key; }
  // The record is gone; the keys continue from where it was.
  void Forget() { now_.hasRecord = false; }
  void StartOver();  // the table is empty

  bool HasRecord() const { return now_.hasRecord; }
  bool IsNew() const;  // no record was read yet, and no key was searched
  const Rows& InHand() const { return *now_.rows; }
  size_t Row() const { return now_.row; }
  // Returns the current record as the channel has written it after this position was saved, or null. AsOf is about that
  // row then.
  const Rows* WrittenSince() const { return now_.written.get(); }
  uint64_t AsOf() const { return now_.asOf; }
  // The values of the first key by which the record was read: a database may regard others as equal.
  void SetAskedBy(Place values) { now_.askedBy = std::move(values); }
  bool WasAskedBy(const Place& values) const { return now_.hasRecord && now_.askedBy == values; }
  // Columns of the current record that the database has filled: the program hasn't read their values.
  void SetUnread(std::vector<size_t> columns) { now_.unread = std::move(columns); }
  const std::vector<size_t>& Unread() const { return now_.unread; }
  // Returns the place of the current record in a key.
  Place Of(size_t key) const { return table_.PlaceOf(key, *now_.rows, now_.row); }
  Place From(size_t key) const;  // where the key continues

  // Restores the position if a statement doesn't complete.
  class Undo;

  // A saved position, for a statement that is retried much later.
  struct Snapshot {
    std::shared_ptr<const Rows> rows;  // with the last record; doesn't own a page
    size_t row = 0;
    uint64_t asOf = 0;
    std::shared_ptr<const Rows> written;  // see WrittenSince
    bool hasRecord = false;
    bool comesAgain = false;  // the next record is the current one, as if it were locked
    std::optional<Place> askedBy;
    std::vector<size_t> unread;
    std::optional<size_t> missed;  // key by which a program searched last, if no record was found
    // By key, for keys that don't stand at that record.
    std::vector<std::optional<Place>> asked;
  };
  void MarkPosition() {
    noted_ = now_;
    noted_.comesAgain = ComesAgain();
  }
  std::shared_ptr<const Snapshot> MarkedPosition();
  void GoBack(const Snapshot& snapshot) { now_ = snapshot; }
  // The current record has just been written. Saved positions at this record learn that: the body of a loop may write
  // it, and others after it, before the channel returns to the place where the loop has read it.
  // Requires: LeavePage.
  void SetWritten();

  // --- EXTRACT

  // Identifies the locked record by its first key.
  void SetLocked(Place key) { held_ = std::move(key); }
  bool IsLocked() const { return held_.has_value(); }
  bool IsLockedAt(const Snapshot& snapshot) const;
  // Returns true if the next record is the current one.
  bool ComesAgain() const { return now_.comesAgain || IsLocked(); }
  const Place& LockedKey() const { return *held_; }
  bool IsAmong(const Rows& rows) const;  // contains the current record, unchanged
  // Outside of transactions, a connection of its own locks the record and writes it, so that changes through other
  // channels are final at once.
  void LockRow(Session& session, const Statement& select, Rows& row) {
    holder_ = session.LockRow(select, row);
  }
  bool HasHolder() const { return holder_ != nullptr; }
  Session& Holder() const { return *holder_; }
  // Runs a change on that connection.
  void RunChange(const Statement& statement, Rows& rows, const Statement* oneRow);
  void Release(Session& session);  // unlocks the record, and commits what was written

 private:
  static void MakeOwn(Snapshot& snapshot);

  const Table& table_;
  Snapshot now_, noted_;
  std::vector<std::weak_ptr<Snapshot>> saved_;
  std::optional<Place> held_;
  SessionPtr holder_;
  bool hasWritten_ = false;
};

class Position::Undo {
 public:
  explicit Undo(Position& position) : position_(position) {
    position.LeavePage();
    before_ = position.now_;
  }
  ~Undo() {
    if (!isDone) position_.now_ = std::move(before_);
  }
  Undo(const Undo&) = delete;

  bool isDone = false;

 private:
  Position& position_;
  Snapshot before_;
};

}  // namespace vlt::sql
