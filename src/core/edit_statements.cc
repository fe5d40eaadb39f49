// Statements that change the whole text of the program, or the words that it is written with.
#include "base/text.h"
#include "core/command_mode.h"
#include "core/executed_text.h"
#include "core/inner_prompt.h"
#include "core/lexicon.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/program_editing.h"
#include "core/renumber.h"
#include "core/source.h"
#include "core/statements.h"
#include "platform/os_error.h"
#include "platform/whole_file.h"

namespace vlt {

LineRange ReadLineRange(Cursor& c) {
  LineRange range;
  if (c.AtEnd()) return range;
  if (AtLine(c)) range.first = c.LineOnly().number;
  if (!c.Accept(Token::Comma))
    range.last = range.first;
  else if (AtLine(c))
    range.last = std::min(c.LineOnly().number, kLastLine);
  if (range.last < range.first) RaiseError(c.In(), Error::RangeReversed);
  return range;
}

void RequireChangeable(Interpreter& in) {
  if (in.level->program->isLocked) RaiseError(in, Error::Protected);
}

void RequireUnused(Interpreter& in, const Program& program, LineRange range) {
  for (const Level* level = in.level.get(); level; level = level->caller.get()) {
    for (const ControlFrame& frame : level->frames) {
      if (!frame.back || frame.back->line->program != &program) continue;
      int number = frame.back->line->Number();
      if (number >= range.first && number <= range.last) RaiseError(in, Error::LineInUse);
    }
  }
}

int NextAutomaticLine(const Interpreter& in, int number) {
  int next = number + (in.parameters[param::kLineStep] ? in.parameters[param::kLineStep] : 10);
  return next <= kLastLine ? next : 0;
}

namespace {

void DeleteStatement(Interpreter& in, Cursor& c) {
  if (c.AtEnd()) {
    LeaveRunsFirst(in);
    in.objects->ClearProgram();
    if (in.IsInsideProgram()) in.jump = FirstStep(in, in.level->program->LineAt(kEndLine));
    return;
  }
  if (!in.IsRunningProgram()) RequireChangeable(in);
  LineRange range = ReadLineRange(c);
  RequireUnused(in, *in.level->program, range);
  in.objects->OwnProgram();
  Program& program = *in.level->program;
  program.Erase(program.IndexAt(range.first), program.IndexAt(range.last + 1));
}

// Shows lines that ask for a number in a remark but can't have it, with the number that they get.
void ShowRefused(Interpreter& in, const RenumberedProgram& renumbered) {
  for (int number : renumbered.refused) {
    Line& line = in.level->program->LineAt(number);
    in.host->ShowLine(ListText(in, line.code));
  }
}

void RenumberStatement(Interpreter& in, Cursor& c) {
  RequireChangeable(in);
  if (!in.level->frames.empty()) RaiseError(in, Error::LineInUse);
  for (const Level* level = in.level->caller.get(); level; level = level->caller.get())
    if (level->program == in.level->program) RaiseError(in, Error::LineInUse);
  Renumbering how;
  auto readNumber = [&](int& number) {
    if (!c.At(Token::LineNumber)) return;
    number = c.LineOnly().number;
  };
  readNumber(how.start);
  if (how.start == 0) how.start = 10;
  if (c.Accept(Token::Comma)) readNumber(how.step);
  if (c.Accept(Token::Comma)) {
    LineRange range = ReadLineRange(c);
    how.first = range.first;
    how.last = range.last;
  }

  in.objects->OwnProgram();
  Program& program = *in.level->program;
  std::vector<std::string> lines;
  for (const auto& line : program.Lines())
    if (line->Number() != kEndLine) lines.push_back(line->code);
  RenumberedProgram renumbered = Renumber(std::move(lines), how);
  if (renumbered.stuck)
    RaiseErrorSaying(
        in, Error::Renumber,
        "Unable to process line " + std::to_string(renumbered.stuck) + "  - Program unchanged");
  in.debugging->stopLines.clear();
  const Step* standing = in.level->standing.Place(in);
  program.Replace(std::move(renumbered.lines));
  ShowRefused(in, renumbered);
  // The program continues where it was, now or with the next RUN.
  auto moved = [&](const Line& line, const uint8_t* code) {
    Line& now = program.LineAt(renumbered.NumberOf(line.Number()));
    return StepAfter(in, now, now.Begin() + (code - line.Begin()));
  };
  auto move = [&](const Step*& step) {
    if (step && step->line->program == &program && step->line->Number())
      step = moved(*step->line, step->code);
  };
  if (in.IsRunningProgram()) in.jump = moved(c.InLine(), c.Code());
  for (ExecutedText* text = c.InLine().executed.get(); text;
       text = text->statement->line->executed.get()) {
    move(text->statement);
    move(text->behind);
  }
  in.channels->LinesRenumbered([&](int number) { return renumbered.NumberOf(number); });
  if (standing) {
    Line& now = program.LineAt(renumbered.NumberOf(standing->line->Number()));
    const auto offset = standing->code - standing->line->Begin();
    in.level->standing.Renumber(StepAt(in, now, now.Begin() + offset));
  }
}

void AutoStatement(Interpreter& in, Cursor& c) {
  RequireChangeable(in);
  int start = c.At(Token::LineNumber) ? c.LineOnly().number : 0;
  if (c.Accept(Token::Comma) && c.At(Token::LineNumber)) {
    int step = c.LineOnly().number;
    if (step && !SetParameter(in, param::kLineStep, step)) RaiseError(in, Error::Range);
  }
  const auto& lines = in.level->program->Lines();
  int last = lines.size() > 1 ? lines[lines.size() - 2]->Number() : 0;
  in.automaticLine = start ? start : NextAutomaticLine(in, last);
}

void AliasStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Clear)) return in.lexicon->ClearAliases();
  if (c.Accept(Token::Load)) {
    std::string file;
    FileName name(in, c.Text());
    while (true) {
      if (!name.Next()) RaiseNoFile(in);
      try {
        file = ReadWholeFile(name.Path());
        break;
      } catch (const OsError&) {
      }
    }
    // If the table is damaged, the interpreter keeps its words.
    in.lexicon = std::make_shared<Lexicon>(file);
    return;
  }
  do {
    std::string alias(c.Text());
    c.Take();
    in.lexicon->AddAlias(alias, c.Text());
  } while (c.Accept(Token::Comma));
}

}  // namespace

void RegisterEditStatements(Interpreter& in) {
  in.handlers.Set(Token::Delete, DeleteStatement);
  in.handlers.Set(Token::Renumber, RenumberStatement);
  in.handlers.Set(Token::Auto, AutoStatement);
  in.handlers.Set(Token::Alias, AliasStatement);
}

}  // namespace vlt
