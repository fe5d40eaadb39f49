/*
 * Lets a channel's changes join the program's transaction, keeps its last statement for the
 * program and the log, and describes that statement and the columns of its answer. JoinTransaction
 * comes before a change and lists the session in state_->changed; GiveUpJoining takes it off
 * again. Note stores the statement that Inform shows later, so a statement passes through it
 * before it is sent.
 */
#include "sql/engine/sql_channel.h"

#include <algorithm>

#include "builtins/program/calls.h"
#include "channels/callback_locks.h"
#include "channels/trace.h"
#include "core/code.h"

namespace vlt::sql {
namespace {

// Separates columns by ";". A column SUM with the word NUM, a size of 10, 2 for sign and point and
// 2 decimals becomes "SUM,NUM(8,2)"; days and times get no size.
std::string ListColumns(const Rows::ColumnList& columns, const Prefix& prefix) {
  std::string list;
  for (const ColumnFacts& column : columns) {
    const std::string_view word = prefix.words[static_cast<size_t>(column.type)];
    list.append(list.empty() ? "" : ";").append(column.name).append(",").append(word);
    if (word == "DATE" || word == "TIME") continue;
    list += '(' + std::to_string(column.size - column.signAndPoint);
    if (word == "NUM") list += ',' + std::to_string(column.decimals);
    list += ')';
  }
  return list;
}

std::string NumberOf(const void* handle) {
  return std::to_string(reinterpret_cast<intptr_t>(handle));
}

std::string ListHandles(const std::vector<const void*>& handles, const Prefix& prefix) {
  std::string list;
  for (size_t i = 0; i < handles.size(); ++i) {
    if (prefix.handles[i].empty()) continue;
    list.append(list.empty() ? "" : ", ")
        .append(prefix.handles[i])
        .append("=" + NumberOf(handles[i]));
  }
  return list;
}

}  // namespace

void SqlChannel::JoinTransaction() {
  if (state_->inTransaction) CheckJoining(in);
  // Counts outside a transaction too, since what was read earlier may be out of date either way.
  ++state_->changes;
  if (!state_->inTransaction || session_->HasChanges()) return;
  try {
    session_->BeginChange();
  } catch (const Failure&) {  // without this change, the others must not count either
    // The unusable session is listed even without a change, so that the end of the transaction
    // meets it. The check keeps it from standing there twice.
    if (!session_->IsUsable() && std::ranges::count(state_->changed, session_) == 0)
      state_->changed.push_back(session_);
    throw;
  }
  state_->changed.push_back(session_);
}

void SqlChannel::GiveUpJoining() {
  // This rolls back what the session has done so far, so it fits only a session without earlier
  // changes in the transaction.
  session_->End(Client::TransactionStep::kRollBack);
  std::erase(state_->changed, session_);
}

std::string SqlChannel::Tag() const {
  const std::string& program = in.level->program->name;
  std::string tag = ' ' + options_.tag + ' ';
  if (driver_.prefix.tagsVerb) tag.append(verb_).append("(" + std::to_string(number) + ") ");
  tag += (program.empty() ? "<NoPgm>" : program) + '@' + std::to_string(in.CurrentLine());
  // The name of a file may contain anything, and a line break would end an SQL comment.
  std::ranges::replace_if(
      tag, [](char c) { return static_cast<uint8_t>(c) < ' '; }, '_');
  return tag;
}

const Statement& SqlChannel::Note(const Statement& statement) {
  const bool isTagged = !options_.tag.empty();
  lastStatement_ = statement;
  if (isTagged) lastStatement_ += Tag();
  if (Traces(in, kTraceRecords)) TracePath(in, "Executing SQL command: ", lastStatement_.Shown());
  // The result refers to the argument or to lastStatement_, so neither may change before the
  // database has run it. A tag that the driver doesn't send still stands in the log.
  return isTagged && !driver_.prefix.sendsTag ? statement : lastStatement_;
}

Answer SqlChannel::Inform(const Request& request, const Rows::ColumnList& columns,
                          std::string_view& text) {
  const Prefix& prefix = driver_.prefix;
  if (request.by != RecordBy::kIndex) {
    shown_ = lastStatement_.Shown();
    if (shown_.empty()) Refuse();
  } else if (request.index == 3) {
    shown_ = ListColumns(columns, prefix);
    if (shown_.empty()) return Answer::kNoRecord;
  } else if (request.index == 4 && !prefix.dates.empty()) {
    shown_ = prefix.dates;
  } else if (prefix.handles.back().empty() || request.index < 1 || request.index > 2) {
    Refuse();
  } else {
    const std::vector<const void*> handles = session_->TheClient().Handles();
    shown_ = request.index == 2    ? ListHandles(handles, prefix)
             : prefix.namesCursors ? "SQL_CUR" + NumberOf(handles.back())
                                   : "N/A";
  }
  // The text refers to shown_, so it is valid until the next call.
  text = shown_;
  return Answer::kDone;
}

Answer SqlChannel::DescribeColumn(const Rows::ColumnList& columns, int64_t number,
                                  std::string& record) const {
  // Columns count from 1, and kEnd behind the last one lets a program ask until there are no more.
  if (number < 1 || static_cast<size_t>(number) > columns.size()) return Answer::kEnd;
  const ColumnFacts& column = columns[static_cast<size_t>(number) - 1];
  const char end = SeparatorOf(separator);
  const Prefix& prefix = driver_.prefix;
  const bool takesNull = column.takesNull || !prefix.tellsNull;
  record = column.name + end + prefix.letters[static_cast<size_t>(column.type)] + end +
           std::to_string(column.size - column.signAndPoint) + end +
           std::to_string(column.decimals) + end + (takesNull ? '1' : '0') + end;
  return Answer::kDone;
}

}  // namespace vlt::sql
