#include "builtins/program/entry_maps.h"

#include <algorithm>

#include "base/text.h"
#include "builtins/program/programs.h"
#include "core/executed_text.h"
#include "platform/path.h"

namespace vlt {
namespace {

// Returns true if the name is the program's path or its name or, if it contains no folder, the last
// part of the path.
bool IsMeant(std::string_view name, const Program& program) {
  if (name == program.path || name == program.name) return true;
  return FolderPart(name).empty() && name == FileNamePart(program.path);
}

const Step* EndStep(Interpreter& in, Program& program) {
  return FirstStep(in, program.LineAt(kEndLine));
}

}  // namespace

Line* EntryMaps::Entry::LineIn(const Program& program) const {
  if ((!line && label.empty()) || !IsMeant(this->program, program)) return nullptr;
  return line ? program.FindExactly(line) : program.FindLabel(MapBytes(label, kUpperCase), 0);
}

EntryMaps::Entry& EntryMaps::FindOrMake(std::string_view target) {
  size_t semicolon = target.find(';');
  std::string_view program = target.substr(0, semicolon);
  std::string_view place = semicolon == target.npos ? "" : target.substr(semicolon + 1);
  int line = 0;
  for (char c : place) {
    if (c < '0' || c > '9' || line >= kEndLine) break;
    line = line * 10 + (c - '0');
  }
  std::string_view label = line ? "" : place;
  for (auto& entry : entries_)
    if (entry->program == program && entry->line == line && EqualIgnoringCase(entry->label, label))
      return *entry;
  auto entry = std::make_unique<Entry>();
  entry->program = program;
  entry->line = line;
  entry->label = label;
  entry->start.name = static_cast<uint32_t>(entries_.size());
  entries_.push_back(std::move(entry));
  return *entries_.back();
}

void EntryMaps::Map(Interpreter& in, Cursor& c, std::string_view text, bool isProgram) {
  std::string own(text);
  bool keepsPlace = c.Accept(Token::Begin) || c.Accept(Token::End);
  std::string target(c.Text());
  c.ErrClause();
  if (target.empty()) RaiseError(in, Error::Length);
  Entry& entry = FindOrMake(target);
  entry.text = std::move(own);
  entry.isProgram = isProgram;
  entry.keepsPlace = keepsPlace;
  for (Level* level = in.level.get(); level; level = level->caller.get())
    Attach(in, *level->program);
}

void EntryMaps::Attach(Interpreter& in, Program& program) {
  for (const auto& entry : entries_) {
    Line* const line = entry->LineIn(program);
    if (!line || line->Number() == kEndLine) continue;
    const Step* first = FirstStep(in, *line);
    // Slot 0, for the line number's first byte, is otherwise unused. The original step moves there
    // without changing its address, because code may be executing it.
    std::vector<std::unique_ptr<Step>>& steps = line->prepared->steps;
    if (steps[0]) continue;
    std::unique_ptr<Step>& place = steps[first->code - line->Begin()];
    steps[0] = std::move(place);
    place = std::make_unique<Step>();
    place->run = RunAtLine;
    place->code = first->code;
    place->line = line;
    program.ForgetPlaces();
  }
}

// Runs the mapped code. Returns the next step: the first one of the text, or `behind`.
const Step* EntryMaps::Run(Interpreter& in, const Entry& entry, const Step* behind) {
  if (!entry.isProgram) return StartText(in, entry.text, behind);
  Outcome outcome = RunProgram(in, entry.text, {}, Lend::Variables, true);
  if (outcome.IsError()) RaiseError(in, outcome.code);
  const bool hasText = outcome.code == Outcome::kWithValue && outcome.value.IsText();
  if (!hasText || outcome.value.text.empty()) return behind;
  return StartText(in, outcome.value.text, behind);
}

// A line may be mapped by its number and by its label. The entry with the number takes precedence.
const EntryMaps::Entry* EntryMaps::EntryAt(const Line& line) const {
  const Entry* found = nullptr;
  for (const auto& entry : entries_)
    if (!entry->text.empty() && (!found || entry->line) && entry->LineIn(*line.program) == &line)
      found = entry.get();
  return found;
}

const Step* EntryMaps::RunAtLine(Interpreter& in, const Step& step) {
  const Step* behind = step.line->prepared->steps[0].get();
  const Entry* const entry = ProgramsOf(in).maps.EntryAt(*step.line);
  if (!entry) return behind;
  if (!entry->keepsPlace) behind = FirstStep(in, step.line->program->After(*step.line));
  return Run(in, *entry, behind);
}

const Step* EntryMaps::Start(Interpreter& in, Program& program, const Step* first) {
  for (auto& entry : entries_) {
    if (entry->line || !entry->label.empty() || entry->text.empty()) continue;
    if (!IsMeant(entry->program, program)) continue;
    entry->start.run = RunAtStart;
    entry->start.line = first->line;
    entry->start.code = first->code;
    entry->start.next = entry->keepsPlace ? first : EndStep(in, program);
    return &entry->start;
  }
  return first;
}

const Step* EntryMaps::RunAtStart(Interpreter& in, const Step& step) {
  return Run(in, *ProgramsOf(in).maps.entries_[step.name], step.next);
}

}  // namespace vlt
