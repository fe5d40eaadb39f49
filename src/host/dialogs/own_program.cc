/*
 * Hands a dialog statement or message box over to a system program written in the interpreter's
 * own language. It does so where the terminal has no window, or where parameters ask for it. A
 * true result means that the whole statement has been read and carried out; on false the caller
 * does the work itself.
 */
#include "builtins/program/calls.h"
#include "builtins/program/program_files.h"
#include "core/parameter_names.h"
#include "host/dialogs/errands.h"
#include "host/remote/remote_terminal.h"
#include "host/terminal_channel.h"
#include "terminal/terminal.h"

namespace vlt {

// Returns the entry point for the word after the statement's name, such as "On".
static std::string TakeForm(Cursor& c) {
  static constexpr std::pair<Token, const char*> kForms[] = {
      {Token::On, "On"},           {Token::Off, "Off"},     {Token::Enable, "Enable"},
      {Token::Disable, "Disable"}, {Token::Clear, "Clear"}, {Token::Directory, "Directory"},
      {Token::Goto, "Goto"},       {Token::Read, "Read"},   {Token::Remove, "Remove"},
      {Token::Reset, "Reset"},     {Token::Write, "Write"}};
  // "Read" followed by "List" is one form, so both words are consumed and the entry is
  // "Read_List". With no known word nothing is consumed.
  for (const auto& [token, name] : kForms)
    if (c.Accept(token)) return token == Token::Read && c.Accept(Token::List) ? "Read_List" : name;
  return "Normal";
}

static bool HasWindow(Interpreter& in) {
  return ClientOf(in) || TerminalOf(in).kind() == Terminal::Kind::kWindow;
}

static bool CallInstead(Interpreter& in, Cursor& c, std::string_view program, bool hasForms) {
  // This test comes before anything is read: on false the cursor hasn't moved, and the caller can
  // still parse the statement.
  if (!HasSystemProgram(in, program)) return false;
  std::string entry(program);
  if (hasForms) entry += ";" + TakeForm(c);
  Arguments arguments = ReadArguments(c);
  c.ErrClause();
  Call(in, c, entry, std::move(arguments), Lend::Nothing);
  return true;
}

bool CallOwnProgram(Interpreter& in, Cursor& c, std::string_view program, bool hasForms) {
  return !HasWindow(in) && CallInstead(in, c, program, hasForms);
}

bool CallOwnBox(Interpreter& in, Cursor& c) {
  if (!HasWindow(in) || in.parameters[param::kBoxesAsInText])
    return CallInstead(in, c, "*text/msgbox", false);
  // A reference to the parameter itself: if the program doesn't exist, the parameter becomes 0,
  // and later boxes no longer look for it.
  int32_t& isWished = in.parameters[param::kBoxesByProgram];
  isWished = isWished && CallInstead(in, c, "*ext/msgbox.gui", false);
  return isWished;
}

}  // namespace vlt
