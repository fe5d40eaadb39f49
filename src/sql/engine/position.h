// Where a channel stands in its table.
//
// The record in hand, which WRITE and REMOVE change, is one thing, and the place from which a key goes on is another: a
// READ that finds nothing leaves no record in hand, and the key that it asked by goes on behind the value that isn't
// there, but all others still go on behind the last record. A record that EXTRACT holds is in hand and the next one too.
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

  // A record that was read or written: it is in hand, and all keys stand at it. Its row stays where it is until
  // LeavePage. `asOf`: how many changes by this program it has seen.
  void Take(const Rows& rows, size_t row, uint64_t asOf);
  void LeavePage();  // the rows make room for others
  // No record has these values.
  void Miss(size_t key, Place values) {
    GoTo(key, std::move(values));
    now_.hasRecord = now_.comesAgain = false;
  }
  void GoTo(size_t key, Place place) { now_.asked[key] = std::move(place); }
  void Forget() { now_.hasRecord = false; }  // it is gone; the keys go on from where it was
  void StartOver();                          // the table is empty

  bool HasRecord() const { return now_.hasRecord; }
  bool IsNew() const;  // nothing was asked for yet
  const Rows& InHand() const { return *now_.rows; }
  size_t Row() const { return now_.row; }
  uint64_t AsOf() const { return now_.asOf; }
  // By which values of the first key it was read: a database may take others for the same.
  void SetAskedBy(Place values) { now_.askedBy = std::move(values); }
  bool WasAskedBy(const Place& values) const { return now_.hasRecord && now_.askedBy == values; }
  // Columns of the record in hand that the database has filled: the program hasn't read their values.
  void SetUnread(std::vector<size_t> columns) { now_.unread = std::move(columns); }
  const std::vector<size_t>& Unread() const { return now_.unread; }
  Place Of(size_t key) const { return table_.PlaceOf(key, *now_.rows, now_.row); }  // the record's
  Place From(size_t key) const;  // where the key goes on

  // Goes back when a statement has not come to its end.
  class Undo;

  // For one that runs again much later.
  struct Stand {
    std::shared_ptr<const Rows> rows;  // with the last record; a page has no owner here
    size_t row = 0;
    uint64_t asOf = 0;
    bool hasRecord = false;
    bool comesAgain = false;  // the record in hand, as if it were held
    std::optional<Place> askedBy;
    std::vector<size_t> unread;
    // By key, where one stands elsewhere than at that record.
    std::vector<std::optional<Place>> asked;
  };
  void Note() {
    noted_ = now_;
    noted_.comesAgain = ComesAgain();
  }
  std::shared_ptr<const Stand> Noted();
  void GoBack(const Stand& stand) { now_ = stand; }

  // --- EXTRACT

  // By its first key.
  void SetHeld(Place key) { held_ = std::move(key); }
  bool IsHeld() const { return held_.has_value(); }
  bool IsHeldAt(const Stand& stand) const;
  // The next record is the one in hand.
  bool ComesAgain() const { return now_.comesAgain || IsHeld(); }
  const Place& HeldKey() const { return *held_; }
  bool IsAmong(const Rows& rows) const;  // the record in hand, as it was read
  // Outside of transactions a connection of its own holds the record and writes it, so that what other channels write
  // is final at once.
  void HoldAside(Session& session, const Statement& select, Rows& row) {
    holder_ = session.HoldAside(select, row);
  }
  bool HasHolder() const { return holder_ != nullptr; }
  Session& Holder() const { return *holder_; }
  // By that connection.
  void RunChange(const Statement& statement, Rows& rows, const Statement* oneRow);
  void Release(Session& session);  // what was written becomes final

 private:
  static void MakeOwn(Stand& stand);

  const Table& table_;
  Stand now_, noted_;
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
  Stand before_;
};

}  // namespace vlt::sql
