// Statements and commands that show the program's text: LIST, EDIT, and [text] at the prompt.
#pragma once

#include <optional>
#include <string>

#include "channels/channel.h"
#include "core/interpreter.h"
#include "core/program_editing.h"
#include "host/terminal_channel.h"

namespace vlt {

class ProgramListing {
 public:
  explicit ProgramListing(Interpreter& in) : in_(in) {}

  static void Register(HandlerTables& t);  // LIST and EDIT

  void Search(Cursor& c);
  void ShowPages(std::string_view lines);  // Requires: each line ends with a line feed.

 private:
  void List(Cursor& c);
  void Edit(Cursor& c);

  // Destination of a listing.
  struct Output {
    Channel& channel;
    int width;
    int page = 0;    // lines that are shown before the user must press a key; 0: no limit
    int onPage = 0;  // lines shown on this page so far
  };
  struct SearchRequest {
    LineRange range;
    bool onlyNext = false;
    bool edit = false;
    std::optional<std::string> replacement;
  };

  Terminal& terminal() const { return TerminalOf(in_); }
  Output ToTerminal();
  void FitToTerminal(Output& output) const;
  std::string TextOf(const Line& line, bool indent, bool coloured) const;
  const Step* StoppedBefore() const;
  void ShowNumber(std::string_view number, const Line& line);
  // Returns false if the user has stopped the listing.
  bool Show(Output& output, const Line& line, bool indent = false, bool markFound = false);
  bool WaitAtPageEnd(Output& output);
  void EndRow(Output& output, std::string_view text);
  std::string MarkFound(const std::string& text) const;
  void Offer(const Line& line);
  std::optional<Error> StoreAndShow(Output& output, const std::string& text);
  SearchRequest ReadSearch(Cursor& c);

  Interpreter& in_;
  std::string wanted_;  // text of the last search
  int found_ = 0;       // line of the last match; 0: none yet
};

}  // namespace vlt
