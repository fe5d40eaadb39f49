#include "sql/engine/table.h"

#include <algorithm>

namespace vlt::sql {

Table::Table(const Options& options, const std::vector<ColumnFacts>& facts,
             const Database& database, const Paging& paging)
    : layout_(options, facts, database), database_(database), paging_(paging) {
  name_ = options.schema.empty() ? "" : QuoteName(options.schema, database) + '.';
  name_ += QuoteName(options.table, database);
  for (const Column& column : layout_.Columns())
    columns_ += (columns_.empty() ? "" : ",") + column.quoted;
  for (const Key& key : layout_.Keys()) {
    std::vector<Key::Segment> order = key.segments;
    for (const Key::Segment& segment : layout_.Keys()[0].segments)
      if (std::ranges::find(order, segment.column, &Key::Segment::column) == order.end())
        order.push_back(segment);
    orders_.push_back(std::move(order));
  }
}

Place Table::PlaceOf(size_t key, const sql::Rows& rows, size_t row) const {
  Place place;
  for (const Key::Segment& segment : orders_[key]) {
    const auto value = rows.At(row, segment.column);
    place.push_back(value ? Value(std::string(*value)) : std::nullopt);
  }
  return place;
}

Statement Table::Select(size_t rows) const {
  Statement s;
  s += rows ? paging_.head : Paging().head;
  if (rows && !paging_.first.empty()) ((s += paging_.first) += std::to_string(rows)) += " ";
  return ((s += columns_) += " FROM ") += name_;
}

void Table::Limit(Statement& s, size_t rows) const {
  if (!paging_.last.empty()) ((s += paging_.last) += std::to_string(rows)) += paging_.end;
}

void Table::AddEqual(Statement& s, const Key::Segment& segment, const Value& value) const {
  const Column& column = ColumnOf(segment);
  s += column.quoted;
  if (!value) {
    s += " IS NULL";
  } else {
    s += " = ";
    s.Add(value, column.facts.type != ColumnFacts::Type::kNumber);
  }
}

void Table::AddFirstKey(Statement& s, const Place& values) const {
  const auto& segments = layout_.Keys()[0].segments;
  for (size_t i = 0; i < segments.size(); ++i) {
    s += i ? " AND " : " WHERE ";
    AddEqual(s, segments[i], i < values.size() ? values[i] : std::nullopt);
  }
}

void Table::AddOrder(Statement& s, size_t key, bool backwards) const {
  const char* before = " ORDER BY ";
  for (const Key::Segment& segment : orders_[key]) {
    const bool runsBack = segment.isDescending != backwards;
    (s += before) += ColumnOf(segment).quoted;
    if (runsBack) s += " DESC";
    // Missing values come before all others, everywhere.
    if (database_.sortsNullLast && ColumnOf(segment).facts.takesNull)
      s += runsBack ? " NULLS LAST" : " NULLS FIRST";
    before = ", ";
  }
}

// Not behind the last key that is wanted, of which the last parts may be left out.
void Table::AddBounds(Statement& s, size_t key, const Place& last) const {
  std::string closing;
  for (size_t i = 0; i < last.size() && last[i]; ++i) {
    const Key::Segment& segment = orders_[key][i];
    const bool isText = ColumnOf(segment).facts.type != ColumnFacts::Type::kNumber;
    const bool isEnd = i + 1 == last.size() || !last[i + 1];
    const std::string& name = ColumnOf(segment).quoted;
    const std::string_view compare = segment.isDescending ? " >" : " <";
    ((s += "(") += name) += compare;
    s += isEnd ? "= " : " ";
    s.Add(last[i], isText);
    if (!segment.isDescending) ((s += " OR ") += name) += " IS NULL";
    closing += ')';
    if (isEnd) break;
    ((s += " OR ") += name) += " = ";
    s.Add(last[i], isText);
    s += " AND ";
  }
  s += closing;
}

bool Table::Beyond(Statement& s, size_t key, const Place& place, size_t depth, bool backwards,
                   const Place& last, size_t rows) const {
  const auto& order = orders_[key];
  s = Select(rows);
  const char* before = " WHERE ";
  for (size_t i = 0; i < depth; ++i) {
    AddEqual(s += before, order[i], place[i]);
    before = " AND ";
  }
  if (depth < place.size()) {
    const Column& column = ColumnOf(order[depth]);
    const bool goesUp = order[depth].isDescending == backwards;
    if (!place[depth]) {
      if (!goesUp) return false;  // nothing comes before a missing value
      ((s += before) += column.quoted) += " IS NOT NULL";
    } else {
      const bool mayMiss = !goesUp && column.facts.takesNull;
      (((s += before) += mayMiss ? "(" : "") += column.quoted) += goesUp ? " > " : " < ";
      s.Add(place[depth], column.facts.type != ColumnFacts::Type::kNumber);
      if (mayMiss) ((s += " OR ") += column.quoted) += " IS NULL)";
    }
    before = " AND ";
  }
  if (!last.empty() && last[0]) AddBounds(s += before, key, last);
  AddOrder(s, key, backwards);
  Limit(s, rows);
  return true;
}

// Of several rows with that key the first one in their order.
Statement Table::WithKey(size_t key, const Place& values, bool isHeld) const {
  const auto& segments = layout_.Keys()[key].segments;
  Statement s = Select(key ? 1 : 0);
  for (size_t i = 0; i < segments.size(); ++i)
    AddEqual(s += i ? " AND " : " WHERE ", segments[i],
             i < values.size() ? values[i] : std::nullopt);
  if (key) {
    AddOrder(s, key, false);
    Limit(s, 1);
  }
  if (isHeld) s += database_.extract;
  return s;
}

Statement Table::End(size_t key, bool isLast) const {
  Statement s = Select(1);
  AddOrder(s, key, isLast);
  Limit(s, 1);
  return s;
}

Statement Table::Numbered(size_t key, int64_t number) const {
  Statement s = Select(0);
  AddOrder(s, key, false);
  const std::string skipped = " OFFSET " + std::to_string(number - 1);
  if (database_.paging.last.empty()) return (s += skipped) += " ROWS FETCH NEXT 1 ROWS ONLY";
  return ((s += database_.paging.last) += "1") += skipped;
}

Statement Table::Count() const {
  Statement s;
  return (s += "SELECT COUNT(*) FROM ") += name_;
}

Statement Table::CountBefore(size_t key, const Place& place) const {
  Statement s = Count();
  const auto& order = orders_[key];
  const char* before = " WHERE ";
  for (size_t depth = 0; depth < place.size(); ++depth) {
    if (!place[depth]) continue;
    s += before;
    for (size_t i = 0; i < depth; ++i) {
      AddEqual(s, order[i], place[i]);
      s += " AND ";
    }
    const Column& column = ColumnOf(order[depth]);
    ((s += "(") += column.quoted) += order[depth].isDescending ? " > " : " < ";
    s.Add(place[depth], column.facts.type != ColumnFacts::Type::kNumber);
    if (!order[depth].isDescending) ((s += " OR ") += column.quoted) += " IS NULL";
    s += ")";
    before = " OR ";
  }
  return s;
}

Statement Table::Insert(const std::vector<Layout::Part>& parts) const {
  Statement s;
  (s += "INSERT INTO ") += name_;
  const char* before = " ( ";
  for (const Layout::Part& part : parts) {
    (s += before) += layout_.Columns()[part.column].quoted;
    before = ", ";
  }
  before = " ) VALUES (";
  for (const Layout::Part& part : parts) {
    s += before;
    s.Add(part.value, layout_.Columns()[part.column].facts.type != ColumnFacts::Type::kNumber);
    before = ",";
  }
  return s += ")";
}

Statement Table::Update(const std::vector<Layout::Part>& parts, const Place& firstKey) const {
  Statement s;
  ((s += "UPDATE ") += name_) += " SET";
  const char* before = " ";
  for (const Layout::Part& part : parts) {
    const Column& column = layout_.Columns()[part.column];
    ((s += before) += column.quoted) += "=";
    s.Add(part.value, column.facts.type != ColumnFacts::Type::kNumber);
    before = ", ";
  }
  AddFirstKey(s, firstKey);
  return s;
}

Statement Table::Remove(const Place& firstKey) const {
  Statement s = Purge();
  AddFirstKey(s, firstKey);
  return s;
}

Statement Table::Purge() const {
  Statement s;
  return (s += "DELETE FROM ") += name_;
}

Statement Table::Drop() const {
  Statement s;
  return (s += "DROP TABLE ") += name_;
}

}  // namespace vlt::sql
