#include "sql/engine/sql_channel.h"

#include <algorithm>

#include "builtins/program/calls.h"
#include "channels/trace.h"
#include "core/code.h"

namespace vlt::sql {
namespace {

using Type = ColumnFacts::Type;

char LetterOf(Type type, PrefixName prefix) {
  const std::string_view letters = prefix == PrefixName::kOci   ? "CBNDD"
                                   : prefix == PrefixName::kAdo ? "CCNDD"
                                                                : "CCNDT";
  return letters[static_cast<size_t>(type)];
}

// Only [odb] and [db2] tell a time from a date.
std::string WordFor(Type type, PrefixName prefix) {
  const bool isDate = type == Type::kDate || type == Type::kTime;
  if (type == Type::kNumber) return "NUM";
  if (type == Type::kBytes && prefix == PrefixName::kOci) return "BIN";
  if (!isDate || prefix == PrefixName::kAdo) return "CHR";
  const bool hasTimes = prefix == PrefixName::kOdb || prefix == PrefixName::kDb2;
  return type == Type::kTime && hasTimes ? "TIME" : "DATE";
}

std::string ListColumns(const Rows::ColumnList& columns, PrefixName prefix) {
  std::string list;
  for (const ColumnFacts& column : columns) {
    const std::string word = WordFor(column.type, prefix);
    list += (list.empty() ? "" : ";") + column.name + ',' + word;
    if (word == "DATE" || word == "TIME") continue;
    list += '(' + std::to_string(column.size - column.signAndPoint);
    if (word == "NUM") list += ',' + std::to_string(column.decimals);
    list += ')';
  }
  return list;
}

}  // namespace

void SqlChannel::JoinTransaction() {
  ++state_->changes;
  if (!state_->inTransaction || session_->HasChanges()) return;
  try {
    session_->BeginChange();
  } catch (const Failure&) {  // without this change the others must not count either
    if (!session_->IsUsable() && std::ranges::count(state_->changed, session_) == 0)
      state_->changed.push_back(session_);
    throw;
  }
  state_->changed.push_back(session_);
}

void SqlChannel::GiveUpJoining() {
  session_->End(Client::Turn::kRollBack);
  std::erase(state_->changed, session_);
}

std::string SqlChannel::Tag() const {
  const std::string& program = in.level->program->name;
  std::string tag = ' ' + options_.tag + ' ';
  if (driver_.prefix.name == PrefixName::kAdo)
    tag.append(verb_).append("(" + std::to_string(number) + ") ");
  tag += (program.empty() ? "<NoPgm>" : program) + '@' + std::to_string(in.CurrentLine());
  // The name of a file may hold anything, and a new line would end a remark.
  std::ranges::replace_if(
      tag, [](char c) { return static_cast<uint8_t>(c) < ' '; }, '_');
  return tag;
}

const Statement& SqlChannel::Note(const Statement& statement) {
  const bool isTagged = !options_.tag.empty();
  lastStatement_ = statement;
  if (isTagged) lastStatement_ += Tag();
  if (Traces(in, kTraceRecords)) TracePath(in, "Executing SQL command: ", lastStatement_.Shown());
  return isTagged && !driver_.prefix.sendsTag ? statement : lastStatement_;
}

Answer SqlChannel::Inform(const Request& request, const Rows::ColumnList& columns,
                          std::string_view& text) {
  const PrefixName prefix = driver_.prefix.name;
  const bool isOci = prefix == PrefixName::kOci;
  if (request.by != RecordBy::kIndex) {
    shown_ = lastStatement_.Shown();
    if (shown_.empty()) Refuse();
  } else if (request.index == 3) {
    shown_ = ListColumns(columns, prefix);
    if (shown_.empty()) return Answer::kNoRecord;
  } else if (request.index == 4 && isOci) {
    shown_ = "NLS Date Format: YYYY-MM-DD";
  } else if (prefix == PrefixName::kMySql || request.index < 1 || request.index > 2) {
    Refuse();
  } else {
    const std::vector<const void*> handles = session_->TheClient().Handles();
    auto number = [&](size_t i) { return std::to_string(reinterpret_cast<intptr_t>(handles[i])); };
    const std::string before = isOci ? "H" : prefix == PrefixName::kAdo ? "ADOH" : "SQLH";
    const std::string environment =
        prefix == PrefixName::kAdo ? "" : before + "ENV=" + number(0) + ", ";
    if (request.index == 1)
      shown_ = isOci ? "N/A" : "SQL_CUR" + number(2);
    else
      shown_ = environment + before + "DBC=" + number(1) + ", " + before + "STMT=" + number(2);
  }
  text = shown_;
  return Answer::kDone;
}

Answer SqlChannel::DescribeColumn(const Rows::ColumnList& columns, int64_t number,
                                  std::string& record) const {
  if (number < 1 || static_cast<size_t>(number) > columns.size()) return Answer::kEnd;
  const ColumnFacts& column = columns[static_cast<size_t>(number) - 1];
  const char end = SeparatorOf(separator);
  const PrefixName prefix = driver_.prefix.name;
  const bool takesNull = column.takesNull || prefix == PrefixName::kOci;  // that one doesn't tell
  record = column.name + end + LetterOf(column.type, prefix) + end +
           std::to_string(column.size - column.signAndPoint) + end +
           std::to_string(column.decimals) + end + (takesNull ? '1' : '0') + end;
  return Answer::kDone;
}

}  // namespace vlt::sql
